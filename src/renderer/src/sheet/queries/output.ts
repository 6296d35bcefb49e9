// The output of a query: its rows in a sheet's cells, under a table.

import { isDateFormat } from 'numfmt'
import { tr } from '../../i18n/words'
import { inRange, key, overlaps, union, unkey } from '../model/address'
import { moveBlock } from '../model/clipboard'
import { sharedStyle } from '../model/continuing'
import type { Evaluator } from '../model/evaluator'
import { resizeTable } from '../model/lists/growth'
import { followCells } from '../model/lists/recordOrder'
import { createTable } from '../model/lists/tableEdits'
import { dataRows, findTable, ownsFilter, refreshTotals, validTableName } from '../model/lists/tables'
import { nameOfKey, namesOf, validName } from '../model/names'
import { sameValue } from '../model/plain'
import { rewriteFormulas } from '../model/positions'
import type { CellRange, CellRecord } from '../model/records'
import { rewriteRefs } from '../model/references'
import { isFilled, storedIn } from '../model/regions'
import { entryToCell, type Manner } from '../model/text/entry'
import { asTyped } from '../model/text/typedFields'
import { WrittenDates } from '../model/text/writtenDates'
import { threadCells } from '../model/threads'
import { OUT_OF_MEMORY } from '../model/undo/memory'
import { clean, type Sheet, type Workbook } from '../model/workbook'
import { tableOf } from './block'
import { recordReader } from './codes'
import type { OwnCells, Places } from './ownColumns'
import type { TextRows } from './readers'

export interface Output {
  sheet: Sheet
  /** What a new table is called, as far as tables may be. */
  name: string
  /** Titles first. */
  rows: TextRows
  /** How its columns are written, by all that their source has of them. */
  manners: readonly Manner[]
  block: CellRange
  /** What the load before wrote, from the same corner. */
  last: CellRange | null
  own?: OwnCells
  places?: Places
  tail?: Tail
}

/** Records that the user has added to the table under the last load, with the totals below them. */
interface Tail {
  from: CellRange
  to: CellRange
}

/** Where they go, so that they stand right under the new one. Undefined where there are none. */
export function tailOf({ sheet, block, last }: Output): Tail | undefined {
  const def = tableOf({ sheet, block })?.[1]
  if (!def || (def.totals && !last)) return
  const end = last?.bottom ?? block.bottom
  const from = { ...def.range, top: end + 1 }
  const added = storedIn(sheet, { ...from, bottom: dataRows(def).bottom })
  if (!added.some(([, , cell]) => isFilled(cell))) return
  const left = { ...from, top: block.bottom + 1, bottom: end }
  const isNoted =
    storedIn(sheet, left).some(([, , { note }]) => note) ||
    threadCells(sheet).some(k => inRange(left, ...unkey(k)))
  // Notes on records that are gone stay where they are, and so do the records under them.
  const by = isNoted ? 0 : block.bottom - end
  return { from, to: { ...from, top: from.top + by, bottom: from.bottom + by } }
}

type Write = [r: number, c: number, record: CellRecord | null]

/** Where the table's totals row stands and will stand. Above it stays at least one row, or it would sum itself. */
function totalsOf(output: Output): { from: CellRange; to: CellRange } | null {
  const def = tableOf(output)?.[1]
  if (!def?.totals || output.tail) return null
  const { block } = output
  const r = Math.max(block.bottom, block.top + 1) + 1
  return { from: { ...def.range, top: def.range.bottom }, to: { ...block, top: r, bottom: r } }
}

/** All that the output will cover. */
export function areaOf(output: Output): CellRange {
  const { block, tail } = output
  return { ...block, bottom: (tail ?? totalsOf(output))?.to.bottom ?? block.bottom }
}

/** What a refresh may write over: the last block, and the totals row where nothing stands between them. */
export function ownAreaOf(output: Output): CellRange {
  const { sheet, block } = output
  const last = output.last ?? { ...block, bottom: block.top - 1 }
  if (output.tail) return { ...last, bottom: output.tail.from.bottom }
  const totals = totalsOf(output)?.from
  if (!totals || totals.top <= last.bottom) return last
  const between = storedIn(sheet, { ...last, top: last.bottom + 1, bottom: totals.top - 1 })
  return between.some(([, , cell]) => isFilled(cell) || cell.pic) ? last : { ...last, bottom: totals.top }
}

/** The look that the user gave a cell stays, but for a date's format over what is a date no more. */
function withLook(typed: CellRecord, { s, note }: CellRecord): CellRecord {
  const { fmt, ...look } = s ?? {}
  const fits = fmt && isDateFormat(fmt) === isDateFormat(typed.s?.fmt ?? 'General')
  return { ...typed, s: { ...look, ...typed.s, ...(fits && { fmt }) }, note }
}

const emptied = ({ note }: CellRecord): CellRecord | null => (note ? { note } : null)

/** The cell whose look and note each new one takes: that of its record, or for a new record what its column shares. */
function likenesses({
  sheet,
  block,
  last,
  places,
}: Output): (r: number, c: number) => CellRecord | undefined {
  if (!last) return (r, c) => sheet.cell(r, c)
  const from = places && new Map([...places].map(([old, r]) => [r, old]))
  const records = { ...last, top: last.top + 1 }
  const shared = new Map<number, CellRecord>()
  for (let c = block.left; c <= block.right; c++) {
    const s = sharedStyle(sheet, records, c, last.bottom + 1, last.bottom + 1)
    if (s) shared.set(c, { s })
  }
  return (r, c) => {
    const old = r === block.top || !from ? r : from.get(r)
    const own = old === undefined ? undefined : sheet.cell(old, c)
    const isNew = old === undefined || old > last.bottom
    return own ?? (isNew ? shared.get(c) : undefined)
  }
}

function readerOf({ sheet, last, block, manners, rows }: Output): ReturnType<typeof recordReader> {
  const columns = manners.map((_, i) => block.left + i)
  const cellOf = recordReader(sheet, last, columns, manners)
  const dates = new WrittenDates(rows, manners)
  return (text, j) => dates.shown(cellOf(text, j), text, j)
}

/** Only cells that differ: replaced ones stay in the document for good. */
function writesOf(output: Output): Write[] {
  const { sheet, rows, block, last, own, places } = output
  const writes: Write[] = []
  const typedCell = readerOf(output)
  const likeness = likenesses(output)
  rows.forEach((row, i) => {
    for (let c = block.left; c <= block.right; c++) {
      const [r, text] = [block.top + i, row[c - block.left] ?? '']
      const old = likeness(r, c)
      let cell: CellRecord
      if (own?.columns.has(c)) cell = own.cells.get(key(r, c)) ?? {}
      else if (old?.s?.fmt === '@' && i)
        cell = { ...entryToCell(asTyped(text), { s: old.s }), note: old.note }
      else {
        cell = i && text ? typedCell(text, c - block.left) : { v: text }
        if (old?.s || old?.note) cell = withLook(cell, old)
      }
      if (!sameValue(clean(cell), sheet.cell(r, c) ?? null)) writes.push([r, c, cell])
    }
  })
  for (const [r, c, old] of last ? storedIn(sheet, last) : []) {
    const left = places?.has(r) ? null : emptied(old)
    if (!inRange(block, r, c) && !sameValue(left, old)) writes.push([r, c, left])
  }
  return writes
}

/** Comments and sparklines go with their records and the totals. */
function followPlaces(output: Output): void {
  const { sheet, block, last, places } = output
  if (!last || !places) return
  const totals = totalsOf(output)
  const moves = new Map(places)
  if (totals) moves.set(totals.from.top, totals.to.top)
  const top = block.top + 1
  const bottom = Math.max(last.bottom, block.bottom, ...(totals ? [totals.from.top, totals.to.top] : []))
  const order: number[] = Array(bottom - top + 1)
  for (const [from, to] of moves) order[to - top] = from - top
  // What is left under the last record stays there.
  for (let r = block.bottom + 1; r <= bottom; r++) if (!moves.has(r)) order[r - top] ??= r - top
  followCells(sheet, { kind: 'order', range: { ...union(last, block), top, bottom }, order })
}

/** Formulas that read a total go on reading it. */
function followTotals(book: Workbook, sheet: Sheet, from: CellRange, r: number): void {
  rewriteFormulas(book, (formula, here) => {
    let isMoved = false
    const moved = rewriteRefs(formula, reference => {
      const { context = [], range } = reference
      const on = context.length ? context.length === 1 && book.sheetByName(context[0]) : here
      const isTotal = range.top === from.top && range.bottom === from.top
      if (on !== sheet || !isTotal || (range.left ?? -1) < from.left || range.right! > from.right)
        return reference
      isMoved = true
      return { ...reference, range: { ...range, top: r, bottom: r } }
    })
    return isMoved ? moved : formula
  })
}

/** The writes with the totals row taken from its place before them, and put down after them. */
function withTotals(book: Workbook, output: Output, writes: Write[]): Write[] {
  const { sheet, block } = output
  const totals = totalsOf(output)
  if (!totals || totals.from.top === totals.to.top) return writes
  const { from, to } = totals
  followTotals(book, sheet, from, to.top)
  const cells = storedIn(sheet, from)
  const typedCell = readerOf(output)
  const replacement = (r: number, c: number) =>
    !inRange(block, r, c)
      ? null
      : output.own?.columns.has(c)
        ? (output.own.cells.get(key(r, c)) ?? null)
        : typedCell(output.rows[r - block.top][c - block.left] ?? '', c - block.left)
  return [
    ...writes,
    ...cells.map(([r, c]): Write => [r, c, replacement(r, c)]),
    ...cells.filter(([, c]) => c <= to.right).map(([, c, cell]): Write => [to.top, c, cell]),
  ]
}

const isDefined = (book: Workbook, name: string) =>
  Object.keys(namesOf(book)).some(key => nameOfKey(key).toLowerCase() === name.toLowerCase())

/** Whether it changed anything. */
function fitTable(book: Workbook, output: Output): boolean {
  const { sheet, block } = output
  const table = tableOf(output)
  if (!table) {
    const isTaken = [...(sheet.peek('tables')?.values() ?? [])].some(({ range }) => overlaps(range, block))
    const id = block.bottom > block.top && !isTaken && createTable(book, sheet, block, true)
    const name = output.name.trim().replace(/\s+/g, '_')
    const isFree = validTableName(name) && validName(name) && !findTable(book, name) && !isDefined(book, name)
    if (id && isFree) sheet.tables.set(id, { ...sheet.tables.get(id)!, name })
    return !!id
  }
  const [id, def] = table
  const range = areaOf(output)
  const records = output.tail ? dataRows({ ...def, range, header: false }) : block
  if (sameValue(range, def.range)) return false
  resizeTable(book, sheet, id, def, range)
  const filter = sheet.field('filter')
  if (filter && ownsFilter(sheet, range)) {
    const within = <V>(byColumn: Record<string, V> = {}) =>
      Object.fromEntries(Object.entries(byColumn).filter(([c]) => Number(c) <= block.right))
    const rules = filter.rules && { rules: within(filter.rules) }
    book.setSheet(sheet.id, { filter: { range: records, criteria: within(filter.criteria), ...rules } })
  }
  refreshTotals(sheet)
  return true
}

/** Inside a transaction. Says whether the sheet has changed; fails before the first cell is written. */
export function writeOutput(book: Workbook, calc: Evaluator, output: Output): boolean {
  const { sheet, tail } = output
  const planned = writesOf(output)
  if (!book.hasRoom(planned.length)) throw new Error(tr(OUT_OF_MEMORY))
  // Where the guard would leave out every cell, no table may claim them.
  const isRefused = ([r, c, record]: Write) => book.guard?.(sheet, r, c, sheet.cell(r, c), record) === false
  if (planned.length && planned.every(isRefused)) throw new Error(tr('ورقة محمية'))
  const by = tail ? tail.to.top - tail.from.top : 0
  const moveTail = () => !!moveBlock(book, sheet, calc, tail!.from, tail!.to)
  // Out of the way of a longer load, and after a shorter one has left its rows.
  if (by > 0 && !moveTail()) throw new Error(tr('ورقة محمية'))
  const writes = withTotals(book, output, by > 0 ? writesOf(output) : planned)
  for (const [r, c, record] of writes) book.setCell(sheet, r, c, record)
  followPlaces(output)
  if (by < 0 && !moveTail()) output.tail = { from: tail!.from, to: tail!.from }
  const isTableChanged = fitTable(book, output)
  return isTableChanged || writes.length > 0
}
