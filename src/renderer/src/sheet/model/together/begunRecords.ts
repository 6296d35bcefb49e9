// Begun records: two who begin a record in the same free row, neither having heard of the other, have one each. Cell by cell they
// could not be told apart for long. So the first word in a free row takes its turn at the server, as a moved row does: whoever
// comes second has both copies whole, and his record gets a row of its own before anything of it goes out. Nobody else ever sees
// the two in one row.

import * as Y from 'yjs'
import { deletedThere, deliveryOf, unsentTest } from '../../../../../common/sync/delivery'
import { key, unkey } from '../address'
import { isTotal } from '../lists/sums'
import { isOutput } from '../outputs'
import { shiftMerged } from '../positions'
import { type CellKey, type CellRange, type CellRecord, MAX_COLS } from '../records'
import { moveFormula, withOtherRow } from '../references'
import { filledIn, isFilled, type StoredCell } from '../regions'
import { changedIn, type MapWrites, type Write } from '../undo/edits'
import type { Sheet, Workbook } from '../workbook'
import { Arrival } from './arrival'
import { type Birth, Births } from './births'
import type { Columns } from './lines'
import { isListed, isOfColumn, listFinder, NEAR, newRows, recordIn } from './listRows'
import { MERGE, movingOthers, type ShiftMove } from './moves'
import { isOwnContent, replacedBy } from './replaced'
import { wordNames } from './returned'
import { toldRecordTest } from './toldRecords'

type IsNew = (id: Y.ID) => boolean

const isCells = (type: unknown): type is Y.Map<CellRecord> =>
  type instanceof Y.Map && type._item?.parentSub === 'cells'

const isFilledIn = ({ content }: Y.Item): boolean =>
  content instanceof Y.ContentAny && isFilled(content.arr.at(-1) ?? undefined)

const isFormula = ({ content }: Y.Item): boolean =>
  content instanceof Y.ContentAny && !!(content.arr.at(-1) as CellRecord | null)?.f

/** Whether nothing stands right beside a cell but what is new, or works itself out: then it may be the first one of a record. */
function isFirst(cells: Y.Map<CellRecord>, k: CellKey, isNew: IsNew): boolean {
  const [r, c] = unkey(k)
  return [c - 1, c + 1].every(col => {
    const beside = cells._map.get(key(r, col))
    return !beside || beside.deleted || isNew(beside.id) || !isFilledIn(beside) || isFormula(beside)
  })
}

/** Whether a change has filled the first cell of a record. To be asked in `afterTransaction`. */
function hasFilledFirst({ beforeState, changed, deleteSet }: Y.Transaction): boolean {
  const isNew: IsNew = ({ client, clock }) => clock >= (beforeState.get(client) ?? 0)
  for (const [cells, keys] of changed as ReadonlyMap<unknown, ReadonlySet<string | null>>) {
    if (!isCells(cells)) continue
    for (const k of keys) {
      const now = cells._map.get(k!)!
      if (now.deleted || !isFilledIn(now)) continue
      let before: Y.Item | null = now
      while (before && isNew(before.id)) before = before.left
      const wasFilled = !!before && Y.isDeleted(deleteSet, before.lastId) && isFilledIn(before)
      if (!wasFilled && isFirst(cells, k!, isNew)) return true
    }
  }
  return false
}

const beginning = new WeakSet<Y.Transaction>()

/** To be called in `afterTransaction`: later the document has forgotten what the change replaced. */
export function noteBegun(change: Y.Transaction): void {
  if (hasFilledFirst(change)) beginning.add(change)
}

/** Whether a change of this device has begun a record. */
export const beginsRecord = (change: Y.Transaction): boolean => beginning.has(change)

/** Entries of cells of which the server has yet to hear. */
function* unsentEntries({ store }: Y.Doc, stateVector: Uint8Array): Generator<Y.Item> {
  const had = Y.decodeStateVector(stateVector)
  for (const [client, items] of store.clients) {
    const known = had.get(client) ?? 0
    if (known >= Y.getState(store, client)) continue
    for (let i = Y.findIndexSS(items, known); i < items.length; i++) {
      const item = items[i]
      if (item instanceof Y.Item && isCells(item.parent)) yield item
    }
  }
}

/** Whether this device has begun records of which the server has yet to hear. */
export function hasBegunRecords(doc: Y.Doc, stateVector: Uint8Array): boolean {
  const isUnsent = unsentTest({ updates: [], stateVector })
  for (const item of unsentEntries(doc, stateVector)) {
    // One that was taken back still holds its place: the next word there could give way to it.
    const isWord = item.deleted || isFilledIn(item)
    if (isWord && isFirst(item.parent as Y.Map<CellRecord>, item.parentSub!, isUnsent)) return true
  }
  return false
}

/**
 * Tells whether the same word, written on two devices, is one cell: both have brought it back, moved it there or given it another
 * look, or each device has worked it out by itself. Otherwise it stands in two records.
 */
export function oneCellTest(book: Workbook, sheet: Sheet): (k: CellKey, one: Birth, other: Birth) => boolean {
  const wordOf = wordNames(book.ydoc, sheet.id)
  return (k, one, other) => wordOf(one) === wordOf(other) || isOutput(book, sheet, k)
}

/**
 * Whether this device and others have written words in one row of which both may have begun a record: nothing stands there that
 * both have known but formulas. To be asked when a device has joined, and nothing was moved.
 */
export function mayHaveBegunBoth(book: Workbook, sheet: Sheet, change: Y.Transaction): boolean {
  const { doc } = change
  const { cells } = sheet
  const delivery = deliveryOf(change)!
  const isUnsent = unsentTest(delivery)
  const arrival = new Arrival(change)
  const own = new Set<number>()
  for (const item of unsentEntries(doc, delivery.stateVector!))
    if (item.parent === cells && !arrival.isNew(item.id) && isFilledIn(item))
      own.add(unkey(item.parentSub!)[0])
  if (!own.size) return false
  const listAt = listFinder(sheet)
  const isKnown = (k: CellKey) => {
    const here = arrival.before(cells._map.get(k))
    if (!here || !isFilledIn(here)) return false
    const replaced = isUnsent(here.lastId) && replacedBy(doc, here.lastId, null, id => !isUnsent(id))
    if (!replaced && isUnsent(here.lastId)) return false
    const record = replaced ? replaced.before : arrival.content<CellRecord>(here)
    return !!record && isFilled(record) && !isOfColumn(book, sheet, [...unkey(k), record])
  }
  return changedIn(change, cells).some(k => {
    const [r, c] = unkey(k)
    const theirs = own.has(r) && arrival.newest(cells._map.get(k))
    if (!theirs || !isFilledIn(theirs) || deletedThere(delivery)(theirs.lastId)) return false
    const { left, right } = listAt(k) ?? { left: c, right: c }
    for (let col = left; col <= right; col++) if (isKnown(key(r, col))) return false
    return true
  })
}

/** Whether a formula sums up rows above the row `top`: it belongs under records that others have begun there. */
export function isTotalAbove(
  book: Workbook,
  sheet: Sheet,
  top: number,
  k: CellKey,
  { f }: CellRecord,
): boolean {
  const above = { top: 0, left: 0, bottom: top - 1, right: MAX_COLS - 1 }
  return !!f && isTotal(book, sheet, above, ...unkey(k), f)
}

const isEmptied = ({ from, before, after }: Write): boolean =>
  from !== null && isFilled(before as CellRecord) && !isFilled(after as CellRecord)

const rowOf = (r: number): CellRange => ({ top: r, bottom: r, left: 0, right: MAX_COLS - 1 })

/** Notes of the cells that an edit has just emptied in which rows nothing of their record is left: those are free for others. */
export function withFreed(book: Workbook, maps: readonly MapWrites[]): readonly MapWrites[] {
  return maps.map(each => {
    const { path, writes } = each
    const sheet = path[1] === 'cells' && book.sheet(path[0])
    const emptied = sheet ? writes.filter(isEmptied).map(({ from }) => from!) : []
    if (!sheet || !emptied.length) return each
    // The rows near a record show most of what is left of it; only where they show nothing is the whole list crossed.
    const lists = [listFinder(sheet, emptied, NEAR), listFinder(sheet, emptied)]
    const freed = new Set<CellKey>()
    /** Whether one of the cells that stand in its row is of the same record. */
    const isLeft = (k: CellKey, cells: readonly StoredCell[]) =>
      cells.length > 0 &&
      lists.some(listAt => {
        const list = listAt(k)
        return cells.some(([, c]) => isListed(list, c))
      })
    for (const [r, keys] of byRow(emptied)) {
      const filled = filledIn(sheet, rowOf(r))
      // Reading formulas takes long: a typed word mostly tells enough.
      const typed = filled.filter(([, , { f }]) => !f)
      let labels: StoredCell[] | undefined
      for (const k of keys) {
        if (isLeft(k, typed)) continue
        labels ??= filled.filter(cell => cell[2].f && !isOfColumn(book, sheet, cell))
        if (!isLeft(k, labels)) freed.add(k)
      }
    }
    const isFreed = (write: Write) => isEmptied(write) && freed.has(write.from!)
    return { path, writes: writes.map(write => (isFreed(write) ? { ...write, isFreed: true } : write)) }
  })
}

/** Cells by their rows, from above to below. */
function byRow(keys: readonly CellKey[]): [r: number, keys: CellKey[]][] {
  const rows = new Map<number, CellKey[]>()
  for (const k of keys) {
    const [r] = unkey(k)
    const row = rows.get(r)
    if (row) row.push(k)
    else rows.set(r, [k])
  }
  return [...rows].sort(([a], [b]) => a - b)
}

/** Others have begun records in rows that a step had freed, and its words are to come back: these get rows of their own. */
export function giveRows(book: Workbook, sheet: Sheet, writes: readonly Write[]): void {
  const births = new Births(book.ydoc, sheet.id)
  const isOne = oneCellTest(book, sheet)
  const isOfRecord = toldRecordTest(book.ydoc, sheet)
  const freed = new Map(
    writes.flatMap(write => (write.isFreed && write.from !== null ? [[write.from, write] as const] : [])),
  )
  const listAt = listFinder(sheet, [...freed.keys()])
  const isTaken = (k: CellKey, record: readonly Birth[]) => {
    const { before, born } = freed.get(k)!
    const word = before as CellRecord
    const now = sheet.cells.get(k)
    if (!now || !isFilled(now)) return false
    const { client, clock } = births.find(sheet.cells._map.get(k)!.lastId)
    if (isOfRecord({ client, clock }, record)) return false
    if (isOwnContent(word, now)) return true
    // With another look it is the same word: somebody had coloured it without having heard that it was gone.
    return !!born && !isOne(k, born, { client, clock })
  }
  /** Others have typed the whole record anew, and nothing else. One word may also begin another record. */
  const isBack = (r: number, keys: readonly CellKey[]) => {
    const list = listAt(keys[0])
    const isSame = (k: CellKey) => {
      const now = sheet.cells.get(k)
      return !!now && !isOwnContent(freed.get(k)!.before as CellRecord, now)
    }
    return (
      (keys.length > 1 || list?.left === list?.right) &&
      keys.every(isSame) &&
      recordIn(book, sheet, r, list).every(([, c]) => freed.has(key(r, c)))
    )
  }
  // What stood together comes back together, and the others' records stay so as well.
  const runs: { last: number; top: number; bottom: number; list: Columns | null }[] = []
  for (const [r, keys] of byRow([...freed.keys()])) {
    const record = keys.flatMap(k => freed.get(k)!.born ?? [])
    const k = keys.find(k => isTaken(k, record))
    const isOthers = k !== undefined && !isBack(r, keys)
    const run = runs.at(-1)
    const goesOn = run?.last === r - 1
    if (goesOn) run.last = r
    if (isOthers && goesOn) run.bottom = r
    else if (isOthers) runs.push({ last: r, top: r, bottom: r, list: listAt(k) })
  }
  for (const { top, bottom, list } of runs.toReversed()) {
    const rows = newRows(sheet, top, bottom - top + 1, list)
    const formulas = formulasOfRows(book, sheet, rows, list)
    movingOthers(book.ydoc, { ...rows, at: bottom + 1 }, MERGE, () => {
      if (!shiftMerged(book, sheet, rows)) return
      // The step goes on from the looks that it had left there, and from the formulas of the columns.
      for (const [k, { after }] of freed) {
        const [r] = unkey(k)
        if (after && r >= top && r <= bottom) sheet.cells.set(k, after as CellRecord)
      }
      continueFormulas(
        sheet,
        rows,
        formulas.filter(k => !freed.has(k)),
      )
    })
  }
}

/** Cells with formulas of their columns where rows are to come in: these get them, too. */
export const formulasOfRows = (
  book: Workbook,
  sheet: Sheet,
  { at, count }: ShiftMove,
  list: Columns | null,
): CellKey[] =>
  filledIn(sheet, { ...rowOf(at), ...list, top: at, bottom: at + count - 1 }).flatMap(cell =>
    isOfColumn(book, sheet, cell) ? [key(cell[0], cell[1])] : [],
  )

/** To be called when the rows have come in. */
export function continueFormulas(sheet: Sheet, { at, count }: ShiftMove, formulas: readonly CellKey[]): void {
  for (const k of formulas) continueFormula(sheet, ...unkey(k), at, count)
}

/** `count` rows came in at `top`, and a formula of the column stands below them now: the new row `r` has it, too. */
function continueFormula(sheet: Sheet, r: number, c: number, top: number, count: number): void {
  const { f, ...cell } = sheet.cell(r + count, c)!
  // A balance goes on from the new rows.
  const next = r === top ? withOtherRow(f!, sheet.name, top - 1, top + count - 1) : f!
  if (next !== f) sheet.cells.set(key(r + count, c), { ...cell, f: next })
  sheet.cells.set(key(r, c), { ...(cell.s && { s: cell.s }), f: moveFormula(next, -count, 0) })
}
