// Text tools of the selection: its case, its order, and its paragraph.

import type { Editor } from '@tiptap/core'
import type { Mark, Node as PmNode } from '@tiptap/pm/model'
import { type EditorState, TextSelection } from '@tiptap/pm/state'
import { highlighted } from '../../lib/selectedParagraphs'
import { isDeleted } from '../schema'
import { type CaseMode, convert } from './model/convert'
import { sortByTexts } from './model/order'

interface Range {
  from: number
  to: number
}

interface Piece extends Range {
  text: string
  before: string
  marks: readonly Mark[]
  startsBlock: boolean
}

/** Works on the selection, or on the word at the caret. */
export function changeCase(editor: Editor, mode: CaseMode): void {
  const { state } = editor
  const { selection, tr } = state
  const ranges = selection.empty
    ? wordAtCaret(state)
    : selection.ranges.map(({ $from, $to }) => ({ from: $from.pos, to: $to.pos }))
  for (const { from, to } of ranges.toReversed()) {
    piecesOf(state.doc, from, to)
      .map((piece, i) => {
        const startsSentence = piece.startsBlock || (i === 0 && from === selection.from)
        const text = convert(piece.text, mode, startsSentence, piece.before)
        return { piece, text, marks: piece.marks.map(asTyped) }
      })
      .reverse()
      .forEach(({ piece, text, marks }) => {
        const isNew = text !== piece.text || marks.some((mark, at) => mark !== piece.marks[at])
        if (isNew) tr.replaceWith(piece.from, piece.to, state.schema.text(text, marks))
      })
  }
  if (!tr.docChanged) return
  // Cells keep their own kind of selection, which follows the change by itself.
  if (ranges.length === 1)
    tr.setSelection(TextSelection.create(tr.doc, ranges[0].from, tr.mapping.map(ranges[0].to)))
  editor.view.dispatch(tr)
}

/** Letters that are only shown as capitals would hide their new case. */
const asTyped = (mark: Mark): Mark =>
  mark.attrs.letterCase && mark.attrs.letterCase !== 'none'
    ? mark.type.create({ ...mark.attrs, letterCase: null })
    : mark

function wordAtCaret({ selection: { $from, from } }: EditorState): Range[] {
  const { parent, parentOffset } = $from
  if (!parent.isTextblock) return []
  const before = textOf(parent, 0, parentOffset).match(/[\p{L}\p{N}]*$/u)![0].length
  const after = textOf(parent, parentOffset, parent.content.size).match(/^[\p{L}\p{N}]*/u)![0].length
  return before + after ? [{ from: from - before, to: from + after }] : []
}

const textOf = (block: PmNode, from: number, to: number) => block.textBetween(from, to, '', '\ufffc')

function piecesOf(doc: PmNode, from: number, to: number): Piece[] {
  const pieces: Piece[] = []
  doc.nodesBetween(from, to, (node, pos, parent, index) => {
    if (!node.isText || !parent || isDeleted(node)) return
    const start = Math.max(from, pos)
    const end = Math.min(to, pos + node.nodeSize)
    const { parentOffset } = doc.resolve(start)
    pieces.push({
      from: start,
      to: end,
      text: node.text!.slice(start - pos, end - pos),
      before: textOf(parent, 0, parentOffset),
      marks: node.marks,
      startsBlock: index === 0 && start === pos,
    })
  })
  return pieces
}

/** False when there is nothing to put in order. */
export function sortSelection(editor: Editor, direction: string): boolean {
  const { selection, tr } = editor.state
  const { $from, $to } = highlighted(selection)
  const range = $from.blockRange($to)
  if (!range || range.endIndex - range.startIndex < 2) return false
  const children = range.parent.children.slice(range.startIndex, range.endIndex)
  if (children.some(joinsRows)) return false
  const sorted = sortByTexts(children, [{ textOf: node => node.textContent, desc: direction !== 'asc' }])
  if (sorted.some((child, i) => child !== children[i])) {
    tr.replaceWith(range.start, range.end, sorted)
    tr.setSelection(TextSelection.between(tr.doc.resolve(range.start), tr.doc.resolve(range.end)))
    editor.view.dispatch(tr)
  }
  return true
}

/** A row whose cell reaches into the next one has no other place to go. */
function joinsRows(node: PmNode): boolean {
  return node.type.name === 'tableRow' && node.children.some(cell => cell.attrs.rowspan > 1)
}

export function selectParagraph(editor: Editor): void {
  const { $from } = editor.state.selection
  for (let depth = $from.depth; depth > 0; depth--)
    if ($from.node(depth).isTextblock) {
      editor.commands.setTextSelection({ from: $from.start(depth), to: $from.end(depth) })
      return
    }
}
