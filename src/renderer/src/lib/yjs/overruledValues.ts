// Undo brings back the earlier value of a key also past values that no longer count: one that another device wrote at
// the same time and that gave way, one that it wrote into a map which had been replaced here, or one that was undone here
// and can be redone no more.
//
// Yjs takes such a value for a later change of someone else's and restores nothing, yet removes the own value: the
// shape or the cell would be gone. It does look past whatever a step on its stacks has deleted.
import * as Y from 'yjs'

type DeleteSet = Y.Transaction['deleteSet']

const overruledIn = new WeakMap<Y.Doc, DeleteSet>()
const undoneBy = new WeakMap<Y.UndoManager, DeleteSet>()

const { integrate } = Y.Item.prototype

Y.Item.prototype.integrate = function (transaction, offset) {
  integrate.call(this, transaction, offset)
  if (this.parentSub === null) return
  const isLate = this.parent instanceof Y.AbstractType && this.parent._item?.deleted
  if (!this.right && !isLate) return
  const { doc } = transaction
  if (!overruledIn.has(doc)) overruledIn.set(doc, Y.createDeleteSet())
  const { clients } = overruledIn.get(doc)!
  const { client, clock } = this.id
  if (!clients.has(client)) clients.set(client, [])
  const ranges = clients.get(client)! // in order: what one device writes is taken in as it was written
  const last = ranges.at(-1)
  if (last && last.clock + last.len === clock) last.len += this.length
  else ranges.push({ clock, len: this.length })
}

/** What the manager's undos have taken away, from the first time that this is asked. */
function undoneOf(manager: Y.UndoManager): DeleteSet {
  if (!undoneBy.has(manager)) {
    undoneBy.set(manager, Y.createDeleteSet())
    manager.on('stack-item-added', ({ type, stackItem }) => {
      if (type === 'redo') undoneBy.set(manager, Y.mergeDeleteSets([undoneOf(manager), stackItem.deletions]))
    })
  }
  return undoneBy.get(manager)!
}

for (const way of ['undo', 'redo'] as const) {
  const replay = Y.UndoManager.prototype[way]
  Y.UndoManager.prototype[way] = function () {
    const other = way === 'undo' ? this.redoStack : this.undoStack
    const lent = [undoneOf(this), overruledIn.get(this.doc)].flatMap(deletions =>
      deletions ? { insertions: Y.createDeleteSet(), deletions, meta: new Map() } : [],
    )
    other.push(...lent)
    // They are gone again before anyone hears of the change and looks at the stacks.
    const takeBack = () => other.splice(other.length - lent.length, lent.splice(0).length)
    this.doc.on('beforeObserverCalls', takeBack)
    try {
      return replay.call(this)
    } finally {
      this.doc.off('beforeObserverCalls', takeBack)
      takeBack()
    }
  }
}
