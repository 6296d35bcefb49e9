// Record places: where the records of one map of cells stand in the map that took its place. Their cells tell it by their
// births, whatever moves lie between.

import { unkey } from '../address'
import type { CellKey } from '../records'
import type { Birth, Births } from './births'
import type { Cells } from './renewal'

export interface RecordPlaces {
  /** The row in the old map where a cell stood. */
  rowOf(write: Birth): number | undefined
  /** By the row in the old map: the one that holds most cells of the record now. */
  rows: ReadonlyMap<number, number>
}

/** `standing` has the cells of the old map by their births. */
export function recordPlaces(
  standing: Iterable<readonly [CellKey, Birth]>,
  now: Cells,
  births: Births,
): RecordPlaces {
  const byClient = new Map<number, Map<number, number>>()
  for (const [k, { client, clock }] of standing) {
    const rows = byClient.get(client) ?? new Map<number, number>()
    byClient.set(client, rows.set(clock, unkey(k)[0]))
  }
  const rowOf = ({ client, clock }: Birth) => byClient.get(client)?.get(clock)
  const cells = new Map<number, Map<number, number>>()
  for (const [k, item] of now._map) {
    const row = item.deleted ? undefined : rowOf(births.find(item.lastId))
    if (row === undefined) continue
    const [place] = unkey(k)
    const counts = cells.get(place) ?? new Map<number, number>()
    cells.set(place, counts.set(row, (counts.get(row) ?? 0) + 1))
  }
  const rows = new Map<number, number>()
  const most = new Map<number, number>()
  for (const [place, counts] of cells) {
    const [row, count] = [...counts].reduce((best, next) => (next[1] > best[1] ? next : best))
    if (count <= (most.get(row) ?? 0)) continue
    most.set(row, count)
    rows.set(row, place)
  }
  return { rowOf, rows }
}
