// Lets a large shared map go as a whole when it is deleted.
//
// Yjs takes every entry out of the document by itself: it notes its deletion, empties it, puts a mark in its place and joins
// that with the mark before. For the million cells of a sheet that is put into a new map, this takes seconds.

import * as Y from 'yjs'

const LARGE = 1000

/** Entries that follow each other. */
interface Run {
  clock: number
  len: number
}

/** Joins entries that mostly stand one after the other. */
function joining(runs: Map<number, Run[]>): (item: Y.Item) => void {
  let from = -1
  let last: Run = { clock: 0, len: 0 }
  return ({ id: { client, clock }, length }) => {
    if (client === from && last.clock + last.len === clock) {
      last.len += length
      return
    }
    from = client
    last = { clock, len: length }
    const list = runs.get(client)
    if (list) list.push(last)
    else runs.set(client, [last])
  }
}

const isLarge = ({ _start, _map }: Y.AbstractType<any>) => !_start && _map.size > LARGE

/** Their entries are emptied with the map, and not before. */
const dropped = new WeakSet<object>()

const content = Y.ContentType.prototype
const { delete: remove, gc } = content

content.delete = function (change) {
  const { type } = this
  if (!isLarge(type)) return remove.call(this, change)
  dropped.add(type)
  const rest = new Map<string, Y.Item>()
  const add = joining(change.deleteSet.clients)
  for (const [name, item] of type._map) {
    if (item.deleted || !(item.content instanceof Y.ContentAny)) rest.set(name, item)
    else {
      item.markDeleted()
      add(item)
    }
  }
  const all = type._map
  type._map = rest
  remove.call(this, change)
  type._map = all
}

content.gc = function (store) {
  const { type } = this
  if (!dropped.has(type)) return gc.call(this, store)
  const runs = new Map<number, Run[]>()
  const add = joining(runs)
  for (const last of type._map.values()) {
    for (let item: Y.Item | null = last; item; item = item.left) {
      if (item.content instanceof Y.ContentType) item.content.gc(store)
      add(item)
    }
  }
  type._map = new Map()
  for (const [client, list] of runs) empty(store.clients.get(client)!, client, list)
}

/** Puts one mark in the place of each run. */
function empty(structs: (Y.Item | Y.GC)[], client: number, runs: Run[]): void {
  runs.sort((a, b) => a.clock - b.clock)
  let from = Y.findIndexSS(structs, runs[0].clock)
  let to = from
  for (const { clock, len } of runs) {
    while (structs[from].id.clock < clock) structs[to++] = structs[from++]
    while (from < structs.length && structs[from].id.clock < clock + len) from++
    structs[to++] = new Y.GC(Y.createID(client, clock), len)
  }
  structs.splice(to, from - to)
}

const item = Y.Item.prototype
const { gc: emptyItem } = item

item.gc = function (store, isParentGone) {
  if (isParentGone || !dropped.has(this.parent as object)) emptyItem.call(this, store, isParentGone)
}
