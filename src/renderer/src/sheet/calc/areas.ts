// Areas: which things lie over a cell, among hundreds of thousands of cells and ranges.

import { type CellRange, MAX_COLS, MAX_ROWS } from '../model/records'

/** A range of rows is kept as a few pieces whose lengths are powers of two; so are its columns. */
interface Column<T> {
  /** The sizes of pieces met so far, as bits. */
  sizes: number
  pieces: Map<number, T[]>
}

export class AreaIndex<T> {
  private readonly columns = new Map<number, Column<T>>()
  private sizes = 0

  add(range: CellRange, item: T): void {
    forPieces(range.left, range.right, MAX_COLS, (col, size) => {
      this.sizes |= 1 << size
      let column = this.columns.get(col)
      if (!column) {
        column = { sizes: 0, pieces: new Map() }
        this.columns.set(col, column)
      }
      const { pieces } = column
      forPieces(range.top, range.bottom, MAX_ROWS, (piece, length) => {
        column.sizes |= 1 << length
        const items = pieces.get(piece)
        if (items) items.push(item)
        else pieces.set(piece, [item])
      })
    })
  }

  remove(range: CellRange, item: T): void {
    forPieces(range.left, range.right, MAX_COLS, col => {
      const pieces = this.columns.get(col)?.pieces
      if (!pieces) return
      forPieces(range.top, range.bottom, MAX_ROWS, piece => {
        const items = pieces.get(piece)
        const at = items?.indexOf(item) ?? -1
        if (at < 0) return
        if (items!.length === 1) pieces.delete(piece)
        else items![at] = items!.pop()!
      })
    })
  }

  /** Visits every item over the cell; one that was added twice may be visited twice. */
  at(r: number, c: number, visit: (item: T) => void): void {
    for (let size = 0, sizes = this.sizes; sizes; size++, sizes >>>= 1) {
      if (!(sizes & 1)) continue
      const column = this.columns.get((c + MAX_COLS) >> size)
      if (!column) continue
      for (let length = 0, lengths = column.sizes; lengths; length++, lengths >>>= 1) {
        if (!(lengths & 1)) continue
        const items = column.pieces.get((r + MAX_ROWS) >> length)
        if (items) for (let i = 0; i < items.length; i++) visit(items[i])
      }
    }
  }

  clear(): void {
    this.columns.clear()
    this.sizes = 0
  }
}

/** The nodes of a binary tree over `count` leaves that cover the span exactly. */
function forPieces(
  from: number,
  to: number,
  count: number,
  visit: (piece: number, size: number) => void,
): void {
  let low = from + count
  let high = to + count + 1
  for (let size = 0; low < high; size++, low >>= 1, high >>= 1) {
    if (low & 1) visit(low++, size)
    if (high & 1) visit(--high, size)
  }
}
