// Arrivals: a change from another device, read entry by entry together with what stood here before.

import * as Y from 'yjs'
import type { CellRecord } from '../records'
import type { Sheet } from '../workbook'
import type { Birth } from './births'
import { type LoggedMove, logEntries, movedSince, movesOf } from './moves'
import type { FormerNames } from './renamedSheets'

type Entry = Y.Item | null | undefined

export class Arrival {
  constructor(
    readonly change: Y.Transaction,
    private readonly formerNames?: FormerNames,
  ) {}

  /** A record whose formula names sheets as they are called now. */
  named = <R extends CellRecord | null>(record: R): R => this.formerNames?.record(record) ?? record

  isNew({ client, clock }: Birth): boolean {
    return clock >= (this.change.beforeState.get(client) ?? 0)
  }

  /** To be asked in `afterTransaction`: later the document has forgotten what the change replaced. */
  content<T = CellRecord>(item: Entry): T | null {
    return item?.content instanceof Y.ContentAny ? (item.content.arr.at(-1) as T) : null
  }

  /** Entries of one key hang together from the oldest to the one that counts. */
  before(item: Entry): Y.Item | null {
    const at = this.earlier(item)
    return at?.deleted && !Y.isDeleted(this.change.deleteSet, at.id) ? null : at
  }

  /** The last that this device has had at the key of an entry, be it deleted by then. */
  earlier(item: Entry): Y.Item | null {
    let at = item ?? null
    while (at && this.isNew(at.id)) at = at.left
    return at
  }

  newest(item: Entry): Y.Item | null {
    let at = item ?? null
    while (at && !this.isNew(at.id)) at = at.left
    return at
  }

  /** What was moved with the change on a sheet; null where the log does not tell. */
  movedOn({ id, map }: Sheet): LoggedMove[] | null {
    const { doc } = this.change
    const cells = this.before(map._map.get('cells'))
    if (!cells) return []
    const last = logEntries(doc, id, cells).flatMap(entry => this.before(entry) ?? [])[0]
    return movedSince(this.content<LoggedMove[]>(last) ?? [], movesOf(doc, id))
  }

  /** Whether the device that sent the change knew the cell that stood here. */
  knew(here: Y.Item, theirs: Y.Item | null): boolean {
    if (!theirs) return here.deleted
    let first = theirs
    while (first.left && this.isNew(first.left.id)) first = first.left
    return Y.compareIDs(first.origin, here.lastId)
  }
}
