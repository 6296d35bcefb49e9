// Plain text on the clipboard, both ways: a line is a paragraph or a table's row, and tabs stand between cells.
import { Extension, getTextBetween, getTextSerializersFromSchema } from '@tiptap/core'
import type { Node as PmNode, ResolvedPos, Slice } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { pastedLines } from '../../lib/pastedLines'
import { pasteWords } from '../../lib/pasteWords'
import { NOT_SPLIT } from '../schema'

/**
 * Goes from the blocks down: a text block gives one line, a row of several cells gives one line,
 * and other blocks give the lines of their children in order. An empty slice gives an empty text.
 */
function copiedText({ content }: Slice, { state }: EditorView): string {
  const textSerializers = getTextSerializersFromSchema(state.schema)
  const lineOf = (block: PmNode) =>
    getTextBetween(block, { from: 0, to: block.content.size }, { textSerializers, blockSeparator: '' })
  const linesOf = (node: PmNode): string[] => {
    if (node.isTextblock) return [lineOf(node)]
    // A row with a single cell is not joined: its paragraphs stay lines of their own.
    const isRow = node.type.spec.tableRole === 'row' && node.childCount > 1
    if (!isRow) return node.children.flatMap(linesOf)
    // A cell with the paragraphs "a" and "b" beside a cell "c" gives "a b", a tab and "c". Tabs
    // and line ends inside a cell become blanks, or they would read as more cells or rows.
    return [
      node.children
        .map(cell =>
          linesOf(cell)
            .join(' ')
            .replace(/[\t\n]/g, ' '),
        )
        .join('\t'),
    ]
  }
  // Inline content comes without a block, and lineOf reads a block, so a paragraph is put around
  // it.
  if (content.firstChild?.isInline) return lineOf(state.schema.nodes.paragraph.create(null, content))
  return content.content.flatMap(linesOf).join('\n')
}

const pastedText = (text: string, $at: ResolvedPos, _isPlain: boolean, { state }: EditorView): Slice =>
  pastedLines(text, $at, state, ['trackBlock', ...NOT_SPLIT])

export const PlainClipboard = Extension.create({
  name: 'plainClipboard',
  priority: 110, // before the framework's own
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        clipboardTextSerializer: copiedText,
        clipboardTextParser: pastedText,
        handlePaste: pasteWords(copiedText),
      },
    }),
  ],
})
