// Who is asked what when a document is left, whatever the way: back to the list, closing its window, ending the program,
// or another document in its place.

import type { Behind } from '../../lib/fileLinks'

/** What leaving finds. */
export interface Found {
  /** It is new, and nobody made anything of it. */
  isUntouched: boolean
  /** Something is left of what this window changed. */
  isChanged: boolean
  /** Another window of this computer shows the document as it is here. */
  isShownElsewhere: boolean
  /** Whose changes its file lacks, where it can take them now. */
  behind?: Behind
}

/**
 * "delete": it goes without a word. "keep": nobody is asked. "changes": whether to keep what was changed, and to write it to
 * the file. "file": all was changed earlier or in another window, and stays; only the file is in question.
 */
export type WayOut = 'delete' | 'keep' | 'changes' | 'file'

export function wayOut({ isUntouched, isChanged, isShownElsewhere, behind }: Found): WayOut {
  if (isUntouched) return 'delete'
  if (isShownElsewhere) return 'keep' // whoever leaves the last window is asked, for all of them
  if (isChanged) return 'changes'
  return behind === 'here' || behind === 'left' ? 'file' : 'keep'
}
