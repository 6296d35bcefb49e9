// The caret and the selection are this user's alone. While others write they stay with their letters and cells, and no
// key that moved them is taken back.
import { Extension } from '@tiptap/core'
import {
  type EditorState,
  NodeSelection,
  Plugin,
  Selection,
  TextSelection,
  type Transaction,
} from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import {
  getRelativeSelection,
  type ProsemirrorBinding,
  relativePositionToAbsolutePosition,
  ySyncPluginKey,
  yUndoPluginKey,
} from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { BEFORE_DELIVERY } from '../../../../common/sync'
import { redrawCaret, takeCaret } from '../../lib/browserCaret'
import { above, lineWithEnd } from '../../lib/selectedParagraphs'
import { isComposing } from '../input/editContext'
import { changedRange, isUndo, mappingOf } from '../positions'
import { findCells, type SteadyCells, steadyCells } from './steadyCells'

/** A change from another device, and not an undo. */
const isFromElsewhere = (tr: Transaction) => tr.getMeta(ySyncPluginKey)?.isUndoRedoOperation === false

/** For a caret behind a letter of its user, what it stands in front of. */
const ahead = new WeakMap<object, Y.RelativePosition>()

/**
 * The ends of the selection as the shared letters have them. The binding mistrusts this when the line's text has changed,
 * and guesses. Null for what was deleted; `lines` finds the place for those.
 */
function keptEnds(state: EditorState): (number | null)[] {
  const binding = ySyncPluginKey.getState(state)?.binding
  const kept = binding?.beforeTransactionSelection
  if (!binding || !kept) return []
  // His word may have been written over: he goes on behind the new one.
  const next = ahead.get(kept)
  const isGone = next && kept.head?.item && Y.getItem(binding.doc.store, kept.head.item).deleted
  return [isGone ? next : kept.anchor, isGone ? next : kept.head].map(
    place => place && relativePositionToAbsolutePosition(binding.doc, binding.type, place, binding.mapping),
  )
}

/**
 * Lines that are selected whole stay so while others write on at their ends: who deletes them then leaves no half of a
 * sentence, and its writer is told.
 */
function wholeLines({ $from, $to }: Selection, now: TextSelection): TextSelection {
  const isWhole = !$from.parentOffset && $to.parentOffset === $to.parent.content.size && $from.pos < $to.pos
  if (!isWhole || now.empty) return now
  const ends = [now.$from.start(), now.$to.end()]
  if (now.anchor > now.head) ends.reverse()
  return TextSelection.create(now.$from.doc, ends[0], ends[1])
}

/** A selection with the end of its last line ends in front of the next one, also where that is a new one of somebody else. */
function withoutNewLines({ $from, $to }: Selection, now: TextSelection, change: Transaction): TextSelection {
  const $last = $to.parentOffset || $from.sameParent($to) ? undefined : above($to)
  if (!$last || now.empty) return now
  const $end = now.$from.doc.resolve(mappingOf(change).map($last.pos, -1))
  const { to } = $end.parent.isTextblock ? lineWithEnd($end) : now
  if (to <= now.from || to >= now.to) return now
  return TextSelection.create(
    $end.doc,
    now.anchor < now.head ? now.from : to,
    now.anchor < now.head ? to : now.from,
  )
}

/** The selection of `before` after a change from elsewhere, where the binding does not know it. */
function followed(
  before: Selection,
  change: Transaction,
  state: EditorState,
  cells: SteadyCells | null,
): Selection {
  const { selection, doc } = state
  // It keeps objects by themselves, and takes selected cells for text.
  if (before instanceof NodeSelection) return selection
  const found = cells && findCells(ySyncPluginKey.getState(state)!.binding, state, cells)
  if (found) return found
  if (!(before instanceof TextSelection)) return before.map(doc, mappingOf(change))
  const [anchor, head] = keptEnds(state)
  const now = TextSelection.between(
    doc.resolve(anchor ?? selection.anchor),
    doc.resolve(head ?? selection.head),
  )
  return now instanceof TextSelection ? withoutNewLines(before, wholeLines(before, now), change) : now
}

/** Whether the lines still stand by which the binding knows the selection that belongs to the step under way. */
function isStepPlaced(state: EditorState): boolean {
  const binding: ProsemirrorBinding | undefined = ySyncPluginKey.getState(state)?.binding
  const kept = binding && yUndoPluginKey.getState(state)?.undoManager?.currStackItem?.meta.get(binding)
  if (!kept) return true
  return [kept.anchor, kept.head].every(place => {
    const found = place && Y.createAbsolutePositionFromRelativePosition(place, binding.doc)
    return !!found && !found.type._item?.deleted
  })
}

/** Behind the last letters that a change has brought, or where it has taken some away. */
function placeOfLetters(change: Y.Transaction): Y.RelativePosition | null {
  const { doc: ydoc, beforeState, deleteSet } = change
  let place: Y.RelativePosition | null = null
  const isInText = ({ content, parent }: Y.Item) =>
    content instanceof Y.ContentString && !(parent as Y.AbstractType<unknown>)._item?.deleted
  Y.iterateDeletedStructs(change, deleteSet, item => {
    if (item instanceof Y.Item && isInText(item)) place = new Y.RelativePosition(null, null, item.id)
  })
  const own = ydoc.store.clients.get(ydoc.clientID) ?? []
  const start = beforeState.get(ydoc.clientID) ?? 0
  for (let i = own.length - 1; i >= 0 && own[i].id.clock >= start; i--) {
    const item = own[i]
    if (item instanceof Y.Item && !item.deleted && isInText(item))
      return new Y.RelativePosition(null, null, item.lastId, -1)
  }
  return place
}

/**
 * The selection after an undo or redo. The binding puts it where it was before the step. But that may be elsewhere by now: others
 * have moved the line or written it anew, or the words had come from a card. Who writes on does so where words came or went.
 */
function replayed(change: Transaction, state: EditorState, shared: Y.Transaction | null): Selection {
  const { selection, doc } = state
  const range = selection instanceof TextSelection ? changedRange([change]) : null
  if (!range) return selection
  const [$from, $to] = [doc.resolve(range.from), doc.resolve(range.to)]
  const isInLine = $from.parent.isTextblock && $from.sameParent($to)
  const isBeside = selection.from <= $to.end() && selection.to >= $from.start()
  if (isStepPlaced(state) && (isBeside || !isInLine)) return selection
  const { binding } = ySyncPluginKey.getState(state)!
  const place = shared && placeOfLetters(shared)
  const at = place && relativePositionToAbsolutePosition(binding.doc, binding.type, place, binding.mapping)
  return Selection.near(at === null ? $to : doc.resolve(at), -1)
}

/** Before the page draws the caret where it was. */
function takeOwnCaret(view: EditorView): void {
  if (!isComposing(view)) takeCaret(view)
}

/**
 * The caret stays with the letter that this user has typed. Behind one of somebody else, who may be writing on, it goes along, and
 * what is typed next parts none of his words.
 */
function leanOnOthers({ doc, beforeTransactionSelection: kept }: ProsemirrorBinding): void {
  if (!kept || kept.absAnchor !== kept.absHead || !kept.head?.item) return
  const place = Y.createAbsolutePositionFromRelativePosition(kept.head, doc)
  if (!(place?.type instanceof Y.XmlText)) return
  const next = Y.createRelativePositionFromTypeIndex(place.type, place.index)
  if (kept.head.item.client === doc.clientID) ahead.set(kept, next)
  else kept.anchor = kept.head = next
}

/**
 * Where the caret was matters to changes from elsewhere alone. The binding asks before its own writing, too, which is at
 * every key and new selection, and each time all blocks above the caret are counted for it.
 */
function askForOthers(binding: ProsemirrorBinding, onAsk: () => void): () => void {
  const { doc, mux, beforeAllTransactions } = binding
  // Does nothing while the binding writes.
  const ask = () =>
    mux(() => {
      if (binding.beforeTransactionSelection) return
      beforeAllTransactions()
      leanOnOthers(binding)
      onAsk()
    })
  doc.off('beforeAllTransactions', beforeAllTransactions)
  doc.on('beforeAllTransactions', ask)
  return () => doc.off('beforeAllTransactions', ask)
}

/**
 * Undo selects what was selected before an edit. The binding notes that anew for what plugins append to the edit, by when the text
 * is another one: its places would be those of other letters.
 */
const selectedBefore = new Plugin<ProsemirrorBinding['beforeTransactionSelection'] | undefined>({
  state: {
    init: () => null,
    apply: (tr, before, _old, state) =>
      tr.getMeta('appendedTransaction') ? before : yUndoPluginKey.getState(state)?.prevSel,
  },
  view(view) {
    const binding = ySyncPluginKey.getState(view.state)?.binding
    const manager: Y.UndoManager | undefined = yUndoPluginKey.getState(view.state)?.undoManager
    if (!binding || !manager) return {}
    const note = ({ stackItem }: { stackItem: Y.UndoManager['undoStack'][number] }) => {
      if (!manager.undoing && !manager.redoing)
        stackItem.meta.set(binding, selectedBefore.getState(view.state))
    }
    manager.on('stack-item-added', note)
    return { destroy: () => manager.off('stack-item-added', note) }
  },
})

export const SoundCaret = Extension.create({
  name: 'soundCaret',
  /** Whatever only draws, such as other people's carets and new pages, has no word about this one. */
  dispatchTransaction({ transaction, next }) {
    if (!transaction.docChanged && !transaction.selectionSet) {
      takeOwnCaret(this.editor.view)
      const { selection } = this.editor.state
      if (!selection.eq(transaction.selection)) transaction.setSelection(selection)
    }
    next(transaction)
  },
  addProseMirrorPlugins() {
    /** The change that the binding shows. */
    let shared: Y.Transaction | null = null
    let cells: SteadyCells | null = null
    const note = (change: Y.Transaction) => {
      shared = change
    }
    const forget = () => {
      shared = null
    }
    return [
      selectedBefore,
      new Plugin({
        view(view) {
          const binding: ProsemirrorBinding | undefined = ySyncPluginKey.getState(view.state)?.binding
          if (!binding) return {}
          const { doc: ydoc } = binding
          ydoc.on('beforeObserverCalls', note)
          ydoc.on('afterTransaction', forget)
          const take = () => takeOwnCaret(view)
          ydoc.on(BEFORE_DELIVERY, take)
          const stop = askForOthers(binding, () => {
            cells = steadyCells(binding, view.state)
          })
          return {
            update({ state }, before) {
              const { $head, empty, head } = state.selection
              const isMoved = state.doc !== before.doc && head !== before.selection.head
              if (isMoved && empty && !$head.parent.content.size) redrawCaret(view)
            },
            destroy() {
              ydoc.off(BEFORE_DELIVERY, take)
              stop()
              ydoc.off('beforeObserverCalls', note)
              ydoc.off('afterTransaction', forget)
            },
          }
        },
        appendTransaction([change], before, state) {
          let { selection } = state
          if (isFromElsewhere(change)) selection = followed(before.selection, change, state, cells)
          else if (isUndo(change)) selection = replayed(change, state, shared)
          // The binding puts the caret at the document's start, also where a table or a list begins there.
          if (selection instanceof TextSelection && !selection.$head.parent.inlineContent)
            selection = Selection.near(selection.$head)
          if (selection.eq(state.selection)) return null
          return state.tr.setSelection(selection).setMeta('addToHistory', false)
        },
      }),
    ]
  },
})

/**
 * When the binding draws the document for the first time, it would select the very first place in it, be it in front of a
 * table, where no caret can stand. It leaves that to others if it knows a selection already. Drawn once more, the caret stays.
 */
export const FirstCaret = Extension.create({
  name: 'firstCaret',
  priority: 1100, // before the binding's own
  addProseMirrorPlugins() {
    let isDrawn = false
    const plugin = new Plugin({
      view(view) {
        const binding = ySyncPluginKey.getState(view.state)?.binding
        if (!binding) return {}
        const first = getRelativeSelection(binding, view.state)
        binding.beforeTransactionSelection = first
        return {
          update() {
            if (binding.beforeTransactionSelection === first) binding.beforeTransactionSelection = null
          },
        }
      },
      appendTransaction([change], before, state) {
        if (!change.getMeta(ySyncPluginKey)?.binding) return null
        const selection = isDrawn
          ? before.selection.map(state.doc, mappingOf(change))
          : Selection.atStart(state.doc)
        isDrawn = true
        return state.tr.setSelection(selection).setMeta('addToHistory', false)
      },
    })
    return [plugin]
  },
})
