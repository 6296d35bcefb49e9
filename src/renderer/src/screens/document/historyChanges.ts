// What this window changed in a document with an undo history since that was opened or its file written. The history knows where all
// of it stands by now and what others have built on it, so that is asked first: taking it back is an undo like any other.
import * as Y from 'yjs'
import { type Mark, noteReturned, type Step, type UndoManager } from '../../lib/undo'
import { type DeleteFilter, OwnChanges, type ReadContent } from './ownChanges'

interface Kind {
  read: ReadContent
  notOurs: readonly unknown[]
  mayGo: DeleteFilter
  historyOf: (ydoc: Y.Doc) => UndoManager | undefined
  /** Maps with what no undo takes back, such as a list of recipients. */
  maps: readonly string[]
}

export class HistoryChanges extends OwnChanges {
  readonly #ydoc: Y.Doc
  readonly #historyOf: Kind['historyOf']
  /** None when there is no history yet. */
  readonly #start: Mark | undefined
  readonly #beside: Y.UndoManager

  constructor(ydoc: Y.Doc, { read, notOurs, mayGo, historyOf, maps }: Kind) {
    super(ydoc, read, notOurs, mayGo)
    this.#ydoc = ydoc
    this.#historyOf = historyOf
    this.#start = historyOf(ydoc)?.mark()
    this.#beside = new Y.UndoManager(
      maps.map(name => ydoc.getMap(name)),
      {
        captureTimeout: Number.POSITIVE_INFINITY,
        trackedOrigins: new Set([null]),
        captureTransaction: ({ local }) => local,
      },
    )
  }

  /** Null where the history does not reach back so far, as when editing was restricted meanwhile. */
  #sinceStart(): readonly Step[] | null {
    const history = this.#historyOf(this.#ydoc)
    return history?.since(this.#start ?? history.beginning) ?? null
  }

  protected override steps(): readonly Step[] {
    const steps = this.#sinceStart()
    return steps ? [...steps, ...this.#beside.undoStack] : super.steps()
  }

  /** A step of the history names the letters that it wrote, also where an undo has deleted them and brought them back since. */
  protected override copy(): Y.Doc {
    const copy = super.copy()
    if (this.#sinceStart()) noteReturned(this.#ydoc, copy)
    return copy
  }

  override takeBack(): boolean {
    const history = this.#historyOf(this.#ydoc)
    if (!history || !this.#sinceStart()) return super.takeBack()
    const isWhole = history.goBackTo(this.#start ?? history.beginning)
    super.takeBack()
    this.#beside.clear()
    return isWhole
  }

  override close(): void {
    this.#beside.destroy()
    super.close()
  }
}
