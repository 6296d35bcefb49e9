// What the renderer of a kind is given beside the data.

import type { ChartDef } from '../model/records'
import type { ChartData } from './data'
import type { Box, Point } from './marks'

/** Its box is the room that title and legend leave. */
export interface ChartContext extends Box {
  def: ChartDef
  color: (i: number) => string
  labels: boolean
}

/** Gives a piece of SVG. The data has a series and a category at least. */
export type Renderer = (data: ChartData, context: ChartContext) => string

export const centreOf = ({ left, top, right, bottom }: Box): Point => [(left + right) / 2, (top + bottom) / 2]

export const shorterSide = ({ left, top, right, bottom }: Box): number => Math.min(right - left, bottom - top)
