// The workspace of a text document: its editor on the page, the status bar, keys, and how it is shown.

export { GUARD_ORIGIN, isEmpty, plant, readContent } from './firstContent'
export { type EditorRequest, openEditor, pickCursorColor } from './openEditor'
export { PageArea } from './PageArea'
export { keepSelection, pointAt } from './pagePointer'
export { QuickAccess } from './QuickAccess'
export { StatusBar } from './StatusBar'
export { SCREEN_COMMANDS } from './screenCommands'
export { useCommandKeys } from './useCommandKeys'
export { useFontsInUse } from './useFontsInUse'
export { useKeyboardHome } from './useKeyboardHome'
export * from './viewState'
export { limitZoom, zoomToFit } from './zoom'
