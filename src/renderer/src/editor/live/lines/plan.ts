// What a delivery that moved lines leaves to be done here.
import type { Node as PmNode } from '@tiptap/pm/model'
import { type EditorState, TextSelection } from '@tiptap/pm/state'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import type * as Y from 'yjs'
import type { OwnDeletions } from './deleted'
import { type Letter, LINE, readLetters } from './letters'
import { followCopies, type Place, placeOf } from './rebase'
import { unseenIn } from './seen'

/** Letters that go to one place. */
export interface Move {
  at: number
  letters: Letter[]
}

export interface Plan {
  doc: PmNode
  before: EditorState
  moves: Move[]
  /** Where the ends of the selection belong: behind so many letters of a move, or at a place of their own. */
  anchor: Caret | null
  head: Caret | null
  copies: [Y.ID, Y.ID][]
  /** Copies of what was deleted here. */
  returned: Letter[]
}
export type Caret = { at: number; move?: Move; offset: number }

const positionOf = ({ beside, isBehind }: Place) => beside.after + Number(isBehind)

export function planFor(
  change: Y.Transaction,
  binding: ProsemirrorBinding,
  before: EditorState,
  doc: PmNode,
  deletions: OwnDeletions,
): Plan | null {
  const unseen = unseenIn(change)
  if (!unseen) return null
  const letters = readLetters(change, binding.type, before.doc, unseen.isUnseen)
  if (!letters.length) return null
  if (unseen.isRestore) {
    // The others wanted the earlier text and nothing else; this device offers what was written here.
    const strays = letters.filter(
      letter => letter.isUnseen && letter.char !== LINE && unseen.isOwn(letter.id),
    )
    return { doc, before, moves: [], anchor: null, head: null, copies: [], returned: strays }
  }
  const course = followCopies(letters)

  // How many known letters stand before each letter now: the same number is the same place.
  const ranks = new Map<Letter, number>()
  let rank = 0
  for (const letter of letters) {
    ranks.set(letter, rank)
    if (letter.after >= 0 && !letter.isUnseen) rank++
  }
  const moves = new Map<number, Move & { isRight: boolean }>()
  const moveOf = new Map<Letter, Move>()
  letters.forEach((letter, i) => {
    if (!letter.isUnseen || letter.char === LINE || !unseen.isOwn(letter.id)) return
    const place = placeOf(i, letters, course)
    if (!place) return
    const at = positionOf(place)
    const isRight =
      letter.after >= 0 && ranks.get(letter) === ranks.get(place.beside)! + Number(place.isBehind)
    const move = moves.get(at) ?? { at, letters: [], isRight: true }
    move.letters.push(letter)
    move.isRight &&= isRight
    moves.set(at, move)
    moveOf.set(letter, move)
  })
  for (const [letter, move] of moveOf) if (moves.get(move.at)!.isRight) moveOf.delete(letter)

  const besideLetter = (letter: Letter, isBehind: boolean): Caret | null => {
    const move = moveOf.get(letter)
    if (move) return { at: move.at, move, offset: move.letters.indexOf(letter) + Number(isBehind) }
    return letter.after < 0 ? null : { at: letter.after + Number(isBehind), offset: 0 }
  }
  const caretFor = (pos: number): Caret | null => {
    const next = letters.findIndex(letter => letter.before >= pos)
    const at = next < 0 ? letters.length : next
    const left = letters.slice(0, at).findLast(letter => letter.before >= 0)
    if (!left || (next < 0 && pos > left.before + 1)) return null
    if (left.isUnseen && left.char !== LINE) return besideLetter(left, true)
    const right = letters[at]
    if (left.char === LINE && right?.isUnseen && right.char !== LINE) return besideLetter(right, false)
    const place = placeOf(at, letters, course)
    return place && { at: positionOf(place), offset: 0 }
  }
  const { selection } = before
  const hasCaret = selection instanceof TextSelection
  const copies: [Y.ID, Y.ID][] = []
  for (const [letter, copy] of course) if (copy && copy !== letter) copies.push([letter.id, copy.id])
  return {
    doc,
    before,
    moves: [...moves.values()].filter(({ isRight }) => !isRight),
    anchor: hasCaret ? caretFor(selection.anchor) : null,
    head: hasCaret ? caretFor(selection.head) : null,
    copies,
    returned: deletions.copiesIn(
      change,
      unseen.copying,
      letters,
      new Set(course.values() as Iterable<Letter>),
    ),
  }
}
