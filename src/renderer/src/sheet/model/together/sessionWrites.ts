// What this window remembers of single writes, by their births: the document itself cannot tell it later.

import * as Y from 'yjs'
import type { Sheet } from '../workbook'
import { type Birth, BirthSet, Births } from './births'

/** How many of each kind are remembered. */
const MOST = 500

class Writes {
  list: Birth[] = []
  private set = new BirthSet()

  add({ client, clock }: Birth): void {
    if (this.set.has({ client, clock })) return
    this.list.push({ client, clock })
    this.set.add({ client, clock })
    if (this.list.length > MOST) this.set.delete(this.list.shift()!)
  }

  has = (write: Birth): boolean => this.set.has(write)
}

interface SessionWrites {
  /** Those of others that gave way here, without their writers having known what stands there. */
  strays: Writes
  /** Cells that the user of this window emptied. */
  emptied: Writes
}

const sessions = new WeakMap<Y.Doc, SessionWrites>()

export function sessionWrites(doc: Y.Doc): SessionWrites {
  let session = sessions.get(doc)
  if (!session) sessions.set(doc, (session = { strays: new Writes(), emptied: new Writes() }))
  return session
}

/** To be called for a step of this window that moved nothing. */
export function noteEmptied(change: Y.Transaction, { id, cells }: Sheet): void {
  let births: Births | null = null
  for (const k of change.changed.get(cells as Y.AbstractType<any>) ?? []) {
    const item = k === null ? undefined : cells._map.get(k)
    if (!item?.deleted || !Y.isDeleted(change.deleteSet, item.lastId)) continue
    births ??= new Births(change.doc, id)
    sessionWrites(change.doc).emptied.add(births.find(item.lastId))
  }
}
