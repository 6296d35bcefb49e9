// Templates that plan and follow a project.

import { colName } from '../model/address'
import type { BookData } from '../model/records'
import {
  BAD,
  BLUE,
  BOLD,
  bars,
  block,
  CENTER,
  cell,
  chart,
  cols,
  DATE,
  day,
  GOOD,
  list,
  ORANGE,
  PCT,
  PURPLE,
  row,
  rule,
  sheet,
  T,
  Ts,
  textIs,
  WARN,
  WHOLE,
} from './blocks'

/**
 * Builds four project workbooks of one sheet each: a Gantt plan, a performance report, a phase
 * timeline and a task tracker. Each maker lays out rows of cells, then adds colour rules, widths
 * and other settings that point at those rows by fixed addresses. Moving or adding a row therefore
 * means changing the formulas and ranges written against it. The phase and owner names are
 * functions, so their language is chosen when a workbook is made, and the makers take from them by
 * index.
 */
const phases = () =>
  Ts('التخطيط|التصميم|التنفيذ|الاختبار|التدريب|الإطلاق', 'Planning|Design|Building|Testing|Training|Launch')
const owners = () => Ts('سارة|عمر|ليلى|خالد|نور|يوسف', 'Sara|Omar|Layla|Khaled|Nour|Yousef')

/**
 * The colour rules in gantt name G6:AH11 outright, which is 28 columns from G, so a change here
 * needs a change there. The last sample task starts at offset 24 and lasts 3 days, ending at
 * offset 26, inside the 0 to 27 shown.
 */
const GANTT_DAYS = 28

export function gantt(): BookData {
  const { title, sub, label, head, box, main, line } = PURPLE
  const starts = [0, 3, 8, 16, 20, 24]
  const lengths = [4, 6, 10, 6, 4, 3]
  const done = [1, 0.8, 0.4, 0, 0, 0]
  // Each date hangs on the one to its left: G5 reads the project start in B3, H5 is G5+1, and so
  // on to AH5. Changing B3 alone moves the whole scale.
  const days = block(6, GANTT_DAYS, (c, i) => (i ? `=${colName(c - 1)}5+1` : '=$B$3'))
  // The empty fourth row counts: it keeps the headings in row 5 and the tasks in rows 6 to 11,
  // where the formulas and colour rules look for them.
  const grid = [
    [cell(T('مخطط جانت', 'Gantt planner'), title)],
    [
      cell(
        T(
          'تتحرك الأشرطة مع تاريخ البداية ومدد المهام.',
          'The bars move with the start date and the durations.',
        ),
        sub,
      ),
    ],
    [cell(T('بداية المشروع', 'Project start'), label), cell(day(0), BOLD, DATE)],
    [],
    [
      ...row(Ts('المهمة|المسؤول|البداية|الأيام|النهاية|الإنجاز', 'Task|Owner|Start|Days|End|Done'), head),
      ...row(days, { ...head, fmt: 'd', size: 9 }),
    ],
    ...block(6, 6, (n, i) => {
      // The end day is part of the task, hence the -1: Design starts at offset 3, lasts 6 days and
      // ends at offset 8.
      const task = [phases()[i], owners()[i], `=$B$3+${starts[i]}`, lengths[i], `=C${n}+D${n}-1`, done[i]]
      return row(task, box, [undefined, undefined, DATE, CENTER, DATE, { ...PCT, ...CENTER }])
    }),
  ]
  // The first rule paints the finished share of a bar, the second its full length. Building starts
  // at offset 8 with 10 days at 40%, so offsets 8 to 11 are finished and the bar runs to 17.
  // Finished days meet both conditions, so the narrower rule stands first. The $ signs hold row 5
  // for dates and columns C to F for task facts while the rule moves over the grid.
  const cond = [
    rule('G6:AH11', '=AND(G$5>=$C6,G$5<$C6+ROUND($D6*$F6,0))', { fill: main }, true),
    rule('G6:AH11', '=AND(G$5>=$C6,G$5<=$E6)', { fill: line }),
  ]
  const widths = cols(170, 110, 90, 60, 90, 70, ...days.map(() => 24))
  return { sheets: [sheet(T('الخطة', 'Plan'), grid, { ...widths, freezeRows: 5, cond })] }
}

export function projectReport(): BookData {
  const { title, label, head, box, main } = PURPLE
  const [done, behind, onTrack] = Ts('مكتملة|متأخرة|حسب الخطة', 'Done|Behind|On track')
  // Planned hours, actual hours and share done, for the first five phases; Launch has no row here.
  const hours = [
    [40, 38, 1],
    [80, 86, 1],
    [200, 145, 0.6],
    [90, 25, 0.25],
    [30, 0, 0],
  ]
  // Overall progress is weighted by planned hours, so long phases count for more: 262.5 of 440
  // hours gives about 59.7%, where a plain average of the five shares would give 57%.
  const grid = [
    [cell(T('تقرير أداء المشروع', 'Project performance report'), title)],
    [],
    [cell(T('الساعات المخططة', 'Planned hours'), label), cell('=SUM(B7:B11)', BOLD)],
    [cell(T('الساعات الفعلية', 'Actual hours'), label), cell('=SUM(C7:C11)', BOLD)],
    [
      cell(T('الإنجاز الكلي', 'Overall progress'), label),
      cell('=SUMPRODUCT(B7:B11,D7:D11)/SUM(B7:B11)', BOLD, PCT),
    ],
    row(Ts('المرحلة|المخطط|الفعلي|الإنجاز|الحالة', 'Phase|Planned|Actual|Done|Status'), head),
    ...block(7, 5, (n, i) => {
      // A phase counts as behind when its hours exceed the planned hours earned so far by more
      // than 10. Building has 145 against 200*0.6+10 = 130, so it is behind; Testing has 25
      // against 32.5 and is on track. Completion is tested first, so Design stays done despite 86
      // hours for 80 planned.
      const status = `=IF(D${n}=1,"${done}",IF(C${n}>B${n}*D${n}+10,"${behind}","${onTrack}"))`
      return row([phases()[i], ...hours[i], status], box, [undefined, WHOLE, WHOLE, PCT, CENTER])
    }),
  ]
  // These compare with the very words written into the status formula, so both must keep using the
  // same variables.
  const cond = [
    textIs('E7:E11', done, GOOD),
    textIs('E7:E11', behind, BAD),
    textIs('E7:E11', onTrack, WARN),
    bars('D7:D11', main),
  ]
  const columns = chart('column', T('الساعات حسب المرحلة', 'Hours by phase'), 'A6:C11', 2, 6)
  return { sheets: [sheet(T('التقرير', 'Report'), grid, { ...cols(170, 90, 90, 80, 90), ...columns, cond })] }
}

export function timeline(): BookData {
  const { title, sub, head, box } = ORANGE
  const states = Ts('منجزة|قيد التنفيذ|قادمة', 'Done|In progress|Upcoming')
  const [done, going, upcoming] = states
  const about = Ts(
    'تحديد الأهداف والميزانية|اعتماد الرسوم والمواصفات|إنجاز النسخة الأولى|تجربة العمل وإصلاح الأخطاء|تدريب الفريق|التسليم والإعلان',
    'Set the goals and the budget|Approve drawings and details|Finish the first version|Try it out and mend faults|Train the team|Hand over and announce',
  )
  // Days from today, negative for the past, matched by index with the phases, descriptions and
  // owners.
  const offsets = [-14, -7, 3, 17, 31, 45]
  const grid = [
    [cell(T('الجدول الزمني للمشروع', 'Project timeline'), title)],
    [cell(T('تُحسب الأيام المتبقية من اليوم.', 'Days left are counted from today.'), sub)],
    [],
    row(
      Ts(
        'التاريخ|المرحلة|الوصف|المسؤول|الأيام المتبقية|الحالة',
        'Date|Phase|Description|Owner|Days left|Status',
      ),
      head,
    ),
    ...block(5, 9, (n, i) => {
      // Nine rows are made for six phases, so the last three stay empty but styled, ready for more
      // entries.
      const phase = about[i] ? [day(offsets[i]), phases()[i], about[i], owners()[i]] : ['', '', '', '']
      // The state is typed text, not worked out from the date: two done, one going, the rest
      // upcoming.
      const state = about[i] ? ([done, done, going][i] ?? upcoming) : ''
      // Past dates show 0 instead of a negative count. The empty test keeps spare rows blank.
      const line = [...phase, `=IF(A${n}="","",MAX(A${n}-TODAY(),0))`, state]
      return row(line, box, [DATE, BOLD, undefined, undefined, CENTER, CENTER])
    }),
  ]
  const extra = {
    ...cols(90, 110, 280, 100, 100, 90),
    freezeRows: 4,
    validations: [list(states, 'F5:F14')],
    cond: [textIs('F5:F14', done, GOOD), textIs('F5:F14', going, WARN)],
  }
  return { sheets: [sheet(T('الجدول الزمني', 'Timeline'), grid, extra)] }
}

export function tracker(): BookData {
  const { title, label, head, box, main } = BLUE
  const priorities = Ts('عالية|متوسطة|منخفضة', 'High|Medium|Low')
  const states = Ts('لم تبدأ|قيد التنفيذ|منجزة', 'Not started|In progress|Done')
  const [high, medium, low] = priorities
  const [waiting, going, done] = states
  const names = Ts(
    'جمع المتطلبات|إعداد العرض|مراجعة العقد|تجهيز الموقع|كتابة التقرير الختامي',
    'Gather requirements|Prepare the offer|Review the contract|Set up the site|Write the final report',
  )
  const facts = [
    [high, day(2), done, 1],
    [high, day(5), going, 0.7],
    [medium, day(9), going, 0.35],
    [medium, day(14), waiting, 0],
    [low, day(21), waiting, 0],
  ]
  // Both counts reach row 15 although the samples end at row 10, so tasks added below are counted.
  // At the start they give 5 and 1.
  const figures = [
    T('عدد المهام', 'Tasks'),
    '=COUNTA(A6:A15)',
    T('المنجزة', 'Done'),
    `=COUNTIF(E6:E15,"${done}")`,
  ]
  const grid = [
    [cell(T('متابعة المشروع', 'Project tracker'), title)],
    [],
    row(figures, BOLD, [label, CENTER, label, CENTER]),
    [],
    row(
      Ts(
        'المهمة|المسؤول|الأولوية|موعد التسليم|الحالة|التقدم',
        'Task|Owner|Priority|Due date|Status|Progress',
      ),
      head,
    ),
    ...names.map((name, i) =>
      row([name, owners()[i], ...facts[i]], box, [undefined, undefined, CENTER, DATE, CENTER, PCT]),
    ),
  ]
  // The lists, the colours, the sample facts and the COUNTIF above share the same words, so a
  // state picked from the list is both coloured and counted.
  const extra = {
    ...cols(200, 100, 80, 90, 90, 110),
    freezeRows: 5,
    validations: [list(priorities, 'C6:C15'), list(states, 'E6:E15')],
    cond: [
      textIs('C6:C15', high, BAD),
      textIs('E6:E15', done, GOOD),
      textIs('E6:E15', going, WARN),
      bars('F6:F15', main),
    ],
  }
  return { sheets: [sheet(T('المهام', 'Tasks'), grid, extra)] }
}
