// The text of one page around its placed pictures, laid out in a hidden place: where each block stands there, how high
// it is, and where it may be cut.
import type { EditorView } from '@tiptap/pm/view'
import type { ColumnBox, PageBox } from '../model'
import { type FlowItem, isList, type TextStart } from '../model/flow'
import type { PageRoom } from '../model/rooms'
import { copyBlock, type HiddenPlace, standAlone } from './copies'
import { type Block, cutsOfTall, itemCuts, ordinaryCuts, withoutGround } from './cuts'
import { zoomOf } from './elements'
import { PageText, type Spot } from './pageText'
import { type Entry, type MeasureOptions, mayBeCut, mayGoOn } from './read'

interface Laid {
  key: string
  measured: readonly object[]
  spots: readonly Spot[]
}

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
      cutsUnder: undefined,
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
