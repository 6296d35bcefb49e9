// Undo and redo of one workbook: covers its sheets, not its properties, and only what this window did.

import { type AbstractType, type Doc, UndoManager } from 'yjs'

/** Something outside the undo scope that a step changed along with the sheets, such as defined names. */
export interface SideChange {
  undo(): void
  redo(): void
}

const SIDE = 'side'

export class History extends UndoManager {
  private pending: SideChange[] = []

  constructor(doc: Doc, scope: AbstractType<any>[]) {
    super(scope, { doc, captureTimeout: 400 })
    const keep = ({ stackItem }: { stackItem: { meta: Map<any, any> } }) => {
      if (!this.pending.length) return
      stackItem.meta.set(SIDE, [...(stackItem.meta.get(SIDE) ?? []), ...this.pending])
      this.pending = []
    }
    this.on('stack-item-added', keep)
    this.on('stack-item-updated', keep)
  }

  /** Ties a change to the step that the running transaction becomes. */
  along(change: SideChange): void {
    const transaction = this.doc._transaction
    // Seeds and reverts are no steps, so nothing would ever pick the change up.
    if (transaction && this.trackedOrigins.has(transaction.origin)) this.pending.push(change)
  }

  override undo(): ReturnType<UndoManager['undo']> {
    return this.replay('undo')
  }

  override redo(): ReturnType<UndoManager['redo']> {
    return this.replay('redo')
  }

  private replay(way: 'undo' | 'redo') {
    let step: ReturnType<UndoManager['undo']> = null
    try {
      this.doc.transact(() => {
        step = way === 'undo' ? super.undo() : super.redo()
        // The step goes onto the other stack when this transaction ends, and these flags say which one.
        this.undoing = way === 'undo'
        this.redoing = way === 'redo'
        const side: SideChange[] = step?.meta.get(SIDE) ?? []
        for (const change of way === 'undo' ? side.toReversed() : side) change[way]()
        this.pending = side
      }, this)
    } finally {
      this.undoing = false
      this.redoing = false
      this.pending = []
    }
    return step
  }
}
