// A ribbon button with its label that opens a menu of commands.

import type { ComponentProps } from 'react'
import { CommandMenu, Icon, type IconName, type MenuRow, Popover } from '../../ui'

interface ActionMenuProps extends Omit<ComponentProps<typeof Popover>, 'children' | 'icon'> {
  icon: IconName
  /** Asked while the menu is open, so they show the present state. */
  rows: (close: () => void) => readonly MenuRow[]
}

export function ActionMenu({ icon, rows, ...button }: ActionMenuProps) {
  return (
    <Popover showLabel icon={<Icon name={icon} />} {...button}>
      {close => <CommandMenu rows={rows(close)} close={close} />}
    </Popover>
  )
}
