// Geometry: where the cells of a sheet stand in a grid at one size, zoom and scroll position.
// Everything is worked out from the row header's side, and mirrored only when it is placed.

import { type Axis, type Layout, layoutOf } from '../model/layout'
import { type CellRange, DEFAULT_ROW_HEIGHT } from '../model/records'
import type { Box, GridContent, ScrollPosition } from './props'

export const HEADER_H = 22

/** One button for each level, and one more. */
export const outlineGutter = (levels: number): number => (levels > 0 ? (levels + 1) * 14 + 6 : 0)

export interface Size {
  w: number
  h: number
}

/** How many rows and columns the scroll range covers. */
export interface Extent {
  rows: number
  cols: number
}

/** The frozen or the scrolling part of one direction. */
export interface Band {
  /** Rows or columns in view that are not hidden, ascending. */
  lines: number[]
  /** Where the band begins in the grid, and its length. */
  start: number
  length: number
  /** Added to an offset in the zoomed sheet, it gives the place in the grid. */
  shift: number
}

/** Rows or columns in the grid's pixels. */
export class Direction {
  readonly axis: Axis
  readonly zoom: number
  /** The header that lies before the first line, its outline gutter included. */
  readonly head: number
  readonly frozen: number
  readonly frozenSize: number
  readonly scroll: number
  readonly size: number

  constructor(axis: Axis, zoom: number, head: number, frozen: number, scroll: number, size: number) {
    this.axis = axis
    this.zoom = zoom
    this.head = head
    this.frozen = Math.min(frozen, axis.count - 1)
    this.frozenSize = this.offset(this.frozen)
    this.scroll = scroll
    this.size = size
  }

  offset(i: number): number {
    return this.axis.start(i) * this.zoom
  }

  /** The line's leading edge in the grid. */
  place(i: number): number {
    return this.head + this.offset(i) - (i < this.frozen ? 0 : this.scroll)
  }

  /** The offset in the zoomed sheet under a place in the grid; negative over the header. */
  offsetAt(place: number): number {
    const inside = place - this.head
    return inside < this.frozenSize ? inside : inside + this.scroll
  }

  lineAt(offset: number): number {
    return this.axis.at(Math.max(0, offset) / this.zoom)
  }

  /** The frozen band, where there is one, then the scrolling one. */
  bands(): Band[] {
    const { head, frozenSize, scroll, size } = this
    const frozen = this.band(head, Math.min(frozenSize, size - head), head)
    const body = this.band(head + frozenSize, size - head - frozenSize, head - scroll)
    return [frozen, body].filter(band => band.lines.length)
  }

  // From line to line by offsets: a filter may hide half a million rows between two that show.
  private band(start: number, length: number, shift: number): Band {
    const { axis, zoom } = this
    const lines: number[] = []
    const end = (start + length - shift) / zoom - ROUNDING
    let i = axis.at((start - shift) / zoom + ROUNDING)
    while (length > 0 && axis.start(i) < end && axis.sizeOf(i) > 0) {
      lines.push(i)
      if (i === axis.count - 1) break
      i = axis.sizeOf(i + 1) > 0 ? i + 1 : axis.at(axis.start(i + 1))
    }
    return { lines, start, length, shift }
  }
}

/** An offset that was multiplied by the zoom and divided again may have slipped into the line before. */
const ROUNDING = 1e-4

/** A point of the grid. */
export interface Hit {
  r: number
  c: number
  /** From the row header's side and from the top. */
  lx: number
  ly: number
  /** In the zoomed sheet. */
  sx: number
  sy: number
  inHeadX: boolean
  inHeadY: boolean
}

export class Geometry {
  readonly layout: Layout
  readonly zoom: number
  readonly rtl: boolean
  readonly headings: boolean
  readonly width: number
  readonly height: number
  readonly gutW: number
  readonly gutH: number
  readonly headW: number
  readonly headH: number
  readonly cols: Direction
  readonly rows: Direction

  constructor(
    { sheet, filtered, zoom, outline }: GridContent,
    size: Size,
    scroll: ScrollPosition,
    extent: Extent,
  ) {
    this.layout = layoutOf(sheet, filtered)
    this.zoom = zoom
    this.rtl = !!sheet.field('rtl')
    this.headings = sheet.field('headings') !== false
    this.width = size.w
    this.height = size.h
    this.gutW = outlineGutter(outline?.rows ?? 0)
    this.gutH = outlineGutter(outline?.cols ?? 0)
    const digits = String(Math.max(extent.rows, 1000)).length
    this.headW = this.gutW + (this.headings ? (12 + 8 * digits) * zoom : 0)
    this.headH = this.gutH + (this.headings ? HEADER_H * zoom : 0)
    const { cols, rows } = this.layout
    this.cols = new Direction(cols, zoom, this.headW, sheet.field('freezeCols') ?? 0, scroll.x, size.w)
    this.rows = new Direction(rows, zoom, this.headH, sheet.field('freezeRows') ?? 0, scroll.y, size.h)
  }

  /** The left edge on screen of what begins `x` from the row header's side. */
  left(x: number, w = 0): number {
    return this.rtl ? this.width - x - w : x
  }

  /** Not clipped: it may lie off the canvas or under the headers. */
  box(r: number, c: number, bottom = r, right = c): Box {
    const { cols, rows } = this
    const w = cols.offset(right + 1) - cols.offset(c)
    return {
      x: this.left(cols.place(c), w),
      y: rows.place(r),
      w,
      h: rows.offset(bottom + 1) - rows.offset(r),
    }
  }

  /** `x` and `y` count from the grid's top left corner on screen. */
  hit(x: number, y: number): Hit {
    const lx = this.left(x)
    const sx = this.cols.offsetAt(lx)
    const sy = this.rows.offsetAt(y)
    const [r, c] = [this.rows.lineAt(sy), this.cols.lineAt(sx)]
    return { r, c, lx, ly: y, sx, sy, inHeadX: lx < this.headW, inHeadY: y < this.headH }
  }

  pageRows(): number {
    const room = this.height - this.headH - this.rows.frozenSize
    return Math.max(1, Math.floor(room / (DEFAULT_ROW_HEIGHT * this.zoom)))
  }

  /** The up to four parts that frozen rows and columns make of the cell area. */
  regions(): Region[] {
    const colBands = this.cols.bands()
    return this.rows.bands().flatMap(rows => colBands.map(cols => new Region(this, rows, cols)))
  }
}

/** A part of the cell area whose cells scroll together. What reaches into it from outside scrolls with them. */
export class Region {
  readonly rows: Band
  readonly cols: Band
  readonly clip: Box
  /** From its first cell to its last. */
  readonly range: CellRange
  private readonly geo: Geometry

  constructor(geo: Geometry, rows: Band, cols: Band) {
    this.geo = geo
    this.rows = rows
    this.cols = cols
    this.clip = { x: geo.left(cols.start, cols.length), y: rows.start, w: cols.length, h: rows.length }
    this.range = {
      top: rows.lines[0],
      left: cols.lines[0],
      bottom: rows.lines.at(-1)!,
      right: cols.lines.at(-1)!,
    }
  }

  box(r: number, c: number, bottom = r, right = c): Box {
    const { geo } = this
    const x = geo.cols.offset(c)
    const y = geo.rows.offset(r)
    const w = geo.cols.offset(right + 1) - x
    return {
      x: geo.left(x + this.cols.shift, w),
      y: y + this.rows.shift,
      w,
      h: geo.rows.offset(bottom + 1) - y,
    }
  }

  rangeBox({ top, left, bottom, right }: CellRange): Box {
    return this.box(top, left, bottom, right)
  }

  /** Cut off a little outside the grid: a canvas is slow and inexact with lines of millions of pixels. */
  nearBox(range: CellRange): Box {
    const { x, y, w, h } = this.rangeBox(range)
    const near = (place: number, size: number) => Math.max(-BEYOND, Math.min(size + BEYOND, place))
    const { width, height } = this.geo
    const [left, top] = [near(x, width), near(y, height)]
    return { x: left, y: top, w: near(x + w, width) - left, h: near(y + h, height) - top }
  }
}

const BEYOND = 64
