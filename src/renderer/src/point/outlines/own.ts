// The outlines of the shapes that a deck offers, as SVG paths in a box of w × h.

type Point = [x: number, y: number]

const polygon = (...points: Point[]) => `M${points.map(point => point.join(' ')).join('L')}Z`

function arrow(w: number, h: number): Point[] {
  // The head takes 0.4 of the width but no more than the height, so a long flat arrow keeps a
  // short head. A box of 200 × 100 has its neck at 120.
  const neck = w - Math.min(0.4 * w, h)
  return [
    [0, h / 4],
    [neck, h / 4],
    [neck, 0],
    [w, h / 2],
    [neck, h],
    [neck, 0.75 * h],
    [0, 0.75 * h],
  ]
}

/**
 * Ten points, 36° apart and clockwise from the top. The odd ones are the inner corners, at 0.4 of
 * the way from the centre to the edge.
 */
function starPoint(i: number, w: number, h: number): Point {
  const reach = i % 2 ? 0.4 : 1
  const angle = (i * Math.PI) / 5
  return [(w / 2) * (1 + reach * Math.sin(angle)), (h / 2) * (1 - reach * Math.cos(angle))]
}

// biome-ignore format: one shape, one line
export const OWN: Readonly<Record<string, (w: number, h: number) => string>> = {
  rect: (w, h) => polygon([0, 0], [w, 0], [w, h], [0, h]),
  // The table's type hides the radius, so callers get the usual one: 16 in a box of 200 × 100.
  roundRect: (w, h, r = 0.16 * Math.min(w, h)) => `M${r} 0H${w - r}Q${w} 0 ${w} ${r}V${h - r}Q${w} ${h} ${w - r} ${h}H${r}Q0 ${h} 0 ${h - r}V${r}Q0 0 ${r} 0Z`,
  // Two half turns, because SVG draws no arc that ends where it starts.
  ellipse: (w, h) => `M0 ${h / 2}A${w / 2} ${h / 2} 0 1 0 ${w} ${h / 2}A${w / 2} ${h / 2} 0 1 0 0 ${h / 2}Z`,
  triangle: (w, h) => polygon([w / 2, 0], [w, h], [0, h]),
  diamond: (w, h) => polygon([w / 2, 0], [w, h / 2], [w / 2, h], [0, h / 2]),
  rightArrow: (w, h) => polygon(...arrow(w, h)),
  leftArrow: (w, h) => polygon(...arrow(w, h).map(([x, y]): Point => [w - x, y])),
  hexagon: (w, h) => polygon([w / 4, 0], [0.75 * w, 0], [w, h / 2], [0.75 * w, h], [w / 4, h], [0, h / 2]),
  star: (w, h) => polygon(...Array.from({ length: 10 }, (_, i) => starPoint(i, w, h))),
  callout: (w, h) => polygon([0, 0], [w, 0], [w, 0.75 * h], [0.4 * w, 0.75 * h], [0.2 * w, h], [w / 4, 0.75 * h], [0, 0.75 * h]),
  line: (w, h) => `M0 ${h / 2}H${w}`,
}
