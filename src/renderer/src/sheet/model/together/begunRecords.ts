// Begun records: two who begin a record in the same free row, neither having heard of the other, have one each. Cell by cell they
// could not be told apart for long. So the first word in a free row takes its turn at the server, as a moved row does: whoever
// comes second has both copies whole, and his record gets a row of its own before anything of it goes out. Nobody else ever sees
// the two in one row.

import * as Y from 'yjs'
import { key, unkey } from '../address'
import { isTotal } from '../lists/sums'
import { isOutput } from '../outputs'
import { shiftLines } from '../positions'
import { type CellKey, type CellRecord, MAX_COLS } from '../records'
import { isFilled } from '../regions'
import type { Sheet, Workbook } from '../workbook'
import { type Birth, Births, beforeCuts, nameOf } from './births'
import { type Contested, isBegunTwice } from './contested'
import { lineageOf } from './copies'
import { listFinder, newRows } from './listRows'
import { MERGE, movingOthers } from './moves'
import { isOwnContent } from './replaced'
import { Returned } from './returned'

type IsNew = (id: Y.ID) => boolean

const isCells = (type: unknown): type is Y.Map<CellRecord> =>
  type instanceof Y.Map && type._item?.parentSub === 'cells'

const isFilledIn = ({ content }: Y.Item): boolean =>
  content instanceof Y.ContentAny && isFilled(content.arr.at(-1) ?? undefined)

/** Whether nothing stands right beside a cell but what is new: then it is the first one of a record. */
function isFirst(cells: Y.Map<CellRecord>, k: CellKey, isNew: IsNew): boolean {
  const [r, c] = unkey(k)
  return [c - 1, c + 1].every(col => {
    const beside = cells._map.get(key(r, col))
    return !beside || beside.deleted || isNew(beside.id) || !isFilledIn(beside)
  })
}

/** Tells of the first cells of records that a change has filled or emptied. To be called in `afterTransaction`. */
function hasChangedFirst(change: Y.Transaction, isFilling: boolean): boolean {
  const { beforeState, deleteSet } = change
  const isNew: IsNew = ({ client, clock }) => clock >= (beforeState.get(client) ?? 0)
  for (const [cells, keys] of change.changed as ReadonlyMap<unknown, ReadonlySet<string | null>>) {
    if (!isCells(cells)) continue
    for (const k of keys) {
      const now = cells._map.get(k!)!
      let before: Y.Item | null = now
      while (before && isNew(before.id)) before = before.left
      const wasFilled = !!before && Y.isDeleted(deleteSet, before.lastId) && isFilledIn(before)
      const isFilled = !now.deleted && isFilledIn(now)
      if (isFilled === isFilling && wasFilled !== isFilling && isFirst(cells, k!, isNew)) return true
    }
  }
  return false
}

const beginning = new WeakSet<Y.Transaction>()

/** To be called in `afterTransaction`: later the document has forgotten what the change replaced. */
export function noteBegun(change: Y.Transaction): void {
  if (hasChangedFirst(change, true)) beginning.add(change)
}

/** Whether a change of this device has begun a record. */
export const beginsRecord = (change: Y.Transaction): boolean => beginning.has(change)

/** Whether a change has emptied the first cell of a record. To be asked in `afterTransaction`. */
export const hasFreedRow = (change: Y.Transaction): boolean => hasChangedFirst(change, false)

/** Whether this device has begun records of which the server has yet to hear. */
export function hasBegunRecords({ store }: Y.Doc, stateVector: Uint8Array): boolean {
  const had = Y.decodeStateVector(stateVector)
  const isUnsent: IsNew = ({ client, clock }) => clock >= (had.get(client) ?? 0)
  for (const [client, items] of store.clients) {
    const known = had.get(client) ?? 0
    if (known >= Y.getState(store, client)) continue
    for (let i = Y.findIndexSS(items, known); i < items.length; i++) {
      const item = items[i]
      if (!(item instanceof Y.Item) || item.deleted || !isCells(item.parent)) continue
      if (isFilledIn(item) && isFirst(item.parent, item.parentSub!, isUnsent)) return true
    }
  }
  return false
}

/**
 * Tells whether the same word, written on two devices, is one cell: both have brought it back, moved it there or given it another
 * look, or each device has worked it out by itself. Otherwise it stands in two records.
 */
export function oneCellTest(book: Workbook, sheet: Sheet): (k: CellKey, one: Birth, other: Birth) => boolean {
  const { ydoc } = book
  const births = new Births(ydoc, sheet.id)
  const returned = new Returned(ydoc, sheet.id)
  const former = beforeCuts(ydoc, sheet.id)
  const seen = ({ client, clock }: Birth) =>
    [...lineageOf(ydoc, births, Y.createID(client, clock))].map(birth =>
      nameOf(returned.known(former(birth), () => false)),
    )
  return (k, one, other) => {
    const known = new Set(seen(one))
    return seen(other).some(name => known.has(name)) || isOutput(book, sheet, k)
  }
}

/** Whether this device and others have begun records in one row, out of the cells that both changed. */
export function haveBothBegun(
  book: Workbook,
  sheet: Sheet,
  change: Y.Transaction,
  contested: ReadonlyMap<CellKey, Contested>,
): boolean {
  const both = [...contested].filter(([, each]) => each.isToSettle && isBegunTwice(each))
  if (!both.length) return false
  const births = new Births(book.ydoc, sheet.id, change)
  const isOne = oneCellTest(book, sheet)
  return both.some(([k, { mine, theirs, own, born }]) => {
    const { client, clock } = births.find(own)
    return isOwnContent(mine, theirs!) || !isOne(k, { client, clock }, born)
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

/** Others have begun records in a list where words of this device are to come back: these get rows of their own. */
export function giveRows(
  book: Workbook,
  sheet: Sheet,
  words: readonly (readonly [CellKey, CellRecord])[],
): void {
  const isTaken = ([k, word]: (typeof words)[number]) => {
    const now = sheet.cells.get(k)
    return !!now && isFilled(now) && isOwnContent(word, now)
  }
  const taken = new Map(words.filter(isTaken).map(([k]) => [unkey(k)[0], k]))
  for (const [r, k] of [...taken].sort(([a], [b]) => b - a)) {
    const list = listFinder(sheet)(k)
    if (!list) continue
    const row = newRows(sheet, r, 1, list)
    movingOthers(book.ydoc, { ...row, at: r + 1 }, MERGE, () => shiftLines(book, sheet, row))
  }
}
