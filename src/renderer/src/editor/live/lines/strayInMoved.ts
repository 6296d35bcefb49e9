// Somebody else has moved lines while changes are tracked: the old ones are only struck out. What this user had written in them
// without having heard of it goes to the new ones, with his caret.
import type { EditorState } from '@tiptap/pm/state'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { unconfirmedOf } from '../../../lib/unconfirmed'
import { movedLines, placeInOther, strayIn } from '../../review/movedLines'
import { placesOf } from './givingLooks'
import type { Letter } from './letters'
import type { Caret, Move } from './plan'
import { readRuns } from './runs'

export interface Strays {
  before: EditorState
  moves: Move[]
  lineMoves: []
  anchor?: Caret
  head?: Caret
}

/** `names` has the lines whose ends were struck just now. */
export function strayInMoved(
  names: readonly string[],
  binding: ProsemirrorBinding,
  before: EditorState,
  hasKeyboard: boolean,
): Strays | null {
  const { doc, selection } = before
  const places = new Set(placesOf(names, binding, doc).values())
  const moved = places.size ? movedLines(doc, true).filter(({ struck }) => places.has(struck.pos)) : []
  if (!moved.length) return null
  const unconfirmed = unconfirmedOf(binding.doc)
  const lettersIn = (from: number, to: number): Letter[] => {
    const letters: Letter[] = []
    readRuns(
      binding,
      doc,
      (_block, start, end) => start <= from && end > from,
      ({ id, length, content }, pos) => {
        if (!(content instanceof Y.ContentString)) return
        for (let i = Math.max(0, from - pos); i < length && pos + i < to; i++)
          letters.push({
            char: content.str[i],
            id: Y.createID(id.client, id.clock + i),
            before: pos + i,
            after: pos + i,
            follows: true,
          })
      },
    )
    return letters
  }
  const moves = moved.flatMap(({ struck, inserted }) =>
    strayIn(struck, inserted).flatMap(({ from, to, at }): Move[] => {
      const letters = lettersIn(from, to)
      return letters.length === to - from && letters.every(({ id }) => unconfirmed.has(id))
        ? [{ at, letters }]
        : []
    }),
  )
  const caretAt = (pos: number): Caret | undefined => {
    for (const move of moves) {
      const start = move.letters[0].before
      if (pos > start && pos <= start + move.letters.length) return { at: move.at, move, offset: pos - start }
    }
    const line = moved.find(({ struck: { pos: start, line } }) => pos > start && pos < start + line.nodeSize)
    return line && { at: placeInOther(line.struck, line.inserted, pos), offset: 0 }
  }
  const [anchor, head] = hasKeyboard ? [selection.anchor, selection.head].map(caretAt) : []
  if (!moves.length && !(anchor && head)) return null
  return { before, moves, lineMoves: [], ...(anchor && head && { anchor, head }) }
}
