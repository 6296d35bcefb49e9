// The entry that opens the system's colour chooser.

import { useEffect, useEffectEvent, useRef } from 'react'
import { tr } from '../../i18n'

interface MoreColorsProps {
  label?: string
  /** Where the chooser starts. */
  color: string
  className?: string
  /** `onPick` hears of every colour that the chooser passes through, not only of the one it closes with. */
  live?: boolean
  onPick: (color: string) => void
}

export function MoreColors(props: MoreColorsProps) {
  const { label = 'ألوان أخرى…', color, className = 'swatch-custom', live, onPick } = props
  const input = useRef<HTMLInputElement>(null)
  const pick = useEffectEvent(onPick)
  useEffect(() => {
    const element = input.current!
    const type = live ? 'input' : 'change'
    const picked = () => {
      pick(element.value)
      if (live) element.focus() // a command may have taken the focus, and the chooser would close without it
    }
    element.addEventListener(type, picked)
    return () => element.removeEventListener(type, picked)
  }, [live])
  useEffect(() => {
    input.current!.value = color.toLowerCase()
  }, [color])
  return (
    <label className={`more-colors ${className}`}>
      {tr(label)}
      <input ref={input} type="color" aria-label={tr(label)} data-ar={label} />
    </label>
  )
}
