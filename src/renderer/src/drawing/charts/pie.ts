// Pies and doughnuts.

import { inkOn } from '../theme'
import { type ChartContext, centreOf, type Renderer } from './context'
import { amounts, sum } from './data'
import { NOON, ON_PAGE, type Point, path, polar, sector, stroked, TURN, text, WHITE, widthOf } from './marks'
import { labelOf } from './valueLabels'

const SIZE = 11
/** Pixels around a pie whose slices have their names beside them. */
const BESIDE = 42

/** What a slice is called, with its share, in the room that is left at its side. */
function nameBeside(
  name: string,
  label: string,
  [x, y]: Point,
  { left, right, style }: ChartContext,
  isRight: boolean,
): string {
  const { size, cut } = style.names
  const room = (isRight ? right - x : x - left) - 6 - (widthOf(` ${label}`) * size) / 11
  return text(`${cut(name, size, room)} ${label}`, x, y, isRight ? 'start' : 'end', size, ON_PAGE.ink)
}

/** `hole` is the inner radius as a share of the outer. */
export const pie =
  (hole: number): Renderer =>
  (data, context) => {
    const { def, style, color, left, top, right, bottom } = context
    const values = amounts(data)
    const total = sum(values) || 1
    const centre = centreOf(context)
    const isNamed = style.areSlicesNamed && def.legend === 'none'
    const outer = isNamed
      ? Math.max(20, Math.min(right - left - 2 * BESIDE, bottom - top) / 2 - BESIDE)
      : Math.max(10, Math.min(right - 20, bottom - top) / 2 - 6)
    const labelRadius = outer * (hole ? (1 + hole) / 2 : 0.65)
    let [slices, labels, angle] = ['', '', NOON]
    values.forEach((value, i) => {
      if (!value) return
      const sweep = (value / total) * TURN
      const middle = angle + sweep / 2
      // An outline would cover a slice that is thinner than it.
      const outline = sweep * outer > 2 ? stroked(WHITE, 2) : ''
      slices += path(sector(centre, hole * outer, outer, angle, angle + sweep), color(i), outline)
      const label = def.labelValues ? labelOf(context, value) : `${Math.round((value / total) * 100)}%`
      if (isNamed)
        labels += nameBeside(
          data.categories[i],
          label,
          polar(centre, outer + 14, middle),
          context,
          Math.cos(middle) >= 0,
        )
      else if (def.labels !== false && (sweep > 0.25 || style.labels.areAll))
        labels += text(label, ...polar(centre, labelRadius, middle), 'middle', SIZE, inkOn(color(i)), 600)
      angle += sweep
    })
    return slices + labels
  }
