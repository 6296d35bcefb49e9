// Sections and columns: which page and which column every block of a document goes to.
import { lowest, type StandingPicture, standBeside } from './beside'
import {
  type ColumnBox,
  type ColumnSettings,
  cleanColumns,
  columnGeometry,
  LEAST_BLOCK,
  ONE_COLUMN,
} from './columns'
import type { CellCut, Cut, CutInfo, SplitInfo } from './cut'
import { type FlowItem, type FlowOptions, isList, type MeasuredNote } from './flow'
import { NoteCutter } from './longNotes'
import type {
  ColumnJump,
  ColumnRule,
  ColumnTurn,
  EndPage,
  FlowBreak,
  FlowGap,
  FlowRise,
  Lean,
  Narrowing,
  PageFlow,
  PlacedBlock,
  TakenLines,
} from './pageFlow'
import {
  type Box,
  closedUnder,
  freeUnder,
  leastEnds,
  liftsOf,
  loweredUnder,
  type PageRoom,
  type Stretch,
  stretchesAbove,
  stretchesEnd,
  stretchesOf,
  stretchesUnder,
} from './rooms'
import { NOTE_RULE, noteRoom, type SplitPart, type SplitPlan, splitAcross } from './split'
import { holdsPlaced } from './spots'

const LEAST_COLUMN = 40 // px: less room does not start columns
const BALANCE_STEPS = 14
const NOTE_STEPS = 10
const MOST_OF_COLUMN = 0.75 // that one item of a list may fill
const MOST_ABOVE_TALL = 0.5 // of a column, for text above a block that no other one takes
const ROUNDING = 0.05 // px: heights read at another zoom differ by less
const FEW_LINES = 50 // px of a long note, too little for a page
const MOST_OVER = 40 // px of a line that finds no room on any page
const MOST_BESIDE = 0.25 // of a page, that may stay empty beside pictures for the sake of a note
const MAY_BE_TALL = 0.25 // of a page: a lower block is not higher than one in any column
const LEAST_ROWS = 2 // of a table above a picture: one may be a header
const ABOVE_BOTTOM = 8 // px above the bottom margin, where placed pictures take no room any more

export interface FlowSection {
  items: FlowItem[]
  columns: ColumnSettings
  end?: FlowItem // the break that ends it; none for the last section
  nextStart?: string // how the next section starts
}

export function splitSections(items: readonly FlowItem[], lastColumns: ColumnSettings): FlowSection[] {
  const sections: FlowSection[] = []
  let open: FlowItem[] = []
  for (const item of items) {
    if (item.node.type.name !== 'sectionBreak') {
      open.push(item)
      continue
    }
    const { columns, kind } = item.node.attrs
    sections.push({
      items: open,
      columns: cleanColumns(columns),
      end: item,
      nextStart: kind || 'nextPage',
    })
    open = []
  }
  sections.push({ items: open, columns: lastColumns })
  return sections
}

interface PackedColumn {
  from: number
  to: number
  height: number
  /** The block at `to` ends the column with its lines or items above this, and goes on in the next one. */
  cut?: Cut
  /** How its blocks stand around placed pictures. */
  shown?: (item: FlowItem) => FlowItem | undefined
  /** Between those, where the rest of a block begins. */
  begin?: number
  /** The block at `to` stands between them, with lines or rows as without any. */
  isApart?: boolean
  /** Which one it is, where the page's first block stands in several places of a column. */
  column?: number
  /** How far down that block ends. */
  firstEnd?: number
  /** How much lower than under the block above it the one at `to` begins: placed pictures stand between them. */
  lower?: number
}

export interface ColumnPack {
  end: number // first item that found no place
  columns: PackedColumn[]
  rest?: Cut // the first part of that item stands in the last column
  /**
   * A table whose rows stand above and under placed pictures of its column: where it begins and ends on this page, and how
   * far down the page begins with it.
   */
  parted?: { at: number; y: number; end?: number; lead: number }
}

/** What stands in the first column already: the end of a block that began on the page before. */
interface Begun {
  height: number
  margin: number
  /** Instead of a height: the first block goes on from here. */
  cut?: Cut
}

/** Its footnotes stand on one page, so all of it does. */
const isHeldByNotes = ({ notes, spread }: FlowItem) => notes.length > 0 && !spread

/** The footnotes of what stands between two cuts of a block. */
function notesBetween({ notes, spread }: FlowItem, from?: Cut, to?: Cut): readonly MeasuredNote[] {
  if (!spread) return to ? [] : notes
  return spread.filter(({ at }) => (!from || at >= from.after) && (!to || at < to.before))
}

/** The footnotes whose references stand there or further on in a text block. */
function notesFrom({ node }: FlowItem, from: number): string[] {
  const ids: string[] = []
  node.forEach(({ type, attrs }, offset) => {
    if (type.name === 'noteRef' && 1 + offset >= from) ids.push(attrs.id)
  })
  return ids
}

/** Where the page's first block goes on, and may be cut again. */
interface Rest {
  from: Cut
  cutsOf: ColumnCuts
}

/** Where a block may go on in the next column; `isLast` says that this one is on the next page. */
type ColumnCuts = (item: FlowItem, isLast: boolean) => CutInfo | null

/** How a block stands in one of several columns of different widths, or what is left of it there. */
type InColumn = (item: FlowItem, column: number, rest?: Cut) => FlowItem

/** Where a block goes on, with what stands again above that. */
const startOf = (cut?: Cut): number => (cut ? cut.after - cut.repeat : 0)

/** Of what is left of a block after a cut. */
const heightAfter = ({ height }: FlowItem, cut?: Cut): number => (cut?.whole ?? height) - startOf(cut)

/** The last cut that leaves enough on both sides and not more than `room` above it. */
function cutWithin(info: CutInfo | null, begun: Cut | undefined, room: number): Cut | undefined {
  const { cuts = [], pieces = 0, minFirst = 1, minNext = 1, minLast = 1 } = info ?? {}
  const done = begun?.index ?? 0
  const cut = cuts.findLast(
    ({ index, before }) =>
      index - done >= (begun ? minNext : minFirst) &&
      pieces - index >= minLast &&
      before - startOf(begun) <= room + ROUNDING,
  )
  return cut && { ...cut, split: cut.split ?? info?.split }
}

/** The items of a list are each as wide as their column; the lines of a paragraph of several widths stand together. */
const isBetweenItems = (cut: Cut | undefined) => cut?.split?.kind === 'block'

const highestPiece = ({ cuts, height }: CutInfo) =>
  Math.max(...[...cuts.map(({ before }) => before), height].map((end, i) => end - (cuts[i - 1]?.before ?? 0)))

/** Between lines above and below placed pictures: on the next page they follow each other. */
const gapsAfter = ({ cuts, split }: CutInfo, { index }: Cut) =>
  cuts
    .filter(cut => cut.index > index && (cut.split ?? split)?.kind === 'text')
    .reduce((sum, { before, after }) => sum + after - before, 0)

interface Space {
  from: number
  to: number
}

const NOTHING: Begun = { height: 0, margin: 0 }

const isTable = ({ node }: FlowItem) => node.type.name === 'table'

const isBreak = ({ node, hidden }: FlowItem) =>
  !hidden && (node.type.name === 'columnBreak' || node.type.name === 'pageBreak')

/** A heading stays with its text unless it is told not to. */
const keepsNext = ({ node: { type, attrs } }: FlowItem): boolean => attrs.keepNext ?? type.name === 'heading'

/** Text boxes stand beside the next block, which may stay with what stands above them. */
function blockAfter(items: readonly FlowItem[], at: number): number {
  let next = at + 1
  while (items[next]?.floating) next++
  return next
}

/** Whether a block stays with the one above it. */
function isHeld(items: readonly FlowItem[], at: number): boolean {
  let above = at - 1
  while (items[above]?.floating) above--
  return above >= 0 && keepsNext(items[above])
}

/**
 * What the end of a section stays with if it is a heading: the text under it in the next ones, down to the first block that
 * stays with no other. In columns a block is cut as there, be it higher than a page.
 */
function textUnder(sections: readonly FlowSection[], at: number): FlowItem[] {
  const under: FlowItem[] = []
  for (let i = at; sections[i].nextStart === 'continuous'; i++) {
    const { items, columns } = sections[i + 1]
    for (const item of items) {
      const cutsOfTall = () => item.columnCuts() ?? item.cutsOfTall()
      under.push(columns.count > 1 ? { ...item, cuts: item.columnCuts, cutsOfTall } : item)
      if (!item.floating && !keepsNext(item)) return under
    }
  }
  return under
}

/** Where a column ends that has no room for `next`: what stays with that block goes along, if a column holds them all. */
function columnEnd(
  items: readonly FlowItem[],
  from: number,
  next: number,
  limit: number,
  shown = (item: FlowItem) => item,
): number {
  if (next === from || !keepsNext(items[next - 1])) return next
  let end = next
  let height = shown(items[next]).height + items[next].hang
  while (end > from && keepsNext(items[end - 1]) && !items[end].node.attrs.pageBreakBefore) {
    height += shown(items[end - 1]).height + Math.max(items[end - 1].mb, items[end].mt)
    if (height > limit) break
    end--
  }
  return end
}

/** The first of the blocks from `start` on that stay with the one at `next`. */
function heldStart(items: readonly FlowItem[], start: number, next: number): number {
  let first = next
  while (first > start && keepsNext(items[first - 1])) first--
  return first
}

/** The first block from `start` on that does not stay with the next one. */
function heldEnd(items: readonly FlowItem[], start: number): number {
  let last = start
  while (last + 1 < items.length && keepsNext(items[last])) last++
  return last
}

/** Fills columns from `start` on, none higher than `limit`. */
export function pack(
  items: readonly FlowItem[],
  start: number,
  count: number,
  limit: number,
  begun: Begun = NOTHING,
  cutsOf: ColumnCuts = () => null,
  inColumn?: InColumn,
): ColumnPack {
  const columns: PackedColumn[] = []
  let next = start
  let rest = begun.cut
  while (columns.length < count && (next < items.length || (!columns.length && begun.height > 0))) {
    const isFirstColumn = !columns.length
    const from = next
    let { height, margin } = isFirstColumn ? begun : NOTHING
    let isEmpty = height === 0
    let endsPage = false
    const above: number[] = [] // what the column holds above each block
    let cut: Cut | undefined
    for (; next < items.length; next++) {
      const item = inColumn?.(items[next], columns.length, rest) ?? items[next]
      const begunHeight = inColumn ? 0 : startOf(rest)
      above[next] = height
      if (item.node.attrs.pageBreakBefore && !rest && !(isEmpty && isFirstColumn)) {
        endsPage = true
        break
      }
      const gap = isEmpty ? 0 : Math.max(margin, item.mt)
      const taken = gap + (inColumn ? item.height : heightAfter(item, rest))
      const fits = height + taken + item.hang <= limit + ROUNDING
      if (!fits) {
        // What has begun on the page and fills its last column goes on whatever the next page holds.
        const isLast = columns.length === count - 1 && !(rest && isEmpty)
        cut = cutWithin(cutsOf(item, isLast), inColumn ? undefined : rest, limit - height - gap)
        if (cut) {
          height += gap + cut.before - begunHeight
          rest = cut
          break
        }
        // A block too tall for any column stands at the top of a page's first one, and so does what is left of one.
        if (!isEmpty || !isFirstColumn) break
      }
      rest = undefined
      height += taken
      margin = item.mb
      isEmpty = false
      if (isBreak(item)) {
        next++
        endsPage = item.node.type.name === 'pageBreak'
        break
      }
    }
    if (rest && !cut) break
    const shown = inColumn && ((item: FlowItem) => inColumn(item, columns.length))
    const end = next < items.length && !cut ? columnEnd(items, from, next, limit, shown) : next
    if (end < next) height = above[end]
    next = end
    columns.push({ from, to: next, height, cut })
    if (endsPage) break
  }
  const isInSeveral = columns.at(-2)?.cut && columns.at(-1)!.from === next
  const hasSeveralWidths = inColumn && rest && !isBetweenItems(rest) && isInSeveral
  if (!rest || !(hasSeveralWidths || isHeldByNotes(items[next]))) return { end: next, columns, rest }
  // Lines that have several widths here cannot go on over the page's end, nor may a block whose footnotes stand on this
  // page: it waits as a whole for the next one.
  const before = items.slice(0, heldStart(items, start, next))
  return pack(before, start, count, limit, begun, cutsOf, inColumn)
}

/** The lowest height, `cap` at most, at which the rest of the items fits its columns. */
export function balancedHeight(
  items: readonly FlowItem[],
  start: number,
  count: number,
  cap: number,
  begun: Begun = NOTHING,
  cutsOf: ColumnCuts = () => null,
  inColumn?: InColumn,
): number {
  const whole = inColumn ? [] : items.slice(start).filter(item => !cutsOf(item, false))
  let low = whole.reduce((most, item) => Math.max(most, item.height), begun.height)
  let high = cap
  for (let step = 0; step < BALANCE_STEPS && high - low > 0.5; step++) {
    const middle = (low + high) / 2
    const { end, columns } = pack(items, start, count, middle, begun, cutsOf, inColumn)
    const fits = columns.every(
      ({ height, to, from, cut }) =>
        height <= middle + ROUNDING &&
        (cut || to === items.length || to === from || !keepsNext(items[to - 1])),
    )
    if (end === items.length && fits) high = middle
    else low = middle
  }
  return high
}

/** Of a block that goes on in columns of other widths: where it begins and how high it is there. */
interface Part extends ColumnBox {
  pos: number
  height: number
  split?: SplitInfo
}

export function layoutSections(items: readonly FlowItem[], options: FlowOptions): PageFlow {
  const flow = new Flow(options)
  const laid = flow.run(items)
  if (!flow.bareNotes) return laid
  const other = new Flow(options, flow.bareNotes)
  const whole = other.run(items)
  return other.bareNotes || whole.pages > laid.pages ? laid : whole
}

/** A part of the document that is laid in one go, with the blocks in it that hold placed pictures. */
interface Step {
  lay: () => void
  holders: readonly number[]
}

/** What to do to lay out a page once more: go back, and on from a step. */
interface Opener {
  restore: () => void
  step: number
}

/** One run over a document: the page being filled, and what has been decided so far. */
class Flow {
  private page = 1
  private y = 0 // height used on the page
  private prevMargin = 0 // of the last block, not spent yet
  private first = true
  private isBare = true // nothing stands on the page yet, not even a break without height
  private force = false // the next block starts a page
  private startKind: string | undefined
  private pendingGap = 0 // how much the last column is shorter than the tallest
  private readonly uneven = new Map<number, number>()
  private firstMargin = 0
  private floats: FlowItem[] = [] // they stand beside the next block, on its page
  private floatsEnd = 0 // how far those on the page reach down
  private pictures: readonly StandingPicture[] = [] // beside the text of the page
  private readonly noteHeights = new Map<number, number>()
  private readonly pageNotes = new Map<number, string[]>()
  private readonly pageByPos = new Map<number, number>()
  private readonly breaks: FlowBreak[] = []
  private readonly jumps: ColumnJump[] = []
  private readonly gaps: FlowGap[] = []
  private readonly placed: PlacedBlock[] = []
  private readonly taken: TakenLines[] = []
  private readonly leans: Lean[] = []
  private readonly rules: ColumnRule[] = []

  private readonly narrowings: Narrowing[] = []
  private readonly turns: ColumnTurn[] = []
  private readonly rises: FlowRise[] = []
  private origin = { x: 0, w: 0, shift: 0, y: 0 } // of the last block in a column: where it began
  /** How far the run stands under the last column's text: no block ends above where it begins. */
  private drop = 0
  private readonly positions: number[] = [] // of `pageByPos`
  private readonly rooms = new Map<number, PageRoom>()
  private room: PageRoom | undefined // of the page, once something stands around its pictures
  private hanging: { item: FlowItem; y: number } | undefined // the first block with a picture that reaches below it
  /** That of the page where a block began whose picture reaches below it here: the room beside it stays in those margins. */
  private besideShift: number | undefined
  private around: ((item: FlowItem) => FlowItem | undefined) | undefined

  /** By page, the blocks whose pictures take room there. */
  private readonly holders = new Map<number, readonly number[]>()
  private readonly columnsFrom = new Map<number, readonly ColumnBox[]>()
  private readonly columnsAt = new Map<number, readonly ColumnBox[]>()
  /** Pictures that left no place for their own block on its page: it goes to the next one, for good. */
  private readonly notBefore = new Map<number, number>()
  /** Without them the pages before may hold more, and so the block came back after all: it gets one more try. */
  private readonly triedAgain = new Set<number>()
  private trial: { pos: number; page: number } | undefined
  /** By page, the height of the notes that its pictures would cover at their spots: they stand above it. */
  private readonly liftedOver = new Map<number, number>()
  /** By page, how far down its pictures would cover the end of a table or list: they stand under that. */
  private readonly coveredTo = new Map<number, number>()
  /** How high those were before the pictures were let down again. */
  private readonly letDown = new Map<number, number>()
  /** The rest of long notes that has found no room on a page. */
  private readonly waiting = new Map<number, number>()
  private judged = 0 // the pages before it have their pictures above their notes
  private endFill = 0
  private last: FlowItem | undefined // of the document
  private lastText: FlowItem | undefined // nothing but empty paragraphs may follow
  private isLastOver = false // and it reaches into the bottom margin
  private stayed = 0 // the last page whose text stays beside pictures though its notes do not
  /** The last page of the text, when it leaves nothing but notes to the next one. */
  bareNotes = 0

  private readonly cutter: NoteCutter

  constructor(
    private readonly options: FlowOptions,
    private readonly noted = 0, // the page whose text stays with its notes in any case
  ) {
    this.cutter = new NoteCutter(options.longNotes)
    this.y = options.firstTop ?? 0
  }

  run(items: readonly FlowItem[]): PageFlow {
    const sections = splitSections(items, this.options.lastColumns)
    this.last = items.at(-1)
    this.lastText = items.findLast(({ node }) => node.content.size > 0)
    const end = () => {
      this.placeFloats()
      const free = this.options.contentH - this.y
      this.endFill = this.endPage(free)
      if (!this.isLastOver || free >= 0) return
      this.endFill = free - this.prevMargin
      this.prevMargin = 0
    }
    this.lay([...this.stepsOf(sections), { lay: end, holders: [] }])
    const { endFill } = this
    if (this.cutter.owed() && this.stayed === this.page) this.bareNotes = this.page
    const endPages = this.endPages(endFill)
    return {
      pages: this.page,
      breaks: this.breaks,
      endFill,
      firstMargin: this.firstMargin,
      lastMargin: this.prevMargin + this.drop,
      pageByPos: this.pageByPos,
      jumps: this.jumps,
      gaps: this.gaps,
      placed: this.placed,
      taken: this.taken,
      leans: this.leans,
      narrowings: this.narrowings,
      turns: this.turns,
      rises: this.rises,
      rules: this.rules,
      columnsFrom: this.columnsFrom,
      pageNotes: this.pageNotes,
      noteHeights: this.noteHeights,
      uneven: this.uneven,
      endPages,
      noteParts: this.cutter.parts,
      rooms: this.rooms,
      liftedOver: this.liftedOver,
      coveredTo: this.coveredTo,
    }
  }

  private stepsOf(sections: readonly FlowSection[]): Step[] {
    const steps: Step[] = []
    const boxes = this.options.pictures?.boxes
    const add = (items: readonly FlowItem[], lay: () => void) => {
      const holders = boxes?.size ? items.filter(({ pos }) => boxes.has(pos)).map(({ pos }) => pos) : []
      steps.push({ lay, holders })
    }
    sections.forEach((section, i) => {
      const { items, columns, end, nextStart } = section
      if (columns.count > 1 && items.length) {
        add(items, () => this.columns(section))
        for (const pos of steps.at(-1)!.holders) this.columnsAt.set(pos, this.boxesOf(section))
      } else {
        // A heading also stays with text that stands in other columns.
        const run = [...items, ...textUnder(sections, i)]
        items.forEach((item, at) => {
          add([item], () => {
            if (!at) this.closeColumns(item)
            this.single(run, at)
          })
        })
      }
      if (!end) return
      const isLast = i === sections.length - 2 && !sections[i + 1].items.length
      add([end], () => {
        this.closeColumns(end)
        this.single([end], 0)
        this.force = nextStart !== 'continuous' && !isLast
        this.startKind = nextStart
      })
    })
    return steps
  }

  /**
   * A placed picture stands on the page of its block and takes room from it, which may push the block to the next page.
   * So each is tried on the page where its block comes to stand without it. One whose block stays is there for good; any
   * other opens the next page. A page that is done begins anew only for its notes (`overNotes`), so this ends.
   */
  private lay(steps: readonly Step[]): void {
    const hasPictures = steps.some(({ holders }) => holders.length)
    const openers = new Map<number, Opener>()
    for (let i = 0; i < steps.length; i++) {
      if (!hasPictures) {
        steps[i].lay()
        continue
      }
      const opener = { restore: this.remember(), step: i }
      if (!i) openers.set(1, opener)
      const before = this.page
      steps[i].lay()
      for (let page = before + 1; page <= this.page; page++) openers.set(page, opener)
      const again = this.decideAll(steps[i].holders) ?? this.overNotes(i === steps.length - 1)
      if (!again) continue
      const { restore, step } = openers.get(again)!
      restore()
      this.judged = 0
      i = step - 1
    }
  }

  private decideAll(holders: readonly number[]): number | undefined {
    for (const pos of holders) {
      const again = this.decide(pos)
      if (again) return again
    }
  }

  /**
   * What notes a page has is known at its end. Where its pictures cover them, it begins anew with the pictures above so
   * much height.
   */
  private overNotes(isLast: boolean): number | undefined {
    if (this.trial || (this.page === this.judged && !isLast)) return
    this.judged = this.page
    for (const page of this.holders.keys()) {
      if (page === this.page && !isLast) continue
      const height = this.otherLift(page)
      if (height === undefined) continue
      // Those that were let in at their second try get another one.
      for (const [later, held] of this.holders)
        if (later >= page) for (const pos of held) this.triedAgain.delete(pos)
      for (const map of [this.holders, this.liftedOver])
        for (const later of [...map.keys()]) if (later >= page) map.delete(later)
      for (const later of [...this.letDown.keys()]) if (later > page) this.letDown.delete(later)
      this.liftedOver.set(page, height)
      return page
    }
  }

  /**
   * Lifted pictures may leave the page less text, and so less notes: then they are let down as far, and the notes that
   * are gone do not come back (`bringsBack`). If others do, the pictures go up again. From then on the height only grows,
   * so this ends too.
   */
  private otherLift(page: number): number | undefined {
    const { contentH } = this.options
    const boxes = this.spots(page)
    const isHigher = (over: number, than: number) => {
      const lifts = liftsOf(boxes, contentH, than)
      return liftsOf(boxes, contentH, over).some((lift, i) => lift > lifts[i] + ROUNDING)
    }
    const now = this.liftedOver.get(page) ?? 0
    const notes = this.noteHeights.get(page) ?? 0
    const before = this.letDown.get(page)
    if (before !== undefined) return isHigher(notes, now) ? Math.max(before, notes) : undefined
    const wanted = notes + (this.waiting.get(page) ?? 0)
    if (isHigher(wanted, now)) return wanted
    if (!isHigher(now, notes)) return
    this.letDown.set(page, now)
    return notes
  }

  /** Answers the page that has to be laid out once more. */
  private decide(pos: number): number | undefined {
    const page = this.pageByPos.get(pos)
    if (!page) return
    const { trial } = this
    if (trial && (page > trial.page || (pos === trial.pos && !this.hasRoomOn(page)))) {
      const others = this.holders.get(trial.page)!.filter(other => other !== trial.pos)
      this.holders.set(trial.page, others)
      this.notBefore.set(trial.pos, trial.page + 1)
      this.trial = undefined
      return trial.page
    }
    if (trial?.pos === pos) this.trial = undefined
    const holders = this.holders.get(page) ?? []
    if (holders.includes(pos)) return
    if ((this.notBefore.get(pos) ?? 0) > page) {
      if (this.triedAgain.has(pos)) return
      this.triedAgain.add(pos)
    }
    this.trial = { pos, page }
    this.holders.set(page, [...holders, pos])
    return page
  }

  /** Not over the end of a table or list that began on the page before, nor beside columns that leave them no room. */
  private hasRoomOn(page: number): boolean {
    const room = this.rooms.get(page)
    return room !== undefined && !room.after?.isCovered
  }

  /** Answers what takes the run back to where it is now. */
  private remember(): () => void {
    const { page, y, prevMargin, first, isBare, force, startKind, pendingGap, firstMargin } = this
    const { floatsEnd, pictures, room, around, hanging, besideShift, origin, drop } = this
    const state = { page, y, prevMargin, first, isBare, force, startKind, pendingGap, firstMargin }
    const floats = [...this.floats]
    const lists = [
      this.breaks,
      this.jumps,
      this.gaps,
      this.placed,
      this.taken,
      this.leans,
      this.narrowings,
      this.rules,
      this.turns,
      this.rises,
    ]
    const lengths = lists.map(({ length }) => length)
    const maps: Map<number, unknown>[] = [
      this.noteHeights,
      this.pageNotes,
      this.uneven,
      this.rooms,
      this.coveredTo,
    ]
    const values = maps.map(map => map.get(page))
    const known = this.positions.length
    const restoreNotes = this.cutter.remember(page)
    return () => {
      Object.assign(this, state, {
        floatsEnd,
        pictures,
        room,
        around,
        hanging,
        besideShift,
        origin,
        drop,
        floats: [...floats],
      })
      lists.forEach((list, i) => {
        list.length = lengths[i]
      })
      maps.forEach((map, i) => {
        for (const later of [...map.keys()]) if (later >= page) map.delete(later)
        if (values[i] !== undefined) map.set(page, values[i])
      })
      for (const pos of this.positions.splice(known)) this.pageByPos.delete(pos)
      restoreNotes()
    }
  }

  private setPage(pos: number, page: number): void {
    if (!this.pageByPos.has(pos)) this.positions.push(pos)
    this.pageByPos.set(pos, page)
  }

  /** Whether the pictures of the page would have to stand higher again above these notes. */
  private bringsBack(notes: readonly MeasuredNote[]): boolean {
    if (!notes.length || !this.letDown.has(this.page)) return false
    return this.noteHeight() + this.roomFor(notes) > this.liftedOver.get(this.page)! + ROUNDING
  }

  /** The placed pictures of a page, each at its own spot or under what it would cover there. */
  private spots(page = this.page): Box[] {
    const boxes = this.holders.get(page)?.flatMap(pos => this.options.pictures?.boxes.get(pos) ?? []) ?? []
    const covered = this.coveredTo.get(page)
    return covered ? loweredUnder(boxes, this.options, covered) : boxes
  }

  /** As high as they stand there. */
  private boxes(): Box[] {
    const { contentH, shift } = this.options
    const spots = this.spots()
    const side = shift(this.page)
    const lifts = liftsOf(spots, contentH, this.liftedOver.get(this.page) ?? 0)
    return spots.map(({ left, top, right, bottom }, i) => ({
      left: left - side,
      top: top - lifts[i],
      right: right - side,
      bottom: bottom - lifts[i],
    }))
  }

  private stretches(): Stretch[] {
    const { textW, contentH } = this.options
    const columns = this.holders.get(this.page)?.flatMap(pos => this.columnsAt.get(pos) ?? [])
    const moved = this.boxes()
    return stretchesOf(moved, textW, contentH - ABOVE_BOTTOM, columns)
  }

  /** A block as it stands on the page, around the pictures there. */
  private shown(item: FlowItem): FlowItem {
    const isAtTop = this.isBare && !this.first
    const gap = this.first ? this.firstGap(item) : Math.max(this.prevMargin, item.mt)
    const top = isAtTop ? 0 : this.y + gap
    if (this.endsAbovePlaced(item, top)) return item
    const besideOthers = this.besideHanging(item)
    if (besideOthers) return besideOthers
    const isUnderBoxes = this.boxesEndAbovePlaced(top + (isAtTop ? item.mt : 0))
    const known = isUnderBoxes ? undefined : this.around?.(item)
    if (known) return known
    const { pictures } = this.options
    const start = {
      item,
      boxes: this.floats,
      y: isAtTop ? 0 : this.y,
      gap: isAtTop ? 0 : gap,
      margin: isAtTop || this.first ? 0 : this.prevMargin,
    }
    if (this.holders.get(this.page)?.length) {
      this.room = isUnderBoxes ? this.roomUnderBoxes(item) : (this.room ?? { stretches: this.stretches() })
      this.rooms.set(this.page, this.room)
      // After columns, the floats that follow a table, a list or a text box above them are above the text.
      const { after } = this.room
      const isPast = after && after.pos < (this.floats[0] ?? item).pos
      this.around = pictures?.lay({ ...start, room: isPast ? { stretches: this.stretches() } : this.room })
    } else if (this.hanging && !this.isBare) {
      this.around = this.layFrom(this.hanging, { stretches: [] })
    } else if (this.floats.length) {
      this.around = pictures?.lay({ ...start, room: { stretches: [] } })
    }
    return this.around?.(item) ?? item
  }

  private layFrom({ item, y }: { item: FlowItem; y: number }, room: PageRoom) {
    return this.options.pictures?.lay({ item, from: item.from, y, gap: 0, room })
  }

  /** A block with pictures beside its text that stands beside those of blocks before it, all above the placed ones. */
  private besideHanging(item: FlowItem): FlowItem | undefined {
    if (!item.pictures?.length || !this.hanging || this.isBare || this.floats.length) return
    const free = this.freeAbovePlaced(Number.POSITIVE_INFINITY)
    if (free <= this.floatsEnd) return
    const shown = this.layFrom(this.hanging, { stretches: [] })?.(item)
    if (!shown) return
    const bottom = this.y + (shown.gap ?? 0) + shown.height
    return bottom + Math.max(shown.hang, item.mb) <= free ? { ...shown, pictures: item.pictures } : undefined
  }

  /**
   * The free height above the first placed picture of the page. The floats of those may follow what ends there, as the
   * browser puts no float higher than one that comes before it; 0 where they may not.
   */
  private freeAbovePlaced(top: number): number {
    if (!this.holders.get(this.page)?.length || this.floatsEnd > top) return 0
    if (this.room?.inset || this.room?.after?.isCovered) return 0
    return this.stretches().find(({ left, right }) => left + right > 0)?.top ?? 0
  }

  /** Whether a block with pictures beside its text ends there. */
  private endsAbovePlaced(item: FlowItem, top: number): boolean {
    if (!item.pictures?.length || this.floats.length) return false
    const end = Math.max(top + item.height + item.mb, this.picturesEnd(item, top))
    return end <= this.freeAbovePlaced(top)
  }

  /** Whether the text boxes that wait for their block do. */
  private boxesEndAbovePlaced(top: number): boolean {
    if (!this.floats.length) return false
    const end = this.floats.reduce((sum, { mt, height, mb }) => sum + mt + height + mb, top)
    return end <= this.freeAbovePlaced(this.y)
  }

  /** The floats of placed pictures stand above the margin of the block. */
  private roomUnderBoxes({ pos }: FlowItem): PageRoom {
    const height = this.first ? this.y : this.isBare ? 0 : this.y + this.prevMargin
    const stretches = stretchesUnder(this.stretches(), height)
    return { stretches, after: { pos, height, isCovered: false, underFloats: true } }
  }

  /** After such a block. */
  private lowerRoom(item: FlowItem): void {
    const { pos, node, mb, pictures } = item
    if (!pictures?.length || !this.holders.get(this.page)?.length) return
    const height = this.y + mb
    const stretches = stretchesUnder(this.stretches(), height)
    const underFloats = this.floatsEnd > height
    this.room = { stretches, after: { pos: pos + node.nodeSize, height, isCovered: false, underFloats } }
    this.rooms.set(this.page, this.room)
    // What follows runs around its pictures too.
    const start = this.hanging ?? { item, y: Math.max(0, this.y - item.height) }
    this.around = underFloats ? this.layFrom(start, this.room) : undefined
  }

  /** At the document's start only a paragraph's own space counts, not its style's: a cover's title stands that far down. */
  private firstGap({ node, mt, height }: FlowItem): number {
    // Where text boxes stand beside a block, be it higher than a page, its margin counts as it was measured there.
    if (this.floats.length) return mt
    return node.attrs.spaceBefore && mt + height <= this.options.contentH ? mt : 0
  }

  /** How far rooms of pictures reach down on the page, above its notes, or in one of its columns. */
  private roomEnd({ x, w }: { x: number; w: number } = { x: 0, w: this.options.textW }): number {
    const { room } = this
    if (!room) return 0
    const taken = this.aboveNotes(room).filter(
      ({ left, right }) => left > x || this.options.textW - right < x + w,
    )
    const end = stretchesEnd(taken) + (room.after?.height ?? 0)
    return Math.min(end, this.options.contentH - this.noteHeight())
  }

  private aboveNotes({ stretches, after }: PageRoom): Stretch[] {
    return stretchesAbove(stretches, this.options.contentH - this.noteHeight() - (after?.height ?? 0))
  }

  private noteHeight(): number {
    return this.noteHeights.get(this.page) ?? 0
  }

  private roomFor(notes: readonly MeasuredNote[]): number {
    const free = Math.max(0, this.mostNotes() - this.noteHeight())
    return Math.min(noteRoom(notes, this.noteHeight() > 0), free)
  }

  /** The height that notes can have on the page: its placed pictures stand above them. */
  private mostNotes(): number {
    const { contentH } = this.options
    return Math.max(0, contentH - Math.max(this.stayEnd(), ...leastEnds(this.spots()).values()))
  }

  /**
   * How far pictures reach down beside which text stays, though its notes may find no room under them: those go on on the
   * next page then. 0 where little would stay empty beside the pictures.
   */
  private stayEnd(): number {
    const empty = this.floatsEnd - this.y
    const isMuch = empty > this.options.contentH * MOST_BESIDE || (empty > 0 && this.cutter.owed() > 0)
    if (!isMuch || this.page === this.noted) return 0
    this.stayed = this.page
    return this.floatsEnd
  }

  /** Under text that ends at `textEnd`. What finds no room goes on on the next pages. Answers how much is taken. */
  private addNotes(notes: readonly MeasuredNote[], textEnd = 0): number {
    const { contentH, noteLines } = this.options
    const most = Math.min(this.mostNotes(), contentH - textEnd)
    const before = this.noteHeight()
    for (const { id, height } of notes) {
      const above = this.noteHeight() || NOTE_RULE
      const isCut = noteLines && above + height > most + ROUNDING
      if (isCut) this.stayed = this.page
      const shown = isCut ? this.cutter.cut(id, noteLines(id), this.page, most - above) : height
      if (!isCut) this.cutter.begin(id, this.page)
      if (!shown) continue
      this.noteHeights.set(this.page, above + shown)
      this.pageNotes.set(this.page, [...(this.pageNotes.get(this.page) ?? []), id])
    }
    return this.noteHeight() - before
  }

  /** Over the ends of pages, from this one on. */
  private split(cuts: CutInfo, room: number, isFirst = false): SplitPlan | null {
    const { contentH } = this.options
    const notes = this.noteHeight()
    const most = Math.max(0, this.mostNotes() - notes)
    return splitAcross(cuts, room, contentH, notes > 0, most, isFirst)
  }

  /**
   * The room that the rest of long footnotes asks for under the pictures of the page: text gives way to it, but for the
   * first block there.
   */
  private owedRoom(): number {
    const owed = this.cutter.owed()
    if (!owed) return 0
    const free = this.options.contentH - Math.max(this.stayEnd(), ...this.boxes().map(({ bottom }) => bottom))
    return Math.max(0, Math.min(this.roomFor([{ id: '', height: owed }]), free - this.noteHeight()))
  }

  /** At the end of a page: long footnotes go on in what it leaves free. Answers how much of that they take. */
  private continueNotes(free: number, isEmpty = false): number {
    const rule = this.noteHeight() ? 0 : NOTE_RULE
    const { height, ids } = this.cutter.pour(this.page, free - rule, isEmpty)
    this.waiting.set(this.page, height < FEW_LINES ? this.cutter.owed() : 0)
    if (!height) return 0
    this.noteHeights.set(this.page, this.noteHeight() + rule + height)
    this.pageNotes.set(this.page, [...ids, ...(this.pageNotes.get(this.page) ?? [])])
    return rule + height
  }

  private addNoteIds(ids: readonly string[], { notes }: FlowItem, textEnd?: number): number {
    return this.addNotes(
      notes.filter(({ id }) => ids.includes(id)),
      textEnd,
    )
  }

  /** Higher than a page, alone or with its own notes. */
  private isTall({ height, notes }: FlowItem): boolean {
    return height + noteRoom(notes, false) > this.options.contentH + ROUNDING
  }

  /** Between two places of a block. */
  private closeStrips({ pos, taken = [] }: FlowItem, from = 0, to = Number.POSITIVE_INFINITY): void {
    for (const strip of taken)
      if (strip.pos >= from && strip.pos < to) this.taken.push({ ...strip, pos: pos + strip.pos })
  }

  private place(item: FlowItem, column?: { x: number; w: number }): void {
    const { pos, node, baseLeft, baseRight, isUnder } = item
    this.setPage(pos, this.page)
    const shift = this.options.shift(this.page)
    const isFree = !column && !this.holders.get(this.page)?.length && !holdsPlaced(node)
    const held = isFree ? (this.besideShift ?? shift) : shift
    if (!column && !shift && !held) return
    const maxWidth = column ? Math.max(LEAST_BLOCK, column.w - baseLeft - baseRight) : null
    const fit = maxWidth === null ? undefined : item.fitIn?.(maxWidth)
    this.placed.push({
      pos,
      size: node.nodeSize,
      left: (column?.x ?? 0) + held + baseLeft,
      ...(held !== shift && { lean: shift - held }),
      maxWidth,
      ...(fit && { fit }),
      ...(isUnder && { isUnder }),
    })
  }

  /** Answers what footnotes leave free of the empty height under the tallest column and what floats beside the text. */
  private endPage(emptyHeight: number): number {
    const free = Math.min(emptyHeight, this.options.contentH - Math.max(this.floatsEnd, this.roomEnd()))
    this.continueNotes(free - this.noteHeight())
    const uneven = this.pendingGap + emptyHeight - free
    if (uneven) this.uneven.set(this.page, uneven)
    this.pendingGap = 0
    this.begin()
    return Math.max(0, free - this.noteHeight())
  }

  private begin(): void {
    this.floatsEnd = 0
    this.pictures = []
    this.room = undefined
    this.around = undefined
    this.hanging = undefined
    this.besideShift = undefined
  }

  /** How far text boxes reach down that begin at `y`, or under the placed pictures of the page. */
  private boxesEnd(y: number, boxes: readonly FlowItem[] = this.floats, around = this.around): number {
    let end = y
    for (const box of boxes) {
      const { hidden, mt, height, mb } = box
      if (!hidden) end = Math.max(end, around?.(box)?.end ?? end + mt + height + mb)
    }
    return end
  }

  /**
   * Text boxes that fit no page together with their block and its pictures have one for themselves, or several. Answers
   * how the block stands after them.
   */
  private leaveBoxes(raw: FlowItem, shown: FlowItem): FlowItem {
    const { contentH, firstTop = 0 } = this.options
    let item = shown
    while (this.isBare && this.floats.some(({ hidden }) => !hidden)) {
      const most = contentH - this.noteHeight() + ROUNDING
      const over = this.floats.findIndex((_, i) => this.boxesEnd(this.y, this.floats.slice(0, i + 1)) > most)
      // Without placed pictures, no page is high enough for the first box.
      const isTooHigh = over === 0 && !this.holders.get(this.page)?.length
      const mayStay = isTooHigh || (over < 0 && !this.hangsOver(item, most))
      if (mayStay && !this.isLater(raw.pos)) break
      const others = over > 0 ? this.floats.splice(over) : []
      this.placeFloats()
      this.first = false
      this.startKind = undefined
      const next = others.length ? { pos: others[0].pos, mt: 0 } : raw
      this.newPage(next, contentH - (this.page > 1 ? 0 : firstTop), 0)
      this.floats = others
      item = this.shown(raw)
      this.y = item.gap ?? (others.length ? item.mt : 0)
    }
    return item
  }

  /** Whether pictures beside the text of a block reach lower than that, and it cannot be cut above them. */
  private hangsOver(item: FlowItem, most: number): boolean {
    if (!item.hang || this.isTall(item) || this.y + item.height + item.hang <= most) return false
    const cuts = item.cutsOfTall()
    return !(cuts && this.split(cuts, this.options.contentH - this.y))
  }

  private placeFloats(): void {
    if (!this.floats.length) return
    this.floatsEnd = Math.max(this.floatsEnd, this.boxesEnd(this.y))
    for (const box of this.floats) {
      const item = this.around?.(box) ?? box
      this.place(item)
      this.closeStrips(item)
    }
    this.floats = []
  }

  private newPage({ pos, mt }: Pick<FlowItem, 'pos' | 'mt'>, emptyHeight: number, prevMargin: number): void {
    const fill = this.endPage(emptyHeight)
    const next = this.page + 1
    const blank =
      (this.startKind === 'evenPage' && next % 2 === 1) || (this.startKind === 'oddPage' && next % 2 === 0)
    this.breaks.push({
      pos,
      fill,
      prevMargin: prevMargin + this.drop,
      nextMargin: mt,
      ...(blank && { blank }),
    })
    this.drop = 0
    this.page = blank ? next + 1 : next
    this.y = 0
    this.isBare = true
  }

  private single(items: readonly FlowItem[], at: number): void {
    if (items[at].floating) {
      this.floats.push(items[at])
      return
    }
    const { room: roomBefore } = this
    let item = this.shown(items[at])
    const { contentH } = this.options
    const { attrs } = item.node
    const isTall = this.isTall(item)
    const firstGap = this.firstGap(item)
    const gap = item.gap ?? (this.first ? firstGap : Math.max(this.prevMargin, item.mt))
    const taken = this.noteHeight() + this.owedRoom()
    const noteHeight = this.leavesOpener(items, at) ? 0 : this.roomFor(item.notes)
    const bottom = Math.max(contentH - taken - noteHeight, this.stayEnd())
    const free = bottom - this.y - gap - item.height
    const boxesEnd = this.boxesEnd(this.y + gap)
    const besideEnd = Math.max(boxesEnd, this.picturesEnd(item, this.y + gap))
    const floatsFit = Math.max(besideEnd, this.floatsEnd) <= bottom + ROUNDING
    const isForced = !this.first && (this.force || Boolean(attrs.pageBreakBefore) || this.mustWait(items, at))
    // The margins around a block without height, such as the end of a section, meet through it.
    const isFlat = item.height === 0
    this.isLastOver = free < -ROUNDING && this.mayEndOver(items, at, free)
    const fits =
      (isFlat && !this.floats.length) ||
      this.isLastOver ||
      (floatsFit && free >= -ROUNDING && this.nextFits(items, at, free, bottom - free))
    const isFull = !this.first && this.y > 0 && (!fits || (!isHeld(items, at) && this.bringsBack(item.notes)))
    if (!isForced && this.layAroundPlaced(items[at], item)) return
    if (this.first) this.firstMargin = item.mt - firstGap

    if (isFull && !isForced) {
      // No page holds it whole.
      const isOpen = isTall || item.height + item.hang > contentH || this.isUnderOpener(items, at)
      const cuts = isOpen ? item.cutsOfTall() : this.cutsOf(item)
      const room = contentH - this.y - gap - taken
      const plan = cuts && boxesEnd < contentH - taken ? this.split(cuts, room) : null
      if (plan && cuts) {
        this.y += gap
        this.placeFloats()
        this.layParts(item, cuts, plan, undefined, this.owedRoom())
        return
      }
    }
    const turns = isForced || isFull
    if (turns) {
      const [float] = this.floats
      // The boxes go to the next page, so the pictures of this one stand as if there were none.
      if (float && this.room?.after?.underFloats) {
        this.room = roomBefore ?? { stretches: this.stretches() }
        this.rooms.set(this.page, this.room)
      }
      this.newPage(float ? { pos: float.pos, mt: 0 } : item, contentH - this.y, this.prevMargin)
      item = this.shown(items[at])
      if (this.layAroundPlaced(items[at], item)) return
      this.y = item.gap ?? (float ? item.mt : 0)
    } else if (!isFlat) {
      this.y += gap
    }
    item = this.leaveBoxes(items[at], item)
    this.placeFloats()
    const mayBeOver = item.gap !== undefined || item.hang > 0
    const isOver = mayBeOver && this.y + item.height + item.hang > contentH + ROUNDING
    if (isTall || isOver) {
      const cuts = item.cutsOfTall()
      const plan = cuts && this.split(cuts, contentH - this.y, this.isBare)
      if (plan && cuts) {
        this.layParts(item, cuts, plan)
        return
      }
    }
    const plan = this.endWithNotes(item)
    if (plan) {
      this.layParts(item, item.cutsOfTall()!, plan, undefined, this.owedRoom())
      return
    }
    this.y += item.height
    this.place(item)
    this.closeStrips(item)
    this.laid(item)
    this.addNotes(item.notes, Math.max(this.y, this.floatsEnd))
    this.lowerRoom(item)
    if (isFlat && !turns) this.prevMargin = Math.max(gap, item.mb)
    this.force = isBreak(item)
  }

  /**
   * Where a picture leaves the last text no room for its notes, which would have the next page for themselves: the last
   * lines go on there with them.
   */
  private endWithNotes(item: FlowItem): SplitPlan | null {
    if (this.page !== this.noted || item.pos !== this.lastText?.pos || !item.notes.length) return null
    const ids = notesFrom(item, item.from ?? 0)
    const notes = item.notes.filter(({ id }) => ids.includes(id))
    const room = this.options.contentH - this.noteHeight() - this.y
    const end = this.picturesEnd(item, this.y) - this.y
    if (!notes.length || end + noteRoom(notes, this.noteHeight() > 0) <= room + ROUNDING) return null
    const cut = item.cutsOfTall()?.lastLines
    const at = cut?.pos() ?? -1
    if (!cut || at < 0 || cut.before > room + ROUNDING) return null
    const free = room - cut.before - this.owedRoom()
    return { parts: [{ cut, at, free, notes: ids }], rest: 0, restNotes: [] }
  }

  /** The empty paragraph that ends a document after a picture, list or table has no page to itself until it is written in. */
  private mayEndOver(items: readonly FlowItem[], at: number, free: number): boolean {
    const { node } = items[at]
    const above = items[at - 1]?.node
    const isPicture = above?.lastChild?.type.name === 'image' && !above.textContent.trim()
    return (
      items[at] === this.last &&
      (isPicture || (above !== undefined && (isList(above) || above.type.name === 'table'))) &&
      node.type.name === 'paragraph' &&
      !node.content.size &&
      free > -MOST_OVER &&
      !this.floats.length &&
      !this.noteHeight() &&
      !this.cutter.owed() &&
      !this.holders.get(this.page)?.length &&
      !this.options.endnotes.length
    )
  }

  private holdsPlaced({ pos }: FlowItem): boolean {
    return this.options.pictures?.boxes.has(pos) ?? false
  }

  /** Whether placed pictures leave a block no room under the headings that open its page: none has more for them. */
  private isUnderOpener(items: readonly FlowItem[], at: number): boolean {
    return this.holdsPlaced(items[at]) && this.opensWithHeadings(items, at)
  }

  /** Whether a picture beside the text would leave those headings alone for the sake of its notes: they go on instead. */
  private leavesOpener(items: readonly FlowItem[], at: number): boolean {
    return items[at].hang > 0 && items[at].notes.length > 0 && this.opensWithHeadings(items, at)
  }

  /** Whether the page holds nothing yet but headings that a block stays with. */
  private opensWithHeadings(items: readonly FlowItem[], at: number): boolean {
    const opener = this.breaks.at(-1)?.pos ?? 0
    return items.slice(heldStart(items, 0, at), at).some(({ pos }) => pos === opener)
  }

  /** Whether a block belongs to a later page, or stays with one that does. */
  private mustWait(items: readonly FlowItem[], at: number): boolean {
    if (!this.notBefore.size) return false
    let last = at
    const goesOn = () => keepsNext(items[last]) && blockAfter(items, last) < items.length && !this.isBare
    while (!this.isLater(items[last].pos) && goesOn()) last = blockAfter(items, last)
    return this.isLater(items[last].pos)
  }

  private isLater(pos: number): boolean {
    return (this.notBefore.get(pos) ?? 0) > this.page
  }

  /** Whether the blocks that a block stays with fit too, under its `end`; of the last one the beginning is enough. */
  private nextFits(items: readonly FlowItem[], at: number, free: number, end: number): boolean {
    if (isHeld(items, at)) return true // Decided with the first of them.
    const most = this.options.contentH - items[at].height
    let used = 0
    let needed = 0 // on a page of their own
    for (let i = at; keepsNext(items[i]) && !this.isTall(items[i]); i = blockAfter(items, i)) {
      const follower: FlowItem | undefined = items[blockAfter(items, i)]
      if (!follower || follower.node.attrs.pageBreakBefore) break
      if (this.bringsBack(follower.notes) || this.coversNotes(follower)) return false
      const boxes = items.slice(i + 1, blockAfter(items, i))
      const gap = Math.max(items[i].mb, follower.mt)
      const around = boxes.length
        ? this.aroundBoxes(follower, boxes, end + used, gap, items[i].mb)
        : this.around
      const isAbove = !boxes.length && this.endsAbovePlaced(follower, end + used + gap)
      const next = isAbove ? follower : (around?.(follower) ?? follower)
      const nextEnd = end + used + (next.gap ?? gap) + next.height
      if (!boxes.length && this.hasRowsAbovePlaced(follower, end + used + gap, nextEnd)) return true
      used += next.gap ?? gap
      const whole = next.height + next.hang + this.roomFor(next.notes)
      const top = end + used
      const pushed = next.pictures?.length ? this.picturesEnd(next, top) - top - next.height - next.hang : 0
      const isWhole = used + whole + pushed <= free
      const least = isWhole ? whole : this.beginning(next, boxes)
      const taken = Math.max(least, this.boxesEnd(top, boxes, around) - top + this.noteRoomUnder(boxes, next))
      used += taken
      needed += gap + (used > free ? Math.min(taken, this.ownBeginning(follower, next, boxes)) : taken)
      // No page holds them together, but for a paragraph that is cut under a heading.
      if (needed > most) return !this.holdsPlaced(next)
      if (pushed > 0 && !isWhole && least === whole) return false
    }
    return used <= free + ROUNDING
  }

  /** How the first block under a heading stands beside the text boxes between them. */
  private aroundBoxes(item: FlowItem, boxes: readonly FlowItem[], y: number, gap: number, margin: number) {
    return this.around ?? this.options.pictures?.lay({ item, boxes, y, gap, margin, room: { stretches: [] } })
  }

  /**
   * Not pushed down by pictures above, nor with short lines beside them. Under headings that open a page, notes make way
   * for a picture beside the text (`leavesOpener`).
   */
  private ownBeginning(item: FlowItem, shown: FlowItem, boxes: readonly FlowItem[]): number {
    const boxesHeight = this.boxesEnd(0, boxes, () => undefined) + this.noteRoomUnder(boxes, item)
    const own = boxes.length ? shown : item
    const whole = own.hang > 0 ? own.height + own.hang : Number.POSITIVE_INFINITY
    return Math.max(boxesHeight, Math.min(whole, this.beginning(own, boxes)))
  }

  private noteRoomUnder(boxes: readonly FlowItem[], { notes }: FlowItem): number {
    return boxes.length ? this.roomFor(notes) : 0
  }

  /** Whether what floats beside the text leaves the footnotes of a block no room under it, so that the block cannot stay. */
  private coversNotes({ notes }: FlowItem): boolean {
    if (!notes.length || !this.floatsEnd) return false
    const top = this.options.contentH - this.noteHeight() - this.roomFor(notes)
    return this.floatsEnd > Math.max(top, this.stayEnd()) + ROUNDING
  }

  /** The least height of a block that a page may end with. */
  private beginning(item: FlowItem, boxes: readonly FlowItem[] = []): number {
    const info = this.isTall(item) ? item.cutsOfTall() : this.cutsOf(item, boxes)
    const cut = info?.cuts.find(({ index }) => index >= info.minFirst && info.pieces - index >= info.minLast)
    if (!cut) return item.height + item.hang + this.roomFor(item.notes)
    return cut.before + this.roomFor((info?.notes ?? []).filter(({ at }) => at < cut.before))
  }

  /**
   * What the ordinary rules allow. A list, and a paragraph with footnotes, goes on as it stands, so nothing may stand
   * beside it on either page.
   */
  private cutsOf(item: FlowItem, boxes: readonly FlowItem[] = []): CutInfo | null {
    if (keepsNext(item)) return null
    const isBeside = () =>
      item.hang > 0 ||
      item.pictures?.length ||
      this.floats.length ||
      boxes.length ||
      Math.max(this.floatsEnd, this.roomEnd()) > this.y ||
      this.holders.get(this.page + 1)?.length
    return (isList(item.node) || item.notes.length) && isBeside() ? null : item.cuts()
  }

  private withPictures({ pictures = [] }: FlowItem, top: number): readonly StandingPicture[] {
    // Those on the earlier pages of a block that was cut are out of the way.
    const own = pictures.filter(picture => top + picture.top + picture.height > 0)
    return own.length ? standBeside(this.pictures, own, top, this.options.textW) : this.pictures
  }

  /** How far down a block that begins at `top` and its pictures reach. */
  private picturesEnd(item: FlowItem, top: number): number {
    const end = top + item.height + item.hang
    return item.pictures?.length ? Math.max(end, lowest(this.withPictures(item, top))) : end
  }

  private laid(item: FlowItem): void {
    this.startKind = undefined
    this.first = false
    this.isBare = false
    this.prevMargin = item.mb
    if (!item.hang && !item.pictures?.length) return
    const top = this.y - item.height
    this.floatsEnd = Math.max(this.floatsEnd, this.picturesEnd(item, top))
    this.pictures = this.withPictures(item, top)
    if (item.hang > 0 && top > -ROUNDING) this.hanging ??= { item, y: Math.max(0, top) }
  }

  /** Lays a block that is cut. `column` is the one in which it starts, and in which it goes on. */
  private layParts(
    item: FlowItem,
    { split }: CutInfo,
    { parts, rest, restNotes }: SplitPlan,
    column?: { x: number; w: number },
    spared = 0, // of the first page, for long footnotes
  ): void {
    if (item.from === undefined) this.place(item, column)
    this.closeStrips(item, 0, parts[0].at)
    const startShift = this.startShift(item)
    const end = item.pos + item.node.nodeSize
    const pages: [number, number][] = []
    const splits = withLeads(parts, split).map(own => this.inColumnOf(own, item, column?.x ?? 0, startShift))
    // The lines of a cut row cannot stand further to one side on its later pages, so the whole block keeps its place.
    const mayLean = splits.every(({ kind }) => kind !== 'cells')
    const setPages = () => {
      // Cells of one row go on side by side, so their places come out of order.
      for (const [pos, page] of pages.sort((a, b) => a[0] - b[0]))
        if (!this.pageByPos.has(pos)) this.setPage(pos, page)
    }
    for (const [i, part] of parts.entries()) {
      const later = part.cut.partsLine ? notesFrom(item, part.at) : []
      const under = part.free + (i ? 0 : spared) // its text, for notes too
      const added = this.addNoteIds(
        part.notes.filter(id => !later.includes(id)),
        item,
        this.options.contentH - this.noteHeight() - under,
      )
      const own = splits[i]
      const at = item.pos + part.at
      // The page's end stands in the text, under what floats beside that.
      const most = this.options.contentH - Math.max(this.floatsEnd, this.roomEnd(column)) - this.noteHeight()
      const free = Math.max(0, Math.min(under - added, most))
      // Under a picture that fills its page the one line there reaches into the bottom margin.
      const isOver = under < -ROUNDING && under > -MOST_OVER
      const fill = isOver ? under : free - this.continueNotes(free)
      // Only pictures of other columns reach below the last line.
      const isBeside = column && this.roomEnd(column) <= this.y + part.cut.before
      this.breaks.push({
        pos: at,
        fill,
        prevMargin: 0,
        nextMargin: 0,
        split: own,
        ...(isBeside && { isBeside }),
      })
      if (this.room && own.kind === 'text' && part.cut.before)
        this.closeRoom(this.room, this.y + part.cut.before, at)
      this.page++
      const hadBoxes = this.around !== undefined
      const isAround =
        part.cut.partsLine ||
        this.room !== undefined ||
        hadBoxes ||
        this.holders.has(this.page) ||
        item.hang > 0 ||
        Boolean(item.pictures?.length)
      this.begin()
      const starts = own.kind === 'cells' ? own.cells.map(({ pos }) => item.pos + pos) : [at]
      for (const pos of starts) pages.push([pos, this.page])
      if (
        isAround &&
        this.options.pictures &&
        !column &&
        own.kind === 'text' &&
        item.node.type.name === 'paragraph'
      ) {
        setPages()
        this.layRest(item, part.at)
        return
      }
      if (mayLean) this.lean(at, parts[i + 1] ? item.pos + parts[i + 1].at : end, startShift)
    }
    setPages()
    this.closeStrips(item, parts[0].at)
    this.addNoteIds(restNotes, item)
    this.y = rest
    this.laid(item)
    if (item.hang > 0) this.besideShift = startShift
    this.force = false
    if (!this.holders.get(this.page)?.length) return
    const covers = () =>
      this.stretches().some(({ top, left, right }) => top < rest - ROUNDING && left + right > 0)
    const height = rest + item.mb // the floats stand below the margin
    if (!column && covers()) this.coveredTo.set(this.page, height)
    const isCovered = column !== undefined || covers()
    this.room = {
      stretches: stretchesUnder(this.stretches(), height),
      after: { pos: end, height, isCovered },
    }
    this.rooms.set(this.page, this.room)
  }

  /** How far the page is moved where a block begins: what is left of it still stands in the margins there. */
  private startShift({ pos, from }: FlowItem): number {
    return this.options.shift(from === undefined ? this.page : this.pageByPos.get(pos)!)
  }

  /** Moves text of a block that began on another page into the margins of this one. */
  private lean(from: number, to: number, startShift: number): void {
    const { shift } = this.options
    // Also where both are the same: what holds it may have moved.
    if (shift(1) !== shift(2)) this.leans.push({ from, to, left: shift(this.page) - startShift })
  }

  /** It may have been measured where it stood before, in another column. */
  private inColumnOf(
    split: SplitInfo,
    { baseLeft }: FlowItem,
    x: number,
    shift = this.options.shift(this.page),
  ) {
    if (split.inset === undefined) return split
    const offset = this.options.marginLeft + x + shift + baseLeft + split.inset
    const { ground } = split
    return {
      ...split,
      offset,
      ground: ground && { ...ground, left: ground.left + offset - split.offset },
    }
  }

  /**
   * A page's end inside text is drawn under the pictures, also where it would fit between them and the last line, or
   * what floats beside that.
   */
  private closeRoom(room: PageRoom, textEnd: number, pos: number): void {
    const height = Math.max(textEnd, this.floatsEnd) - (room.after?.height ?? 0)
    const stretches = closedUnder(room.stretches, height, this.options.textW)
    this.rooms.set(this.page, {
      ...room,
      stretches,
      rest: { pos, height: freeUnder(this.aboveNotes(room), height) },
    })
  }

  /** The lines of a paragraph are others on a page with placed pictures: what is left of it is measured there. */
  private layRest(item: FlowItem, from: number): void {
    const { pictures, contentH } = this.options
    if (!pictures) return
    let rest = pictures.rest(item, from)
    if (this.holders.get(this.page)?.length) {
      this.room = { stretches: this.stretches(), inset: rest.inset, start: item.pos + from }
      this.rooms.set(this.page, this.room)
      this.around = pictures.lay({ item, from, y: 0, gap: 0, room: this.room })
      rest = this.around(item) ?? rest
    }
    this.y = rest.gap ?? 0
    const cuts = rest.cutsOfTall()
    const plan =
      (cuts && this.split(cuts, contentH - this.y - this.owedRoom(), true)) ?? this.endWithNotes(rest)
    const end = plan?.parts[0].at ?? item.node.nodeSize
    this.lean(item.pos + from, item.pos + end, this.startShift(rest))
    if (plan && cuts) {
      this.layParts(rest, cuts, plan, undefined, this.owedRoom())
      return
    }
    this.y += rest.height
    this.addNoteIds(notesFrom(item, from), item, this.y + rest.hang)
    this.closeStrips(rest)
    this.laid(rest)
    if (rest.hang > 0) this.besideShift = this.startShift(rest)
    this.force = false
  }

  /** Before a block that stands on the same page: brings the run down to the bottom of the tallest column. */
  private closeColumns({ pos, height }: FlowItem): void {
    const room = this.options.contentH - this.noteHeight() - this.y - height
    if (!(this.pendingGap || this.drop) || this.force || room < 0) return
    const { prevMargin } = this
    const below = Math.min(prevMargin, room)
    this.gaps.push({
      pos,
      height: this.pendingGap + below,
      prevMargin: prevMargin + this.drop,
      nextMargin: 0,
    })
    this.drop = 0
    this.y += below
    this.prevMargin = 0
    this.pendingGap = 0
  }

  /** Columns begin under what floats beside the text above them. */
  private clearFloats(items: readonly FlowItem[], cutsOf: ColumnCuts, inColumn?: InColumn): void {
    const height = this.floatsEnd - this.y + 1 // a column that begins a hair higher would run around them
    this.hanging = undefined // nor does anything after the columns
    if (this.isBare || height <= 1) return
    const head = inColumn?.(items[0], 0) ?? items[0]
    const least = this.isTall(head) ? LEAST_COLUMN : this.heldHeight(items, 0, cutsOf, inColumn)
    if (this.options.contentH - this.noteHeight() - this.floatsEnd < least) {
      this.turnBefore(head)
      return
    }
    this.gaps.push({ pos: head.pos, height, prevMargin: this.prevMargin, nextMargin: 0 })
    this.y += height
    this.prevMargin = 0
  }

  /** The columns of a section follow each other as its text runs, whatever the rest of the document does. */
  private boxesOf({ items, columns }: FlowSection): ColumnBox[] {
    const { textW, rtl } = this.options
    const votes = items.map(({ vote }) => vote).filter(vote => vote)
    const isRtl = votes.length ? votes.reduce((sum, vote) => sum + vote) > 0 : rtl
    return columnGeometry(columns, textW, isRtl)
  }

  private columns(section: FlowSection): void {
    const { columns } = section
    let { items } = section
    const { contentH, pictures } = this.options
    const boxes = this.boxesOf(section)
    this.columnsFrom.set(items[0].pos, boxes)
    const isEven = boxes.every(({ w }) => Math.abs(w - boxes[0].w) < ROUNDING)
    const inColumn: InColumn | undefined =
      isEven || !pictures
        ? undefined
        : (item, column, rest) => pictures.inColumn(item, boxes[column], rest?.pos())
    const narrowest = boxes.reduce((least, { w }, i) => (w < boxes[least].w ? i : least), 0)
    let isTooLong = false // for all columns of a page together
    const cutsOf: ColumnCuts = (item, isLast) => {
      // Lines that go on in the next column would run around the pictures again.
      const isWhole = keepsNext(item) || item.hang || item.pictures?.length
      if (item.notes.length && (isTooLong || (isLast && !item.spread))) return null
      const mayGoOn = isEven && isTable(item) // beside the pictures of the next page
      if (isWhole || (isLast && !mayGoOn && this.holders.get(this.page + 1)?.length)) return null
      if (item.node.type.name === 'paragraph') {
        if (isEven) return item.columnCuts()
        const hasTurned = begun.cut !== undefined && item.pos === items[done].pos
        if (!inColumn || isTooLong || hasTurned) return null
        const info = item.columnCuts()
        if (!isLast || !info) return info
        // Over the page's end they go on in its first column alone.
        const { height } = inColumn(item, 0)
        const fits = ({ index }: Cut) => height * (1 - index / info.pieces) <= contentH * MOST_OF_COLUMN
        return { ...info, cuts: info.cuts.filter(fits) }
      }
      // Its rows would be others in every column.
      if (inColumn && isTable(item)) return null
      // No column may come that is too short for one of its items, even over footnotes.
      const cuts = inColumn?.(item, narrowest).columnCuts() ?? item.columnCuts()
      if (!cuts) return null
      // Rows that merged cells hold together may fill one.
      const isHeld = isTable(item) && !item.notes.length
      const most = isHeld ? contentH - cuts.cuts[0].repeat : contentH * MOST_OF_COLUMN
      return highestPiece(cuts) <= most ? item.columnCuts() : null
    }
    // Higher than a page, and no other column takes what is left of it: headings stand right above it, in the first one.
    const isTallAlone = (item: FlowItem) => this.isTall(item) && !cutsOf(item, false)
    const isUnderHeading = (at: number) =>
      keepsNext(items[at - 1]) &&
      items[at].height > contentH * MAY_BE_TALL &&
      isTallAlone(inColumn?.(items[at], 0) ?? items[at])
    /** The first such block, if the text from `start` on is short and leaves it room in the same column. */
    const tallUnder = (start: number, top: number): number => {
      let end = top
      for (let i = start; i < items.length && end <= contentH * MOST_ABOVE_TALL; i++) {
        const item = inColumn?.(items[i], 0) ?? items[i]
        const endsPage = isBreak(item) || (i > start && item.node.attrs.pageBreakBefore)
        const isElsewhere = item.floating || pictures?.boxes.has(item.pos) || this.bringsBack(item.notes)
        if (endsPage || isElsewhere) return start
        if (i > start) end += Math.max(items[i - 1].mb, item.mt)
        if (i > start && isTallAlone(item))
          return end + this.beginning(item) + this.noteHeight() <= contentH ? i : start
        end += item.height + item.hang + this.roomFor(item.notes)
      }
      return start
    }
    let done = 0
    let begun: Begun = NOTHING
    let wholeOn = 0 // the page whose placed pictures leave no room for blocks that are cut
    if (isEven) items = items.map(item => this.spread(item, boxes.length, cutsOf))

    const head = items[0]
    this.closeColumns(head)
    if (!this.first && (this.force || head.node.attrs.pageBreakBefore)) this.turnBefore(head)
    this.force = false
    this.clearFloats(items, cutsOf, inColumn)

    while (done < items.length || begun.height) {
      const raw: FlowItem | undefined = items[done]
      const lead = raw && inColumn ? inColumn(raw, 0) : raw
      const isBegun = begun.height > 0 || begun.cut !== undefined
      const top = isBegun ? 0 : this.topFor(lead.mt)
      const shown =
        !isBegun && this.holders.get(this.page)?.length ? this.layColumn(lead, boxes[0], top) : undefined
      const around = shown?.(lead)
      // Between pictures, a block that is cut needs the same lines in every column.
      const cutsBeside: ColumnCuts | undefined =
        wholeOn === this.page ? undefined : isEven ? cutsOf : () => null
      // A table alone on the whole width (`layAroundPlaced`) is known to have room.
      const mayBeOver = around !== undefined && (boxes.length > 1 || !cutsBeside)
      const isOver = mayBeOver && this.fitsNoColumn(lead, boxes, top, cutsBeside)
      const isStuck = isOver && !this.isTall(around)
      const isTall = around ? isOver : !isBegun && isTallAlone(lead)
      const heldHeight = () =>
        shown
          ? this.heldHeight(
              items,
              done,
              item => (cutsBeside ? this.leastAround(item, boxes[0], top, cutsBeside) : null),
              item => {
                const { pictures, columnCuts } = item
                const standing = shown(item) ?? item
                return isList(item.node) ? { ...standing, pictures } : { ...standing, pictures, columnCuts }
              },
            )
          : this.heldHeight(items, done, cutsOf, inColumn)
      const least = isTall ? LEAST_COLUMN : lead && !isBegun ? heldHeight() : 0
      const isFull = isStuck || contentH - top - this.noteHeight() < least
      if (!isBegun && !this.first && this.y > 0 && isFull) {
        this.turnBefore(lead)
        continue
      }
      if (this.first) this.firstMargin = lead?.mt ?? 0
      const tallAt = isBegun || shown ? done : tallUnder(done, top)
      const under = isBegun || shown || tallAt > done ? tallAt : heldEnd(items, done)
      const hasHeads = tallAt > done || (under > done && isUnderHeading(under))
      const end = hasHeads
        ? under
        : this.endOfPage(items, done, isBegun, begun.cut !== undefined, isUnderHeading)
      if (end === done && !isBegun) {
        this.turnBefore(lead)
        continue
      }

      if (isTall) {
        const tall = around ?? lead
        const start = top + (around?.gap ?? 0)
        const room = contentH - start - this.noteHeight()
        const cuts = tall.cutsOfTall()
        const plan = cuts && this.split(cuts, room)
        if (plan && cuts) {
          this.y = start
          const { at, cut } = plan.parts.at(-1)!
          const isText = (cut.split ?? cuts.split).kind === 'text' && lead.node.type.name === 'paragraph'
          // Its lines are others where no pictures stand around them.
          const rest =
            pictures && isText && (around || lead.pictures?.length)
              ? pictures.inColumn(lead, boxes[0], at).height
              : plan.rest - (around ? gapsAfter(cuts, cut) : 0)
          this.layParts(tall, cuts, { ...plan, rest }, boxes[0])
          begun = { height: rest, margin: lead.mb }
          isTooLong = false
          done++
          continue
        }
        if (this.y > 0) {
          this.turnBefore(lead)
          continue
        }
        if (raw.pictures?.length && this.beginAbovePlaced(lead, boxes[0])) {
          begun = { height: this.y, margin: lead.mb }
          isTooLong = false
          done++
          continue
        }
      }
      const now = items.slice(0, end)
      const count = hasHeads ? 1 : boxes.length
      const hasPlaced = this.holders.get(this.page)?.length
      const rest = hasPlaced && isEven && begun.cut && { from: begun.cut, cutsOf }
      const isLastPage = end === items.length
      const filled =
        (rest && this.fillBeside(now, done, boxes, isLastPage, rest)) ||
        (hasPlaced && !isBegun
          ? this.fillAround(now, done, boxes, top, isLastPage, cutsBeside)
          : this.fill(now, done, count, contentH - top, begun, isLastPage, cutsOf, inColumn))
      if (!filled.columns.length) {
        if (shown && cutsBeside) wholeOn = this.page
        else if (this.y > 0) this.turnBefore(lead)
        else isTooLong = true
        continue
      }
      isTooLong = false
      const flowHeight = this.layColumns(items, filled, boxes, top, begun, inColumn)
      this.raise(items, filled, top)
      const tallest = Math.max(...filled.columns.map(({ height }) => height))
      if (columns.line) this.drawRules(boxes, top, tallest)
      const last: FlowItem | undefined = items[filled.end - 1]
      const lastMargin = last?.mb ?? 0
      this.first = false
      this.startKind = undefined
      done = filled.end
      begun = NOTHING
      this.around = undefined
      this.pendingGap = tallest - flowHeight
      if (filled.rest) {
        const { rest } = filled
        if (inColumn && !isBetweenItems(rest))
          this.joinOver(items[done], rest, inColumn(items[done], 0, rest).height, boxes[0])
        this.turnInside(items[done], rest, contentH - (top + tallest))
        begun = { ...NOTHING, cut: filled.rest }
        continue
      }
      if (done < items.length && !(hasHeads && done === under)) {
        this.newPage(items[done], contentH - (top + tallest), lastMargin)
        this.prevMargin = 0
      } else {
        this.y = top + tallest
        this.isBare = false
        this.prevMargin = lastMargin
        this.force = last?.node.type.name === 'pageBreak' && !last.hidden
      }
    }
  }

  /** A block that fits no page together with its footnotes goes on over several, each with the notes of its own text. */
  private spread(item: FlowItem, count: number, cutsOf: ColumnCuts): FlowItem {
    if (!item.notes.length) return item
    const room = Math.max(LEAST_COLUMN, this.options.contentH - noteRoom(item.notes, false))
    const { end, columns } = pack([item], 0, count, room, NOTHING, cutsOf)
    if (end && columns.every(({ height }) => height <= room + ROUNDING)) return item
    const places = cutsOf(item, false)?.notes
    if (!places) return item
    const placeOf = new Map(places.map(({ id, at }) => [id, at]))
    return { ...item, spread: item.notes.map(note => ({ ...note, at: placeOf.get(note.id) ?? 0 })) }
  }

  /** A block with pictures beside its text stands under the placed ones of its page as a whole, or goes on above them. */
  private beginAbovePlaced(item: FlowItem, column: ColumnBox): boolean {
    const free = this.freeAbovePlaced(0)
    const cuts = free > LEAST_COLUMN ? item.cutsOfTall() : null
    const plan = cuts && this.split(cuts, free)
    if (!plan || !cuts) return false
    this.room = { stretches: [] }
    this.rooms.set(this.page, this.room)
    this.layParts(item, cuts, plan, column, this.options.contentH - free)
    return true
  }

  /** Where the first block stands that waits for a later page or begins the next one, or the first that stays with it. */
  private endOfPage(
    items: readonly FlowItem[],
    done: number,
    isBegun: boolean,
    isInside: boolean,
    isUnderHeading: (at: number) => boolean,
  ): number {
    const notes: MeasuredNote[] = []
    for (let i = isInside ? done + 1 : done; i < items.length; i++) {
      const { pos } = items[i]
      if (i > done && isUnderHeading(i)) {
        const start = heldStart(items, done, i)
        if (start > done || isBegun) return start
      }
      notes.push(...items[i].notes)
      const noted = this.bringsBack(notes) ? heldStart(items, done, i) : done
      if (noted > done) return noted
      if (!this.isLater(pos)) continue
      const start = heldStart(items, done, i)
      if (start > done || isBegun || !(this.isBare || this.first)) return start
      // The page would begin with it, so it stays. Where its pictures left no room then either, its headings stand alone.
      const isRefused = this.triedAgain.has(pos) && !this.holders.get(this.page)?.includes(pos)
      if (isRefused && i > done) return i
    }
    return items.length
  }

  /** Of a block with those that it stays with, if a page holds them together. */
  private heldHeight(
    items: readonly FlowItem[],
    at: number,
    cutsOf: ColumnCuts,
    inColumn: InColumn = item => item,
  ): number {
    const leastOf = (raw: FlowItem) => {
      const item = inColumn(raw, 0)
      const info = cutsOf(item, false)
      const cut = info?.cuts.find(
        ({ index }) => index >= info.minFirst && info.pieces - index >= info.minLast,
      )
      if (cut) return cut.before + this.roomFor(item.spread ? notesBetween(item, undefined, cut) : item.notes)
      return this.isTall(item) ? LEAST_COLUMN : item.height + item.hang + this.roomFor(item.notes)
    }
    let height = leastOf(items[at])
    for (let i = at; keepsNext(items[i]) && i + 1 < items.length; i++) {
      const next = items[i + 1]
      if (next.node.attrs.pageBreakBefore) break
      height += Math.max(items[i].mb, next.mt) + leastOf(next)
    }
    return height > this.options.contentH ? leastOf(items[at]) : height
  }

  private topFor(margin: number): number {
    return this.isBare ? 0 : this.y + Math.max(this.prevMargin, margin)
  }

  private turnBefore(item: FlowItem): void {
    this.newPage(item, this.options.contentH - this.y, this.prevMargin)
    this.prevMargin = 0
  }

  private fill(
    items: readonly FlowItem[],
    start: number,
    count: number,
    room: number,
    begun: Begun,
    isBalanced: boolean,
    cutsOf: ColumnCuts,
    inColumn?: InColumn,
  ): ColumnPack {
    let cap = room - this.noteHeight()
    cap = Math.max(Math.min(cap, LEAST_COLUMN), cap - this.owedRoom())
    let filled = pack(items, start, count, cap, begun, cutsOf, inColumn)
    const isBegun = begun.height > 0 || begun.cut !== undefined
    const isOver = filled.columns.some(({ height }) => height > cap + ROUNDING)
    if (isOver && !isBegun && !this.first && this.y > 0) return { end: start, columns: [] } // the next page has more room
    const notesOf = ({ end, rest }: ColumnPack) =>
      items
        .slice(start, rest ? end + 1 : end)
        .flatMap((item, i) =>
          notesBetween(item, i ? undefined : begun.cut, start + i === end ? rest : undefined),
        )
    const hasSpread = items.slice(start, filled.end + 1).some(({ spread }) => spread)
    const highest =
      hasSpread &&
      this.highestOverNotes(cap, notesOf, limit => pack(items, start, count, limit, begun, cutsOf, inColumn))
    if (highest) {
      cap = highest.limit
      filled = highest.filled
    } else if (notesOf(filled).length) {
      // Fewer blocks bring fewer notes, which leaves room for more blocks: the first answer that fits stands.
      cap = Math.max(LEAST_COLUMN, cap - this.roomFor(notesOf(filled)))
      filled = pack(items, start, count, cap, begun, cutsOf, inColumn)
      if (!(filled.columns[0]?.height <= cap + ROUNDING)) {
        // What needs that room itself leaves the blocks with notes to the next page.
        const own = begun.height ? start : start + 1
        const noted = items.findIndex(({ notes }, i) => i >= own && notes.length)
        const end = noted < 0 ? start : heldStart(items, start, noted)
        if (end >= own)
          return this.fill(items.slice(0, end), start, count, room, begun, false, cutsOf, inColumn)
        if (filled.columns.length) filled = pack(items, start, 1, cap, begun, cutsOf, inColumn)
      }
    }
    this.addNotes(notesOf(filled))
    if (!isBalanced || filled.end < items.length) return filled
    const height = balancedHeight(items, start, count, cap, begun, cutsOf, inColumn)
    return pack(items, start, count, height, begun, cutsOf, inColumn)
  }

  /**
   * The highest columns whose own notes find room under them. What goes on on the next page takes notes along, so the
   * height cannot be told from those of the first try.
   */
  private highestOverNotes(
    most: number,
    notesOf: (filled: ColumnPack) => readonly MeasuredNote[],
    packTo: (limit: number) => ColumnPack,
  ): { limit: number; filled: ColumnPack } | undefined {
    let best: { limit: number; filled: ColumnPack } | undefined
    for (let [step, low, high] = [0, 0, 2 * most]; step < NOTE_STEPS; step++) {
      const limit = Math.min(most, (low + high) / 2)
      const filled = packTo(limit)
      const isTooLow =
        !filled.columns.length || filled.columns.some(({ height }) => height > limit + ROUNDING)
      const fits = isTooLow || this.roomFor(notesOf(filled)) <= most - limit + ROUNDING
      if (fits && !isTooLow) best = { limit, filled }
      if (fits) low = limit
      else high = limit
    }
    return best
  }

  /** How the blocks of a page's column stand around the placed pictures there, from `item` on. */
  private layColumn(
    item: FlowItem,
    column: ColumnBox,
    y: number,
    rest?: Cut,
    gap = 0,
  ): ((item: FlowItem) => FlowItem | undefined) | undefined {
    // Measured from the top of the page, also where that begins inside a block of its own.
    const room: PageRoom = { stretches: this.stretches() }
    this.room ??= room
    this.rooms.set(this.page, this.room)
    return this.options.pictures?.lay({ item, from: rest?.pos(), y, gap, column, room })
  }

  /** From the block at `next` on, under the one before it, which ends at `y`. */
  private layAfter(
    items: readonly FlowItem[],
    next: number,
    column: ColumnBox,
    y: number,
  ): ((item: FlowItem) => FlowItem | undefined) | undefined {
    const item: FlowItem | undefined = items[next]
    return item && this.layColumn(item, column, y, undefined, Math.max(items[next - 1].mb, item.mt))
  }

  /** Where a list goes on in the next column, as it stands around the placed pictures of its own. */
  private cutsAround(
    shown: FlowItem,
    { pictures }: FlowItem,
    isLast: boolean,
    hasBegun = false,
  ): CutInfo | null {
    const { node, notes, hang } = shown
    if (!isList(node) || hang || pictures?.length) return null
    // What fills the last column goes on whatever the next page holds.
    if (isLast && (notes.length || (!hasBegun && this.holders.get(this.page + 1)?.length))) return null
    const cuts = shown.columnCuts()
    return cuts && highestPiece(cuts) <= this.options.contentH * MOST_OF_COLUMN ? cuts : null
  }

  /** The heights of a column that placed pictures leave free, from `top` on. */
  private spacesIn({ x, w }: ColumnBox, top: number): Space[] {
    const { textW } = this.options
    const spaces: Space[] = []
    let from = top
    for (const { top: start, bottom, left, right } of this.stretches()) {
      const isFree = left <= x + ROUNDING && textW - right >= x + w - ROUNDING
      if (isFree || bottom <= from) continue
      if (start > from) spaces.push({ from, to: start })
      from = bottom
    }
    return [...spaces, { from, to: Number.POSITIVE_INFINITY }]
  }

  /** How far down a column is free from a height on. */
  private freeUntil(column: ColumnBox, y: number): number {
    const [{ from, to }] = this.spacesIn(column, y)
    return from > y ? y : to
  }

  /** Whether a table that begins at `top` and would end at `end`, under a placed picture, has rows above that. */
  private hasRowsAbovePlaced(item: FlowItem, top: number, end: number): boolean {
    if (!isTable(item) || item.notes.length || end <= top + item.height + ROUNDING) return false
    const { contentH, textW } = this.options
    // In a column it would be made narrower.
    if (this.floatsEnd > top || item.fitIn?.(textW - item.baseLeft - item.baseRight)) return false
    const column = { x: 0, w: textW }
    const cuts = item.columnCuts()
    if (!cuts || highestPiece(cuts) > contentH - cuts.cuts[0].repeat) return false
    const isClear = () => this.isClearAbove([], [], column, top, 0)
    const first = this.partAround(column, top, 0, contentH - this.noteHeight() - top, cuts, isClear)
    return first !== undefined && !first.isOpen
  }

  /** Such a table goes on under the picture as it would in a column. */
  private layAroundPlaced(item: FlowItem, { gap = 0, height }: FlowItem): boolean {
    if (this.floats.length || (this.first && this.y)) return false
    if (!this.hasRowsAbovePlaced(item, this.topFor(item.mt), this.y + gap + height)) return false
    this.columns({ items: [item], columns: ONE_COLUMN })
    return true
  }

  /**
   * Where a paragraph or table that begins `y` under the top of its columns goes on in the next one. Only between placed
   * pictures are its lines the same there.
   */
  private cutApart(
    item: FlowItem,
    column: ColumnBox,
    top: number,
    y: number,
    limit: number,
    cutsOf: ColumnCuts,
    isLast: boolean,
  ): Cut | undefined {
    if (isList(item.node) || (isLast && item.notes.length)) return
    const end = this.freeUntil(column, top + y) - top
    if (end <= y || (isLast && end < Number.POSITIVE_INFINITY)) return
    return cutWithin(cutsOf(item, isLast), undefined, Math.min(limit, end) - y)
  }

  /** Whether placed pictures take no room from what stands on the page before a table. */
  private isClearAbove(
    boxes: readonly ColumnBox[],
    columns: readonly PackedColumn[],
    column: ColumnBox,
    top: number,
    height: number,
  ): boolean {
    if (this.room?.after || this.room?.inset) return false
    const isClear = (box: ColumnBox, end: number) => this.freeUntil(box, 0) >= end
    return (
      isClear({ x: 0, w: this.options.textW }, top) &&
      isClear(column, top + height) &&
      columns.every(({ column, height }) => isClear(boxes[column!], top + height))
    )
  }

  /**
   * Where a table begins that placed pictures leave no room for all of its rows, `y` under the top of its columns or lower,
   * and where it is cut above the next picture. It can go on under that one if those above it need no floats.
   */
  private partAround(
    column: ColumnBox,
    top: number,
    y: number,
    limit: number,
    cuts: CutInfo | null,
    isClear: () => boolean,
  ): { y: number; cut: Cut; isOpen: boolean } | undefined {
    if (!cuts || this.freeUntil(column, top + y) === Number.POSITIVE_INFINITY) return
    const info = { ...cuts, minFirst: Math.max(LEAST_ROWS, cuts.minFirst) }
    for (const { from, to } of this.spacesIn(column, top + y)) {
      const isOpen = to === Number.POSITIVE_INFINITY
      const cut = cutWithin(info, undefined, Math.min(limit, to - top) - (from - top))
      if (cut && (isOpen || isClear())) return { y: from - top, cut, isOpen }
    }
  }

  /** The floats of a page follow such a table, or are left out where that fills the page. */
  private raise(items: readonly FlowItem[], { parted }: ColumnPack, top: number): void {
    if (!parted) return
    const { at, y, end } = parted
    const { pos, node, mb } = items[at]
    const lead = this.room?.begun?.lead ?? parted.lead
    const begun = { lead, pos: pos + node.nodeSize, y: top + Math.max(y, end ?? 0), margin: mb }
    if (end !== undefined) this.room = { stretches: this.stretches(), begun }
    else this.room = { stretches: [], ...(lead && { begun }) }
    this.rooms.set(this.page, this.room)
  }

  /** What the beginning of a block needs in a column. */
  private leastAround(shown: FlowItem, column: ColumnBox, top: number, cutsOf: ColumnCuts): CutInfo | null {
    if (isList(shown.node)) return this.cutsAround(shown, shown, false)
    const mayPart = isTable(shown) && !shown.notes.length
    return mayPart || this.freeUntil(column, top) === Number.POSITIVE_INFINITY ? cutsOf(shown, false) : null
  }

  /** Whether placed pictures leave a block too little height in every column. */
  private fitsNoColumn(
    item: FlowItem,
    boxes: readonly ColumnBox[],
    top: number,
    cutsOf?: ColumnCuts,
  ): boolean {
    const free = this.options.contentH - top - this.noteHeight() - this.roomFor(item.notes)
    return boxes.every(box => {
      const shown = this.layColumn(item, box, top)?.(item) ?? item
      const { gap = 0, height } = shown
      if (gap + height <= free + ROUNDING) return false
      if (!cutsOf) return true
      return !(
        cutWithin(this.cutsAround(shown, item, false), undefined, free - gap) ??
        this.cutApart(item, box, top, 0, free, cutsOf, false)
      )
    })
  }

  /** Columns that go on from the page before: what is left of their first block stands between the placed pictures. */
  private fillBeside(
    items: readonly FlowItem[],
    start: number,
    boxes: readonly ColumnBox[],
    isBalanced: boolean,
    rest: Rest,
  ): ColumnPack | undefined {
    const { pos, node, mb, notes } = items[start]
    if (notes.length) return
    const filled = this.fillAround(items, start, boxes, 0, isBalanced, rest.cutsOf, rest)
    const y = filled.columns.find(({ firstEnd }) => firstEnd !== undefined)?.firstEnd
    if (y === undefined) return
    const lead = filled.columns[0].begin ?? 0
    this.room = { stretches: this.stretches(), begun: { lead, pos: pos + node.nodeSize, y, margin: mb } }
    this.rooms.set(this.page, this.room)
    return filled
  }

  private fillAround(
    items: readonly FlowItem[],
    start: number,
    boxes: readonly ColumnBox[],
    top: number,
    isBalanced: boolean,
    cutsOf?: ColumnCuts,
    begun?: Rest,
  ): ColumnPack {
    const free = this.options.contentH - top - this.noteHeight() - this.owedRoom()
    let reserved = 0
    for (;;) {
      const limit = free - reserved
      let filled = this.packAround(items, start, boxes, top, limit, cutsOf, begun)
      const over = filled.columns.find(({ height }) => height > limit + ROUNDING)
      if (reserved && over) {
        // What needs that room itself leaves the blocks with notes to the next page.
        const noted = items.findIndex(({ notes }, i) => i > start && notes.length)
        const end = noted < 0 ? start : heldStart(items, start, noted)
        if (end > start) return this.fillAround(items.slice(0, end), start, boxes, top, false, cutsOf, begun)
        filled = this.packAround(items, start, boxes.slice(0, over.column! + 1), top, limit, cutsOf, begun)
      }
      const notes = items.slice(start, filled.end).flatMap(item => item.notes)
      const room = this.roomFor(notes)
      // Fewer blocks bring fewer notes: the first answer that fits stands.
      if (room <= reserved) {
        this.addNotes(notes)
        return isBalanced && boxes.length > 1 && filled.end === items.length
          ? this.balanceAround(items, start, boxes, top, filled, cutsOf, begun)
          : filled
      }
      reserved = room
    }
  }

  /** The first column ends at its first place after which the other columns hold the rest, none lower. */
  private balanceAround(
    items: readonly FlowItem[],
    start: number,
    boxes: readonly ColumnBox[],
    top: number,
    filled: ColumnPack,
    cutsOf?: ColumnCuts,
    begun?: Rest,
  ): ColumnPack {
    const places = filled.columns.filter(({ column }) => !column)
    if (!places.length) return filled
    const { to, cut, height: most, firstEnd } = places.at(-1)!
    const found: number[] = []
    let from = begun?.from
    for (const { begin = 0, cut } of begun ? places : []) {
      for (const { index, before } of begun!.cutsOf(items[start], false)?.cuts ?? [])
        if (index > from!.index && !(cut && index > cut.index)) found.push(begin + before - startOf(from))
      from = cut
    }
    if (firstEnd !== undefined) found.push(firstEnd)
    const first = begun ? start + 1 : start
    const shown = begun
      ? this.layAfter(items, first, boxes[0], top + (firstEnd ?? 0))
      : this.layColumn(items[start], boxes[0], top)
    for (const raw of items.slice(first, cut ? to + 1 : to)) {
      const item = shown?.(raw) ?? raw
      const begin = (found.at(-1) ?? 0) + (item.gap ?? 0)
      const info = isList(raw.node) ? this.cutsAround(item, raw, false) : cutsOf?.(raw, false)
      if (cutsOf) for (const { before } of info?.cuts ?? []) found.push(begin + before)
      found.push(begin + item.height)
    }
    // Lines of several columns end at the same height but for what measuring rounds.
    const ends = [...found.map(end => end + 1).filter(end => end < most), most]
    let best = filled
    for (let [low, high] = [0, ends.length - 1]; low < high; ) {
      const middle = (low + high) >> 1
      const tried = this.packAround(items, start, boxes, top, ends[middle], cutsOf, begun)
      const fits = tried.columns.every(
        ({ from, to, cut }) => cut || to === items.length || to === from || !keepsNext(items[to - 1]),
      )
      if (tried.end === items.length && fits) [best, high] = [tried, middle]
      else low = middle + 1
    }
    return best
  }

  /** Around placed pictures a block has another height in every column, and at every height of it. */
  private packAround(
    items: readonly FlowItem[],
    start: number,
    boxes: readonly ColumnBox[],
    top: number,
    limit: number,
    cutsOf?: ColumnCuts, // without it every block moves whole
    begun?: Rest,
    tablesFrom = 0, // the column: those before it hold no beginning of a table
  ): ColumnPack {
    const columns: PackedColumn[] = []
    let next = start
    let rest = begun?.from
    // Where the block began that stands between pictures.
    let apart: { column: ColumnBox; y: number } | undefined = begun && { column: boxes[0], y: 0 }
    let parted: ColumnPack['parted']
    const isBegun = () => begun !== undefined && next === start
    const whole = () =>
      isBegun() ? { end: start, columns: [] } : this.packWhole(items, start, boxes, top, limit, begun)
    /** A table that finds no place for its rest may find one from the next column on. */
    const later = ({ column }: { column: ColumnBox }) => {
      const from = boxes.indexOf(column) + 1
      return !isBegun() && isTable(items[next]) && from < boxes.length
        ? this.packAround(items, start, boxes, top, limit, cutsOf, begun, from)
        : whole()
    }
    for (const [c, column] of boxes.entries()) {
      if (next === items.length) break
      let from = next
      const isLast = c + 1 === boxes.length
      let height = 0
      let begin: number | undefined
      let shown: PackedColumn['shown']
      let firstEnd: number | undefined
      /** What is left of a block, in the places of the column from a height on. Answers whether it ends there. */
      const goOn = (under: number): boolean => {
        const item = items[next]
        for (const { from: y, to } of this.placesIn(column, top, limit)) {
          if (y < under) continue
          begin = y
          height = begin + heightAfter(item, rest)
          if (height <= to + ROUNDING) return true
          const found = cutWithin((begun?.cutsOf ?? cutsOf)!(item, false), rest, to - begin)
          if (!found) continue
          height = begin + found.before - startOf(rest)
          columns.push({ from: next, to: next, height, cut: found, begin, column: c })
          rest = found
        }
        return false
      }
      if (rest && apart) {
        const isDone = goOn(0)
        if (!isDone && isLast && items[next].notes.length) return whole()
        if (!isDone) continue
        // The block reaches down to there, also where it began.
        if (parted?.at === next) parted.end = height
        else if (!isBegun() && this.freeUntil(apart.column, top + apart.y) < top + height) return later(apart)
        if (isBegun()) firstEnd = height
        rest = undefined
        apart = undefined
        next++
        shown = this.layAfter(items, next, column, top + height)
      } else {
        shown = this.layColumn(items[from], column, top, rest)
      }
      let endsPage = false
      let isOver = false // with the rest of a table that goes on in the next column
      const above: number[] = []
      for (; next < items.length; next++) {
        const raw = items[next]
        const item = shown?.(raw) ?? raw
        above[next] = height
        endsPage = next > start && !rest && Boolean(raw.node.attrs.pageBreakBefore)
        if (endsPage) break
        const gap = rest ? 0 : (item.gap ?? 0)
        const bottom = height + gap + item.height
        // A table alone on its page's whole width stands above and under pictures, even if it fits under them.
        const isUnderPlaced = boxes.length === 1 && isTable(raw) && gap + item.height > raw.height + ROUNDING
        if (bottom + item.hang > limit + ROUNDING || isUnderPlaced) {
          const cuts = cutsOf ? this.cutsAround(item, raw, isLast, rest !== undefined) : null
          const cut = cutWithin(cuts, undefined, limit - height - gap)
          if (cut) {
            height += gap + cut.before
            rest = cut
            break
          }
          if (rest) return whole()
          const y = next > from ? height + Math.max(items[next - 1].mb, raw.mt) : 0
          const under = height
          const isClear = () => !parted && this.isClearAbove(boxes, columns, column, top, under)
          const mayBegin = cutsOf && !(isTable(raw) && c < tablesFrom)
          const mayPart = mayBegin && isTable(raw) && !raw.notes.length
          const first = mayPart && this.partAround(column, top, y, limit, cutsOf(raw, isLast), isClear)
          if (first) {
            height = first.y + first.cut.before
            const lead = next === start && !top ? first.y : 0
            const piece = { from, to: next, height, cut: first.cut, shown, begin }
            columns.push({ ...piece, isApart: true, column: c, lower: first.y - y })
            rest = first.cut
            apart = { column, y: first.y }
            from = next
            if (first.isOpen && !lead) {
              isOver = true
              break
            }
            parted = { at: next, y: first.y, lead }
            isOver = !goOn(height)
            if (isOver) break
            parted.end = height
            rest = undefined
            apart = undefined
            shown = this.layAfter(items, next + 1, column, top + height)
            continue
          }
          const turn = mayBegin && this.cutApart(raw, column, top, y, limit, cutsOf, isLast)
          if (turn) {
            height = y + turn.before
            rest = turn
            apart = { column, y }
            break
          }
          // Around the pictures of this column there may be less room than in the next one.
          const later = boxes.slice(c + 1)
          const isPushed = !isLast && (gap > ROUNDING || cutsOf || !this.fitsNoColumn(raw, later, top))
          if (next > start || isPushed) break
        }
        rest = undefined
        height = bottom
        if (isBreak(item)) {
          next++
          endsPage = item.node.type.name === 'pageBreak'
          break
        }
      }
      if (isOver) continue
      // Alone in a column of this width, wherever they stand now.
      const alone = (item: FlowItem) => {
        const own = this.options.pictures?.inColumn(item, column) ?? item
        // Of a table that goes on in other columns, the beginning is enough.
        const cut = isTable(item) ? item.columnCuts()?.cuts[0] : undefined
        return cut ? { ...own, height: cut.before } : own
      }
      const end = next < items.length && !rest ? columnEnd(items, from, next, limit, alone) : next
      if (end < next) height = above[end]
      next = end
      columns.push({
        from,
        to: next,
        height,
        cut: rest,
        shown,
        begin,
        isApart: apart !== undefined,
        column: c,
        firstEnd,
      })
      if (endsPage) break
    }
    if (!rest) return { end: next, columns, parted }
    if (apart) {
      if (parted && parted.end === undefined) return { end: next, columns, rest, parted }
      const isOpen = this.freeUntil(apart.column, top + apart.y) === Number.POSITIVE_INFINITY
      return isOpen && !isBegun() ? { end: next, columns, rest, parted } : later(apart)
    }
    // The next page holds no pictures, so its items are as high there as anywhere.
    const at = rest.pos()
    const alone = items[next].columnCuts()?.cuts.find(cut => cut.pos() === at)
    return alone ? { end: next, columns, rest: alone, parted } : whole()
  }

  /** Where what is left of a block would find no place. Nothing stands in the columns if they are too short for that. */
  private packWhole(
    items: readonly FlowItem[],
    start: number,
    boxes: readonly ColumnBox[],
    top: number,
    limit: number,
    begun?: Rest,
  ): ColumnPack {
    const filled = this.packAround(items, start, boxes, top, limit, undefined, begun)
    const isOver = filled.columns.some(({ height }) => height > limit + ROUNDING)
    return isOver ? { end: start, columns: [] } : filled
  }

  /** The free places of a column down to a limit; all count from `top`. */
  private placesIn(column: ColumnBox, top: number, limit: number): Space[] {
    return this.spacesIn(column, top).map(({ from, to }) => ({
      from: from - top,
      to: Math.min(limit, to - top),
    }))
  }

  /** Answers the height of the last column that holds anything, be it a break without height. */
  private layColumns(
    items: readonly FlowItem[],
    { columns }: ColumnPack,
    boxes: readonly { x: number; w: number }[],
    top: number,
    begun: Begun,
    inColumn?: InColumn,
  ): number {
    let above: number | undefined
    let begins = begun.cut // the column goes on with a block there
    let parts: Part[] = []
    columns.forEach(({ from, to, height, cut, shown, begin = 0, isApart, column, lower = 0 }, c) => {
      const box = boxes[column ?? c]
      const last = cut ? to : to - 1
      let y = c ? 0 : begun.height
      for (let i = from; i <= last; i++) {
        const isRest = i === from && begins !== undefined
        const item = inColumn?.(items[i], c, isRest ? begins : undefined) ?? items[i]
        const isJoined = inColumn && !isBetweenItems(isRest ? begins : cut)
        if (isJoined && (isRest || i === to)) {
          if (!isRest) parts = []
          const pos = item.pos + (isRest ? begins!.pos() : 1)
          parts.push({ pos, height: i === to ? cut!.before : item.height, split: begins?.split, ...box })
        }
        if (i === from && begins) {
          const standing = shown?.(item)
          const back = above === undefined ? undefined : above - begin
          if (!isJoined) this.goOn(item, begins, i === to ? cut : undefined, box, back, Boolean(standing))
          y = begin + (standing?.height ?? (inColumn ? item.height : heightAfter(item, begins)))
          if (i < to) this.drop = Math.max(0, this.origin.y - y)
          if (i < to && isJoined && c) this.joinParts(item, parts, Math.max(0, y - this.origin.y))
          continue
        }
        const isBetween = isApart && i === to
        const under = isBetween ? lower : 0
        if (i === from && above !== undefined) {
          const prevMargin = (i ? items[i - 1].mb : begun.margin) + this.drop
          this.jumps.push({ pos: item.pos, back: above - under, prevMargin, nextMargin: item.mt })
        } else if (under && (top || i > from)) {
          const margin = i > from ? items[i - 1].mb : this.prevMargin
          const height = under + Math.max(margin, item.mt)
          this.gaps.push({ pos: item.pos, height, prevMargin: margin + this.drop, nextMargin: item.mt })
        } else if (this.drop) this.rises.push({ pos: item.pos, height: this.drop })
        this.drop = 0
        const standing = (isBetween ? undefined : shown?.(item)) ?? item
        this.place(standing, box)
        // The rows of a table stand clear of pictures by themselves.
        if (isBetween && item.node.isTextblock) this.placed.at(-1)!.isApart = true
        this.closeStrips(standing)
        if (shown && !isBetween) y += standing.gap ?? 0
        else if (i > from || y > 0) y += Math.max(i > from ? items[i - 1].mb : begun.margin, item.mt)
        y += under
        this.origin = { ...box, shift: this.options.shift(this.page), y }
        y += standing.height
      }
      begins = cut
      if (last >= from || height > 0) above = height
    })
    this.y = top
    return above ?? 0
  }

  /** The rest of a block stands where its own column puts it; it is moved from there to this one. */
  private goOn(
    item: FlowItem,
    from: Cut,
    to: Cut | undefined,
    { x, w }: ColumnBox,
    back?: number,
    isAround = false,
  ): void {
    const pos = item.pos + from.pos()
    if (back !== undefined) this.turns.push({ pos, back, split: from.split, isAround })
    const left = x + this.options.shift(this.page) - this.origin.x - this.origin.shift
    const end = item.pos + (to ? to.pos() : item.node.nodeSize)
    const wider = w - this.origin.w
    if (left || wider) this.leans.push({ from: pos, to: end, left, wider, isAround })
  }

  /**
   * A block whose lines have another width in every column is as wide as the widest. Its lines follow each other in it,
   * and are moved from there up into their columns.
   */
  private joinParts(item: FlowItem, parts: readonly Part[], height: number): void {
    const lefts = this.widen(item, parts)
    this.placed.find(({ pos }) => pos === item.pos)!.height = height
    let above = parts[0].height
    parts.slice(1).forEach(({ pos, split, height }, i) => {
      const to = parts[i + 2]?.pos ?? item.pos + item.node.nodeSize
      this.turns.push({ pos, back: 0, split })
      this.leans.push({ from: pos, to, left: lefts[i + 1], top: -this.origin.y - above })
      above += height
    })
  }

  /** The same over a page's end, after which the lines stand in the first column. */
  private joinOver(item: FlowItem, rest: Cut, height: number, column: ColumnBox): void {
    const { pos, node } = item
    const { x, w, shift } = this.origin
    const from = pos + rest.pos()
    const [, left] = this.widen(item, [
      { pos: pos + 1, height: rest.before, x, w },
      { pos: from, height, ...column },
    ])
    const turned = this.options.shift(this.page + 1) - shift
    this.leans.push({ from, to: pos + node.nodeSize, left: left + turned })
  }

  /** Makes a block as wide as the widest of its parts; answers how far each has to move to its own column. */
  private widen({ pos, baseLeft, baseRight }: FlowItem, parts: readonly Part[]): number[] {
    const widest = Math.max(...parts.map(({ w }) => w))
    const [first] = parts
    const side = first.x + widest > this.options.textW ? 'left' : 'right'
    const x = side === 'left' ? first.x + first.w - widest : first.x
    const placed = this.placed.find(block => block.pos === pos)!
    placed.left += x - first.x
    const widthOf = (w: number) => Math.max(LEAST_BLOCK, w - baseLeft - baseRight)
    placed.maxWidth = widthOf(widest)
    this.origin = { ...this.origin, x }
    return parts.map(part => {
      const inset = side === 'left' ? widest - part.w : 0
      // Not quite down to the next part, whose first line would run around it.
      if (part.w < widest) {
        const width = drawnWidth(widthOf(widest)) - drawnWidth(widthOf(part.w))
        this.narrowings.push({ pos: part.pos, side, width, height: part.height - 2 })
      }
      return part.x - x - inset
    })
  }

  /** The page ends inside a block of its last column. */
  private turnInside(item: FlowItem, cut: Cut, emptyHeight: number): void {
    const pos = item.pos + cut.pos()
    const split = this.inColumnOf(cut.split!, item, this.origin.x, this.origin.shift)
    const isBeside = this.room !== undefined
    const fill = this.endPage(emptyHeight)
    this.breaks.push({ pos, fill, prevMargin: 0, nextMargin: 0, split, ...(isBeside && { isBeside }) })
    this.page++
    this.y = 0
    this.isBare = true
    this.origin = { ...this.origin, y: 0 }
    this.setPage(pos, this.page)
    if (!this.holders.get(this.page)?.length) return
    // Pictures have no room there unless `fillBeside` finds some.
    this.room = {
      stretches: [],
      after: { pos: item.pos + item.node.nodeSize, height: 0, isCovered: true },
    }
    this.rooms.set(this.page, this.room)
  }

  private drawRules(boxes: readonly { x: number; w: number }[], top: number, height: number): void {
    const y1 = this.options.marginTop + top
    for (let i = 1; i < boxes.length; i++) {
      const [left, right] = [boxes[i - 1], boxes[i]].sort((a, b) => a.x - b.x)
      const x = (left.x + left.w + right.x) / 2 + this.options.shift(this.page)
      this.rules.push({ page: this.page, x, y1, y2: y1 + height })
    }
  }

  /** After the text: what is left of long footnotes, then the endnotes, on its last page as far as they fit. */
  private endPages(endFill: number): EndPage[] {
    const { endnotes, contentH } = this.options
    if (!endnotes.length && !this.cutter.owed()) return []
    const pages: EndPage[] = []
    let free = endFill
    let ids: string[] = []
    const turn = () => {
      pages.push({ ids, fill: Math.max(0, free) })
      ids = []
      free = contentH
      this.page++
    }
    while (this.cutter.owed()) {
      turn()
      free -= this.continueNotes(free, true)
    }
    for (const { id, height } of endnotes) {
      if (height > free - (ids.length ? 0 : NOTE_RULE) && free < contentH) turn()
      free -= (ids.length ? 0 : NOTE_RULE) + (this.cutter.begin(id, this.page) ?? height)
      ids.push(id)
      free -= this.cutter.pour(this.page, free).height
      while (this.cutter.owed()) {
        turn()
        ids.push(id)
        free -= NOTE_RULE + this.cutter.pour(this.page, free - NOTE_RULE, true).height
      }
    }
    pages.push({ ids, fill: Math.max(0, free) })
    return pages
  }
}

/** The browser cuts lengths off to 1/64 px. Lines that are as much wider than measured may end with another word. */
const drawnWidth = (width: number) => Math.floor(width * 64) / 64

/** Cells of one row end at different heights above a cut: what each leaves free makes them go on level. */
function withLeads(parts: readonly SplitPart[], shared: SplitInfo): SplitInfo[] {
  return parts.map(({ cut }, i) => {
    const split = cut.split ?? shared
    if (split.kind !== 'cells') return split
    const last = parts[i - 1]?.cut
    const begun = last?.split?.kind === 'cells' ? { inner: last.split.cells, next: last.after } : undefined
    return { ...split, cells: levelled(split.cells, cut.before, begun) }
  })
}

/** The innermost cells, each with its lead down to `bottom`. `begun` is the cut with which their page began. */
function levelled(
  cells: readonly CellCut[],
  bottom: number,
  begun?: Pick<CellCut, 'inner' | 'next'>,
): CellCut[] {
  return cells.flatMap(cell => {
    const started = begun?.inner?.find(other => other.cell === cell.cell)
    const risen = begun && started ? started.next - begun.next : 0
    const lead = Math.max(0, bottom - cell.at + risen)
    return cell.inner ? levelled(cell.inner, cell.at + lead, started) : { ...cell, lead }
  })
}
