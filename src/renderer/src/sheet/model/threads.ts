// Comment threads: conversations on cells, each stored whole under its cell's key.

import { byPlace } from './address'
import { newId } from './ids'
import type { CellKey, SheetComment, SheetCommentThread } from './records'
import type { Sheet } from './workbook'

/** The last moment that a `Date` can hold. */
const LAST_TIME = 8.64e15

function cleanMessage(value: any): SheetComment[] {
  if (typeof value?.text !== 'string' || !value.text.trim()) return []
  const { author, text, at } = value
  const isTime = typeof at === 'number' && at >= 0 && at <= LAST_TIME
  return [{ author: typeof author === 'string' ? author : '', text, at: isTime ? at : 0 }]
}

/** Keeps every message that has words, with 0 for a time that is unknown. Null for an empty thread. */
export function cleanThread(value: any): SheetCommentThread | null {
  const items = Array.isArray(value?.items) ? value.items.flatMap(cleanMessage) : []
  const damaged = value?.damaged === true || items.length !== value?.items?.length
  if (!value || !(items.length || damaged)) return null
  const id = typeof value.id === 'string' && value.id ? value.id : newId()
  return { id, items, resolved: value.resolved === true, ...(damaged && { damaged }) }
}

const cleaned = new WeakMap<object, SheetCommentThread | null>()

/** The same record for as long as the thread stays as it is. */
export function threadAt(sheet: Sheet, cell: CellKey): SheetCommentThread | null {
  const stored: unknown = sheet.peek('comments')?.get(cell)
  if (typeof stored !== 'object' || !stored) return null
  if (!cleaned.has(stored)) cleaned.set(stored, cleanThread(stored))
  return cleaned.get(stored)!
}

/** The cells that have a thread, by row and then by column. */
export const threadCells = (sheet: Sheet): CellKey[] =>
  byPlace([...(sheet.peek('comments')?.keys() ?? [])].filter(cell => threadAt(sheet, cell)))

/** Starts the thread where there is none, and opens one that was resolved. */
export function addMessage(
  sheet: Sheet,
  cell: CellKey,
  message: SheetComment,
  where: 'first' | 'last',
): void {
  const text = message.text.trim()
  if (!text) return
  const { id = newId(), items = [] } = threadAt(sheet, cell) ?? {}
  const at = where === 'first' ? 0 : items.length
  sheet.comments.set(cell, { id, items: items.toSpliced(at, 0, { ...message, text }), resolved: false })
}

export function toggleResolved(sheet: Sheet, cell: CellKey): void {
  const thread = threadAt(sheet, cell)
  if (thread) sheet.comments.set(cell, { ...thread, resolved: !thread.resolved })
}

export const deleteThread = (sheet: Sheet, cell: CellKey): void => sheet.peek('comments')?.delete(cell)
