// What-if: goal seek, scenarios, data tables and the forecast sheet.

export { dataTableOf, makeDataTable } from './dataTable'
export {
  FORECAST_LINES,
  type ForecastSettings,
  forecastTimes,
  type History,
  historyOf,
  makeForecastSheet,
} from './forecastSheet'
export { goalSeek, type SheetCell } from './goalSeek'
export { cleanScenarios, scenarioSummary, showScenario } from './scenarios'
