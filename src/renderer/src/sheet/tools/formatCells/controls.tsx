// The frames that the tabs of Format Cells are laid out with.

import type { ReactNode } from 'react'
import { trAs } from '../../../i18n'

export { FieldBox } from '../parts'

interface TitledProps {
  title: string
  en?: string
  children: ReactNode
}

/** A caption over what is no single field. */
export function Captioned({ title, en, children }: TitledProps) {
  return (
    <div className="field">
      <span>{trAs(title, en)}</span>
      {children}
    </div>
  )
}
