// The basic templates: the blank workbook, a monthly budget, an invoice and a task list.

import type { BookData, CellStyle } from '../model/records'
import { BOLD, block, CENTER, cell, cols, DATE, GREEN, MONEY, PCT, row, SIGNED, sheet, T, Ts } from './blocks'

/**
 * Unlike `GREEN.head`, this has no borders.
 */
const HEAD: CellStyle = { b: true, color: '#ffffff', fill: GREEN.main, ha: 'center', va: 'middle' }
const TITLE: CellStyle = { b: true, size: 18, color: '#0b5a2f' }
const BOX = GREEN.box

export const blank = (): BookData => ({ sheets: [sheet(T('ورقة1', 'Sheet1'), [])] })

/**
 * The formulas name fixed rows: income in 3, items in 6 to 11, total in 12. The empty arrays are
 * blank rows that hold these places, so adding or removing a row means changing the formulas too.
 */
export function budget(): BookData {
  const items = Ts(
    'الإيجار|الطعام|المواصلات|الفواتير|التعليم|الترفيه',
    'Rent|Food|Transport|Bills|Education|Leisure',
  )
  const planned = [350, 250, 80, 90, 120, 60]
  const actual = [350, 275, 70, 95, 120, 40]
  // One style for each column; SIGNED shows negatives in red. The difference is planned minus
  // actual, so food at 250 - 275 gives a red 25, and the income left is 1200 - 950 = 250.
  const amounts = [undefined, MONEY, MONEY, SIGNED]
  const grid = [
    [cell(T('الميزانية الشهرية', 'Monthly budget'), TITLE)],
    [],
    row([T('الدخل الشهري', 'Monthly income'), 1200], BOLD, amounts),
    [],
    row(Ts('البند|المخطط|الفعلي|الفرق', 'Item|Planned|Actual|Difference'), HEAD),
    ...block(6, 6, (n, i) => row([items[i], planned[i], actual[i], `=B${n}-C${n}`], BOX, amounts)),
    row([T('المجموع', 'Total'), '=SUM(B6:B11)', '=SUM(C6:C11)', '=SUM(D6:D11)'], GREEN.total, amounts),
    [],
    [cell(T('المتبقي من الدخل', 'Income left'), BOLD), null, cell('=B3-C12', BOLD, SIGNED)],
  ]
  return { sheets: [sheet(T('الميزانية', 'Budget'), grid, cols(170, 100, 100, 100))] }
}

/**
 * The lines fill rows 8 to 15, which the subtotal in D16 adds up; tax is in row 17 and the total
 * in row 18. The samples give 150 + 50 + 90 = 290, with 46.40 tax at the 16% in B17, so 336.40.
 */
export function invoice(): BookData {
  const items = Ts('تصميم شعار|بطاقات عمل|ساعات استشارة', 'Logo design|Business cards|Consulting hours')
  const quantities = [1, 200, 3]
  const prices = [150, 0.25, 30]
  const large = { b: true, size: 13 }
  const grid = [
    [cell(T('فاتورة', 'Invoice'), TITLE), null, cell(T('رقم الفاتورة', 'Invoice no.'), BOLD), cell(1001)],
    [
      cell(T('اسم شركتك', 'Your company')),
      null,
      cell(T('التاريخ', 'Date'), BOLD),
      cell('=TODAY()', DATE, { ha: 'left' }),
    ],
    [],
    [cell(T('فاتورة إلى', 'Bill to'), BOLD)],
    [cell(T('اسم العميل', 'Client name'))],
    [],
    row(Ts('الوصف|الكمية|سعر الوحدة|المبلغ', 'Description|Quantity|Unit price|Amount'), HEAD),
    ...block(8, 8, (n, i) => {
      // Rows past the three samples get empty texts, which leave only the style. Their amount
      // shows an empty text until a quantity is typed, and SUM passes over it.
      const line = [items[i] ?? '', quantities[i] ?? '', prices[i] ?? '', `=IF(B${n}="","",B${n}*C${n})`]
      return row(line, BOX, [undefined, CENTER, MONEY, MONEY])
    }),
    [null, null, cell(T('المجموع الفرعي', 'Subtotal'), BOLD), cell('=SUM(D8:D15)', MONEY)],
    [null, cell(0.16, PCT), cell(T('الضريبة', 'Tax'), BOLD), cell('=D16*B17', MONEY)],
    [null, null, cell(T('الإجمالي', 'Total'), large), cell('=D16+D17', MONEY, large, { fill: GREEN.soft })],
  ]
  return { sheets: [sheet(T('فاتورة', 'Invoice'), grid, cols(220, 80, 110, 110))] }
}

export function tasks(): BookData {
  // `done` goes both into the status cells and into the COUNTIF below, so the two match in either
  // language.
  const [waiting, going, done] = Ts('لم تبدأ|قيد التنفيذ|منجزة', 'Not started|In progress|Done')
  const names = Ts(
    'إعداد التقرير الشهري|الاتصال بالمورّد|دفع الفواتير|التحضير للاجتماع',
    'Write the monthly report|Call the supplier|Pay the bills|Prepare the meeting',
  )
  // Days from today, written into a TODAY() formula, so these due dates move on with each new day.
  const days = [2, 5, 1, 9]
  const states = [going, waiting, done, waiting]
  // The count reaches to row 50, beyond the four samples, so tasks added below are counted too. It
  // starts as the text "1 / 4".
  const grid = [
    [cell(T('قائمة المهام', 'Task list'), TITLE)],
    [cell(T('المنجز', 'Done'), BOLD), cell(`=COUNTIF(D4:D50,"${done}")&" / "&COUNTA(A4:A50)`)],
    row(Ts('المهمة|المسؤول|موعد التسليم|الحالة', 'Task|Owner|Due date|Status'), HEAD),
    ...names.map((name, i) =>
      row([name, '', `=TODAY()+${days[i]}`, states[i]], BOX, [undefined, undefined, DATE]),
    ),
  ]
  return { sheets: [sheet(T('المهام', 'Tasks'), grid, { ...cols(200, 120, 100, 100), freezeRows: 3 })] }
}
