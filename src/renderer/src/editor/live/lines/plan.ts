// What a delivery that moved lines leaves to be done here.
import type { Node as PmNode } from '@tiptap/pm/model'
import { type EditorState, TextSelection } from '@tiptap/pm/state'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import type * as Y from 'yjs'
import { mappingBetween } from '../../positions'
import type { OwnDeletions } from './deleted'
import { type Letter, LINE, readLetters } from './letters'
import { type OrphanedLine, orphanedLines } from './orphaned'
import { type Course, followCopies, type Place, placeOf } from './rebase'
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
  /** Letters that must not stay, such as copies of what was deleted here. */
  returned: Letter[]
  orphans: Orphans | null
}

/** What someone else deleted under this user's hands. */
export interface Orphans {
  lines: OrphanedLine[]
  /** In the present document, in the line above them or else at the start of the one below. */
  place: number
  isBelow: boolean
  caret: number | null
}
export type Caret = { at: number; move?: Move; offset: number }

const positionOf = ({ beside, isBehind }: Place) => beside.after + Number(isBehind)

/** `hasKeyboard` tells whether this user is in the text, and not in a dialog or a pane. */
export function planFor(
  change: Y.Transaction,
  binding: ProsemirrorBinding,
  before: EditorState,
  doc: PmNode,
  deletions: OwnDeletions,
  hasKeyboard: boolean,
): Plan | null {
  const unseen = unseenIn(change)
  if (!unseen) return null
  const letters = readLetters(change, binding.type, before.doc, unseen.isUnseen)
  if (!letters.length || !fits(letters, before.doc)) return null
  if (unseen.isRestore) {
    // The others wanted the earlier text and nothing else; this device offers what was written here.
    const strays = letters.filter(
      letter => letter.isUnseen && letter.char !== LINE && unseen.isOwn(letter.id),
    )
    return { doc, before, moves: [], anchor: null, head: null, copies: [], returned: strays, orphans: null }
  }
  const course = followCopies(letters)
  const { selection } = before
  const hasCaret = selection instanceof TextSelection
  const keyboard = hasKeyboard && hasCaret ? selection.head : null
  const lines = orphanedLines(letters, course, keyboard, ({ id }) => unseen.isOwn(id), unseen.copying?.by)
  const orphaned = new Set(lines.flatMap(({ letters }) => letters))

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
    if (!letter.isUnseen || letter.char === LINE || !unseen.isOwn(letter.id) || orphaned.has(letter)) return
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
  const copies: [Y.ID, Y.ID][] = []
  for (const [letter, copy] of course) if (copy && copy !== letter) copies.push([letter.id, copy.id])
  return {
    doc,
    before,
    moves: [...moves.values()].filter(({ isRight }) => !isRight),
    anchor: hasCaret ? caretFor(selection.anchor) : null,
    head: hasCaret ? caretFor(selection.head) : null,
    copies,
    returned: [
      ...deletions.copiesIn(change, unseen.copying, letters, new Set(course.values() as Iterable<Letter>)),
      ...[...orphaned].filter(({ isUnseen, after }) => isUnseen && after >= 0),
    ],
    orphans: orphansAt(lines, letters, course, keyboard, doc),
  }
}

/** The editor may hold what is not shared yet, such as cells that fill up a row of another device. */
function fits(letters: readonly Letter[], doc: PmNode): boolean {
  let left = 0 // letters that the line still has to have
  for (const { char, before } of letters) {
    if (before < 0) continue
    const line = char === LINE ? doc.nodeAt(before) : null
    if (char === LINE ? left || !line?.isTextblock : !left) return false
    left = line ? line.content.size : left - 1
  }
  return !left
}

/** Other changes that the delivery led to, such as lines for an emptied list, were written before the plan's turn. */
export function followChanges(plan: Plan, doc: PmNode): void {
  const { moves, returned, anchor, head, orphans } = plan
  const mapping = mappingBetween(plan.doc, doc)
  for (const letter of new Set([...moves.flatMap(({ letters }) => letters), ...returned])) {
    const { pos, deleted } = mapping.mapResult(letter.after)
    if (letter.after >= 0) letter.after = deleted ? -1 : pos
  }
  for (const place of new Set([...moves, anchor, head])) if (place) place.at = mapping.map(place.at)
  if (orphans) orphans.place = mapping.map(orphans.place)
  plan.doc = doc
}

function orphansAt(
  lines: OrphanedLine[],
  letters: readonly Letter[],
  course: Course,
  keyboard: number | null,
  doc: PmNode,
): Orphans | null {
  if (!lines.length) return null
  const first = letters.findIndex(({ before }) => before >= lines[0].from)
  const at = first < 0 ? letters.length : first
  const known = (letter: Letter) => !letter.isUnseen && course.get(letter)
  const above = letters.slice(0, at).findLast(known)
  const beside = above ?? letters.slice(at).find(known)
  // Where all that changed is gone, the same position is in the block that follows.
  const start = letters.find(({ before }) => before >= 0)!.before
  const $next = doc.resolve(Math.min(start, doc.content.size))
  const place = beside ? course.get(beside)!.after + 1 : $next.depth ? $next.start(1) : $next.pos
  const isThere = keyboard !== null && lines.some(({ from, to }) => keyboard >= from && keyboard <= to)
  const isAtStart =
    above?.char === LINE && above === letters.slice(0, at).findLast(({ before }) => before >= 0)
  return { lines, place, isBelow: !!above && !isAtStart, caret: isThere ? keyboard : null }
}
