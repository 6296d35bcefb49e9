// What somebody copies or drags from a document that is only shown, such as an earlier version: the same as from an editor.
// The browser's own copy has all that the page looks like as formats.
import type { Editor } from '@tiptap/core'
import { DOMParser, type Node as PmNode } from '@tiptap/pm/model'
import { EditorState, type Selection, TextSelection } from '@tiptap/pm/state'
import { CellSelection, cellAround, inSameTable } from '@tiptap/pm/tables'
import { highlighted } from '../../lib/selectedParagraphs'
import { writeSelected } from './clipboard'

/** What the range on the page is in its document. */
function selectionOf(range: Range, page: Element, doc: PmNode): Selection {
  const ends: { node: Node; offset: number; pos?: number }[] = [
    { node: range.startContainer, offset: range.startOffset },
    { node: range.endContainer, offset: range.endOffset },
  ]
  DOMParser.fromSchema(doc.type.schema).parse(page, { preserveWhitespace: 'full', findPositions: ends })
  const [{ pos: from = 0 }, { pos: to = doc.content.size }] = ends
  const selection = TextSelection.between(doc.resolve(from), doc.resolve(to))
  const { $from, $to } = highlighted(selection)
  const [first, last] = [cellAround($from), cellAround($to)]
  if (!first || !last || first.pos === last.pos || !inSameTable(first, last)) return selection
  // The browser selects cells as they follow each other, and so the rest of their rows, too.
  return first.sameParent(last) ? new CellSelection(first, last) : CellSelection.rowSelection(first, last)
}

/** `page` shows `doc`, a version of the editor's document. False where nothing on it is selected. */
export function copyFromPage(editor: Editor, page: Element, doc: PmNode, data: DataTransfer): boolean {
  const selected = window.getSelection()
  if (!selected?.rangeCount) return false
  const selection = selectionOf(selected.getRangeAt(0), page, doc)
  return writeSelected(editor, { state: EditorState.create({ doc, selection }), nodeDOM: () => null }, data)
}
