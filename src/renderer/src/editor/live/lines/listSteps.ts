// Steps of undo in shared lists: what an edit has made of their lines is noted, and taken back there where these are by now.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { sameEnds } from '../../../../../common/matches'
import type { UndoManager } from '../../../lib/undo'
import {
  addLetter,
  holderOf,
  keyOf,
  type Lineage,
  LOG,
  lineageOf,
  logSpans,
  RANKS,
  type Span,
} from '../../undo/copies'
import { type ListChange, noteListChange, type Returning, type Standing } from '../../undo/levels'
import { nodeOf, presentItems } from '../../undo/othersWords'
import { asStretches } from '../../undo/told'
import { tellWanted } from '../../undo/wishes'
import { placesOf, send } from './givingLooks'
import { followInHistory, followMove } from './history'
import { blockOf } from './letters'
import { looksLike, type Row, rowsOf } from './rows'
import { readRuns } from './runs'
import { isLine, isListOf, type StandingRow, standingRows, writeRows } from './standingRows'
import { writeWhereItStood } from './stood'

const standingOf = ({ level, isPoint, item, list }: Row): Standing => ({ level, isPoint, item, list })

/**
 * To be called when an edit is written, with what had been written before it. Only such as leave each line what it was, or part one of a
 * list, are noted.
 */
export function noteInLists(
  binding: ProsemirrorBinding,
  before: PmNode,
  doc: PmNode,
  change: Y.Transaction,
  isAgain: boolean,
): void {
  if (!change.changed.size) return // what others have written is compared as well
  const { doc: ydoc } = binding
  const { clientID, store } = ydoc
  const clock = change.beforeState.get(clientID) ?? 0
  const written = { from: Y.createID(clientID, clock), length: Y.getState(store, clientID) - clock }
  const isInLine = (type: unknown) =>
    type instanceof Y.XmlText || (type instanceof Y.XmlElement && !!type._item && isLine(type._item))
  if ([...change.changed.keys()].every(isInLine)) {
    // What was taken out of a line comes back as ever.
    if (change.deleteSet.clients.size || hasObject(store, written)) return
    noteListChange(ydoc, { levelled: [], parted: [], written, clocks: new Map() })
    return
  }
  const ends = sameEnds(before.children, doc.children)
  // With the block above, behind which a point may have been begun.
  const [head, tail] = [Math.max(0, ends.head - 1), ends.tail]
  const start = doc.children.slice(0, head).reduce((sum, { nodeSize }) => sum + nodeSize, 0)
  const [was, is] = [before, doc].map(({ children }) =>
    rowsOf(children.slice(head, children.length - tail), start),
  )
  const same = sameEnds(
    was.map(({ block }) => block),
    is.map(({ block }) => block),
  )
  const [gone, made] = [was, is].map(rows => rows.slice(same.head, rows.length - same.tail))
  const [line, [upper, lower]] = [gone[0], made]
  /** An empty one was begun behind a line, or those that come back with a step. A table above a list is none. */
  const isEmpty = made.length === 1 && !upper.block.content.size
  const isBehindLine = !!is[same.head - 1]?.block.isTextblock
  const isBegun = !gone.length && isBehindLine && (isEmpty || (isAgain && made.length > 0))
  const halves = isBegun ? made.map((row, i) => [is[same.head + i - 1], row]) : [[upper, lower]]
  const isParted =
    isBegun ||
    (gone.length === 1 &&
      made.length === 2 &&
      line.block.textContent === upper.block.textContent + lower.block.textContent)
  const isPlain = ({ block, level }: Row) => level > 0 && block.isTextblock && !block.attrs.trackBlock
  if (isParted ? !made.every(isPlain) : gone.length || made.length) return
  const kept = is.flatMap((row, i) =>
    made.includes(row) ? [] : [{ row, old: i < same.head ? was[i] : was[i - is.length + was.length] }],
  )
  const isMoved = ({ row, old }: (typeof kept)[number]) =>
    row.level !== old.level || row.isPoint !== old.isPoint || !isLikeList(row, old)
  const moved = kept.filter(isMoved)
  // Where a list was parted or joined, others in it have got other numbers.
  if (kept.some(each => !isMoved(each) && !isSameList(each.row, each.old))) return
  const last = is[is.indexOf(moved[0]?.row) - 1]
  const read = [...moved.map(({ row }) => row), ...(isParted ? halves.flat() : []), ...(last ? [last] : [])]
  const ids = idsIn(binding, doc, start, new Set(read.map(({ pos }) => pos)))
  const idsOf = ({ pos }: Row) => ids.get(pos) ?? []
  const levelled = moved.map(({ row, old }) => ({
    ids: idsOf(row),
    was: standingOf(old),
    is: standingOf(row),
  }))
  const parted = isParted ? halves.map(([upper, lower]) => [idsOf(upper), idsOf(lower)] as const) : []
  const above = last && !isParted ? idsOf(last).at(-1) : undefined
  const clocks = Y.decodeStateVector(Y.encodeStateVector(ydoc))
  noteListChange(ydoc, {
    levelled,
    parted,
    above,
    // Of a line that was parted, these are copies.
    written: isBegun ? written : { ...written, length: 0 },
    clocks,
  })
}

const isSameList = ({ list }: Standing, { list: other }: Standing) =>
  list && other ? list.sameMarkup(other) : list === other

const isLikeList = ({ list }: Standing, { list: other }: Standing) =>
  list && other ? looksLike(list, other) : list === other

/** Whether anything but letters was written, such as a picture: that has no name here. */
function hasObject({ clients }: Y.Doc['store'], { from, length }: ListChange['written']): boolean {
  const items = length ? clients.get(from.client)! : []
  const isObject = (item: Y.Item | Y.GC) => item instanceof Y.Item && !!nodeOf(item)?.isInline
  return length > 0 && items.slice(Y.findIndexSS(items, from.clock)).some(isObject)
}

/** The starts of lines and their letters. */
function idsIn(
  binding: ProsemirrorBinding,
  doc: PmNode,
  start: number,
  places: ReadonlySet<number>,
): Map<number, Y.ID[]> {
  const found = new Map<number, Y.ID[]>()
  const end = Math.max(...places)
  let line: Y.ID[] | undefined
  readRuns(
    binding,
    doc,
    (_block, from) => from >= start && from <= end,
    (item, pos) => {
      if (isLine(item)) {
        line = places.has(pos) ? [] : undefined
        if (line) found.set(pos, line)
      }
      for (let i = 0; line && i < item.length; i++) line.push(Y.createID(item.id.client, item.id.clock + i))
    },
  )
  return found
}

/** What was typed, by the names of the letters that stand for it now. */
function writtenBy(changes: readonly ListChange[], lineage: Lineage): Map<string, Y.ID> {
  const names = new Map<string, Y.ID>()
  const note = (letter: Y.ID) => {
    const isCopy = !!lineage.sourceOf(letter) && !lineage.isBroughtBack(letter)
    const heir = isCopy ? undefined : lineage.heirOf(letter)
    if (heir) names.set(keyOf(heir), heir)
  }
  for (const { written, levelled, parted } of changes) {
    const { client, clock } = written.from
    const isWritten = (id: Y.ID) =>
      id.client === client && id.clock >= clock && id.clock < clock + written.length
    // A line that came back with a step has its letters.
    for (const [, [, ...letters]] of parted) letters.filter(isWritten).forEach(note)
    if (levelled.length || parted.length) continue
    for (let i = 0; i < written.length; i++) note(Y.createID(client, clock + i))
  }
  return names
}

function listRows(
  ids: readonly (readonly Y.ID[])[],
  binding: ProsemirrorBinding,
  doc: PmNode,
  lineage: Lineage,
): StandingRow[] {
  // By a letter, if there is any: the start of a line may have become that of the one below it.
  const heirs = ids.flatMap(each => each.flatMap(id => lineage.heirOf(id) ?? []).slice(-1))
  const blocks = new Set<Y.Item | null>()
  for (const id of heirs) {
    const block = blockOf(Y.getItem(binding.doc.store, id) as Y.Item, binding.type)
    blocks.add(block)
    // A line that stands outside goes back into the list beside it.
    for (const side of ['left', 'right'] as const) {
      let next = block?.[side] ?? null
      while (next?.deleted) next = next[side]
      if (next && isListOf(next)) blocks.add(next)
    }
  }
  return standingRows(binding, doc, block => blocks.has(block), lineage)
}

/**
 * To be asked before a step is taken back: the lines that it has begun, to be begun again by a redo. None where it has written anything
 * in others, or parted one.
 */
export function returningWith(
  changes: readonly ListChange[],
  binding: ProsemirrorBinding,
  doc: PmNode,
): Returning[] {
  const parted = changes.flatMap(({ parted }) => parted)
  if (!parted.length) return []
  const lineage = lineageOf(binding.doc)
  const rows = listRows(parted.flat(), binding, doc, lineage)
  const written = writtenBy(changes, lineage)
  const returning: Returning[] = []
  for (const halves of parted) {
    const [above, below] = halvesIn(
      rows,
      halves.map(ids => ids.map(id => keyOf(lineage.rootOf(id)))),
    )
    const [first, second] = [rows[above], rows[below]]
    if (!first || !second?.ids.slice(1).every(id => written.delete(keyOf(id)))) return []
    // What is no letter stays in the line above.
    if (second.block.content.size >= second.ids.length) return []
    const { level, isPoint, item, list, block, names, ids } = second
    // Down to the one behind which it was begun. Others may have put lines in between, or parted that one.
    const lines = above < below ? rows.slice(above, below).toReversed() : [first]
    returning.push({
      above: lines.map(row => ({ names: row.names, by: level - row.level })),
      names,
      ids,
      block,
      standing: { level, isPoint, item, list },
    })
  }
  return written.size ? [] : returning
}

/** Takes changes back in lists, the last one first. */
export function takeBackInLists(
  changes: readonly ListChange[],
  binding: ProsemirrorBinding,
  view: EditorView,
  manager: UndoManager,
): void {
  const returning = changes.flatMap(change => change.returning ?? [])
  if (returning.length) {
    const start = Y.getState(binding.doc.store, binding.doc.clientID)
    beginAgain(returning, binding, view)
    const begun = begunSince(start, returning, binding, view.state.doc)
    manager.noteBack(begun)
    binding.doc.transact(() => logSpans(binding.doc, begun), LOG)
    return
  }
  const lineage = lineageOf(binding.doc)
  leaveCopies(binding, view.state.doc, manager, lineage)
  const written = writtenBy(changes, lineage)
  tellWanted(binding.doc, [{ kind: 'gone', letters: asStretches(written.values()) }])
  const { tr, doc } = view.state
  for (const pos of [...placesOf([...written.keys()], binding, doc).values()].sort((a, b) => b - a))
    tr.delete(pos, pos + 1)
  if (tr.docChanged) send(view, tr, true)
  // Other steps may have written what is copied here.
  followMove(manager, binding.doc, [], () => {
    for (const change of changes.toReversed()) takeBack(change, binding, view)
  })
}

/** Letters that the step has only copied stay as they are: the steps that had written them take these back. */
function leaveCopies(
  binding: ProsemirrorBinding,
  doc: PmNode,
  manager: Y.UndoManager,
  lineage: Lineage,
): void {
  const step = manager.currStackItem
  if (!step) return
  const blocks = new Set<Y.Item | null>()
  for (const [item] of presentItems(binding.doc.store, step.insertions))
    blocks.add(blockOf(item, binding.type))
  const copies: [Y.ID, Y.ID][] = []
  for (const { ids } of standingRows(binding, doc, block => blocks.has(block), lineage))
    for (const id of ids)
      if (Y.isDeleted(step.insertions, id))
        for (let old = lineage.sourceOf(id); old; old = lineage.sourceOf(old)) copies.push([old, id])
  followInHistory(manager, copies)
}

function beginAgain(returning: readonly Returning[], binding: ProsemirrorBinding, view: EditorView): void {
  const lineage = lineageOf(binding.doc)
  const { doc } = view.state
  const rows = standingRows(binding, doc, () => true, lineage)
  const wanted = [...rows]
  for (const { above, names, block, standing } of returning) {
    const placeOf = ([start, ...letters]: readonly string[]) =>
      wanted.findLastIndex(row =>
        letters.length ? letters.some(name => row.names.includes(name)) : row.names[0] === start,
      )
    const line = above.find(({ names }) => placeOf(names) >= 0)
    if (!line) continue
    const at = placeOf(line.names)
    // Others may have taken it out of its list.
    const level = standing.level && Math.max(1, wanted[at].level + line.by)
    wanted.splice(at + 1, 0, {
      ...standing,
      block,
      level,
      names: [...names],
      ids: [],
      pos: -1,
      isMoved: true,
    })
  }
  // Other steps may bring back what stood beside them.
  const stood = returning.flatMap(({ ids: [line] }) => goneAround(line, binding.doc))
  if (rows.length) writeWhereItStood(binding.doc, stood, () => writeRows(rows, wanted, view, true))
}

/** A line that is gone, with its point and list, as far as these are. */
function goneAround(line: Y.ID, { store }: Y.Doc): Y.ID[] {
  const gone: Y.ID[] = []
  const item = line.clock < Y.getState(store, line.client) ? Y.getItem(store, line) : null
  for (let part = item instanceof Y.Item ? item : null; part?.deleted; part = holderOf(part))
    gone.push(part.id)
  return gone
}

/** The letters of lines that were begun again, each with what it is by now: other steps may have deleted some, or written among them. */
function begunSince(
  start: number,
  returning: readonly Returning[],
  binding: ProsemirrorBinding,
  doc: PmNode,
): Span[] {
  const { clientID } = binding.doc
  const isNew = ({ ids: [line] }: StandingRow) => line?.client === clientID && line.clock >= start
  const made = standingRows(binding, doc, () => true, lineageOf(binding.doc)).filter(isNew)
  const spans: Span[] = []
  for (const { ids, block } of returning) {
    const at = made.findIndex(row => row.block.eq(block) && row.ids.length === ids.length)
    const [row] = at < 0 ? [] : made.splice(at, 1)
    if (row) for (const [i, id] of ids.entries()) addLetter(spans, id, row.ids[i], RANKS.restored)
  }
  return spans
}

function takeBack(
  { levelled, parted, clocks }: ListChange,
  binding: ProsemirrorBinding,
  view: EditorView,
): void {
  const { doc: ydoc } = binding
  const lineage = lineageOf(ydoc)
  const nameOf = (id: Y.ID) => keyOf(lineage.rootOf(id))
  const isNew = ({ client, clock }: Y.ID) => clock >= (clocks.get(client) ?? 0)
  const rows = listRows(
    [...levelled.map(({ ids }) => ids), ...parted.flat()],
    binding,
    view.state.doc,
    lineage,
  )
  if (!rows.length) return
  const whole = parted.reduce<readonly StandingRow[]>(
    (rows, halves) =>
      joined(
        rows,
        // What was written in a half is gone by now.
        halves.map(([start, ...letters]) => [start, ...letters.filter(id => lineage.heirOf(id))].map(nameOf)),
      ),
    rows,
  )
  const areNew = (ids: readonly Y.ID[]) => ids.every(id => isNew(lineage.rootOf(id)))
  const changed = linesNow(
    whole,
    levelled.map(line => [line, line.ids.map(nameOf)]),
    ({ ids: [, ...letters] }) => areNew(letters),
  )
  // A redo finds what others have made of the points since, such as ticked ones.
  for (const [{ item }, line] of changed)
    if (item?.type === line.is.item?.type) line.is = { ...line.is, item }
  /** The lists that look otherwise again, by their own lines. */
  const relooked = new Map(
    [...changed].flatMap(([{ list }, { was, is }]) =>
      was.level === is.level && !isLikeList(was, is) ? [[list, was] as const] : [],
    ),
  )
  /** Of the lines above, by their levels, how far each has gone. */
  const above: number[] = []
  const wanted = whole.map((row): StandingRow => {
    const { level, names, ids } = row
    const line = changed.get(row)
    const isSince = names.length > 0 && areNew(ids)
    // Beside a line above it on its level, or else under the one above.
    const around = isSince ? (above[level] ?? above[level - 1] ?? 0) : 0
    const by = line ? line.was.level - line.is.level : around
    above.length = Math.min(above.length, level + 1)
    above[level] = by
    if (!line) {
      const list = isSince ? relooked.get(row.list) : undefined
      if (!by && !list) return row
      return {
        ...row,
        ...(list && { item: list.item, list: list.list, isApart: true }),
        level: Math.max(1, level + by),
        isMoved: true,
      }
    }
    const { isPoint } = line.was
    const isOut = !line.was.level
    // What others have made of the list since stays, unless it is another one.
    const { item, list } = row.list && isSameList(line.is, line.was) ? row : line.was
    return {
      ...row,
      level: isOut ? 0 : Math.max(1, level + by),
      isPoint: line.is.isPoint === line.was.isPoint ? row.isPoint : isPoint,
      item: isOut ? undefined : item,
      list: isOut ? undefined : list,
      isMoved: true,
      isApart: !isLikeList(line.is, line.was),
    }
  })
  const former = levelled.flatMap(({ ids }) =>
    ids.slice(0, 1).flatMap(line => lineage.familyOf(lineage.rootOf(line)).toReversed()),
  )
  writeWhereItStood(
    ydoc,
    former.flatMap(line => goneAround(line, ydoc)),
    () => writeRows(rows, wanted, view, true),
  )
}

/**
 * What each row was, by the names of the letters. The start of a line may have become that of another one: it only tells where nothing
 * else does, as `mayStart` says of a row.
 */
function linesNow<T>(
  rows: readonly StandingRow[],
  lines: readonly (readonly [line: T, names: readonly string[]])[],
  mayStart: (row: StandingRow) => boolean,
): ReadonlyMap<StandingRow, T> {
  const byLetter = new Map(
    lines.flatMap(([line, [, ...letters]]) => letters.map(name => [name, line] as const)),
  )
  const byStart = new Map(lines.map(([line, [start]]) => [start, line] as const))
  return new Map(
    rows.flatMap((row): [StandingRow, T][] => {
      const [start, ...letters] = row.names
      const letter = letters.find(name => byLetter.has(name))
      const line = letter ? byLetter.get(letter) : mayStart(row) ? byStart.get(start) : undefined
      return line === undefined ? [] : [[row, line]]
    }),
  )
}

/** Which of the rows the halves of a line are by now, by the names of their letters, or of their starts. */
function halvesIn(
  rows: readonly StandingRow[],
  [[upperStart, ...upper], [lowerStart, ...lower]]: readonly string[][],
): [above: number, below: number] {
  const isOfUpper = ({ names }: StandingRow) => upper.some(name => names.includes(name))
  const isUpperStart = ({ names }: StandingRow) => names[0] === upperStart
  const above = upper.length ? rows.findLastIndex(isOfUpper) : rows.findIndex(isUpperStart)
  const isBelow = ({ names }: StandingRow, i: number) =>
    i !== above && lower.some(name => names.slice(1).includes(name))
  const startOf = (start: string) => rows.findIndex(({ names }, i) => i !== above && names[0] === start)
  const empty = startOf(lowerStart)
  const below = lower.length ? rows.findIndex(isBelow) : empty < 0 ? startOf(upperStart) : empty
  // Others may have parted the upper one since, or taken words from it to another line: the lower one stood behind its end.
  const nearest = rows.findLastIndex((row, i) => i < below && (isOfUpper(row) || isUpperStart(row)))
  return [nearest < 0 ? above : nearest, below]
}

/** A line that was parted is one again; what others have written in the new one stays in that. */
function joined(rows: readonly StandingRow[], halves: readonly string[][]): readonly StandingRow[] {
  const [above, below] = halvesIn(rows, halves)
  const [first, second] = [rows[above], rows[below]]
  if (!second || (second.names.length > 1 && !halves[1].slice(1).includes(second.names[1]))) return rows
  if (!second.block.content.size) return rows.toSpliced(below, 1)
  if (!first) return rows
  const block = first.block.copy(first.block.content.append(second.block.content))
  return rows
    .map(row => (row === first ? { ...row, block, names: [...row.names, ...second.names.slice(1)] } : row))
    .toSpliced(below, 1)
}
