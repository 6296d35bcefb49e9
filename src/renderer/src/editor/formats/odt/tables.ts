// Tables of an OpenDocument text: their widths, rows and merged cells, and the look of each cell.
import type { NodeJson } from '../../schema/json'
import type { CellBorders, CellPadding } from '../../schema/tables'
import { hexColor, runsRtl } from '../cssTerms'
import { columnWidths, rowHeight, tableGrid } from '../plain'
import { joined, type OdtStyles, pt } from './styles'

const CELL_SIDES = ['top', 'bottom', 'left', 'right'] as const
/** In a table that runs from right to left LibreOffice draws "left" where a row starts. */
const MIRRORED = { top: 'top', bottom: 'bottom', left: 'right', right: 'left' } as const
/**
 * In px, for a table without a `cellPad` of its own: a column of 100 px leaves 100 - 7 - 7 = 86
 * for text.
 */
const PADDING: CellPadding = { t: 3, b: 3, l: 7, r: 7 }

/** `write` gives a cell's blocks; `width` is the room for the table and `room` that in the cell, in px. */
export function tableXml(
  table: NodeJson,
  { styles, width, page }: { styles: OdtStyles; width: number; page: { properties: string; own: string } },
  write: (cell: NodeJson, room: number) => string,
): string {
  const { attrs = {}, content = [] } = table
  const { columns, rows } = tableGrid(table)
  const widths = columnWidths(table, width)
  const total = sum(widths)
  const rtl = runsRtl(table)
  const padding: CellPadding = attrs.cellPad ?? PADDING

  const lines = rows.map((cells, r) => {
    const places = cells.map(({ cell, covered, column, columns, rows }) => {
      if (covered) return '<table:covered-table-cell/>'
      const style = styles.name('table-cell', cellLook(cell, padding, rtl))
      const spans =
        (columns > 1 ? ` table:number-columns-spanned="${columns}"` : '') +
        (rows > 1 ? ` table:number-rows-spanned="${rows}"` : '')
      // The room for text is the width of the spanned columns less the side padding: over columns
      // of 100 and 150 px with the default padding, 250 - 14 = 236. A cell for which `write` gives
      // nothing still gets an empty paragraph.
      return (
        `<table:table-cell table:style-name="${style}" office:value-type="string"${spans}>` +
        `${(cell && write(cell, sum(widths.slice(column, column + columns)) - padding.l - padding.r)) || '<text:p/>'}</table:table-cell>${'<table:covered-table-cell/>'.repeat(columns - 1)}`
      )
    })
    return `<table:table-row table:style-name="${styles.name('table-row', rowLook(content[r]))}">${places.join('')}</table:table-row>`
  })
  // The number of header rows at the top: flags of yes, yes, no give 2. It is -1 when every row
  // repeats, hence the `Math.max` further down.
  const heads = content.findIndex(row => !row.attrs?.repeatHeader)
  const indent = Number(attrs.tableIndent) || 0
  const start = rtl ? 'right' : 'left'
  // Without an alignment or indent of its own, a table keeps to the start side only if it falls
  // short by more than one px per column: with 3 columns in 600 px, 590 does and 598 goes to the
  // margins.
  const side = attrs.tableAlign ?? (total < width - columns && !indent ? start : 'margins')
  // With 600 px of room, a table of 400 and an indent of 50, the start gets 37.50pt and the other
  // side the remaining 150 px, 112.50pt.
  const place = indent
    ? `fo:margin-${start}="${pt(indent)}" fo:margin-${rtl ? 'left' : 'right'}="${pt(Math.max(0, width - total - indent))}"`
    : ''
  // The length is asked first because `every` is true of an empty list, which is what a single row
  // leaves after the slice.
  const look = joined([
    `style:width="${pt(total)}" table:align="${side}" style:writing-mode="${rtl ? 'rl-tb' : 'lr-tb'}"`,
    place,
    'fo:margin-top="4.5pt" fo:margin-bottom="4.5pt" table:border-model="collapsing"',
    // Rows can't stay together by twos or threes here, only all of them.
    content.length > 1 && content.slice(0, -1).every(staysWithNext) && 'style:may-break-between-rows="false"',
    page.properties,
  ])
  return [
    `<table:table table:style-name="${styles.name('table', look, '', page.own)}">`,
    ...widths.map(
      one =>
        `<table:table-column table:style-name="${styles.name('table-column', `style:column-width="${pt(one)}"`)}"/>`,
    ),
    // Rows that are all repeated would leave none for the page.
    heads > 0 ? `<table:table-header-rows>${lines.slice(0, heads).join('')}</table:table-header-rows>` : '',
    lines.slice(Math.max(0, heads)).join(''),
    '</table:table>',
  ].join('')
}

const sum = (lengths: readonly number[]) => lengths.reduce((all, one) => all + one, 0)

/**
 * The last block of each cell decides. Its own `keepNext`, even when false, goes before the rule
 * that headings stay, and a cell without blocks lets its row go.
 */
const staysWithNext = (row: NodeJson) =>
  row.content!.every(({ content = [] }) => {
    const { type, attrs } = content.at(-1) ?? {}
    return attrs?.keepNext ?? type === 'heading'
  })

function rowLook(row: NodeJson): string {
  const { height, isLeast } = rowHeight(row)
  const name = isLeast ? 'style:min-row-height' : 'style:row-height'
  return joined([
    height && `${name}="${pt(height)}"`,
    `fo:keep-together="${row.attrs?.noBreak ? 'always' : 'auto'}"`,
  ])
}

/**
 * `OdtStyles` finds a style by its exact text, so the attributes must keep one order for cells of
 * the same look to share a name.
 */
function cellLook(cell: NodeJson | undefined, { t, b, l, r }: CellPadding, rtl: boolean): string {
  const { attrs = {} } = cell ?? {}
  const fill = hexColor(attrs.backgroundColor)
  const own: CellBorders = attrs.borders ?? {}
  const lines = CELL_SIDES.map(side => {
    // A side that says nothing gets a solid black line of 0.5pt, while a missing or borderless
    // cell gets none on all four. From right to left, the left line is taken from the cell's right
    // border.
    const {
      s = 'solid',
      w = 0.5,
      c = '#000000',
    } = cell && !attrs.borderless ? (own[rtl ? MIRRORED[side] : side] ?? {}) : { s: 'none' }
    return `fo:border-${side}="${s === 'none' ? s : `${w}pt ${s} #${hexColor(c) ?? '000000'}`}"`
  })
  // Text that runs upwards needs LibreOffice's extension namespace; the other directions use the
  // standard attribute.
  const direction =
    attrs.textDir === 'up'
      ? 'loext:writing-mode="bt-lr"'
      : `style:writing-mode="${attrs.textDir === 'down' ? 'tb-rl' : rtl ? 'rl-tb' : 'lr-tb'}"`
  return joined([
    ...lines,
    `fo:padding-top="${pt(t)}" fo:padding-bottom="${pt(b)}" fo:padding-left="${pt(rtl ? r : l)}" fo:padding-right="${pt(rtl ? l : r)}"`,
    fill && `fo:background-color="#${fill}"`,
    attrs.verticalAlign && `style:vertical-align="${attrs.verticalAlign}"`,
    direction,
  ])
}
