// Notes by row and column which cells a change has written.
//
// Yjs keeps their names in a `Set`. From hundreds of thousands of cells on, as when a formula is filled down a long list, that
// takes longer than to write them.

import * as Y from 'yjs'
import { GridEntries, PlaceIndex } from './gridEntries'

/** In the order in which they were written first. */
class ChangedCells extends Set<string | null> {
  private readonly names: string[] = []
  private readonly places = new PlaceIndex()

  /** Yjs puts the first name into the set that it has made itself. */
  constructor(private readonly made: Set<string | null>) {
    super()
  }

  private settled(): readonly string[] {
    if (this.made.size) {
      const [first] = this.made
      this.made.clear()
      this.add(first)
    }
    return this.names
  }

  override add(name: string | null): this {
    this.settled()
    // Only a damaged document has anything without a name there.
    if (name !== null && !this.places.get(name)) this.places.set(name, this.names.push(name))
    return this
  }

  override has(name: string | null): boolean {
    this.settled()
    return name !== null && this.places.get(name) > 0
  }

  override get size(): number {
    return this.settled().length
  }

  override forEach(visit: (name: string, same: string, all: Set<string | null>) => void): void {
    for (const name of this.settled()) visit(name, name, this)
  }

  override values(): SetIterator<string> {
    return this.settled().values() as SetIterator<string>
  }

  override keys(): SetIterator<string> {
    return this.values()
  }

  override *entries(): SetIterator<[string, string]> {
    for (const name of this.settled()) yield [name, name]
  }

  override [Symbol.iterator](): SetIterator<string> {
    return this.values()
  }

  override delete(): never {
    throw new Error('what was written stays noted')
  }

  override clear(): never {
    throw new Error('what was written stays noted')
  }
}

type Changed = Y.Transaction['changed']

class ChangedTypes extends Map<object, Set<string | null>> {
  override set(type: object, names: Set<string | null>): this {
    const isOfCells = (type as Y.Map<unknown>)._map instanceof GridEntries && !names.size
    return super.set(type, isOfCells ? new ChangedCells(names) : names)
  }
}

// Each transaction begins with an empty `Map`, which this takes the place of.
Object.defineProperty(Y.Transaction.prototype, 'changed', {
  configurable: true, // tests load this module again
  set(this: Y.Transaction) {
    const value = new ChangedTypes() as unknown as Changed
    Object.defineProperty(this, 'changed', { value, writable: true, enumerable: true, configurable: true })
  },
})
