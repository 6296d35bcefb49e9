// A text field under its caption, for dialogs that read what was typed only at OK.

import { type ChangeEvent, type InputHTMLAttributes, useLayoutEffect, useRef } from 'react'
import { FieldRow } from '../../../ui'
import { copyFromField, passMark, readField, selectInField, writeField } from '../../commands'

interface TextBoxProps extends Omit<InputHTMLAttributes<HTMLInputElement>, 'onChange'> {
  label: string
  en?: string
  value: string
  onChange: (value: string) => void
}

export function TextBox({ label, en, value, onChange, ...input }: TextBoxProps) {
  const box = useRef<HTMLInputElement>(null)
  const isNumber = input.type === 'number'
  // The box alone holds the marks that keep Arabic pieces of a formula in their places.
  useLayoutEffect(() => {
    if (!isNumber) writeField(box.current!, value)
  })
  const typed = ({ target }: ChangeEvent<HTMLInputElement>) => {
    if (isNumber) return onChange(target.value)
    const { text, start, end } = readField(target)
    if (writeField(target, text)) selectInField(target, start, end)
    onChange(text)
  }
  return (
    <FieldRow label={label} en={en}>
      <input
        ref={box}
        dir={isNumber || !value ? undefined : 'auto'}
        spellCheck={false}
        {...(isNumber && { value })}
        onCopy={event => copyFromField(event.currentTarget, event.nativeEvent)}
        onCut={event => copyFromField(event.currentTarget, event.nativeEvent)}
        {...input}
        onKeyDown={event => {
          passMark(event.currentTarget, event.key)
          input.onKeyDown?.(event)
        }}
        onChange={typed}
      />
    </FieldRow>
  )
}

/** As a box of one line shows a text: left as it is, it must not lose its line ends. */
export const oneLine = (text: string): string => text.replace(/\s*\n\s*/g, ' ')

/** The count of a "top 10": 10 for what is no number or 0, and at least 1. */
export const typedCount = (text: string): number => Math.max(1, Math.floor(Number(text)) || 10)
