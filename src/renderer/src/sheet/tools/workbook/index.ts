// The workbook as a whole: what the ribbon reads of it, its history, its calculation, and its theme and fonts.

export { CALCULATION, CALCULATION_KEYS, CalculateButton, watchStale } from './calculation'
export { HISTORY_KEYS, REDO_TOOL, UNDO_TOOL, WORKBOOK } from './commands'
export { watchSteps } from './history'
export { followFonts, followTheme } from './themeAndFonts'
