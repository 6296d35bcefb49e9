// A table's cells that others have deleted with their row or column.

import * as Y from 'yjs'
import { withBreaks } from './letters'
import { isHandedOn } from './movedLetters'
import { CELL_END } from './runs'

export type CellLine = 'row' | 'col'

export interface DeletedCell {
  row: number
  col: number
  /** What was deleted. */
  line: CellLine
  /** All that stood in it. */
  text: string
  /** One's own letters that the other had not seen: they are left, and stand in the next cell now. */
  remains: readonly (readonly [index: number, length: number])[]
}

/** The cells that a change has taken out of a table, where they stood before it. To be asked in `afterTransaction`. */
export function deletedCells(
  letters: Y.Text,
  change: Y.Transaction,
  isOwn: (id: Y.ID) => boolean = () => false,
): DeletedCell[] {
  const { beforeState, deleteSet } = change
  const deleted: DeletedCell[] = []
  let inRow: DeletedCell[] = []
  let [row, col, index, text] = [0, 0, 0, '']
  let remains: [number, number][] = []
  for (let item = letters._start; item; item = item.right) {
    const { id, content } = item
    if (!(content instanceof Y.ContentString)) continue
    const start = index
    if (!item.deleted) index += item.length
    const isNew = id.clock >= (beforeState.get(id.client) ?? 0)
    if (isNew || (item.deleted && !Y.isDeleted(deleteSet, id))) continue
    for (const [i, letter] of content.str.split('').entries()) {
      if (letter === '\n') {
        // With the row, its end was deleted too.
        deleted.push(...inRow.map(cell => ({ ...cell, line: item!.deleted ? ('row' as const) : cell.line })))
        ;[row, col, inRow] = [row + 1, 0, []]
      } else if (letter === CELL_END) {
        if (item.deleted && !isHandedOn(change, Y.createID(id.client, id.clock + i)))
          inRow.push({ row, col, line: 'col', text: withBreaks(text), remains })
        ;[col, text, remains] = [col + 1, '', []]
      } else {
        text += letter
        if (!item.deleted && isOwn(id)) remains.push([start + i, 1])
      }
    }
  }
  return deleted
}

export function dropRemains(letters: Y.Text, cells: readonly DeletedCell[]): void {
  const all = cells.flatMap(({ remains }) => remains).sort(([a], [b]) => b - a)
  const drop = () => {
    for (const place of all) letters.delete(...place)
  }
  if (all.length) letters.doc?.transact(drop, 'remains')
}

/** With what a cell was deleted, in a table that nobody had typed in before: it had no letters, and what differs was taken away. */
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
