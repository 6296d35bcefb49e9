// The room that a table has for more columns.
import type { Transaction } from '@tiptap/pm/state'
import type { TableRect } from '@tiptap/pm/tables'
import type { EditorView } from '@tiptap/pm/view'
import { leastWidthsOfNew } from '../../pageLayout/measure/leastWidths'
import { hasShares } from '../../pageLayout/model/fitted'
import { fittedColumns, sum } from '../../pageLayout/model/fittedColumns'
import { columnWidths } from './widths'

/** A table grows to the end of its lines. Where it would pass it, or is longer already, all its columns make room. */
export function withGained(
  widths: readonly number[],
  before: number,
  room: number,
  leastWidths: () => readonly number[],
): number[] {
  const most = Math.max(room, before)
  return sum(widths) > most ? fittedColumns(widths, leastWidths(), most) : [...widths]
}

function widthOfLines(view: EditorView, { tableStart }: TableRect): number {
  const element = view.nodeDOM(tableStart - 1)
  return element instanceof HTMLElement ? element.offsetWidth : 0
}

/** What its line leaves a table, which may be pushed in; 0 before the text is on a page. */
function roomOf(view: EditorView, grid: TableRect): number {
  return Math.max(0, widthOfLines(view, grid) - (Number(grid.table.attrs.tableIndent) || 0))
}

/** In px of the page, null for a column without a width of its own. */
export function widthsOnPage(view: EditorView, grid: TableRect): (number | null)[] {
  const own = columnWidths(grid)
  const room = hasShares(grid.table) ? roomOf(view, grid) : 0
  const total = sum(own.map(Number))
  return room ? own.map(width => (Number(width) * room) / total) : own
}

const ROUNDING = 1 // px

/**
 * Widths were given to all columns, which make the table so many px longer than it is drawn. It fills its line from now on
 * if it ends there, and else keeps them.
 */
export function settleFit(view: EditorView, tr: Transaction, grid: TableRect, by: number): void {
  const element = view.nodeDOM(grid.tableStart - 1)
  const table = element instanceof HTMLElement && element.querySelector('table')
  const room = roomOf(view, grid)
  if (!table || !room) return
  const fit = Math.abs(table.offsetWidth + by - room) <= ROUNDING ? 'window' : null
  if (fit !== grid.table.attrs.fit) tr.setNodeAttribute(grid.tableStart - 1, 'fit', fit)
}

/** The widths that a table may have after it has gained columns. Those without a width are left as they are. */
export function betweenMargins(
  view: EditorView,
  before: TableRect,
  after: TableRect,
  widths: readonly (number | null)[],
): (number | null)[] {
  const sized = widths.filter(width => width !== null)
  if (sized.length < widths.length) return [...widths]
  const total = sum(widthsOnPage(view, before).map(Number))
  return withGained(sized, total, widthOfLines(view, before), () => leastWidthsOfNew(view, after.table))
}
