// Formats through formulas: a result that comes from dates is shown as they are, and a sum as its amounts.

import { isDateFormat } from 'numfmt'
import { formatOf } from '../model/text/cellText'
import { amountsFormat, elapsedCode, showsDate, showsPercent, showsTime } from '../model/text/formatCodes'
import type { Sheet } from '../model/workbook'
import type { Calc, EvalPosition } from './calc'
import { type FormulaNode, parseFormula } from './formula'
import { ERR, isError, Ref, type Value } from './values'

/** The arguments whose values a function hands on; the last counts for all further ones. */
const PASSED: Readonly<Record<string, readonly number[]>> = {
  AVERAGE: [0, 1],
  CHOOSE: [1, 2],
  FILTER: [0],
  IF: [1, 2],
  IFERROR: [0, 1],
  IFNA: [0, 1],
  IFS: [1],
  INDEX: [0],
  LARGE: [0],
  LOOKUP: [2, 1],
  MAX: [0, 1],
  MAXIFS: [0],
  MEDIAN: [0, 1],
  MIN: [0, 1],
  MINIFS: [0],
  SMALL: [0],
  SORT: [0],
  SWITCH: [2],
  UNIQUE: [0],
  XLOOKUP: [2],
}

/** Cells of a range that are looked at: the first ones may be titles. */
const SAMPLE = 5
/** Rows among which the first amounts are looked for. */
const MOST_EMPTY = 50

/** Functions that give an amount of the same kind as those that they read, and the argument where these stand. */
const OF_AMOUNTS: Readonly<Record<string, readonly number[]>> = {
  AVERAGE: [0],
  AVERAGEIF: [2, 0],
  AVERAGEIFS: [0],
  MAX: [0],
  MEDIAN: [0],
  MIN: [0],
  SUBTOTAL: [1],
  SUM: [0],
  SUMIF: [2, 0],
  SUMIFS: [0],
}

/** The format of a cell as it shows: one that another cell's formula fills has that of its column. */
const formatAt = (calc: Calc, sheet: Sheet, r: number, c: number): string | undefined =>
  formatOf(sheet, sheet.typedCell(r, c)) ?? calc.spilledFormat(sheet, r, c)

/** The format that a formula brings into a cell without one; undefined where it brings none. */
export const resultFormatOf = (calc: Calc, sheet: Sheet, r: number, c: number, formula: string) =>
  dateFormatOf(calc, sheet, r, c, formula) ??
  amountFormatOf(calc, { sheet, row: r, col: c }, formula) ??
  columnFormatOf(calc, sheet, formula, 0)

/** Functions whose amount differs from the one that they read in its sign or its last places at most. */
const ROUNDED: Readonly<Record<string, readonly number[]>> = {
  ABS: [0],
  ROUND: [0],
  ROUNDDOWN: [0],
  ROUNDUP: [0],
}

/** Functions that spread an amount over time, and the argument where it stands. */
const SPREAD: Readonly<Record<string, readonly number[]>> = {
  DB: [0],
  DDB: [0],
  FV: [2, 3],
  IPMT: [3],
  PMT: [2],
  PPMT: [3],
  PV: [2, 3],
  SLN: [0],
  SYD: [0],
  VDB: [0],
}

/** Functions that lead from a date to another one. */
const MOVED = new Set(['EDATE', 'EOMONTH', 'WORKDAY', 'WORKDAY.INTL'])

/** Amounts of money have thousands or a currency. A part or a multiple of one is money, too; one of a measure is another. */
const isMoney = (format?: string) =>
  !!format && !showsPercent(format) && /[#0],[#0]|\[\$|\p{Sc}/u.test(format)

/** The one that all of them share who have any. */
const sharedFormat = (formats: readonly (string | undefined)[]): string | undefined =>
  amountsFormat(formats.filter(format => format !== undefined))

/** Functions that stand for the cells to which they point. */
export const POINTING: ReadonlySet<string> = new Set(['INDIRECT', 'OFFSET'])

function pointedAt(calc: Calc, node: FormulaNode, at: EvalPosition): Value {
  try {
    return calc.evaluate(node, at)
  } catch {
    return ERR.ref
  }
}

/** The format of an amount, whether it is handed on, rounded, or added to others in the same one. */
function amountFormatOf(calc: Calc, at: EvalPosition, formula: string): string | undefined {
  const { sheet } = at
  const ofCell = (ref: Value): string | undefined => {
    const format = ref instanceof Ref && formatAt(calc, ref.sheet, ref.range.top, ref.range.left)
    return format && format !== 'General' && format !== '@' && !isDateFormat(format) ? format : undefined
  }
  const of = (node: FormulaNode): string | undefined => {
    if (node.type === 'CallExpression') {
      const name = String(node.callee?.name).toUpperCase()
      if (name === 'SUMPRODUCT') return moneyFormatOf('*', node.arguments.map(of))
      if (POINTING.has(name)) return ofCell(pointedAt(calc, node, at))
      const passed = (ROUNDED[name] ?? SPREAD[name] ?? PASSED[name])?.map(i => node.arguments[i])
      return sumFormatOf(calc, sheet, node) ?? sharedFormat(passed?.map(each => each && of(each)) ?? [])
    }
    if (node.type === 'ReferenceIdentifier') return ofCell(calc.resolveRun(node.value, sheet))
    if (!/^(?:Unary|Binary)Expression$/.test(node.type)) return undefined
    if (/^[+-]$/.test(node.operator)) return sharedFormat(node.arguments.map(of))
    return /^[*/]$/.test(node.operator) ? moneyFormatOf(node.operator, node.arguments.map(of)) : undefined
  }
  const tree = parseFormula(formula)
  return isError(tree) ? undefined : of(tree as FormulaNode)
}

/** The format of a product or a quotient. Money by money is a rate. */
function moneyFormatOf(operator: string, formats: readonly (string | undefined)[]): string | undefined {
  if (operator === '*') return sharedFormat(formats.filter(isMoney))
  const [amount, by] = formats
  return isMoney(amount) && !isMoney(by) ? amount : undefined
}

/** The formats of the first numbers in a column of some cells. */
function numberFormats(calc: Calc, { sheet, range }: Ref, column: number): Set<string | undefined> {
  const formats = new Set<string | undefined>()
  const [c, last] = [range.left + column, Math.min(range.bottom, range.top + MOST_EMPTY)]
  for (let r = range.top, seen = 0; r <= last && seen < SAMPLE; r++) {
    if (typeof calc.value(sheet, r, c) !== 'number') continue
    formats.add(formatAt(calc, sheet, r, c))
    seen++
  }
  return formats
}

/** Functions that hand on whole columns of their first argument. */
const OF_COLUMNS = new Set(['DROP', 'FILTER', 'IFERROR', 'SORT', 'SORTBY', 'TAKE', 'UNIQUE'])

/** The format of a column of what a formula gives, where it hands on columns of cells; counted from 0. */
export function columnFormatOf(
  calc: Calc,
  sheet: Sheet,
  formula: string,
  column: number,
): string | undefined {
  const of = (node: FormulaNode | undefined, i: number): string | undefined => {
    if (node?.type === 'ReferenceIdentifier') {
      const ref = calc.resolveRun(node.value, sheet)
      if (!(ref instanceof Ref) || ref.range.left + i > ref.range.right) return undefined
      const formats = [...numberFormats(calc, ref, i)]
      return formats.length === 1 ? formats[0] : amountsFormat(formats.map(format => format ?? 'General'))
    }
    if (node?.type !== 'CallExpression') return undefined
    const name = String(node.callee?.name).toUpperCase()
    const chosen = node.arguments[i + 1]?.value
    if (name === 'CHOOSECOLS') return chosen > 0 ? of(node.arguments[0], chosen - 1) : undefined
    return OF_COLUMNS.has(name) ? of(node.arguments[0], i) : undefined
  }
  const tree = parseFormula(formula)
  return isError(tree) ? undefined : of(tree as FormulaNode, column)
}

/** The format that the first amounts of a sum share. */
function sumFormatOf(calc: Calc, sheet: Sheet, sum: FormulaNode): string | undefined {
  const { callee, arguments: args } = sum
  const places = OF_AMOUNTS[String(callee?.name).toUpperCase()] ?? []
  const cells = places.map(i => args[i]).find(Boolean)
  const ref = cells?.type === 'ReferenceIdentifier' && calc.resolveRun(cells.value, sheet)
  if (!(ref instanceof Ref)) return undefined
  const formats = numberFormats(calc, ref, 0)
  // Times add up to hours: 30 of them are 30:00, not 6:00.
  const times = [...formats].flatMap(format => (format && showsTime(format) ? elapsedCode(format) : []))
  if (times.length && times.length === formats.size) return times.find(code => /s/.test(code)) ?? times[0]
  return amountsFormat([...formats].map(format => (format && !isDateFormat(format) ? format : 'General')))
}

/** The date format of the cells that the formula's result comes from; undefined for any other result. */
function dateFormatOf(calc: Calc, sheet: Sheet, r: number, c: number, formula: string): string | undefined {
  const at = { sheet, row: r, col: c }
  const ofCells = (text: string, column?: number) =>
    ofRef(calc.named(text, at) ?? calc.resolveRun(text, sheet), column)
  const ofRef = (ref: Value, column?: number): string | undefined => {
    if (!(ref instanceof Ref)) return undefined
    const { top, left, bottom } = ref.range
    for (let row = top; row <= Math.min(bottom, top + SAMPLE); row++) {
      const format = formatAt(calc, ref.sheet, row, left + (column ?? 0))
      if (format && isDateFormat(format)) return format
    }
    return undefined
  }
  const ofCall = (name: string, args: (FormulaNode | null)[]): string | undefined => {
    const own = formatOf(sheet, { f: `=${name}()` })
    if (own) return (MOVED.has(name) && args[0] && of(args[0])) || own
    const column = args[2]?.value
    if (name === 'VLOOKUP' && args[1]?.type === 'ReferenceIdentifier' && typeof column === 'number')
      return ofCells(args[1].value, column - 1)
    return PASSED[name]?.map(i => args[i] && of(args[i])).find(Boolean) || undefined
  }
  const of = (node: FormulaNode): string | undefined => {
    if (node.type === 'ReferenceIdentifier') return ofCells(node.value)
    if (node.type === 'Identifier') return ofCells(node.name)
    if (node.type === 'CallExpression') {
      const name = String(node.callee?.name).toUpperCase()
      return POINTING.has(name) ? ofRef(pointedAt(calc, node, at)) : ofCall(name, node.arguments)
    }
    if (node.type !== 'BinaryExpression' || !/^[+-]$/.test(node.operator)) return undefined
    const [a, b] = node.arguments.map(of)
    // The days between two dates are a number; a time beside a date is a part of it.
    if (a && b) return showsDate(a) === showsDate(b) ? (showsDate(a) ? undefined : a) : showsDate(a) ? a : b
    return a ?? (node.operator === '+' ? b : undefined)
  }
  const tree = parseFormula(formula)
  return isError(tree) ? undefined : of(tree as FormulaNode)
}
