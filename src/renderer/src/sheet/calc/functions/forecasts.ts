// Forecasts: the functions that look ahead along a timeline.

import type { CellValue } from '../../model/records'
import { type FunctionTable, fail } from '../define'
import {
  atEachStep,
  type ForecastFit,
  fitFor,
  interval,
  type Pace,
  paceOf,
  predict,
  series,
} from '../forecast'
import { ERR, type Rows } from '../values'

/**
 * Blanks and texts become NaN instead of being dropped, so that each value keeps the same index as
 * its time.
 */
const numberOrNone = (value: CellValue) => (typeof value === 'number' ? value : Number.NaN)

interface Forecast {
  y: readonly number[]
  times: readonly number[]
  seasonality: number
  pace: Pace
  fit: ForecastFit
}

/** The formulas of a forecast follow each other, all with one history. */
let latest: Forecast | null = null

/**
 * Object.is takes NaN as equal to NaN, so a history with blanks or texts still matches itself;
 * with === it never would.
 */
const areAlike = (a: readonly number[], b: readonly number[]) =>
  a.length === b.length && a.every((value, i) => Object.is(value, b[i]))

function forecastOf(y: readonly number[], times: readonly number[], seasonality: number): Forecast {
  // The contents are compared, because ahead() builds new arrays for each formula. A history that
  // fails below leaves the stored one in place.
  if (latest?.seasonality === seasonality && areAlike(latest.y, y) && areAlike(latest.times, times))
    return latest
  const known = series(times, y)
  if (known.t.length < 3) return fail(ERR.na)
  // A seasonality of 1, also the default, passes undefined, and fitFor then settles the length of
  // the season itself.
  const fit = fitFor(atEachStep(known), seasonality === 1 ? undefined : seasonality)
  latest = { y, times, seasonality, pace: paceOf(known), fit }
  return latest
}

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
  const { pace, fit } = forecastOf(y, times, seasonality)
  const h = pace.stepsTo(target)
  // The target has to lie after the history: with times 1 to 16, a target of 17 is one step ahead,
  // while 16 gives #NUM!.
  return h <= 0 ? fail(ERR.num) : { fit, h }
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
      // Without a timeline the values are numbered 0, 1, 2 and so on, which makes them evenly
      // spaced.
      const times = (timeline as Rows | undefined)?.flat().map(numberOrNone) ?? y.map((_, i) => i)
      const numbers = atEachStep(series(times, y))
      return numbers.length ? fitFor(numbers).m : 1
    },
  ],
}
