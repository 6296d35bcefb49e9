// How a table looks that goes on in the next column: as only blocks can be taken back up, each of its rows is one.
// With cells merged downwards, the rows between two such places are drawn together.
import type { Node as PmNode } from '@tiptap/pm/model'
import { TableMap } from '@tiptap/pm/tables'
import type { ColumnRows } from './cut'

export const ROWS_APART = 'pw-rows-apart'
/** Besides that one. */
export const ROWS_TOGETHER = 'pw-rows-together'

/** Of such a row in any but the first column, which begins as far to the side as its style says. */
export const ROW_LED = 'pw-led'

/** Of a row that merged cells hold to others, where a page ends inside them: it is as high as its style says. */
export const HELD_ROW = 'pw-held-row'

/** Of a table whose rows stand further to one side on the next page, where margins face each other. */
export const LEANING_ROWS = 'pw-leaning'

/** That the style sheet knows in such a table. */
export const MOST_TABLE_COLUMNS = 16

const styleOf = (cells: readonly string[]) =>
  cells.map((width, i) => `--cell-width-${i + 1}: ${width}`).join('; ')

/** Of the element around such a table. */
export function styleOfTable(width: number, columns: readonly number[]): string {
  const widths = columns.map(column => `${column}px`)
  const own = widths.map((column, i) => `--column-${i + 1}: ${column}`)
  return [`--rows-width: ${width}px`, ...own, styleOf(widths)].join('; ')
}

export const classOfTable = ({ isTogether }: ColumnRows) =>
  isTogether ? `${ROWS_APART} ${ROWS_TOGETHER}` : ROWS_APART

/** The styles of the table, which stands at 0, and of its rows with merged cells. */
export function stylesOfRows(table: PmNode, { width, columns }: ColumnRows): Map<number, string> {
  const styles = new Map([[0, styleOfTable(width, columns)]])
  const { map, width: count } = TableMap.get(table)
  table.forEach((row, offset, r) => {
    if (row.childCount === columns.length) return
    const first = r * count
    const cells: string[] = []
    for (const [column, cell] of map.slice(first, first + count).entries()) {
      if (r && cell === map[first - count + column]) continue // from above
      const width = `var(--column-${column + 1})`
      if (column && cell === map[first + column - 1]) cells.push(`${cells.pop()} + ${width}`)
      else cells.push(width)
    }
    // They follow a column's line while that is dragged.
    styles.set(1 + offset, styleOf(cells.map(width => `calc(${width})`)))
  })
  return styles
}
