// The picture of a forecast before its sheet is made.

import { svgDataUrl } from '../../../drawing/svg'
import { tr } from '../../../i18n'
import { type ForecastFit, interval, predict } from '../../calc'
import { chartSvg } from '../../charts'
import { showsDate } from '../../model/text/formatCodes'
import { formattedText, PARSE_LOCALE } from '../../model/text/formats'
import { shortDateIn } from '../../model/text/typedDates'
import { FORECAST_LINES, type ForecastSettings, forecastTimes, type History } from '../../whatIf'

/**
 * Draws a forecast as an SVG chart and returns it as a data URL. `previewOf` puts the forecast
 * times after the end of the history and turns both into labels, as dates where `areDates` or
 * `areMoments` says so. The known values and the three forecast lines are padded with null, so
 * that each value stands over its own label.
 */
export const PREVIEW = { width: 560, height: 260 }
/** Of a longer history the picture shows the end. */
const MOST_POINTS = 2000

/** Whole days from 1954 to 2119. */
export const areDates = ({ timeline }: History): boolean =>
  timeline.length > 0 && timeline.every(time => Number.isInteger(time) && time > 20_000 && time < 80_000)

/** Moments of a day, as a logger writes them. */
export const areMoments = (history: History): boolean =>
  !areDates(history) && showsDate(history.timeFormat ?? '')

export function previewOf(
  history: History,
  fitted: ForecastFit,
  { end, confidence, chart }: ForecastSettings,
): string {
  const known = history.values.slice(-MOST_POINTS)
  const times = forecastTimes(history, end)
  const { timeFormat = '' } = history
  const isDated = areDates(history) || areMoments(history)
  // `areDates` goes by the numbers alone, so a timeline of days may have no date format; it then
  // gets the short date.
  const dates = showsDate(timeFormat) ? timeFormat : shortDateIn(PARSE_LOCALE)
  // Ten digits remove floating-point noise: 0.1 + 0.2 is labelled 0.3.
  const categories = [...history.timeline.slice(-MOST_POINTS), ...times].map(time =>
    isDated ? formattedText(time, dates) : String(Number(time.toPrecision(10))),
  )
  // The forecast lines begin at the last known value, so that they join the history without a gap:
  // 5, 7, 9 becomes null, null, 9.
  const start = known.map((value, i) => (i === known.length - 1 ? value : null))
  // The order must match `FORECAST_LINES`: the prediction, its lower bound, its upper bound. A
  // prediction of 100 with an interval of 8 gives 100, 92 and 108. Step 1 is the first time after
  // the history.
  const lines = [0, -1, 1].map((side, line) => ({
    name: tr(FORECAST_LINES[line]),
    values: [
      ...start,
      ...times.map((_, i) => predict(fitted, i + 1) + side * interval(fitted, i + 1, confidence)),
    ],
  }))
  const series = [{ name: tr('القيم'), values: [...known, ...times.map(() => null)] }, ...lines]
  const def = { type: chart, title: '', range: '', legend: 'bottom' } as const
  return svgDataUrl(chartSvg(def, { categories, series }, PREVIEW.width, PREVIEW.height))
}
