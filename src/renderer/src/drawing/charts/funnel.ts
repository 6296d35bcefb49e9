// Funnels: a centred bar for each stage.

import type { Renderer } from './context'
import { amounts } from './data'
import { ON_PAGE, rect, text, WHITE } from './marks'
import { labelStride } from './scale'
import { labelOf } from './valueLabels'

export const funnel: Renderer = (data, context) => {
  const { categories } = data
  const { top, right, bottom } = context
  const values = amounts(data)
  const most = values.reduce((a, b) => Math.max(a, b)) || 1
  const left =
    context.left +
    Math.min(120, 7 * categories.reduce((length, name) => Math.max(length, name.length), 0) + 12)
  const [centre, h] = [(left + right) / 2, (bottom - top) / values.length]
  const gap = h > 4 ? 1 : 0
  const stride = labelStride(values.length, bottom - top, 11)
  const rows = values.map((v, i) => {
    const [w, y] = [(v / most) * (right - left), top + (i + 0.5) * h]
    const stage = rect(centre - w / 2, y - h / 2 + gap, w, h - 2 * gap, context.color(0))
    if (i % stride) return stage
    const ink = w > 7 * labelOf(context, v).length ? WHITE : ON_PAGE.ink
    const value = data.series[0].values[i]
    const label =
      context.labels && value !== null ? text(labelOf(context, value), centre, y, 'middle', 11, ink, 600) : ''
    return stage + text(categories[i], left - 6, y, 'end', 11, ON_PAGE.ink) + label
  })
  return rows.join('')
}
