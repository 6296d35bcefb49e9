// What a new document starts with, handed to its editing screen together with its id and read once.

import type { Carried } from '../office'

/** Each app's seed adds its own parts. */
export interface DocumentSeed {
  /** Made for this opening: deleted again when the user leaves it and declines to save. */
  fresh?: boolean
  fromFile?: boolean
  /** What the file held beside what the app shows. */
  carried?: Carried
  /** Linked to the document once its content is stored: after a crash before that, the file is read anew. */
  file?: { path: string; modified?: number }
}
