// Bounds of the value axis that a file has to say, as other programs would choose their own.

import { highest, lowest } from '../../../../common/longLists'
import { isStacked } from '../../office'
import { totals } from './bars'
import type { ChartSettings } from './context'
import { type ChartSeries, nums } from './data'
import type { ChartKind } from './kinds'

type Bounds = Pick<ChartSettings, 'axisMin' | 'axisMax'>
type Drawn = readonly Pick<ChartSeries, 'values'>[]

const FROM_ZERO = /^(bar|area|radar)Chart$/

/** Null for a kind that does not stand on zero. */
function endsOf({ file }: ChartKind, series: Drawn): number[] | null {
  const plot = file?.plots[0]
  if (!plot || !FROM_ZERO.test(plot.element)) return null
  const values = series.map(each => each.values)
  if (!values.length || !isStacked(plot.grouping)) return values.flatMap(nums)
  return [Math.max, Math.min].flatMap(side => totals(values, side)).filter(Boolean)
}

/**
 * Bars and areas end at zero by themselves, on the side on which no value lies. A file that says so fixes nothing: the axis
 * goes on once a value lies there.
 */
export function zeroEnds(kind: ChartKind, series: Drawn): Bounds {
  const ends = endsOf(kind, series)
  if (!ends) return {}
  return { ...(lowest(ends) >= 0 && { axisMin: 0 }), ...(highest(ends) <= 0 && { axisMax: 0 }) }
}

/** What a file has to say of that: elsewhere an axis begins near its values where they are close to each other. */
export function zeroBound(kind: ChartKind, series: Drawn): Bounds {
  const ends = endsOf(kind, series) ?? []
  const [max, min] = [highest(ends), lowest(ends)]
  const areClose = max * min > 0 && 6 * (max - min) <= Math.max(Math.abs(max), Math.abs(min))
  return areClose ? zeroEnds(kind, series) : {}
}
