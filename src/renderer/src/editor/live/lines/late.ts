// Words that came too late: while this device was without connection it split, joined or remade a line, and somebody else
// wrote in it. They arrive in a line that is gone, and go where its letters have gone. So do deletions, also of somebody who has
// closed the document since.
import * as Y from 'yjs'
import { deletedThere, deliveryOf, unsentTest } from '../../../../../common/sync'
import { AT_ONCE, type GivingWay, keyOf, type Lineage, logOf } from '../../undo/copies'

export interface LateWords {
  text: string
  ids: Y.ID[]
  /** The letter that they belong beside. */
  beside: Y.ID
  isBehind: boolean
}

/** Ask in `afterTransaction`. */
export function lateWords(change: Y.Transaction, lineage: Lineage): LateWords[] {
  const { doc } = change
  const delivery = deliveryOf(change)
  if (!delivery?.stateVector || !copiedAlone(doc, unsentTest(delivery))) return []
  const updates = delivery.updates.map(update => Y.decodeUpdate(update))
  const isDeletedThere = (id: Y.ID) => updates.some(({ ds }) => Y.isDeleted(ds, id))
  const late: LateWords[] = []
  /** Those that end with a letter: the next one may follow it. */
  const ends = new Map<string, LateWords>()
  for (const item of updates.flatMap(({ structs }) => structs)) {
    if (!(item instanceof Y.Item) || !(item.content instanceof Y.ContentString)) continue
    let left = item.origin
    for (const [i, char] of item.content.str.split('').entries()) {
      const id = Y.createID(item.id.client, item.id.clock + i)
      const before = left
      left = id
      if (!Y.getItem(doc.store, id).deleted || isDeletedThere(id) || lineage.heirOf(id)) continue
      const run = before && ends.get(keyOf(before))
      if (run && Y.compareIDs(run.ids.at(-1)!, before)) {
        run.text += char
        run.ids.push(id)
        ends.set(keyOf(id), run)
        continue
      }
      const behind = run ? run.beside : before && lineage.heirOf(before)
      const beside = behind || (item.rightOrigin && lineage.heirOf(item.rightOrigin))
      if (!beside) continue
      const words = { text: char, ids: [id], beside, isBehind: run ? run.isBehind : !!behind }
      late.push(words)
      ends.set(keyOf(id), words)
    }
  }
  return late
}

/** Whether this device has copied anything that the server has not heard of. */
function copiedAlone(ydoc: Y.Doc, isUnsent: (id: Y.ID) => boolean): boolean {
  for (let item = logOf(ydoc)._start; item; item = item.right)
    if (!item.deleted && isUnsent(item.lastId)) return true
  return false
}

/** The copies of what one side had deleted while the other, without connection, moved or remade it. Ask in `afterTransaction`. */
export function lateDeletions(change: Y.Transaction, lineage: Lineage): GivingWay[] {
  const { beforeState, deleteSet, doc } = change
  const delivery = deliveryOf(change)
  if (!delivery?.stateVector) return []
  const isUnsent = unsentTest(delivery)
  const isDeletedThere = deletedThere(delivery)
  const isNew = ({ client, clock }: Y.ID) => clock >= (beforeState.get(client) ?? 0)
  const isGoneHere = (id: Y.ID) => Y.getItem(doc.store, id).deleted && !Y.isDeleted(deleteSet, id)
  /** An undo may have taken a copy away for another one: that side has the letter still, and wants it. */
  const livesOn = (id: Y.ID, isThere: (id: Y.ID) => boolean) =>
    [...lineage.familyOf(lineage.rootOf(id))].some(
      each => each.clock < Y.getState(doc.store, each.client) && isThere(each),
    )
  const wasDeletedHere = (id: Y.ID) =>
    !isNew(id) && isGoneHere(id) && !livesOn(id, each => !isNew(each) && !isGoneHere(each))
  const wasDeletedThere = (id: Y.ID) =>
    isDeletedThere(id) && !livesOn(id, each => !isUnsent(each) && !isDeletedThere(each))
  const copiesOf = (isUnheard: (id: Y.ID) => boolean, wasDeleted: (id: Y.ID) => boolean) => [
    ...lineage.copiedOnce(({ told, to, cutAt = AT_ONCE }) => {
      if (!told || !isUnheard(told)) return null
      // Where the other side had heard of the cut, that is what has deleted them.
      return cutAt === AT_ONCE || isUnheard(Y.createID(to.client, cutAt)) ? wasDeleted : null
    }),
  ]
  return [
    ...copiesOf(isUnsent, wasDeletedThere).map(id => ({ id, isTheirs: true })),
    ...copiesOf(isNew, wasDeletedHere).map(id => ({ id })),
  ]
}
