// Cropping a picture: a frame to drag over it, and its four sides as numbers.

import { type PointerEvent, useRef, useState } from 'react'
import { tr } from '../../../i18n'
import { useDrag } from '../../../lib/drag'
import { NO_CROP, type PictureCrop } from '../../../pictures'
import { Modal, NumberBox } from '../../../ui'
import { clampCrop, MOST_CUT, moveFrame, resizeFrame } from './cropFrame'
import './pictures.css'

/**
 * The letters name the sides that a grip moves. They reach `resizeFrame` through the data
 * attribute of the element that is pressed.
 */
const GRIPS = ['t', 'b', 'l', 'r', 'tl', 'tr', 'bl', 'br']

const SIDES = [
  { side: 't', label: 'أعلى %' },
  { side: 'b', label: 'أسفل %' },
  { side: 'r', label: 'يمين %' },
  { side: 'l', label: 'يسار %' },
] as const

interface CropDialogProps {
  src: string
  start: PictureCrop
  onDone: (crop: PictureCrop) => void
  onClose: () => void
}

export function CropDialog({ src, start, onDone, onClose }: CropDialogProps) {
  // A draft: `start` only gives its first value, and the caller hears of the crop when the form is
  // submitted.
  const [crop, setCrop] = useState(start)
  // Empties the draft only; the dialog stays open, and the crop must still be submitted to count.
  const uncrop = (
    <button type="button" className="btn" onClick={() => setCrop(NO_CROP)}>
      {tr('إزالة القص')}
    </button>
  )
  return (
    <Modal
      title="قص الصورة"
      submit="قص"
      submitEn="Crop"
      actions={uncrop}
      onSubmit={() => onDone(crop)}
      onClose={onClose}
    >
      <CropStage src={src} crop={crop} onChange={setCrop} />
      <div className="crop-sides">
        {SIDES.map(({ side, label }) => (
          <NumberBox
            key={side}
            label={label}
            min={0}
            max={MOST_CUT}
            value={Math.round(crop[side] * 10) / 10}
            onChange={cut => setCrop(clampCrop({ ...crop, [side]: cut }))}
          />
        ))}
      </div>
    </Modal>
  )
}

interface CropStageProps {
  src: string
  crop: PictureCrop
  onChange: (crop: PictureCrop) => void
}

function CropStage({ src, crop, onChange }: CropStageProps) {
  const stage = useRef<HTMLDivElement>(null)
  const startDrag = useDrag()
  // Each move is reckoned from the point of the press and from the crop of that moment, not from
  // the move before, so a frame held at a limit does not drift from the pointer.
  const press = (event: PointerEvent) => {
    // The crop is in percent of the picture, so pointer distances are divided by the stage's size:
    // 40 px over a width of 400 are 10.
    const { width, height } = stage.current!.getBoundingClientRect()
    // The frame itself has no grip name, so pressing it between the grips moves it whole.
    const { grip } = (event.target as HTMLElement).dataset
    startDrag(event, {
      onMove: ({ clientX, clientY }) => {
        const dx = ((clientX - event.clientX) / width) * 100
        const dy = ((clientY - event.clientY) / height) * 100
        onChange(grip ? resizeFrame(crop, grip, dx, dy) : moveFrame(crop, dx, dy))
      },
      // A drag that ends in any way but a drop puts back the crop it began with.
      onEnd: how => how === 'dropped' || onChange(crop),
    })
  }

  // CSS takes the insets as top, right, bottom, left. The shade and the frame share the value and
  // so cannot come apart.
  const inset = `${crop.t}% ${crop.r}% ${crop.b}% ${crop.l}%`
  return (
    <div ref={stage} className="picture-stage" dir="ltr">
      <img src={src} alt="" draggable={false} />
      <div className="crop-shade">
        <div style={{ inset }} />
      </div>
      <div className="crop-frame" style={{ inset }} onPointerDown={press}>
        {GRIPS.map(grip => (
          <span key={grip} data-grip={grip} />
        ))}
      </div>
    </div>
  )
}
