// Pointing at the colour of a picture that is to become transparent.

import type { MouseEvent } from 'react'
import { tr } from '../../../i18n'
import { Modal } from '../../../ui'
import './pictures.css'

interface TransparentColorDialogProps {
  src: string
  /** Per cent of the picture's width from its left, and of its height from its top. */
  onPick: (x: number, y: number) => void
  onClose: () => void
}

export function TransparentColorDialog({ src, onPick, onClose }: TransparentColorDialogProps) {
  const pick = ({ currentTarget, clientX, clientY }: MouseEvent) => {
    const { left, top, width, height } = currentTarget.getBoundingClientRect()
    onPick(((clientX - left) / width) * 100, ((clientY - top) / height) * 100)
  }
  return (
    <Modal title="تعيين لون شفاف" onClose={onClose}>
      <p className="hint">{tr('انقر على اللون الذي تريد أن يصبح شفافًا في الصورة.')}</p>
      <div className="picture-stage color-stage">
        <img src={src} alt="" draggable={false} onClick={pick} />
      </div>
    </Modal>
  )
}
