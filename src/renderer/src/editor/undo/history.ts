// Undo for one open document: its text and its settings in one order, whichever editor or dialog changed them.
import { ySyncPluginKey } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { type Step, UndoManager } from '../../lib/undo'
import { takeOverAccepted } from './acceptedMoves'
import { cellBehind, nameColumns } from './columns'
import { holderOf, lineageOf } from './copies'
import { areDecisionsKept, replayDecisions } from './decisions'
import { dependentCells } from './deletedCells'
import { noteGivenWay, returnsTakenBack } from './givenWay'
import { goneWithMove, waitingForMove } from './halves'
import { areListChangesKept, noteOtherChange } from './levels'
import { looksLiveOn } from './looks'
import { cutBefore } from './movedWords'
import { deletedSince, stillUnwanted, unwantedSince } from './othersDeletions'
import { canHold, heldIn, isAllHeld, nodeOf } from './othersWords'
import { joinSharedRecords } from './sharedRecords'

/** The origin of changes to settings and other records that belong into undo: `ydoc.transact(change, SETTINGS_ORIGIN)`. */
export const SETTINGS_ORIGIN = 'settings'

export interface DocumentUndo {
  manager: UndoManager
  /** Told when a step stays as it is: others have changed all that it did, or have written in it since. */
  onSkipped: ((isFilled: boolean) => void) | null
  close: () => void
}

const histories = new WeakMap<Y.Doc, UndoManager>()

/** None until somebody edits the document. */
export const historyOf = (ydoc: Y.Doc): UndoManager | undefined => histories.get(ydoc)

/** What is changed from now on is another step. */
export function endStep(manager: Y.UndoManager): void {
  manager.lastChange = 0
}

/** Several editors of one document share it, and each of them takes it for its own. */
class SharedManager extends UndoManager {
  /** The binding ends a step whenever somebody else has written, and would cut one's own sentence into its letters. */
  override stopCapturing(): void {
    if (this.undoing) endStep(this)
  }

  override destroy(): void {
    // Every editor does so when it goes; the document's other editor would then stop recording.
  }

  close(): void {
    super.destroy()
  }
}

export function openUndo(
  ydoc: Y.Doc,
  maps: readonly string[] = ['settings', 'sources', 'comments'],
): DocumentUndo {
  /** What has not come back with an undo since others want it gone. */
  let unwanted = Y.createDeleteSet()
  const manager = new SharedManager(
    [ydoc.getXmlFragment('default'), ...maps.map(name => ydoc.getMap(name))],
    {
      trackedOrigins: new Set([ySyncPluginKey, SETTINGS_ORIGIN]),
      captureTransaction: transaction => transaction.meta.get('addToHistory') !== false,
      tell: step => {
        replayDecisions(step, ydoc, manager.undoing)
        if (manager.undoing) takeOverAccepted(step, ydoc)
      },
      // Somebody else may have given up his own copy for one that goes: he has to know at once that nobody wanted it gone.
      tellGone: change => noteGivenWay(ydoc, returnsTakenBack(change, lineageOf(ydoc))),
      // The text follows what was decided (`editor/live/lines/settled.ts`).
      isTold: step =>
        areDecisionsKept(step, ydoc) || (manager.hasHeardSince(step) && areListChangesKept(step, ydoc)),
      // Changes in notes are accepted with those of the text.
      isBeside: (item, { deletions }) => {
        const note = item.parentSub === 'content' ? holderOf(item) : null
        return !!note && nodeOf(note)?.name === 'noteRef' && !Y.isDeleted(deletions, note.id)
      },
      isIdle: step => {
        const isIdle = isAllHeld(step, manager)
        if (isIdle) undo.onSkipped?.(true)
        return isIdle
      },
      goesWith: (step, earlier) => {
        const cut = cutBefore(step, earlier, ydoc)
        if (cut) undo.onSkipped?.(cut.isFilled)
        return cut?.step
      },
      onSkipped: () => undo.onSkipped?.(false),
      gone: step => Y.mergeDeleteSets([deletedSince(step, ydoc), goneWithMove(step, ydoc, lineageOf(ydoc))]),
      unwanted: step => {
        const found = unwantedSince(step, ydoc)
        unwanted = Y.mergeDeleteSets([unwanted, found])
        return found
      },
      dependent: (deletions, isRest, goes) => {
        const { waiting, back } = dependentCells(ydoc, deletions, isRest, goes)
        const isUnwanted = (id: Y.ID) => Y.isDeleted(unwanted, id)
        return {
          waiting: Y.mergeDeleteSets([
            waiting,
            waitingForMove(ydoc, deletions, lineageOf(ydoc)),
            ...(isRest ? [stillUnwanted(deletions, isUnwanted, ydoc)] : []),
          ]),
          back,
        }
      },
      lineage: () => lineageOf(ydoc),
      isPart: item => nodeOf(item)?.spec.tableRole === 'row',
      livesOn: step => looksLiveOn(step, ydoc),
      // With all that was around them, cells come back in the order that they had.
      placeIn: (holder, item) => (manager.isExact ? undefined : cellBehind(manager, holder, item)),
      fits: canHold,
      staying: step => {
        const held = heldIn(step, ydoc)
        return item => {
          const holder = item.parentSub === null ? item : holderOf(item)
          return !!holder && held.has(holder)
        }
      },
    },
  )
  histories.set(ydoc, manager)
  const noteSettings = ({ stackItem, origin }: { stackItem: Step; origin: unknown }) => {
    if (origin === SETTINGS_ORIGIN) noteOtherChange(stackItem)
  }
  manager.on('stack-item-added', noteSettings)
  manager.on('stack-item-updated', noteSettings)
  // Protection refuses no undo: where a restriction begins or ends, on whichever device, the history does too.
  const settings = ydoc.getMap('settings')
  const restriction = () => {
    const { mode, formatting } = Object(settings.get('protection'))
    return `${mode || ''} ${Boolean(formatting)}`
  }
  let restricted = restriction()
  const onSettings = () => {
    if (restricted === restriction()) return
    restricted = restriction()
    manager.clear()
  }
  settings.observe(onSettings)
  const letGo = [joinSharedRecords(manager), nameColumns(manager)]
  const close = () => {
    for (const each of letGo) each()
    settings.unobserve(onSettings)
    manager.close()
  }
  const undo: DocumentUndo = { manager, onSkipped: null, close }
  return undo
}
