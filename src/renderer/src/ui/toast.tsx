// The toast: a short text near the bottom of the window that goes by itself.

import { type ReactNode, useCallback, useEffect, useRef, useState } from 'react'
import { tr } from '../i18n'

const SHOWN_MS = 3500
/** Long enough to read it and reach its button. */
const WITH_ACTION_MS = 10_000

export interface ToastAction {
  label: string
  run: () => void
}

/** An empty text takes the toast away. */
export type ShowToast = (text: string, action?: ToastAction) => void

/** `toastView` is the element to place in the screen. A new text replaces the old one and stays its full time. */
export function useToast(): { toast: ShowToast; toastView: ReactNode } {
  const [{ text, action, count }, setShown] = useState<{ text: string; action?: ToastAction; count: number }>(
    {
      text: '',
      count: 0,
    },
  )
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)

  useEffect(() => () => clearTimeout(timer.current), [])
  const toast = useCallback<ShowToast>((next, nextAction) => {
    clearTimeout(timer.current)
    const show = (text: string, action?: ToastAction) =>
      setShown(({ count }) => ({ text, action, count: count + 1 }))
    show(next, nextAction)
    timer.current = setTimeout(() => show(''), nextAction ? WITH_ACTION_MS : SHOWN_MS)
  }, [])

  // A new element each time: the same words said again are announced again.
  const toastView = text && (
    <div key={count} className="toast" role="status">
      {tr(text)}
      {action && (
        <button
          type="button"
          onMouseDown={event => event.preventDefault()} // the keyboard stays where it is
          onClick={() => {
            toast('')
            action.run()
          }}
        >
          {tr(action.label)}
        </button>
      )}
    </div>
  )
  return { toast, toastView }
}
