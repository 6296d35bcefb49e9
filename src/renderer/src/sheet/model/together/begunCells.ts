// Begun cells: those in which others have written where nothing stood, also if they have corrected them since. A formula that an
// undo brings back was made without them, and knew all that others have only corrected.

import * as Y from 'yjs'
import type { CellKey } from '../records'
import { isFilled } from '../regions'
import { changedIn } from '../undo/edits'
import type { Sheet } from '../workbook'
import { Arrival } from './arrival'
import { type Birth, Births, placeIn } from './births'

/** The latest writes of one client in begun cells, in runs, and for each the run of writes with which these began. */
interface Writes {
  clocks: number[]
  runs: { length: number; began: Birth }[]
}

export class BegunCells {
  /** By sheet and client. */
  readonly #sheets = new Map<string, Map<number, Writes>>()

  /** To be called in `afterTransaction`, for a change of others. */
  note({ id, cells }: Sheet, change: Y.Transaction): void {
    const { doc } = change
    const arrival = new Arrival(change)
    // What followed from it may have moved them already.
    const keys = new Set(doc._transactionCleanups.flatMap(each => changedIn(each, cells)))
    const items = [...keys]
      .map(k => cells._map.get(k)!)
      .filter(item => !item.deleted && arrival.isNew(item.lastId) && isFilled(arrival.content(item)!))
    if (!items.length) return
    const births = new Births(doc, id, change)
    const bornAt = (write: Birth): Birth => {
      const { client, clock } = births.find(write)
      return { client, clock }
    }
    const written = items.map(item => ({ item, birth: bornAt(item.lastId) }))
    for (const { item, birth } of written.sort((a, b) => a.birth.clock - b.birth.clock)) {
      // Only of a write that has come in here can be told what it replaced.
      const isHere = birth.clock < Y.getState(doc.store, birth.client)
      if (birth.client === doc.clientID || !isHere || !arrival.isNew(birth)) continue
      // Where it was moved since, what had stood in its first place is gone from there.
      const isMoved = birth.clock !== item.lastId.clock || birth.client !== item.lastId.client
      const before = isMoved ? arrival.earlier(Y.getItem(doc.store, birth as Y.ID)) : arrival.before(item)
      const isFree = !before || (!isMoved && !isFilled(arrival.content(before) ?? undefined))
      const began = isFree ? birth : this.#beganWith(id, bornAt(before.lastId))
      if (began) this.#add(id, birth, began)
    }
  }

  #add(id: string, { client, clock }: Birth, began: Birth): void {
    const sheet = this.#sheets.get(id) ?? new Map<number, Writes>()
    this.#sheets.set(id, sheet)
    const { clocks, runs } = sheet.get(client) ?? { clocks: [], runs: [] }
    sheet.set(client, { clocks, runs })
    const last = runs.at(-1)
    const isNext = last && clocks.at(-1)! + last.length === clock
    if (isNext && last.began.client === began.client && last.began.clock + last.length === began.clock)
      last.length++
    else {
      clocks.push(clock)
      runs.push({ length: 1, began: { client: began.client, clock: began.clock } })
    }
  }

  /** The write with which a cell began that has this one by now; undefined where it was there before. */
  #beganWith(id: string, { client, clock }: Birth): Birth | undefined {
    const { clocks, runs } = this.#sheets.get(id)?.get(client) ?? { clocks: [], runs: [] }
    const at = placeIn(clocks, clock)
    const run = runs[at]
    if (!run || clock >= clocks[at] + run.length) return undefined
    return { client: run.began.client, clock: run.began.clock + clock - clocks[at] }
  }

  /** The cells of a sheet that have begun with such writes. */
  find({ id, cells, map: { doc } }: Sheet, isMeant: (write: Birth) => boolean): Set<CellKey> {
    const found = new Set<CellKey>()
    let areAllThere = true
    for (const [client, { clocks, runs }] of this.#sheets.get(id) ?? [])
      for (const [at, { length, began }] of runs.entries())
        for (let i = 0; i < length; i++) {
          if (!isMeant({ client: began.client, clock: began.clock + i })) continue
          const item = Y.getItem(doc!.store, Y.createID(client, clocks[at] + i))
          if (!item.deleted && item.parent === (cells as unknown)) found.add(item.parentSub!)
          else areAllThere = false
        }
    if (areAllThere) return found
    // Some were moved, corrected or emptied.
    const births = new Births(doc!, id)
    for (const k of cells.keys()) {
      const began = this.#beganWith(id, births.find(cells._map.get(k)!.lastId))
      if (began && isMeant(began)) found.add(k)
    }
    return found
  }
}
