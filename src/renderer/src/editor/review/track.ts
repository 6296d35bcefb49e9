// Track changes: while it is on, every edit made here is recorded as a revision.
import { Extension } from '@tiptap/core'
import { Slice } from '@tiptap/pm/model'
import { Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import { ReplaceStep } from '@tiptap/pm/transform'
import { isFromSync } from '../positions'
import { FORMAT_MARKS, withoutRevisions } from '../schema'
import { TRACK_SKIP } from '../schema/trackSkip'
import { caretLinePlugin, changeBarsPlugin } from './bars'
import { markupChange } from './replacement'
import { markTyping, type TrackingOptions, trackedTransaction } from './replay'

export interface TrackChangesStorage extends TrackingOptions {
  /**
   * Read afresh for each transaction, so switching it takes effect with the next edit.
   */
  enabled: boolean
}

declare module '@tiptap/core' {
  interface Storage {
    trackChanges: TrackChangesStorage
  }
}

/** Edits made with tracking off: each paragraph mark keeps its one revision through Enter and changes of type. */
function keepRevisions(tr: Transaction): Transaction {
  // Adding a step to a transaction clears its stored marks, so they are taken down here and put
  // back at the end.
  const { storedMarks, storedMarksSet } = tr
  // Fixed before the loop, which appends attribute steps of its own that must not be visited.
  const { length } = tr.steps
  for (let i = 0; i < length; i++) {
    // Leads from the document after step i to the one after the last of the given steps. Attribute
    // steps move no positions, so it stays right while the loop adds them.
    const later = tr.mapping.slice(i + 1, length)
    const step = tr.steps[i]
    const changed = markupChange(step, tr.docs[i])
    if (changed !== null) {
      const revision = tr.docs[i].nodeAt(changed)!.attrs.trackBlock
      const place = later.map(changed, 1)
      // Only a node that has the attribute and holds null gets the revision back; one that carries
      // another revision keeps it, and undefined means there is nothing to set.
      if (revision && tr.doc.nodeAt(place)?.attrs.trackBlock === null) {
        tr.setNodeAttribute(place, 'trackBlock', revision)
      }
    } else if (step instanceof ReplaceStep && step.slice.openStart && step.slice.openEnd) {
      const revision = tr.docs[i].resolve(step.from).parent.attrs.trackBlock
      const first = tr.doc.resolve(later.map(step.from, -1))
      // A split at 4 with two empty paragraphs, open by 1 on both sides, has a slice of size 4 - 1
      // - 1 = 2, so 6 is the start of the second half.
      const second = tr.doc.resolve(later.map(step.from + step.slice.size, 1))
      // At depth 0 there is no block to clear, and before() would throw. Equal starts mean that
      // both ends lie in one block.
      const isSplit = first.depth > 0 && first.start() !== second.start()
      // The old mark went to the second half, and the new one carries none.
      if (revision && isSplit && [first, second].every(half => half.parent.attrs.trackBlock === revision)) {
        tr.setNodeAttribute(first.before(), 'trackBlock', null)
      }
    }
  }
  return storedMarksSet && tr.steps.length > length ? tr.setStoredMarks(storedMarks) : tr
}

export const TrackChanges = Extension.create<object, TrackChangesStorage>({
  name: 'trackChanges',
  addStorage: () => ({ enabled: false, author: '', trackFormatting: true }),
  addCommands: () => ({
    // Clearing the formatting leaves revisions, comments, links and languages in place.
    unsetAllMarks:
      () =>
      ({ tr, state }) => {
        for (const name of FORMAT_MARKS) {
          const type = state.schema.marks[name]
          // A selection of cells has one range for each cell, so every range is cleared.
          for (const { $from, $to } of tr.selection.ranges) tr.removeMark($from.pos, $to.pos, type)
          tr.removeStoredMark(type)
        }
        return true
      },
  }),
  // Each transaction reaches next once: as it came, with paragraph revisions kept, or replaced by
  // its tracked form. When trackedTransaction answers null, the given one goes on.
  dispatchTransaction({ transaction, next }) {
    const { editor, storage } = this
    // What the framework only captures comes through here again.
    const passes = !transaction.docChanged || editor.isCapturingTransaction || isFromSync(transaction)
    if (passes || transaction.getMeta(TRACK_SKIP)) next(transaction)
    else if (!storage.enabled) next(keepRevisions(transaction))
    else if (markTyping(transaction, storage)) next(transaction)
    else next(trackedTransaction(transaction, editor.state, storage) ?? transaction)
  },
  addProseMirrorPlugins: () => [
    changeBarsPlugin(),
    caretLinePlugin(),
    new Plugin({
      key: new PluginKey('pastedRevisions'),
      props: {
        // What is dragged within the editor keeps its revisions, while other pasted content loses
        // them. The open depths are carried over, so the stripped content must keep its nesting at
        // both edges.
        transformPasted: (slice, view) =>
          view.dragging ? slice : new Slice(withoutRevisions(slice.content), slice.openStart, slice.openEnd),
      },
    }),
  ],
})
