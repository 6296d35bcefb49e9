// Rules whose formulas count from the top-left cell of their range, so that they change when that cell does.

import type { CellRange, CondRule, ValidationRule } from './records'
import { moveFormula } from './references'

/** A custom rule's formula, whose "=" may have been left out; empty when there is none. */
export function customFormula({ a = '' }: ValidationRule): string {
  const text = a.trim()
  return !text || text.startsWith('=') ? text : `=${text}`
}

const movedTo = (formula: string, from: CellRange, to: CellRange) =>
  moveFormula(formula, to.top - from.top, to.left - from.left)

/** The same test of other cells. The source of a list names the same cells everywhere. */
export function validationOn(rule: ValidationRule, range: CellRange): ValidationRule {
  if (rule.type === 'list') return { ...rule, range }
  return operandsOn(rule.type === 'custom' ? { ...rule, a: customFormula(rule) || rule.a } : rule, range)
}

export const condRuleOn = (rule: CondRule, range: CellRange): CondRule => operandsOn(rule, range)

function operandsOn<R extends { a?: string; b?: string; range: CellRange }>(rule: R, range: CellRange): R {
  const moved = { ...rule, range }
  for (const name of ['a', 'b'] as const) {
    const text = rule[name]
    if (text?.startsWith('=')) moved[name] = movedTo(text, rule.range, range)
  }
  return moved
}
