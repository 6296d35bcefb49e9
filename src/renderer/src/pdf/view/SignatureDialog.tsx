// The dialog in which a signature is drawn or typed.

import {
  type MouseEvent,
  type PointerEvent,
  type RefObject,
  useCallback,
  useEffect,
  useRef,
  useState,
} from 'react'
import { tr, trAs, trWith } from '../../i18n'
import { useDrag } from '../../lib/drag'
import { Frame, Swatch, tabKeys } from '../../ui'
import type { StampPicture } from '../model/edits'
import { keepSignature, nameDirection, readSaved, scriptStack, trimmed, typedSignature } from './signature'

interface SignatureDialogProps {
  onDone: (picture: StampPicture) => void
  onCancel: () => void
}

/**
 * In CSS pixels; the canvas itself has more of its own on a dense screen.
 */
const PAD_W = 520
const PAD_H = 200
const INKS = [
  { color: '#111111', name: 'أسود' },
  { color: '#1a3a9e', name: 'أزرق' },
] as const
const SCRIPT_FONTS = [
  'Segoe Script',
  'Lucida Handwriting',
  'Brush Script MT',
  'Aldhabi',
  'Arabic Typesetting',
]
const TABS = { draw: { label: 'رسم', en: 'Draw' }, type: { label: 'كتابة', en: 'Type' } } as const
type Tab = keyof typeof TABS

/**
 * A picture leaves here in one of three ways: the saved one at a click, or a drawn or typed one
 * when the form is submitted. Only the last two heed the choice to keep it.
 */
export function SignatureDialog({ onDone, onCancel }: SignatureDialogProps) {
  const [tab, setTab] = useState<Tab>('draw')
  const [ink, setInk] = useState<string>(INKS[0].color)
  const [name, setName] = useState('')
  const [font, setFont] = useState(SCRIPT_FONTS[0]!)
  const [keep, setKeep] = useState(true)
  const [hasInk, setHasInk] = useState(false)
  // Read once, when the dialog opens; forgetting it clears this copy along with the stored one.
  const [saved, setSaved] = useState(readSaved)
  const pad = useRef<HTMLCanvasElement>(null)

  const choose = (next: Tab) => {
    // Choosing the open tab again must change nothing: its pad stays, and marking it empty would
    // disable the button over a finished drawing.
    if (next === tab) return
    setTab(next)
    setHasInk(false) // the pad is a new one each time
  }
  const place = () => {
    const picture =
      tab === 'type' ? typedSignature(name, font, ink) : hasInk && pad.current ? trimmed(pad.current) : null
    // With nothing drawn, or no picture made from the name, submitting leaves the dialog open.
    if (!picture) return
    if (keep) keepSignature(picture)
    onDone(picture)
  }
  // Focus moves to the dialog while the button is still there. If the button vanished with the
  // focus on it, the keyboard would lose its place in the dialog.
  const forget = (event: MouseEvent<HTMLElement>) => {
    event.currentTarget.closest<HTMLElement>('[role="dialog"]')?.focus() // the button goes
    keepSignature(null)
    setSaved(null)
  }

  return (
    <Frame label={tr('توقيع')} className="pdf-signature" onClose={onCancel} onSubmit={place}>
      <h2>{tr('توقيع')}</h2>
      {saved && (
        <div className="pdf-signature-saved">
          <button type="button" className="btn" onClick={() => onDone(saved)}>
            <img src={saved.src} alt={tr('توقيعك المحفوظ')} />
            <span>{tr('استعمال توقيعي المحفوظ')}</span>
          </button>
          <button type="button" className="link-btn" onClick={forget}>
            {tr('حذف المحفوظ')}
          </button>
        </div>
      )}
      <div className="pdf-signature-head">
        <div className="tabs" role="tablist" onKeyDown={tabKeys}>
          {(Object.keys(TABS) as Tab[]).map(key => (
            <button
              key={key}
              type="button"
              role="tab"
              aria-selected={tab === key}
              onClick={() => choose(key)}
            >
              {trAs(TABS[key].label, TABS[key].en)}
            </button>
          ))}
        </div>
        {INKS.map(({ color, name }) => (
          <Swatch
            key={color}
            round
            color={color}
            current={ink}
            aria-label={trWith('حبر {0}', tr(name))}
            title={tr(name)}
            onClick={() => setInk(color)}
          />
        ))}
      </div>
      {tab === 'draw' ? (
        <Pad pad={pad} ink={ink} hasInk={hasInk} onInk={setHasInk} />
      ) : (
        <div className="pdf-typed">
          <input
            autoFocus
            dir="auto"
            aria-label={tr('اسمك')}
            placeholder={tr('اكتب اسمك')}
            value={name}
            onChange={event => setName(event.target.value)}
          />
          <select
            aria-label={tr('شكل الخط')}
            value={font}
            translate="no"
            onChange={event => setFont(event.target.value)}
          >
            {SCRIPT_FONTS.map(family => (
              <option key={family}>{family}</option>
            ))}
          </select>
          <p dir={nameDirection(name)} translate="no" style={{ fontFamily: scriptStack(font), color: ink }}>
            {name || tr('اسمك')}
          </p>
        </div>
      )}
      <label className="check">
        <input type="checkbox" checked={keep} onChange={event => setKeep(event.target.checked)} />
        <span>{tr('حفظ التوقيع على هذا الجهاز لاستعماله لاحقًا')}</span>
      </label>
      <div className="modal-actions">
        <button type="submit" className="btn primary" disabled={tab === 'draw' ? !hasInk : !name.trim()}>
          {tr('وضع التوقيع')}
        </button>
        <button type="button" className="btn" onClick={onCancel}>
          {tr('إلغاء')}
        </button>
      </div>
    </Frame>
  )
}

/**
 * The dialog owns both the ref and the ink flag: it reads the canvas through the one when placing,
 * and enables its button by the other.
 */
interface PadProps {
  pad: RefObject<HTMLCanvasElement | null>
  ink: string
  hasInk: boolean
  onInk: (hasInk: boolean) => void
}

function Pad({ pad, ink, hasInk, onInk }: PadProps) {
  const startDrag = useDrag()
  // Must stay the same function between renders. React calls a new ref function again with the
  // same canvas, and setting the width would wipe the drawing.
  const ready = useCallback(
    (canvas: HTMLCanvasElement | null) => {
      pad.current = canvas
      if (!canvas) return
      const ratio = window.devicePixelRatio || 1
      canvas.width = PAD_W * ratio
      canvas.height = PAD_H * ratio
      // Comes after the sizes, because setting them resets the transform. At a ratio of 1.5 the
      // canvas has 780 by 300 pixels but is still drawn on in units of 520 by 200.
      canvas.getContext('2d')?.scale(ratio, ratio)
    },
    [pad],
  )

  // What is drawn already takes the ink that is chosen later.
  useEffect(() => {
    const context = pad.current?.getContext('2d')
    if (!context) return
    // Paints only where there is ink and keeps its softness at the edges; an empty pad stays
    // empty. The mode must be set back afterwards, or new strokes would show only over old ones.
    context.globalCompositeOperation = 'source-in'
    context.fillStyle = ink
    context.fillRect(0, 0, PAD_W, PAD_H)
    context.globalCompositeOperation = 'source-over'
  }, [pad, ink])

  const write = (press: PointerEvent<HTMLCanvasElement>) => {
    const { currentTarget: canvas } = press
    const context = canvas.getContext('2d')
    if (!context) return
    const placeOf = ({ clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>) => {
      const { left, top } = canvas.getBoundingClientRect()
      return [clientX - left, clientY - top] as const
    }
    // Taken before the stroke, to undo it if it is given up. Image data ignores the context's
    // scale, so this counts in the canvas's own pixels and not in PAD_W and PAD_H.
    const before = context.getImageData(0, 0, canvas.width, canvas.height)
    let last = placeOf(press)
    // Each move draws one segment from the last point to the new one, and round caps close the
    // joints. A press without a move leaves no mark and does not count as ink.
    startDrag(press, {
      onMove: event => {
        const to = placeOf(event)
        context.beginPath()
        context.moveTo(...last)
        context.lineTo(...to)
        context.strokeStyle = ink
        // A pen at half pressure draws 1.5 + 3 * 0.5 = 3 wide. Mouse, touch and a pen that reports
        // no pressure draw at 2.6.
        context.lineWidth = event.pointerType === 'pen' && event.pressure > 0 ? 1.5 + 3 * event.pressure : 2.6
        context.lineCap = 'round'
        context.lineJoin = 'round'
        context.stroke()
        last = to
        onInk(true)
      },
      onEnd: how => {
        if (how !== 'givenUp') return
        context.putImageData(before, 0, 0)
        // This is the flag as it stood at the press, so giving up the very first stroke marks the
        // pad as empty again, while earlier strokes keep it marked.
        onInk(hasInk)
      },
    })
  }
  // The context's scale applies here, so these measures cover the whole canvas at any pixel ratio.
  const clear = () => {
    pad.current?.getContext('2d')?.clearRect(0, 0, PAD_W, PAD_H)
    onInk(false)
  }
  return (
    <div className="pdf-pad" style={{ width: PAD_W, height: PAD_H }}>
      <canvas ref={ready} onPointerDown={write} />
      <button type="button" className="link-btn" onClick={clear}>
        {tr('مسح')}
      </button>
    </div>
  )
}
