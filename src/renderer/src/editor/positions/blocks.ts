// Decorations that depend on nothing but the text block they stand in: an edit makes only those blocks anew.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { type Decoration, DecorationSet } from '@tiptap/pm/view'
import { sameEnds } from '../../../../common/matches'
import { mappingOf, moveDecorations } from './difference'

export interface TextBlock {
  node: PmNode
  pos: number
}

/** Past this many, all blocks count as changed: to look each one up takes longer than to make them all anew. */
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

const computed = new WeakMap<Transaction, TextBlock[]>()

/** The text blocks that a transaction brought, moved, wrote in or formatted. All others are as they were. */
function changedBlocks(tr: Transaction): TextBlock[] {
  let blocks = computed.get(tr)
  if (!blocks) {
    blocks = findChanged(tr)
    computed.set(tr, blocks)
  }
  return blocks
}

function findChanged(tr: Transaction): TextBlock[] {
  const ranges = changedRanges(tr)
  if (ranges.length > MANY_BLOCKS) return textBlocks(tr.doc)
  const found: TextBlock[] = []
  compare(tr.before, tr.doc, 0, found)
  const blocks = new Map(found.map(block => [block.pos, block]))
  // A block that is cut out and put in again is the same node, but nothing that stood in it came along.
  for (const { from, to } of ranges)
    tr.doc.nodesBetween(Math.max(0, from - 1), Math.min(to + 1, tr.doc.content.size), (node, pos) => {
      if (node.isTextblock) blocks.set(pos, { node, pos })
      return !node.isTextblock
    })
  return [...blocks.values()]
}

/** Where the new document has what a transaction put in or drew together. */
function changedRanges(tr: Transaction): { from: number; to: number }[] {
  const { maps } = mappingOf(tr)
  const ranges: { from: number; to: number }[] = []
  maps.forEach((map, i) => {
    const later = maps.slice(i + 1)
    const now = (pos: number, side: number) => later.reduce((place, next) => next.map(place, side), pos)
    map.forEach((_from, _to, from, to) => {
      ranges.push({ from: now(from, -1), to: now(to, 1) })
    })
  })
  return ranges
}

function compare(a: PmNode | null, b: PmNode, start: number, blocks: TextBlock[]): void {
  const { head: first, tail } = sameEnds(a?.children ?? [], b.children)
  const [endA, endB] = [(a?.childCount ?? 0) - tail, b.childCount - tail]
  let pos = start
  for (let i = 0; i < first; i++) pos += b.children[i].nodeSize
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
