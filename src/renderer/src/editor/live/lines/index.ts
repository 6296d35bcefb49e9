// Lines that several people write in at once. The binding copies letters when it splits, joins or remakes a line; here
// what was typed meanwhile follows its line, with the caret, and stays in its step of undo.
//
// An edit of this user is written so that others can follow it: letter by letter (`typed.ts`), block by block
// (`paired.ts`), also on both sides of an object that has gone (`besideGone.ts`), with a note of which letters are copies of which
// (`copied.ts`, `editor/undo/copies.ts`), of what he has cut and pasted (`pasted.ts`) and of what he had seen (`seen.ts`).
//
// A delivery of others is put right by the device whose user wrote what it tears, and so is one's own undo (`mending.ts`):
// `arrival.ts` has all that is known of it, also of sentences in which another one has begun (`parted.ts`). `letters.ts` reads the
// lines before and after it, and `plan.ts` has a plan made of what is to be done, by `planDelivery.ts` or `planUndo.ts`: where
// letters and lines belong (`following.ts`, `rebase.ts`, `lineMoves.ts`), and which are gone (`orphaned.ts`). `carry.ts` does it.
// What others wrote in something that an undo takes elsewhere goes along (`cameTo.ts`), their line breaks too (`movedBreaks.ts`).
// Lines that somebody has moved while others remade them are moved once more, as they are by then (`leftBehind.ts`), and whoever was
// without connection puts right what comes late: words, deletions (`late.ts`) and looks.
// Where two have made the same correction at once, it stands once (`sameWords.ts`).
// What gives way to another copy is noted, so that nobody takes it for deleted (`editor/undo/givenWay.ts`).
// What an undo has found standing elsewhere comes back once others take it away there (`foundElsewhere.ts`).
// Looks that were given to letters meanwhile, such as comments, follow them (`looks.ts`), also those that come late, or were taken off
// (`lateLooks.ts`). Undo takes back one's own alone (`undoneLooks.ts`), and what letters look like by accident goes
// (`strayLooks.ts`). A comment whose words are gone stays beside them (`standing.ts`). Tracked line breaks keep their marks
// (`breaks.ts`), and a struck line in which somebody writes on stays one (`writtenOn.ts`); his words go along where it was moved
// (`strayInMoved.ts`).
// What somebody has decided on a tracked change holds for both its halves until it is taken back (`editor/undo/decisions.ts`): the text
// follows that (`settled.ts`), also where it had gone by then (`standAgain.ts`). So do words of others that an undo would take along.
// A shared list is put right as a row of lines, each on a level (`rows.ts`, `standingRows.ts`): by what several people have done to it at
// once (`bothLevels.ts`), and where one of them takes his part back (`listSteps.ts`).
// Whoever was writing in a deleted line is asked at once (`lib/latelyWritten.ts`), and who only stands there when he types (`lib/firstKey.ts`).
// He has its words before him as he reads them, and its objects stay what they were (`readWords.ts`).
// A deleted line comes back (`putBack.ts`) in the whole that went with it, such as a list item, a quote, a row or a table
// (`wholes.ts`, `tableParts.ts`), or else as a point on its level (`points.ts`). Where a deletion ends in a line and has joined the rest
// of it to another one, whoever writes there goes on, and is told: half a line comes back beside its rest, and is a line with it again.
// What replaces a block stands where that stood among what is gone (`stood.ts`), so that a deleted line comes back on its own side of
// a list that was remade since. So do words that are put back.
import { type Editor, Extension } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { Plugin, type PluginView } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { type ProsemirrorBinding, ySyncPluginKey } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { movedJoined, movedLetters, movedTwice } from '../../review/movedLines'
import { MOVED_ALONG } from '../../schema/movedBlocks'
import { ACCEPTED, REJECTED, TRACK_SKIP } from '../../schema/trackSkip'
import { logOf, pastedEarlier } from '../../undo/copies'
import { decisionsOf, noteDecision, noteStruckAgain, trackedWholesIn } from '../../undo/decisions'
import { notesOf } from '../../undo/givenWay'
import { struckLog } from '../../undo/halves'
import { noteGone, wishesOf } from '../../undo/wishes'
import { SameText } from '../sameText'
import { readDocument, writeChangedBlocks, writtenDocument } from './changedBlocks'
import { logCopies, logLines, ROWS_TAKEN_BACK } from './copied'
import { readLetters } from './letters'
import { noteInLists } from './listSteps'
import { areTooMany, noteLooks } from './looks'
import { Mending } from './mending'
import { joinedWhereTheyWere } from './movedBreaks'
import { noteOpened, noteStruck } from './moving'
import { movesBlocks, pairBlocks } from './paired'
import { noteCutAndPaste } from './pasted'
import { movesWords, seenIn, tellSeen } from './seen'
import { replaceWhereItStands } from './stood'
import { movedPairs, rivalPlaces } from './strayInMoved'
import { giveNewLinesTexts, giveOldLineText } from './texts'
import { followsFromOthers, lastEditIn, noteEdits, writesInLines, writeTyped } from './typed'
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
function writeEdits(binding: ProsemirrorBinding, view: EditorView, sameText: SameText): void {
  const { doc: ydoc } = binding
  const write = binding._prosemirrorChanged.bind(binding)
  let written: PmNode | null = null
  binding._prosemirrorChanged = doc => {
    const known = writtenDocument(binding)
    if (doc === known) return // asked after every transaction, be it a new selection
    ydoc.transact(change => {
      const start = Y.getState(ydoc.store, ydoc.clientID)
      // What others write has the same document compared again: its last edit was written before.
      const edit = doc === written ? null : lastEditIn(view.state)
      const before = known ?? (edit ? readDocument(binding, edit.before) : undefined)
      // Then all that it has otherwise after the edit is how that was written.
      const isRead = !!before && sameText.isShared(before, change)
      giveOldLineText(binding.type, before, doc)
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
        if (isRead && !sameText.isShared(doc, change)) {
          console.error('[lines] an edit is written once more, as it is shown')
          binding.mapping.clear()
          write(doc)
        }
      })
      giveNewLinesTexts(change, view.state.schema)
      const isMoving = movesWords(change, !!edit && writesInLines(edit))
      const isCutOrPaste = ['cut', 'paste', 'drop', MOVED_ALONG].includes(edit?.event ?? '')
      if (edit && (isMoving || isCutOrPaste)) {
        const made = soFar(change)
        const { schema } = view.state
        const letters = readLetters(made, binding.type, doc, () => false)
        if (isMoving && letters.length) logCopies(made, letters, edit, doc)
        else if (isMoving) logLines(made, binding.type, schema)
        if (isCutOrPaste) noteCutAndPaste(made, binding.type, schema, letters, edit)
      }
      const isUsers = !!edit && !followsFromOthers(edit)
      // No step of his: an undo of it would change nothing that he sees. What plugins add to it is none either.
      const isStep = isUsers && edit.root.getMeta('addToHistory') !== false
      if (edit && !isStep && change.origin === ySyncPluginKey) change.meta.set('addToHistory', false)
      if (isUsers && !isDecision && !edit.isMending)
        noteGone(soFar(change), edit.event === 'cut' ? 'cut' : 'gone')
      if (edit && before) noteInLists(binding, before, doc, change, edit.event === ROWS_TAKEN_BACK)
      const looks = edit ? noteLooks(binding, doc, edit.looks, start) : []
      if (isDecision) {
        const isWhole = !areTooMany(edit!.looks)
        noteDecision(soFar(change), verdict, looks, wholes, isWhole)
      }
      if (!isDecision && !edit?.isMending) noteStruckAgain(change, looks)
      if (!isDecision) noteStruck(binding, doc, looks, start, edit?.event)
      tellSeen(ydoc, seenIn(change, isCutOrPaste))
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
  wishesOf(binding.doc)
  noteOpened(binding.doc)
  const sameText = new SameText(binding)
  writeEdits(binding, view, sameText)
  const mending = new Mending(view, editor, binding)
  return {
    update: () => {
      sameText.check(view)
      mending.onUpdate()
    },
    destroy: () => {
      sameText.stop()
      mending.stop()
    },
  }
}

export const SharedLines = Extension.create({
  name: 'sharedLines',
  addProseMirrorPlugins() {
    const { editor } = this
    const ofBinding = <T>(read: (binding: ProsemirrorBinding) => T[]): T[] => {
      const binding: ProsemirrorBinding | undefined = ySyncPluginKey.getState(editor.state)?.binding
      return binding ? read(binding) : []
    }
    return [
      noteEdits(),
      keepLineWrittenOn(() => editor.storage.trackChanges.enabled),
      new Plugin({ view: view => watch(view, editor) }),
      new Plugin({
        key: movedLetters,
        state: { init: () => () => ofBinding(movedPairs), apply: (_tr, letters) => letters },
      }),
      new Plugin({
        key: movedTwice,
        state: { init: () => () => ofBinding(rivalPlaces), apply: (_tr, places) => places },
      }),
      new Plugin({
        key: movedJoined,
        state: {
          init: () => () => ofBinding(binding => joinedWhereTheyWere(binding, editor.state.doc)),
          apply: (_tr, lines) => lines,
        },
      }),
    ]
  },
})
