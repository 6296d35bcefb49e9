// How a table looks that goes on in the next column: as only blocks can be taken back up, each of its rows is one.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { ColumnRows } from './flow'

export const ROWS_APART = 'pw-rows-apart'

/** That the style sheet knows in such a table. */
export const MOST_TABLE_COLUMNS = 16

const sumOf = (widths: readonly number[]) => widths.reduce((sum, width) => sum + width, 0)

const styleOf = (cells: readonly number[]) =>
  cells.map((width, i) => `--cell-width-${i + 1}: ${width}px`).join('; ')

/** Of the element around such a table. */
export const styleOfTable = (width: number, columns: readonly number[]) =>
  `--rows-width: ${width}px; ${styleOf(columns)}`

/** The styles of the table, which stands at 0, and of its rows with merged cells. */
export function stylesOfRows(table: PmNode, { width, columns }: ColumnRows): Map<number, string> {
  const styles = new Map([[0, styleOfTable(width, columns)]])
  table.forEach((row, offset) => {
    if (row.childCount === columns.length) return
    let column = 0
    const cells = row.children.map(({ attrs }) => {
      const start = column
      column += attrs.colspan
      return sumOf(columns.slice(start, column))
    })
    styles.set(1 + offset, styleOf(cells))
  })
  return styles
}
