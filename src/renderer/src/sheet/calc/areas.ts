// Areas: which things lie over a cell, among hundreds of thousands of cells and ranges.

import { type CellRange, MAX_COLS, MAX_ROWS } from '../model/records'

/** A range of rows is kept as a few pieces whose lengths are powers of two; so are its columns. */
interface Column<T> {
  /** The sizes of pieces met so far, as bits. */
  sizes: number
  /** Most pieces are single cells with one item, which needs no list. */
  pieces: Map<number, T | T[]>
}

/** Items are objects, but no arrays. */
export class AreaIndex<T extends object> {
  private readonly columns = new Map<number, Column<T>>()
  private sizes = 0

  add(range: CellRange, item: T): void {
    const { top, left, bottom, right } = range
    if (left === right && top === bottom) {
      this.sizes |= 1
      const column = this.column(left + MAX_COLS)
      column.sizes |= 1
      put(column.pieces, top + MAX_ROWS, item)
      return
    }
    forPieces(left, right, MAX_COLS, (at, size) => {
      this.sizes |= 1 << size
      const column = this.column(at)
      forPieces(top, bottom, MAX_ROWS, (piece, length) => {
        column.sizes |= 1 << length
        put(column.pieces, piece, item)
      })
    })
  }

  private column(at: number): Column<T> {
    let column = this.columns.get(at)
    if (!column) {
      column = { sizes: 0, pieces: new Map() }
      this.columns.set(at, column)
    }
    return column
  }

  remove(range: CellRange, item: T): void {
    forPieces(range.left, range.right, MAX_COLS, col => {
      const pieces = this.columns.get(col)?.pieces
      if (!pieces) return
      forPieces(range.top, range.bottom, MAX_ROWS, piece => {
        const items = pieces.get(piece)
        if (items === item) pieces.delete(piece)
        if (!Array.isArray(items)) return
        const at = items.indexOf(item)
        if (at < 0) return
        if (items.length === 1) pieces.delete(piece)
        else items[at] = items.pop()!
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
        if (Array.isArray(items)) for (let i = 0; i < items.length; i++) visit(items[i])
        else if (items) visit(items)
      }
    }
  }

  clear(): void {
    this.columns.clear()
    this.sizes = 0
  }
}

function put<T extends object>(pieces: Map<number, T | T[]>, piece: number, item: T): void {
  const items = pieces.get(piece)
  if (items === undefined) pieces.set(piece, item)
  else if (Array.isArray(items)) items.push(item)
  else pieces.set(piece, [items, item])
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
