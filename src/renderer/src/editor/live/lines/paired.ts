// Blocks are known again by the lines that they hold. The binding pairs those that an edit has changed by their numbers: it would write
// a list anew of which an item has become a heading, with all that others are doing in it. Here each block that is still there gets the
// number that it has now, before the binding writes what is in it.
//
// Nothing in a shared document can move, so a block that now stands among others, as after a sort, is written anew at its place, whole.
// The letters of one are never written into another: then nobody could tell which letters are copies of which.
import type { Node as PmNode } from '@tiptap/pm/model'
import { type ProsemirrorBinding, updateYFragment } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { risingRow, sameEnds } from '../../../../../common/matches'

/**
 * Commands make cells and rows anew, but never the lines in them. Where one begins with what another one began with, it is that line,
 * with other looks or behind a new one.
 */
function allSignsOf(block: PmNode): PmNode[] {
  if (!block.isTextblock && !block.isLeaf) return block.children.flatMap(allSignsOf)
  return block.firstChild ? [block, block.firstChild] : [block]
}

export interface KeptLines {
  /** By a present line, the one that it was, where nothing in it tells: an empty one, behind new ones. */
  lines: ReadonlyMap<PmNode, PmNode>
  /** What tells nothing, since it is written anew: the words of a line that has left what is below it to another one. */
  parted: ReadonlySet<PmNode>
  /** No others are there any more. */
  areAll?: true
}

/** Which of the old blocks each of the present ones was, by their numbers. */
function sourcesOf(old: readonly PmNode[], now: readonly PmNode[], kept?: KeptLines): (number | undefined)[] {
  const signsOf = (block: PmNode) => allSignsOf(block).filter(sign => !kept?.parted.has(sign))
  const homes = new Map(old.flatMap((block, i) => signsOf(block).map(sign => [sign, i] as const)))
  const homeOf = (block: PmNode, signOf = (sign: PmNode): PmNode | undefined => sign) => {
    for (const sign of signsOf(block)) {
      const home = homes.get(signOf(sign)!)
      // What has come into a list above its points may have been no list.
      if (home !== undefined && old[home].type === block.type) return home
    }
    return undefined
  }
  const known = now.map(block => (kept?.lines.size ? homeOf(block, sign => kept.lines.get(sign)) : undefined))
  const reserved = new Set(known)
  const taken = new Set<number>()
  return now.map((block, i) => {
    const source = known[i] ?? homeOf(block)
    if (source === undefined || taken.has(source) || (known[i] !== source && reserved.has(source)))
      return undefined
    taken.add(source)
    return source
  })
}

interface Pairs {
  /** Old and present numbers of the blocks that are still there in the same order. */
  staying: readonly (readonly [source: number, place: number])[]
  /** Where the changed blocks end. */
  end: readonly [source: number, place: number]
  start: number
  hasMoved: boolean
}

/** Null where there is nothing to compare. */
function pairsOf(before: PmNode, after: PmNode, kept?: KeptLines): Pairs | null {
  if (before.content === after.content || before.isTextblock || after.isTextblock) return null
  const [old, now] = [before.children, after.children]
  const { head: start, tail } = sameEnds(old, now)
  const end = [old.length - tail, now.length - tail] as const
  const sources = sourcesOf(old.slice(start, end[0]), now.slice(start, end[1]), kept)
  const known = sources.flatMap((source, i) =>
    source === undefined ? [] : [[start + i, start + source] as const],
  )
  const staying = risingRow(known).map(([place, source]) => [source, place] as const)
  return { staying, end, start, hasMoved: staying.length < known.length }
}

/** Whether an edit has put blocks into another order. */
export function movesBlocks(before: PmNode, after: PmNode): boolean {
  const pairs = pairsOf(before, after)
  return (
    !!pairs &&
    (pairs.hasMoved ||
      pairs.staying.some(([source, place]) => movesBlocks(before.child(source), after.child(place))))
  )
}

const lettersOf = (text: Y.XmlText): string =>
  text
    .toDelta()
    .map(({ insert }: { insert: unknown }) => insert)
    .join('')

/**
 * A line that takes the place of another one shares whole words with it: the binding would keep a figure's last digit, and whoever writes
 * there would go on in the middle of the new figure.
 */
function partWords(line: Y.XmlElement, now: PmNode): void {
  const text = line.length === 1 ? line.get(0) : null
  if (!(text instanceof Y.XmlText) || !now.childCount || !now.children.every(({ isText }) => isText)) return
  const [old, made] = [lettersOf(text), now.textContent]
  if (old === made) return
  let { head, tail } = sameEnds(old, made)
  while (head && /\S/.test(old[head - 1])) head--
  while (tail && /\S/.test(old[old.length - tail])) tail--
  text.delete(head, old.length - tail - head)
}

/** The same for all lines in a block that another one replaces. */
function partWordsIn(block: unknown, now: PmNode): void {
  if (!(block instanceof Y.XmlElement) || block.nodeName !== now.type.name) return
  if (now.isTextblock) partWords(block, now)
  else if (block.length === now.childCount)
    for (const [i, child] of block.toArray().entries()) partWordsIn(child, now.child(i))
}

/**
 * Before the binding writes the edit, within the same transaction. What this answers is called when it has: the binding notes only the
 * outermost block that it finds written, and would show the others as they were.
 */
export function pairBlocks(
  binding: ProsemirrorBinding,
  before: PmNode,
  after: PmNode,
  keptLines?: KeptLines,
): () => void {
  const written = new Map<Y.XmlFragment, PmNode>()
  const pair = (type: unknown, before: PmNode, after: PmNode): void => {
    const pairs = pairsOf(before, after, keptLines)
    if (!pairs || !(type instanceof Y.XmlFragment) || type.length !== before.childCount) return
    written.set(type, after)
    const { staying, start, hasMoved } = pairs
    const children = type.toArray()
    let [oldEnd, nowEnd] = pairs.end
    /** Between two that stay, the others are paired by their numbers, as far as these go. */
    const evenBehind = (source: number, place: number) => {
      const [gone, made] = [oldEnd - source - 1, nowEnd - place - 1]
      const isParted = before.children.slice(source + 1, oldEnd).some(block => keptLines?.parted.has(block))
      const kept = hasMoved || isParted || keptLines?.areAll ? 0 : Math.min(gone, made)
      for (let i = 1; i <= kept; i++) partWordsIn(children[source + i], after.child(place + i))
      if (gone > kept) type.delete(source + 1 + kept, gone - kept)
      const blocks = after.children.slice(place + 1 + kept, nowEnd)
      const elements = blocks.map(block => new Y.XmlElement(block.type.name))
      if (elements.length) type.insert(source + 1 + kept, elements)
      for (const [i, element] of elements.entries()) updateYFragment(binding.doc, element, blocks[i], binding)
      ;[oldEnd, nowEnd] = [source, place]
    }
    // From the last one on, so that those before it keep their places.
    for (const [source, place] of staying.toReversed()) {
      evenBehind(source, place)
      pair(children[source], before.child(source), after.child(place))
    }
    evenBehind(start - 1, start - 1)
  }
  pair(binding.type, before, after)
  return () => {
    for (const [block, node] of written) binding.mapping.set(block, node)
  }
}
