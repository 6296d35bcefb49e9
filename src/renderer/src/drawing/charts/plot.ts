// The plot of the kinds that stand on axes: its box, value axis, gridlines, titles and category labels.

import { textWidth } from '../text'
import type { ChartContext } from './context'
import { type ChartData, carried, multipleOf } from './data'
import {
  type Box,
  clipped,
  fitted,
  fixed,
  group,
  line,
  ON_PAGE,
  type Point,
  rect,
  text,
  widthOf,
} from './marks'
import { longest, type NameStrip, nameStrip } from './names'
import { labelStride, mapping, type Scale, stepFrom, ticks, tickText } from './scale'
import { labelOf, tickOf } from './valueLabels'

const ZERO_LINE = '#aeb5bd'
/** Pixels of a level of categories, and those that a group needs to be named. */
const [LEVEL, LEAST_GROUP] = [14, 24]
const LINE = 11 // px, of letters under each other
/** Pixels that a name beside a bar needs. */
const BESIDE = 13
/** Of the width, names beside bars may take a third, and always so many pixels. */
const mostBeside = ({ left, right }: Box) => Math.max(140, (right - left) / 3)

export interface Plot extends ChartContext {
  scale: Scale
  /** Values run to the right, and categories down. */
  horizontal: boolean
  percent: boolean
  /** How its values are written beside the axis where they are more than numbers, such as days. */
  write?: (v: number) => string
  /** Under it, where its categories run to the right. */
  names: NameStrip
  /** Pixels that a category's name may take beside it, where they run down. */
  beside: number
  /** Pixels of one category. */
  band: number
  /** 1, or -1 where they run up. */
  way: number
  /** The pixel of a category's middle, counted from 0. */
  middle: (i: number) => number
  /** The pixel of a value. */
  level: (v: number) => number
  /** From pixels along the categories and along the values. */
  point: (along: number, level: number) => Point
}

/** The scale within the definition's own bounds, which are numbers as the cells hold them. */
function bounded(scale: Scale, { def, unit }: ChartContext, percent: boolean): Scale {
  const [axisMin, axisMax] = [def.axisMin, def.axisMax].map(bound =>
    bound === undefined || !unit ? bound : multipleOf(bound, unit),
  )
  if (axisMin === undefined && axisMax === undefined) return scale
  const lo = percent ? scale.lo : (axisMin ?? scale.lo)
  const wanted = percent ? scale.hi : (axisMax ?? scale.hi)
  const hi = wanted > lo ? wanted : lo + scale.step
  return { lo, hi, step: stepFrom(lo, hi - lo) }
}

const valueLabel = (v: number, { percent, scale, write }: Pick<Plot, 'percent' | 'scale' | 'write'>) =>
  percent ? `${Math.round(v * 100)}%` : (write?.(v) ?? tickText(v, scale))

/** Narrower where half of the first or last label of a scale that runs to the right would pass the picture's edge. */
export function withEndLabels(
  context: ChartContext,
  scale: Scale,
  write = (v: number) => tickText(v, scale),
): ChartContext {
  const beyond = (v: number) => Math.max(0, widthOf(write(v)) / 2 - 8)
  return {
    ...context,
    leastLeft: context.left + beyond(scale.lo),
    right: context.right - beyond(scale.hi),
  }
}

/** Data labels stand past the ends of bars and over points, also of those at the end of the scale. */
function withDataLabels(context: ChartContext, { hi }: Scale, horizontal: boolean): ChartContext {
  if (!context.labels) return context
  if (horizontal) return { ...context, right: context.right - widthOf(labelOf(context, hi)) }
  return { ...context, top: context.top + 10 }
}

export function plotOf(
  data: ChartData,
  free: ChartContext,
  natural: Scale,
  {
    horizontal = false,
    percent = false,
    write: given,
  }: Partial<Pick<Plot, 'horizontal' | 'percent' | 'write'>> = {},
): Plot {
  const { def, style } = free
  const categories = horizontal ? fullNames(data) : data.categories
  const scale = bounded(natural, free, percent)
  const write = given ?? (free.unit && ((v: number) => tickOf(free, v, scale)))
  const labelled = withDataLabels(free, scale, horizontal)
  const context = horizontal ? withEndLabels(labelled, scale, write) : labelled
  const top = context.top + style.plot.top
  const room = horizontal
    ? Math.min(
        mostBeside(free),
        Math.max(...longest(categories).map(name => textWidth(name, style.names.size))) + 12,
      )
    : Math.max(0, ...ticks(scale).map(v => widthOf(valueLabel(v, { percent, scale, write })))) + 10
  const beginningAt = (left: number) => {
    const right = Math.max(left + 10, context.right - style.plot.right)
    const names = nameStrip(horizontal ? [] : categories, right - left, context.bottom - top, style.names)
    return { left, right, names }
  }
  const beside = context.left + style.plot.left + room + (def.yTitle ? 18 : 0)
  const usual = beginningAt(Math.max(context.leastLeft ?? 0, beside))
  // Half of a long first name, as of a time, may pass the picture's edge.
  const least = context.left - style.frame.left + usual.names.before + 2
  const { left, right, names } = least > usual.left ? beginningAt(least) : usual
  const belowPlot = horizontal ? 18 : names.height + LEVEL * levelsUnder(data, right - left).length
  const bottom = Math.max(top + 10, context.bottom - style.plot.bottom - belowPlot - (def.xTitle ? 16 : 0))
  const band = (horizontal ? bottom - top : right - left) / categories.length
  const [first, way] = horizontal ? (def.isUpward ? [bottom, -1] : [top, 1]) : [left, 1]
  return {
    ...context,
    left,
    right,
    bottom,
    scale,
    horizontal,
    percent,
    write,
    names,
    beside: mostBeside(free) - 12,
    band,
    way,
    middle: i => first + way * (i + 0.5) * band,
    level: horizontal ? mapping(scale, left, right) : mapping(scale, bottom, top),
    point: (along, level) => (horizontal ? [level, along] : [along, level]),
  }
}

/** `free` is the box that the plot was fitted into. */
export function valueAxis(plot: Plot, free: Box): string {
  const { def, left, top, right, bottom, horizontal, scale, level, point } = plot
  const [from, to] = horizontal ? [top, bottom] : [left, right]
  let body = def.plotGround ? rect(left, top, right - left, bottom - top, def.plotGround) : ''
  if (def.xTitle)
    body += text(def.xTitle, (left + right) / 2, free.bottom - 7, 'middle', 11, ON_PAGE.ink, 600)
  if (def.yTitle) {
    const y = (top + bottom) / 2
    body += group(
      `transform="rotate(-90 14 ${fixed(y)})"`,
      text(def.yTitle, 14, y, 'middle', 11, ON_PAGE.ink, 600),
    )
  }
  const values = ticks(scale)
  const labels = values.map(v => valueLabel(v, plot))
  const stride = labelStride(
    values.length - 1,
    horizontal ? right - left : bottom - top,
    horizontal ? Math.max(0, ...labels.map(widthOf)) + 6 : LINE,
  )
  for (const [i, v] of values.entries()) {
    const [at, label] = [level(v), i % stride ? '' : labels[i]]
    const isZero = Math.abs(v) < scale.step * 1e-9
    if (isZero || def.gridlines !== false)
      body += line(point(from, at), point(to, at), isZero ? ZERO_LINE : ON_PAGE.grid)
    if (label) body += horizontal ? text(label, at, bottom + 10, 'middle') : text(label, left - 6, at, 'end')
  }
  return body
}

const outerLevels = ({ levels = [] }: ChartData) => levels.slice(0, -1)

const startsOf = (names: readonly string[]) =>
  names.flatMap((name, i) => (i && name === names[i - 1] ? [] : [i]))

/** The names of groups under a plot of that width. Of too many, nothing would be seen but the lines between them. */
const levelsUnder = (data: ChartData, width: number) =>
  carried(outerLevels(data)).filter(names => 0.5 * LEAST_GROUP * startsOf(names).length <= width)

/** Of categories in several levels, with the names of the groups that they stand in. */
export function fullNames(data: ChartData): readonly string[] {
  const outer = carried(outerLevels(data))
  if (!outer.length) return data.categories
  return data.categories.map((name, i) => [...outer.map(level => level[i]), name].filter(Boolean).join(' '))
}

/** The groups of categories, each under its own, the innermost at the top. */
function groupNames(data: ChartData, { left, right, bottom, band, names: { height } }: Plot): string {
  return levelsUnder(data, right - left)
    .toReversed()
    .map((names, tier) => {
      const y = bottom + height - 8 + LEVEL * (tier + 1)
      const starts = startsOf(names)
      return starts
        .map((from, k) => {
          const to = starts[k + 1] ?? names.length
          const room = (to - from) * band
          const edge = from
            ? line([left + from * band, bottom], [left + from * band, y + 6], ON_PAGE.grid)
            : ''
          const name = room < LEAST_GROUP ? '' : fitted(names[from], room - 6)
          return edge + text(name, left + ((from + to) / 2) * band, y, 'middle', 11, ON_PAGE.ink)
        })
        .join('')
    })
    .join('')
}

export function categoryAxis(data: ChartData, plot: Plot): string {
  const { left, top, bottom, middle } = plot
  if (!plot.horizontal) return plot.names.draw(middle, bottom) + groupNames(data, plot)
  const categories = fullNames(data)
  const { size, cut } = plot.style.names
  const stride = labelStride(categories.length, bottom - top, BESIDE)
  return categories
    .map((name, i) =>
      i % stride ? '' : text(cut(name, size, plot.beside), left - 6, middle(i), 'end', size, ON_PAGE.ink),
    )
    .join('')
}

/** Under a plot whose x is a number. */
export const numberAxis = (
  scale: Scale,
  x: (v: number) => number,
  bottom: number,
  write = (v: number) => tickText(v, scale),
): string => {
  const labels = ticks(scale).map(write)
  const room = Math.max(0, ...labels.map(widthOf)) + 6
  const stride = labelStride(labels.length - 1, x(scale.hi) - x(scale.lo), room)
  return ticks(scale)
    .map((v, i) => (i % stride ? '' : text(labels[i], x(v), bottom + 12, 'middle')))
    .join('')
}

/** Half the width of the caps of an error bar. */
export const CAP = 4

/** Cut off at fixed bounds, which are those of values. What stands on the plot's edge keeps its whole width. */
export const inPlot = (plot: Plot, body: string): string =>
  clipped(
    { top: plot.top - 1, bottom: plot.bottom + 1, left: plot.left - CAP, right: plot.right + CAP },
    body,
  )

/** Where bars and areas begin. */
export const baseOf = ({ scale }: Plot): number => Math.max(scale.lo, 0)
