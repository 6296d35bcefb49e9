// Rules whose formulas count from the top-left cell of their range, so that they change when that cell does.

import { holds, joins, overlaps, union } from './address'
import { sameValue } from './plain'
import type { CellRange, CondRule, ValidationRule } from './records'
import { type BlockMove, countedFrom, followMove, withOwnSheet } from './references'

/** A custom rule's formula, whose "=" may have been left out; empty when there is none. */
export function customFormula({ a = '' }: ValidationRule): string {
  const text = a.trim()
  return !text || text.startsWith('=') ? text : `=${text}`
}

type Anchored = Pick<CondRule, 'a' | 'b' | 'limits' | 'range'>

export const formulasOf = ({ a, b, limits = [] }: Anchored): string[] =>
  [a, b, ...limits.map(({ value }) => value)].filter(text => text?.startsWith('=')) as string[]

/** The rule with what `change` makes of each of its formulas. */
export function withFormulas<R extends Anchored>(rule: R, change: (formula: string) => string): R {
  const changed = { ...rule }
  for (const name of ['a', 'b'] as const) {
    const text = rule[name]
    if (text?.startsWith('=')) changed[name] = change(text)
  }
  if (rule.limits?.some(({ value }) => value?.startsWith('=')))
    changed.limits = rule.limits.map(limit =>
      limit.value?.startsWith('=') ? { ...limit, value: change(limit.value) } : limit,
    )
  return changed
}

function ruleOn<R extends Anchored>(rule: R, range: CellRange): R {
  const { top, left } = rule.range
  return { ...withFormulas(rule, formula => countedFrom(formula, range.top - top, range.left - left)), range }
}

/** Whether what a rule says without $ means other cells in each of its own. */
export const isAnchored = (rule: object): boolean =>
  !('type' in rule) || rule.type !== 'list' || ('counts' in rule && !!rule.counts)

/** The same test of other cells. */
export function validationOn(rule: ValidationRule, range: CellRange): ValidationRule {
  if (!isAnchored(rule)) return { ...rule, range }
  return ruleOn(rule.type === 'custom' ? { ...rule, a: customFormula(rule) || rule.a } : rule, range)
}

/** The same test of cells that were copied or cut, perhaps to another sheet: a list has its entries where they were. */
export function validationCopy(
  rule: ValidationRule,
  range: CellRange,
  from: { name: string },
  to: { name: string },
): ValidationRule {
  const copy = validationOn(rule, range)
  return from.name === to.name || isAnchored(rule) || !copy.a?.trim().startsWith('=')
    ? copy
    : { ...copy, a: withOwnSheet(copy.a.trim(), from.name) }
}

/** Whether the rule that governs its cells, the last one, says the same of them already. */
export function isValidationThere(rules: readonly ValidationRule[] = [], rule: ValidationRule): boolean {
  const last = rules.findLast(({ range }) => overlaps(range, rule.range))
  return !!last && holds(last.range, rule.range) && saysSame(last, rule)
}

export const saysSame = (other: ValidationRule, rule: ValidationRule): boolean =>
  sameValue(validationOn(other, rule.range), validationOn(rule, rule.range))

/** Adds a rule, or lets the same one that stands right beside its cells reach over them. */
export function withValidation(rules: readonly ValidationRule[], rule: ValidationRule): ValidationRule[] {
  if (isValidationThere(rules, rule)) return [...rules]
  const covered = rules.findLastIndex(({ range }) => overlaps(range, rule.range))
  const near = rules.findIndex(
    (other, i) => i > covered && joins(other.range, rule.range) && saysSame(other, rule),
  )
  if (near < 0) return [...rules, rule]
  const grown = validationOn(rules[near], union(rules[near].range, rule.range))
  const all = rules.map((other, i) => (i === near ? grown : other))
  return closedUp(all, grown, saysSame, validationOn)
}

/**
 * A list that is filled down cell by cell has one rule: with its last cell, a row of copies joins the rows above. Rules stay
 * apart where one of the same cells stands between them.
 */
export function closedUp<R extends { range: CellRange }>(
  rules: R[],
  grown: R,
  isSame: (one: R, other: R) => boolean,
  ruleOn: (rule: R, range: CellRange) => R,
): R[] {
  const at = rules.indexOf(grown)
  for (const [i, other] of rules.entries()) {
    if (i === at || !joins(other.range, grown.range) || !isSame(other, grown)) continue
    const [first, second] = i < at ? [other, grown] : [grown, other]
    const between = rules.slice(Math.min(i, at) + 1, Math.max(i, at))
    if (between.some(({ range }) => overlaps(range, second.range))) continue
    const whole = ruleOn(first, union(first.range, second.range))
    const left = rules.filter(each => each !== second).map(each => (each === first ? whole : each))
    return closedUp(left, whole, isSame, ruleOn)
  }
  return rules
}

/** More rules than that are left as they are: each is compared with all others. */
const MOST_COMPARED = 1000

/** With one rule for cells that have the same one by pieces, as LibreOffice leaves it where a row was copied into a list. */
export function joinedRules<R extends { range: CellRange }>(
  rules: readonly R[],
  isSame: (one: R, other: R) => boolean,
  ruleOn: (rule: R, range: CellRange) => R,
): readonly R[] {
  if (rules.length > MOST_COMPARED) return rules
  const join = (left: R[], rule: R) => (left.includes(rule) ? closedUp(left, rule, isSame, ruleOn) : left)
  return rules.reduce(join, [...rules])
}

export const condRuleOn = (rule: CondRule, range: CellRange): CondRule => ruleOn(rule, range)

/** The rule after its cells were cut and pasted: what it reads beside them stays where it is. */
export function ruleMoved<R extends CondRule | ValidationRule>(
  rule: R,
  range: CellRange,
  move: BlockMove,
): R {
  const anchored = isAnchored(rule) ? { range: rule.range, goes: true } : undefined
  return { ...withFormulas(rule, formula => followMove(formula, move.from, move.to, move, anchored)), range }
}
