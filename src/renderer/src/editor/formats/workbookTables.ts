// The sheets of a workbook as tables of a document.

import type { Archive } from '../../office/archive'
import {
  type GridCell,
  loadSheets,
  MAX_COLUMNS,
  MAX_ROWS_PER_SHEET,
  type Results,
  type SheetGrid,
} from '../../office/workbookRows'
import { contrast } from '../../themes'
import type { DocumentJson, MarkJson, NodeJson } from '../schema/json'
import { gainsRoom, NARROW } from '../table/model/narrowCells'
import type { ParsedDocument } from './records'

const [BLACK, WHITE] = ['#000000', '#ffffff']
const WIDE_SHEET_COLUMNS = 6
/** A page holds about so many rows of one line, and a table there does not go on over its end. */
const ROWS_PER_TABLE = { portrait: 34, landscape: 22 }
const WIDE_MARGIN = 48 // px

/** Between the margins of an A4 page, in px. */
const ROOM = { portrait: 602, landscape: 1027 }

/** Of columns that have no room side by side; others share the page. */
function fittedWidths({ widths }: SheetGrid, room: number): number[] | undefined {
  const total = widths.reduce((all, width) => all + width, 0)
  return total > room ? widths.map(width => Math.max(1, Math.floor((width * room) / total))) : undefined
}

/** The rows from `first` up to `end`, which is not among them. A merged area is cut where the table ends. */
export function tableNode(grid: SheetGrid, first: number, end: number, room = ROOM.portrait): NodeJson {
  const { rows, columns } = grid
  const widths = fittedWidths(grid, room)
  const reach = new Array<number>(columns).fill(0) // the row up to which an area covers each column
  /** Rows that areas cover whole have no cell of their own, and no area counts them. */
  const content: { cells: { node: NodeJson; end: number }[]; row: number }[] = []
  for (let row = first; row < end; row++) {
    const cells: { node: NodeJson; end: number }[] = []
    for (let column = 0; column < columns; column++) {
      if (reach[column] > row) continue
      const cell = rows[row]?.[column]
      const wanted = cell?.covered ? 1 : (cell?.colspan ?? 1)
      const taken = reach.findIndex((last, at) => at > column && last > row)
      const colspan = Math.min(wanted, (taken < 0 ? columns : taken) - column)
      const last = cell?.covered ? row + 1 : Math.min(row + (cell?.rowspan ?? 1), end)
      reach.fill(last, column, column + colspan)
      const node = cellNode(cell, colspan)
      if (widths) node.attrs = { ...node.attrs, colwidth: widths.slice(column, column + colspan) }
      cells.push({ node, end: last })
    }
    if (cells.length) content.push({ cells, row })
  }
  return {
    type: 'table',
    ...(widths && gainsRoom(columns, room) && { attrs: { cellPad: NARROW } }),
    content: content.map(({ cells, row }) => ({
      type: 'tableRow',
      content: cells.map(cell => {
        const rowspan = content.filter(other => other.row >= row && other.row < cell.end).length
        return rowspan > 1 ? { ...cell.node, attrs: { ...cell.node.attrs, rowspan } } : cell.node
      }),
    })),
  }
}

function cellNode(cell: GridCell | undefined, colspan: number): NodeJson {
  const { text = '', bold, italic, fill, covered } = cell ?? {}
  const marks: MarkJson[] = [...(bold ? [{ type: 'bold' }] : []), ...(italic ? [{ type: 'italic' }] : [])]
  // Colours of text are not read, and black would be lost on a dark ground.
  if (fill && contrast(fill, WHITE) > contrast(fill, BLACK))
    marks.push({ type: 'textStyle', attrs: { color: WHITE } })
  const attrs = { ...(colspan > 1 && { colspan }), ...(fill && !covered && { backgroundColor: fill }) }
  const paragraph: NodeJson = text
    ? { type: 'paragraph', content: [{ type: 'text', text, ...(marks.length && { marks }) }] }
    : { type: 'paragraph' }
  return { type: 'tableCell', ...(Object.keys(attrs).length && { attrs }), content: [paragraph] }
}

/** In place of its table. The only text outside tables and headings. */
export const emptySheet = (text = 'ورقة فارغة'): NodeJson => ({
  type: 'paragraph',
  content: [{ type: 'text', text }],
})

const COMMENTS = /^xl\/(threadedC|c)omments/
const ANCHOR = /<(\w+:)?(oneCell|twoCell|absolute)Anchor\b/

/** Some programs give each sheet a drawing that holds nothing, and the frames of comments lie beside these as VML. */
const draws = (archive: Archive, name: string): boolean =>
  /^xl\/drawings\/[^/]+\.xml$/.test(name) && ANCHOR.test(archive.text(name) ?? '')

export function xlsxDocument(data: Uint8Array, results?: Results): ParsedDocument {
  const { archive, sheets, hiddenSheets } = loadSheets(data, results)
  const isWide = sheets.some(({ grid }) => grid.columns > WIDE_SHEET_COLUMNS)
  const orientation = isWide ? 'landscape' : 'portrait'
  const step = ROWS_PER_TABLE[orientation]
  const content: NodeJson[] = []
  sheets.forEach(({ name, grid }, i) => {
    if (i) content.push({ type: 'pageBreak' })
    if (sheets.length > 1) {
      content.push({
        type: 'heading',
        attrs: { level: 2 },
        ...(name && { content: [{ type: 'text', text: name }] }),
      })
    }
    if (!grid.rows.length || !grid.columns) content.push(emptySheet())
    else {
      for (let row = 0; row < grid.rows.length; row += step) {
        content.push(tableNode(grid, row, Math.min(row + step, grid.rows.length), ROOM[orientation]))
        content.push({ type: 'paragraph', attrs: { spaceAfter: 0 } })
      }
    }
  })
  const warnings: string[] = []
  if (sheets.some(({ grid }) => grid.truncated)) {
    warnings.push(`البيانات بعد ${MAX_ROWS_PER_SHEET} صف أو ${MAX_COLUMNS} عمود`)
  }
  if (hiddenSheets) warnings.push(`أوراق مخفية (${hiddenSheets})`)
  if (archive.names.some(name => draws(archive, name))) warnings.push('الرسوم البيانية والصور')
  if (archive.names.some(name => COMMENTS.test(name))) warnings.push('التعليقات')
  const doc: DocumentJson = { type: 'doc', content: content.length ? content : [{ type: 'paragraph' }] }
  const margins = {
    marginTop: WIDE_MARGIN,
    marginBottom: WIDE_MARGIN,
    marginLeft: WIDE_MARGIN,
    marginRight: WIDE_MARGIN,
  }
  return { content: doc, layout: isWide ? { orientation: 'landscape', ...margins } : {}, warnings }
}
