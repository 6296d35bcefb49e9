// Comment threads: conversations on cells, each stored whole under its cell's key.

import {
  type Cleaner,
  inRange,
  isRecord,
  listOf,
  NEEDED,
  recordWith,
  text,
  that,
  word,
} from '../../../../common/cleaning'
import { byPlace } from './address'
import { newId } from './ids'
import type { CellKey, SheetComment, SheetCommentThread } from './records'
import type { Sheet } from './workbook'

/** The last moment that a `Date` can hold. */
const LAST_TIME = 8.64e15

const message = recordWith<SheetComment>(
  { author: text, text: that(value => text(value)?.trim()), at: inRange(0, LAST_TIME) },
  { text: NEEDED, author: '', at: 0 },
)

/** Keeps every message that has words, with 0 for a time that is unknown. Nothing of an empty thread. */
export const cleanThread: Cleaner<SheetCommentThread> = value => {
  if (!isRecord(value)) return undefined
  const items = listOf(message)(value.items) ?? []
  const isWhole = Array.isArray(value.items) && items.length === value.items.length && value.damaged !== true
  if (!items.length && isWhole) return undefined
  return {
    id: word(value.id) ?? newId(),
    items,
    resolved: value.resolved === true,
    ...(!isWhole && { damaged: true }),
  }
}

/** The boxes of comments that are typed and not sent. */
export const draftsOfSheet = (sheetId: string) => `comment:${sheetId}:`
export const draftBox = (sheetId: string, cell: CellKey) => draftsOfSheet(sheetId) + cell

const cleaned = new WeakMap<object, SheetCommentThread | null>()

/** The same record for as long as the thread stays as it is. */
export function threadAt(sheet: Sheet, cell: CellKey): SheetCommentThread | null {
  const stored: unknown = sheet.peek('comments')?.get(cell)
  if (typeof stored !== 'object' || !stored) return null
  if (!cleaned.has(stored)) cleaned.set(stored, cleanThread(stored) ?? null)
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
