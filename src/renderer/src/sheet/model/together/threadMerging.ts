// A thread is stored whole, so of two devices that write to it at once one would lose its message.
// Whoever sees a version give way puts its messages back. Both may do so: they write the same.

import type * as Y from 'yjs'
import { overruled } from '../../../lib/yjs'
import { sameValue } from '../plain'
import type { CellKey, SheetComment, SheetCommentThread } from '../records'
import { cleanThread, threadAt, threadCells } from '../threads'
import type { Sheet, Workbook } from '../workbook'
import { MERGE } from './moves'

export function watchThreads(book: Workbook): void {
  book.ydoc.on('afterTransaction', (change: Y.Transaction) => {
    if (change.local) return
    for (const sheet of book.sheets()) {
      const map = sheet.peek('comments')
      if (!map) continue
      for (const cell of change.changed.get(map as Y.AbstractType<any>) ?? []) {
        if (cell === null) continue
        const threads = overruled(change, map, cell).flatMap(stored => cleanThread(stored) ?? [])
        for (const lost of threads) putBack(book, sheet, cell, lost)
      }
    }
  })
}

const holds = ({ items }: SheetCommentThread, message: SheetComment) =>
  items.some(item => sameValue(item, message))

/** A thread with the messages that another version of it has as well. */
export function withMessages(thread: SheetCommentThread, other: SheetCommentThread): SheetCommentThread {
  const missing = other.items.filter(message => !holds(thread, message))
  if (!missing.length) return thread
  return { ...thread, items: [...thread.items, ...missing].sort((a, b) => a.at - b.at), resolved: false }
}

function putBack(book: Workbook, sheet: Sheet, lostAt: CellKey, lost: SheetCommentThread): void {
  // Inserted rows may have taken the thread elsewhere; two that were begun on one cell become one.
  const isSame = (cell: CellKey) => threadAt(sheet, cell)?.id === lost.id
  const cell = isSame(lostAt) ? lostAt : (threadCells(sheet).find(isSame) ?? lostAt)
  const thread = threadAt(sheet, cell)
  if (!thread) return
  const missing = lost.items.filter(message => !holds(thread, message))
  if (!missing.length) return
  const shared = thread.items.filter(message => holds(lost, message))
  const later = [...thread.items.filter(message => !holds(lost, message)), ...missing]
  const items = [...shared, ...later.sort((a, b) => a.at - b.at)]
  book.ydoc.transact(() => sheet.comments.set(cell, { id: thread.id, items, resolved: false }), MERGE)
}
