// Undo beside others: it never takes away an added slide on which someone else has worked since.

import * as Y from 'yjs'
import { disclaim, type Step } from '../../lib/undo'
import { othersPlaces, REMOVED } from './removedSlides'
import type { SlideMap } from './slideReader'
import { elementOfEntry, isCutByOthers, slideOfElement } from './whereabouts'

const kept = new WeakSet<Step>()
const isEmpty = ({ insertions, deletions }: Step) => !insertions.clients.size && !deletions.clients.size

/** All that the step has done is to stay. */
export const isKeptForOthers = (step: Step): boolean => kept.has(step) && isEmpty(step)

/** Answers the function that stops it: the document outlives the manager. */
export function keepOthersWork(
  undo: Y.UndoManager,
  slides: Y.Map<SlideMap>,
  order: Y.Array<string>,
): () => void {
  const isOf = (id: string) => (item: Y.Item) => {
    if (item.parent === order) return item.content.getContent().includes(id)
    let top = item
    while (top.parent instanceof Y.AbstractType && top.parent._item) top = top.parent._item
    return top.parent === slides && top.parentSub === id
  }
  const keep = (events: Y.YEvent<any>[], transaction: Y.Transaction) => {
    if (transaction.local) return
    for (const id of new Set(events.flatMap(({ path }) => path.slice(0, 1).map(String)))) {
      // Before it stands the same slide as it was until someone deleted it here, and undo brought it back.
      for (let item = slides._map.get(id) ?? null; item; item = item.left) {
        for (const steps of [undo.undoStack, undo.redoStack]) {
          const step = steps.find(({ insertions }) => Y.isDeleted(insertions, item.id))
          if (!step) continue
          disclaim(step, transaction, isOf(id))
          kept.add(step)
        }
      }
    }
  }
  slides.observeDeep(keep)
  return () => slides.unobserveDeep(keep)
}

/** Tells what is on slides that others have removed, and of elements that they have cut. */
export function takenByOthers(slides: Y.Map<SlideMap>, order: Y.Array<string>): (item: Y.Item) => boolean {
  const { isMovedOn, isRemoved, isIdle } = othersPlaces(slides, order)
  return item => {
    if (item.parent === order) return isIdle(item.id)
    const keys: string[] = []
    let top: Y.Item | null = item
    for (; top && top.parent !== slides; top = (top.parent as Y.AbstractType<unknown>)._item)
      keys.unshift(top.parentSub ?? '')
    const [key, inner] = keys
    const map = top && slides.get(top.parentSub!)
    if (!(map instanceof Y.Map) || !key) return false
    // A removal means nothing where they have put the slide elsewhere.
    if (key === REMOVED) return isMovedOn(top!.parentSub!)
    const id = elementOfEntry(map, key, inner)
    if (id && isCutByOthers(map, id)) return true
    const slideId = id ? slideOfElement(map, id) : top!.parentSub!
    return isRemoved(slideId) && !isMovedOn(slideId)
  }
}
