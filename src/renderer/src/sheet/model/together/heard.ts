// Heard: a device that joins puts what it had not sent yet together with all that it hears of then, and tells what that was. So the
// others know which of their words it had in hand, and which it wrote over without having heard of them, however late that comes.

import * as Y from 'yjs'
import { deliveryOf, unsentTest } from '../../../../../common/sync/delivery'
import type { Arrival } from './arrival'
import type { Birth } from './births'
import { MERGE } from './moves'

/** Writes of one client, from the first up to the last. */
type Run = [client: number, from: number, to: number]

/** It concerns the change alone that it comes with, so only the last one stands. */
const LAST = 'last'

const heardIn = (doc: Y.Doc): Y.Map<Run[]> => doc.getMap('heard')

/** To be called when others' changes have come in. */
export function tellHeard(change: Y.Transaction): void {
  const { doc, beforeState, afterState } = change
  const delivery = deliveryOf(change)
  if (!delivery?.stateVector) return
  const isUnsent = unsentTest(delivery)
  if (![...beforeState].some(([client, clock]) => clock > 0 && isUnsent(Y.createID(client, clock - 1))))
    return
  const news = [...afterState].flatMap(([client, to]): Run[] => {
    const from = beforeState.get(client) ?? 0
    return from < to ? [[client, from, to]] : []
  })
  if (news.length) doc.transact(() => heardIn(doc).set(LAST, news), MERGE)
}

/** Tells whether the device from which a change comes had a write in hand when it joined. */
export function heardTest(arrival: Arrival): (write: Birth) => boolean {
  const last = arrival.newest(heardIn(arrival.change.doc)._map.get(LAST))
  const runs = arrival.content<Run[]>(last) ?? []
  return ({ client, clock }) => runs.some(([by, from, to]) => by === client && clock >= from && clock < to)
}
