// Where words stand in shapes whose edges cut their box, as in files and other programs.

import type { SlideElement } from '../model'

/** What they leave free of the box at its top, right, bottom and left, as shares of its height and width. */
type Sides = readonly [top: number, right: number, bottom: number, left: number]

const ROUND: Sides = [0.146, 0.146, 0.146, 0.146]
const SLANTING: Sides = [0.25, 0.25, 0.25, 0.25]
const POINTED: Sides = [0.5, 0.25, 0, 0.25]
const LEANING: Sides = [0, 0.2, 0, 0.2]

const ROOMS: Readonly<Record<string, Sides>> = {
  ellipse: ROUND,
  triangle: POINTED,
  diamond: SLANTING,
  hexagon: [0.167, 0.167, 0.167, 0.167],
  star: [0.382, 0.3, 0.236, 0.3],
  rtTriangle: [0.583, 0.417, 0.083, 0.083],
  cloud: [0.076, 0.209, 0.197, 0.069],
  heart: [0.25, 0.167, 0.333, 0.167],
  flowChartConnector: ROUND,
  flowChartDecision: SLANTING,
  flowChartSort: SLANTING,
  flowChartExtract: POINTED,
  flowChartMerge: [0, 0.25, 0.5, 0.25],
  flowChartInputOutput: LEANING,
  flowChartManualOperation: LEANING,
  flowChartPreparation: LEANING,
}

/** In px. Nothing where words have the whole box. */
export function freeSides({ kind, shape = '', w, h, flipH, flipV }: SlideElement): Sides | undefined {
  if (kind !== 'shape' || !Object.hasOwn(ROOMS, shape)) return undefined
  const [top, right, bottom, left] = ROOMS[shape]
  return [
    (flipV ? bottom : top) * h,
    (flipH ? left : right) * w,
    (flipV ? top : bottom) * h,
    (flipH ? right : left) * w,
  ]
}
