// The change log of a sheet: cells that may show something else now, for whoever keeps what was read from them.

import type { Evaluator } from './evaluator'
import type { CellRange } from './records'
import type { Sheet } from './workbook'

/** Who has missed more than this reads everything anew. */
const LENGTH = 10_000

export class ChangeLog {
  private ranges: CellRange[] = []
  private dropped = 0

  add(range: CellRange): void {
    if (this.ranges.length >= LENGTH) {
      this.dropped += LENGTH / 2
      this.ranges = this.ranges.slice(LENGTH / 2)
    }
    this.ranges.push(range)
  }

  addCell(r: number, c: number): void {
    this.add({ top: r, left: c, bottom: r, right: c })
  }

  get end(): number {
    return this.dropped + this.ranges.length
  }

  since(place: number): CellRange[] | null {
    return place < this.dropped ? null : this.ranges.slice(place - this.dropped)
  }
}

/** One reader's place in the log of a sheet. */
export class ChangeReader {
  private log: ChangeLog | null = null
  private place = 0

  /** What changed since the last call; null when anything may have. */
  take(sheet: Sheet, calc: Evaluator): CellRange[] | null {
    const log = calc.changes?.(sheet) ?? null
    const changed = log && log === this.log ? log.since(this.place) : null
    this.log = log
    this.place = log?.end ?? 0
    return changed
  }
}
