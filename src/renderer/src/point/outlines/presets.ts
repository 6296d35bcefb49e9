// The outlines of the other ready-made shapes of presentation files, as SVG paths in a box of w × h.

type Point = [x: number, y: number]
/** An adjustment as a share, such as 0.25. */
type Share = (name: string, usual: number) => number
/**
 * Callers pass these three arguments. Further parameters in the tables below are local values,
 * worked out as defaults from the ones before them.
 */
type Outline = (w: number, h: number, share: Share) => string

const polygon = (...points: Point[]) => `M${points.map(point => point.join(' ')).join('L')}Z`
/**
 * Swaps the axes, so a shape drawn in a box of h × w fits one of w × h and what pointed right
 * points down.
 */
const turned = (points: Point[]): Point[] => points.map(([x, y]) => [y, x])
const mirrored = (points: Point[], w: number): Point[] => points.map(([x, y]) => [w - x, y])

/**
 * Starts at the left and makes two relative half turns, since one arc cannot come back to its own
 * start.
 */
const ellipse = (x: number, y: number, rx: number, ry: number) =>
  `M${x - rx} ${y}a${rx} ${ry} 0 1 0 ${2 * rx} 0a${rx} ${ry} 0 1 0 ${-2 * rx} 0Z`

/**
 * Without `inner` a plain polygon, with it a star that has an inner corner after each outer one.
 */
const regular = (corners: number, inner = 0): Outline => {
  const count = inner ? 2 * corners : corners
  return (w, h, share) => {
    // The adjustment is a share of the whole box and the reach one of its half, hence the
    // doubling: 0.375 puts the inner corners at 0.75 of the way out.
    const reach = inner ? share('adj', inner) * 2 : 1
    const at = (i: number): Point => {
      // Counted clockwise from the top, so point 0 is at (w / 2, 0).
      const angle = (2 * Math.PI * i) / count
      const r = i % 2 && inner ? reach : 1
      return [(w / 2) * (1 + r * Math.sin(angle)), (h / 2) * (1 - r * Math.cos(angle))]
    }
    return polygon(...Array.from({ length: count }, (_, i) => at(i)))
  }
}

/** To the right, in a box whose shorter side is `ss`. */
function arrow(w: number, h: number, ss: number, share: Share): Point[] {
  // The head is measured by the shorter side and capped at the width, so the neck never falls left
  // of the box. With the usual shares, 200 × 100 has its neck at 150.
  const neck = w - Math.min(w, ss * share('adj2', 0.5))
  // What is left above the shaft: a share of 0.5 leaves a quarter of the height above it and a
  // quarter below.
  const top = (h * (1 - share('adj1', 0.5))) / 2
  return [
    [0, top],
    [neck, top],
    [neck, 0],
    [w, h / 2],
    [neck, h],
    [neck, h - top],
    [0, h - top],
  ]
}

function doubleArrow(w: number, h: number, ss: number, share: Share): Point[] {
  // Half the width at most, or the two heads would run into each other.
  const head = Math.min(w / 2, ss * share('adj2', 0.5))
  const top = (h * (1 - share('adj1', 0.5))) / 2
  const right: Point[] = [
    [w - head, top],
    [w - head, 0],
    [w, h / 2],
    [w - head, h],
    [w - head, h - top],
  ]
  // The right head runs from top to bottom. Its mirror image has to run back up, or the outline
  // would cross itself.
  return [...right, ...mirrored(right, w).reverse()]
}

/** Rounded, with a pointer at the side that its tip lies nearest to. */
const speechBubble: Outline = (w, h, share) => {
  // The tip's distance from the centre, as shares of the box. The usual one lies below the box: at
  // about (58, 112.5) for 200 × 100.
  const [dx, dy] = [share('adj1', -0.20833), share('adj2', 0.625)]
  const r = Math.min(w, h) * share('adj3', 0.16667)
  const tip = `L${w * (0.5 + dx)} ${h * (0.5 + dy)}`
  // Shares are compared, not px, so the box's proportions do not matter. A tie goes to the left or
  // right side.
  const isUpright = Math.abs(dy) > Math.abs(dx)
  // The pointer's foot stands in the half of the side that the tip leans to. The usual tip leans
  // left, so the foot runs from 2/12 to 5/12 of the width.
  const [near, far] = (isUpright ? dx : dy) > 0 ? [7 / 12, 10 / 12] : [2 / 12, 5 / 12]
  // `tip` brings its own L. A side without the pointer adds nothing and stays one straight line.
  const pointer = (isThere: boolean, from: string, to: string) => (isThere ? `L${from}${tip}L${to}` : '')
  // With a radius of 0 SVG draws a straight line instead, which gives the bubble with square
  // corners.
  const corner = (x: number, y: number) => `A${r} ${r} 0 0 1 ${x} ${y}`
  // The sides follow clockwise: top, right, bottom, left. The last two run backwards and so name
  // `far` before `near`. The four conditions exclude each other, so there is exactly one pointer.
  return [
    `M${r} 0${pointer(isUpright && dy < 0, `${near * w} 0`, `${far * w} 0`)}L${w - r} 0${corner(w, r)}`,
    `${pointer(!isUpright && dx > 0, `${w} ${near * h}`, `${w} ${far * h}`)}L${w} ${h - r}${corner(w - r, h)}`,
    `${pointer(isUpright && dy >= 0, `${far * w} ${h}`, `${near * w} ${h}`)}L${r} ${h}${corner(0, h - r)}`,
    `${pointer(!isUpright && dx <= 0, `0 ${far * h}`, `0 ${near * h}`)}L0 ${r}${corner(r, 0)}Z`,
  ].join('')
}

/** Corners from the top left on, clockwise: cut, rounded or neither. */
function cornered(w: number, h: number, cuts: number[], round: boolean): string {
  // All four are measured by the shorter side, so a cut is equally long on both edges that it
  // meets.
  const [a, b, c, d] = cuts.map(cut => cut * Math.min(w, h))
  // A corner with no cut becomes a line to the point where the path already is.
  const turn = (r: number, x: number, y: number) => (round && r ? `A${r} ${r} 0 0 1 ${x} ${y}` : `L${x} ${y}`)
  return `M${a} 0L${w - b} 0${turn(b, w, b)}L${w} ${h - c}${turn(c, w - c, h)}L${d} ${h}${turn(d, 0, h - d)}L0 ${a}${turn(a, a, 0)}Z`
}

/**
 * `deep` is the full height of the rim's ellipse. The first path is the closed body, the second
 * the front half of the rim, which is a line on the figure.
 */
function can(w: number, h: number, deep: number): string {
  const [rx, ry] = [w / 2, deep / 2]
  return `M0 ${ry}a${rx} ${ry} 0 0 1 ${w} 0V${h - ry}a${rx} ${ry} 0 0 1 ${-w} 0ZM${w} ${ry}a${rx} ${ry} 0 0 1 ${-w} 0`
}

/** Its point at `tip`, its arms at the other side. */
const brace =
  (isLeft: boolean): Outline =>
  (w, h, share) => {
    // `x` is the middle of the width, where the upright parts run.
    const [tip, arms, x] = [isLeft ? 0 : w, isLeft ? w : 0, w / 2]
    // Four bends share the height, so each gets a quarter at most. Otherwise the upright parts
    // would run backwards in a low, wide box, even with the tip in the middle.
    const r = Math.min(h / 4, Math.min(w, h) * share('adj1', 0.08333))
    const y = h * share('adj2', 0.5)
    return `M${arms} 0Q${x} 0 ${x} ${r}V${y - r}Q${x} ${y} ${tip} ${y}Q${x} ${y} ${x} ${y + r}V${h - r}Q${x} ${h} ${arms} ${h}`
  }

/** Between two angles, which a file counts clockwise from the right. */
function arc(w: number, h: number, from: number, to: number): string {
  // As y grows downwards, growing angles turn clockwise: 0 is at the right, 90 at the bottom and
  // 270 at the top.
  const at = (degrees: number) => {
    const angle = (degrees * Math.PI) / 180
    return `${(w / 2) * (1 + Math.cos(angle))} ${(h / 2) * (1 + Math.sin(angle))}`
  }
  // The flag picks the longer way round when the turn is over 180°. Adding 360 first keeps a turn
  // past 0 positive: from 270 to 0 is 90, the shorter way.
  return `M${at(from)}A${w / 2} ${h / 2} 0 ${(to - from + 360) % 360 > 180 ? 1 : 0} 1 ${at(to)}`
}

/**
 * The usual angles in the tables are in the same unit as the guides, not in degrees: 162 becomes
 * 270 and 27 becomes 45.
 */
const degrees = (share: number) => (share * 100_000) / 60_000
/**
 * `x` and `y` are the width and height of the piece missing at each corner.
 */
const cross = (w: number, h: number, x: number, y: number) =>
  polygon(
    [x, 0],
    [w - x, 0],
    [w - x, y],
    [w, y],
    [w, h - y],
    [w - x, h - y],
    [w - x, h],
    [x, h],
    [x, h - y],
    [0, h - y],
    [0, y],
    [x, y],
  )
const box = (w: number, h: number) => polygon([0, 0], [w, 0], [w, h], [0, h])
/** Cut out of a button. */
const sign = (w: number, h: number, points: Point[]) => {
  // Points from 0 to 1 are laid in a centred square of half the shorter side, so the sign is not
  // stretched. In 200 × 100, [0, 0] lands at (75, 25).
  const size = Math.min(w, h) * 0.5
  return (
    box(w, h) +
    polygon(...points.map(([x, y]): Point => [w / 2 + (x - 0.5) * size, h / 2 + (y - 0.5) * size]))
  )
}

// biome-ignore format: one shape, one line
const OUTLINES: Record<string, Outline> = {
  // The notch at the left is as deep as the point at the right: 50 each in a box of 200 × 100.
  chevron: (w, h, share, x = Math.min(w, h) * share('adj', 0.5)) => polygon([0, 0], [w - x, 0], [w, h / 2], [w - x, h], [0, h], [x, h / 2]),
  homePlate: (w, h, share, x = Math.min(w, h) * share('adj', 0.5)) => polygon([0, 0], [w - x, 0], [w, h / 2], [w - x, h], [0, h]),
  // Drawn to the right in a box of h × w, then turned into this one.
  downArrow: (w, h, share) => polygon(...turned(arrow(h, w, Math.min(w, h), share))),
  // Mirrored before the turn, while the arrow's length still runs along x. That length is `h`.
  upArrow: (w, h, share) => polygon(...turned(mirrored(arrow(h, w, Math.min(w, h), share), h))),
  leftRightArrow: (w, h, share) => polygon(...doubleArrow(w, h, Math.min(w, h), share)),
  upDownArrow: (w, h, share) => polygon(...turned(doubleArrow(h, w, Math.min(w, h), share))),
  // One more corner before the path closes, half a head's length into the tail: (25, 50) in a box
  // of 200 × 100.
  notchedRightArrow: (w, h, share) => polygon(...arrow(w, h, Math.min(w, h), share), [(Math.min(w, h) * share('adj2', 0.5)) / 2, h / 2]),
  // `half` is half the head's width, and the shaft is centred under the tip. In 200 × 100 the head
  // spans 150 to 200, the shaft 162.5 to 187.5 and the foot is 25 high.
  bentUpArrow: (w, h, share, s = Math.min(w, h), t = s * share('adj1', 0.25), half = s * share('adj2', 0.25), head = s * share('adj3', 0.25)) =>
    polygon([0, h - t], [w - half - t / 2, h - t], [w - half - t / 2, head], [w - 2 * half, head], [w - half, 0], [w, head], [w - half + t / 2, head], [w - half + t / 2, h], [0, h]),
  // The stem rises at the left, `t` wide. Its outer corner is rounded, its inner one square.
  bentArrow: (w, h, share, s = Math.min(w, h), t = s * share('adj1', 0.25), half = s * share('adj2', 0.25), head = s * share('adj3', 0.25)) =>
    `M0 ${h}V${half + t}A${t} ${t} 0 0 1 ${t} ${half - t / 2}H${w - head}V0L${w} ${half}L${w - head} ${2 * half}V${half + t / 2}H${t}V${h}Z`,
  parallelogram: (w, h, share, x = Math.min(w, h) * share('adj', 0.25)) => polygon([x, 0], [w, 0], [w - x, h], [0, h]),
  trapezoid: (w, h, share, x = Math.min(w, h) * share('adj', 0.25)) => polygon([x, 0], [w - x, 0], [w, h], [0, h]),
  rtTriangle: (w, h) => polygon([0, 0], [w, h], [0, h]),
  pentagon: regular(5), heptagon: regular(7), decagon: regular(10), dodecagon: regular(12),
  // In a square the usual share makes all eight sides equal: 1 - 2 × 0.29289 and 0.29289 × √2 are
  // both about 0.414.
  octagon: (w, h, share) => cornered(w, h, Array(4).fill(share('adj', 0.29289)), false),
  star4: regular(4, 0.125), star6: regular(6, 0.28868), star7: regular(7, 0.34601), star8: regular(8, 0.375), star10: regular(10, 0.42533),
  star12: regular(12, 0.375), star16: regular(16, 0.375), star24: regular(24, 0.375), star32: regular(32, 0.375), sun: regular(8, 0.25),
  irregularSeal1: regular(9, 0.3), irregularSeal2: regular(11, 0.3),
  plus: (w, h, share, x = Math.min(w, h) * share('adj', 0.25)) => cross(w, h, x, x),
  // Here the adjustment is the thickness of the bars, so the missing corners are worked out from
  // it. In 200 × 100 they are 88.24 wide and 38.24 high.
  mathPlus: (w, h, share, t = Math.min(w, h) * share('adj1', 0.2352)) => cross(w, h, (w - t) / 2, (h - t) / 2),
  // The thickness is a share of the height, even where the width is shorter.
  mathMinus: (w, h, share, t = h * share('adj1', 0.2352)) => polygon([0.13 * w, (h - t) / 2], [0.87 * w, (h - t) / 2], [0.87 * w, (h + t) / 2], [0.13 * w, (h + t) / 2]),
  mathEqual: (w, h) => [0.3, 0.55].map(y => polygon([0.13 * w, y * h], [0.87 * w, y * h], [0.87 * w, (y + 0.15) * h], [0.13 * w, (y + 0.15) * h])).join(''),
  // Twelve corners in a box of 1 × 1, stretched to w × h at the end, so the bars grow uneven in a
  // box that is not square.
  mathMultiply: (w, h, share, t = 0.35 * share('adj1', 0.2352)) =>
    polygon(...[[0.2 + t, 0.2], [0.5, 0.5 - t], [0.8 - t, 0.2], [0.8, 0.2 + t], [0.5 + t, 0.5], [0.8, 0.8 - t], [0.8 - t, 0.8], [0.5, 0.5 + t], [0.2 + t, 0.8], [0.2, 0.8 - t], [0.5 - t, 0.5], [0.2, 0.2 + t]].map(([x, y]): Point => [x * w, y * h])),
  can: (w, h, share) => can(w, h, Math.min(w, h) * share('adj', 0.25)),
  // The silhouette first, then the inner edges as open lines: the top and right of the front, and
  // the one from their corner to the back.
  cube: (w, h, share, d = Math.min(w, h) * share('adj', 0.25)) => `${polygon([0, d], [d, 0], [w, 0], [w, h - d], [w - d, h], [0, h])}M0 ${d}H${w - d}V${h}M${w - d} ${d}L${w} 0`,
  // Both rings turn the same way, so the hole depends on the even-odd rule that HOLLOW gives this
  // name. Taking `d` from both radii gives 75 and 25 in a box of 200 × 100.
  donut: (w, h, share, d = Math.min(w, h) * share('adj', 0.25)) => ellipse(w / 2, h / 2, w / 2, h / 2) + ellipse(w / 2, h / 2, w / 2 - d, h / 2 - d),
  frame: (w, h, share, d = Math.min(w, h) * share('adj1', 0.125)) => box(w, h) + polygon([d, d], [w - d, d], [w - d, h - d], [d, h - d]),
  // `adj2` is the width of the upright part, `adj1` the height of the foot.
  corner: (w, h, share, s = Math.min(w, h)) => polygon([0, 0], [s * share('adj2', 0.5), 0], [s * share('adj2', 0.5), h - s * share('adj1', 0.5)], [w, h - s * share('adj1', 0.5)], [w, h], [0, h]),
  // The open lines at the end are the fold. Its inner corner lies 0.8 of the cut away from both
  // edges.
  foldedCorner: (w, h, share, d = Math.min(w, h) * share('adj', 0.16667)) => `${polygon([0, 0], [w, 0], [w, h - d], [w - d, h], [0, h])}M${w - d} ${h}L${w - 0.8 * d} ${h - 0.8 * d}L${w} ${h - d}`,
  round1Rect: (w, h, share) => cornered(w, h, [0, share('adj', 0.16667), 0, 0], true),
  round2SameRect: (w, h, share, top = share('adj1', 0.16667), low = share('adj2', 0)) => cornered(w, h, [top, top, low, low], true),
  round2DiagRect: (w, h, share, one = share('adj1', 0.16667), two = share('adj2', 0)) => cornered(w, h, [one, two, one, two], true),
  snip1Rect: (w, h, share) => cornered(w, h, [0, share('adj', 0.16667), 0, 0], false),
  snip2SameRect: (w, h, share, top = share('adj1', 0.16667), low = share('adj2', 0)) => cornered(w, h, [top, top, low, low], false),
  // The usual cuts are the other way round than in `round2DiagRect`: top right and bottom left,
  // not top left and bottom right.
  snip2DiagRect: (w, h, share, one = share('adj1', 0), two = share('adj2', 0.16667)) => cornered(w, h, [one, two, one, two], false),
  // Some control points lie outside the box, but the curves themselves stay within it.
  heart: (w, h) => `M${w / 2} ${h / 4}C${0.7083 * w} ${-h / 3} ${1.5104 * w} ${h / 4} ${w / 2} ${h}C${-0.5104 * w} ${h / 4} ${0.2917 * w} ${-h / 3} ${w / 2} ${h / 4}Z`,
  cloud: (w, h) => `M${0.25 * w} ${0.9 * h}A${0.2 * w} ${0.26 * h} 0 0 1 ${0.14 * w} ${0.42 * h}A${0.2 * w} ${0.24 * h} 0 0 1 ${0.45 * w} ${0.16 * h}A${0.2 * w} ${0.22 * h} 0 0 1 ${0.84 * w} ${0.32 * h}A${0.2 * w} ${0.26 * h} 0 0 1 ${0.8 * w} ${0.82 * h}A${0.3 * w} ${0.24 * h} 0 0 1 ${0.25 * w} ${0.9 * h}Z`,
  lightningBolt: (w, h) => polygon(...[[0.39, 0], [0.6, 0.28], [0.52, 0.32], [0.77, 0.55], [0.69, 0.6], [1, 1], [0.46, 0.69], [0.56, 0.64], [0.24, 0.45], [0.35, 0.39], [0, 0.18]].map(([x, y]): Point => [x * w, y * h])),
  // Three quarters of an ellipse. The top right quarter is the square corner of the box, which
  // makes the point.
  teardrop: (w, h) => `M0 ${h / 2}A${w / 2} ${h / 2} 0 0 1 ${w / 2} 0H${w}V${h / 2}A${w / 2} ${h / 2} 0 0 1 0 ${h / 2}Z`,
  pie: (w, h, share) => `${arc(w, h, degrees(share('adj1', 0)), degrees(share('adj2', 162)))}L${w / 2} ${h / 2}Z`,
  chord: (w, h, share) => `${arc(w, h, degrees(share('adj1', 27)), degrees(share('adj2', 162)))}Z`,
  // The control points lie 2.5 × `d` above and below each edge's own line. The lower edge runs
  // from right to left with its bends swapped, so both waves stay parallel.
  wave: (w, h, share, d = h * share('adj1', 0.125)) => `M0 ${d}C${w / 3} ${-1.5 * d} ${(2 * w) / 3} ${3.5 * d} ${w} ${d}V${h - d}C${(2 * w) / 3} ${h + 1.5 * d} ${w / 3} ${h - 3.5 * d} 0 ${h - d}Z`,
  wedgeEllipseCallout: (w, h, share, x = w * (0.5 + share('adj1', -0.20833)), y = h * (0.5 + share('adj2', 0.625))) => {
    // Dividing by the box's sides gives the angle as the arc counts it, on an ellipse stretched
    // from a circle.
    const angle = Math.atan2((y - h / 2) / h, (x - w / 2) / w)
    const at = (turn: number) => `${(w / 2) * (1 + Math.cos(angle + turn))} ${(h / 2) * (1 + Math.sin(angle + turn))}`
    // The pointer's foot opens 0.19 radians to either side of the tip's direction. The arc goes
    // the long way round between the two, hence the large-arc flag.
    return `M${at(0.19)}A${w / 2} ${h / 2} 0 1 1 ${at(-0.19)}L${x} ${y}Z`
  },
  wedgeRoundRectCallout: speechBubble, wedgeRectCallout: (w, h, share) => speechBubble(w, h, (name, usual) => (name === 'adj3' ? 0 : share(name, usual))),
  flowChartProcess: box, flowChartAlternateProcess: (w, h) => cornered(w, h, Array(4).fill(0.16667), true), flowChartTerminator: (w, h) => cornered(w, h, Array(4).fill(0.5), true),
  flowChartDecision: regular(4), flowChartSort: regular(4), flowChartConnector: (w, h) => ellipse(w / 2, h / 2, w / 2, h / 2),
  flowChartInputOutput: (w, h) => polygon([w / 5, 0], [w, 0], [0.8 * w, h], [0, h]),
  // The two upright lines are open paths and so split no area off.
  flowChartPredefinedProcess: (w, h) => `${box(w, h)}M${w / 8} 0V${h}M${0.875 * w} 0V${h}`,
  flowChartDocument: (w, h) => `M0 0H${w}V${0.8 * h}C${w / 2} ${0.8 * h} ${w / 2} ${1.1 * h} 0 ${0.93 * h}Z`,
  flowChartPreparation: (w, h) => polygon([w / 5, 0], [0.8 * w, 0], [w, h / 2], [0.8 * w, h], [w / 5, h], [0, h / 2]),
  flowChartManualInput: (w, h) => polygon([0, h / 5], [w, 0], [w, h], [0, h]),
  flowChartManualOperation: (w, h) => polygon([0, 0], [w, 0], [0.8 * w, h], [w / 5, h]),
  flowChartMerge: (w, h) => polygon([0, 0], [w, 0], [w / 2, h]), flowChartExtract: (w, h) => polygon([w / 2, 0], [w, h], [0, h]),
  flowChartOffpageConnector: (w, h) => polygon([0, 0], [w, 0], [w, 0.8 * h], [w / 2, h], [0, 0.8 * h]),
  flowChartMagneticDisk: (w, h) => can(w, h, h / 3), flowChartDelay: (w, h) => `M0 0H${w / 2}A${w / 2} ${h / 2} 0 0 1 ${w / 2} ${h}H0Z`,
  actionButtonBlank: box, actionButtonForwardNext: (w, h) => sign(w, h, [[0, 0], [1, 0.5], [0, 1]]), actionButtonBackPrevious: (w, h) => sign(w, h, [[1, 0], [0, 0.5], [1, 1]]),
  // The corner where triangle and bar touch is passed twice, so that both signs are one outline.
  actionButtonEnd: (w, h) => sign(w, h, [[0, 0], [0.8, 0.5], [0.8, 0], [1, 0], [1, 1], [0.8, 1], [0.8, 0.5], [0, 1]]), actionButtonBeginning: (w, h) => sign(w, h, [[1, 0], [0.2, 0.5], [0.2, 0], [0, 0], [0, 1], [0.2, 1], [0.2, 0.5], [1, 1]]),
  actionButtonHome: (w, h) => sign(w, h, [[0.5, 0], [1, 0.5], [0.85, 0.5], [0.85, 1], [0.15, 1], [0.15, 0.5], [0, 0.5]]),
}

/**
 * Left open, unlike `polygon`.
 */
const line = (...points: Point[]) => `M${points.map(point => point.join(' ')).join('L')}`

/** From corner to corner in waves, each point the middle of its stretch. */
function curved(...points: Point[]): string {
  // As the first point is sliced off, `points[i]` is the one before (x, y).
  const steps = points.slice(1).map(([x, y], i) => {
    const [fromX, fromY] = points[i]
    // Even stretches leave level and arrive upright, odd ones the other way round, so neighbours
    // meet without a kink.
    const bends =
      i % 2 ? [fromX, (fromY + y) / 2, (fromX + x) / 2, y] : [(fromX + x) / 2, fromY, x, (fromY + y) / 2]
    return `C${[...bends, x, y].join(' ')}`
  })
  return `M${points[0].join(' ')}${steps.join('')}`
}

/** Lines, which are never filled. */
// biome-ignore format: one shape, one line
const OPEN: Record<string, Outline> = {
  arc: (w, h, share) => arc(w, h, degrees(share('adj1', 162)), degrees(share('adj2', 0))),
  line: (w, h) => line([0, 0], [w, h]), straightConnector1: (w, h) => line([0, 0], [w, h]),
  bentConnector2: (w, h) => line([0, 0], [w, 0], [w, h]),
  bentConnector3: (w, h, share, x = w * share('adj1', 0.5)) => line([0, 0], [x, 0], [x, h], [w, h]),
  bentConnector4: (w, h, share, x = w * share('adj1', 0.5), y = h * share('adj2', 0.5)) => line([0, 0], [x, 0], [x, y], [w, y], [w, h]),
  // `x` and `z` place the two upright stretches, `y` the level one between them. Shares below 0 or
  // above 1 lead the line out of the box.
  bentConnector5: (w, h, share, x = w * share('adj1', 0.5), y = h * share('adj2', 0.5), z = w * share('adj3', 0.5)) => line([0, 0], [x, 0], [x, y], [z, y], [z, h], [w, h]),
  curvedConnector2: (w, h) => curved([0, 0], [w, h]),
  curvedConnector3: (w, h, share, x = w * share('adj1', 0.5)) => curved([0, 0], [x, h / 2], [w, h]),
  curvedConnector4: (w, h, share, x = w * share('adj1', 0.5), y = h * share('adj2', 0.5)) => curved([0, 0], [x, y / 2], [(x + w) / 2, y], [w, h]),
  // The points between are the middles of the stretches of `bentConnector5`, where the curve turns
  // from upright to level and back.
  curvedConnector5: (w, h, share, x = w * share('adj1', 0.5), y = h * share('adj2', 0.5), z = w * share('adj3', 0.5)) => curved([0, 0], [x, y / 2], [(x + z) / 2, y], [z, (y + h) / 2], [w, h]),
  leftBrace: brace(true), rightBrace: brace(false),
  // The bends are as wide as the box but `r` high, so the back lies on the left edge and the ends
  // on the right one.
  leftBracket: (w, h, share, r = Math.min(w, h) * share('adj', 0.08333)) => `M${w} 0A${w} ${r} 0 0 0 0 ${r}V${h - r}A${w} ${r} 0 0 0 ${w} ${h}`,
  rightBracket: (w, h, share, r = Math.min(w, h) * share('adj', 0.08333)) => `M0 0A${w} ${r} 0 0 1 ${w} ${r}V${h - r}A${w} ${r} 0 0 1 0 ${h}`,
}

/** Their inner outlines are holes. In the others they are lines on the figure. */
const HOLLOW = /^(donut|frame|actionButton\w+)$/

/**
 * Numbers with three or more decimals are rounded to two in `data`, which keeps paths short.
 */
export interface PresetOutline {
  data: string
  /** Lines, which are never filled. */
  isOpen: boolean
  rule: 'evenodd' | 'nonzero'
}

/** Undefined for a shape that is not known. */
export function presetOutline(
  preset: string,
  w: number,
  h: number,
  guides: Readonly<Record<string, number>> = {},
): PresetOutline | undefined {
  // Looked up as own keys, so that a name such as `toString` counts as unknown instead of finding
  // an inherited method.
  const isOpen = Object.hasOwn(OPEN, preset)
  if (!isOpen && !isPresetFigure(preset)) return undefined
  // A guide of 0 is a value and is kept. The usual share stands in just where the guide is
  // missing.
  const share: Share = (name, usual) => (Object.hasOwn(guides, name) ? guides[name] : usual)
  return {
    data: (isOpen ? OPEN : OUTLINES)
      [preset](w, h, share)
      .replace(/\d+\.\d{3,}/g, number => Number(number).toFixed(2)),
    isOpen,
    rule: HOLLOW.test(preset) ? 'evenodd' : 'nonzero',
  }
}

/** One that has an area. */
export const isPresetFigure = (preset: string): boolean => Object.hasOwn(OUTLINES, preset)
