// Layout: where rows and columns start and how large they are, kept only for those with a size of their own.

import type * as Y from 'yjs'
import { cellIndex } from './cellIndex'
import { indexed } from './indexes'
import { keptInSight } from './keptInSight'
import { MAX_COLS, MAX_ROWS } from './records'
import { resultWidths } from './resultWidths'
import type { Sheet } from './workbook'

const NONE: ReadonlySet<number> = new Set()

export class Axis {
  readonly def: number
  readonly count: number
  /** Indexes with a size of their own, ascending, and their sizes. */
  readonly idx: Int32Array
  readonly size: Float64Array
  /** How much the entries before each one differ from the default, in all. */
  private readonly before: Float64Array
  private readonly extra: number

  constructor(def: number, count: number, custom: ReadonlyMap<number, number>, hidden = NONE) {
    this.def = def
    this.count = count
    const own = new Int32Array(custom.size + hidden.size)
    let length = 0
    let isInOrder = true
    for (const list of [custom.keys(), hidden])
      for (const i of list) {
        if (i < 0 || i >= count) continue
        isInOrder &&= !length || i > own[length - 1]
        own[length++] = i
      }
    // A filter may hide half a million rows, which it found in their order.
    const sorted = isInOrder ? own.subarray(0, length) : own.subarray(0, length).sort()
    const sizes = new Float64Array(length)
    const before = new Float64Array(length)
    let sum = 0
    let kept = 0
    for (const i of sorted) {
      if (kept && i === sorted[kept - 1]) continue
      const size = custom.size && !hidden.has(i) ? custom.get(i)! : 0
      sorted[kept] = i
      sizes[kept] = size
      before[kept++] = sum
      sum += size - def
    }
    this.idx = sorted.subarray(0, kept)
    this.size = sizes.subarray(0, kept)
    this.before = before.subarray(0, kept)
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

/** The geometry of one sheet at one moment, in pixels at 100 % zoom. */
export class Layout {
  readonly cols: Axis
  readonly rows: Axis

  constructor(sheet: Sheet, filtered: ReadonlySet<number> = NONE) {
    const kept = keptInSight(sheet)
    const widths = new Map<number, number>()
    sheet.cols.forEach(({ w, hidden }, c) => {
      if (hidden && Number(c) !== kept.cols) widths.set(Number(c), 0)
      else if (w !== undefined) widths.set(Number(c), w)
    })
    for (const c of resultWidths(sheet).keys()) widths.set(c, sheet.colWidth(c))
    const heights = new Map<number, number>()
    sheet.rows.forEach(({ h, hidden }, r) => {
      if (hidden && Number(r) !== kept.rows) heights.set(Number(r), 0)
      else if (h !== undefined) heights.set(Number(r), h)
    })
    growRows(sheet, heights)
    this.cols = new Axis(sheet.usualWidth, MAX_COLS, widths)
    this.rows = new Axis(sheet.usualHeight, MAX_ROWS, heights, filtered)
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
  for (const [r, sizes] of cellIndex(sheet.cells).tallText) {
    if (!heights.has(r)) heights.set(r, Math.ceil(((Math.max(...sizes.values()) * 96) / 72) * 1.3 + 5))
  }
}

/** Counts the changes of a map. */
const changesOf = indexed((_: Y.Map<any>) => ({
  count: 0,
  update() {
    this.count++
  },
}))

const layouts = new WeakMap<Sheet, { inputs: unknown[]; layout: Layout }>()

/** The same layout until a size changes. `filtered` must be another set whenever it holds other rows. */
export function layoutOf(sheet: Sheet, filtered = NONE): Layout {
  const [rows, cols, cells] = [changesOf(sheet.rows), changesOf(sheet.cols), cellIndex(sheet.cells)]
  const usual = [sheet.usualWidth, sheet.usualHeight]
  const kept = keptInSight(sheet)
  const inputs = [
    ...[rows, rows.count, cols, cols.count, ...usual],
    ...[cells, cells.tallVersion, filtered.size && filtered],
    ...[kept.rows, kept.cols, resultWidths(sheet)],
  ]
  const known = layouts.get(sheet)
  if (known?.inputs.every((input, i) => input === inputs[i])) return known.layout
  const layout = new Layout(sheet, filtered)
  layouts.set(sheet, { inputs, layout })
  return layout
}
