// The workbook's sheets: their tabs, and what is done to them from there.

export { SHEET_KEYS, SHEETS, sheetBeside } from './commands'
export { SheetTabs } from './SheetTabs'
