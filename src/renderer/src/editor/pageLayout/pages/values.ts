// What pages are made of. All of it are values: nothing here changes once it is made.
import type { ColumnBox } from '../model/columns'
import type { Cut, NoteLine, NotePart } from '../model/cut'
import type { FlowItem, MeasuredNote } from '../model/flow'
import type { EndPage } from '../model/pageFlow'
import type { PageRoom } from '../model/rooms'

export const ROUNDING = 0.05 // px: heights read at another zoom differ by less

/** Where a document goes on: all that stands above has its place. */
export interface Place {
  at: number // index of the block
  cut?: Cut // the beginning of it stands above
  /** Those lines stand beside pictures, so what is left has others. */
  isAround?: boolean
  /** A table, and contents, go on as they were measured where they began, beside what stood there. */
  item?: FlowItem
  /** It stands above and under placed pictures. */
  isApart?: boolean
  /**
   * Whose floats come after it: how far down the page begins with it, and where it begins there. Those above `under` stay
   * above the text.
   */
  floats?: { lead: number; begin: number; under: number }
  /** Measured anew from there on, as its lines are others now: heights count from this place in its text. */
  from?: number
}

/** Why a page or column ends, whatever room is left. */
export type Turn = 'column' | 'page' | 'odd' | 'even'

/** A block, or a part of one, in a column. */
export interface Piece {
  at: number
  item: FlowItem // as it stands there
  start: Place
  to?: Cut // where it goes on in the next column
  y: number // from the column's top
  height: number
  margin: number // that is left under it
  /** It stands above and under placed pictures. */
  isApart?: boolean
}

export interface Column {
  box: ColumnBox
  pieces: readonly Piece[]
  height: number // down to its last text
  reach: number // and to what stands beside that
  margin: number // under it
  notes: readonly MeasuredNote[]
  room?: PageRoom // where the floats of placed pictures stand in it
  end: Place
  turn?: Turn
  /** It ends against the rules. */
  isPoor: boolean
  /** Its text reaches below it. */
  isOver: boolean
}

/** Text of one run on one page: a single column, or several side by side. */
export interface Band {
  top: number
  columns: readonly Column[]
  height: number // of the tallest
}

/** Placed pictures may leave the first column empty. */
export const firstOf = ({ columns }: Band): Piece => columns.find(({ pieces }) => pieces.length)!.pieces[0]

/** Lines of a note that have found no room yet. */
export interface Debt {
  id: string
  lines: readonly NoteLine[]
  next: number
}

/** What stands at the foot of a page. */
export interface Foot {
  ids: readonly string[]
  height: number // with the rule above them
  late: number // of it, for what earlier text owes
  parts: ReadonlyMap<string, NotePart> // of those that are cut
  debts: readonly Debt[] // for later pages
}

/** All that a page depends on, besides the document. */
export interface PageStart {
  place: Place
  page: number
  /** The one that it bears: it counts among those of its own document, where several were joined. */
  number: number
  debts: readonly Debt[]
  isBlankBefore: boolean
}

export interface Page {
  start: PageStart
  gapAtTop: number // above its first block
  bands: readonly Band[]
  /** How many have come to stand above since it was laid: the places in its bands do not count them. */
  blocksBefore: number
  /** The last block that might have stood on it: it depends on none that follow, but for what stays together there. */
  tried: number
  /** Blocks whose placed pictures take room here. */
  holders: readonly number[]
  room?: PageRoom
  lift: number // height of the notes above which its pictures stand
  cover: number // of what is left of a list or table, under which they stand
  foot: Foot
  fill: number // empty height between text and notes; less than 0 where the last line stands in the margin
  margin: number // under its last text
  next?: PageStart
  /** Where a document ends with it: what comes after the text. */
  end?: DocumentEnd
}

/** What is left of long footnotes, then the endnotes. */
export interface DocumentEnd {
  /** The first is the last page of text; none without endnotes. */
  pages: readonly EndPage[]
  notes: ReadonlyMap<number, readonly string[]> // by page, as the other two
  heights: ReadonlyMap<number, number>
  parts: ReadonlyMap<number, ReadonlyMap<string, NotePart>>
}

/** How high a block is from where it goes on down to a height of it. */
export function heightFrom(cut: Cut | undefined, end: number): number {
  if (!cut) return end
  const { after, repeat, under } = cut
  return end - after + repeat - (under && end >= under.end ? under.rise : 0)
}

/** From there to its end. */
export const restOf = ({ height }: FlowItem, cut?: Cut): number => heightFrom(cut, cut?.whole ?? height)
