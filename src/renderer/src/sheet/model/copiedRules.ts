// Copied rules: conditional formats, and what may be typed, go along with the cells that are pasted or filled.

import { cellCount, holds, joins, union } from './address'
import { closedUp, condRuleOn, validationCopy, withValidation } from './anchoredRules'
import { newId } from './ids'
import { sameValue } from './plain'
import type { CellRange, CondKind, CondRule } from './records'
import type { Sheet, Workbook } from './workbook'

/** Those that compare the cells of their range: over a part of it they would say something else. */
const COMPARING = new Set<CondKind>(['duplicate', 'unique', 'top', 'average', 'bars', 'scale', 'icons'])

export const isComparing = ({ kind }: CondRule): boolean => COMPARING.has(kind)

export const isSameTest = (a: CondRule, b: CondRule): boolean =>
  sameValue({ ...condRuleOn(a, b.range), id: '', set: '' }, { ...b, id: '', set: '' })

/** Whether the same test is made of all its cells already. */
export const isCondThere = (rules: readonly CondRule[], rule: CondRule): boolean =>
  rules.some(other => holds(other.range, rule.range) && isSameTest(other, rule))

/**
 * Adds a rule over `range`, or lets the same one that stands there, or right beside it, reach over it. A new one comes right
 * after the one that it is a copy of, so that both stand alike among the others.
 */
function withRule(
  rules: readonly CondRule[],
  rule: CondRule,
  range: CellRange,
  isWhole: boolean,
): CondRule[] {
  const { set: _set, ...copy } = condRuleOn(rule, range)
  if (isCondThere(rules, copy)) return [...rules]
  const near = rules.find(other => joins(other.range, range) && isSameTest(other, copy))
  if (near) {
    const grown = condRuleOn(near, union(near.range, range))
    const all = rules.map(other => (other === near ? grown : other))
    return isComparing(grown) ? all : closedUp(all, grown, isSameTest, condRuleOn)
  }
  if (!isWhole && isComparing(rule)) return [...rules]
  const place = rules.findIndex(({ id }) => id === rule.id) + 1 || rules.length
  return [...rules.slice(0, place), { ...copy, id: newId() }, ...rules.slice(place)]
}

/** What was copied: rows of the source, and `width` columns from `left` on. */
export interface CopiedCells {
  rows: readonly number[]
  left: number
  width: number
  isTurned?: boolean
}

/**
 * Where the copied part of a range stands in `target`, which holds what was copied once or more often; and whether the range
 * was copied whole.
 */
function pastedParts(
  range: CellRange,
  { rows, left, width, isTurned }: CopiedCells,
  target: CellRange,
): { parts: CellRange[]; isWhole: boolean } {
  const first = rows.findIndex(r => r >= range.top && r <= range.bottom)
  const last = rows.findLastIndex(r => r >= range.top && r <= range.bottom)
  const [start, end] = [Math.max(0, range.left - left), Math.min(width - 1, range.right - left)]
  if (first < 0 || start > end) return { parts: [], isWhole: false }
  const copied = isTurned
    ? { top: start, left: first, bottom: end, right: last }
    : { top: first, left: start, bottom: last, right: end }
  const [height, across] = isTurned ? [width, rows.length] : [rows.length, width]
  const down = repeated(copied.top, copied.bottom, height, target.top, target.bottom)
  const beside = repeated(copied.left, copied.right, across, target.left, target.right)
  const parts = down.flatMap(([top, bottom]) => beside.map(([left, right]) => ({ top, left, bottom, right })))
  return { parts, isWhole: cellCount(copied) === cellCount(range) }
}

/** The first and last lines of each copy; what reaches over all `size` lines of the source does so over all of them. */
function repeated(first: number, last: number, size: number, start: number, end: number): [number, number][] {
  if (last - first + 1 === size) return [[start, end]]
  const copies: [number, number][] = []
  for (let at = start; at + last <= end; at += size) copies.push([at + first, at + last])
  return copies
}

/** Gives the cells of `target` the rules of those that were copied. */
export function pasteCond(
  book: Workbook,
  copiedRules: readonly CondRule[] | undefined,
  copied: CopiedCells,
  sheet: Sheet,
  target: CellRange,
): void {
  const before = sheet.field('cond') ?? []
  let rules = [...before]
  for (const rule of copiedRules ?? []) {
    const { parts, isWhole } = pastedParts(rule.range, copied, target)
    for (const part of parts) rules = withRule(rules, rule, part, isWhole)
  }
  if (!sameValue(rules, before)) book.setSheet(sheet.id, { cond: rules })
}

/** Gives the cells of `target` what may be typed in those that were copied from `from`, unless that takes more than `most` rules. */
export function pasteValidations(
  book: Workbook,
  from: Sheet,
  copied: CopiedCells,
  sheet: Sheet,
  target: CellRange,
  most = Number.POSITIVE_INFINITY,
): void {
  // Nobody who fills in a protected sheet changes its drop-down lists.
  if (sheet.field('protect')) return
  const before = sheet.field('validations') ?? []
  const copies = (from.field('validations') ?? []).flatMap(rule =>
    pastedParts(rule.range, copied, target).parts.map(part => validationCopy(rule, part, from, sheet)),
  )
  const after = copies.length > most ? before : copies.reduce(withValidation, before)
  if (!sameValue(after, before)) book.setSheet(sheet.id, { validations: after })
}
