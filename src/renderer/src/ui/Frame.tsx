// The frame of every dialog: a dimmed backdrop and a box. Dialogs with a layout of their own are built on it.

import { type FormEvent, type KeyboardEvent, type MouseEvent, type ReactNode, useRef } from 'react'
import { createPortal } from 'react-dom'
import { keepTabInside, useFocusInside, useFocusPassedOn } from './focus'
import { pressWasTaken, useFrameLayer } from './layers'

interface FrameProps {
  label: string // the accessible name, as shown
  className?: string // beside "modal": "modal-wide" or a class of the dialog's own
  /**
   * Escape or a press on the backdrop, unless that would lose what was entered in a form. The owner stops drawing the frame.
   * Without it only its buttons end it.
   */
  onClose?: () => void
  /** For a dialog that holds much work and is no form: a stray press beside it loses nothing. */
  ignoresBackdrop?: boolean
  /** When given, the box is a form: Enter in a field submits. */
  onSubmit?: () => void
  /** Above every other frame: the short questions of the dialog service. */
  above?: boolean
  children: ReactNode
}

const LISTS = 'select, [role="listbox"]'

// Two places at the end of the page, so that drawing order is the order in which frames stand.
const places = new Map<string, HTMLElement>()

function place(id: 'frames' | 'questions'): HTMLElement {
  let element = places.get(id)
  if (!element) {
    element = document.createElement('div')
    element.id = id
    places.set(id, element)
  }
  if (!element.isConnected) {
    if (id === 'frames') document.body.insertBefore(element, places.get('questions') ?? null)
    else document.body.append(element)
  }
  return element
}

/** Hides the open dialogs, as they are, while the user works behind them. Gives what brings them back. */
export function setFramesAside(): () => void {
  const frames = [...document.querySelectorAll('.modal-backdrop')]
  for (const frame of frames) frame.classList.replace('modal-backdrop', 'modal-aside')
  return () => {
    for (const frame of frames) frame.classList.replace('modal-aside', 'modal-backdrop')
  }
}

export function Frame({ label, className, onClose, ignoresBackdrop, onSubmit, above, children }: FrameProps) {
  const box = useRef<any>(null)
  useFocusInside(box)
  useFrameLayer(box, () => onClose?.())
  useFocusPassedOn(box)

  // What happens in a dialog is no business of the ribbon or pane that opened it.
  const stay = (event: { stopPropagation: () => void }) => event.stopPropagation()
  const holdsEntries = useRef(false)
  const onInput = (event: FormEvent) => {
    if (event.currentTarget.contains(event.target as Node)) holdsEntries.current = true
  }
  const onBackdrop = (event: MouseEvent) => {
    event.stopPropagation()
    const isKept = ignoresBackdrop || (onSubmit && holdsEntries.current)
    if (!isKept && event.target === event.currentTarget && !pressWasTaken(event)) onClose?.()
  }
  const submit = (event: FormEvent) => {
    event.preventDefault()
    event.stopPropagation()
    onSubmit?.()
  }

  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    keepTabInside(event)
    if (!onSubmit || event.key !== 'Enter' || event.defaultPrevented) return
    // The browser submits from fields alone, not from lists or the box itself. An open list takes the key itself.
    const { target, currentTarget: box } = event
    const isList = (target as Element).matches(LISTS) && box.contains(target as Element)
    if (!isList && target !== box) return
    event.preventDefault()
    box.querySelector<HTMLElement>('[type="submit"]')?.click()
  }

  const Box = onSubmit ? 'form' : 'div'
  return createPortal(
    <div className="modal-backdrop" onMouseDown={onBackdrop} onClick={stay} onPointerDown={stay}>
      <Box
        ref={box}
        className={['modal', className].filter(Boolean).join(' ')}
        role="dialog"
        aria-modal="true"
        aria-label={label}
        tabIndex={-1}
        onKeyDown={onKeyDown}
        onInput={onInput}
        onSubmit={onSubmit && submit}
      >
        {children}
      </Box>
    </div>,
    place(above ? 'questions' : 'frames'),
  )
}
