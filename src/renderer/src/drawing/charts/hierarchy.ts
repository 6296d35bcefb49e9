// The kinds that show parts within groups: treemap and sunburst.

import { inkOn } from '../theme'
import { type ChartContext, centreOf, type Renderer, shorterSide } from './context'
import { amounts, type ChartData, carried, sum } from './data'
import { apartLabels, halfSize } from './labels'
import {
  fitted,
  fixed,
  group,
  INK,
  NOON,
  type Point,
  path,
  polar,
  rect,
  sector,
  stroked,
  TURN,
  text,
  WHITE,
  widthOf,
} from './marks'
import { labelOf } from './valueLabels'

export interface Tile {
  x: number
  y: number
  w: number
  h: number
}

interface Part {
  name: string
  /** Its share of the whole: what lies below zero takes no room. */
  v: number
  /** What is written on it. */
  amount: number
}

interface Group extends Part {
  items: Part[]
}

const OUTLINE = stroked(WHITE, 1.5)
/** Pixels that a tile needs for a line of text, and a name to be told from others. */
const [LEAST_TILE, LEAST_NAME] = [14, 24]
const isNested = ({ levels = [] }: ChartData) => levels.length >= 2
const sizes = (parts: readonly Part[]) => parts.map(({ v }) => v)

function groupsOf(data: ChartData): Group[] {
  const groups = new Map<string | number, Group>()
  const shares = amounts(data)
  const { levels = [] } = data
  const parents = isNested(data) ? carried(levels)[0] : undefined
  data.series[0].values.forEach((amount, i) => {
    if (!amount) return
    const v = shares[i]
    // One without a name of its own has that of the level around it.
    const name = data.categories[i] || (levels.findLast(level => level[i])?.[i] ?? '')
    const parent = parents?.[i]
    const group = groups.get(parent ?? i) ?? { name: parent ?? name, v: 0, amount: 0, items: [] }
    groups.set(parent ?? i, group)
    if (v) group.items.push({ name, v, amount })
    group.v += v
    group.amount += amount
  })
  return [...groups.values()].filter(({ v }) => v)
}

/** Of the colours, where several parts share one. */
export const groupNames = (data: ChartData): string[] =>
  isNested(data) ? groupsOf(data).map(({ name }) => name) : []

/** A tile for each value, in their order, as near to squares as rows of them can be. */
export function squarify(values: readonly number[], whole: Tile): Tile[] {
  const scale = (whole.w * whole.h) / (sum(values) || 1)
  const parts = values.map((v, index) => ({ index, area: v * scale })).sort((a, b) => b.area - a.area)
  const tiles: Tile[] = []
  let { x, y, w, h } = whole
  for (let first = 0, end = 1; first < parts.length; first = end++) {
    const side = Math.min(w, h) || 1
    const worst = (total: number, least: number) =>
      Math.max((side ** 2 * parts[first].area) / total ** 2, total ** 2 / (side ** 2 * least))
    let total = parts[first].area
    while (
      end < parts.length &&
      worst(total + parts[end].area, parts[end].area) <= worst(total, parts[end - 1].area)
    )
      total += parts[end++].area
    const [thickness, isColumn] = [total / side, w >= h]
    let along = 0
    for (const { index, area } of parts.slice(first, end)) {
      const length = area / (thickness || 1)
      tiles[index] = isColumn
        ? { x, y: y + along, w: thickness, h: length }
        : { x: x + along, y, w: length, h: thickness }
      along += length
    }
    if (isColumn) [x, w] = [x + thickness, w - thickness]
    else [y, h] = [y + thickness, h - thickness]
  }
  return tiles
}

/** A tile's name and figure, from its upper left corner. */
function onTile({ name, amount }: Part, { w, h }: Tile, context: ChartContext, ink: string): string {
  if (w <= 40 || h <= LEAST_TILE) return ''
  const figure = context.labels ? labelOf(context, amount) : ''
  // A low tile has both in one line.
  const beside = figure && h <= 34 ? widthOf(figure) + 8 : 0
  const isBeside = beside > 0 && w - 14 - beside > LEAST_NAME
  const y = Math.min(12, h / 2)
  const title = text(fitted(name, w - 14 - (isBeside ? beside : 0)), 6, y, 'start', 11, ink, 600)
  if (isBeside) return title + text(figure, w - 8, y, 'end', 10, ink)
  return figure && h > 34 ? title + text(figure, 6, 28, 'start', 10, ink) : title
}

export const treemap: Renderer = (data, context) => {
  const { left, top, right, bottom, color } = context
  const groups = groupsOf(data)
  let body = ''
  squarify(sizes(groups), { x: left, y: top, w: right - left, h: bottom - top }).forEach((room, k) => {
    const { items } = groups[k]
    squarify(sizes(items), room).forEach((tile, i) => {
      const { x, y, w, h } = tile
      const ink = inkOn(color(k))
      // In a narrow one they run upwards.
      const [place, lying] =
        w > 40 || h <= w
          ? [`translate(${fixed(x)} ${fixed(y)})`, tile]
          : [`translate(${fixed(x)} ${fixed(y + h)}) rotate(-90)`, { ...tile, w: h, h: w }]
      const words = onTile(items[i], lying, context, ink)
      body += rect(x, y, w, h, color(k), OUTLINE) + (words && group(`transform="${place}"`, words))
    })
  })
  return body
}

/** Radii are shares of the whole; a name needs a sweep of more than `named` radians. */
const RINGS = {
  only: { from: 0.3, to: 1, label: 0.65, named: 0.25, alpha: '', font: [11, WHITE, 600] },
  inner: { from: 0.3, to: 0.65, label: 0.48, named: 0.25, alpha: '', font: [11, WHITE, 600] },
  outer: { from: 0.66, to: 1, label: 0.83, named: 0.22, alpha: 'b3', font: [10, INK, 400] },
} as const

/** The corners of a label, and the middles of its edges, from its own middle. */
function outlineOf(lines: readonly string[], size: number, turn: number): Point[] {
  const [w, h] = halfSize(lines, size)
  const [cos, sin] = [Math.cos(turn), Math.sin(turn)]
  return [-1, 0, 1].flatMap(i =>
    [-1, 0, 1].map((j): Point => [i * w * cos - j * h * sin, i * w * sin + j * h * cos]),
  )
}

export const sunburst: Renderer = (data, context) => {
  const groups = groupsOf(data)
  const total = sum(sizes(groups)) || 1
  const centre = centreOf(context)
  const radius = Math.max(20, shorterSide(context) / 2 - 4)
  let [sectors, names] = ['', '']
  const write = apartLabels()
  /** Names along the radius, for parts too thin for level ones. */
  const thin: (() => string)[] = []

  /** Gives the angle at which the part ends. */
  function add(ring: keyof typeof RINGS, { name, v, amount }: Part, start: number, color: string): number {
    const { from, to, label, named, alpha, font } = RINGS[ring]
    const [size, ink, weight] = font
    const sweep = (v / total) * TURN
    const outline = sweep * radius > 1.5 ? OUTLINE : ''
    sectors += path(sector(centre, from * radius, to * radius, start, start + sweep), color + alpha, outline)
    const middle = start + sweep / 2
    const figure = context.labels ? [labelOf(context, amount)] : []
    const letters = { size, weight, ink: ink === WHITE ? inkOn(color) : ink }
    if (sweep > named) {
      const places = [0, 0.06, -0.06].map(shift => polar(centre, (label + shift) * radius, middle))
      const ways = [[name, ...figure], [...name.split(' '), ...figure], [name]]
      const isInside = (lines: readonly string[], [x, y]: Point, turn: number) =>
        outlineOf(lines, size, turn).every(([dx, dy]) => {
          const [px, py] = [x + dx - centre[0], y + dy - centre[1]]
          const [r, off] = [Math.hypot(px, py), Math.atan2(py, px) - middle]
          const isBetween = r >= from * radius && r <= to * radius
          return isBetween && Math.abs(Math.atan2(Math.sin(off), Math.cos(off))) <= sweep / 2
        })
      // Level, along the ring, or along the radius; and past the edges sooner than not at all.
      const tries = [0, middle + TURN / 4, middle].flatMap(turn =>
        ways.slice(0, 2).map(lines => {
          const inside = places.filter(place => isInside(lines, place, turn))
          return () => write(lines, inside, { ...letters, angle: turn })
        }),
      )
      tries.push(...ways.map(lines => () => write(lines, places, letters)))
      for (let i = 0, words = ''; i < tries.length && !words; i++) names += words = tries[i]()
    } else if (sweep * label * radius > size + 2) {
      const small = size - 1
      const words = [[name, ...figure].join(' '), name].find(
        line => (widthOf(line) * small) / 11 < (to - from) * radius - 4,
      )
      if (words)
        thin.push(() =>
          write([words], [polar(centre, label * radius, middle)], { ...letters, size: small, angle: middle }),
        )
    }
    return start + sweep
  }

  let angle = NOON
  groups.forEach((group, k) => {
    const color = context.color(k)
    if (isNested(data)) group.items.reduce((start, item) => add('outer', item, start, color), angle)
    angle = add(isNested(data) ? 'inner' : 'only', group, angle, color)
  })
  return sectors + names + thin.map(put => put()).join('')
}
