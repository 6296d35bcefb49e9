// The Fill Effects dialog: a gradient or a picture behind the pages.

import { useState } from 'react'
import { type ColorScheme, mix } from '../../../themes'
import { ChoiceBox, ColorInput, DialogTabs, Modal } from '../../../ui'
import type { PageFill } from '../../design'
import { PictureButton } from './PictureButton'

/**
 * Lets a person make a gradient or choose a picture to stand behind the pages. Each kind has its
 * own draft, and the tabs only switch which one is shown, so going back and forth loses nothing.
 * Submitting hands over the draft of the open tab alone.
 */
const KINDS = [
  { value: 'gradient', label: 'تدرج' },
  { value: 'picture', label: 'صورة' },
] as const

/**
 * Degrees as CSS counts them, clockwise with 0 pointing up: 180 runs downwards and 90 to the
 * right. The sample passes the number to linear-gradient unchanged.
 */
const GRADIENT_ANGLES = [
  { value: 180, label: 'من الأعلى إلى الأسفل' },
  { value: 90, label: 'من اليسار إلى اليمين' },
  { value: 135, label: 'قطري نازل' },
  { value: 45, label: 'قطري صاعد' },
]

const WHITE = '#ffffff'

interface FillDialogProps {
  initial: PageFill | null
  colors: ColorScheme
  onDone: (fill: PageFill) => void
  onClose: () => void
  notify: (message: string) => unknown
}

export function FillDialog({ initial, colors, onDone, onClose, notify }: FillDialogProps) {
  const [kind, setKind] = useState(initial?.kind ?? 'gradient')
  // Filled only when the page already has a picture. While it is empty, the picture tab cannot be
  // submitted.
  const [src, setSrc] = useState(initial?.kind === 'picture' ? initial.src : '')
  // A page without a gradient starts from a pale tint of the scheme's first accent and runs down
  // to white, so the gradient tab can be submitted at once.
  const [gradient, setGradient] = useState<Extract<PageFill, { kind: 'gradient' }>>(
    initial?.kind === 'gradient'
      ? initial
      : { kind: 'gradient', from: mix(colors.accents[0], WHITE, 0.8), to: WHITE, angle: 180 },
  )
  const { from, to, angle } = gradient
  const isGradient = kind === 'gradient'
  return (
    <Modal
      title="تأثيرات التعبئة"
      submit="تطبيق"
      disabled={!isGradient && !src}
      onSubmit={() => onDone(isGradient ? gradient : { kind, src })}
      onClose={onClose}
    >
      <DialogTabs options={KINDS} value={kind} onChange={setKind} />
      {isGradient ? (
        <>
          <div className="field-grid">
            <ColorInput
              label="اللون الأول"
              value={from}
              onChange={from => setGradient({ ...gradient, from })}
            />
            <ColorInput label="اللون الثاني" value={to} onChange={to => setGradient({ ...gradient, to })} />
          </div>
          <ChoiceBox
            label="الاتجاه"
            en="Direction"
            options={GRADIENT_ANGLES}
            value={angle}
            onChange={angle => setGradient({ ...gradient, angle })}
          />
          <div
            className="fill-sample"
            style={{ background: `linear-gradient(${angle}deg, ${from}, ${to})` }}
          />
        </>
      ) : (
        <>
          <div className="chosen-picture">
            <PictureButton notify={notify} onPick={setSrc} />
          </div>
          <div className="fill-sample">{src && <img src={src} alt="" />}</div>
        </>
      )}
    </Modal>
  )
}
