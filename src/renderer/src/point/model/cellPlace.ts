// A table's cells that others have deleted with their row or column.

import * as Y from 'yjs'
import { isCommon } from '../../lib/yjs'
import { withBreaks } from './letters'
import { isHandedOn } from './movedLetters'
import { CELL_END } from './runs'
import { linesIn } from './tableGrid'

export type CellLine = 'row' | 'col'

/** A row or column that is gone. */
export interface GoneLine {
  line: CellLine
  /** What it is known by, if it comes back. */
  name: string
  /** By their names, all rows and columns of the table as it was then. */
  order: Record<CellLine, readonly string[]>
}

export interface DeletedCell extends GoneLine {
  row: number
  col: number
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
  // Letters that all devices plant alike are no news.
  const isNew = ({ id }: Y.Item) => !isCommon(id.client) && id.clock >= (beforeState.get(id.client) ?? 0)
  const stoodThen = (item: Y.Item) => !isNew(item) && (!item.deleted || Y.isDeleted(deleteSet, item.id))
  const order = linesIn(letters, stoodThen)
  const deleted: DeletedCell[] = []
  let inRow: DeletedCell[] = []
  let [row, col, index, text] = [0, 0, 0, '']
  let remains: [number, number][] = []
  for (let item = letters._start; item; item = item.right) {
    const { id, content } = item
    if (!(content instanceof Y.ContentString)) continue
    const start = index
    if (!item.deleted) index += item.length
    if (!stoodThen(item)) continue
    for (const [i, letter] of content.str.split('').entries()) {
      if (letter === '\n') {
        // With the row, its end was deleted too.
        const taken = item.deleted && { line: 'row' as const, name: order.row[row] }
        deleted.push(...inRow.map(cell => ({ ...cell, ...taken })))
        ;[row, col, inRow] = [row + 1, 0, []]
      } else if (letter === CELL_END) {
        const taken = { line: 'col' as const, name: order.col[col], order }
        if (item.deleted && !isHandedOn(change, Y.createID(id.client, id.clock + i)))
          inRow.push({ row, col, ...taken, text: withBreaks(text), remains })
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
