// The workspace of a text document: its editor on the page, the status bar, keys, and how it is shown.

export { PageArea } from './PageArea'
export { keepSelection, pointAt } from './pagePointer'
export { WordQuickAccess } from './QuickAccess'
export { StatusBar } from './StatusBar'
export { useCommandKeys } from './useCommandKeys'
export { useFontsInUse } from './useFontsInUse'
export { useKeyboardHome } from './useKeyboardHome'
export * from './viewState'
export { limitZoom, zoomToFit } from './zoom'
