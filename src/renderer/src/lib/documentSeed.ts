// What a new document starts with, handed to its editing screen together with its id and read once.

import type { Carried } from '../office'

/** Each app's seed adds its own parts. */
export interface DocumentSeed {
  /** Made for this opening: gone again when the user leaves it unchanged or declines to save. */
  fresh?: boolean
  /** A fresh one that holds the user's own work, such as merged letters: it goes only on the user's word. */
  ownWork?: boolean
  /** A template or an opened file, not a document that somebody writes on: it shows its first page. */
  atStart?: boolean
  /** What the file held beside what the app shows. */
  carried?: Carried
  /** Linked to the document once its content is stored: after a crash before that, the file is read anew. */
  file?: { path: string; modified?: number; sign?: string; leftOut?: readonly string[] }
  /** The document is there already, and gets nothing. */
  isThere?: boolean
  /** All that another document holds. */
  state?: Uint8Array
}
