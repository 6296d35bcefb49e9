// What-if analysis on screen: scenarios, Goal Seek, data tables and the forecast sheet.

import './whatIf.css'

export { WHAT_IF } from './commands'
export { FORECAST_DIALOG } from './ForecastDialog'
export { ForecastGroup } from './ForecastGroup'
export { SCENARIO_MANAGER } from './ScenarioManager'
export { tryValues } from './trial'
