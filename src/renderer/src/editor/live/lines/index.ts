// Lines that several people write in at once. The binding copies letters when it splits, joins or remakes a line; here
// what was typed meanwhile follows its line, with the caret, and stays in its step of undo.
//
// An edit of this user is written so that others can follow it: letter by letter (`typed.ts`), block by block
// (`paired.ts`), with a note of which letters are copies of which (`copied.ts`, `editor/undo/copies.ts`), of what he has cut and
// pasted (`pasted.ts`) and of what he had seen (`seen.ts`).
//
// A delivery of others is put right by the device whose user wrote what it tears, and so is one's own undo (`mending.ts`):
// `arrival.ts` has all that is known of it, also of sentences in which another one has begun (`parted.ts`). `letters.ts` reads the
// lines before and after it, and `plan.ts` has a plan made of what is to be done, by `planDelivery.ts` or `planUndo.ts`: where
// letters and lines belong (`following.ts`, `rebase.ts`, `lineMoves.ts`), and which are gone (`orphaned.ts`). `carry.ts` does it.
// What others wrote in something that an undo takes elsewhere goes along (`cameTo.ts`), their line breaks too (`movedBreaks.ts`).
// Lines that somebody has moved while others remade them are moved once more, as they are by then (`leftBehind.ts`), and whoever was
// without connection puts right what comes late: words, deletions (`late.ts`) and looks.
// What gives way to another copy is noted, so that nobody takes it for deleted (`editor/undo/givenWay.ts`).
// Looks that were given to letters meanwhile, such as comments, follow them (`looks.ts`), or are taken off their copies
// (`lateRemovals.ts`). Undo takes back one's own alone (`undoneLooks.ts`), and what letters look like by accident goes
// (`strayLooks.ts`). A comment whose words are gone stays beside them (`standing.ts`). Tracked line breaks keep their marks
// (`breaks.ts`), and a struck line in which somebody writes on stays one (`writtenOn.ts`); his words go along where it was moved
// (`strayInMoved.ts`).
// What somebody has decided on a tracked change holds for both its halves until it is taken back (`editor/undo/decisions.ts`,
// `settled.ts`). What one rejects while another accepts it is rejected (`rejected.ts`).
// Whoever was writing in a deleted line is asked at once (`lately.ts`), and who only stands there when he types (`lib/firstKey.ts`).
// A deleted line comes back (`putBack.ts`) in the whole that went with it, such as a list item, a quote, a row or a table
// (`wholes.ts`, `tableParts.ts`), or else as a point on its level (`points.ts`).
// What replaces a block stands where that stood among what is gone (`stood.ts`), so that a deleted line comes back on its own side of
// a list that was remade since. So do words that are put back.
import { type Editor, Extension } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { Plugin, type PluginView } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { type ProsemirrorBinding, ySyncPluginKey } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { MOVED_ALONG } from '../../schema/movedBlocks'
import { ACCEPTED, REJECTED, TRACK_SKIP } from '../../schema/trackSkip'
import { logOf, pastedEarlier } from '../../undo/copies'
import { decisionsOf, noteDecision, noteStruckAgain, trackedWholesIn } from '../../undo/decisions'
import { notesOf } from '../../undo/givenWay'
import { lettersGone } from '../../undo/goneLooks'
import { struckLog } from '../../undo/halves'
import { writeChangedBlocks, writtenDocument } from './changedBlocks'
import { logCopies, logLines } from './copied'
import { readLetters } from './letters'
import { noteLooks } from './looks'
import { Mending } from './mending'
import { noteOpened, noteStruck } from './moving'
import { movesBlocks, pairBlocks } from './paired'
import { noteCutAndPaste } from './pasted'
import { movesWords, seenIn, tellSeen } from './seen'
import { replaceWhereItStands } from './stood'
import { giveNewLinesTexts, giveOldLineText } from './texts'
import { lastEditIn, noteEdits, writeTyped } from './typed'
import { keepLineWrittenOn } from './writtenOn'

/** A change that is still being made, as it will be told. */
const soFar = (change: Y.Transaction): Y.Transaction =>
  Object.create(change, {
    deleteSet: { value: Y.mergeDeleteSets([change.deleteSet]) },
    afterState: {
      value: new Map([[change.doc.clientID, Y.getState(change.doc.store, change.doc.clientID)]]),
    },
  })

/** Writes the edits of this user in place of the binding, so that others can follow them. */
function writeEdits(binding: ProsemirrorBinding, view: EditorView): void {
  const { doc: ydoc } = binding
  const write = binding._prosemirrorChanged.bind(binding)
  let written: PmNode | null = null
  binding._prosemirrorChanged = doc => {
    const before = writtenDocument(binding)
    if (doc === before) return // asked after every transaction, be it a new selection
    ydoc.transact(change => {
      const start = Y.getState(ydoc.store, ydoc.clientID)
      giveOldLineText(binding.type, before, doc)
      // What others write has the same document compared again: its last edit was written before.
      const edit = doc === written ? null : lastEditIn(view.state)
      const verdict = edit?.root.getMeta(TRACK_SKIP)
      const isDecision = verdict === ACCEPTED || verdict === REJECTED
      const wholes = isDecision ? trackedWholesIn(binding.type) : []
      replaceWhereItStands(() => {
        const hasMoved = !!before && movesBlocks(before, doc)
        const typed = !hasMoved && edit ? writeTyped(binding, edit, doc) : null
        written = doc
        const notePaired = before && pairBlocks(binding, before, doc, typed?.keptLines)
        if (!writeChangedBlocks(binding, before, doc)) write(doc)
        notePaired?.()
        typed?.note(doc)
      })
      giveNewLinesTexts(change, view.state.schema)
      const isMoving = movesWords(change)
      const isCutOrPaste = ['cut', 'paste', 'drop', MOVED_ALONG].includes(edit?.event ?? '')
      if (edit && (isMoving || isCutOrPaste)) {
        const made = soFar(change)
        const { schema } = view.state
        const letters = readLetters(made, binding.type, doc, () => false)
        if (isMoving && letters.length) logCopies(made, letters, edit, doc)
        else if (isMoving) logLines(made, binding.type, schema)
        if (isCutOrPaste) noteCutAndPaste(made, binding.type, schema, letters, edit)
      }
      const looks = edit ? noteLooks(binding, doc, edit.looks, start) : []
      if (isDecision) noteDecision(ydoc, verdict, lettersGone(soFar(change)), looks, wholes)
      else if (!edit?.isMending) noteStruckAgain(ydoc, looks)
      if (!isDecision) noteStruck(binding, looks, start)
      tellSeen(ydoc, seenIn(change))
    }, ySyncPluginKey)
  }
}

function watch(view: EditorView, editor: Editor): PluginView {
  const binding = ySyncPluginKey.getState(view.state)?.binding as ProsemirrorBinding | undefined
  if (!binding) return {}
  logOf(binding.doc)
  pastedEarlier(binding.doc)
  notesOf(binding.doc)
  decisionsOf(binding.doc)
  struckLog(binding.doc)
  noteOpened(binding.doc)
  writeEdits(binding, view)
  const mending = new Mending(view, editor, binding)
  return { update: () => mending.onUpdate(), destroy: () => mending.stop() }
}

export const SharedLines = Extension.create({
  name: 'sharedLines',
  addProseMirrorPlugins() {
    const { editor } = this
    return [
      noteEdits(),
      keepLineWrittenOn(() => editor.storage.trackChanges.enabled),
      new Plugin({ view: view => watch(view, editor) }),
    ]
  },
})
