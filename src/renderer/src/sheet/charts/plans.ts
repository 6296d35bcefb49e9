// Plans: lists of what begins on a day and lasts some days. The days are called so, or worked out from dates, or dates from
// them.

import { type CellRange, MAX_COLS } from '../model/records'
import { storedIn } from '../model/regions'
import type { Sheet, Workbook } from '../model/workbook'
import { readAs } from './sums'

const CALLED_DAYS =
  /^(?!.*(week|month|hour|أسبوع|أسابيع|شهر|أشهر|ساع)).*(\bdays?\b|\bduration\b|أيام|يوم|مدة)/i

const READ = '[^-+*/,;()"]+'
const STEP = '(\\s*[-+]\\s*\\d+)?'
const FREE_DAYS = '([,;][^()]*)?'
/** The days from one date to another: F5-D5+1. */
const BETWEEN = new RegExp(
  `^=(${READ}-${READ}${STEP}|(DAYS|NETWORKDAYS(\\.INTL)?)\\(${READ}[,;]${READ}${FREE_DAYS}\\))$`,
  'i',
)
/** The date some days after another: D5+E5-1. */
const AFTER = new RegExp(
  `^=(${READ}\\+${READ}${STEP}|WORKDAY(\\.INTL)?\\(${READ}${STEP}[,;]${READ}${STEP}${FREE_DAYS}\\)${STEP})$`,
  'i',
)
/** Records whose formulas are looked at: those of the others are like them. */
const TELLING = 3

/** Whether the numbers of a column say how many days something takes. */
export function countsDays(
  book: Workbook,
  sheet: Sheet,
  records: readonly number[],
  c: number,
  heading: string,
  isDate: (r: number, c: number) => boolean,
): boolean {
  if (CALLED_DAYS.test(heading)) return true
  const holdsDate = ({ top, left }: CellRange) => isDate(top, left)
  return records.slice(0, TELLING).some(r => {
    const [from, to] = readAs(book, sheet, r, c, BETWEEN)
    if (from && to && holdsDate(from) && holdsDate(to)) return true
    // The end stands in the same row, and what begins after it in the next one.
    const near = storedIn(sheet, { top: r, bottom: r + 1, left: 0, right: MAX_COLS - 1 })
    return near.some(([row, col]) => {
      const read = readAs(book, sheet, row, col, AFTER)
      return read.some(({ top, left }) => top === r && left === c) && read.some(holdsDate)
    })
  })
}
