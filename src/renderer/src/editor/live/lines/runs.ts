// Runs of letters, each with its place in the editor's document.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { nodeOf } from '../../undo/othersWords'

const OBJECT = '\ufffc'

/** Reads the lines and letters of some of the topmost blocks. */
export function readRuns(
  { type }: ProsemirrorBinding,
  doc: PmNode,
  isRead: (block: Y.Item, from: number, to: number) => boolean,
  onRun: (item: Y.Item, pos: number) => void,
): void {
  const { nodes } = doc.type.schema
  const read = (item: Y.Item, pos: number): number => {
    if (item.content instanceof Y.ContentString || nodeOf(item)?.isTextblock) onRun(item, pos)
    if (!(item.content instanceof Y.ContentType)) return pos + (item.countable ? item.length : 0)
    const inner = item.content.type
    if (inner instanceof Y.XmlElement && nodes[inner.nodeName]?.isLeaf) return pos + 1
    const isText = inner instanceof Y.XmlText
    let end = pos + Number(!isText)
    for (let child = inner._start; child; child = child.right) if (!child.deleted) end = read(child, end)
    return end + Number(!isText)
  }
  let pos = 0
  let index = 0
  for (let block = type._start; block && index < doc.childCount; block = block.right) {
    if (block.deleted) continue
    const end = pos + doc.child(index++).nodeSize
    if (isRead(block, pos, end)) read(block, pos)
    pos = end
  }
}

/** A letter, an object in a line or the start of one, with its place. */
export interface Standing {
  id: Y.ID
  pos: number
  /** Without one: the start of a line. */
  char?: string
}

/** All of them. */
export function standingIn({ type }: ProsemirrorBinding): Standing[] {
  const found: Standing[] = []
  let pos = 0
  const read = (item: Y.Item): void => {
    const { id, content } = item
    if (item.deleted || !item.countable) return
    const node = nodeOf(item)
    if (content instanceof Y.ContentString)
      for (const [i, char] of content.str.split('').entries())
        found.push({ id: Y.createID(id.client, id.clock + i), pos: pos + i, char })
    else if (node?.isInline) found.push({ id, pos, char: OBJECT })
    else if (node?.isTextblock) found.push({ id, pos })
    if (!(content instanceof Y.ContentType) || node?.isLeaf) {
      pos += item.length
      return
    }
    const edge = Number(!!node)
    pos += edge
    for (let child = content.type._start; child; child = child.right) read(child)
    pos += edge
  }
  for (let block = type._start; block; block = block.right) read(block)
  return found
}

/** The nodes at places that mostly follow each other: all letters of a run are in one. */
export function nodeFinder(doc: PmNode): (pos: number) => PmNode | null {
  let node: PmNode | null = null
  let [start, end] = [0, 0]
  return pos => {
    if (node && pos >= start && pos < end) return node
    const $pos = doc.resolve(pos)
    node = $pos.nodeAfter && $pos.parent.child($pos.index())
    start = pos - $pos.textOffset
    end = node?.isText ? start + node.nodeSize : start + 1
    return node
  }
}
