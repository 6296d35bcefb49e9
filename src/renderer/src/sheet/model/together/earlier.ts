// What stood in cells before this device wrote there, as the others know it: that tells what of a sheet is its own work.
import type * as Y from 'yjs'
import { unkey } from '../address'
import type { CellKey, CellRecord } from '../records'
import { rewriteRefs } from '../references'
import { isFilled } from '../regions'
import type { Sheet } from '../workbook'
import type { Birth, BirthSet } from './births'
import type { Cell, Copy } from './copies'
import {
  backToContents,
  deletedHere,
  type GoneCell,
  goneWith,
  isOwnContent,
  isRestyled,
  replacedBy,
} from './replaced'

/** The same for a formula that has gone along with cells that it names. */
const withRefsOf = (record: CellRecord): CellRecord => {
  const { whole: _, ...rest } = record
  return record.f ? { ...rest, f: rewriteRefs(record.f, () => '_') } : record
}

export class Earlier {
  /** `here` holds the cells of this device, and `there` those of the server. */
  constructor(
    private readonly ydoc: Y.Doc,
    private readonly server: Copy,
    private readonly here: BirthSet,
    private readonly there: BirthSet,
  ) {}

  replacedBy(cell: Cell): ReturnType<typeof replacedBy> {
    const { server } = this
    let lost: Birth | null = null
    const isKnown = (write: Birth, next: Birth) => {
      // What gave way among the others is unknown to who wrote over it.
      if (server.hasLost(next)) lost ??= next
      return this.there.has(write) || (server.hasDropped(write) && (!lost || server.hadKnown(lost, write)))
    }
    return replacedBy(this.ydoc, cell, cell.record, isKnown)
  }

  before(cell: Cell): CellRecord | null {
    return this.replacedBy(cell)?.before ?? null
  }

  /** The births of all that stood in a cell of the server. */
  history({ id }: Cell): Iterable<Birth> {
    return this.server.history(id)
  }

  /** Whether the server had heard of a write. */
  isHeard(write: Birth): boolean {
    return this.server.hasHeard(write)
  }

  /** Whether the server has a cell as it is here. */
  isThere(cell: Birth): boolean {
    return this.there.has(cell)
  }

  /** Whether this device's user gave a cell its contents, or the server still has them. */
  isWork(cell: Cell): boolean {
    if (!isFilled(cell.record!)) return false
    if (this.there.has(cell)) return true
    const earlier = this.replacedBy(cell)
    if (!earlier || this.there.has(earlier.by)) return true
    return !earlier.isUntyped && isOwnContent(earlier.before, cell.record!)
  }

  /** The writes from a cell back to the one that gave it its contents. */
  writes(cell: Cell): readonly Birth[] {
    return backToContents(this.ydoc, cell).writes
  }

  /** Whether the server has a cell elsewhere, as it was before this device changed it. */
  standsThere(cell: Cell): boolean {
    const earlier = this.replacedBy(cell)
    return !!earlier && this.there.has(earlier.by)
  }

  /** Whether the others have emptied a cell that this device had. */
  isDropped(cell: Birth): boolean {
    return !this.there.has(cell) && this.server.hasDropped(cell)
  }

  /** What stood in a cell that went with a row or column which this device deleted, though it may have brought that back. */
  deleted(cell: Birth): CellRecord | undefined {
    return deletedHere(this.ydoc)?.(cell)
  }

  /** Whether one of both sides has a cell no more. */
  isGone(cell: Birth): boolean {
    return !this.here.has(cell) || !this.there.has(cell)
  }

  /** What went with a deletion of this device, as it was right before. */
  goneWith(sheet: Sheet, deletion: string): GoneCell[] {
    return goneWith(this.ydoc, sheet, deletion)
  }

  /**
   * Of the others' new cells, those of records that this device has deleted and they have only given another look. Who typed
   * something of his own beside them has them all.
   */
  deletedOf(cells: ReadonlyMap<CellKey, Cell>, isNew: (cell: Cell) => boolean): Set<Cell> {
    const deleted = deletedHere(this.ydoc)
    const rows = new Map<number, Cell[]>()
    const written = new Set<number>()
    for (const [k, cell] of deleted ? cells : []) {
      if (!cell.record || !isFilled(cell.record) || !isNew(cell)) continue
      const [r] = unkey(k)
      if (written.has(r)) continue
      if (this.isRestyled(cell, deleted!)) rows.set(r, [...(rows.get(r) ?? []), cell])
      else written.add(r)
    }
    return new Set([...rows].flatMap(([r, restyled]) => (written.has(r) ? [] : restyled)))
  }

  private isRestyled({ record, id }: Cell, deleted: (birth: Birth) => CellRecord | undefined): boolean {
    for (const birth of this.server.history(id)) {
      // It has taken the place of what was written here since.
      if (this.here.has(birth)) return false
      const was = deleted(birth)
      if (was) return !this.there.has(birth) && isRestyled(withRefsOf(was), withRefsOf(record!))
    }
    return false
  }
}
