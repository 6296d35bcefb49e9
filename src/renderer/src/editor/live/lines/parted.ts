// What others have parted of this user's sentences in a delivery.
import * as Y from 'yjs'
import { deliveryOf } from '../../../../../common/sync'
import type { Deletions } from '../../../lib/deletions'
import { partedIn } from '../../../lib/partedLetters'
import { keyOf, type Lineage, lineageOf } from '../../undo/copies'
import type { Unseen } from './seen'

/** Null when the delivery has parted nothing. */
export function partedBy(change: Y.Transaction, othersDeletions: Deletions): Unseen | null {
  if (!deliveryOf(change)) return null
  let lineage: Lineage | undefined
  // The lineage is looked up at the first call and kept for the later ones, so a delivery without
  // parted letters need not ask for it here.
  const rootOf = (id: Y.ID) => (lineage ??= lineageOf(change.doc)).rootOf(id)
  const ids = new Set<string>()
  for (const type of change.changed.keys()) {
    if (!(type instanceof Y.XmlText)) continue
    for (const { id, length } of partedIn(change, type, othersDeletions, rootOf).flatMap(
      ({ items }) => items,
    ))
      for (let i = 0; i < length; i++) {
        // A run with clock 10 and length 3 gives the letters 10, 11 and 12, since the test below
        // asks for single ids.
        const letter = Y.createID(id.client, id.clock + i)
        ids.add(keyOf(letter)).add(keyOf(rootOf(letter)))
      }
  }
  const isParted = (id: Y.ID) => ids.has(keyOf(id))
  // A letter in the set counts as unseen, new and own at once, any other as none of these.
  return ids.size ? { isUnseen: isParted, isNew: isParted, isOwn: isParted } : null
}
