// Forecasts: the functions that look ahead along a timeline.

import type { CellValue } from '../../model/records'
import { type FunctionTable, fail } from '../define'
import { atEachStep, type ForecastFit, fitFor, interval, paceOf, predict, series } from '../forecast'
import { ERR, type Rows } from '../values'

const numberOrNone = (value: CellValue) => (typeof value === 'number' ? value : Number.NaN)

/** The fit of a history, and how many of its steps lie between its end and the date asked for. */
function ahead(
  target: number,
  values: Rows,
  timeline: Rows,
  seasonality = 1,
): { fit: ForecastFit; h: number } {
  const y = values.flat().map(numberOrNone)
  const times = timeline.flat().map(numberOrNone)
  if (y.length !== times.length || y.length < 3) return fail(ERR.na)
  const known = series(times, y)
  if (known.t.length < 3) return fail(ERR.na)
  const history = atEachStep(known)
  const h = paceOf(known).stepsTo(target)
  if (h <= 0) return fail(ERR.num)
  const fit = fitFor(history, seasonality === 1 ? undefined : seasonality)
  return { fit, h }
}

export const FORECASTS: FunctionTable = {
  'FORECAST.ETS': [
    'n r r n~ e? e?',
    (target, values, timeline, seasonality) => {
      const { fit, h } = ahead(target, values, timeline, seasonality)
      return predict(fit, h)
    },
  ],
  'FORECAST.ETS.CONFINT': [
    'n r r n~ n~ e? e?',
    (target, values, timeline, confidence, seasonality) => {
      const { fit, h } = ahead(target, values, timeline, seasonality)
      return interval(fit, h, confidence)
    },
  ],
  'FORECAST.ETS.SEASONALITY': [
    'r r? e? e?',
    (values, timeline) => {
      const y = (values as Rows).flat().map(numberOrNone)
      const times = (timeline as Rows | undefined)?.flat().map(numberOrNone) ?? y.map((_, i) => i)
      const numbers = atEachStep(series(times, y))
      return numbers.length ? fitFor(numbers).m : 1
    },
  ],
}
