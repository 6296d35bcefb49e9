// The records that file writers take and file readers give, and the kinds of files that the dialogs offer.
import type { Carried } from '../../office'
import type { DocLayout } from '../pageLayout/model'
import type { CommentThread } from '../review/comments'
import type { DocumentJson } from '../schema/json'

export type { CommentReply, CommentThread } from '../review/comments'

/** A heading as a table of contents lists it. */
export interface TocEntry {
  level: number // 1 to 6
  text: string
  page: number | string // as it is printed there
  side?: 'rtl' | 'ltr' | null // missing where its letters tell
  document?: number // in the text, which may have several; from 0
}

/** A document on its way into a file. Fields, references and notes hold what they show in their attribute `cached`, tables and pictures what the page shows in `seen`. */
export interface SaveInput {
  doc: DocumentJson
  layout: DocLayout // with the document's citation sources in `importedSources`
  title: string
  toc: readonly TocEntry[]
  home?: 'rtl' | 'ltr' // the side of the interface: from the right when absent
  comments?: readonly CommentThread[]
  carried?: Carried
  figures?: Figures
  /** How many pages each document in the text has; missing where it is one. */
  documentPages?: readonly number[]
  /** Between a page's header and footer, in px: only the page knows how high those of an opened file are. */
  textHeight?: number
}

/** How long a text is, as the program counts it. */
export interface Figures {
  pages: number
  words: number
  letters: number
  lettersAndBlanks: number
  paragraphs: number
}

export interface Written {
  bytes: Uint8Array
  /** It still has what the opened file had beside the document. */
  isOriginal?: boolean
  /** Arabic names of what it had beside the document and lost all the same. */
  gone?: readonly string[]
}

/** What becomes of a document in a file, by Arabic names. */
export interface Losses {
  lost: string[]
  /** Other programs may show some of such a file otherwise. */
  isShownOtherwise: boolean
  isOriginal: boolean // as in `Written`
  gone?: readonly string[]
}
export type OnLost = (losses: Losses) => void

/** A document out of a file. */
export interface ParsedDocument {
  content: DocumentJson
  layout: Partial<DocLayout> // only what the file sets, clean
  /** Arabic names of what the file held and the document does not. */
  warnings: string[]
  /** And of what shows here otherwise, but goes back into every Word file. */
  differing?: string[]
  /** And of what looks the same here, but is lost where the whole file is written anew. */
  unseen?: string[]
  /** With a digital signature, which holds for the file as it is. */
  isSigned?: boolean
  comments?: CommentThread[]
  carried?: Carried
}

export interface FileKind {
  name: string // the dialog translates it
  extensions: readonly string[]
}

/** In the order of the save dialog. */
export const SAVE_FORMATS: readonly FileKind[] = [
  { name: 'مستند Quorvel', extensions: ['dodo'] },
  { name: 'مستند Word', extensions: ['docx'] },
  { name: 'قالب Word', extensions: ['dotx'] },
  { name: 'PDF', extensions: ['pdf'] },
  { name: 'نص منسق RTF', extensions: ['rtf'] },
  { name: 'OpenDocument', extensions: ['odt'] },
  { name: 'صفحة ويب', extensions: ['html'] },
  { name: 'نص عادي', extensions: ['txt'] },
]

/** In the order of the open dialog. */
export const OPEN_FORMATS: readonly FileKind[] = [
  { name: 'كل الملفات المدعومة', extensions: ['pdf', 'docx', 'xlsx', 'dodo', 'txt', 'html', 'htm'] },
  { name: 'PDF', extensions: ['pdf'] },
  { name: 'مستند Word', extensions: ['docx'] },
  { name: 'مصنف Excel', extensions: ['xlsx'] },
  { name: 'مستند Quorvel', extensions: ['dodo'] },
  { name: 'نص عادي', extensions: ['txt'] },
  { name: 'صفحة ويب', extensions: ['html', 'htm'] },
]
