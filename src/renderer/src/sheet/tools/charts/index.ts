// The dialogs in which a chart is chosen and changed.

import './charts.css'

export { kindsInMenu } from './families'
export { INSERT_CHART_DIALOG } from './InsertChartDialog'
export { CHART_DIALOG } from './SheetChartDialog'
