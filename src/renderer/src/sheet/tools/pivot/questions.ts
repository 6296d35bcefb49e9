// The short forms of the PivotTable tab. Each gives the change that was asked for, to be made of the definition as it
// is by then; null when nothing is to change.

import { COMMA, isolate, trWith } from '../../../i18n'
import type { Dialogs } from '../../../ui'
import type { PivotDef, PivotGroup } from '../../model/records'

/**
 * Asks in short forms for a name, a calculated field or a grouping. A question works in two steps:
 * the form is filled from the definition and headers of the moment it opens, and the function it
 * answers with is run later on those of that time. That function may itself give null, when the
 * answer no longer fits.
 */
export type Question = (
  dialogs: Dialogs,
  def: PivotDef,
  headers: readonly string[],
  /** Where the active cell stands in the output, counted from 0. */
  column: number,
) => Promise<((def: PivotDef, headers: readonly string[]) => Partial<PivotDef> | null) | null>

const GROUPINGS = [
  { value: 'month', label: 'شهور' },
  { value: 'quarter', label: 'أرباع السنة' },
  { value: 'year', label: 'سنوات' },
  { value: 'day', label: 'أيام' },
  { value: 'range', label: 'فئات رقمية' },
  { value: 'none', label: 'فك التجميع' },
]

export const askName: Question = async (dialogs, def) => {
  const answer = await dialogs.form('اسم PivotTable', [{ name: 'name', label: 'الاسم', value: def.name }])
  const name = answer?.name.trim()
  // A cancelled form, a blank name and an unchanged name all end in null.
  return name && name !== def.name ? () => ({ name }) : null
}

export const askCalculatedField: Question = async (dialogs, _, headers) => {
  const label = trWith('الصيغة (الحقول: {0})', headers.map(isolate).join(COMMA))
  const answer = await dialogs.form('إدراج حقل محسوب', [
    { name: 'name', label: 'الاسم' },
    { name: 'formula', label, own: true, value: '=' },
  ])
  const name = answer?.name.trim()
  const formula = answer?.formula.trim()
  // The form starts with '=', so a formula of just that sign counts as not filled in.
  if (!name || !formula || formula === '=') return null
  // A calculated field of the same name is replaced together with its value entry, so adding it
  // twice does not show it twice. The new entry goes last.
  return ({ calcFields = [], values }) => ({
    calcFields: [...calcFields.filter(field => field.name !== name), { name, formula }],
    values: [...values.filter(value => value.calc !== name), { col: -1, fn: 'sum', calc: name }],
  })
}

/**
 * The numbers matter for 'range' alone. Text that is no finite number counts as 0, and a step of 0
 * becomes 10, while a blank end is left out. Start 'x', step '' and end '50' give 0, 10 and 50.
 */
function groupOf({ by, start, step, end }: Record<string, string>): PivotGroup {
  if (by !== 'range') return { by: by as PivotGroup['by'] }
  const number = (text: string) => (Number.isFinite(Number(text)) ? Number(text) : 0)
  return { by, start: number(start), step: number(step) || 10, ...(end.trim() && { end: number(end) }) }
}

/** The field whose labels stand in a column of the output. */
function fieldAt({ rows, cols, layout }: PivotDef, column: number): number | undefined {
  // In the compact layout only the first row field is matched by column. With tabular rows [2, 0],
  // column 1 gives field 0; column 5 falls back to the first column field, or without one to field
  // 2.
  const beside = layout === 'compact' ? rows.slice(0, 1) : rows
  return beside[column] ?? cols[0] ?? rows[0]
}

export const askGrouping: Question = async (dialogs, def, headers, column) => {
  const options = [...def.rows, ...def.cols].map(field => ({
    value: String(field),
    label: headers[field] ?? String(field + 1),
    own: true,
  }))
  if (!options.length) return null
  const answer = await dialogs.form('تجميع', [
    { name: 'field', label: 'الحقل', options, value: String(fieldAt(def, column)) },
    { name: 'by', label: 'التجميع حسب', options: GROUPINGS, value: 'month' },
    { name: 'start', label: 'يبدأ عند (للفئات الرقمية)', type: 'number', value: '0' },
    { name: 'end', label: 'ينتهي عند (اختياري)', type: 'number' },
    { name: 'step', label: 'حسب (طول الفئة)', type: 'number', value: '10' },
  ])
  if (!answer) return null
  return (def, now) => {
    // The header as it was when the form opened identifies the field: if it moved from place 2 to
    // 3, `now[2]` differs and indexOf finds 3. The old place is tried first, because of two equal
    // headers indexOf would give the earlier.
    const name = headers[Number(answer.field)]
    // Columns may have come or gone before it.
    const field = now[Number(answer.field)] === name ? Number(answer.field) : now.indexOf(name)
    if (field < 0) return null
    // Takes out the field's old grouping and keeps those of other fields; for 'none' that is the
    // whole change.
    const { [field]: _, ...others } = def.groups ?? {}
    return { groups: answer.by === 'none' ? others : { ...others, [field]: groupOf(answer) } }
  }
}
