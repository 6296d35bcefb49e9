// Steps of the undo history: changes within half a second are one step, and a command is a step of its own.

import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { Selection } from '@tiptap/pm/state'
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

/** Where a document differs from the one before. */
function changedRange(before: PmNode, { content }: PmNode): { from: number; to: number } | null {
  const start = before.content.findDiffStart(content)
  if (start === null) return null
  const end = before.content.findDiffEnd(content)!.b // before `start` where one of several equal lines went
  return { from: Math.min(start, end), to: Math.max(start, end) }
}

/** Brings lines into view that are wholly above or below it. */
function showLines({ view, state }: Editor, from: number, to: number): void {
  const workspace = view.dom.closest('.workspace')
  if (!workspace) return
  const boxOf = (pos: number, side: 1 | -1) => {
    const { node } = view.domAtPos(Selection.near(state.doc.resolve(pos), side).from)
    return (node instanceof Element ? node : node.parentElement!).getBoundingClientRect()
  }
  const [first, last, seen] = [boxOf(from, 1), boxOf(to, -1), workspace.getBoundingClientRect()]
  const { top, height } = first
  if (!height) return // in what is folded away
  if (Math.max(first.bottom, last.bottom) < seen.top || top > seen.bottom)
    workspace.scrollTop += top - seen.top - workspace.clientHeight / 3
}

/**
 * Undo or redo, and shows where: the binding leaves the view alone once the reader has scrolled away from the caret. What was changed
 * elsewhere, as by the pointer, is mostly in front of him, and then the view stays.
 */
export function goInHistory(editor: Editor, way: 'undo' | 'redo'): void {
  const { doc } = editor.state
  editor.chain().focus(null, { scrollIntoView: false })[way]().run()
  const changed = changedRange(doc, editor.state.doc)
  if (!changed) return
  const { $from, $to } = editor.state.selection
  const { from, to } = changed
  // In the lines of the selection, or right beside them.
  if (from <= $to.end() + 1 && to >= $from.start() - 1) editor.commands.scrollIntoView()
  else showLines(editor, from, to)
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
