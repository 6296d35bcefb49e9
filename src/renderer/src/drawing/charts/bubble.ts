// Bubble charts: points whose size tells a third value.

import { type Renderer, shorterSide } from './context'
import { type ChartData, nums, type Values } from './data'
import { apartLabels } from './labels'
import { areApart, circle, group, ON_PAGE, type Point, stroked, WHITE, widthOf } from './marks'
import { numberAxis, plotOf, valueAxis, withEndLabels } from './plot'
import { CLOUD, isOnScale, mapping, pointScale, type Scale } from './scale'
import { labelOf, tickOf } from './valueLabels'

const LEAST_RADIUS = 5

interface Bubbles {
  xs: Values
  ys: Values
  sizes: Values
}

/** Series with sizes of their own, or x, y and size: after a column of names the first three series. */
function bubblesOf({ xValues = [], series, categories }: ChartData): Bubbles[] {
  if (series.some(({ sizes }) => sizes))
    return series.map(({ xValues: own, values, sizes = [] }) => ({
      xs: own ?? (nums(xValues).length ? xValues : categories.map((_, i) => i + 1)),
      ys: values,
      sizes,
    }))
  const columns = series.map(({ values }) => values)
  const [xs = [], ys = [], sizes = []] = nums(xValues).length ? [xValues, ...columns] : columns
  return [{ xs, ys, sizes }]
}

const largest = (values: readonly number[], least: number) => values.reduce((a, b) => Math.max(a, b), least)

/** Pixels that the end of a scale is drawn in by, so that the bubbles nearest to it lie inside the plot. */
function margins(
  values: readonly number[],
  { lo, hi }: Scale,
  length: number,
  radius: number,
): [number, number] {
  const near = (distance: number) => Math.max(0, radius - (distance / (hi - lo)) * (length - 2 * radius))
  return [
    near(
      largest(
        values.map(v => -v),
        -hi,
      ) *
        -1 -
        lo,
    ),
    near(hi - largest(values, lo)),
  ]
}

/** A size stands in its bubble where that has room for it, or else beside it. */
function placesFor(size: string, [x, y]: Point, r: number): Point[] {
  const [w, h] = [widthOf(size) / 2, 6]
  const beside: Point[] = [
    [x, y - r - h],
    [x, y + r + h],
    [x + r + w + 2, y],
    [x - r - w - 2, y],
  ]
  return w + 1 < r ? [[x, y], ...beside] : beside
}

export const bubble: Renderer = (data, context) => {
  const all = bubblesOf(data)
  const points = all.flatMap(({ xs, ys, sizes }, k) =>
    xs.flatMap((x, i) => {
      const [y = null, size = null] = [ys[i], sizes.length ? sizes[i] : 1]
      return x === null || y === null || size === null ? [] : [{ x, y, k, size }]
    }),
  )
  const areSized = all.some(({ sizes }) => sizes.length)
  if (!points.length) return ''
  const [xScale, yScale] = [
    pointScale(
      points.map(({ x }) => x),
      CLOUD,
    ),
    pointScale(
      points.map(({ y }) => y),
      CLOUD,
    ),
  ]
  // Without names its x is the first of the series.
  const xUnit = nums(data.xValues ?? []).length ? data.xUnit : data.unit
  const writeX = (v: number) => tickOf({ unit: xUnit }, v, xScale)
  const free = withEndLabels(context, xScale, writeX)
  const whole = plotOf({ ...data, categories: [], levels: [] }, free, yScale)
  const shown = points.filter(({ y }) => isOnScale(whole.scale, y))
  const [most, room] = [
    largest(
      points.map(({ size }) => size),
      1,
    ),
    shorterSide(whole) / 10,
  ]
  const radius = LEAST_RADIUS + room
  const [before, after] = margins(
    shown.map(({ x }) => x),
    xScale,
    whole.right - whole.left,
    radius,
  )
  const [below, above] = margins(
    shown.map(({ y }) => y),
    whole.scale,
    whole.bottom - whole.top,
    radius,
  )
  const plot = { ...whole, level: mapping(whole.scale, whole.bottom - below, whole.top + above) }
  const x = mapping(xScale, plot.left + before, plot.right - after)
  const radiusOf = (size: number) => LEAST_RADIUS + Math.sqrt(Math.max(0, size) / most) * room
  const isCloud = !areApart(
    shown.map(({ x: at, y }) => [x(at), plot.level(y)]),
    LEAST_RADIUS,
  )
  const write = apartLabels()
  let labels = ''
  const bubbles = all.map((_, k) => {
    const own = shown.filter(point => point.k === k)
    const circles = own.map(({ x: at, y, size }) => {
      const r = radiusOf(size)
      const place: Point = [x(at), plot.level(y)]
      if (context.labels && areSized)
        labels += write([labelOf(context, size)], placesFor(labelOf(context, size), place, r), {
          size: 10,
          ink: ON_PAGE.ink,
        })
      return circle(place, r)
    })
    return group(
      `fill="${context.color(k)}" fill-opacity="0.65" ${isCloud ? '' : stroked(WHITE)}`,
      circles.join(''),
    )
  })
  return valueAxis(plot, context) + numberAxis(xScale, x, plot.bottom, writeX) + bubbles.join('') + labels
}
