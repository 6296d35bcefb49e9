// Lines that someone else deleted under this user's hands: offered to him, and put back with what he typed on.

import type { Editor } from '@tiptap/core'
import { Fragment, type Node as PmNode } from '@tiptap/pm/model'
import { type EditorState, TextSelection, type Transaction } from '@tiptap/pm/state'
import * as Y from 'yjs'
import { sameEnds } from '../../../../../common/matches'
import { offerOrphan } from '../../../lib/orphans'
import { findPosition, keepPosition } from '../../positions'
import { insertedLike, marksOfInserted, revisionDate, type Stamp } from '../../review/record'
import { RETURNED, TRACK_SKIP } from '../../schema/trackSkip'
import { lineageOf, logReturned, onReturn, pastedIn } from '../../undo/copies'
import { asOneStep } from '../../undo/steps'
import { Written } from './history'
import type { Letter } from './letters'
import type { OrphanedLine } from './orphaned'
import type { Orphans, Plan } from './plan'
import { writeWhereItStood } from './stood'
import { bringBack } from './wholes'

const OBJECT = '\ufffc'
const wordsOf = (block: PmNode) => block.textBetween(0, block.content.size, '', OBJECT)

/** The block with these words. What stays of the old ones keeps its looks; with a stamp, all others are tracked as new. */
function withWords(block: PmNode, words: string, stamp: Stamp | null): PmNode {
  const old = wordsOf(block)
  if (old === words) return block
  const { head, tail } = sameEnds(old, words)
  const typed = words.slice(head, words.length - tail).replaceAll(OBJECT, '')
  const { content, type } = block
  const around = content.size ? block.resolve(head).marks() : []
  const marks = stamp ? type.allowedMarks(marksOfInserted(around, type.schema, stamp)) : around
  const kept = [content.cut(0, head), content.cut(old.length - tail)]
  return block.copy(
    typed ? kept[0].addToEnd(type.schema.text(typed, marks)).append(kept[1]) : kept[0].append(kept[1]),
  )
}

/** Line by line; those that were typed on look like the last. Code has several in one block, and takes what is typed on. */
function blocksWith(blocks: readonly PmNode[], text: string, stamp: Stamp | null): PmNode[] {
  const lines = text.split('\n')
  const last = blocks.at(-1)!
  const typedOn = () => (stamp ? insertedLike(last, stamp) : last.copy(last.content.cut(0, 0)))
  const found: PmNode[] = []
  while (lines.length) {
    const block = blocks[found.length] ?? typedOn()
    const takesAll = block === last && last.type.spec.code
    const own = lines.splice(0, takesAll ? lines.length : wordsOf(block).split('\n').length)
    found.push(withWords(block, own.join('\n'), stamp))
  }
  return found
}

/** A line that was deleted, as it stood. */
interface Lost {
  orphan: OrphanedLine
  line: PmNode
  /** What was deleted of it, counted in its letters. */
  from: number
  to: number
  /** How that reads when he who deleted it undoes that: without the letters that he had never seen. */
  known: string
}

function lostLine({ doc }: EditorState, orphan: OrphanedLine): Lost {
  const { from, to, letters } = orphan
  const $from = doc.resolve(from)
  const start = $from.start()
  const known = letters.flatMap(({ follows, char }) => (follows ? [] : [char])).join('')
  return { orphan, line: $from.parent, from: from - start, to: to - start, known }
}

/** Whether all of `part` is found in `words`, in that order. */
function isWithin(part: string, words: string): boolean {
  let at = 0
  for (const letter of words) if (letter === part[at]) at++
  return at === part.length
}

/** A stretch of one line. */
interface Standing {
  from: number
  to: number
  /** It is not what was deleted, but the start of the line on that side of it. */
  side?: 'above' | 'below'
}

/** Finds where the words of a line stand by now, or else a line beside it in its holder: someone may have brought them back. */
function standingLines(state: EditorState, ydoc: Y.Doc): (line: OrphanedLine) => Standing | null {
  const lineage = lineageOf(ydoc, pastedIn(ydoc))
  /** Behind a letter, or at the start of a line. */
  const placeOf = ({ id }: Letter): number | null => {
    const heir = lineage.heirOf(id)
    if (!heir) return null
    const { content } = Y.getItem(ydoc.store, heir) as Y.Item
    const isLine =
      content instanceof Y.ContentType && content.type instanceof Y.XmlElement && !isLeaf(content.type)
    const relative = isLine
      ? Y.createRelativePositionFromTypeIndex(content.type, 0)
      : new Y.RelativePosition(null, null, heir, -1)
    return findPosition(state, { relative, offset: 0 })
  }
  const isLeaf = ({ nodeName }: Y.XmlElement) => !!state.schema.nodes[nodeName]?.isLeaf
  const firstPlace = (letters: readonly Letter[]) => {
    for (const letter of letters) {
      const place = placeOf(letter)
      if (place !== null) return place
    }
    return null
  }
  return ({ letters, start, above = [], below = [] }) => {
    const isKnown = letters.some(({ follows }) => !follows)
    const first = firstPlace(letters)
    if (first !== null) return { from: first - 1, to: firstPlace(letters.toReversed())! }
    const own = isKnown ? null : placeOf(start)
    if (own !== null) return { from: own, to: own }
    for (const [side, lines] of Object.entries({ above, below })) {
      const beside = firstPlace(lines)
      if (beside !== null) return { from: beside, to: beside, side: side as Standing['side'] }
    }
    return null
  }
}

/** Brings back what was deleted around the lines, unless they stand by now. */
function bringWholesBack(lines: readonly OrphanedLine[], ydoc: Y.Doc, editor: Editor): void {
  const find = standingLines(editor.state, ydoc)
  const wholes = new Set(lines.flatMap(({ whole }) => whole ?? []))
  for (const line of lines) if (line.whole && find(line)) wholes.delete(line.whole)
  for (const whole of wholes) bringBack(whole, ydoc, editor)
}

/** Whether words that stand read as those that were lost, with or without what was typed in them last. */
function isSame({ line, from, to, known }: Lost, doc: PmNode, standing: Standing): boolean {
  const $from = doc.resolve(standing.from)
  if (!$from.sameParent(doc.resolve(standing.to))) return false
  const words = doc.textBetween(standing.from, standing.to, '', OBJECT)
  return isWithin(known, words) && isWithin(words, wordsOf(line.cut(from, to)))
}

/** What stands there keeps its letters: they are known for copies of those that were deleted. */
function fillAgain(tr: Transaction, { from, to }: Standing, { content }: PmNode): void {
  const present = tr.doc.slice(from, to).content
  const first = content.findDiffStart(present)
  if (first === null) return
  const { a, b } = content.findDiffEnd(present)!
  const shared = Math.max(0, first - Math.min(a, b))
  tr.replaceWith(from + first, from + b + shared, content.cut(first, a + shared))
}

/**
 * Somebody else has put back the same line with words of his own: what was typed here goes where it stood among those that both
 * knew. False where these do not all stand.
 */
function addTyped(tr: Transaction, { from, to }: Standing, known: string, block: PmNode): boolean {
  const words = tr.doc.textBetween(from, to, '', OBJECT)
  const typed = wordsOf(block)
  if (!known || !isWithin(known, words) || !isWithin(known, typed)) return false
  const runs: { at: number; start: number; end: number }[] = []
  let next = 0
  let at = 0
  for (let i = 0; i < typed.length; i++) {
    if (typed[i] === known[next]) at = words.indexOf(known[next++], at) + 1
    else if (runs.at(-1)?.end === i) runs.at(-1)!.end++
    else runs.push({ at, start: i, end: i + 1 })
  }
  for (const { at, start, end } of runs.toReversed()) tr.insert(from + at, block.content.cut(start, end))
  return true
}

/** Behind the line at a place, or before it; an empty one there gives way. */
function roomAt(doc: PmNode, place: number, isBelow: boolean): { from: number; size: number } {
  const $place = doc.resolve(place)
  if (!$place.depth) return { from: place, size: 0 }
  if (isBelow) return { from: $place.after(), size: 0 }
  const { isTextblock, content, nodeSize } = $place.parent
  return { from: $place.before(), size: isTextblock && !content.size ? nodeSize : 0 }
}

/**
 * Puts the lines where each belongs by now, with the words of the text, and the caret where it is in them. Those without a
 * place of their own go to `room`.
 */
function putLines(
  tr: Transaction,
  lost: readonly Lost[],
  text: string,
  caret: number,
  find: ReturnType<typeof standingLines>,
  room: ReturnType<typeof roomAt>,
  stamp: Stamp | null,
): void {
  const blocks = lost.map(({ line, from, to }) => line.copy(line.content.cut(from, to)))
  let missing = Fragment.empty
  /** The place beside the last line that stands: what was typed on follows it. */
  let behind: number | null = null
  /** Where the caret belongs in the document as it is after so many steps, or else in those that are missing. */
  let head = { at: 0, steps: -1 }
  let start = 0
  for (const [i, block] of blocksWith(blocks, text, stamp).entries()) {
    const line = lost.at(i) // none for what was typed on
    const found = line && find(line.orphan)
    const standing = found && { ...found, from: tr.mapping.map(found.from), to: tr.mapping.map(found.to) }
    const $start = standing && tr.doc.resolve(standing.from)
    if (line) behind = $start ? (standing.side === 'below' ? $start.before() : $start.after()) : null
    let first: number
    if (standing && !standing.side && isSame(line, tr.doc, standing)) {
      first = standing.from
      fillAgain(tr, standing, block)
      behind = tr.doc.resolve(first).after()
    } else if (standing && !standing.side && addTyped(tr, standing, line.known, block)) {
      first = standing.from
      behind = tr.doc.resolve(first).after()
    } else if (behind !== null) {
      first = behind + 1
      tr.insert(behind, block)
      behind += block.nodeSize
    } else {
      first = missing.size + 1
      missing = missing.addToEnd(block)
    }
    const { length } = wordsOf(block)
    if (caret >= start && caret <= start + length)
      head = { at: first + caret - start, steps: behind === null ? -1 : tr.steps.length }
    start += length + 1
  }
  const from = tr.mapping.map(room.from)
  if (missing.size) tr.replaceWith(from, from + room.size, missing)
  const place = head.steps < 0 ? from + head.at : tr.mapping.slice(head.steps).map(head.at)
  tr.setSelection(TextSelection.near(tr.doc.resolve(place), -1))
}

/**
 * Lines that stand elsewhere by now, as after somebody had moved them without a connection: what only this user has of them goes
 * into them, and his caret goes along if it was there.
 */
function addOwnWords(ydoc: Y.Doc, { view }: Editor, lost: readonly Lost[], { caret, isOwn }: Orphans): void {
  const lineage = lineageOf(ydoc, pastedIn(ydoc))
  const find = standingLines(view.state, ydoc)
  const { tr } = view.state
  const added: Letter[][] = []
  /** Where the caret belongs in the document as it is after so many steps. */
  let head: { at: number; steps: number } | null = null
  for (const { orphan, line, from } of lost) {
    const { letters } = orphan
    const stands = ({ id }: Letter) => !!lineage.heirOf(id)
    const isMissing = (letter: Letter) => !stands(letter) && letter.follows && isOwn(letter)
    const own = caret === null || caret < orphan.from || caret > orphan.to ? -1 : caret - orphan.from
    if (own >= 0) {
      const before = letters.slice(0, own).findLast(stands)
      const place = find({ ...orphan, letters: before ? [before] : letters })
      head = place && { at: before ? place.to : place.from, steps: 0 }
    }
    for (let i = 0, end = 1; i < letters.length; i = end++) {
      if (!isMissing(letters[i])) continue
      while (end < letters.length && isMissing(letters[end])) end++
      const before = letters.slice(0, i).findLast(stands)
      const beside = before ?? letters.slice(end).find(stands)
      const place = find({ ...orphan, letters: beside ? [beside] : [] })
      if (!place) continue
      const start = tr.mapping.map(before ? place.to : place.from)
      tr.insert(start, line.content.cut(from + i, from + end))
      if (own > i && own <= end) head = { at: start + own - i, steps: tr.steps.length }
      added.push(letters.slice(i, end))
    }
  }
  if (head) {
    const place = tr.mapping.slice(head.steps).map(head.at, -1)
    tr.setSelection(TextSelection.near(tr.doc.resolve(place), -1)).scrollIntoView()
  }
  const start = Y.getState(ydoc.store, ydoc.clientID)
  view.dispatch(tr.setMeta(TRACK_SKIP, RETURNED))
  const written = new Written(ydoc, start)
  logReturned(
    ydoc,
    added.flatMap(letters => written.copiesOf(letters)),
  )
}

/**
 * Call it while the plan still fits the document. What it answers offers the lines to the user, or puts them back at once
 * where no one can be asked.
 */
export function keepLines(ydoc: Y.Doc, editor: Editor, { before }: Plan, orphans: Orphans): () => void {
  const { view } = editor
  const { lines, caret, isBelow, isOthers } = orphans
  const lost = lines.map(line => lostLine(before, line))
  const place = keepPosition(view.state, orphans.place)

  const putBack = (text: string, caret = text.length) => {
    if (view.isDestroyed) return
    bringWholesBack(lines, ydoc, editor)
    const { state } = view
    const { tr } = state
    const room = roomAt(state.doc, findPosition(state, place) ?? 0, isBelow)
    const { enabled, author } = editor.storage.trackChanges
    const stamp = enabled ? { author, date: revisionDate() } : null
    putLines(tr, lost, text, caret, standingLines(state, ydoc), room, stamp)
    const start = Y.getState(ydoc.store, ydoc.clientID)
    const starts = lines.map(({ start }) => start.id)
    writeWhereItStood(ydoc, starts, () => view.dispatch(tr.scrollIntoView().setMeta(TRACK_SKIP, RETURNED)))
    const written = new Written(ydoc, start)
    const lineage = lineageOf(ydoc, pastedIn(ydoc))
    logReturned(
      ydoc,
      lines.flatMap(line => {
        const pairs = returnedOf(line, written).filter(([old]) => !lineage.heirOf(old))
        const made = pairs.length ? newLineOf(ydoc, pairs[0][1], start) : null
        return made ? [[line.start.id, made], ...pairs] : pairs
      }),
    )
    if (!isOthers) view.focus()
  }
  const text = lost.map(({ line, from, to }) => wordsOf(line.cut(from, to))).join('\n')
  const at = caret === null ? undefined : offsetOf(lines, caret)
  const asked = (text: string, caret?: number) => asOneStep(editor, () => putBack(text, caret))
  const message = 'حُذف على جهاز آخر النص الذي كنت تكتب فيه.'
  const isBack = () => {
    const find = standingLines(view.state, ydoc)
    return lines.every(line => {
      const standing = find(line)
      return !!standing && !standing.side
    })
  }
  const whenBack = (onBack: () => void) => onReturn(ydoc, () => !view.isDestroyed && isBack() && onBack())
  return () => {
    const isMoved = isBack()
    const orphan = { message, text, caret: at, putBack: asked, whenBack }
    if (isMoved && !isOthers) addOwnWords(ydoc, editor, lost, orphans)
    else if (isOthers || !offerOrphan(ydoc, orphan)) putBack(text, at)
  }
}

/** What was typed in a line while it was deleted, each stretch by itself. */
function typedIn({ letters }: OrphanedLine): Letter[][] {
  const found: Letter[][] = []
  letters.forEach((letter, i) => {
    if (!letter.follows) return
    if (letters[i - 1]?.follows) found.at(-1)!.push(letter)
    else found.push([letter])
  })
  return found
}

/** What the letters of a line have become, of which several may have put back the same. The user may have changed it first. */
function returnedOf(line: OrphanedLine, written: Written): [Y.ID, Y.ID][] {
  const made = written.copiesOf(line.letters)
  return made.length ? made : typedIn(line).flatMap(letters => written.copiesOf(letters))
}

/** The line around a letter, if this device has written that as well since it had written `since` letters. */
function newLineOf(ydoc: Y.Doc, letter: Y.ID, since: number): Y.ID | null {
  const { parent } = Y.getItem(ydoc.store, letter) as Y.Item
  const line = parent instanceof Y.XmlText ? (parent.parent as Y.XmlElement)._item : null
  return line && line.id.client === ydoc.clientID && line.id.clock >= since ? line.id : null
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
