// Pasted tables: their columns fit where they are put.
import { Extension } from '@tiptap/core'
import { Fragment, type Node as PmNode, Slice } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { TableMap } from '@tiptap/pm/tables'
import type { EditorView } from '@tiptap/pm/view'
import { leastWidthsOfNew } from '../pageLayout/measure/leastWidths'
import { fittedColumns, ownWidths } from '../pageLayout/model/fitted'

/** The width of the line that holds the caret, in page px. */
function roomAt(view: EditorView): number {
  const { node } = view.domAtPos(view.state.selection.from)
  const element = node instanceof HTMLElement ? node : node.parentElement
  return element?.closest<HTMLElement>('p, h1, h2, h3, h4, h5, h6, td, th')?.offsetWidth ?? 0
}

/** The same table with narrower columns, where they need more than there is. */
export function fitted(table: PmNode, room: number, leastWidths: () => readonly number[]): PmNode {
  const own = ownWidths(table)
  if (!room || own.reduce((sum, width) => sum + width, 0) <= room) return table
  const widths = fittedColumns(own, leastWidths(), room)
  const { map, width: count } = TableMap.get(table)
  const rows: PmNode[] = []
  let slot = 0
  table.forEach((row, rowStart) => {
    const cells: PmNode[] = []
    row.forEach((cell, offset) => {
      slot = map.indexOf(rowStart + 1 + offset, slot)
      const column = slot % count
      const colwidth = cell.attrs.colwidth && widths.slice(column, column + cell.attrs.colspan)
      cells.push(cell.type.create({ ...cell.attrs, colwidth }, cell.content, cell.marks))
    })
    rows.push(row.copy(Fragment.fromArray(cells)))
  })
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
          const content = nodes.map(node =>
            node.type.name === 'table' ? fitted(node, room, () => leastWidthsOfNew(view, node)) : node,
          )
          return new Slice(Fragment.fromArray(content), slice.openStart, slice.openEnd)
        },
      },
    }),
  ],
})
