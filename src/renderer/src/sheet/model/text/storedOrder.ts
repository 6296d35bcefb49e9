// The stored order: how dates such as 1/4/2026 are read inside a workbook's formulas, criteria and rules. It belongs to the
// workbook, so that they mean the same day in every window; typed dates follow the window and their column.

import type * as Y from 'yjs'
import type { BookProps } from '../records'
import type { Sheet, Workbook } from '../workbook'
import { PARSE_LOCALE } from './formats'
import type { DateOrder } from './typedDates'

const orderOf = (props: Y.Map<any> | undefined): DateOrder =>
  (props?.get('dateOrder' satisfies keyof BookProps) as DateOrder | undefined) ?? PARSE_LOCALE

export const storedOrder = ({ props }: Workbook): DateOrder => orderOf(props)

export const storedOrderOf = ({ map }: Sheet): DateOrder => orderOf(map.doc?.getMap('book'))

/** A workbook without an order keeps the one in which this window reads it. That is no change of the user's. */
export function settleStoredOrder(book: Workbook): void {
  if (!book.prop('dateOrder')) book.ydoc.transact(() => book.setProp('dateOrder', PARSE_LOCALE), 'seed')
}
