// Steps of the undo history: changes within half a second are one step, and a command is a step of its own.

import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import type { EditorState } from '@tiptap/pm/state'
import { yUndoPluginKey } from '@tiptap/y-tiptap'
import type { UndoManager } from 'yjs'
import { endStep } from './history'

const historyOf = (editor: Editor): UndoManager | undefined =>
  editor.isDestroyed ? undefined : yUndoPluginKey.getState(editor.state)?.undoManager

// Read after every key: the framework's own question makes all of its commands each time.
export const canUndo = (editor: Editor): boolean => !!historyOf(editor)?.undoStack.length
export const canRedo = (editor: Editor): boolean => !!historyOf(editor)?.redoStack.length

/** What comes from now on is another step. */
export function splitHistory(editor: Editor): void {
  const history = historyOf(editor)
  if (history) endStep(history)
}

/** Whether a document differs from the one before in the lines of the selection, or right beside them. */
function isChangedAtSelection(before: PmNode, { doc, selection }: EditorState): boolean {
  const start = before.content.findDiffStart(doc.content)
  if (start === null) return false
  const end = before.content.findDiffEnd(doc.content)!.b // before `start` where one of several equal lines went
  const { $from, $to } = selection
  return Math.min(start, end) <= $to.end() + 1 && Math.max(start, end) >= $from.start() - 1
}

/**
 * Undo or redo, and shows where: the binding leaves the view alone once the reader has scrolled away from the caret. What was changed
 * elsewhere, as by the pointer, is in front of him.
 */
export function goInHistory(editor: Editor, way: 'undo' | 'redo'): void {
  const { doc } = editor.state
  editor.chain().focus(null, { scrollIntoView: false })[way]().run()
  if (isChangedAtSelection(doc, editor.state)) editor.commands.scrollIntoView()
}

/** All that `change` writes, to the text or the settings, is one step, however long it takes. Calls may nest. */
export function asOneStep<T>(editor: Editor, change: () => T): T {
  const history = historyOf(editor)
  if (!history || history.captureTimeout === Number.POSITIVE_INFINITY) return change()
  const { captureTimeout } = history
  endStep(history)
  history.captureTimeout = Number.POSITIVE_INFINITY
  try {
    return change()
  } finally {
    history.captureTimeout = captureTimeout
    endStep(history)
  }
}
