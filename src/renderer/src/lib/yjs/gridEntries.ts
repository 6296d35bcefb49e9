// Keeps the entries of a sheet's cells by row and column, which their names say.
//
// Yjs keeps the entries of a shared map in a `Map`. Among millions of names, each one that is put in or looked up there takes
// up to a microsecond, more than all else that is done for the cell.

import * as Y from 'yjs'

/** Rows to a chunk, as a power of two. */
const CHUNK_BITS = 7
const CHUNK_MASK = (1 << CHUNK_BITS) - 1

/** What `isPlace` has read last. */
let row = 0
let col = 0

/** Whether a name is that of a cell, written as all devices write it: "12,3". */
function isPlace(name: string): boolean {
  const { length } = name
  if (length > 13) return false
  let n = -1
  row = -1
  for (let i = 0; i < length; i++) {
    const digit = name.charCodeAt(i) - 48
    if (digit >= 0 && digit <= 9) {
      if (n === 0) return false
      n = n < 0 ? digit : 10 * n + digit
    } else if (digit === -4 && row < 0 && n >= 0) {
      row = n
      n = -1
    } else return false
  }
  col = n
  return row >= 0 && row < 2 ** 20 && col >= 0 && col < 2 ** 14
}

/** Numbers for names, counted from 1; 0 for a name that has none. */
export class PlaceIndex {
  /** Of cells, by column and chunk of rows. */
  private readonly columns: (Int32Array | undefined)[][] = []
  private readonly others = new Map<string, number>()

  get(name: string): number {
    if (!isPlace(name)) return this.others.get(name) ?? 0
    return this.columns[col]?.[row >> CHUNK_BITS]?.[row & CHUNK_MASK] ?? 0
  }

  set(name: string, number: number): void {
    if (isPlace(name)) {
      const column = (this.columns[col] ??= [])
      const chunk = (column[row >> CHUNK_BITS] ??= new Int32Array(1 << CHUNK_BITS))
      chunk[row & CHUNK_MASK] = number
    } else this.others.set(name, number)
  }
}

/** In the order in which the names came, as any `Map`. */
export class GridEntries extends Map<string, Y.Item> {
  private readonly items: Y.Item[] = []
  /** Where in the list the entry of a name stands. */
  private readonly places = new PlaceIndex()

  override get(name: string): Y.Item | undefined {
    const at = this.places.get(name)
    return at ? this.items[at - 1] : undefined
  }

  override has(name: string): boolean {
    return this.places.get(name) > 0
  }

  override set(name: string, item: Y.Item): this {
    const at = this.places.get(name)
    if (at) this.items[at - 1] = item
    else this.places.set(name, this.items.push(item))
    return this
  }

  /** Yjs never takes a name away. */
  override delete(): never {
    throw new Error('entries stay')
  }

  override clear(): never {
    throw new Error('entries stay')
  }

  override get size(): number {
    return this.items.length
  }

  override forEach(visit: (item: Y.Item, name: string, map: Map<string, Y.Item>) => void): void {
    for (const item of this.items) visit(item, item.parentSub!, this)
  }

  override values(): MapIterator<Y.Item> {
    return this.items.values()
  }

  override *keys(): MapIterator<string> {
    for (const item of this.items) yield item.parentSub!
  }

  override *entries(): MapIterator<[string, Y.Item]> {
    for (const item of this.items) yield [item.parentSub!, item]
  }

  override [Symbol.iterator](): MapIterator<[string, Y.Item]> {
    return this.entries()
  }
}

const map = Y.Map.prototype
const { _integrate: integrate } = map

map._integrate = function (doc, item) {
  if (item?.parentSub === 'cells' && !this._map.size) this._map = new GridEntries()
  integrate.call(this, doc, item)
}
