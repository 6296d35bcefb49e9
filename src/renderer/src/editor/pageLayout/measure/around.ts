// The text of one page around its placed pictures, laid out in a hidden place: where each block stands there, how high
// it is, and where it may be cut.
import type { EditorView } from '@tiptap/pm/view'
import type { ColumnBox, PageBox } from '../model'
import type { CutInfo } from '../model/cut'
import { type FlowItem, isList, type TextStart } from '../model/flow'
import { nearest64th } from '../model/lengths'
import type { TakenLines } from '../model/pageFlow'
import type { PageRoom } from '../model/rooms'
import { closeStrips, roomsBeside, tableAside } from './beside'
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
    const { from, y, gap, room, item, column } = start
    const { left, right, textW, contentH } = this.box
    const place = new HiddenPlace(this.view)
    const { root } = place
    const make = (className: string, height: number) => {
      const element = root.ownerDocument.createElement('div')
      element.className = className
      element.style.height = `${height}px`
      root.append(element)
      return element
    }
    make('pw-band', BAND)
    const atTop = make('page-widget', 0)
    atTop.style.margin = `0 ${-right}px 0 ${-left}px`
    atTop.style.height = ''
    // Measured from further down its page, as after columns, text has the floats above it, not in it.
    const inText = from === undefined ? undefined : room.inset
    if (!inText && !room.after) atTop.append(...floatsOf(room.stretches, textW, left, right, 'above'))
    const isUnderFloats = room.after?.underFloats
    const under = column || isUnderFloats ? undefined : room.after
    const isFlat = !item.height && start.margin !== undefined
    // Where the margins above and below meet, also through floats and blocks without height, the browser finds the gap.
    const isMet =
      under || start.boxes?.length || isFlat || gap === Math.max(start.margin ?? Number.NaN, item.mt)
    const above = make('pw-above', Math.max(0.01, isMet ? y : y + gap)) // of height 0, they would reach through it
    const margin = under ? under.height - y : isMet ? start.margin : from === undefined ? -item.mt : 0
    above.style.marginBottom = `${margin}px`
    const makeFloats = () => {
      const floats = make('page-widget', 0)
      floats.style.margin = `0 ${-right}px 0 ${-left}px`
      floats.append(
        ...floatsOf(room.stretches, textW, left, right, isUnderFloats ? 'underFloats' : 'between'),
      )
    }
    if (room.after && !isUnderFloats) makeFloats()
    this.show(place)

    const zoom = zoomOf(this.view)
    const top = root.getBoundingClientRect().top + BAND * zoom
    const spots: Spot[] = []
    const count = Math.min(this.entries.length, first + most)
    let bottom = y // of what stands already
    while (first + spots.length < count && bottom < contentH) {
      const blocks: Block[] = []
      for (let height = bottom; height < contentH + MORE && first + spots.length + blocks.length < count; ) {
        const entry = this.entries[first + spots.length + blocks.length]
        const isFirst = !spots.length && !blocks.length
        const block = this.copy(entry, place, isFirst ? from : undefined)
        if (isFirst && from !== undefined) {
          block.element.style.marginTop = '0'
          if (inText) {
            const [before, after] = inText
            const floats = root.ownerDocument.createElement('span')
            floats.className = 'pw-floats'
            floats.append(...floatsOf(room.stretches, textW, -before, -after, 'inText'))
            block.element.prepend(floats)
            // A picture that stands alone there keeps its margin, as it does under the page's end.
            if (block.element.querySelector('.img-wrap-block')) block.element.style.paddingTop = '0.02px'
          }
        }
        if (column) standInColumn(block.element, entry.item, column, textW)
        if (isUnderFloats && entry.item.pos === room.after?.pos) makeFloats()
        root.append(block.element)
        // An item that begins a column has its margin above that.
        if (isFirst && from !== undefined && !entry.item.node.isTextblock)
          above.style.marginBottom = `${-edgeMargin(block.element, 'Top')}px`
        blocks.push(block)
        height += entry.item.height
      }
      for (const block of blocks) {
        const entry = this.entries[first + spots.length]
        const isUnder = column !== undefined && !standsInColumn(block.element, entry.item, column, left, zoom)
        if (isUnder) block.element.style.clear = 'both'
        const strips = closeStrips(block.element, column ? block.element : root, zoom)
        const lowered = isList(entry.item.node) ? lowerItems(block.element, root, zoom) : []
        const aside = entry.item.node.type.name === 'table' ? tableAside(block.element, root, zoom) : []
        const taken = takenIn(block.copy!, entry.item.node, [...strips, ...lowered, ...aside])
        const box = block.element.getBoundingClientRect()
        const height = nearest64th(box.height / zoom)
        const at = nearest64th((box.top - top) / zoom)
        const low =
          Math.max(0, ...roomsBeside(block.element, zoom).map(picture => picture.bottom - box.bottom)) / zoom
        block.hang = low
        const inset = !spots.length && from !== undefined ? insetOf(block, this.box, zoom) : undefined
        spots.push({
          entry,
          block,
          gap: at - bottom,
          height,
          end: at + height,
          hang: low,
          inset,
          taken,
          isUnder,
        })
        if (height > 0 && !entry.item.floating && !entry.item.hidden) bottom = at + height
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
