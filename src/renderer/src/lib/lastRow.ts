// The last row of a table, in texts and on slides: Tab behind its last cell adds a row.

/**
 * What a user does in a row that was the last one when he came into it. Others may have added theirs below it since then: behind its
 * last cell he goes on in a new row all the same, and not in theirs. Whoever only corrects what has become a row among others adds none.
 */
export type InLastRow = 'stands' | 'writes' | null

/** In milliseconds: whoever comes into a row has aimed at it for so long, and has not seen what others added below it since. */
export const GLANCE = 2000

interface RowStep {
  /** Whether he is in the same row as before. */
  isSame: boolean
  /** It is the last one, or was that a glance ago when he came into it. */
  isLast: boolean
  isWritten: boolean
  /** He has added rows by a command: he sees what is there. */
  isAdded?: boolean
}

/** To be called for each step of his own, and for none of others. */
export function inLastRow(was: InLastRow, { isSame, isLast, isWritten, isAdded }: RowStep): InLastRow {
  if (isLast) return isWritten ? 'writes' : (isSame && was) || 'stands'
  return isSame && !isAdded && !(isWritten && was === 'stands') ? was : null
}
