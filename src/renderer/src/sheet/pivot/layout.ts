// Layout: the lines and columns of a PivotTable's output. GETPIVOTDATA reads them back by their shape.

import { type Language, lang } from '../../i18n'
import type { CellStyle, PivotDef, PivotValueField } from '../model/records'
import { isError, toText } from '../model/values'
import type { Sheet } from '../model/workbook'
import { ALL_COLUMNS, type Band, type Grouping, groupRecords, type Label } from './grouping'
import { edgeStyles } from './pivotStyles'
import { ratio, SHOW_LABELS, type Whole } from './shows'
import type { SourceReader } from './source'
import { type Figure, FN_LABELS } from './summaries'
import type { PivotWords } from './words'

export type PivotCell = string | Figure

export interface PivotResult {
  rows: PivotCell[][]
  styles: (CellStyle | undefined)[][]
  /** What the rows between titles and total are, by which they are found again in another order of the same PivotTable. */
  lines: string[]
}

interface Line {
  kind: 'body' | 'head' | 'subtotal' | 'grand'
  /** A row key that belongs to it. */
  row: number
}

interface Column {
  title: Label
  format: string | undefined
  figureAt(line: Line): Figure
}

const BANDS: Record<Line['kind'], Band> = { body: 'key', head: 'outer', subtotal: 'outer', grand: 'all' }
const BOLD: CellStyle = { b: true }
/** The format of shares, where the user gave none. */
export const PERCENT = '0.00%'
const INDENT = '    '

export function valueName(
  { col, fn, calc }: PivotValueField,
  headers: readonly string[],
  language: Language = lang,
): string {
  const { label, en } = FN_LABELS[calc === undefined ? fn : 'sum']
  return `${language === 'en' ? en : label} ${calc ?? headers[col]}`.trim()
}

/** Errors come after all numbers, and what is empty comes last in both orders, as in a sorted list. */
const placeOf = (figure: Figure, desc = false): number =>
  isError(figure) ? Number.MAX_VALUE : (figure ?? (desc ? -Number.MAX_VALUE : Number.POSITIVE_INFINITY))

const joined = (labels: readonly Label[]): string => labels.map(({ text }) => text).join(' / ')

/** A number or a date stays one, so that formulas find it. */
const cellOf = ({ text, number }: Label): PivotCell => number?.value ?? text

const withFormat = (style: CellStyle | undefined, { number }: Label): CellStyle | undefined =>
  number?.fmt ? { ...style, fmt: number.fmt } : style

/** The order that a PivotTable has by what one of the columns of its output shows. None by its inner labels, nor by differences. */
export function orderBy(
  sheet: Sheet,
  { rows, cols, values, layout, at }: PivotDef,
  c: number,
  desc: boolean,
): PivotDef['sort'] {
  if (c === at.c) return { desc }
  const labels = layout === 'compact' ? 1 : Math.max(1, rows.length)
  const index = c - at.c - labels
  const by = index % values.length
  const { order } = index < 0 ? {} : SHOW_LABELS[values[by].show ?? 'none']
  if (!order) return undefined
  const sort = { desc: desc === (order === 'same'), by }
  return cols.length ? { ...sort, under: toText(sheet.cell(at.r, c)?.v ?? null) } : sort
}

/** Knows its size before any cell is worked out. */
export class PivotLayout {
  readonly height: number
  readonly width: number
  readonly #def: PivotDef
  readonly #headers: readonly string[]
  readonly #words: PivotWords
  readonly #grouping: Grouping
  readonly #isCompact: boolean
  /** Whether each outer label has a line of its own, above or under its rows. */
  readonly #hasOuterLines: boolean
  /** The row keys as they are shown. */
  readonly #order: number[]
  readonly #lines: Line[]
  readonly #labelTitles: string[]

  constructor(reader: SourceReader, def: PivotDef) {
    this.#def = def
    this.#headers = reader.source.headers
    this.#words = reader.words
    this.#grouping = groupRecords(reader, def)
    this.#isCompact = def.layout === 'compact' && def.rows.length > 1
    this.#hasOuterLines = this.#isCompact || (!!def.subtotals && def.rows.length > 1)
    this.#order = this.#rowOrder()
    this.#lines = this.#listLines()
    const titles = def.rows.map(col => this.#headers[col])
    this.#labelTitles = this.#isCompact || !titles.length ? [titles.join(' / ')] : titles
    const totals = def.cols.length && def.colGrand !== false ? 1 : 0
    this.height = 1 + this.#lines.length
    this.width = this.#labelTitles.length + (this.#grouping.cols.count + totals) * def.values.length
  }

  #rowOrder(): number[] {
    const { rows, measures } = this.#grouping
    const { sort } = this.#def
    const order = Array.from({ length: rows.count }, (_, key) => key)
    const measure = sort?.by === undefined ? undefined : measures[sort.by]
    if (measure) {
      const col = this.#colUnder(sort!)
      const totals = (band: Band) => order.map(key => placeOf(measure(band, key, col), sort!.desc))
      const own = totals('key')
      const outer = this.#hasOuterLines ? totals('outer') : null
      const byOuter = (a: number, b: number) =>
        outer && (outer[a] - outer[b] || rows.outerOf(a) - rows.outerOf(b))
      order.sort((a, b) => byOuter(a, b) || own[a] - own[b])
    }
    return sort?.desc ? order.reverse() : order
  }

  /** The column key with that title; all of them where there is none, or no longer. */
  #colUnder({ by, under }: NonNullable<PivotDef['sort']>): number {
    const { cols } = this.#grouping
    if (under === undefined || !this.#def.cols.length) return ALL_COLUMNS
    for (let col = 0; col < cols.count; col++) {
      if (toText(cellOf(this.#titleOf(col, this.#def.values[by!]))) === under) return col
    }
    return ALL_COLUMNS
  }

  #listLines(): Line[] {
    const { outerOf } = this.#grouping.rows
    const lines: Line[] = []
    this.#order.forEach((row, i, order) => {
      const isApart = (other: number | undefined) => other === undefined || outerOf(other) !== outerOf(row)
      if (this.#isCompact && isApart(order[i - 1])) lines.push({ kind: 'head', row })
      lines.push({ kind: 'body', row })
      if (this.#hasOuterLines && !this.#isCompact && isApart(order[i + 1]))
        lines.push({ kind: 'subtotal', row })
    })
    if (this.#def.rows.length && this.#def.rowGrand !== false) lines.push({ kind: 'grand', row: 0 })
    return lines
  }

  #labelsOf({ kind, row }: Line): Label[] {
    if (kind === 'grand') return [{ text: this.#words.grandTotal }]
    if (!this.#def.rows.length) return [{ text: this.#words.total }]
    const labels = this.#grouping.rows.labelsOf(row)
    if (kind === 'subtotal') return [{ text: `${labels[0].text} ${this.#words.total}` }]
    const shown = labels.map(label => (label.text ? label : { text: this.#words.blank }))
    if (kind === 'head') return [shown[0]]
    return this.#isCompact ? [{ text: INDENT + joined(shown.slice(1)) }] : shown
  }

  #titleOf(col: number, value: PivotValueField): Label {
    const name = valueName(value, this.#headers, this.#def.lang)
    if (!this.#def.cols.length) return { text: name }
    const isSingle = this.#def.values.length === 1
    if (col === ALL_COLUMNS)
      return { text: isSingle ? this.#words.grandTotal : `${this.#words.total} - ${name}` }
    const labels = this.#grouping.cols.labelsOf(col)
    if (isSingle && labels.length === 1) return labels[0]
    return { text: isSingle ? joined(labels) : `${joined(labels)} - ${name}` }
  }

  /** `index` counts from the first column after the labels. */
  #column(index: number): Column {
    const { values } = this.#def
    const key = Math.floor(index / values.length)
    const col = key < this.#grouping.cols.count ? key : ALL_COLUMNS
    const value = values[index % values.length]
    const measure = this.#grouping.measures[index % values.length]
    const { isPercent, shareOf, down } = SHOW_LABELS[value.show ?? 'none']
    const isBody = (line: Line) => line.kind === 'body' && col !== ALL_COLUMNS

    const byRow: Figure[] = []
    if (down && col !== ALL_COLUMNS) {
      const figures = down(this.#order.map(row => measure('key', row, col)))
      for (const [i, row] of this.#order.entries()) byRow[row] = figures[i]
    }
    const wholeOf = (whole: Whole, row: number) =>
      measure(whole === 'row' ? 'key' : 'all', row, whole === 'col' ? col : ALL_COLUMNS)
    const figureAt = (line: Line): Figure => {
      if (down) return isBody(line) ? byRow[line.row] : null
      const figure = measure(BANDS[line.kind], line.row, col)
      if (!shareOf || typeof figure !== 'number') return figure
      return shareOf === 'row' && !isBody(line) ? 1 : ratio(figure, wholeOf(shareOf, line.row))
    }
    return {
      title: this.#titleOf(col, value),
      format: value.fmt ?? (isPercent ? PERCENT : undefined),
      figureAt,
    }
  }

  /** The output, or only so much of its corner. */
  cells(height = this.height, width = this.width): PivotResult {
    const titles = this.#labelTitles
    const length = Math.min(width, this.width) - titles.length
    const columns = Array.from({ length }, (_, i) => this.#column(i))
    const { header, grand } = edgeStyles(this.#def.look)
    const stylesOf = (style?: CellStyle) => [
      ...titles.map(() => style),
      ...columns.map(({ format }) => (format ? { ...style, fmt: format } : style)),
    ]
    const styles = {
      body: stylesOf(),
      head: stylesOf(BOLD),
      subtotal: stylesOf(BOLD),
      grand: stylesOf(grand),
    }
    const first: Label[] = [...titles.map(text => ({ text })), ...columns.map(({ title }) => title)]
    const { outerOf } = this.#grouping.rows
    const result: PivotResult = {
      lines: this.#lines.flatMap(({ kind, row }) =>
        kind === 'grand' ? [] : kind === 'body' ? String(row) : `${kind} ${outerOf(row)}`,
      ),
      rows: [first.map(cellOf)],
      styles: [first.map(label => withFormat(header, label))],
    }
    for (const line of this.#lines.slice(0, height - 1)) {
      const labels = this.#labelsOf(line)
      const own = styles[line.kind]
      result.rows.push([
        ...titles.map((_, i) => (labels[i] ? cellOf(labels[i]) : null)),
        ...columns.map(column => column.figureAt(line)),
      ])
      const hasFormat = labels.some(({ number }) => number?.fmt)
      result.styles.push(
        hasFormat ? own.map((style, i) => (labels[i] ? withFormat(style, labels[i]) : style)) : own,
      )
    }
    return result
  }
}
