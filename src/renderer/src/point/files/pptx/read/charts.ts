// Charts: their values are the deck's own, and the part that came stays beside them until somebody changes these.

import { type ChartSpec, renderDrawing } from '../../../../drawing'
import { type ChartSource, type FileChart, readChartPart, type XmlElement } from '../../../../office'
import type { SlideElement } from '../../../model'
import type { Frame } from './frames'
import { lookUp, prefixed } from './nodes'
import type { SlideScope } from './scope'

const SAME = ['column', 'bar', 'stacked', 'line', 'area', 'pie']
/** The nearest of what a deck can draw. */
const NEAR: Record<string, string> = {
  lineMarkers: 'line',
  stacked100: 'stacked',
  stackedArea: 'area',
  stackedBar: 'bar',
  doughnut: 'pie',
  combo: 'column',
  scatter: 'line',
  radar: 'line',
  radarFilled: 'area',
  stock: 'line',
  bubble: 'column',
}
const ALIKE = ['lineMarkers', 'doughnut']
const DAY = 86_400_000
const FIRST_DAY = Date.UTC(1899, 11, 30)

/** Dates are stored as days. */
function namesOf({ points, format = '' }: ChartSource): string[] {
  const isDate = /[dmy]/i.test(format.replace(/"[^"]*"|\[[^\]]*\]/g, ''))
  return Array.from(points, (point = '') => {
    if (!isDate || !Number(point)) return point
    const date = new Date(FIRST_DAY + Number(point) * DAY)
    const parts = [date.getUTCDate(), date.getUTCMonth() + 1, date.getUTCFullYear()]
    return parts.filter((_part, i) => new RegExp('dmy'[i], 'i').test(format)).join('/')
  })
}

function specOf({ kind, plots, title }: FileChart): ChartSpec | undefined {
  const series = plots.flatMap(plot => plot.series)
  const longest = series.reduce((most, { values }) => Math.max(most, values.points.length), 0)
  if (!longest) return undefined
  const named = series.find(({ categories }) => categories?.points.length)?.categories
  const names = named ? namesOf(named) : []
  return {
    kind: 'chart',
    type: lookUp(NEAR, kind ?? '') ?? kind ?? 'column',
    title,
    categories: Array.from({ length: longest }, (_, i) => names[i] ?? String(i + 1)),
    series: series.map(({ name, values }) => ({
      name: name?.points[0] ?? '',
      values: Array.from({ length: longest }, (_, i) => Number(values.points[i]) || 0),
    })),
  }
}

export function readChart(link: XmlElement, _frame: Frame, scope: SlideScope) {
  const { part, source, carrying } = scope
  const name = part.related.get(prefixed(link, 'id') ?? '')?.target
  const chart = readChartPart(source.part(name).root)
  const spec = chart && specOf(chart)
  if (!name || !chart || !spec) return undefined
  if (![...SAME, ...ALIKE].includes(chart.kind ?? '')) source.losses.add('chartKinds')
  const drawing = JSON.stringify(spec)
  const carried = carrying.keep({ kind: 'chart', part: name, was: drawing })
  return { kind: 'image', src: renderDrawing(spec).src, drawing, carried } satisfies Partial<SlideElement>
}
