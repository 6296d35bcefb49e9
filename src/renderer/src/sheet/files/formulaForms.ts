// Formula forms: files tell formulas that work with one value at a time from those that work with many.

import { parseA1Ref, type Token, tokenize } from '@borgar/fx'
import { expressionOf, readable } from '../calc/formula'
import { ARRAYS } from '../calc/functions/arrays'
import { partsWithin, writtenReferences } from '../calc/precedents'
import type { WrittenCell } from './snapshot'
import type { Intersections } from './xlsx/intersections'

export const tokensOf = (formula: string): Token[] =>
  tokenize(formula, { withLocation: true, negativeNumbers: false })

export const isNamed = ({ type }: Token): boolean => type === 'range_named' || type === 'structured'

/** Whether it names cells alone: no names, and no tables. */
export const isPlainFormula = (formula: string): boolean => !tokensOf(formula).some(isNamed)

export interface FormulaForm {
  /** With "=". */
  text: string
  isArray: boolean
}

/** Whether it reads another workbook, such as "[1]Rates!B2": only the file that came says which one that is. */
export const readsOtherBook = (formula: string): boolean =>
  formula.includes(']') &&
  formula.includes('!') &&
  tokensOf(formula).some(({ value }) => value.includes(']') && !!parseA1Ref(value)?.context?.length)

/**
 * Whether cells of several sheets stand in it as one range, as in (Jan:Jan!B6,Feb:Dec!B5): other programs may take a file with such
 * rules for damaged.
 */
export function joinsSheets(formula: string): boolean {
  if (!formula.includes('!') || !formula.includes(',')) return false
  const text = readable(formula.startsWith('=') ? formula : `=${formula}`)
  for (const { expr } of partsWithin(expressionOf(text, 0, 0))) {
    if (expr.type !== 'binary' || expr.op !== ',') continue
    const sheets = writtenReferences(expr).map(each => ('sheet' in each ? each.sheet : null))
    if (new Set(sheets.map(names => names?.join(':').toLowerCase())).size > 1) return true
  }
  return false
}

/** They have a meaning in this program alone. */
const OWN_CALLS = /^=\s*TABLE\s*\(|\bFIELDVALUE\s*\(/i

/**
 * Functions that came with formulas of many values: other programs write them as such, and may take one cell of each
 * range in LET and LAMBDA otherwise.
 */
const FOR_MANY = new RegExp(`\\b(?:LET|LAMBDA|${Object.keys(ARRAYS).join('|')})\\(`, 'i')

/** The form that reading turns into the same formula again. Null for one that no file, or not this one, can hold. */
export function formOf(
  { f = '', spill, value }: WrittenCell,
  intersections: Intersections,
  hasLinks = false,
): FormulaForm | null {
  const text = readable(f)
  const isLost = OWN_CALLS.test(text) || (!hasLinks && readsOtherBook(text))
  const marked = isLost ? null : intersections.mark(text)
  if (marked === null) return null
  const isBlocked = typeof value === 'object' && value?.message === '#SPILL!'
  if (spill || isBlocked || marked !== text || FOR_MANY.test(text)) return { text, isArray: true }
  return { text: text.includes('@') ? withoutImplied(text, intersections) : text, isArray: false }
}

/** Without each "@" that reading puts back by itself, the outer ones first. */
function withoutImplied(formula: string, intersections: Intersections): string {
  let text = formula
  for (let kept = 0; ; ) {
    const tokens = tokensOf(text)
    const at = tokens.flatMap(({ value }, i) => (value === '@' ? [i] : []))[kept]
    if (at === undefined) return text
    const without = (...places: number[]) =>
      tokens.map(({ value }, i) => (places.includes(i) ? '' : value)).join('')
    const shorter = [
      without(at),
      ...(tokens[at + 1]?.value === '(' ? [without(at, at + 1, closing(tokens, at + 1))] : []),
    ]
    const same = shorter.find(each => intersections.mark(each) === formula)
    if (same) text = same
    else kept++
  }
}

function closing(tokens: readonly Token[], open: number): number {
  let depth = 0
  return tokens.findIndex(({ value }, i) => {
    if (i >= open && value === '(') depth++
    return i > open && value === ')' && --depth === 0
  })
}
