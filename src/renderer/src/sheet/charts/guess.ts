// What the rows and columns of a new chart's range are: guessed once from the cells, and then the user's to change.

import { sameValue, withChanges } from '../../../../common/bothChanges'
import { withoutGaps } from '../../../../common/cleaning'
import { highest, lowest } from '../../../../common/longLists'
import { areTimes } from '../../drawing/charts'
import { key } from '../model/address'
import { type Grid, gridOf } from '../model/chartLines'
import type { Evaluator } from '../model/evaluator'
import { headingsOf } from '../model/lists/headings'
import { firstSummed, TOTAL, underTotals } from '../model/lists/sums'
import type { CellRange, ChartDef } from '../model/records'
import { shownFormat, shownText } from '../model/text/cellText'
import { plainNumber } from '../model/text/entry'
import { showsDate, showsTime } from '../model/text/formatCodes'
import type { Sheet, Workbook } from '../model/workbook'
import { chartAreas, type Lines, partsOf } from './cells'
import { linesOf } from './hidden'
import { countsDays } from './plans'
import { ADDING, LEFT_OVER, readAs, SUMMING } from './sums'

type Kind = 'empty' | 'text' | 'date' | 'number'

/** Rows that are looked at to tell what a column holds. */
const SAMPLE = 500
const MOST_LABELS = 3

const YEARS = [1900, 2200]
const YEAR = /\b(year|fy)\b|سنة|السنة|عام|العام/i
/** Numbers that count or name records, and measure nothing. */
const NUMBERING =
  /^(#|nr\.?|serial|م|ت|الرقم|رقم(?! (ال)?أعمال).*|.*كود.*|.*مسلسل.*|.*(هاتف|جوال|موبايل|تلفون).*|.*\b(no|id|(bar)?code|number|phone|mobile|tel)\.?)$/i
/** Of these, words that as often name what is counted: an answer, a metre, or a device. Their numbers tell. */
const SHORT = /^(no|number|م|ت)\.?$/i
const TELEPHONE = /هاتف|جوال|موبايل|تلفون|\b(phone|mobile|tel)\.?$/i
const SHORTEST_TELEPHONE = 1e7
/** With more words, as "Total revenue", it may be a record like others. */
const TOTAL_ALONE = /^\s*(((grand|sub)[ -]?)?totals?|(ال)?مجموع|(ال)?[إا]جمالي)( (ال)?(كلي|عام))?\s*:?\s*$/i
/** What stands for a number that could not be measured, as "< 0.1" and "n.d.". */
const STAND_IN =
  /^([<>≤≥].*|[-–—?]+|n\.? ?[ad]\.?|n\/[ad]|[bu][dq]l|lo[dq]|traces?|missing|غير (محدد|متوفر|متاح)|لا يوجد|لم يُ?كشف)$/i

const isYear = (v: unknown) => Number.isInteger(v) && Number(v) >= YEARS[0] && Number(v) <= YEARS[1]
/** By one step, as the wavelengths of a spectrum. */
function isFallingEvenly(values: readonly number[]): boolean {
  const step = values[1] - values[0]
  return step < 0 && values.every((v, i) => !i || Math.abs(v - values[i - 1] - step) < 1e-6 * -step)
}
const isRising = (values: readonly number[], most = Number.POSITIVE_INFINITY, least = Number.MIN_VALUE) =>
  values.every((v, i) => !i || (v - values[i - 1] >= least && v - values[i - 1] <= most))

/** Whole numbers in any order, of which few are missing. */
function isCount(values: readonly number[]): boolean {
  const [most, least] = [highest(values), lowest(values)]
  const areApart = new Set(values).size === values.length && values.every(Number.isInteger)
  return areApart && most - least < 2 * values.length
}

/** Whether a column's numbers count or name its records. */
function numbersRecords(heading: string, values: readonly number[]): boolean {
  if (!NUMBERING.test(heading)) return false
  if (TELEPHONE.test(heading) && !/رقم/.test(heading))
    return values.length > 0 && values.every(v => v >= SHORTEST_TELEPHONE)
  return !SHORT.test(heading) || isCount(values)
}

class Table {
  constructor(
    readonly book: Workbook,
    readonly sheet: Sheet,
    readonly calc: Evaluator,
    readonly grid: Grid,
  ) {}

  value(r: number, c: number) {
    const value = this.calc.value(this.sheet, r, c)
    return typeof value === 'string' && !value.trim() ? null : value
  }

  text(r: number, c: number): string {
    const value = this.value(r, c)
    return typeof value === 'string' ? value.trim() : ''
  }

  kind(r: number, c: number): Kind {
    const value = this.value(r, c)
    if (typeof value === 'string') return 'text'
    if (typeof value !== 'number') return 'empty' // a failed formula will be a number one day
    return showsDate(shownFormat(this.sheet, this.calc, r, c) ?? 'General') ? 'date' : 'number'
  }

  /** What of its own column a cell sums up. What it takes from elsewhere is an amount like others. */
  summedAbove(r: number, c: number): CellRange[] {
    const ranges = readAs(this.book, this.sheet, r, c, SUMMING)
    return ranges.every(({ left, right }) => left === c && right === c) ? ranges : []
  }

  /** The number further down that a cell is the rest of, and the parts that were taken off it. */
  leftOver(r: number, c: number): { whole: number; parts: CellRange[] } | null {
    const [whole, ...parts] = readAs(this.book, this.sheet, r, c, LEFT_OVER)
    const isOwn = ({ left, right }: CellRange) => left === c && right === c
    return whole?.top > r && isOwn(whole) && parts.every(isOwn) ? { whole: whole.top, parts } : null
  }

  /** Whether a cell adds up several others of its row, which are among `cols`, or makes any one figure of them. */
  sumsBeside(r: number, c: number, cols: readonly number[], shape = ADDING): boolean {
    const ranges = readAs(this.book, this.sheet, r, c, shape)
    const isRead = (col: number) => ranges.some(({ left, right }) => left <= col && col <= right)
    return ranges.every(({ top, bottom }) => top === r && bottom === r) && cols.filter(isRead).length > 1
  }

  /** Whether the texts of a column only stand for numbers that are missing: by their words, or as one word of its own. */
  private areStandIns(rows: readonly number[], c: number): boolean {
    const texts = rows.map(r => this.text(r, c).toLowerCase()).filter(text => text && !STAND_IN.test(text))
    return new Set(texts).size < 2
  }

  /** Whether its numbers were stored as texts, as instruments write them. Those of the first column name the rows. */
  private areTypedNumbers(rows: readonly number[], c: number, heading: string): boolean {
    const texts = rows.map(r => this.text(r, c)).filter(text => text && !STAND_IN.test(text))
    const isName = c === this.grid.cols[0] || NUMBERING.test(heading) || YEAR.test(heading)
    return !isName && texts.length > 0 && texts.every(text => plainNumber(text) !== null)
  }

  /** Whether a column holds times of day, or how long something took. */
  holdsTimes(rows: readonly number[], c: number): boolean {
    const first = rows.find(r => typeof this.value(r, c) === 'number')
    return first !== undefined && showsTime(shownFormat(this.sheet, this.calc, first, c) ?? 'General')
  }

  numbers(rows: readonly number[], c: number): number[] {
    return rows.map(r => this.value(r, c)).filter(value => typeof value === 'number')
  }

  /** What most cells of a column are. */
  kindOf(rows: readonly number[], c: number, heading = ''): Kind {
    const counts = { text: 0, date: 0, number: 0, empty: 0 }
    for (const r of rows) counts[this.kind(r, c)]++
    const { text, date, number } = counts
    if (!text && !date && !number) return 'empty'
    const mayStandIn = number > 0 || areTimes([heading])
    if (
      text > number &&
      !date &&
      ((mayStandIn && this.areStandIns(rows, c)) || this.areTypedNumbers(rows, c, heading))
    )
      return number ? 'number' : 'empty'
    if (number >= text && number >= date) {
      const values = this.numbers(rows, c)
      const areYears = values.length > 1 && values.every(isYear)
      return areYears && (YEAR.test(heading) || isRising(values, 1, 0)) ? 'date' : 'number'
    }
    return date >= text ? 'date' : 'text'
  }
}

function isDistinct(table: Table, rows: readonly number[], cols: readonly number[]): boolean {
  const names = rows.map(r => JSON.stringify(cols.map(c => table.value(r, c))))
  return new Set(names).size === names.length
}

/**
 * Remarks after numbers, and words that only group them, name no row: numbers that were measured have their own place
 * along the axis.
 */
function namesRows(table: Table, rows: readonly number[], c: number, numeric: readonly number[]): boolean {
  if (numeric.every(each => each > c)) return true
  const filled = rows.filter(r => table.text(r, c))
  return 2 * filled.length > rows.length && (numeric.length < 2 || isDistinct(table, rows, [c]))
}

/** The columns that name the rows: the first with texts or dates, and the next as long as names repeat. */
function labelColumns(
  table: Table,
  rows: readonly number[],
  kinds: ReadonlyMap<number, Kind>,
  headingOf: (c: number) => string,
  isNamed: (c: number) => boolean,
): { labels: number[]; areMeasured?: boolean } {
  const cols = [...kinds.keys()]
  const numeric = cols.filter(
    c => kinds.get(c) === 'number' && !numbersRecords(headingOf(c), table.numbers(rows, c)),
  )
  const named = cols.filter(
    c => kinds.get(c) === 'date' || (kinds.get(c) === 'text' && namesRows(table, rows, c, numeric)),
  )
  const labels = named.slice(0, 1)
  for (const c of named.slice(1)) {
    // A group that is named once leaves the rows below it to the next column.
    const isNamed = rows.every(r => table.value(r, labels.at(-1)!) !== null || table.value(r, c) === null)
    if (labels.length >= MOST_LABELS || (isNamed && isDistinct(table, rows, labels))) break
    labels.push(c)
  }
  if (labels.length || cols.length < 2) return { labels }
  const [first] = cols
  const hasHeadings = cols.some(isNamed)
  const isUnnamed = hasHeadings && !isNamed(first)
  if (isUnnamed || numbersRecords(headingOf(first), table.numbers(rows, first))) return { labels: [first] }
  const values = table.numbers(rows, first)
  if (!hasHeadings || rows.length < 2 || !(isRising(values) || isFallingEvenly(values))) return { labels: [] }
  // Numbers that go up by one each count the rows, whatever they are called.
  const areMeasured = values.length < 3 || !isRising(values, 1, 1)
  return { labels: [first], ...(areMeasured && { areMeasured }) }
}

/** Whether the last column adds up the others, as its numbers and its heading say. */
function addsUp(
  table: Table,
  rows: readonly number[],
  c: number,
  others: readonly number[],
  heading: string,
): boolean {
  if (others.length < 2) return false
  const isSum = (r: number) => {
    const sum = others.reduce((total, other) => total + (Number(table.value(r, other)) || 0), 0)
    return Math.abs(Number(table.value(r, c)) - sum) <= 1e-6 * Math.max(1, Math.abs(sum))
  }
  return TOTAL.test(heading) && rows.every(isSum)
}

type Rows = Pick<CellRange, 'top' | 'bottom'>

/** Rows that sum up others of the chart, which would count twice. They stand for their parts where those are folded away. */
function countedTwice(
  table: Table,
  body: readonly number[],
  labels: readonly number[],
  measures: readonly number[],
): number[] {
  const numberIn = (i: number) => Number(table.value(body[i], measures[0])) || 0
  const isTyped = (r: number, c: number) =>
    !table.sheet.cell(r, c)?.f && typeof table.value(r, c) === 'number'
  const wholes = new Map<string, Rows[]>()
  for (const c of measures) {
    for (const r of body) {
      const rest = table.leftOver(r, c)
      if (rest) wholes.set(key(rest.whole, c), [...rest.parts, { top: r, bottom: r }])
    }
  }
  const partsOf = (r: number, i: number): Rows[] => {
    const found = measures.map(c => wholes.get(key(r, c)) ?? table.summedAbove(r, c))
    if (!measures.some((c, k) => !found[k].length && isTyped(r, c)) && found.flat().length)
      return found.flat()
    const name = labels.map(c => table.text(r, c)).find(text => TOTAL.test(text))
    if (name === undefined) return []
    if (TOTAL_ALONE.test(name)) return [{ top: body[0], bottom: body.at(-1)! }]
    const first = firstSummed(i, numberIn)
    return first === undefined ? [] : [{ top: body[first], bottom: body[i - 1] }]
  }
  const layout = linesOf(table.sheet, table.calc)
  const drawn = new Set(body.filter(r => layout.rowH(r) > 0))
  const isDrawn = ({ top, bottom }: Rows, except: number) => {
    for (let r = Math.max(top, body[0]); r <= Math.min(bottom, body.at(-1)!); r++)
      if (r !== except && drawn.has(r)) return true
    return false
  }
  const left = body.filter((r, i) => partsOf(r, i).some(rows => isDrawn(rows, r)))
  return left.length < body.length ? left : []
}

/** Time runs along the axis, and so does the side that is much longer. */
const runsAcross = (names: readonly string[], across: number, down: number) =>
  across > down && (down === 1 || across >= 2 * down || areTimes(names))

/**
 * Beside numbers of another kind, times have no axis: they tell when those were measured. The first of them names the
 * rows where nothing that was measured stands before it.
 */
function clocks(
  table: Table,
  rows: readonly number[],
  kinds: ReadonlyMap<number, Kind>,
  headingOf: (c: number) => string,
): { times: number[]; naming?: number } {
  const numeric = [...kinds.keys()].filter(
    c => kinds.get(c) === 'number' && !numbersRecords(headingOf(c), table.numbers(rows, c)),
  )
  const times = numeric.filter(c => table.holdsTimes(rows, c))
  if (times.length === numeric.length) return { times: [] }
  return { times, ...(times[0] === numeric[0] && { naming: times[0] }) }
}

interface Guess {
  lines: Lines
  byRow: boolean
  areMeasured?: boolean
}

function guess(table: Table): Guess {
  const { book, sheet, calc, grid } = table
  const { rows, cols } = grid
  const whole = { top: rows[0], left: cols[0], bottom: rows.at(-1)!, right: cols.at(-1)! }
  const { top } = underTotals(book, sheet, whole)
  const listed = rows.filter(r => r >= top)
  const { first, last } = headingsOf(sheet, calc, listed, cols) ?? { first: top, last: top - 1 }
  const headings = listed.filter(r => r >= first && r <= last)
  const body = listed.filter(r => r > last)
  const sample = body.slice(0, SAMPLE)
  const headingOf = (c: number) =>
    headings
      .map(r => table.text(r, c))
      .join(' ')
      .trim()
  const isNamed = (c: number) => headings.some(r => table.value(r, c) !== null)
  const kinds = new Map(cols.map(c => [c, table.kindOf(sample, c, headingOf(c))]))
  const { times, naming } = clocks(table, sample, kinds, headingOf)
  if (naming !== undefined) kinds.set(naming, 'date')
  const { labels, areMeasured } = labelColumns(table, sample, kinds, headingOf, isNamed)

  const measures = cols.filter(c => {
    const kind = kinds.get(c)
    if (labels.includes(c) || times.includes(c)) return false
    if (kind !== 'number' && !(kind === 'empty' && isNamed(c))) return false
    return !(labels.length && numbersRecords(headingOf(c), table.numbers(sample, c)))
  })
  const left = countedTwice(table, body, labels, measures.length ? measures : cols)
  const records = sample.filter(r => !left.includes(r))
  const isBeside = (c: number, shape?: RegExp) =>
    records.length > 0 && records.every(r => table.sumsBeside(r, c, measures, shape))
  const isSum = (c: number, i: number) =>
    isBeside(c) ||
    (i > 1 && i === measures.length - 1 && addsUp(table, sample, c, measures.slice(0, -1), headingOf(c)))
  const amounts = measures.length
    ? measures.filter((c, i) => !isSum(c, i))
    : cols.filter(c => !labels.includes(c))
  // An average may be a series beside others, but no month after the last one.
  const points = amounts.filter(c => !isBeside(c, SUMMING))
  const nameOf = (c: number) => headings.map(r => shownText(table.sheet, table.calc, r, c)).join(' ')
  const byRow =
    runsAcross(points.map(nameOf), points.length, body.length - left.length) &&
    !labels.some(c => kinds.get(c) === 'date')
  const values = byRow ? points : amounts

  const isDate = (r: number, c: number) => table.kind(r, c) === 'date'
  const dates = cols.filter(
    c => c < values[0] && !labels.includes(c) && kinds.get(c) === 'date' && sample.some(r => isDate(r, c)),
  )
  const isPlan =
    dates.length > 0 &&
    labels.some(c => kinds.get(c) === 'text') &&
    values.every(c => countsDays(book, sheet, records, c, headingOf(c), isDate))

  return {
    lines: {
      headings,
      labels,
      outRows: [...rows.filter(r => r < first), ...left],
      outCols: cols.filter(c => !labels.includes(c) && !values.includes(c)),
      starts: isPlan ? dates.slice(0, 1) : [],
    },
    areMeasured,
    byRow,
  }
}

/** The chart without what it says of its cells, when it gets others. */
export const withoutCells = ({ series: _, parts: __, byRow: ___, fitted: ____, ...rest }: ChartDef) => rest

const cellsOf = ({ range, series, parts, byRow, fitted, visibleOnly }: ChartDef) => ({
  range,
  series,
  parts,
  byRow,
  fitted,
  visibleOnly,
})

/**
 * The chart as it is now, with what `changed` has made of `before`. What it says of its cells belongs together. Where both
 * changed the same, it stays as it is now.
 */
export function chartWithChanges(before: ChartDef, changed: ChartDef, now: ChartDef): ChartDef {
  const joined = withChanges(before, changed, now) as ChartDef
  const isMoved = !sameValue(withoutGaps(cellsOf(before)), withoutGaps(cellsOf(now)))
  return withoutGaps({ ...joined, ...cellsOf(isMoved ? now : changed) })
}

/** The fields of a chart over that range. One that names no cells is kept as it is typed. */
export function guessChart(
  book: Workbook,
  calc: Evaluator,
  here: Sheet,
  range: string,
): Pick<ChartDef, 'range' | 'byRow' | 'parts' | 'visibleOnly'> {
  const areas = chartAreas(book, here, range)
  if (!areas) return { range, visibleOnly: true }
  const [{ sheet }] = areas
  const grid = gridOf(areas.map(({ range }) => range))
  const { lines, byRow, areMeasured } = guess(new Table(book, sheet, calc, grid))
  const parts = partsOf(grid, lines, sheet, here)
  return {
    range,
    ...(byRow && { byRow }),
    parts: areMeasured ? { ...parts, measured: parts.labels } : parts,
    visibleOnly: true,
  }
}
