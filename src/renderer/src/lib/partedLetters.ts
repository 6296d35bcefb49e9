// Parted sentences: somebody begins to write behind what this user has typed so far, and has not heard of his next letters. The
// shared text may have these behind all that the other one writes; they belong to their own.
import * as Y from 'yjs'
import type { Deletions } from './deletions'

export interface PartedLetters {
  /** This user's letter that they belong behind. */
  last: Y.ID
  items: Y.Item[]
}

/** What its writer knew to stand behind an item. What he has taken back and written again goes before what it was. */
function knownBehind({ id: { client }, rightOrigin }: Y.Item, { store }: Y.Doc): Y.ID | null {
  let behind = rightOrigin
  while (behind?.client === client) {
    const item = Y.getItem(store, behind)
    if (!(item instanceof Y.Item) || !item.deleted) break
    behind = item.rightOrigin
  }
  return behind
}

/**
 * The letters of this user that new ones of others have parted from those before them. `rootOf` tells what a letter is a
 * copy of.
 */
export function partedIn(
  { doc, beforeState }: Y.Transaction,
  text: Y.Text,
  othersDeletions: Deletions,
  rootOf = (id: Y.ID) => id,
): PartedLetters[] {
  const isNew = ({ id }: Y.Item) => id.clock >= (beforeState.get(id.client) ?? 0)
  const isOwn = ({ id }: Y.Item) => id.client === doc.clientID
  /** Others may have copied what he had typed so far, with its line, and he what they had typed. */
  const isByOwn = (item: Y.Item) => rootOf(item.lastId).client === doc.clientID
  /** Behind words of others, such as an undo takes back, he has begun a sentence of his own. */
  const isWrittenOn = ({ origin }: Y.Item) => !origin || rootOf(origin).client === doc.clientID
  const parted: PartedLetters[] = []
  let last: Y.Item | null = null
  let first: Y.Item | null = null // of the new ones behind it
  let known: Y.ID | null = null
  /** How much this user had written when others took away what comes back here: if that stood behind it, it does so again. */
  let hadWritten = 0
  let isBehind = false
  for (let item = text._start; item; item = item.right) {
    if (first && Y.compareIDs(known, item.id)) isBehind = false
    if (item.deleted || !(item.content instanceof Y.ContentString)) continue
    if (!isOwn(item) && isNew(item)) {
      if (!first) {
        first = item
        known = knownBehind(item, doc)
        hadWritten = (item.rightOrigin && othersDeletions.at(item.rightOrigin)) ?? 0
        isBehind = !!last
        if (last) parted.push({ last: last.lastId, items: [] })
      }
      continue
    }
    isBehind &&=
      isOwn(item) && [item, last!].every(isByOwn) && isWrittenOn(item) && rootOf(item.id).clock >= hadWritten
    if (isBehind) parted.at(-1)!.items.push(item)
    else first = null
    last = item
  }
  return parted.filter(({ items }) => items.length)
}
