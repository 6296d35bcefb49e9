// The document as pages see it: runs of text in the same columns, what must begin a page, and what stays together.
// Nothing of it depends on where a page ends.
import { beginsDocument } from '../../schema'
import { type ColumnBox, type ColumnSettings, cleanColumns, columnGeometry } from '../model/columns'
import type { Cut, CutInfo } from '../model/cut'
import type { FlowItem, FlowOptions } from '../model/flow'
import { cutTo64ths } from '../model/lengths'
import { isTall, keepsNext, notesWithin, pageCuts } from './cuts'
import { noteRoom } from './notes'
import { type Place, ROUNDING, type Turn } from './values'

export interface Run {
  from: number
  to: number
  boxes: readonly ColumnBox[]
  hasLines: boolean // between its columns
  hasWidths: boolean // of their own: a block has other lines in each
}

const TURNS: Record<string, Turn | undefined> = { continuous: undefined, oddPage: 'odd', evenPage: 'even' }

const isSectionBreak = (item?: FlowItem) => item?.node.type.name === 'sectionBreak'
/** A deleted break that is not shown ends nothing. */
const endsSection = (item: FlowItem) => isSectionBreak(item) && !item.hidden

export class Story {
  readonly runs: readonly Run[]
  readonly lastText?: FlowItem // nothing but empty paragraphs may follow
  /** The last block that was tried on the page being laid. */
  furthest = 0
  private readonly needed = [new Map<number, number>(), new Map<number, number>()]

  constructor(
    readonly blocks: readonly FlowItem[],
    readonly options: FlowOptions,
  ) {
    const runs: Run[] = []
    const add = (from: number, to: number, columns?: ColumnSettings) => {
      if (from === to) return
      const boxes = this.boxesOf(blocks.slice(from, to), columns)
      const last = runs.at(-1)
      if (last?.boxes.length === 1 && boxes.length === 1) last.to = to
      else {
        const hasWidths = boxes.some(({ w }) => Math.abs(w - boxes[0].w) >= ROUNDING)
        runs.push({ from, to, boxes, hasLines: columns?.line ?? false, hasWidths })
      }
    }
    let from = 0
    for (const [i, block] of blocks.entries()) {
      if (!endsSection(block)) continue
      add(from, i, cleanColumns(block.node.attrs.columns))
      add(i, i + 1)
      from = i + 1
    }
    add(from, blocks.length, options.lastColumns)
    this.runs = runs
    this.lastText = blocks.findLast(({ node }) => node.content.size > 0)
  }

  /** The columns of a section follow each other as its text runs, whatever the rest of the document does. */
  private boxesOf(items: readonly FlowItem[], columns?: ColumnSettings): readonly ColumnBox[] {
    const { textW, rtl } = this.options
    if (!columns || columns.count < 2) return [{ x: 0, w: textW }]
    const votes = items.map(({ vote }) => vote).filter(vote => vote)
    const isFromRight = votes.length ? votes.reduce((sum, vote) => sum + vote) > 0 : rtl
    // So the rest of a block is as wide as measured, also where it stands so much further in than the beginning.
    return columnGeometry(columns, textW, isFromRight).map(({ x, w }) => ({
      x: cutTo64ths(x),
      w: cutTo64ths(w),
    }))
  }

  runAt(at: number): Run {
    return this.runs.find(({ to }) => at < to)!
  }

  /** Text boxes stand beside the next block of their run. */
  blockAt(at: number): number {
    const { to, boxes } = this.runAt(at)
    let block = at
    while (boxes.length === 1 && block < to && this.blocks[block].floating) block++
    return block
  }

  /** What the document itself asks for between a block and the one above it. */
  turnBefore(at: number): Turn | undefined {
    const above: FlowItem | undefined = this.blocks[at - 1]
    if (!above) return
    const { type, attrs } = above.node
    if (endsSection(above)) {
      const kind = attrs.kind || 'nextPage'
      if (kind !== 'continuous') return TURNS[kind] ?? 'page'
    }
    if (type.name === 'pageBreak' && !above.hidden) return 'page'
    const block = this.blocks[this.blockAt(at)] ?? this.blocks[at]
    if (block.node.attrs.pageBreakBefore && !above.floating) return 'page'
    if (type.name !== 'columnBreak' || above.hidden) return
    const run = this.runAt(at)
    return run.boxes.length > 1 && run === this.runAt(at - 1) ? 'column' : 'page'
  }

  /** Whether it is the first of a document that was joined with the one above. */
  beginsDocument(at: number): boolean {
    const above: FlowItem | undefined = this.blocks[at - 1]
    return above !== undefined && !above.hidden && beginsDocument(above.node)
  }

  /** Whether nothing follows it in its document but the break before the next one. */
  endsDocument(at: number): boolean {
    return at === this.blocks.length - 1 || this.beginsDocument(at + 2)
  }

  /**
   * The space above a page's first block, where the document itself begins the page. In documents made here only a
   * paragraph's own counts: a cover's or a chapter's title stands that far down.
   */
  gapAtTop({ at, cut, from }: Place): number {
    const { contentH, spaceAtTops } = this.options
    const block = this.blocks[this.blockAt(at)] ?? this.blocks[at]
    const { node, mt, height } = block
    const counts = (!at || this.turnBefore(at)) && (spaceAtTops || node.attrs.spaceBefore)
    return counts && !cut && from === undefined && mt + height <= contentH ? mt : 0
  }

  /** The first block of those that stay together down to this one: a page ends above it, not among them. */
  heldFrom(at: number): number {
    let first = at
    while (this.isHeld(first)) first = this.above(first)
    return first
  }

  /**
   * Where a page ends so that a block comes later: above all that it stays with, and above the text boxes beside that unless
   * the page begins with them.
   */
  endAbove(at: number, start: number): number {
    const held = this.heldFrom(at)
    let first = held
    while (this.blocks[first - 1]?.floating && this.blockAt(first - 1) >= held) first--
    return first > start ? first : held
  }

  /** Whether a block stays with the one above it. */
  isHeld(at: number): boolean {
    if (!this.staysWithAbove(at)) return false
    let first = this.above(at)
    while (this.staysWithAbove(first)) first = this.above(first)
    const most = this.options.contentH + ROUNDING
    // Where no page holds them together, the last one is cut under the others, be it against its own rules.
    return this.needs(first) <= most || this.needs(first, true) <= most
  }

  private staysWithAbove(at: number): boolean {
    const above = this.above(at)
    return above >= 0 && at < this.blocks.length && keepsNext(this.blocks[above]) && !this.turnBefore(at)
  }

  private above(at: number): number {
    let above = at - 1
    while (this.blocks[above]?.floating || isSectionBreak(this.blocks[above])) above--
    return above
  }

  /** The height of a block with those that it stays with, down to the first lines of the last, which may be `cut` anywhere. */
  private needs(at: number, cut = false): number {
    const needed = this.needed[cut ? 1 : 0]
    const known = needed.get(at)
    if (known !== undefined) return known
    const item = this.blocks[at]
    let next = at + 1
    while (this.blocks[next]?.floating || isSectionBreak(this.blocks[next])) next++
    const follower: FlowItem | undefined = this.blocks[next]
    const staysWith = keepsNext(item) && follower && !this.turnBefore(next)
    const height = staysWith
      ? item.height + Math.max(item.mb, follower.mt) + this.needs(next, cut)
      : this.beginningOf(item, this.runAt(at).boxes.length > 1, cut)
    needed.set(at, height)
    return height
  }

  private beginningOf(item: FlowItem, isInColumns: boolean, mayCut: boolean): number {
    const { contentH } = this.options
    const found = (info: CutInfo | null) => {
      const mayEnd = ({ index }: Cut) => index >= info!.minFirst && info!.pieces - index >= info!.minLast
      const cut = info?.cuts.find(mayEnd)
      return cut && cut.before + noteRoom(isInColumns ? item.notes : notesWithin(info, 0, cut.before))
    }
    const ordinary = isInColumns ? item.columnCuts() : pageCuts(item, contentH)
    const isCut = isTall(item, contentH) || (mayCut && !isInColumns)
    const under = mayCut && !isInColumns ? found(item.cutsUnder?.() ?? null) : undefined
    const least = under ?? found(ordinary) ?? (isCut ? found(item.cutsOfTall()) : undefined)
    return least ?? item.height + (item.hang || noteRoom(item.notes)) // notes make way for a picture
  }
}
