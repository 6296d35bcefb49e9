// The stored order: how dates such as 1/4/2026 are read inside a workbook's formulas, criteria and rules. It belongs to the
// workbook, so that they mean the same day in every window; typed dates follow the window and their column.

import type * as Y from 'yjs'
import type { BookProps } from '../records'
import type { Sheet, Workbook } from '../workbook'
import { formattedText, PARSE_LOCALE, SYSTEM_ORDER } from './formats'
import { type DateOrder, readDate } from './typedDates'

const orderOf = (props: Y.Map<any> | undefined): DateOrder =>
  (props?.get('dateOrder' satisfies keyof BookProps) as DateOrder | undefined) ?? PARSE_LOCALE

export const storedOrder = ({ props }: Workbook): DateOrder => orderOf(props)

export const storedOrderOf = ({ map }: Sheet): DateOrder => orderOf(map.doc?.getMap('book'))

/** A workbook without an order keeps the one in which this window reads it. That is no change of the user's. */
export function settleStoredOrder(book: Workbook): void {
  if (!book.prop('dateOrder')) book.ydoc.transact(() => book.setProp('dateOrder', PARSE_LOCALE), 'seed')
}

const DATE_IN_JSON = /\\"[<>=]*\d{1,2}[/-]\d{1,2}[/-]\d{2,4}\\"/

/** Whether a formula in the JSON of cells has a text such as "<1/2/2026": only then a file tells an order. */
export const holdsDates = (json: string): boolean => DATE_IN_JSON.test(json)

/** A text that is a date alone, or compares with one. */
const DATE = /"([<>=]*)(\d{1,2}([/-])\d{1,2}\3\d{4})"/g
/** Inside SUMIFS, COUNTIF, DATEVALUE and their like, whose texts are taken for dates. */
const TAKES_DATES = /(?:[A-Z]{2}IFS?|VALUE)\([^()]*$/i

/**
 * A formula as other programs' files have it. Where its dates are not in the order of this computer, those would take them for
 * other days: they are written year first, which all read alike.
 */
export function withPlainDates(formula: string, order: DateOrder): string {
  if (order === SYSTEM_ORDER) return formula
  return formula.replace(DATE, (text, sign: string, date: string, _, at: number) => {
    const day = sign || TAKES_DATES.test(formula.slice(0, at)) ? readDate(date, { order })?.value : undefined
    return day === undefined ? text : `"${sign}${formattedText(day, 'yyyy-mm-dd')}"`
  })
}
