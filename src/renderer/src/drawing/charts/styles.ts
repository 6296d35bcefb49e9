// The two styles of charts: small ones among the cells of a sheet, and those of a page or slide, which are read from afar.
// All that differs between them stands here. Their font and inks are those of the drawing theme.

import { fitText } from '../text'
import { type Box, fitted } from './marks'

/** What a category's bars take of its band, and how wide one may be, in pixels. */
interface BarRoom {
  share: number
  widest: number
}

/** Lengths are pixels. */
export interface ChartStyle {
  title: { size: number; line: number; isWrapped: boolean }
  legend: {
    size: number
    mark: number
    corner: number
    /** From the mark to its name. */
    name: number
    /** Between two entries, at the least and where there is room. */
    gap: readonly [least: number, usual: number]
    /** Names get more rows, or go below, before they are cut. */
    areWhole: boolean
    /** At the right it stands in the middle of the height. */
    isCentred: boolean
  }
  /** Around all but the title. */
  frame: Box
  /** Around a plot with axes, beside that. */
  plot: Box
  /** Where such a plot begins at the least. */
  leastLeft?: number
  names: {
    /** Of those beside bars. */
    size: number
    /** What a level one needs under a plot of some width. */
    room: (width: number) => number
    cut: (name: string, size: number, room: number) => string
  }
  /** Values beside their marks. */
  labels: {
    size: number
    /** Also where they are larger than their mark. */
    areAll: boolean
  }
  bars: {
    upright: BarRoom
    lying: BarRoom
    piled: BarRoom
    /** The last one of a pile has round corners. */
    arePilesRound: boolean
  }
  /** The radius of the dots on all lines. Otherwise the kind says it, and a long line has none. */
  dot?: number
  /** Points that spread over less than this share of their largest value have an axis without zero. */
  farthest: number
  /** Without a legend, slices have their names beside them. */
  areSlicesNamed: boolean
}

const PART = { share: 0.72, widest: Number.POSITIVE_INFINITY }

export const SHEET_STYLE: ChartStyle = {
  title: { size: 15, line: 14, isWrapped: false },
  legend: { size: 11, mark: 10, corner: 2, name: 15, gap: [15, 15], areWhole: false, isCentred: false },
  frame: { left: 10, right: 10, top: 4, bottom: 6 },
  plot: { left: 0, right: 0, top: 0, bottom: 0 },
  names: { size: 11, room: () => 54, cut: (name, _size, room) => fitted(name, room) },
  labels: { size: 10, areAll: false },
  bars: { upright: PART, lying: PART, piled: PART, arePilesRound: false },
  farthest: 1 / 2,
  areSlicesNamed: false,
}

export const PAGE_STYLE: ChartStyle = {
  title: { size: 16, line: 20, isWrapped: true },
  legend: { size: 12, mark: 12, corner: 3, name: 18, gap: [6, 16], areWhole: true, isCentred: true },
  frame: { left: 0, right: 0, top: 0, bottom: 0 },
  plot: { left: 4, right: 16, top: 4, bottom: 8 },
  leastLeft: 46,
  names: { size: 12, room: width => width / 12, cut: fitText },
  labels: { size: 11, areAll: true },
  bars: {
    upright: { share: 0.72, widest: 44 },
    lying: { share: 0.85, widest: 26 },
    piled: { share: 0.72, widest: 56 },
    arePilesRound: true,
  },
  dot: 4,
  farthest: 1 / 6,
  areSlicesNamed: true,
}
