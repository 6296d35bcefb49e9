// The frame of the Font and Paragraph dialogs: rows of fields, and one button that applies them all.

import type { ReactNode } from 'react'
import { tr, trAs } from '../../../i18n'
import { CheckBox, Frame, yesAndNo } from '../../../ui'
import './format.css'

/**
 * Gives the formatting dialogs a common frame and common fields. The frame knows nothing of the
 * values: it shows the fields it is given, and on submit closes and then calls the caller's
 * onApply. The fields are controlled and exchange strings, so the state and its parsing stay with
 * the dialog that uses them.
 */
interface FormatDialogProps {
  title: string
  onApply: () => void
  onClose: () => void
  children: ReactNode
}

export function FormatDialog({ title, onApply, onClose, children }: FormatDialogProps) {
  const apply = () => {
    onClose() // first, so that the focus stays in the text that the command gives it to
    onApply()
  }
  return (
    <Frame label={tr(title)} className="format-dialog" onClose={onClose} onSubmit={apply}>
      <h2>{tr(title)}</h2>
      <div className="format-fields">{children}</div>
      <div className="modal-actions">
        <button type="submit" className="btn primary">
          {tr('تطبيق')}
        </button>
        <button type="button" className="btn" onClick={onClose}>
          {tr('إلغاء')}
        </button>
      </div>
    </Frame>
  )
}

/**
 * The value is a string even for numbers, so that half-typed or empty input can be held; the
 * caller converts it.
 */
export interface FieldProps {
  label: string
  en?: string
  value: string
  onChange: (value: string) => void
  autoFocus?: boolean
}

/**
 * The step of "any" admits fractions such as 10.5, which the default step of 1 would mark as
 * invalid. No range is enforced here.
 */
export function NumberField({ label, en, value, onChange, autoFocus }: FieldProps) {
  return (
    <label className="field">
      <span>{trAs(label, en)}</span>
      <input
        type="number"
        step="any"
        autoFocus={autoFocus}
        value={value}
        onChange={event => onChange(event.target.value)}
      />
    </label>
  )
}

/**
 * The value is what onChange hands back and also the React key, so it must be unique within its
 * list.
 */
export interface FieldChoice {
  value: string
  label: string
}

export function ChoiceField({
  label,
  en,
  value,
  onChange,
  autoFocus,
  options,
}: FieldProps & { options: readonly FieldChoice[] }) {
  // When yesAndNo finds a pair of answers in the options, a checkbox takes the place of the list.
  // The caller sees no difference: a tick sends the value of the yes option, and clearing it sends
  // that of the no option.
  const answers = yesAndNo(options)
  if (answers)
    return (
      <CheckBox
        label={label}
        en={en}
        value={value === answers.yes}
        onChange={isTicked => onChange(isTicked ? answers.yes : answers.no)}
      />
    )
  return (
    <label className="field">
      <span>{trAs(label, en)}</span>
      <select autoFocus={autoFocus} value={value} onChange={event => onChange(event.target.value)}>
        {options.map(option => (
          <option key={option.value} value={option.value}>
            {tr(option.label)}
          </option>
        ))}
      </select>
    </label>
  )
}
