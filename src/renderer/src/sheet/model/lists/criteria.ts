// Criteria: conditions typed on a sheet, and the test that a range of them makes for the rows of a list.

import type { Evaluator } from '../evaluator'
import { textPattern } from '../pattern'
import type { CellRange, CellValue } from '../records'
import { readTyped } from '../text/entry'
import { storedOrderOf } from '../text/storedOrder'
import type { DateOrder } from '../text/typedDates'
import { compareNear, isError, toText } from '../values'
import type { Sheet } from '../workbook'

export interface Block {
  sheet: Sheet
  range: CellRange
}

const ORDER: Readonly<Record<string, (order: number) => boolean>> = {
  '>': order => order > 0,
  '<': order => order < 0,
  '>=': order => order >= 0,
  '<=': order => order <= 0,
}

/** A condition such as ">100", "<>" or "Ab*", read once for many values. */
export function criterionTest(criterion: string, dates?: DateOrder): (value: CellValue) => boolean {
  const text = criterion.trim()
  if (!text) return () => true
  const operator = /^(?:<>|>=|<=|=|>|<)/.exec(text)?.[0] ?? ''
  const operand = text.slice(operator.length)
  const number = numberIn(operand, dates)
  const isEmpty = (value: CellValue) => value === null || value === undefined || value === ''
  const order = ORDER[operator]
  if (order) {
    return value => {
      if (isEmpty(value) || (number !== null && typeof value !== 'number')) return false
      return order(compareNear(value, number ?? operand))
    }
  }
  if (operator && !operand) return value => isEmpty(value) === (operator === '=')
  const matches = textPattern(operand, operator ? 'whole' : 'start')
  return value => {
    const equal =
      number !== null && typeof value === 'number' ? !compareNear(value, number) : matches(valueText(value))
    return equal === (operator !== '<>')
  }
}

/** Also dates, percentages and amounts, which a cell would hold as numbers. */
function numberIn(text: string, order?: DateOrder): number | null {
  const value = readTyped(text, { order })?.value
  return typeof value === 'number' ? value : null
}

function valueText(value: CellValue): string {
  return isError(value) ? (value as { message: string }).message : toText(value)
}

/** A test of the list's rows by number; criteria rows are joined by OR, the conditions in a row by AND. */
export function criteriaTest(calc: Evaluator, list: Block, criteria: Block): (row: number) => boolean {
  const textAt = ({ sheet }: Block, r: number, c: number) => valueText(calc.value(sheet, r, c))
  const titleAt = (block: Block, c: number) => textAt(block, block.range.top, c).trim().toLowerCase()
  const columns = new Map<string, number>()
  for (let c = list.range.left; c <= list.range.right; c++) columns.set(titleAt(list, c), c)

  const dates = storedOrderOf(criteria.sheet)
  const rows: { column: number; test: (value: CellValue) => boolean }[][] = []
  for (let r = criteria.range.top + 1; r <= criteria.range.bottom; r++) {
    const conditions: (typeof rows)[number] = []
    for (let c = criteria.range.left; c <= criteria.range.right; c++) {
      const column = columns.get(titleAt(criteria, c))
      const text = textAt(criteria, r, c)
      if (column !== undefined && text.trim()) conditions.push({ column, test: criterionTest(text, dates) })
    }
    rows.push(conditions)
  }
  if (rows.every(conditions => !conditions.length)) return () => true
  return row =>
    rows.some(conditions => conditions.every(({ column, test }) => test(calc.value(list.sheet, row, column))))
}
