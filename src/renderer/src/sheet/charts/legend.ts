// The legend: a swatch and a name for each colour, in a row or at the right.

import type { ChartDef } from '../model/records'
import { type Box, fitted, INK, rect, text, widthOf } from './marks'

/** Where it stands: a single series needs none unless somebody wants it. */
export const legendPlace = ({ legend }: ChartDef, isBySlice: boolean, seriesCount: number) =>
  legend ?? (isBySlice || seriesCount > 1 ? 'bottom' : 'none')

export interface LegendSpec {
  place: NonNullable<ChartDef['legend']>
  names: readonly string[]
  color: (i: number) => string
}

const ENTRY = 30 // px that an entry of a row takes beside its name
const LEAST_NAME = 48 // px: names cut shorter could not be told apart

/** The width to which the longest names give way, so that the short ones stay whole. */
function widestIn(room: number, widths: readonly number[]): number {
  let rest = room
  for (const [i, width] of widths.toSorted((a, b) => a - b).entries()) {
    const share = rest / (widths.length - i)
    if (width > share) return Math.max(LEAST_NAME, share)
    rest -= width
  }
  return Number.POSITIVE_INFINITY
}

/** `top` is the height of the title. `free` is what remains for the chart. */
export function drawLegend(
  { place, names, color }: LegendSpec,
  W: number,
  H: number,
  top: number,
): { body: string; free: Box } {
  const free = {
    left: 10,
    right: W - 10,
    top: top + (place === 'top' ? 26 : 4),
    bottom: H - (place === 'bottom' ? 28 : 6),
  }
  if (place === 'none') return { body: '', free }
  const entry = (i: number, x: number, y: number, gap: number, room = W) =>
    rect(x, y - 5, 10, 10, color(i), 'rx="2"') +
    text(fitted(names[i], Math.min(room, W - x - gap)), x + gap, y, 'start', 11, INK)
  const widths = names.map(widthOf)
  let body = ''
  if (place === 'right') {
    const width = Math.min(0.35 * W, Math.max(...widths) + 34)
    for (let i = 0, y = top + 14; i < names.length && y <= H - 10; i++, y += 18)
      body += entry(i, W - width + 6, y, 16)
    return { body, free: { ...free, right: free.right - width } }
  }
  const y = place === 'top' ? top + 8 : H - 11
  const widest = widestIn(W - ENTRY * names.length, widths)
  const steps = widths.map(width => Math.min(width, widest) + ENTRY)
  let x = Math.max(6, steps.reduce((rest, step) => rest - step, W) / 2)
  for (let i = 0; i < names.length && x <= W - 20; x += steps[i++]) body += entry(i, x, y, 15, widest)
  return { body, free }
}
