// What somebody wrote in a slide or a box while another device, which had not seen it, deleted that: he is told, wherever
// he is by now. Whoever deletes says how much of each person's writing he knew. A slide that was cut and pasted has its old
// name, and gets what was written in it meanwhile.

import * as Y from 'yjs'
import { isRecord } from '../../../../common/cleaning'
import { deliveryOf, unsentTest } from '../../../../common/sync'
import { isCommon } from '../../lib/yjs'
import { type DeletedCell, deletedCells } from './cellPlace'
import { DELETIONS, deletionOf } from './lastDeleted'
import { lettersOf, NOTES } from './letters'
import { typedAs } from './movedLetters'
import { REMOVED } from './removedSlides'
import type { LostLine } from './returnedLines'
import type { SlideMap } from './slideReader'
import { cutElementOf, elementMap, slideOfElement } from './whereabouts'

const MOST_RECORDS = 40

/** How far each person's writing in it had arrived: the clock by client. */
type Seen = Record<string, number>

export interface LostWork {
  slideId: string
  /** Missing when all of the slide was deleted. */
  elementId?: string
  /** Of a table that still stands: what was written in a row or column of it. */
  cells?: readonly DeletedCell[]
  /** Removed or cut: it stays as it is with what was written in it, and can be put back. */
  isKept?: boolean
  /** What was written in it, where a whole slide or a box was deleted. */
  parts?: readonly LostPart[]
}

/** Letters as they stood, and as he who deleted them knew them. */
export interface WrittenWords {
  known: string
  written: string
  /** All that he may have known, in order: also what had been deleted here, of which he may not have heard. */
  pieces?: readonly { letters: string; isDeleted: boolean }[]
}

/** Of an element, or of the notes. */
export interface LostPart {
  id: string
  words?: WrittenWords
  /** A line that others have deleted, and that comes back with it. */
  gone?: LostLine
}

const isTable = (stored: unknown) => isRecord(stored) && stored.kind === 'table'

function* itemsIn(type: Y.AbstractType<unknown>): Generator<Y.Item> {
  for (let item = type._start; item; item = item.right) yield* withContent(item)
  for (const item of type._map.values()) yield* withContent(item)
}

function* withContent(item: Y.Item): Generator<Y.Item> {
  yield item
  if (item.content instanceof Y.ContentType) yield* itemsIn(item.content.type)
}

/** An entry and those that stood there before: an element that was deleted and brought back has new ones. */
function* entriesOf(last: Y.Item | undefined): Generator<Y.Item> {
  for (let item = last ?? null; item; item = item.left) yield item
}

/** The element's record and its letters. */
function* itemsOfElement(map: SlideMap, id: string): Generator<Y.Item> {
  const els = map._map.get('els')?.content
  if (els instanceof Y.ContentType) yield* entriesOf(els.type._map.get(id))
  for (const [key, last] of map._map)
    if (key.startsWith(`letters:${id}:`)) for (const item of entriesOf(last)) yield* withContent(item)
}

const itemsOf = (map: SlideMap, elementId?: string) =>
  elementId ? itemsOfElement(map, elementId) : itemsIn(map as Y.AbstractType<any>)

/** Called in the deletion's transaction, before it. */
export function tellSeen(ydoc: Y.Doc, map: SlideMap | null, lost: LostWork): void {
  if (!map) return
  const seen: Seen = {}
  for (const { id } of itemsOf(map, lost.elementId)) seen[id.client] ??= Y.getState(ydoc.store, id.client)
  const records = ydoc.getMap<Seen>(DELETIONS)
  const old = [...records.keys()].slice(0, Math.max(0, records.size - MOST_RECORDS))
  for (const name of old) records.delete(name)
  records.set(deletionOf(lost.slideId, lost.elementId), seen)
}

type Deleted = [map: SlideMap, lost: LostWork]

/** Whether the change tells of a deletion. */
function isTold({ doc, beforeState }: Y.Transaction, slideId: string, elementId?: string): boolean {
  const id = doc.getMap(DELETIONS)._map.get(deletionOf(slideId, elementId))?.id
  return !!id && id.clock >= (beforeState.get(id.client) ?? 0)
}

/** Also those that stand again at the end of the change. A restored version of the deck takes no notice of what was there. */
function deletedSlides(change: Y.Transaction, slides: Y.Map<SlideMap>): Deleted[] {
  const { changed, deleteSet } = change
  return [...(changed.get(slides as Y.AbstractType<any>) ?? [])].flatMap((slideId): Deleted[] => {
    let item = slideId === null ? null : (slides._map.get(slideId) ?? null)
    if (item && !item.deleted && isTold(change, slideId!))
      while (item && !Y.isDeleted(deleteSet, item.id)) item = item.left
    if (!item?.deleted || !Y.isDeleted(deleteSet, item.id) || !(item.content instanceof Y.ContentType))
      return []
    return [[item.content.type as SlideMap, { slideId: slideId! }]]
  })
}

/** Slides that were removed, and elements that were cut and are not pasted yet. */
function takenAway({ changed, beforeState, doc }: Y.Transaction, slides: Y.Map<SlideMap>): Deleted[] {
  const order = doc.getArray<string>('slideOrder').toArray()
  return [...changed].flatMap(([type, keys]) => {
    if (!Object.is(type.parent, slides)) return []
    const map = type as Y.AbstractType<any> as SlideMap
    const slideId = map._item!.parentSub!
    return [...keys].flatMap((key): Deleted[] => {
      const item = map._map.get(key ?? '')
      if (!item || item.deleted || item.id.clock < (beforeState.get(item.id.client) ?? 0)) return []
      if (key === REMOVED) return order.includes(slideId) ? [] : [[map, { slideId, isKept: true }]]
      const elementId = cutElementOf(map, key!)
      return elementId ? [[map, { slideId: slideOfElement(map, elementId), elementId, isKept: true }]] : []
    })
  })
}

/** The letters that were deleted with their slide, and of these the ones that were known to him who did that. */
function wordsOf(
  letters: Y.AbstractType<unknown>,
  change: Y.Transaction,
  isUnseen: (id: Y.ID) => boolean,
): WrittenWords {
  const pieces: { letters: string; isDeleted: boolean }[] = []
  let written = ''
  for (let item = letters._start; item; item = item.right) {
    const isOld = item.id.clock < (change.beforeState.get(item.id.client) ?? 0)
    if (!(item.content instanceof Y.ContentString) || !isOld) continue
    const { id, content } = item
    const isDeleted = !Y.isDeleted(change.deleteSet, id)
    if (!isDeleted) written += content.str
    // Letters that were typed one after the other are one item.
    const known = isCommon(id.client)
      ? content.str
      : content.str
          .split('')
          .filter((_letter, i) => !isUnseen(Y.createID(id.client, id.clock + i)))
          .join('')
    if (known) pieces.push({ letters: known, isDeleted })
  }
  const known = pieces.map(({ letters, isDeleted }) => (isDeleted ? '' : letters)).join('')
  return { known, written, pieces }
}

function partsOf(
  map: SlideMap,
  elementId: string | undefined,
  change: Y.Transaction,
  isUnseen: (id: Y.ID) => boolean,
): LostPart[] {
  const els = map._map.get('els')?.content
  const ids = els instanceof Y.ContentType ? [...els.type._map.keys()] : []
  return (elementId ? [elementId] : [NOTES, ...ids]).flatMap((id): LostPart[] => {
    if (![...itemsOfElement(map, id)].some(({ lastId }) => isUnseen(lastId))) return []
    const last = [...map._map].findLast(([key]) => key.startsWith(`letters:${id}:`))?.[1]
    const gone = [...entriesOf(last)].find(item => Y.isDeleted(change.deleteSet, item.id))
    const letters = (gone ?? last)?.content
    return [
      { id, ...(letters instanceof Y.ContentType && { words: wordsOf(letters.type, change, isUnseen) }) },
    ]
  })
}

/** Also those that stand again at the end of the change. */
function deletedElements(change: Y.Transaction, slides: Y.Map<SlideMap>): Deleted[] {
  return [...slides.values()].flatMap(map => {
    const els = elementMap(map instanceof Y.Map ? map : null)
    const ids = (els && change.changed.get(els as Y.AbstractType<any>)) ?? []
    return [...ids].flatMap((elementId): Deleted[] => {
      if (elementId === null) return []
      const slideId = slideOfElement(map, elementId)
      return els!.has(elementId) && !isTold(change, slideId, elementId) ? [] : [[map, { slideId, elementId }]]
    })
  })
}

/** In rows and columns of tables that still stand. */
function lostCells(change: Y.Transaction, isOwn: (id: Y.ID) => boolean): LostWork[] {
  const found: LostWork[] = []
  for (const type of change.changed.keys()) {
    const letters = (type as unknown) instanceof Y.Text ? (type as unknown as Y.Text) : null
    const map = letters?._item?.parent as SlideMap | undefined
    const slideId = map?._item?.parentSub
    for (const [elementId, stored] of (slideId && elementMap(map!)) || []) {
      if (!isTable(stored) || lettersOf(map!, elementId, stored) !== letters) continue
      const cells = deletedCells(letters!, change, isOwn).filter(({ remains }) => remains.length)
      if (cells.length) found.push({ slideId: slideOfElement(map!, elementId), elementId, cells })
    }
  }
  return found
}

/** What another device has deleted although this user wrote in it, and it did not know. Ask in `afterTransaction`. */
export function lostWork(change: Y.Transaction, slides: Y.Map<SlideMap>): LostWork[] {
  const delivery = deliveryOf(change)
  if (!delivery || !change.deleteSet.clients.size) return [] // a removed slide has left the order
  const { doc } = change
  const records = doc.getMap<Seen>(DELETIONS)
  const isUnsent = delivery.stateVector && unsentTest(delivery)
  const unseenBy = (lost: LostWork) => {
    const seen = records.get(deletionOf(lost.slideId, lost.elementId))
    return (id: Y.ID): boolean =>
      !!isUnsent?.(id) || (!!seen && id.client === doc.clientID && id.clock >= (seen[id.client] ?? 0))
  }
  const isLost = ([map, lost]: Deleted) => {
    const isUnseen = unseenBy(lost)
    for (const { lastId } of itemsOf(map, lost.elementId)) if (isUnseen(lastId)) return true
    return false
  }
  const deleted = [...deletedSlides(change, slides), ...deletedElements(change, slides)]
  return [
    ...deleted.filter(isLost).map(([map, lost]) => {
      return { ...lost, parts: partsOf(map, lost.elementId, change, unseenBy(lost)) }
    }),
    ...takenAway(change, slides)
      .filter(isLost)
      .map(([, lost]) => lost),
    ...lostCells(change, letter => {
      // Words that he has only moved there, as into the next cell of a joined one, are not his: they stand on in the next.
      const id = typedAs(doc, letter)
      return id.client === doc.clientID || !!isUnsent?.(id)
    }),
  ]
}
