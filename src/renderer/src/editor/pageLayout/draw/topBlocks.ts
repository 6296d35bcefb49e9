// The top-level block at a place. Each question to the document itself goes through it from the start: for the thousand
// places of a long one's pages that takes longer than to draw them.
import type { Node as PmNode } from '@tiptap/pm/model'

export interface TopBlock {
  node: PmNode
  start: number
}

/** Quick for places that are asked for from top to bottom. */
export function topBlocks(doc: PmNode): (pos: number) => TopBlock {
  let index = 0
  let start = 0
  return pos => {
    if (pos < start) [index, start] = [0, 0]
    while (index < doc.childCount - 1 && start + doc.child(index).nodeSize <= pos)
      start += doc.child(index++).nodeSize
    return { node: doc.child(index), start }
  }
}
