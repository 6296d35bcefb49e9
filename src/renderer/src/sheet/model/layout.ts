// Layout: where rows and columns start and how large they are, kept only for those with a size of their own.

import { unkey } from './address'
import { DEFAULT_COL_WIDTH, DEFAULT_ROW_HEIGHT, MAX_COLS, MAX_ROWS } from './records'
import type { Sheet } from './workbook'

export class Axis {
  readonly def: number
  readonly count: number
  /** Indexes with a size of their own, ascending, and their sizes. */
  readonly idx: number[]
  readonly size: number[]
  /** How much the entries before each one differ from the default, in all. */
  readonly before: number[] = []
  private readonly extra: number

  constructor(def: number, count: number, custom: ReadonlyMap<number, number>) {
    this.def = def
    this.count = count
    this.idx = [...custom.keys()].filter(i => i >= 0 && i < count).sort((a, b) => a - b)
    this.size = this.idx.map(i => custom.get(i)!)
    let sum = 0
    for (const size of this.size) {
      this.before.push(sum)
      sum += size - def
    }
    this.extra = sum
  }

  /** How many indexes with a size of their own come before i. */
  rank(i: number): number {
    let low = 0
    let high = this.idx.length
    while (low < high) {
      const middle = (low + high) >> 1
      if (this.idx[middle] < i) low = middle + 1
      else high = middle
    }
    return low
  }

  start(i: number): number {
    return i * this.def + (this.before[this.rank(i)] ?? this.extra)
  }

  sizeOf(i: number): number {
    const k = this.rank(i)
    return this.idx[k] === i ? this.size[k] : this.def
  }

  /** The index that covers the offset; hidden ones never do. */
  at(offset: number): number {
    let low = 0
    let high = this.count - 1
    while (low < high) {
      const middle = (low + high + 1) >> 1
      if (this.start(middle) <= offset) low = middle
      else high = middle - 1
    }
    return low
  }
}

/** Points above which a cell's text makes its row taller. */
const TALL_TEXT = 12

/** The geometry of one sheet at one moment, in pixels at 100 % zoom. */
export class Layout {
  readonly cols: Axis
  readonly rows: Axis

  constructor(sheet: Sheet, filtered: ReadonlySet<number> = new Set()) {
    const widths = new Map<number, number>()
    sheet.cols.forEach(({ w, hidden }, c) => {
      if (hidden) widths.set(Number(c), 0)
      else if (w !== undefined) widths.set(Number(c), w)
    })
    const heights = new Map<number, number>()
    sheet.rows.forEach(({ h, hidden }, r) => {
      if (hidden) heights.set(Number(r), 0)
      else if (h !== undefined) heights.set(Number(r), h)
    })
    growRows(sheet, heights)
    for (const r of filtered) heights.set(r, 0)
    this.cols = new Axis(DEFAULT_COL_WIDTH, MAX_COLS, widths)
    this.rows = new Axis(DEFAULT_ROW_HEIGHT, MAX_ROWS, heights)
  }

  colX(c: number): number {
    return this.cols.start(c)
  }
  rowY(r: number): number {
    return this.rows.start(r)
  }
  colW(c: number): number {
    return this.cols.sizeOf(c)
  }
  rowH(r: number): number {
    return this.rows.sizeOf(r)
  }
  colAt(x: number): number {
    return this.cols.at(x)
  }
  rowAt(y: number): number {
    return this.rows.at(y)
  }
}

/** Rows without a height of their own take the largest text in them. */
function growRows(sheet: Sheet, heights: Map<number, number>): void {
  const grown = new Map<number, number>()
  sheet.cells.forEach((cell, k) => {
    const size = cell.s?.size
    if (!size || size <= TALL_TEXT) return
    const [r] = unkey(k)
    if (heights.has(r)) return
    const need = Math.ceil(((size * 96) / 72) * 1.3 + 5)
    if (need > (grown.get(r) ?? DEFAULT_ROW_HEIGHT)) grown.set(r, need)
  })
  for (const [r, height] of grown) heights.set(r, height)
}
