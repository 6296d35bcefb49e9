// Moves letters to their lines, and the caret with them.
import { Fragment, type Node as PmNode, type ResolvedPos } from '@tiptap/pm/model'
import { TextSelection, type Transaction } from '@tiptap/pm/state'
import { Mapping } from '@tiptap/pm/transform'
import type { EditorView } from '@tiptap/pm/view'
import { ySyncPluginKey } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { append } from '../../../../../common/longLists'
import { lineSince, Written, writtenWith } from './history'
import type { Letter } from './letters'
import type { LineMove } from './lineMoves'
import { joinAt, partAt } from './movedBreaks'
import type { Caret, Move, Plan } from './plan'
import { endOfPoint, firstPointBelow, insertPoints, isPoint, type Point, pointAt, riseBeside } from './points'
import { writtenHere } from './typed'

/** The letters with their looks, as they stood. */
function contentOf({ letters }: Move, doc: PmNode): Fragment {
  let content = Fragment.empty
  // What never stood here comes without its looks.
  if (letters[0].before < 0)
    return Fragment.from(doc.type.schema.text(letters.map(({ char }) => char).join('')))
  for (let i = 0; i < letters.length; ) {
    let end = i + 1
    while (end < letters.length && letters[end].before === letters[end - 1].before + 1) end++
    content = content.append(doc.slice(letters[i].before, letters[end - 1].before + 1).content)
    i = end
  }
  return content
}

/** How deep the cell is in which a place lies: 0 outside of tables. */
function cellDepth($pos: ResolvedPos): number {
  let depth = $pos.depth
  while (depth && !$pos.node(depth).type.spec.tableRole?.includes('cell')) depth--
  return depth
}

/** Lines that go to one place, in their order. The last row comes first, as the moves do. */
function rowsOf(moves: readonly LineMove[]): Iterable<LineMove[]> {
  const rows = new Map<string, LineMove[]>()
  for (const move of moves) {
    const key = `${move.at} ${move.isBehind}`
    rows.get(key)?.unshift(move) ?? rows.set(key, [move])
  }
  return rows.values()
}

/** Puts a line beside another one, as a point where both are such. `deepest` is how deep it may stand. Answers where it stands. */
function insertBeside(
  tr: Transaction,
  beside: number,
  isBehind: boolean,
  line: PmNode,
  point: Point | null,
  isListed: boolean,
  deepest: number,
): number {
  const $beside = tr.doc.resolve(beside + 1)
  if (point && (isListed || isPoint($beside))) {
    const below = isBehind && !isPoint($beside) ? firstPointBelow($beside, point) : null
    if (below !== null) return insertPoints(tr, below, false, [line], point)[0]
    // What stands under the other line stays there.
    const place = isBehind ? endOfPoint($beside, point) : beside
    return insertPoints(tr, place, isBehind, [line], point)[0]
  }
  const depth = Math.min($beside.depth, deepest)
  const at = isBehind ? $beside.after(depth) : $beside.before(depth)
  tr.insert(at, line)
  return at
}

/** Where a transaction begins to change the document. */
function firstChange({ mapping: { maps } }: Transaction): number {
  let first = Number.POSITIVE_INFINITY
  maps[0].forEach(start => void (first = Math.min(first, start)))
  return first
}

/**
 * Each step is a transaction of its own: the binding takes all that lies between two changes of a line for changed, and
 * would write it anew. What an undo leads to belongs to its step. Answers what the letters have become (`made`),
 * and by each line what else was written for it (`own`).
 */
export function carryOut(
  {
    before,
    moves,
    lineMoves,
    breaks = [],
    anchor,
    head,
  }: Pick<Plan, 'before' | 'moves' | 'lineMoves' | 'breaks' | 'anchor' | 'head'>,
  view: EditorView,
  ydoc: Y.Doc,
  isUndo: boolean,
): { made: [Y.ID, Y.ID][]; own: [Y.ID, Y.ID][] } {
  const dispatch = (tr: Transaction) =>
    view.dispatch(
      writtenHere(tr).setMeta(ySyncPluginKey, { isChangeOrigin: true }).setMeta('addToHistory', isUndo),
    )
  const mapping = new Mapping()
  /** Where the letters begin. */
  const starts = new Map<Move | LineMove, { start: number; steps: number }>()
  const steps: {
    at: number
    change: (tr: Transaction) => Transaction
    move?: Move | LineMove
    /** Where the letters of a line begin, once it is there. */
    startOf?: () => number
    /** What it writes again. */
    letters?: readonly Letter[]
    /** The start of the line that it writes again. */
    line?: Letter
    /** It has its place in a line that goes elsewhere itself, and comes once that is there. */
    isInMoved?: boolean
  }[] = []
  const { doc } = view.state
  /** Lines that go elsewhere, by where they stand. */
  const going = new Map(
    lineMoves.flatMap((move): [number, LineMove][] => (move.line ? [] : [[move.start.after, move]])),
  )
  for (const move of moves) {
    const $at = doc.resolve(move.at)
    const around = $at.depth ? going.get($at.before()) : undefined
    let { at } = move
    const change = (tr: Transaction) => {
      const line = around && starts.get(around)
      if (line) at = mapping.slice(line.steps).map(line.start) + $at.parentOffset
      return tr.insert(at, contentOf(move, before.doc))
    }
    const startOf = () => at
    steps.push({ at, change, move, startOf, letters: move.letters, isInMoved: !!around })
  }
  for (const row of rowsOf(lineMoves)) {
    const $beside = doc.resolve(row[0].at)
    let at: number | undefined
    let last: number | undefined
    /** By how many levels they go up with the first one, beside a line that stands higher. */
    let rise = 0
    for (const move of row) {
      const { isItem, isListed = false, letters, start, line: old } = move
      // The cell that it was in may have gone since, as a merged one covers it.
      const there = old ?? (start.after < 0 ? null : doc.nodeAt(start.after))
      if (!there) continue
      // While both stand, the one must not pass for the other.
      const line = there.type.create(there.attrs, there.content, there.marks)
      const $start = old ? before.doc.resolve(start.before + 1) : doc.resolve(start.after + 1)
      const point = isItem ? pointAt($start) : null
      if (point) point.level += move.lowered ?? 0
      if (point && at === undefined) rise = riseBeside(point, $beside, move.isBehind)
      if (point) point.level = Math.max(1, point.level - rise)
      // What stands outside of a list stays there, and nothing leaves the cell that it goes to.
      const deepest = old ? $beside.depth : cellDepth($beside) + $start.depth - cellDepth($start)
      const change = (tr: Transaction) => {
        const [beside, isBehind] = last === undefined ? [$beside.before(), move.isBehind] : [last, true]
        last = insertBeside(tr, beside, isBehind, line, point, isListed, deepest)
        return tr
      }
      if (at === undefined) {
        at = firstChange(change(view.state.tr))
        last = undefined
      }
      steps.push({ at, change, move, startOf: () => last! + 1, letters, line: start })
    }
  }
  for (const { at, offset, line, isJoined } of breaks.toReversed()) {
    steps.push({ at, change: tr => partAt(tr, at + offset), line: line.after < 0 ? line : undefined })
    if (isJoined) steps.push({ at: line.after, change: tr => joinAt(tr, line.after) })
  }
  // From the end of the document on, so that no step moves what the next one means.
  const order = (a: (typeof steps)[number], b: (typeof steps)[number]) =>
    Number(!!a.isInMoved) - Number(!!b.isInMoved) || b.at - a.at || Number(!a.line) - Number(!b.line)
  const made: [Y.ID, Y.ID][] = []
  const own: [Y.ID, Y.ID][] = []
  for (const { at, change, move, startOf = () => at, letters, line } of steps.sort(order)) {
    const tr = change(view.state.tr)
    const start = Y.getState(ydoc.store, ydoc.clientID)
    dispatch(tr)
    const begun = line && lineSince(ydoc, start)
    if (begun) {
      made.push([line.id, begun])
      for (const id of writtenWith(ydoc, begun, start, !letters)) own.push([line.id, id])
    }
    // After each step: the next one may write the same words.
    if (letters) append(made, new Written(ydoc, start).copiesOf(letters))
    mapping.appendMapping(tr.mapping)
    if (move) starts.set(move, { start: startOf(), steps: mapping.maps.length })
  }
  if (!anchor || !head) return { made, own }
  const find = ({ at, move, offset, isBelow }: Caret) => {
    const start = move && starts.get(move)
    return start ? mapping.slice(start.steps).map(start.start + offset) : mapping.map(at, isBelow ? 1 : -1)
  }
  const { tr } = view.state
  const [$anchor, $head] = [anchor, head].map(place =>
    tr.doc.resolve(Math.min(find(place), tr.doc.content.size)),
  )
  const selection = TextSelection.between($anchor, $head)
  if (!selection.eq(tr.selection)) dispatch(tr.setSelection(selection))
  return { made, own }
}
