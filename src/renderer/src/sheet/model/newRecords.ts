// New records: a row that joins a list takes the formats, the formulas and the rules of its columns.

import type * as Y from 'yjs'
import { tr } from '../../i18n/words'
import { inRange, key, overlaps } from './address'
import { condRuleOn, validationOn } from './anchoredRules'
import { followInserted, resizeCharts, resizeTable } from './positions'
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
  const isRecord = (r: number) =>
    !hasTotals(book, sheet, { ...data, bottom: r - 1 }, r) && !sheet.tableAt(r, data.left)
  let last = data.bottom
  while (last < bottom && isRecord(last + 1)) last++
  return last
}

/** Rows under a list in which its totals are looked for. */
const MOST_TOTALS = 10

/**
 * After something was written in empty cells right under a list that is no table: their rows belong to the list, so the
 * filter, the totals below and the charts take them in, and they get its formulas and formats. The guard is not asked:
 * none of it is an entry.
 */
export function growList(book: Workbook, sheet: Sheet, written: CellRange): void {
  const first = written.top
  if (first === 0 || sheet.tableAt(first, written.left)) return
  const last = lastRecord(book, sheet, { ...written, top: 0, bottom: first - 1 }, written.bottom)
  if (last < first) return
  const records = { ...written, bottom: last }
  const list = growFilter(book, sheet, records) ?? growTotals(sheet, records)
  if (!list) return
  // The totals of columns that fill themselves count as well.
  const [left, right] = [Math.min(list.left, written.left), Math.max(list.right, written.right)]
  growTotals(sheet, { ...records, left, right })
  resizeCharts(book, sheet, list, last - first + 1)
  continueList(book, sheet, { ...list, top: list.top + 1 }, first, last - first + 1)
}

/** Gives what the filter's list was, when it got longer. */
function growFilter(book: Workbook, sheet: Sheet, written: CellRange): CellRange | null {
  const filter = sheet.field('filter')
  if (!filter || sheet.tableAt(filter.range.top, filter.range.left)) return null
  const { range } = filter
  if (range.bottom !== written.top - 1 || !overlaps({ ...range, bottom: written.top }, written)) return null
  const bottom = lastRecord(book, sheet, { ...range, top: range.top + 1 }, written.bottom)
  if (bottom === range.bottom) return null
  book.setSheet(sheet.id, { filter: { ...filter, range: { ...range, bottom } } })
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
  resizeCharts(book, sheet, range, -1)
  clearFormulas(sheet, copied)
}

/** Gives the list, with its titles, whose totals now take in more. */
function growTotals(sheet: Sheet, written: CellRange): CellRange | null {
  const above = { ...written, top: written.top - 1, bottom: written.top - 1 }
  let list: CellRange | null = null
  const below = {
    top: written.bottom + 1,
    bottom: written.bottom + MOST_TOTALS,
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
      return { ...reference, range: { ...range, bottom: written.bottom } as typeof range }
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
