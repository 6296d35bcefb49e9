// The dialogs that make or pick what is inserted, for every app. They place nothing and never close themselves.

export { WORKBOOK_FILES } from './chartGrid'
export { DrawingDialog, hasDialog } from './DrawingDialog'
export { MODEL_FILES, ModelDialog } from './ModelDialog'
export { NEW_DRAWINGS, newWordArt } from './newDrawings'
export { ScreenshotDialog } from './ScreenshotDialog'
export { ShapeGallery } from './ShapeGallery'
export { SignDialog } from './SignDialog'
export { SymbolDialog } from './SymbolDialog'
