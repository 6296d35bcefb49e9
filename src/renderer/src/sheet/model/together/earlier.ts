// What stood in cells before this device wrote there, as the others know it: that tells what of a sheet is its own work.
import type * as Y from 'yjs'
import type { CellRecord } from '../records'
import { isFilled } from '../regions'
import type { Birth, BirthSet } from './births'
import type { Cell, Copy } from './copies'
import { isOwnContent, replacedBy } from './replaced'

export class Earlier {
  /** `there` holds the cells of the server. */
  constructor(
    private readonly ydoc: Y.Doc,
    private readonly server: Copy,
    private readonly there: BirthSet,
  ) {}

  /** What gave way among the others is unknown to who wrote over it. */
  replacedBy(cell: Cell): ReturnType<typeof replacedBy> {
    const isKnown = (write: Birth, next: Birth) =>
      this.there.has(write) || (this.server.hasDropped(write) && !this.server.hasLost(next))
    return replacedBy(this.ydoc, cell, cell.record, isKnown)
  }

  before(cell: Cell): CellRecord | null {
    return this.replacedBy(cell)?.before ?? null
  }

  /** Whether this device gave a cell its contents, or the server still has them. */
  isWork(cell: Cell): boolean {
    if (!isFilled(cell.record!)) return false
    if (this.there.has(cell)) return true
    const earlier = this.replacedBy(cell)
    return !earlier || isOwnContent(earlier.before, cell.record!) || this.there.has(earlier.by)
  }

  /** Whether the server has a cell elsewhere, as it was before this device changed it. */
  standsThere(cell: Cell): boolean {
    const earlier = this.replacedBy(cell)
    return !!earlier && this.there.has(earlier.by)
  }
}
