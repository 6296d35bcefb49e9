// Cells that an undo of this user has brought back in a row which others have deleted, without having heard of that. Nothing new was written
// there: they go with their row, and wait for it.
import * as Y from 'yjs'
import { keep, rangesOf, type UndoManager } from '../../../lib/undo'
import { holderOf, lineageOf } from '../../undo/copies'
import { allIn } from '../../undo/deletedCells'
import { isCell, isWord } from '../../undo/othersWords'
import { newToSender } from './seen'

/** Ask in `afterTransaction` of a delivery. */
export function goneWithRow(change: Y.Transaction, undo: UndoManager): ReadonlySet<Y.Item> {
  const isNew = newToSender(change)
  const isGone = ({ id }: Y.Item) => Y.isDeleted(change.deleteSet, id)
  const byRow = new Map<Y.Item, Y.Item[]>()
  if (isNew)
    Y.iterateDeletedStructs(change, change.deleteSet, item => {
      if (!(item instanceof Y.Item) || !isCell(item) || !isNew(item.id) || !undo.originalOf(item.id)) return
      const row = holderOf(item)!
      if (isGone(row)) byRow.set(row, [...(byRow.get(row) ?? []), item])
    })
  if (!byRow.size) return new Set()
  const lineage = lineageOf(change.doc)
  const isWritten = (item: Y.Item) => isWord(item) && isGone(item) && isNew!(lineage.rootOf(item.id))
  const cells = [...byRow].flatMap(([row, cells]) => (allIn(row).some(isWritten) ? [] : cells))
  for (const cell of cells) {
    const own = allIn(cell).filter(isGone)
    for (const item of own) keep(item)
    undo.wait(rangesOf(own)) // each with the step that has written it
  }
  return new Set(cells)
}
