// The dialogs in which a chart is chosen and changed.

import './charts.css'

export { INSERT_CHART_DIALOG } from './InsertChartDialog'
export { CHART_DIALOG } from './SheetChartDialog'
