// A button paired with a small arrow that opens the rest of its choices.

import type { ReactNode } from 'react'
import { Icon } from '../icons/Icon'
import { optionsName, optionsOf } from './Btn'
import { Popover } from './Popover'

interface SplitProps {
  button: ReactNode
  label: string // names the options behind the arrow
  en?: string
  disabled?: boolean // the arrow; the button has its own
  children: (close: () => void) => ReactNode
}

export function Split({ button, label, en, disabled, children }: SplitProps) {
  return (
    <div className="rb-split">
      {button}
      <Popover
        icon={<Icon name="chevron-down" size={11} />}
        label={optionsOf(label)}
        en={en && optionsName(label, en)}
        compact
        disabled={disabled}
      >
        {children}
      </Popover>
    </div>
  )
}
