// The variables of an input range.

import { tr } from '../../i18n'
import { type Calc, Ref, toText } from '../calc'
import type { CellRange, CellValue } from '../model/records'
import type { Sheet } from '../model/workbook'

/** One variable's cells in the order of the range, values of every kind. */
export type Values = readonly CellValue[]

export interface ColumnData {
  names: string[]
  /** Of each variable, without its label. A value's index is its place in the range. */
  columns: Values[]
  /** Of each variable, its numbers alone. */
  lines: number[][]
}

export const isNumber = (value: CellValue): value is number => typeof value === 'number'

export const numbersOf = (values: Values): number[] => values.filter(isNumber)

/** Up to the last number: ranges of whole columns go on far past it. */
export const measured = (values: Values): Values => values.slice(0, values.findLastIndex(isNumber) + 1)

/** Whole rows and columns end where the sheet does. */
export function readColumns(
  calc: Calc,
  sheet: Sheet,
  range: CellRange,
  labels: boolean,
  by: 'cols' | 'rows' = 'cols',
): ColumnData {
  const grid = calc.read(new Ref(sheet, range))
  const whole: Values[] = by === 'rows' ? grid : grid[0].map((_, c) => grid.map(row => row[c]))
  const word = tr(by === 'rows' ? 'الصف' : 'العمود')
  const names = whole.map((values, i) => (labels ? toText(values[0]) : `${word} ${i + 1}`))
  const columns = labels ? whole.map(values => values.slice(1)) : whole
  return { names, columns, lines: columns.map(numbersOf) }
}

/** The variables at the places where every one of them holds a number. */
export function completeCases(variables: readonly Values[]): number[][] {
  const isComplete = (_: CellValue, at: number) => variables.every(values => isNumber(values[at]))
  return variables.map(values => values.filter(isComplete) as number[])
}
