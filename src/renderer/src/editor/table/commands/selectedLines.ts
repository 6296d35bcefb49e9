// Which whole rows or columns are selected. Merged cells along a side of the table, such as a title over all columns, belong to none of them.
import type { EditorState } from '@tiptap/pm/state'
import { CellSelection, type Rect, type TableRect } from '@tiptap/pm/tables'
import { gridOf } from './grid'

export type WholeLines = 'rows' | 'columns'

export interface SelectedLines {
  lines: WholeLines
  /** So much of each comes before the selected cells: merged ones that reach beyond them. */
  before: number
  /** How many columns the table has, or how many rows where these are columns. */
  length: number
}

const range = (from: number, to: number) => Array.from({ length: to - from }, (_, i) => from + i)

/** The places across the lines of a rectangle, which are from one to before another, and what stands there. */
function across({ map: { map, width, height }, ...rect }: TableRect, lines: WholeLines) {
  const isOfRows = lines === 'rows'
  const [from, to, last] = isOfRows ? [rect.top, rect.bottom, height] : [rect.left, rect.right, width]
  /** `i` counts along the lines. */
  const cellAt = (i: number, place: number) => map[isOfRows ? place * width + i : i * width + place]
  const reachesBack = (i: number, place: number) => from > 0 && cellAt(i, from - 1) === cellAt(i, place)
  const reachesOn = (i: number, place: number) => to < last && cellAt(i, to) === cellAt(i, place)
  return { from, to, reachesBack, reachesOn }
}

/** Null for a whole table, and for cells. The only cell of a row is one, and so is the only one of a column. */
export function selectedLines(state: EditorState): SelectedLines | null {
  if (!(state.selection instanceof CellSelection)) return null
  const grid = gridOf(state)!
  const { map, top, left, bottom, right } = grid
  const isAll = (lines: WholeLines, others: readonly number[]) => {
    const { from, to, reachesBack, reachesOn } = across(grid, lines)
    return others.every(i => range(from, to).every(place => reachesBack(i, place) || reachesOn(i, place)))
  }
  const isOfRows = isAll('rows', [...range(0, left), ...range(right, map.width)])
  const isOfColumns = isAll('columns', [...range(0, top), ...range(bottom, map.height)])
  if (isOfRows === isOfColumns) return null
  if (isOfRows) return right - left > 1 ? { lines: 'rows', before: left, length: map.width } : null
  return bottom - top > 1 ? { lines: 'columns', before: top, length: map.height } : null
}

/** The cells of the rows or columns in which a rectangle lies. One alone would be no line: then the merged ones beside it, too. */
export function cellsOfLines(grid: TableRect, lines: WholeLines): Rect {
  const { from, to, reachesBack, reachesOn } = across(grid, lines)
  const { map, top, left, bottom, right } = grid
  const all = range(0, lines === 'rows' ? map.width : map.height)
  const alone = all.filter(i => !reachesBack(i, from) && !reachesOn(i, to - 1))
  const own = alone.length > 1 ? alone : all
  const [first, end] = [own[0], own.at(-1)! + 1]
  return lines === 'rows'
    ? { top, bottom, left: first, right: end }
    : { top: first, bottom: end, left, right }
}
