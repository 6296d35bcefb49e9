// The kinds of files that documents are saved as, in the order of the save dialog. A new kind is a line here.

import type { DocLayout } from '../pageLayout'
import type { TocEntry } from '../paragraph'
import type { DocumentJson } from '../schema'

/** A document on its way into a file: fields and references hold what they show. */
export interface SaveInput {
  doc: DocumentJson
  layout: DocLayout // with the document's sources
  title: string
  toc: readonly TocEntry[]
  comments: readonly unknown[]
}

export interface SaveFormat {
  name: string // in the dialog's list of kinds; translated there
  extensions: readonly string[]
  /** "pdf": the host prints the pages as they stand in the window. */
  write: 'pdf' | ((input: SaveInput) => Promise<Uint8Array>)
}

export const SAVE_FORMATS: readonly SaveFormat[] = [{ name: 'PDF', extensions: ['pdf'], write: 'pdf' }]
