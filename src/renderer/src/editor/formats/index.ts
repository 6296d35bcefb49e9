// Files of the word processor: what others may use to open and save them.

export { type OpenHandlers, openDocument, openErrorMessage, parseDocument, pickAndOpenDocument } from './open'
export type { CommentThread, ParsedDocument, SaveInput, TocEntry } from './records'
export { extensionOf, OPEN_FORMATS, SAVE_FORMATS } from './records'
export { renderFile } from './save'
