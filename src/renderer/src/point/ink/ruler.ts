// The ruler that lies on the slide, and the straight strokes along its edges.

import type { StagePoint } from './element'

/** At its centre. */
export interface InkRuler extends StagePoint {
  angle: number // whole degrees, clockwise, 0 to 359
}

export type Projection = (point: StagePoint) => StagePoint

export const RULER_LENGTH = 900
export const RULER_THICKNESS = 80
const PULL = 28 // px from an edge
const OVERHANG = 10 // px past its ends

export const turned = (ruler: InkRuler, degrees: number): InkRuler => ({
  ...ruler,
  angle: (ruler.angle + degrees + 360) % 360,
})

/** Takes points to the edge near which the stroke starts; null when it starts away from both. */
export function snapToRuler(ruler: InkRuler | null, start: StagePoint, penWidth: number): Projection | null {
  if (!ruler) return null
  const [cos, sin] = [Math.cos((ruler.angle * Math.PI) / 180), Math.sin((ruler.angle * Math.PI) / 180)]
  const along = ({ x, y }: StagePoint) => (x - ruler.x) * cos + (y - ruler.y) * sin
  const across = (start.y - ruler.y) * cos - (start.x - ruler.x) * sin
  const edge = [-RULER_THICKNESS / 2, RULER_THICKNESS / 2].find(edge => Math.abs(across - edge) < PULL)
  if (edge === undefined || Math.abs(along(start)) > RULER_LENGTH / 2 + OVERHANG) return null
  const off = edge + Math.sign(across - edge || edge) * (penWidth / 2 + 1)
  return point => ({
    x: ruler.x + along(point) * cos - off * sin,
    y: ruler.y + along(point) * sin + off * cos,
  })
}
