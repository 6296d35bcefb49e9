// Lines that someone else deleted under this user's hands: offered to him, and put back with what he typed on.

import type { Editor } from '@tiptap/core'
import { Fragment, type Node as PmNode } from '@tiptap/pm/model'
import { type EditorState, TextSelection, type Transaction } from '@tiptap/pm/state'
import * as Y from 'yjs'
import { onFirstKey } from '../../../lib/firstKey'
import { offerOrphan } from '../../../lib/orphans'
import { lastVersion } from '../../../lib/restoring'
import { nameOf } from '../../../lib/versionNames'
import { findPosition, keepPosition } from '../../positions'
import { objectWords } from '../../references'
import { insertedLike, revisionDate, type Stamp } from '../../review/record'
import { isDeleted } from '../../schema'
import { RETURNED, TRACK_SKIP } from '../../schema/trackSkip'
import { type Lineage, logKept, logReturned, onReturn, whereabouts } from '../../undo/copies'
import { noteWanted } from '../../undo/decisions'
import { historyOf } from '../../undo/history'
import { holdsWords } from '../../undo/othersWords'
import { asOneStep } from '../../undo/steps'
import { cellInPlaceOf } from '../evenRows'
import { changedLines } from './changedLines'
import { partsAround } from './copied'
import { placeOfDeleted } from './gaps'
import { send } from './givingLooks'
import { followAround, followInHistory, followMove, lineSince, Written, writtenWith } from './history'
import { type Letter, LINE, OBJECT } from './letters'
import { partAt } from './movedBreaks'
import type { OrphanedLine } from './orphaned'
import type { Orphans, Plan } from './plan'
import { insertPoints, levelOf, type Point, pointAt, riseBeside, standAs } from './points'
import { type ReadLetter, ReadWords } from './readWords'
import { besideMoved, type Standing, type Standings, standingLines } from './standings'
import { writeLettersWhereTheyStood, writeWhereItStood } from './stood'
import { bringBack } from './wholes'

const wordsOf = (block: PmNode) => block.textBetween(0, block.content.size, '', OBJECT)

/** The lines that such a block is in a text: those that were typed look like the one in which they were. */
function linesIn(block: PmNode, old: PmNode, stamp: Stamp | null): PmNode[] {
  if (old.type.spec.code || wordsOf(old).includes('\n')) return [block]
  let end = -1
  return wordsOf(block)
    .split('\n')
    .map((line, i) => {
      const start = end + 1
      end = start + line.length
      const like = i && stamp ? insertedLike(block, stamp) : block
      return like.copy(block.content.cut(start, end))
    })
}

/** A line that was deleted, as it stood. */
interface Lost {
  orphan: OrphanedLine
  line: PmNode
  holder: PmNode
  /** It was the first line of a point. */
  point: Point | null
  /** What was deleted of it, counted in its letters. */
  from: number
  to: number
}

function lostLine({ doc }: EditorState, orphan: OrphanedLine): Lost {
  const { from, to } = orphan
  const $from = doc.resolve(from)
  const start = $from.start()
  const [line, holder] = [$from.parent, $from.node(-1)]
  return { orphan, line, holder, point: pointAt($from), from: from - start, to: to - start }
}

/** A line as its user has changed it. */
interface Changed {
  lost: Lost
  block: PmNode
  /** Which of its letters each one in the block is. */
  letters: (Letter | undefined)[]
}

/** Brings back what was deleted around the lines, unless they stand by now, or that does elsewhere. */
function bringWholesBack(
  lines: readonly OrphanedLine[],
  standings: Standings,
  ydoc: Y.Doc,
  editor: Editor,
  isAsked: boolean,
  log: typeof logReturned,
): void {
  const wholes = new Set(lines.flatMap(({ whole }) => whole ?? []))
  for (const line of lines)
    if (line.whole && (standings.find(line) || besideMoved(line, standings))) wholes.delete(line.whole)
  for (const whole of wholes) bringBack(whole, ydoc, editor, isAsked, log)
}

/** A place in the document as it is after so many steps. */
interface Place {
  at: number
  steps: number
}

/**
 * No letter is written twice: what stands stays where it is, and the others go beside those that they stood beside. `isMissing`
 * tells which are to be written. Answers where the caret is by then.
 */
function fillGaps(
  tr: Transaction,
  { at }: Standing,
  { content }: PmNode,
  letters: readonly (Letter | undefined)[],
  caret: number,
  { placeOf, placeBehind }: Standings,
  isMissing: (letter: Letter | undefined) => boolean,
): Place {
  const places = letters.map(letter => letter && placeOf(letter))
  let here: Place = { at: tr.mapping.map(at), steps: tr.steps.length }
  let head = here
  for (let i = 0, end = 1; i < letters.length; i = end++) {
    const place = places[i]
    if (typeof place === 'number') here = { at: tr.mapping.map(place, -1), steps: tr.steps.length }
    else if (isMissing(letters[i])) {
      while (end < letters.length && typeof places[end] !== 'number' && isMissing(letters[end])) end++
      const behind = typeof places[i - 1] === 'number' ? placeBehind(letters[i - 1]!) : null
      const start = behind === null ? tr.mapping.slice(here.steps).map(here.at) : tr.mapping.map(behind, -1)
      tr.insert(start, content.cut(i, end))
      here = { at: start + end - i, steps: tr.steps.length }
      if (caret > i && caret < end) head = { at: start + caret - i, steps: tr.steps.length }
    }
    if (caret >= end) head = here
  }
  return head
}

interface Room {
  from: number
  /** Of an empty line that gives way. */
  size: number
  /** The line that it is beside. */
  beside?: { line: number; isBehind: boolean }
  /** By how many levels that has gone down since the lines stood there. */
  lowered?: number
}

/**
 * Behind the line at a place, or before it; an empty one there gives way. That line may be in a list or quote of its own: what stood
 * beside it in a `holder` of another kind comes beside all of that.
 */
function roomAt(doc: PmNode, place: number, isBelow: boolean, holder: PmNode): Room {
  if (!doc.resolve(place).depth) return { from: place, size: 0 }
  const { $from: $place } = TextSelection.near(doc.resolve(place), -1)
  const beside = { line: $place.before(), isBehind: isBelow }
  let { depth } = $place
  while (depth > 1 && $place.node(depth - 1).type !== holder.type) depth--
  if (isBelow) return { from: $place.after(depth), size: 0, beside }
  const { isTextblock, content, nodeSize } = $place.node(depth)
  return { from: $place.before(depth), size: isTextblock && !content.size ? nodeSize : 0, beside }
}

/** Where a line had a cell that others have merged: in the one that is in its place. */
function roomInCell(state: EditorState, ydoc: Y.Doc, line: Y.ID): Room | null {
  if (!(Y.getItem(ydoc.store, line) instanceof Y.Item)) return null
  const [cell, row] = partsAround(line, ydoc.store)
  const standing = cell?.deleted && !row.deleted ? cellInPlaceOf(cell) : null
  if (!standing) return null
  const relative = Y.createRelativePositionFromTypeIndex(standing, standing.length)
  const end = findPosition(state, { relative, offset: 0 })
  const isWritten = holdsWords(standing as Y.AbstractType<any>)
  return end === null ? null : roomAt(state.doc, end, isWritten, state.doc.resolve(end).parent)
}

/** Takes typed line ends out of a line that stands, the last first. Answers where they were. */
function takeLineEnds(tr: Transaction, at: number): Place[] {
  const $line = tr.doc.resolve(at)
  const letters = [...wordsOf($line.parent).matchAll(/\n/g)]
  return letters.reverse().map(({ index }) => {
    const end = $line.start() + index
    tr.delete(end, end + 1)
    return { at: end, steps: tr.steps.length }
  })
}

/** As Enter does, so that a point of a list becomes two. The last place comes first. */
function breakLines(editor: Editor, places: readonly number[], isStep: boolean): void {
  for (const place of places) {
    const { doc, selection } = editor.state
    const after = ({ content }: PmNode, pos: number) =>
      pos < place ? pos : content.size - (doc.content.size - pos)
    editor
      .chain()
      .setTextSelection(place)
      .first(({ commands }) => [
        () => commands.splitListItem('listItem'),
        () => commands.splitListItem('taskItem'),
        () => commands.splitBlock(),
      ])
      .command(({ tr }) => {
        const [$anchor, $head] = [selection.anchor, selection.head].map(pos =>
          tr.doc.resolve(after(tr.doc, pos)),
        )
        tr.setSelection(TextSelection.between($anchor, $head)).setMeta('addToHistory', isStep)
        return true
      })
      .run()
  }
}

/**
 * Puts the lines where each belongs by now, and the caret where it is in them. Those without a
 * place of their own go to `room`. Into those that stand again goes what is missing there. Without a caret, that stays where it is.
 * Answers where lines that stand are yet to be broken.
 */
function putLines(
  tr: Transaction,
  changed: readonly Changed[],
  caret: number | undefined,
  standings: Standings,
  room: Room,
  isMissing: (letter: Letter | undefined) => boolean,
  stamp: Stamp | null,
): number[] {
  const { find, placeOf } = standings
  const ends: Place[] = []
  const missing: { lost: Lost; lines: readonly PmNode[]; caret: number | null }[] = []
  /** Behind the lines that have come behind one that stands, by its place. */
  const behindLine = new Map<number, Place>()
  const now = ({ at, steps }: Place) => tr.mapping.slice(steps).map(at)
  /** Where the caret belongs, or else its place in those that are missing. */
  let head: Place = { at: 0, steps: -1 }
  let start = 0
  for (const { lost, block, letters } of changed) {
    const standing = find(lost.orphan)
    const words = wordsOf(block)
    const lines = linesIn(block, lost.line, stamp)
    const own = (caret ?? 0) - start
    const hasCaret = own >= 0 && own <= words.length
    start += words.length + 1
    if (standing?.isEdge) {
      const at = tr.mapping.map(standing.at)
      tr.insert(at, block.content)
      if (hasCaret) head = { at: at + own, steps: tr.steps.length }
      if (lines.length > 1) ends.unshift(...takeLineEnds(tr, at))
      continue
    }
    if (standing && !standing.side) {
      const kept = new Set(letters.map(letter => letter && placeOf(letter)))
      for (const letter of lost.orphan.instead ?? []) {
        const end = placeOf(letter)
        if (end !== null && !kept.has(end)) tr.delete(tr.mapping.map(end - 1), tr.mapping.map(end))
      }
      const place = fillGaps(tr, standing, block, letters, own, standings, isMissing)
      if (hasCaret) head = place
      if (lines.length > 1) ends.unshift(...takeLineEnds(tr, tr.mapping.map(standing.at)))
      continue
    }
    const $start = standing && tr.doc.resolve(tr.mapping.map(standing.at))
    const last = standing?.side === 'above' ? behindLine.get(standing.at) : undefined
    // Each line end before it has become the borders of two lines.
    const place = 1 + own + (lines.length > 1 ? words.slice(0, Math.max(0, own)).split('\n').length - 1 : 0)
    const whole = Fragment.from(lines)
    if (!$start) {
      missing.push({ lost, lines, caret: hasCaret ? place : null })
      continue
    }
    const behind = last ? now(last) : standing.side === 'below' ? $start.before() : $start.after()
    tr.insert(behind, whole)
    behindLine.set(standing.at, { at: behind + whole.size, steps: tr.steps.length })
    if (hasCaret) head = { at: behind + place, steps: tr.steps.length }
  }
  const from = tr.mapping.map(room.from)
  let next: Room = {
    ...room,
    from,
    ...(room.beside && { beside: { ...room.beside, line: tr.mapping.map(room.beside.line) } }),
  }
  let rise: number | undefined
  for (const [i, { lost, lines, caret }] of missing.entries()) {
    const { from, size, beside } = next
    const point = beside && lost.point && { ...lost.point, level: lost.point.level + (room.lowered ?? 0) }
    if (!point) tr.replaceWith(from, from + size, lines)
    else rise ??= riseBeside(point, tr.doc.resolve(beside!.line + 1), beside!.isBehind)
    const [first, last] = point
      ? insertPoints(tr, beside!.line, beside!.isBehind, lines, {
          ...point,
          level: Math.max(1, point.level - rise!),
        })
      : [from, from + Fragment.from(lines.slice(0, -1)).size]
    if (caret !== null) head = { at: first + caret, steps: tr.steps.length }
    if (missing[i + 1]) next = roomAt(tr.doc, last + 1, true, missing[i + 1].lost.holder)
  }
  if (caret !== undefined) {
    const place = head.steps < 0 ? from + head.at : now(head)
    tr.setSelection(TextSelection.near(tr.doc.resolve(place), -1))
  }
  return ends.map(now)
}

/**
 * Call it while the plan still fits the document. What it answers offers the lines to the user, or puts them back at once
 * where no one can be asked. `isPlaced`: he has put the caret there himself.
 */
export function keepLines(
  ydoc: Y.Doc,
  editor: Editor,
  { before, letters }: Pick<Plan, 'before' | 'letters'>,
  orphans: Orphans,
  isPlaced: boolean,
): () => void {
  const { view } = editor
  const { lines, caret, beside, isBeside, isRead, isBelow, isOthers, isUnseen, restored, isOwn } = orphans
  const lost = lines.map(line => lostLine(before, line))
  const known = letters.filter(({ before }) => before >= 0)
  const place = keepPosition(view.state, orphans.place)
  const written = () => Y.getState(ydoc.store, ydoc.clientID)
  const since = written()
  const standingNow = () => standingLines(view.state, ydoc, since, known)

  /** Beside the line that they stood beside, wherever that is by now, or else where they stood. */
  const roomNow = (state: EditorState) => {
    const standings = standingNow()
    const missing = lost.find(({ orphan }) => !standings.find(orphan))
    const moved = missing && besideMoved(missing.orphan, standings)
    if (moved) {
      const room = roomAt(state.doc, moved.at, moved.isBelow, missing.holder)
      const [was, is] = [before.doc.resolve(moved.line.before + 1), state.doc.resolve(moved.at)]
      return { ...room, lowered: levelOf(is) - levelOf(was) }
    }
    const inCell = missing && roomInCell(state, ydoc, missing.orphan.start.id)
    if (inCell) return inCell
    const at = beside ? standings.placeOf(beside) : null
    const first = Y.getItem(ydoc.store, lines[0].start.id)
    const stood = at === null && first instanceof Y.Item ? placeOfDeleted(state, first) : null
    if (stood !== null) return { from: stood, size: 0 }
    return roomAt(state.doc, at ?? findPosition(state, place) ?? 0, isBelow, lost[0].holder)
  }

  /** The line at a place, as it was known. */
  const lineAt = (start: number) => {
    const { placeOf } = standingNow()
    return known.find(letter => letter.char === LINE && placeOf(letter) === start + 1)
  }

  /** Where others have joined a line to another one, the one of the two begins again that gave way. */
  const partTorn = () => {
    for (const { orphan } of lost) {
      const standing = standingNow().find(orphan)
      if (!standing?.isEdge) continue
      const { isBehind, joined } = orphan.rest!
      const { parent, parentOffset } = view.state.doc.resolve(standing.at)
      const [upper, lower] = isBehind ? [joined, orphan.start] : [orphan.start, joined]
      if (!lower || parentOffset === (isBehind ? 0 : parent.content.size)) continue
      const $old = before.doc.resolve(lower.before + 1)
      const above = lineAt(view.state.doc.resolve(standing.at).before())
      // A point that stood under the upper line stands in the same one still.
      const isUnder = !!above && $old.sharedDepth(above.before) === before.doc.resolve(above.before).depth
      const tr = isUnder ? view.state.tr.split(standing.at) : partAt(view.state.tr, standing.at)
      standAs(tr, tr.mapping.map(standing.at), $old)
      const lineage = whereabouts(ydoc)
      // With points of a list under the lower one, that has taken the words of the other.
      const { id } = upper && !lineage.heirOf(upper.id) && lineage.heirOf(lower.id) ? upper : lower
      const start = written()
      tr.setMeta(TRACK_SKIP, RETURNED)
      const write = () => writeWhereItStood(ydoc, [id], () => send(view, tr, false))
      followMove(historyOf(ydoc), ydoc, [], write)
      const made = lineSince(ydoc, start)
      if (made) logReturned(ydoc, [[id, made]])
    }
  }

  /**
   * Where lines stand again and nobody has asked for more, only what this user has of them goes into them. Unless he has asked for it,
   * it is no step of his, and belongs to those that had written it.
   */
  const putBack = (words: readonly ReadLetter[], caret?: number, isAsked = isOthers, isStep = false) => {
    if (view.isDestroyed) return
    const log = isOthers ? logKept : logReturned
    bringWholesBack(lines, standingNow(), ydoc, editor, isAsked && !isOthers, log)
    if (isAsked) partTorn()
    const { state } = view
    const { tr } = state
    const room = roomNow(state)
    const { enabled, author } = editor.storage.trackChanges
    const stamp = enabled ? { author, date: revisionDate() } : null
    const isMissing = (letter: Letter | undefined) => isAsked || !letter || isOwn(letter)
    const old = lost.map(({ line, from, to }) => line.copy(line.content.cut(from, to)))
    const changed = changedLines(old, words, stamp).map(({ line, block, was }): Changed => {
      const { letters } = lost[line].orphan
      return { lost: lost[line], block, letters: was.map(at => (at === undefined ? at : letters[at])) }
    })
    const standings = standingNow()
    const ends = putLines(tr, changed, caret, standings, room, isMissing, stamp)
    const start = written()
    const starts = lines.map(({ start }) => start.id)
    if (caret !== undefined) tr.scrollIntoView()
    const write = () => view.dispatch(tr.setMeta('addToHistory', isStep).setMeta(TRACK_SKIP, RETURNED))
    const letters = lines.flatMap(({ letters }) => letters.map(({ id }) => id))
    writeWhereItStood(ydoc, starts, () => writeLettersWhereTheyStood(ydoc, letters, write))
    const copies = new Written(ydoc, start)
    const lineage = whereabouts(ydoc)
    const begun: [Y.ID, Y.ID][] = []
    const returned = changed.flatMap(({ lost, letters }): [Y.ID, Y.ID][] => {
      const pairs = returnedOf(letters, lineage, copies)
      const { id } = lost.orphan.start
      // Where only its words were deleted, the line itself may stand elsewhere, with other words.
      const made = pairs.length && !lineage.heirOf(id) ? newLineOf(ydoc, pairs[0][1], start) : null
      if (made) begun.push([id, made])
      return made ? [[id, made], ...pairs] : pairs
    })
    log(ydoc, returned)
    if (!isOthers) noteWanted(ydoc, [...starts, ...letters])
    if (!isStep) {
      const history = historyOf(ydoc)
      followInHistory(history, returned)
      followAround(
        history,
        begun.map(([id]) => id),
        begun.flatMap(([, made]) => writtenWith(ydoc, made, start, false)),
      )
    }
    breakLines(editor, ends, isStep)
    if (!isOthers && caret !== undefined) view.focus()
  }
  const text = lost.map(({ line, from, to }) => wordsOf(line.cut(from, to))).join('\n')
  const read = new ReadWords(
    text,
    objectsIn(before.doc, lines).map(pos => objectWords(editor, before.doc, pos)),
  )
  const at = caret === null ? undefined : offsetOf(lines, caret)
  let isAsked = true
  const asked = (shown: string, caret = isAsked ? shown.length : undefined) => {
    const { letters, caret: place } = read.read(shown, caret)
    const isStaying = isBeside && shown === read.shown
    const isLeft = isStaying || caret === undefined
    asOneStep(editor, () => putBack(letters, isLeft ? undefined : place, isAsked, !isOthers))
    if (isStaying && isAsked) view.focus()
  }
  const message = restored
    ? `أُعيد المستند على جهاز آخر إلى النسخة «${nameOf(lastVersion(ydoc))}». هذا ما كتبته فيه منذ حفظها:`
    : isBeside
      ? 'حُذف على جهاز آخر جزء من الفقرة التي تكتب فيها.'
      : 'حُذف على جهاز آخر النص الذي كنت تكتب فيه.'
  const isBack = () => {
    const { find, placeOf } = standingNow()
    // A paste leaves out the struck ones.
    const isStruck = ({ before: pos }: Letter) => {
      const node = before.doc.nodeAt(pos)
      return !!node?.isInline && isDeleted(node)
    }
    // Others may have brought back a part of them alone.
    const stands = (letter: Letter) => letter.follows || placeOf(letter) !== null || isStruck(letter)
    return lines.every(line => {
      const standing = find(line)
      return !!standing && !standing.side && line.letters.every(stands)
    })
  }
  const whenBack = (onBack: () => void) =>
    onReturn(ydoc, () => {
      if (view.isDestroyed || !isBack()) return
      isAsked = false
      onBack()
      isAsked = true
    })
  const shownAt = at === undefined ? undefined : read.shownAt(at)
  const orphan = { message, text: read.shown, caret: shownAt, putBack: asked, isQuiet: true, whenBack }
  /**
   * Whoever only stood there is asked when he types, and not before. Where the lines stand again, as after a paste, so does he, unless
   * he has gone on.
   */
  const standAgain = () => {
    const here = keepPosition(view.state, view.state.selection.head)
    const isHere = () => !view.isDestroyed && findPosition(view.state, here) === view.state.selection.head
    const start = written()
    const endKeys = isPlaced
      ? onFirstKey(
          target => view.dom.contains(target),
          isWriting => {
            endReturn()
            // Beside what was deleted, the key writes where he is.
            return isWriting && isHere() && offerOrphan(ydoc, orphan) && !isBeside
          },
        )
      : () => undefined
    const endReturn = onReturn(ydoc, () => {
      const isWaiting = isHere() && written() === start
      if (isWaiting && !isBack()) return
      endReturn()
      endKeys()
      if (isWaiting) putBack(read.letters, at, false)
    })
  }
  return () => {
    const isMoved = isBack()
    // What everybody knew of the line may stand in the earlier version, too.
    if (restored)
      offerOrphan(ydoc, {
        ...orphan,
        isInVersion: restored.isKept,
        whenBack: isMoved ? undefined : whenBack,
      })
    else if (isRead && !isMoved) standAgain()
    else if (isBeside) {
      if (!isMoved) offerOrphan(ydoc, orphan)
    } else if (isOthers || isMoved || isUnseen || !offerOrphan(ydoc, orphan)) putBack(read.letters, at)
  }
}

/** Letters that follow each other and are such as are looked for, each stretch by itself. So is an object: it is written apart. */
function stretches(
  letters: readonly (Letter | undefined)[],
  isWanted: (letter: Letter) => boolean,
): Letter[][] {
  const found: Letter[][] = []
  let last: Letter[] | null = null
  for (const letter of letters) {
    if (!letter || !isWanted(letter)) last = null
    else if (last && letter.char !== OBJECT && last[0].char !== OBJECT) last.push(letter)
    else found.push((last = [letter]))
  }
  return found
}

/** What the letters of a line have become that stood nowhere. There may be only what this user had typed of them. */
const returnedOf = (
  letters: readonly (Letter | undefined)[],
  lineage: Lineage,
  written: Written,
): [Y.ID, Y.ID][] =>
  stretches(letters, ({ id }) => !lineage.heirOf(id)).flatMap(lost => {
    const made = written.copiesOf(lost)
    return made.length
      ? made
      : stretches(lost, ({ follows }) => follows).flatMap(typed => written.copiesOf(typed))
  })

/** The line around a letter, if this device has written that as well since it had written `since` letters. */
function newLineOf(ydoc: Y.Doc, letter: Y.ID, since: number): Y.ID | null {
  const { parent } = Y.getItem(ydoc.store, letter) as Y.Item
  const line = parent instanceof Y.XmlText ? (parent.parent as Y.XmlElement)._item : null
  return line && line.id.client === ydoc.clientID && line.id.clock >= since ? line.id : null
}

function objectsIn(doc: PmNode, lines: readonly OrphanedLine[]): number[] {
  const places: number[] = []
  for (const { from, to } of lines)
    doc.nodesBetween(from, to, ({ isText, isLeaf }, pos) => {
      if (isLeaf && !isText) places.push(pos)
    })
  return places
}

/** Counted in letters and line ends. */
function offsetOf(lines: readonly OrphanedLine[], caret: number): number {
  let length = 0
  for (const { from, to } of lines) {
    if (caret <= to) return length + Math.max(0, caret - from)
    length += to - from + 1
  }
  return length
}
