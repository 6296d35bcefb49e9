// Words that came too late: while this device was without connection it split, joined or remade a line, and somebody else
// wrote in it. They arrive in a line that is gone, and go where its letters have gone. So do deletions, also of somebody who has
// closed the document since.
import * as Y from 'yjs'
import { deletedThere, deliveryOf, unsentTest } from '../../../../../common/sync'
import { type GivingWay, keyOf, type Lineage, logOf } from '../../undo/copies'
import { Decisions } from '../../undo/decisions'
import { allGivenWay } from '../../undo/givenWay'
import { asRanges, rootsOf } from '../../undo/told'
import type { Wishes } from '../../undo/wishes'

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

/**
 * The copies that one side has made of what the other wants gone, or has decided on, while one of them had no connection. Earlier versions
 * tell nobody what they delete: so that goes as well which one side has no more, if nobody has ever said anything of it. Ask in
 * `afterTransaction`.
 */
export function lateDeletions(change: Y.Transaction, lineage: Lineage, wishes: Wishes): GivingWay[] {
  const { beforeState, deleteSet, doc } = change
  const delivery = deliveryOf(change)
  if (!delivery?.stateVector || !logOf(doc).length) return []
  const isUnsent = unsentTest(delivery)
  const isNew = ({ client, clock }: Y.ID) => clock >= (beforeState.get(client) ?? 0)
  const isDeletedThere = deletedThere(delivery)
  const isDeletedHere = (id: Y.ID) => Y.getItem(doc.store, id).deleted && !Y.isDeleted(deleteSet, id)
  const decisions = new Decisions(doc, lineage)
  const rootsToldBy = (isAsked: typeof isNew) =>
    asRanges(rootsOf([...wishes.toldBy(isAsked), ...decisions.toldBy(isAsked)], lineage))
  const named = rootsToldBy(() => true)
  const gaveWay = allGivenWay(doc)
  /** `isUnheard` tells what the other side had not heard of, and `isDeleted` what it had deleted. */
  const unwantedOf = (isUnheard: typeof isNew, isTold: typeof isNew, isDeleted: typeof isNew) => {
    const told = rootsToldBy(isTold)
    const isGone = (root: Y.ID) => {
      const had = [...lineage.familyOf(root)].filter(
        id => id.clock < Y.getState(doc.store, id.client) && !isUnheard(id),
      )
      return had.every(id => isDeleted(id) && !Y.isDeleted(gaveWay, id))
    }
    const isUnwanted = (letter: Y.ID, isBack: boolean) => {
      const root = lineage.rootOf(letter)
      if (!Y.isDeleted(named, root)) return !isBack && !isUnheard(letter) && isDeleted(letter) && isGone(root)
      return (
        Y.isDeleted(told, root) &&
        (wishes.against(letter).some(({ id }) => isTold(id)) ||
          (decisions.goes(letter) && decisions.on(letter).some(({ id }) => isTold(id))))
      )
    }
    return [...lineage.copiedBy(isUnheard, isUnwanted)]
  }
  return [
    ...unwantedOf(isUnsent, isNew, isDeletedThere).map(id => ({ id, isTheirs: !wishes.isUnwanted(id) })),
    ...unwantedOf(isNew, isUnsent, isDeletedHere).map(id => ({ id })),
  ]
}
