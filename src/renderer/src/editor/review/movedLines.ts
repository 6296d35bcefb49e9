// Lines that were moved while changes are tracked: the old ones stay, struck out, and the new ones stand as inserted. What others
// write in such a line is no part of the move, and stands with that half of it which stays.
import type { Node as PmNode } from '@tiptap/pm/model'
import { sameEnds } from '../../../../common/matches'
import { type BlockRevision, readBlockRevision } from '../schema/revisions'

const OBJECT = '\ufffc'
const KINDS = { struck: 'deletion', inserted: 'insertion' } as const

/** The place of one half of a moved line, with the words that were moved. */
interface Half {
  pos: number
  line: PmNode
  kind: keyof typeof KINDS
  author: string
  words: string
}

export interface MovedLine {
  struck: Half
  inserted: Half
}

const authorOf = (piece: PmNode, kind: Half['kind']): string | undefined =>
  piece.marks.find(({ type }) => type.name === KINDS[kind])?.attrs.author

/** Others may have struck a part of the old line as well: that is no word of theirs. */
const isMoved = ({ kind, author }: Pick<Half, 'kind' | 'author'>, piece: PmNode) => {
  const by = authorOf(piece, kind)
  return by === author || (kind === 'struck' && by !== undefined)
}

/**
 * With its end. Where a part of a line was moved, what stands before that is no part of it, and nobody has added it. That may be so in the
 * first of several lines alone: `above` is the end of the one before.
 */
function halfOf(
  line: PmNode,
  pos: number,
  kind: Half['kind'],
  above: BlockRevision | null,
  mayBegin: boolean,
): Half | null {
  const end = readBlockRevision(line.attrs.trackBlock)
  const { firstChild: first } = line
  if (!first || end?.kind !== (kind === 'struck' ? 'del' : 'ins')) return null
  const { author } = end
  const isAdded = isMoved({ kind, author }, first) || authorOf(first, 'inserted') !== undefined
  const isNext = above?.kind === end.kind && above.author === author
  if (!isAdded && !isNext && !mayBegin) return null
  const words = line.children
    .filter(piece => isMoved({ kind, author }, piece))
    .map(({ text = OBJECT }) => text)
    .join('')
  return words.trim() ? { pos, line, kind, author, words } : null
}

/** Whether somebody has written on in a line, or changed a part of it. */
function isLike({ words }: Half, other: Half): boolean {
  const { head, tail } = sameEnds(words, other.words)
  return (head + tail) * 2 >= words.length
}

/**
 * By their words and who has moved them; those that have changed since, by the lines beside them. `mayBegin`: whoever asks knows
 * which words are others', also where these stand first.
 */
export function movedLines(doc: PmNode, mayBegin = false): MovedLine[] {
  const all = { struck: [] as Half[], inserted: [] as Half[] }
  let above: BlockRevision | null = null
  doc.descendants((node, pos) => {
    if (!node.isTextblock) return true
    for (const kind of ['struck', 'inserted'] as const) {
      const half = halfOf(node, pos, kind, above, mayBegin)
      if (half) all[kind].push(half)
    }
    above = readBlockRevision(node.attrs.trackBlock)
    return false
  })
  const { struck, inserted } = all
  const byWords = new Map<string, number[]>()
  const keyOf = ({ author, words }: Half) => JSON.stringify([author, words])
  for (const [i, half] of inserted.entries())
    byWords.get(keyOf(half))?.push(i) ?? byWords.set(keyOf(half), [i])
  const pairs = new Map<number, number>()
  const taken = new Set<number>()
  const pair = (old: number, now: number) => {
    pairs.set(old, now)
    taken.add(now)
  }
  for (const [i, half] of struck.entries()) {
    const place = byWords.get(keyOf(half))?.shift()
    if (place !== undefined) pair(i, place)
  }
  for (const step of [1, -1])
    for (const i of step > 0 ? struck.keys() : [...struck.keys()].reverse()) {
      const beside = pairs.get(i - step)
      const place = beside === undefined ? -1 : beside + step
      const [old, now] = [struck[i], inserted[place]]
      if (pairs.has(i) || !now || taken.has(place) || now.author !== old.author || !isLike(old, now)) continue
      pair(i, place)
    }
  return [...pairs].map(([old, now]) => ({ struck: struck[old], inserted: inserted[now] }))
}

/** Where a place in one half of a line is in the other: behind the same of the moved words, and what others have written there. */
export function placeInOther(from: Half, to: Half, pos: number): number {
  let count = 0
  from.line.forEach((piece, offset) => {
    const passed = Math.min(pos - from.pos - 1 - offset, piece.nodeSize)
    if (passed > 0 && isMoved(from, piece)) count += passed
  })
  const { head } = sameEnds(from.words, to.words)
  let left = count <= head ? count : Math.max(head, to.words.length - from.words.length + count)
  let place = 0
  for (const piece of to.line.children) {
    const isOwn = isMoved(to, piece)
    if (isOwn && !left) break
    const size = isOwn ? Math.min(left, piece.nodeSize) : piece.nodeSize
    place += size
    if (!isOwn) continue
    left -= size
    if (size < piece.nodeSize) break
  }
  return to.pos + 1 + place
}

/** A stretch of a line, and where it is to go. */
export interface Stray {
  from: number
  to: number
  at: number
}

/** What stands in one half of moved lines and was not moved with them. */
export const strayIn = (from: Half, to: Half): Stray[] => {
  const found: Stray[] = []
  from.line.forEach((piece, offset) => {
    const start = from.pos + 1 + offset
    if (!isMoved(from, piece))
      found.push({ from: start, to: start + piece.nodeSize, at: placeInOther(from, to, start) })
  })
  return found
}

/** The places of the words that were moved, each in its old line and in the new one; first those of the lines themselves. */
export function* movedPlaces({ struck, inserted }: MovedLine): Generator<[struck: number, inserted: number]> {
  yield [struck.pos, inserted.pos]
  const placesIn = (half: Half) => {
    const places: number[] = []
    half.line.forEach((piece, offset) => {
      if (isMoved(half, piece))
        for (let i = 0; i < piece.nodeSize; i++) places.push(half.pos + 1 + offset + i)
    })
    return places
  }
  const [old, now] = [placesIn(struck), placesIn(inserted)]
  const { head, tail } = sameEnds(struck.words, inserted.words)
  for (let i = 0; i < head; i++) yield [old[i], now[i]]
  for (let i = 1; i <= tail; i++) yield [old.at(-i)!, now.at(-i)!]
}
