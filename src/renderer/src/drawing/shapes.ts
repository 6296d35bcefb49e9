// Shapes: lines, boxes, arrows, stars and callouts, each a path inside a box.
import { numberOf, type RenderedDrawing, type ShapeSpec, sideOf, textOf } from './spec'
import { color, poly, regular, star, withEffect } from './svg'
import { textBlock, withHalo } from './text'
import { BRAND, BRAND_DARK } from './theme'

/**
 * A row of the gallery and the outline it stands for. Adding a row to SHAPES is enough for
 * drawShape and defaultShape to know it, as both look it up by id.
 */
export interface DrawingShape {
  id: string
  label: string
  /**
   * More than a heading: drawShape compares it with the name of the rectangles to decide whether
   * words may need a halo, so the two spellings must stay the same.
   */
  group: string
  groupEn?: string // for `data-en`: the same word also means fonts
  open: boolean // a line: no fill, no text
  /**
   * Gets sides that drawShape has already brought within bounds, and works from a corner at 0 0.
   * Room for the outline is added outside, by moving the whole path.
   */
  path: (w: number, h: number) => string
}

const lines = (id: string, label: string, path: DrawingShape['path']): DrawingShape => ({
  id,
  label,
  group: 'خطوط',
  groupEn: 'Lines',
  open: true,
  path,
})

/**
 * Takes the group first, so that the gallery rows below repeat neither it nor the fact that they
 * are closed.
 */
const closed =
  (group: string) =>
  (id: string, label: string, path: DrawingShape['path']): DrawingShape => ({
    id,
    label,
    group,
    open: false,
    path,
  })

const boxes = closed('مستطيلات')
const basic = closed('أساسية')
const arrows = closed('أسهم')
const stars = closed('نجوم')
const callouts = closed('وسائل الشرح')

/** In gallery order. */
export const SHAPES: DrawingShape[] = [
  lines('line', 'خط', (w, h) => `M0 ${h / 2}L${w} ${h / 2}`),
  lines('diagonal', 'خط مائل', (w, h) => `M0 ${h}L${w} 0`),
  lines('arrow-line', 'خط بسهم', (w, h) => {
    // The head reaches 14 back from the tip and 9 to each side. At the least height of 24 the
    // middle is 12, so it spans 3 to 21 and stays inside.
    const y = h / 2
    return `M0 ${y}L${w} ${y}M${w - 14} ${y - 9}L${w} ${y}L${w - 14} ${y + 9}`
  }),
  lines('curve', 'منحنى', (w, h) => `M0 ${h}C${0.3 * w} ${-0.3 * h} ${0.7 * w} ${1.3 * h} ${w} 0`),
  boxes('rect', 'مستطيل', (w, h) => poly([0, 0], [w, 0], [w, h], [0, h])),
  boxes('rounded', 'مستطيل مستدير', (w, h) => {
    // Measured on the shorter side, so corners stay circular in a long box: 160 × 110 gives a
    // radius of 19.8.
    const r = 0.18 * Math.min(w, h)
    const corner = `A${r} ${r} 0 0 1`
    return (
      `M${r} 0L${w - r} 0${corner} ${w} ${r}L${w} ${h - r}${corner} ${w - r} ${h}` +
      `L${r} ${h}${corner} 0 ${h - r}L0 ${r}${corner} ${r} 0Z`
    )
  }),
  boxes('snip', 'مستطيل بزاوية مقصوصة', (w, h) => {
    // The cut takes equal lengths from both sides and so always runs at 45 degrees.
    const c = 0.25 * Math.min(w, h)
    return poly([0, 0], [w - c, 0], [w, c], [w, h], [0, h])
  }),
  basic('ellipse', 'شكل بيضاوي', (w, h) => {
    // Two half arcs are needed, since SVG draws nothing for an arc that ends where it starts.
    const half = `A${w / 2} ${h / 2} 0 1 1`
    return `M0 ${h / 2}${half} ${w} ${h / 2}${half} 0 ${h / 2}Z`
  }),
  basic('triangle', 'مثلث', (w, h) => poly([w / 2, 0], [w, h], [0, h])),
  basic('right-triangle', 'مثلث قائم', (w, h) => poly([0, 0], [w, h], [0, h])),
  basic('diamond', 'معين', (w, h) => poly([w / 2, 0], [w, h / 2], [w / 2, h], [0, h / 2])),
  basic('parallelogram', 'متوازي أضلاع', (w, h) => poly([0.22 * w, 0], [w, 0], [0.78 * w, h], [0, h])),
  basic('trapezoid', 'شبه منحرف', (w, h) => poly([0.2 * w, 0], [0.8 * w, 0], [w, h], [0, h])),
  basic('pentagon', 'خماسي', (w, h) => star(w, h, 5, 0.809)),
  basic('hexagon', 'سداسي', (w, h) =>
    poly([0.25 * w, 0], [0.75 * w, 0], [w, h / 2], [0.75 * w, h], [0.25 * w, h], [0, h / 2]),
  ),
  basic('octagon', 'ثماني', (w, h) => regular(w, h, 8)),
  basic(
    'heart',
    'قلب',
    (w, h) =>
      `M${w / 2} ${h}C${-0.25 * w} ${0.5 * h} ${0.1 * w} ${-0.15 * h} ${w / 2} ${0.25 * h}` +
      `C${0.9 * w} ${-0.15 * h} ${1.25 * w} ${0.5 * h} ${w / 2} ${h}Z`,
  ),
  basic('lightning', 'صاعقة', (w, h) =>
    poly(
      [0.55 * w, 0],
      [0.15 * w, 0.55 * h],
      [0.45 * w, 0.55 * h],
      [0.3 * w, h],
      [0.85 * w, 0.38 * h],
      [0.55 * w, 0.38 * h],
      [0.75 * w, 0],
    ),
  ),
  basic('cloud', 'سحابة', (w, h) => {
    // All four arguments are shares of the box, so the puffs stretch with it.
    const arc = (rx: number, ry: number, x: number, y: number) =>
      `A${rx * w} ${ry * h} 0 0 1 ${x * w} ${y * h}`
    // Runs clockwise from the lower left over the top to the lower right; closing the path draws
    // the flat base.
    return (
      `M${0.25 * w} ${0.85 * h}${arc(0.2, 0.25, 0.2, 0.42)}${arc(0.2, 0.25, 0.5, 0.25)}` +
      `${arc(0.18, 0.2, 0.8, 0.42)}${arc(0.18, 0.22, 0.78, 0.85)}Z`
    )
  }),
  arrows('arrow-right', 'سهم يمين', (w, h) =>
    poly(
      [0, 0.28 * h],
      [0.6 * w, 0.28 * h],
      [0.6 * w, 0],
      [w, h / 2],
      [0.6 * w, h],
      [0.6 * w, 0.72 * h],
      [0, 0.72 * h],
    ),
  ),
  arrows('arrow-left', 'سهم يسار', (w, h) =>
    poly(
      [w, 0.28 * h],
      [0.4 * w, 0.28 * h],
      [0.4 * w, 0],
      [0, h / 2],
      [0.4 * w, h],
      [0.4 * w, 0.72 * h],
      [w, 0.72 * h],
    ),
  ),
  arrows('arrow-up', 'سهم أعلى', (w, h) =>
    poly(
      [0.28 * w, h],
      [0.28 * w, 0.4 * h],
      [0, 0.4 * h],
      [w / 2, 0],
      [w, 0.4 * h],
      [0.72 * w, 0.4 * h],
      [0.72 * w, h],
    ),
  ),
  arrows('arrow-down', 'سهم أسفل', (w, h) =>
    poly(
      [0.28 * w, 0],
      [0.72 * w, 0],
      [0.72 * w, 0.6 * h],
      [w, 0.6 * h],
      [w / 2, h],
      [0, 0.6 * h],
      [0.28 * w, 0.6 * h],
    ),
  ),
  arrows('arrow-both', 'سهم باتجاهين', (w, h) =>
    poly(
      [0, h / 2],
      [0.22 * w, 0],
      [0.22 * w, 0.28 * h],
      [0.78 * w, 0.28 * h],
      [0.78 * w, 0],
      [w, h / 2],
      [0.78 * w, h],
      [0.78 * w, 0.72 * h],
      [0.22 * w, 0.72 * h],
      [0.22 * w, h],
    ),
  ),
  arrows('chevron', 'شيفرون', (w, h) =>
    poly([0, 0], [0.7 * w, 0], [w, h / 2], [0.7 * w, h], [0, h], [0.3 * w, h / 2]),
  ),
  stars('star4', 'نجمة رباعية', (w, h) => star(w, h, 4, 0.38)),
  stars('star5', 'نجمة خماسية', (w, h) => star(w, h, 5, 0.42)),
  stars('star8', 'نجمة ثمانية', (w, h) => star(w, h, 8, 0.62)),
  stars('seal', 'ختم', (w, h) => star(w, h, 16, 0.84)),
  callouts('callout', 'وسيلة شرح مستطيلة', (w, h) =>
    poly(
      [0, 0],
      [w, 0],
      [w, 0.72 * h],
      [0.45 * w, 0.72 * h],
      [0.2 * w, h],
      [0.25 * w, 0.72 * h],
      [0, 0.72 * h],
    ),
  ),
  callouts('callout-oval', 'وسيلة شرح بيضاوية', (w, h) => {
    // The tail starts and ends on the ellipse itself: beside it, the arc would lean out of the box.
    const onOval = (x: number) => `${x * w} ${(0.36 + 0.36 * Math.sqrt(1 - ((x - 0.5) / 0.5) ** 2)) * h}`
    // The large arc goes from the left foot of the tail clockwise over the top to its right foot,
    // then out to the tip at the bottom edge. The oval itself fills the upper 72% of the height;
    // at 0.42 of the width its edge lies at about 0.715 of it.
    return `M${onOval(0.22)}A${w / 2} ${0.36 * h} 0 1 1 ${onOval(0.42)}L${0.12 * w} ${h}Z`
  }),
]

// Lines that climb; the others are level and need a box as high as an arrow head.
const SLOPED = ['diagonal', 'curve']

/**
 * The record for a newly inserted shape. An id that is not in the gallery is kept as it is and
 * gets the measures of a closed shape; drawShape then shows a rectangle.
 */
export function defaultShape(id: string): ShapeSpec {
  const open = SHAPES.find(shape => shape.id === id)?.open ?? false
  // A level line starts at 24, the least height drawShape allows it, so record and picture agree
  // from the start.
  const size = open
    ? { strokeWidth: 3, w: 200, h: SLOPED.includes(id) ? 100 : 24 }
    : { strokeWidth: 1.5, w: 160, h: 110 }
  // Colours are stored as the word theme instead of today's values, which leaves the choice to the
  // moment of drawing.
  return { kind: 'shape', shape: id, fill: 'theme', stroke: 'theme', text: '', textColor: '#ffffff', ...size }
}

/**
 * Brings every number of the record within bounds first, then builds path and words in the box's
 * own coordinates, and at last moves both inward by the room that the outline takes.
 */
export function drawShape(spec: ShapeSpec): RenderedDrawing {
  const shape = SHAPES.find(row => row.id === spec.shape) ?? SHAPES.find(row => row.id === 'rect')!
  const w = sideOf(spec.w, 160, 10)
  // Judged by the shape that was found, not by the id in the record. A level line of height 5
  // becomes 24, a slanted one 10.
  const least = shape.open && !SLOPED.includes(shape.id) ? 24 : 10
  const h = Math.max(least, sideOf(spec.h, 110, 10))
  // Without a usable width there is no outline, and 50 is cut to 20.
  const outline = Math.min(20, Math.max(0, numberOf(spec.strokeWidth)))
  // Half of the stroke lies outside the path. Lines get 2 px more on each side: a stroke of 3
  // gives 3.5, so 200 becomes 207.
  const pad = outline / 2 + (shape.open ? 2 : 0)

  const fill = shape.open ? 'none' : color(spec.fill, BRAND)
  const text = shape.open ? '' : textOf(spec.text)
  // Letters grow with the height between 11 and 28: a height of 110 gives 22, 40 gives 11 and 200
  // gives 28.
  const size = Math.min(28, Math.max(11, h / 5))
  const words = text && textBlock(text, w / 2, h / 2, size, color(spec.textColor, '#ffffff'), 0.8 * w, 600)
  // Outside the rectangles, words can run past a slanted or curved edge, and a halo in the fill
  // colour keeps them readable there. It is used only where the fill is # with three or six
  // characters.
  const isNarrow = shape.group !== 'مستطيلات' && /^#(.{3}|.{6})$/.test(fill)
  const body =
    `<g transform="translate(${pad} ${pad})">` +
    `<path d="${shape.path(w, h)}" fill="${fill}" stroke="${color(spec.stroke, BRAND_DARK)}"` +
    ` stroke-width="${outline}" stroke-linejoin="round" stroke-linecap="round"/>` +
    `${words && isNarrow ? withHalo(words, fill) : words}</g>`
  // The theme's effect may need room of its own, so the final picture can be larger than the size
  // passed here.
  return withEffect(w + 2 * pad, h + 2 * pad, body)
}
