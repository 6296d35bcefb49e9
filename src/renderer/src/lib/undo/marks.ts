// States that an undo history can go back to, such as that of a saved file: so many steps are behind each of them.
import type { UndoManager } from 'yjs'

export interface Mark {
  depth: number
  /** Steps that lead there were thrown away. */
  isLost: boolean
}

type Stacks = Pick<UndoManager, 'undoStack' | 'redoStack'>

export class Marks {
  readonly #all = new Set<Mark>()

  add(depth: number): Mark {
    const mark: Mark = { depth, isLost: false }
    this.#all.add(mark)
    return mark
  }

  /** Some steps are gone, as nothing would come of them. `from` is how many were before them. */
  dropped(from: number, count: number): void {
    for (const mark of this.#all) mark.depth -= Math.min(count, Math.max(0, mark.depth - from))
  }

  /** The oldest steps were thrown away. */
  forgotten(count: number): void {
    for (const mark of this.#all) {
      if (mark.depth < count) mark.isLost = true
      mark.depth = Math.max(0, mark.depth - count)
    }
  }

  /** To be called before it is done. */
  clearing({ undoStack, redoStack }: Stacks, isUndo: boolean, isRedo: boolean): void {
    for (const mark of this.#all)
      if ((isUndo && undoStack.length) || (isRedo && redoStack.length && undoStack.length < mark.depth))
        mark.isLost = true
  }
}
