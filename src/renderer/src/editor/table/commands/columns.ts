// Adding columns.
import type { Transaction } from '@tiptap/pm/state'
import { columnIsHeader, rowIsHeader, type TableRect } from '@tiptap/pm/tables'
import type { EditorView } from '@tiptap/pm/view'
import { setAttrs } from '../../schema/attrsStep'
import { cellAt, cellsIn } from './grid'
import { betweenMargins, widthsOnPage } from './room'
import { cellLike } from './rows'
import { gridFrom, LEAST_WIDTH, setColumnWidths } from './widths'

/** An empty column before the one of that number, in the looks and the width of its neighbour `model`. */
export function insertColumn(
  view: EditorView,
  tr: Transaction,
  grid: TableRect,
  line: number,
  model: number,
): void {
  const { map, table, tableStart } = grid
  const { tableCell, tableHeader } = table.type.schema.nodes
  const widths = widthsOnPage(view, grid)
  const across = cellsIn(grid).filter(({ node, col }) => col < line && col + node.attrs.colspan > line)
  const spanned = new Set(across.map(({ pos }) => pos))
  // A header column is not doubled, but a header row goes on.
  const isBesideHeader = columnIsHeader(map, table, model)
  const cells = Array.from({ length: map.height }, (_, row) => {
    const neighbour = tr.doc.nodeAt(cellAt(grid, row, model))!
    const type = rowIsHeader(map, table, row) ? tableHeader : tableCell
    return cellLike(neighbour, isBesideHeader ? type : neighbour.type)
  })
  // The list of widths is cleared, as it would be one short for the wider cell; the last step sets
  // the widths of all columns.
  setAttrs(tr, across, ({ node }) => ({ colspan: node.attrs.colspan + 1, colwidth: null }))
  // From the last row up, since the positions come from the old map: an insertion shifts just what
  // follows it.
  for (let row = map.height - 1; row >= 0; row--) {
    const isSpanned = line > 0 && line < map.width && spanned.has(cellAt(grid, row, line))
    if (!isSpanned) tr.insert(tableStart + map.positionAt(row, line, table), cells[row])
  }
  const after = gridFrom(tr, tableStart)
  // With widths 100 and 200 and the second as model, the list here is 100, 200, 200.
  const next = betweenMargins(view, grid, after, widths.toSpliced(line, 0, widths[model]))
  setColumnWidths(
    tr,
    after,
    next.map(width => width && Math.max(LEAST_WIDTH, width)),
  )
}
