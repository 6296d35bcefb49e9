// Drop-downs of the ribbon. Each closes before the command of its entry runs.

import type { ComponentProps, ReactNode } from 'react'
import { trAs } from '../../../i18n'
import {
  type Choice,
  ChoiceMenu,
  type ChoiceValue,
  Icon,
  type IconName,
  Popover,
  Swatches,
} from '../../../ui'

/**
 * Puts three kinds of content into a `Popover`: a list of choices, a palette of colours, and free
 * menu entries. `Popover` hands its content a `close` function, which is called before the
 * caller's handler. `ChoiceDrop` and `SwatchDrop` see to that themselves, while the children of
 * `MenuDrop` receive `close` and must pass it on, to `MenuItem` or through `closing`. `DropProps`
 * leaves out `children` because the first two supply their own.
 */
export type DropProps = Omit<ComponentProps<typeof Popover>, 'children'>

/** For the entries of galleries: closes the panel, then runs. */
export const closing =
  <Args extends unknown[]>(close: () => void, run: (...args: Args) => unknown) =>
  (...args: Args): void => {
    close()
    run(...args)
  }

interface ChoiceDropProps<T extends ChoiceValue> extends DropProps {
  options: readonly Choice<T>[]
  current?: T
  onPick: (value: T) => void
}

export function ChoiceDrop<T extends ChoiceValue>({ options, current, onPick, ...drop }: ChoiceDropProps<T>) {
  return (
    <Popover {...drop}>
      {close => (
        <ChoiceMenu
          options={options}
          current={current}
          onPick={value => {
            close()
            onPick(value)
          }}
        />
      )}
    </Popover>
  )
}

interface SwatchDropProps extends DropProps {
  colors: readonly string[]
  current?: string
  clearLabel: string
  /** Null for the clear entry. */
  onPick: (color: string | null) => void
}

export function SwatchDrop({ colors, current, clearLabel, onPick, ...drop }: SwatchDropProps) {
  return (
    <Popover {...drop}>
      {close => {
        // Both callbacks of `Swatches` meet here. The clear entry carries no colour of its own, so
        // it arrives as null.
        const pick = (color: string | null) => {
          close()
          onPick(color)
        }
        return (
          <Swatches
            colors={colors}
            current={current}
            clearLabel={clearLabel}
            onPick={pick}
            onClear={() => pick(null)}
          />
        )
      }}
    </Popover>
  )
}

export function MenuDrop({ children, ...drop }: ComponentProps<typeof Popover>) {
  return <Popover {...drop}>{close => <div className="menu">{children(close)}</div>}</Popover>
}

interface MenuItemProps {
  label: string
  en?: string
  icon?: IconName
  checked?: boolean
  disabled?: boolean
  /**
   * Without it the entry still runs, but leaves the panel as it is.
   */
  close?: () => void
  onClick: () => void
}

/**
 * With `checked` left out, React omits `aria-pressed`, and the entry is a plain command. False is
 * written out as "false", which makes it a toggle that is off.
 */
export function MenuItem({ label, en, icon, checked, disabled, close, onClick }: MenuItemProps): ReactNode {
  return (
    <button
      type="button"
      className={checked ? 'menu-item checked' : 'menu-item'}
      aria-pressed={checked}
      data-ar={label}
      data-en={en}
      disabled={disabled}
      onClick={() => {
        close?.()
        onClick()
      }}
    >
      {icon && <Icon name={icon} size={18} />}
      {trAs(label, en)}
    </button>
  )
}
