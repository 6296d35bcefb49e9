// Templates that go by the calendar.

import { key } from '../model/address'
import type { BookData } from '../model/records'
import {
  BLUE,
  BOLD,
  block,
  CENTER,
  cell,
  cols,
  DATE,
  day,
  GOOD,
  list,
  months,
  ORANGE,
  row,
  sheet,
  T,
  Ts,
  textIs,
  WARN,
} from './blocks'

/**
 * Each day is a formula that reads the year in C2, so typing another year there redraws all twelve
 * months.
 */
export function calendar(): BookData {
  const { title, label, main, soft } = BLUE
  const head = [
    [cell(T('التقويم السنوي', 'Yearly calendar'), title)],
    [cell(T('السنة', 'Year'), label), null, cell(new Date().getFullYear(), BOLD, CENTER, { fill: soft })],
  ]
  // Three months of seven columns, with narrow gaps at columns 7 and 15, counted from 0.
  const widths = cols(...block(0, 23, c => (c % 8 === 7 ? 14 : 30)))
  const page = sheet(T('التقويم', 'Calendar'), head, { ...widths, gridlines: false })
  const cells = page.cells!
  // Four digits are wider than one day.
  const merges = { [key(1, 2)]: { bottom: 1, right: 3 } }
  const weekdays = Ts('أحد|اثن|ثلا|أرب|خمي|جمع|سبت', 'S|M|T|W|T|F|S')
  months().forEach((name, m) => {
    // Counted from 0. A month takes nine rows: its name, the weekdays, six weeks and a blank one.
    // April (m = 3) therefore starts at row 12, column 0.
    const [top, left] = [3 + 9 * Math.floor(m / 3), 8 * (m % 3)]
    const first = `DATE($C$2,${m + 1},1)`
    cells[key(top, left)] = cell(name, BOLD, CENTER, { color: '#ffffff', fill: main })
    merges[key(top, left)] = { bottom: top, right: left + 6 }
    weekdays.forEach((text, c) => {
      cells[key(top + 1, left + c)] = cell(text, label, CENTER, { size: 9 })
    })
    // Six weeks are needed: 31 days that begin on a Saturday reach the 37th place.
    for (let i = 0; i < 42; i++) {
      // WEEKDAY gives 1 for Sunday, so the first place is the Sunday on or before the 1st. If the
      // 1st is a Wednesday (4), i = 0 gives three days earlier and i = 3 the 1st itself; days of
      // neighbouring months stay empty.
      const date = `${first}-WEEKDAY(${first})+${i + 1}`
      const formula = `=IF(MONTH(${date})=${m + 1},DAY(${date}),"")`
      cells[key(top + 2 + Math.floor(i / 7), left + (i % 7))] = cell(formula, CENTER, { size: 10 })
    }
  })
  return { sheets: [{ ...page, merges }] }
}

export function socialCalendar(): BookData {
  const { title, head, box } = ORANGE
  const networks = ['Instagram', 'Facebook', 'X', 'LinkedIn', 'YouTube']
  const states = Ts('فكرة|قيد الكتابة|مجدول|منشور', 'Idea|Writing|Scheduled|Posted')
  // Taken from the same array as the dropdown, so a state picked there matches the colouring rules
  // exactly.
  const [idea, writing, scheduled, posted] = states
  const topics = Ts(
    'إطلاق المنتج الجديد|نصائح الأسبوع|سؤال للمتابعين|قصة نجاح عميل|جولة في الورشة|عرض نهاية الأسبوع',
    'The new product|Tips of the week|A question for followers|A client tells|A tour of the workshop|Weekend offer',
  )
  const kinds = Ts('صورة|مقال|نص|مقال|فيديو|قصة', 'Picture|Article|Text|Article|Video|Story')
  const offsets = [0, 2, 4, 7, 9, 11]
  const reached = [posted, scheduled, scheduled, writing, idea, idea]
  const grid = [
    [cell(T('تقويم وسائل التواصل', 'Social media calendar'), title)],
    [],
    row(Ts('التاريخ|القناة|الموضوع|النوع|الحالة', 'Date|Channel|Topic|Type|Status'), head),
    ...block(0, 12, i => {
      // Six posts are filled in and six rows stay empty but styled, up to row 15, where the lists
      // and rules end as well. `i % 5` starts the networks over, so the sixth post is on the first
      // one again.
      const post = topics[i]
        ? [day(offsets[i]), networks[i % 5], topics[i], kinds[i], reached[i]]
        : Array(5).fill('')
      return row(post, box, [DATE, undefined, undefined, undefined, CENTER])
    }),
  ]
  const extra = {
    ...cols(90, 100, 260, 80, 100),
    freezeRows: 3,
    validations: [list(networks, 'B4:B15'), list(states, 'E4:E15')],
    cond: [textIs('E4:E15', posted, GOOD), textIs('E4:E15', scheduled, WARN)],
  }
  return { sheets: [sheet(T('المنشورات', 'Posts'), grid, extra)] }
}
