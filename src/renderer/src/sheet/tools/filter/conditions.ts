// A filter's record with the condition of one column changed. A column never has both ticks and a rule.

import type { FilterRule, SheetFilter } from '../../model/records'

/** The texts that stay, a rule, or null for no condition. */
export type Condition = string[] | FilterRule | null

export function withCondition(filter: SheetFilter, col: number, condition: Condition): SheetFilter {
  const { [col]: _ticks, ...criteria } = filter.criteria ?? {}
  const { [col]: _rule, ...rules } = filter.rules ?? {}
  if (Array.isArray(condition)) criteria[col] = condition
  else if (condition) rules[col] = condition
  return { range: filter.range, criteria, ...(Object.keys(rules).length ? { rules } : {}) }
}
