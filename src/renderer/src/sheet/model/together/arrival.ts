// Arrivals: a change from another device, read entry by entry together with what it replaced here.

import * as Y from 'yjs'
import { deliveryOf, serverHad } from '../../../../../common/sync/delivery'
import type { CellRecord } from '../records'
import type { LoggedMove } from './moves'

/** How long what others replaced is kept, in milliseconds after the last time: the pieces of one change come close. */
const KEPT = 10_000

/** What others replaced lately, which the document itself forgets: a large change comes in pieces, its moves last. */
export class Replaced {
  private readonly entries = new Map<string, { value: unknown; by: Y.Item | null }>()
  private last = 0

  take(change: Y.Transaction, maps: readonly Y.Map<unknown>[]): void {
    const now = Date.now()
    if (now - this.last > KEPT) this.entries.clear()
    this.last = now
    for (const map of maps) {
      for (const k of change.changed.get(map as Y.AbstractType<any>) ?? []) {
        let item = k === null ? null : (map._map.get(k) ?? null)
        for (; item; item = item.left) {
          if (!item.deleted || !Y.isDeleted(change.deleteSet, item.id)) continue
          if (!(item.content instanceof Y.ContentAny)) continue
          this.entries.set(idText(item), { value: item.content.arr.at(-1), by: item.right })
        }
      }
    }
  }

  get(item: Y.Item) {
    return this.entries.get(idText(item))
  }
}

/** By the end: forgotten entries are joined with those before them. */
const idText = ({ lastId }: Y.Item) => `${lastId.client} ${lastId.clock}`

/** What one change from elsewhere brought, and what stood there before. */
export class Arrival {
  readonly change: Y.Transaction
  private readonly replaced: Replaced
  private moves: readonly LoggedMove[] = []

  constructor(change: Y.Transaction, replaced: Replaced) {
    this.change = change
    this.replaced = replaced
  }

  /** What a device sent since it began these moves belongs to the change, even if it came earlier. */
  include(moves: readonly LoggedMove[]): void {
    this.moves = moves
  }

  /** Whether this entry was on its way, or not yet sent, when the server took the change that replaces it. */
  cameLater(own: Y.Item): boolean {
    const delivery = deliveryOf(this.change)
    return !!delivery && !serverHad(delivery, own)
  }

  /** Whether this device had not heard of the write. */
  isUnheard({ client, clock }: Pick<Y.ID, 'client' | 'clock'>): boolean {
    return clock >= (this.change.beforeState.get(client) ?? 0)
  }

  isNew({ id }: Y.Item): boolean {
    if (this.isUnheard(id)) return true
    return this.moves.some(({ by, from }) => id.client === by && id.clock >= from)
  }

  content<T = CellRecord>(item: Y.Item | null): T | null {
    if (!item) return null
    if (item.content instanceof Y.ContentAny) return item.content.arr.at(-1) as T
    return (this.replaced.get(item)?.value as T) ?? null
  }

  /** One item may carry several writes of its key, one after the other. */
  writes(item: Y.Item): (CellRecord | null)[] {
    if (item.content instanceof Y.ContentAny) return item.content.arr
    return Array.from({ length: item.length }, (_, i) => (i === item.length - 1 ? this.content(item) : null))
  }

  /** Entries of one key hang together from the oldest to the one that counts. */
  before(item: Y.Item | null | undefined): Y.Item | null {
    let at = item ?? null
    while (at && this.isNew(at)) at = at.left
    if (!at?.deleted || Y.isDeleted(this.change.deleteSet, at.id)) return at
    // One that was deleted earlier held nothing when the change arrived, unless a part of it did that.
    const by = this.replaced.get(at)?.by
    return by && this.isNew(by) ? at : null
  }

  newest(item: Y.Item | null | undefined): Y.Item | null {
    let at = item ?? null
    while (at && !this.isNew(at)) at = at.left
    return at
  }

  /** The first of the new entries that lead to this one. */
  oldest(theirs: Y.Item): Y.Item {
    let first = theirs
    while (first.left && this.isNew(first.left)) first = first.left
    return first
  }

  /** Whether the device that sent the change knew the cell that stood here. */
  knew(here: Y.Item, theirs: Y.Item | null): boolean {
    if (!theirs) return here.deleted
    const { origin } = this.oldest(theirs)
    return !!origin && origin.client === here.lastId.client && origin.clock === here.lastId.clock
  }
}
