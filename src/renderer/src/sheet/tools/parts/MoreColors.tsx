// The entry that opens the system's colour chooser.

import { useEffect, useEffectEvent, useRef } from 'react'
import { tr } from '../../../i18n'

interface MoreColorsProps {
  /** Where the chooser starts. */
  color: string
  className?: string
  onPick: (color: string) => void
}

export function MoreColors({ color, className = 'menu-item', onPick }: MoreColorsProps) {
  const input = useRef<HTMLInputElement>(null)
  const pick = useEffectEvent(onPick)
  // React's own change event comes for every colour that the chooser passes through.
  useEffect(() => {
    const element = input.current!
    const picked = () => pick(element.value)
    element.addEventListener('change', picked)
    return () => element.removeEventListener('change', picked)
  }, [])
  useEffect(() => {
    input.current!.value = color.toLowerCase()
  }, [color])
  return (
    <label className={`more-colors ${className}`}>
      {tr('ألوان أخرى…')}
      <input ref={input} type="color" />
    </label>
  )
}
