// The records of page flow: what was measured of a document, and where its pages begin and end.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { PictureBeside } from './beside'
import type { ColumnBox, ColumnSettings } from './columns'
import type { TableFit } from './fitted'
import type { LongNotes, NoteLine, NotePart } from './longNotes'
import type { Box, PageRoom } from './rooms'

/** Where something is drawn behind the text, from the page's left: a shading or a border. */
export interface Ground {
  left: number
  width: number
}

/**
 * How the end of one page and the start of the next are drawn inside a block; `offset` counts from the page's left.
 * `ground` must not show between the pages; `justified` lines above the cut reach over the whole width.
 */
export type SplitInfo = {
  offset: number
  inset?: number // of the text from its block's own left edge
  ground?: Ground
  justified?: boolean
} & (
  | { kind: 'text' }
  | { kind: 'block'; margins: { above: number; below: number }; rows?: ColumnRows } // between nested blocks
  | { kind: 'row'; colspan: number; headers: string; headHeight: number; table: string }
  | { kind: 'drawn'; line: number } // before a line that the node draws by itself
  // Through a row; the first cell holds the page's end.
  | { kind: 'cells'; cells: readonly CellCut[]; edge?: CutEdge; head?: CutHead; held?: HeldRows }
)

export type RowSplit = Extract<SplitInfo, { kind: 'row' }>

/** Of a table that goes on in the next column: its rows stand there one by one. */
export interface ColumnRows {
  width: number // of the table
  columns: readonly number[] // their widths
  head?: CutHead
  /** Cells merged downwards hold them together. */
  isTogether: boolean
  isRightToLeft: boolean
}

/** The line that closes a cut row on both pages; `border` is as in CSS. */
export interface CutEdge extends Ground {
  border: string
}

/**
 * Rows that merged cells hold together. Where a cell needs more than they do, the browser shares that out among them anew
 * for every page's end inside, so they keep their heights.
 */
export interface HeldRows {
  heights: ReadonlyMap<number, number> // by position, counted from the block
  cut: number // the row in which the page ends
  longer: number // how much that one gains, besides what stands between the pages
}

/** The header rows above the rest of a cut row or table, as a table of their own. */
export interface CutHead {
  html: string
  height: number
}

/** Where one cell of a cut row goes on. */
export interface CellCut {
  cell: number // tells it from the other cells of the table
  pos: number // counted from the block
  /** Between nested blocks; without it the cut lies between lines. */
  margins?: { above: number; below: number }
  /** The cut goes through a table in the cell: the cells of that one go on in its place. */
  inner?: readonly CellCut[]
  at: number // bottom of its text above the cut, from the block's top
  next: number // top of its text below the cut
  lead: number // what that leaves free above the cut
}

/** A place where a block may be cut. Heights count from the block's top. */
export interface Cut {
  index: number // pieces above it: lines or rows
  before: number // bottom of the piece above
  after: number // top of the piece below
  repeat: number // height drawn again on every later page: a table's header rows
  /** Where what follows begins, counted from the block; -1 when it cannot be found. Asked only of a cut that is used. */
  pos: () => number
  split?: SplitInfo // when it differs from its block's
  /**
   * Through a row: on the page that follows, what stands under `end` is so much higher than measured, as the row's highest
   * cell is another one there.
   */
  under?: { end: number; rise: number }
  /** The height of the whole block once it is cut, when that is another. */
  whole?: number
  /** Leaves a line alone, or parts what shall stay together. */
  isPoor?: boolean
  /** The words after it stand in other lines on the next page. */
  partsLine?: boolean
}

/** A footnote and how far below its block's top its reference stands. */
export interface NoteAt {
  id: string
  height: number
  at: number
}

export interface CutInfo {
  height: number
  hang?: number // of pictures beside its end
  cuts: readonly Cut[]
  pieces: number
  minFirst: number
  minNext: number
  minLast: number
  split: SplitInfo
  /** The block is higher than a page: rather break these rules than run over. */
  always?: boolean
  notes?: readonly NoteAt[]
  /** Before the last lines of a text with pictures, which stand beside those or under them. */
  lastLines?: Cut
}

export interface MeasuredNote {
  id: string
  height: number
}

/** One top-level block as it was measured. Lengths are page px, unzoomed. */
export interface FlowItem {
  pos: number
  node: PmNode
  /** The same record as long as nothing changes how its block stands by itself. */
  measured?: object
  height: number
  /** How far pictures beside its text reach below it, if none before them push them down. */
  hang: number
  pictures?: readonly PictureBeside[]
  /** From what stands above it, where it was measured in its place; otherwise that comes from the margins. */
  gap?: number
  /** The beginning of a text block that stands on an earlier page is left out. */
  from?: number
  /** How far the text of such a rest stands in from the page's own, left and right. */
  inset?: readonly [number, number]
  mt: number
  mb: number
  baseLeft: number // its own indents, on the physical sides
  baseRight: number
  /** A tracked block that the chosen display leaves out. */
  hidden?: boolean
  /** The direction of its text: 1 from right to left, -1 from left to right, 0 without text. */
  vote: number
  floating: boolean
  /** How far down on its page a floating block reaches, where it was measured in its place. */
  end?: number
  /** By its pictures, or by itself as a text box; places count from the block. */
  taken?: readonly TakenLines[]
  /** Its column has no place for it beside placed pictures, so it stands under them. */
  isUnder?: boolean
  /** How its tables stand in a column so wide, if they are wider. */
  fitIn?: (width: number) => TableFit | undefined
  notes: readonly MeasuredNote[]
  /** The same in a block that goes on over pages in columns: each stands on the page of its reference. */
  spread?: readonly NoteAt[]
  /** What the ordinary rules allow; null for a block that moves whole. */
  cuts: () => CutInfo | null
  /** Where it may go on in the next column. */
  columnCuts: () => CutInfo | null
  /** For a block higher than a page. */
  cutsOfTall: () => CutInfo | null
}

export interface FlowOptions {
  contentH: number
  textW: number
  rtl: boolean // of the whole document, for columns without text
  lastColumns: ColumnSettings
  marginTop: number
  marginLeft: number
  /** Taken above the first page's text, by a header that is higher than those of the others. */
  firstTop?: number
  /** How far a whole page stands to the side: margins that face each other. */
  shift: (page: number) => number
  endnotes: readonly MeasuredNote[]
  /** Blocks bring such a footnote with the height of its first line. */
  longNotes?: LongNotes
  /** Of any other note, when a page has no room for all of it. */
  noteLines?: (id: string) => readonly NoteLine[]
  pictures?: PlacedPictures
}

/** Pictures at a spot of their own that the text of their page keeps clear of. */
export interface PlacedPictures {
  /** By the block that holds them. They stand on its page. */
  boxes: ReadonlyMap<number, readonly Box[]>
  /** Lays out a page from `start` on; answers how a block stands there. */
  lay: (start: PageStart) => (item: FlowItem) => FlowItem | undefined
  /** What is left of a text block on the next page. */
  rest: (item: FlowItem, from: number) => FlowItem
  /** A block in a column of its own width, or what is left of it there. */
  inColumn: (item: FlowItem, column: ColumnBox, from?: number) => FlowItem
}

export interface PageStart {
  item: FlowItem
  /** Text boxes that stand beside it. */
  boxes?: readonly FlowItem[]
  from?: number // the page begins inside it
  y: number // the height used above it
  gap: number // from there to the block
  margin?: number // of what stands above, which meets that of the block through its text boxes
  column?: ColumnBox
  room: PageRoom
}

/** A page ends just before `pos`. */
export interface FlowBreak {
  pos: number
  fill: number // empty height at the bottom of the page that ends, under its tallest column
  prevMargin: number
  nextMargin: number
  split?: SplitInfo
  /** Placed pictures may stand beside it in the column where its block began. */
  isBeside?: boolean
  blank?: boolean // an empty page follows: the next section starts on an odd or even one
}

/** A column starts level with the one before, whose height is `back`. */
export interface ColumnJump {
  pos: number
  back: number
  prevMargin: number
  nextMargin: number
}

/** Inside a block that goes on in the next column, level with the one before. */
export interface ColumnTurn {
  pos: number
  back: number
  split?: SplitInfo
  /** Placed pictures may stand there. */
  isAround?: boolean
}

/** What follows stands so much higher. */
export interface FlowRise {
  pos: number
  height: number
}

/** A strip too narrow for text, between what floats beside it: that takes it too, and looks so. */
export interface TakenLines {
  pos: number
  size: number
  look: string // as in CSS
}

export interface FlowGap {
  pos: number
  height: number
  prevMargin: number
  nextMargin: number
}

export interface PlacedBlock {
  pos: number
  size: number
  left: number
  /** From the margins of the page before, whose picture it stands beside, into those of its own. */
  lean?: number
  maxWidth: number | null
  /** Where its tables are wider. */
  fit?: TableFit
  isUnder?: boolean
  /** Lines around the pictures of its first column would be others than in the next one. */
  isApart?: boolean
  /** Of a block that goes on in a column of another width, in the column where it ends. */
  height?: number
}

/** The part of a cut block that stands in another column, or on a page with other margins, than its first. */
export interface Lean {
  from: number
  to: number
  left: number
  top?: number
  /** How much wider than in the first one the items of a list stand there. */
  wider?: number
  /** Its lines run around the placed pictures there. */
  isAround?: boolean
}

/** From `pos` on, the lines of a block are so much shorter than others of it, down to a height. */
export interface Narrowing {
  pos: number
  side: 'left' | 'right'
  width: number
  height: number
}

export interface ColumnRule {
  page: number
  x: number // from the left margin
  y1: number // from the top of the page
  y2: number
}

export interface EndPage {
  ids: string[]
  fill: number
}

export interface PageFlow {
  pages: number
  breaks: FlowBreak[]
  endFill: number
  firstMargin: number
  lastMargin: number
  /** The page of every block and of every cut, by position in ascending order. */
  pageByPos: ReadonlyMap<number, number>
  jumps: ColumnJump[]
  gaps: FlowGap[]
  placed: PlacedBlock[]
  taken: TakenLines[]
  leans: Lean[]
  narrowings: Narrowing[]
  turns: ColumnTurn[]
  rises: FlowRise[]
  rules: ColumnRule[]
  /** By the first block of every section in columns. */
  columnsFrom: ReadonlyMap<number, readonly ColumnBox[]>
  pageNotes: ReadonlyMap<number, string[]>
  /** What they take of each page, with their rule. */
  noteHeights: ReadonlyMap<number, number>
  /** How much the last column of a page is shorter than its tallest. */
  uneven: ReadonlyMap<number, number>
  endPages: EndPage[]
  /** What placed pictures leave of each page. */
  rooms: ReadonlyMap<number, PageRoom>
  /** The height of the notes above which they stand, by page. */
  liftedOver: ReadonlyMap<number, number>
  /** How far down a page is taken by the end of a table or list that they would cover at their spots. */
  coveredTo: ReadonlyMap<number, number>
  /** By page and id, for the notes that are cut. */
  noteParts: ReadonlyMap<number, ReadonlyMap<string, NotePart>>
}

export const isList = ({ type }: PmNode): boolean => /List$/.test(type.name)

/** The page of the greatest key at or before a position. */
export function pageFinder(pageByPos: ReadonlyMap<number, number>): (pos: number) => number {
  const positions = [...pageByPos.keys()]
  return pos => {
    let low = 0
    let high = positions.length
    while (low < high) {
      const middle = (low + high) >> 1
      if (positions[middle] <= pos) low = middle + 1
      else high = middle
    }
    return low ? pageByPos.get(positions[low - 1])! : 1
  }
}
