// The widths of a table's columns, in page px.
import type { Transaction } from '@tiptap/pm/state'
import type { TableRect } from '@tiptap/pm/tables'
import { setAttrs } from '../../schema/attrsStep'
import { cellsIn, wholeGrid } from './grid'

export const LEAST_WIDTH = 20

/** Null for a column without a width of its own. */
export function columnWidths(grid: TableRect): (number | null)[] {
  const widths: (number | null)[] = Array(grid.map.width).fill(null)
  for (const { node, col } of cellsIn(grid)) {
    node.attrs.colwidth?.forEach((width: number, index: number) => {
      widths[col + index] ??= width || null
    })
    if (!widths.includes(null)) break
  }
  return widths
}

export function setColumnWidths(tr: Transaction, grid: TableRect, widths: readonly (number | null)[]): void {
  setAttrs(tr, cellsIn(grid), ({ node, col }) => {
    const own = widths.slice(col, col + node.attrs.colspan)
    return { colwidth: own.some(Boolean) ? own.map(width => Math.round(width ?? 0)) : null }
  })
}

/** The whole table that starts there, as it is by now. */
export const gridFrom = (tr: Transaction, tableStart: number): TableRect =>
  wholeGrid(tr.doc.nodeAt(tableStart - 1)!, tableStart)

/** Together as wide as before. */
export function inWholePixels(widths: readonly number[]): number[] {
  let edge = 0
  return widths.map(width => {
    const start = Math.round(edge)
    edge += width
    return Math.round(edge) - start
  })
}
