// What this window changed since the document was opened: whether anything is left of it, and taking it back. What
// others wrote meanwhile stays.

import { defaultDeleteFilter, defaultProtectedNodes } from '@tiptap/y-tiptap'
import * as Y from 'yjs'

/** The document's content as plain records, to compare by. */
export type ReadContent = (ydoc: Y.Doc) => unknown

/** Changes within this time are recorded as one: joining costs more the more there is. */
const BUNDLE_MS = 5000

type Bundle = Y.UndoManager['undoStack'][number]

class EveryOrigin extends Set<unknown> {
  override has(): boolean {
    return true
  }
}

function recorder(ydoc: Y.Doc, isOwn: (transaction: Y.Transaction) => boolean): Y.UndoManager {
  return new Y.UndoManager(ydoc, {
    captureTimeout: BUNDLE_MS,
    trackedOrigins: new EveryOrigin(),
    captureTransaction: isOwn,
    // A paragraph that others wrote in stays with their words.
    deleteFilter: item => defaultDeleteFilter(item, defaultProtectedNodes),
  })
}

function joined(bundles: readonly Bundle[]): Bundle {
  return {
    insertions: Y.mergeDeleteSets(bundles.map(({ insertions }) => insertions)),
    deletions: Y.mergeDeleteSets(bundles.map(({ deletions }) => deletions)),
    meta: new Map(),
  }
}

export class OwnChanges {
  readonly #ydoc: Y.Doc
  readonly #read: ReadContent
  readonly #recorder: Y.UndoManager

  /** `notOurs`: origins of changes that the program makes by itself, such as a new document's first content. */
  constructor(ydoc: Y.Doc, read: ReadContent, notOurs: readonly unknown[]) {
    this.#ydoc = ydoc
    this.#read = read
    this.#recorder = recorder(ydoc, ({ local, origin }) => local && !notOurs.includes(origin))
  }

  /** Whether the document would be another one without what was done here. */
  exist(): boolean {
    if (!this.#recorder.undoStack.length) return false
    const copy = this.#copy()
    const now = JSON.stringify(this.#read(copy)) // of the copy, whose records keep their order
    this.#takeBackIn(copy)
    const changed = JSON.stringify(this.#read(copy)) !== now
    copy.destroy()
    return changed
  }

  /**
   * By way of a copy: what was undone and done again here leaves traces in the document's own history, and a deletion
   * among it would stay.
   */
  takeBack(): void {
    const copy = this.#copy()
    this.#takeBackIn(copy)
    Y.applyUpdate(this.#ydoc, Y.encodeStateAsUpdate(copy, Y.encodeStateVector(this.#ydoc)), this)
    this.#recorder.clear()
    copy.destroy()
  }

  #copy(): Y.Doc {
    const copy = new Y.Doc({ gc: false })
    Y.applyUpdate(copy, Y.encodeStateAsUpdate(this.#ydoc))
    this.#read(copy) // gives the shared parts their kinds
    return copy
  }

  #takeBackIn(copy: Y.Doc): void {
    const manager = recorder(copy, () => false)
    manager.undoStack.push(joined(this.#recorder.undoStack))
    manager.undo()
  }

  close(): void {
    this.#recorder.destroy()
  }
}
