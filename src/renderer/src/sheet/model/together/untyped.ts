// Untyped formulas: a step also writes those that name what it has changed, as a sum of a list that gets a record. What they say is
// still what somebody had typed before.

import type * as Y from 'yjs'
import type { CellKey } from '../records'
import { ownClock } from './moves'
import type { Cells } from './renewal'

const UNTYPED = Symbol('untyped')

/** The clocks of this window's writes, each run from the first to before the last. */
type Runs = [from: number, to: number][]

/** Runs what rewrites formulas since something else has changed. */
export function writeUntyped(ydoc: Y.Doc, write: () => void): void {
  const from = ownClock(ydoc)
  write()
  const meta = ydoc._transaction?.meta
  if (!meta || ownClock(ydoc) === from) return
  const runs: Runs = meta.get(UNTYPED) ?? []
  meta.set(UNTYPED, [...runs, [from, ownClock(ydoc)]] satisfies Runs)
}

/** Whether all that a change has written in a cell is of that kind. To be called in `afterTransaction`. */
export function isUntypedIn(change: Y.Transaction, cells: Cells, k: CellKey): boolean {
  const runs: Runs = change.meta.get(UNTYPED) ?? []
  const { clientID } = change.doc
  const [start, end] = [change.beforeState, change.afterState].map(state => state.get(clientID) ?? 0)
  let isUntyped = runs.length > 0
  for (let item = cells._map.get(k) ?? null; item && isUntyped; item = item.left) {
    const { client, clock } = item.id
    if (client !== clientID || clock < start) break
    isUntyped = clock >= end || runs.some(([from, to]) => clock >= from && clock < to)
  }
  return isUntyped
}
