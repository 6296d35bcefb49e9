// New records: a row that joins a list joins all its totals and charts, and takes the formulas, formats and rules of its
// columns.

import { inRange, key, overlaps, parseRange, splitAreas, splitReference, union } from '../address'
import { cellIndex } from '../cellIndex'
import { moveBlock } from '../clipboard'
import { continueColumns, SHARING, sharedFormula, sharedStyle } from '../continuing'
import type { Evaluator } from '../evaluator'
import { findName, nameOfKey, namesOf } from '../names'
import { actionAllowed } from '../protection'
import {
  type CellPosition,
  type CellRange,
  type CellStyle,
  type ChartDef,
  MAX_COLS,
  MAX_ROWS,
  type TableDef,
} from '../records'
import { type FormulaReference, formulaRefs, rewriteRefs } from '../references'
import { currentRegion, filledIn, isFilled, type StoredCell, storedIn } from '../regions'
import { lookForNumber, plainNumber } from '../text/entry'
import type { Sheet, Workbook } from '../workbook'
import { isJustInserted, pastBegun, regionWithBegun } from './begunRows'
import { acrossAll, allColumns } from './columnsBeside'
import type { WasFilled } from './filledBefore'
import { isGroupTitle } from './groupTitles'
import { followFirst, followLast, joinFilter, setRecords } from './growth'
import { headingsIn } from './headings'
import { type List, listAt, listHolding, listIn, listOfTable } from './lists'
import { widenSums, widenTables } from './newColumns'
import { partTest } from './parts'
import { awaitedIn, recordTest, rowsFrom, SAMPLE } from './recordTest'
import {
  CHOOSING,
  firstOfSum,
  isMovedOn,
  isSumOfOne,
  isSumRow,
  isTotal,
  isWorkedOut,
  MOST_TOTALS,
  rangesOf,
} from './sums'
import { dataRows } from './tables'
import { joinTotals } from './totalsOfSums'

const rowOf = (range: CellRange, r: number): CellRange => ({ ...range, top: r, bottom: r })

/** The table without totals that ends in the row above, and takes the row in when `text` is typed into its empty cells. */
function tableAbove(book: Workbook, sheet: Sheet, r: number, c: number, text: string): List | null {
  const found = r > 0 ? sheet.tableAt(r - 1, c) : null
  if (!found || sheet.tableAt(r, c) || found[1].totals || found[1].range.bottom !== r - 1) return null
  const list = listOfTable(sheet, found)
  const { records } = list
  const others = filledIn(sheet, rowOf(records, r)).some(([, at]) => at !== c)
  return others || isTotal(book, sheet, records, r, c, text) ? null : list
}

/** The format that an entry takes where it begins a new record of a table. */
export function newRecordStyle(
  book: Workbook,
  sheet: Sheet,
  r: number,
  c: number,
  text: string,
): CellStyle | undefined {
  const list = tableAbove(book, sheet, r, c, text)
  const style = list ? sharedStyle(sheet, list.records, c, r, r) : undefined
  return style && plainNumber(text) !== null ? lookForNumber(style) : style
}

/** Of many ranges filled at once, the last ones join lists: most are gaps within a list, and only its end adds records. */
export const MOST_JOINED = 100

/**
 * After something came into empty cells: the rows that became records by it join the table or the list that ends above
 * them. One that held anything before never does by itself, and a total is no record.
 */
export function joinLists(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  written: CellRange,
  wasFilled: WasFilled = () => false,
): void {
  book.transact(() => {
    growTables(book, sheet, calc, written, wasFilled)
    completeRecords(book, sheet, calc, written)
    widenTables(book, sheet, written, wasFilled)
    widenSums(book, sheet, written, wasFilled)
    let { top } = written
    while (top <= written.bottom && wasFilled(top, written)) top++
    if (top > 0 && top <= written.bottom) joinPlain(book, sheet, calc, { ...written, top }, wasFilled)
    joinTotals(book, sheet, { ...written, top })
    followOpening(book, sheet, calc, written)
  })
}

/** An entry that is put in right under an opening balance is in what chooses among all below that. */
function followOpening(book: Workbook, sheet: Sheet, calc: Evaluator, written: CellRange): void {
  const { top, left, bottom } = written
  if (top < 1 || !isJustInserted(sheet, top, left)) return
  const columns = widely(written)
  const next = pastBegun(sheet, bottom + 1, 1, columns)
  const above = pastBegun(sheet, top - 1, -1, columns)
  const around = { first: Math.max(0, above - SAMPLE), last: next + SAMPLE }
  const listNear = () => listIn(book, sheet, calc, regionWithBegun(book, sheet, calc, top, left, around))
  const { records } = listHolding(sheet, top, left) ?? listNear()
  if (above === records.top && next < records.bottom)
    followFirst(book, sheet, { ...records, top: next }, above + 1, formula => CHOOSING.test(formula))
}

/** Each table without totals that ends among the written cells, or just above them, takes in the new rows under it. */
function growTables(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  written: CellRange,
  wasFilled: WasFilled,
): void {
  for (const table of [...(sheet.peek('tables')?.entries() ?? [])]) {
    const list = listOfTable(sheet, table)
    const last = lastJoined(book, sheet, calc, list, written, wasFilled)
    if (last > list.records.bottom) addRecords(book, sheet, calc, list, last)
  }
}

/** Rows of a table in which nothing else was typed are new records, wherever they stand: they have all of its formulas. */
function completeRecords(book: Workbook, sheet: Sheet, calc: Evaluator, written: CellRange): void {
  if (!actionAllowed(sheet, 'insertRows')) return
  for (const def of [...(sheet.peek('tables')?.values() ?? [])]) {
    const records = dataRows(def)
    if (!overlaps(records, written)) continue
    const isNew = (r: number) => {
      const typed = storedIn(sheet, rowOf(records, r)).filter(([, , { f, v }]) => !f && v !== undefined)
      return typed.length > 0 && typed.every(([, c]) => inRange(written, r, c))
    }
    const last = Math.min(written.bottom, records.bottom)
    for (let r = Math.max(written.top, records.top); r <= last; r++) {
      const first = r
      while (r <= last && isNew(r)) r++
      if (r > first) continueColumns(book, sheet, calc, records, first, r - 1)
    }
  }
}

/** How far down a table takes in what was written under it. */
function lastJoined(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  { records, table }: List,
  written: CellRange,
  wasFilled: WasFilled,
): number {
  const { bottom } = records
  const isUnder = written.top <= bottom + 1 && written.left <= records.right && written.right >= records.left
  if (table![1].totals || !isUnder) return bottom
  let last = bottom
  for (let r = bottom + 1; r <= written.bottom && !wasFilled(r, records); r++) {
    const cells = filledIn(sheet, rowOf(records, r))
    const isOther = cells.some(([, c]) => !inRange(written, r, c)) || sheet.tableAt(r, records.left)
    if (isOther || isSumRow(book, sheet, calc, records, r)) break
    if (cells.length) last = r
  }
  return last
}

/** The same for a list that is no table. */
function joinPlain(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  written: CellRange,
  wasFilled: WasFilled,
): void {
  const { top } = written
  if (sheet.tableAt(top, written.left)) return
  const isNew = (near: CellRange) => {
    // A number under an empty form may also be a count of it. In a row that was inserted it is the amount of a new line.
    const isLine = isJustInserted(sheet, top, near.left)
    const { isRecord } = recordTest(book, sheet, near, isLine ? awaitedIn(book, sheet, near) : undefined)
    if (!isRecord(top) || isRecord(top, written)) return false
    // Of a record that stands beyond an empty column of the list, the cells near may all be worked out.
    return !recordTest(book, sheet, inAllColumns(sheet, near)).isRecord(top, written)
  }
  const before = lastAbove(book, sheet, written)
  const above = recordsBeside(book, sheet, calc, written, -1)
  const isUnderTotals = !!above && (above.bottom < before || isSumRow(book, sheet, calc, above, before))
  const below = recordsBeside(book, sheet, calc, written, 1)
  const isUnderHeadings =
    sheet.field('freezeRows') === before + 1 ||
    (!!above && !!below && headingsIn(sheet, calc, union(above, below))?.last === before)
  const isUnderTitle = !!below && isGroupTitle(book, sheet, calc, below, before, below.top)
  /** The first cell of the last record may come late. Only then it joins what takes in no notes. */
  const isNamedNow = (near: CellRange) => {
    const { isRecord, beginsAlike } = recordTest(book, sheet, near)
    const isLast = !below || !isRecord(below.top)
    return isLast && isRecord(top, written) && beginsAlike(top) && !beginsAlike(top, written)
  }
  const isUnderRecords = !!above && !isUnderTotals && !isUnderHeadings && !isUnderTitle
  if (isUnderRecords && recordTest(book, sheet, above).isRecord(top, written))
    followTotals(book, sheet, calc, written)
  if (isUnderRecords && (isNew(above) || isNamedNow(above))) {
    const { isRecord, beginsAlike, isLeading } = recordTest(book, sheet, above)
    const endsAt = (r: number) => isSumRow(book, sheet, calc, above, r) || !!sheet.tableAt(r, above.left)
    if (endsAt(top)) return
    let last = top
    while (last < written.bottom && !wasFilled(last + 1, written) && !endsAt(last + 1)) last++
    while (last > top && !isRecord(last)) last--
    // In a list of one column, any text would be a record.
    const isAlike = beginsAlike(top) && !(above.left === above.right && isLeading(top))
    joinRecords(book, sheet, calc, inAllColumns(sheet, above), top, last, isAlike)
  } else {
    // Under headings, and under the title or the totals of a group, only the records below tell what one is.
    const last = written.bottom
    if (rowsFrom(top, last).some(r => wasFilled(r, written))) return
    const isBetween = !!below && isGroupTitle(book, sheet, calc, below, below.top)
    const isNext = !!below && (!!above || isUnderTitle) && !isBetween && isNew(below)
    if (isNext && !(above && isSumRow(book, sheet, calc, above, below.top))) {
      const { records } = listAt(book, sheet, calc, below.top, below.left)
      followFirst(book, sheet, { ...records, top: below.top }, top)
      continueUnknown(book, sheet, calc, inAllColumns(sheet, below), top, last)
      // The last record may share its formula with those above the title alone.
      const goesOn = (c: number) => !!sheet.cell(below.top, c)?.f
      if (above && !isUnderTotals && !isUnderHeadings)
        continueUnknown(book, sheet, calc, inAllColumns(sheet, union(above, below)), top, last, goesOn)
    }
    const group = groupBefore(book, sheet, calc, before, written)
    if (group && isNew(group)) continueUnknown(book, sheet, calc, group, top, last)
  }
}

/**
 * The total of a column may have stood in the row of the last record, and made room for its amount since: then what read the column as
 * far as that total did reads this amount, too.
 */
function followTotals(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  { top: r, left, right }: CellRange,
): void {
  const isSum = (row: number, c: number, f = '') =>
    isTotal(book, sheet, { top: 0, left: c, bottom: r - 1, right: c }, row, c, f)
  const under = storedIn(sheet, { left, right, top: r + 1, bottom: r + MOST_TOTALS })
  const late = under.flatMap(([row, c, { f }]) => {
    const amount = sheet.cell(r, c)
    const isLate = isFilled(amount) && !isSum(r, c, amount!.f) && isSum(row, c, f)
    return isLate && rangesOf(book, sheet, row, c, f!).some(endsIn(c, r - 1)) ? c : []
  })
  if (!late.length) return
  const list = listAt(book, sheet, calc, r, left)
  const isMeant = (on: Sheet, row: number, col: number) => {
    const { f } = on.cell(row, col) ?? {}
    const read = f ? rangesOf(book, sheet, row, col, f, on) : []
    return late.some(c => read.some(endsIn(c, r - 1)))
  }
  followLast(book, sheet, { ...list, records: { ...list.records, bottom: r } }, r, isMeant)
}

/** Whether a range reads several cells of a column, down to this row. */
const endsIn =
  (c: number, r: number) =>
  ({ top, left, bottom, right }: CellRange): boolean =>
    top < bottom && bottom === r && left <= c && right >= c

/** The records of the group above, where row `r` is the title of a new one, right under the sum of the other. */
function groupBefore(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  r: number,
  written: CellRange,
): CellRange | null {
  const title = r > 1 ? filledIn(sheet, { top: r, bottom: r, ...widely(written) }) : []
  if (title.length !== 1) return null
  const region = regionWithBegun(book, sheet, calc, r, title[0][1])
  const first = firstOfSum(book, sheet, calc, region, r - 1)
  /** Beside a title, formulas of the list may go on. */
  const isTitle = (row: number) => {
    const typed = filledIn(sheet, rowOf(region, row)).filter(([, , { f }]) => !f)
    return typed.length === 1 && typeof typed[0][2].v === 'string'
  }
  const isGroup = first !== null && first > region.top && isTitle(first - 1) && isTitle(r)
  return isGroup ? { ...region, top: first, bottom: r - 2 } : null
}

/**
 * The last row above what was written that may be a record. Rows that were inserted at once are filled in any order, and a record
 * of a total may have been cut and put in elsewhere: then the total still reads its empty place.
 */
function lastAbove(book: Workbook, sheet: Sheet, written: CellRange): number {
  const around = widely(written)
  const isEmpty = (r: number) => !filledIn(sheet, { ...around, top: r, bottom: r }).length
  const next = pastBegun(sheet, written.top - 1, -1, around)
  if (next < 0 || !isEmpty(next)) return next
  const below = { ...around, top: written.bottom + 1, bottom: written.bottom + MOST_TOTALS }
  const above = { ...around, top: 0, bottom: next }
  const read = storedIn(sheet, below)
    .filter(([r, c, { f }]) => !!f && isTotal(book, sheet, above, r, c, f))
    .flatMap(([r, c, { f }]) => rangesOf(book, sheet, r, c, f!))
    .find(({ top, bottom }) => top <= next && (bottom === next || (bottom > next && !isEmpty(next - 1))))
  let last = next
  while (read && last > read.top && isEmpty(last)) last--
  return last
}

/** The columns in which the list of some cells may stand. */
const widely = ({ left, right }: CellRange) => ({ left: Math.max(0, left - SAMPLE), right: right + SAMPLE })

/**
 * The nearest records of the list above (-1) or below (1) what was written, in all its columns. They end further up where
 * totals stand between.
 */
function recordsBeside(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  { top, left, bottom, right }: CellRange,
  side: -1 | 1,
): CellRange | null {
  const written = { top, left, bottom, right }
  const r = side < 0 ? lastAbove(book, sheet, written) : pastBegun(sheet, bottom + 1, side, widely(written))
  const first = side < 0 ? Math.max(0, r + 1 - SAMPLE) : r
  const last = side < 0 ? r : r - 1 + SAMPLE
  if (r < first || r >= MAX_ROWS) return null
  let c = left
  while (c < right && !isFilled(sheet.cell(r, c))) c++
  // A row that only has its formulas yet, as in a form: these lead to the list. An empty one ends it.
  const around = { top: r, bottom: r, ...widely({ top, left, bottom, right }) }
  const filled = isFilled(sheet.cell(r, c)) ? [c] : filledIn(sheet, around).map(([, at]) => at)
  const regions = filled.map(at => regionWithBegun(book, sheet, calc, r, at, { first, last }))
  let near = regions.find(region => region.left <= right + 1 && region.right >= left - 1)
  if (!near || sheet.tableAt(near.top, near.left)) return null
  // The last records may leave a column of their list empty: what was written together goes on behind it.
  while (++c <= right) {
    if (c > near.right && isFilled(sheet.cell(r, c)) && !sheet.tableAt(r, c))
      near = union(near, currentRegion(sheet, r, c, { first, last }))
  }
  return side < 0 ? listIn(book, sheet, calc, near).records : near
}

/**
 * Records in all columns of their list: the last ones alone may leave one empty, as the credits of a journal. A filter goes beyond
 * those that all of them leave empty.
 */
export function inAllColumns(sheet: Sheet, records: CellRange): CellRange {
  const filter = sheet.field('filter')?.range
  const { left, right } = currentRegion(sheet, records.bottom, records.left, { last: records.bottom })
  const whole = { ...records, ...acrossAll(sheet, union(records, { ...records, left, right })) }
  return filter && overlaps(filter, whole)
    ? union(whole, { ...whole, left: filter.left, right: filter.right })
    : whole
}

/**
 * Rows under the records become records of their list; where none ends there, they take what their neighbours share. `isAlike`
 * tells whether they begin as the others do.
 */
function joinRecords(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  near: CellRange,
  first: number,
  last: number,
  isAlike = true,
): void {
  const { isRecord } = recordTest(book, sheet, near)
  const list = listAbove(book, sheet, calc, near, first, last, isAlike)
  if (list) {
    addRecords(book, sheet, calc, list, last, first)
    if (list.isFiltered) joinFilter(book, sheet, calc)
    return
  }
  let bottom = last
  const endsAt = (r: number) => isSumRow(book, sheet, calc, near, r)
  while (bottom < last + SHARING) {
    const next = pastBegun(sheet, bottom + 1, 1, near)
    if (!isRecord(next) || endsAt(next)) break
    bottom = next
  }
  continueUnknown(book, sheet, calc, { ...near, bottom }, first, last)
}

/**
 * Cells that nothing calls a list may also be titles: only what two of them share is taken. Where a protected sheet has new rows,
 * their formulas come by themselves or not at all.
 */
function continueUnknown(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  records: CellRange,
  first: number,
  last: number,
  isMeant?: (c: number) => boolean,
): void {
  if (actionAllowed(sheet, 'insertRows')) continueColumns(book, sheet, calc, records, first, last, 2, isMeant)
}

/** A row right under the records is one of them, whatever stands there, or lies among them already. */
export function joinRecord(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  records: CellRange,
  r: number,
): void {
  const table = sheet.tableAt(r - 1, records.left)
  const list = table && listOfTable(sheet, table)
  book.transact(() => {
    if (!list) joinRecords(book, sheet, calc, records, r, r)
    else if (list.records.bottom === r - 1 && !table[1].totals) addRecords(book, sheet, calc, list, r)
    else continueColumns(book, sheet, calc, list.records, r, r)
  })
}

/**
 * The list that ends above the row, as what reads its records tells. Between them and its end only records may stand that were begun.
 * A total below and shares beside count in whatever is typed there. A filter, a chart, a drop-down list and a total above take in only
 * what begins like the other records.
 */
function listAbove(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  near: CellRange,
  first: number,
  last: number,
  isAlike: boolean,
): List | null {
  const ends = [...rowsFrom(Math.max(near.top, near.bottom + 1 - SAMPLE), near.bottom), first - 1]
  const endsAbove = (records: CellRange): boolean => {
    const isLast =
      records.bottom === near.bottom || (records.top < records.bottom && ends.includes(records.bottom))
    if (!isLast || !overlaps(records, near)) return false
    const { isBegun } = recordTest(book, sheet, { ...near, top: Math.max(near.top, records.top) })
    return rowsFrom(records.bottom + 1, near.bottom).every(isBegun)
  }
  const filter = sheet.field('filter')?.range
  const isPlain = !!filter && !sheet.tableAt(filter.top, filter.left)
  if (isAlike && isPlain && overlaps({ ...filter, bottom: first }, near)) {
    const hasRoom = filter.bottom >= first && !filledIn(sheet, { ...filter, top: last + 1 }).length
    const bottom = hasRoom ? near.bottom : filter.bottom
    const records = { ...union(near, filter), top: filter.top + 1, bottom }
    if (endsAbove(records)) return { records, headings: 1, isFiltered: true }
  }
  const isInserted = isJustInserted(sheet, first, near.left)
  const next = pastBegun(sheet, last + 1, 1, near)
  let list: List | undefined
  const listNear = () => {
    const [[r, c] = [near.bottom, near.left]] = filledIn(sheet, rowOf(near, near.bottom))
    list ??= listAt(book, sheet, calc, r, c)
    return list
  }
  /** Where the records begin that the row `r` belongs to. Under a letterhead, only the headings right above it may tell. */
  const firstOver = (r: number): number => {
    const { records, headings } = listNear()
    const isUnderOwn = () => headingsIn(sheet, calc, { ...records, top: r - 1 })?.last === r - 1
    return !headings && r > records.top && isUnderOwn() ? r : records.top
  }
  const isPart = partTest(book, sheet, near, firstOver, { first, last, next, isInserted })
  const readers = readersOf(book, sheet, { ...near, bottom: last }, ends, isPart)
  const isOfList = ({ on, r, f, ranges }: Reader) =>
    on === sheet && !CHOOSING.test(f) && ranges.some(({ top }) => top <= r)
  const readBy = (found: readonly Reader[]) => found.flatMap(({ ranges }) => ranges).filter(endsAbove)
  const meansAll = (range: CellRange) => endsAbove(range) && !isPart(range)
  const whole = summarized(book, sheet).filter(meansAll)
  const own = readBy(readers.filter(isOfList))
  const shown = [...charted(book, sheet), ...offered(book, sheet)].filter(meansAll)
  const others = isAlike ? [...whole, ...shown, ...readBy(readers)] : []
  const read = own.length ? own : others
  if (!read.length) return null
  const bottom = Math.max(...read.map(range => range.bottom))
  const tops = read.filter(range => range.bottom === bottom).map(range => range.top)
  let top = Math.max(listNear().records.top, Math.min(...tops))
  // Headings of texts look like a record: then what begins right below them tells.
  if (!listNear().headings && tops.includes(top + 1)) top++
  // What reads whole records also tells their columns: the last ones may leave some of them empty.
  const { left, right } = whole.reduce(union, near)
  return { records: { left, right, top, bottom }, headings: top > 0 ? 1 : 0, isFiltered: false }
}

/** A formula, with what it reads of the sheet that is asked about. */
export interface Reader {
  on: Sheet
  r: number
  c: number
  f: string
  ranges: readonly CellRange[]
}

/** The first row of a range. */
const FIRST_ROW = /[A-Z]\$?(\d+):\$?[A-Z]/gi

/**
 * Whether a formula that reads records down to the last one tells that their list ends there: one that chooses among them, a
 * total over or under their columns, or what each record has of all, as a rank or their mean. A sum beside them may be that of a
 * part. `records` goes down to the new ones.
 */
export function tellsEnd({ on, r, c, f, ranges }: Reader, sheet: Sheet, records: CellRange): boolean {
  if (CHOOSING.test(f)) return true
  const { left, right } = ranges.reduce(union, records)
  if (on !== sheet || c < left - 1 || c > right + 1) return false
  const isBelow = r > records.bottom && r <= records.bottom + MOST_TOTALS
  const isAbove = ranges.some(({ top, bottom }) => top > r && top < bottom)
  const readsOwn = ranges.some(({ top, bottom }) => top === r && bottom === r)
  const isOfRecord = readsOwn || isMovedOn(sheet, r, c, f, -1) || isMovedOn(sheet, r, c, f, 1)
  return isBelow || isAbove || (isOfRecord && ranges.some(({ bottom }) => bottom > r))
}

/** The formulas of all sheets that tell so of all records down to one of the rows, with no more than these. `records` has the new ones. */
function readersOf(
  book: Workbook,
  sheet: Sheet,
  records: CellRange,
  rows: readonly number[],
  isPart: ReturnType<typeof partTest>,
): Reader[] {
  const isNear = new RegExp(`(?<!\\d)(?:${rows.map(r => r + 1).join('|')})(?!\\d)`)
  const names = Object.entries(namesOf(book)).flatMap(([named, { ref }]) => {
    const [range] = namedIn(book, sheet, sheet, ref.replace(/^=/, ''), false)
    return range && rows.includes(range.bottom) ? [{ name: nameOfKey(named).toLowerCase(), range }] : []
  })
  const found: Reader[] = []
  const read = (f: string, r: number, c: number, on: Sheet) => {
    // A single cell is what is searched for. A range of one is a list with one record.
    const isMeant = (reference: FormulaReference) =>
      (reference.isArea || isSumOfOne(f)) && !(on === sheet && countsSoFar(sheet, records, r, reference))
    const meant = rewriteRefs(f, each => (isMeant(each) ? each : '0'))
    const words = names.some(({ name }) => f.toLowerCase().includes(name)) ? formulaRefs(f, true) : []
    const named = words.flatMap(({ text }) => names.filter(({ name }) => name === text.toLowerCase()))
    const areas = [...rangesOf(book, sheet, r, c, meant, on), ...named.map(({ range }) => range)]
    const top = Math.min(...areas.map(area => area.top))
    const own = on === sheet && !CHOOSING.test(f) && (r < top || r > records.bottom) ? r : undefined
    const ranges = areas.filter(area => rows.includes(area.bottom) && !isPart({ ...area, top }, own))
    if (!ranges.length) return
    const whole = [...rangesOf(book, sheet, r, c, f, on), ...ranges]
    if (tellsEnd({ on, r, c, f, ranges: whole }, sheet, records)) found.push({ on, r, c, f, ranges })
  }
  // A total above reads further down. Of ranks and shares, those of the last records tell.
  const mayTell = (f: string, r: number) =>
    r >= records.top || [...f.matchAll(FIRST_ROW)].some(([, row]) => Number(row) > r + 1)
  // To take formulas apart is slow where hundreds of thousands look something up on another sheet.
  const tables = [...(sheet.peek('tables')?.values() ?? [])]
  const words = [sheet.name.replaceAll("'", "''"), ...[...tables, ...names].map(({ name }) => name)]
  const lowerWords = words.map(word => word.toLowerCase())
  const readsSheet = (f: string) => {
    const text = f.toLowerCase()
    return lowerWords.some(word => text.includes(word))
  }
  for (const on of book.sheets()) {
    cellIndex(on.cells).forEach(({ f }, r, c) => {
      if (!f || !(names.length || isNear.test(f))) return
      const isMeant = CHOOSING.test(f) ? on === sheet || readsSheet(f) : on === sheet && mayTell(f, r)
      if (isMeant) read(f, r, c, on)
    })
  }
  return found
}

/** Whether a record in row `r`, not below the one after these, counts something up to itself, as COUNTIF(A$2:A5,A5) does. */
const countsSoFar = (
  sheet: Sheet,
  records: CellRange,
  r: number,
  { context, range }: FormulaReference,
): boolean =>
  !context?.length &&
  !!range.$top &&
  !range.$bottom &&
  r >= Number(range.bottom) &&
  r <= records.bottom + 1 &&
  !isWorkedOut(sheet, records, r)

/** The cells of this sheet that a text names, without their headings. */
function namedIn(book: Workbook, sheet: Sheet, here: Sheet, text: string, hasHeadings: boolean): CellRange[] {
  const named = splitReference(text)
  const on = named.sheet === null ? here : book.sheetByName(named.sheet)
  const found = on === sheet && parseRange(named.range)
  return found ? [{ ...found, top: found.top + (hasHeadings ? 1 : 0) }] : []
}

/** The records of this sheet that the PivotTables of all sheets summarize. */
const summarized = (book: Workbook, sheet: Sheet): CellRange[] =>
  book
    .sheets()
    .flatMap(here =>
      [...(here.peek('pivots')?.values() ?? [])].flatMap(({ source }) =>
        namedIn(book, sheet, here, source, true),
      ),
    )

/** What the charts of all sheets draw of this one, without their headings. */
function charted(book: Workbook, sheet: Sheet): CellRange[] {
  const drawnBy = ({ range, parts, series }: ChartDef, here: Sheet): CellRange[] => {
    const texts = series ? series.map(each => each.values) : [range]
    const hasHeadings = !series && !!parts?.headings
    return texts.flatMap(splitAreas).flatMap(text => namedIn(book, sheet, here, text, hasHeadings))
  }
  return book
    .sheets()
    .flatMap(here =>
      [...(here.peek('objects')?.values() ?? [])].flatMap(({ chart }) => (chart ? drawnBy(chart, here) : [])),
    )
}

/** Where the drop-down lists of all sheets have their entries on this one. */
const offered = (book: Workbook, sheet: Sheet): CellRange[] =>
  book.sheets().flatMap(here =>
    (here.field('validations') ?? []).flatMap(({ type, a }) => {
      const source = type === 'list' && a?.trim().startsWith('=') ? a.trim().slice(1) : ''
      const named = source && findName(book, source, here.id)?.ref.replace(/^=/, '')
      return source ? namedIn(book, sheet, here, named || source, false) : []
    }),
  )

/**
 * Rows under the last record of a list, down to `last`, become records. Empty ones above the row `first` take their formulas
 * when they are filled. The guard is not asked: none of it is an entry.
 */
function addRecords(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  list: List,
  last: number,
  first = list.records.bottom + 1,
): void {
  const { records } = list
  setRecords(book, sheet, list, last)
  let next = records.bottom + 1
  for (let r = next; r < first; r++) {
    if (filledIn(sheet, rowOf(records, r)).length) continue
    if (r > next) continueColumns(book, sheet, calc, records, next, r - 1)
    next = r + 1
  }
  continueColumns(book, sheet, calc, records, next, last)
}

/**
 * A table's next record where another list stands beside it, which a new row of the sheet would tear apart: the totals
 * alone make room. False where none does, or where they have no free row below.
 */
export function lowerTotals(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  table: [id: string, def: TableDef],
): boolean {
  const { range, totals } = table[1]
  const { left, bottom, right } = range
  const [own, below] = [rowOf(range, bottom), rowOf(range, bottom + 1)]
  const goesOn = ([r, c]: StoredCell) => (c < left || c > right) && isFilled(sheet.cell(r - 1, c))
  const isTaken =
    bottom + 1 >= MAX_ROWS ||
    filledIn(sheet, below).length > 0 ||
    sheet.mergesIn({ ...own, bottom: bottom + 1 }).length > 0 ||
    [...sheet.tables.values()].some(other => overlaps(other.range, below))
  if (!totals || isTaken || sheet.field('protect')) return false
  if (!filledIn(sheet, { ...own, left: 0, right: MAX_COLS - 1 }).some(goesOn)) return false
  return book.transact(() => {
    if (!moveBlock(book, sheet, calc, own, below)) return false
    addRecords(book, sheet, calc, listOfTable(sheet, table), bottom)
    return true
  })
}

/**
 * After `count` of these records went and the rest closed up: where their list ends with them, it now ends with the last
 * one that is left, and a table's totals stand right below.
 */
export function shortenList(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  range: CellRange,
  count: number,
): void {
  const list = count > 0 ? listHolding(sheet, range.top, range.left) : null
  if (list?.records.bottom !== range.bottom || sheet.field('protect')) return
  const { records, table } = list
  const last = Math.max(records.top, records.bottom - count)
  // First: in the place of a former last record, a total would look like a sum so far.
  setRecords(book, sheet, list, last)
  if (!table?.[1].totals || last === records.bottom) return
  const totals = rowOf(records, records.bottom + 1)
  moveBlock(book, sheet, calc, totals, rowOf(records, last + 1))
}

type Cells = readonly StoredCell[]

/**
 * After a total was typed into the last row of a list: it is none of the records, and what the row got while it counted as
 * one goes again. `old` is the formula that stood there: where no table or filter tells the last row, it does.
 */
export function leaveList(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  { r, c }: CellPosition,
  old: string | undefined,
): void {
  const { f } = sheet.cell(r, c) ?? {}
  if (!f || f === old) return
  joinTotals(book, sheet, { top: r, left: c, bottom: r, right: c })
  const list = listHolding(sheet, r, c)
  if (list && (list.table?.[1].totals || list.records.bottom !== r)) return
  const records = list
    ? { ...list.records, bottom: r - 1 }
    : old && recordsBeside(book, sheet, calc, { top: r, left: c, bottom: r, right: c }, -1)
  if (!records || (!list && old !== sharedFormula(sheet, records, c, r, r))) return
  const copied = isTotal(book, sheet, records, r, c, f) && copiedBeside(book, sheet, records, r, c)
  if (!copied) return
  if (list) setRecords(book, sheet, list, r - 1)
  for (const [row, col, { f: _, ...rest }] of copied) sheet.cells.set(key(row, col), rest)
}

/** What the row of a total has from the records. Null where other cells of the row make a record of it. */
function copiedBeside(book: Workbook, sheet: Sheet, records: CellRange, r: number, c: number): Cells | null {
  const columns = allColumns(sheet, records)
  const others = storedIn(sheet, { top: r, bottom: r, ...acrossAll(sheet, records) }).filter(
    ([, at]) => at !== c && columns.includes(at),
  )
  const isCopied = ([, at, { f }]: StoredCell) => !!f && f === sharedFormula(sheet, records, at, r, r)
  const isOfRecord = (stored: StoredCell) => {
    const [, at, { f = '', v }] = stored
    const isOwn = isFilled(stored[2]) && !isCopied(stored)
    return isOwn && typeof v !== 'string' && !isTotal(book, sheet, records, r, at, f)
  }
  return others.some(isOfRecord) ? null : others.filter(isCopied)
}
