// New records: a row that joins a list takes the formats, the formulas and the rules of its columns.

import { isDateFormat } from 'numfmt'
import type * as Y from 'yjs'
import { tr } from '../../i18n/words'
import { inRange, key, overlaps } from './address'
import { condRuleOn, validationOn } from './anchoredRules'
import { followInserted, resizeList, resizeTable } from './positions'
import {
  type CellRange,
  type CellStyle,
  type ColProps,
  MAX_COLS,
  MAX_ROWS,
  type RowProps,
  type TableDef,
} from './records'
import { moveFormula, rewriteRefs } from './references'
import { isFilled, storedIn } from './regions'
import type { Shift } from './shift'
import { dataRows, ownsFilter } from './tables'
import { rangesOf } from './totals'
import type { Sheet, Workbook } from './workbook'

/** Whether the formula sums up the records above it, as a total does, and reads nothing of its own row. */
function isTotal(
  book: Workbook,
  sheet: Sheet,
  data: CellRange,
  r: number,
  c: number,
  formula: string,
): boolean {
  if (!formula.startsWith('=')) return false
  const ranges = rangesOf(book, sheet, r, c, formula)
  const isRow = data.top === data.bottom
  return (
    ranges.some(range => overlaps(range, data) && (isRow || range.top < range.bottom)) &&
    !ranges.some(range => range.top <= r && range.bottom >= r)
  )
}

/** Whether a total of the records stands in the row under them. */
function hasTotals(book: Workbook, sheet: Sheet, data: CellRange, r: number): boolean {
  const cells = storedIn(sheet, { ...data, top: r, bottom: r })
  return cells.some(([, c, { f }]) => !!f && isTotal(book, sheet, data, r, c, f))
}

/** The table that ends just above the cell, and takes its row in when `text` is typed there. */
function tableAbove(
  book: Workbook,
  sheet: Sheet,
  r: number,
  c: number,
  text: string,
): [string, TableDef] | null {
  const found = r > 0 ? sheet.tableAt(r - 1, c) : null
  if (!found || sheet.tableAt(r, c)) return null
  const [, def] = found
  if (def.totals || def.range.bottom !== r - 1) return null
  const data = dataRows(def)
  return isTotal(book, sheet, data, r, c, text) || hasTotals(book, sheet, data, r) ? null : found
}

/** The format that an entry takes where it begins a new record of a table. */
export function newRecordStyle(
  book: Workbook,
  sheet: Sheet,
  r: number,
  c: number,
  text: string,
): CellStyle | undefined {
  const table = tableAbove(book, sheet, r, c, text)?.[1]
  return table && r - 1 >= dataRows(table).top ? sheet.cell(r - 1, c)?.s : undefined
}

/**
 * After something was written in a cell: a table without totals that ends just above it takes its row in. A total of the
 * records is none of them: the row of one that was typed into a table's last row leaves the table again.
 */
export function growTables(book: Workbook, sheet: Sheet, r: number, c: number): void {
  const { f = '' } = sheet.cell(r, c) ?? {}
  const above = tableAbove(book, sheet, r, c, f)
  if (above) {
    const [id, def] = above
    setBottom(book, sheet, id, def, r)
    continueList(book, sheet, dataRows(def), r, 1)
    return
  }
  const here = sheet.tableAt(r, c)
  if (!here || here[1].totals || here[1].range.bottom !== r) return
  const copied = copiedBesideTotal(book, sheet, { ...dataRows(here[1]), bottom: r - 1 }, r, c)
  if (!copied) return
  setBottom(book, sheet, here[0], here[1], r - 1)
  clearFormulas(sheet, copied)
}

/**
 * What the row of a total got while it still counted as a record. Null where the cell holds no total of the records, or
 * its row is one by what else stands there.
 */
function copiedBesideTotal(
  book: Workbook,
  sheet: Sheet,
  data: CellRange,
  r: number,
  c: number,
): StoredCell[] | null {
  const { f = '' } = sheet.cell(r, c) ?? {}
  if (data.bottom < data.top || !isTotal(book, sheet, data, r, c, f)) return null
  const others = storedIn(sheet, { ...data, top: r, bottom: r }).filter(([, at]) => at !== c)
  const isCopied = ([, at, cell]: StoredCell) => !!cell.f && cell.f === nextFormula(sheet, data, r, r - 1, at)
  const isOfRecord = (stored: StoredCell) => {
    const [, at, { f = '', v }] = stored
    const isOwn = isFilled(stored[2]) && !isCopied(stored)
    return isOwn && typeof v !== 'string' && !isTotal(book, sheet, data, r, at, f)
  }
  return others.some(isOfRecord) ? null : others.filter(isCopied)
}

type StoredCell = ReturnType<typeof storedIn>[number]

function clearFormulas(sheet: Sheet, cells: readonly StoredCell[]): void {
  for (const [r, c, { f: _, ...rest }] of cells) sheet.cells.set(key(r, c), rest)
}

/** The last row down to `bottom` that holds a record: a total, or another table, ends them. */
function lastRecord(book: Workbook, sheet: Sheet, data: CellRange, bottom: number): number {
  const endsAt = (r: number) =>
    hasTotals(book, sheet, { ...data, bottom: r - 1 }, r) || !!sheet.tableAt(r, data.left)
  let last = data.bottom
  while (last < bottom && !endsAt(last + 1)) last++
  return last
}

/** Rows under a list in which its totals are looked for. */
const MOST_TOTALS = 10

/** What was typed into a cell. What is worked out from others tells nothing of its row. */
function typedKind(book: Workbook, sheet: Sheet, [r, c, { f, v, s }]: StoredCell): string | null {
  if (f) return rangesOf(book, sheet, r, c, f).length ? null : 'number'
  if (typeof v === 'number') return isDateFormat(s?.fmt ?? 'General') ? 'date' : 'number'
  return v === undefined || v === null ? null : typeof v
}

/** The kinds of what was typed into the columns of a list, of the last row that has something there. */
function kindsIn(book: Workbook, sheet: Sheet, rows: CellRange): Map<number, string> {
  const kinds = new Map<number, string>()
  for (const cell of storedIn(sheet, rows)) {
    const kind = typedKind(book, sheet, cell)
    if (kind) kinds.set(cell[1], kind)
  }
  return kinds
}

/** Rows that tell what the columns of a list hold, and rows under it that wait for the rest of their record. */
const SAMPLE = 10

/**
 * Tells of a row under the last records whether it is another one: it has an amount or a date where they have one, or two
 * texts. A note, a signature and the titles of the next list have less. Columns of `except` do not count.
 */
function recordTest(book: Workbook, sheet: Sheet, records: CellRange) {
  const usual = kindsIn(book, sheet, records)
  const kindsOf = (r: number) => [...kindsIn(book, sheet, { ...records, top: r, bottom: r })]
  const isAlike = ([c, kind]: [number, string]) => usual.get(c) === kind
  return {
    isRecord(r: number, except?: CellRange): boolean {
      const alike = kindsOf(r).filter(
        entry => isAlike(entry) && !(except && inRange(except, except.top, entry[0])),
      )
      const hasNumber = alike.some(([, kind]) => kind !== 'string')
      return hasNumber || (!!alike.length && alike.length >= Math.min(2, usual.size))
    },
    /** Of a record that lacks something yet, such as a name alone. */
    isBegun(r: number): boolean {
      const kinds = kindsOf(r)
      return !!kinds.length && kinds.every(isAlike)
    },
  }
}

/**
 * After something was written in empty cells under a list that is no table: the rows that became records by it belong to
 * the list, with those that were begun above them.
 */
export function growList(book: Workbook, sheet: Sheet, written: CellRange): void {
  if (written.top === 0) return
  const records = recordsAbove(book, sheet, written)
  const { isRecord } = recordTest(book, sheet, records)
  if (!isRecord(written.top) || isRecord(written.top, written)) return
  let last = lastRecord(book, sheet, { ...records, top: 0 }, written.bottom)
  while (last > written.top && !isRecord(last)) last--
  if (last >= written.top) addRecords(book, sheet, { ...records, top: records.bottom + 1, bottom: last })
}

/** The last records of the list above the cells: of the filtered one where only begun records follow, or the row above. */
function recordsAbove(book: Workbook, sheet: Sheet, { top, left, right }: CellRange): CellRange {
  const list = sheet.field('filter')?.range
  if (list && list.bottom < top && list.bottom >= top - SAMPLE && left <= list.right && right >= list.left) {
    const records = { ...list, top: Math.max(list.top + 1, list.bottom - SAMPLE + 1) }
    const { isBegun } = recordTest(book, sheet, records)
    let r = list.bottom + 1
    while (r < top && isBegun(r)) r++
    if (r === top) return records
  }
  return filledAround(sheet, { top: top - 1, left, bottom: top - 1, right })
}

/**
 * The filter, the totals and the charts of the list that ends above the records take them in, and they get its formulas
 * and formats. The guard is not asked: none of it is an entry.
 */
export function addRecords(book: Workbook, sheet: Sheet, records: CellRange): void {
  if (sheet.tableAt(records.top, records.left)) return
  const filtered = growFilter(book, sheet, records)
  const totalled = growTotals(sheet, records)
  const list = filtered ?? totalled
  if (!list) return
  const { top, bottom } = records
  resizeList(book, sheet, list, bottom - top + 1)
  continueList(book, sheet, { ...list, top: list.top + 1 }, top, bottom - top + 1)
}

/** Gives what the filter's list was, when it got longer. */
function growFilter(book: Workbook, sheet: Sheet, records: CellRange): CellRange | null {
  const filter = sheet.field('filter')
  if (!filter || sheet.tableAt(filter.range.top, filter.range.left)) return null
  const { range } = filter
  if (range.bottom !== records.top - 1 || !overlaps({ ...range, bottom: records.top }, records)) return null
  book.setSheet(sheet.id, { filter: { ...filter, range: { ...range, bottom: records.bottom } } })
  return range
}

/** After a total was typed into the last row of a filtered list that is no table: it is none of the records. */
export function leaveList(book: Workbook, sheet: Sheet, r: number, c: number): void {
  const filter = sheet.field('filter')
  if (!filter || filter.range.bottom !== r || !inRange(filter.range, r, c) || sheet.tableAt(r, c)) return
  const { range } = filter
  const copied = copiedBesideTotal(book, sheet, { ...range, top: range.top + 1, bottom: r - 1 }, r, c)
  if (!copied) return
  book.setSheet(sheet.id, { filter: { ...filter, range: { ...range, bottom: r - 1 } } })
  resizeList(book, sheet, range, -1)
  clearFormulas(sheet, copied)
}

/** Gives the list, with its titles, whose totals now take in more. */
function growTotals(sheet: Sheet, records: CellRange): CellRange | null {
  const above = { ...records, top: records.top - 1, bottom: records.top - 1 }
  let list: CellRange | null = null
  const below = {
    top: records.bottom + 1,
    bottom: records.bottom + MOST_TOTALS,
    left: 0,
    right: MAX_COLS - 1,
  }
  for (const [r, c, cell] of storedIn(sheet, below)) {
    if (!cell.f) continue
    const grown = rewriteRefs(cell.f, reference => {
      const { context = [], range } = reference
      const { top, left, bottom, right } = range
      if (context.length || typeof top !== 'number' || typeof left !== 'number') return reference
      const area = { top, left, bottom: bottom ?? top, right: right ?? left }
      if (area.top === area.bottom || area.bottom !== above.bottom || !overlaps(area, above)) return reference
      list ??= { ...area, top: Math.max(0, top - 1) }
      return { ...reference, range: { ...range, bottom: records.bottom } as typeof range }
    })
    if (grown !== cell.f) sheet.cells.set(key(r, c), { ...cell, f: grown })
  }
  return list && filledAround(sheet, list)
}

/** The list with the columns beside it that its last record fills. */
function filledAround(sheet: Sheet, list: CellRange): CellRange {
  let { left, right } = list
  while (left > 0 && isFilled(sheet.cell(list.bottom, left - 1))) left--
  while (isFilled(sheet.cell(list.bottom, right + 1))) right++
  return { ...list, left, right }
}

/**
 * After cells were pasted: a table without totals that ends among them or just above takes in the rows under it, and so
 * does a list when they came into empty cells.
 */
export function growOver(book: Workbook, sheet: Sheet, pasted: CellRange, isNew = false): void {
  book.transact(() => {
    for (const [id, def] of [...(sheet.peek('tables')?.entries() ?? [])]) {
      const { bottom } = def.range
      const below = { ...def.range, top: bottom + 1, bottom: pasted.bottom }
      const isNear = pasted.top <= below.top && pasted.bottom > bottom && overlaps(below, pasted)
      if (def.totals || !isNear) continue
      const data = dataRows(def)
      const cells = storedIn(sheet, below).filter(
        ([, c, cell]) => isFilled(cell) && inRange(pasted, bottom + 1, c),
      )
      const last = lastRecord(book, sheet, data, pasted.bottom)
      if (last === bottom || !cells.length) continue
      setBottom(book, sheet, id, def, last)
      continueList(book, sheet, data, bottom + 1, last - bottom)
    }
    if (isNew) growList(book, sheet, pasted)
  })
}

function setBottom(book: Workbook, sheet: Sheet, id: string, def: TableDef, bottom: number): void {
  const range = { ...def.range, bottom }
  resizeTable(book, sheet, id, def, range)
  const filter = sheet.field('filter')
  if (filter && ownsFilter(sheet, range)) book.setSheet(sheet.id, { filter: { ...filter, range } })
}

/**
 * Gives the empty cells of `count` new rows of a list what its columns have: `data` are the records before. The formulas
 * are those that each record has for itself. The guard is not asked: none of it is an entry.
 */
export function continueList(
  book: Workbook,
  sheet: Sheet,
  data: CellRange,
  first: number,
  count: number,
  hasFormulas = true,
): void {
  if (data.bottom < data.top) return
  const like = first > data.top ? first - 1 : first + count
  book.transact(() => {
    for (const [, c, { s, f }] of storedIn(sheet, { ...data, top: like, bottom: like })) {
      for (let r = first; r < first + count; r++) {
        const own = sheet.cell(r, c)
        if (sheet.mergeAt(r, c)) continue
        const formula =
          hasFormulas && f && !isFilled(own) && !own?.pic && nextFormula(sheet, data, r, like, c)
        const style = own?.s ?? s
        if (style === own?.s && !formula) continue
        sheet.cells.set(key(r, c), { ...own, ...(style && { s: style }), ...(formula && { f: formula }) })
      }
    }
    continueRules(book, sheet, data, first, count, like)
  })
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
    for (const [, def] of sheet.peek('tables')?.entries() ?? []) {
      const data = dataRows(def)
      if (isRow && at + count - 1 === data.bottom) followInserted(book, sheet, def, count)
      if (isRow && at >= data.top && at + count - 1 <= data.bottom) continueList(book, sheet, data, at, count)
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

/** The formula of the row `like` for row `r`; nothing where the column has none that belongs to each record. */
function nextFormula(sheet: Sheet, data: CellRange, r: number, like: number, c: number): string | undefined {
  const f = sheet.cell(like, c)?.f
  const next = r > like ? like - 1 : like + 1
  if (!f || (next >= data.top && next <= data.bottom && !sheet.cell(next, c)?.f)) return
  const moved = moveFormula(f, r - like, 0)
  return moved !== f || /\[\s*@|\[#this row\]/i.test(f) ? moved : undefined
}

/** A rule that ends with the records goes on in the new rows. One of a single record does not. */
function continueRules(
  book: Workbook,
  sheet: Sheet,
  data: CellRange,
  first: number,
  count: number,
  like: number,
): void {
  const last = first + count - 1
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
