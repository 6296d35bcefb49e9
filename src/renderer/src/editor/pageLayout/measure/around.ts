// The text of one page around its placed pictures, laid out in a hidden place: where each block stands there, how high
// it is, and where it may be cut.
import type { EditorView } from '@tiptap/pm/view'
import type { ColumnBox, PageBox } from '../model'
import type { CutInfo } from '../model/cut'
import { type FlowItem, isList, type TextStart } from '../model/flow'
import { nearest64th } from '../model/lengths'
import type { TakenLines } from '../model/pageFlow'
import type { PageRoom } from '../model/rooms'
import { closeStrips, hasPicturesBeside, roomsBeside, tableAside } from './beside'
import { copyBlock, HiddenPlace, standAlone, takenIn } from './copies'
import { type Block, cutsOfTall, itemCuts, ordinaryCuts, withoutGround } from './cuts'
import { edgeMargin, zoomOf } from './elements'
import { floatsOf } from './floats'
import { insetOf, standInColumn, standsInColumn } from './inColumn'
import { lowerItems } from './markers'
import { type Entry, type MeasureOptions, mayBeCut, mayGoOn } from './read'

interface Spot {
  entry: Entry
  block: Block
  gap: number
  height: number
  end: number
  hang: number
  inset?: readonly [number, number]
  taken: readonly TakenLines[]
  isUnder: boolean
  cuts?: CutInfo | null
  tallCuts?: CutInfo | null
  itemCuts?: CutInfo | null
}

interface Laid {
  key: string
  measured: readonly object[]
  spots: readonly Spot[]
}

const BAND = 10 // px above the text, so that no margin reaches through
const MOST_KNOWN = 24 // ways in which one block has begun a page or column
const MORE = 200 // px of text beyond the page's end, for what the page might still take

/** Of one pass; what was laid out in earlier ones counts while its blocks are the same. */
export class Surroundings {
  /** Of each block by its place; most pages never ask. */
  private indices?: Map<number, number>
  private readonly places: HiddenPlace[] = []

  constructor(
    private readonly view: EditorView,
    private readonly entries: readonly Entry[],
    private readonly options: MeasureOptions,
    private readonly known: WeakMap<object, Laid[]>,
  ) {}

  private get box(): PageBox {
    return this.options.box
  }

  private indexOf({ pos }: FlowItem): number {
    this.indices ??= new Map(this.entries.map(({ item }, i) => [item.pos, i]))
    return this.indices.get(pos)!
  }

  done(): void {
    for (const place of this.places) place.clear()
  }

  /** What is left of a text block from a place in it on, as it stands on a page of its own. */
  rest(item: FlowItem, from: number): FlowItem {
    const room: PageRoom = { stretches: [] }
    return this.lay({ item, from, y: 0, gap: 0, room }, 1)(item)!
  }

  /** As it stands in a column of its own width, alone. */
  inColumn(item: FlowItem, column: ColumnBox, from?: number): FlowItem {
    const shown = this.lay({ item, from, y: 0, gap: 0, column, room: { stretches: [] } }, 1)(item)!
    return { ...shown, gap: undefined }
  }

  /** Lays out a page from `start` on; answers how each of its blocks stands there. */
  lay(start: TextStart, most = Number.POSITIVE_INFINITY): (item: FlowItem) => FlowItem | undefined {
    const first = this.indexOf(start.boxes?.[0] ?? start.item)
    const { from, y, gap, margin, room, column } = start
    const { textW, contentH } = this.box
    const key = JSON.stringify([
      from,
      y,
      gap,
      margin,
      column,
      room.stretches,
      room.inset,
      room.after?.height,
      room.after?.underFloats,
      most,
      textW,
      contentH,
    ])
    const begin = this.entries[first].measured
    const laid = this.known.get(begin) ?? []
    let found = laid.find(
      ({ key: other, measured }) =>
        other === key && measured.every((record, i) => this.entries[first + i]?.measured === record),
    )
    if (!found) {
      found = { key, ...this.draw(start, first, most) }
      this.known.set(begin, [found, ...laid].slice(0, MOST_KNOWN))
    }
    const { spots } = found
    return item => {
      const at = this.indexOf(item) - first
      const spot = spots[at]
      return spot && this.itemAt(this.entries[first + at], spot, at ? undefined : from)
    }
  }

  private itemAt({ item, measured }: Entry, spot: Spot, from?: number): FlowItem {
    if (item.hidden) return item
    const { gap, height, hang, inset, taken, isUnder, block } = spot
    if (item.floating) return { ...item, end: spot.end + item.mb, taken }
    const prepare = () => {
      this.show(block.copy!.place)
      block.zoom = zoomOf(this.view)
    }
    const ownCuts = () => {
      if (spot.cuts === undefined) {
        prepare()
        spot.cuts = ordinaryCuts(block, item.notes)
      }
      return spot.cuts
    }
    return {
      ...item,
      gap,
      height,
      hang,
      pictures: undefined,
      from,
      inset,
      taken,
      isUnder,
      cuts: () => (mayBeCut(measured, this.options) ? ownCuts() : null),
      columnCuts: () => {
        if (!mayGoOn(measured)) return null
        // A picture is as wide as its column at most.
        if (!isList(item.node))
          return item.node.children.some(({ type }) => type.name === 'image')
            ? null
            : withoutGround(ownCuts())
        if (spot.itemCuts === undefined) {
          prepare()
          spot.itemCuts = itemCuts(block, item.notes)
        }
        return withoutGround(spot.itemCuts)
      },
      cutsOfTall: () => {
        if (spot.tallCuts === undefined) {
          prepare()
          spot.tallCuts = cutsOfTall(block, item.notes)
        }
        return spot.tallCuts
      },
    }
  }

  private show(place: HiddenPlace): void {
    place.show()
    if (!this.places.includes(place)) this.places.push(place)
  }

  private draw(start: TextStart, first: number, most: number): Omit<Laid, 'key'> {
    const { contentH } = this.box
    const page = new PageText(this.view, this.box, start)
    this.show(page.place)
    page.findTop()
    const spots: Spot[] = []
    const count = Math.min(this.entries.length, first + most)
    let bottom = start.y // of what stands already
    while (first + spots.length < count && bottom < contentH) {
      const blocks: Block[] = []
      for (let height = bottom; height < contentH + MORE && first + spots.length + blocks.length < count; ) {
        const entry = this.entries[first + spots.length + blocks.length]
        const isFirst = !spots.length && !blocks.length
        const block = this.copy(entry, page.place, isFirst ? start.from : undefined)
        page.add(block, entry, isFirst)
        blocks.push(block)
        height += entry.item.height
      }
      page.settle()
      for (const block of blocks) {
        const entry = this.entries[first + spots.length]
        const spot = page.spotOf(block, entry, bottom, !spots.length)
        spots.push(spot)
        if (spot.height > 0 && !entry.item.floating && !entry.item.hidden) bottom = spot.end
      }
    }
    return { measured: spots.map(({ entry }) => entry.measured), spots }
  }

  private copy(
    {
      measured: {
        block: { view, node, pos, element, contentH },
      },
    }: Entry,
    place: HiddenPlace,
    from?: number,
  ): Block {
    const copy = copyBlock(view, node, pos, element, from)
    standAlone(copy.element, element, node)
    return { view, node, pos, element: copy.element, zoom: 1, contentH, hang: 0, copy: { ...copy, place } }
  }
}

/** One page or column as it is laid out in a hidden place: what stands around its text, and the text from `start` on. */
class PageText {
  readonly place: HiddenPlace
  private readonly root: HTMLElement
  /** In place of the text above. */
  private readonly above: HTMLElement
  private zoom = 1
  private top = 0

  constructor(
    private readonly view: EditorView,
    private readonly box: PageBox,
    private readonly start: TextStart,
  ) {
    this.place = new HiddenPlace(view)
    this.root = this.place.root
    const { room } = start
    this.make('pw-band', BAND)
    const atTop = this.makeWidget()
    atTop.style.height = ''
    if (!this.inText && !room.after)
      atTop.append(...floatsOf(room.stretches, box.textW, box.left, box.right, 'above'))
    this.above = this.makeAbove()
    if (room.after && !room.after.underFloats) this.makeFloats()
  }

  /** Measured from further down its page, as after columns, text has the floats above it, not in it. */
  private get inText(): readonly [number, number] | undefined {
    return this.start.from === undefined ? undefined : this.start.room.inset
  }

  private make(className: string, height: number): HTMLElement {
    const element = this.root.ownerDocument.createElement('div')
    element.className = className
    element.style.height = `${height}px`
    this.root.append(element)
    return element
  }

  /** As wide as the paper. */
  private makeWidget(): HTMLElement {
    const widget = this.make('page-widget', 0)
    widget.style.margin = `0 ${-this.box.right}px 0 ${-this.box.left}px`
    return widget
  }

  private makeAbove(): HTMLElement {
    const { from, y, gap, margin, boxes, column, room, item } = this.start
    const under = column || room.after?.underFloats ? undefined : room.after
    const isFlat = !item.height && margin !== undefined
    // Where the margins above and below meet, also through floats and blocks without height, the browser finds the gap.
    const isMet = under || boxes?.length || isFlat || gap === Math.max(margin ?? Number.NaN, item.mt)
    const above = this.make('pw-above', Math.max(0.01, isMet ? y : y + gap)) // of height 0, they would reach through it
    const below = under ? under.height - y : isMet ? margin : from === undefined ? -item.mt : 0
    above.style.marginBottom = `${below}px`
    return above
  }

  private makeFloats(): void {
    const { stretches, after } = this.start.room
    const { textW, left, right } = this.box
    const which = after?.underFloats ? 'underFloats' : 'between'
    this.makeWidget().append(...floatsOf(stretches, textW, left, right, which))
  }

  /** Once the place is shown. */
  findTop(): void {
    this.zoom = zoomOf(this.view)
    this.top = this.root.getBoundingClientRect().top + BAND * this.zoom
  }

  add(block: Block, { item }: Entry, isFirst: boolean): void {
    const { from, column, room } = this.start
    const goesOn = isFirst && from !== undefined
    if (goesOn) {
      block.element.style.marginTop = '0'
      if (this.inText) this.addFloatsTo(block.element, this.inText)
    }
    if (column) standInColumn(block.element, item, column, this.box.textW)
    if (room.after?.underFloats && item.pos === room.after.pos) this.makeFloats()
    this.root.append(block.element)
    // An item that begins a column has its margin above that.
    if (goesOn && !item.node.isTextblock)
      this.above.style.marginBottom = `${-edgeMargin(block.element, 'Top')}px`
  }

  /**
   * Where pictures beside the text stand among the floats of placed ones, the browser may find other room for lines when it
   * lays them out a second time. On its page text has been through that.
   */
  settle(): void {
    if (!this.start.room.stretches.length || !hasPicturesBeside(this.root)) return
    this.root.style.display = 'none'
    void this.root.offsetHeight
    this.root.style.display = ''
  }

  private addFloatsTo(element: HTMLElement, [before, after]: readonly [number, number]): void {
    const floats = this.root.ownerDocument.createElement('span')
    floats.className = 'pw-floats'
    floats.append(...floatsOf(this.start.room.stretches, this.box.textW, -before, -after, 'inText'))
    element.prepend(floats)
    // A picture that stands alone there keeps its margin, as it does under the page's end.
    if (element.querySelector('.img-wrap-block')) element.style.paddingTop = '0.02px'
  }

  /** How a block stands, below what ends at `bottom`. */
  spotOf(block: Block, entry: Entry, bottom: number, isFirst: boolean): Spot {
    const { zoom, root, box: pageBox } = this
    const { column, from } = this.start
    const { element } = block
    const { item } = entry
    const isUnder = column !== undefined && !standsInColumn(element, item, column, pageBox.left, zoom)
    if (isUnder) element.style.clear = 'both'
    const strips = closeStrips(element, column ? element : root, zoom)
    const lowered = isList(item.node) ? lowerItems(element, root, zoom) : []
    const aside = item.node.type.name === 'table' ? tableAside(element, root, zoom) : []
    const taken = takenIn(block.copy!, item.node, [...strips, ...lowered, ...aside])
    const box = element.getBoundingClientRect()
    const height = nearest64th(box.height / zoom)
    const at = nearest64th((box.top - this.top) / zoom)
    const hang = Math.max(0, ...roomsBeside(element, zoom).map(room => room.bottom - box.bottom)) / zoom
    block.hang = hang
    const inset = isFirst && from !== undefined ? insetOf(block, pageBox, zoom) : undefined
    return { entry, block, gap: at - bottom, height, end: at + height, hang, inset, taken, isUnder }
  }
}
