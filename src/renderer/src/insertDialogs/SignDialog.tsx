// Signing a signature line or field: with the pointer, or by typing a name.

import { type PointerEvent, type RefObject, useRef, useState } from 'react'
import type { ESignSpec, SignatureSpec } from '../drawing'
import { tr } from '../i18n'
import { useDrag } from '../lib/drag'
import { DialogTabs, Modal } from '../ui'
import { type DrawingDialogProps, TextField } from './fields'

/**
 * Puts a signature on a signature spec, either drawn on a canvas or typed as a name. The dialog
 * holds the chosen way, the typed name and whether anything is drawn; the strokes themselves live
 * only in the canvas, which is read when the user signs. The pad reports through a callback when
 * it gains or loses its drawing, and that decides whether signing is possible.
 */
const WAYS = [
  { value: 'draw', label: 'رسم', en: 'Draw' },
  { value: 'type', label: 'كتابة', en: 'Type' },
] as const
type Way = (typeof WAYS)[number]['value']

/**
 * The canvas's own pixels, not its size on the page; pointer positions are converted to them.
 */
const PAD = { width: 640, height: 200 }
const PEN = { lineWidth: 2.4, strokeStyle: '#123a7a', lineCap: 'round', lineJoin: 'round' }

export function SignDialog({
  spec,
  onDone,
  onClose,
}: Omit<DrawingDialogProps<SignatureSpec | ESignSpec>, 'isChange'>) {
  const [way, setWay] = useState<Way>('draw')
  const [typed, setTyped] = useState('')
  const [drawn, setDrawn] = useState(false)
  const pad = useRef<HTMLCanvasElement>(null)

  const choose = (next: Way) => {
    // Without this, coming back to an empty pad would still allow signing. Choosing the current
    // tab again keeps the drawing, and a typed name survives a switch because it is held here.
    if (next !== way) setDrawn(false) // the pad goes with its tab
    setWay(next)
  }
  const sign = () => {
    // Both earlier forms are dropped first, so a spec signed again never carries an image and a
    // text together.
    const { signedImage: _image, signedText: _text, ...unsigned } = spec
    onDone(
      way === 'draw'
        ? { ...unsigned, signedImage: pad.current!.toDataURL('image/png') }
        : { ...unsigned, signedText: typed.trim() },
    )
  }

  const ready = way === 'draw' ? drawn : !!typed.trim()
  return (
    <Modal title="التوقيع" submit="توقيع" disabled={!ready} onSubmit={sign} onClose={onClose}>
      <DialogTabs options={WAYS} value={way} onChange={choose} />
      {way === 'draw' ? (
        <Pad canvas={pad} drawn={drawn} onDrawn={setDrawn} />
      ) : (
        <TextField autoFocus label="اسمك كما تريد ظهوره" value={typed} onChange={setTyped} />
      )}
      <p className="hint">{tr('هذا توقيع مرسوم داخل المستند، وليس توقيعًا رقميًا بشهادة معتمدة.')}</p>
    </Modal>
  )
}

function pointOf(
  pad: HTMLCanvasElement,
  { clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>,
): [number, number] {
  const { left, top, width, height } = pad.getBoundingClientRect()
  // Scales from the size on the page to the canvas's pixels: on a pad shown 320 px wide, a pointer
  // 100 px from its left edge is at 100 × 640 / 320 = 200.
  return [((clientX - left) * PAD.width) / width, ((clientY - top) * PAD.height) / height]
}

function Pad({
  canvas,
  drawn,
  onDrawn,
}: {
  canvas: RefObject<HTMLCanvasElement | null>
  drawn: boolean
  onDrawn: (drawn: boolean) => void
}) {
  const startDrag = useDrag()
  const write = (press: PointerEvent<HTMLCanvasElement>) => {
    const { currentTarget: pad } = press
    const pen = Object.assign(pad.getContext('2d')!, PEN)
    // The pad as it was before this stroke, to be put back if the drag is given up.
    const before = pen.getImageData(0, 0, PAD.width, PAD.height)
    let last = pointOf(pad, press)
    startDrag(press, {
      onMove: event => {
        const to = pointOf(pad, event)
        pen.beginPath()
        pen.moveTo(...last)
        pen.lineTo(...to)
        pen.stroke()
        last = to
        // Set on movement, so a press without a move leaves no mark and does not count as a
        // drawing.
        onDrawn(true)
      },
      onEnd: how => {
        if (how !== 'givenUp') return
        pen.putImageData(before, 0, 0)
        // This is the value from when the press began, so giving up a first stroke makes the pad
        // count as empty again, while earlier strokes still count.
        onDrawn(drawn)
      },
    })
  }
  // The flag is reset along with the pixels, or an empty pad could be signed.
  const clear = () => {
    canvas.current?.getContext('2d')?.clearRect(0, 0, PAD.width, PAD.height)
    onDrawn(false)
  }
  return (
    <>
      <canvas ref={canvas} className="sign-pad" {...PAD} onPointerDown={write} />
      <div className="dialog-tools">
        <button type="button" className="btn" onClick={clear}>
          {tr('مسح')}
        </button>
      </div>
    </>
  )
}
