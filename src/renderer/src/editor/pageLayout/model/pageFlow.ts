// Where the pages of a document begin and end, and what must be drawn for that.
import type { PageNumber } from '../../positions'
import type { ColumnBox } from './columns'
import type { NotePart, SplitInfo } from './cut'
import type { TableFit } from './fitted'
import type { PageRoom } from './rooms'

/** A page ends just before `pos`. */
export interface PageEnd {
  kind: 'page'
  pos: number
  fill: number // empty height at the bottom of the page that ends, under its tallest column
  prevMargin: number
  nextMargin: number
  split?: SplitInfo
  /** Placed pictures may stand beside it in the column where its block began. */
  isBeside?: boolean
  /** They stand under its text there, so the page's end comes under them. */
  isUnder?: boolean
  blank?: boolean // an empty page follows: the next section starts on an odd or even one
  /** A document ends there, and these pages of notes with it. */
  endPages?: readonly EndPage[]
}

/** A column starts level with the one before, whose height is `back`. */
export interface ColumnStart {
  kind: 'column'
  pos: number
  back: number
  prevMargin: number
  nextMargin: number
  /** Inside a block that goes on there. */
  split?: SplitInfo
  /** Placed pictures may stand there. */
  isAround?: boolean
}

/** What follows stands so much lower than the text above it ends, or higher than by itself. */
export interface Gap {
  kind: 'gap'
  pos: number
  height: number
  prevMargin: number
  nextMargin: number
}

export interface PlacedBlock {
  kind: 'place'
  pos: number
  size: number
  left: number
  /** As it is shown, from the margins in which it stands into those of its page. */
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
  kind: 'lean'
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
  kind: 'narrowing'
  pos: number
  side: 'left' | 'right'
  width: number
  height: number
}

/**
 * Part of a block that looks so beside placed pictures: it takes a strip too narrow for text, begins lower, or stands as
 * far in on later pages.
 */
export interface TakenLines {
  pos: number
  size: number
  look: string // as in CSS
}

/** What the browser's one long column needs, so that a piece of text comes to stand where its page has it. */
export type Correction =
  PageEnd | ColumnStart | Gap | PlacedBlock | Lean | Narrowing | ({ kind: 'taken' } & TakenLines)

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
  /** What each page says of itself. */
  numbers: readonly PageNumber[]
  /** Those of each kind in the order of the text. */
  corrections: readonly Correction[]
  endFill: number
  firstMargin: number
  lastMargin: number
  /** The page of every block and of every cut, by position in ascending order. */
  pageByPos: ReadonlyMap<number, number>
  rules: ColumnRule[]
  /** By the first block of every section in columns. */
  columnsFrom: ReadonlyMap<number, readonly ColumnBox[]>
  pageNotes: ReadonlyMap<number, readonly string[]>
  /** What they take of each page, with their rule. */
  noteHeights: ReadonlyMap<number, number>
  /** How much the last column of a page is shorter than its tallest. */
  uneven: ReadonlyMap<number, number>
  /** Of the last document. */
  endPages: readonly EndPage[]
  /** Pages whose blocks stand in the margins of the first one, and are moved into their own as they are shown. */
  moved: ReadonlySet<number>
  /** What placed pictures leave of each page. */
  rooms: ReadonlyMap<number, PageRoom>
  /** The height of the notes above which they stand, by page. */
  liftedOver: ReadonlyMap<number, number>
  /** How far down a page is taken by the end of a table or list that they would cover at their spots. */
  coveredTo: ReadonlyMap<number, number>
  /** By page and id, for the notes that are cut. */
  noteParts: ReadonlyMap<number, ReadonlyMap<string, NotePart>>
}

export const ofKind = <Kind extends Correction['kind']>(
  { corrections }: Pick<PageFlow, 'corrections'>,
  kind: Kind,
): Extract<Correction, { kind: Kind }>[] =>
  corrections.filter((one): one is Extract<Correction, { kind: Kind }> => one.kind === kind)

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
