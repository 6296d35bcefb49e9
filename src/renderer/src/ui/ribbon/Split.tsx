// A button paired with a small arrow that opens the rest of its choices.

import type { ReactNode } from 'react'
import { Icon } from '../icons/Icon'
import { optionsOf } from './Btn'
import { Popover } from './Popover'

interface SplitProps {
  button: ReactNode
  label: string // names the options behind the arrow
  disabled?: boolean // the arrow; the button has its own
  children: (close: () => void) => ReactNode
}

export function Split({ button, label, disabled, children }: SplitProps) {
  return (
    <div className="rb-split">
      {button}
      <Popover
        icon={<Icon name="chevron-down" size={11} />}
        label={optionsOf(label)}
        compact
        disabled={disabled}
      >
        {children}
      </Popover>
    </div>
  )
}
