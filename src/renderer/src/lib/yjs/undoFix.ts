// Undo must bring back all that was there, in its order, and the same on every device.
//
// Yjs gives brought-back letters the neighbours that they had. When those were brought back before, both neighbours can
// be one and the same letter, or stand the wrong way round. Other devices then sort the letters in otherwise, for good:
// delete letters, undo, type between them, delete the paragraph, undo. The neighbour on the right is set right here,
// before anyone else hears of the new letters.
//
// When a whole paragraph or cell comes back, Yjs takes the deleted remains of something that was brought back earlier
// for that thing itself, and overlooks what was put between the two since. So the neighbour on the left is found anew.
import * as Y from 'yjs'

const integrate = Y.Item.prototype.integrate
const copy = Y.ContentType.prototype.copy

/** The deleted paragraph, cell or list of which undo made this one. */
const sources = new WeakMap<object, Y.AbstractType<unknown>>()

Y.ContentType.prototype.copy = function () {
  const made = copy.call(this)
  sources.set(made.type, this.type)
  return made
}

Y.Item.prototype.integrate = function (transaction, offset) {
  const isNewHere = offset === 0 && this.id.client === transaction.doc.clientID
  if (isNewHere && this.keep && this.parentSub === null) followOldNeighbour(this, transaction)
  const { left, right } = this
  if (isNewHere && left && right && left.right !== right && !standsAfter(left, right)) {
    this.right = left.right
    this.rightOrigin = left.right?.id ?? null
  }
  integrate.call(this, transaction, offset)
}

function followOldNeighbour(item: Y.Item, transaction: Y.Transaction): void {
  const { store } = transaction.doc
  for (let old = originalOf(item)?.left; old; old = old.left) {
    if (!old.redone || Y.getItem(store, old.redone).parent === old.parent) continue
    const left = lastCopy(old, item.parent, transaction)
    if (!left) continue
    if (left !== item.left) Object.assign(item, { left, origin: left.lastId })
    return
  }
}

/** Nothing for an item that comes back into the parent that it had. */
function originalOf({ id, parent }: Y.Item): Y.Item | undefined {
  for (let source = sources.get(parent as object); source; source = sources.get(source))
    for (let old = source._start; old; old = old.right) if (Y.compareIDs(old.redone, id)) return old
  return undefined
}

/** What `old` has become in `parent`. */
function lastCopy(old: Y.Item, parent: Y.Item['parent'], transaction: Y.Transaction): Y.Item | undefined {
  let last = old
  while (last.redone) last = Y.getItemCleanStart(transaction, last.redone)
  return last.parent === parent ? last : undefined
}

function standsAfter(left: Y.Item, right: Y.Item): boolean {
  let next = left.right
  while (next && next !== right) next = next.right
  return next === right
}

// Yjs holds letters in runs, and a run that was brought back may since have been parted or joined to another. Undo
// then takes away or brings back only its first part. So the runs of a step are parted alike before it is taken.
for (const direction of ['undo', 'redo'] as const) {
  const go = Y.UndoManager.prototype[direction]
  Y.UndoManager.prototype[direction] = function () {
    const step = this[`${direction}Stack`].at(-1)
    const part = (transaction: Y.Transaction) => {
      if (step && transaction.origin === this) partRuns(step, transaction)
    }
    // In the step's own transaction: at the end of another the parts would be joined again.
    this.doc.on('beforeTransaction', part)
    try {
      return go.call(this)
    } finally {
      this.doc.off('beforeTransaction', part)
    }
  }
}

function partRuns(
  { insertions, deletions }: Y.UndoManager['undoStack'][number],
  transaction: Y.Transaction,
): void {
  const runs: Pick<Y.Item, 'id' | 'length'>[] = []
  const note = ({ id, length, redone, parentSub }: Y.Item) =>
    redone && parentSub === null && runs.push({ id, length })
  const parents = new Set<Y.Item['parent']>()
  Y.iterateDeletedStructs(transaction, insertions, item => {
    if (item instanceof Y.Item) note(item)
  })
  Y.iterateDeletedStructs(transaction, deletions, item => {
    if (item instanceof Y.Item && item.parentSub === null) parents.add(item.parent)
  })
  for (const parent of parents as Set<Y.AbstractType<unknown>>)
    if (parent._item?.deleted) for (let item = parent._start; item; item = item.right) note(item)
  for (const { id, length } of runs)
    for (let done = 0; done < length; ) done += partAlike(shifted(id, done), length - done, transaction)
}

const shifted = ({ client, clock }: Y.ID, by: number) => Y.createID(client, clock + by)

/** Makes the letters from `id` on a run of one length in all their copies, and gives that length. */
function partAlike(id: Y.ID, most: number, transaction: Y.Transaction): number {
  const item = Y.getItemCleanStart(transaction, id)
  const own = Math.min(most, item.length)
  const length = item.redone ? partAlike(item.redone, own, transaction) : own
  Y.getItemCleanEnd(transaction, transaction.doc.store, shifted(id, length - 1))
  return length
}
