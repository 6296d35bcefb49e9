// Tables of other programs: the widths of their columns, the colours and borders of their cells.
import { highest } from '../../../../common/longLists'
import type { CellBorder } from '../schema'
import { colorOf, fillOf, writeStyle } from './values'

/** Of a page with usual margins, in px, for columns that are shares of it. */
const ROOM = 600
const MOST_COLUMNS = 200

/** "42%" and "108*" are shares; plain numbers are px. */
const widthOf = (element: Element) => {
  const [, digits, unit] = /^([\d.]+)(%|\*|px)?$/.exec(element.getAttribute('width') ?? '') ?? []
  return { value: Number(digits) || 0, isShare: unit === '%' || unit === '*' }
}

/** Each cell with the place where it begins; those that reach down keep theirs free below. */
function* placed(table: HTMLTableElement): Generator<[cell: HTMLTableCellElement, column: number]> {
  const freeFrom: number[] = []
  for (const [r, row] of [...table.rows].entries()) {
    let c = 0
    for (const cell of row.cells) {
      while (freeFrom[c] > r) c++
      const end = Math.min(MOST_COLUMNS, c + cell.colSpan)
      for (let i = c; i < end; i++) freeFrom[i] = r + Math.max(1, cell.rowSpan)
      if (c < MOST_COLUMNS) yield [cell, c]
      c += cell.colSpan
    }
  }
}

const SHEET_LETTERS = (11 * 96) / 72 // px

/** Columns of a sheet suit its letters. Those of a text, of so many px, may be larger. */
export function widenForLetters(body: HTMLElement, size: number): void {
  const scale = size / SHEET_LETTERS
  if (!(scale > 1)) return
  for (const col of body.querySelectorAll('table[data-gridmont-dates] > colgroup > col[width]'))
    col.setAttribute('width', String(Math.round(Number(col.getAttribute('width')) * scale)))
}

export function tableWidths(table: HTMLTableElement): void {
  const cells = [...placed(table)]
  if (cells.some(([cell]) => cell.hasAttribute('colwidth'))) return
  const cols = [...table.querySelectorAll(':scope > col, :scope > colgroup > col')].map(widthOf)
  const widths = cols.some(({ value }) => value) ? cols : []
  if (!widths.length)
    for (const [cell, column] of cells) if (cell.colSpan === 1) widths[column] ??= widthOf(cell)
  const count = Math.max(0, highest(cells.map(([cell, column]) => column + cell.colSpan)))
  const isWhole = Array.from({ length: count }, (_, i) => widths[i]?.value > 0).every(Boolean)
  if (!isWhole || count > MOST_COLUMNS) {
    for (const col of table.querySelectorAll('col[width]')) col.removeAttribute('width') // some would stay slivers
    return
  }
  const total = widths.slice(0, count).reduce((sum, { value }) => sum + value, 0)
  const scale = widths.some(({ isShare }) => isShare) ? ROOM / total : 1
  for (const [cell, column] of cells) {
    const own = widths.slice(column, column + cell.colSpan)
    cell.setAttribute('colwidth', own.map(({ value }) => Math.max(10, Math.round(value * scale))).join(','))
  }
}

const TURNED: Readonly<Record<string, string>> = {
  'vertical-rl': 'down',
  'sideways-rl': 'down',
  'tb-rl': 'down',
  'sideways-lr': 'up',
}

const BORDER_SIDES = ['Top', 'Bottom', 'Left', 'Right'] as const
const POINTS = 0.75 // in a px

export function tableLooks(cell: HTMLElement, around: string | undefined): void {
  const { style } = cell
  const fill = fillOf(style.backgroundColor || cell.getAttribute('bgcolor') || '') ?? around
  const place = cell.getAttribute('valign')?.toLowerCase()
  if (!style.verticalAlign && (place === 'middle' || place === 'bottom')) style.verticalAlign = place
  const turned = TURNED[style.writingMode]
  if (turned) cell.setAttribute('data-dir', turned)
  const borders: Record<string, CellBorder> = {}
  for (const side of BORDER_SIDES) {
    const line = style[`border${side}Style`]
    if (!line || line === 'initial') continue
    const width = Number.parseFloat(style[`border${side}Width`]) || 1
    const inPoints = style[`border${side}Width`].endsWith('pt') ? width : width * POINTS
    const isNone = /none|hidden/.test(line) || !inPoints
    borders[side.toLowerCase()] = isNone
      ? { s: 'none' }
      : { s: line, w: Math.round(inPoints * 100) / 100, c: colorOf(style[`border${side}Color`]) ?? '#000000' }
  }
  const said = Object.values(borders)
  if (said.length === BORDER_SIDES.length && said.every(({ s }) => s === 'none'))
    cell.setAttribute('data-borderless', 'true')
  else if (said.length) cell.setAttribute('data-borders', JSON.stringify(borders))
  if (!fill) return
  style.removeProperty('background') // a shorthand would hide the colour
  writeStyle(cell, `background-color: ${fill}`)
}
