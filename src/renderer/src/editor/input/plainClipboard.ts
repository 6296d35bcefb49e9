// Plain text on the clipboard, both ways: a line is a paragraph or a table's row, and tabs stand between cells.
import { Extension, getTextBetween, getTextSerializersFromSchema } from '@tiptap/core'
import { Fragment, type Node as PmNode, type ResolvedPos, Slice } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { pasteWords } from '../../lib/pasteWords'
import { NOT_SPLIT } from '../schema'

function copiedText({ content }: Slice, { state }: EditorView): string {
  const textSerializers = getTextSerializersFromSchema(state.schema)
  const lineOf = (block: PmNode) =>
    getTextBetween(block, { from: 0, to: block.content.size }, { textSerializers, blockSeparator: '' })
  const linesOf = (node: PmNode): string[] => {
    if (node.isTextblock) return [lineOf(node)]
    const isRow = node.type.spec.tableRole === 'row' && node.childCount > 1
    if (!isRow) return node.children.flatMap(linesOf)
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
  if (content.firstChild?.isInline) return lineOf(state.schema.nodes.paragraph.create(null, content))
  return content.content.flatMap(linesOf).join('\n')
}

/** Every line is a paragraph that looks like the one with the caret, the empty ones too; among list items, an item. */
function pastedText(text: string, $at: ResolvedPos, _isPlain: boolean, { state }: EditorView): Slice {
  const { schema, selection, storedMarks } = state
  const { paragraph } = schema.nodes
  const marks = ($at.pos === selection.from && storedMarks) || $at.marks()
  const own = Object.entries($at.parent.type === paragraph ? $at.parent.attrs : {})
  const attrs = Object.fromEntries(own.filter(([name]) => name !== 'trackBlock' && !NOT_SPLIT.includes(name)))
  const lines = text
    .split(/\r\n?|\n/)
    .map(line => paragraph.create(attrs, line ? schema.text(line, marks) : null))
  const isItem = /^(list|task)Item$/.test($at.node(-1)?.type.name) && $at.index(-1) === 0
  if (!isItem || lines.length < 2) return new Slice(Fragment.from(lines), 1, 1)
  const items = lines.map(line => $at.node(-1).type.create(null, line))
  return new Slice(Fragment.from($at.node(-2).copy(Fragment.from(items))), 3, 3)
}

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
