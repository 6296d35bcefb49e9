// Lines that were moved while changes are tracked: the old ones stay, struck out, and the new ones stand as inserted. What others
// write in such a line is no part of the move, and stands with that half of it which stays.
import type { Node as PmNode } from '@tiptap/pm/model'
import { PluginKey } from '@tiptap/pm/state'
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

const wordsOf = (line: PmNode, half: Pick<Half, 'kind' | 'author'>): string =>
  line.children
    .filter(piece => isMoved(half, piece))
    .map(({ text = OBJECT }) => text)
    .join('')

/** Who has struck out all of a line that others have parted since: it ends as they have ended it. */
const partedBy = (first: PmNode, line: PmNode, kind: Half['kind']): string | undefined =>
  kind === 'struck' && line.children.every(piece => authorOf(piece, kind)) ? authorOf(first, kind) : undefined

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
  const isEnded = end?.kind === (kind === 'struck' ? 'del' : 'ins')
  const author = isEnded ? end.author : first ? partedBy(first, line, kind) : undefined
  if (!first || author === undefined) return null
  const isAdded = isMoved({ kind, author }, first) || authorOf(first, 'inserted') !== undefined
  const isNext = isEnded && above?.kind === end.kind && above.author === author
  if (!isAdded && !isNext && !mayBegin) return null
  const words = wordsOf(line, { kind, author })
  return words.trim() ? { pos, line, kind, author, words } : null
}

/** Whether somebody has written on in a line, or changed a part of it. */
function isLike({ words }: Half, other: Half): boolean {
  const { head, tail } = sameEnds(words, other.words)
  return (head + tail) * 2 >= words.length
}

function movedHalves(doc: PmNode, mayBegin: boolean): Record<Half['kind'], Half[]> {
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
  return all
}

/**
 * By their words and who has moved them; those that have changed since, by the lines beside them. `mayBegin`: whoever asks knows
 * which words are others', also where these stand first.
 */
export function movedLines(doc: PmNode, mayBegin = false): MovedLine[] {
  const { struck, inserted } = movedHalves(doc, mayBegin)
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

/** A line that others have parted where it was moved to, or where it was: all its parts, each with its place. */
export type Parted = { pos: number; line: PmNode }[]

/** Tells of words whether any of the lines ends with them. */
function endingTest(lines: Iterable<string>): (words: string) => boolean {
  const turned = (words: string) => words.split('').reverse().join('')
  const sorted = [...lines].map(turned).sort()
  return words => {
    const ending = turned(words)
    let low = 0
    let high = sorted.length
    while (low < high) {
      const middle = (low + high) >> 1
      if (sorted[middle] < ending) low = middle + 1
      else high = middle
    }
    return !!sorted[low]?.startsWith(ending)
  }
}

/** Only the last part ends as the line did. Together they have the words of the other half. */
export function partedLines(doc: PmNode, kind: Half['kind']): Parted[] {
  const found: Parted[] = []
  const linesBy = new Map<string, Set<string>>()
  for (const { author, words } of movedHalves(doc, false)[kind === 'struck' ? 'inserted' : 'struck'])
    linesBy.set(author, (linesBy.get(author) ?? new Set()).add(words))
  const endings = new Map([...linesBy].map(([author, lines]) => [author, endingTest(lines)]))
  if (!endings.size) return found
  doc.descendants((block, pos, parent, index) => {
    if (!block.isTextblock) return true
    const end = readBlockRevision(block.attrs.trackBlock)
    if (end?.kind !== (kind === 'struck' ? 'del' : 'ins')) return false
    const { author } = end
    const lines = linesBy.get(author)
    const parts: Parted = [{ pos, line: block }]
    let words = wordsOf(block, { kind, author })
    while (lines && !lines.has(words) && endings.get(author)!(words)) {
      const line = parent!.maybeChild(index - parts.length)
      const above = readBlockRevision(line?.attrs.trackBlock)
      if (!line?.isTextblock || (above?.kind === end.kind && above.author === author)) return false
      parts.unshift({ pos: parts[0].pos - line.nodeSize, line })
      const own = wordsOf(line, { kind, author })
      // An empty line that was struck, and one of others above it.
      if (!own && !words && !block.childCount && line.childCount) return false
      words = own + words
    }
    if (parts.length > 1 && lines?.has(words)) found.push(parts)
    return false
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

/** Where a text is shared, it is known of each moved letter and line that stands where the old one is, and where the new one. */
export const movedLetters = new PluginKey<() => Iterable<[struck: number, inserted: number]>>('movedLetters')

/** There it is also known where letters and lines stand more than once, as several people have moved them: the places of each. */
export const movedTwice = new PluginKey<() => number[][]>('movedTwice')

/** And which of the new lines others have joined to the one above where they had been: each behind a letter of it there. */
export const movedJoined = new PluginKey<() => [letter: number, line: number][]>('movedJoined')

/** A stretch of a line, and where it is to go. */
export interface Stray {
  from: number
  to: number
  at: number
}

/** The places of all letters and lines that are struck out, or inserted. */
function trackedPlaces(doc: PmNode, kind: Half['kind']): ReadonlySet<number> {
  const places = new Set<number>()
  doc.descendants((node, pos) => {
    if (node.isInline && authorOf(node, kind) !== undefined)
      for (let i = 0; i < node.nodeSize; i++) places.add(pos + i)
    const end = node.isTextblock ? readBlockRevision(node.attrs.trackBlock)?.kind : undefined
    if (end === (kind === 'struck' ? 'del' : 'ins')) places.add(pos)
  })
  return places
}

/** Finds what others have written in that half of moved lines which goes, and its places in the other one. */
export class GoingHalf {
  readonly #places: ReadonlyMap<number, number>
  readonly #staying: ReadonlySet<number>
  readonly #kind: Half['kind']

  /** `letters` are those that are known. Of the others, their words tell. */
  constructor(
    private readonly doc: PmNode,
    accept: boolean,
    letters: Iterable<[struck: number, inserted: number]>,
  ) {
    const [old, made] = (['struck', 'inserted'] as const).map(each => trackedPlaces(doc, each))
    // Where both halves were kept, they are two lines that have nothing to do with each other.
    const open = [...letters].filter(([struck, inserted]) => old.has(struck) && made.has(inserted))
    const pairs = [...movedLines(doc).flatMap(line => [...movedPlaces(line)]), ...open]
    this.#places = new Map(accept ? pairs : pairs.map(([struck, inserted]) => [inserted, struck]))
    this.#staying = new Set(this.#places.values())
    this.#kind = accept ? 'struck' : 'inserted'
  }

  /** Behind the same of the moved letters, and what others have written there; null in a line that was not moved. */
  placeOf(line: PmNode, pos: number, at: number): number | null {
    const end = pos + line.nodeSize - 1
    let last = at - 1
    while (last > pos && !this.#places.has(last)) last--
    let next = at
    while (last === pos && next < end && !this.#places.has(next)) next++
    if (next === end && last === pos) {
      const line = this.#places.get(pos)
      return line === undefined ? null : line + 1
    }
    if (last === pos) return this.#places.get(next)!
    let place = this.#places.get(last)! + 1
    const stayingEnd = this.doc.resolve(place).end()
    while (place < stayingEnd && !this.#staying.has(place)) place++
    return place
  }

  strayIn(line: PmNode, pos: number): Stray[] {
    const isKnown = (piece: PmNode, offset: number) => {
      for (let i = 0; i < piece.nodeSize; i++) if (this.#places.has(pos + 1 + offset + i)) return true
      return false
    }
    const pieces: { piece: PmNode; offset: number; isMoved: boolean }[] = []
    line.forEach((piece, offset) => void pieces.push({ piece, offset, isMoved: isKnown(piece, offset) }))
    const movers = new Set(
      pieces.flatMap(({ piece, isMoved }) => (isMoved ? [authorOf(piece, this.#kind)] : [])),
    )
    // Where words were pasted into a line, only what stands among them was written there since.
    const isLine = this.#kind === 'struck' || this.#places.has(pos)
    const [first, last] = [pieces.findIndex(each => each.isMoved), pieces.findLastIndex(each => each.isMoved)]
    /** Others may have struck a part of the old line as well: that is no word of theirs. */
    const isOthers = ({ piece, isMoved }: (typeof pieces)[number], i: number) => {
      const author = authorOf(piece, this.#kind)
      if (isMoved || author !== undefined) return !isMoved && this.#kind === 'inserted' && !movers.has(author)
      return isLine || (i > first && i < last)
    }
    return pieces.filter(isOthers).flatMap(({ piece, offset }) => {
      const from = pos + 1 + offset
      const at = this.placeOf(line, pos, from)
      return at === null ? [] : [{ from, to: from + piece.nodeSize, at }]
    })
  }
}
