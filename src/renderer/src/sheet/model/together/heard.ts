// Heard: a device that joins puts what it had not sent yet together with all that it hears of then, and tells what that was. So the
// others know which of their words it had in hand, and which it wrote over without having heard of them, however late that comes.

import * as Y from 'yjs'
import { deliveryOf, unsentTest } from '../../../../../common/sync/delivery'
import type { Arrival } from './arrival'
import type { Birth } from './births'
import { MERGE } from './moves'

/** Writes of one client, from the first up to the last. */
type Run = [client: number, from: number, to: number]

/** Each entry concerns the change alone that it comes with: a few windows that join at the same time are enough. */
const MOST_WINDOWS = 20

/** By the client of the window whose writes were put together with them. Earlier versions kept one entry for all. */
const heardIn = (doc: Y.Doc): Y.Map<Run[]> => doc.getMap('heard')

/** To be called when others' changes have come in. */
export function tellHeard(change: Y.Transaction): void {
  const { doc, beforeState, afterState } = change
  const delivery = deliveryOf(change)
  if (!delivery?.stateVector) return
  const isUnsent = unsentTest(delivery)
  // Some may have been written before the program was started again.
  const joining = [...beforeState].flatMap(([client, clock]) =>
    clock > 0 && isUnsent(Y.createID(client, clock - 1)) ? client : [],
  )
  if (!joining.length) return
  const news = [...afterState].flatMap(([client, to]): Run[] => {
    const from = beforeState.get(client) ?? 0
    return from < to ? [[client, from, to]] : []
  })
  if (!news.length) return
  doc.transact(() => {
    const heard = heardIn(doc)
    const names = [...new Set([...joining, doc.clientID])].map(String)
    for (const name of names) heard.set(name, news)
    const others = [...heard.keys()].filter(name => !names.includes(name))
    for (const name of others.slice(0, Math.max(0, heard.size - MOST_WINDOWS))) heard.delete(name)
  }, MERGE)
}

/** Tells whether the window that made one of the arriving writes had an earlier one in hand when it joined. */
export function heardTest(arrival: Arrival): (earlier: Birth, write: Birth) => boolean {
  const heard = heardIn(arrival.change.doc)._map
  return ({ client, clock }, write) => {
    const last = arrival.newest(heard.get(String(write.client)))
    const runs = arrival.content<Run[]>(last) ?? []
    return runs.some(([by, from, to]) => by === client && clock >= from && clock < to)
  }
}

/** Tells whether a write was made before its window had heard of another one, as far as that told so when it joined. */
export function unheardTest(doc: Y.Doc): (earlier: Birth, write: Birth) => boolean {
  const heard = heardIn(doc)._map
  return ({ client, clock }, write) => {
    for (let at = heard.get(String(write.client)) ?? null; at; at = at.left) {
      const runs = at.content instanceof Y.ContentAny ? (at.content.arr.at(-1) as Run[]) : []
      const isBefore = at.id.client !== write.client || at.id.clock > write.clock
      if (isBefore && runs.some(([by, from, to]) => by === client && clock >= from && clock < to)) return true
    }
    return false
  }
}
