// Flash Fill, consolidation and the advanced filter: their commands and dialogs.

import './dataTools.css'

export { ADVANCED_FILTER_DIALOG } from './AdvancedFilterDialog'
export { CONSOLIDATE_DIALOG } from './ConsolidateDialog'
export { DATA_TOOLS, FLASH_FILL_KEY } from './commands'
