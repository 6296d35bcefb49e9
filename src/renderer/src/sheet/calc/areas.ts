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
      visitRow(column, r, visit)
    }
  }

  /** The items over the cell as they are kept: a list is the same object for all the cells of its piece. */
  piecesAt(r: number, c: number): (T | readonly T[])[] {
    const found: (T | T[])[] = []
    for (let width = 0, widths = this.sizes; widths; width++, widths >>>= 1) {
      const column = widths & 1 ? this.columns.get((c + MAX_COLS) >> width) : undefined
      for (let size = 0, sizes = column?.sizes ?? 0; sizes; size++, sizes >>>= 1) {
        const items = sizes & 1 ? column!.pieces.get((r + MAX_ROWS) >> size) : undefined
        if (items) found.push(items)
      }
    }
    return found
  }

  /** Visits every item over any cell of the range, some of them several times. */
  over(range: CellRange, visit: (item: T) => void): void {
    const { top, left, bottom, right } = range
    if (top === bottom && left === right) {
      this.at(top, left, visit)
      return
    }
    for (const [at, column] of this.columns) {
      if (!isOver(at, MAX_COLS, left, right)) continue
      const { pieces } = column
      if (bottom - top < pieces.size) {
        for (let r = top; r <= bottom; r++) visitRow(column, r, visit)
        continue
      }
      for (const [piece, items] of pieces) if (isOver(piece, MAX_ROWS, top, bottom)) visitAll(items, visit)
    }
  }

  clear(): void {
    this.columns.clear()
    this.sizes = 0
  }
}

function visitAll<T extends object>(items: T | T[] | undefined, visit: (item: T) => void): void {
  if (Array.isArray(items)) for (let i = 0; i < items.length; i++) visit(items[i])
  else if (items) visit(items)
}

function visitRow<T extends object>({ sizes, pieces }: Column<T>, r: number, visit: (item: T) => void): void {
  for (let size = 0, left = sizes; left; size++, left >>>= 1) {
    if (left & 1) visitAll(pieces.get((r + MAX_ROWS) >> size), visit)
  }
}

/** Whether a node of the tree covers any leaf from `from` to `to`. */
function isOver(piece: number, count: number, from: number, to: number): boolean {
  const size = Math.clz32(piece) - Math.clz32(count)
  const first = (piece << size) - count
  return first <= to && first + (1 << size) > from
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
