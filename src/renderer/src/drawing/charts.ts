// Charts: a small table of numbers as columns, bars, lines, areas or a pie.
import { tr } from '../i18n'
import {
  type ChartLook,
  type ChartSeries,
  type ChartSpec,
  listOf,
  numberOf,
  type RenderedDrawing,
  sideOf,
  textOf,
} from './spec'
import { rendered } from './svg'
import { fitText, label, textWidth } from './text'
import { inkOn, ON_PAGE, SERIES, SERIES_COLORS } from './theme'
import { valueLabel } from './valueLabels'

/** In the order of the dialog. Any other type is drawn as columns. `en` is for `data-en`: words of two meanings. */
export const CHART_TYPES: { id: string; label: string; en?: string }[] = [
  { id: 'column', label: 'أعمدة' },
  { id: 'bar', label: 'أشرطة أفقية' },
  { id: 'stacked', label: 'أعمدة مكدسة' },
  { id: 'line', label: 'خطوط', en: 'Lines' },
  { id: 'area', label: 'مساحة' },
  { id: 'pie', label: 'دائري', en: 'Pie' },
]

/**
 * The size of a chart without a look, and the fallback for a look's missing sides.
 */
const SIZE = { w: 600, h: 340 }
const RIGHT = 16
const ZERO_LINE = '#aeb5bd'

/**
 * A spec after drawChart has cleaned it: the drawing functions below rely on texts being strings
 * and on the number of series being limited.
 */
interface Chart {
  type: string
  title: string
  categories: string[]
  series: ChartSeries[]
  w: number
  h: number
  /**
   * The index counts series in a plot but categories or slices in a pie.
   */
  colorOf: (index: number) => string
  /** Of a chart that came with a file. */
  look?: ChartLook
}

/**
 * Just the six-digit form passes, so #fff does not. The text goes as it is into fill attributes.
 */
const isColor = (value: unknown) => typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value)

/**
 * Returns undefined for anything but an object, and the chart is then drawn in our own style. An
 * object of any content gives a complete look, with the sides held within bounds.
 */
export function readChartLook(value: unknown): ChartLook | undefined {
  if (typeof value !== 'object' || value === null) return undefined
  const { colors, labels, format, hasLegend, isRing, w, h } = value as Partial<ChartLook>
  // A colour that can't be read becomes an empty text instead of being dropped, so that the later
  // ones keep their index; colorOf then falls back to the palette for that one.
  return {
    colors: listOf(colors).map(color => (isColor(color) ? String(color) : '')),
    labels: labels === 'values' || labels === 'percent' ? labels : undefined,
    format: textOf(format) || undefined,
    hasLegend: hasLegend === true,
    isRing: isRing === true,
    w: Math.min(2000, sideOf(w, SIZE.w, 160)),
    h: Math.min(2000, sideOf(h, SIZE.h, 120)),
  }
}

/**
 * Cleans the spec, then stacks title, plot and legend from top to bottom. The plot gets what the
 * other two leave: from `top` down to the floor, which rises by 26 px for a legend.
 */
export function drawChart(spec: ChartSpec): RenderedDrawing {
  const look = readChartLook(spec.look)
  const { w, h } = look ?? SIZE
  const chart: Chart = {
    ...{ w, h, look, colorOf: i => look?.colors[i] || SERIES_COLORS[i % SERIES_COLORS.length] },
    type: textOf(spec.type),
    title: textOf(spec.title),
    categories: listOf(spec.categories).map(textOf),
    series: listOf(spec.series).slice(0, SERIES.length).map(readSeries),
  }
  const { type, title, categories, series } = chart
  const top = title ? 34 : 6
  // Without a look, one series needs no legend, and a pie writes its names beside the slices.
  const hasLegend = look ? look.hasLegend : series.length > 1 && type !== 'pie'
  const parts: string[] = []
  if (title) {
    parts.push(label(fitText(title, 16, w - 16, 600), w / 2, 16, 'middle', 16, ON_PAGE.ink, 600))
  }
  const isPie = type === 'pie'
  if (hasLegend) parts.push(drawLegend(isPie ? categories : series.map(({ name }) => name), chart))

  // The drawing functions divide by the number of categories and read the first series and the
  // first point, so an empty chart must not reach them.
  if (!series.length || !categories.length) {
    parts.push(label(tr('لا توجد بيانات'), w / 2, h / 2, 'middle', 14, ON_PAGE.muted))
  } else {
    parts.push((isPie ? drawPie : drawPlot)(chart, top, h - (hasLegend ? 26 : 0)))
  }
  return rendered(w, h, parts.join(''))
}

/**
 * A series that is null becomes one without name or values. Fields other than these two are left
 * behind.
 */
function readSeries(value: unknown): ChartSeries {
  const { name, values } = (value ?? {}) as Partial<ChartSeries>
  return { name: textOf(name), values: listOf(values).map(readValue) }
}

// Beyond these bounds sums and steps of the scale overflow or vanish.
function readValue(value: unknown): number {
  const number = numberOf(value)
  // Out of bounds means 0, not the nearest bound: 1e120 is drawn as 0, while 1e100 itself stays.
  return Math.abs(number) < 1e-100 || Math.abs(number) > 1e100 ? 0 : number
}

const LEGEND = { mark: 18, gap: 16, leastGap: 6 } // px; a mark is a square and the space up to its name

function drawLegend(entries: string[], { w, h, colorOf }: Chart): string {
  const count = entries.length
  const room = w - 16 - count * LEGEND.mark
  const measure = (names: string[]) => names.map(name => textWidth(name, 12))
  const sum = (widths: number[]) => widths.reduce((total, width) => total + width, 0)

  // A full row first moves closer together, then shortens its names.
  let names = entries
  let widths = measure(names)
  // Three names of 510 px in a chart 600 wide: room is 600 - 16 - 54 = 530, so the gap is 20 / 2 =
  // 10. A single entry divides by zero, and the bounds cut the infinite result.
  const gap = Math.min(LEGEND.gap, Math.max(LEGEND.leastGap, (room - sum(widths)) / (count - 1)))
  // The 0.1 forgives rounding when the gap was chosen to fill the row exactly.
  if (sum(widths) + gap * (count - 1) > room + 0.1) {
    const share = (room - gap * (count - 1)) / count
    names = names.map(name => fitText(name, 12, share))
    // Shortened names can be narrower than their share, and the positions below need the real
    // widths.
    widths = measure(names)
  }

  let x = Math.max(8, (w - sum(widths) - count * (LEGEND.mark + gap)) / 2)
  return names
    .map((name, i) => {
      const entry =
        `<rect x="${x}" y="${h - 18}" width="12" height="12" rx="3" fill="${colorOf(i)}"/>` +
        label(name, x + LEGEND.mark, h - 12, 'start', 12, ON_PAGE.ink)
      // The start of the next entry depends on this one, so the entries must be drawn in order.
      x += LEGEND.mark + widths[i] + gap
      return entry
    })
    .join('')
}

/** Bars side by side, 2 px apart; where that leaves no room for them, they touch. */
function barsIn(room: number, count: number): { size: number; gap: number } {
  // Three bars in 100 px are (100 - 4) / 3 = 32 wide. Five in 10 px would be 0.4 wide, so they get
  // 2 px each and no gap.
  const size = (room - 2 * (count - 1)) / count
  return size >= 1 ? { size, gap: 2 } : { size: room / count, gap: 0 }
}

interface Slice {
  name: string
  value: number
  fill: string
}

/** Those of a file's chart stay in its order; ours begin with the largest, and the small ones are taken together. */
function slicesOf({ categories, series, look, colorOf }: Chart): Slice[] {
  // A pie shows the first series alone. Colours are given before the filter, by place among the
  // categories, so that a slice matches its legend entry even when an earlier category has no
  // slice.
  const all = categories.map((name, i) => ({ name, value: series[0].values[i] ?? 0, fill: colorOf(i) }))
  // Zero and negative values have no share of a circle.
  const slices = all.filter(slice => slice.value > 0)
  if (look) return slices
  slices.sort((a, b) => b.value - a.value)
  // Of eight slices the five largest stay and the other three become one, which makes six.
  if (slices.length > 5) {
    const others = slices.splice(5)
    slices.push({ name: 'أخرى', value: others.reduce((sum, slice) => sum + slice.value, 0), fill: '' })
  }
  // Colours now follow the rank by size, and the joined slice gets its own here.
  return slices.map((slice, i) => ({ ...slice, fill: colorOf(i) }))
}

const HOLE = 0.55 // of a ring's radius

function drawPie(chart: Chart, top: number, floor: number): string {
  const { w, look } = chart
  const slices = slicesOf(chart)
  // Without a positive value there are no slices; the 1 only keeps the division defined.
  const total = slices.reduce((sum, slice) => sum + slice.value, 0) || 1
  const cx = w / 2
  const cy = top + (floor - top) / 2
  const names = look?.hasLegend ? 0 : 42
  // Names outside the circle take 42 px on every side. At 600 by 340 with a title the radius is
  // min(516, 306) / 2 - 42 = 111.
  const radius = Math.max(20, Math.min(w - 2 * names, floor - top) / 2 - (names || 6))
  const at = (angle: number, r: number) => [cx + r * Math.cos(angle), cy + r * Math.sin(angle)]
  // Two half circles, because an SVG arc that ends where it starts draws nothing.
  const circle = (r: number) =>
    `M${cx - r} ${cy}A${r} ${r} 0 1 1 ${cx + r} ${cy}A${r} ${r} 0 1 1 ${cx - r} ${cy}Z`
  const shareOf = (value: number) => `${Math.round((value / total) * 100)}%`
  const inside = ({ value, fill }: Slice, middle: number) => {
    if (!look?.labels) return ''
    const text = look.labels === 'percent' ? shareOf(value) : valueLabel(value, look.format)
    const [x, y] = at(middle, radius * (look.isRing ? (1 + HOLE) / 2 : 0.65))
    return label(text, x, y, 'middle', 12, inkOn(fill))
  }

  // Starts at twelve o'clock and runs clockwise, since y grows downwards.
  let angle = -Math.PI / 2
  return slices
    .map(slice => {
      const { name, value, fill } = slice
      const sweep = (value / total) * 2 * Math.PI
      // The first flag picks the longer way round, which a slice of more than half the circle
      // needs.
      const arc = (r: number, way: number) => `A${r} ${r} 0 ${sweep > Math.PI ? 1 : 0} ${way} `
      const [from, to] = [angle, angle + sweep]
      const edge = `${at(from, radius).join(' ')}${arc(radius, 1)}${at(to, radius).join(' ')}`
      const inner = radius * HOLE
      // A ring's piece runs along the outer edge, then back along the inner one in the opposite
      // direction. A pie's piece runs from the centre.
      const wedge = look?.isRing
        ? `M${edge}L${at(to, inner).join(' ')}${arc(inner, 0)}${at(from, inner).join(' ')}Z`
        : `M${cx} ${cy}L${edge}Z`
      // One slice alone has no wedge. For a ring the even-odd rule leaves the inner circle open.
      const whole = circle(radius) + (look?.isRing ? circle(inner) : '')
      const middle = angle + sweep / 2
      angle = to
      const piece =
        `<path d="${slices.length === 1 ? whole : wedge}" fill="${fill}" fill-rule="evenodd"` +
        ' stroke="#ffffff" stroke-width="2"/>'
      if (look?.hasLegend) return piece + inside(slice, middle)
      const [x, y] = at(middle, radius + 14)
      const isRight = Math.cos(middle) >= 0
      const share = look?.labels === 'values' ? ` ${valueLabel(value, look.format)}` : ` ${shareOf(value)}`
      // What is left up to the edge of the chart once the share is written: a long name is
      // shortened, the number is not.
      const room = (isRight ? w - x : x) - 6 - textWidth(share, 12)
      return piece + label(fitText(name, 12, room) + share, x, y, isRight ? 'start' : 'end', 12, ON_PAGE.ink)
    })
    .join('')
}

/** The plot of a chart with axes: where its edges lie, and where a value lies between them. */
interface Plot extends Chart {
  left: number
  top: number
  bottom: number
  width: number
  xOf: (value: number) => number
  /**
   * A larger value gives a smaller y.
   */
  yOf: (value: number) => number
}

/**
 * Fixes the edges and the scale once, so that the grid, the category names and the values share
 * the same xOf and yOf.
 */
function drawPlot(chart: Chart, band: number, floor: number): string {
  const { type, categories, series } = chart
  const isHorizontal = type === 'bar'
  // Negative values are left out of the sums because drawStacks doesn't draw them.
  const totals = categories.map((_, i) => {
    return series.reduce((sum, { values }) => sum + Math.max(0, values[i] ?? 0), 0)
  })
  const all = series.flatMap(({ values }) => values)
  // `largest` starts from 0, so the lowest value is found by turning the signs round; without
  // negative values it is zero.
  const scale = niceScale(
    largest(type === 'stacked' ? totals : all),
    -largest(all.map(value => -value)),
    all.every(Number.isInteger),
  )

  const names = largest(categories.map(name => textWidth(name, 12)))
  const left = isHorizontal ? Math.min(150, names + 16) : 46
  const top = band + 6
  const bottom = floor - (isHorizontal ? 24 : 28)
  const width = chart.w - left - RIGHT
  // When all values are 0 the scale runs from 0 to 0, and the 1 prevents 0 / 0.
  const share = (value: number) => (value - scale.lo) / (scale.hi - scale.lo || 1)
  const plot: Plot = {
    ...chart,
    left,
    top,
    bottom,
    width,
    xOf: value => left + share(value) * width,
    yOf: value => bottom - share(value) * (bottom - top),
  }
  // A type that isn't listed here, 'column' among them, is drawn as columns.
  const draw = { bar: drawBars, line: drawLines, area: drawLines, stacked: drawStacks }[type] ?? drawColumns
  // SVG paints in order, so the grid must come first to lie behind the values.
  return drawGrid(plot, scale) + (isHorizontal ? '' : drawCategories(plot)) + draw(plot)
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

const largest = (values: number[]) => values.reduce((most, value) => Math.max(most, value), 0)

/**
 * From -50 to 150 in steps of 50, i runs from -1 to 3 and 0 gets the darker line. The half step in
 * the condition keeps the last line when hi / step comes out slightly below a whole number.
 */
function drawGrid({ type, left, top, bottom, width, xOf, yOf }: Plot, { lo, hi, step }: Scale): string {
  const lines: string[] = []
  // Counted in whole steps, so that rounding never moves the zero line.
  for (let i = Math.round(lo / step); i <= hi / step + 0.5; i++) {
    const value = i * step
    const stroke = `stroke="${i === 0 ? ZERO_LINE : ON_PAGE.grid}"`
    if (type === 'bar') {
      const x = xOf(value)
      lines.push(
        `<line x1="${x}" y1="${top}" x2="${x}" y2="${bottom}" ${stroke}/>`,
        label(compact(value), x, bottom + 12, 'middle', 11, ON_PAGE.muted),
      )
    } else {
      const y = yOf(value)
      lines.push(
        `<line x1="${left}" y1="${y}" x2="${left + width}" y2="${y}" ${stroke}/>`,
        label(compact(value), left - 8, y, 'end', 11, ON_PAGE.muted),
      )
    }
  }
  return lines.join('')
}

function drawCategories({ categories, left, width, bottom }: Plot): string {
  // At most twelve names are written: of 30 categories every third one, which may then use the
  // width of three bands.
  const every = Math.ceil(categories.length / 12)
  const band = width / categories.length
  return categories
    .map((name, i) => {
      if (i % every) return ''
      const text = fitText(name, 11, Math.max(28, band * every - 4))
      return label(text, left + band * (i + 0.5), bottom + 14, 'middle', 11, ON_PAGE.ink)
    })
    .join('')
}

function drawBars(plot: Plot): string {
  const { categories, series, left, top, bottom, xOf, colorOf } = plot
  const count = series.length
  const band = (bottom - top) / categories.length
  // Leaves 8 px between the groups; where the bands are too narrow for that, a fifth of the band.
  const { size, gap } = barsIn(band - 8 > count ? band - 8 : 0.8 * band, count)
  const thickness = Math.min(26, size)
  const zero = xOf(0)
  return categories
    .map((name, i) => {
      const bandTop = top + band * i
      // Centres the group. The last bar has no gap after it, hence the one added back: two bars of
      // 26 in a band of 69 begin at (69 - 56 + 2) / 2 = 7.5.
      const first = bandTop + (band - (thickness + gap) * count + gap) / 2
      const bars = series.map(({ values }, s) => {
        const value = values[i] ?? 0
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
  // A very short bar gets smaller corners, so that the curves don't overlap.
  const r = Math.min(4, length / 2, h / 2)
  if (!isPositive)
    return `<rect x="${end}" y="${y}" width="${length}" height="${h}" rx="${r}" fill="${fill}"/>`
  // Flat at the zero line, rounded at the far end.
  return (
    `<path d="M${zero} ${y}L${end - r} ${y}Q${end} ${y} ${end} ${y + r}L${end} ${y + h - r}` +
    `Q${end} ${y + h} ${end - r} ${y + h}L${zero} ${y + h}Z" fill="${fill}"/>`
  )
}

function drawLines(plot: Plot): string {
  const { type, categories, series, left, width, yOf, colorOf } = plot
  const band = width / categories.length
  const zero = yOf(0)
  return series
    .map(({ values }, s) => {
      const fill = colorOf(s)
      // Points stand in the middle of their bands, above the names from drawCategories. A missing
      // value counts as 0.
      const points = categories.map((_, i) => [left + band * (i + 0.5), yOf(values[i] ?? 0)])
      const line = points.map(point => point.join(' ')).join('L')
      // Closes the line along the zero line, not the bottom of the plot, so that values below zero
      // fill upwards to it.
      const area =
        type === 'area'
          ? `<path d="M${line}L${points.at(-1)![0]} ${zero}L${points[0][0]} ${zero}Z" fill="${fill}"` +
            ` fill-opacity="${series.length > 1 ? 0.25 : 0.35}"/>`
          : ''
      const dots = points.map(
        ([x, y]) => `<circle cx="${x}" cy="${y}" r="4" fill="${fill}" stroke="#ffffff" stroke-width="2"/>`,
      )
      return (
        area +
        `<path d="M${line}" fill="none" stroke="${fill}" stroke-width="2" stroke-linejoin="round" stroke-linecap="round"/>` +
        dots.join('') +
        points.map(([x, y], i) => valueAt(plot, values[i] ?? 0, x, y - 12)).join('')
      )
    })
    .join('')
}

function drawColumns(plot: Plot): string {
  const { categories, series, left, width, yOf, colorOf } = plot
  const count = series.length
  const band = width / categories.length
  // With two series a group is at most 88 px wide, so a chart of few categories doesn't get huge
  // columns.
  const group = Math.min(0.72 * band, 44 * count)
  const { size: w, gap } = barsIn(group, count)
  const zero = yOf(0)
  return categories
    .flatMap((_, i) => {
      const first = left + band * i + (band - group) / 2
      return series.map(({ values }, s) => {
        const value = values[i] ?? 0
        const y = yOf(value)
        const height = Math.abs(zero - y)
        const x = first + s * (w + gap)
        const shown = valueAt(plot, value, x + w / 2, y + (value < 0 ? 9 : -8))
        // The box starts at its upper end, which is the zero line for a negative value.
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
      // The topmost piece gets the rounded corners. It need not be the last series, whose value
      // here may be 0.
      const last = series.findLastIndex(({ values }) => (values[i] ?? 0) > 0)
      let total = 0
      return series.map(({ values }, s) => {
        const value = values[i] ?? 0
        if (value <= 0) return ''
        // Pieces stand on the sum of those before: 10 and then 20 cover 0 to 10 and 10 to 30. The
        // order of the series is the order from the bottom up.
        const bottom = yOf(total)
        total += value
        const y = yOf(total)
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

/**
 * Both ends are multiples of `step`, with lo at or below zero and hi at or above it.
 */
export interface Scale {
  lo: number
  hi: number
  step: number
}

/** A value axis of about five even steps that holds both values and zero. Between whole numbers the steps are whole. */
export function niceScale(max: number, min: number, isWhole = false): Scale {
  const top = Math.max(max, 0)
  const bottom = Math.min(min, 0)
  // The 1 stands in when both ends are zero, as the logarithm of 0 would give no step.
  const raw = (top - bottom || 1) / 5
  const power = 10 ** Math.floor(Math.log10(raw))
  // The smallest round step that is enough for five: up to 1045, raw is 209 and the step 250, so
  // the axis ends at 1250.
  const even = ([1, 2, 2.5, 5, 10].find(part => part * power >= raw) ?? 10) * power
  // For whole numbers up to 12 the step 2.5 becomes 2, which gives six steps instead of five.
  const step = isWhole && !Number.isInteger(even) ? Math.max(1, Math.floor(even)) : even
  // The allowance keeps a sum such as 0.1 + 0.2 from asking for one step more.
  const lo = Math.floor(bottom / step + 1e-9) * step
  const hi = Math.ceil(top / step - 1e-9) * step
  // Turns a negative zero into a plain one.
  return { lo: lo || 0, hi: hi || 0, step }
}

/** A bar with two rounded corners: at its top, or at its bottom when it hangs down. */
export function roundedBar(x: number, y: number, w: number, h: number, up: boolean, fill: string): string {
  if (!(w > 0 && h > 0)) return ''
  // Only one end is rounded, so the radius may take the full height but just half the width.
  const r = Math.min(4, w / 2, h)
  // `towards` points from the rounded end into the bar, so one path serves both directions.
  const [square, round, towards] = up ? [y + h, y, 1] : [y, y + h, -1]
  const inner = round + towards * r
  return (
    `<path d="M${x} ${square}L${x} ${inner}Q${x} ${round} ${x + r} ${round}L${x + w - r} ${round}` +
    `Q${x + w} ${round} ${x + w} ${inner}L${x + w} ${square}Z" fill="${fill}"/>`
  )
}

/** The short text of an axis value: 12600 is 12.6K. */
export function compact(value: number): string {
  // One decimal, dropped when it is zero: 20000 is 20K.
  const shortened = (divisor: number, unit: string) =>
    `${(value / divisor).toFixed(1).replace(/\.0$/, '')}${unit}`
  if (Math.abs(value) >= 1e6) return shortened(1e6, 'M')
  if (Math.abs(value) >= 1e4) return shortened(1e3, 'K')
  // Below 10000 the number is written out with at most two decimals, which also hides rounding
  // noise: 0.30000000000000004 is 0.3.
  return String(Math.round(value * 100) / 100 || 0)
}
