// The controls that give the fields of a source their roles and their summaries.

import { useId } from 'react'
import { isolate, tr } from '../../../i18n'
import { ChoiceInput } from '../../../ui'
import type { PivotValueField } from '../../model/records'
import { FN_LABELS, SHOW_LABELS } from '../../pivot'
import { hasRole, ROLES, type Role, type Roles } from './roles'

/**
 * Draws the table that gives source fields their roles, and the choices of how a value field is
 * summarised and shown. Neither component keeps these in state: they come in as props, and a
 * change goes out through onToggle or onChange for the owner to store. A field is known by its
 * index in `headers`, counted from 0.
 */
interface FieldTableProps {
  headers: readonly string[]
  roles: Roles
  onToggle: (field: number, role: Role) => void
}

export function FieldTable({ headers, roles, onToggle }: FieldTableProps) {
  const id = useId()
  // The group name joins the component's id with the field number, so each row is a radio group of
  // its own and does not mix with another table on the page. The checked state follows `roles`, so
  // a click shows only once the owner has stored it.
  const radio = (field: number, { role, label }: (typeof ROLES)[number]) => (
    <td key={role}>
      <label>
        <input
          type="radio"
          name={`${id}${field}`}
          aria-label={`${headers[field]}: ${tr(label)}`}
          checked={hasRole(roles, field, role)}
          readOnly
          // A radio button that is on tells of no change, and of no click when Space is pressed.
          onClick={() => onToggle(field, role)}
          onKeyUp={event => {
            if (event.key !== ' ') return
            // Stops the click that the browser makes of Space. Without this a button that is off
            // would be toggled twice, here and in onClick.
            event.preventDefault()
            onToggle(field, role)
          }}
        />
      </label>
    </td>
  )
  return (
    <div className="pivot-fields">
      <table>
        <thead>
          <tr>
            <th>{tr('الحقل')}</th>
            {ROLES.map(({ role, label }) => (
              <th key={role}>{tr(label)}</th>
            ))}
          </tr>
        </thead>
        <tbody translate="no">
          {headers.map((header, field) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a field is known by its place
            <tr key={field}>
              <th scope="row" title={header}>
                <bdi>{header}</bdi>
              </th>
              {ROLES.map(role => radio(field, role))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  )
}

/**
 * The key of each entry becomes the option's value, and the options keep the order of the table.
 */
const choicesOf = (table: Readonly<Record<string, { label: string; en?: string }>>) =>
  Object.entries(table).map(([value, { label, en }]) => ({ value, label, en }))

const FUNCTIONS = choicesOf(FN_LABELS)
const SHOWS = choicesOf(SHOW_LABELS)

interface ValueChoicesProps {
  value: PivotValueField
  headers: readonly string[]
  onChange: (value: PivotValueField) => void
}

export function ValueChoices({ value, headers, onChange }: ValueChoicesProps) {
  // A missing `show` counts as 'none', and choosing 'none' hands back `plain`. The stored value
  // thus has no `show` at all for the default, instead of a second way to say the same.
  const { show = 'none', ...plain } = value
  // A calculated field carries its name here and has -1 for its column, so no header can be read
  // for it. Its summary choice is left out, and the name goes into the label of the other choice.
  const { calc } = value
  return (
    <div className="field-grid">
      {calc === undefined && (
        <label className="field">
          <span translate="no">{`${tr('تلخيص')} ${isolate(headers[value.col])}`}</span>
          <ChoiceInput
            label="تلخيص"
            value={value.fn}
            options={FUNCTIONS}
            onChange={fn => onChange({ ...value, fn })}
          />
        </label>
      )}
      <label className={calc === undefined ? 'field' : 'field whole-row'}>
        <span translate="no">
          {tr('إظهار القيم كـ')}
          {calc !== undefined && ` (${isolate(calc)})`}
        </span>
        <ChoiceInput
          label="إظهار القيم كـ"
          value={show}
          options={SHOWS}
          onChange={next => onChange(next === 'none' ? plain : { ...plain, show: next })}
        />
      </label>
    </div>
  )
}
