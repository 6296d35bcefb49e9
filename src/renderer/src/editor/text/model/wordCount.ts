// The number of words of a document, without those struck out. Blocks that did not change are not counted again.

import type { Node as PmNode } from '@tiptap/pm/model'
import { isDeleted } from '../../schema'

/** Places and notes stand inside a word or right behind it. */
const textOf = ({ text, type }: PmNode) => text ?? (type.spec.isPlace || type.name === 'noteRef' ? '' : ' ')

const counted = new WeakMap<PmNode, number>()

export function countWords(node: PmNode): number {
  let words = counted.get(node)
  if (words === undefined) {
    words = 0
    if (node.isTextblock)
      words = node.children
        .map(child => (isDeleted(child) ? '' : textOf(child)))
        .join('')
        .split(/\s+/)
        .filter(Boolean).length
    else for (const child of node.children) words += countWords(child)
    counted.set(node, words)
  }
  return words
}
