// Lines that several people write in at once. The binding copies letters when it splits, joins or remakes a line; here
// what was typed meanwhile follows its line, with the caret, and stays in its step of undo.
import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { type ProsemirrorBinding, ySyncPluginKey, yUndoPluginKey } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { keepCommonItems } from '../../../lib/commonItems'
import { carryOut } from './carry'
import { OwnDeletions } from './deleted'
import { followInHistory, followMoves } from './history'
import { type Plan, planFor } from './plan'
import { keepLines } from './putBack'
import { recordSeen } from './seen'
import { giveNewLinesTexts, giveOldLineText } from './texts'

function watch(view: EditorView): () => void {
  const binding = ySyncPluginKey.getState(view.state)?.binding as ProsemirrorBinding | undefined
  if (!binding) return () => undefined
  const { doc: ydoc } = binding
  const write = binding._prosemirrorChanged.bind(binding)
  binding._prosemirrorChanged = doc =>
    ydoc.transact(change => {
      const before = binding.mapping.get(binding.type)
      giveOldLineText(binding.type, Array.isArray(before) ? undefined : before, doc)
      write(doc)
      giveNewLinesTexts(change, doc.type.schema)
      recordSeen(change)
    }, ySyncPluginKey)

  const manager = yUndoPluginKey.getState(view.state)?.undoManager
  const forget = manager && keepCommonItems(manager)
  let before = view.state
  let plan: Plan | null = null
  const deletions = new OwnDeletions()
  let hadKeyboard = false
  const onBefore = () => {
    before = view.state
    hadKeyboard = view.hasFocus()
  }
  const onAfter = (change: Y.Transaction) => {
    if (change.local) deletions.note(change)
    else plan = planFor(change, binding, before, view.state.doc, deletions, hadKeyboard)
  }
  const onEnd = () => {
    if (!plan) return
    const { moves, copies, doc } = plan
    const start = Y.getState(ydoc.store, ydoc.clientID)
    const next = plan
    plan = null
    followInHistory(manager, copies)
    if (doc !== view.state.doc) return
    const offer = next.orphans && keepLines(ydoc, view, next, next.orphans)
    carryOut(next, view)
    followMoves(manager, ydoc, moves, start)
    offer?.()
  }
  ydoc.on('beforeTransaction', onBefore)
  ydoc.on('afterTransaction', onAfter)
  ydoc.on('afterAllTransactions', onEnd)
  return () => {
    forget?.()
    ydoc.off('beforeTransaction', onBefore)
    ydoc.off('afterTransaction', onAfter)
    ydoc.off('afterAllTransactions', onEnd)
  }
}

export const SharedLines = Extension.create({
  name: 'sharedLines',
  addProseMirrorPlugins: () => [new Plugin({ view: view => ({ destroy: watch(view) }) })],
})
