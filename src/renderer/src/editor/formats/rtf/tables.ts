// Tables of a Rich Text file: each row tells where its cells end and how they look.
import type { NodeJson } from '../../schema/json'
import type { CellBorders, CellPadding } from '../../schema/tables'
import { hexColor, runsRtl } from '../cssTerms'
import { columnWidths, rowHeight, tableGrid } from '../plain'
import { type RtfTables, TWIPS, twips } from './text'

const SIDES = [
  ['top', 't'],
  ['left', 'l'],
  ['bottom', 'b'],
  ['right', 'r'],
] as const
/** In a row that runs from right to left "left" is where it starts. */
const MIRRORED = { top: 'top', left: 'right', bottom: 'bottom', right: 'left' } as const
const LINES: Record<string, string> = { dashed: '\\brdrdash', dotted: '\\brdrdot', double: '\\brdrdb' }
const PADDING: CellPadding = { t: 3, b: 3, l: 7, r: 7 }

interface Options {
  tables: RtfTables
  /** What the table may take, in px. */
  room: number
  /** In a cell of another one, where a row tells its look after its text. */
  isNested: boolean
}

/** `write` gives the text of a cell with so much room. */
export function tableRtf(
  table: NodeJson,
  { tables, room, isNested }: Options,
  write: (content: readonly NodeJson[], room: number) => string,
): string {
  const { attrs = {}, content = [] } = table
  const { rows } = tableGrid(table)
  const widths = columnWidths(table, room).map(twips)
  const rtl = runsRtl(table)
  const pad: CellPadding = attrs.cellPad ?? PADDING
  // They name real sides, whichever way the row runs.
  const side = { center: '\\trqc', right: '\\trqr' }[String(attrs.tableAlign ?? (rtl && 'right'))] ?? ''
  const start = rtl || side ? 0 : twips(attrs.tableIndent)
  const edgeOf = (column: number) => widths.slice(0, column).reduce((sum, width) => sum + width, start)
  const above = new Map<number, NodeJson>() // merged cells by their column

  return rows
    .map((cells, r) => {
      const definitions = cells.map(({ cell, covered, column, columns, rows }) => {
        if (cell && rows > 1) above.set(column, cell)
        const origin = covered ? above.get(column) : cell
        const edge = `\\cellx${edgeOf(column + columns)}`
        const merge = covered ? '\\clvmrg' : rows > 1 ? '\\clvmgf' : ''
        return `${merge}${origin ? cellRtf(origin, tables, rtl) : ''}${edge}`
      })
      const contents = cells.map(({ cell, column, columns }) => {
        const width = (edgeOf(column + columns) - edgeOf(column)) / TWIPS
        return `${write(cell?.content ?? [], width - pad.l - pad.r)}${isNested ? '\\nestcell' : '\\cell'}\n`
      })
      const row = `\\trowd${paddingRtf(pad)}${rtl ? '\\rtlrow' : '\\ltrrow'}${side}${start ? `\\trleft${start}` : ''}${rowRtf(content[r])}`
      const look = `${row}${definitions.join('')}`
      return isNested
        ? `${contents.join('')}{\\*\\nesttableprops${look}\\nestrow}{\\nonesttables\\par}\n`
        : `${look}\n${contents.join('')}\\row\n`
    })
    .join('')
}

const paddingRtf = ({ t, l, b, r }: CellPadding) =>
  `\\trgaph${twips(l)}${Object.entries({ t, l, b, r })
    .map(([side, px]) => `\\trpadd${side}${twips(px)}\\trpaddf${side}3`)
    .join('')}`

function rowRtf(row: NodeJson): string {
  const { attrs } = row
  const { height, isLeast } = rowHeight(row)
  return [
    height ? `\\trrh${isLeast ? '' : '-'}${twips(height)}` : '',
    attrs?.repeatHeader ? '\\trhdr' : '',
    attrs?.noBreak ? '\\trkeep' : '',
  ].join('')
}

const VERTICAL: Record<string, string> = { middle: '\\clvertalc', bottom: '\\clvertalb' }
const DIRECTIONS: Record<string, string> = { up: '\\cltxbtlr', down: '\\cltxtbrl' }

function cellRtf({ attrs = {} }: NodeJson, tables: RtfTables, rtl: boolean): string {
  const own: CellBorders = attrs.borders ?? {}
  const fill = hexColor(attrs.backgroundColor)
  const lines = SIDES.map(([side, name]) => {
    const {
      s = 'solid',
      w = 0.5,
      c,
    } = attrs.borderless ? { s: 'none' } : (own[rtl ? MIRRORED[side] : side] ?? {})
    if (s === 'none') return `\\clbrdr${name}\\brdrnone`
    const color = hexColor(c)
    return `\\clbrdr${name}${LINES[s] ?? '\\brdrs'}\\brdrw${Math.round(w * 20)}${color ? `\\brdrcf${tables.color(color)}` : ''}`
  })
  return [
    VERTICAL[attrs.verticalAlign] ?? '',
    ...lines,
    fill ? `\\clcbpat${tables.color(fill)}` : '',
    DIRECTIONS[attrs.textDir] ?? '',
  ].join('')
}
