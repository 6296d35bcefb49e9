// What proofing reads: the text of each paragraph, with every letter's place in the document.
import type { Node as PmNode } from '@tiptap/pm/model'

export interface Piece {
  text: string
  pos: number
}

/** Stands for what is not read: pictures, fields, links, code, deleted text. It joins no two words. */
const UNREAD = '\ufffc'

const isUnread = (node: PmNode) =>
  !node.isText ||
  node.marks.some(
    ({ type, attrs }) =>
      ['deletion', 'code', 'link'].includes(type.name) || (type.name === 'proofLanguage' && attrs.noProof),
  )

export function piecesOf(block: PmNode, start: number): Piece[] {
  const pieces: Piece[] = []
  block.forEach((node, offset) => {
    if (node.type.spec.isPlace) return // a bookmark in a word parts no letters
    pieces.push({ text: isUnread(node) ? UNREAD : node.text!, pos: start + offset })
  })
  return pieces
}

export const textOf = (pieces: readonly Piece[]) => pieces.map(piece => piece.text).join('')

/** The document range of a match. Between two pieces it starts in the later one and ends in the earlier one. */
export function rangeOf(pieces: readonly Piece[], start: number, end: number): { from: number; to: number } {
  return { from: placeOf(pieces, start, false), to: placeOf(pieces, end, true) }
}

function placeOf(pieces: readonly Piece[], offset: number, isEnd: boolean): number {
  let before = 0
  for (const { text, pos } of pieces) {
    const within = offset - before
    if (within < text.length || (isEnd && within === text.length)) return pos + within
    before += text.length
  }
  const last = pieces.at(-1)
  return last ? last.pos + last.text.length : 0
}

export interface TextCounts {
  words: number
  withSpaces: number
  noSpaces: number
}

export function countText(text: string): TextCounts {
  const trimmed = text.trim()
  return {
    words: trimmed ? trimmed.split(/\s+/).length : 0,
    withSpaces: Array.from(text.replaceAll('\n', '')).length,
    noSpaces: Array.from(text.replace(/\s+/g, '')).length,
  }
}
