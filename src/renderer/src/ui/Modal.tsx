// The dialog frame of most dialogs. It is on screen while its owner draws it and never closes itself.

import type { ReactNode } from 'react'
import { tr, trAs } from '../i18n'
import { Frame } from './Frame'

export interface ModalProps {
  title: string
  wide?: boolean
  children?: ReactNode
  /** Escape, a press on the backdrop or the cancel button: the user wants the dialog gone. */
  onClose: () => void
  /** In place of it, for Escape and the backdrop. */
  onEscape?: () => void
  /** When given, a submit button is shown, which Enter in a field presses too. The owner closes the dialog. */
  onSubmit?: () => void
  submit?: string
  submitEn?: string // where the Arabic word has another meaning in the interface table
  disabled?: boolean // only the submit button
  staysOpen?: boolean // after a submit, for the next one
  actions?: ReactNode // further buttons, first in the row
}

export function Modal(props: ModalProps) {
  const {
    title,
    wide,
    children,
    onClose,
    onEscape = onClose,
    onSubmit,
    submit = 'إدراج',
    disabled,
    staysOpen,
    actions,
  } = props
  return (
    <Frame
      label={tr(title)}
      className={wide ? 'modal-wide' : undefined}
      onClose={onEscape}
      onSubmit={onSubmit}
    >
      <h2>{tr(title)}</h2>
      {children}
      <div className="modal-actions">
        {actions}
        {onSubmit && (
          <button type="submit" formNoValidate className="btn primary" disabled={disabled}>
            {trAs(submit, props.submitEn)}
          </button>
        )}
        <button type="button" className="btn" onClick={onClose}>
          {tr(onSubmit && !staysOpen ? 'إلغاء' : 'إغلاق')}
        </button>
      </div>
    </Frame>
  )
}
