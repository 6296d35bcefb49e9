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
import { findLineMoves, type LineMove, linesInCells } from './lineMoves'
import { type OrphanedLine, orphanedLines } from './orphaned'
import { type Place, placeOf, type Successors } from './rebase'
import type { Unseen } from './seen'
import { findWholes } from './wholes'

/** Letters that go to one place. */
export interface Move {
  at: number
  letters: Letter[]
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
 * Whether a letter has come to what the step had written that an undo takes back. Others may stand beside that as well: the
 * binding leaves in its place what the old and the new words of a line have in common.
 */
function isWrittenSince(letter: Y.ID, { doc, origin }: Y.Transaction): boolean {
  const own = origin instanceof Y.UndoManager && origin.currStackItem?.insertions.clients
  if (!own) return true
  const isOwn = ({ client, clock }: Y.ID, end = clock) =>
    !!own.get(client)?.some(range => range.clock <= end && range.clock + range.len > clock)
  for (let id = letter; ; ) {
    const item = Y.getItem(doc.store, id)
    if (!(item instanceof Y.Item) || isOwn(item.id, id.clock)) return true
    if (!item.origin) {
      const holder = (item.parent as Y.AbstractType<unknown>)._item
      return !holder || isOwn(holder.id)
    }
    id = item.origin
  }
}

/**
 * Marks what gives way. What was typed beside it goes along, and so does what others wrote beside letters that an undo puts
 * elsewhere.
 */
function markGivingWay(
  letters: readonly Letter[],
  { change, givingWay, left, lineage, isKeeper }: Arrival,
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
      ? last && last.after < 0 && lineage.heirOf(last.id) && isWrittenSince(id, change)
      : last?.givesWay && !lineage.hasRivals(id)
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
function successorsOf(
  letters: readonly Letter[],
  { lineage }: Arrival,
  returned: ReadonlyMap<Letter, Letter>,
): Successors {
  const successors: Successors = new Map()
  const byId = new Map(letters.map(letter => [keyOf(letter.id), letter]))
  for (const letter of letters) {
    if (letter.before < 0 || letter.isUnseen) continue
    const line = returned.get(letter)
    if (line) {
      successors.set(letter, line)
      continue
    }
    const isThere = letter.after >= 0 && !letter.givesWay
    const heir = isThere ? letter.id : lineage.heirOf(letter.id)
    const copy = heir && byId.get(keyOf(heir))
    successors.set(letter, copy && copy.after >= 0 ? copy : undefined)
  }
  return successors
}

/** Letters that stand in the wrong line go beside those that they stood beside. `moveOf` has those that have to go. */
function letterMoves(
  letters: readonly Letter[],
  successors: Successors,
  isStray: (letter: Letter) => boolean,
  isInLine: boolean,
): { moves: Move[]; moveOf: ReadonlyMap<Letter, Move> } {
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
    const place = isStray(letter) && placeOf(i, letters, successors, isInLine)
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
  return { moves: [...moves.values()].filter(({ isRight }) => !isRight), moveOf }
}

/** Gives the place of a caret that stood at a position before the delivery. */
const caretFinder =
  (letters: readonly Letter[], successors: Successors, moveOf: ReadonlyMap<Letter, Move>) =>
  (pos: number): Caret | null => {
    const besideLetter = (letter: Letter, isBehind: boolean): Caret | null => {
      const move = moveOf.get(letter)
      if (move) return { at: move.at, move, offset: move.letters.indexOf(letter) + Number(isBehind) }
      return letter.after < 0 ? null : { at: letter.after + Number(isBehind), offset: 0 }
    }
    const next = letters.findIndex(letter => letter.before >= pos)
    const at = next < 0 ? letters.length : next
    const left = letters.slice(0, at).findLast(letter => letter.before >= 0)
    if (!left || (next < 0 && pos > left.before + 1)) return null
    if (left.isUnseen && left.char !== LINE) return besideLetter(left, true)
    const right = letters[at]
    if (left.char === LINE && right?.isUnseen && right.char !== LINE) return besideLetter(right, false)
    const place = placeOf(at, letters, successors)
    return place && { at: positionOf(place), offset: 0 }
  }

/** Where all is known, as after an undo of this user's own or words that come late. */
const allSeen = ({ doc }: Y.Transaction): Unseen => ({
  isUnseen: () => false,
  isNew: () => false,
  isOwn: ({ client }) => client === doc.clientID,
})

export function planFor(arrival: Arrival): Plan | null {
  const { change, binding, before, doc, givingWay, late } = arrival
  const unseen = arrival.unseen ?? allSeen(change)
  const also = [
    ...givingWay.flatMap(({ id, heir }) => (heir ? [id, heir] : [id])),
    ...late.map(({ beside }) => beside),
  ].map(id => blockOf(Y.getItem(change.doc.store, id) as Y.Item, binding.type))
  const letters = readLetters(change, binding.type, before.doc, unseen.isUnseen, also)
  if (!letters.length || !fits(letters, before.doc)) return null
  if (!unseen.isRestore) {
    markGivingWay(letters, arrival, unseen.isNew)
    return { doc, letters, before, ...new Planner(arrival, letters, unseen).plan() }
  }
  // The others wanted the earlier text and nothing else; this device offers what was written here.
  const isStray = ({ id, char, isUnseen }: Letter) => isUnseen && char !== LINE && unseen.isOwn(id)
  return { doc, letters, before, ...NOTHING_TO_DO, returned: letters.filter(isStray) }
}

type Steps = Omit<Plan, 'doc' | 'letters' | 'before' | 'isUndo'>

const NOTHING_TO_DO: Omit<Steps, 'returned'> = {
  moves: [],
  lineMoves: [],
  anchor: null,
  head: null,
  copies: [],
  lines: [],
  orphans: null,
}

class Planner {
  /** Lines that an undo had to leave, by what has come back of them. */
  private readonly returned: ReadonlyMap<Letter, Letter>
  private readonly successors: Successors

  constructor(
    private readonly arrival: Arrival,
    private readonly letters: readonly Letter[],
    private readonly unseen: Unseen,
  ) {
    this.returned = arrival.left ? returnedLines(letters, arrival.lineage) : new Map()
    this.successors = successorsOf(letters, arrival, this.returned)
  }

  plan(): Steps {
    const { arrival, letters, successors, unseen } = this
    const { change, before, doc, late, left, hasKeyboard } = arrival
    const { selection } = before
    const hasCaret = !left && selection instanceof TextSelection
    const keyboard = hasKeyboard && hasCaret ? selection.head : null
    const lineMoves = this.lineMoves()
    const carried = new Set(
      lineMoves.flatMap(({ letters, start }) => (start ? [start, ...letters] : letters)),
    )
    const isLost = (letter: Letter) => this.isFor(letter.id) && !carried.has(letter)
    const lines = left ? [] : orphanedLines(letters, successors, keyboard, isLost, unseen.by)
    findWholes(lines, letters, successors, before.doc, change.doc.store)
    const orphaned = new Set(lines.flatMap(({ letters }) => letters))
    const isStray = (letter: Letter) =>
      letter.isUnseen && letter.char !== LINE && isLost(letter) && !orphaned.has(letter)
    const { moves, moveOf } = letterMoves(letters, successors, isStray, !!left)
    const caretFor = caretFinder(letters, successors, moveOf)
    const isReturned = (letter: Letter) =>
      letter.givesWay || carried.has(letter) || (letter.isUnseen && orphaned.has(letter))
    return {
      moves: [...moves, ...late.flatMap(words => this.moveOfLate(words))],
      lineMoves,
      anchor: hasCaret ? caretFor(selection.anchor) : null,
      head: hasCaret ? caretFor(selection.head) : null,
      copies: this.copies(),
      returned: letters.filter(letter => letter.char !== LINE && letter.after >= 0 && isReturned(letter)),
      lines: this.emptiedLines(carried, moveOf),
      orphans: orphansAt(lines, letters, successors, keyboard, doc, ({ id }) => unseen.isOwn(id)),
    }
  }

  /** Whether it is for this device to put the letter into its place. */
  private isFor = (id: Y.ID): boolean => this.unseen.isOwn(id) || this.arrival.isKeeper(id)

  private lineMoves(): LineMove[] {
    const { arrival, letters, successors, returned } = this
    const { change, before, givingWay, lineage, left } = arrival
    if (left)
      return linesInCells(
        letters,
        line => returned.get(line),
        ({ isUnseen }) => isUnseen,
        arrival,
      )
    const moves = findLineMoves(letters, successors, before.doc, this.isFor)
    if (!givingWay.length) return moves
    const isJoining = !!deliveryOf(change)?.stateVector
    const standing = (line: Letter) => {
      const heir = line.givesWay ? lineage.heirOf(line.id) : undefined
      return heir && letters.find(each => each.after >= 0 && !each.givesWay && Y.compareIDs(each.id, heir))
    }
    const isBegun = ({ id, before, givesWay }: Letter) =>
      !givesWay && (isJoining ? before < 0 : id.client === change.doc.clientID)
    return [...moves, ...linesInCells(letters, standing, isBegun, arrival)]
  }

  private moveOfLate({ text, ids, beside, isBehind }: LateWords): Move[] {
    const place = this.letters.find(({ id, after }) => after >= 0 && Y.compareIDs(id, beside))
    const made = ids.map((id, i) => ({ char: text[i], id, before: -1, after: -1, isUnseen: true }))
    return place ? [{ at: place.after + Number(isBehind), letters: made }] : []
  }

  private copies(): [Y.ID, Y.ID][] {
    return [...this.successors].flatMap(([letter, copy]): [Y.ID, Y.ID][] =>
      copy && copy !== letter ? [[letter.id, copy.id]] : [],
    )
  }

  /** Lines of which something else stands now, or whose words go elsewhere. */
  private emptiedLines(carried: ReadonlySet<Letter>, moveOf: ReadonlyMap<Letter, Move>): Y.ID[] {
    const { letters, arrival } = this
    /** Lines that others began in what an undo takes away go with it when their words do. */
    const isLeftEmpty = (i: number) => {
      const next = letters.slice(i + 1).find(({ after }) => after >= 0)
      return letters[i].isUnseen && !!next && moveOf.has(next)
    }
    const isEmptied = (letter: Letter, i: number) =>
      letter.char === LINE && (letter.givesWay || carried.has(letter) || (!!arrival.left && isLeftEmpty(i)))
    return letters.filter(isEmptied).map(({ id }) => id)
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
  successors: Successors,
  keyboard: number | null,
  doc: PmNode,
  isOwn: (letter: Letter) => boolean,
): Orphans | null {
  if (!lines.length) return null
  const first = letters.findIndex(({ before }) => before >= lines[0].from)
  const at = first < 0 ? letters.length : first
  const known = (letter: Letter) => !letter.isUnseen && successors.get(letter)
  const above = letters.slice(0, at).findLast(known)
  const beside = above ?? letters.slice(at).find(known)
  // Where all that changed is gone, the same position is in the block that follows.
  const start = letters.find(({ before }) => before >= 0)!.before
  const $next = doc.resolve(Math.min(start, doc.content.size))
  const place = beside ? successors.get(beside)!.after + 1 : $next.depth ? $next.start(1) : $next.pos
  const isThere = keyboard !== null && lines.some(({ from, to }) => keyboard >= from && keyboard <= to)
  const isAtStart =
    above?.char === LINE && above === letters.slice(0, at).findLast(({ before }) => before >= 0)
  const isOthers =
    !isThere && !lines.some(({ letters }) => letters.some(each => each.isUnseen && isOwn(each)))
  return { lines, place, isBelow: !!above && !isAtStart, caret: isThere ? keyboard : null, isOthers }
}
