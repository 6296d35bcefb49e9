// The variables of an input range.

import { tr } from '../../i18n'
import { type Calc, Ref, toText } from '../calc'
import { filteredRows } from '../model/lists/filteredRows'
import type { CellRange, CellValue } from '../model/records'
import type { Sheet } from '../model/workbook'
import type { ToolTable } from './table'

/** One variable's cells in the order of the range, values of every kind. */
export type Values = readonly CellValue[]

export interface ColumnData {
  names: string[]
  /** Of each variable, without its label. A value's index is its place in the range; what a filter hides is empty. */
  columns: Values[]
  /** The places that no filter hides. */
  places: number[]
  /** Of each variable, its numbers alone. */
  lines: number[][]
}

export const isNumber = (value: CellValue): value is number => typeof value === 'number'

export const numbersOf = (values: Values): number[] => values.filter(isNumber)

/** Up to the last number: ranges of whole columns go on far past it. */
export const measured = (values: Values): Values => values.slice(0, values.findLastIndex(isNumber) + 1)

/** Whole rows and columns end where the sheet does. What a filter hides belongs to no variable. */
export function readColumns(
  calc: Calc,
  sheet: Sheet,
  range: CellRange,
  labels: boolean,
  by: 'cols' | 'rows' = 'cols',
  hidden: ReadonlySet<number> = filteredRows(sheet, calc),
): ColumnData {
  const grid = calc.read(new Ref(sheet, range))
  const whole: Values[] = by === 'rows' ? grid : grid[0].map((_, c) => grid.map(row => row[c]))
  const word = tr(by === 'rows' ? 'الصف' : 'العمود')
  const names = whole.map((values, i) => (labels ? toText(values[0]) : `${word} ${i + 1}`))
  const first = labels ? 1 : 0
  const columns = whole.map(values => values.slice(first))
  const rowsShown = (from: number, count: number) =>
    Array.from({ length: count }, (_, i) => i).filter(i => !hidden.has(from + i))
  if (by === 'rows') {
    const rows = rowsShown(range.top, grid.length)
    const shown = rows.map(r => columns[r])
    const places = Array.from(columns[0], (_, i) => i)
    return { names: rows.map(r => names[r]), columns: shown, places, lines: shown.map(numbersOf) }
  }
  const places = rowsShown(range.top + first, columns[0].length)
  const isShown = new Set(places)
  const shown = columns.map(values => values.map((value, i) => (isShown.has(i) ? value : null)))
  return { names, columns: shown, places, lines: shown.map(numbersOf) }
}

/** One variable after the other, without the places that a filter hides. */
export const shownValues = ({ columns, places }: ColumnData): Values[] =>
  columns.map(values => places.map(i => values[i]))

/** A row for each shown value, beside it. */
export function besideValues(table: ToolTable, { places }: ColumnData): ToolTable {
  const rows: ToolTable = Array.from({ length: (places[table.length - 1] ?? -1) + 1 }, () => [null])
  table.forEach((row, i) => {
    rows[places[i]] = row
  })
  return rows
}

/** The variables at the places where every one of them holds a number. */
export function completeCases(variables: readonly Values[]): number[][] {
  const isComplete = (_: CellValue, at: number) => variables.every(values => isNumber(values[at]))
  return variables.map(values => values.filter(isComplete) as number[])
}
