// Which whole rows or columns are selected. Merged cells along a side of the table, such as a title over all columns, belong to none of them.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { EditorState } from '@tiptap/pm/state'
import { CellSelection, type Rect, TableMap, type TableRect } from '@tiptap/pm/tables'
import { gridOf } from './grid'

export type WholeLines = 'rows' | 'columns'

/**
 * What Select Row and Select Column mark. Merged cells that reach further are none of its cells, and keep their words. Beside such cells,
 * the same others marked by hand are no whole row or column.
 */
export class LineSelection extends CellSelection {
  override readonly ranges = this.ownRanges()

  private ownRanges(): CellSelection['ranges'] {
    const own = new Set<number>()
    this.forEachCell((_cell, pos) => void own.add(pos + 1))
    return this.ranges.filter(({ $from }) => own.has($from.pos))
  }

  override forEachCell(each: (cell: PmNode, pos: number) => void): void {
    const { $anchorCell, $headCell } = this
    const start = $anchorCell.start(-1)
    const map = TableMap.get($anchorCell.node(-1))
    const { bottom, right } = map.rectBetween($anchorCell.pos - start, $headCell.pos - start)
    super.forEachCell((cell, pos) => {
      const own = map.findCell(pos - start)
      if (own.bottom <= bottom && own.right <= right) each(cell, pos)
    })
  }

  override map(...to: Parameters<CellSelection['map']>): ReturnType<CellSelection['map']> {
    const mapped = super.map(...to)
    return mapped instanceof CellSelection ? new LineSelection(mapped.$anchorCell, mapped.$headCell) : mapped
  }
}

export interface SelectedLines {
  lines: WholeLines
  /** So much of each comes before the selected cells: merged ones that reach beyond them. */
  before: number
  /** How many columns the table has, or how many rows where these are columns. */
  length: number
}

const range = (from: number, to: number) => Array.from({ length: to - from }, (_, i) => from + i)

/** Whether merged cells that reach beyond a rectangle are all that it has at a place along its lines, as under a title over all columns. */
function titlesIn({ map: { map, width, height }, ...rect }: TableRect, lines: WholeLines) {
  const isOfRows = lines === 'rows'
  const [from, to, last] = isOfRows ? [rect.top, rect.bottom, height] : [rect.left, rect.right, width]
  return (along: number): boolean => {
    const cellAt = (place: number) => map[isOfRows ? place * width + along : along * width + place]
    return range(from, to).every(
      place =>
        (from > 0 && cellAt(from - 1) === cellAt(place)) || (to < last && cellAt(to) === cellAt(place)),
    )
  }
}

/** Null for a whole table, and for cells. The only cell of a row is one, and so is the only one of a column. */
export function selectedLines(state: EditorState): SelectedLines | null {
  const { selection } = state
  if (!(selection instanceof CellSelection)) return null
  const grid = gridOf(state)!
  const { map, top, left, bottom, right } = grid
  const isWhole = (beside: number[], lines: WholeLines) =>
    !beside.length || (selection instanceof LineSelection && beside.every(titlesIn(grid, lines)))
  const isOfRows = isWhole([...range(0, left), ...range(right, map.width)], 'rows')
  const isOfColumns = isWhole([...range(0, top), ...range(bottom, map.height)], 'columns')
  if (isOfRows === isOfColumns) return null
  if (isOfRows) return right - left > 1 ? { lines: 'rows', before: left, length: map.width } : null
  return bottom - top > 1 ? { lines: 'columns', before: top, length: map.height } : null
}

/** The cells of the rows or columns in which a rectangle lies. One alone would be no line: then the titles beside it, too. */
export function cellsOfLines(grid: TableRect, lines: WholeLines): Rect {
  const { map, top, left, bottom, right } = grid
  const isTitle = titlesIn(grid, lines)
  const all = range(0, lines === 'rows' ? map.width : map.height)
  const alone = all.filter(i => !isTitle(i))
  const own = alone.length > 1 ? alone : all
  const [first, end] = [own[0], own.at(-1)! + 1]
  return lines === 'rows'
    ? { top, bottom, left: first, right: end }
    : { top: first, bottom: end, left, right }
}
