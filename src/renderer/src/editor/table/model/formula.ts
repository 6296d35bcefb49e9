// Formulas of a table: one function over the cells in one direction, and how its result is written.
import { highest, lowest } from '../../../../../common/longLists'
import { roundTo } from '../../../../../common/rounding'

export type Direction = 'ABOVE' | 'BELOW' | 'LEFT' | 'RIGHT'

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

export function readFormula(text: string): { compute: Compute; direction: Direction } | null {
  const [, name, direction] = FORMULA.exec(text.toUpperCase()) ?? []
  if (!Object.hasOwn(FUNCTIONS, name)) return null
  return {
    compute: numbers => (numbers.length ? FUNCTIONS[name](numbers) : 0),
    direction: direction as Direction,
  }
}

const GENERAL_DECIMALS = 6

const ARABIC_SIGNS: Readonly<Record<string, string>> = { '.': '٫', ',': '٬' }

/** A result in the digits of what it was worked out from. */
export function inDigitsOf(texts: readonly string[], result: string): string {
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
