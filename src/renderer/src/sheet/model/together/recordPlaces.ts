// Record places: where the records of one copy of a sheet stand in the other. Their cells tell it by their births, whatever
// moves lie between.

import { unkey } from '../address'
import type { CellKey } from '../records'
import type { Birth } from './births'

type Cells = ReadonlyMap<CellKey, Birth>

/** By the record of a cell in the one copy: a cell of it in the row of the other that holds most of them. */
export function recordPlaces(from: Iterable<readonly [string, Birth]>, to: Cells): Map<string, CellKey> {
  const places = new Map<number, Map<number, CellKey>>()
  for (const [k, { client, clock }] of to) {
    const keys = places.get(client) ?? new Map<number, CellKey>()
    places.set(client, keys.set(clock, k))
  }
  const rows = new Map<string, Map<number, CellKey[]>>()
  for (const [name, { client, clock }] of from) {
    const place = places.get(client)?.get(clock)
    if (place === undefined) continue
    const [r] = unkey(place)
    const record = rows.get(name) ?? new Map<number, CellKey[]>()
    rows.set(name, record)
    const cells = record.get(r)
    if (cells) cells.push(place)
    else record.set(r, [place])
  }
  return new Map(
    [...rows].map(([name, record]) => {
      const [most] = [...record.values()].sort((a, b) => b.length - a.length)
      return [name, most[0]]
    }),
  )
}
