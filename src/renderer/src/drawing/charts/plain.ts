// Charts of documents and slides: small tables of numbers in the colours and the font of their theme.

import { tr } from '../../i18n'
import type { ChartLook, ChartSeries } from '../spec'
import { fitText, label, textWidth } from '../text'
import { inkOn, ON_PAGE } from '../theme'
import { nums, sum } from './data'
import { stretches } from './lines'
import { curved, type Point, through } from './marks'
import { nameStrip } from './names'
import { pointScale, type Scale, scaleOver, ticks, tickText } from './scale'
import { valueLabel } from './valueLabels'

export interface PlainChart {
  title: string
  categories: string[]
  series: ChartSeries[]
  w: number
  h: number
  /**
   * Charts on axes ask with the index of a series, slices with that of a category or, once sorted,
   * with their rank.
   */
  colorOf: (index: number) => string
  /** Of a chart that came with a file. */
  look?: ChartLook
}

/** Draws between the title and the legend. */
export type PlainRenderer = (chart: PlainChart, top: number, floor: number) => string

const RIGHT = 16
const ZERO_LINE = '#aeb5bd'

/** Bars side by side, 2 px apart; where that leaves no room for them, they touch. */
function barsIn(room: number, count: number): { size: number; gap: number } {
  // Three bars in 100 px: (100 - 4) / 3 = 32 px each. Six in 10 px would have nothing left after
  // the gaps, so they share the full 10 px without any.
  const size = (room - 2 * (count - 1)) / count
  return size >= 1 ? { size, gap: 2 } : { size: room / count, gap: 0 }
}

interface Slice {
  name: string
  value: number
  fill: string
}

const MOST_SLICES = 6

/** Those of a file's chart stay in its order; ours begin with the largest, and the small ones are taken together. */
function slicesOf({ categories, series, look, colorOf }: PlainChart): Slice[] {
  // Only the first series counts, and there must be one. The colour is taken before anything is
  // filtered out, so a slice keeps the colour of its category's index.
  const all = categories.map((name, i) => ({ name, value: series[0].values[i] ?? 0, fill: colorOf(i) }))
  // Zero, negative and missing values have no angle to fill; dropping them also keeps the total
  // positive.
  const slices = all.filter(slice => slice.value > 0)
  if (look) return slices
  // Sorting in place is fine here, as filter has made a new array and the chart's own order stays
  // untouched.
  slices.sort((a, b) => b.value - a.value)
  // One that is left over stands for itself.
  if (slices.length > MOST_SLICES) {
    // Of eight slices the five largest stay and the other three become one, which makes six again.
    // The sum goes last even when it is larger than some before it.
    const others = slices.splice(MOST_SLICES - 1)
    slices.push({ name: tr('أخرى'), value: others.reduce((sum, slice) => sum + slice.value, 0), fill: '' })
  }
  // Colours are given anew by rank, which also fills in the empty one of the combined slice.
  return slices.map((slice, i) => ({ ...slice, fill: colorOf(i) }))
}

const HOLE = 0.55 // of a ring's radius

/**
 * Draws a pie or a ring as one path per slice, clockwise from the top. With a legend the names are
 * left to it and the labels stand inside the slices; without one, name and share stand outside,
 * next to the middle of each arc.
 */
export const slices: PlainRenderer = (chart, top, floor) => {
  const { w, look } = chart
  const pieces = slicesOf(chart)
  // With no pieces the total would be 0; 1 keeps the divisions below harmless.
  const total = pieces.reduce((sum, slice) => sum + slice.value, 0) || 1
  const cx = w / 2
  const cy = top + (floor - top) / 2
  const names = look?.hasLegend ? 0 : 42
  // In 600 px by 300 px without a legend: min(600 - 84, 300) / 2 - 42 = 108. With one the names
  // need no margin, and it is 150 - 6 = 144.
  const radius = Math.max(20, Math.min(w - 2 * names, floor - top) / 2 - (names || 6))
  const at = (angle: number, r: number) => [cx + r * Math.cos(angle), cy + r * Math.sin(angle)]
  // Two half circles, because SVG draws nothing for an arc that ends where it starts.
  const circle = (r: number) =>
    `M${cx - r} ${cy}A${r} ${r} 0 1 1 ${cx + r} ${cy}A${r} ${r} 0 1 1 ${cx - r} ${cy}Z`
  // Each share is rounded by itself, so they need not add up to 100: three equal slices show 33%
  // each.
  const shareOf = (value: number) => `${Math.round((value / total) * 100)}%`
  const inside = ({ value, fill }: Slice, middle: number) => {
    if (!look?.labels) return ''
    const text = look.labels === 'percent' ? shareOf(value) : valueLabel(value, look.format)
    // In a ring the text sits halfway between hole and rim, at (1 + 0.55) / 2 = 0.775 of the
    // radius.
    const [x, y] = at(middle, radius * (look.isRing ? (1 + HOLE) / 2 : 0.65))
    return label(text, x, y, 'middle', 12, inkOn(fill))
  }

  // Twelve o'clock. The map below moves this angle on from slice to slice, so it has to run in
  // order.
  let angle = -Math.PI / 2
  return pieces
    .map(slice => {
      const { name, value, fill } = slice
      const sweep = (value / total) * 2 * Math.PI
      // The first flag picks the longer arc for a slice of more than half; `way` is 1 for
      // clockwise along the rim and 0 for the way back along the hole.
      const arc = (r: number, way: number) => `A${r} ${r} 0 ${sweep > Math.PI ? 1 : 0} ${way} `
      const [from, to] = [angle, angle + sweep]
      const edge = `${at(from, radius).join(' ')}${arc(radius, 1)}${at(to, radius).join(' ')}`
      const inner = radius * HOLE
      const wedge = look?.isRing
        ? `M${edge}L${at(to, inner).join(' ')}${arc(inner, 0)}${at(from, inner).join(' ')}Z`
        : `M${cx} ${cy}L${edge}Z`
      // For a single slice, whose arc would end at its own start. The even-odd rule of the path
      // leaves the inner circle empty.
      const whole = circle(radius) + (look?.isRing ? circle(inner) : '')
      const middle = angle + sweep / 2
      // Moved on before the returns below, so that both ways out leave the next slice its start.
      angle = to
      const piece =
        `<path d="${pieces.length === 1 ? whole : wedge}" fill="${fill}" fill-rule="evenodd"` +
        ' stroke="#ffffff" stroke-width="2"/>'
      if (look?.hasLegend) return piece + inside(slice, middle)
      const [x, y] = at(middle, radius + 14)
      const isRight = Math.cos(middle) >= 0
      const share = look?.labels === 'values' ? ` ${valueLabel(value, look.format)}` : ` ${shareOf(value)}`
      // The share is kept whole and only the name is cut, to what is left up to the chart's edge
      // less 6 px.
      const room = (isRight ? w - x : x) - 6 - textWidth(share, 12)
      return piece + label(fitText(name, 12, room) + share, x, y, isRight ? 'start' : 'end', 12, ON_PAGE.ink)
    })
    .join('')
}

/** The plot of a chart with axes: where its edges lie, and where a value lies between them. */
interface Plot extends PlainChart {
  left: number
  top: number
  bottom: number
  width: number
  /** Its values run to the right. */
  isLying: boolean
  /**
   * Both come from the same scale, but only the one along the direction of the values is of use:
   * `xOf` when the chart is lying, `yOf` otherwise.
   */
  xOf: (value: number) => number
  yOf: (value: number) => number
}

/** As many as are written level. */
const MOST_NAMES = 12
/**
 * Writing, cutting and measuring must use the same size of 11, or names would be cut to a width
 * they do not have.
 */
const LETTERING = {
  write: (name: string, x: number, y: number, anchor: 'middle' | 'end') =>
    label(name, x, y, anchor, 11, ON_PAGE.ink),
  cut: (name: string, room: number) => fitText(name, 11, room),
  widthOf: (name: string) => textWidth(name, 11),
}

/**
 * Turns a function that draws marks into a full renderer. It finds the scale of the values, takes
 * off the room for numbers and names, and hands the remaining plot to `draw`. The flags in `how`
 * change which values the scale must cover, which scale function is used and which way the values
 * run.
 */
const onAxes =
  (
    draw: (plot: Plot) => string,
    how: { isLying?: true; isStacked?: true; arePoints?: true } = {},
  ): PlainRenderer =>
  (chart, head, floor) => {
    const { categories, series } = chart
    const isLying = !!how.isLying
    const all = series.flatMap(({ values }) => nums(values))
    // Gains and losses pile up apart, so each category gives two sums: 5, -2 and 3 give 8 and -2.
    // The scale has to reach both ends.
    const piles = [Math.max, Math.min].flatMap(side =>
      categories.map((_, i) => sum(series.map(({ values }) => side(0, values[i] ?? 0)))),
    )
    const scale = (how.arePoints ? pointScale : scaleOver)(how.isStacked ? piles : all)

    const names = largest(categories.map(name => textWidth(name, 12)))
    const numbers = largest(ticks(scale).map(value => textWidth(tickText(value, scale), 11)))
    // Lying charts have the category names at the left, at most 150 px with their margin; the
    // others have the numbers of the axis there.
    const left = isLying ? Math.min(150, names + 16) : Math.max(46, numbers + 14)
    const top = head + 6
    const width = chart.w - left - RIGHT
    // A lying chart gets an empty strip, because `drawBars` writes the names itself beside the
    // bars.
    const strip = nameStrip(isLying ? [] : categories, width, floor - top, {
      ...LETTERING,
      room: width / MOST_NAMES,
    })
    // The numbers under a lying plot are centred 12 px below it, in the middle of these 24 px.
    const bottom = floor - (isLying ? 24 : strip.height + 8)
    const band = width / categories.length
    // From 0 at the low end to 1 at the high end: on a scale from -50 to 100 the value 0 lies at
    // 50 / 150, a third of the way.
    const share = (value: number) => (value - scale.lo) / (scale.hi - scale.lo)
    const plot: Plot = {
      ...chart,
      left,
      top,
      bottom,
      width,
      isLying,
      xOf: value => left + share(value) * width,
      // SVG counts y downwards, so larger values get smaller y.
      yOf: value => bottom - share(value) * (bottom - top),
    }
    // SVG paints in this order: the grid must come first to lie behind the marks.
    return drawGrid(plot, scale) + strip.draw(i => left + band * (i + 0.5), bottom + 2) + draw(plot)
  }

/** What the file's labels show beside a column or a point. */
const valueAt = (
  { look }: Plot,
  value: number,
  x: number,
  y: number,
  anchor: 'start' | 'middle' | 'end' = 'middle',
  ink = ON_PAGE.ink,
): string => (look?.labels ? label(valueLabel(value, look.format), x, y, anchor, 11, ink) : '')

/**
 * Starts at 0, so an empty list gives 0 and not -Infinity.
 */
const largest = (values: number[]) => values.reduce((most, value) => Math.max(most, value), 0)

function drawGrid({ isLying, left, top, bottom, width, xOf, yOf }: Plot, scale: Scale): string {
  const lines: string[] = []
  for (const value of ticks(scale)) {
    const stroke = `stroke="${value === 0 ? ZERO_LINE : ON_PAGE.grid}"`
    if (isLying) {
      const x = xOf(value)
      lines.push(
        `<line x1="${x}" y1="${top}" x2="${x}" y2="${bottom}" ${stroke}/>`,
        label(tickText(value, scale), x, bottom + 12, 'middle', 11, ON_PAGE.muted),
      )
    } else {
      const y = yOf(value)
      lines.push(
        `<line x1="${left}" y1="${y}" x2="${left + width}" y2="${y}" ${stroke}/>`,
        label(tickText(value, scale), left - 8, y, 'end', 11, ON_PAGE.muted),
      )
    }
  }
  return lines.join('')
}

function drawBars(plot: Plot): string {
  const { categories, series, left, top, bottom, xOf, colorOf } = plot
  const count = series.length
  const band = (bottom - top) / categories.length
  // With a band of 60 px and two series, 52 px remain and each bar gets 25. A band too narrow to
  // lose 8 px gives its bars 80% of itself.
  const { size, gap } = barsIn(band - 8 > count ? band - 8 : 0.8 * band, count)
  const thickness = Math.min(26, size)
  const zero = xOf(0)
  return categories
    .map((name, i) => {
      const bandTop = top + band * i
      // Centres the group; `gap` is added back since there is one gap fewer than bars. A single
      // bar of 26 px in a band of 80 starts at (80 - 28 + 2) / 2 = 27.
      const first = bandTop + (band - (thickness + gap) * count + gap) / 2
      const bars = series.map(({ values }, s) => {
        const value = values[i] ?? null
        // A missing value leaves its slot empty, and the other bars keep their places.
        if (value === null) return ''
        const y = first + s * (thickness + gap)
        const shown = valueAt(
          plot,
          value,
          xOf(value) + (value < 0 ? -4 : 4),
          y + thickness / 2,
          value < 0 ? 'end' : 'start',
        )
        return horizontalBar(zero, xOf(value), y, thickness, value >= 0, colorOf(s)) + shown
      })
      return (
        label(fitText(name, 12, left - 10), left - 8, bandTop + band / 2, 'end', 12, ON_PAGE.ink) +
        bars.join('')
      )
    })
    .join('')
}

function horizontalBar(
  zero: number,
  end: number,
  y: number,
  h: number,
  isPositive: boolean,
  fill: string,
): string {
  const length = Math.abs(end - zero)
  if (!length) return ''
  // The corners may not take more than half the length or thickness, so very short bars get
  // smaller ones.
  const r = Math.min(4, length / 2, h / 2)
  if (!isPositive)
    return `<rect x="${end}" y="${y}" width="${length}" height="${h}" rx="${r}" fill="${fill}"/>`
  return (
    `<path d="M${zero} ${y}L${end - r} ${y}Q${end} ${y} ${end} ${y + r}L${end} ${y + h - r}` +
    `Q${end} ${y + h} ${end - r} ${y + h}L${zero} ${y + h}Z" fill="${fill}"/>`
  )
}

function drawLines(plot: Plot, isFilled = false): string {
  const { categories, series, left, width, yOf, colorOf } = plot
  const band = width / categories.length
  const zero = yOf(0)
  return series
    .map(({ values }, s) => {
      const fill = colorOf(s)
      // Only for indexes out of `runs`, where the value is known to be a number.
      const at = (i: number): Point => [left + band * (i + 0.5), yOf(values[i]!)]
      // A missing value breaks the line instead of being drawn as zero.
      const runs = stretches(categories.map((_, i) => typeof values[i] === 'number'))
      const lines = runs.map(run => (plot.look?.isSmooth ? curved : through)(run.map(at)))
      // From the last point down to the zero line, back along it to below the first point, and
      // closed there.
      const areas = runs.map(
        (run, r) => `${lines[r]}L${at(run.at(-1)!)[0]} ${zero}L${at(run[0])[0]} ${zero}Z`,
      )
      const area =
        isFilled &&
        `<path d="${areas.join('')}" fill="${fill}" fill-opacity="${series.length > 1 ? 0.25 : 0.35}"/>`
      const dots = runs.flat().map(i => {
        const [x, y] = at(i)
        return `<circle cx="${x}" cy="${y}" r="4" fill="${fill}" stroke="#ffffff" stroke-width="2"/>`
      })
      // Area, line, dots and labels lie on each other in this order; the dots' white rims would be
      // crossed by a line drawn later.
      return (
        (area || '') +
        `<path d="${lines.join('')}" fill="none" stroke="${fill}" stroke-width="2" stroke-linejoin="round" stroke-linecap="round"/>` +
        dots.join('') +
        runs
          .flat()
          .map(i => valueAt(plot, values[i]!, at(i)[0], at(i)[1] - 12))
          .join('')
      )
    })
    .join('')
}

function drawColumns(plot: Plot): string {
  const { categories, series, left, width, yOf, colorOf } = plot
  const count = series.length
  const band = width / categories.length
  // Two series in a band of 100 px get 72 px, in a band of 200 px only 88.
  const group = Math.min(0.72 * band, 44 * count)
  const { size: w, gap } = barsIn(group, count)
  const zero = yOf(0)
  return categories
    .flatMap((_, i) => {
      const first = left + band * i + (band - group) / 2
      return series.map(({ values }, s) => {
        const value = values[i] ?? null
        if (value === null) return ''
        const y = yOf(value)
        const height = Math.abs(zero - y)
        const x = first + s * (w + gap)
        const shown = valueAt(plot, value, x + w / 2, y + (value < 0 ? 9 : -8))
        // An SVG height cannot be negative, so the bar starts at whichever of value and zero lies
        // higher.
        return roundedBar(x, Math.min(y, zero), w, height, value >= 0, colorOf(s)) + shown
      })
    })
    .join('')
}

function drawStacks(plot: Plot): string {
  const { categories, series, left, width, yOf, colorOf } = plot
  const band = width / categories.length
  const w = Math.min(0.72 * band, 56)
  return categories
    .flatMap((_, i) => {
      const x = left + band * i + (band - w) / 2
      // The topmost piece above zero, the only one with rounded corners; -1 when the category has
      // none.
      const last = series.findLastIndex(({ values }) => (values[i] ?? 0) > 0)
      // Two running sums, one up and one down from zero: 3, -2 and 4 take 0 to 3, -2 to 0 and 3 to
      // 7.
      let [total, below] = [0, 0]
      return series.map(({ values }, s) => {
        const value = values[i] ?? 0
        if (!value) return ''
        const from = value < 0 ? below : total
        // The larger value gives the upper edge, whichever sign the piece has.
        const [y, bottom] = [yOf(Math.max(from, from + value)), yOf(Math.min(from, from + value))]
        if (value < 0) below += value
        else total += value
        const fill = colorOf(s)
        const shown = valueAt(plot, value, x + w / 2, (y + bottom) / 2, 'middle', inkOn(fill))
        if (s === last) return roundedBar(x, y, w, bottom - y, true, fill) + shown
        // 2 px stay free above each piece, so that the pieces stand apart.
        const height = Math.max(0, bottom - y - 2)
        return `<rect x="${x}" y="${y + 2}" width="${w}" height="${height}" fill="${fill}"/>${shown}`
      })
    })
    .join('')
}

/** A bar with two rounded corners: at its top, or at its bottom when it hangs down. */
function roundedBar(x: number, y: number, w: number, h: number, up: boolean, fill: string): string {
  // Written as a negation so that NaN is turned away as well.
  if (!(w > 0 && h > 0)) return ''
  const r = Math.min(4, w / 2, h)
  // With y 10 and height 50, an upright bar is square at 60 and round at 10, its curve starting at
  // 14. A hanging one is square at 10 and round at 60, starting at 56.
  const [square, round, towards] = up ? [y + h, y, 1] : [y, y + h, -1]
  const inner = round + towards * r
  return (
    `<path d="M${x} ${square}L${x} ${inner}Q${x} ${round} ${x + r} ${round}L${x + w - r} ${round}` +
    `Q${x + w} ${round} ${x + w} ${inner}L${x + w} ${square}Z" fill="${fill}"/>`
  )
}

export const columns = onAxes(drawColumns)
export const lyingBars = onAxes(drawBars, { isLying: true })
/**
 * Its scale is made from the sums of the piles, as single values would let the piles grow out of
 * the plot.
 */
export const stacks = onAxes(drawStacks, { isStacked: true })
export const lines = onAxes(plot => drawLines(plot), { arePoints: true })
export const areas = onAxes(plot => drawLines(plot, true))
