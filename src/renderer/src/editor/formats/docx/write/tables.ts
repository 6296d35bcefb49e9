// Tables of a Word file: their grid, merged cells, and the look of the table's style written out on its cells.
import type { NodeJson } from '../../../schema/json'
import type { CellBorder, CellBorders, CellPadding } from '../../../schema/tables'
import { type CellLook, cellLook, TABLE_LOOKS } from '../../../table/model/tableStyles'
import { hexColor, runsRtl } from '../../cssTerms'
import { type GridCell, givenWidths, rowHeight, tableGrid, withoutSpace } from '../../plain'
import { tableStyleId } from '../names'
import { FROM_LEFT } from '../tableSide'
import { blocksXml, twips } from './blocks'
import type { Scope } from './context'
import { BOLD, fill, type Props, value } from './props'
import { blockRevisionXml } from './revisions'

const SIDES = ['top', 'left', 'bottom', 'right'] as const
/** In a table that runs from right to left Word's "left" is the right side: where a row starts. */
const MIRRORED = { top: 'top', left: 'right', bottom: 'bottom', right: 'left' } as const
const LINES: Record<string, string> = {
  solid: 'single',
  dashed: 'dashed',
  dotted: 'dotted',
  double: 'double',
}
const NO_LINE = 'w:val="none" w:sz="0" w:space="0" w:color="auto"'
const WHOLE_WIDTH = 5000 // fiftieths of a per cent
const LEAST_GAP = 150 // twips
const CELL_SIDES = 210 // twips beside the text of a cell

const sum = (numbers: readonly number[]) => numbers.reduce((all, one) => all + one, 0)

interface Grid {
  rows: readonly GridCell[][]
  widths: readonly number[] // twips, of the columns
  rtl: boolean
  lookOf: (row: number, column: number) => CellLook | null
  gap: number // twips that each row leaves open behind its cells
  grows: boolean // with what its cells hold
}

export function tableBlock(table: NodeJson, scope: Scope): string {
  const { attrs = {}, content = [] } = table
  const { columns, rows } = tableGrid(table)
  const widths = rows[0]?.flatMap(givenWidths) ?? []
  const isSized = widths.length > 0 && widths.every(width => width > 0)
  const line = scope.room === undefined ? scope.page.textTwips : scope.room * 15
  const isFilling = !isSized || attrs.fit === 'window'
  const columnWidths = isFilling
    ? sharesOf(line - twips(attrs.tableIndent), isSized ? widths : new Array<number>(columns).fill(1))
    : widths.map(twips)

  const rtl = runsRtl(table)
  const gap = isFilling || scope.isInner ? 0 : gapOf(attrs, rtl, line - sum(columnWidths))

  const width =
    attrs.fit === 'contents' || gap
      ? '<w:tblW w:w="0" w:type="auto"/>'
      : tableWidth(columnWidths, isFilling && !attrs.tableIndent)
  const { bidiVisual, jc, tblInd, tblLayout, tblCellMar } = tableElements(attrs, rtl)
  const layout = table.seen?.fitted ? FITTED : isSized ? '<w:tblLayout w:type="fixed"/>' : ''
  const grid: Grid = {
    rows,
    widths: columnWidths,
    rtl,
    lookOf: (row, column) => cellLook(attrs, row, column, content.length, columns),
    gap,
    grows: attrs.fit === 'contents',
  }
  const lines = content.map((row, r) => rowXml(row, r, grid, scope)).join('')
  const beginsRtl = lines.split('</w:p>', 1)[0].includes('<w:bidi/>')
  const properties = [
    `<w:tblStyle w:val="${TABLE_LOOKS.some(({ id }) => id === attrs.tableStyle) ? tableStyleId(attrs.tableStyle) : 'TableGrid'}"/>`,
    ...[bidiVisual || (beginsRtl ? FROM_LEFT : ''), width, jc, tblInd, tblLayout || layout, tblCellMar],
    lookXml(table),
  ].join('')
  return [
    `<w:tbl><w:tblPr>${properties}</w:tblPr>`,
    `<w:tblGrid>${[...columnWidths, ...(gap ? [gap] : [])].map(one => `<w:gridCol w:w="${one}"/>`).join('')}</w:tblGrid>`,
    `${lines}</w:tbl>`,
  ].join('')
}

/** Whole twips, together as many as there are. */
export function sharesOf(total: number, shares: readonly number[]): number[] {
  const scale = total / sum(shares)
  let edge = 0
  return shares.map(share => {
    const start = Math.round(edge)
    edge += share * scale
    return Math.round(edge) - start
  })
}

/** `isWhole` for a table that is as long as its line, whatever that is. */
export const tableWidth = (columns: readonly number[], isWhole: boolean): string =>
  isWhole ? `<w:tblW w:w="${WHOLE_WIDTH}" w:type="pct"/>` : `<w:tblW w:w="${sum(columns)}" w:type="dxa"/>`

const FITTED = '<w:tblLayout w:type="autofit"/>'

/** What a table says of its place, its columns and its cells, each as the element that says it; '' for the usual one. */
export const tableElements = (attrs: Record<string, any>, rtl: boolean) => ({
  bidiVisual: rtl ? '<w:bidiVisual/>' : '',
  jc: attrs.tableAlign ? `<w:jc w:val="${tableSide(attrs.tableAlign, rtl)}"/>` : '',
  tblInd: attrs.tableIndent ? `<w:tblInd w:w="${twips(attrs.tableIndent)}" w:type="dxa"/>` : '',
  tblLayout: attrs.fit === 'contents' ? FITTED : '',
  tblCellMar: attrs.cellPad ? `<w:tblCellMar>${marginsXml(attrs.cellPad)}</w:tblCellMar>` : '',
})

/**
 * Word takes the side of a table that runs from right to left from where its rows start, LibreOffice from the paper.
 * Where the rows leave the rest of the line open, both put the cells where they belong.
 */
function gapOf({ fit, tableAlign, tableIndent }: Record<string, any>, rtl: boolean, room: number): number {
  const width = room - twips(tableIndent)
  const isMoved = tableAlign === 'center' || tableAlign === 'left'
  return !rtl || fit === 'contents' || isMoved || width < LEAST_GAP ? 0 : width
}

/** Whether all cells have a single paragraph, which tells its own distances. */
export const hasPlainCells = ({ type, content = [] }: NodeJson): boolean =>
  type === 'tableCell' || type === 'tableHeader'
    ? content.length < 2 && content.every(child => child.type === 'paragraph')
    : content.every(hasPlainCells)

/** Which parts of the table its look dresses; without a look, whether it begins with header cells. */
function lookXml({ attrs = {}, content = [] }: NodeJson): string {
  const { tableStyle, headerRow, totalRow, firstColumn, lastColumn, bandedRows, bandedColumns } = attrs
  const [first] = content
  const hasHeader = Boolean(first?.content?.length && first.content.every(isHeaderCell))
  const flags = {
    firstRow: tableStyle ? headerRow !== false : hasHeader,
    lastRow: totalRow,
    firstColumn,
    lastColumn,
    noHBand: bandedRows === false,
    noVBand: !bandedColumns,
  }
  const attributes = Object.entries(flags).map(([name, isOn]) => ` w:${name}="${Number(Boolean(isOn))}"`)
  return `<w:tblLook${attributes.join('')}/>`
}

const isHeaderCell = ({ type }: NodeJson) => type === 'tableHeader'

/** Word's sides follow the table: "left" is where its rows start. */
const tableSide = (side: unknown, rtl: boolean) =>
  side === 'center' ? side : (side === 'right') === rtl ? 'left' : 'right'

const marginsXml = ({ t, l, b, r }: CellPadding) =>
  Object.entries({ top: t, left: l, bottom: b, right: r })
    .map(([side, px]) => `<w:${side} w:w="${twips(px)}" w:type="dxa"/>`)
    .join('')

/** The cell that reaches down into a place of the row. */
function cellAbove(rows: readonly GridCell[][], row: number, column: number): GridCell | undefined {
  for (let r = row - 1; r >= 0; r--) {
    const found = rows[r].find(
      cell => !cell.covered && cell.column <= column && column < cell.column + cell.columns,
    )
    if (found) return found
  }
  return undefined
}

function rowXml(row: NodeJson, r: number, grid: Grid, scope: Scope): string {
  const revision = row.attrs?.trackBlock ? blockRevisionXml(scope.context, row.attrs.trackBlock) : ''
  const { gap } = grid
  const open = gap ? `<w:gridAfter w:val="1"/><w:wAfter w:w="${gap}" w:type="dxa"/>` : ''
  const properties = open + Object.values(rowElements(row)).join('') + revision

  const cells = grid.rows[r].map(place => {
    const { column } = place
    // A merged cell that is wider than one column has one continuation, not one for each.
    const origin = place.covered ? cellAbove(grid.rows, r, column) : place
    if (place.covered && origin && origin.column !== column) return ''
    const span = origin?.columns ?? 1
    const width = sum(grid.widths.slice(column, column + span))
    const room = grid.grows ? undefined : Math.max(1, (width - CELL_SIDES) / 15)
    return cellXml(
      place,
      origin?.cell,
      { span, width, room, look: grid.lookOf(r, column), rtl: grid.rtl },
      scope,
    )
  })
  return `<w:tr>${properties && `<w:trPr>${properties}</w:trPr>`}${cells.join('')}</w:tr>`
}

/** A row's own settings, each as the element that says it; '' for the usual one. */
export function rowElements(row: NodeJson): Record<string, string> {
  const { attrs = {}, content = [] } = row
  const { height, isLeast } = rowHeight(row)
  const isHead = attrs.repeatHeader || (content.length > 0 && content.every(isHeaderCell))
  return {
    cantSplit: attrs.noBreak ? '<w:cantSplit/>' : '',
    trHeight: height
      ? `<w:trHeight w:val="${twips(height)}" w:hRule="${isLeast ? 'atLeast' : 'exact'}"/>`
      : '',
    tblHeader: isHead ? '<w:tblHeader/>' : '',
  }
}

interface CellForm {
  span: number
  width: number // twips
  room?: number // px, for its text; none where it grows with that
  look: CellLook | null
  rtl: boolean // of the table
}

function cellXml(
  place: GridCell,
  cell: NodeJson | undefined,
  { span, width, room, look, rtl }: CellForm,
  scope: Scope,
): string {
  const { attrs = {}, content = [] } = cell ?? {}
  const merge = place.covered ? '<w:vMerge/>' : place.rows > 1 ? '<w:vMerge w:val="restart"/>' : ''
  const properties = [
    `<w:tcW w:w="${width}" w:type="dxa"/>`,
    span > 1 ? `<w:gridSpan w:val="${span}"/>` : '',
    merge,
    ...Object.values(cellElements(attrs, look, rtl)),
  ].join('')
  const own = look ? lookProps(look) : cell?.type === 'tableHeader' && BOLD
  const inner = { ...scope, isInner: true, room, look: { ...scope.look, ...own } }
  const text = (!place.covered && blocksXml(withoutSpace(content), inner)) || '<w:p/>'
  return `<w:tc><w:tcPr>${properties}</w:tcPr>${text}</w:tc>`
}

/** A cell's own look, each setting as the element that says it; '' for what its table gives it. */
export function cellElements(
  attrs: Record<string, any>,
  look: CellLook | null,
  rtl: boolean, // the table
): Record<string, string> {
  const shade = hexColor(attrs.backgroundColor) ?? hexColor(look?.fill)
  const vertical = { middle: 'center', bottom: 'bottom' }[String(attrs.verticalAlign)] ?? 'top'
  return {
    tcBorders: cellBorders(attrs, look, rtl),
    shd: shade ? `<w:shd ${fill(shade)}/>` : '',
    tcMar: attrs.cellPad ? `<w:tcMar>${marginsXml(attrs.cellPad)}</w:tcMar>` : '',
    textDirection: attrs.textDir
      ? `<w:textDirection w:val="${attrs.textDir === 'down' ? 'tbRl' : 'btLr'}"/>`
      : '',
    vAlign: attrs.verticalAlign ? `<w:vAlign w:val="${vertical}"/>` : '',
  }
}

function lookProps(look: CellLook): Props {
  const color = hexColor(look.color)
  return { ...(look.bold && BOLD), ...(color && { color: value(color) }) }
}

function cellBorders(
  { borderless, borders }: Record<string, any>,
  look: CellLook | null,
  rtl: boolean,
): string {
  const own: CellBorders = borders ?? {}
  const line = hexColor(look?.line)
  const sides = SIDES.map(side => {
    if (borderless) return `<w:${side} ${NO_LINE}/>`
    const border = own[rtl ? MIRRORED[side] : side]
    if (border?.s) return `<w:${side} ${borderLine(border)}/>`
    return line ? `<w:${side} w:val="single" w:sz="4" w:space="0" w:color="${line}"/>` : ''
  }).join('')
  return sides && `<w:tcBorders>${sides}</w:tcBorders>`
}

function borderLine({ s, w, c }: CellBorder): string {
  if (s === 'none') return NO_LINE
  const color = hexColor(c) ?? '000000'
  return `w:val="${LINES[s] ?? 'single'}" w:sz="${Math.round((Number(w) || 1) * 8)}" w:space="0" w:color="${color}"`
}
