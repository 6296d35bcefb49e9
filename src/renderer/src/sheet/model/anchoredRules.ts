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

export function condRuleOn(rule: CondRule, range: CellRange): CondRule {
  const { limits } = rule
  const moved = operandsOn(rule, range)
  if (limits?.some(({ value }) => value?.startsWith('=')))
    moved.limits = limits.map(limit =>
      limit.value?.startsWith('=') ? { ...limit, value: movedTo(limit.value, rule.range, range) } : limit,
    )
  return moved
}

function operandsOn<R extends { a?: string; b?: string; range: CellRange }>(rule: R, range: CellRange): R {
  const moved = { ...rule, range }
  for (const name of ['a', 'b'] as const) {
    const text = rule[name]
    if (text?.startsWith('=')) moved[name] = movedTo(text, rule.range, range)
  }
  return moved
}
