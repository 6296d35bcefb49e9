// Undo beside others: it never takes away an added slide on which someone else has worked since.

import * as Y from 'yjs'
import { claim, disclaim, rangesOf, type Step, type UndoManager } from '../../lib/undo'
import { isLastDeletedHere } from './lastDeleted'
import { othersPlaces, REMOVED } from './removedSlides'
import type { SlideMap } from './slideReader'
import { elementMap, elementOfEntry, isAwayKey, isCutByOthers, slideOfElement } from './whereabouts'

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

/**
 * Others may bring back what this user has deleted, and take that back: then his own undo does what it would have done before. Answers
 * the function that stops it.
 */
export function followReturns(undo: UndoManager, slides: Y.Map<SlideMap>): () => void {
  const { doc } = undo
  /** `how`: what his step has done to the value that stood there before others wrote theirs. */
  const follow = (last: Y.Item, how: 'insertions' | 'deletions') => {
    const steps = [...undo.undoStack, ...undo.redoStack]
    const theirs: Y.Item[] = []
    for (let item: Y.Item | null = last; item; item = item.left) {
      const { lastId } = item
      const step = steps.find(each => Y.isDeleted(each[how], lastId))
      if (step && how === 'insertions') claim(step, [last])
      else if (step) undo.noteGivingWay(rangesOf(theirs))
      if (step) return
      theirs.push(item)
    }
  }
  const look = ({ local, changed }: Y.Transaction) => {
    for (const [type, keys] of local ? [] : changed) {
      const isElements = type._item?.parentSub === 'els'
      const map = (isElements ? type.parent : type) as SlideMap | null
      if (!map || map.parent !== slides) continue
      for (const key of keys) {
        const last = key === null ? undefined : type._map.get(key)
        if (!last || last.id.client === doc.clientID) continue
        const id = isElements ? key! : key!.split(':')[1]
        const isRemoval = key === REMOVED || (!isElements && isAwayKey(key!))
        if (isRemoval === last.deleted || !(id || isRemoval)) continue
        if (isLastDeletedHere(doc, id ? slideOfElement(map, id) : map._item!.parentSub!, id))
          follow(last, isRemoval ? 'insertions' : 'deletions')
      }
    }
  }
  doc.on('afterTransaction', look)
  return () => doc.off('afterTransaction', look)
}

/** Tells what is on slides that others have removed, and of elements that they have cut. */
export function takenByOthers(
  slides: Y.Map<SlideMap>,
  order: Y.Array<string>,
  step?: Step,
): (item: Y.Item) => boolean {
  const { isMovedOn, isRemoved, isIdle } = othersPlaces(slides, order, step)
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

function* entriesOf(last: Y.Item | undefined): Generator<Y.Item> {
  for (let item = last ?? null; item; item = item.left) yield item
}

/** Letters of boxes that the step has removed, and that stand all the same: others wrote in them, and their words stay. */
export function outlivedLetters(slides: Y.Map<SlideMap>, { insertions, deletions }: Step): Step['deletions'] {
  const outlived: Y.Item[] = []
  for (const map of slides.values()) {
    const els = elementMap(map instanceof Y.Map ? map : null)
    for (const [key, last] of els ? map._map : []) {
      const id = key.startsWith('letters:') ? key.split(':')[1] : null
      const letters = id && [...entriesOf(last)].find(item => Y.isDeleted(deletions, item.id))
      if (!letters || !els!.has(id)) continue
      const records = [...entriesOf(els!._map.get(id))]
      const isRemoved = records.some(item => Y.isDeleted(deletions, item.lastId))
      if (!isRemoved || records.some(item => Y.isDeleted(insertions, item.id))) continue
      outlived.push(letters)
      const text = letters.content instanceof Y.ContentType ? letters.content.type._start : null
      for (let item = text; item; item = item.right) outlived.push(item)
    }
  }
  return rangesOf(outlived)
}
