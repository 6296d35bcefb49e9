// A stroke from the press to the release, and what it becomes.

import { insidePolygon } from '../../ink/geometry'
import type { NewElement, SlideElement } from '../model'
import { inkEl, type StagePoint } from './element'
import { type InkPen, styleOf } from './pens'
import { distance } from './points'
import { recognize } from './recognize'
import type { Projection } from './ruler'

const LEAST_STEP = 1.5 // stage px

export class Stroke {
  readonly points: StagePoint[]

  /** With a projection it runs straight along the ruler. */
  constructor(
    start: StagePoint,
    readonly projection: Projection | null = null,
  ) {
    this.points = [projection?.(start) ?? start]
  }

  extend(to: StagePoint): void {
    const point = this.projection?.(to) ?? to
    if (distance(point, this.points.at(-1)!) < LEAST_STEP) return
    if (this.projection) this.points[1] = point
    else this.points.push(point)
  }

  asInk(pen: InkPen): NewElement {
    return inkEl(this.points, styleOf(pen))
  }

  /** Null where it stays ink. */
  asShape({ kind, color, width }: InkPen): NewElement | null {
    const shape = kind === 'highlighter' || this.projection ? null : recognize(this.points)
    return shape && { kind: 'shape', ...shape, fill: 'none', line: color, lineW: width }
  }

  /** As a lasso: the elements whose middle it goes round. */
  encircled(els: readonly SlideElement[]): SlideElement[] {
    const polygon = this.points.flatMap(({ x, y }) => [x, y])
    return els.filter(({ x, y, w, h, hide }) => !hide && insidePolygon(x + w / 2, y + h / 2, polygon))
  }
}
