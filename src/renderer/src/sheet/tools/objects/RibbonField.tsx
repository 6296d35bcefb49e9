// A captioned field of the object's tab.

import type { ComponentProps } from 'react'
import { trAs } from '../../../i18n'
import { useController } from '../../commands'
import { CommitInput } from './CommitInput'

/**
 * Puts a caption on a `CommitInput` and gives the focus back to the grid when Enter or Escape ends
 * the typing; numbers are shown as text, a missing value as an empty field.
 */
interface RibbonFieldProps extends Omit<ComponentProps<typeof CommitInput>, 'value' | 'onEnter'> {
  label: string
  en?: string
  value?: string | number
}

export function RibbonField({ label, en, value = '', ...input }: RibbonFieldProps) {
  const ctl = useController()
  return (
    <label>
      <span>{trAs(label, en)}</span>
      <CommitInput {...input} data-ar={label} value={String(value)} onEnter={() => ctl.focusGrid()} />
    </label>
  )
}
