// Roles: whether a field of the source gives the rows, the columns or values of a PivotTable.

import type { PivotChoice } from '../../pivot'

export type Roles = Pick<PivotChoice, 'rows' | 'cols' | 'values'>
export type Role = keyof Roles

export const ROLES: readonly { role: Role; label: string }[] = [
  { role: 'rows', label: 'صفوف' },
  { role: 'cols', label: 'أعمدة' },
  { role: 'values', label: 'قيم' },
]

export const hasRole = (roles: Roles, field: number, role: Role): boolean =>
  role === 'values' ? roles.values.some(({ col }) => col === field) : roles[role].includes(field)

/** Calculated fields have the number -1. */
export const keepFields = ({ rows, cols, values }: Roles, test: (field: number) => boolean): Roles => ({
  rows: rows.filter(test),
  cols: cols.filter(test),
  values: values.filter(({ col }) => test(col)),
})

/** The field leaves every list, and joins that of the role unless it was there. `fn` serves a new value. */
export function toggleRole(roles: Roles, field: number, role: Role, fn: string): Roles {
  const rest = keepFields(roles, other => other !== field)
  if (hasRole(roles, field, role)) return rest
  return { ...rest, [role]: [...rest[role], role === 'values' ? { col: field, fn } : field] }
}
