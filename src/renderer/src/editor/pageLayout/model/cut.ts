// Where a block may be cut, and how the end of a page or column is drawn there.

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
  /** The outer lines of a table stand half outside of its rows: `outer` tells how far, to the side and up. */
  | {
      kind: 'row'
      colspan: number
      headers: string
      headHeight: number
      table: string
      outer: readonly [x: number, y: number]
    }
  // Before a line that the node draws by itself; `left` is how far that and those after it stand to the side.
  | { kind: 'drawn'; line: number; left?: number }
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

/** The line above the notes of a page, with its space. */
export const NOTE_RULE = 14

export interface NoteLine {
  top: number // from the note's top
  offset: number // letters of the note before this line
}

/** Notes higher than a page, by id: their lines, and one more for where each ends. */
export type LongNotes = ReadonlyMap<string, readonly NoteLine[]>

/** What one page shows of a note: from a line up to, and without, another. */
export interface NotePart {
  from: NoteLine
  to: NoteLine
}
