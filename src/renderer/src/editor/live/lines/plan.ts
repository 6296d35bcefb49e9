// What a delivery that moved lines leaves to be done here.
import type { Node as PmNode } from '@tiptap/pm/model'
import { type EditorState, TextSelection } from '@tiptap/pm/state'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { deliveryOf } from '../../../../../common/sync'
import { mappingBetween } from '../../positions'
import { type GivingWay, keyOf, type Lineage } from '../../undo/copies'
import type { LateWords } from './late'
import { blockOf, fits, type Letter, LINE, readLetters } from './letters'
import { type OrphanedLine, orphanedLines } from './orphaned'
import { type Course, type Place, placeOf } from './rebase'
import type { Unseen } from './seen'
import { findWholes } from './wholes'

/** Letters that go to one place. */
export interface Move {
  at: number
  letters: Letter[]
}

/** A line that this user had begun in a list, a table or a quote which someone else remade meanwhile. */
export interface LineMove {
  /** In the line that it belongs behind, or before. */
  at: number
  isBehind: boolean
  line: PmNode
  isItem: boolean
  letters: Letter[]
  /** Where it still stands. */
  start?: Letter
}

export interface Plan {
  doc: PmNode
  letters: readonly Letter[]
  before: EditorState
  moves: Move[]
  lineMoves: LineMove[]
  /** Where the ends of the selection belong: behind so many letters of a move, or at a place of their own. */
  anchor: Caret | null
  head: Caret | null
  copies: [Y.ID, Y.ID][]
  /** Letters that must not stay, such as copies of what was deleted here. */
  returned: Letter[]
  /** Lines that must not stay, unless something is left in them. */
  lines: Y.ID[]
  orphans: Orphans | null
  /** It follows from an undo of this user's own. */
  isUndo?: boolean
}

/** What someone else deleted under this user's hands. */
export interface Orphans {
  lines: OrphanedLine[]
  /** In the present document, in the line above them or else at the start of the one below. */
  place: number
  isBelow: boolean
  caret: number | null
  /** This user has written nothing in them: they are put back without a question. */
  isOthers: boolean
}
export type Caret = { at: number; move?: Move; offset: number }

const positionOf = ({ beside, isBehind }: Place) => beside.after + Number(isBehind)

/** Where the change came from, and what is known of it. */
export interface Arrival {
  change: Y.Transaction
  binding: ProsemirrorBinding
  /** The editor before the change, and its document now. */
  before: EditorState
  doc: PmNode
  unseen: Unseen | null
  lineage: Lineage
  givingWay: readonly GivingWay[]
  late: readonly LateWords[]
  /** Whether this device has taken a copy away because another stood: that one is for it to keep. */
  isKeeper: (id: Y.ID) => boolean
  /** This user is in the text, and not in a dialog or a pane. */
  hasKeyboard: boolean
  /** What an undo of this user's own has left of its step. */
  left?: ReadonlySet<Y.Item>
}

/**
 * Marks what gives way. What was typed beside it goes along, and so does what others wrote beside letters that an undo puts
 * elsewhere.
 */
function markGivingWay(
  letters: readonly Letter[],
  { givingWay, left, lineage, isKeeper }: Arrival,
  isNew: Unseen['isNew'],
): void {
  const ids = new Set(givingWay.map(({ id }) => keyOf(id)))
  for (const { id } of left ?? []) ids.add(keyOf(id))
  let last: Letter | undefined
  for (const letter of letters) {
    const { id, char, before, after } = letter
    letter.givesWay = ids.has(keyOf(id))
    // A copy of what stands elsewhere is no loss, and one of what everybody knows is no news.
    if (letter.isUnseen && (letter.givesWay || (after < 0 ? lineage.heirOf(id) : !isNew(lineage.rootOf(id)))))
      letter.isUnseen = false
    if (!left && before >= 0 && after < 0 && isKeeper(id) && !lineage.heirOf(id) && lineage.isCutOff(id))
      letter.isUnseen = true
    if (before < 0 || letter.isUnseen) continue
    const isBeside = left
      ? last && last.after < 0 && lineage.heirOf(last.id)
      : last?.givesWay && !lineage.isCopy(id)
    if (isBeside && char !== LINE && after >= 0 && !letter.givesWay) letter.isUnseen = true
    else last = letter
  }
}

/** Lines that an undo had to leave, and that it has brought back where they had been as well: there they stand. */
function returnedLines(letters: readonly Letter[], lineage: Lineage): Map<Letter, Letter> {
  const returned = new Map<Letter, Letter>()
  const rootOf = ({ id }: Letter) => keyOf(lineage.rootOf(id))
  const lines = letters.filter(({ char, after }) => char === LINE && after >= 0)
  const left = new Map(lines.filter(({ before }) => before >= 0).map(line => [rootOf(line), line]))
  for (const line of lines) {
    const old = line.before < 0 ? left.get(rootOf(line)) : undefined
    if (!old?.givesWay) continue
    line.givesWay = false
    returned.set(old, line)
  }
  return returned
}

/** What each letter that was known has become. */
function courseOf(
  letters: readonly Letter[],
  { lineage }: Arrival,
  returned: ReadonlyMap<Letter, Letter>,
): Course {
  const course: Course = new Map()
  const byId = new Map(letters.map(letter => [keyOf(letter.id), letter]))
  for (const letter of letters) {
    if (letter.before < 0 || letter.isUnseen) continue
    const line = returned.get(letter)
    if (line) {
      course.set(letter, line)
      continue
    }
    const isThere = letter.after >= 0 && !letter.givesWay
    const heir = isThere ? letter.id : lineage.heirOf(letter.id)
    const copy = heir && byId.get(keyOf(heir))
    course.set(letter, copy && copy.after >= 0 ? copy : undefined)
  }
  return course
}

function findLineMoves(
  letters: readonly Letter[],
  course: Course,
  doc: PmNode,
  isOwn: (id: Y.ID) => boolean,
): LineMove[] {
  const heirOf = (letter: Letter | undefined) => (letter && letter.after < 0 ? course.get(letter) : undefined)
  const isKnown = ({ before, isUnseen }: Letter) => before >= 0 && !isUnseen
  return letters.flatMap((start, i) => {
    if (start.char !== LINE || !start.isUnseen || start.after >= 0 || !isOwn(start.id)) return []
    const end = letters.findIndex(({ char, before }, at) => at > i && char === LINE && before >= 0)
    const own = letters.slice(i + 1, end < 0 ? undefined : end).filter(({ before }) => before >= 0)
    const left = heirOf(letters.slice(0, i).findLast(isKnown))
    const beside = left ?? heirOf(letters.slice(i).find(isKnown))
    // Of its letters, some may stand elsewhere: the others go there.
    if (!beside || !own.length || !own.every(({ isUnseen }) => isUnseen)) return []
    const at = beside.after + Number(beside.char === LINE)
    const $line = doc.resolve(start.before)
    const isItem = $line.parent.type.name === 'listItem' && $line.index() === 0
    return { at, isBehind: !!left, line: $line.nodeAfter!, isItem, letters: own }
  })
}

/**
 * Lines that others began in a cell of a table, beside one that stands elsewhere now, as `standing` tells: they go there, and
 * leave no rows behind.
 */
function linesInCells(
  letters: readonly Letter[],
  standing: (line: Letter) => Letter | undefined,
  isBegun: (line: Letter) => boolean,
  { doc, change }: Arrival,
): LineMove[] {
  const cellOf = ({ id }: Letter) => {
    const { parent } = Y.getItem(change.doc.store, id) as Y.Item
    return parent instanceof Y.XmlElement && /^table(Cell|Header)$/.test(parent.nodeName) ? parent : null
  }
  const lines = letters.filter(({ char, after }) => char === LINE && after >= 0)
  const moves: LineMove[] = []
  lines.forEach((start, n) => {
    const cell = isBegun(start) ? cellOf(start) : null
    if (!cell) return
    const isBeside = (line: Letter) => !isBegun(line) && cellOf(line) === cell
    const above = lines.slice(0, n).findLast(isBeside)
    const old = above ?? lines.slice(n + 1).find(isBeside)
    const beside = old && standing(old)
    const line = beside && doc.nodeAt(start.after)
    const i = letters.indexOf(start) + 1
    const end = letters.findIndex(({ char }, at) => at >= i && char === LINE)
    const own = letters.slice(i, end < 0 ? undefined : end).filter(({ after }) => after >= 0)
    // The last one first: of those that go to one place, each comes before the others.
    if (line && own.length)
      moves.unshift({ at: beside.after + 1, isBehind: !!above, line, isItem: false, letters: own, start })
  })
  return moves
}

export function planFor(arrival: Arrival): Plan | null {
  const { change, binding, before, doc, givingWay, late, left } = arrival
  const isFor = (id: Y.ID) => unseen.isOwn(id) || arrival.isKeeper(id)
  const unseen: Unseen = arrival.unseen ?? {
    isUnseen: () => false,
    isNew: () => false,
    isOwn: ({ client }) => client === change.doc.clientID,
  }
  const { store } = change.doc
  const also = [
    ...givingWay.flatMap(({ id, heir }) => (heir ? [id, heir] : [id])),
    ...late.map(({ beside }) => beside),
  ].map(id => blockOf(Y.getItem(store, id) as Y.Item, binding.type))
  const letters = readLetters(change, binding.type, before.doc, unseen.isUnseen, also)
  if (!letters.length || !fits(letters, before.doc)) return null
  if (unseen.isRestore) {
    // The others wanted the earlier text and nothing else; this device offers what was written here.
    const strays = letters.filter(
      letter => letter.isUnseen && letter.char !== LINE && unseen.isOwn(letter.id),
    )
    return {
      doc,
      letters,
      before,
      moves: [],
      lineMoves: [],
      anchor: null,
      head: null,
      copies: [],
      returned: strays,
      lines: [],
      orphans: null,
    }
  }
  markGivingWay(letters, arrival, unseen.isNew)
  const returned = left ? returnedLines(letters, arrival.lineage) : new Map<Letter, Letter>()
  const course = courseOf(letters, arrival, returned)
  const { selection } = before
  const hasCaret = !left && selection instanceof TextSelection
  const keyboard = arrival.hasKeyboard && hasCaret ? selection.head : null
  const isJoining = !!deliveryOf(change)?.stateVector
  const standing = (line: Letter) => {
    const heir = line.givesWay ? arrival.lineage.heirOf(line.id) : undefined
    return heir && letters.find(each => each.after >= 0 && !each.givesWay && Y.compareIDs(each.id, heir))
  }
  const isBegun = ({ id, before, givesWay }: Letter) =>
    !givesWay && (isJoining ? before < 0 : id.client === change.doc.clientID)
  const lineMoves = left
    ? linesInCells(
        letters,
        line => returned.get(line),
        ({ isUnseen }) => isUnseen,
        arrival,
      )
    : [
        ...findLineMoves(letters, course, before.doc, isFor),
        ...(givingWay.length ? linesInCells(letters, standing, isBegun, arrival) : []),
      ]
  const carried = new Set(lineMoves.flatMap(({ letters, start }) => (start ? [start, ...letters] : letters)))
  const isLost = (letter: Letter) => isFor(letter.id) && !carried.has(letter)
  const lines = left ? [] : orphanedLines(letters, course, keyboard, isLost, unseen.by)
  findWholes(lines, letters, course, before.doc, store)
  const orphaned = new Set(lines.flatMap(({ letters }) => letters))

  // How many known letters stand before each letter now: the same number is the same place.
  const ranks = new Map<Letter, number>()
  let rank = 0
  for (const letter of letters) {
    ranks.set(letter, rank)
    if (letter.after >= 0 && !letter.isUnseen && !letter.givesWay) rank++
  }
  const moves = new Map<number, Move & { isRight: boolean }>()
  const moveOf = new Map<Letter, Move>()
  letters.forEach((letter, i) => {
    if (!letter.isUnseen || letter.char === LINE || !isLost(letter) || orphaned.has(letter)) return
    const place = placeOf(i, letters, course, !!left)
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

  const moveOfLate = ({ text, ids, beside, isBehind }: LateWords): Move[] => {
    const place = letters.find(({ id, after }) => after >= 0 && Y.compareIDs(id, beside))
    const made = ids.map((id, i) => ({ char: text[i], id, before: -1, after: -1, isUnseen: true }))
    return place ? [{ at: place.after + Number(isBehind), letters: made }] : []
  }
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
  /** Lines that others began in what an undo takes away go with it when their words do. */
  const isLeftEmpty = (i: number) => {
    const next = letters.slice(i + 1).find(({ after }) => after >= 0)
    return letters[i].isUnseen && !!next && moveOf.has(next)
  }
  const copies: [Y.ID, Y.ID][] = []
  for (const [letter, copy] of course) if (copy && copy !== letter) copies.push([letter.id, copy.id])
  return {
    doc,
    letters,
    before,
    moves: [...[...moves.values()].filter(({ isRight }) => !isRight), ...late.flatMap(moveOfLate)],
    lineMoves,
    anchor: hasCaret ? caretFor(selection.anchor) : null,
    head: hasCaret ? caretFor(selection.head) : null,
    copies,
    returned: letters.filter(
      letter =>
        letter.char !== LINE &&
        letter.after >= 0 &&
        (letter.givesWay || carried.has(letter) || (letter.isUnseen && orphaned.has(letter))),
    ),
    lines: letters
      .filter(
        (letter, i) =>
          letter.char === LINE && (letter.givesWay || carried.has(letter) || (!!left && isLeftEmpty(i))),
      )
      .map(({ id }) => id),
    orphans: orphansAt(lines, letters, course, keyboard, doc, ({ id }) => unseen.isOwn(id)),
  }
}

/** Other changes that the delivery led to, such as lines for an emptied list, were written before the plan's turn. */
export function followChanges(plan: Plan, doc: PmNode): void {
  const { letters, moves, lineMoves, returned, anchor, head, orphans } = plan
  // They may have been written before the editor showed the delivery.
  if (fits(letters, doc, 'after')) return
  const mapping = mappingBetween(plan.doc, doc)
  for (const letter of new Set([...moves.flatMap(({ letters }) => letters), ...returned])) {
    const { pos, deleted } = mapping.mapResult(letter.after)
    if (letter.after >= 0) letter.after = deleted ? -1 : pos
  }
  for (const place of new Set([...moves, ...lineMoves, anchor, head]))
    if (place) place.at = mapping.map(place.at)
  if (orphans) orphans.place = mapping.map(orphans.place)
  plan.doc = doc
}

function orphansAt(
  lines: OrphanedLine[],
  letters: readonly Letter[],
  course: Course,
  keyboard: number | null,
  doc: PmNode,
  isOwn: (letter: Letter) => boolean,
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
  const isOthers =
    !isThere && !lines.some(({ letters }) => letters.some(each => each.isUnseen && isOwn(each)))
  return { lines, place, isBelow: !!above && !isAtStart, caret: isThere ? keyboard : null, isOthers }
}
