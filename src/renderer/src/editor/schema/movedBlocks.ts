/** Transaction metadata of an edit that moves whole blocks. */
export const MOVED_BLOCKS = 'movedBlocks'

/** In the document before the edit. */
export interface MovedBlocks {
  from: number
  to: number
  /** A heading with all that stands under it: it keeps its columns. */
  isChapter: boolean
}

/** The event of an edit that brings what others have written in a moved line to where that stands. */
export const MOVED_ALONG = 'movedAlong'
