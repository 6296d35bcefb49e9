// Signing a signature line or field: with the pointer, or by typing a name.

import { type PointerEvent, type RefObject, useRef, useState } from 'react'
import type { ESignSpec, SignatureSpec } from '../drawing'
import { tr } from '../i18n'
import { DialogTabs, Modal } from '../ui'
import { type DrawingDialogProps, TextField } from './fields'

const WAYS = [
  { value: 'draw', label: 'رسم', en: 'Draw' },
  { value: 'type', label: 'كتابة', en: 'Type' },
] as const
type Way = (typeof WAYS)[number]['value']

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
    if (next !== way) setDrawn(false) // the pad goes with its tab
    setWay(next)
  }
  const sign = () => {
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
        <Pad canvas={pad} onDrawn={setDrawn} />
      ) : (
        <TextField autoFocus label="اسمك كما تريد ظهوره" value={typed} onChange={setTyped} />
      )}
      <p className="hint">{tr('هذا توقيع مرسوم داخل المستند، وليس توقيعًا رقميًا بشهادة معتمدة.')}</p>
    </Modal>
  )
}

type PadEvent = PointerEvent<HTMLCanvasElement>

function pointOf({ currentTarget, clientX, clientY }: PadEvent): [number, number] {
  const { left, top, width, height } = currentTarget.getBoundingClientRect()
  return [((clientX - left) * PAD.width) / width, ((clientY - top) * PAD.height) / height]
}

function Pad({
  canvas,
  onDrawn,
}: {
  canvas: RefObject<HTMLCanvasElement | null>
  onDrawn: (drawn: boolean) => void
}) {
  const last = useRef<[number, number] | null>(null)
  const press = (event: PadEvent) => {
    event.currentTarget.setPointerCapture(event.pointerId)
    last.current = pointOf(event)
  }
  const move = (event: PadEvent) => {
    const [from, to] = [last.current, pointOf(event)]
    if (!from || (from[0] === to[0] && from[1] === to[1])) return
    const pen = Object.assign(event.currentTarget.getContext('2d')!, PEN)
    pen.beginPath()
    pen.moveTo(...from)
    pen.lineTo(...to)
    pen.stroke()
    last.current = to
    onDrawn(true)
  }
  const release = () => {
    last.current = null
  }
  const clear = () => {
    canvas.current?.getContext('2d')?.clearRect(0, 0, PAD.width, PAD.height)
    onDrawn(false)
  }
  return (
    <>
      <canvas
        ref={canvas}
        className="sign-pad"
        {...PAD}
        onPointerDown={press}
        onPointerMove={move}
        onPointerUp={release}
        onPointerCancel={release}
      />
      <div className="dialog-tools">
        <button type="button" className="btn" onClick={clear}>
          {tr('مسح')}
        </button>
      </div>
    </>
  )
}
