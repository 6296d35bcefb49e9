// What this window changed since the document was opened: whether anything is left of it, and taking it back. What
// others wrote meanwhile stays.

import { equalityDeep } from 'lib0/function'
import * as Y from 'yjs'
import { LEAVING } from '../../lib/leaving'
import { joined, type Step, takeBack, UndoManager } from '../../lib/undo'

/** The document's content as plain records, to compare by. */
export type ReadContent = (ydoc: Y.Doc) => unknown

/** Whether an item that this window made may go with the rest of its changes. */
export type DeleteFilter = (item: Y.Item) => boolean

/** What leaving asks of this window's changes. */
export interface Changes {
  exist(): boolean
  /** Whether there were any, even if nothing is left of them. It takes no time. */
  happened(): boolean
  /** False when some of them had to stay. */
  takeBack(): boolean
  close(): void
}

/** Changes within this time are recorded as one: joining costs more the more there is. */
const BUNDLE_MS = 5000

class EveryOrigin extends Set<unknown> {
  override has(): boolean {
    return true
  }
}

export class OwnChanges implements Changes {
  readonly #ydoc: Y.Doc
  readonly #read: ReadContent
  readonly #recorder: UndoManager
  readonly #mayGo?: DeleteFilter

  /** `notOurs`: origins of changes that the program makes by itself, such as a new document's first content. */
  constructor(ydoc: Y.Doc, read: ReadContent, notOurs: readonly unknown[], mayGo?: DeleteFilter) {
    this.#mayGo = mayGo
    this.#ydoc = ydoc
    this.#read = read
    this.#recorder = new UndoManager(ydoc, {
      captureTimeout: BUNDLE_MS,
      trackedOrigins: new EveryOrigin(),
      captureTransaction: ({ local, origin }) => local && origin !== LEAVING && !notOurs.includes(origin),
    })
  }

  happened(): boolean {
    // A transaction that changed nothing is recorded too.
    return this.#recorder.undoStack.some(
      ({ insertions, deletions }) => insertions.clients.size + deletions.clients.size > 0,
    )
  }

  /** What is to be taken back. */
  protected steps(): readonly Step[] {
    return this.#recorder.undoStack
  }

  /** Whether the document would be another one without what was done here. */
  exist(): boolean {
    const steps = this.steps()
    if (!steps.length) return false
    const copy = this.copy()
    const now = this.#read(copy)
    takeBack(copy, joined(steps), this.#mayGo)
    const changed = !equalityDeep(this.#read(copy), now) // as text, a film would be too long to compare
    copy.destroy()
    return changed
  }

  /**
   * By way of a copy: what was undone and done again here leaves traces in the document's own history, and a deletion
   * among it would stay.
   */
  takeBack(): boolean {
    const copy = this.copy()
    takeBack(copy, joined(this.steps()), this.#mayGo)
    Y.applyUpdate(this.#ydoc, Y.encodeStateAsUpdate(copy, Y.encodeStateVector(this.#ydoc)), this)
    this.#recorder.clear()
    copy.destroy()
    return true
  }

  /** Where the steps are taken back to see what stands without them. */
  protected copy(): Y.Doc {
    const copy = new Y.Doc({ gc: false })
    Y.applyUpdate(copy, Y.encodeStateAsUpdate(this.#ydoc))
    this.#read(copy) // gives the shared parts their kinds
    return copy
  }

  close(): void {
    this.#recorder.destroy()
  }
}
