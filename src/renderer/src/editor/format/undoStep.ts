// Steps of the undo history: changes within half a second are one step, and a command is a step of its own.

import type { Editor } from '@tiptap/core'
import { yUndoPluginKey } from '@tiptap/y-tiptap'

/** What comes from now on is another step. */
export function splitHistory(editor: Editor): void {
  if (!editor.isDestroyed) yUndoPluginKey.getState(editor.state)?.undoManager.stopCapturing()
}

export function asOneStep<T>(editor: Editor, change: () => T): T {
  splitHistory(editor)
  const done = change()
  splitHistory(editor)
  return done
}
