// Radar charts: a spoke for each category, and a closed line for each series.

import { centreOf, type Renderer, shorterSide } from './context'
import { nums } from './data'
import { fitted, line, NOON, ON_PAGE, type Point, path, polar, stroked, TURN, text, through } from './marks'
import { labelStride, mapping, scaleOver, ticks } from './scale'
import { labelAt, tickOf } from './valueLabels'

/** Runs of neighbours, which a missing value parts. */
function runsAround(points: readonly (Point | null)[]): Point[][] {
  // Starts just after the first gap, so that a run passing from the last category to the first
  // stays in one piece: [A, null, B, C] is read as B, C, A, null and gives one run. Without a gap
  // the index is -1 and the order stays.
  const gap = points.indexOf(null)
  const runs: Point[][] = [[]]
  for (const point of [...points.slice(gap + 1), ...points.slice(0, gap + 1)])
    if (point) runs.at(-1)!.push(point)
    else runs.push([])
  return runs.filter(run => run.length)
}

export const radar =
  (look: 'outline' | 'filled'): Renderer =>
  ({ categories, series }, context) => {
    const scale = scaleOver(series.flatMap(({ values }) => nums(values)))
    const centre = centreOf(context)
    const radius = Math.max(10, shorterSide(context) / 2 - 22)
    // The centre stands for the scale's lowest value, which is below zero where there are negative
    // ones.
    const reach = mapping(scale, 0, radius)
    const at = (i: number, v: number) => polar(centre, reach(v), NOON + (i / categories.length) * TURN)
    const closed = (valueAt: (i: number) => number) =>
      `${through(categories.map((_, i) => at(i, valueAt(i))))}Z`
    let [body, labels] = ['', '']
    for (const v of ticks(scale)) {
      // Zero gets a ring of its own only where the scale goes below it, and keeps it without
      // gridlines; otherwise zero is the centre itself.
      const isZero = !v && !!scale.lo
      const ring = closed(() => v)
      if (isZero || context.def.gridlines !== false)
        body += path(ring, 'none', stroked(isZero ? ON_PAGE.muted : ON_PAGE.grid))
      body += text(tickOf(context, v, scale), centre[0] - 4, at(0, v)[1], 'end', 9)
    }
    // Where 44 names fit around the circle, 50 categories give a stride of 2, and those skipped
    // lose their spoke along with their name.
    const stride = labelStride(categories.length, TURN * radius, 14)
    for (let i = 0; i < categories.length; i += stride) {
      const [x, y] = at(i, scale.hi + 0.12 * (scale.hi - scale.lo))
      const anchor = Math.abs(x - centre[0]) <= 4 ? 'middle' : x > centre[0] ? 'start' : 'end'
      const [before, after] = [x - context.left, context.right - x]
      // A centred name grows both ways, so the nearer edge limits it: 60 and 100 pixels leave 120.
      const room = { start: after, end: before, middle: 2 * Math.min(before, after) }[anchor]
      const name = text(fitted(categories[i], room), x, y, anchor, 11, ON_PAGE.ink)
      body += line(centre, at(i, scale.hi), ON_PAGE.grid) + name
    }
    series.forEach(({ values }, k) => {
      const color = context.color(k)
      const points = categories.map((_, i) => (typeof values[i] === 'number' ? at(i, values[i]) : null))
      const isWhole = !points.includes(null)
      const runs = runsAround(points)
      const several = runs.filter(run => run.length > 1)
      const outline = several.map(run => through(run) + (isWhole ? 'Z' : '')).join('')
      // With a gap, each run is closed through the centre, so the fill does not reach across the
      // missing categories.
      const inside = isWhole ? outline : several.map(run => `${through([centre, ...run])}Z`).join('')
      const ends = 'stroke-linejoin="round" stroke-linecap="round"'
      if (look === 'filled') body += path(inside, color, 'fill-opacity="0.35"')
      body += path(outline, 'none', `${stroked(color, 2)} ${ends}`)
      // A point without neighbours has no line to show it. A stroke of no length with round caps
      // appears as a dot.
      const alone = runs.flatMap(run => (run.length > 1 ? [] : `${through(run)}h0`)).join('')
      body += path(alone, 'none', `${stroked(color, 6)} ${ends}`)
      if (context.labels)
        points.forEach((point, i) => {
          if (point) labels += labelAt(context, values[i]!, point[0], point[1] - 8)
        })
    })
    return body + labels
  }
