// Runs of letters with the same look, as shared texts give them.

export type Attributes = Record<string, unknown>
export interface Run {
  insert: string
  attributes?: Attributes
}

/** At the end of a line that holds only what was written in a deleted one. No command takes it away. */
export const APART = 'apart'

/** Ends each cell of a table. */
export const CELL_END = '\u001f'

/** The part of the runs between two places. */
export function cutRuns(runs: readonly Run[], from: number, to: number): Run[] {
  let at = 0
  return runs.flatMap(({ insert, attributes }) => {
    const start = at
    at += insert.length
    const part = insert.slice(Math.max(0, from - start), Math.max(0, to - start))
    return part ? [{ insert: part, attributes }] : []
  })
}
