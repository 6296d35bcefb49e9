// Formulas of a table: one function over the cells in one direction, and how its result is written.
import { highest, lowest } from '../../../../../common/longLists'
import { roundTo } from '../../../../../common/rounding'
import { leadingNumber } from './values'

type Direction = 'ABOVE' | 'BELOW' | 'LEFT' | 'RIGHT'

type Compute = (numbers: readonly number[]) => number

const sum: Compute = numbers => numbers.reduce((total, number) => total + number, 0)

/** Each is asked only about one number or more. */
const FUNCTIONS: Record<string, Compute> = {
  SUM: sum,
  AVERAGE: numbers => sum(numbers) / numbers.length,
  COUNT: numbers => numbers.length,
  MAX: highest,
  MIN: lowest,
  PRODUCT: numbers => numbers.reduce((product, number) => product * number),
}

const FORMULA = /^=\s*([A-Z]+)\s*\(\s*(ABOVE|BELOW|LEFT|RIGHT)\s*\)\s*$/

/** What a cell keeps of its formula, as "=SUM(ABOVE)|0.00|12.50", or "=SUM(ABOVE)||120|116" where somebody wrote 120 over it. */
export interface CellFormula {
  formula: string
  format: string
  /** As it was written. */
  result: string
  /** What the cells came to when another result was found in a file: that stays until they come to something else. */
  counted?: string
}

export function cellFormula(stored: unknown): CellFormula {
  const [formula = '', format = '', result = '', counted] = String(stored ?? '').split('|')
  return { formula, format, result, counted }
}

export const storedFormula = ({ formula, format, result, counted }: CellFormula): string =>
  [formula, format, result, ...(counted === undefined ? [] : [counted])].join('|')

/** What a cell's formula comes to by now, where that isn't what it came to before. */
export function newResult(
  stored: unknown,
  workOut: (formula: CellFormula) => string | null,
): { before: string; result: string; formula: string } | null {
  const kept = cellFormula(stored)
  const { formula, format, result: before, counted = before } = kept
  const result = workOut(kept)
  if (result === null || result === counted) return null
  return { before, result, formula: storedFormula({ formula, format, result }) }
}

/** Where a result stands in a text as a number of its own; -1 where it doesn't. */
export function placeOfResult(text: string, result: string): number {
  const at = result ? text.indexOf(result) : -1
  const around = `${text[at - 1] ?? ''}${text[at + result.length] ?? ''}`
  return at >= 0 && !/\d|[٠-٩]/.test(around) ? at : -1
}

export interface CellPlace {
  row: number
  column: number
  rows: number
  columns: number
}

/** The cells from one to the table's edge, nearest first. Left and right are those on screen. */
export function cellsToward<Cell extends CellPlace>(
  cells: readonly Cell[],
  { row, column, rows, columns }: CellPlace,
  direction: Direction,
  isRtl: boolean,
): Cell[] {
  const isUpright = direction === 'ABOVE' || direction === 'BELOW'
  const isBefore = direction === 'ABOVE' || direction === (isRtl ? 'RIGHT' : 'LEFT')
  const line = cells.filter(cell => {
    const isInLine = isUpright
      ? cell.column <= column && column < cell.column + cell.columns
      : cell.row <= row && row < cell.row + cell.rows
    const [start, end, from, to] = isUpright
      ? [cell.row, cell.row + cell.rows, row, row + rows]
      : [cell.column, cell.column + cell.columns, column, column + columns]
    return isInLine && (isBefore ? end <= from : start >= to)
  })
  return isBefore ? line.reverse() : line
}

/** Null for an unknown formula. */
export function workedOut<Cell extends CellPlace>(
  { formula: text, format }: Pick<CellFormula, 'formula' | 'format'>,
  cells: readonly Cell[],
  own: CellPlace,
  { isRtl, textOf }: { isRtl: () => boolean; textOf: (cell: Cell) => string },
): string | null {
  const formula = readFormula(text)
  if (!formula) return null
  const { direction, compute } = formula
  const isUpright = direction === 'ABOVE' || direction === 'BELOW'
  const texts = cellsToward(cells, own, direction, !isUpright && isRtl()).map(textOf)
  const numbers = texts.flatMap(one => leadingNumber(one) ?? [])
  return inDigitsOf(texts, formatResult(compute(numbers), format))
}

export function readFormula(text: string): { name: string; compute: Compute; direction: Direction } | null {
  const [, name, direction] = FORMULA.exec(text.toUpperCase()) ?? []
  if (!Object.hasOwn(FUNCTIONS, name)) return null
  return {
    name,
    compute: numbers => (numbers.length ? FUNCTIONS[name](numbers) : 0),
    direction: direction as Direction,
  }
}

const GENERAL_DECIMALS = 6

const ARABIC_SIGNS: Readonly<Record<string, string>> = { '.': '٫', ',': '٬' }

/** A result in the digits of what it was worked out from. */
function inDigitsOf(texts: readonly string[], result: string): string {
  const isArabic = texts.some(text => /[٠-٩]/.test(text)) && !texts.some(text => /[0-9]/.test(text))
  if (!isArabic) return result
  return result.replace(/[0-9.,]/g, sign => ARABIC_SIGNS[sign] ?? String.fromCharCode(0x660 + Number(sign)))
}

/** `format` is such as "#,##0.00"; the empty one writes as few decimals as the number needs. */
export function formatResult(value: number, format: string): string {
  if (!format) return String(roundTo(value, GENERAL_DECIMALS) || 0)
  const decimals = format.split('.')[1]?.match(/0/g)?.length ?? 0
  const rounded = roundTo(value, decimals) || 0 // never "-0"
  return rounded.toLocaleString('en-US', {
    minimumFractionDigits: decimals,
    maximumFractionDigits: decimals,
    useGrouping: format.includes(','),
  })
}
