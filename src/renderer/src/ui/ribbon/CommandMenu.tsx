// A menu of commands under titles. It closes before a command runs, so that the focus stays where the command puts it.

import type { ReactNode } from 'react'
import { tr, trAs } from '../../i18n'
import { arrowKeys } from '../focus'
import { classes } from './Btn'

export interface MenuCommand {
  label: string
  en?: string
  icon?: ReactNode
  own?: boolean // the label holds the user's own words, and is shown as it is
  hint?: string // a quiet line under the label
  /** The accessible name in Arabic, where the label alone says too little. */
  name?: string
  checked?: boolean
  disabled?: boolean
  stays?: boolean // the menu stays open
  run: () => unknown
}

/** A `node` is a gallery or a grid among the commands, and closes the menu itself. */
export type MenuRow = MenuCommand | { title: string; en?: string } | { node: ReactNode } | 'line' | false

interface CommandMenuProps {
  rows: readonly MenuRow[]
  close: () => void
}

const menuKeys = arrowKeys('.menu-item:enabled')

export function CommandMenu({ rows, close }: CommandMenuProps) {
  return (
    <div className="menu" onKeyDown={menuKeys}>
      {rows.map((row, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a row keeps its place, also while it is left out
        <MenuEntry key={index} row={row} close={close} />
      ))}
    </div>
  )
}

function MenuEntry({ row, close }: { row: MenuRow; close: () => void }) {
  if (!row) return null
  if (row === 'line') return <div className="menu-line" />
  if ('node' in row) return row.node
  if ('title' in row) return <div className="menu-title">{trAs(row.title, row.en)}</div>
  const { label, en, own, icon, hint, name, checked, disabled, stays, run } = row
  return (
    <button
      type="button"
      aria-roledescription={tr('عنصر قائمة')}
      className={classes('menu-item', checked && 'checked')}
      aria-label={name && tr(name)}
      aria-current={checked || undefined}
      translate={own ? 'no' : undefined}
      data-ar={own ? undefined : (name ?? label)}
      data-en={en}
      disabled={disabled}
      onClick={() => {
        if (!stays) close()
        run()
      }}
    >
      {icon}
      {hint ? (
        <span className="two-lines">
          <b>{trAs(label, en)}</b>
          <small>{tr(hint)}</small>
        </span>
      ) : own ? (
        label
      ) : (
        trAs(label, en)
      )}
    </button>
  )
}
