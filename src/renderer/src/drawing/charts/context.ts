// What a chart is drawn from beside its data: its settings, and what the renderer of a kind is given.

import type { ChartLook } from '../spec'
import type { ChartData, Unit } from './data'
import type { Box, Point } from './marks'
import type { ChartStyle } from './styles'

/** How a chart looks, wherever its numbers come from. */
export interface ChartSettings {
  type: string
  title: string
  /** Of a combo: how many series are columns, before those that are lines. One when absent. */
  columns?: number
  palette?: string
  /** Colours of its own for the first series, or slices; "" for those that the palette colours. */
  colors?: string[]
  legend?: 'bottom' | 'top' | 'right' | 'none'
  labels?: boolean
  /** The labels of a pie are its numbers and not their shares. */
  labelValues?: boolean
  axisMin?: number
  axisMax?: number
  xTitle?: string
  yTitle?: string
  gridlines?: boolean
  /** Lines run through their points in curves. */
  smooth?: boolean
  /** A line joins the points of a scatter chart. */
  isJoined?: boolean
  /** The series that have a trend line, by their places; all when absent. */
  fitted?: number[]
  trendline?: 'linear' | 'exp' | 'log' | 'power' | 'poly2' | 'movavg'
  errorBars?: 'stderr' | 'percent' | 'stdev'
}

/** With what files say only of the charts of slides. */
export type DrawnSettings = ChartSettings & Pick<ChartLook, 'format' | 'plotGround' | 'isUpward'>

/** Its box is the room that title and legend leave. */
export interface ChartContext extends Box {
  /** Where the plot may begin, so that half of the first label under it has room. */
  leastLeft?: number
  def: DrawnSettings
  style: ChartStyle
  color: (i: number) => string
  /** In which the values are counted. */
  unit?: Unit
  /** Of the values beside their marks, so that they can be told apart. */
  decimals?: number
  /** Whether values stand beside their marks. */
  labels: boolean
}

/** Gives a piece of SVG. The data has a series and a category at least, but for a map. */
export type Renderer = (data: ChartData, context: ChartContext) => string

export const centreOf = ({ left, top, right, bottom }: Box): Point => [(left + right) / 2, (top + bottom) / 2]

export const shorterSide = ({ left, top, right, bottom }: Box): number => Math.min(right - left, bottom - top)
