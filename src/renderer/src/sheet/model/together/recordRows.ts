// Record rows: where the records of one copy of a sheet stand in the other. Their cells tell it by their births, whatever
// moves lie between.

import { unkey } from '../address'
import type { CellKey } from '../records'
import type { Birth } from './births'

type Cells = ReadonlyMap<CellKey, Birth>

/** By the record of a cell in the one copy: the row in the other that holds most of its cells. */
export function recordRows<Name>(from: Iterable<readonly [Name, Birth]>, to: Cells): Map<Name, number> {
  const places = new Map<number, Map<number, number>>()
  for (const [k, { client, clock }] of to) {
    const rows = places.get(client) ?? new Map<number, number>()
    places.set(client, rows.set(clock, unkey(k)[0]))
  }
  const counts = new Map<Name, Map<number, number>>()
  for (const [name, { client, clock }] of from) {
    const place = places.get(client)?.get(clock)
    if (place === undefined) continue
    const count = counts.get(name) ?? new Map<number, number>()
    counts.set(name, count.set(place, (count.get(place) ?? 0) + 1))
  }
  const rows = new Map<Name, number>()
  for (const [name, count] of counts) {
    const [place] = [...count].reduce((best, next) => (next[1] > best[1] ? next : best))
    rows.set(name, place)
  }
  return rows
}
