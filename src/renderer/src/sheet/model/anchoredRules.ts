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

/** The same test of other cells. Limits and the source of a list name the same cells everywhere. */
export function validationOn(rule: ValidationRule, range: CellRange): ValidationRule {
  const formula = rule.type === 'custom' && customFormula(rule)
  return formula ? { ...rule, range, a: movedTo(formula, rule.range, range) } : { ...rule, range }
}

export function condRuleOn(rule: CondRule, range: CellRange): CondRule {
  const moved = { ...rule, range }
  for (const name of ['a', 'b'] as const) {
    const text = rule[name]
    if (text?.startsWith('=')) moved[name] = movedTo(text, rule.range, range)
  }
  return moved
}
