// Headings: which rows at the top of some cells name their columns. What lists, sums and charts take for headings is told
// here alone.

import { isDateFormat } from 'numfmt'
import { inRange } from '../address'
import type { Evaluator } from '../evaluator'
import { isPeriodName } from '../periodNames'
import type { CellRange } from '../records'
import { showsPercent } from '../text/formatCodes'
import type { Sheet } from '../workbook'

/** Rows at the top that may be titles. */
export const MOST_TITLES = 5
/** Rows that headings take at most. */
const MOST_HEADINGS = 4
/** Rows under a heading that tell what its column holds. */
const SAMPLE = 10
/** Numbers that count on over other numbers: a week is no chance. */
const WEEK = 7
/** Rows of a block that tell where its headings stand. */
const TOP_ROWS = MOST_TITLES + MOST_HEADINGS + SAMPLE

export interface Headings {
  /** What stands above the first of these rows are titles. The last one stands right above the records. */
  first: number
  last: number
  /** Texts over texts: only the title above tells what they are. */
  isUnsure?: true
  /** They are days, months, years or rates, over amounts: then a first column of numbers, as of accounts, names the rows. */
  arePeriods?: true
}

type Kind = 'text' | 'date' | 'rate' | 'number' | 'other'

const span = (first: number, last: number) =>
  Array.from({ length: Math.max(0, last - first + 1) }, (_, i) => first + i)

/** Codes and telephone numbers that are kept as texts. */
const DIGITS = /^\+?\p{Nd}+$/u
/** The same with letters and signs, as A-17 and 1.2.04. */
const CODE = /^\S*\p{Nd}\S*$/u

const isYear = (v: unknown) => Number.isInteger(v) && Number(v) >= 1900 && Number(v) <= 2200

/** The topmost rows of some cells, of which some lines may be left out. */
class Top {
  constructor(
    private readonly sheet: Sheet,
    private readonly calc: Pick<Evaluator, 'value'>,
    readonly rows: readonly number[],
    readonly cols: readonly number[],
  ) {}

  value(r: number, c: number) {
    const value = this.calc.value(this.sheet, r, c)
    return typeof value === 'string' && !value.trim() ? null : value
  }

  filled = (r: number): number[] => this.cols.filter(c => this.value(r, c) !== null)

  private kind(r: number, c: number): Kind | null {
    const value = this.value(r, c)
    if (value === null || typeof value === 'object') return null // a failed formula tells nothing
    if (typeof value !== 'number') return typeof value === 'string' ? 'text' : 'other'
    const format = this.sheet.cell(r, c)?.s?.fmt ?? 'General'
    return isDateFormat(format) ? 'date' : showsPercent(format) ? 'rate' : 'number'
  }

  /** What most of the cells under row `i` hold; null where there are none. */
  private kindUnder(i: number, c: number): Kind | null {
    const kinds = this.under(i).flatMap(r => this.kind(r, c) ?? [])
    const count = (kind: Kind) => kinds.filter(other => other === kind).length
    return kinds.reduce<Kind | null>((most, kind) => (most && count(most) > count(kind) ? most : kind), null)
  }

  private under = (i: number) => this.rows.slice(i + 1, i + 1 + SAMPLE)

  /** Whether numbers over a list are none of its amounts: dates, rates, years, or a count. */
  arePeriods(i: number, cols: readonly number[]): boolean {
    const r = this.rows[i]
    const [kind] = cols.map(c => this.kind(r, c))
    if (!kind || cols.some(c => this.kind(r, c) !== kind)) return false
    const alike = cols.filter(c => this.kindUnder(i, c) === kind)
    const areOther = 2 * alike.length < cols.length
    if (kind !== 'number') return areOther
    const valuesIn = (row: number) => cols.map(c => this.value(row, c))
    const values = valuesIn(r) as number[]
    const next = valuesIn(this.rows[i + 1])
    const ascend = (line: readonly unknown[]) =>
      line.every((v, at) => at === 0 || Number(v) > Number(line[at - 1]))
    const areYears = values.every(isYear) && !this.under(i).every(row => valuesIn(row).every(isYear))
    // One year may be an amount like those below.
    if (cols.length < 2) return areYears && this.standsOut(i)
    // This year often stands before the last one. 2000 and 1999 alone are rather a price and an offer.
    const isOffer = values.length === 2 && values[0] % 100 === 0
    const countBack = values.every((v, at) => v === values[0] - at)
    if (areYears && countBack && !isOffer) return true
    if (!ascend(values)) return false
    const countsOn = (line: readonly unknown[]) => line.every((v, at) => v === Number(line[0]) + at)
    const isCount = cols.length >= WEEK && cols[0] !== this.cols[0] && countsOn(values) && !countsOn(next)
    // Classes, as 0, 30 and 60 days late, beside a name of other amounts.
    const areClasses = this.namesAmounts(i) && !this.under(i).every(row => ascend(valuesIn(row)))
    return areOther || areYears || isCount || areClasses
  }

  /** Whether the row is bold, and the next one is not. */
  private standsOut(i: number): boolean {
    const isBold = (r: number) => (c: number) => !!this.sheet.cell(r, c)?.s?.b
    const [r, next] = this.rows.slice(i)
    return this.filled(r).every(isBold(r)) && !this.filled(next).some(isBold(next))
  }

  /** Whether a text of the row stands over amounts, as "Total" does. */
  private namesAmounts = (i: number): boolean =>
    this.cols.some(c => this.kind(this.rows[i], c) === 'text' && this.kindUnder(i, c) === 'number')

  /** Whether some of the texts are names of days or months, over something else. */
  private arePeriodNames(i: number, cols: readonly number[]): boolean {
    const isName = (r: number, c: number) => isPeriodName(String(this.value(r, c)))
    const named = cols.filter(c => c !== this.cols[0] && isName(this.rows[i], c))
    const alike = named.filter(c => this.under(i).some(r => isName(r, c)))
    return named.length > 1 && 2 * alike.length < named.length
  }

  /** Whether a text is unlike what stands under it. What stands there again is no name of a column. */
  private namesColumn(i: number, c: number): boolean {
    const r = this.rows[i]
    const text = String(this.value(r, c))
    const below = this.under(i).flatMap(row => this.value(row, c) ?? [])
    const kind = this.kindUnder(i, c)
    if (kind === null || below.includes(text)) return false
    if (kind !== 'text') return true
    return !!this.sheet.cell(r, c)?.s?.b || (DIGITS.test(String(below[0])) && !DIGITS.test(text))
  }

  /** Whether a text stands over codes alone and is none itself: "Code" as well as the one class without a number. */
  isOverCodes(i: number): boolean {
    const isCode = (r: number, c: number) => CODE.test(String(this.value(r, c)))
    const below = (c: number) => this.under(i).filter(r => this.value(r, c) !== null)
    return this.filled(this.rows[i]).some(
      c => !isCode(this.rows[i], c) && this.kindUnder(i, c) === 'text' && below(c).every(r => isCode(r, c)),
    )
  }

  /** What the row tells of its columns; null for a record. */
  heading(i: number): Pick<Headings, 'arePeriods'> | null {
    if (i >= this.rows.length - 1) return null
    const r = this.rows[i]
    const filled = this.filled(r)
    const texts = filled.filter(c => this.kind(r, c) === 'text')
    // A number with nothing under it stands beside the headings, as a rate does.
    const others = filled.filter(c => this.kind(r, c) !== 'text' && this.kindUnder(i, c) !== null)
    if (others.length) return this.arePeriods(i, others) ? { arePeriods: true } : null
    if (this.arePeriodNames(i, texts)) return { arePeriods: true }
    const isNamed = texts.some(c => this.namesColumn(i, c)) || (this.cols.length === 1 && texts.length === 1)
    return isNamed ? {} : null
  }

  /** The first row that is no title: titles stand over few of the columns, headings over most of them. */
  firstFull(): number {
    const counts = this.rows
      .slice(0, MOST_TITLES + 1)
      .map((r, i) => this.filled(r).filter(c => this.kindUnder(i, c) !== null).length)
    const first = counts.findIndex(count => 2 * count > Math.max(...counts))
    return this.cols.length > 1 ? Math.max(0, first) : 0
  }

  /** Whether the row stands over several columns at a time, as "2025" over two and "2026" over the next two. */
  namesGroups(i: number): boolean {
    const cols = this.filled(this.rows[i]).filter(c => c !== this.cols[0])
    return cols.length > 1 && cols.every((c, at) => (cols[at + 1] ?? c + 2) > c + 1)
  }

  /** The row of names under weights, highest marks or dates that stand above them. */
  firstNamed(full: number): number | undefined {
    const first = span(full, full + MOST_HEADINGS - 1).find(i => this.namesAll(i))
    if (first === undefined || first === full) return undefined
    // A line with an amount in every column is a record, and a text that was typed under it as well.
    const cols = this.cols.filter(c => this.kindUnder(first, c) !== null)
    const isRecord = (i: number) => cols.every(c => !['text', null].includes(this.kind(this.rows[i], c)))
    return span(full, first - 1).some(isRecord) ? undefined : first
  }

  /** Whether each column of amounts or days has a text of its own there, beside other texts alone: no record is so. */
  private namesAll(i: number): boolean {
    const r = this.rows[i]
    const amounts = this.cols.filter(c => !['text', null].includes(this.kindUnder(i, c)))
    const texts = this.filled(r).flatMap(c => (this.kind(r, c) === 'text' ? String(this.value(r, c)) : []))
    return (
      amounts.length > 1 &&
      amounts.every(c => this.kind(r, c) === 'text' && this.namesColumn(i, c)) &&
      new Set(texts).size === this.filled(r).length
    )
  }

  /** Whether the row has an amount or a day where those under it have one. */
  hasAmount(i: number): boolean {
    const kindAt = (c: number) => this.kind(this.rows[i], c)
    return this.cols.some(
      c => kindAt(c) !== 'text' && kindAt(c) !== null && kindAt(c) === this.kindUnder(i, c),
    )
  }
}

/** A table and an AutoFilter have their headings in their first row, whatever those look like. */
function isTitleRow(sheet: Sheet, r: number, c: number): boolean {
  const table = sheet.tableAt(r, c)?.[1]
  if (table) return table.header && table.range.top === r
  const filtered = sheet.field('filter')?.range
  return filtered?.top === r && inRange(filtered, r, c)
}

/**
 * The headings in the topmost rows of some cells. They may take several rows: of these, only one names the first column, as
 * of dates and weekdays, or of names and units. Weights, highest marks or dates above the names of all columns may, too.
 */
export function headingsOf(
  sheet: Sheet,
  calc: Pick<Evaluator, 'value'>,
  rows: readonly number[],
  cols: readonly number[],
): Headings | null {
  if (rows.length < 2) return null
  if (isTitleRow(sheet, rows[0], cols[0])) return { first: rows[0], last: rows[0] }
  const top = new Top(sheet, calc, rows.slice(0, TOP_ROWS), cols)
  const full = top.firstFull()
  const headings = (first: number, last: number): Headings => {
    const arePeriods = span(first, last).some(i => top.heading(i)?.arePeriods)
    let start = first
    while (start > 0 && top.namesGroups(start - 1)) start--
    return { first: rows[start], last: rows[last], ...(arePeriods && { arePeriods }) }
  }
  // Frozen rows tell where headings end, also where nothing else does.
  const frozen = rows.indexOf((sheet.field('freezeRows') ?? 0) - 1)
  const areFrozen = frozen >= full && frozen < Math.min(rows.length - 1, full + MOST_HEADINGS)
  if (areFrozen && !span(full + 1, frozen).some(i => top.hasAmount(i))) return headings(full, frozen)

  const named = top.firstNamed(full)
  const first = top.heading(full) ? full : (named ?? 0)
  const isTyped = (c: number) => typeof sheet.cell(rows[full], c)?.v === 'string'
  if (first < full && full < rows.length - 1 && top.filled(rows[full]).every(isTyped))
    return { first: rows[full], last: rows[full], isUnsure: true }
  if (!top.heading(first)) return null
  const isNamed = (i: number) => top.value(rows[i], cols[0]) !== null
  const goesOn = (i: number) =>
    top.heading(i) &&
    top.filled(rows[i]).some(c => c !== cols[0]) &&
    !(isNamed(i) && span(first, i - 1).some(isNamed))
  let last = named ?? first
  while (last < first + MOST_HEADINGS - 1 && goesOn(last + 1)) last++
  return headings(first, last)
}

export const headingsIn = (
  sheet: Sheet,
  calc: Pick<Evaluator, 'value'>,
  { top, left, bottom, right }: CellRange,
) => headingsOf(sheet, calc, span(top, Math.min(bottom, top + TOP_ROWS)), span(left, right))

/** Whether the first row of some cells without headings may name their columns after all. */
export function mayBeHeadings(
  sheet: Sheet,
  calc: Pick<Evaluator, 'value'>,
  { top, left, bottom, right }: CellRange,
): boolean {
  const first = new Top(sheet, calc, span(top, Math.min(bottom, top + SAMPLE)), span(left, right))
  return !first.hasAmount(0) && first.isOverCodes(0)
}
