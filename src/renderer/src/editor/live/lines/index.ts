// Lines that several people write in at once. The binding copies letters when it splits, joins or remakes a line; here
// what was typed meanwhile follows its line, with the caret, and stays in its step of undo.
import { Extension } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { type ProsemirrorBinding, ySyncPluginKey, yUndoPluginKey } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { keepCommonItems } from '../../../lib/yjs'
import { carryOut } from './carry'
import { writeChangedBlocks, writtenDocument } from './changedBlocks'
import { OwnDeletions } from './deleted'
import { followInHistory, followMoves } from './history'
import { followChanges, type Plan, planFor } from './plan'
import { keepLines } from './putBack'
import { recordSeen } from './seen'
import { giveNewLinesTexts, giveOldLineText } from './texts'
import { noteReplacements, replacementIn, writeTyped } from './typed'

function watch(view: EditorView): () => void {
  const binding = ySyncPluginKey.getState(view.state)?.binding as ProsemirrorBinding | undefined
  if (!binding) return () => undefined
  const { doc: ydoc } = binding
  const write = binding._prosemirrorChanged.bind(binding)
  let written: PmNode | null = null
  binding._prosemirrorChanged = doc => {
    const before = writtenDocument(binding)
    if (doc === before) return // asked after every transaction, be it a new selection
    ydoc.transact(change => {
      giveOldLineText(binding.type, before, doc)
      const replacement = replacementIn(view.state)
      const note = replacement && doc !== written && writeTyped(binding, replacement)
      written = doc
      if (!writeChangedBlocks(binding, before, doc)) write(doc)
      if (note) note(doc)
      giveNewLinesTexts(change, doc.type.schema)
      recordSeen(change)
    }, ySyncPluginKey)
  }

  const manager = yUndoPluginKey.getState(view.state)?.undoManager
  const forget = manager && keepCommonItems(manager)
  let before = view.state
  let plan: Plan | null = null
  const deletions = new OwnDeletions()
  let hadKeyboard = false
  const onBefore = ({ local }: Y.Transaction) => {
    if (local) return // such as what an observer adds to a delivery, which is not told to be over yet
    before = view.state
    hadKeyboard = view.hasFocus()
  }
  const onAfter = (change: Y.Transaction) => {
    if (change.local) deletions.note(change)
    else plan = planFor(change, binding, before, view.state.doc, deletions, hadKeyboard)
  }
  const onEnd = () => {
    if (!plan) return
    const { moves, copies } = plan
    const start = Y.getState(ydoc.store, ydoc.clientID)
    const next = plan
    plan = null
    followInHistory(manager, copies)
    followChanges(next, view.state.doc)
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
  addProseMirrorPlugins: () => [noteReplacements(), new Plugin({ view: view => ({ destroy: watch(view) }) })],
})
