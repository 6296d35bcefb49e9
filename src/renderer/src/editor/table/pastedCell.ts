// One cell from a sheet, pasted in a line that has other words, is its words: a figure stays in its sentence.
import type { EditorState } from '@tiptap/pm/state'
import { isInTable } from '@tiptap/pm/tables'
import { cellsOf, dropHidden, onlyTable, parseHtml, partLines } from '../../lib/clipboard'

function isAmongWords(state: EditorState): boolean {
  const { $from, $to, from, to } = state.selection
  return $from.sameParent($to) && $from.parent.content.size > to - from && !isInTable(state)
}

export function asWords(html: string, state: EditorState): string {
  if (html.includes('data-pm-slice') || !/<table/i.test(html) || !isAmongWords(state)) return html
  const table = onlyTable(parseHtml(html).body)
  if (!table) return html
  dropHidden(table)
  const [[cell, ...beside] = [], ...below] = cellsOf(table)
  if (!cell || beside.length || below.length || cell.querySelector('img, table')) return html
  partLines(cell, '\n')
  const words = cell.ownerDocument.createElement('span')
  for (const line of cell.textContent.trim().split('\n')) {
    if (words.firstChild) words.append(cell.ownerDocument.createElement('br'))
    words.append(line)
  }
  return words.outerHTML
}
