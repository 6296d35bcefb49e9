// The frame that every editing screen of documents stands in: opening, saving, the title bar, versions and leaving.

export { type BodyProps, DocumentScreen } from './DocumentScreen'
export type { DocumentContent, OpenedDocument, OpenState } from './openDocument'
export { placeOf, useFailureNotice } from './saveState'
export { TitleBar } from './TitleBar'
export { useDocumentName } from './useDocumentName'
export { useLeaving } from './useLeaving'
export { VersionsPanel, type VersionTools } from './VersionsPanel'
export type { DocumentWords } from './words'
