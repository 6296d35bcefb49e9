// Damage: what of a native file's macros, scripts, views and threads could not be read whole.

import { type Fields, isRecord } from '../../../../common/cleaning'
import type { BookData } from '../model/records'

const isObject = (value: unknown): value is Fields => typeof value === 'object' && value !== null

/** Whether all that was stored is still there. Cleaning may add to a record, and leave out what says nothing. */
function isKept(stored: unknown, clean: unknown): boolean {
  if (stored === clean) return true
  if (!isObject(stored)) return !stored
  if (!isObject(clean)) return !Object.keys(stored).length
  return Object.keys(stored).every(key => isKept(stored[key], clean[key]))
}

const PARTS = [
  { name: 'وحدات الماكرو', of: 'book', field: 'macros' },
  { name: 'السكربتات', of: 'book', field: 'scripts' },
  { name: 'طرق عرض مخصصة', of: 'book', field: 'customViews' },
  { name: 'طرق عرض الورقة', of: 'sheet', field: 'sheetViews' },
  { name: 'التعليقات', of: 'sheet', field: 'comments' },
] as const

/** Their Arabic names. `book` is what `cleanBook` made of `stored`. */
export function damagedParts(stored: BookData, book: BookData): string[] {
  const valuesOf = ({ props, sheets }: BookData, { of, field }: (typeof PARTS)[number]) =>
    (of === 'book' ? [props] : sheets).map((holder: unknown) => isRecord(holder) && holder[field])
  return PARTS.filter(part => !isKept(valuesOf(stored, part), valuesOf(book, part))).map(({ name }) => name)
}
