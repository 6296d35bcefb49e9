// What a new document starts with, handed to its editing screen together with its id and read once.

/** Each app's seed adds its own parts. */
export interface DocumentSeed {
  /** Made for this opening: deleted again when the user leaves it and declines to save. */
  fresh?: boolean
  fromFile?: boolean
  /** Linked to the document once its content is stored: after a crash before that, the file is read anew. */
  file?: { path: string; modified?: number }
}
