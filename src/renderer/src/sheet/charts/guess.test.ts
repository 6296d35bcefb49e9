// Everyday tables: what a new chart over each says, and the kind that is recommended first.

import { beforeAll, expect, test } from 'vitest'
import { loadWorld } from '../../drawing/charts'
import { rangeName } from '../model/address'
import { bookOf, CALC, type Typed } from '../testing/books'
import { ChartRoles, chartData, guessChart, rangeAround, recommendCharts } from '.'

// Small workbooks are typed in as rows, guessChart tells what their cells are, and chartData turns
// that guess into categories and series to compare with what is expected. The first table of cases
// runs through drawn, which writes the outcome as one line of text. The later tests look at single
// results: the range found around a cell, the places of points, hidden rows, levels of names, and
// the starts of a plan. Books are built anew within a test, but some tests hide rows between two
// readings, so the order of their calls matters. loadWorld runs once, before the first of them.
beforeAll(loadWorld)

/**
 * A date is a plain number whose format shows a date, and the guess tells the two apart by that
 * format alone: 46000 with it reads as 9/12/2025 and may name a row, while a bare 46000 would be a
 * measure.
 */
const day = (v: number): Typed => ({ v, s: { fmt: 'd/m/yyyy' } })
/**
 * Times are fractions of a day, so hour(6) is 0.25 and hour(12) is 0.5, which are the values
 * expected where times are drawn as a series.
 */
const hour = (v: number): Typed => ({ v: v / 24, s: { fmt: 'h:mm' } })
/**
 * The first column counts from 1 to 8760 and so names the rows. The last load is 8759 * 7 % 24 =
 * 17. The guess samples far fewer rows than these, but the chart has to hold them all.
 */
const HOURS = Array.from({ length: 8760 }, (_, i): Typed[] => [i + 1, (i * 7) % 24])

/** The categories, then each series with its name and values; of long ones the ends. */
function drawn(rows: Typed[][], range = `A1:${'ABCDEFGHIJKLM'[rows[0].length - 1]}${rows.length}`): string {
  // Without a range of its own, the table is taken whole: three cells in the first row and four
  // rows give A1:C4. The first row therefore has to be as wide as the widest, filled up with null,
  // and 13 columns are the most that the letters allow.
  const { book, sheet } = bookOf(rows)
  // The guess gives range, parts, byRow and visibleOnly, but no kind. The kind is set to 'column'
  // for reading the data, and the recommendation is then made from that data, so it doesn't depend
  // on a kind the guess would have chosen.
  const def = { type: 'column', title: '', ...guessChart(book, CALC, sheet, range) }
  const data = chartData(book, CALC, sheet, def)!
  // More than 12 entries shrink to the first, their count and the last, as '0 8760 17'. join
  // writes null as nothing, so a gap in the values shows up as spaces in the expected text: 30, 5
  // and null become '30 5 ' with a space at the end.
  const brief = (list: readonly unknown[]) =>
    (list.length > 12 ? [list[0], list.length, list.at(-1)] : list).join(' ')
  const lines = data.series.map(({ name, values }) => `${name}: ${brief(values)}`)
  return [recommendCharts(data)[0], brief(data.categories), ...lines].join(' | ')
}

// biome-ignore format: a case on a line
test.each<[string, Typed[][], string, string?]>([
  ['years across the top', [['City', 2023, 2024, 2025], ['Aden', 5, 7, 9], ['Sanaa', 8, 12, 20], ['Taiz', 11, 25, 30]], 'column | Aden Sanaa Taiz | 2023: 5 8 11 | 2024: 7 12 25 | 2025: 9 20 30'],
  ['more years than rows, without a corner', [[null, 2021, 2022, 2023], ['Tea', 5, 7, 9], ['Coffee', 8, 2, 4]], 'line | 2021 2022 2023 | Tea: 5 7 9 | Coffee: 8 2 4'],
  ['dates down the side', [['Date', 'Sales', 'Costs'], [day(46000), 5, 3], [day(46001), 7, 4], [day(46002), 6, 1]], 'line | 9/12/2025 10/12/2025 11/12/2025 | Sales: 5 7 6 | Costs: 3 4 1'],
  ['a column of texts between', [['Month', 'Product', 'Qty'], ['Jan', 'Tea', 5], ['Feb', 'Salt', 7], ['Mar', 'Tea', 2]], 'line | Jan Feb Mar | Qty: 5 7 2'],
  ['numbers that count, and dates at the end', [['No.', 'Item', 'Qty', 'Price', 'Total', 'Paid on'], [1, 'Tea', 5, 2, 10, day(46000)], [2, 'Salt', 7, 3, 21, day(46009)]], 'column | Tea Salt | Qty: 5 7 | Price: 2 3 | Total: 10 21'],
  ['totals at the end of rows and columns', [['Month', 'East', 'West', 'Total'], ['Mar', 5, 3, '=SUM(B2:C2)'], ['Apr', 7, 4, '=SUM(B3:C3)'], ['Total', 12, 7, 19]], 'line | Mar Apr | East: 5 7 | West: 3 4'],
  ['two columns chosen apart', [['Month', 'Note', 'Total'], ['Mar', 'x', 5], ['Apr', 'y', 7]], 'line | Mar Apr | Total: 5 7', 'A1:A3,C1:C3'],
  ['8,760 rows', [['Hour', 'Load'], ...HOURS], 'column | 1 8760 8760 | Load: 0 8760 17'],
  ['one row under its months', [['', 'Apr', 'May', 'Jun'], ['Visitors', 5, 7, 9]], 'line | Apr May Jun | Visitors: 5 7 9'],
  ['days over their numbers, without a name', [[day(46000), day(46001), day(46002)], [5, 7, 9]], 'line | 9/12/2025 10/12/2025 11/12/2025 | سلسلة 1: 5 7 9'],
  ['one row alone', [['Visitors', 5, 7, 9]], 'column | 1 2 3 | Visitors: 5 7 9'],
  ['an Arabic list with a total', [['الفرع', 'المبيعات'], ['عدن', 5], ['تعز', 7], ['الإجمالي', 12]], 'column | عدن تعز | المبيعات: 5 7'],
  ['years down the side in Arabic', [['السنة', 'الدخل', 'المصروف'], [2023, 5, 3], [2024, 7, 4], [2025, 9, 5]], 'line | 2023 2024 2025 | الدخل: 5 7 9 | المصروف: 3 4 5'],
  ['countries', [['البلد', 'السكان'], ['مصر', 110], ['اليمن', 35]], 'map | مصر اليمن | السكان: 110 35'],
  ['names that repeat', [['Region', 'Shop', 'Sales'], ['North', 'A', 1], ['North', 'B', 2], ['South', 'A', 3]], 'column | A B A | Sales: 1 2 3'],
  ['numbers alone', [[1, 9], [7, 4]], 'column | 1 2 | سلسلة 1: 1 7 | سلسلة 2: 9 4'],
  ['pairs of measures', [['ساعات الدراسة', 'الدرجة'], [2, 60], [5, 85], [3, 70], [1, 50]], 'scatter | 1 2 3 4 | ساعات الدراسة: 2 5 3 1 | الدرجة: 60 85 70 50'],
  ['telephone numbers, and averages at the end', [['الاسم', 'الجوال', 'الدرجة'], ['سارة', 777123456, 92], ['خالد', 711123456, 70], [null, null, '=AVERAGE(C2:C3)'], [null, null, '=MAX(C2:C3)']], 'column | سارة خالد | الدرجة: 92 70'],
  ['answers and devices, which no number names', [['Street', 'Yes', 'No'], ['Elm', 12, 30], ['Oak', 25, 5], ['Ash', 9, null]], 'column | Elm Oak Ash | Yes: 12 25 9 | No: 30 5 '],
  ['visits by device', [['Month', 'Desktop', 'Mobile'], ['Mar', 900, 1200], ['Apr', 800, 1500]], 'line | Mar Apr | Desktop: 900 800 | Mobile: 1200 1500'],
  ['a turnover in Arabic', [['السنة', 'رقم الأعمال', 'رقم الملف'], [2024, 52000, 7], [2025, 61000, 3]], 'line | 2024 2025 | رقم الأعمال: 52000 61000'],
  ['totals among others, and a sum of some', [['Item', 'Sum'], ['Total revenue', 90], ['Total costs', 60], ['Profit', 30], ['Tea', 5], ['Salt', 7], ['Total groceries', 12]], 'column | Total revenue Total costs Profit Tea Salt | Sum: 90 60 30 5 7'],
  ['subtotals after their groups', [['Group', 'Kit', 'Cost'], ['Ions', 'a', 5], ['Ions', 'b', 7], ['Ions Total', null, '=SUBTOTAL(9,C2:C3)'], ['Metals', 'c', 4], ['Metals Total', null, '=SUBTOTAL(9,C5:C5)'], ['Grand Total', null, '=SUBTOTAL(9,C2:C6)']], 'column | a b c | Cost: 5 7 4'],
  ['sums between and below, under any name', [['Part', 't'], ['Cement', 5], ['Ash', 7], ['Binders', '=B2+B3'], ['Sand', 4], ['Gravel', 2], ['Stones', '=SUM(B5:B6)'], ['All', '=B4+B7']], 'column | Cement Ash Sand Gravel | t: 5 7 4 2'],
  ['sums in the first row of their group', [['Place', 'Item', 'Cost'], ['Laboratory', null, '=SUM(C3:C4)'], [null, 'Press', 5], [null, 'Moulds', 7], ['Site', null, '=SUM(C6:C6)'], [null, 'Drill', 4]], 'column | Press Moulds Drill | Cost: 5 7 4'],
  ['taxes and deductions of what stands above', [['Post', 'Cost'], ['Rent', 5], ['Power', 7], ['Tax', '=SUM(B2:B3)*0.5'], ['Refund', '=B2-B3']], 'column | Rent Power Tax Refund | Cost: 5 7 6 -2'],
  ['quarters between months', [['Shop', 'Jan', 'Feb', 'Half', 'Mar', 'Apr', 'Half', 'Year'], ['A', 1, 2, '=B2+C2', 3, 4, '=E2+F2', '=D2+G2'], ['B', 5, 6, '=B3+C3', 7, 8, '=E3+F3', '=D3+G3']], 'line | Jan Feb Mar Apr | A: 1 2 3 4 | B: 5 6 7 8'],
  ['averages after the last month', [['Test', 'Jan', 'Feb', 'Mar', 'Mean', 'Half'], ['A', 1, 2, 6, '=AVERAGE(B2:C2,D2)', '=MEDIAN(B2:D2)'], ['B', 4, 5, 9, '=(B3+C3+D3)/3', '=MEDIAN(B3:D3)']], 'line | Jan Feb Mar | A: 1 2 6 | B: 4 5 9'],
  ['an average as a series of its own', [['Day', 'a', 'b', 'Mean'], [day(46000), 1, 3, '=AVERAGE(B2:C2)'], [day(46001), 5, 7, '=AVERAGE(B3:C3)']], 'line | 9/12/2025 10/12/2025 | a: 1 5 | b: 3 7 | Mean: 2 6'],
  ['a typed number that others are taken off', [['Answer', 'People'], ['Yes', 40], ['No', 25], ['None', '=B5-B2-B3'], ['Asked', 100]], 'column | Yes No None | People: 40 25 35'],
  ['sums that are rounded', [['Part', 'kg'], ['Ash', 5], ['Sand', 2], ['Both', '=ROUND(SUM(B2:B3),1)'], ['Clay', 4]], 'column | Ash Sand Clay | kg: 5 2 4'],
  ['months of which little was measured', [['Shop', 'Jan', 'Feb', 'Mar', 'Total'], ['A', 1, 'n.d.', 'n.d.', '=SUM(B2:D2)'], ['B', 4, 'n.d.', 'n.d.', '=SUM(B3:D3)'], ['C', 7, 8, 'n.d.', '=SUM(B4:D4)']], 'column | A B C | Jan: 1 4 7 | Feb:   8 | Mar:   '],
  ['a heading over several columns', [['Plant', 2025, null, 2026, null], [null, 'H1', 'H2', 'H1', 'H2'], ['Hamm', 1, 2, 3, 4], ['Soest', 5, 6, 7, 8], ['Unna', 9, 8, 7, 6]], 'column | Hamm Soest Unna | 2025 H1: 1 5 9 | 2025 H2: 2 6 8 | 2026 H1: 3 7 7 | 2026 H2: 4 8 6'],
  ['units under the headings', [['Sample', 'N', 'pH'], [null, 'mg/kg', '–'], ['F1', 5, 7.1], ['F2', 7, 6.4]], 'column | F1 F2 | N mg/kg: 5 7 | pH –: 7.1 6.4'],
  ['a record without a name of which nothing was measured', [['Sample', 'N'], [null, 'n.d.'], ['F1', 5], ['F2', 'n.d.'], ['F3', 9]], 'column |  F1 F2 F3 | N:  5  9'],
  ['sums of other lists', [['Cost', 'Sum', 'Of'], ['Rent', 5, 1], ['Power', 3, 2], ['Wages', '=SUM(C2:C3)', 4]], 'column | Rent Power Wages | Sum: 5 3 3 | Of: 1 2 4'],
  ['a group that is named once', [['Land', 'Town', 'Guests'], ['Egypt', 'Cairo', 5], [null, 'Giza', 7], ['Oman', 'Sur', 4]], 'column | Cairo Giza Sur | Guests: 5 7 4'],
  ['a count that was sorted by something else', [['Item', 'No', 'Price'], ['Cup', 3, 9], ['Bag', 1, 7], ['Hat', 4, 5]], 'column | Cup Bag Hat | Price: 9 7 5'],
  ['a title above', [['Sales 2026', null, null], ['Month', 'Plan', 'Actual'], ['Mar', 5, 7], ['Apr', 6, 9]], 'line | Mar Apr | Plan: 5 6 | Actual: 7 9'],
  ['times past midnight', [['Time', '°C'], [hour(20), 5], [hour(23), 7], [hour(2), 4]], 'line | 20:00 23:00 2:00 | °C: 5 7 4'],
  ['times of day beside repeated dates', [['Date', 'Time', '°C'], [day(46000), hour(6), 5], [day(46000), hour(18), 7], [day(46001), hour(6), 4]], 'line | 6:00 18:00 6:00 | °C: 5 7 4'],
  ['times that tell when something was measured', [['Well', 'Time', 'pH'], ['A', hour(6), 7], ['B', hour(7), 8]], 'column | A B | pH: 7 8'],
  ['times alone', [['Runner', 'Time'], ['A', hour(6)], ['B', hour(12)]], 'column | A B | Time: 0.25 0.5'],
  ['remarks after a calibration', [['mg/L', 'Abs', 'Note'], [0, 0, null], [1, 0.1, null], [5, 0.5, 'lost'], [20, 2, null]], 'column | 0 1 5 20 | Abs: 0 0.1 0.5 2'],
  ['who measured, after the measures', [['mg/L', 'Abs', 'By'], [0, 0, 'Ali'], [1, 0.1, 'Ali'], [5, 0.5, 'Sara']], 'column | 0 1 5 | Abs: 0 0.1 0.5'],
  ['little above the limit of detection', [['Sample No', 'Lead'], [1, '<0.1'], [2, 'n.d.'], [3, 0.4], [4, 'n/a'], [5, 'n.d.']], 'column | 1 2 3 4 5 | Lead:   0.4  '],
  ['results stored as texts', [['Day', 'pH', 'mV'], [1, '7.2', 5], [2, '7.1', 6], [4, 'n/a', 8]], 'column | 1 2 4 | pH:    | mV: 5 6 8'],
  ['a spectrum from the longest wave', [['nm', 'Abs'], [800, 0.1], [790, 0.3], [780, 0.2]], 'column | 800 790 780 | Abs: 0.1 0.3 0.2'],
  ['a column still to be filled', [['Month', 'Plan', 'Actual'], ['Mar', 5, null], ['Apr', 6, null]], 'line | Mar Apr | Plan: 5 6 | Actual:  '],
])('%s', (_name, rows, expected, range) => {
  // A case without a fourth entry passes undefined, for which drawn takes its default range. Rows
  // that would count twice are absent from the expected text: where None is '=B5-B2-B3', it is 100
  // - 40 - 25 = 35 and stays, while Asked, the 100 it was taken from, is dropped as the whole of
  // the other three.
  expect(drawn(rows, range)).toBe(expected)
})

// biome-ignore format: a case on a line
test.each<[string, Typed[][], string]>([
  ['a title and totals', [['Sales 2026', null], ['Month', 'Qty'], ['Mar', 5], ['Apr', 7], ['Total', '=SUM(B3:B4)'], ['Mean', '=B5/2']], 'A2:B4'],
  ['a tax, which the last total adds to the first', [['Bill', '€'], ['Ash', 5], ['Sand', 7], ['Net', '=SUM(B2:B3)'], ['Tax', '=B4*0.2'], ['To pay', '=B4+B5']], 'A1:B6'],
  ['totals of totals', [['Item', '€'], ['Ash', 5], ['Sand', 7], ['Net', '=SUM(B2:B3)'], ['Again', '=SUM(B2:B3)'], ['Both', '=B4+B5']], 'A1:B3'],
  ['a date above the headings', [[null, null, null, 'Day', day(46000)], ['Item', 'By', 'For', 'kg', 'm'], ['Ash', 'x', 'y', 2, 3], ['Sand', 'z', 'y', 5, 8]], 'A2:E4'],
  ['years over several headings', [[null, 2025, null, 2026, null], ['Ward', 'Urgent', 'Other', 'Urgent', 'Other'], ['East', 1, 2, 3, 4], ['West', 5, 6, 7, 8]], 'A1:E4'],
])('around a single cell: %s', (_name, rows, expected) => {
  // Rows and columns count from zero, so 2, 0 is A3, a filled cell in all of these tables. In the
  // first case that is 'Mar': the range reaches up to the headings in row 2 but not to the title,
  // and ends at row 4, before the total and the mean.
  const { book, sheet } = bookOf(rows)
  expect(rangeName(rangeAround(book, sheet, CALC, 2, 0))).toBe(expected)
})

test('a point stands at the time of its day, also where the day is written once', () => {
  const { book, sheet } = bookOf([
    ['Well', 'Date', 'Time', '°C'],
    ['A', day(46000), hour(6), 5],
    ['A', null, hour(18), 7],
    ['A', day(46001), hour(6), 4],
  ])
  // The roles are written by hand here instead of guessed, with well, date and time all as labels,
  // so that the test depends on how chartData reads them and not on the guess.
  const parts = { headings: 'A1:D1', labels: 'A1:C4', leftOut: '' }
  const data = (more = {}) =>
    chartData(book, CALC, sheet, { type: 'scatter', title: '', range: 'A1:D4', parts, ...more })!
  // Day and time are added up: 46000 + 6 / 24 = 46000.25. The second record has no date of its own
  // and takes the 46000 above it, which gives 46000.75.
  expect(data().xValues).toEqual([46000.25, 46000.75, 46001.25])
  // Keys of rows count from zero too, so '1' is the first record, the one that holds the written
  // date. Its point goes once visibleOnly is set, yet the next record must still find its day in
  // the hidden row.
  sheet.rows.set('1', { hidden: true })
  expect(data({ visibleOnly: true }).xValues).toEqual([46000.75, 46001.25])
})

test('a kind without names draws the first column of numbers, too, but not one that counts', () => {
  // What decides is whether the first column measures something. 1, 2, 4 under 'a' rises by uneven
  // steps, so it names the rows but is also marked as measured, and a box plot draws it. 'No.' is
  // a word for numbering, and 1, 2, 3 goes up by one each time, so under 'Run' it counts the rows
  // whatever its name; neither is drawn.
  const names = (heading: string, type: string, last = 4) => {
    const { book, sheet } = bookOf([
      [heading, 'b'],
      [1, 5],
      [2, 4],
      [last, 6],
    ])
    const def = { type, title: '', ...guessChart(book, CALC, sheet, 'A1:B4') }
    return chartData(book, CALC, sheet, def)!.series.map(({ name }) => name)
  }
  expect([names('a', 'box'), names('a', 'column')]).toEqual([['a', 'b'], ['b']])
  expect([names('No.', 'box'), names('Run', 'box', 3)]).toEqual([['b'], ['b']])
})

test('subtotals are drawn in place of records that are folded away', () => {
  const { book, sheet } = bookOf([
    ['Group', 'Cost'],
    ['Ions', 5],
    ['Ions Total', '=SUBTOTAL(9,B2:B2)'],
    ['Metals', 4],
    ['Metals Total', '=SUBTOTAL(9,B4:B4)'],
    ['Grand Total', '=SUBTOTAL(9,B2:B5)'],
  ])
  // Hiding adds up, as the calls share one sheet: by the third call both rows '1' and '3' are
  // hidden. The guess is made again after hiding, because which subtotals are left out depends on
  // the rows that are still drawn.
  const names = (...hidden: string[]) => {
    for (const r of hidden) sheet.rows.set(r, { hidden: true })
    const def = { type: 'pie', title: '', ...guessChart(book, CALC, sheet, 'A1:B6') }
    return chartData(book, CALC, sheet, def)!.categories.join(', ')
  }
  // A sum is left out as long as a row it covers is drawn. With Ions hidden, its total has nothing
  // drawn beneath it and takes its place. The grand total covers B2:B5, where at least the two
  // subtotals remain, so it never appears.
  expect([names(), names('1'), names('3')]).toEqual([
    'Ions, Metals',
    'Ions Total, Metals',
    'Ions Total, Metals Total',
  ])
})

test('a group that is named beside its sum keeps its name when the sum is left out', () => {
  const { book, sheet } = bookOf([
    ['Place', 'Item', 'Cost'],
    ['Laboratory', null, '=SUM(C3:C4)'],
    [null, 'Press', 5],
    [null, 'Moulds', 7],
    ['Site', null, '=SUM(C6:C6)'],
    [null, 'Drill', 4],
  ])
  const def = { type: 'sunburst', title: '', ...guessChart(book, CALC, sheet, 'A1:C6') }
  // The rows of Laboratory and Site are sums and are left out, so three records remain: Press,
  // Moulds and Drill. The name moves to the first record of its group, and Moulds, the second of
  // Laboratory, has an empty one.
  expect(chartData(book, CALC, sheet, def)!.levels?.[0]).toEqual(['Laboratory', '', 'Site'])
})

test('parts of three levels are named by the innermost', () => {
  const { book, sheet } = bookOf([
    ['Land', 'Region', 'Town', 'Guests'],
    ['Jordan', 'North', 'Irbid', 4],
    ['Jordan', 'North', 'Jerash', 2],
    ['Egypt', 'South', 'Aswan', 3],
  ])
  // Label columns are added as long as names repeat: Jordan stands twice, and so does Jordan with
  // North, so Town becomes the third. Guests is left as the one measure.
  const def = { type: 'sunburst', title: '', ...guessChart(book, CALC, sheet, 'A1:D4') }
  const { categories, levels } = chartData(book, CALC, sheet, def)!
  // The categories come from the last label column, and levels begins with the outermost one, here
  // the land.
  expect([categories.join(' '), levels?.[0].join(' ')]).toEqual(['Irbid Jerash Aswan', 'Jordan Jordan Egypt'])
})

test('a plan begins its stacked bars on their days, which other kinds and other lists leave out', () => {
  // The start date is written by the formatter that comes with starts. Where a chart has none, the
  // optional call gives undefined, which join writes as nothing, and the text ends in a space, as
  // 'Days '.
  const drawnAs = (type: string, heading: string) => {
    const { book, sheet } = bookOf([
      ['Task', 'Start', heading],
      ['Dig', day(46000), 5],
      ['Build', day(46004), 9],
    ])
    const def = { type, title: '', ...guessChart(book, CALC, sheet, 'A1:C3') }
    const { series, starts } = chartData(book, CALC, sheet, def)!
    return [...series.map(({ name }) => name), starts?.write(46000)].join(' ')
  }
  expect(drawnAs('stackedBar', 'Days')).toBe('Start Days 9/12/2025')
  expect([drawnAs('column', 'Days'), drawnAs('stackedBar', 'Paid')]).toEqual(['Days ', 'Paid '])
})

test.each<[string, Typed[], boolean]>([
  ['the end is worked out with them', [day(46000), 5, '=B2+C2-1'], true],
  ['the end of working days is', [day(46000), 5, '=WORKDAY.INTL(B2,C2-1,7)'], true],
  ['they are worked out from the end', [day(46000), '=D2-B2+1', day(46004)], true],
  ['working days are', [day(46000), '=NETWORKDAYS(B2,D2,$F$1:$F$3)', day(46004)], true],
  ['weeks are', [day(46000), '=(D2-B2)/7', day(46014)], false],
  ['an amount stands beside a due date', [day(46000), 5, '=B2+30'], false],
  ['an amount is what is left of others', [day(46000), '=D2-E2', 9, 4], false],
])('numbers under any name are the days of a plan, or not: %s', (_, cells, isPlan) => {
  // The cells after the span lie in D2 and E2, outside the charted A1:C2, but their formulas still
  // tell what the span is. '=B2+C2-1' makes 46000 + 5 - 1 = 46004, the last of five days, so C2
  // counts days. '=B2+30' doesn't read C2 at all, and '=(D2-B2)/7' gives 2, which are weeks.
  const { book, sheet } = bookOf([
    ['Task', 'Start', 'Span'],
    ['Dig', ...cells],
  ])
  const { parts } = guessChart(book, CALC, sheet, 'A1:C2')
  // The starts include their heading, so they reach from B1 to B2. Without a plan the field is
  // absent, not an empty text.
  expect(parts?.starts).toBe(isPlan ? 'B1:B2' : undefined)
})

test('a plan keeps its days when another column has a new role, until they get one themselves', () => {
  const { book, sheet } = bookOf([
    ['Task', 'Start', 'Days', 'Days off'],
    ['Dig', day(46000), 5, 1],
    ['Build', day(46004), 9, 2],
  ])
  const def = { type: 'stackedBar', title: '', ...guessChart(book, CALC, sheet, 'A1:D3') }
  // Both calls set out from the same def, so the second doesn't build on the first. Columns count
  // from zero: 3 is 'Days off' and 1 is 'Start'.
  const without = (column: number) =>
    ChartRoles.of(book, CALC, sheet, def)!.withColumn(column, 'leftOut').parts
  // The guess already leaves out the dates in B, since they are drawn as starts and not as a
  // series, and leaving out D joins the two ranges. When B is given that same role by hand, its
  // starts go, and toEqual makes sure that none are left over.
  expect(without(3)).toMatchObject({ leftOut: 'B1:B3,D1:D3', starts: 'B1:B3' })
  expect(without(1)).toEqual({ headings: 'A1:D1', labels: 'A1:A3', leftOut: 'B1:B3' })
})
