// Roles: what each row and column of a chart's range is, as its dialog shows and changes them.

import { chartKind } from '../../drawing/charts'
import { colName } from '../model/address'
import { startsOf } from '../model/chartLines'
import type { Evaluator } from '../model/evaluator'
import type { ChartDef } from '../model/records'
import { shownText } from '../model/text/cellText'
import type { Sheet, Workbook } from '../model/workbook'
import { type Lines, partsOf, rangeOf } from './cells'
import { guessChart } from './guess'

export type ColumnRole = 'labels' | 'values' | 'leftOut'

export interface ChartColumn {
  index: number
  /** Its letters, and its heading if it has one. */
  name: string
  role: ColumnRole
}

export class ChartRoles {
  private constructor(
    private readonly range: NonNullable<ReturnType<typeof rangeOf>>,
    private readonly lines: Lines,
    /** Rows that a new chart would leave out. */
    private readonly totals: readonly number[],
    private readonly calc: Evaluator,
    private readonly here: Sheet,
    /** The columns in which the rows of a plan begin, and whether they are drawn. */
    private readonly starts: { cols: readonly number[]; areDrawn: boolean },
  ) {}

  /** Null where there is no range to take apart. */
  static of(book: Workbook, calc: Evaluator, here: Sheet, def: ChartDef): ChartRoles | null {
    const range = def.series ? null : rangeOf(book, calc, here, def)
    if (!range) return null
    const guessed = rangeOf(book, calc, here, { ...def, ...guessChart(book, calc, here, def.range) })!
    const outRows = ({ grid, split }: typeof range) =>
      grid.rows.filter(r => !split.rows.includes(r) && !split.headings.includes(r))
    const { grid, split } = range
    const { headings, labels, cols } = split
    const outCols = grid.cols.filter(c => !cols.includes(c) && !labels.includes(c))
    return new ChartRoles(
      range,
      { headings, labels, outRows: outRows(range), outCols },
      outRows(guessed),
      calc,
      here,
      { cols: startsOf(grid, def.parts), areDrawn: !!chartKind(def.type).needs.starts && !def.byRow },
    )
  }

  get columns(): ChartColumn[] {
    const { sheet, grid } = this.range
    const { headings, labels, outCols } = this.lines
    return grid.cols.map(index => {
      const heading = headings.map(r => shownText(sheet, this.calc, r, index)).filter(Boolean)
      return {
        index,
        name: [colName(index), ...heading].join(' '),
        role: labels.includes(index) ? 'labels' : outCols.includes(index) ? 'leftOut' : 'values',
      }
    })
  }

  get hasHeadings(): boolean {
    return this.lines.headings.length > 0
  }

  /** Whether rows of totals are left out; undefined where there are none. */
  get leavesTotals(): boolean | undefined {
    return this.lines.outRows.length > 0 || (this.totals.length ? false : undefined)
  }

  withColumn(index: number, role: ColumnRole): Partial<ChartDef> {
    const set = (lines: readonly number[], isOne: boolean) =>
      this.range.grid.cols.filter(c => (c === index ? isOne : lines.includes(c)))
    const { labels, outCols } = this.lines
    return this.with({ labels: set(labels, role === 'labels'), outCols: set(outCols, role === 'leftOut') })
  }

  withHeadings(on: boolean): Partial<ChartDef> {
    return this.with({ headings: on ? this.range.grid.rows.slice(0, 1) : [] })
  }

  withoutTotals(on: boolean): Partial<ChartDef> {
    return this.with({ outRows: on ? this.totals : [] })
  }

  private with(lines: Partial<Lines>): Partial<ChartDef> {
    const { grid, sheet } = this.range
    const next = { ...this.lines, ...lines }
    const { cols, areDrawn } = this.starts
    // Other kinds leave them out, also when another column has changed its role.
    const starts = cols.filter(c => !next.labels.includes(c) && next.outCols.includes(c) !== areDrawn)
    const outCols = grid.cols.filter(c => next.outCols.includes(c) || starts.includes(c))
    return { parts: partsOf(grid, { ...next, outCols, starts }, sheet, this.here) }
  }
}
