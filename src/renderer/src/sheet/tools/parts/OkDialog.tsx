// A dialog with OK and Cancel, in which Enter in a field or a list means OK.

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

export function OkDialog({ children, className, onKeyDown: onOwnKey, ...modal }: OkDialogProps) {
  const onKeyDown = (event: KeyboardEvent) => {
    onOwnKey?.(event)
    if (event.key !== 'Enter' || event.defaultPrevented || event.nativeEvent.isComposing) return
    if (!(event.target as Element).matches(FIELDS)) return
    event.preventDefault()
    if (!modal.disabled) modal.onSubmit()
  }
  return (
    <Modal submit="موافق" {...modal}>
      <div ref={focusFirst} className={className} onKeyDown={onKeyDown}>
        {children}
      </div>
    </Modal>
  )
}
