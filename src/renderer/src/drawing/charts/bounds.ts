// Bounds of the value axis that a file has to say, as other programs would choose their own.

import { highest, lowest } from '../../../../common/longLists'
import { isStacked } from '../../office'
import { totals } from './bars'
import type { ChartSettings } from './context'
import { type ChartSeries, nums } from './data'
import type { ChartKind } from './kinds'

const FROM_ZERO = /^(bar|area|radar)Chart$/

/** Bars and areas stand on zero here. Elsewhere an axis begins near its values where they are close to each other. */
export function zeroBound(
  { file }: ChartKind,
  series: readonly Pick<ChartSeries, 'values'>[],
): Pick<ChartSettings, 'axisMin' | 'axisMax'> {
  const plot = file?.plots[0]
  if (!plot || !FROM_ZERO.test(plot.element) || !series.length) return {}
  const values = series.map(each => each.values)
  const ends = isStacked(plot.grouping)
    ? [Math.max, Math.min].flatMap(side => totals(values, side)).filter(Boolean)
    : values.flatMap(nums)
  const [max, min] = [highest(ends), lowest(ends)]
  const areClose = max * min > 0 && 6 * (max - min) <= Math.max(Math.abs(max), Math.abs(min))
  if (!areClose) return {}
  return min > 0 ? { axisMin: 0 } : { axisMax: 0 }
}
