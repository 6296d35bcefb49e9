// Lines and words that were cut and pasted. They are gone for a while, and then new ones with the same words stand elsewhere: whoever
// was writing in them goes on there.
import type { Schema } from '@tiptap/pm/model'
import type { Mappable } from '@tiptap/pm/transform'
import type * as Y from 'yjs'
import { lineageOf, logSpans, RANKS } from '../../undo/copies'
import { linesIn, type SharedLine, sameLines } from './copied'
import { type Letter, LINE } from './letters'
import type { Edit } from './typed'

const cuts = new WeakMap<Y.Doc, readonly SharedLine[]>()

interface Piece extends SharedLine {
  items: { id: Y.ID; length: number }[]
}

function addTo({ items }: Piece, { id }: Letter): void {
  const last = items.at(-1)
  if (last?.id.client === id.client && last.id.clock + last.length === id.clock) last.length++
  else items.push({ id, length: 1 })
}

/**
 * What an edit has taken out of the text, or put into it, in pieces of one line each. What it has only copied elsewhere does not
 * count, such as the rest of a line in which something was pasted.
 */
function piecesIn(letters: readonly Letter[], mapping: Mappable, when: 'before' | 'after'): Piece[] {
  const other = when === 'before' ? 'after' : 'before'
  const pieces: Piece[] = []
  let piece: Piece | null = null
  let start: Letter | null = null
  const begin = (): Piece => {
    const made = { words: '', items: [] }
    // The start of a line goes with the first of its words, whichever of two joined lines the shared document has kept.
    if (start && start[other] < 0) addTo(made, start)
    pieces.push(made)
    return made
  }
  for (const letter of letters) {
    if (letter[when] < 0) continue
    const isMeant = letter[other] < 0 && mapping.mapResult(letter[when]).deletedAfter
    if (letter.char === LINE) {
      start = letter
      piece = isMeant ? begin() : null
      continue
    }
    if (isMeant) {
      piece ??= begin()
      piece.words += letter.char
      addTo(piece, letter)
    } else piece = null
    start = null
  }
  return pieces
}

/** To be called at the end of the edit, with the letters of the lines that it has changed: none of a very large change. */
export function noteCutAndPaste(
  change: Y.Transaction,
  fragment: Y.XmlFragment,
  schema: Schema,
  letters: readonly Letter[],
  { event, mapping }: Edit,
): void {
  const { doc: ydoc } = change
  if (event === 'cut') {
    const pieces = letters.length
      ? piecesIn(letters, mapping, 'before')
      : linesIn(change, fragment, schema).olds.map(({ words, items }) => ({
          words,
          items: items.map(({ id, length }) => ({ id, length })), // those that are deleted are soon joined
        }))
    cuts.set(ydoc, pieces)
  }
  const cut = event === 'paste' && cuts.get(ydoc)
  if (!cut) return
  const made = letters.length
    ? piecesIn(letters, mapping.invert(), 'after')
    : linesIn(change, fragment, schema).news
  const lineage = lineageOf(ydoc)
  // What he has pasted before, or whose cut he has undone, is only copied.
  const spans = sameLines(cut, made, RANKS.returned).filter(({ from }) => !lineage.isPlaced(from))
  logSpans(ydoc, spans)
}
