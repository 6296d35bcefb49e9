// Lines and areas of documents and slides.

import { stretches } from '../lines'
import { curved, markers, type Point, ringOf, through } from '../marks'
import { type Plot, valueAt } from './plot'

/** Of a dot, in pixels. */
const RADIUS = 4

/**
 * Each stretch of neighbouring numbers becomes a subpath of its own, so a missing value leaves a
 * gap in the line and in the area instead of counting as zero.
 */
export function drawLines(plot: Plot, isFilled = false): string {
  const { categories, series, left, width, yOf, colorOf } = plot
  const band = width / categories.length
  const zero = yOf(0)
  return series
    .map(({ values }, s) => {
      const fill = colorOf(s)
      const at = (i: number): Point => [left + band * (i + 0.5), yOf(values[i]!)]
      const runs = stretches(categories.map((_, i) => typeof values[i] === 'number'))
      const lines = runs.map(run => (plot.look?.isSmooth ? curved : through)(run.map(at)))
      // Goes on from the end of the line down to zero, back to below the run's first point, and
      // closes. This needs a scale that takes in zero, as `areas` has; the one of `lines` may
      // begin above it.
      const areas = runs.map(
        (run, r) => `${lines[r]}L${at(run.at(-1)!)[0]} ${zero}L${at(run[0])[0]} ${zero}Z`,
      )
      const area =
        isFilled &&
        `<path d="${areas.join('')}" fill="${fill}" fill-opacity="${series.length > 1 ? 0.25 : 0.35}"/>`
      const dots = runs.flat().map(at)
      return (
        (area || '') +
        `<path d="${lines.join('')}" fill="none" stroke="${fill}" stroke-width="2" stroke-linejoin="round" stroke-linecap="round"/>` +
        markers(dots, RADIUS, fill, ringOf(dots, RADIUS, 2)) +
        runs
          .flat()
          .map(i => valueAt(plot, values[i]!, at(i)[0], at(i)[1] - 12))
          .join('')
      )
    })
    .join('')
}

/** Areas on each other. */
export function drawPiles(plot: Plot): string {
  const { categories, series, left, width, yOf, colorOf } = plot
  const band = width / categories.length
  // The height reached so far in each category. Each series reads it and then replaces it with its
  // own tops, so the series have to be drawn in their order.
  let floor = categories.map(() => 0)
  return series
    .map(({ values }, s) => {
      // A missing value adds nothing, so later series still rest on what lies below: a floor of
      // [2, 3] with values of [4, null] gives tops of [6, 3].
      const tops = floor.map((height, i) => height + (values[i] ?? 0))
      const at =
        (heights: readonly number[]) =>
        (i: number): Point => [left + band * (i + 0.5), yOf(heights[i])]
      const runs = stretches(categories.map((_, i) => typeof values[i] === 'number'))
      const areas = runs.map(run => `${through([...run.map(at(tops)), ...run.map(at(floor)).reverse()])}Z`)
      const edges = runs.map(run => through(run.map(at(tops))))
      const labels = runs.flat().map(i => {
        const [x, y] = at(tops)(i)
        return valueAt(plot, values[i]!, x, y + 10)
      })
      floor = tops
      return (
        `<path d="${areas.join('')}" fill="${colorOf(s)}" fill-opacity="0.75"/>` +
        `<path d="${edges.join('')}" fill="none" stroke="${colorOf(s)}" stroke-width="2"/>` +
        labels.join('')
      )
    })
    .join('')
}

export function drawPoints(plot: Plot): string {
  const { series, look, yOf, across, colorOf } = plot
  const all = series.map(({ values }, s) =>
    values.map((value, i): Point | null => {
      const x = across?.(s, i) ?? null
      return x === null || value === null ? null : [x, yOf(value)]
    }),
  )
  // Worked out from the points of all series together, so `all` has to be complete before the
  // first series is drawn.
  const ring = ringOf(
    all.flat().filter(point => point !== null),
    RADIUS,
    2,
  )
  return series
    .map(({ values }, s) => {
      const points = all[s]
      const runs = stretches(points.map(point => !!point)).map(run => run.map(i => points[i]!))
      // Smoothing is kept for runs whose x rises at every point; one with x of 1, 3, 2 turns back
      // and is drawn with straight lines.
      const runsOn = (run: readonly Point[]) => run.every(([x], i) => !i || x > run[i - 1][0])
      const lines = runs.map(run => (look?.isSmooth && runsOn(run) ? curved : through)(run))
      // Points without a place stay null here, which `join` writes as nothing.
      const labels = points.map((point, i) => point && valueAt(plot, values[i]!, point[0], point[1] - 12))
      const joined = `<path d="${lines.join('')}" fill="none" stroke="${colorOf(s)}" stroke-width="2" stroke-linejoin="round"/>`
      const dots = markers(runs.flat(), RADIUS, colorOf(s), ring)
      return (look?.isJoined ? joined : '') + dots + labels.join('')
    })
    .join('')
}
