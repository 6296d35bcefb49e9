// The index of a sheet's stored cells: each by its row and column, where they end, and which rows hold large text.

import type * as Y from 'yjs'
import { unkey } from './address'
import { indexed } from './indexes'
import type { CellKey, CellRecord } from './records'

/** Points above which a cell's text makes its row taller. */
const TALL_TEXT = 12

/** Rows to a chunk, as a power of two. */
const CHUNK_BITS = 7
const CHUNK_MASK = (1 << CHUNK_BITS) - 1

/** How many cells each row or column holds. */
class Counts {
  private counts = new Uint32Array(1024)
  /** No cell lies past it. */
  private bound = -1

  add(i: number, change: 1 | -1): void {
    if (i >= this.counts.length) {
      const longer = new Uint32Array(2 * i)
      longer.set(this.counts)
      this.counts = longer
    }
    this.counts[i] += change
    if (i > this.bound) this.bound = i
  }

  get last(): number {
    while (this.bound >= 0 && !this.counts[this.bound]) this.bound--
    return this.bound
  }
}

class CellIndex {
  readonly rows = new Counts()
  readonly cols = new Counts()
  /** Font sizes in points, by row and column. */
  readonly tallText = new Map<number, Map<number, number>>()
  /** Raised whenever `tallText` changes. */
  tallVersion = 0
  private readonly cells: Y.Map<CellRecord>
  /** By column and chunk of rows. */
  private readonly stored: (CellRecord | undefined)[][][] = []

  constructor(cells: Y.Map<CellRecord>) {
    this.cells = cells
    for (const [k, { deleted, content }] of cells._map)
      if (!deleted) this.put(k, (content as Y.ContentAny).arr.at(-1))
  }

  at(r: number, c: number): CellRecord | undefined {
    return this.stored[c]?.[r >> CHUNK_BITS]?.[r & CHUNK_MASK]
  }

  update(k: CellKey): void {
    this.put(k, this.cells.get(k))
  }

  /** By columns. */
  forEach(visit: (cell: CellRecord, r: number, c: number) => void): void {
    for (const [c, column] of this.stored.entries())
      for (const [i, chunk] of (column ?? []).entries())
        if (chunk)
          for (let n = 0; n <= CHUNK_MASK; n++) if (chunk[n]) visit(chunk[n]!, (i << CHUNK_BITS) + n, c)
  }

  put(k: CellKey, cell: CellRecord | undefined): void {
    const [r, c] = unkey(k)
    const column = (this.stored[c] ??= [])
    const chunk = (column[r >> CHUNK_BITS] ??= new Array(CHUNK_MASK + 1))
    if (!chunk[r & CHUNK_MASK] !== !cell) {
      this.rows.add(r, cell ? 1 : -1)
      this.cols.add(c, cell ? 1 : -1)
    }
    chunk[r & CHUNK_MASK] = cell
    const size = cell?.s?.size ?? 0
    if (size > TALL_TEXT || this.tallText.size) this.setTall(r, c, size > TALL_TEXT ? size : undefined)
  }

  private setTall(r: number, c: number, size: number | undefined): void {
    if (this.tallText.get(r)?.get(c) === size) return
    const row = this.tallText.get(r) ?? new Map<number, number>()
    if (size) row.set(c, size)
    else row.delete(c)
    if (row.size) this.tallText.set(r, row)
    else this.tallText.delete(r)
    this.tallVersion++
  }
}

export const cellIndex = indexed((cells: Y.Map<CellRecord>) => new CellIndex(cells))
