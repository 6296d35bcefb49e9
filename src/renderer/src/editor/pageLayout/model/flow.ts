// What was measured of a document, and what its pages are made from.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { PictureBeside } from './beside'
import type { ColumnBox, ColumnSettings } from './columns'
import type { CutInfo, LongNotes, NoteAt, NoteLine } from './cut'
import type { TableFit } from './fitted'
import type { TakenLines } from './pageFlow'
import type { Box, PageRoom } from './rooms'

export interface MeasuredNote {
  id: string
  height: number
}

/** One top-level block as it was measured. Lengths are page px, unzoomed. */
export interface FlowItem {
  /** Where it stands now: the one record goes along while nothing else about the block is new. */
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
  /** For a table whose first rows fit a page, but not under their headings. */
  cutsUnder?: () => CutInfo | null
}

export interface FlowOptions {
  contentH: number
  textW: number
  rtl: boolean // of the whole document, for columns without text
  lastColumns: ColumnSettings
  marginTop: number
  marginLeft: number
  marginRight: number
  /** Taken above the first page's text, by a header that is higher than those of the others. */
  firstTop?: number
  /** Where the text or a break begins a page, the space above its first block counts, whoever gave it. */
  spaceAtTops?: boolean
  /** How far a page with that number stands to the side: margins that face each other. */
  shift: (number: number) => number
  endnotes: readonly (MeasuredNote & { pos: number })[]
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
  lay: (start: TextStart) => (item: FlowItem) => FlowItem | undefined
  /** What is left of a text block on the next page. */
  rest: (item: FlowItem, from: number) => FlowItem
  /** A block in a column of its own width, or what is left of it there. */
  inColumn: (item: FlowItem, column: ColumnBox, from?: number) => FlowItem
}

/** From where on the text of a page or column is laid out around its pictures, and what stands above. */
export interface TextStart {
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

export const isList = ({ type }: PmNode): boolean => /List$/.test(type.name)

/** Its lines are drawn by itself, each as a paragraph. */
export const isContents = ({ type }: PmNode): boolean => type.name === 'tableOfContents'
