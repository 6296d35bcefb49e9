// Writing only what an edit changed. The binding compares every block of the document with its own; here it is shown
// the changed ones alone, which are found by identity.
import { Fragment, type Node as PmNode } from '@tiptap/pm/model'
import { type ProsemirrorBinding, updateYFragment } from '@tiptap/y-tiptap'
import type * as Y from 'yjs'
import { sameEnds } from '../../../../../common/matches'

/** What the binding has written or read last, as long as nobody else has changed the shared document since. */
export function writtenDocument({ mapping, type }: ProsemirrorBinding): PmNode | undefined {
  const written = mapping.get(type)
  return Array.isArray(written) ? undefined : written
}

/**
 * The same where others have changed it, or an undo: each block as the binding has read it. The editor may show more by then, such as a
 * line behind the last table, which it writes with the next edit.
 */
export function readDocument(
  { mapping, type }: ProsemirrorBinding,
  { type: top }: PmNode,
): PmNode | undefined {
  const blocks = type.toArray().map(block => mapping.get(block))
  const isRead = (block: (typeof blocks)[number]): block is PmNode => !!block && !Array.isArray(block)
  return blocks.length && blocks.every(isRead) ? top.create(null, blocks) : undefined
}

/** What the binding asks of a fragment while it compares, for some of its blocks. */
function partOf(type: Y.XmlFragment, from: number, to: number) {
  const blocks = type.slice(from, to)
  return {
    toArray: () => blocks,
    get: (index: number) => type.get(from + index),
    slice: (start: number, end: number) => type.slice(from + start, from + end),
    insert: (index: number, content: Y.XmlElement[]) => type.insert(from + index, content),
    delete: (index: number, length: number) => type.delete(from + index, length),
  }
}

/** False where the whole document must be compared. */
export function writeChangedBlocks(
  binding: ProsemirrorBinding,
  before: PmNode | undefined,
  doc: PmNode,
): boolean {
  const { type, mapping, doc: ydoc } = binding
  if (!before?.childCount || !doc.childCount || type.length !== doc.childCount) return false
  const now = doc.children
  const { head, tail } = sameEnds(before.children, now)
  const end = now.length - tail
  const part = partOf(type, head, end) as unknown as Y.XmlFragment
  updateYFragment(ydoc, part, doc.copy(Fragment.from(now.slice(head, end))), binding)
  mapping.delete(part)
  mapping.set(type, doc)
  return true
}
