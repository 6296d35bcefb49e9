// New records: a row that joins a list joins all its totals and charts, and takes the formulas, formats and rules of its
// columns.

import type * as Y from 'yjs'
import { tr } from '../../i18n/words'
import { inRange, key, overlaps } from './address'
import { condRuleOn, validationOn } from './anchoredRules'
import {
  hasTotals,
  isTotal,
  type List,
  listIn,
  listOfTable,
  MOST_TOTALS,
  rangesOf,
  recordTest,
  SAMPLE,
  setLastRecord,
} from './lists'
import { sameValue } from './plain'
import {
  type CellPosition,
  type CellRange,
  type CellStyle,
  type ColProps,
  type Evaluator,
  MAX_COLS,
  MAX_ROWS,
  type RowProps,
  type TableDef,
} from './records'
import { moveFormula } from './references'
import { currentRegion, isFilled, type StoredCell, storedIn } from './regions'
import type { Shift } from './shift'
import { dataRows } from './tables'
import type { Sheet, Workbook } from './workbook'

const rowOf = (range: CellRange, r: number): CellRange => ({ ...range, top: r, bottom: r })

const rowsFrom = (first: number, last: number): number[] =>
  Array.from({ length: Math.max(0, last - first + 1) }, (_, i) => first + i)

const filledIn = (sheet: Sheet, range: CellRange): StoredCell[] =>
  storedIn(sheet, range).filter(([, , cell]) => isFilled(cell))

// What was written, and where

/** Whether something stood in the row, between the range's columns, before it was written over. */
type WasFilled = (r: number, range: CellRange) => boolean

/**
 * Asked before `count` rows from a cell on are written over: only what comes into empty cells makes new records. A row
 * takes one number, with a bit for each column from the first written one, and the last for all that follow.
 */
export function filledBefore(sheet: Sheet, { r: top, c: left }: CellPosition, count: number): WasFilled {
  const { row, col } = sheet.usedEnd()
  const bitOf = (c: number) => Math.min(31, Math.max(0, c - left))
  const rows = new Uint32Array(Math.max(0, Math.min(count, row - top + 1)))
  for (let i = 0; i < rows.length; i++) {
    for (let c = left; c <= col; c++) if (isFilled(sheet.cell(top + i, c))) rows[i] |= 1 << bitOf(c)
  }
  return (r, range) => {
    if (range.right < left || !rows[r - top]) return false
    const [first, last] = [bitOf(range.left), bitOf(range.right)]
    return ((rows[r - top] >>> first) & (2 ** (last - first + 1) - 1)) !== 0
  }
}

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
  return list ? sharedStyle(sheet, list.records, c, r, r) : undefined
}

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
    for (const table of [...(sheet.peek('tables')?.entries() ?? [])]) {
      const list = listOfTable(sheet, table)
      const last = lastJoined(book, sheet, list, written, wasFilled)
      if (last > list.records.bottom) addRecords(book, sheet, list, last)
    }
    let { top } = written
    while (top <= written.bottom && wasFilled(top, written)) top++
    if (top > 0 && top <= written.bottom) joinPlain(book, sheet, calc, { ...written, top }, wasFilled)
  })
}

/** How far down a table takes in what was written under it. */
function lastJoined(
  book: Workbook,
  sheet: Sheet,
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
    if (isOther || hasTotals(book, sheet, { ...records, bottom: r - 1 }, r)) break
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
    const { isRecord } = recordTest(book, sheet, near)
    return isRecord(top) && !isRecord(top, written)
  }
  const above = recordsBeside(book, sheet, calc, written, -1)
  if (above && isNew(above)) {
    const { isRecord } = recordTest(book, sheet, above)
    const endsAt = (r: number) =>
      hasTotals(book, sheet, { ...above, bottom: r - 1 }, r) || !!sheet.tableAt(r, above.left)
    if (above.bottom < top - 1 || endsAt(top)) return
    let last = top
    while (last < written.bottom && !wasFilled(last + 1, written) && !endsAt(last + 1)) last++
    while (last > top && !isRecord(last)) last--
    joinRecords(book, sheet, above, top, last)
  } else {
    // Under the headings, only the records below tell what one is.
    const below = recordsBeside(book, sheet, calc, written, 1)
    const isUnderTitles = !!above && !!below && !hasTotals(book, sheet, above, below.top)
    if (isUnderTitles && isNew(below)) continueUnknown(book, sheet, below, top, top)
  }
}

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
  const r = side < 0 ? top - 1 : bottom + 1
  const first = side < 0 ? Math.max(top - SAMPLE, frozenRows(sheet, top)) : r
  const last = side < 0 ? r : bottom + SAMPLE
  if (r < first || r >= MAX_ROWS) return null
  let c = left
  while (c < right && !isFilled(sheet.cell(r, c))) c++
  const near = currentRegion(sheet, r, c, { first, last })
  if (sheet.tableAt(near.top, near.left)) return null
  return side < 0 ? listIn(book, sheet, calc, near).records : near
}

/** The rows that are frozen above row `r`: headings, not records. */
function frozenRows(sheet: Sheet, r: number): number {
  const frozen = sheet.field('freezeRows') ?? 0
  return frozen <= r ? frozen : 0
}

/** Rows under the records become records of their list; where none ends there, they take what their neighbours share. */
function joinRecords(book: Workbook, sheet: Sheet, near: CellRange, first: number, last: number): void {
  const list = listAbove(book, sheet, near, first, last)
  if (list) {
    addRecords(book, sheet, list, last)
    return
  }
  const { isRecord } = recordTest(book, sheet, near)
  let bottom = last
  while (bottom < last + SHARING && isRecord(bottom + 1) && !hasTotals(book, sheet, near, bottom + 1))
    bottom++
  continueUnknown(book, sheet, { ...near, bottom }, first, last)
}

/** Cells that nothing calls a list may also be titles: only what two of them share is taken. */
function continueUnknown(
  book: Workbook,
  sheet: Sheet,
  records: CellRange,
  first: number,
  last: number,
): void {
  if (!sheet.field('protect')) continueColumns(book, sheet, records, first, last, 2)
}

/** A row right under the records is one of them, whatever stands there, or lies among them already. */
export function joinRecord(book: Workbook, sheet: Sheet, records: CellRange, r: number): void {
  const table = sheet.tableAt(r - 1, records.left)
  const list = table && listOfTable(sheet, table)
  book.transact(() => {
    if (!list) joinRecords(book, sheet, records, r, r)
    else if (list.records.bottom === r - 1 && !table[1].totals) addRecords(book, sheet, list, r)
    else continueColumns(book, sheet, list.records, r, r)
  })
}

/**
 * The list that ends above the row, as its filter or the totals below the new records tell. Between them and its end only
 * records may stand that were begun.
 */
function listAbove(book: Workbook, sheet: Sheet, near: CellRange, first: number, last: number): List | null {
  const endsAbove = (records: CellRange | null): records is CellRange => {
    if (!records || records.bottom >= first || records.bottom < first - SAMPLE) return false
    const { isBegun } = recordTest(book, sheet, { ...near, top: Math.max(near.top, records.top) })
    return rowsFrom(records.bottom + 1, first - 1).every(isBegun)
  }
  const filter = sheet.field('filter')?.range
  const isPlain = !!filter && !sheet.tableAt(filter.top, filter.left)
  const isBeside = isPlain && overlaps({ ...filter, bottom: first }, near)
  const filtered = isBeside ? { ...near, top: filter.top + 1, bottom: filter.bottom } : null
  if (endsAbove(filtered)) return { records: filtered, hasHeadings: true, isFiltered: true }
  const summed = summedAbove(book, sheet, near, first, last)
  return endsAbove(summed) ? { records: summed, hasHeadings: summed.top > 0, isFiltered: false } : null
}

/** The records that the totals under some rows sum up, up to the last one above those rows. */
function summedAbove(
  book: Workbook,
  sheet: Sheet,
  near: CellRange,
  first: number,
  last: number,
): CellRange | null {
  const under = { top: last + 1, bottom: last + MOST_TOTALS, left: 0, right: MAX_COLS - 1 }
  const summed = storedIn(sheet, under)
    .flatMap(([r, c, { f }]) => (f ? rangesOf(book, sheet, r, c, f) : []))
    .filter(range => range.top < range.bottom && range.bottom < first && overlaps(range, near))
  if (!summed.length) return null
  const bottom = Math.max(...summed.map(range => range.bottom))
  const top = Math.min(...summed.filter(range => range.bottom === bottom).map(range => range.top))
  return { ...near, top, bottom }
}

/** Rows under the last record of a list, down to `last`, become records. The guard is not asked: none of it is an entry. */
function addRecords(book: Workbook, sheet: Sheet, list: List, last: number): void {
  setLastRecord(book, sheet, list, last)
  continueColumns(book, sheet, list.records, list.records.bottom + 1, last)
}

type Cells = readonly StoredCell[]

/**
 * After a total was typed into the last row of a table, or of a filtered list: it is none of the records, and what the row
 * got while it counted as one goes again.
 */
export function leaveList(book: Workbook, sheet: Sheet, r: number, c: number): void {
  const { f } = sheet.cell(r, c) ?? {}
  const list = f && listHolding(sheet, r, c)
  if (!list || list.table?.[1].totals || list.records.bottom !== r) return
  const records = { ...list.records, bottom: r - 1 }
  const copied = isTotal(book, sheet, records, r, c, f) && copiedBeside(book, sheet, records, r, c)
  if (!copied) return
  setLastRecord(book, sheet, list, r - 1)
  for (const [row, col, { f: _, ...rest }] of copied) sheet.cells.set(key(row, col), rest)
}

function listHolding(sheet: Sheet, r: number, c: number): List | null {
  const table = sheet.tableAt(r, c)
  if (table) return listOfTable(sheet, table)
  const filter = sheet.field('filter')?.range
  if (!filter || !inRange(filter, r, c)) return null
  return { records: { ...filter, top: filter.top + 1 }, hasHeadings: true, isFiltered: true }
}

/** What the row of a total has from the records. Null where other cells of the row make a record of it. */
function copiedBeside(book: Workbook, sheet: Sheet, records: CellRange, r: number, c: number): Cells | null {
  const others = storedIn(sheet, rowOf(records, r)).filter(([, at]) => at !== c)
  const isCopied = ([, at, { f }]: StoredCell) => !!f && f === sharedFormula(sheet, records, at, r, r)
  const isOfRecord = (stored: StoredCell) => {
    const [, at, { f = '', v }] = stored
    const isOwn = isFilled(stored[2]) && !isCopied(stored)
    return isOwn && typeof v !== 'string' && !isTotal(book, sheet, records, r, at, f)
  }
  return others.some(isOfRecord) ? null : others.filter(isCopied)
}

// What the columns of a list have

/** Records on each side of a new one that tell what it gets. */
const SHARING = 5

/** Those of the list, the nearest first. */
function neighbours({ top, bottom }: CellRange, first: number, last: number): number[] {
  const rows: number[] = []
  for (let i = 1; i <= SHARING; i++) {
    if (first - i >= top && first - i <= bottom) rows.push(first - i)
    if (last + i <= bottom && last + i >= top) rows.push(last + i)
  }
  return rows
}

/** The value that comes most often, and at least so often; of equal ones, the first. */
function usual<V>(values: readonly V[], least: number): V | undefined {
  const count = (value: V) => values.filter(other => sameValue(other, value)).length
  const most = Math.max(least, ...values.map(count))
  return values.find(value => count(value) === most)
}

/** The formula that each record has for itself, as it reads in the new row `first`. */
function sharedFormula(
  sheet: Sheet,
  records: CellRange,
  c: number,
  first: number,
  last: number,
  least = 1,
): string | undefined {
  const rows = neighbours(records, first, last)
  const filled = rows.filter(r => isFilled(sheet.cell(r, c)))
  const withFormula = filled.filter(r => sheet.cell(r, c)!.f)
  if (2 * withFormula.length <= filled.length || withFormula.length < Math.min(2, rows.length)) return
  const [nearest] = withFormula
  const f = sheet.cell(nearest, c)!.f!
  // One that names the same cells in every row is not the column's.
  if (moveFormula(f, 1, 0) === f && !/\[\s*@|\[#this row\]/i.test(f)) return
  const moved = withFormula.map(r => moveFormula(sheet.cell(r, c)!.f!, first - r, 0))
  return usual(moved, least)
}

function sharedStyle(
  sheet: Sheet,
  records: CellRange,
  c: number,
  first: number,
  last: number,
  least = 1,
): CellStyle | undefined {
  const styles = neighbours(records, first, last).map(r => sheet.cell(r, c)?.s ?? null)
  return usual(styles, least) ?? undefined
}

/** Gives the empty cells of new rows what at least so many of the records around them share. */
function continueColumns(
  book: Workbook,
  sheet: Sheet,
  records: CellRange,
  first: number,
  last: number,
  least = 1,
): void {
  if (records.bottom < records.top) return
  book.transact(() => {
    for (let c = records.left; c <= records.right; c++) {
      const s = sharedStyle(sheet, records, c, first, last, least)
      const f = sharedFormula(sheet, records, c, first, last, least)
      if (!s && !f) continue
      for (let r = first; r <= last; r++) {
        const own = sheet.cell(r, c)
        if (sheet.mergeAt(r, c)) continue
        const formula = f && !isFilled(own) && !own?.pic && moveFormula(f, r - first, 0)
        const style = own?.s ?? s
        if (style === own?.s && !formula) continue
        sheet.cells.set(key(r, c), { ...own, ...(style && { s: style }), ...(formula && { f: formula }) })
      }
    }
    continueRules(book, sheet, records, first, last)
  })
}

/** After rows were inserted between a table's last record and its totals: they are records of it. */
export function followInserted(book: Workbook, sheet: Sheet, table: [string, TableDef], count: number): void {
  const list = listOfTable(sheet, table)
  const { top, bottom } = list.records
  if (!table[1].totals || bottom - count < top) return
  setLastRecord(book, sheet, { ...list, records: { ...list.records, bottom: bottom - count } }, bottom)
}

/** Inserted rows or columns look like the line `like`, and belong to the groups that they stand in. */
export function continueLines(
  book: Workbook,
  sheet: Sheet,
  { axis, at, count }: Shift,
  like: number | null,
): void {
  const lines = sheet[axis] as Y.Map<RowProps & ColProps>
  const levelOf = (i: number) => lines.get(String(i))?.lvl ?? 0
  const lvl = Math.min(levelOf(at - 1), levelOf(at + count))
  const isRow = axis === 'rows'
  const line = (i: number): CellRange =>
    isRow
      ? { top: i, bottom: i, left: 0, right: MAX_COLS - 1 }
      : { top: 0, bottom: MAX_ROWS - 1, left: i, right: i }
  const cells = like === null ? [] : storedIn(sheet, line(like))
  book.transact(() => {
    for (let i = at; i < at + count; i++) {
      if (lvl) lines.set(String(i), { ...lines.get(String(i)), lvl })
      if (!book.hasRoom(cells.length * count)) continue
      for (const [r, c, { s }] of cells) {
        const [row, col] = isRow ? [i, c] : [r, i]
        if (s && !sheet.mergeAt(row, col)) sheet.cells.set(key(row, col), { ...sheet.cell(row, col), s })
      }
    }
    for (const [id, def] of sheet.peek('tables')?.entries() ?? []) {
      const data = dataRows(def)
      if (isRow && at + count - 1 === data.bottom) followInserted(book, sheet, [id, def], count)
      if (isRow && at >= data.top && at + count - 1 <= data.bottom)
        continueColumns(book, sheet, data, at, at + count - 1)
      if (!isRow && def.header && at > def.range.left && at + count - 1 <= def.range.right)
        nameColumns(sheet, def, at, count)
    }
  })
}

/** Formulas name a table's columns by their titles, so new ones need one each. */
function nameColumns(sheet: Sheet, { range }: TableDef, first: number, count: number): void {
  const { top, left, right } = range
  const titles = new Set<string>()
  for (let c = left; c <= right; c++) titles.add(String(sheet.cell(top, c)?.v ?? '').toLowerCase())
  for (let c = first, n = 1; c < first + count; c++) {
    while (titles.has(`${tr('العمود')}${n}`.toLowerCase())) n++
    const v = `${tr('العمود')}${n}`
    titles.add(v.toLowerCase())
    sheet.cells.set(key(top, c), { ...sheet.cell(top, c), v })
  }
}

/** A rule that ends with the records goes on in the new rows. One of a single record does not. */
function continueRules(book: Workbook, sheet: Sheet, data: CellRange, first: number, last: number): void {
  const like = first > data.top ? first - 1 : last + 1
  const grown = <R extends { range: CellRange }>(
    rules: readonly R[] | undefined,
    ruleOn: (rule: R, to: CellRange) => R,
  ) => {
    let isChanged = false
    const next = (rules ?? []).map(rule => {
      const { range } = rule
      const isColumn = range.top < range.bottom || data.top === data.bottom
      const isNear = range.bottom === first - 1 || range.top === last + 1
      if (
        !isColumn ||
        !isNear ||
        !inRange(range, like, Math.max(range.left, data.left)) ||
        !overlaps(range, { ...data, top: like, bottom: like })
      )
        return rule
      isChanged = true
      return ruleOn(rule, { ...range, top: Math.min(range.top, first), bottom: Math.max(range.bottom, last) })
    })
    return isChanged ? next : null
  }
  const validations = grown(sheet.field('validations'), validationOn)
  const cond = grown(sheet.field('cond'), condRuleOn)
  if (validations) book.setSheet(sheet.id, { validations })
  if (cond) book.setSheet(sheet.id, { cond })
}
