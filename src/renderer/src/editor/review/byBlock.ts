// Readings of a document that are kept by block: after a key only the block that changed is read again.
import type { Node as PmNode } from '@tiptap/pm/model'

/** Visits a top-level block and what it holds, at positions counted from where it begins. False leaves a node's inside out. */
export function walkBlock(block: PmNode, visit: (node: PmNode, pos: number) => unknown): void {
  if (visit(block, 0) !== false) block.descendants((node, pos) => visit(node, pos + 1) !== false)
}
