// Forecasts: the functions that look ahead along a timeline.

import type { CellValue } from '../../model/records'
import { type FunctionTable, fail } from '../define'
import { type ForecastFit, fitFor, interval, paceOf, predict, series } from '../forecast'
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
  const { t, y: history, step } = series(times, y)
  if (t.length < 3) return fail(ERR.na)
  const h = paceOf({ t, step }).stepsTo(target)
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
    'r x? e? e?',
    values => {
      const numbers = (values as Rows).flat().filter(value => typeof value === 'number')
      return numbers.length ? fitFor(numbers).m : 1
    },
  ],
}
