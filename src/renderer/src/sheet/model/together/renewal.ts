// Renewal: a step that moves cells may put all of its sheet's into a new map.
//
// Yjs keeps an entry for every cell that was ever written, for as long as their map lives. With the old map goes all that
// had gathered in it, so that a workbook can be sorted as often as anyone likes.
//
// The new map is made before the step: of a million cells that takes seconds, which pass bit by bit and can be given up.

import * as Y from 'yjs'
import { PreparedMap } from '../../../lib/yjs'
import { unkey } from '../address'
import { cellIndex } from '../cellIndex'
import { CellSet } from '../cellSet'
import type { CellKey, CellRecord } from '../records'
import { finish, part, STEP, type Steps } from '../slices'
import type { MovedCells, Sheet, Workbook } from '../workbook'
import { type Birth, BirthList, Births, forgetBirths, noteFallen } from './births'
import { fallenOf } from './lineage'
import { movesOf, ownClock } from './moves'
import { ReturnedList } from './returned'

/** How many replaced entries a sheet may keep, by how many cells stand in it. */
export const mostReplaced = (standing: number): number => Math.max(20_000, standing / 5)

export type Cells = Y.Map<CellRecord>

/** The record that an entry of a cell holds. */
export const recordIn = ({ content }: Y.Item): CellRecord => (content as Y.ContentAny).arr.at(-1)

/** What a step did to the cells of a sheet beyond moving them, noted where it put them into a new map. */
export interface Renewed {
  /** Their map before. */
  old: Cells
  /** Places of before, for what has one, and of now. */
  written: { from: CellKey | null; to: CellKey; before: CellRecord | null; after: CellRecord }[]
  /** Cells that are gone, by their places of before. */
  gone: [CellKey, CellRecord][]
}

/** By transaction, or the old cells would stay in memory. */
const renewedIn = new WeakMap<Y.Transaction, Map<Cells, Renewed>>()

/** What a transaction noted of cells that it put into this map; null where it had written cells before that. */
export const renewedBy = (change: Y.Transaction, cells: Cells): Renewed | null =>
  renewedIn.get(change)?.get(cells) ?? null

/** Cells of a sheet that change places, worked out as far as can be before they are written. */
export interface PlannedMove extends Renewed {
  births: BirthList
  returned: ReturnedList
  fallen: Birth[]
  /** Where all cells come into a new map. */
  next: PreparedMap<CellRecord> | null
}

export function* planMove(
  { sheet, keys, records, from, items, returned: back }: MovedCells,
  most = mostReplaced,
): Steps<PlannedMove> {
  const { cells } = sheet
  const ydoc = cells.doc!
  const born = new Births(ydoc, sheet.id)
  const standing: Y.Item[] = []
  let replaced = 0
  for (const last of cells._map.values()) {
    if (last.deleted) replaced++
    else if (standing.push(last) % STEP === 0) yield
    for (let item = last.left; item; item = item.left) replaced++
  }
  const fallen = replaced ? fallenOf(cells, born, movesOf(ydoc, sheet.id)) : []
  const isRenewed = replaced + keys.length > most(standing.length)
  const next = isRenewed ? new PreparedMap<CellRecord>(ydoc) : null
  const index = next && cellIndex.prepare(next.map, ydoc)
  const put = (k: CellKey, record: CellRecord, source: Y.Item | undefined) => {
    next!.add(k, record, source)
    index!.put(k, record)
  }

  const plan: PlannedMove = {
    ...{ old: cells, next, births: new BirthList(), returned: new ReturnedList() },
    ...{ fallen, written: [], gone: [] },
  }
  const { births, returned, written } = plan
  const emptied = new CellSet()
  const moved = new CellSet()
  const count = keys.length + (next ? standing.length : 0)
  for (let i = 0; i < keys.length; i++) {
    if (i % STEP === STEP - 1) yield i / count
    const after = records[i]
    if (!after) {
      emptied.add(keys[i])
      continue
    }
    const source = items ? items[i] : cells._map.get(from[i])
    if (source) {
      births.add(born.find(source.lastId))
      moved.add(from[i])
    } else {
      const birth = back?.births.get(keys[i])
      if (birth) returned.add(births.length, birth)
      births.addBack()
    }
    const before = source && !source.deleted ? recordIn(source) : null
    if (before !== after) written.push({ from: source ? from[i] : null, to: keys[i], before, after })
    if (next) put(keys[i], after, source)
  }
  if (!next) return plan
  for (const [i, item] of standing.entries()) {
    if (i % STEP === STEP - 1) yield (keys.length + i) / count
    const k = item.parentSub!
    // The index tells it ten times as fast as the map.
    if (index!.at(...unkey(k)) || emptied.has(k)) {
      if (!moved.has(k)) plan.gone.push([k, recordIn(item)])
      continue
    }
    put(k, recordIn(item), item)
    births.add(born.find(item.lastId))
  }
  return plan
}

/** The reading half of a step that moves cells, and behind it all that can be made ready of the writing. */
export function* readied<T>(
  book: Workbook,
  steps: Steps<T>,
  movedIn: (read: T) => MovedCells | null | undefined,
): Steps<T> {
  const read = yield* part(steps, 0, 0.5)
  const moved = movedIn(read)
  if (moved) moved.plan = yield* part(planMove(moved, book.mostReplaced), 0.5, 1)
  return read
}

/** Writes cells that have changed places. One without a place of before was brought back by undo. */
export function putMoved(writes: MovedCells, most = mostReplaced): void {
  const { sheet, keys, records, plan: ready } = writes
  const { cells } = sheet
  const ydoc = cells.doc!
  const change = ydoc._transaction!
  const isFirst = !change.changed.has(cells as never) && !isMadeIn(change, cells)
  const plan = isFirst && ready?.old === cells ? ready : finish(planMove(writes, most))
  const { births, returned, fallen, next, written, gone } = plan
  const start = ownClock(ydoc) + (next ? 1 : 0)
  if (next) {
    noteFallen(ydoc, fallen)
    next.placeIn(sheet.map, 'cells')
    forgetBirths(ydoc, sheet.id)
    if (isFirst) {
      const noted = renewedIn.get(change) ?? new Map<Cells, Renewed>()
      renewedIn.set(change, noted.set(sheet.cells, { old: cells, written, gone }))
    }
  } else {
    keys.forEach((k, i) => {
      const record = records[i]
      if (record) cells.set(k, record)
      else if (cells.has(k)) cells.delete(k)
    })
  }
  births.write(ydoc, sheet.id, start)
  if (writes.returned) returned.write(ydoc, sheet.id, start, writes.returned.told)
}

const isMadeIn = ({ beforeState }: Y.Transaction, { _item: item }: Cells): boolean =>
  !!item && item.id.clock >= (beforeState.get(item.id.client) ?? 0)

/** The map of cells that a change from elsewhere has replaced by another; null when it replaced none. */
export function replacedCells({ map }: Sheet, { beforeState }: Y.Transaction): Cells | null {
  const isNew = ({ id }: Y.Item) => id.clock >= (beforeState.get(id.client) ?? 0)
  const last = map._map.get('cells')
  if (!last || !isNew(last)) return null
  let item = last.left
  while (item && isNew(item)) item = item.left
  return item?.content instanceof Y.ContentType ? (item.content.type as Cells) : null
}
