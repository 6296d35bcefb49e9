// A titled group of ribbon controls, with an optional launcher for more options. Where the ribbon has no room for it, it
// is one button that opens the rest.

import { type CSSProperties, type MouseEvent, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { trAs } from '../../i18n'
import { focusables } from '../focus'
import type { IconName } from '../icons'
import { Icon } from '../icons/Icon'
import { optionsName, optionsOf, stop } from './Btn'
import { placeUnder } from './Popover'
import { useDropDown } from './useDropDown'

interface GroupProps {
  title: string
  en?: string
  /** Where its first control has no icon of its own. */
  icon?: IconName
  children?: ReactNode
  onMore?: () => void
}

const GAP = 4 // px under the ribbon

export function Group({ title, en, icon, children, onMore }: GroupProps) {
  const name = trAs(title, en)
  const { open, byKeyboard, root, button, toggle, close } = useDropDown(':scope > .rb-group-content')
  const content = useRef<HTMLDivElement>(null)
  const [place, setPlace] = useState<CSSProperties>()
  const closing = useRef(close)
  closing.current = close

  useLayoutEffect(() => {
    if (!open || !root.current || !content.current) return
    const box = root.current.getBoundingClientRect()
    setPlace(placeUnder(box, content.current, box.height + GAP))
    if (byKeyboard) focusables(content.current)[0]?.focus()
    // Another width may have room for the group.
    const listening = new AbortController()
    window.addEventListener('resize', () => closing.current(), { signal: listening.signal })
    return () => listening.abort()
  }, [open, byKeyboard, root])

  /** A command was chosen; a menu inside stays until its own is. */
  const onClick = ({ target, currentTarget }: MouseEvent<HTMLElement>) => {
    const pressed = open && (target as Element).closest('button:not([aria-haspopup])')
    if (!pressed || !currentTarget.contains(pressed)) return
    requestAnimationFrame(() => root.current?.querySelector('.popover') || close())
  }
  return (
    <div
      ref={root}
      className="rb-group"
      role="group"
      aria-label={name}
      data-ar={title}
      data-en={en}
      data-open={open || undefined}
    >
      <button
        ref={button}
        type="button"
        className="rb large rb-fold"
        aria-haspopup="true"
        aria-expanded={open}
        data-ar="" // no control that a macro could name
        onMouseDown={stop}
        onClick={toggle}
      >
        <span className="rb-fold-icon" aria-hidden="true">
          {icon && <Icon name={icon} />}
        </span>
        <span className="rb-label">{name}</span>
        <Icon name="chevron-down" size={11} />
      </button>
      <div
        ref={content}
        className="rb-group-content"
        style={open ? place : undefined}
        onClick={onClick}
        onBlur={({ relatedTarget }) => {
          if (open && relatedTarget && !root.current?.contains(relatedTarget)) close()
        }}
      >
        <div className="rb-group-body">{children}</div>
        <div className="rb-group-title">
          <span>{name}</span>
          {onMore && (
            <button
              type="button"
              className="rb-launcher"
              aria-label={optionsName(title, en)}
              title={optionsName(title, en)}
              data-ar={optionsOf(title)}
              onMouseDown={stop}
              onClick={onMore}
            >
              <Icon name="launcher" size={11} />
            </button>
          )}
        </div>
      </div>
    </div>
  )
}
