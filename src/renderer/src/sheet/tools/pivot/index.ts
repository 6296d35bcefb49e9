// PivotTables on screen: their commands, their dialogs and their tab.

import './pivot.css'

export { PIVOT_TOOLS } from './commands'
export { INSERT_PIVOTS } from './inserting'
export { PIVOT_DIALOG } from './PivotDialog'
export { PIVOT_TAB } from './PivotTab'
export { RECOMMENDED_PIVOTS_DIALOG } from './RecommendedPivotsDialog'
export { refreshPivots } from './refreshing'
