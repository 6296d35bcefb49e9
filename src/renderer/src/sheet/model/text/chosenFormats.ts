// Chosen formats: where people choose how numbers look, the numbers that stand there as texts become numbers.

import { isDateFormat } from 'numfmt'
import { latinNumerals } from '../../../../../common/digits'
import { actionAllowed } from '../protection'
import type { CellPosition, CellRecord, CellStyle } from '../records'
import type { Sheet } from '../workbook'
import { readNumber } from './typedNumbers'

/** Postcodes, telephone numbers and articles such as 12E3 are more than their numbers. */
const CODE = /^\D*0\d|^\+|e/i
/** A number keeps no more. */
const MOST_DIGITS = 15
/** General would show it as 4.03983E+12. */
const LONG_CODE = /^\d{12,}$/

const isForNumbers = (fmt = 'General') => fmt !== '@' && !isDateFormat(fmt)

/** The number that a text is; null where it is none, or would lose digits. */
function numberIn(text: string): number | null {
  if (!/\d|[٠-٩۰-۹]/.test(text)) return null
  const plain = latinNumerals(text).trim()
  if (CODE.test(plain) || plain.replace(/\D/g, '').length > MOST_DIGITS) return null
  return readNumber(plain)?.value ?? null
}

/** Whether a new look may bring the cell another value. */
function mayRewrite(sheet: Sheet, { r, c }: CellPosition, { f, dt, pic, s }: CellRecord): boolean {
  const table = sheet.tableAt(r, c)?.[1]
  const isTitle = !!table?.header && r === table.range.top
  if (f || dt || pic || isTitle) return false
  return !sheet.field('protect') || (!!s?.unlocked && actionAllowed(sheet, 'formatCells'))
}

/** The cell at that place in another look. `isChosen`: its number format was chosen, be it the one that it had. */
export function inChosenFormat(
  sheet: Sheet,
  at: CellPosition,
  cell: CellRecord,
  s: CellStyle,
  isChosen = !!s.fmt && s.fmt !== cell.s?.fmt,
): CellRecord {
  const isText = isChosen && typeof cell.v === 'string' && mayRewrite(sheet, at, cell)
  const number = isText && isForNumbers(s.fmt) ? numberIn(cell.v as string) : null
  if (number === null) return { ...cell, s }
  const isLong = (s.fmt ?? 'General') === 'General' && LONG_CODE.test(String(number))
  return { ...cell, v: number, s: isLong ? { ...s, fmt: '0' } : s }
}
