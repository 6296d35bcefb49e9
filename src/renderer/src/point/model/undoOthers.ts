// Undo beside others. It passes over the steps whose values others have replaced, so a single Ctrl+Z could reach far back:
// to the adding of a slide on which someone else has worked since, which undo never takes away.

import * as Y from 'yjs'
import { isRecord } from '../../../../common/cleaning'
import { claim, disclaim, type Step } from '../../lib/undo'

const isEmpty = ({ insertions, deletions }: Step) => !insertions.clients.size && !deletions.clients.size

/** Answers the function that stops it: the document outlives the manager. */
export function keepOthersWork(
  undo: Y.UndoManager,
  slides: Y.Map<Y.Map<unknown>>,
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
          const at = steps.findIndex(({ insertions }) => Y.isDeleted(insertions, item.id))
          if (at < 0) continue
          disclaim(steps[at], transaction, isOf(id))
          if (isEmpty(steps[at])) steps.splice(at, 1)
        }
      }
    }
  }
  slides.observeDeep(keep)
  return () => slides.unobserveDeep(keep)
}

/** An element's record less what follows from its letters. */
function unwritten(record: unknown): string {
  if (!isRecord(record)) return ''
  const { text: _text, letters: _letters, sum: _sum, table, ...others } = record
  return JSON.stringify([others, { ...(table as object), rows: null }])
}

const recordIn = ({ content }: Y.Item): unknown => content.getContent().at(-1)

/** The versions of an element's record: each replaced the one to its left. */
interface Versions {
  /** What others have written over that of this user. */
  theirs: Y.Item[]
  own: Y.Item
  /** The step that wrote it, and what had stood there before. */
  step: Step
  before: Y.Item
}

/** None where this user has changed nothing, or has added the element: to undo that would take away what was typed. */
function versionsOf(last: Y.Item, isNew: (item: Y.Item) => boolean, steps: readonly Step[]): Versions | null {
  const isOf = ({ insertions }: Step, { lastId }: Y.Item) => Y.isDeleted(insertions, lastId)
  const stepOf = (item: Y.Item) => steps.find(step => isOf(step, item))
  const theirs: Y.Item[] = []
  let own: Y.Item | null = last
  for (; own && (isNew(own) || !stepOf(own)); own = own.left) theirs.push(own)
  const step = own && stepOf(own)
  if (!own || !step) return null
  let before = own.left
  while (before && isOf(step, before)) before = before.left
  return before && { theirs, own, step, before }
}

/**
 * Whoever types in a box writes its record anew, with what others did to it; so does who takes back what he did to it. A step
 * that moved or coloured the box takes such a record for its own, or Ctrl+Z would pass over it and undo an earlier one.
 * Answers the function that stops it.
 */
export function keepStepsOfTyped(undo: Y.UndoManager, slides: Y.Map<Y.Map<unknown>>): () => void {
  /** What steps had made of elements: Yjs forgets that once others have written over it. */
  const made = new WeakMap<Step, Map<string, string>>()
  const madeBy = (step: Step, element: string, own: Y.Item): string => {
    const known = made.get(step) ?? new Map<string, string>()
    made.set(step, known)
    const now = unwritten(recordIn(own))
    if (now) known.set(element, now)
    return known.get(element) ?? ''
  }
  const follow = (events: Y.YEvent<any>[], { local, beforeState }: Y.Transaction) => {
    if (local) return
    const isNew = ({ id }: Y.Item) => id.clock >= (beforeState.get(id.client) ?? 0)
    for (const event of events) {
      if (!(event instanceof Y.YMapEvent) || event.path.length !== 2 || event.path[1] !== 'els') continue
      for (const id of event.keysChanged) {
        const last: Y.Item | undefined = event.target._map.get(id)
        if (!last || last.deleted || !isNew(last)) continue
        const versions = versionsOf(last, isNew, [...undo.undoStack, ...undo.redoStack])
        if (!versions) continue
        const { theirs, own, step, before } = versions
        const done = madeBy(step, `${event.path[0]} ${id}`, own)
        const isStillSo = done && done === unwritten(recordIn(last)) && done !== unwritten(recordIn(before))
        if (isStillSo) claim(step, theirs)
      }
    }
  }
  slides.observeDeep(follow)
  return () => slides.unobserveDeep(follow)
}
