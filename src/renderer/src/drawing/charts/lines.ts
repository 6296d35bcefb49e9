// Lines in a plot: through a series' points, as the edge of an area, or fitted to them.

import { peaks } from './crowding'
import type { ChartSeries, Values } from './data'
import { curved, markers, ON_PAGE, type Point, path, stroked, through } from './marks'
import { baseOf, CAP, type Plot } from './plot'
import { isOnScale } from './scale'
import { errorAmount, trendPoints } from './statistics'
import { labelAt } from './valueLabels'

const FILL_OPACITY = { plain: 0.3, stacked: 0.75 }

export interface LineStyle {
  /** The radius of the markers. */
  marker?: number
  /** Lines of more points have none. */
  mostMarked?: number
  area?: keyof typeof FILL_OPACITY
}

/** What is to be cut off at the plot's edge, and what stands on points inside it. */
export interface Layers {
  inside: string
  over: string
}

/** The indexes of each run without a gap. */
export function stretches(isShown: readonly boolean[]): number[][] {
  const runs: number[][] = []
  isShown.forEach((is, i) => {
    if (!is) return
    if (!i || !isShown[i - 1]) runs.push([])
    runs.at(-1)!.push(i)
  })
  return runs
}

/** Stacked areas stand on each other. What is missing adds nothing, as in stacked columns. */
export function seriesLines(
  plot: Plot,
  series: readonly ChartSeries[],
  style: LineStyle,
  firstColor: number,
): Layers {
  let [areas, strokes, over] = ['', '', '']
  const isPiled = style.area === 'stacked'
  let piled = series[0]?.values.map(() => 0) ?? []
  series.forEach(({ values, isPointsOnly }, k) => {
    const color = plot.color(firstColor + k)
    const floor = isPiled ? piled : values.map(() => baseOf(plot))
    const tops = values.map((v, i) => (v ?? 0) + (isPiled ? floor[i] : 0))
    if (isPiled) piled = tops
    const on =
      (heights: number[]) =>
      (i: number): Point => [plot.middle(i), plot.level(heights[i])]
    const runs = stretches(values.map(v => v !== null))
    if (style.area) {
      const shapes = runs.map(
        run => `${through([...peaks(run.map(on(tops))), ...peaks(run.map(on(floor))).reverse()])}Z`,
      )
      areas += path(shapes.join(''), color, `fill-opacity="${FILL_OPACITY[style.area]}"`)
    }
    const join = plot.def.smooth && !style.area ? curved : through
    const ends = 'stroke-linejoin="round" stroke-linecap="round"'
    const joined = isPointsOnly ? runs.flat().map(i => [i]) : runs
    const d = joined.flatMap(run => (run.length > 1 ? join(peaks(run.map(on(tops)))) : [])).join('')
    strokes += path(d, 'none', `${stroked(color, 2.2)} ${ends}`)
    // A lone point is a stroke of no length, which its round caps show.
    const alone = joined.flatMap(run => (run.length > 1 ? [] : `${through(run.map(on(tops)))}h0`)).join('')
    strokes += path(alone, 'none', `${stroked(color, 6)} ${ends}`)
    const shown = runs.flat().filter(i => isOnScale(plot.scale, tops[i]))
    const dot = plot.style.dot ?? (values.length > (style.mostMarked ?? Infinity) ? 0 : style.marker)
    if (dot && !isPiled) over += markers(peaks(shown.map(on(tops))), dot, color)
    if (plot.labels)
      for (const i of shown)
        over += labelAt(plot, values[i]!, plot.middle(i), plot.level(tops[i]) + (isPiled ? 10 : -10))
  })
  return { inside: areas + strokes, over }
}

/** From point to point, which a missing one parts. */
export function joinedPoints(points: readonly (Point | null)[], { def }: Plot, color: string): string {
  const runs = stretches(points.map(point => !!point)).map(run => run.map(i => points[i]!))
  const runsOn = (run: readonly Point[]) => run.every(([x], i) => !i || x > run[i - 1][0])
  const lines = runs.map(run => (def.smooth && runsOn(run) ? curved : through)(run))
  return path(lines.join(''), 'none', `${stroked(color, 2.2)} stroke-linejoin="round"`)
}

/** Of the series at that place. `x` gives the pixel of one of `xs`. `ground` is the stroke that the dashes lie on. */
export function trendLine(
  plot: Plot,
  k: number,
  xs: readonly number[],
  values: Values,
  x: (v: number) => number,
  stroke: string,
  ground?: string,
): string {
  const { trendline, fitted } = plot.def
  if (!trendline || !(fitted?.includes(k) ?? true)) return ''
  const points = trendPoints(trendline, xs, values).map((p): Point => [x(p.x), plot.level(p.y)])
  const d = through(points)
  const dashes = path(d, 'none', `class="trendline" ${stroke} stroke-dasharray="5 3"`)
  return (ground ? path(d, 'none', ground) : '') + dashes
}

/** `x` gives the pixel of a category, counted from 0. */
export function errorBars({ def, level }: Plot, values: Values, x: (i: number) => number): string {
  if (!def.errorBars) return ''
  const amount = errorAmount(def.errorBars, values)
  const bars = values.map((v, i) => {
    if (v === null) return ''
    const ends = [v + amount(v), v - amount(v)].map(level)
    const caps = ends.map(y => `${through([[x(i) - CAP, y]])}h${2 * CAP}`).join('')
    return through(ends.map(y => [x(i), y])) + caps
  })
  return path(bars.join(''), 'none', `class="errorbar" ${stroked(ON_PAGE.ink)}`)
}
