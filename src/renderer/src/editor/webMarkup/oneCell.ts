// A cell with one line, pasted in a line that has other words, is its words: a figure from a sheet stays in its sentence.
import type { EditorState } from '@tiptap/pm/state'
import { isInTable } from '@tiptap/pm/tables'
import { BLOCKS, cellsOf, dropHidden, onlyTable, parseHtml } from '../../lib/clipboard'

function isAmongWords(state: EditorState): boolean {
  const { $from, $to, from, to } = state.selection
  return $from.sameParent($to) && $from.parent.content.size > to - from && !isInTable(state)
}

export function asWords(html: string, state: EditorState): string {
  if (!/<table/i.test(html) || !isAmongWords(state)) return html
  const table = onlyTable(parseHtml(html).body)
  if (!table) return html
  dropHidden(table)
  const [cell, ...others] = new Set(cellsOf(table).flat())
  if (!cell || others.length || cell.querySelector('img, table')) return html
  return cell.querySelectorAll(BLOCKS).length < 2 ? cell.innerHTML : html
}
