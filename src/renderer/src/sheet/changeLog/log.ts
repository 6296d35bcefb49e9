// The log of cell edits: a list beside the sheets, which all devices share, undo leaves alone and files leave behind.

import type * as Y from 'yjs'
import { MAX_COLS, MAX_ROWS } from '../model/records'
import { NOTING } from '../model/undo/history'
import type { Workbook } from '../model/workbook'

export const CHANGE_LIMIT = 3000

export interface ChangeEntry {
  sheetId: string
  /** The sheet's name at the time. */
  sheet: string
  cell: string
  r: number
  c: number
  /** As the edit box shows the cell. */
  before: string
  after: string
  author: string
  at: number
}

const TEXTS = ['sheetId', 'sheet', 'cell', 'before', 'after', 'author'] as const
/** The last time that a `Date` can hold. */
const LAST_TIME = 8.64e15

export const changeLog = (book: Workbook): Y.Array<unknown> => book.ydoc.getArray('changes')

const isBelow = (value: unknown, limit: number) =>
  typeof value === 'number' && Number.isInteger(value) && value >= 0 && value < limit

function isEntry(value: any): value is ChangeEntry {
  if (!TEXTS.every(name => typeof value?.[name] === 'string')) return false
  return isBelow(value.r, MAX_ROWS) && isBelow(value.c, MAX_COLS) && isBelow(value.at, LAST_TIME)
}

/** Oldest first, without those that came damaged from another device. */
export const loggedChanges = (book: Workbook): ChangeEntry[] => changeLog(book).toArray().filter(isEntry)

export function appendChanges(book: Workbook, entries: ChangeEntry[]): void {
  if (!entries.length) return
  const log = changeLog(book)
  book.ydoc.transact(() => {
    log.push(entries)
    if (log.length > CHANGE_LIMIT) log.delete(0, log.length - CHANGE_LIMIT)
  }, NOTING)
}
