// Where something stood that was deleted, among what else was deleted there. A new block would come in front of all that, and so
// stand in front of it when somebody brings that back.
import * as Y from 'yjs'
import { indexOf } from './gaps'

/** How many letters stand before one in its line. */
function letterIndex(item: Y.Item): number {
  let index = 0
  for (let { left } = item; left; left = left.left) if (!left.deleted && left.countable) index += left.length
  return index
}

/**
 * Has `write` put letters where these stood that are deleted. They would come behind all that was deleted there, such as the word that
 * replaces them, and so change places with it when somebody brings that back.
 */
export function writeLettersWhereTheyStood(ydoc: Y.Doc, ids: readonly Y.ID[], write: () => void): void {
  const { store } = ydoc
  const stood = new Map<Y.XmlText, Y.ID[]>()
  for (const id of ids) {
    const item = Y.getItem(store, id)
    const text = item instanceof Y.Item && item.deleted && item.parent
    if (text instanceof Y.XmlText) stood.set(text, [...(stood.get(text) ?? []), id])
  }
  for (const [text, letters] of stood)
    text.insert = (index, words, looks) => {
      const stoodHere = (id: Y.ID) => letterIndex(Y.getItem(store, id) as Y.Item) === index
      const at = words ? letters.findIndex(stoodHere) : -1 // the binding also inserts nothing
      if (at < 0) {
        Y.XmlText.prototype.insert.call(text, index, words, looks)
        return
      }
      const [first] = letters.splice(at, words.length)
      ydoc.transact(change => {
        const right = Y.getItemCleanStart(change, first)
        const { left } = right
        const id = Y.createID(ydoc.clientID, Y.getState(store, ydoc.clientID))
        const content = new Y.ContentString(words)
        new Y.Item(id, left, left?.lastId ?? null, right, right.id, text, null, content).integrate(change, 0)
        // Yjs remembers where letters stood that were asked for last.
        if (text._searchMarker) text._searchMarker.length = 0
      })
    }
  try {
    write()
  } finally {
    for (const text of stood.keys()) delete (text as Partial<Y.XmlText>).insert
  }
}

/** Has `write` put blocks where these stood that are deleted, one for each holder. The binding only counts what is still there. */
export function writeWhereItStood(ydoc: Y.Doc, ids: readonly Y.ID[], write: () => void): void {
  const items = new Map<Y.XmlFragment, Y.Item>()
  for (const id of ids) {
    const item = Y.getItem(ydoc.store, id)
    const holder = item instanceof Y.Item && item.deleted && item.parent
    if (holder instanceof Y.XmlFragment && !items.has(holder)) items.set(holder, item as Y.Item)
  }
  for (const [holder, item] of items)
    holder.insert = (index, content) => {
      if (index === indexOf(item)) holder.insertAfter(item as never, content as never)
      else Y.XmlFragment.prototype.insert.call(holder, index, content)
    }
  try {
    write()
  } finally {
    for (const holder of items.keys()) delete (holder as Partial<Y.XmlFragment>).insert
  }
}

/** Has `write` put what replaces a block where that stood: below all that was deleted above it earlier. */
export function replaceWhereItStands(write: () => void): void {
  const { prototype } = Y.XmlFragment
  const { insert, delete: take } = prototype
  const taken = new Map<Y.XmlFragment, Y.Item | null>()
  prototype.delete = function (index, length) {
    taken.set(this, (this.get(index) as Y.XmlElement | undefined)?._item ?? null)
    take.call(this, index, length)
  }
  prototype.insert = function (index, content) {
    const item = taken.get(this)
    if (item?.left?.deleted && index === indexOf(item)) this.insertAfter(item.left as never, content as never)
    else insert.call(this, index, content)
  }
  try {
    write()
  } finally {
    Object.assign(prototype, { insert, delete: take })
  }
}
