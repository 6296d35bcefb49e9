// What a new document starts with, handed to its editing screen together with its id and read once.

/** Each app's seed adds its own parts. */
export interface DocumentSeed {
  /** Made for this opening: deleted again when the user leaves it and declines to save. */
  fresh?: boolean
  fromFile?: boolean
}
