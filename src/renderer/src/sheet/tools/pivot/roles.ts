// Roles: whether a field of the source gives the rows, the columns or values of a PivotTable.

import { dialogResult } from '../../../../../common/bothChanges'
import type { PivotValueField } from '../../model/records'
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

/** Fields are known by their number; of one that is summarised several times, each has its own. */
function named({ source, rows, cols, values }: PivotChoice) {
  const field = (id: number) => ({ id: String(id) })
  const idOf = ({ col, calc }: PivotValueField) => calc ?? String(col)
  const summaries = values.map((value, i) => {
    const earlier = values.slice(0, i).filter(other => idOf(other) === idOf(value)).length
    return { id: `${idOf(value)} ${earlier}`, value }
  })
  return { source, rows: rows.map(field), cols: cols.map(field), summaries }
}

/** What a dialog has made of `seen`, where others have changed it since. A field has the role that it got last. */
export function choiceResult(seen: PivotChoice, made: PivotChoice, now: PivotChoice): PivotChoice {
  const { source, rows, cols, summaries } = dialogResult(named(seen), named(made), named(now))
  const isElsewhere = (field: number, role: Role) =>
    field >= 0 && !hasRole(made, field, role) && ROLES.some(other => hasRole(made, field, other.role))
  const fieldsOf = (list: readonly { id: string }[], role: Role) =>
    list.map(({ id }) => Number(id)).filter(field => !isElsewhere(field, role))
  return {
    source,
    rows: fieldsOf(rows, 'rows'),
    cols: fieldsOf(cols, 'cols'),
    values: summaries.map(({ value }) => value).filter(({ col }) => !isElsewhere(col, 'values')),
  }
}
