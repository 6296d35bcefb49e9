// Whether a document has all that an update says.

import * as Y from 'yjs'
import { outlineOf } from './cutting'

/**
 * Where there is an outline, a client's end beyond the local state settles the answer before
 * anything is decoded, and then only the outline's deletes are. Without one the whole update is
 * decoded.
 */
export function isKnown({ store }: Y.Doc, update: Uint8Array): boolean {
  const outline = outlineOf(update)
  for (const [client, end] of outline?.ends ?? []) if (end > Y.getState(store, client)) return false
  const { structs, ds } = Y.decodeUpdate(outline?.deletes ?? update)
  // An entry at clock 5 of length 3 needs a state of at least 8.
  const isHere = ({ id, length }: Y.Item | Y.GC | Y.Skip) => id.clock + length <= Y.getState(store, id.client)
  return (
    structs.every(struct => struct instanceof Y.Skip || isHere(struct)) &&
    [...ds.clients].every(([client, gone]) =>
      gone.every(({ clock, len }) => isGone(store, client, clock, len)),
    )
  )
}

function isGone(store: Y.Doc['store'], client: number, clock: number, length: number): boolean {
  const end = clock + length
  // A client unknown here has state 0, so this also guards the lookup of its list below.
  if (end > Y.getState(store, client)) return false
  const structs = store.clients.get(client)!
  for (let i = Y.findIndexSS(structs, clock); i < structs.length && structs[i].id.clock < end; i++)
    if (!structs[i].deleted) return false
  return true
}
