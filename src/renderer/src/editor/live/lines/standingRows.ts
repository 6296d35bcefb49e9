// The rows of shared lists as they stand: each line with what its letters go back to. And how they are written when they have to stand
// otherwise.
import type { Node as PmNode } from '@tiptap/pm/model'
import { TextSelection, type Transaction } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { sameEnds } from '../../../../../common/matches'
import { keyOf, type Lineage } from '../../undo/copies'
import { nodeOf } from '../../undo/othersWords'
import { ROWS_TAKEN_BACK, SETTLED_ROWS } from './copied'
import { send } from './givingLooks'
import { blocksOf, type Row, rowsOf } from './rows'
import { readRuns } from './runs'

export const isListOf = (item: Y.Item) => !!nodeOf(item)?.name.endsWith('List')
export const isLine = (item: Y.Item) => !!nodeOf(item)?.isTextblock

export interface StandingRow extends Row {
  /** The start of the line and its letters, by what they go back to. */
  names: string[]
  ids: Y.ID[]
  isMoved?: boolean
  isApart?: boolean
}

/** The blocks from the first to the last one that is asked for. */
export function standingRows(
  binding: ProsemirrorBinding,
  doc: PmNode,
  isAsked: (block: Y.Item) => boolean,
  lineage: Lineage,
): StandingRow[] {
  const places = new Map<number, Y.ID[]>()
  let [from, to] = [doc.content.size, 0]
  let line: Y.ID[] = []
  readRuns(
    binding,
    doc,
    (block, start, end) => {
      if (!isAsked(block)) return false
      ;[from, to] = [Math.min(from, start), Math.max(to, end)]
      return true
    },
    (item, pos) => {
      if (isLine(item)) {
        line = []
        places.set(pos, line)
      }
      for (let i = 0; i < item.length; i++) line.push(Y.createID(item.id.client, item.id.clock + i))
    },
  )
  if (from >= to) return []
  const [first, last] = [doc.resolve(from).index(), doc.resolve(to).index()]
  return rowsOf(doc.children.slice(first, last), from).map(row => {
    const ids = places.get(row.pos) ?? []
    return { ...row, ids, names: ids.map(id => keyOf(lineage.rootOf(id))) }
  })
}

/** Writes the rows as they are wanted, with the caret where it was. */
export function writeRows(
  rows: readonly StandingRow[],
  wanted: readonly StandingRow[],
  view: EditorView,
  isUndo: boolean,
): void {
  const { doc, selection, tr } = view.state
  const [first, last] = [rows[0], rows.at(-1)!].map(({ pos }) => doc.resolve(pos).index(0))
  const old = doc.children.slice(first, last + 1)
  const start = doc.children.slice(0, first).reduce((sum, { nodeSize }) => sum + nodeSize, 0)
  const blocks = blocksOf(wanted)
  const now = rowsOf(blocks, start)
  const isSame = ({ block, level, isPoint, list }: Row, i: number) =>
    block === rows[i].block &&
    level === rows[i].level &&
    isPoint === rows[i].isPoint &&
    (!wanted[i].isApart || list?.sameMarkup(rows[i].list ?? block))
  if (now.length === rows.length && now.every(isSame)) return
  replaceChanged(tr, start, old, blocks)
  const at = rows.findLastIndex(({ pos }) => pos < selection.head)
  if (at >= 0 && selection.head < rows[at].pos + rows[at].block.nodeSize) {
    const place = wanted.findIndex(({ pos }) => pos === rows[at].pos)
    // Of a line that goes, in the one above it.
    const above = wanted.findLastIndex(({ pos }) => pos < rows[at].pos)
    // None is left where the only one goes: then it is beside the list.
    const row = now.at(Math.max(0, place < 0 ? above : place))
    if (row) {
      const offset = place < 0 ? row.block.nodeSize - 1 : selection.head - rows[at].pos
      tr.setSelection(TextSelection.near(tr.doc.resolve(row.pos + offset)))
    }
  }
  send(view, tr.setMeta('uiEvent', isUndo ? ROWS_TAKEN_BACK : SETTLED_ROWS), isUndo)
}

/** Only what has changed, and of one list only the points that have. */
function replaceChanged(
  tr: Transaction,
  start: number,
  old: readonly PmNode[],
  now: readonly PmNode[],
): void {
  const { head, tail } = sameEnds(old, now)
  const from = start + old.slice(0, head).reduce((sum, { nodeSize }) => sum + nodeSize, 0)
  const [was, is] = [old, now].map(blocks => blocks.slice(head, blocks.length - tail))
  const [list, made] = [was[0], is[0]]
  if (was.length === 1 && is.length === 1 && !list.isTextblock && list.sameMarkup(made)) {
    replaceChanged(tr, from + 1, list.children, made.children)
    return
  }
  tr.replaceWith(
    from,
    was.reduce((sum, { nodeSize }) => sum + nodeSize, from),
    is,
  )
}
