// Radar charts: a spoke for each category, and a closed line for each series.

import { centreOf, type Renderer, shorterSide } from './context'
import { nums } from './data'
import { GRID, INK, line, NOON, path, polar, stroked, TURN, text, through } from './marks'
import { compact, labelStride, scaleOver, ticks } from './scale'

export const radar =
  (look: 'outline' | 'filled'): Renderer =>
  ({ categories, series }, context) => {
    const scale = scaleOver(series.flatMap(({ values }) => nums(values).map(v => Math.max(0, v))))
    const centre = centreOf(context)
    const radius = Math.max(10, shorterSide(context) / 2 - 22)
    const at = (i: number, v: number) =>
      polar(centre, (v / scale.hi) * radius, NOON + (i / categories.length) * TURN)
    const closed = (valueAt: (i: number) => number) =>
      `${through(categories.map((_, i) => at(i, valueAt(i))))}Z`
    let body = ''
    for (const v of ticks(scale))
      body +=
        path(
          closed(() => v),
          'none',
          stroked(GRID),
        ) + text(compact(v), centre[0] - 4, at(0, v)[1], 'end', 9)
    const stride = labelStride(categories.length, TURN * radius, 14)
    for (let i = 0; i < categories.length; i += stride) {
      const [x, y] = at(i, 1.12 * scale.hi)
      const anchor = Math.abs(x - centre[0]) <= 4 ? 'middle' : x > centre[0] ? 'start' : 'end'
      body += line(centre, at(i, scale.hi), GRID) + text(categories[i], x, y, anchor, 11, INK)
    }
    series.forEach(({ values }, k) => {
      const color = context.color(k)
      const stroke = `${stroked(color, 2)} stroke-linejoin="round" stroke-linecap="round" fill-opacity="0.35"`
      body += path(
        closed(i => values[i] ?? 0),
        look === 'filled' ? color : 'none',
        stroke,
      )
    })
    return body
  }
