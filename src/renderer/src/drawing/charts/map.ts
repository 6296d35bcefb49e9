// Map charts: countries shaded by the numbers beside their names.

import { trWith } from '../../i18n'
import { esc } from '../svg'
import { lift } from '../theme'
import type { Renderer } from './context'
import type { ChartData } from './data'
import { apartLabels } from './labels'
import { fixed, group, INK, rect, stroked, text, WHITE, widthOf } from './marks'
import { compact } from './scale'
import { loadedWorld, type World } from './worldLoading'

const NO_TOTAL = '#e8ebee'
const DOT_RADIUS = 2.5

function totalsOf(world: World, data: ChartData): { totals: Map<string, number>; unknown: number } {
  const { countries, dots } = world.worldShapes()
  const drawn = new Set([...countries.map(({ id }) => id), ...dots.keys()])
  const totals = new Map<string, number>()
  let unknown = 0
  data.categories.forEach((name, i) => {
    const [code, v] = [world.countryCode(name), data.series[0]?.values[i]]
    if (!code || !drawn.has(code)) unknown++
    else if (typeof v === 'number') totals.set(code, (totals.get(code) ?? 0) + v)
  })
  return { totals, unknown }
}

/** Blank until the world is loaded. */
export const map: Renderer = (data, { left, top, right, bottom, color, labels }) => {
  const world = loadedWorld()
  if (!world) return ''
  // It reaches nearer to the picture's edges than other kinds.
  const [W, H, head] = [left + right, bottom + 6, top - 4]
  const { totals, unknown } = totalsOf(world, data)
  const [least, most] = totals.size ? [Math.min(...totals.values()), Math.max(...totals.values())] : [0, 1]
  const shade = (v: number) => lift(color(0), 255, most === least ? 0 : (0.6 * (most - v)) / (most - least))
  const shape = (tag: string, attributes: string, name: string, v: number | undefined) => {
    const [fill, tip] = v === undefined ? [NO_TOTAL, name] : [shade(v), `${name}: ${compact(v)}`]
    return `<${tag} ${attributes} fill="${fill}"><title>${esc(tip)}</title></${tag}>`
  }

  const { w, h, countries, dots } = world.worldShapes()
  const [roomW, roomH] = [Math.max(10, W - 10), Math.max(10, H - head - 30)]
  const zoom = Math.min(roomW / w, roomH / h)
  const [x0, y0] = [5 + (roomW - w * zoom) / 2, head + (roomH - h * zoom) / 2]
  let body = group(
    `transform="translate(${fixed(x0)} ${fixed(y0)}) scale(${zoom.toFixed(4)})" ${stroked(WHITE, Number(fixed(0.5 / zoom)))}`,
    countries.map(({ id, name, d }) => shape('path', `d="${d}"`, name, totals.get(id))).join(''),
  )
  const write = apartLabels()
  let values = ''
  for (const { id, at, width } of countries) {
    const v = totals.get(id)
    if (!labels || v === undefined || widthOf(compact(v)) > width * zoom + 4) continue
    values += write([compact(v)], [[x0 + at[0] * zoom, y0 + at[1] * zoom]], {
      size: 10,
      ink: INK,
      weight: 600,
    })
  }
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
  const isBesideScale = 8 + widthOf(note + compact(least)) < W / 2 - 86
  return [
    body,
    `<linearGradient id="mapScale">${stops}</linearGradient>`,
    rect(W / 2 - 80, H - 21, 160, 10, 'url(#mapScale)', 'rx="3"'),
    text(compact(least), W / 2 - 86, H - 16, 'end'),
    text(compact(most), W / 2 + 86, H - 16, 'start'),
    unknown ? text(note, 8, H - (isBesideScale ? 16 : 32), 'start', 10) : '',
  ].join('')
}
