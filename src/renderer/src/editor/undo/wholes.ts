// What is gone, with all that went around it.
import * as Y from 'yjs'
import { rangesOf } from '../../lib/undo'
import { holderOf, type Lineage } from './copies'
import { typeOf } from './othersWords'

/** Whether an item is gone, and can come back. */
export const isKept = ({ deleted, content }: Y.Item): boolean =>
  deleted && !(content instanceof Y.ContentDeleted)

export function* childrenOf({ content }: Y.Item): Generator<Y.Item> {
  const type = content instanceof Y.ContentType ? content.type : null
  for (const value of type?._map.values() ?? []) yield value
  for (let child = type?._start; child; child = child.right) yield child
}

/** Looks and attributes, and the text of a line, go with what holds them. */
export const isPart = (item: Y.Item): boolean =>
  !item.countable || item.parentSub !== null || typeOf(item) instanceof Y.XmlText

/** Whether a letter, or a line, that was in something stands elsewhere. */
export function livesOn(item: Y.Item, lineage: Lineage): boolean {
  const { id, length, countable } = item
  for (let i = 0; countable && i < length && lineage.hasKin(id, length); i++)
    if (lineage.heirOf(Y.createID(id.client, id.clock + i))) return true
  return [...childrenOf(item)].some(child => child.parentSub === null && livesOn(child, lineage))
}

export type Piece = Pick<Y.Item, 'id' | 'length' | 'countable' | 'parentSub'>

/** What items are while a change parts them: at its end, Yjs joins letters again that were deleted beside each other. */
export const piecesOf = (items: Iterable<Y.Item>): Piece[] =>
  Array.from(items, ({ id, length, countable, parentSub }) => ({ id, length, countable, parentSub }))

/** Letters that are gone, with what held them, such as their line, where nothing of that stands elsewhere. */
export function withHolders(letters: readonly Y.ID[], ydoc: Y.Doc, lineage: Lineage): Piece[] {
  const found = new Set<Y.Item>()
  const add = (item: Y.Item) => {
    if (found.has(item)) return
    found.add(item)
    for (const child of childrenOf(item)) if (isKept(child) && isPart(child)) add(child)
  }
  return ydoc.transact(change => {
    Y.iterateDeletedStructs(change, rangesOf(letters.map(id => ({ id, length: 1 }))), item => {
      let at = item instanceof Y.Item ? item : null
      for (; at && isKept(at) && (at === item || !livesOn(at, lineage)); at = holderOf(at)) add(at)
    })
    return piecesOf(found)
  })
}
