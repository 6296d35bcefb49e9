// The Insert tab, its commands and its dialogs.

export { CHARTS } from './charts'
export { DRAWING_DIALOG, MODEL_DIALOG, SCREENSHOT_DIALOG, SYMBOL_DIALOG } from './dialogs'
export { HEADER_FOOTER } from './headerFooter'
export { INSERT_TAB } from './InsertTab'
export { ILLUSTRATIONS } from './illustrations'
export { IN_CELLS, sparklinesEntry } from './inCells'
export { cellPictureEntry, PICTURES } from './pictures'
