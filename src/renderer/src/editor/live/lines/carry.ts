// Moves letters to their lines, and the caret with them.
import { Fragment, type Node as PmNode, type ResolvedPos } from '@tiptap/pm/model'
import { TextSelection, type Transaction } from '@tiptap/pm/state'
import { Mapping } from '@tiptap/pm/transform'
import type { EditorView } from '@tiptap/pm/view'
import { ySyncPluginKey } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { append } from '../../../../../common/longLists'
import { lineSince, Written } from './history'
import type { Letter } from './letters'
import type { LineMove } from './lineMoves'
import { partAt } from './movedBreaks'
import type { Caret, Move, Plan } from './plan'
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

/**
 * Each step is a transaction of its own: the binding takes all that lies between two changes of a line for changed, and
 * would write it anew. What an undo leads to belongs to its step. Answers what the letters have become.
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
): [Y.ID, Y.ID][] {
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
    /** How deep in what it inserts the letters are. */
    depth?: number
    /** What it writes again. */
    letters?: readonly Letter[]
    /** The start of the line that it writes again. */
    line?: Letter
  }[] = []
  for (const move of moves)
    steps.push({
      at: move.at,
      change: tr => tr.insert(move.at, contentOf(move, before.doc)),
      move,
      letters: move.letters,
    })
  for (const move of lineMoves) {
    const { at: beside, isBehind, isItem, letters, start, line: old } = move
    const $beside = view.state.doc.resolve(beside)
    const there = old ?? view.state.doc.nodeAt(start.after)
    if (!there) continue
    // While both stand, the one must not pass for the other.
    const line = there.type.create(there.attrs, there.content, there.marks)
    const item = isItem && $beside.node(-1)?.type.name === 'listItem' ? $beside.node(-1).type : null
    // What stands outside of a list stays there, and nothing leaves the cell that it goes to.
    const $start = old ? null : view.state.doc.resolve(start.after)
    const level = $start ? cellDepth($beside) + $start.depth - cellDepth($start) + 1 : $beside.depth
    const depth = Math.min($beside.depth - Number(!!item), level)
    const at = isBehind ? $beside.after(depth) : $beside.before(depth)
    const change = (tr: Transaction) => tr.insert(at, item ? item.create(null, line) : line)
    steps.push({ at, change, move, depth: item ? 2 : 1, letters, line: start })
  }
  for (const { at, offset, line, isJoined } of breaks.toReversed()) {
    steps.push({ at, change: tr => partAt(tr, at + offset) })
    if (isJoined) steps.push({ at: line.after, change: tr => tr.join(line.after) })
  }
  // From the end of the document on, so that no step moves what the next one means.
  const order = (a: (typeof steps)[number], b: (typeof steps)[number]) =>
    b.at - a.at || Number(!a.line) - Number(!b.line)
  const made: [Y.ID, Y.ID][] = []
  for (const { at, change, move, depth = 0, letters, line } of steps.sort(order)) {
    const tr = change(view.state.tr)
    const start = Y.getState(ydoc.store, ydoc.clientID)
    dispatch(tr)
    const begun = line && lineSince(ydoc, start)
    if (begun) made.push([line.id, begun])
    // After each step: the next one may write the same words.
    if (letters) append(made, new Written(ydoc, start).copiesOf(letters))
    mapping.appendMapping(tr.mapping)
    if (move) starts.set(move, { start: at + depth, steps: mapping.maps.length })
  }
  if (!anchor || !head) return made
  const find = ({ at, move, offset }: Caret) => {
    const start = move && starts.get(move)
    return start ? mapping.slice(start.steps).map(start.start) + offset : mapping.map(at, -1)
  }
  const { tr } = view.state
  const [$anchor, $head] = [anchor, head].map(place =>
    tr.doc.resolve(Math.min(find(place), tr.doc.content.size)),
  )
  const selection = TextSelection.between($anchor, $head)
  if (!selection.eq(tr.selection)) dispatch(tr.setSelection(selection))
  return made
}
