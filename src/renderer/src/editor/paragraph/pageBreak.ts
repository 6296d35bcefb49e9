// A new page, column or section at the caret, wherever that stands: they end only between the blocks of the text itself,
// so a list, a quotation or a table is divided there.
import type { Node as PmNode, ResolvedPos } from '@tiptap/pm/model'
import { Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import { deleteSelected } from '../input/deletion'
import { shareOwn } from '../input/parted'
import { partingPlace } from '../schema'

/** A text box stands on one page. */
export function isInTextBox({ $from }: Selection): boolean {
  for (let depth = $from.depth; depth > 0; depth--) if ($from.node(depth).type.name === 'textBox') return true
  return false
}

/**
 * In a list, a quotation, a table or before the rest of a paragraph. What is not divided, as while changes are tracked
 * that can be taken back, has the breaks behind it.
 */
export function breakInside(tr: Transaction, breaks: readonly PmNode[], divides: boolean): boolean {
  if (isInTextBox(tr.selection)) return false
  if (tr.selection instanceof TextSelection && !tr.selection.empty) deleteSelected(tr)
  const { paragraph } = tr.doc.type.schema.nodes
  const { $from } = tr.selection
  const at = divides ? divide(tr, tr.doc.resolve(partingPlace($from))) : $from.after(1)
  const isLast = at === tr.doc.content.size
  tr.insert(at, isLast ? [...breaks, paragraph.create()] : breaks)
  if (tr.selection.from < at) tr.setSelection(Selection.near(tr.doc.resolve(at + breaks.length), 1))
  tr.scrollIntoView()
  return true
}

/** Divides the block of the text that holds the caret, and answers the place between its parts. */
function divide(tr: Transaction, $caret: ResolvedPos): number {
  const outer = $caret.node(1)
  const isAtStart = $caret.parentOffset === 0 && $caret.parent.content.size > 0
  if ($caret.depth === 1) {
    if (isAtStart) return $caret.before()
    tr.split($caret.pos)
    shareOwn(tr, $caret.before(), $caret.pos + 1)
    return $caret.pos + 1
  }
  if (outer.type.name === 'table') {
    const row = firstOfGroup(outer, $caret.index(1))
    if (!row) return $caret.before(1)
    const at = $caret.posAtIndex(row, 1)
    tr.split(at)
    return at + 1
  }
  const isList = /List$/.test(outer.type.name)
  const depth = isList ? 3 : 2 // of a paragraph right in an item or in the quotation
  if (
    (!isList && outer.type.name !== 'blockquote') ||
    $caret.depth !== depth ||
    $caret.index(depth - 1) > 0
  ) {
    // In the middle of an item what follows is the next one.
    const next = isList ? $caret.indexAfter(1) : outer.childCount
    if (next >= outer.childCount) return $caret.after(1)
    const at = $caret.posAtIndex(next, 1)
    tr.split(at)
    return at + 1
  }
  if (isAtStart) {
    const index = $caret.index(1)
    if (!index) return $caret.before(1)
    const at = $caret.posAtIndex(index, 1)
    tr.split(at)
    return at + 1
  }
  tr.split($caret.pos, depth)
  shareOwn(tr, $caret.before(), $caret.pos + 2 * depth - 1)
  return $caret.pos + depth
}

/** Rows that merged cells hold together stay on one side. */
function firstOfGroup(table: PmNode, index: number): number {
  let first = index
  for (let r = index - 1; r >= 0; r--) {
    const reach = Math.max(...table.child(r).children.map(({ attrs }) => Number(attrs.rowspan) || 1))
    if (r + reach > first) first = r
  }
  return first
}
