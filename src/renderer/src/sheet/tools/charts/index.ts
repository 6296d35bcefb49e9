// The dialogs in which a chart is chosen and changed.

import './charts.css'

export { CHART_DIALOG } from './ChartDialog'
export { INSERT_CHART_DIALOG } from './InsertChartDialog'
