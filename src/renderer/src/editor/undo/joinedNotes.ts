// The text of a footnote or endnote that two people have changed at once. It is stored whole, with the note's mark: here both texts
// are put together letter by letter.

import { matches, sameEnds } from '../../../../common/matches'
import { documentSchema, type NodeJson } from '../schema'

/** A letter or an object of a line, the end of a line, or a block that is no line. */
interface Piece {
  key: string
  /** All of a letter but itself: neighbours that share it are one text. */
  look?: string
  node: NodeJson
  kind: 'inline' | 'end' | 'block'
}

/** The same for equal nodes, however much is written out: files say what is set alone, editors all. */
function formOf(node: NodeJson): string {
  try {
    return JSON.stringify(documentSchema().nodeFromJSON(node))
  } catch {
    return JSON.stringify(node) // one that only a newer version knows
  }
}

const piece = (node: NodeJson, kind: Piece['kind']): Piece => ({ key: kind + formOf(node), node, kind })

const isLine = ({ type, content }: NodeJson) =>
  type === 'paragraph' && !content?.some(({ content }) => content?.length)

function lettersOf(node: NodeJson): Piece[] {
  if (node.text === undefined) return [piece(node, 'inline')]
  const look = formOf({ ...node, text: ' ' })
  return [...node.text].map(text => ({ key: text + look, look, node: { ...node, text }, kind: 'inline' }))
}

function piecesOf(blocks: readonly NodeJson[]): Piece[] {
  return blocks.flatMap(block => {
    if (!isLine(block)) return [piece(block, 'block')]
    const { content = [], ...line } = block
    return [...content.flatMap(lettersOf), piece(line, 'end')]
  })
}

function blocksOf(pieces: readonly Piece[]): NodeJson[] {
  const blocks: NodeJson[] = []
  let line: NodeJson[] = []
  let lastLook: string | undefined
  const end = (node: NodeJson) => {
    blocks.push({ ...node, ...(line.length && { content: line }) })
    line = []
  }
  for (const { kind, node, look } of pieces) {
    if (kind === 'end') end(node)
    else if (kind === 'inline') {
      const last = line.at(-1)
      if (last && look && look === lastLook)
        line[line.length - 1] = { ...last, text: `${last.text}${node.text}` }
      else line.push(node)
      lastLook = look
    } else {
      if (line.length) end({ type: 'paragraph' })
      blocks.push(node)
    }
  }
  if (line.length) end({ type: 'paragraph' })
  return blocks
}

const isOfWord = ({ node }: Piece) => /^[\p{L}\p{M}\p{N}]$/u.test(node.text ?? '')

const isBlank = ({ node }: Piece) => node.text === ' '

/** Where each word begins, and all else that stands by itself. Blanks belong to what they follow, so a new word has one place. */
function wordsOf(pieces: readonly Piece[]): number[] {
  const starts: number[] = []
  pieces.forEach((each, i) => {
    if (!i || !(isBlank(each) || (isOfWord(each) && isOfWord(pieces[i - 1])))) starts.push(i)
  })
  return [...starts, pieces.length]
}

const lengthAt = (starts: readonly number[], word: number) =>
  (starts[word + 1] ?? starts[word]) - starts[word]

/** For each piece before, its place after: by whole words, and of a changed one by its two ends. */
function placesIn(before: readonly Piece[], after: readonly Piece[]): Map<number, number> {
  const [was, is] = [wordsOf(before), wordsOf(after)]
  const keys = (pieces: readonly Piece[], starts: readonly number[]) =>
    starts.slice(0, -1).map((start, i) => {
      const word = pieces.slice(start, starts[i + 1])
      return word
        .filter((each, n) => !n || !isBlank(each)) // the last word of a line has none behind it
        .map(({ key }) => key)
        .join('')
    })
  const places = new Map<number, number>()
  let [a, b] = [0, 0]
  for (const [i, j] of [...matches(keys(before, was), keys(after, is)), [was.length - 1, is.length - 1]]) {
    const [old, changed] = [before.slice(a, was[i]), after.slice(b, is[j])].map(part =>
      part.map(({ key }) => key),
    )
    const { head, tail } = sameEnds(old, changed)
    for (let n = 0; n < head; n++) places.set(a + n, b + n)
    for (let n = 1; n <= tail; n++) places.set(was[i] - n, is[j] - n)
    const length = Math.min(lengthAt(was, i), lengthAt(is, j))
    for (let n = 0; n < length; n++) places.set(was[i] + n, is[j] + n)
    ;[a, b] = [was[i] + length, is[j] + length]
  }
  return places
}

/** What was written before each piece, and behind the last one. */
function addedTo(length: number, after: readonly Piece[], places: ReadonlyMap<number, number>): Piece[][] {
  const added: Piece[][] = Array.from({ length: length + 1 }, () => [])
  let from = 0
  let gap = 0
  for (let i = 0; i <= length; i++) {
    const place = i === length ? after.length : places.get(i)
    if (place === undefined) continue
    added[gap] = after.slice(from, place)
    ;[from, gap] = [place + 1, i + 1]
  }
  return added
}

/**
 * What two have written in one place, if most of it is the same: then one of them has joined these texts already, and it stands once.
 */
function sameOf(now: readonly Piece[], changed: readonly Piece[]): Piece[] | null {
  const places = placesIn(now, changed)
  if (places.size * 2 < Math.min(now.length, changed.length)) return null
  let from = 0
  const both = now.flatMap((each, i) => {
    const place = places.get(i)
    if (place === undefined) return [each]
    const added = changed.slice(from, place)
    from = place + 1
    return [...added, each]
  })
  return [...both, ...changed.slice(from)]
}

/** The lines of a note now, with what `changed` has made of those before. */
export function joinLines(
  before: readonly NodeJson[],
  changed: readonly NodeJson[],
  now: readonly NodeJson[],
): NodeJson[] {
  const [old, one, other] = [before, changed, now].map(piecesOf)
  const [ones, others] = [one, other].map(after => placesIn(old, after))
  const [own, theirs] = [addedTo(old.length, one, ones), addedTo(old.length, other, others)]
  const joined: Piece[] = []
  for (let from = 0, to = 0; to <= old.length; to++) {
    const isLeft = ones.has(to) && others.has(to)
    if (!isLeft && to < old.length) continue
    // Where nothing is left of what stood between them, these are one place.
    const [now, changed] = [theirs, own].map(added => added.slice(from, to + 1))
    const apart = () => now.flatMap((each, i) => sameOf(each, changed[i]) ?? [...each, ...changed[i]])
    joined.push(...(sameOf(now.flat(), changed.flat()) ?? apart()), ...old.slice(to, to + 1))
    from = to + 1
  }
  return blocksOf(joined)
}

const EMPTY: NodeJson = { type: 'doc', content: [{ type: 'paragraph' }] }

function read(content: unknown): NodeJson | null {
  if (!content) return EMPTY
  try {
    const doc = JSON.parse(String(content))
    return Array.isArray(doc?.content) ? doc : null
  } catch {
    return null
  }
}

/** The same of the JSON text that a note's mark holds. */
export function joinNoteTexts(before: unknown, changed: unknown, now: unknown): unknown {
  if (changed === before || changed === now) return now
  if (now === before) return changed
  const [old, one, other] = [before, changed, now].map(read)
  if (!old || !one || !other) return now
  return JSON.stringify({ ...other, content: joinLines(old.content!, one.content!, other.content!) })
}
