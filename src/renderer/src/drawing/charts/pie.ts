// Pies and doughnuts.

import { inkOn } from '../theme'
import { centreOf, type Renderer } from './context'
import { amounts, sum } from './data'
import { NOON, path, polar, sector, stroked, TURN, text, WHITE } from './marks'
import { compact } from './scale'

/** `hole` is the inner radius as a share of the outer. */
export const pie =
  (hole: number): Renderer =>
  (data, context) => {
    const { def, color, top, right, bottom } = context
    const values = amounts(data)
    const total = sum(values) || 1
    const centre = centreOf(context)
    const outer = Math.max(10, Math.min(right - 20, bottom - top) / 2 - 6)
    const labelRadius = outer * (hole ? (1 + hole) / 2 : 0.65)
    let [slices, labels, angle] = ['', '', NOON]
    values.forEach((value, i) => {
      if (!value) return
      const sweep = (value / total) * TURN
      // An outline would cover a slice that is thinner than it.
      const outline = sweep * outer > 2 ? stroked(WHITE, 2) : ''
      slices += path(sector(centre, hole * outer, outer, angle, angle + sweep), color(i), outline)
      if (def.labels !== false && sweep > 0.25) {
        const at = polar(centre, labelRadius, angle + sweep / 2)
        const label = def.labelValues ? compact(value) : `${Math.round((value / total) * 100)}%`
        labels += text(label, ...at, 'middle', 11, inkOn(color(i)), 600)
      }
      angle += sweep
    })
    return slices + labels
  }
