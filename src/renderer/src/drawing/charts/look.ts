// How the file that a chart came with draws it: its record, whole, whoever stored it.

import {
  among,
  type Cleaner,
  flag,
  listOf,
  matching,
  number,
  recordWith,
  yes,
} from '../../../../common/cleaning'
import { type ChartLook, sideOf, textOf } from '../spec'

/** Of a chart that does not say. */
export const USUAL_SIZE = { w: 600, h: 340 }
const LONGEST_SIDE = 2000

const color = matching(/^#[0-9a-f]{6}$/i)
const words: Cleaner<string> = value => textOf(value) || undefined
const side =
  (usual: number, least: number): Cleaner<number> =>
  value =>
    Math.min(LONGEST_SIDE, sideOf(value, usual, least))

export const readChartLook = recordWith<ChartLook>(
  {
    colors: listOf(value => color(value) ?? ''), // each has its place
    labels: among('values', 'percent'),
    format: words,
    xTitle: words,
    yTitle: words,
    axisMin: number,
    axisMax: number,
    gridlines: flag,
    hasLegend: flag,
    legendAt: among('right', 'top'),
    ground: color,
    plotGround: color,
    isUpward: yes,
    isRing: yes,
    isSmooth: yes,
    isJoined: yes,
    lines: listOf(number),
    pointsOnly: listOf(number),
    w: side(USUAL_SIZE.w, 160),
    h: side(USUAL_SIZE.h, 120),
  },
  { colors: [], hasLegend: false, ...USUAL_SIZE },
)
