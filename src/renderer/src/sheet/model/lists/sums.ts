// Sums: the rows of a list that add up others, which are its totals and those of its groups.

import { colName, inRange, overlaps, sameRange } from '../address'
import type { Evaluator } from '../evaluator'
import type { CellRange } from '../records'
import { formulaRefs, moveFormula, rewriteRefs } from '../references'
import { currentRegion, filledIn, type StoredCell, storedIn } from '../regions'
import type { Sheet, Workbook } from '../workbook'
import { MOST_TITLES } from './headings'
import { structuredRange } from './tables'

/** Rows under the records in which totals are looked for: totals, shares of them, taxes. */
export const MOST_TOTALS = 10

/** Records that tell what the columns of a list hold, and what a total right under them sums up. */
const NEAR = 10

// What formulas read

/** The cells of this sheet that a formula reads, which stands in a cell of it or of `on`. */
export function rangesOf(
  book: Workbook,
  sheet: Sheet,
  r: number,
  c: number,
  formula: string,
  on = sheet,
): CellRange[] {
  const ranges: CellRange[] = []
  rewriteRefs(formula, reference => {
    const { context = [], range } = reference
    const { top, left, bottom, right } = range
    const isHere = context.length
      ? context.length === 1 && context[0].toLowerCase() === sheet.name.toLowerCase()
      : on === sheet
    if (isHere && typeof top === 'number' && typeof left === 'number')
      ranges.push({ top, left, bottom: bottom ?? top, right: right ?? left })
    return reference
  })
  for (const { text, named } of formulaRefs(formula, true)) {
    const found = named && structuredRange(book, text, { sheet: on, r, c })
    if (found && found.sheet === sheet) ranges.push(found.range)
  }
  return ranges
}

/** A sum may be that of the first month alone. What chooses by a condition, or looks something up, means every record. */
export const CHOOSING =
  /(?:(?:SUM|COUNT|AVERAGE)IFS?|M(?:AX|IN)IFS|[VX]?LOOKUP|X?MATCH|FILTER|SUMPRODUCT)\s*\(/i

/** Whether a formula sums up a single cell: the total of a list that has one record yet. */
export const isSumOfOne = (formula: string): boolean =>
  /^=(?:SUM|AVERAGE|COUNTA?|MAX|MIN|SUBTOTAL)\((?:\d+,)?(\$?[A-Z]+\$?\d+)(?::\1)?\)$/i.test(formula)

/**
 * Whether a formula is only that of the row above (-1) or below (1), moved on: then each record has its own, as a running total and
 * the average beside each mark are, and it is no sum of the list.
 */
export const isMovedOn = (sheet: Sheet, r: number, c: number, formula: string, side: -1 | 1): boolean => {
  const beside = sheet.cell(r + side, c)?.f
  return !!beside && moveFormula(beside, -side, 0) === formula
}

/**
 * Whether a formula under the records sums them up: it reads several of them, whatever else it reads, as SUM(B2:B4) and
 * B2+B4 do, and is not what a row beside it has for itself, as a running total, an average of the last days and the next number
 * from MAX(A$1:A4)+1 are.
 */
export function isTotal(
  book: Workbook,
  sheet: Sheet,
  records: CellRange,
  r: number,
  c: number,
  formula: string,
): boolean {
  if (!formula.startsWith('=') || records.bottom < records.top) return false
  const read = rangesOf(book, sheet, r, c, formula).filter(range => overlaps(range, records))
  const inColumn = new Set(read.filter(({ left, right }) => left === c && right === c).map(({ top }) => top))
  const areSeveral = inColumn.size > 1 || isSumOfOne(formula)
  const summed = read.filter(({ top, bottom }) => areSeveral || top < bottom)
  if (!summed.length || summed.some(range => range.bottom >= r)) return false
  const side = ([-1, 1] as const).find(by => isMovedOn(sheet, r, c, formula, by))
  if (!side) return true
  // Totals that were filled down read the same records in each row, and not each other.
  const readBeside = rangesOf(book, sheet, r + side, c, sheet.cell(r + side, c)!.f!)
  const [first, readBelow] = side < 0 ? [r - 1, read] : [r, readBeside]
  if (readBelow.some(range => inRange(range, first, c))) return false
  return summed.some(range => range.bottom < first && readBeside.some(other => sameRange(other, range)))
}

// Totals by name

export const TOTAL =
  /^\s*((grand|sub)[ -]?)?totals?\b|^\s*(ال)?مجموع|^\s*(ال)?[إا]جمالي|\s(totals?|(ال)?مجموع|(ال)?[إا]جمالي)\s*:?\s*$/i

/** The first of several rows right above another one that its number is the sum of. */
export function firstSummed(i: number, numberIn: (i: number) => number): number | undefined {
  const total = numberIn(i)
  let sum = 0
  for (let above = i - 1; above >= 0; above--) {
    sum += numberIn(above)
    if (above < i - 1 && Math.abs(sum - total) <= 1e-6 * Math.max(1, Math.abs(sum))) return above
  }
  return undefined
}

// Rows

const rowOf = (range: CellRange, r: number): CellRange => ({ ...range, top: r, bottom: r })

/** Whether the other rows of a list have texts in a column, among which a number is no amount of a record. */
function isAmongTexts(sheet: Sheet, list: CellRange, r: number, c: number): boolean {
  const bottom = Math.min(list.bottom, list.top + NEAR)
  const others = filledIn(sheet, { top: list.top, left: c, bottom, right: c }).filter(
    ([row, , { f }]) => row !== r && !f,
  )
  return others.filter(([, , { v }]) => typeof v === 'string').length > others.length / 2
}

/** Whether the row holds formulas, and no amount that somebody typed, as a record has one where the others do. */
export function isWorkedOut(sheet: Sheet, list: CellRange, r: number): boolean {
  const cells = storedIn(sheet, rowOf(list, r))
  const isAmount = ([, c, { f, v }]: StoredCell) =>
    !f && typeof v === 'number' && !isAmongTexts(sheet, list, r, c)
  return cells.some(([, , { f }]) => f) && !cells.some(isAmount)
}

/**
 * The first of the rows that a row adds up, as the total of a list or of a group does; null for a record. Of sums that were
 * turned into values, their name and the numbers above them tell.
 */
export function firstOfSum(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  list: CellRange,
  r: number,
): number | null {
  if (r <= list.top) return null
  const cells = filledIn(sheet, rowOf(list, r))
  const isNamed = cells.some(([, , { v }]) => isNamedTotal(v))
  if (!isNamed && !isWorkedOut(sheet, list, r)) return null
  const above = { ...list, bottom: r - 1 }
  const summed = cells
    .filter(([, c, { f }]) => !!f && isTotal(book, sheet, above, r, c, f))
    .flatMap(([, c, { f }]) => rangesOf(book, sheet, r, c, f!).filter(range => overlaps(range, above)))
  if (summed.length) return Math.max(list.top, Math.min(...summed.map(({ top }) => top)))
  const amount = cells.find(([, , { v }]) => typeof v === 'number')
  if (!isNamed || !amount) return null
  const numberIn = (i: number) => Number(calc.value(sheet, list.top + i, amount[1])) || 0
  const first = firstSummed(r - list.top, numberIn)
  return first === undefined ? null : list.top + first
}

/** Whether a row under the records adds them up. */
export const isSumRow = (...where: Parameters<typeof firstOfSum>): boolean => firstOfSum(...where) !== null

/** The single cells that a formula reads in rows beside those of its own list, and that change with its row. */
export function readElsewhere(
  book: Workbook,
  sheet: Sheet,
  own: Pick<CellRange, 'top' | 'bottom'>,
  formula: string,
): [on: Sheet, r: number, c: number][] {
  const cells: [Sheet, number, number][] = []
  rewriteRefs(formula, reference => {
    const { context = [], range } = reference
    const { top, bottom, left, $top } = range
    const on = context.length ? context.length === 1 && book.sheetByName(context[0]) : sheet
    if (!on || $top || typeof top !== 'number' || typeof left !== 'number' || top !== bottom) return reference
    if (on !== sheet || top < own.top || top > own.bottom) cells.push([on, top, left])
    return reference
  })
  return cells
}

/** Whether a cell stands in the total right under the records of a list: what reads these one by one ends there. */
export function isTotalBelow(book: Workbook, calc: Evaluator, on: Sheet, r: number, c: number): boolean {
  const isSum = (row: number) =>
    isSumRow(book, on, calc, currentRegion(on, row, c, { first: Math.max(0, row - NEAR), last: row }), row)
  return isSum(r) && !isSum(r - 1)
}

const isNamedTotal = (v: unknown): boolean => typeof v === 'string' && TOTAL.test(v)

/**
 * The first of several rows that one above them adds up, as a total over its records does; null for any other row. At the end of
 * headings, a sum of another column reads the records right below.
 */
export function firstBelow(book: Workbook, sheet: Sheet, list: CellRange, r: number): number | null {
  if (!isWorkedOut(sheet, list, r)) return null
  const isRead = (range: CellRange, c: number) =>
    range.top > (range.left <= c && range.right >= c ? r : r + 1) &&
    range.top < range.bottom &&
    overlaps(range, list)
  const read = storedIn(sheet, rowOf(list, r)).flatMap(([, c, { f }]) =>
    f && !isMovedOn(sheet, r, c, f, 1)
      ? rangesOf(book, sheet, r, c, f).filter(range => isRead(range, c))
      : [],
  )
  return read.length ? Math.min(...read.map(({ top }) => top)) : null
}

/**
 * The rows among the records that sum up groups of them, each with the first one that it reads, which may also stand below it. No
 * order but the one that they stand in suits them.
 */
export function groupSums(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  records: CellRange,
): ReadonlyMap<number, number> {
  // A sum names a range of its column, or several of its cells. Long columns of other formulas need not be parsed.
  const tests = new Map<number, RegExp>()
  const mayBeSum = (c: number, f: string) => {
    const own = `(?<![A-Z])${colName(c)}\\$?\\d+`
    if (!tests.has(c)) tests.set(c, new RegExp(`${own}(?:[:)]|.*${own})`, 'i'))
    return tests.get(c)!.test(f)
  }
  const sums = new Map<number, number>()
  for (const [r, c, { f, v }] of storedIn(sheet, records)) {
    if (sums.has(r) || !(f ? mayBeSum(c, f) : isNamedTotal(v))) continue
    const first = firstOfSum(book, sheet, calc, records, r) ?? firstBelow(book, sheet, records, r)
    if (first !== null) sums.set(r, first)
  }
  return sums
}

/** The cells without the totals that stand above their headings, and without the titles above these totals. */
export function underTotals(book: Workbook, sheet: Sheet, block: CellRange): CellRange {
  const countIn = (r: number) => filledIn(sheet, rowOf(block, r)).length
  let { top } = block
  let fullest = 0
  for (let r = top; r < Math.min(block.bottom - 1, block.top + MOST_TITLES); r++) {
    const first = firstBelow(book, sheet, block, r)
    // A total right under the headings reads the records below it. Titles have fewer cells than headings.
    const isAbove = first !== null && (r === top || (first > r + 1 && fullest < countIn(first - 1)))
    if (isAbove) top = r + 1
    fullest = Math.max(fullest, countIn(r))
  }
  return { ...block, top }
}
