// The frame that every editing screen of documents stands in: opening, saving, the title bar, versions and leaving.

export { type BodyProps, DocumentScreen } from './DocumentScreen'
export { HistoryChanges } from './historyChanges'
export type { DocumentContent, OpenedDocument } from './openDocument'
export { OwnChanges } from './ownChanges'
export { placeOf, useFailureNotice } from './saveState'
export { TitleBar } from './TitleBar'
export { useDocumentName } from './useDocumentName'
export { useDocumentFile, useLinkedFile } from './useFile'
export { useLeaving } from './useLeaving'
export { useOthersLeaving } from './useOthersLeaving'
export { VersionsPanel } from './VersionsPanel'
export type { DocumentWords } from './words'
