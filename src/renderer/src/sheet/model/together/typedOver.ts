// Typed over: who writes over a word means the record of that. Where others empty this record before they hear of it, the new word
// stands there alone, as if somebody had begun another one. Only its writer knows better, so his device tells.

import * as Y from 'yjs'
import { unkey } from '../address'
import { changedIn } from '../undo/edits'
import type { Sheet } from '../workbook'
import type { Arrival } from './arrival'
import type { Birth } from './births'
import { MERGE } from './moves'
import { wordsOver } from './replaced'

/** How many words of each window are remembered. */
const MOST = 50

type Told = [client: number, clock: number, overClient: number, overClock: number]

/** By the client that told it. */
const toldIn = (doc: Y.Doc): Y.Map<Told[]> => doc.getMap('typedOver')

/** To be called where others have changed cells. */
export function tellTypedOver({ cells }: Sheet, { change }: Arrival): void {
  const { doc } = change
  const emptied = changedIn(change, cells).filter(k => cells._map.get(k)!.deleted)
  if (!emptied.length) return
  const rows = new Set(emptied.map(k => unkey(k)[0]))
  const isThere = ({ client, clock }: Birth) => {
    const item = Y.getItem(doc.store, Y.createID(client, clock))
    return item instanceof Y.Item && item.parent === cells && rows.has(unkey(item.parentSub!)[0])
  }
  const words = [...wordsOver(doc)].filter(([word]) => isThere(word))
  if (!words.length) return
  const told = words.map(([word, over]): Told => [word.client, word.clock, over.client, over.clock])
  const own = String(doc.clientID)
  const known = toldIn(doc).get(own) ?? []
  doc.transact(() => toldIn(doc).set(own, [...known, ...told].slice(-MOST)), MERGE)
}

/** Tells whether a word was written over another one, or over what had been written over that. */
export function typedOverTest(doc: Y.Doc): (word: Birth, over: Birth) => boolean {
  const nameOf = (client: number, clock: number) => `${client} ${clock}`
  const told = new Map(
    [...toldIn(doc).values()]
      .flat()
      .map(([client, clock, ...over]) => [nameOf(client, clock), nameOf(...over)]),
  )
  return (word, over) => {
    const first = nameOf(over.client, over.clock)
    let at = told.get(nameOf(word.client, word.clock))
    for (let steps = told.size; at && at !== first && steps > 0; steps--) at = told.get(at)
    return at === first
  }
}
