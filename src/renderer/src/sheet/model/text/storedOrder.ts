// The stored order: how dates such as 1/4/2026 are read inside a workbook's formulas, criteria and rules. It belongs to the
// workbook, so that they mean the same day in every window; typed dates follow the window and their column.

import type * as Y from 'yjs'
import type { BookProps } from '../records'
import { calledFunction } from '../typing'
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
const DATE = /"([<>=]*)(\d{1,2}([/-])\d{1,2}\3(?:\d{4}|\d{2}))"/g
/** Calls whose texts are taken for dates, whatever joins them: SUMIFS, COUNTIF, DATEVALUE and their like. */
const TAKES_DATES = /^(?:[A-Z]{2,}IFS?|[A-Z]*VALUE)$/
/** Calls that take a text for a date where it is an argument of its own. */
const COUNTS_DAYS =
  /^(?:YEAR|MONTH|DAY|(?:ISO)?WEEKNUM|WEEKDAY|EDATE|EOMONTH|DAYS(?:360)?|DATEDIF|YEARFRAC|(?:NETWORKDAYS|WORKDAY)(?:\.INTL)?|TEXT|MIN|MAX)$/

/** Whether formulas count with the text that stands between the two parts of one. */
function isCounted(before: string, after: string): boolean {
  if (/[-+*/^]\s*$/.test(before) || /^\s*[-+*/^]/.test(after)) return true
  const name = calledFunction(before, before.length)?.name ?? ''
  return (
    TAKES_DATES.test(name) || (COUNTS_DAYS.test(name) && /[(,]\s*$/.test(before) && /^\s*[,)]/.test(after))
  )
}

/**
 * A formula for those who read dates in another order, as other programs on this computer may. They would take its own for
 * other days: they are written year first, which all read alike.
 */
export function withPlainDates(
  formula: string,
  order: DateOrder,
  orderThere: DateOrder = SYSTEM_ORDER,
): string {
  if (order === orderThere) return formula
  return formula.replace(DATE, (text, sign: string, date: string, _, at: number) => {
    const isDate = sign || isCounted(formula.slice(0, at), formula.slice(at + text.length))
    const day = isDate ? readDate(date, { order })?.value : undefined
    return day === undefined ? text : `"${sign}${formattedText(day, 'yyyy-mm-dd')}"`
  })
}
