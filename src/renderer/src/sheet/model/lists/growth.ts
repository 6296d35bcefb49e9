// Growth: a list gets more records at its end or its beginning, or fewer, and what read all of them goes on doing so.

import { union } from '../address'
import type { Evaluator } from '../evaluator'
import { rewriteEnds } from '../positions'
import { type CellPosition, type CellRange, MAX_COLS, type TableDef } from '../records'
import { callsTogether, type FormulaReference, rewriteRefs, withOtherRow } from '../references'
import { currentRegion, filledIn, isFilled, storedIn } from '../regions'
import { runOfSheets } from '../runs'
import type { Sheet, Workbook } from '../workbook'
import { goesOn } from './begunRows'
import { allColumns } from './columnsBeside'
import { type List, listIn, wholeList } from './lists'
import { partTest } from './parts'
import { recordTest, SAMPLE } from './recordTest'
import { isOpening } from './runningColumns'
import { CHOOSING, isMovedOn, isSumOfOne, isTotal, isWorkedOut, MOST_TOTALS, rangesOf } from './sums'
import { dataRows, ownsFilter } from './tables'

/**
 * Gives the list more records at its end, or fewer: its table and its filter have them, and what read its records to
 * their end goes on doing so.
 */
export function setRecords(book: Workbook, sheet: Sheet, list: List, last: number): List {
  const { records, table, isFiltered } = list
  const count = last - records.bottom
  const grown = { ...list, records: { ...records, bottom: last } }
  if (table) {
    const [id, def] = table
    const range = { ...def.range, bottom: def.totals ? last + 1 : last }
    grown.table = [id, { ...def, range }]
    if (range.bottom !== def.range.bottom) sheet.tables.set(id, grown.table[1])
  }
  const filter = sheet.field('filter')
  if (isFiltered && filter) {
    // It may have room for more.
    const bottom = count > 0 ? Math.max(last, filter.range.bottom) : last
    book.setSheet(sheet.id, { filter: { ...filter, range: { ...filter.range, bottom } } })
  }
  followRecords(book, sheet, wholeList(list), records, count)
  return grown
}

/** Once nothing parts the sheet's filter from more of its records below, as an empty row did, it is the filter of these, too. */
export function joinFilter(book: Workbook, sheet: Sheet, calc: Evaluator): void {
  const filter = sheet.field('filter')
  if (!filter || sheet.tableAt(filter.range.top, filter.range.left)) return
  const records = { ...filter.range, top: filter.range.top + 1 }
  const next = records.bottom + 1
  const [cell] = filledIn(sheet, { ...records, top: next, bottom: next })
  if (!cell || sheet.tableAt(next, cell[1])) return
  const below = currentRegion(sheet, next, cell[1], { first: next })
  if (!goesOn(book, sheet, calc, records, below)) return
  const { bottom } = listIn(book, sheet, calc, union(filter.range, below)).records
  if (bottom >= next) book.setSheet(sheet.id, { filter: { ...filter, range: { ...filter.range, bottom } } })
}

/** Gives a table another range. What read all of its records goes on reading all of them. */
export function resizeTable(book: Workbook, sheet: Sheet, id: string, def: TableDef, range: CellRange): void {
  sheet.tables.set(id, { ...def, range })
  followRecords(book, sheet, def.range, dataRows(def), range.bottom - def.range.bottom)
}

/** Gives a table columns up to `right`. Its filter has them, too. */
export function setColumns(book: Workbook, sheet: Sheet, [id, def]: [string, TableDef], right: number): void {
  sheet.tables.set(id, { ...def, range: { ...def.range, right } })
  const filter = sheet.field('filter')
  if (filter && ownsFilter(sheet, def.range))
    book.setSheet(sheet.id, { filter: { ...filter, range: { ...filter.range, right } } })
}

/** Whether an empty cell, or the label of a sum, stands between a list and a cell beside it: then it is no record's. */
function standsApart(sheet: Sheet, { left, right }: CellRange, { r, c }: CellPosition): boolean {
  const [first, last] = c > right ? [right + 1, c - 1] : [c + 1, left - 1]
  for (let between = first; between <= last; between++) {
    const cell = sheet.cell(r, between)
    if (!isFilled(cell) || (!cell!.f && typeof cell!.v === 'string')) return true
  }
  return false
}

/**
 * Whether two ranges of a formula hold records and those beside them, as in SUMPRODUCT((B3:B9>B2:B8)*1): they have to stay as long
 * as each other.
 */
function areBeside(one: FormulaReference, other: FormulaReference): boolean {
  const [top, bottom] = [Number(one.range.top), Number(one.range.bottom)]
  const by = Number(other.range.top) - top
  const isSameSheet = String(one.context) === String(other.context)
  return isSameSheet && by !== 0 && by === Number(other.range.bottom) - bottom && Math.abs(by) <= bottom - top
}

/** The first and the last column. */
type Columns = readonly [number, number]

const columnsOf = ({ range }: FormulaReference): Columns => [range.left ?? 0, range.right ?? MAX_COLS - 1]

/** Whether a function reads several ranges record by record. */
const isAligned = (name: string): boolean => CHOOSING.test(`${name}(`) || /^INDEX$/i.test(name)

/**
 * Rewrites formulas after a list got more records at its end, or less: ranges over all records of its columns, or of
 * columns beside them, get as many, and so do those of the totals below, wherever they begin. A record's range that begins
 * or ends in its own row, as a running total does, stays as it is.
 */
function followRecords(
  book: Workbook,
  sheet: Sheet,
  list: CellRange,
  data: CellRange,
  count: number,
  isMeant?: (on: Sheet, r: number, c: number) => boolean,
): void {
  const { left, bottom, right } = list
  if (!count || data.bottom + count < data.top) return
  const added = { first: data.bottom + 1, last: bottom + count, isInserted: true }
  const lastTotal = data.bottom + Math.min(count, MOST_TOTALS)
  const totalled = new Map<number, boolean>()
  /** Whether the total of a column stands beside a new record: the column ends above it. */
  const endsAbove = (c: number): boolean => {
    const column = { ...data, left: c, right: c }
    const known = totalled.get(c)
    if (known !== undefined) return known
    const under = storedIn(sheet, { ...column, top: added.first, bottom: lastTotal })
    const isFound = under.some(([r, , { f }]) => !!f && isTotal(book, sheet, column, r, c, f))
    totalled.set(c, isFound)
    return isFound
  }
  const columns = allColumns(sheet, data).filter(c => !endsAbove(c))
  const isFree = (first: number, last: number, on = sheet) =>
    !filledIn(on, { top: bottom + 1, bottom: bottom + count, left: first, right: last }).length
  const isListed = (ends: Columns) => ends.every(c => columns.includes(c))
  const hasRoom = (ends: Columns) => isListed(ends) || isFree(...ends)
  const isBelow = (here: Sheet | null, at?: CellPosition) =>
    here === sheet && !!at && at.r > bottom + Math.max(0, count) && at.r <= bottom + count + MOST_TOTALS
  // What knew some of the new records already, as a total that somebody corrected, ends with the last one like all others.
  const known = Array.from(
    { length: Math.min(Math.max(0, count - 1), SAMPLE) },
    (_, i) => data.bottom + 1 + i,
  )
  const ends = [...new Set([bottom, data.bottom, ...known])]
  const near = { ...data, top: Math.max(data.top, data.bottom + 1 - SAMPLE) }
  const isPart = partTest(book, sheet, near, () => data.top, added)
  /** A total below may begin wherever the records do that it means, as that of a group. */
  const sumsAll = ({ r, c }: CellPosition, formula: string) => {
    const read = rangesOf(book, sheet, r, c, formula).filter(({ top: first, bottom: last }) => first < last)
    return count < 0 || !read.length || !isPart({ ...read.reduce(union), bottom: data.bottom }, r)
  }
  let opening: boolean | undefined
  /**
   * Sums of a ledger mostly begin below its opening balance. What chooses among the records does so also where that is an entry
   * like all others. What a record has of the next ones is its own.
   */
  const isBelowOpening = (formula: string, { top, $top }: FormulaReference['range'], at?: CellPosition) => {
    if (top !== data.top + 1) return false
    const isOfRecord = !!at && at.r >= data.top && at.r <= data.bottom && !standsApart(sheet, list, at)
    const choosesAll = CHOOSING.test(formula) && ($top || !isOfRecord)
    return choosesAll || (opening ??= isOpening(sheet, { ...data, left, right }))
  }
  /** Of these records, only what says with a $ where the list ends means that: anything else may count so far. */
  const isNew = (r: number, c: number) =>
    r > data.bottom && r <= bottom + count && !standsApart(sheet, list, { r, c })
  // What the record above the last one reads as well, as all of them for its share, is more than those so far.
  const last = { top: data.bottom, left: 0, bottom: data.bottom, right: MAX_COLS - 1 }
  const likeAbove = new Set(
    storedIn(sheet, last).flatMap(([r, c, { f }]) => {
      const above = f && sheet.cell(r - 1, c)?.f
      return above && withOtherRow(above, sheet.name, r - 1, r) === f ? c : []
    }),
  )
  const countsSoFar = ({ r, c }: CellPosition) =>
    !(r === last.bottom && likeAbove.has(c)) && !standsApart(sheet, list, { r, c })
  const follow = (formula: string, here: Sheet | null, at?: CellPosition, isRule?: boolean): string => {
    if (!ends.some(r => formula.includes(String(r + 1)))) return formula
    if (isMeant && !(here && at && isMeant(here, at.r, at.c))) return formula
    const isOne = data.top === data.bottom && isSumOfOne(formula)
    /** A column of the list's only record, written as a range: what was more has gone. */
    const readsOnly = ({ range, isArea }: FormulaReference) =>
      data.top === data.bottom && range.left === range.right && !!isArea
    const isOfNew = here === sheet && !!at && isNew(at.r, at.c)
    const readsAll = (reference: FormulaReference): boolean => {
      const { context = [], range } = reference
      const [first, last] = columnsOf(reference)
      const on = context.length ? context.length === 1 && book.sheetByName(context[0]) : here
      // Other sheets of a run may have more records, or their totals, where this one ends.
      const run = on || count < 0 ? [] : runOfSheets(book, context)
      const isInRun = run.includes(sheet) && run.every(each => each === sheet || isFree(first, last, each))
      const isWhole =
        (on === sheet || isInRun) &&
        (Number(range.top) <= data.top ||
          (isBelow(here, at) && sumsAll(at!, formula)) ||
          isBelowOpening(formula, range, here === sheet ? at : undefined)) &&
        typeof range.bottom === 'number' &&
        ends.includes(range.bottom) &&
        (Number(range.top) < range.bottom || (isOne && isBelow(here, at)) || readsOnly(reference))
      const isSoFar = at?.r === range.bottom && !range.$bottom
      const isFromHere = at?.r === range.top && !range.$top && range.$bottom
      const isOwn = here === sheet && (isFromHere || (isSoFar && (range.$top || countsSoFar(at!))))
      const isLoose = !(range.$top && range.$bottom)
      return isWhole && !isOwn && !(isLoose && (isRule || isOfNew))
    }
    /** In the order of all references of the formula. */
    const read: (FormulaReference | null)[] = []
    rewriteRefs(formula, reference => {
      read.push(readsAll(reference) ? reference : null)
      return reference
    })
    const calls = read.filter(Boolean).length > 1 ? callsTogether(formula, isAligned) : []
    const growing = read.map((each, nth) => {
      if (!each) return null
      const isTogether = (_: unknown, other: number) =>
        other === nth || (!!calls[nth] && calls[other] === calls[nth])
      const together = read.filter(isTogether).flatMap(other => (other ? [columnsOf(other)] : []))
      const isCut = together.length > 1 && together.flat().some(endsAbove)
      return !isCut && together.some(hasRoom) ? each : null
    })
    if (!growing.some(each => each && isListed(columnsOf(each)))) return formula
    const isChoosing = CHOOSING.test(formula)
    let i = 0
    return rewriteRefs(formula, reference => {
      const mayBeBeside = isChoosing && isListed(columnsOf(reference))
      const like = growing[i++] ?? growing.find(other => mayBeBeside && other && areBeside(reference, other))
      if (!like) return reference
      const end = like.range.bottom === bottom ? bottom : data.bottom
      const by = Number(reference.range.bottom) - Number(like.range.bottom)
      return { ...reference, range: { ...reference.range, bottom: end + count + by } }
    })
  }
  rewriteEnds(book, follow)
}

/** Formulas that knew nothing of the last records, those from the row `first` on, read them, too. `isMeant` picks them. */
export function followLast(
  book: Workbook,
  sheet: Sheet,
  list: List,
  first: number,
  isMeant: (on: Sheet, r: number, c: number) => boolean,
): void {
  const before = { ...list, records: { ...list.records, bottom: first - 1 } }
  const count = list.records.bottom - first + 1
  followRecords(book, sheet, wholeList(before), before.records, count, isMeant)
}

/** Whether a formula among the records sums up the group right above it, as an average of the last days does not. */
function isGroupTotal(
  sheet: Sheet,
  records: CellRange,
  last: number,
  { r, c }: CellPosition,
  formula: string,
): boolean {
  return r === last + 1 && !isMovedOn(sheet, r, c, formula, 1) && isWorkedOut(sheet, records, r)
}

/**
 * After the rows from `first` on became records above those of a list: what read its records from the first one on reads
 * them, too, as totals, charts and sums so far do. A record's own look at the next ones stays as it is. `isMeant` picks formulas.
 */
export function followFirst(
  book: Workbook,
  sheet: Sheet,
  records: CellRange,
  first: number,
  isMeant: (formula: string) => boolean = () => true,
): void {
  const { top, left, bottom, right } = records
  /** Whether nothing but its total stands below the first record. */
  const isOnly = (c: number, here: Sheet | null, at?: CellPosition) =>
    here === sheet &&
    !!at &&
    at.r > top &&
    at.r <= top + MOST_TOTALS &&
    !filledIn(sheet, { top: top + 1, left: c, bottom: at.r - 1, right: c }).length
  const isNew = (r: number, c: number) => r >= first && r < top && !standsApart(sheet, records, { r, c })
  const { isSum, isLoneTitle } = recordTest(book, sheet, records)
  const ends = new Map<number, boolean>()
  /** Whether all records end there, or those of the first group. */
  const isEndOf = (r: number) => {
    if (!ends.has(r)) ends.set(r, r >= bottom || isSum(r + 1) || isLoneTitle(r + 1))
    return ends.get(r)!
  }
  const follow = (formula: string, here: Sheet | null, at?: CellPosition, isRule?: boolean): string => {
    if (!formula.includes(String(top + 1)) || !isMeant(formula)) return formula
    const isOfNew = here === sheet && !!at && isNew(at.r, at.c)
    let isRead = false
    const next = rewriteRefs(formula, reference => {
      const { context = [], range } = reference
      const on = context.length ? context.length === 1 && book.sheetByName(context[0]) : here
      const isInside = (range.left ?? 0) >= left && (range.right ?? MAX_COLS - 1) <= right
      if (on !== sheet || !isInside || range.top !== top || typeof range.bottom !== 'number') return reference
      if (isOfNew && !(range.$top && range.$bottom)) return reference
      const isBeside = here === sheet && !!at && at.r >= top && at.r <= bottom
      const isOfRecord = isBeside && !standsApart(sheet, records, at)
      const isSoFar = isBeside && range.$top && !range.$bottom
      const isOfGroup = isBeside && isGroupTotal(sheet, records, range.bottom, at, formula)
      const isEnd = isOfGroup || isEndOf(range.bottom)
      const isLong = range.bottom > top && isEnd && (range.$top || isOfGroup || !(isOfRecord || isRule))
      const isWhole = isLong || (isSumOfOne(formula) && isOnly(range.left ?? 0, here, at))
      if (!isSoFar && !isWhole) return reference
      isRead = true
      return { ...reference, range: { ...range, top: first } }
    })
    return isRead ? next : formula
  }
  rewriteEnds(book, follow)
}
