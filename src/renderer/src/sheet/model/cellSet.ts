// Sets of cells by their places. A million keys in a plain set take a hundred times the memory, and ten times as long.

import { unkey } from './address'
import type { CellKey } from './records'

/** Rows to a chunk, as a power of two: one bit for each. */
const CHUNK_BITS = 10

export class CellSet {
  /** By column and chunk of rows. */
  private readonly columns: (Uint32Array | undefined)[][] = []

  add(k: CellKey): void {
    const [r, c] = unkey(k)
    const column = (this.columns[c] ??= [])
    const chunk = (column[r >> CHUNK_BITS] ??= new Uint32Array(1 << (CHUNK_BITS - 5)))
    chunk[(r >> 5) & (chunk.length - 1)] |= 1 << (r & 31)
  }

  has(k: CellKey): boolean {
    const [r, c] = unkey(k)
    const chunk = this.columns[c]?.[r >> CHUNK_BITS]
    return !!chunk && (chunk[(r >> 5) & (chunk.length - 1)] & (1 << (r & 31))) !== 0
  }
}
