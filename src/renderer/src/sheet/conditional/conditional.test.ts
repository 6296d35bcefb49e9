/*
 * Checks which cells a conditional rule changes and how they look, in small workbooks built in
 * memory. Most tests make rules with `rule`, put them on a sheet through `viewOf` and ask the
 * resulting `CondView` about single cells; `marked` reduces that to a list of rows. The tests for
 * files send rules through `ruleToExcel` and `ruleFromExcel` and compare what is marked before and
 * after. The rest cover date periods, wording, number formats seen by filters, Find and copies,
 * and sheets whose last corner is filled.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { Calc } from '../calc/calc'
import { parseRange } from '../model/address'
import { copyRange } from '../model/clipboard'
import { findAll } from '../model/find'
import { filteredRows } from '../model/lists/filteredRows'
import type { CondRule } from '../model/records'
import { bookOf, type Typed } from '../testing/books'
import { columnValues } from '../testing/lists'
import { CondView, describeRule, matchesDate, ruleFromExcel, ruleToExcel } from '.'
import type { FileRule } from './fileRules'

/**
 * Runs on through the whole file, so that no two rules made here share an id. Expectations must
 * not name an id, since it depends on how many rules were made before.
 */
let last = 0
const rule = (range: string, fields: Partial<CondRule>): CondRule => ({
  id: `rule${last++}`,
  range: parseRange(range)!,
  kind: 'cell',
  style: { fill: '#111111' },
  ...fields,
})

/**
 * The order of `cond` matters: the first rule given is the newest and goes before those after it.
 */
function viewOf(rows: readonly (readonly Typed[])[], ...cond: CondRule[]): CondView {
  const { book, sheet } = bookOf(rows)
  book.setSheet(sheet.id, { cond })
  return new CondView(sheet, new Calc(book))
}

const column = (...values: Typed[]) => values.map(value => [value])

/** The rows of the first column in which the rule's look shows. */
function marked(values: Typed[], fields: Partial<CondRule>): number[] {
  // The range takes in empty values too, so `null` at the end of a list is still a cell of the
  // rule. Only `style` is asked for, so bars and icons do not count here. Rows are given from 1,
  // as in a reference.
  const view = viewOf(column(...values), rule(`A1:A${values.length}`, fields))
  return values.flatMap((_, r) => (view.at(r, 0)?.style ? [r + 1] : []))
}

// Each case has a name, the values of column A, the rule's fields and the rows marked. Without
// `op` a limit means "greater than": of 4 and 6, `a: '5'` marks row 2. For the top 3 of 5, 4, 3,
// 3, 1 the third highest is 3, so both threes are in. A tenth of five cells is half a cell, which
// is raised to one. The kind `toString` is a name that every plain object inherits, and must not
// be taken for a known kind.
test.each<[string, Typed[], Partial<CondRule>, number[]]>([
  ['only numbers exceed a limit', [4, 6, '<0.5', 'n/a', '=1/0', null], { a: '5' }, [2]],
  ['what is no number is outside no limits', [4, 9, 'n/a'], { op: 'notBetween', a: '5', b: '7' }, [1, 2]],
  ['what is no number differs from it', [5, 'n/a', null], { op: 'ne', a: '5' }, [2]],
  ['an empty cell is no limit above all numbers', [10, 0, -1], { op: 'lt', a: '=B1' }, [3]],
  ['letter case counts', ['abc', 'ABC'], { op: 'eq', a: 'abc' }, [1]],
  ['between takes its ends', [1, 2, 3, 4], { op: 'between', a: '2', b: '3' }, [2, 3]],
  ['a text is found in any case', ['Pen', 'ink', null], { kind: 'text', a: 'PE' }, [1]],
  ['an empty text is contained nowhere', ['a', null], { kind: 'text', a: '' }, []],
  ['every text begins with an empty one', ['a', null], { kind: 'text', op: 'begins', a: '' }, [1, 2]],
  ['what lacks a text may be empty', ['a', null], { kind: 'text', op: 'notContains', a: 'a' }, [2]],
  ['duplicates in any case', ['a', 'A', 'b', null, null], { kind: 'duplicate' }, [1, 2]],
  ['the top takes equals in', [5, 4, 3, 3, 1], { kind: 'top', n: 3 }, [1, 2, 3, 4]],
  ['a part of one is not counted', [5, 4, 3], { kind: 'top', n: 2.5 }, [1, 2]],
  ['a tenth of five is one', [5, 4, 3, 2, 1], { kind: 'top', n: 10, percent: true, bottom: true }, [5]],
  ['below the average', [1, 2, 9, 'x'], { kind: 'average', op: 'below' }, [1, 2]],
  ['equal numbers are not below their average', [0.1, 0.1, 0.1], { kind: 'average', op: 'below' }, []],
  ['numbers are equal as "=" has it', ['=0.1+0.2', true], { op: 'eq', a: '0.3' }, [1]],
  ['blanks', [' ', null, 0], { kind: 'blank' }, [1, 2]],
  ['errors', [1, '=1/0'], { kind: 'error' }, [2]],
  ['a formula counts from the first cell', [1, 1, 2], { kind: 'formula', a: '=A1=A2' }, [1]],
  ['an unknown kind never holds', [1], { kind: 'toString' as CondRule['kind'] }, []],
])('%s', (_name, values, fields, rows) => {
  expect(marked(values, fields)).toEqual(rows)
})

describe('rules together', () => {
  test('the newest wins, an older one adds what it left open', () => {
    const view = viewOf(
      [[1]],
      rule('A1', { kind: 'noBlank', style: { fill: '#222222' } }),
      rule('A1', { kind: 'noBlank', style: { fill: '#333333', color: '#444444' } }),
    )
    // The fill comes from the first rule, while the second still gives its colour, which the first
    // had left open.
    expect(view.at(0, 0)?.style).toEqual({ fill: '#222222', color: '#444444' })
  })

  test('a rule that stops hides all older ones', () => {
    const stops = rule('A1', { kind: 'noBlank', stop: true })
    const bars = rule('A1', { kind: 'bars' })
    // The same two rules in both orders: a stop reaches only the rules behind it, so bars that
    // stand in front of it stay.
    expect(viewOf([[1]], stops, bars).at(0, 0)?.bar).toBeUndefined()
    expect(viewOf([[1]], bars, stops).at(0, 0)?.bar).toBeDefined()
  })

  test('bars grow from an axis between values of both signs', () => {
    const view = viewOf(column(-5, 0, 10), rule('A1:A3', { kind: 'bars' }))
    // The values span 15, from -5 to 10, so zero lies at 5/15, a third of the way. The negative
    // bar fills the part before the axis, the positive one the part after it.
    expect(view.at(0, 0)?.bar).toEqual({ from: 0, to: 1 / 3, color: '#ff0000' })
    expect(view.at(2, 0)?.bar).toMatchObject({ from: 1 / 3, to: 1 })
  })

  test('the limits of a file hold: green from 1,000, and a bar for a fifth of the way', () => {
    const values = column(-400, 0, 999, 1500)
    const num = (value: number) => ({ type: 'num', value: String(value) })
    // Reads the rule from its file form and writes it back before drawing, so limits lost in
    // either direction are noticed. `toMatchObject` lets the written limits carry further fields.
    const through = (range: string, file: Omit<FileRule, 'priority'>) => {
      const read = ruleFromExcel(parseRange(range)!, { ...file, priority: 1 }, 'x')!
      const [written] = ruleToExcel(read, 1).rules
      expect(written.cfvo).toMatchObject(file.cfvo!)
      return viewOf(values, read)
    }
    const lights = through('A1:A4', {
      type: 'iconSet',
      iconSet: '3TrafficLights1',
      cfvo: [num(-100_000), { ...num(0), gte: false }, num(1000)],
    })
    // With `gte: false` the second limit must be exceeded, so 0 keeps the first icon and 999 gets
    // the second. The third limit takes its own value in, and 1500 is past it.
    expect([0, 1, 2, 3].map(r => lights.at(r, 0)?.icon?.index)).toEqual([0, 0, 1, 2])
    const bars = through('A1:A4', {
      type: 'dataBar',
      cfvo: [num(0), { type: 'formula', value: '5*999' }],
      showValue: false,
    })
    // The formula gives 4995 as the full length, and 999 is a fifth of that.
    expect(bars.at(2, 0)).toMatchObject({ bar: { from: 0, to: 0.2 }, isBare: true })
  })

  test('the median has the middle colour of a scale, wherever it lies', () => {
    const view = viewOf(column(1, 2, 100), rule('A1:A3', { kind: 'scale' }))
    // The middle of 1 and 100 would be 50.5, and 2 would then look almost like the lowest value.
    // Taking the median gives 2 the pure middle colour.
    expect([0, 1, 2].map(r => view.at(r, 0)?.style?.fill)).toEqual(['#f8696b', '#ffeb84', '#63be7b'])
  })

  test('icons change at the third, and turn round on request', () => {
    const values = column(0, 32, 33, 67, 100)
    const icons = (fields: Partial<CondRule>) => {
      const view = viewOf(values, rule('A1:A5', { kind: 'icons', ...fields }))
      return values.map((_, r) => view.at(r, 0)?.icon?.index)
    }
    // Three icons change at 33 and 67 percent of the way, four at 25, 50 and 75. Reversed, 32 and
    // 33 go from the second of four to the third, hence 2.
    expect(icons({})).toEqual([0, 0, 1, 2, 2])
    expect(icons({ icons: 'arrows4', reverse: true })).toEqual([3, 2, 2, 1, 0])
  })

  test('those of one set compare the cells of all their areas', () => {
    const lists = [
      ['a', null, 'b', 1],
      ['c', null, 'a', 9],
      ['d', null, 'd', 5],
    ]
    const set = { set: 's', kind: 'duplicate' as const }
    const view = viewOf(lists, rule('A1:A3', set), rule('C1:C3', set), rule('D1:D3', { kind: 'duplicate' }))
    const looks = [0, 2, 3].map(c => [0, 1, 2].filter(r => view.at(r, c)?.style))
    // "a" stands once in each area of the set and "d" in the last row of both, so they are
    // duplicates only when the areas are taken together. Column D has a rule without a set and is
    // compared with itself alone.
    expect(looks).toEqual([[0, 2], [1, 2], []])
    const top = { set: 's', kind: 'top' as const, n: 2 }
    const highest = viewOf([[1, 7, 3], [], [9, 2, 5]], rule('A1:A3', top), rule('C1:C3', top))
    // The two highest of both areas are 9 and 5, both in the last row. Counted area by area, the
    // first row would be marked as well.
    expect([0, 2].flatMap(c => [0, 2].filter(r => highest.at(r, c)?.style))).toEqual([2, 2])
  })

  test('a change is seen by the next drawing', () => {
    const { book, sheet } = bookOf(column(1, 2, 3))
    book.setSheet(sheet.id, { cond: [rule('A1:A3', { kind: 'top', n: 1 })] })
    const calc = new Calc(book)
    // Each reading makes a new view but keeps the same `Calc`, so nothing kept from before the
    // change may answer for the cells after it.
    const top = () => [0, 1, 2].filter(r => new CondView(sheet, calc).at(r, 0))
    expect(top()).toEqual([2])
    book.setCell(sheet, 0, 0, { v: 9 })
    expect(top()).toEqual([0])
  })

  test('whole columns with a cell in the last corner are answered at once', () => {
    const { book, sheet } = bookOf(column(1, 1, 2))
    // The last cell of the sheet stretches the used area over all 2^34 cells, so the duplicates
    // cannot be found by walking through every position.
    book.setCell(sheet, 1_048_575, 16_383, { v: 1 })
    book.setSheet(sheet.id, { cond: [rule('A:XFD', { kind: 'duplicate' })] })
    const view = new CondView(sheet, new Calc(book))
    expect([view.at(0, 0)?.style, view.at(2, 0)]).toEqual([{ fill: '#111111' }, null])
  })
})

test('periods run from Sunday to Saturday and over whole months', () => {
  const wednesday = 46_246 // 12 August 2026
  const within = (period: string) => {
    // Half a day is added because a date with a time must still belong to its day. The 80 days
    // around the Wednesday reach beyond both ends of every period asked for.
    const days = Array.from({ length: 80 }, (_, i) => wednesday - 40 + i).filter(day =>
      matchesDate(day + 0.5, period, wednesday),
    )
    return [days[0] - wednesday, days.at(-1)! - wednesday]
  }
  // Offsets from Wednesday: Sunday is three days before and Saturday three after. `last7` includes
  // today, so it begins six days back.
  expect(within('thisWeek')).toEqual([-3, 3])
  expect(within('last7')).toEqual([-6, 0])
  expect(within('thisMonth')).toEqual([-11, 19])
  expect(within('lastWeek')).toEqual([-10, -4])
})

describe('in workbook files', () => {
  // Date rules count from the current day, so the clock is held at the day that `today` stands
  // for. Months count from 0 here: 7 is August.
  beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 7, 12) }))
  afterEach(() => void vi.useRealTimers())

  const today = 46_246
  // Every rule below must find something in this list. The day eight back is a Tuesday of the week
  // before, so `thisWeek` and `lastWeek` each have one date, and the quotes test texts that are
  // written into formulas.
  const values: Typed[] = ['say "hi"', 'HIGH', 5, 5, today, today - 8, null, 'hi']
  test.each<Partial<CondRule>>([
    { op: 'eq', a: 'say "hi"' },
    { op: 'between', a: '1', b: '=A$3+1' },
    { kind: 'text', a: 'hi' },
    { kind: 'text', op: 'notContains', a: 'hi' },
    { kind: 'text', op: 'begins', a: 'hi' },
    { kind: 'text', op: 'begins', a: '5' },
    { kind: 'text', op: 'ends', a: '"' },
    { kind: 'date', op: 'thisWeek' },
    { kind: 'date', op: 'lastWeek' },
    { kind: 'duplicate' },
    { kind: 'unique' },
    { kind: 'top', n: 1 },
    { kind: 'average', op: 'eqBelow' },
    { kind: 'blank' },
    { kind: 'noBlank' },
    { kind: 'formula', a: '=LEN(A1)>3', stop: true },
  ])('a rule marks the same cells after it was written and read: %o', fields => {
    const range = `A1:A${values.length}`
    const written = ruleToExcel(rule(range, fields), 1)
    const read = ruleFromExcel(parseRange(written.ref)!, written.rules[0], 'x')!
    // The original rule is the measure, not a list of rows: what counts is that writing and
    // reading change nothing in its effect.
    const wanted = marked(values, fields)
    expect(marked(values, read)).toEqual(wanted)
    expect(read.stop).toBe(fields.stop)
    // Without this, a rule that marks nothing either before or after would pass.
    expect(wanted.length).toBeGreaterThan(0)
  })

  test('errors are found after that too', () => {
    // Has a list of its own, because the values shared above contain no error.
    const [written] = ruleToExcel(rule('A1:A2', { kind: 'error' }), 1).rules
    expect(marked([1, '=1/0'], ruleFromExcel(parseRange('A1:A2')!, written, 'x')!)).toEqual([2])
  })

  test('scales and icon sets come nearest to what there is', () => {
    const range = parseRange('A1')!
    const scale = { type: 'colorScale', priority: 1, color: [{ argb: 'FF63BE7B' }, {}] }
    // The second colour has no value, so no scale can be made of it and the rule is dropped as a
    // whole.
    expect(ruleFromExcel(range, scale, 'x')).toBeUndefined()
    const icons = { type: 'iconSet', priority: 1, iconSet: '4Rating' }
    // An icon set that is not offered is replaced by one with the same number of icons, so the
    // four steps survive.
    expect(ruleFromExcel(range, icons, 'x')?.icons).toBe('arrows4')
  })
})

test('rules are put in words', () => {
  expect(describeRule(rule('A1', { op: 'between', a: '1', b: '5' }))).toBe('بين 1 و 5')
  // The invisible marks isolate the number as left-to-right text, which keeps the minus sign in
  // front of the 5 within an Arabic sentence.
  expect(describeRule(rule('A1', { op: 'lt', a: '-5' }))).toBe('أقل من \u2066-5\u2069')
  // No `n` is given, so the wording falls back on 10.
  expect(describeRule(rule('A1', { kind: 'top', percent: true }))).toBe('الأعلى 10%')
})

test("filters, Find and copies go by a rule's number format", () => {
  const { book, sheet } = bookOf([['n', 3], [2], [5]])
  const calc = new Calc(book)
  const range = parseRange('A1:A3')!
  book.setSheet(sheet.id, { cond: [rule('A2:A3', { a: '=$B$1', style: { fmt: '0.0 "kg"' } })] })
  // Only 5 exceeds the 3 in B1 and takes the rule's format; 2 stays as it is.
  expect(copyRange(sheet, calc, range, false).text).toBe('n\n2\n5.0 kg')
  expect(columnValues(sheet, calc, range, 0)).toEqual(['2', '5.0 kg'])
  const options = { matchCase: false, whole: false, inFormulas: false, allSheets: false, sheet }
  expect(findAll(book, calc, 'kg', options)).toEqual([{ sheetId: sheet.id, r: 2, c: 0 }])
  book.setSheet(sheet.id, { filter: { range, criteria: { 0: ['2.0 kg', '5.0 kg'] } } })
  // The filter compares shown texts: A2 still reads "2", which is not among the chosen ones, so
  // its row is hidden. Rows count from 0 here.
  expect([...filteredRows(sheet, calc)]).toEqual([1])
  // Lowering the limit to 1 brings 2 under the rule, so it reads "2.0 kg" and its row returns,
  // though neither the cell nor the filter was touched.
  book.setCell(sheet, 0, 1, { v: 1 })
  expect([...filteredRows(sheet, calc)]).toEqual([])
})

test('a rule that counts a whole sheet with a cell in its last corner does not hold the window', () => {
  const { book, sheet } = bookOf([['a']])
  book.setCell(sheet, 1_048_575, 16_383, { v: 1 })
  const a = '=COUNTIF($A$1:$XFD$1048576,A1)>0'
  book.setSheet(sheet.id, { cond: [rule('A1:Z50', { kind: 'formula', a })] })
  const view = new CondView(sheet, new Calc(book))
  // A1 holds a text that lies within the counted range, yet none of the 1,300 cells, A1 included,
  // is to get a look.
  for (let r = 0; r < 50; r++) for (let c = 0; c < 26; c++) expect(view.at(r, c)).toBeNull()
})
