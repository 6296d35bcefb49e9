// The ring around the control that an article or a lesson talks about.

import { useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { findTarget, type TargetStep } from './findTarget'

const TRIES = 20 // one a frame: a tab that was just chosen is not drawn yet
const MARGIN = 5 // px
/** After these the control may stand elsewhere, or be gone with its tab. */
const MOVES = ['resize', 'click', 'keyup']

interface SpotlightProps {
  step: TargetStep | null
  onMissing?: () => void
}

export function Spotlight({ step, onMissing }: SpotlightProps) {
  const [box, setBox] = useState<DOMRect | null>(null)
  const missing = useRef(onMissing)
  missing.current = onMissing

  useEffect(() => {
    setBox(null)
    if (!step) return
    const { target } = step
    let tries = 0
    const look = () => {
      const control = findTarget(tries++ ? { target } : step)
      if (control) {
        control.scrollIntoView({ block: 'nearest', inline: 'nearest' })
        setBox(control.getBoundingClientRect())
      } else if (tries < TRIES) frame = requestAnimationFrame(look)
      else missing.current?.()
    }
    // A frame later: the ribbon first fits its groups to the new width, or draws another tab.
    const follow = () =>
      requestAnimationFrame(() => {
        if (isShown) setBox(findTarget({ target })?.getBoundingClientRect() ?? null)
      })
    let isShown = true
    let frame = requestAnimationFrame(look)
    for (const type of MOVES) window.addEventListener(type, follow, true)
    return () => {
      isShown = false
      cancelAnimationFrame(frame)
      for (const type of MOVES) window.removeEventListener(type, follow, true)
    }
  }, [step])

  if (!box) return null
  const style = {
    left: box.left - MARGIN,
    top: box.top - MARGIN,
    width: box.width + 2 * MARGIN,
    height: box.height + 2 * MARGIN,
  }
  return createPortal(<div className="spotlight" aria-hidden="true" style={style} />, document.body)
}
