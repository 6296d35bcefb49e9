// A ribbon button.

import { createContext, type MouseEvent, type ReactNode, use } from 'react'
import { english, nameInOrder, tr, trAs, trWith } from '../../i18n'

const PANE_FIELD = '.side-pane :is(input, textarea)'

/** A press on a control of the ribbon leaves the focus and the selection in the document. */
export function stop(event: MouseEvent): void {
  event.preventDefault()
  const { activeElement } = document
  // A pane's field lets go of it: Ctrl+Z is about what the command will have changed.
  if (activeElement instanceof HTMLElement && activeElement.matches(PANE_FIELD)) activeElement.blur()
}

export const classes = (...names: (string | false | undefined)[]) => names.filter(Boolean).join(' ')

/** Greys every button and menu inside. */
export const ControlsOff = createContext(false)

export interface BtnProps {
  icon?: ReactNode
  label: string // Arabic; also the accessible name, by which macros and help find the control
  /** English, where the Arabic word has another meaning in the interface table. */
  en?: string
  showLabel?: boolean
  large?: boolean // icon above the label
  active?: boolean // absent: the button has no pressed state at all
  isOpen?: boolean // of a button that opens a pane or a list, and closes it again
  isTool?: boolean // for the next press in the document: a double click takes it up, and doesn't put it down again
  disabled?: boolean
  onClick?: () => void
  shortcut?: string // a key chord such as "Ctrl+S", for the tooltip
  tip?: string // the whole tooltip, where it is not the label
}

export function Btn(props: BtnProps) {
  const { icon, label, en, showLabel, large, active, isOpen, isTool, disabled, onClick, shortcut, tip } =
    props
  const name = trAs(label, en)
  const isOff = use(ControlsOff)
  const title = shortcut ? nameInOrder(`${name} (${shortcut})`) : name
  return (
    <button
      type="button"
      className={classes('rb', large && 'large', (active || isOpen) && 'active')}
      aria-label={name}
      aria-pressed={active}
      aria-expanded={isOpen}
      title={tip ? tr(tip) : title}
      data-ar={label}
      data-en={en}
      data-once={isTool || undefined}
      disabled={disabled || isOff}
      onMouseDown={stop}
      onClick={onClick}
    >
      {icon}
      {(showLabel || large) && <span className="rb-label">{name}</span>}
    </button>
  )
}

/** The name of the options that belong to something: «خيارات الخط», "Font options". */
export const optionsOf = (label: string) => (label.startsWith('خيارات ') ? label : `خيارات ${label}`)
export const optionsName = (label: string, en?: string) =>
  english && en ? trWith('خيارات {0}', en) : tr(optionsOf(label))
