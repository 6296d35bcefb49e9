// A text field under its caption, for dialogs that read what was typed only at OK.

import type { InputHTMLAttributes } from 'react'
import { FieldRow } from '../../../ui'

interface TextBoxProps extends Omit<InputHTMLAttributes<HTMLInputElement>, 'onChange'> {
  label: string
  en?: string
  value: string
  onChange: (value: string) => void
}

export function TextBox({ label, en, onChange, ...input }: TextBoxProps) {
  return (
    <FieldRow label={label} en={en}>
      <input
        dir={input.type === 'number' || !input.value ? undefined : 'auto'}
        spellCheck={false}
        {...input}
        onChange={({ target }) => onChange(target.value)}
      />
    </FieldRow>
  )
}

/** As a box of one line shows a text: left as it is, it must not lose its line ends. */
export const oneLine = (text: string): string => text.replace(/\s*\n\s*/g, ' ')

/** The count of a "top 10": 10 for what is no number or 0, and at least 1. */
export const typedCount = (text: string): number => Math.max(1, Math.floor(Number(text)) || 10)
