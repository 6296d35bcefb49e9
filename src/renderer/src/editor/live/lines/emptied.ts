// Lines whose letters stand elsewhere now, and what held nothing but such lines.
import type { ContentMatch, Schema } from '@tiptap/pm/model'
import * as Y from 'yjs'
import { holdsWords } from '../../undo/othersWords'

const elementOf = (item: Y.Item | null): Y.XmlElement | null =>
  item?.content instanceof Y.ContentType && item.content.type instanceof Y.XmlElement
    ? item.content.type
    : null

const childrenOf = (parent: Y.XmlFragment) =>
  parent.toArray().filter((child): child is Y.XmlElement => child instanceof Y.XmlElement)

/** Takes away letters wherever they stand by now. */
export function dropLetters(change: Y.Transaction, ids: readonly Y.ID[]): void {
  const { store } = change.doc
  for (const id of ids) {
    if (Y.getItem(store, id).deleted) continue
    Y.getItemCleanStart(change, id)
    const item = Y.getItemCleanEnd(change, store, id)
    item.delete(change)
    // Yjs remembers where letters stood that were asked for last.
    const { _searchMarker: places } = item.parent as Y.AbstractType<unknown>
    if (places) places.length = 0
  }
}

/** Takes away those of the lines, and of what is around them, that hold no words any more. */
export function dropEmptied(ydoc: Y.Doc, ids: readonly Y.ID[], { nodes }: Schema): void {
  const emptied = new Set<unknown>()
  for (const id of ids) {
    const item = Y.getItem(ydoc.store, id) as Y.Item
    const line = item.deleted ? null : elementOf(item)
    if (line && !holdsWords(line as Y.AbstractType<any>)) emptied.add(line)
  }
  const isKnown = new Map<Y.XmlElement, boolean>()
  const isEmptied = (element: Y.XmlElement): boolean => {
    const known = isKnown.get(element)
    if (known !== undefined) return known
    const isAll =
      emptied.has(element) ||
      (!nodes[element.nodeName]?.isTextblock && !!element.length && childrenOf(element).every(isEmptied))
    isKnown.set(element, isAll)
    return isAll
  }
  const isCell = ({ nodeName }: Y.XmlElement) => !!nodes[nodeName]?.spec.tableRole?.includes('cell')
  /** Cells go with their column alone: as many from each row. */
  const columns = new Set<unknown>()
  for (const line of emptied as Set<Y.XmlElement>) {
    const table = isCell(line.parent as Y.XmlElement) && line.parent!.parent!.parent
    if (!(table instanceof Y.XmlElement) || columns.has(table)) continue
    const counts = childrenOf(table).map(row => childrenOf(row).filter(isEmptied).length)
    if (counts.every(count => count === counts[0])) columns.add(table)
  }
  /** Whether its parent is still what it has to be without it. */
  const isFree = (element: Y.XmlElement, parent: Y.XmlFragment) => {
    if (isCell(element)) return columns.has(parent.parent)
    let match: ContentMatch | null =
      (parent instanceof Y.XmlElement ? nodes[parent.nodeName] : nodes.doc)?.contentMatch ?? null
    for (const child of childrenOf(parent))
      if (child !== element) match = match?.matchType(nodes[child.nodeName]) ?? null
    return !!match?.validEnd
  }
  for (const line of emptied as Set<Y.XmlElement>) {
    let target = line
    while (target.parent instanceof Y.XmlElement && isEmptied(target.parent)) target = target.parent
    const { parent } = target
    if (target._item?.deleted || !(parent instanceof Y.XmlFragment) || !isFree(target, parent)) continue
    parent.delete(parent.toArray().indexOf(target), 1)
  }
}
