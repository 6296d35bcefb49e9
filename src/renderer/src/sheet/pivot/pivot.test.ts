import { expect, test } from 'vitest'
import { parseRange } from '../model/address'
import { serialOf } from '../model/dates'
import { createTable, setTotals } from '../model/lists/tableEdits'
import { shiftCells } from '../model/positions'
import type { PivotDef, PivotGroup, PivotValueField } from '../model/records'
import { toText } from '../model/values'
import { bookOf, CALC, put, type Typed } from '../testing/books'
import {
  cleanPivot,
  computePivot,
  FN_LABELS,
  inSourceFormat,
  pivotOf,
  pivotSource,
  recommendPivots,
  refreshPivot,
  usualSummary,
} from '.'

const SALES: Typed[][] = [
  ['City', 'Item', 'Year', 'Qty', 'Unit price'],
  ['West', 'tea', 2025, 1, 2],
  ['East', 'tea', 2025, 10, 3],
  [],
  ['East', 'rice', 2026, 20, 4],
  ['West', 'rice', 2026, 15, 5],
  ['East', 'tea', 2026, 4, 6],
]
const QTY = { col: 3, fn: 'sum' }
const TOTAL = 'الإجمالي الكلي'

const defOf = (fields: Partial<PivotDef>): PivotDef => ({
  source: 'A1:E20',
  name: 'P',
  rows: [0],
  cols: [],
  values: [QTY],
  at: { r: 0, c: 10 },
  ...fields,
})

function summary(fields: Partial<PivotDef>, data = SALES) {
  const { book, sheet } = bookOf(data)
  const output = computePivot(book, CALC, sheet, defOf(fields))
  if (typeof output === 'string') throw new Error(output)
  return output.rows
}

const lines = (rows: unknown[][]) => rows.map(row => row.join('|'))

// biome-ignore format: a table
test.each<[string, Partial<PivotDef>, string[]]>([
  ['no row field', { rows: [] }, ['|مجموع Qty', 'الإجمالي|50']],
  ['a filter, without totals', { cols: [2], filters: { 1: ['tea'] }, rowGrand: false, colGrand: false },
    ['City|2025|2026', 'East|10|4', 'West|1|']],
  ['two column fields and two values', { cols: [1, 2], filters: { 1: ['rice'] }, values: [QTY, { col: 0, fn: 'count' }] },
    ['City|rice / 2026 - مجموع Qty|rice / 2026 - عدد City|الإجمالي - مجموع Qty|الإجمالي - عدد City',
      'East|20|1|20|1', 'West|15|1|15|1', `${TOTAL}|35|2|35|2`]],
  ['sorted by value across groups', { rows: [0, 1], sort: { desc: true, by: 0 } },
    ['City|Item|مجموع Qty', 'East|rice|20', 'West|rice|15', 'East|tea|14', 'West|tea|1', `${TOTAL}||50`]],
  ['sorted by value within groups that have subtotals', { rows: [0, 1], sort: { desc: true, by: 0 }, subtotals: true },
    ['City|Item|مجموع Qty', 'East|rice|20', 'East|tea|14', 'East الإجمالي||34', 'West|rice|15', 'West|tea|1',
      'West الإجمالي||16', `${TOTAL}||50`]],
  ['sorted by the values of one column', { cols: [2], colGrand: false, sort: { desc: false, by: 0, under: '2026' } },
    ['City|2025|2026', 'West|1|15', 'East|10|24', `${TOTAL}|11|39`]],
  ['sorted by a column with gaps', { rows: [1], cols: [2], colGrand: false, sort: { desc: false, by: 0, under: '2025' } },
    ['Item|2025|2026', 'tea|11|4', 'rice||35', `${TOTAL}|11|39`]],
  ['compact', { rows: [0, 1], cols: [2], layout: 'compact', subtotals: true },
    [`City / Item|2025|2026|${TOTAL}`, 'East|10|24|34', '    rice||20|20', '    tea|10|4|14', 'West|1|15|16',
      '    rice||15|15', '    tea|1||1', `${TOTAL}|11|39|50`]],
  ['a calculated field works on sums', {
    values: [{ col: -1, fn: 'sum', calc: 'All' }], calcFields: [{ name: 'All', formula: "=Qty*'Unit price'" }] },
    ['City|مجموع All', 'East|442', 'West|112', `${TOTAL}|1000`]],
])('%s', (_name, fields, expected) => {
  expect(lines(summary(fields))).toEqual(expected)
})

test('a day is one item, in whatever forms it stands', () => {
  const day = (fmt: string) => ({ v: 46023, s: { fmt } })
  const data = [
    ['Day', 'Qty'],
    [day('dd/mm/yyyy'), 2],
    [day('d/m/yyyy'), 5],
  ]
  const rows = summary({ source: 'A1:B3', values: [{ col: 1, fn: 'sum' }] }, data)
  expect(rows.map(row => row[1])).toEqual(['مجموع Qty', 7, 7])
})

test('a date among the titles reads as it is shown', () => {
  const data = [
    ['City', { v: 46023, s: { fmt: 'yyyy-mm' } }],
    ['East', 7],
  ]
  expect(lines(summary({ values: [{ col: 1, fn: 'sum' }] }, data))[0]).toBe('City|مجموع 2026-01')
})

test.each([
  ['grand', ['0.2|0.48|0.68', '0.02|0.3|0.32', '0.22|0.78|1']],
  ['col', [`${10 / 11}|${24 / 39}|0.68`, `${1 / 11}|${15 / 39}|0.32`, '1|1|1']],
  ['row', [`${10 / 34}|${24 / 34}|1`, '0.0625|0.9375|1', '1|1|1']],
  ['running', ['10|24|', '11|39|', '||']],
  ['rank', ['1|1|', '2|2|', '||']],
  ['diff', ['||', '-9|-9|', '||']],
  ['pctDiff', ['||', '-0.9|-0.375|', '||']],
])('values shown as %s', (show, expected) => {
  const rows = summary({ cols: [2], values: [{ ...QTY, show }] })
  expect(lines(rows.slice(1).map(row => row.slice(1)))).toEqual(expected)
})

const [JAN, FEB, OCT] = [serialOf(2026, 0, 20), serialOf(2025, 1, 3), serialOf(2026, 9, 3)]

// biome-ignore format: a table
test.each<[string, Typed[], PivotGroup | undefined, string]>([
  ['blanks, numbers, texts', ['b', 10, null, '9', 'a'], undefined, '(فارغ) 9 10 a b'],
  ['a word in other letters', ['Food', 'قـلم', 'food', 'قلم'], undefined, 'Food قـلم'],
  ['dates, as dates', [OCT, FEB], undefined, `${FEB} ${OCT}`],
  ['months', [OCT, JAN, JAN + 1], { by: 'month' }, 'يناير أكتوبر'],
  ['months of years', [OCT, FEB, JAN, JAN + 365], { by: 'month' }, 'فبراير 2025 يناير 2026 أكتوبر 2026 يناير 2027'],
  ['quarters', [OCT, FEB, JAN], { by: 'quarter' }, '2025 Q1 2026 Q1 2026 Q4'],
  ['days', [OCT, JAN + 0.5, JAN], { by: 'day' }, '2026-01-20 2026-10-03'],
  ['bands', [99, 15, 2, 5, 14], { by: 'range', start: 5, end: 50 }, '<5 5-14 15-24 >=50'],
  ['bands of fractions', [7.1, 6.9, 6.5, 'n/a'], { by: 'range', start: 6.5, step: 0.5 }, '6.5-7 7-7.5 n/a'],
  ['whole bands with fractions', [9.7, 10], { by: 'range' }, '0-10 10-20'],
])('labels: %s', (_name, column, group, expected) => {
  const data = [['x', 'n'], ...column.map(value => [value, 1])]
  const rows = summary({ values: [{ col: 1, fn: 'sum' }], rowGrand: false, groups: group && { 0: group } }, data)
  expect(rows.slice(1).map(([label]) => label).join(' ')).toBe(expected)
})

test('outer labels that read as one number are not torn apart', () => {
  const data = [
    ['a', 'b'],
    ['1', 'y'],
    ['01', 'x'],
    ['1', 'x'],
  ]
  const rows = summary({ rows: [0, 1], values: [{ col: 0, fn: 'count' }], rowGrand: false }, data)
  expect(lines(rows.slice(1))).toEqual(['1|x|1', '1|y|1', '01|x|1'])
})

test('every summary agrees with its function, also for large numbers that are close', () => {
  const data = [['n'], [1_000_000_001], [1_000_000_002], ['text'], [1_000_000_003.5]]
  const { sheet } = bookOf(data)
  const names: Record<string, string> = { count: 'COUNTA', countNums: 'COUNT' }
  for (const fn of Object.keys(FN_LABELS)) {
    const expected = CALC.evalAt(`=${names[fn] ?? fn.toUpperCase()}(A2:A5)`, sheet, 0, 5) as number
    const figure = summary({ rows: [], values: [{ col: 0, fn }] }, data)[1][1] as number
    expect(figure / expected, fn).toBeCloseTo(1, 10)
    const failed = [...data.slice(0, 3), ['=1/0'], ['=NA()']]
    const failing = bookOf(failed).sheet
    expect(summary({ rows: [], values: [{ col: 0, fn }] }, failed)[1][1], fn).toBe(
      CALC.evalAt(`=${names[fn] ?? fn.toUpperCase()}(A2:A5)`, failing, 0, 5),
    )
  }
})

test.each<[PivotValueField['show'], string[]]>([
  ['none', ['5', '#DIV/0!', '3', '#DIV/0!']],
  ['grand', ['#DIV/0!', '#DIV/0!', '#DIV/0!', '#DIV/0!']],
  ['running', ['5', '#DIV/0!', '#DIV/0!', '']],
  ['rank', ['1', '#DIV/0!', '2', '']],
  ['diff', ['', '#DIV/0!', '#DIV/0!', '']],
])('an amount that failed is missing from no figure made of it: %s', (show, expected) => {
  const { book, sheet } = bookOf([
    ['City', 'Sum'],
    ['a', 5],
    ['b', 7],
    ['b', '=1/0'],
    ['c', 3],
  ])
  const def = { ...defOf({ values: [{ col: 1, fn: 'sum', show }] }), source: 'A1:B5', at: { r: 0, c: 3 } }
  refreshPivot(book, CALC, sheet, { id: 'p', def }, () => 0)
  expect([1, 2, 3, 4].map(r => toText(CALC.value(sheet, r, 4)))).toEqual(expected)
})

test('accounts and dates are numbers in the output too, with their formats, and formulas find them', () => {
  const month = (v: number) => ({ v, s: { fmt: 'mmm yyyy' } })
  const { book, sheet } = bookOf([
    ['Account', 'Month', 'Sum'],
    [5000, month(JAN), 10],
    [{ v: 4000, s: { fmt: '00000' } }, month(JAN), 20],
    [5000, month(FEB), 30],
    [{ v: '0701' }, month(FEB), 40],
  ])
  const def = defOf({ source: 'A1:C5', cols: [1], values: [{ col: 2, fn: 'sum' }] })
  expect(refreshPivot(book, CALC, sheet, { id: 'p', def }, () => 0)).toBeNull()
  const labels = [0, 1, 2, 3].map(r => sheet.cell(r, 10))
  expect(labels.map(cell => [cell?.v, cell?.s?.fmt]).slice(1)).toEqual([
    ['0701', undefined],
    [4000, '00000'],
    [5000, undefined],
  ])
  expect([sheet.cell(0, 11)?.v, sheet.cell(0, 11)?.s?.fmt]).toEqual([FEB, 'mmm yyyy'])
  put(book, sheet, [['=SUMIF(K2:K4,">=4000",N2:N4)', '=GETPIVOTDATA("Sum",K1,"Account",4000)']], 20)
  put(book, sheet, [['=GETPIVOTDATA("Sum",K1,"Account",5000,"Month","Feb 2025")']], 21)
  expect([CALC.value(sheet, 20, 0), CALC.value(sheet, 20, 1), CALC.value(sheet, 21, 0)]).toEqual([60, 20, 30])
})

test("a table's totals row is no record", () => {
  const { book, sheet } = bookOf(SALES)
  createTable(book, sheet, parseRange('A1:E7')!, true, 'green')
  setTotals(book, sheet, CALC, [...sheet.tables.keys()][0], true)
  const output = computePivot(book, CALC, sheet, defOf({ values: [{ col: 4, fn: 'sum' }] }))
  expect(sheet.cell(7, 4)?.f).toContain('SUBTOTAL')
  expect(output).toHaveProperty('rows.3', [TOTAL, 20])
})

// biome-ignore format: a table
test.each<[string, Partial<PivotDef>, Record<string, unknown>]>([
  ['tabular', { rows: [0, 1], cols: [2] }, {
    '"Qty",K1': 50,
    '"Qty",K1,"City","west","Item","tea"': 1,
    '"Qty",K1,"Year",2026,"Item","tea","City","East"': 4,
    '"Qty",K1,"Year",2025': 11,
    '"Qty",K1,"x","tea","y","West"': 1,
    '"Qty",K1,"City","East"': '#REF!',
    '"Qty",K1,"Item","tea"': '#REF!',
    '"Qty",K1,"City","North","Item","tea"': '#REF!',
    '"Qty",K1,"City","tea","Item","West"': '#REF!',
    '"Cost",K1': '#REF!' }],
  ['subtotals', { rows: [0, 1], cols: [2], subtotals: true, colGrand: false }, {
    '"Qty",K1,"City","West","Year",2026': 15,
    '"Qty",K1,"City","East","Year",2026': 24,
    '"Qty",K1,"City","East"': '#REF!' }],
  ['compact', { rows: [0, 1, 2], layout: 'compact', rowGrand: false }, {
    '"Qty",K1,"City","West"': 16,
    '"Qty",K1,"City","West","Item","tea","Year",2025': 1,
    '"Qty",K1': '#REF!' }],
  ['two values', { cols: [1, 2], values: [QTY, { col: 4, fn: 'max' }] }, {
    '"Qty",K1': 50,
    '"Unit price",K1,"City","West"': 5,
    '"أكبر قيمة Unit price",K1,"Year",2026,"Item","tea"': 6,
    '"Qty",K1,"Item","tea"': '#REF!' }],
])('GETPIVOTDATA, %s', (_name, fields, expected) => {
  const { book, sheet } = bookOf(SALES)
  refreshPivot(book, CALC, sheet, { id: 'p', def: defOf(fields) }, () => 0)
  const results = Object.keys(expected).map((args, i) => {
    put(book, sheet, [[`=GETPIVOTDATA(${args})`]], 30 + i)
    const value = CALC.value(sheet, 30 + i, 0)
    return [args, typeof value === 'object' ? value?.message : value]
  })
  expect(Object.fromEntries(results)).toEqual(expected)
})

test.each([
  ['no field', 1, 6],
  ['a column field', 2, '#REF!'],
  ['a value field', 3, '#REF!'],
])('GETPIVOTDATA takes no wrong cell when the source loses the column of %s', (_name, col, meanwhile) => {
  const { book, sheet } = bookOf(SALES)
  const def = defOf({ cols: [2], values: [QTY, { col: 4, fn: 'max' }] })
  refreshPivot(book, CALC, sheet, { id: 'p', def }, () => 0)
  put(book, sheet, [['=GETPIVOTDATA("Unit price",K1,"City","East")']], 30)
  const result = () => {
    const value = CALC.value(sheet, 30, 0)
    return typeof value === 'object' ? value?.message : value
  }
  expect(result()).toBe(6)
  shiftCells(book, sheet, 'cols', col, -1)
  expect(result()).toBe(meanwhile)
  refreshPivot(book, CALC, sheet, { id: 'p', def: pivotOf(sheet, 'p')! }, () => 0)
  expect(result()).toBe(6)
})

test('sums of groups in the source are no records', () => {
  const data: Typed[][] = [
    ['Shop', 'Net'],
    ['A', 1],
    ['A', 2],
    ['A Total', '=SUBTOTAL(9,B2:B3)'],
    ['B', 4],
    ['B Total', '=SUBTOTAL(9,B5:B5)'],
    ['Grand Total', '=SUBTOTAL(9,B2:B6)'],
  ]
  expect(lines(summary({ source: 'A1:B7', values: [{ col: 1, fn: 'sum' }] }, data))).toEqual([
    'Shop|مجموع Net',
    'A|3',
    'B|4',
    `${TOTAL}|7`,
  ])
})

test('summaries of days and hours are days and hours, and a date is counted at first', () => {
  const as = (v: number, fmt: string) => ({ v, s: { fmt } })
  const { book, sheet } = bookOf([
    ['Name', 'Day', 'Worked'],
    ['Ali', as(46023, 'd/m/yyyy'), as(0.75, 'h:mm')],
    ['Ali', as(46030, 'd/m/yyyy'), as(0.5, 'h:mm')],
  ])
  const source = pivotSource(book, sheet, 'A1:C3')!
  expect([0, 1, 2].map(col => usualSummary(source, CALC, col))).toEqual(['count', 'count', 'sum'])
  const shown = (col: number, fn: string) => inSourceFormat(source, { col, fn }).fmt
  expect([shown(1, 'max'), shown(1, 'sum'), shown(1, 'count')]).toEqual(['d/m/yyyy', undefined, undefined])
  expect([shown(2, 'sum'), shown(2, 'count')]).toEqual(['[h]:mm', undefined])
  expect(inSourceFormat(source, { col: 2, fn: 'count', fmt: '[h]:mm' })).toEqual({ col: 2, fn: 'count' })
})

test('suggestions need a column of texts, sum no dates, and end with a cross table', () => {
  const { book, sheet } = bookOf(SALES)
  const named = (source: string) =>
    recommendPivots(book, CALC, sheet, source).map(
      ({ rows, cols, values: [{ fn, col }] }) => `${rows}/${cols} ${fn}${col}`,
    )
  expect(named('C1:E7')).toEqual([])
  expect(named('A1:C7')).toEqual(['0/ sum2', '0/ count0', '1/ sum2', '1/ count1', '0/1 sum2'])
  expect(named('A:E')).toHaveLength(8)
  put(book, sheet, [['=DATE(2026,1,1)']], 1, 2)
  expect(named('B1:C7')).toEqual(['0/ count0'])
})

test('cleaning keeps a whole definition, and of a damaged one what is sound', () => {
  const whole = defOf({
    filters: { 1: ['tea'] },
    groups: { 2: { by: 'range', start: 0, step: 5 } },
    sort: { desc: true, by: 0 },
    rowGrand: false,
    out: parseRange('K1:L4')!,
  })
  expect(cleanPivot(whole)).toEqual(whole)
  expect(cleanPivot({ ...whole, at: { r: -1, c: 0 } })).toBeUndefined()
  const damaged = {
    source: 'A1:E20',
    at: { r: 0, c: 0 },
    rows: [0, 0, 'x', -2],
    values: [null, { col: 3, fn: 'constructor', show: 7 }, { fn: 'sum' }],
    out: parseRange('A:XFD'),
  }
  expect(cleanPivot(damaged)).toEqual(defOf({ name: 'PivotTable', at: damaged.at }))
})

test('the words of a PivotTable stay in the language in which it was made', () => {
  const data: Typed[][] = [
    ['Day', 'Qty'],
    [serialOf(2026, 2, 2), 1],
    [serialOf(2026, 0, 5), 2],
    [null, 3],
  ]
  const fields: Partial<PivotDef> = {
    source: 'A1:B4',
    groups: { 0: { by: 'month' } },
    values: [{ col: 1, fn: 'max' }],
  }
  expect(lines(summary({ ...fields, lang: 'en' }, data))).toEqual([
    'Day|Max Qty',
    '(Blanks)|3',
    'January|2',
    'March|1',
    'Grand Total|3',
  ])
})
