// A ribbon button that opens a menu of commands.

import { CommandMenu, Icon, type IconName, type MenuRow, Popover } from '../../../ui'

interface MenuButtonProps {
  icon: IconName
  label: string
  en?: string
  large?: boolean
  disabled?: boolean
  showLabel?: boolean
  /** Asked when the menu opens. */
  rows: () => readonly MenuRow[]
}

export function MenuButton({ icon, rows, ...button }: MenuButtonProps) {
  return (
    <Popover icon={<Icon name={icon} />} {...button}>
      {close => <CommandMenu rows={rows()} close={close} />}
    </Popover>
  )
}
