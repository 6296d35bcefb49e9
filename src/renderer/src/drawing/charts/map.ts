// Map charts: countries shaded by the numbers beside their names.

import { trWith } from '../../i18n'
import { esc } from '../svg'
import { lift } from '../theme'
import type { Renderer } from './context'
import { type ChartData, sum } from './data'
import { apartLabels } from './labels'
import {
  type Box,
  fixed,
  group,
  INK,
  type Point,
  polar,
  rect,
  stroked,
  TURN,
  text,
  WHITE,
  widthOf,
} from './marks'
import { labelOf } from './valueLabels'
import { loadedWorld, type World } from './worldLoading'

const NO_TOTAL = '#e8ebee'
/**
 * In pixels of the picture, since dots are drawn outside the scaled group and keep their size at
 * any zoom.
 */
const DOT_RADIUS = 2.5
/** More lines to figures beside their countries would hide the map. */
const MOST_BESIDE = 16
/** Where such a figure may stand from the middle of its country, the nearest first. */
const BESIDE = [16, 26, 38, 52, 68, 86, 106, 130].map(distance =>
  Array.from({ length: 16 }, (_, i): Point => {
    const [x, y] = polar([0, 0], distance, (i / 16) * TURN)
    // Doubling x makes each ring an ellipse, as labels are wider than high: at distance 16 the
    // places run from 32 px at the side to 16 px above or below.
    return [2 * x, y]
  }),
)

/**
 * Both maps are keyed by country code and filled together, so a code with a total has a name too.
 */
interface Totals {
  totals: Map<string, number>
  /** As the data has them. */
  names: Map<string, string>
  unknown: number
}

function totalsOf(world: World, data: ChartData): Totals {
  const { countries, dots } = world.worldShapes()
  const drawn = new Set([...countries.map(({ id }) => id), ...dots.keys()])
  const totals = new Map<string, number>()
  const names = new Map<string, string>()
  let unknown = 0
  data.categories.forEach((name, i) => {
    const [code, v] = [world.countryCode(name), data.series[0]?.values[i]]
    // Counts rows, not distinct names, and does so even if the row has no value. A known country
    // without a value is neither counted nor given a total.
    if (!code || !drawn.has(code)) unknown++
    else if (typeof v === 'number') {
      // Rows that name the same country add up: 3 and 4 give 7, under the name of the first.
      totals.set(code, (totals.get(code) ?? 0) + v)
      names.set(code, names.get(code) ?? name)
    }
  })
  return { totals, names, unknown }
}

interface Country {
  name: string
  v: number
  at: Point
  /** Pixels. */
  width: number
}

/** On each country that has the room, and beside the others, with their names. */
function figures(countries: readonly Country[], room: Box, figureOf: (v: number) => string): string {
  // One writer for both passes, because it remembers the boxes taken: figures beside countries
  // then avoid those already written on them.
  const write = apartLabels()
  const letters = { size: 10, ink: INK, weight: 600 }
  let body = ''
  // The filter also writes. A country stays in the list if its figure is wider than it is, or if
  // write returned nothing because the place was taken.
  const small = countries.filter(({ v, at, width }) => {
    const figure = widthOf(figureOf(v)) > width ? '' : write([figureOf(v)], [at], letters)
    body += figure
    return !figure
  })
  if (small.length > MOST_BESIDE) return body
  const marks = small.map(({ at: [x, y], width }): Box => {
    const half = Math.max(3, width / 3)
    return { left: x - half, right: x + half, top: y - half, bottom: y + half }
  })
  const middle = [0, 1].map(axis => sum(small.map(({ at }) => at[axis])) / small.length)
  for (const { name, v, at } of small) {
    // Grows with the distance of a place in the direction away from the middle of the small
    // countries, so labels spread outwards. Sorting stays within a ring, so nearer rings still
    // come first. A lone country is itself the middle: all compare equal and the order stays.
    const outward = ([x, y]: Point) => x * (at[0] - middle[0]) + y * (at[1] - middle[1])
    const places = BESIDE.flatMap(ring => ring.toSorted((a, b) => outward(b) - outward(a)))
    body += write(
      [name, figureOf(v)],
      places.map(([x, y]): Point => [at[0] + x, at[1] + y]),
      letters,
      { mark: at, room, marks },
    )
  }
  return body
}

/** Blank until the world is loaded. */
export const map: Renderer = (data, context) => {
  const { left, top, right, bottom, color, labels } = context
  const figureOf = (v: number) => labelOf(context, v)
  const world = loadedWorld()
  if (!world) return ''
  // It reaches nearer to the picture's edges than other kinds.
  const [W, H, head] = [left + right, bottom + 6, top - 4]
  const { totals, names, unknown } = totalsOf(world, data)
  // Without totals, Math.min and Math.max would give infinities, so the scale runs from 0 to 1.
  const [least, most] = totals.size ? [Math.min(...totals.values()), Math.max(...totals.values())] : [0, 1]
  // Totals of 10, 60 and 110 get shares of 0.6, 0.3 and 0. Equal ends get 0, which avoids dividing
  // by zero.
  const shade = (v: number) => lift(color(0), 255, most === least ? 0 : (0.6 * (most - v)) / (most - least))
  const shape = (tag: string, attributes: string, name: string, v: number | undefined) => {
    const [fill, tip] = v === undefined ? [NO_TOTAL, name] : [shade(v), `${name}: ${figureOf(v)}`]
    return `<${tag} ${attributes} fill="${fill}"><title>${esc(tip)}</title></${tag}>`
  }

  const { w, h, countries, dots } = world.worldShapes()
  const [roomW, roomH] = [Math.max(10, W - 10), Math.max(10, H - head - 30)]
  const zoom = Math.min(roomW / w, roomH / h)
  const [x0, y0] = [5 + (roomW - w * zoom) / 2, head + (roomH - h * zoom) / 2]
  // The stroke is scaled with the shapes, hence the division: at zoom 0.5 a width of 1 is drawn as
  // 0.5 px.
  let body = group(
    `transform="translate(${fixed(x0)} ${fixed(y0)}) scale(${zoom.toFixed(4)})" ${stroked(WHITE, Number(fixed(0.5 / zoom)))}`,
    countries.map(({ id, name, d }) => shape('path', `d="${d}"`, name, totals.get(id))).join(''),
  )
  // Figures lie outside the scaled group and need places in pixels. A country known only as a dot
  // has width 0, so its figure goes beside it.
  const placed = [...totals].flatMap(([code, v]): Country[] => {
    const country = countries.find(({ id }) => id === code)
    const at = country?.at ?? dots.get(code)?.at
    if (!at) return []
    const place: Point = [x0 + at[0] * zoom, y0 + at[1] * zoom]
    return [{ name: names.get(code)!, v, at: place, width: (country?.width ?? 0) * zoom }]
  })
  const values = labels ? figures(placed, { left: 4, right: W - 4, top: head, bottom: H - 26 }, figureOf) : ''
  // On a ground of their own they can be read across borders.
  body += group(`${stroked(WHITE, 2.5)} stroke-linejoin="round" paint-order="stroke"`, values)
  for (const [code, v] of totals) {
    const dot = dots.get(code)
    if (!dot) continue
    const place = `cx="${fixed(x0 + dot.at[0] * zoom)}" cy="${fixed(y0 + dot.at[1] * zoom)}" r="${DOT_RADIUS}"`
    body += shape('circle', `${place} ${stroked(INK, 0.5)}`, dot.name, v)
  }

  const stops = [least, most].map((v, i) => `<stop offset="${i}" stop-color="${shade(v)}"/>`).join('')
  const note = trWith('غير معروف: {0} اسم', unknown)
  // The note shares the row of the least figure only if both fit left of the scale; otherwise it
  // moves up 16 px. With W at 600 the limit is 214, which leaves the two texts less than 206 px.
  const isBesideScale = 8 + widthOf(note + figureOf(least)) < W / 2 - 86
  return [
    body,
    `<linearGradient id="mapScale">${stops}</linearGradient>`,
    rect(W / 2 - 80, H - 21, 160, 10, 'url(#mapScale)', 'rx="3"'),
    text(figureOf(least), W / 2 - 86, H - 16, 'end'),
    text(figureOf(most), W / 2 + 86, H - 16, 'start'),
    unknown ? text(note, 8, H - (isBesideScale ? 16 : 32), 'start', 10) : '',
  ].join('')
}
