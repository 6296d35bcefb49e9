// Filtering: the rows that a sheet's filters hide, and what the list of a filter column offers.

import { cellOrder } from '../../../../../common/textOrder'
import { union } from '../address'
import { cellLooks } from '../cellLook'
import { dateSerial } from '../dates'
import type { Evaluator } from '../evaluator'
import { textPattern } from '../pattern'
import type { CellRange, CellValue, Color, FilterCondition, FilterRule, SheetFilter } from '../records'
import { currentRegion, isFilled } from '../regions'
import { FORMULA_STEP, STEP, type Steps, sortNumberSteps, sortSteps } from '../slices'
import { formatOf, shownFormat, shownText } from '../text/cellText'
import { plainNumber, readTyped } from '../text/entry'
import { formattedText } from '../text/formats'
import { textKey } from '../text/sameText'
import { storedOrderOf } from '../text/storedOrder'
import { TextSet } from '../text/textSet'
import type { DateOrder } from '../text/typedDates'
import { compareNear, toText } from '../values'
import type { Sheet, Workbook } from '../workbook'
import { criteriaTest } from './criteria'
import { groupTotals } from './groupTotals'
import { Forms, type OtherForms } from './otherForms'
import { withoutSums } from './sumsBeside'

/** A pattern that matches a whole text: "*" for any run, "?" (the Arabic one too) for one character, "~" before a literal one. */
export function wildcard(text: string): (tested: string) => boolean {
  return textPattern(text.replaceAll('\u061f', '?'), 'whole')
}

/** A filter over whole columns ends where the sheet does. */
export function lastRow(sheet: Sheet, range: CellRange): number {
  return range.bottom - range.top > 5000 ? Math.min(range.bottom, sheet.usedEnd().row) : range.bottom
}

/**
 * What a sort from the filter's buttons puts in order. Cells that touch the filter in its rows belong to its records, as
 * remarks that were added beside them since do.
 */
export function filteredList(book: Workbook, sheet: Sheet, filter: CellRange): CellRange {
  const { top, left, right } = filter
  const bottom = lastRow(sheet, filter)
  const list = { ...filter, bottom }
  if (sheet.tableAt(top, left)) return list
  const block = [left, right]
    .map(c => currentRegion(sheet, top, c, { first: top, last: bottom }))
    .reduce(union, list)
  return withoutSums(book, sheet, block, right)
}

/** The last record under the titles. Empty rows below it are room for the next ones; cells right beside the list belong to its rows. */
function* lastFilled(sheet: Sheet, calc: Evaluator, range: CellRange): Steps<number> {
  const { top, left, right } = range
  const isRecord = (r: number) => {
    for (let c = Math.max(0, left - 1); c <= right + 1; c++)
      if (isFilled(sheet.cell(r, c)) || (c >= left && c <= right && calc.value(sheet, r, c) !== null))
        return true
    return false
  }
  let r = lastRow(sheet, range)
  while (r > top && !isRecord(r)) if (--r % FORMULA_STEP === 0) yield
  return r
}

/** The records under the titles, without the totals of their groups. */
function* forRows(
  sheet: Sheet,
  calc: Evaluator,
  range: CellRange,
  visit: (r: number) => unknown,
): Steps<void> {
  const last = yield* lastFilled(sheet, calc, range)
  const totals = groupTotals(sheet, range)
  for (let r = range.top + 1; r <= last; r++) {
    if (!totals.has(r)) visit(r)
    if (r % FORMULA_STEP === 0) yield
  }
}

interface Filtered {
  hidden: Set<number>
  /** The AutoFilter's test of one row. */
  keeps: ((r: number) => boolean) | null
}

/** Reads the whole list for the records that its filters hide; `filteredRows` keeps the answer. */
export function* filterSteps(sheet: Sheet, calc: Evaluator): Steps<Filtered> {
  const hidden = new Set<number>()
  yield* filterAdvanced(sheet, calc, hidden)
  const filter = sheet.field('filter')
  if (!filter) return { hidden, keeps: null }
  const keeps = yield* keepsRow(sheet, calc, filter)
  yield* forRows(sheet, calc, filter.range, r => keeps(r) || hidden.add(r))
  return { hidden, keeps }
}

/** The AutoFilter's test of one row. */
export function* keepsRow(sheet: Sheet, calc: Evaluator, filter: SheetFilter): Steps<(r: number) => boolean> {
  const tests: ((r: number) => boolean)[] = []
  for (const [c, rule] of Object.entries(filter.rules ?? {})) {
    tests.push(yield* ruleTester(sheet, calc, filter.range, Number(c), rule))
  }
  for (const [c, list] of Object.entries(filter.criteria ?? {})) {
    if (!list?.length) continue
    // Whoever ticks a day or a word means all its records, also those that have come since in another form.
    const others = yield* otherForms(sheet, calc, filter.range, Number(c))
    const offered = others.size ? (text: string) => others.get(text) ?? text : (text: string) => text
    const ticked = new TextSet(list.length)
    for (let i = 0; i < list.length; i++) {
      ticked.add(offered(list[i]))
      if (i % STEP === 0) yield
    }
    tests.push(r => ticked.has(offered(shownText(sheet, calc, r, Number(c)))))
  }
  return r => tests.every(test => test(r))
}

function* filterAdvanced(sheet: Sheet, calc: Evaluator, hidden: Set<number>): Steps<void> {
  const filter = sheet.field('advFilter')
  if (!filter) return
  const { range } = filter
  const criteria = filter.criteria ? calc.resolve(filter.criteria, sheet) : null
  if (criteria && 'range' in criteria) {
    const test = criteriaTest(calc, { sheet, range }, criteria)
    yield* forRows(sheet, calc, range, r => test(r) || hidden.add(r))
  }
  if (!filter.unique) return
  const seen = new Set<string>()
  yield* forRows(sheet, calc, range, r => {
    if (hidden.has(r)) return
    const texts: string[] = []
    for (let c = range.left; c <= range.right; c++) texts.push(textKey(toText(calc.value(sheet, r, c))))
    const k = texts.join('\0')
    if (seen.has(k)) hidden.add(r)
    seen.add(k)
  })
}

function* otherForms(sheet: Sheet, calc: Evaluator, range: CellRange, col: number): Steps<OtherForms> {
  const forms = new Forms()
  yield* forRows(sheet, calc, range, r => {
    const value = calc.value(sheet, r, col)
    forms.see(value, typeof value === 'number' ? shownFormat(sheet, calc, r, col) : undefined)
  })
  return forms.others()
}

export interface ColumnValues {
  texts: string[]
  others: OtherForms
}

/** The distinct shown texts of a column: numbers in their order, then texts, and the empty text last. Each value has one. */
export function* columnValueSteps(
  sheet: Sheet,
  calc: Evaluator,
  range: CellRange,
  col: number,
): Steps<ColumnValues> {
  const seen = new TextSet(lastRow(sheet, range) - range.top)
  const plain: number[] = []
  const numbers: ShownNumber[] = []
  const texts: string[] = []
  const forms = new Forms()
  yield* forRows(sheet, calc, range, r => {
    const value = calc.value(sheet, r, col)
    const format = shownFormat(sheet, calc, r, col)
    forms.see(value, format)
    // Numbers without a format are sorted as numbers, which is several times quicker.
    if (typeof value === 'number' && !format) return plain.push(value)
    const text = formattedText(value, format)
    if (!seen.add(text) || !text) return
    // Dates stand by their days.
    const number = shownNumber(text) ?? (typeof value === 'number' ? value : null)
    if (number === null) texts.push(text)
    else numbers.push({ text, number })
  })
  const others = forms.others()
  const [days, words] = others.size
    ? [numbers.filter(({ text }) => !others.has(text)), texts.filter(text => !others.has(text))]
    : [numbers, texts]
  const all = yield* numberTexts(plain, yield* sortSteps(days, (a, b) => a.number - b.number), seen)
  const sorted = yield* sortSteps(words, cellOrder())
  // A copy of all texts at once would hold the page up.
  for (let i = 0; i < sorted.length; i++) {
    all.push(sorted[i])
    if (i % STEP === 0) yield
  }
  if (seen.has('')) all.push('')
  return { texts: all, others }
}

interface ShownNumber {
  text: string
  number: number
}

/** The texts of numbers without a format, each once, in their places among those that are sorted already. */
function* numberTexts(
  plain: readonly number[],
  others: readonly ShownNumber[],
  taken: TextSet,
): Steps<string[]> {
  const sorted = yield* sortNumberSteps(plain)
  const texts: string[] = []
  let next = 0
  let last = ''
  for (let i = 0; i < sorted.length; i++) {
    if (i % STEP === 0) yield
    while (next < others.length && others[next].number < sorted[i]) texts.push(others[next++].text)
    const text = sorted[i] === sorted[i - 1] ? last : formattedText(sorted[i])
    if (text !== last && !taken.has(text)) texts.push(text)
    last = text
  }
  for (; next < others.length; next++) {
    texts.push(others[next].text)
    if (next % STEP === 0) yield
  }
  return texts
}

function shownNumber(text: string): number | null {
  const plain = text.replace(/[,\s%]/g, '')
  return plain && Number.isFinite(Number(plain)) ? Number(plain) : null
}

/** Rows that tell what a column holds. */
const SAMPLE = 2000

export function columnKind(
  sheet: Sheet,
  calc: Evaluator,
  range: CellRange,
  col: number,
): 'date' | 'number' | 'text' {
  let [dates, numbers, texts] = [0, 0, 0]
  for (let r = range.top + 1; r <= Math.min(range.bottom, range.top + SAMPLE); r++) {
    const value = calc.value(sheet, r, col)
    if (typeof value !== 'number') {
      if (value !== null && value !== '') texts++
    } else if (/[dmy]/i.test(dateLetters(formatOf(sheet, sheet.cell(r, col))))) dates++
    else numbers++
  }
  if (dates && dates >= numbers && dates >= texts) return 'date'
  return numbers && numbers >= texts ? 'number' : 'text'
}

/** A format code without its quoted texts and brackets, where "d" or "m" may stand for anything. */
const dateLetters = (code = '') => code.replace(/"[^"]*"|\[[^\]]*\]/g, '')

export interface ColumnColors {
  /** Null stands for no fill. */
  fills: (Color | null)[]
  fonts: Color[]
}

export function* columnColors(
  sheet: Sheet,
  calc: Evaluator,
  range: CellRange,
  col: number,
): Steps<ColumnColors> {
  const fills = new Set<Color | null>()
  const fonts = new Set<Color>()
  const look = cellLooks(sheet, calc)
  yield* forRows(sheet, calc, range, r => {
    const { fill, color } = look(r, col)
    fills.add(fill ?? null)
    if (color) fonts.add(color)
  })
  return { fills: fills.size === 1 && fills.has(null) ? [] : [...fills], fonts: [...fonts] }
}

/** A test of the rows under the titles: whether the rule keeps them. */
function* ruleTester(
  sheet: Sheet,
  calc: Evaluator,
  range: CellRange,
  col: number,
  rule: FilterRule,
): Steps<(r: number) => boolean> {
  const valueAt = (r: number) => calc.value(sheet, r, col)
  switch (rule.kind) {
    case 'custom': {
      const { a, b, join } = rule
      const dates = storedOrderOf(sheet)
      const first = conditionTest(a, dates)
      const second = b?.v.trim() ? conditionTest(b, dates) : null
      return r => {
        const value = valueAt(r)
        const shown = () => shownText(sheet, calc, r, col)
        if (!second) return first(value, shown)
        return join === 'or'
          ? first(value, shown) || second(value, shown)
          : first(value, shown) && second(value, shown)
      }
    }
    case 'color': {
      const look = cellLooks(sheet, calc)
      return r => ((rule.font ? look(r, col).color : look(r, col).fill) ?? null) === rule.color
    }
    case 'average': {
      const numbers = yield* columnNumbers(sheet, calc, range, col)
      const average = numbers.length ? numbers.reduce((sum, n) => sum + n, 0) / numbers.length : 0
      return r => {
        const value = valueAt(r)
        const order = typeof value === 'number' ? compareNear(value, average) : 0
        return rule.below ? order < 0 : order > 0
      }
    }
    case 'top': {
      const numbers = new Float64Array(yield* columnNumbers(sheet, calc, range, col)).sort()
      if (!rule.bottom) numbers.reverse()
      const items = rule.percent ? Math.max(1, Math.floor((numbers.length * rule.n) / 100)) : rule.n
      const edge = numbers[Math.min(Math.floor(items), numbers.length) - 1]
      return r => {
        const value = valueAt(r)
        return typeof value === 'number' && (rule.bottom ? value <= edge : value >= edge)
      }
    }
    default:
      return () => true // a rule of a later version hides nothing
  }
}

function* columnNumbers(sheet: Sheet, calc: Evaluator, range: CellRange, col: number): Steps<number[]> {
  const numbers: number[] = []
  yield* forRows(sheet, calc, range, r => {
    const value = calc.value(sheet, r, col)
    if (typeof value === 'number') numbers.push(value)
  })
  return numbers
}

const ORDERS: Readonly<Record<string, (order: number) => boolean>> = {
  eq: order => order === 0,
  ne: order => order !== 0,
  gt: order => order > 0,
  ge: order => order >= 0,
  lt: order => order < 0,
  le: order => order <= 0,
}

const TEXT_TESTS: Readonly<Record<string, (wanted: string) => (shown: string) => boolean>> = {
  eq: wildcard,
  ne: wanted => {
    const matches = wildcard(wanted)
    return shown => !matches(shown)
  },
  contains: wanted => shown => shown.includes(wanted),
  notContains: wanted => shown => !shown.includes(wanted),
  begins: wanted => shown => shown.startsWith(wanted),
  notBegins: wanted => shown => !shown.startsWith(wanted),
  ends: wanted => shown => shown.endsWith(wanted),
  notEnds: wanted => shown => !shown.endsWith(wanted),
}

/** The condition read once, for many rows. The shown text is asked for only where it decides. */
export function conditionTest(
  { op, v }: FilterCondition,
  dates?: DateOrder,
): (value: CellValue, shown: () => string) => boolean {
  const text = textKey(v.trim())
  const order = ORDERS[op]
  const test = TEXT_TESTS[op]?.(text)
  // Where no shown text can decide, "50%" and dates are read as a cell reads them.
  const typed = test === undefined ? readTyped(text, { order: dates })?.value : null
  const number = dateSerial(text) ?? plainNumber(text) ?? (typeof typed === 'number' ? typed : null)
  return (value, shown) => {
    if (order && number !== null && typeof value === 'number') return order(compareNear(value, number))
    if (test) return test(textKey(shown()))
    if (!order) return true
    // As in COUNTIF, texts are neither more nor less than a number.
    if (typeof value !== 'string' || number !== null) return false
    const own = textKey(shown())
    return order(own < text ? -1 : own > text ? 1 : 0)
  }
}
