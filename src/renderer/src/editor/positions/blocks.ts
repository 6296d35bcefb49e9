// Decorations that depend on nothing but the text block they stand in: an edit makes only those blocks anew.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { type Decoration, DecorationSet } from '@tiptap/pm/view'
import { mappingOf, moveDecorations } from './difference'

export interface TextBlock {
  node: PmNode
  pos: number
}

/** Past this many, all blocks are made anew: moving decorations through thousands of steps takes longer. */
const MANY_BLOCKS = 200

/** All text blocks of a document in order. */
export function textBlocks(doc: PmNode): TextBlock[] {
  const blocks: TextBlock[] = []
  doc.descendants((node, pos) => {
    if (node.isTextblock) blocks.push({ node, pos })
    return !node.isTextblock
  })
  return blocks
}

/** The text blocks that a transaction brought, moved, wrote in or formatted. All others are as they were. */
export function changedBlocks(tr: Transaction): TextBlock[] {
  const blocks = new Map<number, TextBlock>()
  const found: TextBlock[] = []
  compare(tr.before, tr.doc, 0, found)
  for (const block of found) blocks.set(block.pos, block)
  // A block that is cut out and put in again is the same node, but nothing that stood in it came along.
  const { maps } = mappingOf(tr)
  maps.forEach((map, i) => {
    const later = maps.slice(i + 1)
    const now = (pos: number, side: number) => later.reduce((place, next) => next.map(place, side), pos)
    map.forEach((_from, _to, from, to) => {
      const end = Math.min(now(to, 1) + 1, tr.doc.content.size)
      tr.doc.nodesBetween(Math.max(0, now(from, -1) - 1), end, (node, pos) => {
        if (node.isTextblock) blocks.set(pos, { node, pos })
        return !node.isTextblock
      })
    })
  })
  return [...blocks.values()]
}

function compare(a: PmNode | null, b: PmNode, start: number, blocks: TextBlock[]): void {
  let first = 0
  let pos = start
  while (a && first < a.childCount && first < b.childCount && a.child(first) === b.child(first)) {
    pos += b.child(first).nodeSize
    first++
  }
  let endA = a?.childCount ?? 0
  let endB = b.childCount
  while (a && endA > first && endB > first && a.child(endA - 1) === b.child(endB - 1)) {
    endA--
    endB--
  }
  const kept = new Set<PmNode>()
  for (let i = first; a && i < endA; i++) kept.add(a.child(i))
  for (let i = first; i < endB; i++) {
    const node = b.child(i)
    if (node.isTextblock) {
      if (!kept.has(node)) blocks.push({ node, pos })
    } else if (!node.isLeaf && !kept.has(node)) {
      compare(endA === endB ? (a?.child(i) ?? null) : null, node, pos + 1, blocks)
    }
    pos += node.nodeSize
  }
}

/** The decorations after an edit, equal to those that `make` gives for every block. */
export function remakeDecorations(
  set: DecorationSet,
  tr: Transaction,
  make: (block: TextBlock) => Decoration[],
): DecorationSet {
  if (!tr.docChanged) return set
  const changed = changedBlocks(tr)
  if (changed.length > MANY_BLOCKS) return makeDecorations(tr.doc, make)
  let moved = moveDecorations(set, tr)
  for (const block of changed) {
    moved = moved.remove(moved.find(block.pos + 1, block.pos + block.node.nodeSize - 1))
    moved = moved.add(tr.doc, make(block))
  }
  return moved
}

export function makeDecorations(doc: PmNode, make: (block: TextBlock) => Decoration[]): DecorationSet {
  return DecorationSet.create(doc, textBlocks(doc).flatMap(make))
}
