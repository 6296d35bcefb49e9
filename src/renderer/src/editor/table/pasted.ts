// Pasted tables: their columns fit where they are put.
import { Extension } from '@tiptap/core'
import { Fragment, type Node as PmNode, Slice } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'

/** The width of the line that holds the caret, in page px. */
function roomAt(view: EditorView): number {
  const { node } = view.domAtPos(view.state.selection.from)
  const element = node instanceof HTMLElement ? node : node.parentElement
  return element?.closest<HTMLElement>('p, h1, h2, h3, h4, h5, h6, td, th')?.offsetWidth ?? 0
}

/** The same table with its columns made narrower alike, where they need more than there is. */
export function fitted(table: PmNode, room: number): PmNode {
  const widths: number[] = table.firstChild?.children.flatMap(({ attrs }) => attrs.colwidth ?? [0]) ?? []
  const total = widths.reduce((sum, width) => sum + width, 0)
  if (!room || total <= room) return table
  const scale = room / total
  const rows = table.children.map(row =>
    row.copy(
      Fragment.fromArray(
        row.children.map(cell => {
          const colwidth = cell.attrs.colwidth?.map((width: number) => Math.floor(width * scale)) ?? null
          return cell.type.create({ ...cell.attrs, colwidth }, cell.content, cell.marks)
        }),
      ),
    ),
  )
  return table.copy(Fragment.fromArray(rows))
}

export const PastedTables = Extension.create({
  name: 'pastedTables',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        transformPasted(slice, view) {
          const nodes = slice.content.content
          if (!nodes.some(({ type }) => type.name === 'table')) return slice
          const room = roomAt(view)
          const content = nodes.map(node => (node.type.name === 'table' ? fitted(node, room) : node))
          return new Slice(Fragment.fromArray(content), slice.openStart, slice.openEnd)
        },
      },
    }),
  ],
})
