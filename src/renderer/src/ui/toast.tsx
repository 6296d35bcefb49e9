// The toast: a short text near the bottom of the window that goes by itself.

import { type ReactNode, useCallback, useEffect, useRef, useState } from 'react'
import { tr } from '../i18n'

const SHOWN_MS = 3500

/** `toastView` is the element to place in the screen. A new text replaces the old one and stays its full time. */
export function useToast(): { toast: (text: string) => void; toastView: ReactNode } {
  const [{ text, count }, setShown] = useState({ text: '', count: 0 })
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)

  useEffect(() => () => clearTimeout(timer.current), [])
  const toast = useCallback((next: string) => {
    clearTimeout(timer.current)
    const show = (text: string) => setShown(({ count }) => ({ text, count: count + 1 }))
    show(next)
    timer.current = setTimeout(() => show(''), SHOWN_MS)
  }, [])

  // A new element each time: the same words said again are announced again.
  const toastView = text && (
    <div key={count} className="toast" role="status">
      {tr(text)}
    </div>
  )
  return { toast, toastView }
}
