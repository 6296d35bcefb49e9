// The room that a table has for more columns.
import type { TableRect } from '@tiptap/pm/tables'
import type { EditorView } from '@tiptap/pm/view'
import { leastWidthsOfNew } from '../../pageLayout/measure/leastWidths'
import { fittedColumns } from '../../pageLayout/model/fittedColumns'
import { columnWidths } from './widths'

const sum = (widths: readonly number[]) => widths.reduce((all, width) => all + width, 0)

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

/** The widths that a table may have after it has gained columns. Those without a width are left as they are. */
export function betweenMargins(
  view: EditorView,
  before: TableRect,
  after: TableRect,
  widths: readonly (number | null)[],
): (number | null)[] {
  const sized = widths.filter(width => width !== null)
  if (sized.length < widths.length) return [...widths]
  const total = sum(columnWidths(before).map(Number))
  return withGained(sized, total, widthOfLines(view, before), () => leastWidthsOfNew(view, after.table))
}
