// Templates of a business: stock, estimates, hours and sales.

import { weekday } from '../model/dates'
import type { BookData } from '../model/records'
import {
  BAD,
  BOLD,
  block,
  CENTER,
  cell,
  chart,
  cols,
  DATE,
  day,
  GREEN,
  MONEY,
  PCT,
  row,
  SLATE,
  sheet,
  T,
  TEAL,
  Ts,
  textIs,
  WHOLE,
} from './blocks'

export function inventory(): BookData {
  const { title, label, head, box } = TEAL
  // These words are written by the status formula, counted in B5 and matched by the colouring
  // rule, so all three must use the same text.
  const [reorder, inStock] = Ts('أعد الطلب|متوفر', 'Reorder|In stock')
  const items = Ts(
    'ورق طباعة|حبر أسود|أقلام زرقاء|ملفات|دباسات|شريط لاصق|صناديق شحن|ملصقات',
    'Printer paper|Black ink|Blue pens|Folders|Staplers|Tape|Shipping boxes|Labels',
  )
  // Quantity, reorder level and unit price, in the order of columns D to F and by the same index
  // as `items`.
  const stock = [
    [120, 50, 4.5],
    [8, 15, 22],
    [340, 100, 0.35],
    [60, 80, 0.8],
    [25, 10, 3.75],
    [90, 40, 0.6],
    [30, 60, 1.2],
    [500, 200, 0.05],
  ]
  const styles = [undefined, undefined, CENTER, WHOLE, WHOLE, MONEY, MONEY, CENTER]
  // The sums above the table cover rows 7 to 18, the twelve rows of the block. COUNT takes only
  // numbers, so the four unused rows don't count as items and B4 starts at 8.
  const grid = [
    [cell(T('مخزون المستودع', 'Warehouse inventory'), title)],
    [],
    [cell(T('قيمة المخزون', 'Stock value'), label), cell('=SUM(G7:G18)', BOLD, MONEY)],
    [cell(T('عدد الأصناف', 'Items'), label), cell('=COUNT(D7:D18)', BOLD)],
    [cell(T('يلزم طلبه', 'To reorder'), label), cell(`=COUNTIF(H7:H18,"${reorder}")`, BOLD)],
    row(
      Ts(
        'الرمز|الصنف|الموقع|الكمية|حد الطلب|سعر الوحدة|القيمة|الحالة',
        'Code|Item|Location|Quantity|Reorder at|Unit price|Value|Status',
      ),
      head,
    ),
    ...block(7, 12, (n, i) => {
      // An unused row still gets six empty entries, which keep its borders and formats and put the
      // two formulas in G and H.
      const item = items[i] ? [`A-${101 + i}`, items[i], `R${(i % 3) + 1}`, ...stock[i]] : Array(6).fill('')
      // Only a quantity strictly below the level is to be reordered: ink at 8 of 15 is, while a
      // quantity equal to its level counts as in stock.
      const status = `=IF(D${n}="","",IF(D${n}<E${n},"${reorder}","${inStock}"))`
      return row([...item, `=IF(D${n}="","",D${n}*F${n})`, status], box, styles)
    }),
  ]
  // The widths add up to 770 pixels, more than a page but not above the upright limit, so `sheet`
  // scales it to one upright page.
  const extra = {
    ...cols(90, 170, 70, 80, 80, 90, 100, 90),
    freezeRows: 6,
    cond: [textIs('H7:H18', reorder, BAD)],
  }
  return { sheets: [sheet(T('المخزون', 'Inventory'), grid, extra)] }
}

export function construction(): BookData {
  const { title, label, head, box, total } = SLATE
  const [cubic, square, lump] = Ts('م³|م²|مقطوع', 'm³|m²|Lump sum')
  const items = Ts(
    'الحفر|الخرسانة المسلحة|بناء الجدران|البلاط|الكهرباء|التمديدات الصحية',
    'Excavation|Reinforced concrete|Walls|Tiling|Electrical work|Plumbing',
  )
  // A lump sum has the quantity 1, so quantity times price gives the price itself.
  const amounts = [
    [cubic, 180, 6],
    [cubic, 95, 120],
    [square, 420, 14],
    [square, 210, 18],
    [lump, 1, 3200],
    [lump, 1, 2600],
  ]
  // A line under the table, with its rate in C, name in D and amount in E. The rate stands in a
  // cell that the formula reads, so typing another one recalculates the estimate; null leaves C
  // empty.
  const sum = (rate: number | null, name: string, formula: string) => [
    null,
    null,
    rate === null ? null : cell(rate, PCT),
    cell(name, BOLD),
    cell(formula, MONEY),
  ]
  // Overhead is taken on the subtotal and tax on both together. The samples give 27,940, then
  // 2,794 overhead, then 16% of 30,734 = 4,917.44, and a total of 35,651.44.
  const grid = [
    [cell(T('تقدير تكلفة البناء', 'Construction estimate'), title)],
    [],
    row(Ts('المشروع|اسم المشروع', 'Project|Project name'), {}, [label]),
    row(Ts('العميل|اسم العميل', 'Client|Client name'), {}, [label]),
    [],
    row(Ts('البند|الوحدة|الكمية|سعر الوحدة|المبلغ', 'Item|Unit|Quantity|Unit price|Amount'), head),
    ...block(7, 8, (n, i) => {
      const line = [items[i] ?? '', ...(amounts[i] ?? ['', '', '']), `=IF(C${n}="","",C${n}*D${n})`]
      return row(line, box, [undefined, CENTER, WHOLE, MONEY, MONEY])
    }),
    sum(null, T('المجموع الفرعي', 'Subtotal'), '=SUM(E7:E14)'),
    sum(0.1, T('مصاريف إدارية', 'Overhead'), '=E15*C16'),
    sum(0.16, T('الضريبة', 'Tax'), '=(E15+E16)*C17'),
    [null, null, null, ...row([T('الإجمالي', 'Total'), '=SUM(E15:E17)'], total, [undefined, MONEY])],
  ]
  return { sheets: [sheet(T('التقدير', 'Estimate'), grid, cols(220, 80, 80, 110, 120))] }
}

export function timesheet(): BookData {
  const { title, label, head, box, total } = TEAL
  const days = Ts(
    'الأحد|الاثنين|الثلاثاء|الأربعاء|الخميس|الجمعة|السبت',
    'Sunday|Monday|Tuesday|Wednesday|Thursday|Friday|Saturday',
  )
  // Goes back from today to the start of the week, so that row i can add i days and match `days`.
  // The dates are stored as plain serials and stay as they were when the workbook was made.
  const sunday = day(-weekday(day(0)))
  const time = { ...CENTER, fmt: 'h:mm' }
  const hours = { ...CENTER, fmt: '0.00' }
  // Empty cells for A to D, which put the names of the totals in E and their values in F.
  const before = [null, null, null, null]
  const grid = [
    [cell(T('سجل الدوام الأسبوعي', 'Weekly timesheet'), title)],
    [],
    row(Ts('الموظف|اسم الموظف', 'Employee|Your name'), {}, [label]),
    [cell(T('أجر الساعة', 'Hourly rate'), label), cell(6.5, BOLD, MONEY)],
    [],
    row(
      Ts('اليوم|التاريخ|الدخول|الخروج|الاستراحة (ساعة)|الساعات', 'Day|Date|In|Out|Break (hours)|Hours'),
      head,
    ),
    ...block(7, 7, (n, i) => {
      // Times are fractions of a day, hence the division by 24, while the break is in hours. From
      // 8:00 to 16:30 less 0.5 gives 8 hours; five such days make 40 hours and a pay of 260 at
      // 6.5. The last two days start empty.
      const worked = i < 5 ? [8 / 24, 16.5 / 24, 0.5] : ['', '', '']
      const line = [days[i], sunday + i, ...worked, `=IF(C${n}="","",(D${n}-C${n})*24-E${n})`]
      return row(line, box, [BOLD, DATE, time, time, CENTER, hours])
    }),
    [...before, cell(T('مجموع الساعات', 'Total hours'), total), cell('=SUM(F7:F13)', total, hours)],
    [...before, cell(T('الأجر', 'Pay'), total), cell('=F14*B4', total, MONEY, CENTER)],
  ]
  return { sheets: [sheet(T('الدوام', 'Timesheet'), grid, cols(100, 90, 80, 80, 110, 90))] }
}

export function monthlySales(): BookData {
  const { title, head, box, total } = GREEN
  const names = Ts('كانون 2|شباط|آذار|نيسان|أيار|حزيران', 'Jan|Feb|Mar|Apr|May|Jun')
  const store = [4200, 3900, 4600, 5100, 4800, 5600]
  const online = [1800, 2100, 2500, 2400, 3100, 3600]
  const styles = [undefined, WHOLE, WHOLE, WHOLE]
  const grid = [
    [cell(T('المبيعات الشهرية', 'Monthly sales'), title)],
    [],
    row(Ts('الشهر|المتجر|الإنترنت|المجموع', 'Month|Store|Online|Total'), head),
    ...block(4, 6, (n, i) => row([names[i], store[i], online[i], `=B${n}+C${n}`], box, styles)),
    row([T('المجموع', 'Total'), '=SUM(B4:B9)', '=SUM(C4:C9)', '=SUM(D4:D9)'], total, styles),
  ]
  // The range takes the headings and six months of both channels but neither the total column nor
  // the total row, which would dwarf the lines.
  const line = chart('lineMarkers', T('المبيعات حسب الشهر', 'Sales by month'), 'A3:C9', 2, 5)
  return { sheets: [sheet(T('المبيعات', 'Sales'), grid, { ...cols(100, 90, 90, 90), ...line })] }
}
