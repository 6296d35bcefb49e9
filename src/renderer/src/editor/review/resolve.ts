// Accepting and rejecting revisions, in an open document and in document JSON.
import { type Editor, Extension, getSchema } from '@tiptap/core'
import { Mark, Node as PmNode, type Schema, Slice } from '@tiptap/pm/model'
import { EditorState, type Transaction } from '@tiptap/pm/state'
import { TableMap } from '@tiptap/pm/tables'
import { Mapping, ReplaceStep, StepMap, Transform } from '@tiptap/pm/transform'
import { append } from '../../../../common/longLists'
import { listNumbers } from '../input'
import { setMapping } from '../positions'
import { placesOf } from '../positions/objectPositions'
import {
  belongsToNext,
  type DocumentJson,
  decidedNote,
  FORMAT_MARKS,
  type FormerLook,
  formatOf,
  isDeleted,
  KEPT_IN,
  readBlockRevision,
  readFormerLook,
  schemaExtensions,
  withFormerLook,
} from '../schema'
import { MOVED_ALONG } from '../schema/movedBlocks'
import { ACCEPTED, REJECTED, TRACK_SKIP } from '../schema/trackSkip'
import { asOneStep } from '../undo/steps'
import { GoingHalf, movedJoined, movedLetters, movedTwice, partedLines, type Stray } from './movedLines'
import { between, joinKeepingNextMark, removeBlock, removeFromTable } from './removal'
import type { Revision, RevisionKind } from './revisions'
import { keepComments } from './standingComments'

/** Whether a piece of a revision, by its kind, author and range, is to be resolved. */
export type Scope = (kind: RevisionKind, author: string, from: number, to: number) => boolean

const MARK_KINDS = { insertion: 'ins', deletion: 'del', formatChange: 'format' } as const

const inRanges =
  (revisions: readonly Revision[]): Scope =>
  (kind, author, from, to) =>
    revisions.some(
      revision =>
        revision.kind === kind && revision.author === author && from < revision.to && to > revision.from,
    )

/** What becomes of each piece of a document; asks the scope about each. */
function verdicts(accept: boolean, scope: Scope) {
  const going: RevisionKind = accept ? 'del' : 'ins'
  const inScope = (mark: Mark, pos: number, node: PmNode) =>
    scope(MARK_KINDS[mark.type.name as keyof typeof MARK_KINDS], mark.attrs.author, pos, pos + node.nodeSize)

  const revisionMarks = (node: PmNode, pos: number): readonly Mark[] =>
    node.marks.filter(mark => mark.type.name in MARK_KINDS && inScope(mark, pos, node))

  const inlineGoes = (node: PmNode, pos: number) =>
    revisionMarks(node, pos).some(mark => MARK_KINDS[mark.type.name as keyof typeof MARK_KINDS] === going)

  /** The block's own revision: a paragraph mark for a text block, the whole node for others. */
  const blockVerdict = (node: PmNode, pos: number, next: PmNode | null): 'goes' | 'stays' | null => {
    const revision = readBlockRevision(node.attrs.trackBlock)
    if (!revision) return null
    const end = pos + node.nodeSize
    const [from, to] = !node.isTextblock
      ? [pos, end]
      : belongsToNext(revision, next)
        ? [end, end + next!.nodeSize]
        : [end - 1, end]
    if (!scope(revision.kind, revision.author, from, to)) return null
    return revision.kind === going ? 'goes' : 'stays'
  }

  /** Whether nothing of a node remains, so that a cell or a box around it goes as well. */
  const goesWhole = (node: PmNode, pos: number, next: PmNode | null = null): boolean => {
    if (node.isInline) return inlineGoes(node, pos)
    if ('trackBlock' in node.attrs && blockVerdict(node, pos, next) !== 'goes') return false
    if (node.isLeaf || !node.childCount) return 'trackBlock' in node.attrs
    return contentGoes(node, pos)
  }

  const contentGoes = (node: PmNode, pos: number): boolean => {
    let whole = true
    node.forEach((child, offset, index) => {
      whole &&= goesWhole(child, pos + 1 + offset, node.maybeChild(index + 1))
    })
    return whole
  }

  return { revisionMarks, inlineGoes, blockVerdict, goesWhole, contentGoes }
}

type Verdicts = ReturnType<typeof verdicts>

function isNewAndEmpty(table: PmNode, row: number, cell: number): boolean {
  const { childCount, firstChild: line } = table.nodeAt(cell)!
  const isNew = readBlockRevision(table.child(row).attrs.trackBlock)?.kind === 'ins'
  return isNew && childCount === 1 && line!.isTextblock && !line!.childCount
}

/** What leaves a table: rows by their revision, columns when all that stands in them goes. */
function goingParts(table: PmNode, pos: number, { blockVerdict, goesWhole, contentGoes }: Verdicts) {
  const map = TableMap.get(table)
  const all = [...new Set(map.map)].filter(Boolean) // 0: a row is short of a cell
  const rows: number[] = []
  table.forEach((row, offset, index) => {
    const verdict = blockVerdict(row, pos + 1 + offset, null)
    // One that was inserted before it was deleted goes either way.
    if (verdict === 'goes' || (verdict && contentGoes(row, pos + 1 + offset))) rows.push(index)
  })
  const isIn = (from: number, to: number, going: number[]) => between(from, to).every(n => going.includes(n))
  const emptied = between(0, rows.length < map.height ? map.width : 0).filter(column => {
    const cells = new Set(between(0, map.height).map(row => map.map[row * map.width + column]))
    const own = [...cells].filter(cell => table.nodeAt(cell)!.attrs.colspan === 1)
    const left = own.filter(cell => !isIn(map.findCell(cell).top, map.findCell(cell).bottom, rows))
    const going = own.filter(cell => goesWhole(table.nodeAt(cell)!, pos + 1 + cell))
    // A row that came while the column was struck has nothing in it.
    const isGoing = (cell: number) =>
      going.includes(cell) || isNewAndEmpty(table, map.findCell(cell).top, cell)
    return left.some(cell => going.includes(cell))
      ? left.every(isGoing)
      : own.length > 0 && own.length === going.length
  })
  // A merged cell whose text stays needs its columns, also where all their own cells go.
  const needed = (emptied.length > 1 ? all : []).flatMap(cell => {
    const { left, right, top, bottom } = map.findCell(cell)
    const isLost = isIn(left, right, emptied) && !isIn(top, bottom, rows)
    return isLost && !goesWhole(table.nodeAt(cell)!, pos + 1 + cell) ? between(left, right) : []
  })
  const columns = emptied.filter(column => !needed.includes(column))
  const cells = all.filter(cell => {
    const { left, right, top, bottom } = map.findCell(cell)
    return isIn(top, bottom, rows) || isIn(left, right, columns)
  })
  return { rows, columns, cells: cells.map(cell => pos + 1 + cell) }
}

/** Adds the steps that accept or reject every piece in scope. */
export function resolveInto<Edit extends Transform>(tr: Edit, accept: boolean, scope: Scope): Edit {
  const { doc, steps } = tr
  const { length } = steps
  resolvePieces(tr, accept, scope)
  if (steps.length > length) keepComments(tr, doc, tr.mapping.slice(length), accept)
  return tr
}

function resolvePieces(tr: Transform, accept: boolean, scope: Scope): void {
  const judge = verdicts(accept, scope)
  const { revisionMarks, inlineGoes, blockVerdict, goesWhole } = judge
  const jobs: (() => void)[] = []
  const goingCells = new Set<number>()

  tr.doc.descendants((node, pos, parent, index) => {
    if (node.isInline) {
      const marks = revisionMarks(node, pos)
      if (marks.length) jobs.push(() => resolveInline(tr, node, pos, marks, inlineGoes(node, pos), accept))
      return false
    }
    if (goingCells.has(pos)) return false
    if (node.type.spec.tableRole === 'table') {
      const { rows, columns, cells } = goingParts(node, pos, judge)
      if (rows.length || columns.length) jobs.push(() => removeFromTable(tr, pos, rows, columns))
      for (const cell of cells) goingCells.add(cell)
      return true
    }
    const verdict = blockVerdict(node, pos, parent!.maybeChild(index + 1))
    if (verdict === 'stays') jobs.push(() => void tr.setNodeAttribute(pos, 'trackBlock', null))
    if (verdict === 'goes') {
      if (node.isTextblock) {
        jobs.push(() => joinOrKeep(tr, pos))
      } else if (node.isLeaf) jobs.push(() => removeBlock(tr, pos))
    }
    const former = readFormerLook(node.attrs.formerLook)
    const end = pos + node.nodeSize
    if (former && scope('format', former.author, end - 1, end)) {
      const look = accept ? null : former
      jobs.push(() => resolveLook(tr, pos, look))
    }
    if (node.type.spec.isolating && !node.type.spec.tableRole && goesWhole(node, pos)) {
      jobs.push(() => removeBlock(tr, pos))
      return false
    }
    return true
  })
  // From the end, so that every position still holds when its turn comes.
  for (const job of jobs.reverse()) job()
}

/**
 * Gives a paragraph the look that it had before it was changed; null leaves it as it is now. No heading stands where it has come since, as
 * in a list: there it has the former settings alone.
 */
function resolveLook(tr: Transform, pos: number, former: FormerLook | null): void {
  if (!former) {
    tr.setNodeAttribute(pos, 'formerLook', null)
    return
  }
  const $pos = tr.doc.resolve(pos)
  const { attrs, type } = $pos.nodeAfter!
  const was = tr.doc.type.schema.nodes[former.type]
  const fits = $pos.parent.canReplaceWith($pos.index(), $pos.index() + 1, was)
  tr.setNodeMarkup(pos, fits ? was : type, withFormerLook(attrs, former))
}

/** Takes a paragraph mark out. Where another part of the same revision still stands behind it, it waits for that. */
function joinOrKeep(tr: Transform, pos: number): void {
  if (joinKeepingNextMark(tr, pos)) return
  const { nodeAfter: block, parent } = tr.doc.resolve(pos)
  const next = parent.maybeChild(tr.doc.resolve(pos).index() + 1)
  const revision = readBlockRevision(block!.attrs.trackBlock)!
  if (!belongsToNext(revision, next)) tr.setNodeAttribute(pos, 'trackBlock', null)
}

/** Blocks that are resolved on their own in a long document. */
const PART = 40

/**
 * The same for a long document, part by part: each step keeps the document as it was before, and thousands of them would
 * fill the memory.
 */
function resolveByParts(tr: Transaction, accept: boolean, scope: Scope): Transaction {
  const { doc, selection } = tr
  const ends: number[] = []
  let count = 0
  doc.forEach((block, pos) => {
    // A part ends with a paragraph that stays as it is: nothing is joined across.
    if (++count < PART || !block.isTextblock || block.attrs.trackBlock !== null) return
    ends.push(pos + block.nodeSize)
    count = 0
  })
  if (ends.length < 2) return resolveInto(tr, accept, scope)
  ends[ends.length - 1] = doc.content.size
  const maps: StepMap[] = []
  for (let i = ends.length - 1; i >= 0; i--) {
    const start = i ? ends[i - 1] : 0
    const part = new Transform(doc.copy(doc.content.cut(start, ends[i])))
    resolvePieces(part, accept, (kind, author, from, to) => scope(kind, author, start + from, start + to))
    if (!part.docChanged) continue
    tr.step(new ReplaceStep(start, ends[i], new Slice(part.doc.content, 0, 0)))
    for (const map of part.mapping.maps) maps.push(shifted(map, start))
  }
  if (!maps.length) return tr
  keepComments(tr, doc, new Mapping(maps), accept)
  setMapping(tr, maps)
  return tr.setSelection(selection.map(tr.doc, new Mapping(maps)))
}

function shifted(map: StepMap, by: number): StepMap {
  const ranges: number[] = []
  map.forEach((from, to, newFrom, newTo) => {
    ranges.push(from + by, to - from, newTo - newFrom)
  })
  return new StepMap(ranges)
}

function resolveInline(
  tr: Transform,
  node: PmNode,
  pos: number,
  marks: readonly Mark[],
  goes: boolean,
  accept: boolean,
): void {
  const end = pos + node.nodeSize
  if (goes) {
    tr.delete(pos, end)
    return
  }
  for (const mark of marks) tr.removeMark(pos, end, mark)
  const change = marks.find(mark => mark.type.name === 'formatChange')
  if (change && !accept) {
    for (const mark of node.marks) if (FORMAT_MARKS.includes(mark.type.name)) tr.removeMark(pos, end, mark)
    for (const mark of readLook(change.attrs.before, tr.doc.type.schema)) tr.addMark(pos, end, mark)
  }
  keepMarks(tr, pos)
}

/** An object has a second copy of its marks: from that, a revision would come back. */
export function keepMarks(tr: Transform, pos: number): void {
  const node = tr.doc.nodeAt(pos)!
  const copy = KEPT_IN[node.type.name]
  if (copy) tr.setNodeAttribute(pos, copy, formatOf(node))
}

/** The marks of an earlier look, up to the first that does not read. */
function readLook(before: unknown, schema: Schema): Mark[] {
  const look: Mark[] = []
  try {
    for (const json of JSON.parse(String(before))) look.push(Mark.fromJSON(schema, json))
  } catch {
    return look // a damaged record, or a mark of a later version
  }
  return look
}

/** A part of a moved line, and how that line itself ends. */
interface GoingEnd {
  line: number
  moved: string
}

/** Where others have parted a moved line in the half that goes: its end there, and how they have made it. */
interface Parting extends GoingEnd {
  end: number
  kept: string | null
}

function partingsIn(doc: PmNode, accept: boolean, scope: Scope): Parting[] {
  const { blockVerdict } = verdicts(accept, scope)
  return partedLines(doc, accept ? 'struck' : 'inserted').flatMap(parts => {
    const last = parts.at(-1)!
    const next = doc.resolve(last.pos + last.line.nodeSize).nodeAfter
    if (blockVerdict(last.line, last.pos, next) !== 'goes') return []
    return parts.slice(0, -1).map(({ pos, line }, i) => {
      const verdict = blockVerdict(line, pos, parts[i + 1].line)
      const moved: string = last.line.attrs.trackBlock
      const kept = verdict === 'goes' ? moved : verdict ? null : line.attrs.trackBlock
      return { line: pos, end: pos + line.nodeSize - 1, kept, moved }
    })
  })
}

/**
 * Of moved lines one half goes: what others have written in it is brought to the other one first, and so is where they have parted it.
 * Gives the ends that are to go with it. `letters` are the moved ones that are known, each in its old line and in the new one.
 */
function keepStrays(
  tr: Transaction,
  accept: boolean,
  scope: Scope,
  letters: Iterable<[struck: number, inserted: number]> = [],
): GoingEnd[] {
  const { doc } = tr
  const partings = partingsIn(doc, accept, scope)
  const whole = new Transform(doc)
  for (const { end, line, moved } of partings.toReversed()) {
    whole.join(end + 1)
    whole.setNodeAttribute(line, 'trackBlock', moved)
  }
  const back = whole.mapping.invert()
  const { inlineGoes, blockVerdict } = verdicts(accept, scope)
  const goes = (pos: number) => inlineGoes(doc.nodeAt(pos)!, pos)
  const endGoes = (pos: number) => {
    const line = doc.nodeAt(pos)!
    return blockVerdict(line, pos, doc.resolve(pos + line.nodeSize).nodeAfter) === 'goes'
  }
  const known = Array.from(letters, pair => pair.map(pos => whole.mapping.map(pos)) as [number, number])
  const half = new GoingHalf(whole.doc, accept, known)
  const jobsIn = (line: PmNode, pos: number) => {
    // Others may have brought back all the words of an empty one.
    let isGoing = endGoes(back.map(pos))
    line.forEach((_piece, offset) => {
      isGoing ||= goes(back.map(pos + 1 + offset))
    })
    if (!isGoing) return []
    const own = partings.flatMap(({ end, kept, moved }) => {
      const parting = whole.mapping.map(end)
      const isIn = parting > pos && parting < pos + line.nodeSize
      const at = isIn ? half.placeOf(line, pos, parting) : null
      return at === null ? [] : [{ from: end, to: end, at: back.map(at), kept, isSplit: kept !== moved }]
    })
    const strays = half
      .strayIn(line, pos)
      .map(({ from, to, at }): Stray => ({ from: back.map(from), to: back.map(to, -1), at: back.map(at) }))
      .filter(({ from }) => !goes(from))
    // What stands on both sides of an end is one piece in the whole line.
    const pieces = strays.flatMap(({ from, to, at }) => {
      const ends = own.map(({ to: end }) => end).filter(end => end > from && end < to)
      const starts = [from, ...ends.map(end => end + 2)]
      return starts.map((start, i): Stray => ({ from: start, to: ends[i] ?? to, at }))
    })
    return [...pieces, ...own.filter(({ isSplit }) => isSplit)].sort((a, b) => a.from - b.from || b.to - a.to)
  }
  const jobs: ReturnType<typeof jobsIn> = []
  whole.doc.descendants((line, pos) => {
    if (line.isTextblock) append(jobs, jobsIn(line, pos))
    return !line.isTextblock
  })
  for (const job of jobs) {
    const at = tr.mapping.map(job.at)
    if ('kept' in job) {
      tr.split(at)
      tr.setNodeAttribute(tr.doc.resolve(at).before(), 'trackBlock', job.kept)
      continue
    }
    tr.insert(at, doc.slice(job.from, job.to).content)
    tr.delete(tr.mapping.map(job.from), tr.mapping.map(job.to, -1))
  }
  tr.setMeta(TRACK_SKIP, true).setMeta('uiEvent', MOVED_ALONG)
  return partings.map(({ line, moved }) => ({ line: tr.mapping.map(line), moved }))
}

/** Of what several people have moved at once, one copy stays once their moves are accepted: where the others stand, each with that one. */
function goingRivals(doc: PmNode, scope: Scope, places: readonly number[][]): ReadonlyMap<number, number> {
  const { revisionMarks, blockVerdict } = verdicts(true, scope)
  /** Null while it is open. */
  const stateOf = (pos: number): 'accepted' | 'plain' | null => {
    const node = doc.nodeAt(pos)!
    if (node.isInline) {
      if (node.marks.some(({ type }) => type.name === 'deletion')) return null
      if (!node.marks.some(({ type }) => type.name === 'insertion')) return 'plain'
      return revisionMarks(node, pos).some(({ type }) => type.name === 'insertion') ? 'accepted' : null
    }
    if (readBlockRevision(node.attrs.trackBlock)?.kind !== 'ins') return 'plain'
    const next = doc.resolve(pos + node.nodeSize).nodeAfter
    return blockVerdict(node, pos, next) === 'stays' ? 'accepted' : null
  }
  return new Map(
    places.flatMap(each => {
      const known = each.map(pos => ({ pos, state: stateOf(pos) })).filter(({ state }) => state)
      const staying = known.find(({ state }) => state === 'plain') ?? known.at(-1)
      return known.flatMap((one): [number, number][] =>
        one !== staying && one.state === 'accepted' ? [[one.pos, staying!.pos]] : [],
      )
    }),
  )
}

/** The rule, break or other block without text behind a line or another one. */
function leafAfter(doc: PmNode, pos: number): { node: PmNode; pos: number } | null {
  let $end = doc.resolve(pos + doc.nodeAt(pos)!.nodeSize)
  while (!$end.nodeAfter && $end.depth) $end = doc.resolve($end.after())
  const node = $end.nodeAfter
  return node?.isBlock && node.isLeaf ? { node, pos: $end.pos } : null
}

/** The lines that go whole, with the breaks and rules behind them that were moved along, and the tables and boxes that hold nothing else. */
function goingWholes(
  doc: PmNode,
  scope: Scope,
  going: ReadonlyMap<number, number>,
  sizeOf: (line: PmNode, pos: number) => number | undefined = line => line.content.size,
): ReadonlySet<number> {
  const { blockVerdict } = verdicts(true, scope)
  const authorOf = ({ attrs }: PmNode) => readBlockRevision(attrs.trackBlock)?.author
  const wholes = new Set<number>()
  if (!going.size) return wholes
  for (const [pos, staying] of going) {
    const line = doc.nodeAt(pos)!
    if (!line.isTextblock) continue
    const letters = between(pos + 1, pos + 1 + line.content.size).filter(at => going.has(at))
    if (letters.length !== sizeOf(line, pos)) continue
    wholes.add(pos)
    let [own, other] = [leafAfter(doc, pos), leafAfter(doc, staying)]
    while (own && own.node.type === other?.node.type && authorOf(own.node) === authorOf(line)) {
      if (blockVerdict(own.node, own.pos, null) !== 'stays') break
      wholes.add(own.pos)
      ;[own, other] = [leafAfter(doc, own.pos), leafAfter(doc, other.pos)]
    }
  }
  // Of a line that was cut without its end, only the letters are known.
  doc.descendants((line, pos) => {
    if (!line.isTextblock) return true
    const isEnded = !!line.childCount && blockVerdict(line, pos, null) === 'stays'
    const isAll = () => between(pos + 1, pos + 1 + line.content.size).every(at => going.has(at))
    if (isEnded && line.content.size === sizeOf(line, pos) && isAll()) wholes.add(pos)
    return false
  })
  doc.descendants((holder, pos) => {
    const { isolating, tableRole = 'table' } = holder.type.spec
    if (holder.isTextblock || !isolating || tableRole !== 'table') return !holder.isTextblock
    let isWhole = holder.childCount > 0
    holder.descendants((inner, offset) => {
      if (inner.isTextblock || inner.isLeaf) isWhole &&= wholes.has(pos + 1 + offset)
      return !inner.isTextblock
    })
    if (isWhole) wholes.add(pos)
    return !isWhole
  })
  return wholes
}

/** The lines, breaks, rules and tables that others have moved elsewhere as well, as far as they go once all is accepted. */
export function rivalBlocks({ state }: Editor): ReadonlySet<number> {
  const scope = () => true
  return goingWholes(state.doc, scope, goingRivals(state.doc, scope, movedTwice.getState(state)?.() ?? []))
}

/** `places` has those of each letter and line that several people have moved at once. */
function dropRivals(tr: Transaction, doc: PmNode, scope: Scope, places: readonly number[][]): void {
  const going = goingRivals(doc, scope, places)
  // What others have written there stays, also what has just been brought to it.
  const sizeOf = (_line: PmNode, pos: number) => tr.doc.nodeAt(tr.mapping.map(pos))?.content.size
  const wholes = goingWholes(doc, scope, going, sizeOf)
  const jobs: (() => void)[] = []
  doc.descendants((block, pos) => {
    if (wholes.has(pos)) {
      jobs.push(() => removeBlock(tr, tr.mapping.map(pos)))
      return false
    }
    if (!block.isTextblock) return true
    const letters = [...going.keys()].filter(at => at > pos && at < pos + block.nodeSize)
    for (const at of letters.sort((a, b) => b - a))
      jobs.push(() => void tr.delete(tr.mapping.map(at), tr.mapping.map(at + 1, -1)))
    return false
  })
  for (const job of jobs.reverse()) job()
}

/** Where others have joined lines that were moved, these are one line at their new place too, once the old ones go. */
function joinMoved(tr: Transaction, doc: PmNode, scope: Scope, lines: readonly [number, number][]): void {
  const { inlineGoes } = verdicts(true, scope)
  for (const [letter, line] of lines.toReversed()) {
    const at = tr.mapping.map(line)
    const above = tr.doc.resolve(at).nodeBefore
    if (!above?.isTextblock || !inlineGoes(doc.nodeAt(letter)!, letter)) continue
    const start = at - above.nodeSize
    const { type, attrs } = tr.doc.nodeAt(at)!
    joinKeepingNextMark(tr, start)
    const $start = tr.doc.resolve(start)
    const fits = $start.parent.canReplaceWith($start.index(), $start.index() + 1, type)
    // A line that was struck out whole leaves no look to the one below it.
    if (fits && above.childCount && above.children.every(isDeleted)) tr.setNodeMarkup(start, type, attrs)
  }
}

/** The ends that others have given to the parts of a moved line go with it: undo brings them back as theirs. */
function takeAlong(tr: Transaction, ends: readonly GoingEnd[]): Transaction {
  for (const { line, moved } of ends) tr.setNodeAttribute(line, 'trackBlock', moved)
  return tr
}

/** In one step of undo. `resolve` is given the way to the document that it finds. */
function resolveIn(
  editor: Editor,
  accept: boolean,
  scope: Scope,
  resolve: (tr: Transaction, way: Mapping, ends: readonly GoingEnd[]) => Transaction,
): void {
  asOneStep(editor, () => {
    // By itself: what is moved in a decision would count as decided on.
    const kept = editor.state.tr
    const strays = keepStrays(kept, accept, scope, movedLetters.getState(editor.state)?.())
    const { length } = kept.steps
    if (accept) {
      joinMoved(kept, editor.state.doc, scope, movedJoined.getState(editor.state)?.() ?? [])
      dropRivals(kept, editor.state.doc, scope, movedTwice.getState(editor.state)?.() ?? [])
    }
    const after = kept.mapping.slice(length)
    const ends = strays.map(({ line, moved }) => ({ line: after.map(line), moved }))
    if (kept.docChanged) editor.view.dispatch(kept)
    const resolved = resolve(takeAlong(editor.state.tr, ends), kept.mapping, ends)
    editor.view.dispatch(resolved.setMeta(TRACK_SKIP, accept ? ACCEPTED : REJECTED))
  })
}

/** Accepts or rejects the given revisions, with every piece that each of them covers. */
export function resolveRevisions(editor: Editor, revisions: readonly Revision[], accept: boolean): void {
  if (!revisions.length) return
  resolveIn(editor, accept, inRanges(revisions), (tr, way, ends) => {
    const now = revisions.map(each => ({ ...each, from: way.map(each.from), to: way.map(each.to, -1) }))
    const isChosen = inRanges(now)
    const places = ends.map(({ line }) => line + tr.doc.nodeAt(line)!.nodeSize)
    return resolveInto(
      tr,
      accept,
      (kind, author, from, to) =>
        isChosen(kind, author, from, to) || places.some(end => from === end - 1 && to === end),
    )
  })
}

/** Accepts or rejects every revision, or those that are shown. */
export function resolveAll(
  editor: Editor,
  accept: boolean,
  shown: (piece: { kind: RevisionKind; author: string }) => boolean = () => true,
): void {
  const scope: Scope = (kind, author) => shown({ kind, author })
  resolveIn(editor, accept, scope, tr => resolveByParts(tr, accept, scope))
}

/** Notes show no changes: those that their file tracks in them are accepted or rejected with all others. */
export function decideInNotes({ state, view }: Editor, accept: boolean): void {
  const { tr } = state
  for (const { node, pos } of placesOf(state.doc, 'noteRef')) {
    const decided = decidedNote(node.attrs.content, accept)
    if (decided) tr.setNodeAttribute(pos, 'content', decided)
  }
  if (tr.docChanged) view.dispatch(tr.setMeta(TRACK_SKIP, true))
}

/** Copies made for saving also hold what each live value showed. */
const SavedValues = Extension.create({
  name: 'savedValues',
  addGlobalAttributes: () => [
    {
      types: ['docField', 'crossRef', 'noteRef', 'citation', 'seqField'],
      attributes: { cached: { default: undefined, rendered: false } },
    },
  ],
})

const REVISED = /"(trackBlock|formerLook)":"|"type":"(insertion|deletion|formatChange)"/

let savedSchema: Schema | undefined

/** Document JSON with every revision accepted or rejected. */
export function resolvedDoc(json: DocumentJson, accept: boolean): DocumentJson {
  if (!REVISED.test(JSON.stringify(json))) return structuredClone(json)
  savedSchema ??= getSchema([...schemaExtensions(), SavedValues])
  const opened = EditorState.create({ doc: PmNode.fromJSON(savedSchema, json), plugins: [listNumbers()] })
  const kept = opened.tr
  const ends = keepStrays(kept, accept, () => true)
  const state = opened.apply(kept)
  return state.apply(resolveByParts(takeAlong(state.tr, ends), accept, () => true)).doc.toJSON()
}

export const acceptedDoc = (json: DocumentJson): DocumentJson => resolvedDoc(json, true)
