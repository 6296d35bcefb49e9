// Looking a workbook over: its counts, unused formatting, accessibility and spelling.

export { type AccessibilityIssue, accessibilityIssues } from './accessibility'
export { type Occurrence, SpellCheck, storedText, type TextCell, textCells } from './spelling'
export { type BookStats, bookStats, sheetStats } from './statistics'
export { clearUnusedFormatting, type UnusedFormatting, unusedFormatting } from './unusedFormatting'
