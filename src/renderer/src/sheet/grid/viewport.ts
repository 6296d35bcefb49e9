// The viewport: a grid's size, scroll position and extent, kept in step with the element that has the scrollbars.

import { type CellPosition, MAX_COLS, MAX_ROWS } from '../model/records'
import { type Direction, type Extent, Geometry, type Size } from './geometry'
import { isInView, lineSpan } from './inView'
import type { GridProps, ScrollPosition } from './props'

/** Rows and columns that the extent keeps beyond what is used or in view. */
const SPARE: Extent = { rows: 60, cols: 20 }
/** What scrolling adds to the extent when it comes within `NEAR_END` pixels of its end. */
const MORE: Extent = { rows: 200, cols: 20 }
const NEAR_END = 400
const PAST_END = 40

/** An element cannot be larger than 33.5 million device pixels. A longer sheet has a shorter spacer, and is scaled. */
const longestSpacer = () => Math.floor(30_000_000 / Math.max(2, window.devicePixelRatio))

export class Viewport {
  size: Size = { w: 800, h: 600 }
  props: GridProps
  /** In the zoomed sheet's pixels, whatever the scrollbars' scale. */
  scroll: ScrollPosition = { x: 0, y: 0 }
  private extent: Extent = { rows: 200, cols: 40 }
  private readonly layer: HTMLElement
  private readonly spacer: HTMLElement
  /** The layer without its scrollbars. */
  client: Size = this.size
  /** Where the layer was last seen or put, to tell the user's scrolling from the echo of ours. */
  private native: ScrollPosition = { x: 0, y: 0 }
  /** What the layer was last arranged for; arranging it makes the page lay itself out. */
  private arranged = ''
  private readonly onChange: () => void
  /** The rows as they were last laid out. */
  private seen: { sheet: string; rows: Direction }
  private isOpenSeen = false

  constructor(layer: HTMLElement, spacer: HTMLElement, props: GridProps, onChange: () => void) {
    this.layer = layer
    this.spacer = spacer
    this.props = props
    this.onChange = onChange
    this.seen = { sheet: props.sheet.id, rows: this.geometry.rows }
  }

  get geometry(): Geometry {
    return this.geometryOf(this.props)
  }

  geometryOf(props: GridProps): Geometry {
    return new Geometry(props, this.size, this.scroll, this.extent)
  }

  measure(): void {
    const { layer } = this
    this.size = { w: layer.offsetWidth, h: layer.offsetHeight }
    this.client = { w: layer.clientWidth, h: layer.clientHeight }
    this.update(this.props)
  }

  update(props: GridProps): void {
    const ratio = props.zoom / this.props.zoom
    const y = this.placeAfter(props) ?? this.scroll.y
    const { isOpenSeen } = this
    this.props = props
    const end = props.sheet.usedEnd()
    const { active } = props.sel
    this.cover(Math.max(end.row, active.r), Math.max(end.col, active.c))
    // Zooming keeps the first row and column in view.
    this.moveTo(this.scroll.x * ratio, y * ratio)
    this.isOpenSeen = this.isOpenInView()
    // Others may have shown or inserted rows above the cell: nobody is to write unseeing.
    if (isOpenSeen && !this.isOpenSeen && props.open) this.reveal(props.open.r, props.open.c)
  }

  private isOpenInView(): boolean {
    const { open, zoom } = this.props
    if (!open) return false
    const { rows, cols } = this.geometry
    return (
      isInView(lineSpan(rows, zoom, open.r), this.client.h) &&
      isInView(lineSpan(cols, zoom, open.c), this.client.w)
    )
  }

  /**
   * Where the rows in view stand once others are hidden or shown, by a filter or as a group, maybe by somebody else: in sight
   * of what is left of the list. Whoever is at its start stays there, unless those that come back push what he sees away.
   */
  private placeAfter(props: GridProps): number | null {
    const { sheet, filtered, zoom } = props
    const { rows: before, sheet: known } = this.seen
    const { rows: after, headH } = this.geometryOf({ ...props, zoom: this.props.zoom })
    this.seen = { sheet: sheet.id, rows: zoom === this.props.zoom ? after : this.geometryOf(props).rows }
    const end = sheet.usedEnd().row + 1
    if (sheet.id !== known || before.axis === after.axis || before.offset(end) === after.offset(end))
      return null
    const top = before.lineAt(this.scroll.y + before.frozenSize)
    const place = this.scroll.y + after.offset(top) - before.offset(top)
    if (!this.scroll.y && place < this.client.h / 2) return 0
    const isFiltered = filtered !== this.props.filtered
    if (!isFiltered && (top >= end || place + after.frozenSize < after.offset(end))) return Math.max(0, place)
    return Math.max(0, Math.min(place, after.offset(end) - (this.client.h - headH)))
  }

  scrollTo(x: number, y: number): void {
    const { cols, rows } = this.geometry
    this.cover(rows.lineAt(y + this.client.h), cols.lineAt(x + this.client.w))
    this.moveTo(x, y)
  }

  scrollBy(x: number, y: number): void {
    this.growNear({ x: this.scroll.x + x, y: this.scroll.y + y })
    this.moveTo(this.scroll.x + x, this.scroll.y + y)
  }

  scrollToRatio(ratio: number): void {
    this.moveTo(this.scroll.x, ratio * this.range().y)
    // As the window that leads does near its end, or the same ratio would soon mean other rows.
    this.growNear(this.scroll)
    this.arrange()
  }

  reveal(r: number, c: number, end: CellPosition = { r, c }): void {
    this.cover(end.r, end.c)
    const { cols, rows } = this.geometry
    this.moveTo(showing(cols, c, end.c, this.client.w), showing(rows, r, end.r, this.client.h))
  }

  /** The layer's scroll event. */
  scrolled(): void {
    const native = this.readNative()
    if (native.x === this.native.x && native.y === this.native.y) return
    const scale = this.scale()
    const follow = (side: 'x' | 'y') =>
      native[side] === this.native[side] ? this.scroll[side] : native[side] * scale[side]
    const next = { x: follow('x'), y: follow('y') }
    this.native = native
    this.setScroll(next)
    this.growNear(next)
    this.arrange()
  }

  /** Over a scaled spacer the browser's own wheel steps would jump many rows. */
  wheel(event: WheelEvent): void {
    const scale = this.scale()
    if (event.ctrlKey || (scale.x === 1 && scale.y === 1)) return
    event.preventDefault()
    const [across, down] = event.shiftKey ? [event.deltaY || event.deltaX, 0] : [event.deltaX, event.deltaY]
    this.scrollBy(this.geometry.rtl && !event.shiftKey ? -across : across, down)
  }

  /** Whether a point, counted from the grid's top left corner, lies on a scrollbar. */
  isOnScrollbar(x: number, y: number): boolean {
    return this.geometry.left(x) >= this.client.w || y >= this.client.h
  }

  private cover(r: number, c: number): void {
    this.grow({ rows: r + SPARE.rows, cols: c + SPARE.cols })
  }

  private growNear({ x, y }: ScrollPosition): void {
    const { cols, rows } = this.geometry
    const { extent, client } = this
    this.grow({
      rows: y + client.h > rows.offset(extent.rows) - NEAR_END ? extent.rows + MORE.rows : 0,
      cols: x + client.w > cols.offset(extent.cols) - NEAR_END ? extent.cols + MORE.cols : 0,
    })
  }

  /** The extent never shrinks, and is longer than the grid: else there would be nothing to scroll, nor to grow it. */
  private grow(least: Extent): void {
    const { cols, rows } = this.geometry
    const { extent, client } = this
    this.extent = {
      rows: Math.min(MAX_ROWS, Math.max(extent.rows, least.rows, rows.lineAt(client.h) + 2)),
      cols: Math.min(MAX_COLS, Math.max(extent.cols, least.cols, cols.lineAt(client.w) + 2)),
    }
  }

  private contentSize(): Size {
    const { cols, rows } = this.geometry
    return {
      w: cols.offset(this.extent.cols) + cols.head + PAST_END,
      h: rows.offset(this.extent.rows) + rows.head + PAST_END,
    }
  }

  /** How far it scrolls. */
  private range(): ScrollPosition {
    const { w, h } = this.contentSize()
    return { x: Math.max(0, w - this.client.w), y: Math.max(0, h - this.client.h) }
  }

  /** Pixels of the sheet for one pixel of the layer's scroll position. */
  private scale(): ScrollPosition {
    const { w, h } = this.contentSize()
    const longest = longestSpacer()
    const scaleOf = (length: number, client: number) => Math.max(1, (length - client) / (longest - client))
    return { x: scaleOf(w, this.client.w), y: scaleOf(h, this.client.h) }
  }

  private moveTo(x: number, y: number): void {
    const range = this.range()
    const within = (place: number, most: number) => Math.max(0, Math.min(most, place))
    const next = { x: within(x, range.x), y: within(y, range.y) }
    const isMoved = next.x !== this.scroll.x || next.y !== this.scroll.y
    if (isMoved) this.arranged = ''
    this.setScroll(next)
    this.arrange()
  }

  private setScroll(next: ScrollPosition): void {
    if (next.x === this.scroll.x && next.y === this.scroll.y) return
    this.scroll = next
    this.isOpenSeen = this.isOpenInView()
    this.onChange()
    const range = this.range().y
    this.props.onScrolled?.(range ? next.y / range : 0, next)
  }

  /** Gives the layer its direction, the spacer its size and the scrollbars their place. */
  private arrange(): void {
    const { layer, spacer } = this
    const { w, h } = this.contentSize()
    const { rtl } = this.geometry
    const longest = longestSpacer()
    const wanted = `${w} ${h} ${rtl} ${longest}`
    if (wanted === this.arranged) return
    this.arranged = wanted
    layer.dir = rtl ? 'rtl' : 'ltr'
    spacer.style.width = `${Math.min(w, longest)}px`
    spacer.style.height = `${Math.min(h, longest)}px`
    const scale = this.scale()
    const now = this.readNative()
    const [x, y] = [this.scroll.x / scale.x, this.scroll.y / scale.y]
    // Setting a position, even the present one, ends the browser's smooth scrolling.
    if (Math.abs(now.x - x) >= 1) layer.scrollLeft = rtl ? -x : x
    if (Math.abs(now.y - y) >= 1) layer.scrollTop = y
    this.native = this.readNative()
    this.onChange()
  }

  private readNative(): ScrollPosition {
    return { x: Math.abs(this.layer.scrollLeft), y: this.layer.scrollTop }
  }
}

/** The scroll position nearest to the present one that shows the line; of one larger than the view, its start. */
function showing(direction: Direction, i: number, last: number, client: number): number {
  const { frozen, frozenSize, head, scroll } = direction
  if (i < frozen) return scroll
  const start = direction.offset(i) - frozenSize
  const end = direction.offset(last + 1) - frozenSize
  return Math.min(start, Math.max(scroll, end - (client - head - frozenSize)))
}
