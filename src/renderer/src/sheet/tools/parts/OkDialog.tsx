// A dialog with OK and Cancel.

import type { KeyboardEvent } from 'react'
import { Modal, type ModalProps } from '../../../ui'

type OkDialogProps = ModalProps & {
  onSubmit: () => void
  className?: string
  /** Keys of the dialog's own. */
  onKeyDown?: (event: KeyboardEvent) => void
}

export function OkDialog({ children, className, onKeyDown, ...modal }: OkDialogProps) {
  return (
    <Modal submit="موافق" {...modal}>
      <div className={className} onKeyDown={onKeyDown}>
        {children}
      </div>
    </Modal>
  )
}
