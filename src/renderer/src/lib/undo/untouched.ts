// Steps that nobody has touched since they were made. Taking one of them back leads to just what was there before it: there is
// nothing of others that would have to stay, or to find its place. So as many redos as undos lead back to the same.
import * as Y from 'yjs'
import type { Step } from './steps'

type Holder = Y.AbstractType<any>

export class Untouched {
  /** Counts what no step has: changes of others, and what this device has put right for them. */
  #count = 0
  readonly #changedAt = new WeakMap<Holder, number>()
  readonly #madeAt = new WeakMap<Step, number>()

  constructor(private readonly manager: Y.UndoManager) {
    manager.on('stack-item-added', this.#onStep)
    manager.doc.on('afterTransaction', this.#note)
  }

  stop(): void {
    this.manager.doc.off('afterTransaction', this.#note)
  }

  /** What was done after these has not gone as it came. */
  forget(steps: readonly Step[]): void {
    for (const step of steps) this.#madeAt.delete(step)
  }

  has(step: Step): boolean {
    const madeAt = this.#madeAt.get(step)
    if (madeAt === undefined) return false
    const { insertions, deletions } = step
    const isQuiet = (type: Holder) => (this.#changedAt.get(type) ?? 0) <= madeAt
    /** Whether nobody else has deleted an item or changed what is in it, also where it went and came back meanwhile. */
    const isKept = (item: Y.Item | null): boolean => {
      for (const { id, lastId, deleted, redone, content } of this.#versionsOf(item)) {
        const isGone = deleted && !redone && ![id, lastId].every(each => Y.isDeleted(deletions, each))
        if (isGone || (content instanceof Y.ContentType && !isQuiet(content.type))) return false
      }
      return true
    }
    const isHeld = ({ parent }: Y.Item) => isQuiet(parent as Holder) && isKept((parent as Holder)._item)
    const isAsAdded = (item: Y.Item) => isKept(item) && [...this.#versionsOf(item)].every(isHeld)
    const isAsDeleted = (item: Y.Item) => Y.isDeleted(insertions, item.id) || (!item.redone && isHeld(item))
    return this.#all(insertions, isAsAdded) && this.#all(deletions, isAsDeleted)
  }

  /** Of what a step has changed: what the app has told others with it is no part of the text. */
  #all({ clients }: Step['insertions'], test: (item: Y.Item) => boolean): boolean {
    const { scope, doc } = this.manager
    const { store } = doc
    const isInScope = (item: Y.Item) => scope.some(part => part === doc || Y.isParentOf(part as Holder, item))
    for (const [client, ranges] of clients) {
      const structs = store.clients.get(client) ?? []
      for (const { clock, len } of ranges)
        for (let i = Y.findIndexSS(structs, clock); structs[i]?.id.clock < clock + len; i++) {
          const item = structs[i]
          if (!(item instanceof Y.Item) || (isInScope(item) && !test(item))) return false
        }
    }
    return true
  }

  /** An item and what undo and redo have made of it, the last one standing or not. */
  *#versionsOf(item: Y.Item | null): Generator<Y.Item> {
    while (item) {
      yield item
      item = item.redone ? (Y.getItem(this.manager.doc.store, item.redone) as Y.Item) : null
    }
  }

  #onStep = ({ stackItem }: { stackItem: Step }): void => void this.#madeAt.set(stackItem, this.#count)

  #note = (change: Y.Transaction): void => {
    const { manager } = this
    const isOwn =
      change.origin === manager ||
      (manager.trackedOrigins.has(change.origin) && manager.captureTransaction(change))
    // What an undo leads to is undone by the redo.
    if (isOwn || (change.local && (manager.undoing || manager.redoing))) return
    this.#count++
    for (const type of change.changed.keys()) this.#changedAt.set(type, this.#count)
  }
}
