// A ribbon button that opens a floating panel.

import {
  type CSSProperties,
  type KeyboardEvent as ReactKeyboardEvent,
  type ReactNode,
  use,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { trAs } from '../../i18n'
import { goToTyped, keepTabInside } from '../focus'
import { gridKeys } from '../gridKeys'
import { ControlsOff, classes, stop } from './Btn'
import { isChord } from './menuFocus'
import { useDropDown } from './useDropDown'

interface PopoverProps {
  icon?: ReactNode
  label: string
  en?: string
  showLabel?: boolean
  large?: boolean
  disabled?: boolean
  active?: boolean // only the pressed look
  indicator?: string // a colour, shown as a bar under the icon
  compact?: boolean // narrow: the arrow of a split button
  /** Built each time the panel opens, so it always shows the present state. */
  children: (close: () => void) => ReactNode
}

export function Popover(props: PopoverProps) {
  const { icon, label, en, showLabel, large, disabled, active, indicator, compact, children } = props
  const { open, byKeyboard, root, button, toggle, choose } = useDropDown(':scope > .popover')
  const name = trAs(label, en)
  const isOff = use(ControlsOff)

  return (
    <div className="popover-root" ref={root}>
      <button
        ref={button}
        type="button"
        className={classes('rb', large && 'large', compact && 'compact', active && 'active')}
        aria-label={name}
        aria-expanded={open}
        aria-haspopup="true"
        title={name}
        data-ar={label}
        data-en={en}
        disabled={disabled || isOff}
        onMouseDown={stop}
        onClick={toggle}
      >
        <span className="rb-icon-stack">
          {icon}
          {indicator && <span className="rb-indicator" style={{ backgroundColor: indicator }} />}
        </span>
        {(showLabel || large) && <span className="rb-label">{name}</span>}
      </button>
      {open && (
        <Panel root={root} drop={large ? LARGE_DROP : DROP} takeFocus={byKeyboard}>
          {children(choose)}
        </Panel>
      )}
    </div>
  )
}

const DROP = 34 // px from the top of the root to the panel
const LARGE_DROP = 68
const EDGE = 6 // px kept free at the window's edges
const LEAST_HEIGHT = 120
const FIELDS = 'input, select, textarea, [contenteditable="true"]'
const FIRST = '.menu-item.checked, .menu-item, input, select, textarea, button'

interface PanelProps {
  root: { current: HTMLElement | null }
  drop: number
  takeFocus: boolean
  children: ReactNode
}

function Panel({ root, drop, takeFocus, children }: PanelProps) {
  const panel = useRef<HTMLDivElement>(null)
  const [place, setPlace] = useState<CSSProperties>({ visibility: 'hidden' })

  useLayoutEffect(() => {
    const element = panel.current
    if (!element || !root.current) return
    setPlace(placeUnder(root.current.getBoundingClientRect(), element, drop))
  }, [root, drop])

  const placed = place.visibility !== 'hidden'
  useLayoutEffect(() => {
    // Entries that are still to come are reached from the panel itself.
    if (placed && takeFocus) (panel.current?.querySelector<HTMLElement>(FIRST) ?? panel.current)?.focus()
  }, [placed, takeFocus])

  return (
    <div
      ref={panel}
      className="popover"
      tabIndex={-1}
      style={place}
      onKeyDownCapture={gridKeys}
      onKeyDown={panelKeys}
      onMouseDown={event => {
        if (!(event.target as Element).closest(FIELDS)) event.preventDefault()
      }}
    >
      {children}
    </div>
  )
}

/** Tab stays inside, and letters go to the entries that begin with them. */
export function panelKeys(event: ReactKeyboardEvent<HTMLElement>): void {
  keepTabInside(event)
  const isField = (event.target as Element).matches(FIELDS)
  if (event.defaultPrevented || isField || isChord(event) || event.key.length > 1 || event.key === ' ') return
  goToTyped(event.currentTarget, event.key)
}

/** Under the root's start edge, moved sideways into the window; upwards where there is hardly room below. */
export function placeUnder(root: DOMRect, panel: HTMLElement, drop: number): CSSProperties {
  const top = root.top + drop
  const below = window.innerHeight - EDGE - top
  const above = root.top - 2 * EDGE
  const upwards = below < Math.min(panel.getBoundingClientRect().height, LEAST_HEIGHT) && above > below
  const maxHeight = upwards ? above : Math.max(LEAST_HEIGHT, below)
  const width = widthWithin(panel, maxHeight)
  const rtl = getComputedStyle(panel).direction === 'rtl'
  const start = rtl ? root.right - width : root.left
  const furthest = Math.max(EDGE, window.innerWidth - EDGE - width)
  const left = Math.min(Math.max(start, EDGE), furthest)
  if (upwards) return { left, bottom: window.innerHeight - root.top + EDGE, maxHeight }
  return { left, top, maxHeight }
}

/** A panel that has to scroll is wider by its scroll bar. */
function widthWithin(panel: HTMLElement, maxHeight: number): number {
  const before = panel.style.maxHeight
  panel.style.maxHeight = `${maxHeight}px`
  const { width } = panel.getBoundingClientRect()
  panel.style.maxHeight = before
  return width
}
