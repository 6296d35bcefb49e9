// New columns: what is begun beside a table joins it, and what is written between amounts and their sum is in that sum.

import { inRange, key, overlaps } from '../address'
import { seriesOf } from '../filling'
import { rewriteCharts } from '../positions'
import { type CellRange, type CellRecord, MAX_COLS } from '../records'
import { type FormulaReference, moveFormula, rewriteRefs } from '../references'
import { currentRegion, filledIn, isFilled, type StoredCell } from '../regions'
import type { Sheet, Workbook } from '../workbook'
import { isJustInserted } from './begunRows'
import type { WasFilled } from './filledBefore'
import { setColumns } from './growth'
import { MOST_TOTALS } from './sums'
import { withoutSums } from './sumsBeside'

/** Each table takes in the columns whose headings were written right beside its own. */
export function widenTables(book: Workbook, sheet: Sheet, written: CellRange, wasFilled: WasFilled): void {
  for (const table of [...(sheet.peek('tables')?.entries() ?? [])]) {
    const { range, header } = table[1]
    const { top, right } = range
    if (!header || !inRange(written, top, right + 1)) continue
    const isHeading = (c: number) => {
      const cell = sheet.cell(top, c)
      return isFilled(cell) && !cell!.f && !wasFilled(top, { ...written, left: c, right: c })
    }
    let last = right
    while (last < written.right && isHeading(last + 1)) last++
    const columns = { ...range, left: right + 1, right: last }
    if (last === right || belongElsewhere(book, sheet, range, columns)) continue
    setColumns(book, sheet, table, last)
  }
}

/**
 * Whether what stands in some columns beside a table goes on beside or below them, as another list does. Sums of the table
 * may stand right behind a heading.
 */
function belongElsewhere(book: Workbook, sheet: Sheet, { left }: CellRange, columns: CellRange): boolean {
  const { top, bottom, right } = columns
  const isList = (block: CellRange) => withoutSums(book, sheet, block, right).right > right
  const goesOn = ([r, c]: StoredCell) => {
    const under = sheet.cell(bottom + 1, c)
    const region = currentRegion(sheet, r, c, { first: top, last: bottom })
    const isOther = region.right > right && (r > top || isList({ ...columns, left, right: region.right }))
    return isOther || (r === bottom && isFilled(under) && !under!.f)
  }
  const isTaken = [...sheet.tables.values()].some(({ range }) => overlaps(range, columns))
  return isTaken || !!sheet.mergesIn(columns).length || filledIn(sheet, columns).some(goesOn)
}

/** Columns of a row that came between its amounts and their sum, which begins in the column `next`. */
interface NewColumns {
  left: number
  right: number
  next: number
  isInserted: boolean
}

/** Those that go on from the columns before them. Just inserted ones may still be empty, as the last days of a month. */
function newColumnsAt(
  sheet: Sheet,
  r: number,
  { left, right }: CellRange,
  walked: Walked,
): NewColumns | null {
  const isInserted = (c: number) => c - left < MOST_HEADINGS && isJustInserted(sheet, r, c, 'cols')
  const isBegun = isInserted(left)
  let next = right + 1
  while (isBegun && !isFilled(sheet.cell(r, next)) && isInserted(next)) next++
  if (!sheet.cell(r, next)?.f) return null
  if (!isBegun) {
    const last = sheet.cell(r, right)
    const isAmount = typeof last?.v === 'number' || !!last?.f
    return isAmount && continuesHeadings(sheet, r, left, walked)
      ? { left, right, next, isInserted: false }
      : null
  }
  // Those that are filled were counted when they were.
  let first = left
  while (first > 1 && !isFilled(sheet.cell(r, first - 1)) && isInserted(first - 1)) first--
  let end = first
  while (end < next && continuesHeadings(sheet, r, end, walked, [first - 1, first - 2])) end++
  return end > right ? { left: first, right: end - 1, next, isInserted: true } : null
}

/**
 * What was written between the amounts of a row and their sum, into a new column for the next month, is in that sum. It has
 * a total below where the columns before it, or on both sides, have one, and their colours and what may be typed in them. What
 * draws all that is summed draws it, too.
 */
export function widenSums(book: Workbook, sheet: Sheet, written: CellRange, wasFilled: WasFilled): void {
  if (!written.left || written.right >= MAX_COLS - 1) return
  const walked: Walked = new Map()
  for (let r = written.top; r <= written.bottom; r++) {
    if (wasFilled(r, written) || !isFilled(sheet.cell(r, written.right))) continue
    const columns = newColumnsAt(sheet, r, written, walked)
    if (!columns) continue
    const { left, right, next, isInserted } = columns
    const summed: number[] = []
    let first = left
    for (let c = next; sheet.cell(r, c)?.f; c++) {
      const cell = sheet.cell(r, c)!
      let readsRow = false
      const widened = rewriteRefs(cell.f!, reference => {
        const { context, range } = reference
        const isRow = range.top === r && range.bottom === r
        // A row above may hold the weights of the columns.
        const isWeights = !!range.$top && range.top === range.bottom && Number(range.top) < r
        const isBefore = range.right === left - 1 && Number(range.left) < left - 1
        // With a $ a formula can be filled to the right. It may also mean these months alone.
        const isMeant = isInserted || !range.$right
        if (context?.length || !isMeant || !isBefore || !(isRow || isWeights)) return reference
        readsRow ||= isRow
        first = Math.min(first, Number(range.left))
        return { ...reference, range: { ...range, right } }
      })
      const f = readsRow ? widened : cell.f
      if (!f || f === cell.f) continue
      for (const [row, own] of filledAlike(sheet, r, c)) {
        sheet.cells.set(key(row, c), { ...own, f: moveFormula(f, row - r, 0) })
        summed.push(row)
      }
    }
    if (!summed.length) continue
    walked.clear()
    const rows = { top: Math.min(...summed), bottom: Math.max(...summed) }
    if (isInserted || left === right) for (let c = left; c <= right; c++) continueTotals(sheet, rows, c)
    widenRules(book, sheet, summed, left - 1, right)
    widenCharts(book, sheet, { ...currentRegion(sheet, r, left), left: first, right: left - 1 }, right)
  }
}

/** How far up and down a formula is looked for that was filled into its column. */
const MOST_ALIKE = 2000

/** The cells of a column, from one up and down, that have its formula: a row without an amount this month may have one in the next. */
function filledAlike(sheet: Sheet, r: number, c: number): [r: number, cell: CellRecord][] {
  const first = sheet.cell(r, c)!
  const found: [number, CellRecord][] = [[r, first]]
  for (const step of [-1, 1]) {
    for (let row = r + step; row >= 0 && Math.abs(row - r) <= MOST_ALIKE; row += step) {
      const cell = sheet.cell(row, c)
      if (!cell?.f || cell.f !== moveFormula(first.f!, row - r, 0)) break
      found.push([row, cell])
    }
  }
  return found
}

/** Rules for cells of some rows that ended in one column go on to another. */
function widenRules(book: Workbook, sheet: Sheet, rows: readonly number[], from: number, to: number): void {
  const widened = <R extends { range: CellRange }>(rules: readonly R[] = []) =>
    rules.map(rule => {
      const { top, left, bottom, right } = rule.range
      const goesOn = right === from && left < right && rows.some(r => r >= top && r <= bottom)
      return goesOn ? { ...rule, range: { ...rule.range, right: to } } : rule
    })
  const { cond, validations } = sheet.info()
  if (cond) book.setSheet(sheet.id, { cond: widened(cond) })
  if (validations) book.setSheet(sheet.id, { validations: widened(validations) })
}

/** Charts of all `summed` columns have those up to `to` as well. */
function widenCharts(book: Workbook, sheet: Sheet, summed: CellRange, to: number): void {
  const isAll = ({ top, left, bottom, right }: FormulaReference['range']) =>
    right === summed.right &&
    left !== right &&
    (left ?? 0) <= summed.left &&
    (top ?? 0) <= summed.bottom &&
    (bottom ?? summed.top) >= summed.top
  rewriteCharts(book, (formula, here) =>
    rewriteRefs(formula, reference => {
      const { context = [], range } = reference
      const on = context.length ? context.length === 1 && book.sheetByName(context[0]) : here
      return on === sheet && isAll(range) ? { ...reference, range: { ...range, right: to } } : reference
    }),
  )
}

/** For some columns, the row from which they were last followed up, and where that ended: in a long list each row would go all the way. */
type Walked = Map<string, readonly [from: number, top: number]>

/** How far up from a row one of the columns `along` is filled. Rows are asked about from the top down. */
function topAlong(sheet: Sheet, r: number, along: readonly number[], walked: Walked): number {
  const columns = along.join()
  const [from, known] = walked.get(columns) ?? [0, 0]
  let top = r
  while (top > from && along.some(at => isFilled(sheet.cell(top - 1, at)))) top--
  if (top === from) top = known
  walked.set(columns, [r, top])
  return top
}

/** Columns whose headings a new one may go on from, and so many days of a month. */
const MOST_HEADINGS = 31

/**
 * Whether the heading over a cell goes on from one of those before it, as April does from March, and Test 3 from Test 2 with
 * an exam between. A discount or a note does not. One of the columns `along` is filled up to the headings.
 */
function continuesHeadings(sheet: Sheet, r: number, c: number, walked: Walked, along = [c]): boolean {
  const goesOn = (row: number) => {
    const { f, v: own } = sheet.cell(row, c) ?? {}
    const before = sheet.cell(row, c - 1)?.f
    if (f) return !!before && moveFormula(before, 0, 1) === f
    if (own === undefined) return false
    if (seriesOf([c - 2, c - 1].map(at => sheet.cell(row, at)))?.(1) === own) return true
    // Numbers go on from each other by chance.
    const least = typeof own === 'string' ? Math.max(0, c - MOST_HEADINGS) : c - 1
    for (let at = c - 1; at >= least && isFilled(sheet.cell(row, at)); at--)
      if (seriesOf([sheet.cell(row, at)])?.(1) === own) return true
    return false
  }
  const top = topAlong(sheet, r, along, walked)
  // Weights may stand above the headings.
  return (
    top < r &&
    (goesOn(top) || (top + 1 < r && typeof sheet.cell(top + 1, c)?.v === 'string' && goesOn(top + 1)))
  )
}

/** Some rows one below the other. */
type Rows = Pick<CellRange, 'top' | 'bottom'>

/** Whether a formula reads several rows of its own column, and one of these with them. */
function addsUp(formula: string, rows: Rows, c: number): boolean {
  let isFound = false
  rewriteRefs(formula, reference => {
    const { top, left, bottom, right } = reference.range
    const isColumn = !reference.context?.length && left === c && right === c
    isFound ||=
      isColumn && Number(top) < Number(bottom) && Number(top) <= rows.bottom && Number(bottom) >= rows.top
    return reference
  })
  return isFound
}

/** Gives a new column the totals that the columns beside it have from these rows to the end of the list, and under an empty row. */
function continueTotals(sheet: Sheet, rows: Rows, c: number): void {
  const end = currentRegion(sheet, rows.bottom, c - 1).bottom + 1
  for (let row = rows.top; row <= end + MOST_TOTALS; row++) {
    const [before, after] = [c - 1, c + 1].map(at => sheet.cell(row, at))
    if (!isFilled(before)) {
      if (row > end) return
      continue
    }
    const f = before!.f && moveFormula(before!.f, 0, 1)
    const own = sheet.cell(row, c)
    const isLike = (cell: CellRecord | undefined, across: number) =>
      !!cell?.f && moveFormula(cell.f, 0, across) === f
    const isShared = isLike(after, -1) || (isLike(sheet.cell(row, c - 2), 2) && addsUp(f!, rows, c))
    if (!f || !isShared || isFilled(own)) continue
    sheet.cells.set(key(row, c), { ...own, ...(before!.s && { s: before!.s }), f })
  }
}
