// File charts: a chart part as a chart's definition. Bounds, gridlines and trend lines are not read.

import { attribute, childrenNamed, elementsIn, textIn, type XmlElement } from '../../../office'
import type { ChartDef } from '../../model/records'
import { paletteOf } from './chartColors'
import { isLying, isRound, kindOf, type Plot } from './chartKinds'
import { chartRange, type IsIdle, type SeriesReferences } from './chartRange'
import { descendants, first, flag } from './parts'
import { WARNINGS, type Warn } from './warnings'

const LEGENDS: Readonly<Record<string, ChartDef['legend']>> = { r: 'right', l: 'right', t: 'top' }

const setting = (parent: XmlElement | undefined, local: string) => attribute(first(parent, local), 'val')

/** Null for a chart that cannot be shown here with the file's own series. `hasSheet` is asked in lower case. */
export function readChart(
  part: XmlElement | undefined,
  hasSheet: (name: string) => boolean,
  lacksNumbers: IsIdle,
  accents: readonly string[],
  warn: Warn,
): ChartDef | null {
  const chart = first(part, 'chart')
  const area = first(chart, 'plotArea')
  if (!chart || !area) return null
  const plots = elementsIn(area).filter(({ local }) => local.endsWith('Chart'))
  const type = kindOf(plots.map(plotOf))
  const series = plots.flatMap(plot => childrenNamed(plot, 'ser'))
  // A pie draws the first series with numbers, so more names may stand between its categories and its values.
  const source = chartRange(
    series.map(referencesOf),
    hasSheet,
    type && isRound(type) ? lacksNumbers : undefined,
  )
  if (!type || !source) return null
  const palette = paletteOf(series, isRound(type), accents)
  if (palette === null) warn(WARNINGS.chartColors)
  const legend = first(chart, 'legend')
  const place = setting(legend, 'legendPos')
  const shows = (local: string) => descendants(area, local).some(element => flag(element, 'val'))
  const labels = shows('showVal')
  // Percentages are what a pie shows when its labels are not set.
  const hasPercentages = !labels && isRound(type) && shows('showPercent')
  return {
    type,
    ...source,
    title: titleOf(chart),
    ...(palette && { palette }),
    legend: legend ? (Object.hasOwn(LEGENDS, place) ? LEGENDS[place] : 'bottom') : 'none',
    ...(!hasPercentages && { labels }),
    ...axisTitles(area, type),
  }
}

function plotOf(plot: XmlElement): Plot {
  const markers = childrenNamed(plot, 'ser').flatMap(series => childrenNamed(series, 'marker'))
  return {
    element: plot.local,
    barDir: setting(plot, 'barDir') === 'bar' ? 'bar' : 'col',
    grouping: setting(plot, 'grouping'),
    radarStyle: setting(plot, 'radarStyle'),
    symbol: markers.map(marker => setting(marker, 'symbol')).find(symbol => symbol !== 'none') ?? 'none',
  }
}

function referencesOf(series: XmlElement): SeriesReferences {
  const reference = (local: string) => descendants(first(series, local), 'f').map(textIn)[0]?.trim()
  const sizes = reference('bubbleSize')
  return {
    name: reference('tx'),
    leading: reference('cat') ?? reference('xVal'),
    // Values that stand in no cells name no range, which makes the chart unreadable.
    values: [reference('val') ?? reference('yVal') ?? '', ...(sizes ? [sizes] : [])],
  }
}

const titleOf = (owner: XmlElement | undefined) =>
  descendants(first(owner, 'title', 'tx'), 'p')
    .map(paragraph => descendants(paragraph, 't').map(textIn).join(''))
    .filter(Boolean)
    .join(' ')

function axisTitles(area: XmlElement, type: string): Pick<ChartDef, 'xTitle' | 'yTitle'> {
  const category = first(area, 'catAx') ?? first(area, 'dateAx')
  const values = childrenNamed(area, 'valAx')
  // Where both are value axes, x is the one that lies.
  const x = category ?? values.find(axis => /^[bt]$/.test(setting(axis, 'axPos'))) ?? values[0]
  const titles = [x, values.find(axis => axis !== x)].map(titleOf)
  const [xTitle, yTitle] = isLying(type) ? titles.reverse() : titles
  return { ...(xTitle && { xTitle }), ...(yTitle && { yTitle }) }
}
