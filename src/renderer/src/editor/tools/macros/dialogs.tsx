// The two dialogs of macros, as the word processor opens them.

import { MacrosDialog, RecordMacroDialog } from '../../../macros'
import type { PaneProps } from '../../actions'

const CLOSING_MS = 80 // until the dialog has given the keyboard back

export function MacroList({ actions, onClose }: PaneProps) {
  return (
    <MacrosDialog
      ydoc={actions.ydoc}
      onClose={onClose}
      onRun={macro => {
        onClose()
        setTimeout(() => actions.macros.play(macro), CLOSING_MS)
      }}
    />
  )
}

export function NewMacro({ actions, onClose }: PaneProps) {
  return (
    <RecordMacroDialog
      ydoc={actions.ydoc}
      onClose={onClose}
      onStart={draft => {
        onClose()
        actions.macros.start(draft)
      }}
    />
  )
}
