// Pies and rings of documents and slides.

import { tr } from '../../../i18n'
import { fitText, label, textWidth } from '../../text'
import { inkOn, ON_PAGE } from '../../theme'
import { valueLabel } from '../valueLabels'
import type { PlainChart, PlainRenderer } from './plot'

interface Slice {
  name: string
  value: number
  fill: string
}

const MOST_SLICES = 6

/** Those of a file's chart stay in its order; ours begin with the largest, and the small ones are taken together. */
function slicesOf({ categories, series, look, colorOf }: PlainChart): Slice[] {
  // Only the first series is drawn. Colours are taken by category before anything is dropped, so
  // in a file's chart a category without a value does not shift the colours of those after it.
  const all = categories.map((name, i) => ({ name, value: series[0].values[i] ?? 0, fill: colorOf(i) }))
  const slices = all.filter(slice => slice.value > 0)
  if (look) return slices
  slices.sort((a, b) => b.value - a.value)
  // One that is left over stands for itself.
  if (slices.length > MOST_SLICES) {
    // Of eight slices the five largest stay and the other three are summed, which makes six again.
    const others = slices.splice(MOST_SLICES - 1)
    slices.push({ name: tr('أخرى'), value: others.reduce((sum, slice) => sum + slice.value, 0), fill: '' })
  }
  // Colours now follow the rank by size, and the summed slice gets its own in place of the empty
  // one.
  return slices.map((slice, i) => ({ ...slice, fill: colorOf(i) }))
}

const HOLE = 0.55 // of a ring's radius

export const slices: PlainRenderer = (chart, top, floor) => {
  const { w, look } = chart
  const pieces = slicesOf(chart)
  const total = pieces.reduce((sum, slice) => sum + slice.value, 0) || 1
  const cx = w / 2
  const cy = top + (floor - top) / 2
  const names = look?.hasLegend ? 0 : 42
  // Names outside need room on both sides, so `names` also narrows the width: 400 by 300 pixels
  // give a radius of 108 with names and 144 with a legend.
  const radius = Math.max(20, Math.min(w - 2 * names, floor - top) / 2 - (names || 6))
  const at = (angle: number, r: number) => [cx + r * Math.cos(angle), cy + r * Math.sin(angle)]
  // Two half circles, because an SVG arc that ends where it starts is not drawn.
  const circle = (r: number) =>
    `M${cx - r} ${cy}A${r} ${r} 0 1 1 ${cx + r} ${cy}A${r} ${r} 0 1 1 ${cx - r} ${cy}Z`
  const shareOf = (value: number) => `${Math.round((value / total) * 100)}%`
  const inside = ({ value, fill }: Slice, middle: number) => {
    if (!look?.labels) return ''
    const text = look.labels === 'percent' ? shareOf(value) : valueLabel(value, look.format)
    const [x, y] = at(middle, radius * (look.isRing ? (1 + HOLE) / 2 : 0.65))
    return label(text, x, y, 'middle', 12, inkOn(fill))
  }

  let angle = -Math.PI / 2
  return pieces
    .map(slice => {
      const { name, value, fill } = slice
      const sweep = (value / total) * 2 * Math.PI
      const arc = (r: number, way: number) => `A${r} ${r} 0 ${sweep > Math.PI ? 1 : 0} ${way} `
      const [from, to] = [angle, angle + sweep]
      const edge = `${at(from, radius).join(' ')}${arc(radius, 1)}${at(to, radius).join(' ')}`
      const inner = radius * HOLE
      // A ring's piece runs clockwise along the outer edge and back along the hole; a pie's starts
      // at the centre.
      const wedge = look?.isRing
        ? `M${edge}L${at(to, inner).join(' ')}${arc(inner, 0)}${at(from, inner).join(' ')}Z`
        : `M${cx} ${cy}L${edge}Z`
      // A single slice takes the full turn, for which `wedge` would collapse. The even-odd fill
      // leaves the inner circle open.
      const whole = circle(radius) + (look?.isRing ? circle(inner) : '')
      const middle = angle + sweep / 2
      // Carries the start of the next slice, so `from`, `to` and `middle` have to be taken before
      // it.
      angle = to
      const piece =
        `<path d="${pieces.length === 1 ? whole : wedge}" fill="${fill}" fill-rule="evenodd"` +
        ' stroke="#ffffff" stroke-width="2"/>'
      if (look?.hasLegend) return piece + inside(slice, middle)
      const [x, y] = at(middle, radius + 14)
      const isRight = Math.cos(middle) >= 0
      const share = look?.labels === 'values' ? ` ${valueLabel(value, look.format)}` : ` ${shareOf(value)}`
      // What the share leaves free up to the picture's edge; only the name is shortened, never the
      // number.
      const room = (isRight ? w - x : x) - 6 - textWidth(share, 12)
      return piece + label(fitText(name, 12, room) + share, x, y, isRight ? 'start' : 'end', 12, ON_PAGE.ink)
    })
    .join('')
}
