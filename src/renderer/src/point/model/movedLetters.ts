// Moved letters: words and lines that somebody drags, or cuts and pastes, in the texts of a deck. No letter of a shared text can
// move, so new ones are written elsewhere. Whoever does that tells where each letter went, and what others were writing among
// the old ones follows: each device moves what its own user wrote. When the move is undone, it goes back in the same way.

import * as Y from 'yjs'
import { Deletions } from '../../lib/deletions'
import { partedIn } from '../../lib/partedLetters'
import { unconfirmedOf } from '../../lib/unconfirmed'
import { claim, keep, rangesOf, type Step, without } from '../../lib/undo'
import { APART, CELL_END, cutRuns, type Run } from './runs'

const RECORDS = 'movedLetters'
const MOST_RECORDS = 20
/** The origin of what follows: no step of undo. */
const FOLLOWS = 'follows'
/** Who has typed so lately goes on. */
const WRITING_MS = 2000
const LINE_END = new RegExp(`[\n${CELL_END}]`)
/** Shorter ones were deleted and typed again. */
const LEAST = 3

/** Letters that follow each other, and where they went: nowhere yet where they were cut or deleted. */
interface Span {
  from: Y.ID
  to?: Y.ID
  length: number
}

interface Move {
  spans: Span[]
  /** How much of each person's writing there was when the letters were taken away: the clock by client. */
  seen: Record<string, number>
}

interface OwnMove extends Move {
  /** Letters that others have deleted since, where they stood before the move. */
  dropped?: Step['deletions']
  /** How much there was where they went, by then. */
  there?: Move['seen']
}

interface Piece {
  words: string
  ids: Y.ID[]
}

export type DeltaStep = { retain: number } | { delete: number } | Run

const shifted = ({ client, clock }: Y.ID, by: number) => Y.createID(client, clock + by)
const nameOf = ({ client, clock }: Y.ID) => `${client} ${clock}`

const cuts = new WeakMap<Y.Doc, Piece & Pick<Move, 'seen'>>()
/** Of this user, the last of them at the end: undo takes them back. */
const moves = new WeakMap<Y.Doc, OwnMove[]>()
const followed = new WeakMap<Y.Doc, Map<string, Y.ID>>()

function* lettersIn(text: Y.Text): Generator<{ id: Y.ID; item: Y.Item; at: number }> {
  for (let item = text._start; item; item = item.right)
    if (item.countable || item.content instanceof Y.ContentDeleted)
      for (let at = 0; at < item.length; at++) yield { id: shifted(item.id, at), item, at }
}

function signOf({ store }: Y.Doc, id: Y.ID): string | undefined {
  const { id: start, content } = Y.getItem(store, id) as Y.Item
  return content instanceof Y.ContentString ? content.str[id.clock - start.clock] : undefined
}

function stands({ store }: Y.Doc, id: Y.ID): boolean {
  const item = Y.getItem(store, id)
  return item instanceof Y.Item && !item.deleted
}

export function standing(text: Y.Text): Y.ID[] {
  const ids: Y.ID[] = []
  for (const { id, item } of lettersIn(text)) if (!item.deleted) ids.push(id)
  return ids
}

/** Others may stand between them. */
export function removeLetters(text: Y.Text, letters: readonly Y.ID[]): void {
  const names = new Set(letters.map(nameOf))
  const ids = standing(text)
  for (let at = ids.length - 1; at >= 0; at--) if (names.has(nameOf(ids[at]))) text.delete(at, 1)
}

const isLong = ({ words }: Pick<Piece, 'words'>) => words.trim().length >= LEAST

/** Without the line ends around it: a line is cut with its end, and pasted into a new one. */
function inner({ words, ids }: Piece): Piece {
  const start = words.length - words.replace(/^\n+/, '').length
  const end = words.replace(/\n+$/, '').length
  return { words: words.slice(start, end), ids: ids.slice(start, end) }
}

function spansOf(from: readonly Y.ID[], to?: readonly Y.ID[]): Span[] {
  const spans: Span[] = []
  for (const [i, id] of from.entries()) {
    const last = spans.at(-1)
    const isNext = (start: Y.ID | undefined, next: Y.ID | undefined) =>
      !start || !next || Y.compareIDs(shifted(start, last!.length), next)
    if (last && isNext(last.from, id) && isNext(last.to, to?.[i])) last.length++
    else spans.push({ from: id, ...(to && { to: to[i] }), length: 1 })
  }
  return spans
}

function seenIn(text: Y.Text): Move['seen'] {
  const seen: Move['seen'] = {}
  for (const { id } of lettersIn(text)) seen[id.client] ??= Y.getState(text.doc!.store, id.client)
  return seen
}

function tell(ydoc: Y.Doc, move: Move, there?: Move['seen']): void {
  const records = ydoc.getMap<Move>(RECORDS)
  for (const name of [...records.keys()].slice(0, Math.max(0, records.size - MOST_RECORDS)))
    records.delete(name)
  records.set(nameOf(move.spans[0].to ?? move.spans[0].from), move)
  moves.set(ydoc, [...(moves.get(ydoc) ?? []).slice(1 - MOST_RECORDS), { ...move, there }])
}

/** Changes a text, and tells of what it only moves, be it here or from where it was cut before. */
export function applyMoving(text: Y.Text, steps: readonly DeltaStep[]): void {
  const ydoc = text.doc!
  const before = text.toString()
  const gone: Piece[] = []
  const come: { words: string; at: number }[] = []
  let [oldAt, newAt] = [0, 0]
  let ids: Y.ID[] | undefined
  for (const step of steps) {
    if ('retain' in step) [oldAt, newAt] = [oldAt + step.retain, newAt + step.retain]
    else if ('delete' in step) {
      const end = oldAt + step.delete
      ids ??= step.delete >= LEAST ? standing(text) : undefined
      if (ids) gone.push({ words: before.slice(oldAt, end), ids: ids.slice(oldAt, end) })
      oldAt = end
    } else {
      const last = come.at(-1)
      if (last && last.at + last.words.length === newAt) last.words += step.insert
      else come.push({ words: step.insert, at: newAt })
      newAt += step.insert.length
    }
  }
  const seen = gone.some(isLong) ? seenIn(text) : {}
  text.applyDelta(steps as Run[])
  const cut = cuts.get(ydoc)
  const sources = [...gone.map(piece => ({ ...piece, seen })), ...(cut ? [cut] : [])].filter(isLong)
  const made = come.filter(isLong)
  if (sources.length && made.length) {
    const now = standing(text)
    for (const { words, at } of made) {
      const copy = { words, ids: now.slice(at, at + words.length) }
      const source = sources.findIndex(piece => inner(piece).words === inner(copy).words)
      if (source < 0) continue
      const [piece] = sources.splice(source, 1)
      const [from, to] = piece.words === words ? [piece, copy] : [inner(piece), inner(copy)]
      tell(ydoc, { spans: spansOf(from.ids, to.ids), seen: piece.seen }, seenIn(text))
      cuts.delete(ydoc)
    }
  }
  const last = gone.filter(isLong).at(-1)
  if (!last || made.length) return
  cuts.set(ydoc, { ...last, seen })
  if (last.words.includes('\n')) tell(ydoc, { spans: spansOf(last.ids), seen })
}

/** Letters of a cell with its end, where they stand before a change and after it. */
export interface HandedOn {
  from: number
  to: number
  length: number
}

/** Changes a table in which other cells take the words of some that go: what others write in these follows. */
export function applyHandingOn(
  text: Y.Text,
  steps: readonly DeltaStep[],
  cells: readonly HandedOn[] = [],
): void {
  const [before, seen] = cells.length ? [standing(text), seenIn(text)] : [[], {}]
  text.applyDelta(steps as Run[])
  const now = cells.length ? standing(text) : []
  for (const { from, to, length } of cells)
    tell(text.doc!, {
      spans: spansOf(before.slice(from, from + length), now.slice(to, to + length)),
      seen,
    })
}

/** Whether a change of others has put the words of a cell into another one. `end` ends the cell. */
export function isHandedOn({ doc, changed }: Y.Transaction, end: Y.ID): boolean {
  const records = doc.getMap<Move>(RECORDS)
  return [...(changed.get(records as Y.AbstractType<any>) ?? [])].some(name => {
    const move = records.get(name!)
    return !!move && lettersOfMove(move).some(({ from, to }) => to && Y.compareIDs(from, end))
  })
}

// What was written among letters that have moved

interface Stray {
  index: number
  length: number
  /** Of the last moved letter before it, or the first one behind it. */
  beside: Y.ID
  isBehind: boolean
  ids: Y.ID[]
  /** It stands in a line of its own, since the one that it was written in is gone. */
  isApart?: boolean
}

function straysIn(text: Y.Text, { spans, seen }: Move, isMeant: (id: Y.ID) => boolean): Stray[] {
  const apart = new Set(apartIn(text).map(({ name }) => name))
  /** Beside the moved letters there may also be what was to stay. */
  const isLate = (id: Y.ID) => isMeant(id) && id.clock >= (seen[id.client] ?? 0)
  const copyOf = ({ client, clock }: Y.ID): Y.ID | undefined => {
    const span = spans.find(
      ({ from, length }) => from.client === client && clock >= from.clock && clock < from.clock + length,
    )
    return span && shifted(span.to ?? span.from, clock - span.from.clock)
  }
  const strays: Stray[] = []
  let left = spans.reduce((sum, { length }) => sum + length, 0)
  let beside: Y.ID | undefined
  let index = 0
  /** Before the first moved letter, at the start of its line. */
  let early: Y.ID[] | null = []
  /** In a cell that has come in between: its words belong to it. */
  let isInCell = false
  for (const { id, item, at } of lettersIn(text)) {
    const copy = copyOf(id)
    if (copy) {
      isInCell = false
      if (!beside && early?.length)
        strays.push({
          index: index - early.length,
          length: early.length,
          beside: copy,
          isBehind: false,
          ids: early,
        })
      // Of letters that are gone where they went, nobody knows the place.
      if (!beside || stands(text.doc!, copy)) beside = copy
      left--
    }
    if (item.deleted) continue
    if (copy || apart.has(nameOf(id))) {
      const last = strays.at(-1)
      if (!copy && last && last.index + last.length === index) last.isApart = true
      index++
      continue
    }
    const sign = item.content instanceof Y.ContentString ? item.content.str[at] : ''
    const isEnd = LINE_END.test(sign)
    if (beside && left > 0 && sign === CELL_END) {
      if (strays.at(-1)?.isBehind && strays.at(-1)?.beside === beside) strays.pop()
      isInCell = true
    }
    if (!beside) {
      if (isEnd) early = []
      else if (early && isLate(id)) early.push(id)
      else early = null
    } else if (!isInCell && (left > 0 ? isMeant(id) : isLate(id))) {
      const last = strays.at(-1)
      if (last?.isBehind && last.beside === beside && last.index + last.length === index) {
        last.length++
        last.ids.push(id)
      } else strays.push({ index, length: 1, beside, isBehind: true, ids: [id] })
    } else if (!left) break
    index++
  }
  return strays
}

function placeBeside(
  { beside, isBehind, isApart }: Stray,
  ydoc: Y.Doc,
): { text: Y.Text; index: number } | null {
  const item = Y.getItem(ydoc.store, beside)
  if (!(item instanceof Y.Item) || item.deleted || !(item.parent instanceof Y.Text)) return null
  const index = standing(item.parent).findIndex(id => Y.compareIDs(id, beside))
  if (index < 0) return null
  // What was written behind the end of the last line belongs to the next one, unless the writer had lost his.
  const isEnd = isBehind && LINE_END.test(item.parent.toString()[index])
  if (isEnd && !isApart) return null
  return { text: item.parent, index: index + (isBehind && !isEnd ? 1 : 0) }
}

function textOf(ydoc: Y.Doc, { spans: [{ from }] }: Move): Y.Text | null {
  const item = Y.getItem(ydoc.store, from)
  return item instanceof Y.Item && item.parent instanceof Y.Text ? item.parent : null
}

/** What is written for a letter goes with it when that is undone. */
function goWith(undo: Y.UndoManager, letter: Y.ID, written: Y.ID, length = 1): void {
  const isOf = ({ insertions }: Step) => Y.isDeleted(insertions, letter)
  const step = [...undo.undoStack, ...undo.redoStack].find(isOf)
  if (step) claim(step, [{ id: written, length }])
}

/** Writes this user's letters elsewhere, where undo and his caret find them. */
function carry(
  undo: Y.UndoManager,
  text: Y.Text,
  letters: readonly Y.ID[],
  runs: readonly Run[],
  there: { text: Y.Text; index: number },
): void {
  there.text.applyDelta([...(there.index ? [{ retain: there.index }] : []), ...runs])
  const ids = standing(there.text).slice(there.index, there.index + letters.length)
  removeLetters(text, letters)
  const known = followed.get(undo.doc) ?? new Map<string, Y.ID>()
  followed.set(undo.doc, known)
  for (const [i, id] of letters.entries()) {
    known.set(nameOf(id), ids[i])
    goWith(undo, id, ids[i])
  }
}

/** Where somebody has begun to write within this user's sentence, the rest of its line goes back to it. */
function joinParted(
  undo: Y.UndoManager,
  change: Y.Transaction,
  text: Y.Text,
  othersDeletions: Deletions,
): void {
  for (const { last, items } of partedIn(change, text, othersDeletions)) {
    // Cells that have come back between others part nobody's words.
    if (signOf(undo.doc, last) === CELL_END) continue
    const [line] = items
      .map(({ content }) => (content as Y.ContentString).str)
      .join('')
      .split(LINE_END)
    const letters = items
      .flatMap(({ id, length }) => Array.from({ length }, (_, i) => shifted(id, i)))
      .slice(0, line.length)
    if (!letters.length) continue
    const ids = standing(text).map(nameOf)
    const runs = text.toDelta() as Run[]
    const own = letters.map(id => ids.indexOf(nameOf(id))).flatMap(at => cutRuns(runs, at, at + 1))
    undo.doc.transact(
      () => carry(undo, text, letters, own, { text, index: ids.indexOf(nameOf(last)) + 1 }),
      FOLLOWS,
    )
  }
}

function follow(undo: Y.UndoManager, move: Move, isMeant: (id: Y.ID) => boolean): void {
  const { doc: ydoc } = undo
  const text = textOf(ydoc, move)
  if (!text) return
  const before = text.toDelta() as Run[]
  ydoc.transact(() => {
    for (const stray of straysIn(text, move, isMeant).reverse()) {
      const there = placeBeside(stray, ydoc)
      if (!there) continue
      const runs = cutRuns(before, stray.index, stray.index + stray.length)
      carry(undo, text, stray.ids, runs, there)
    }
    joinEmpty(text)
  }, FOLLOWS)
}

interface OwnDeletion {
  step: Step
  from: Y.ID
  to: Y.ID
}

/** What this user has deleted of a piece that others have moved whole. If he left nothing of it, it stands where they have it. */
function ownDeletions(undo: Y.UndoManager, move: Move, isMeant: (id: Y.ID) => boolean): OwnDeletion[] {
  const text = textOf(undo.doc, move)
  if (!text) return []
  const movedHere = new Set(
    (moves.get(undo.doc) ?? []).flatMap(lettersOfMove).map(({ from }) => nameOf(from)),
  )
  const letters = lettersOfMove(move)
  const deleted = letters.flatMap(({ from, to }) => {
    const step = undo.undoStack.find(({ deletions }) => Y.isDeleted(deletions, from))
    return step && to && !movedHere.has(nameOf(from)) ? [{ step, from, to }] : []
  })
  const isLeft = deleted.length < letters.length || straysIn(text, move, isMeant).length > 0
  return isLeft ? deleted : []
}

/** They go where they have been moved to, and come back there. */
function carryDeletions({ doc: ydoc }: Y.UndoManager, deleted: readonly OwnDeletion[]): void {
  const isLetter = ({ to }: OwnDeletion) => present(ydoc, to).stands && !LINE_END.test(signOf(ydoc, to) ?? '')
  const letters = deleted.filter(isLetter)
  const text = letters.length && textOf(ydoc, { spans: [{ from: letters[0].to, length: 1 }], seen: {} })
  if (!text) return
  ydoc.transact(change => {
    for (const { to } of letters) keep(Y.getItem(ydoc.store, to) as Y.Item)
    removeLetters(
      text,
      letters.map(({ to }) => to),
    )
    for (const step of new Set(letters.map(each => each.step))) {
      const own = letters.filter(each => each.step === step)
      const [from, to] = [own.map(each => each.from), own.map(each => each.to)].map(ids =>
        rangesOf(ids.map(id => ({ id, length: 1 }))),
      )
      step.deletions = Y.mergeDeleteSets([without(step, change, from).deletions, to])
    }
  }, FOLLOWS)
}

/** What this user had made of the letters, such as bold, they are where they went. */
function carryLooks(
  undo: Y.UndoManager,
  { deleteSet }: Y.Transaction,
  move: Move,
  isMeant: (id: Y.ID) => boolean,
): void {
  const { doc: ydoc } = undo
  const text = textOf(ydoc, move)
  const copies = new Map(lettersOfMove(move).map(({ from, to }) => [nameOf(from), to!]))
  const looks = new Map<string, { value: unknown; by: Y.ID }>()
  const given: { copy: Y.ID; attributes: Record<string, unknown>; by: Y.ID }[] = []
  for (let item = text?._start ?? null; item; item = item.right) {
    const { content, id } = item
    // Yjs clears them away with the letters.
    if (content instanceof Y.ContentFormat && (!item.deleted || Y.isDeleted(deleteSet, id))) {
      const isOwn = isMeant(id) && id.clock >= (move.seen[id.client] ?? 0)
      if (isOwn) looks.set(content.key, { value: content.value, by: id })
      else looks.delete(content.key)
    }
    if (!looks.size || !item.deleted) continue
    for (let at = 0; at < item.length; at++) {
      const copy = copies.get(nameOf(shifted(id, at)))
      const attributes = Object.fromEntries([...looks].map(([key, { value }]) => [key, value]))
      if (copy) given.push({ copy, attributes, by: [...looks.values()].at(-1)!.by })
    }
  }
  const there = given.length ? textOf(ydoc, { spans: [{ from: given[0].copy, length: 1 }], seen: {} }) : null
  if (!there) return
  const places = new Map(standing(there).map((id, index) => [nameOf(id), index]))
  const start = Y.getState(ydoc.store, ydoc.clientID)
  ydoc.transact(() => {
    for (const { copy, attributes } of given) {
      const index = places.get(nameOf(copy))
      if (index !== undefined) there.format(index, 1, attributes)
    }
  }, FOLLOWS)
  const length = Y.getState(ydoc.store, ydoc.clientID) - start
  if (length) goWith(undo, given[0].by, Y.createID(ydoc.clientID, start), length)
}

/** The letter that this user has just typed. */
function lastTyped(undo: Y.UndoManager, text: Y.Text): Y.ID | undefined {
  if (Date.now() - undo.lastChange > WRITING_MS) return undefined
  let last: Y.ID | undefined
  for (const { id } of lettersIn(text))
    if (id.client === undo.doc.clientID && id.clock > (last?.clock ?? -1)) last = id
  return last
}

/**
 * Words that are left of a deleted line would run into the next one: they get a line of their own, and so does he who is
 * writing in it.
 */
function keepApart(undo: Y.UndoManager, move: Move, isMeant: (id: Y.ID) => boolean): void {
  const { doc: ydoc } = undo
  const text = textOf(ydoc, move)
  if (!text) return
  const strays = new Set(straysIn(text, move, isMeant).flatMap(({ ids }) => ids.map(nameOf)))
  const typed = lastTyped(undo, text)
  if (typed && !strays.size) setTimeout(() => ydoc.transact(() => joinEmpty(text), FOLLOWS), WRITING_MS)
  if (typed) strays.add(nameOf(typed))
  const gone = rangesOf(move.spans.map(({ from, length }) => ({ id: from, length })))
  const isGone = (id: Y.ID) => Y.isDeleted(gone, id)
  const ends: { index: number; letter: Y.ID }[] = []
  let letter: Y.ID | null = null
  let index = 0
  for (const { id, item, at } of strays.size ? lettersIn(text) : []) {
    const isEnd = item.content instanceof Y.ContentString && item.content.str[at] === '\n'
    if (strays.has(nameOf(id))) letter = id
    else if (letter && isEnd && (!item.deleted || isGone(id))) {
      if (item.deleted) ends.push({ index, letter })
      letter = null
    }
    if (!item.deleted) index++
  }
  if (!ends.length) return
  const runs = text.toDelta() as Run[]
  ydoc.transact(() => {
    for (const { index, letter } of ends.reverse()) {
      const next = cutRuns(runs, index, Infinity).find(({ insert }) => insert.includes('\n'))
      const steps = [{ insert: '\n', attributes: { ...next?.attributes, [APART]: true } }]
      text.applyDelta([...(index ? [{ retain: index }] : []), ...steps])
      goWith(undo, letter, standing(text)[index])
    }
  }, FOLLOWS)
}

/** The ends of such lines, the last one first. */
function apartIn(text: Y.Text): { index: number; name: string }[] {
  const ends: { index: number; name: string }[] = []
  let index = 0
  let ids: Y.ID[] | undefined
  for (const { insert, attributes } of text.toDelta() as Run[]) {
    if (attributes?.[APART] && insert === '\n') {
      ids ??= standing(text)
      ends.unshift({ index, name: nameOf(ids[index]) })
    }
    index += insert.length
  }
  return ends
}

function joinAgain(text: Y.Text, isMeant: (index: number) => boolean): void {
  for (const { index } of apartIn(text)) if (isMeant(index)) text.delete(index, 1)
}

/** Takes away the line that was made at a place for him who was writing: the old one comes back there. */
export const leaveRoom = (text: Y.Text, place: number): void =>
  text.doc!.transact(() => joinAgain(text, index => index === place), FOLLOWS)

function joinEmpty(text: Y.Text): void {
  const words = text.toString()
  joinAgain(text, index => !index || words[index - 1] === '\n')
}

/** Where a letter of this user stands that has followed others; itself where it has not. */
export function followedLetter(ydoc: Y.Doc, id: Y.ID): Y.ID {
  const next = followed.get(ydoc)?.get(nameOf(id))
  return next ? followedLetter(ydoc, next) : id
}

/** Where a letter stands after undo and redo. */
function present(ydoc: Y.Doc, id: Y.ID): { id: Y.ID; stands: boolean } {
  const item = Y.getItem(ydoc.store, id)
  if (!(item instanceof Y.Item)) return { id, stands: false }
  if (item.redone) return present(ydoc, shifted(item.redone, id.clock - item.id.clock))
  return { id, stands: !item.deleted }
}

interface MovedLetter {
  from: Y.ID
  to?: Y.ID
}

const lettersOfMove = ({ spans }: Move): MovedLetter[] =>
  spans.flatMap(({ from, to, length }) =>
    Array.from({ length }, (_, i) => ({ from: shifted(from, i), ...(to && { to: shifted(to, i) }) })),
  )

/** The letter that this user has moved to there, with all its moves. */
export function typedAs(ydoc: Y.Doc, id: Y.ID): Y.ID {
  for (const { spans } of moves.get(ydoc) ?? [])
    for (const { from, to, length } of spans)
      if (to?.client === id.client && id.clock >= to.clock && id.clock < to.clock + length)
        return typedAs(ydoc, shifted(from, id.clock - to.clock))
  return id
}

/** Two have moved the same letters at once: one copy stays, with what was written in the other. */
function giveWay(undo: Y.UndoManager, { spans }: Move): void {
  const { doc: ydoc } = undo
  if (spans[0].to!.client < ydoc.clientID) return
  const theirs = new Map(lettersOfMove({ spans, seen: {} }).map(({ from, to }) => [nameOf(from), to!]))
  for (const own of moves.get(ydoc) ?? []) {
    const double = lettersOfMove(own).flatMap(({ from, to }) => {
      const copy = theirs.get(nameOf(from))
      if (!to || !copy || Y.compareIDs(to, copy) || !present(ydoc, to).stands) return []
      // What takes the words of a cell is one itself, and stays.
      return signOf(ydoc, to) === CELL_END ? [] : [{ from: to, to: copy }]
    })
    if (!double.length) continue
    const given = spansOf(
      double.map(({ from }) => from),
      double.map(({ to }) => to),
    )
    ydoc.transact(() => {
      const text = textOf(ydoc, { spans: given, seen: {} })
      if (!text) return
      const move = { spans: given, seen: seenIn(text) }
      follow(undo, move, () => true)
      removeLetters(
        text,
        double.map(({ from }) => from),
      )
      ydoc.getMap<Move>(RECORDS).set(nameOf(given[0].to!), move)
    }, FOLLOWS)
  }
}

/** What undo does not bring back where it stood before this user moved it: others have deleted it since. */
export function droppedLetters(ydoc: Y.Doc, { insertions }: Step): Step['deletions'] {
  for (const move of moves.get(ydoc) ?? []) {
    // The end of a cell that has taken the words of another was there before.
    const letters = lettersOfMove(move).filter(({ to }) => to && Y.isDeleted(insertions, to))
    if (!letters.length) continue
    const dropped = letters.filter(({ to }) => !present(ydoc, to!).stands)
    move.dropped = rangesOf(dropped.map(({ from }) => ({ id: from, length: 1 })))
  }
  return Y.mergeDeleteSets((moves.get(ydoc) ?? []).flatMap(({ dropped }) => dropped ?? []))
}

/** Answers the function that stops it. */
export function keepLettersTogether(undo: Y.UndoManager): () => void {
  const { doc: ydoc } = undo
  const records = ydoc.getMap<Move>(RECORDS)
  const isOwn = (id: Y.ID) => id.client === ydoc.clientID || unconfirmedOf(ydoc).has(id)
  const othersDeletions = new Deletions()
  const onArrival = (change: Y.Transaction) => {
    if (!change.local) othersDeletions.note(change)
    const names = change.local ? [] : [...(change.changed.get(records as Y.AbstractType<any>) ?? [])]
    for (const name of names) {
      const move = records.get(name!)
      if (!move?.spans?.length) continue
      if (!move.spans[0].to) {
        keepApart(undo, move, isOwn)
        continue
      }
      // What this user wrote goes from where it is now when he takes it back.
      for (const { from, to } of lettersOfMove(move)) goWith(undo, typedAs(ydoc, from), to!)
      carryLooks(undo, change, move, isOwn)
      const deleted = ownDeletions(undo, move, isOwn)
      follow(undo, move, isOwn)
      carryDeletions(undo, deleted)
      giveWay(undo, move)
    }
    if (!change.local && !names.length)
      for (const type of change.changed.keys())
        if (type instanceof Y.Text) joinParted(undo, change, type, othersDeletions)
  }
  /** The letters stand where they were before the move, or before that was undone. */
  const onUndo = () => {
    for (const move of (moves.get(ydoc) ?? []).toReversed()) {
      const letters = lettersOfMove(move)
      const isBack = present(ydoc, letters[0].from).stands
      const isAway = letters[0].to && present(ydoc, letters[0].to).stands
      if (!isBack || isAway) continue
      const back = letters.map(({ from }) => present(ydoc, from).id)
      ydoc.transact(() => {
        if (letters[0].to) {
          const spans = spansOf(
            letters.map(({ to }) => to!),
            back,
          )
          // What this user's own steps have written comes and goes with them, and stands in its place.
          const own = Y.mergeDeleteSets([...undo.undoStack, ...undo.redoStack].map(step => step.insertions))
          follow(undo, { spans, seen: move.there ?? move.seen }, id => !Y.isDeleted(own, id))
          const [from, to] = [spans[0].from, back[0]].map(id => Y.getItem(ydoc.store, id).parent as Y.Text)
          tell(ydoc, { spans, seen: seenIn(from) }, seenIn(to))
        } else if (letters.every(({ from }) => present(ydoc, from).stands)) {
          // Whoever wrote among them without a connection has only the old ones.
          const spans = spansOf(
            letters.map(({ from }) => from),
            back,
          )
          ydoc.getMap<Move>(RECORDS).set(nameOf(back[0]), { spans, seen: move.seen })
        }
        const text = Y.getItem(ydoc.store, back[0]).parent as Y.Text
        const ids = standing(text).map(nameOf)
        const [first, last] = [back[0], back.at(-1)!].map(id => ids.indexOf(nameOf(id)))
        joinAgain(text, index => index > first && index <= last + 1)
      }, FOLLOWS)
      const others = moves.get(ydoc)!.filter(each => each !== move)
      moves.set(ydoc, others)
    }
  }
  ydoc.on('afterTransaction', onArrival)
  undo.on('stack-item-popped', onUndo)
  return () => {
    ydoc.off('afterTransaction', onArrival)
    undo.off('stack-item-popped', onUndo)
  }
}
