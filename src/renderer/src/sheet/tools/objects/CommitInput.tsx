// A field that shows a stored text, and hands over what was typed when it is left.

import type { InputHTMLAttributes } from 'react'
import { oneLine } from '../parts'

interface CommitInputProps extends InputHTMLAttributes<HTMLInputElement> {
  value: string
  /** Not for an unchanged text. Until the stored one follows, the field shows the old one again. */
  onCommit: (text: string) => void
  /** Moves the focus elsewhere. */
  onEnter: () => void
}

export function CommitInput({ value, onCommit, onEnter, ...input }: CommitInputProps) {
  const shown = oneLine(value)
  return (
    <input
      key={value}
      dir={input.type === 'number' ? undefined : 'auto'}
      spellCheck={false}
      {...input}
      defaultValue={shown}
      onBlur={({ target }) => {
        const typed = target.value
        target.value = shown
        if (typed !== shown) onCommit(typed)
      }}
      onKeyDown={event => {
        if (event.key === 'Escape') event.currentTarget.value = shown
        else if (event.key !== 'Enter') return
        event.preventDefault() // or the key goes on to write a line break over the active cell
        event.stopPropagation()
        onEnter()
      }}
    />
  )
}
