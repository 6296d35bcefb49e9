// Lines that several people write in at once. The binding copies letters when it splits, joins or remakes a line; here
// what was typed meanwhile follows its line, with the caret, and stays in its step of undo.
//
// An edit of this user is written so that others can follow it: letter by letter (`typed.ts`), moved blocks as a whole
// (`moved.ts`), with a note of which letters are copies of which (`copied.ts`, `editor/undo/copies.ts`) and of what he had
// seen (`seen.ts`).
//
// A delivery of others is put right by the device whose user wrote what it tears: `letters.ts` reads the lines before and
// after it, `plan.ts` finds where letters and lines belong (`rebase.ts`, `lineMoves.ts`) and which are gone (`orphaned.ts`),
// and `carry.ts` does it. Of a deleted line the smallest whole comes back, such as a row or a table (`wholes.ts`,
// `putBack.ts`).
import { type Editor, Extension } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { type ProsemirrorBinding, ySyncPluginKey, yUndoPluginKey } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { deliveryOf } from '../../../../../common/sync'
import { bringsCopies, keyOf, Lineage, logMoves, logOf, logSpans, restoredIn } from '../../undo/copies'
import { leftBy, noteCarried } from '../../undo/othersWords'
import { carryOut } from './carry'
import { writeChangedBlocks, writtenDocument } from './changedBlocks'
import { logCopies } from './copied'
import { OwnDeletions } from './deleted'
import { dropEmptied } from './emptied'
import { copiesMade, followInHistory } from './history'
import { lateWords } from './late'
import { readLetters } from './letters'
import { writeMovedBlocks } from './moved'
import { followChanges, type Plan, planFor } from './plan'
import { keepLines } from './putBack'
import { movesLines, seenIn, tellSeen, type Unseen, unseenIn } from './seen'
import { giveNewLinesTexts, giveOldLineText } from './texts'
import { lastEditIn, noteEdits, writeTyped } from './typed'

/** The origin of what only tells others of an edit. */
const TELLING = 'telling'

/** Only one editor of a document puts its lines right: the one with the keyboard, or the first. */
const editors = new WeakMap<Y.Doc, Set<EditorView>>()

function isActing(ydoc: Y.Doc, view: EditorView): boolean {
  const all = [...editors.get(ydoc)!]
  return view === (all.find(each => each.hasFocus()) ?? all[0])
}

/** A change that is still being made, as it will be told. */
const soFar = (change: Y.Transaction): Y.Transaction =>
  Object.create(change, {
    deleteSet: { value: Y.mergeDeleteSets([change.deleteSet]) },
    afterState: {
      value: new Map([[change.doc.clientID, Y.getState(change.doc.store, change.doc.clientID)]]),
    },
  })

function watch(view: EditorView, editor: Editor): () => void {
  const binding = ySyncPluginKey.getState(view.state)?.binding as ProsemirrorBinding | undefined
  if (!binding) return () => undefined
  const { doc: ydoc } = binding
  const { schema } = view.state
  logOf(ydoc)
  const write = binding._prosemirrorChanged.bind(binding)
  let written: PmNode | null = null
  binding._prosemirrorChanged = doc => {
    const before = writtenDocument(binding)
    if (doc === before) return // asked after every transaction, be it a new selection
    ydoc.transact(change => {
      giveOldLineText(binding.type, before, doc)
      const edit = lastEditIn(view.state)
      const hasMoved = writeMovedBlocks(binding, before, doc)
      const note = !hasMoved && edit && doc !== written && writeTyped(binding, edit.replacements)
      written = doc
      if (!writeChangedBlocks(binding, before, doc)) write(doc)
      if (note) note(doc)
      giveNewLinesTexts(change, schema)
      if (edit && movesLines(change))
        logCopies(
          ydoc,
          readLetters(soFar(change), binding.type, doc, () => false),
          edit,
          doc,
        )
      tellSeen(ydoc, seenIn(change))
    }, ySyncPluginKey)
  }

  const manager = yUndoPluginKey.getState(view.state)?.undoManager
  let before = view.state
  let plan: Plan | null = null
  /** What an undo has to tell the others, when it is over. */
  let tell: (() => void) | null = null
  const deletions = new OwnDeletions()
  /** What is deleted meanwhile is not this user's wish. */
  let isMending = false
  /** Letters of which a copy was taken away here because another one stood. */
  const keptFor = new Set<string>()
  let hadKeyboard = false
  const isUndo = ({ origin }: Y.Transaction) => !!manager && origin === manager
  const isLetter = ({ content }: Y.Item) => {
    const type = content instanceof Y.ContentType ? content.type : null
    const node = type instanceof Y.XmlElement && schema.nodes[type.nodeName]
    return content instanceof Y.ContentString || (!!node && (node.isTextblock || node.isLeaf))
  }

  const onBefore = (change: Y.Transaction) => {
    // Not what an observer adds to a delivery, which is not told to be over yet.
    if (change.local && !isUndo(change)) return
    before = view.state
    hadKeyboard = view.hasFocus()
  }
  const onAfter = (change: Y.Transaction) => {
    if (change.local && !isMending) deletions.note(change)
    if ((change.local && !isUndo(change)) || !isActing(ydoc, view)) return
    const restored = restoredIn(change, isLetter)
    const left = isUndo(change) ? leftBy(manager!.currStackItem) : undefined
    const unseen = left ? unseenBy(left) : unseenIn(change)
    if (left) {
      const seen = seenIn(change)
      tell = () => {
        logSpans(ydoc, restored)
        tellSeen(ydoc, seen)
      }
    }
    if (!unseen && !bringsCopies(change) && !deliveryOf(change)?.stateVector) return
    const lineage = new Lineage(change, restored)
    const givingWay = lineage.givingWay(deletions.has)
    const isKeeper = (id: Y.ID) => keptFor.has(keyOf(lineage.rootOf(id)))
    const late = lateWords(change, lineage)
    if (!unseen && !givingWay.length && !late.length) return
    const { doc } = view.state
    plan = planFor({
      change,
      binding,
      before,
      doc,
      unseen,
      lineage,
      givingWay,
      late,
      isKeeper,
      hasKeyboard: hadKeyboard,
      left,
    })
    if (plan) plan.isUndo = !!left
    for (const { id, heir } of givingWay) if (heir) keptFor.add(keyOf(lineage.rootOf(id)))
  }
  const onEnd = () => {
    const [telling, next] = [tell, plan]
    tell = plan = null
    if (telling) ydoc.transact(telling, TELLING)
    if (!next) return
    isMending = true
    const offer = mend(next)
    isMending = false
    offer?.()
  }
  /** Answers how the user is told of words that have lost their place. */
  const mend = (next: Plan): (() => void) | null => {
    const { moves, lineMoves, copies, lines, orphans, isUndo = false } = next
    const start = Y.getState(ydoc.store, ydoc.clientID)
    try {
      followInHistory(manager, copies)
      followChanges(next, view.state.doc)
      const offer = orphans && keepLines(ydoc, editor, next, orphans)
      carryOut(next, view, isUndo)
      const made = copiesMade(ydoc, [...moves, ...lineMoves], start)
      followInHistory(manager, made)
      for (const [letter, copy] of made) noteCarried(ydoc, letter, copy)
      logMoves(ydoc, made)
      const drop = (change: Y.Transaction) => {
        change.meta.set('addToHistory', isUndo)
        dropEmptied(ydoc, lines, schema)
      }
      if (lines.length) ydoc.transact(drop, ySyncPluginKey)
      return offer
    } catch (error) {
      console.error('[lines]', error)
      return null
    }
  }
  if (!editors.has(ydoc)) editors.set(ydoc, new Set())
  editors.get(ydoc)!.add(view)
  ydoc.on('beforeTransaction', onBefore)
  ydoc.on('afterTransaction', onAfter)
  ydoc.on('afterAllTransactions', onEnd)
  return () => {
    editors.get(ydoc)!.delete(view)
    ydoc.off('beforeTransaction', onBefore)
    ydoc.off('afterTransaction', onAfter)
    ydoc.off('afterAllTransactions', onEnd)
  }
}

/** What others wrote in lines that an undo had to leave: it is for this device to put it into its place. */
const unseenBy = (left: ReadonlySet<Y.Item>): Unseen => ({
  isUnseen: (_id, { deleted, parent }) => !deleted && left.has((parent as Y.AbstractType<unknown>)._item!),
  isNew: () => true,
  isOwn: () => true,
})

export const SharedLines = Extension.create({
  name: 'sharedLines',
  addProseMirrorPlugins() {
    const { editor } = this
    return [noteEdits(), new Plugin({ view: view => ({ destroy: watch(view, editor) }) })]
  },
})
