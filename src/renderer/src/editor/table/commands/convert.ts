// From a table to text and back. Objects, comments and revisions move with their words, which keep their looks.
import type { Editor } from '@tiptap/core'
import { Fragment, type Node as PmNode, Slice } from '@tiptap/pm/model'
import { Selection } from '@tiptap/pm/state'
import { highlighted } from '../../../lib/selectedParagraphs'
import { isDeleted, readBlockRevision } from '../../schema'
import { leaveListsFor } from '../../styles'
import { tableFromText } from '../model/fromText'
import { run, send } from './grid'

/** What each text block holds between two places of a node. */
function linesOf(parent: PmNode, from = 0, to = parent.content.size): PmNode[][] {
  const lines: PmNode[][] = []
  parent.nodesBetween(from, to, (node, pos) => {
    if (!node.isTextblock) return true
    const start = pos + 1
    const part = node.content.cut(Math.max(0, from - start), Math.min(node.content.size, to - start))
    lines.push([...part.content])
    return false
  })
  return lines
}

const joined = (parts: PmNode[][], between: PmNode[]) =>
  parts.flatMap((part, index) => (index ? [...between, ...part] : part))

function rowAsParagraph(row: PmNode, separator: string): PmNode {
  const { schema } = row.type
  const { trackBlock } = row.attrs
  // What stands between the cells of an inserted or deleted row comes and goes with them.
  const revision = readBlockRevision(trackBlock)
  const marks = revision ? [schema.mark(revision.kind === 'ins' ? 'insertion' : 'deletion', revision)] : []
  const between = (text: string) => (text ? [schema.text(text, marks)] : [])
  const unbroken = (inline: PmNode) => {
    if (inline.type.name === 'hardBreak') return schema.text(' ', inline.marks)
    return inline.text?.includes('\n') ? schema.text(inline.text.replaceAll('\n', ' '), inline.marks) : inline
  }
  const cells = row.children.map(cell => joined(linesOf(cell), between(' ')).map(unbroken))
  return schema.nodes.paragraph.create({ trackBlock }, joined(cells, between(separator)))
}

/** Every row becomes a paragraph. */
export function tableToText(editor: Editor, separator: string): boolean {
  return run(editor, (tr, { table, tableStart }) => {
    const pos = tableStart - 1
    const paragraphs = table.children.map(row => rowAsParagraph(row, separator))
    tr.replaceWith(pos, pos + table.nodeSize, paragraphs)
    tr.setSelection(Selection.near(tr.doc.resolve(pos)))
  })
}

/** As long as the node. Objects and deleted text part no columns, and are no blanks to be trimmed away. */
const textOf = (inline: PmNode) =>
  inline.isText && !isDeleted(inline) ? inline.text! : '\ufffc'.repeat(inline.nodeSize)

/** The selected lines become the rows of a table, out of their lists; false when no words are selected. */
export function textToTable(editor: Editor): boolean {
  const { schema, tr } = editor.state
  leaveListsFor({ tr })
  const { doc, selection } = tr
  // A line comes whole, wherever in it the selection begins or ends.
  const { $from, $to } = highlighted(selection)
  const from = $from.parent.isTextblock ? $from.start() : $from.pos
  const to = $to.parent.isTextblock ? $to.end() : $to.pos
  const inlines = joined(linesOf(doc, from, to), [schema.text('\n')])
  const text = inlines.map(textOf).join('')
  const texts = selection.empty ? null : tableFromText(text)
  if (!texts) return false

  const content = Fragment.fromArray(inlines)
  const { table, tableRow, tableCell, paragraph } = schema.nodes
  let end = 0
  // Only blanks and separators lie between two cells, so each is the next place where its text stands. A blank behind it stays: somebody
  // may be writing there.
  const cellOf = (words: string) => {
    const start = text.indexOf(words, end)
    end = start + words.length
    while (words && text[end] === ' ') end++
    return tableCell.create(null, paragraph.create(null, words ? content.cut(start, end) : null))
  }
  const rows = texts.map(row => tableRow.create(null, row.map(cellOf)))
  tr.replaceRange(from, to, new Slice(Fragment.from(table.create(null, rows)), 0, 0))
  send(editor, tr)
  return true
}
