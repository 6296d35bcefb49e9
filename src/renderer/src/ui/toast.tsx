// The toast: a short text near the bottom of the window that goes by itself.

import { type ReactNode, useCallback, useEffect, useRef, useState } from 'react'
import { tr } from '../i18n'

const SHOWN_MS = 3500
/** Long enough to read it and reach its button. Counted from when somebody is there: others may have caused it. */
const WITH_ACTION_MS = 10_000
const SIGNS_OF_LIFE = ['keydown', 'pointermove', 'pointerdown']

export interface ToastAction {
  label: string
  run: () => void
}

/** An empty text takes the toast away. */
export type ShowToast = (text: string, action?: ToastAction) => void

function after(then: () => void, ms: number): () => void {
  const timer = setTimeout(then, ms)
  return () => clearTimeout(timer)
}

function afterSignOfLife(then: () => void, ms: number): () => void {
  let stop = () => {
    for (const type of SIGNS_OF_LIFE) removeEventListener(type, begin, true)
  }
  const begin = () => {
    stop()
    stop = after(then, ms)
  }
  for (const type of SIGNS_OF_LIFE) addEventListener(type, begin, true)
  return () => stop()
}

/** `toastView` is the element to place in the screen. A new text replaces the old one and stays its full time. */
export function useToast(): { toast: ShowToast; toastView: ReactNode } {
  const [{ text, action, count }, setShown] = useState<{ text: string; action?: ToastAction; count: number }>(
    {
      text: '',
      count: 0,
    },
  )
  const stopWaiting = useRef<() => void>(undefined)

  useEffect(() => () => stopWaiting.current?.(), [])
  const toast = useCallback<ShowToast>((next, nextAction) => {
    stopWaiting.current?.()
    const show = (text: string, action?: ToastAction) =>
      setShown(({ count }) => ({ text, action, count: count + 1 }))
    show(next, nextAction)
    const hide = () => show('')
    stopWaiting.current = nextAction ? afterSignOfLife(hide, WITH_ACTION_MS) : after(hide, SHOWN_MS)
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
