// Renewal: a step that moves cells may put all of its sheet's into a new map.
//
// Yjs keeps an entry for every cell that was ever written, for as long as their map lives. With the old map goes all that
// had gathered in it, so that a workbook can be sorted as often as anyone likes.

import * as Y from 'yjs'
import type { CellKey, CellRecord } from '../records'
import type { CellWrites, Sheet } from '../workbook'
import { BirthList, Births, forgetBirths, noteFallen } from './births'
import { ownClock } from './moves'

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
  /** The clock at which that was done. */
  end: number
}

/** By transaction, or the old cells would stay in memory. */
const renewedIn = new WeakMap<Y.Transaction, Map<Cells, Renewed>>()

/** What a transaction noted of cells that it put into this map; null where it had written cells before that. */
export const renewedBy = (change: Y.Transaction, cells: Cells): Renewed | null =>
  renewedIn.get(change)?.get(cells) ?? null

/** Writes cells that have changed places. One without a place of before was brought back by undo. */
export function putMoved({ sheet, keys, records, from }: Required<CellWrites>, most = mostReplaced): void {
  const { cells } = sheet
  const ydoc = cells.doc!
  const born = new Births(ydoc, sheet.id)
  const standing: Y.Item[] = []
  let replaced = keys.length
  for (const last of cells._map.values()) {
    if (last.deleted) replaced++
    else standing.push(last)
    for (let item = last.left; item; item = item.left) replaced++
  }
  const isRenewed = replaced > most(standing.length)

  const births = new BirthList()
  const start = ownClock(ydoc) + (isRenewed ? 1 : 0)
  const written: Renewed['written'] = []
  let left = 0
  for (let i = 0; i < keys.length; i++) {
    const after = records[i]
    if (!after) continue
    const source = cells._map.get(from[i])
    if (source) births.add(born.find(source.lastId))
    else births.add({ client: ydoc.clientID, clock: start + births.length, isBack: true })
    const before = source && !source.deleted ? recordIn(source) : null
    if (before) left++
    if (before !== after) written.push({ from: source ? from[i] : null, to: keys[i], before, after })
  }

  if (isRenewed) {
    const change = ydoc._transaction!
    const isFirst = !change.changed.has(cells as never) && !isMadeIn(change, cells)
    left += renew({ sheet, keys, records }, standing, born, births)
    if (isFirst) {
      const gone = left < standing.length ? goneOf(standing, keys, records, from) : []
      const noted = renewedIn.get(change) ?? new Map<Cells, Renewed>()
      renewedIn.set(change, noted.set(sheet.cells, { old: cells, written, gone, end: ownClock(ydoc) }))
    }
  } else {
    keys.forEach((k, i) => {
      const record = records[i]
      if (record) cells.set(k, record)
      else if (cells.has(k)) cells.delete(k)
    })
  }
  births.write(ydoc, sheet.id, start)
}

const isMadeIn = ({ beforeState }: Y.Transaction, { _item: item }: Cells): boolean =>
  !!item && item.id.clock >= (beforeState.get(item.id.client) ?? 0)

/** The cells that stood where others stand now, or none, and went nowhere. */
function goneOf(
  standing: readonly Y.Item[],
  keys: readonly CellKey[],
  records: readonly (CellRecord | null)[],
  from: readonly CellKey[],
): [CellKey, CellRecord][] {
  const written = new Set(keys)
  const moved = new Set(from.filter((_, i) => records[i]))
  return standing.flatMap((item): [CellKey, CellRecord][] => {
    const k = item.parentSub!
    return written.has(k) && !moved.has(k) ? [[k, recordIn(item)]] : []
  })
}

/** The map of cells that a change from elsewhere has replaced by another; null when it replaced none. */
export function replacedCells({ map }: Sheet, { beforeState }: Y.Transaction): Cells | null {
  const isNew = ({ id }: Y.Item) => id.clock >= (beforeState.get(id.client) ?? 0)
  const last = map._map.get('cells')
  if (!last || !isNew(last)) return null
  let item = last.left
  while (item && isNew(item)) item = item.left
  return item?.content instanceof Y.ContentType ? (item.content.type as Cells) : null
}

/** Answers how many cells stayed in their places. */
function renew(
  { sheet, keys, records }: CellWrites,
  standing: readonly Y.Item[],
  born: Births,
  births: BirthList,
): number {
  let count = 0
  noteFallen(sheet.cells.doc!, sheet.cells, born)
  const cells = sheet.map.set('cells', new Y.Map<CellRecord>())
  const emptied = new Set<CellKey>()
  keys.forEach((k, i) => {
    const record = records[i]
    if (record) cells.set(k, record)
    else emptied.add(k)
  })
  for (const item of standing) {
    const k = item.parentSub!
    if (cells._map.has(k) || emptied.has(k)) continue
    cells.set(k, recordIn(item))
    births.add(born.find(item.lastId))
    count++
  }
  forgetBirths(cells.doc!, sheet.id)
  return count
}
