// What somebody wrote in a slide or a box while another device, which had not seen it, deleted that: he is told, wherever
// he is by now. Whoever deletes says how much of each person's writing he knew.

import * as Y from 'yjs'
import { isRecord } from '../../../../common/cleaning'
import { deliveryOf, unsentTest } from '../../../../common/sync'
import { type DeletedCell, deletedCells } from './cellPlace'
import { lettersOf } from './letters'
import { elementMap, type SlideMap } from './slideReader'

const RECORDS = 'seen'
const MOST_RECORDS = 40

/** How far each person's writing in it had arrived: the clock by client. */
type Seen = Record<string, number>

export interface LostWork {
  slideId: string
  /** Missing when all of the slide was deleted. */
  elementId?: string
  /** Of a table that still stands: what was written in a row or column of it. */
  cells?: readonly DeletedCell[]
}

const isTable = (stored: unknown) => isRecord(stored) && stored.kind === 'table'

const nameOf = ({ slideId, elementId }: LostWork) => (elementId ? `${slideId}/${elementId}` : slideId)

function* itemsIn(type: Y.AbstractType<unknown>): Generator<Y.Item> {
  for (let item = type._start; item; item = item.right) yield* withContent(item)
  for (const item of type._map.values()) yield* withContent(item)
}

function* withContent(item: Y.Item): Generator<Y.Item> {
  yield item
  if (item.content instanceof Y.ContentType) yield* itemsIn(item.content.type)
}

/** The element's record and its letters. */
function* itemsOfElement(map: SlideMap, id: string): Generator<Y.Item> {
  const els = map._map.get('els')?.content
  const record = els instanceof Y.ContentType ? els.type._map.get(id) : undefined
  if (record) yield record
  for (const [key, item] of map._map) if (key.startsWith(`letters:${id}:`)) yield* withContent(item)
}

const itemsOf = (map: SlideMap, elementId?: string) =>
  elementId ? itemsOfElement(map, elementId) : itemsIn(map as Y.AbstractType<any>)

/** Called in the deletion's transaction, before it. */
export function tellSeen(ydoc: Y.Doc, map: SlideMap | null, lost: LostWork): void {
  if (!map) return
  const seen: Seen = {}
  for (const { id } of itemsOf(map, lost.elementId)) seen[id.client] ??= Y.getState(ydoc.store, id.client)
  const records = ydoc.getMap<Seen>(RECORDS)
  const old = [...records.keys()].slice(0, Math.max(0, records.size - MOST_RECORDS))
  for (const name of old) records.delete(name)
  records.set(nameOf(lost), seen)
}

type Deleted = [map: SlideMap, lost: LostWork]

function deletedSlides({ changed, deleteSet }: Y.Transaction, slides: Y.Map<SlideMap>): Deleted[] {
  return [...(changed.get(slides as Y.AbstractType<any>) ?? [])].flatMap((slideId): Deleted[] => {
    const item = slideId === null ? undefined : slides._map.get(slideId)
    if (!item?.deleted || !Y.isDeleted(deleteSet, item.id) || !(item.content instanceof Y.ContentType))
      return []
    return [[item.content.type as SlideMap, { slideId: slideId! }]]
  })
}

function deletedElements({ changed }: Y.Transaction, slides: Y.Map<SlideMap>): Deleted[] {
  return [...slides].flatMap(([slideId, map]) => {
    const els = elementMap(map instanceof Y.Map ? map : null)
    const ids = (els && changed.get(els as Y.AbstractType<any>)) ?? []
    return [...ids].flatMap((elementId): Deleted[] =>
      elementId === null || els!.has(elementId) ? [] : [[map, { slideId, elementId }]],
    )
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
      if (cells.length) found.push({ slideId: slideId!, elementId, cells })
    }
  }
  return found
}

/** What another device has deleted although this user wrote in it, and it did not know. Ask in `afterTransaction`. */
export function lostWork(change: Y.Transaction, slides: Y.Map<SlideMap>): LostWork[] {
  const delivery = deliveryOf(change)
  if (!delivery || !change.deleteSet.clients.size) return []
  const { doc } = change
  const records = doc.getMap<Seen>(RECORDS)
  const isUnsent = delivery.stateVector && unsentTest(delivery)
  const isLost = ([map, lost]: Deleted) => {
    const seen = records.get(nameOf(lost))
    const isUnseen = ({ id }: Y.Item) =>
      isUnsent?.(id) || (!!seen && id.client === doc.clientID && id.clock >= (seen[id.client] ?? 0))
    for (const item of itemsOf(map, lost.elementId)) if (isUnseen(item)) return true
    return false
  }
  const deleted = [...deletedSlides(change, slides), ...deletedElements(change, slides)]
  return [
    ...deleted.filter(isLost).map(([, lost]) => lost),
    ...lostCells(change, id => id.client === doc.clientID || !!isUnsent?.(id)),
  ]
}
