// Copied colours: conditional formats go along with the cells that are pasted.

import { cellCount, holds, joins, union } from './address'
import { condRuleOn } from './anchoredRules'
import { newId } from './ids'
import { sameValue } from './plain'
import type { CellRange, CondKind, CondRule } from './records'
import type { Sheet, Workbook } from './workbook'

/** Those that compare the cells of their range: over a part of it they would say something else. */
const COMPARING = new Set<CondKind>(['duplicate', 'unique', 'top', 'average', 'bars', 'scale', 'icons'])

export const isComparing = ({ kind }: CondRule): boolean => COMPARING.has(kind)

const isSameTest = (a: CondRule, b: CondRule): boolean =>
  sameValue({ ...condRuleOn(a, b.range), id: '', set: '' }, { ...b, id: '', set: '' })

/** Whether the same test is made of all its cells already. */
export const isCondThere = (rules: readonly CondRule[], rule: CondRule): boolean =>
  rules.some(other => holds(other.range, rule.range) && isSameTest(other, rule))

/** Adds a rule over `range`, or lets the same one that stands there, or right beside it, reach over it. */
function withRule(
  rules: readonly CondRule[],
  rule: CondRule,
  range: CellRange,
  isWhole: boolean,
): CondRule[] {
  const { set: _set, ...copy } = condRuleOn(rule, range)
  if (isCondThere(rules, copy)) return [...rules]
  const near = rules.find(other => joins(other.range, range) && isSameTest(other, copy))
  if (near) return rules.map(other => (other === near ? condRuleOn(near, union(near.range, range)) : other))
  return isWhole || !isComparing(rule) ? [...rules, { ...copy, id: newId() }] : [...rules]
}

/** What was copied: rows of the source, and `width` columns from `left` on. */
interface CopiedCells {
  rows: readonly number[]
  left: number
  width: number
  isTurned?: boolean
}

/**
 * Where the copied part of a range stands in `target`, which holds what was copied once or more often; and whether the range
 * was copied whole.
 */
export function pastedParts(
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
  const isWhole = cellCount(copied) === cellCount(range)
  if (cellCount(copied) === rows.length * width) return { parts: [{ ...target }], isWhole }
  const [height, across] = isTurned ? [width, rows.length] : [rows.length, width]
  const parts: CellRange[] = []
  for (let r = target.top; r + copied.bottom <= target.bottom; r += height) {
    for (let c = target.left; c + copied.right <= target.right; c += across)
      parts.push({
        top: r + copied.top,
        left: c + copied.left,
        bottom: r + copied.bottom,
        right: c + copied.right,
      })
  }
  return { parts, isWhole }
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
