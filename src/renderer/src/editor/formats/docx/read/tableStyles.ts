// Table styles of Word files: what a style gives each cell by its place, so that the cells can have it as their own.

import { attribute, childrenNamed, type XmlElement } from '../../../../office'
import type { CellPadding } from '../../../schema/tables'
import { child, type Element, isTrue, numberOf, shadeOf, valueIn } from './elements'
import { layOver, type ParaProps, type RunProps, readParaProps, readRunProps } from './properties'
import type { Reading } from './reading'

export interface CellStyle {
  para: ParaProps
  run: RunProps
  fill?: string
  vAlign?: string
  /** Elements that name the sides of the cell, later ones over earlier ones. */
  borders: Partial<Record<Side, XmlElement>>
}

export const CELL_SIDES = ['top', 'bottom', 'left', 'right'] as const
export type Side = (typeof CELL_SIDES)[number]

/** A cell among those of its table. */
export interface CellPlace {
  row: number
  rows: number // that the cell reaches over
  column: number
  columns: number
}

/** Which edges of a part of the table a cell stands at. */
type Edges = Record<Side, boolean>

const PART_OF_OLD: Record<string, number> = {
  firstRow: 0x20,
  lastRow: 0x40,
  firstColumn: 0x80,
  lastColumn: 0x100,
  noHBand: 0x200,
  noVBand: 0x400,
}

/** Whether the table shows that part of its style. */
export function hasLook(table: Element, name: string): boolean {
  const look = child(table, 'tblLook')
  const own = attribute(look, name)
  const old = Number.parseInt(attribute(look, 'val') || '0', 16)
  return own ? isTrue(own) : Boolean(old & PART_OF_OLD[name])
}

export class TableStyle {
  /** From the most general style to the table's own. */
  private readonly chain: readonly XmlElement[]
  private readonly looks: (name: string) => boolean
  private readonly bands: { rows: number; columns: number }

  constructor(
    private readonly table: Element,
    private readonly size: { rows: number; columns: number },
    private readonly reading: Reading,
  ) {
    const { styles } = reading
    this.chain = styles.tableChain(valueIn(table, 'tblStyle'))
    this.looks = name => hasLook(table, name)
    const band = (name: string) => Math.max(1, numberOf(valueIn(this.property('tblPr'), name)) ?? 1)
    this.bands = { rows: band('tblStyleRowBandSize'), columns: band('tblStyleColBandSize') }
  }

  private property(name: string): Element {
    return child(this.chain.at(-1), name)
  }

  /** That element of the table's properties, then those of its styles, the nearest first. */
  all(name: string): Element[] {
    return [this.table, ...this.chain.toReversed().map(style => child(style, 'tblPr'))].map(one =>
      child(one, name),
    )
  }

  /** The parts of the table that the cell belongs to, the strongest last. */
  private partsFor({ row, rows, column, columns }: CellPlace): [name: string, edges: Edges][] {
    const { size, looks, bands } = this
    const [lastRow, lastColumn] = [row + rows >= size.rows, column + columns >= size.columns]
    const across = { left: column === 0, right: lastColumn }
    const down = { top: row === 0, bottom: lastRow }
    const isFirstRow = looks('firstRow') && row === 0
    const isLastRow = looks('lastRow') && lastRow && !isFirstRow
    const isFirstColumn = looks('firstColumn') && column === 0
    const isLastColumn = looks('lastColumn') && lastColumn && !isFirstColumn
    const parts: [string, Edges][] = [['wholeTable', { ...across, ...down }]]
    const bandOf = (index: number, length: number) => Math.floor(index / length) % 2
    if (!looks('noVBand') && !isFirstColumn && !isLastColumn) {
      const index = bandOf(column - Number(looks('firstColumn')), bands.columns)
      parts.push([index ? 'band2Vert' : 'band1Vert', { ...down, left: true, right: true }])
    }
    if (!looks('noHBand') && !isFirstRow && !isLastRow) {
      const index = bandOf(row - Number(looks('firstRow')), bands.rows)
      parts.push([index ? 'band2Horz' : 'band1Horz', { ...across, top: true, bottom: true }])
    }
    if (isFirstColumn) parts.push(['firstCol', { ...down, left: true, right: true }])
    if (isLastColumn) parts.push(['lastCol', { ...down, left: true, right: true }])
    const whole = { top: true, bottom: true }
    if (isFirstRow) parts.push(['firstRow', { ...across, ...whole }])
    if (isLastRow) parts.push(['lastRow', { ...across, ...whole }])
    const corner = { left: true, right: true, ...whole }
    if (isFirstRow && isFirstColumn) parts.push(['nwCell', corner])
    if (isFirstRow && isLastColumn) parts.push(['neCell', corner])
    if (isLastRow && isFirstColumn) parts.push(['swCell', corner])
    if (isLastRow && isLastColumn) parts.push(['seCell', corner])
    return parts
  }

  /** The row may have other lines than the table. */
  cell(place: CellPlace, row: XmlElement): CellStyle {
    const look: CellStyle = { para: {}, run: {}, borders: {} }
    const parts = this.partsFor(place)
    const [, outer] = parts[0]
    const lines = (element: Element, edges: Edges) => {
      for (const side of CELL_SIDES) {
        const inner = side === 'top' || side === 'bottom' ? 'insideH' : 'insideV'
        const names = edges[side] ? [side, { left: 'start', right: 'end' }[side as string] ?? ''] : [inner]
        const line = names.map(name => child(element, name)).find(found => found)
        if (line) look.borders[side] = line
      }
    }
    const add = (element: XmlElement, edges: Edges) => {
      layOver(look.para, readParaProps(child(element, 'pPr')))
      layOver(look.run, readRunProps(child(element, 'rPr'), this.reading.theme))
      lines(child(child(element, 'tblPr'), 'tblBorders'), edges)
      const cell = child(element, 'tcPr')
      lines(child(cell, 'tcBorders'), edges)
      const shade = child(cell, 'shd')
      if (shade) look.fill = shadeOf(shade)
      look.vAlign = valueIn(cell, 'vAlign') || look.vAlign
    }
    for (const style of this.chain) {
      add(style, outer)
      const conditional = childrenNamed(style, 'tblStylePr')
      for (const [name, edges] of parts) {
        for (const part of conditional) if (attribute(part, 'type') === name) add(part, edges)
      }
    }
    lines(child(this.table, 'tblBorders'), outer)
    lines(child(child(row, 'tblPrEx'), 'tblBorders'), outer)
    return look
  }
}

/** In px, where no style says anything. */
export const USUAL_PADDING: CellPadding = { t: 0, b: 0, l: 7.7, r: 7.7 }

/** The inner distances that an element gives, and the others as they were. */
export function withMargins(padding: CellPadding, margins: Element): CellPadding {
  const side = (usual: number, ...names: string[]) => {
    const width = numberOf(attribute(names.map(name => child(margins, name)).find(Boolean), 'w'))
    return width === undefined ? usual : Math.round((width / 15) * 10) / 10
  }
  return {
    t: side(padding.t, 'top'),
    b: side(padding.b, 'bottom'),
    l: side(padding.l, 'left', 'start'),
    r: side(padding.r, 'right', 'end'),
  }
}
