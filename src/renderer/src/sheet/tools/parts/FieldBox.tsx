// A frame with a title around some fields of a dialog.

import type { ReactNode } from 'react'
import { trAs } from '../../../i18n'

export function FieldBox({ title, en, children }: { title: string; en?: string; children: ReactNode }) {
  return (
    <fieldset className="field-box">
      <legend>{trAs(title, en)}</legend>
      {children}
    </fieldset>
  )
}
