// A number box in a ribbon. Typing commits nothing: Enter, leaving the box and its steppers do.

import { useRef, useState } from 'react'
import { tr, trAs } from '../../i18n'

interface SpinProps {
  label: string
  en?: string
  value: number
  step?: number
  min?: number
  max?: number
  unit?: string
  /** What an emptied box stands for. Without it the box goes back to its value. */
  empty?: number
  onChange: (value: number) => void
}

export function Spin({ label, en, value, step, min = -100, max = 100, unit, empty, onChange }: SpinProps) {
  const [typed, setTyped] = useState<{ text: string; over: number } | null>(null)
  // A command takes the focus away at once, before the box is drawn anew: that must not commit a second time.
  const isPending = useRef(false)
  if (typed && typed.over !== value) setTyped(null)
  const name = trAs(label, en)

  const commit = (text: string) => {
    isPending.current = false
    setTyped(null)
    const number = text ? Number.parseFloat(text) : (empty ?? Number.NaN)
    if (Number.isFinite(number)) onChange(Math.min(max, Math.max(min, number)))
  }
  return (
    <label className="rb-spin">
      <span>{name}</span>
      <input
        type="number"
        aria-label={name}
        data-ar={label}
        data-en={en}
        step={step}
        min={min}
        max={max}
        value={typed?.text ?? value}
        onChange={({ target, nativeEvent }) => {
          if (!(nativeEvent as InputEvent).inputType) return commit(target.value) // a stepper
          isPending.current = true
          setTyped({ text: target.value, over: value })
        }}
        onKeyDown={event => {
          if (event.key !== 'Enter') return
          event.preventDefault() // the text has the focus by now, and would get a new line
          commit(event.currentTarget.value)
        }}
        onBlur={({ target }) => {
          if (isPending.current && target.value !== String(value)) commit(target.value)
        }}
      />
      {unit && <small>{tr(unit)}</small>}
    </label>
  )
}
