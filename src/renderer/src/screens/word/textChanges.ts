// What this window changed in a text since that was opened or its file written. Its undo history knows where all of it stands by now
// and what others have built on it, so that is asked first: taking it back is an undo like any other.
import { defaultDeleteFilter, defaultProtectedNodes } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { GUARD_ORIGIN, MAPS, readContent } from '../../editor/live/firstContent'
import { historyOf } from '../../editor/undo/history'
import { type Mark, noteReturned, type Step } from '../../lib/undo'
import { OwnChanges } from '../document'

/** A paragraph that others wrote in stays with their words. */
const mayGo = (item: Y.Item) => defaultDeleteFilter(item, defaultProtectedNodes)

export class TextChanges extends OwnChanges {
  readonly #ydoc: Y.Doc
  /** None when there is no history yet. */
  readonly #start: Mark | undefined
  /** What no undo takes back, such as a list of recipients. */
  readonly #beside: Y.UndoManager

  constructor(ydoc: Y.Doc) {
    super(ydoc, readContent, [GUARD_ORIGIN], mayGo)
    this.#ydoc = ydoc
    this.#start = historyOf(ydoc)?.mark()
    this.#beside = new Y.UndoManager(
      MAPS.map(name => ydoc.getMap(name)),
      {
        captureTimeout: Number.POSITIVE_INFINITY,
        trackedOrigins: new Set([null]),
        captureTransaction: ({ local }) => local,
      },
    )
  }

  /** Null where the history does not reach back so far, as when editing was restricted meanwhile. */
  #sinceStart(): readonly Step[] | null {
    const history = historyOf(this.#ydoc)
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
    const history = historyOf(this.#ydoc)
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
