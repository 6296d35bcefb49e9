// The legend: a swatch and a name for each colour, in a row or at the right.

import { highest } from '../../../../common/longLists'
import { textWidth } from '../text'
import type { ChartSettings } from './context'
import { type Box, ON_PAGE, rect, text } from './marks'
import type { ChartStyle } from './styles'

/** Where it stands: a single series needs none unless somebody wants it. */
export const legendPlace = ({ legend }: ChartSettings, isBySlice: boolean, seriesCount: number) =>
  legend ?? (isBySlice || seriesCount > 1 ? 'bottom' : 'none')

export interface LegendSpec {
  place: NonNullable<ChartSettings['legend']>
  names: readonly string[]
  color: (i: number) => string
}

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

/** As few rows, equally long, as have room for entries of these widths. */
function rowsOf(widths: readonly number[], W: number): number[][] {
  const places = [...widths.keys()]
  for (let count = 1; ; count++) {
    const length = Math.ceil(places.length / count)
    const rows = Array.from({ length: Math.ceil(places.length / length) }, (_, row) =>
      places.slice(row * length, (row + 1) * length),
    )
    const isWide = (row: number[]) => row.reduce((sum, i) => sum + widths[i], 0) > W
    if (length === 1 || !rows.some(isWide)) return rows
  }
}

/** `top` is the height of the title. `free` is what remains for the chart. */
export function drawLegend(
  { place, names, color }: LegendSpec,
  { legend, frame, names: { cut } }: ChartStyle,
  W: number,
  H: number,
  top: number,
): { body: string; free: Box } {
  const free = {
    left: frame.left,
    right: W - frame.right,
    top: top + frame.top,
    bottom: H - frame.bottom,
  }
  if (place === 'none') return { body: '', free }
  const { size, mark, corner } = legend
  const [leastGap, usualGap] = legend.gap
  const entry = (i: number, x: number, y: number, room = W) =>
    rect(x, y - mark / 2, mark, mark, color(i), `rx="${corner}"`) +
    text(
      cut(names[i], size, Math.min(room, W - x - legend.name)),
      x + legend.name,
      y,
      'start',
      size,
      ON_PAGE.ink,
    )
  /** Says that there are more than the picture has room for. */
  const more = (x: number, y: number, count: number) => text(`… +${count}`, x, y, 'start', size, ON_PAGE.ink)
  const widths = names.map(name => textWidth(name, size))
  let body = ''
  const isBeside = place === 'right' && !(legend.areWhole && ROW * names.length > H - top)
  if (isBeside) {
    const width = Math.min(0.35 * W, highest(widths) + 34)
    const room = H - 10 - (top + 14)
    const step = Math.min(ROW, Math.max(LEAST_ROW, room / (names.length - 1 || 1)))
    const fits = Math.floor(room / step + 1e-9) + 1
    const shown = names.length > fits ? fits - 1 : names.length
    const first = legend.isCentred ? (top + H - step * (shown - 1)) / 2 : top + 14
    const x = W - width + 22 - legend.name
    for (let i = 0; i < shown; i++) body += entry(i, x, first + i * step, width - legend.name - usualGap / 2)
    if (shown < names.length) body += more(x + legend.name, first + shown * step, names.length - shown)
    return { body, free: { ...free, right: free.right - width } }
  }
  const taken = legend.name + leastGap // beside a name
  const most = Math.max(1, Math.floor((MOST_OF_HEIGHT * H) / ROW))
  const whole = rowsOf(
    widths.map(width => width + taken),
    W,
  )
  const isWhole = legend.areWhole && whole.length <= most
  const rows = isWhole
    ? whole
    : rowsOf(
        widths.map(width => Math.min(width, LEAST_NAME) + taken),
        W,
      )
  const shown = rows.length > most ? rows.slice(0, Math.max(1, most - 1)) : rows
  const height = ROW * (Math.min(rows.length, most) - 1)
  const first = place === 'top' ? top + 8 : H - 11 - height
  shown.forEach((row, r) => {
    const own = row.map(i => widths[i])
    const widest = widestIn(W - taken * row.length, own)
    const least = own.map(width => Math.min(width, widest) + taken)
    const spare = least.reduce((rest, step) => rest - step, W)
    const gap = Math.min(usualGap - leastGap, Math.max(0, spare / row.length))
    let x = Math.max(6, (spare - gap * row.length) / 2)
    row.forEach((i, at) => {
      body += entry(i, x, first + r * ROW, widest)
      x += least[at] + gap
    })
  })
  if (shown.length < rows.length)
    body += more(W / 2, first + shown.length * ROW, rows.slice(shown.length).flat().length)
  return {
    body,
    free: place === 'top' ? { ...free, top: top + 26 + height } : { ...free, bottom: H - 28 - height },
  }
}
