// Table looks: the styles of the table gallery, and how one of them dresses a cell.

export interface TableLook {
  id: string
  label: string
  head: string // fills and text colours are empty where the look has none
  headText: string
  band: string
  line: string
}

const look = (id: string, label: string, head: string, headText: string, band: string, line: string) => ({
  id,
  label,
  head,
  headText,
  band,
  line,
})

/** In the gallery's order. `table.css` holds the same colours for the screen. */
export const TABLE_LOOKS: readonly TableLook[] = [
  look('grid', 'شبكة الجدول', '', '', '', '#000000'),
  look('plain', 'جدول عادي', '', '', '#f2f2f2', '#bfbfbf'),
  look('dark', 'داكن', '#262626', '#ffffff', '#e7e6e6', '#7f7f7f'),
  look('blue', 'أزرق', '#4472c4', '#ffffff', '#d9e2f3', '#8eaadb'),
  look('orange', 'برتقالي', '#ed7d31', '#ffffff', '#fbe4d5', '#f4b083'),
  look('gray', 'رمادي', '#a5a5a5', '#ffffff', '#ededed', '#c9c9c9'),
  look('gold', 'ذهبي', '#ffc000', '#000000', '#fff2cc', '#ffd966'),
  look('sky', 'سماوي', '#5b9bd5', '#ffffff', '#deeaf6', '#9cc2e5'),
  look('green', 'أخضر', '#70ad47', '#ffffff', '#e2efd9', '#a8d08d'),
  look('teal', 'أخضر مزرق', '#0f6e6e', '#ffffff', '#dff1f0', '#7fbcbc'),
  look('red', 'أحمر', '#c00000', '#ffffff', '#f8d7d7', '#e59a9a'),
  look('purple', 'بنفسجي', '#7030a0', '#ffffff', '#e6d9f0', '#b58fd1'),
]

export interface CellLook {
  line: string
  fill?: string
  color?: string
  bold?: boolean
}

/** The table's attributes that decide how its look falls on the cells. */
export interface LookOptions {
  tableStyle?: string | null
  headerRow?: boolean
  totalRow?: boolean
  firstColumn?: boolean
  lastColumn?: boolean
  bandedRows?: boolean
  bandedColumns?: boolean
}

/** How the table's look dresses one cell; null without a look. `column` is the grid column where the cell starts. */
export function cellLook(
  table: LookOptions,
  row: number,
  column: number,
  rows: number,
  columns: number,
): CellLook | null {
  const found = TABLE_LOOKS.find(({ id }) => id === table.tableStyle)
  if (!found) return null
  const header = table.headerRow !== false
  const cell: CellLook = { line: found.line }
  if (table.bandedColumns && column % 2 === 0 && found.band) cell.fill = found.band
  if (table.bandedRows !== false && row % 2 === (header ? 1 : 0) && found.band) cell.fill = found.band
  if (header && row === 0) {
    if (found.head) cell.fill = found.head
    if (found.headText) cell.color = found.headText
    cell.bold = true
  }
  const strong =
    (table.totalRow && row === rows - 1) ||
    (table.firstColumn && column === 0) ||
    (table.lastColumn && column === columns - 1)
  if (strong) cell.bold = true
  return cell
}
