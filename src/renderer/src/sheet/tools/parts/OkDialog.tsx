// A dialog with OK and Cancel, whose first field has the focus.

import type { KeyboardEvent } from 'react'
import { Modal, type ModalProps } from '../../../ui'

type OkDialogProps = ModalProps & {
  onSubmit: () => void
  className?: string
  /** Keys of the dialog's own. */
  onKeyDown?: (event: KeyboardEvent) => void
}

const FIELDS = 'input:not([type="color"]), select, [role="listbox"]'

function focusFirst(body: HTMLElement | null): void {
  if (!body || body.contains(document.activeElement)) return
  body.querySelector<HTMLElement>(`:is(${FIELDS}):not([type="radio"]:not(:checked))`)?.focus()
}

export function OkDialog({ children, className, onKeyDown, ...modal }: OkDialogProps) {
  return (
    <Modal submit="موافق" {...modal}>
      <div ref={focusFirst} className={className} onKeyDown={onKeyDown}>
        {children}
      </div>
    </Modal>
  )
}
