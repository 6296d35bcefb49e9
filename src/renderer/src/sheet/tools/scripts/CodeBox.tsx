// The code of a script beside its line numbers.

import type { KeyboardEvent } from 'react'
import { tr } from '../../../i18n'
import { chordsOf } from '../../../lib/chords'

interface CodeBoxProps {
  code: string
  onChange: (code: string) => void
}

/** In px, as scripts.css sets them. */
const LINE_HEIGHT = 18.75
const PADDING = 24

function indent(event: KeyboardEvent): void {
  if (!chordsOf(event.nativeEvent).includes('Tab')) return
  event.preventDefault()
  // Unlike a new value, this leaves the box its undo history.
  document.execCommand('insertText', false, '  ')
}

export function CodeBox({ code, onChange }: CodeBoxProps) {
  const lines = code.split('\n').length
  return (
    <div className="script-code" dir="ltr" translate="no">
      <pre aria-hidden="true">{Array.from({ length: lines }, (_, i) => i + 1).join('\n')}</pre>
      <textarea
        aria-label={tr('نص السكربت')}
        wrap="off"
        spellCheck={false}
        style={{ height: lines * LINE_HEIGHT + PADDING }}
        value={code}
        onChange={({ target }) => onChange(target.value)}
        onKeyDown={indent}
      />
    </div>
  )
}
