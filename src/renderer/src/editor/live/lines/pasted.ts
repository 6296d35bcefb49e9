// Lines and words that were cut and pasted, or dragged elsewhere. They are gone for a while, and then new ones with the same words
// stand there: whoever was writing in them goes on in these.
import type { Schema } from '@tiptap/pm/model'
import type { Mappable } from '@tiptap/pm/transform'
import * as Y from 'yjs'
import { isDeleted } from '../../schema'
import { MOVED_ALONG } from '../../schema/movedBlocks'
import { AT_ONCE, lineageOf, logSpans, RANKS, type Span } from '../../undo/copies'
import type { IdRange } from '../../undo/looks'
import { tellBack } from '../../undo/wishes'
import { linesIn, type SharedLine, sameLines } from './copied'
import { type Letter, LINE } from './letters'
import { nodeFinder } from './runs'
import type { Edit } from './typed'

interface Cut {
  pieces: readonly SharedLine[]
  /** What had been written by then. */
  clocks: Y.Transaction['beforeState']
}

const cuts = new WeakMap<Y.Doc, Cut>()

const STANDING = Symbol('standing')

/**
 * Where this user has pasted what others had brought back or remade meanwhile, and so stands elsewhere as well: tells what was written
 * since he had cut it.
 */
export const pastedWhatStands = ({ meta }: Y.Transaction): ((id: Y.ID) => boolean) | undefined =>
  meta.get(STANDING)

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
  { event, mapping, before }: Edit,
): void {
  const { doc: ydoc } = change
  const nodeBefore = nodeFinder(before)
  /** Struck-out words are cut as well, and not pasted. */
  const isPasted = (letter: Letter) => {
    const node = event === 'cut' && letter.before >= 0 ? nodeBefore(letter.before) : null
    return !node?.isInline || !isDeleted(node)
  }
  const takeOut = (): Cut => {
    const pieces = letters.length
      ? piecesIn(letters.filter(isPasted), mapping, 'before')
      : linesIn(change, fragment, schema).olds.map(({ words, items }) => ({
          words,
          items: items.map(({ id, length }) => ({ id, length })), // those that are deleted are soon joined
        }))
    return { pieces, clocks: change.beforeState }
  }
  if (event === 'cut') cuts.set(ydoc, takeOut())
  const isDropped = event === 'drop' || event === MOVED_ALONG
  const cut = isDropped ? takeOut() : event === 'paste' && cuts.get(ydoc)
  if (!cut) return
  const made = letters.length
    ? piecesIn(letters, mapping.invert(), 'after')
    : linesIn(change, fragment, schema).news
  const lineage = lineageOf(ydoc)
  // What he has pasted before, or whose cut he has undone, is only copied.
  const spans = sameLines(cut.pieces, made, RANKS.carried).filter(({ from }) => !lineage.isPlaced(from))
  const stands = ({ from, length }: Span) =>
    lineage.hasKin(from, length) &&
    Array.from({ length }, (_, i) => Y.createID(from.client, from.clock + i)).some(id => lineage.heirOf(id))
  const isNew = ({ client, clock }: Y.ID) => clock >= (cut.clocks.get(client) ?? 0)
  if (!isDropped && spans.some(stands)) change.meta.set(STANDING, isNew)
  logSpans(ydoc, spans, isDropped ? AT_ONCE : (cut.clocks.get(ydoc.clientID) ?? 0))
  const pasted = isDropped ? [] : spans.map(({ to, length }): IdRange => [to.client, to.clock, length])
  tellBack(ydoc, lineageOf(ydoc), pasted)
}
