// What others wrote beside what an undo takes away, or in it: their words and line breaks belong to that, wherever it goes.
import * as Y from 'yjs'
import { rangesOf } from '../../../lib/undo'
import { holderOf, type Lineage } from '../../undo/copies'
import { typeOf } from '../../undo/othersWords'
import type { Arrival } from './arrival'

function* itemsIn(holder: Y.Item): Generator<Y.Item> {
  for (let item = typeOf(holder)?._start; item; item = item.right ?? undefined) yield item
}

/**
 * Tells what has come to what goes: to what the step had written that an undo takes back, or to a copy that gives way. Others may stand
 * beside these as well: the binding leaves in its place what the old and the new words of a line have in common, and words may have
 * been pasted into a line.
 */
export class CameTo {
  readonly #store: Y.Doc['store']
  readonly #lineage: Lineage
  /** Null where all goes. */
  readonly #going: Y.UndoManager['undoStack'][number]['insertions']['clients'] | null

  constructor({ change: { doc, origin }, givingWay, lineage }: Arrival) {
    const step = origin instanceof Y.UndoManager ? origin.currStackItem : null
    const copies = rangesOf(givingWay.map(({ id }) => ({ id, length: 1 })))
    this.#store = doc.store
    this.#lineage = lineage
    this.#going = step && Y.mergeDeleteSets([step.insertions, copies]).clients
  }

  #goes({ client, clock }: Y.ID, end = clock): boolean {
    const ranges = this.#going?.get(client)
    return !!ranges?.some(range => range.clock <= end && range.clock + range.len > clock)
  }

  /** Whether others have put a letter of that into another line, by parting the one that it stood in. */
  #isParted(id: Y.ID): boolean {
    const source = this.#goes(id) && this.#lineage.hasMoved(id) && this.#lineage.sourceOf(id)
    return !!source && this.#goes(source) && !this.#lineage.isCarried(id)
  }

  has(letter: Y.ID): boolean {
    if (!this.#going) return true
    let id = letter
    // What stood behind a new line break was copied with it.
    while (this.#lineage.hasMoved(id)) id = this.#lineage.sourceOf(id)!
    for (;;) {
      const item = Y.getItem(this.#store, id)
      if (!(item instanceof Y.Item) || this.#goes(item.id, id.clock)) return true
      if (!item.origin) {
        if (item.rightOrigin && this.#isParted(item.rightOrigin)) return true
        const text = holderOf(item)
        const line = text && holderOf(text)
        return !text || this.#goes(text.id) || (!!line && (this.#goes(line.id) || this.hasParted(line.id)))
      }
      id = item.origin
    }
  }

  /** Whether a line was begun among letters of that, or before one that was. */
  hasParted(line: Y.ID): boolean {
    for (let id: Y.ID | null = line; id; ) {
      const item: Y.Item | Y.GC = Y.getItem(this.#store, id)
      if (!(item instanceof Y.Item) || this.#lineage.sourceOf(id)) return false
      if ([...itemsIn(item)].some(text => [...itemsIn(text)].some(({ id }) => this.#isParted(id))))
        return true
      id = item.rightOrigin
    }
    return false
  }
}
