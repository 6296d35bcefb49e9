// A ribbon button that opens a menu of commands.

import type { ComponentProps } from 'react'
import { CommandMenu, Icon, type IconName, type MenuRow, Popover } from '../../../ui'
import { useSelected } from '../../commands'

interface MenuButtonProps {
  icon: IconName
  label: string
  en?: string
  large?: boolean
  disabled?: boolean
  showLabel?: boolean
  /** Its commands are about the selected cells. */
  isOnCells?: boolean
  /** Asked when the menu opens. */
  rows: () => readonly MenuRow[]
}

export function MenuButton({ icon, isOnCells, rows, ...button }: MenuButtonProps) {
  const Menu = isOnCells ? CellsMenu : CommandMenu
  return (
    <Popover icon={<Icon name={icon} />} {...button}>
      {close => <Menu rows={rows()} close={close} />}
    </Popover>
  )
}

function CellsMenu({ rows, close }: ComponentProps<typeof CommandMenu>) {
  const runOnCells = useSelected(true)
  const guarded = rows.map(row =>
    row && typeof row === 'object' && 'run' in row ? { ...row, run: () => runOnCells(row.run) } : row,
  )
  return <CommandMenu rows={guarded} close={close} />
}
