// Writing into one block. The binding compares every block of the document with its own at each edit; most edits change
// a single one, which is found by identity.
import type { Node as PmNode } from '@tiptap/pm/model'
import { type ProsemirrorBinding, updateYFragment } from '@tiptap/y-tiptap'
import * as Y from 'yjs'

/** What the binding has written or read last, as long as nobody else has changed the shared document since. */
export function writtenDocument({ mapping, type }: ProsemirrorBinding): PmNode | undefined {
  const written = mapping.get(type)
  return Array.isArray(written) ? undefined : written
}

/** The only top-level block in which two documents differ; -1 where there are more, or more or fewer blocks. */
function changedBlock(before: PmNode, after: PmNode): number {
  if (before.childCount !== after.childCount) return -1
  let first = 0
  let last = before.childCount - 1
  while (first < last && before.child(first) === after.child(first)) first++
  while (last > first && before.child(last) === after.child(last)) last--
  return first === last ? first : -1
}

/** False where the whole document must be compared. */
export function writeBlock(binding: ProsemirrorBinding, before: PmNode | undefined, doc: PmNode): boolean {
  const { type, mapping, doc: ydoc } = binding
  const index = before && type.length === doc.childCount ? changedBlock(before, doc) : -1
  if (index < 0) return false
  const block = type.get(index)
  const node = doc.child(index)
  if (!(block instanceof Y.XmlElement) || block.nodeName !== node.type.name) return false
  updateYFragment(ydoc, block, node, binding)
  mapping.set(type, doc)
  return true
}
