// Everyday lists: what they are read as, and what AutoSum adds up below them.

import { expect, test } from 'vitest'
import { bookOf, CALC, put, type Typed, typedIn } from '../../testing/books'
import { parseRange, rangeName } from '../address'
import { autoSum } from '../autoSum'
import { columnTitle, listAt, wholeList } from './lists'
import { joinLists } from './newRecords'
import { groupSums } from './sums'

/**
 * The `!` holds for the literal names that the cases pass, such as 'B4:C4'. A name that cannot be
 * parsed would surface later, inside autoSum, and not here.
 */
const range = (name: string) => parseRange(name)!
/**
 * Bold can decide what a row is: with it, `Item | 2025` above two records is expected as one
 * heading row, while the plain `Tea | 2025` is expected as the first record of a list without
 * headings.
 */
const bold = (v: string | number): Typed => ({ v, s: { b: true } })
/**
 * The cell holds a plain number, and the format alone marks it as a day and not an amount. `v` is
 * an offset and no day of a month: day(31) and day(32) are 46031 and 46032, simply one after the
 * other.
 */
const day = (v: number): Typed => ({ v: 46_000 + v, s: { fmt: 'd/m/yyyy' } })
/**
 * The value stays a fraction and only its format shows a percentage: rate(0.4) is stored as 0.4
 * and reads 40%. That format is what sets a row of weights apart from a row of highest marks such
 * as 20 and 20.
 */
const rate = (v: number): Typed => ({ v, s: { fmt: '0%' } })
/**
 * One heading row and two records, to be spread below other rows. With two rows above them the
 * headings stand in row 3 and the records in rows 4 and 5, hence the A4:D5 in the cases that use
 * them. Numbers stand in the first column too, so a number there must not be taken for an amount
 * alone.
 */
const MARKS = [
  ['No', 'Name', 'Test 1', 'Test 2'],
  [1, 'Ali', 15, 6],
  [2, 'Mona', 12, 18],
]
/**
 * These rows are shared by many cases, so whatever builds a sheet from them must leave the arrays
 * unchanged, or one case would alter the next.
 */
const HEADS = ['Item', 'Qty']
const TEA = ['Tea', 5]
/**
 * Together with the 5 of TEA this makes 12, and the typed totals rely on it: `Grand Total | 12` is
 * expected to be left out of the records, whereas `Total | 40`, which is not their sum, is
 * expected to stay in as an item. Changing either amount means changing those cases as well.
 */
const OIL = ['Oil', 7]
/**
 * The second group of the grouped cases. Its amounts differ from those of TEA and OIL.
 */
const PENS = [
  ['Pen', 2],
  ['Ink', 3],
]

/** The list around the first amount of the last column, the rows with sums of its groups, and the sum below it. */
function read(rows: Typed[][], fn = 'SUM'): string {
  // `rows` needs at least one row, since the next line reads its last one without a check.
  const { book, sheet } = bookOf(rows)
  // The column comes from the length of the last row and not from the widest one. A case can
  // therefore choose it by padding: `['Counted by Ali', null]` has two cells, which gives column
  // B, while without the null the sum would be asked for in column A.
  const c = rows.at(-1)!.length - 1
  // It is the calculated value that counts, so a formula that yields a number will do. The first
  // row is passed over because its numbers may be headings: under `Item | 2024 | 2025` the search
  // in column C begins at the 6 below 2025. Where the column has no number, as in lists of texts,
  // the result is -1.
  const first = rows.findIndex((_, r) => r > 0 && typeof CALC.value(sheet, r, c) === 'number')
  // Math.max turns that -1 into 1, so a list of texts is looked up from its second row.
  const list = listAt(book, sheet, CALC, Math.max(1, first), c)
  // The keys are rows counted from 0, and adding 1 gives the numbers that a user sees: keys 3 and
  // 6 become `4,7`. Without group sums this is an empty string, which also drops the brackets
  // below.
  const sums = [...groupSums(book, sheet, CALC, list.records).keys()].map(r => r + 1).join()
  // A single cell right under the last row. As rows count from 0, `rows.length` is already the
  // next one: three rows give index 3, which is B4 for a list of two columns.
  const end = { top: rows.length, left: c, bottom: rows.length, right: c }
  // This comes after the list has been read because autoSum can write into the sheet, as the test
  // of selected lists below shows. A result is expected even when there is nothing to add up, in
  // which case its formula is `=SUM()`.
  const formula = autoSum(book, sheet, CALC, end, fn)!.formula
  // For example `A2:B7 1 (4,7) =SUM(B4,B7)`: the records, the number of heading rows, the rows
  // with group sums and the formula. A question mark follows the headings when the reading is
  // unsure, as in `A1:B3 0? =SUM()`.
  return `${rangeName(list.records)} ${list.headings}${list.isUnsure ? '?' : ''}${sums && ` (${sums})`} ${formula}`
}

// biome-ignore format: a case on a line
test.each<[string, Typed[][], string, string?]>([
  ['plain', [HEADS, TEA, OIL], 'A2:B3 1 =SUM(B2:B3)'],
  ['without headings', [TEA, OIL], 'A1:B2 0 =SUM(B1:B2)'],
  ['under a title', [['Sales'], HEADS, TEA, OIL], 'A3:B4 1 =SUM(B3:B4)'],
  ['whose first record lacks its amount', [HEADS, ['Salt'], TEA, OIL], 'A2:B4 1 =SUM(B2:B4)'],
  ['in which an amount is missing', [HEADS, TEA, ['Salt'], OIL], 'A2:B4 1 =SUM(B2:B4)'],
  ['with a label for each group', [HEADS, ['Food:'], TEA, OIL, ['Paper:'], ...PENS], 'A2:B7 1 =SUM(B6:B7)'],
  ['with a bold label for each group', [HEADS, [bold('Food')], TEA, OIL, [bold('Paper')], ...PENS], 'A2:B7 1 =SUM(B6:B7)'],
  ['with a total', [HEADS, TEA, OIL, ['All', '=SUM(B2:B3)']], 'A2:B3 1 =SUM(B4:B4)'],
  ['with a total and its mean', [HEADS, TEA, OIL, ['All', '=SUM(B2:B3)']], 'A2:B3 1 =AVERAGE(B2:B3)', 'AVERAGE'],
  ['with a total that adds cells', [HEADS, TEA, OIL, ['Both', '=B2+B3']], 'A2:B3 1 =SUM(B4:B4)'],
  ['with a typed total', [HEADS, TEA, OIL, ['Grand Total', 12]], 'A2:B3 1 =SUM(B4:B4)'],
  ['with a typed total in Arabic', [['الصنف', 'الكمية'], TEA, OIL, ['الإجمالي', 12]], 'A2:B3 1 =SUM(B4:B4)'],
  ['with an item that is called Total', [HEADS, TEA, OIL, ['Total', 40]], 'A2:B4 1 =SUM(B2:B4)'],
  ['with the total of its only record', [HEADS, TEA, ['All', '=SUM(B2)']], 'A2:B2 1 =SUM(B3:B3)'],
  ['with a total beside a typed count', [['Item', 'No', 'Qty'], ['Tea', 1, 5], ['Oil', 1, 7], ['Total', 9, '=SUM(C2:C3)']], 'A2:C3 1 =SUM(C4:C4)'],
  ['with a tax on its total', [HEADS, TEA, OIL, ['Net', '=SUM(B2:B3)'], ['Tax', '=B4*0.2']], 'A2:B3 1 =SUM(B4:B5)'],
  ['with a total and a note', [HEADS, TEA, OIL, ['All', '=SUM(B2:B3)'], ['Counted by Ali', null]], 'A2:B3 1 =SUM(B4:B4)'],
  ['of groups', [HEADS, TEA, OIL, ['Food', '=SUM(B2:B3)'], ...PENS, ['Paper', '=SUM(B5:B6)']], 'A2:B7 1 (4,7) =SUM(B4,B7)'],
  ['of groups that add cells', [HEADS, TEA, OIL, ['Food', '=B2+B3'], ...PENS, ['Paper', '=B5+B6'], ['All', '=B4+B7']], 'A2:B7 1 (4,7) =SUM(B8:B8)'],
  ['of groups, one of a single record', [HEADS, TEA, ['Food', '=SUM(B2:B2)'], ...PENS, ['Paper', '=SUM(B4:B5)']], 'A2:B6 1 (3,6) =SUM(B3,B6)'],
  ['of groups, and the best of all', [HEADS, TEA, OIL, ['Food', '=SUM(B2:B3)'], ...PENS, ['Paper', '=SUM(B5:B6)']], 'A2:B7 1 (4,7) =MAX(B2:B3,B5:B6)', 'MAX'],
  ['of groups with a total', [HEADS, TEA, OIL, ['Food', '=SUBTOTAL(9,B2:B3)'], ...PENS, ['Paper', '=SUBTOTAL(9,B5:B6)'], ['All', '=SUBTOTAL(9,B2:B6)']], 'A2:B7 1 (4,7) =SUM(B8:B8)'],
  ['with a tax on its total, by a typed rate', [['Item', 'Qty', 'Sum'], ['Tea', 5, '=B2*2'], ['Oil', 7, '=B3*2'], ['Net', null, '=SUM(C2:C3)'], ['Tax', rate(0.16), '=C4*B5']], 'A2:C3 1 =SUM(C4:C5)'],
  ['with a typed discount on its total', [HEADS, TEA, OIL, ['Net', '=SUM(B2:B3)'], ['Discount', -5], ['To pay', '=SUM(B4:B5)']], 'A2:B3 1 =SUM(B4:B6)'],
  ['with a budget, and what is left of it', [HEADS, TEA, OIL, ['Used', '=SUM(B2:B3)'], ['Budget', 50], ['Left', '=B5-B4']], 'A2:B3 1 =SUM(B4:B6)'],
  ['above its total and who signed it', [HEADS, TEA, OIL, [...PENS[0]], ['All', '=SUM(B2:B4)'], ['Signed', 'Ali'], ['On', day(5)]], 'A2:B4 1 =SUM(B5:B7)'],
  ['of titled groups', [HEADS, ['Food'], TEA, OIL, ['All food', '=SUM(B3:B4)'], ['Paper'], ...PENS, ['All paper', '=SUM(B7:B8)']], 'A2:B9 1 (5,9) =SUM(B5,B9)'],
  ['under counts of its states', [['Open', '=COUNTIF(C3:C4,"open")'], ['Task', 'Due', 'State'], ['Roof', day(1), 'open'], ['Door', day(2), 'done']], 'A3:C4 1 =SUM()'],
  ['under a title and a total', [['Shop'], ['All', '=SUM(B4:B5)'], HEADS, TEA, OIL], 'A4:B5 1 =SUM(B4:B5)'],
  ['with figures beside it', [['Name', 'Mark', 'Mean', '=AVERAGE(B2:B4)'], ['Ali', 5, 'Best', '=MAX(B2:B4)'], ['Mona', 7, 'Least', '=MIN(B2:B4)'], ['Sara', 9]], 'A2:B4 1 =SUM(B2:B4)'],
  ['with a count beside and below it', [HEADS, TEA, OIL, [...PENS[0]], [null, null, 'Most', '=MAX(B2:B4)']], 'A2:B4 1 =SUM(D5:D5)'],
  ['with its total right under the headings', [HEADS, ['All', '=SUM(B3:B4)'], TEA, OIL], 'A2:B4 1 (2) =SUM(B3:B4)'],
  ['of groups with their sums on top', [HEADS, ['Food', '=SUM(B3:B4)'], TEA, OIL, ['Paper', '=SUM(B6:B7)'], ...PENS], 'A2:B7 1 (2,5) =SUM(B3:B4,B6:B7)'],
  ['of months that carry their balance', [['Day', 'Item', 'Sum'], [day(1), 'Tea', 5], [day(2), 'Oil', 7], [null, 'Left', '=SUM(C2:C3)'], [day(31), 'Pen', 2], [day(32), 'Ink', 3], [null, 'Left', '=C4+SUM(C5:C6)']], 'A2:C6 1 (4) =SUM(C7:C7)'],
  ['that goes on from the balance of last month', [['Day', 'Sum', 'Left'], [day(1), 5, '=B2'], [day(2), 7, '=C2+B3'], ['January', '=SUM(B2:B3)', '=C3'], [day(32), 4, '=C4+B5']], 'A2:C5 1 (4) =SUM(C5:C5)'],
  ['that goes on so without days', [['Item', 'Sum', 'Left'], ['Tea', 5, '=B2'], ['Oil', 7, '=C2+B3'], ['January', '=SUM(B2:B3)', '=C3'], ['Pen', 4, '=C4+B5']], 'A2:C5 1 (4) =SUM(C5:C5)'],
  ['with a tax on its total, and a difference in every row', [['Item', 'Plan', 'Spent', 'Left'], ['Tea', 5, 4, '=B2-C2'], ['Oil', 7, 9, '=B3-C3'], ['Net', '=SUM(B2:B3)', '=SUM(C2:C3)', '=B4-C4'], ['Tax', '=B4*0.2', '=C4*0.2', '=B5-C5'], ['All', '=B4+B5', '=C4+C5', '=B6-C6']], 'A2:D3 1 =SUM(D4:D6)'],
  ['of groups, the last without a sum yet', [HEADS, TEA, OIL, ['Food', '=SUM(B2:B3)'], ...PENS], 'A2:B6 1 (4) =SUM(B5:B6)'],
  ['with a running balance', [['Day', 'In', 'Left'], [day(1), 5, '=B2'], [day(2), 7, '=C2+B3'], [day(3), 1, '=C3+B4']], 'A2:C4 1 =SUM(C2:C4)'],
  ['with a remark late beside its running total', [['Item', 'Qty', 'So far', 'Notes'], ...[2, 3, 4, 5, 6].map(r => ['Tea', r, `=SUM(B$2:B${r})`, r === 5 ? 'late' : null]), ['Oil', 7, '=SUM(B$2:B7)']], 'A2:D7 1 =SUM(C2:C7)'],
  ['with a remark late beside the mean of all', [['Name', 'Mark', 'Mean', 'Notes'], ...[2, 3, 4, 5, 6].map(r => ['Ali', r, '=AVERAGE(B$2:B$7)', r === 5 ? 'late' : null]), ['Mona', 7, '=AVERAGE(B$2:B$7)']], 'A2:D7 1 =SUM(C2:C7)'],
  ['with a total under its balances and no remarks yet', [['Item', 'Qty', 'So far', 'Notes'], ...[2, 3, 4, 5].map(r => ['Tea', r, `=SUM(B$2:B${r})`]), ['All', null, '=SUM(B2:B5)']], 'A2:D5 1 =SUM(C6:C6)'],
  ['under years', [['Item', 2024, 2025], ['Tea', 5, 6], ['Oil', 7, 3]], 'A2:C3 1 =SUM(C2:C3)'],
  ['under this year and the last', [['Item', 'By', 2026, 'Key', 2025], ['Tea', 'kg', 5, 1, 6], ['Oil', 'l', 7, 2, 3]], 'A2:E3 1 =SUM(E2:E3)'],
  ['under three years back from a round one', [['Item', 2000, 1999, 1998], ['Tea', 5, 6, 4], ['Oil', 7, 3, 2]], 'A2:D3 1 =SUM(D2:D3)'],
  ['that begins with a price and an offer', [['Laptop', 2000, 1999], ['Tea', 5, 6], ['Oil', 7, 3]], 'A1:C3 0 =SUM(C1:C3)'],
  ['under one year in bold', [[bold('Item'), bold(2025)], TEA, OIL], 'A2:B3 1 =SUM(B2:B3)'],
  ['that begins with an amount like a year', [['Tea', 2025], OIL], 'A1:B2 0 =SUM(B1:B2)'],
  ['under years alone', [[2024, 2025], [500, 600], [700, 300]], 'A2:B3 1 =SUM(B2:B3)'],
  ['under days late', [['Who', 'Total', 0, 30, 60], ['Ali', 9, 5, 4, 0], ['Mona', 6, 1, 2, 3]], 'A2:E3 1 =SUM(E2:E3)'],
  ['of amounts that begin without a name', [['Ali', 4, 5, 9], ['Mona', 1, 2, 3]], 'A1:D2 0 =SUM(D1:D2)'],
  ['under names and units', [['Sample', 'N'], [null, 'mg/kg'], ['F1', 5], ['F2', 7]], 'A3:B4 2 =SUM(B3:B4)'],
  ['under years over several columns', [[null, 2025, null, 2026, null], ['Ward', 'In', 'Out', 'In', 'Out'], ['East', 1, 2, 3, 4], ['West', 5, 6, 7, 8]], 'A3:E4 2 =SUM(E3:E4)'],
  ['under weights', [['7A'], ['Weight', null, rate(0.4), rate(0.6)], ...MARKS], 'A4:D5 2 =SUM(D4:D5)'],
  ['under highest marks', [['7A'], ['Highest', null, 20, 20], ...MARKS], 'A4:D5 1 =SUM(D4:D5)'],
  ['under weights and highest marks', [['Weight', null, rate(0.4), rate(0.6)], ['Highest', null, 20, 20], ...MARKS], 'A4:D5 3 =SUM(D4:D5)'],
  ['of numbers alone, with texts in one record', [[1, 2], [2, 4], ['new', 'note'], [4, 8], [5, 10]], 'A1:B5 0 =SUM(B4:B5)'],
  ['beside another', [['Item', 'Qty', null, 'Km'], ['Tea', 5, null, 8], ['Oil', 7, null, 9]], 'D2:D3 1 =SUM(D2:D3)'],
  ['under another one', [['Item', 'Sales'], TEA, ['All', '=SUM(B2:B2)'], [], ['Name', 'Pay'], ['Ali', 5], ['Mona', 7], ['All', '=SUM(B6:B7)']], 'A2:B2 1 =SUM(B8:B8)'],
  ['right under another one', [['Item', 'Sales'], TEA, OIL, ['All', '=SUM(B2:B3)'], ['Name', 'Pay'], ['Ali', 5], ['Mona', 7], ['All', '=SUM(B6:B7)']], 'A2:B8 1 (4,8) =SUM(B8:B8)'],
  ['right under another one with the same headings', [['Item', 'Sales'], TEA, OIL, ['All', '=SUM(B2:B3)'], ['Item', 'Sales'], ['Ink', 5], ['Pen', 7], ['All', '=SUM(B6:B7)']], 'A2:B8 1 (4,8) =SUM(B4,B8)'],
  ['right under a narrower one', [['Class', 'Fee'], ['1B', 3], ['2A', 4], [null, '=SUM(B2:B3)'], [1, 'Oil', 5], [2, 'Tea', 6], ['All', null, '=SUM(C5:C6)']], 'A2:C7 1 (4,7) =SUM(C7:C7)'],
  ['that goes on from the total above', [HEADS, TEA, ['Food', '=SUM(B2:B2)'], [], HEADS, ['Before', '=B3'], ...PENS, ['Paper', '=SUM(B6:B8)']], 'A2:B2 1 =SUM(B9:B9)'],
  ['without amounts yet, above its total and a limit', [['No', 'Item', 'Qty', 'Sum'], ...Array.from({ length: 10 }, (_, i) => [i, 'Tea', null, `=C${i + 2}*2`]), [null, 'All', '=SUM(C2:C11)'], [null, 'Limit', 20]], 'A2:D11 1 =SUM(C12:C13)'],
  ['of texts that are counted below', [['Name', 'City'], ['Ali', 'Cairo'], ['Mona', 'Giza'], ['Count', '=COUNTA(A2:A3)']], 'A2:B3 1 =SUM(B4:B4)'],
  ['of texts that are counted below, beside the least number wanted', [['Name', 'Grade', 'Mon'], ['Ali', 'Nurse', 'E'], ['Mona', 'Sister', 'L'], ['Early', 4, '=COUNTIF(C$2:C$3,"E")'], ['Late', 2, '=COUNTIF(C$2:C$3,"L")']], 'A2:C3 1 =SUM(C4:C5)'],
  ['of texts that are counted above', [['Count', '=COUNTA(A3:A4)'], ['Name', 'City'], ['Ali', 'Cairo'], ['Mona', 'Giza']], 'A3:B4 1 =SUM()'],
  ['of texts, each numbered by those above', [['No', 'Name'], [1, 'Ali'], ['=MAX(A$1:A2)+1', 'Mona'], ['=MAX(A$1:A3)+1', 'Sara']], 'A2:B4 1 =SUM()'],
  ['of codes and their names', [['Code', 'Name'], ['1.2.04', 'Ink'], ['1.1.01', 'Tea']], 'A1:B3 0? =SUM()'],
  ['of classes, one without a digit', [['KG', 'Ali'], ['1B', 'Mona'], ['1A', 'Sara']], 'A1:B3 0? =SUM()'],
  ['of addresses, most with a digit', [['Ali', 'ali@x.com'], ['Mona', 'mona85@x.com'], ['Huda', 'huda7@x.com'], ['Sara', 'sara@x.com']], 'A1:B4 0 =SUM()'],
  ['of telephone numbers', [['Name', 'Phone1', 'Phone2'], ['Ali', '0101234567', '0111234567'], ['Mona', '010 123 4568', 'none']], 'A2:C3 1 =SUM()'],
  ['of codes without headings', [['1.2.04', 'Ink'], ['1.1.01', 'Tea']], 'A1:B2 0 =SUM()'],
  ['of texts under bold headings', [[bold('Name'), bold('City')], ['Ali', 'Cairo'], ['Mona', 'Giza']], 'A2:B3 1 =SUM()'],
])('a list %s', (_name, rows, expected, fn) => {
  // A case of three parts leaves `fn` undefined, so the default of `read` applies and it asks for
  // SUM.
  expect(read(rows, fn)).toBe(expected)
})

test('a column is called by all of its headings', () => {
  const { book, sheet } = bookOf([
    ['Sample', 'N'],
    [null, 'mg/kg'],
    ['F1', 5],
    ['F2', 7],
  ])
  // Row 2, counted from 0, is F1, the first record below the two heading rows.
  const list = listAt(book, sheet, CALC, 2, 0)
  // The headings of a column are joined from top to bottom with a space, giving `N mg/kg`. The
  // empty cell under Sample adds nothing, not even a space.
  expect([0, 1].map(c => columnTitle(sheet, CALC, list, c))).toEqual(['Sample', 'N mg/kg'])
  // The whole list takes in just the lowest heading row: the records are A3:B4, and the range
  // starts at row 2 with the units, not at row 1 with the names.
  expect(rangeName(wholeList(list))).toBe('A2:B4')

  // Here the row above the headings holds weights, which count as a heading row for the reading
  // but must not become part of a title.
  const marks = bookOf([['Weight', null, rate(0.4), rate(0.6)], ...MARKS])
  const pupils = listAt(marks.book, marks.sheet, CALC, 2, 0)
  // Column C has 0.4 above `Test 1`, and column A has `Weight` above `No`. Both titles come from
  // the lower row alone, unlike `N mg/kg` above.
  expect([0, 1, 2].map(c => columnTitle(marks.sheet, CALC, pupils, c))).toEqual(['No', 'Name', 'Test 1'])
})

// biome-ignore format: a case on a line
test.each<[string, Typed[][], string, string[]]>([
  ['leaves out years', [['Item', 2024, 2025], ['Tea', 5, 6], ['Oil', 7, 3]], 'A1:C4', ['=SUM(B2:B3)', '=SUM(C2:C3)']],
  ['goes on beside the totals of other columns', [['Item', 'a', 'b'], ['Tea', 5, 6], ['Oil', 7, 3], ['All', '=SUM(B2:B3)']], 'B4:C4', ['=SUM(C2:C3)']],
  ['goes on beside totals above an empty row', [['Item', 'a', 'b'], ['Tea', 5, 6], ['Oil', 7, 3], [], ['All', '=SUM(B2:B3)']], 'B5:C5', ['=SUM(C2:C4)']],
  ['adds up totals under another list', [['Item', 'a', 'b', 'c'], ['Tea', 5, 6, 4], ['Oil', 7, 3, 2], [], ['Item', 'a', 'b'], ['Pen', 5, 6], ['Ink', 7, 3], ['All', '=SUM(B6:B7)', '=SUM(C6:C7)']], 'B8:D8', ['=SUM(B8:C8)']],
  ['adds up totals beside days', [['Item', 'a', 'b', 'Paid'], ['Tea', 5, 6, day(1)], ['Oil', 7, 3, day(2)], ['All', '=SUM(B2:B3)', '=SUM(C2:C3)']], 'B4:D4', ['=SUM(B4:C4)']],
  ['adds up the totals of all columns behind them', [['Item', 'a', 'b'], ['Tea', 5, 6], ['Oil', 7, 3], ['All', '=SUM(B2:B3)', '=SUM(C2:C3)']], 'B4:D4', ['=SUM(B4:C4)']],
  ['counts no group twice', [HEADS, TEA, OIL, ['Food', '=SUM(B2:B3)'], ...PENS], 'A1:B7', ['=SUM(B4,B5:B6)']],
  ['adds nothing under a total, and nothing beside headings', [['Item', 'a', 'b'], ['Tea', 5, 6], ['Oil', 7, 3], ['All', '=SUM(B2:B3)', '=SUM(C2:C3)']], 'B1:C4', ['=SUM(B2:C2)', '=SUM(B3:C3)', '=SUM(B4:C4)']],
])('the sum of a selected list %s', (_name, rows, selected, expected) => {
  const { book, sheet } = bookOf(rows)
  // Some cases bring formulas of their own, so the cells that exist beforehand are noted to tell
  // these from what autoSum adds.
  const before = new Set(sheet.cells.keys())
  // The selection reaches past the records into the cells that are to receive sums. In the case
  // that counts no group twice, row 7 is empty and gets `=SUM(B4,B5:B6)`: 12 for the food, then 2
  // and 3, which makes 17.
  autoSum(book, sheet, CALC, range(selected))
  // New cells with a formula are listed, in the order in which the sheet holds them. A formula put
  // over a cell that was there before would not appear, so the cases leave the cells for their
  // sums empty.
  const written = [...sheet.cells.entries()].flatMap(([k, { f }]) => (before.has(k) || !f ? [] : [f]))
  // The comparison covers order and number, so a surplus sum fails as well. For B1:C4 there are
  // three formulas, for rows 2 to 4, with none beside the headings and none under the totals.
  expect(written).toEqual(expected)
})

test('what is typed under an empty row below a list, or under its total, takes nothing from it', () => {
  // The list ends with its total in row 2, counted from 0. Column B holds nothing but formulas, so
  // one that was wrongly carried down would show there.
  const { book, sheet } = bookOf([
    ['Income', '=SUMIFS(Book!D:D,Book!C:C,A1)'],
    ['Costs', '=SUMIFS(Book!D:D,Book!C:C,A2)'],
    ['Profit', '=B1+B2'],
  ])
  // The order matters, as both turns use the same sheet. Row 4 comes first, while row 3 is still
  // empty between it and the total. Row 3 then tests the place right under the total.
  for (const r of [4, 3]) {
    put(book, sheet, [['Balance']], r)
    // Only the cell just typed is passed on, in column A, as after an entry by hand.
    joinLists(book, sheet, CALC, { top: r, left: 0, bottom: r, right: 0 })
    // The null is the point of the test: column B beside the new text stays empty, so neither the
    // SUMIFS nor the `=B1+B2` above was continued into that row.
    expect(typedIn(sheet)[r]).toEqual(['Balance', null])
  }
})
