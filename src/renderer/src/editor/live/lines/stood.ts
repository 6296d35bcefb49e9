// Where something stood that was deleted, among what else was deleted there. A new block would come in front of all that, and so
// stand in front of it when somebody brings that back.
import * as Y from 'yjs'
import { indexOf } from './gaps'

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
