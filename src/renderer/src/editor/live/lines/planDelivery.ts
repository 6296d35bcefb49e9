// After a delivery of others: what this user wrote in lines that they have split, joined, remade or deleted follows its line,
// with the caret, or is offered to him.
import type { Node as PmNode } from '@tiptap/pm/model'
import { TextSelection } from '@tiptap/pm/state'
import * as Y from 'yjs'
import { deliveryOf } from '../../../../../common/sync'
import { columnNames } from '../../../lib/columns'
import { cellFormula } from '../../table/model/formula'
import { keyOf, type Lineage } from '../../undo/copies'
import { bothGoneTest, otherHalfTest } from '../../undo/halves'
import type { Arrival } from './arrival'
import { partsAround } from './copied'
import { copiesIn, letterMoves, markLetters, positionOf, successorsOf } from './following'
import type { LateWords } from './late'
import { type LeftBehind, linesLeftBehind } from './leftBehind'
import { type Letter, LINE, OBJECT } from './letters'
import {
  filledLines,
  findLineMoves,
  type LineMove,
  linesBehindParted,
  linesInCells,
  linesInOnePoint,
} from './lineMoves'
import { breaksAgain, type MovedBreak } from './movedBreaks'
import { type OrphanedLine, orphanedLines, replacedLines } from './orphaned'
import type { Caret, Move, Orphans, Steps } from './plan'
import { placeOf, type Successors } from './rebase'
import type { Unseen } from './seen'
import { findWholes } from './wholes'

function markDelivered(
  letters: readonly Letter[],
  { change, givingWay, lineage, late, waiting, isKeeper, isCutOff }: Arrival,
  { isNew, isMet, isUntold }: Unseen,
): void {
  // A copy of what stands elsewhere is no loss, and one of what everybody knows is no news.
  const wasKnown = (id: Y.ID) => !isNew(lineage.rootOf(id))
  /** Somebody else has moved or sorted the rows of the column meanwhile: whoever deleted it did not want it in these either. */
  const names = columnNames(change.doc)
  const wentWithColumn = (id: Y.ID) => {
    const [cell, row] = partsAround(id, change.doc.store)
    if (!cell?.deleted || row.deleted || !wasKnown(cell.id) || !wasKnown(id)) return false
    // A cell that was merged with others has gone as well, and its column stands.
    return names.of(cell.id).every(name => names.isGone(name))
  }
  const waits = (id: Y.ID) =>
    waiting.size > 0 && partsAround(id, change.doc.store).some(part => waiting.has(part))
  /** An undo has brought it back in a table that gives way to one without it. */
  const isBackAlone = (id: Y.ID) =>
    lineage.isBroughtBack(id) && !lineage.hasRivals(id) && !!lineage.wholeGivingWay(id)
  const arrivingLate = new Set(late.flatMap(({ ids }) => ids.map(id => keyOf(lineage.rootOf(id)))))
  /** A copy of it has arrived in a line that is gone here, and goes to what that has become. */
  const comesLate = (id: Y.ID) => arrivingLate.size > 0 && arrivingLate.has(keyOf(lineage.rootOf(id)))
  const wasDeleted = (id: Y.ID) => wasKnown(id) && !!isMet?.(id) && !isCutOff(id)
  /**
   * This user has joined its line to another one, or its writer has had to write it anew here: the sender may know the letter, but has not
   * seen it stand in this place.
   */
  const isNewCopy = (id: Y.ID) =>
    id.client === change.doc.clientID &&
    isNew(id) &&
    ((lineage.hasMoved(id) && !lineage.isCarried(id)) ||
      (lineage.rootOf(id).client === id.client && lineage.isFollower(id)))
  /** This user has moved what somebody else had written there, and that may well have been known: it has its place from him. */
  const isPlacedHere = (id: Y.ID) => {
    const root = lineage.rootOf(id)
    return id.client === change.doc.clientID && root.client !== id.client && !!isUntold?.(root)
  }
  const isKnown = ({ id, after }: Letter) =>
    after < 0
      ? !!lineage.heirOf(id) || comesLate(id) || wentWithColumn(id) || waits(id) || wasDeleted(id)
      : (wasKnown(id) || isPlacedHere(id)) && !isBackAlone(id) && !isNewCopy(id)
  const isKept = ({ id, before, after }: Letter) =>
    before >= 0 && after < 0 && isKeeper(id) && !lineage.heirOf(id) && isCutOff(id)
  /** What others want gone stands nowhere else: nothing goes there with it. */
  const elsewhere = new Set(givingWay.flatMap(({ id, heir }) => (heir ? [keyOf(id)] : [])))
  markLetters(
    letters,
    givingWay,
    letter => (letter.follows && !letter.givesWay && !isKnown(letter)) || isKept(letter),
    ({ id }, last, line) =>
      elsewhere.has(keyOf(last.id)) &&
      !lineage.hasRivals(id) &&
      (!!line?.givesWay || !lineage.cameWith(id, last.id)),
  )
}

/** Lines that stand in what was remade or moved. `isFor` tells which are for this device to put right. */
function strandedLines(
  arrival: Arrival,
  letters: readonly Letter[],
  successors: Successors,
  isFor: (id: Y.ID) => boolean,
  isNew: Unseen['isNew'],
  leftBehind: readonly LeftBehind[],
): LineMove[] {
  const { change, before, doc, givingWay, lineage } = arrival
  const isPlaced = (id: Y.ID) =>
    lineage.isOwnReturn(id) || (id.client === change.doc.clientID && lineage.isCarried(id))
  const isPasted = ({ id, givesWay }: Letter) => !givesWay && isNew(id) && isPlaced(id)
  /** Its mover may have had to put it into its place once more. */
  const wasCarried = (id: Y.ID): boolean => {
    const source = lineage.isFollower(id) ? lineage.sourceOf(id) : undefined
    return lineage.isCarried(id) || (!!source && wasCarried(source))
  }
  /** Of a table, the parts are known. */
  const isMoved = ({ id }: Letter) => {
    const table = partsAround(id, change.doc.store).at(-1)
    return wasCarried(id) || (!!table && !!lineage.sourceOf(table.id))
  }
  const isBegunBehind = ({ id }: Letter, above: Letter) => {
    const { client, clock } = lineage.rootOf(id)
    const { origin } = Y.getItem(change.doc.store, id) as Y.Item
    return clock >= (change.beforeState.get(client) ?? 0) && Y.compareIDs(origin, above.id)
  }
  const passing = new Set(leftBehind.map(({ line }) => keyOf(line)))
  const isPassing = ({ id }: Letter) => passing.has(keyOf(id))
  const moves = [
    ...findLineMoves(letters, successors, before.doc, doc, isFor),
    ...linesBehindParted(letters, successors, doc, isFor, isPasted, isMoved, isPassing, isBegunBehind),
    ...linesInOnePoint(letters, before.doc, doc, isFor),
  ]
  if (!givingWay.length) return moves
  const isJoining = !!deliveryOf(change)?.stateVector
  const standing = (line: Letter) => {
    const heir = line.givesWay ? lineage.heirOf(line.id) : undefined
    return heir && letters.find(each => each.after >= 0 && !each.givesWay && Y.compareIDs(each.id, heir))
  }
  const isBegun = ({ id, givesWay }: Letter) => !givesWay && (isJoining || id.client === change.doc.clientID)
  return [...moves, ...linesInCells(letters, standing, isBegun, arrival)]
}

function moveOfLate({ text, ids, beside, isBehind }: LateWords, letters: readonly Letter[]): Move[] {
  const place = letters.find(({ id, after }) => after >= 0 && Y.compareIDs(id, beside))
  const made = ids.map((id, i) => ({ char: text[i], id, before: -1, after: -1, follows: true }))
  return place ? [{ at: place.after + Number(isBehind), letters: made }] : []
}

/** Where the line that a letter ended ends by now, before what has been joined to it; null if it is gone. */
function endOfLine(letters: readonly Letter[], letter: Letter, successors: Successors): number | null {
  const start = letters
    .slice(0, letters.indexOf(letter))
    .findLastIndex(({ char, before }) => char === LINE && before >= 0)
  if (start < 0 || letters[start].after < 0) return null
  const joined = new Set(letters.slice(letters.indexOf(letter)).map(each => successors.get(each)))
  const next = letters.findIndex(
    (each, i) => i > start && each.after >= 0 && (each.char.length > 1 || joined.has(each)),
  )
  const own = letters.slice(start, next < 0 ? undefined : next)
  return own.findLast(({ after }) => after >= 0)!.after + 1
}

/** Gives the place of a caret that stood at a position before the delivery. */
const caretFinder =
  (
    letters: readonly Letter[],
    successors: Successors,
    moveOf: ReadonlyMap<Letter, Move>,
    lineOf: ReadonlyMap<Letter, LineMove>,
    breaks: readonly MovedBreak[],
  ) =>
  (pos: number): Caret | null => {
    const besideLetter = (letter: Letter, isBehind: boolean): Caret | null => {
      const move = moveOf.get(letter)
      if (move) return { at: move.at, move, offset: move.letters.indexOf(letter) + Number(isBehind) }
      return letter.after < 0 ? null : { at: letter.after + Number(isBehind), offset: 0 }
    }
    const next = letters.findIndex(letter => letter.before >= pos)
    const at = next < 0 ? letters.length : next
    const left = letters.slice(0, at).findLast(letter => letter.before >= 0)
    if (!left) return null
    // In a block that did not change, and was not read.
    if (pos > left.before + 1)
      return next < 0 || left.after < 0 ? null : { at: pos + left.after - left.before, offset: 0 }
    const line = lineOf.get(left)
    if (line) {
      const when = line.start.after < 0 ? 'before' : 'after'
      return { at: line.at, move: line, offset: left[when] - line.start[when] }
    }
    const parted = breaks.find(({ line }) => line === left)
    if (parted) return { at: parted.at, offset: 0, isBelow: true }
    const right = letters[at]
    // In a line that he has begun, and not written in yet.
    if (left.char === LINE && left.follows && left.after >= 0 && right?.before !== pos)
      return { at: left.after + 1, offset: 0 }
    const follower = (letter: Letter | undefined, isBehind: boolean) =>
      letter?.follows && letter.char !== LINE ? besideLetter(letter, isBehind) : null
    // Those of others come only when their writer has put them there: until then, what everybody knows shows the place.
    const beside = follower(left, true) ?? (left.char === LINE ? follower(right, false) : null)
    if (beside) return beside
    // Others have written over the end of the line, where he was.
    const isAtLostEnd = left.char !== LINE && right?.before !== pos && !successors.get(left)
    const end = isAtLostEnd ? endOfLine(letters, left, successors) : null
    if (end !== null) return { at: end, offset: 0 }
    const place = placeOf(at, letters, successors)
    return place && { at: positionOf(place), offset: 0 }
  }

function orphansAt(
  orphaned: OrphanedLine[],
  letters: readonly Letter[],
  successors: Successors,
  keyboard: number | null,
  doc: PmNode,
  isOwn: (letter: Letter) => boolean,
  isRecent: (letter: Letter) => boolean,
): Orphans | null {
  const isIn = ({ from, to }: OrphanedLine) => keyboard !== null && keyboard >= from && keyboard <= to
  const isLeft = (line: OrphanedLine) => !!line.isBeside && !isIn(line)
  const isUnseen = (letter: Letter) => letter.follows && isOwn(letter)
  const isThere = orphaned.some(isIn)
  const isBeside = orphaned.every(isLeft)
  const isOthers = !isBeside && !isThere && !orphaned.some(({ letters }) => letters.some(isUnseen))
  const lines = isOthers ? orphaned.filter(line => !isLeft(line)) : orphaned
  if (!lines.length) return null
  const first = letters.findIndex(({ before }) => before >= lines[0].from)
  const at = first < 0 ? letters.length : first
  const known = (letter: Letter) => !letter.follows && successors.get(letter)
  const above = letters.slice(0, at).findLast(known)
  const beside = above ?? letters.slice(at).find(known)
  // Where all that changed is gone, the same position is in the block that follows.
  const start = letters.find(({ before }) => before >= 0)!.before
  const $next = doc.resolve(Math.min(start, doc.content.size))
  const standing = beside && successors.get(beside)!
  const place = standing ? standing.after + 1 : $next.depth ? $next.start(1) : $next.pos
  const isAtStart =
    above?.char === LINE && above === letters.slice(0, at).findLast(({ before }) => before >= 0)
  const isWritten = lines.some(({ start, letters, rest }) =>
    [start, ...letters, ...(rest?.letters ?? [])].some(each => isRecent(each) || isUnseen(each)),
  )
  const isAllUnseen = ({ whole, letters }: OrphanedLine) =>
    !whole && letters.length > 0 && letters.every(isUnseen)
  const caret = isThere ? keyboard : null
  return {
    lines,
    place,
    beside: standing,
    isBelow: !!above && !isAtStart,
    caret,
    isRead: (isThere || isBeside) && !isWritten,
    isBeside,
    isOthers,
    isUnseen: lines.every(isAllUnseen),
    isOwn: isUnseen,
  }
}

const keyboardIn = ({ before: { selection }, hasKeyboard }: Arrival): number | null =>
  hasKeyboard && selection instanceof TextSelection ? selection.head : null

function findWholesOf(
  lines: readonly OrphanedLine[],
  letters: readonly Letter[],
  successors: Successors,
  { before, change, lineage }: Arrival,
): void {
  // Where nothing has changed, the letters were not read.
  const stands = (letter: Letter) => !!(successors.get(letter) ?? lineage.heirOf(letter.id))
  const { store } = change.doc
  const heirOf = ({ id }: Y.Item) => {
    const heir = lineage.heirOf(id)
    return heir && (Y.getItem(store, heir) as Y.Item)
  }
  findWholes(lines, letters, stands, heirOf, before.doc, change.doc)
}

/** The lines around one in the same holder, up to something else. */
function linesBeside(
  line: Letter,
  letters: readonly Letter[],
  doc: PmNode,
): Pick<OrphanedLine, 'above' | 'below'> {
  const starts = letters.filter(({ char, before }) => char === LINE && before >= 0)
  const upTo = (lines: readonly Letter[]) => {
    let last = line
    const end = lines.findIndex(next => {
      const [$upper, $lower] = [last, next]
        .sort((a, b) => a.before - b.before)
        .map(({ before }) => doc.resolve(before))
      last = next
      return $upper.pos + $upper.nodeAfter!.nodeSize !== $lower.pos
    })
    return end < 0 ? lines : lines.slice(0, end)
  }
  const at = starts.indexOf(line)
  return { above: upTo(starts.slice(0, at).reverse()), below: upTo(starts.slice(at + 1)) }
}

/**
 * Another device goes back to a version: all stands as it was there. What was written here since waits with its lines until its user wants
 * it back.
 */
export function planRestore(
  arrival: Arrival,
  letters: readonly Letter[],
  { isOwn, restored }: Unseen,
): Steps {
  const { before, change, doc, lineage } = arrival
  const successors = successorsOf(letters, lineage)
  const lines = replacedLines(letters, successors, ({ id }) => restored!.isOfVersion(id))
  const returned = lines.flatMap(({ letters }) => letters.filter(({ id, follows }) => follows && isOwn(id)))
  const isLost = (letter: Letter) => {
    const root = lineage.rootOf(letter.id)
    const isWritten = root.client === change.doc.clientID && !restored!.isKnown(root)
    return isWritten && (letter.follows || !successors.get(letter))
  }
  const written = lines.filter(({ letters }) => letters.some(isLost))
  for (const line of written) Object.assign(line, linesBeside(line.start, letters, before.doc))
  findWholesOf(written, letters, successors, arrival)
  const orphans = orphansAt(written, letters, successors, keyboardIn(arrival), doc, isLost, () => true)
  return {
    ...{ moves: [], lineMoves: [], copies: [], lines: [], returned },
    orphans: orphans && { ...orphans, isOwn: isLost, isOthers: false, isUnseen: false, restored },
  }
}

/**
 * This user had deleted a line, and somebody else has remade it meanwhile: it goes whole, with what its writer added. He is told then,
 * as if it had not been remade. Where he had only taken his own words out of it, such as a line break, the others live on in it. So do
 * words that have come there from elsewhere, such as the rest of a line in which it was pasted: nobody has deleted these.
 */
function lettersCutOff(
  letters: readonly Letter[],
  successors: Successors,
  { change, givingWay, lineage }: Arrival,
): ReadonlySet<Letter> {
  const livingOn = new Set(successors.values())
  const unwanted = new Set(
    givingWay.flatMap(({ id, heir, isTheirs }) => (heir || isTheirs ? [] : [keyOf(id)])),
  )
  const isUnwanted = ({ id }: Letter) => unwanted.has(keyOf(id))
  const cutOff = new Set<Letter>()
  const isOwn = ({ id }: Letter) => lineage.rootOf(id).client === change.doc.clientID
  const livesOn = (own: readonly Letter[]) =>
    own.some(each => livingOn.has(each)) && own.every(each => !isUnwanted(each) || isOwn(each))
  if (unwanted.size)
    for (const [line, own] of filledLines(letters))
      if (
        isUnwanted(line) &&
        own.some(isUnwanted) &&
        own.every(each => !each.givesWay || isUnwanted(each)) &&
        !livesOn(own)
      )
        for (const letter of own) if (isUnwanted(letter) || !livingOn.has(letter)) cutOff.add(letter)
  return cutOff
}

/**
 * The letters of lines that hold nothing but what was begun here: these go whole or not at all. Where they were written among words that
 * somebody has pasted elsewhere, they belong to these.
 */
function inOwnLines(
  letters: readonly Letter[],
  successors: Successors,
  lineage: Lineage,
): ReadonlySet<Letter> {
  const taken = new Map<Letter, Letter[]>()
  let line: Letter | undefined
  for (const letter of letters)
    if (letter.char === LINE) line = letter
    else if (line && letter.after < 0) taken.get(line)?.push(letter) ?? taken.set(line, [letter])
  const isPastedElsewhere = (letter: Letter) => {
    const copy = successors.get(letter)
    return !!copy && lineage.wasCarriedOff(letter.id, copy.id)
  }
  return new Set(
    [...filledLines(letters)].flatMap(([line, own]) =>
      [line, ...own].every(({ follows, before, givesWay }) => follows && before >= 0 && !givesWay) &&
      !taken.get(line)?.some(isPastedElsewhere)
        ? own
        : [],
    ),
  )
}

/**
 * Whether a line says what it said, in the way of those who changed it: with other capitals, or as the result of a formula that they have
 * worked out anew.
 */
function saysTheSame({ start }: OrphanedLine, successors: Successors, { before, doc }: Arrival): boolean {
  const line = successors.get(start) ?? start
  if (line.after < 0 || line.givesWay) return false
  const [was, is] = [before.doc.resolve(start.before), doc.resolve(line.after)].map(
    ({ nodeAfter, parent }) => {
      const text = nodeAfter!.textBetween(0, nodeAfter!.content.size, '', OBJECT)
      return { text: text.toLowerCase(), isResult: text === cellFormula(parent.attrs.formula).result }
    },
  )
  return !!is.text && (was.text === is.text || (was.isResult && is.isResult))
}

export function planDelivery(arrival: Arrival, letters: readonly Letter[], unseen: Unseen): Steps {
  const { change, before, doc, late, lineage, isKeeper } = arrival
  markDelivered(letters, arrival, unseen)
  const successors = successorsOf(letters, lineage)
  const isFor = (id: Y.ID) => unseen.isOwn(id) || isKeeper(id)
  const leftBehind = linesLeftBehind(letters, arrival, isFor, unseen.isNew)
  const lineMoves = strandedLines(arrival, letters, successors, isFor, unseen.isNew, leftBehind)
  const carried = new Map(
    lineMoves.flatMap(move =>
      [move.start, ...move.letters].map((letter): [Letter, LineMove] => [letter, move]),
    ),
  )
  const isLost = (letter: Letter) => isFor(letter.id) && !carried.has(letter)

  const selection = before.selection instanceof TextSelection ? before.selection : null
  const keyboard = keyboardIn(arrival)
  const isSenders = ({ id }: Letter) => lineage.rootOf(id).client === unseen.by
  const { clientID } = change.doc
  const isRecent = ({ id }: Letter) =>
    [id, lineage.rootOf(id)].some(({ client, clock }) => client === clientID && arrival.isRecent(clock))
  const isLeft = ({ id, char, after, givesWay }: Letter) =>
    char !== LINE && after >= 0 && !givesWay && !unseen.isNew(lineage.rootOf(id))
  const torn = orphanedLines(letters, successors, keyboard, isLost, isSenders, isLeft, isRecent)
  // Of a moved line, one half goes when somebody accepts or rejects that: the other one has its words.
  const hasOtherHalf = torn.length ? otherHalfTest(change.doc, lineage) : () => false
  const isInOtherHalf = ({ start, letters }: OrphanedLine) =>
    (letters.length ? letters : [start]).every(each => !each.follows && hasOtherHalf(each.id))
  const lines = torn.filter(line => !isInOtherHalf(line) && !saysTheSame(line, successors, arrival))
  findWholesOf(lines, letters, successors, arrival)
  const orphaned = new Set(lines.flatMap(({ letters }) => letters))

  const atHome = inOwnLines(letters, successors, lineage)
  const isBothGone = bothGoneTest(change.doc, lineage)
  const isStray = (letter: Letter) =>
    letter.follows &&
    letter.char !== LINE &&
    isLost(letter) &&
    !orphaned.has(letter) &&
    !atHome.has(letter) &&
    !(letter.after < 0 && isBothGone(letter.id))
  const { moves, moveOf } = letterMoves(letters, successors, isStray)
  const breaks = breaksAgain(
    letters,
    successors,
    line => line.follows && line.after < 0 && isLost(line) && !lines.some(({ start }) => start === line),
  )
  const caretFor = caretFinder(letters, successors, moveOf, carried, breaks)
  const isGone = (letter: Letter) => letter.givesWay || carried.has(letter)
  const fillers = new Set(lineMoves.map(({ filler }) => filler))
  const cutOff = lettersCutOff(letters, successors, arrival)
  const gone = letters.filter(letter => letter.char === LINE && (isGone(letter) || fillers.has(letter)))
  const isOffered = (letter: Letter) => letter.follows && orphaned.has(letter)
  return {
    moves: [...moves, ...late.flatMap(words => moveOfLate(words, letters))],
    lineMoves,
    breaks,
    anchor: selection && caretFor(selection.anchor),
    head: selection && caretFor(selection.head),
    copies: copiesIn(successors, lineage),
    returned: letters.filter(
      letter =>
        letter.char !== LINE &&
        letter.after >= 0 &&
        (isGone(letter) || isOffered(letter) || cutOff.has(letter)),
    ),
    leftBehind,
    lines: [...new Set(gone.flatMap(({ id }) => [id, lineage.wholeGivingWay(id) ?? id]))],
    unasked: [...cutOff].filter(letter => !letter.givesWay),
    orphans: orphansAt(lines, letters, successors, keyboard, doc, ({ id }) => unseen.isOwn(id), isRecent),
  }
}
