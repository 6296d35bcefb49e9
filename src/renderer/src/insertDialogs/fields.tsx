// What the insert dialogs are made of: labelled fields, the working copy and its live preview.

import { type ReactNode, useMemo, useState } from 'react'
import { type DrawingSpec, renderDrawing } from '../drawing'
import { tr } from '../i18n'
import { FieldRow, selectOnce } from '../ui'
import './insertDialogs.css'

export interface DrawingDialogProps<Spec extends DrawingSpec> {
  spec: Spec
  isChange: boolean // of a drawing that is there already
  onDone: (spec: Spec) => void
  onClose: () => void
}

/** What the button says that ends the dialog. */
export const submitWord = (isChange: boolean) => (isChange ? 'تطبيق' : 'إدراج')

/** A copy of the record, and a function that changes some of its fields. */
export function useDraft<Spec>(spec: Spec): [Spec, (patch: Partial<Spec>) => void] {
  const [draft, setDraft] = useState(spec)
  return [draft, patch => setDraft(before => ({ ...before, ...patch }))]
}

interface ValueProps {
  label: string
  en?: string
  value: string
  onChange: (value: string) => void
}

export function TextField(props: ValueProps & { dir?: 'auto' | 'ltr'; autoFocus?: boolean }) {
  const { label, en, value, onChange, dir = 'auto', autoFocus } = props
  return (
    <FieldRow label={label} en={en}>
      <input
        ref={autoFocus ? selectOnce : undefined}
        dir={dir}
        autoFocus={autoFocus}
        placeholder=" "
        value={value ?? ''}
        onChange={event => onChange(event.target.value)}
      />
    </FieldRow>
  )
}

export function ColorField({ label, en, value, onChange }: ValueProps) {
  return (
    <FieldRow label={label} en={en}>
      <input type="color" value={value} onChange={event => onChange(event.target.value)} />
    </FieldRow>
  )
}

export function Preview({ spec }: { spec: DrawingSpec }) {
  const { src } = useMemo(() => renderDrawing(spec), [spec])
  return (
    <div className="drawing-preview">
      <img src={src} alt={tr('معاينة')} />
    </div>
  )
}

/** The controls of a wide dialog beside the preview. */
export function Columns({ preview, children }: { preview: DrawingSpec; children: ReactNode }) {
  return (
    <div className="dialog-columns">
      <div>{children}</div>
      <Preview spec={preview} />
    </div>
  )
}
