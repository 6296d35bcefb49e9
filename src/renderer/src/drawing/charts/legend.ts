// The legend: a swatch and a name for each colour, in a row or at the right.

import { highest } from '../../../../common/longLists'
import type { ChartSettings } from './context'
import { type Box, fitted, INK, rect, text, widthOf } from './marks'

/** Where it stands: a single series needs none unless somebody wants it. */
export const legendPlace = ({ legend }: ChartSettings, isBySlice: boolean, seriesCount: number) =>
  legend ?? (isBySlice || seriesCount > 1 ? 'bottom' : 'none')

export interface LegendSpec {
  place: NonNullable<ChartSettings['legend']>
  names: readonly string[]
  color: (i: number) => string
}

const ENTRY = 30 // px that an entry of a row takes beside its name
const LEAST_NAME = 72 // px: names cut shorter could not be told apart
const ROW = 18
const LEAST_ROW = 12
/** What rows of entries may take of the picture. */
const MOST_OF_HEIGHT = 0.35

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

/** As few rows, equally long, as let every name be told apart. */
function rowsOf(widths: readonly number[], W: number): number[][] {
  const places = [...widths.keys()]
  for (let count = 1; ; count++) {
    const length = Math.ceil(places.length / count)
    const rows = Array.from({ length: Math.ceil(places.length / length) }, (_, row) =>
      places.slice(row * length, (row + 1) * length),
    )
    const isWide = (row: number[]) =>
      row.reduce((sum, i) => sum + Math.min(widths[i], LEAST_NAME) + ENTRY, 0) > W
    if (length === 1 || !rows.some(isWide)) return rows
  }
}

/** `top` is the height of the title. `free` is what remains for the chart. */
export function drawLegend(
  { place, names, color }: LegendSpec,
  W: number,
  H: number,
  top: number,
): { body: string; free: Box } {
  const free = { left: 10, right: W - 10, top: top + 4, bottom: H - 6 }
  if (place === 'none') return { body: '', free }
  const entry = (i: number, x: number, y: number, gap: number, room = W) =>
    rect(x, y - 5, 10, 10, color(i), 'rx="2"') +
    text(fitted(names[i], Math.min(room, W - x - gap)), x + gap, y, 'start', 11, INK)
  /** Says that there are more than the picture has room for. */
  const more = (x: number, y: number, count: number) => text(`… +${count}`, x, y, 'start', 11, INK)
  const widths = names.map(widthOf)
  let body = ''
  if (place === 'right') {
    const width = Math.min(0.35 * W, highest(widths) + 34)
    const room = H - 10 - (top + 14)
    const step = Math.min(ROW, Math.max(LEAST_ROW, room / (names.length - 1 || 1)))
    const fits = Math.floor(room / step + 1e-9) + 1
    const shown = names.length > fits ? fits - 1 : names.length
    for (let i = 0; i < shown; i++) body += entry(i, W - width + 6, top + 14 + i * step, 16)
    if (shown < names.length) body += more(W - width + 22, top + 14 + shown * step, names.length - shown)
    return { body, free: { ...free, right: free.right - width } }
  }
  const rows = rowsOf(widths, W)
  const most = Math.max(1, Math.floor((MOST_OF_HEIGHT * H) / ROW))
  const shown = rows.length > most ? rows.slice(0, Math.max(1, most - 1)) : rows
  const height = ROW * (Math.min(rows.length, most) - 1)
  const first = place === 'top' ? top + 8 : H - 11 - height
  shown.forEach((row, r) => {
    const own = row.map(i => widths[i])
    const widest = widestIn(W - ENTRY * row.length, own)
    const steps = own.map(width => Math.min(width, widest) + ENTRY)
    let x = Math.max(6, steps.reduce((rest, step) => rest - step, W) / 2)
    row.forEach((i, at) => {
      body += entry(i, x, first + r * ROW, 15, widest)
      x += steps[at]
    })
  })
  if (shown.length < rows.length)
    body += more(W / 2, first + shown.length * ROW, rows.slice(shown.length).flat().length)
  return {
    body,
    free: place === 'top' ? { ...free, top: top + 26 + height } : { ...free, bottom: H - 28 - height },
  }
}
