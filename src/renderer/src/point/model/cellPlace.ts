// A table's cell that somebody types in, while others take rows and columns away.

import * as Y from 'yjs'
import { lettersBeforeCell } from './letters'

export type CellLine = 'row' | 'col'

/** Call it before a change of others. What it answers tells after the change with what the cell was deleted, if it was. */
export function watchCell(
  letters: Y.Text,
  rows: readonly (readonly string[])[],
  row: number,
  col: number,
): () => CellLine | null {
  const first = lettersBeforeCell(rows, row, col)
  const place = (index: number, side: number) => Y.createRelativePositionFromTypeIndex(letters, index, side)
  const start = place(first, -1)
  const cellEnd = place(first + (rows[row]?.[col] ?? '').length, 0)
  const rowEnd = place(lettersBeforeCell(rows, row + 1, 0) - 1, 0)
  return () => {
    const ydoc = letters.doc
    if (!ydoc) return null
    const isDeleted = ({ item }: Y.RelativePosition) => !!item && Y.getItem(ydoc.store, item).deleted
    if (!isDeleted(cellEnd)) return null
    // Letters that the other had not seen are left, and would stand in the next cell.
    const [from, to] = [start, cellEnd].map(
      each => Y.createAbsolutePositionFromRelativePosition(each, ydoc)?.index ?? 0,
    )
    if (to > from) ydoc.transact(() => letters.delete(from, to - from), 'remains')
    return isDeleted(rowEnd) ? 'row' : 'col'
  }
}

/** The same for a table that nobody had typed in before: it had no letters, and what differs was taken away. */
export function lineTaken(before: string[][], now: string[][], row: number, col: number): CellLine | null {
  const isTaken = (old: string[][], left: string[][], at: number) => {
    const count = old.length - left.length
    const first = old.findIndex((line, i) => line.join('\n') !== left[i]?.join('\n'))
    return count > 0 && at >= first && at < first + count
  }
  const columns = (rows: string[][]) => (rows[0] ?? []).map((_, c) => rows.map(cells => cells[c] ?? ''))
  if (isTaken(before, now, row)) return 'row'
  return isTaken(columns(before), columns(now), col) ? 'col' : null
}
