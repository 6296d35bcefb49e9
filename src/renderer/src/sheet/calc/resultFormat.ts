// Formats through formulas: a result that comes from dates is shown as they are, and a sum as its amounts.

import { isDateFormat } from 'numfmt'
import { autoFormatOf, formatOf } from '../model/text/cellText'
import { amountsFormat, elapsedCode, showsDate, showsPercent, showsTime } from '../model/text/formatCodes'
import type { Sheet } from '../model/workbook'
import type { Calc } from './calc'
import { type FormulaNode, parseFormula } from './formula'
import { isError, Ref } from './values'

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

/** The format that a formula brings into a cell without one; undefined where it brings none. */
export const resultFormatOf = (calc: Calc, sheet: Sheet, r: number, c: number, formula: string) =>
  dateFormatOf(calc, sheet, r, c, formula) ?? amountFormatOf(calc, sheet, formula)

/** Functions whose amount differs from the one that they read in its sign or its last places at most. */
const ROUNDED: Readonly<Record<string, readonly number[]>> = {
  ABS: [0],
  ROUND: [0],
  ROUNDDOWN: [0],
  ROUNDUP: [0],
}

/** Functions that lead from a date to another one. */
const MOVED = new Set(['EDATE', 'EOMONTH', 'WORKDAY', 'WORKDAY.INTL'])

/** Amounts of money have thousands or a currency. A part or a multiple of one is money, too; one of a measure is another. */
const isMoney = (format?: string) =>
  !!format && !showsPercent(format) && /[#0],[#0]|\[\$|\p{Sc}/u.test(format)

/** The one that all of them share who have any. */
const sharedFormat = (formats: readonly (string | undefined)[]): string | undefined =>
  amountsFormat(formats.filter(format => format !== undefined))

/** The format of an amount, whether it is handed on, rounded, or added to others in the same one. */
function amountFormatOf(calc: Calc, sheet: Sheet, formula: string): string | undefined {
  const of = (node: FormulaNode): string | undefined => {
    if (node.type === 'CallExpression') {
      const name = String(node.callee?.name).toUpperCase()
      const passed = (ROUNDED[name] ?? PASSED[name])?.map(i => node.arguments[i])
      return sumFormatOf(calc, sheet, node) ?? sharedFormat(passed?.map(each => each && of(each)) ?? [])
    }
    if (node.type === 'ReferenceIdentifier') {
      const ref = calc.resolveRun(node.value, sheet)
      const format = ref instanceof Ref && formatOf(ref.sheet.typedCell(ref.range.top, ref.range.left))
      return format && format !== 'General' && format !== '@' && !isDateFormat(format) ? format : undefined
    }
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

/** The format that the first amounts of a sum share. */
function sumFormatOf(calc: Calc, sheet: Sheet, sum: FormulaNode): string | undefined {
  const { callee, arguments: args } = sum
  const places = OF_AMOUNTS[String(callee?.name).toUpperCase()] ?? []
  const cells = places.map(i => args[i]).find(Boolean)
  const ref = cells?.type === 'ReferenceIdentifier' && calc.resolveRun(cells.value, sheet)
  if (!(ref instanceof Ref)) return undefined
  const { top, left, bottom } = ref.range
  const formats = new Set<string | undefined>()
  for (let row = top, seen = 0; row <= Math.min(bottom, top + MOST_EMPTY) && seen < SAMPLE; row++) {
    if (typeof calc.value(ref.sheet, row, left) !== 'number') continue
    formats.add(formatOf(ref.sheet.typedCell(row, left)))
    seen++
  }
  // Times add up to hours: 30 of them are 30:00, not 6:00.
  const times = [...formats].flatMap(format => (format && showsTime(format) ? elapsedCode(format) : []))
  if (times.length && times.length === formats.size) return times.find(code => /s/.test(code)) ?? times[0]
  return amountsFormat([...formats].map(format => (format && !isDateFormat(format) ? format : 'General')))
}

/** The date format of the cells that the formula's result comes from; undefined for any other result. */
function dateFormatOf(calc: Calc, sheet: Sheet, r: number, c: number, formula: string): string | undefined {
  const ofCells = (text: string, column?: number): string | undefined => {
    const ref = calc.named(text, { sheet, row: r, col: c }) ?? calc.resolveRun(text, sheet)
    if (!(ref instanceof Ref)) return undefined
    const { top, left, bottom } = ref.range
    for (let row = top; row <= Math.min(bottom, top + SAMPLE); row++) {
      const format = formatOf(ref.sheet.typedCell(row, left + (column ?? 0)))
      if (format && isDateFormat(format)) return format
    }
    return undefined
  }
  const ofCall = (name: string, args: (FormulaNode | null)[]): string | undefined => {
    const own = autoFormatOf({ f: `=${name}()` })
    if (own) return (MOVED.has(name) && args[0] && of(args[0])) || own
    const column = args[2]?.value
    if (name === 'VLOOKUP' && args[1]?.type === 'ReferenceIdentifier' && typeof column === 'number')
      return ofCells(args[1].value, column - 1)
    return PASSED[name]?.map(i => args[i] && of(args[i])).find(Boolean) || undefined
  }
  const of = (node: FormulaNode): string | undefined => {
    if (node.type === 'ReferenceIdentifier') return ofCells(node.value)
    if (node.type === 'Identifier') return ofCells(node.name)
    if (node.type === 'CallExpression') return ofCall(String(node.callee?.name).toUpperCase(), node.arguments)
    if (node.type !== 'BinaryExpression' || !/^[+-]$/.test(node.operator)) return undefined
    const [a, b] = node.arguments.map(of)
    // The days between two dates are a number; a time beside a date is a part of it.
    if (a && b) return showsDate(a) === showsDate(b) ? (showsDate(a) ? undefined : a) : showsDate(a) ? a : b
    return a ?? (node.operator === '+' ? b : undefined)
  }
  const tree = parseFormula(formula)
  return isError(tree) ? undefined : of(tree as FormulaNode)
}
