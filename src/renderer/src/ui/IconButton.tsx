// A small button with an icon alone, as rows of lists have them. A press leaves the focus where it is.

import type { ButtonHTMLAttributes } from 'react'
import type { IconName } from './icons'
import { Icon } from './icons/Icon'
import { stop } from './ribbon/Btn'

interface IconButtonProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  icon: IconName
  name: string // the accessible name, as shown
}

export function IconButton({ icon, name, ...button }: IconButtonProps) {
  return (
    <button type="button" className="icon-btn" aria-label={name} onMouseDown={stop} {...button}>
      <Icon name={icon} size={16} />
    </button>
  )
}
