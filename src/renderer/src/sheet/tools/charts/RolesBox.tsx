// What the rows and columns of a chart's range are, to be seen and changed.

import { tr } from '../../../i18n'
import { CheckBox, type Choice, ChoiceInput } from '../../../ui'
import { ChartRoles, type ColumnRole } from '../../charts'
import { useController } from '../../commands'
import type { ChartDef } from '../../model/records'

/**
 * Shows how the rows and columns of a chart's range are read and lets the user change it. It keeps
 * no state: roles are worked out from the definition at each render, and a change goes to the
 * caller as a few fields, to come back as a new definition.
 */
const ROLES: readonly Choice<ColumnRole>[] = [
  { value: 'labels', label: 'أسماء' },
  { value: 'values', label: 'قيم' },
  { value: 'leftOut', label: 'مستبعد' },
]

interface RolesBoxProps {
  def: ChartDef
  /**
   * Gets only the fields that change, to be laid over the definition.
   */
  onChange: (fields: Partial<ChartDef>) => void
}

export function RolesBox({ def, onChange }: RolesBoxProps) {
  const { book, calc, sheet } = useController()
  // This may be empty; the headings box and the columns are then left out, while the box for
  // hidden lines stays, as it reads the definition itself. Undefined leavesTotals removes the
  // totals box, whereas false shows it unticked. Series listed in the definition can be seen here
  // but not edited.
  const roles = ChartRoles.of(book, calc, sheet, def)
  return (
    <div className="chart-cells">
      <div>
        {roles && (
          <CheckBox
            label="الصف الأول عناوين"
            value={roles.hasHeadings}
            onChange={on => onChange(roles.withHeadings(on))}
          />
        )}
        {roles?.leavesTotals !== undefined && (
          <CheckBox
            label="بلا صفوف الإجمالي"
            value={roles.leavesTotals}
            onChange={on => onChange(roles.withoutTotals(on))}
          />
        )}
        <CheckBox
          label="بلا الصفوف والأعمدة المخفية"
          value={!!def.visibleOnly}
          onChange={visibleOnly => onChange({ visibleOnly })}
        />
      </div>
      <ul aria-label={tr(def.series ? 'السلاسل' : 'الأعمدة')}>
        {roles?.columns.map(({ index, name, role }) => (
          <li key={index}>
            <bdi title={name}>{name}</bdi>
            <ChoiceInput
              label={name}
              options={ROLES}
              value={role}
              onChange={next => onChange(roles.withColumn(index, next))}
            />
          </li>
        ))}
        {def.series?.map(({ text, name, values }, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a series is known by its place
          <li key={i}>
            <bdi>{text ?? name}</bdi>
            <bdi dir="ltr">{values}</bdi>
          </li>
        ))}
      </ul>
    </div>
  )
}
