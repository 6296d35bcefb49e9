// Shown texts: what a cell reads as in the grid, which is also what filters, Find and copies go by.

import { condFormatAt } from '../cellLook'
import type { Evaluator } from '../evaluator'
import type { CellPosition, CellRecord, CellStyle } from '../records'
import { isFilled } from '../regions'
import type { Sheet } from '../workbook'
import { typedAt } from './entry'
import { showsDate } from './formatCodes'
import { formattedText, ownDates, PARSE_LOCALE } from './formats'
import { storedOrderOf } from './storedOrder'
import { shortDateIn } from './typedDates'

/** Functions whose result is a date or a time: a cell without a format shows it as one. */
export const DATE_RESULT: Readonly<Record<string, 'date' | 'datetime' | 'time'>> = {
  DATE: 'date',
  TODAY: 'date',
  EDATE: 'date',
  EOMONTH: 'date',
  WORKDAY: 'date',
  'WORKDAY.INTL': 'date',
  DATEVALUE: 'date',
  NOW: 'datetime',
  TIME: 'time',
  TIMEVALUE: 'time',
}

/**
 * The number format of a formula cell that has none of its own. Only the outermost call counts. Its dates have the
 * workbook's `order`: the window's would show another day beside typed ones.
 */
export function autoFormatOf(cell: CellRecord | undefined, order = PARSE_LOCALE): string | undefined {
  const call = cell?.f && /^=\s*([a-z.]+)(\(.*\))\s*$/is.exec(cell.f)
  const kind = call && DATE_RESULT[call[1].toUpperCase()]
  if (!kind || !isOnePair(call[2])) return undefined
  if (kind === 'time') return ownDates('h:mm AM/PM')
  return kind === 'date' ? shortDateIn(order) : `${shortDateIn(order)} h:mm`
}

/** Whether the first bracket is closed by the last one. */
function isOnePair(text: string): boolean {
  const brackets = text.replace(/"[^"]*"|'[^']*'|[^()]/g, '')
  let depth = 0
  for (let i = 0; i < brackets.length; i++) {
    depth += brackets[i] === '(' ? 1 : -1
    if (!depth) return i === brackets.length - 1
  }
  return false
}

export const formatOf = (sheet: Sheet, cell: CellRecord | undefined): string | undefined =>
  cell?.s?.fmt || (cell?.f ? autoFormatOf(cell, storedOrderOf(sheet)) : undefined)

export const showsDay = (cell: CellRecord): boolean =>
  (!!cell.f || typeof cell.v !== 'string') && showsDate(cell.s?.fmt || autoFormatOf(cell) || '')

/** What a stored value reads as; empty for a formula. */
export const constantText = (cell: CellRecord | undefined): string =>
  formattedText(cell?.v ?? null, cell?.s?.fmt)

/** The cell's number format, or that of the formula elsewhere that fills it. */
export const ownFormat = (sheet: Sheet, calc: Evaluator, r: number, c: number): string | undefined => {
  const cell = sheet.cell(r, c)
  return formatOf(sheet, cell) || (isFilled(cell) ? undefined : calc.spilledFormat?.(sheet, r, c))
}

export const shownFormat = (sheet: Sheet, calc: Evaluator, r: number, c: number) =>
  condFormatAt(sheet, calc, r, c) || ownFormat(sheet, calc, r, c)

export function shownText(sheet: Sheet, calc: Evaluator, r: number, c: number): string {
  return formattedText(calc.value(sheet, r, c), shownFormat(sheet, calc, r, c))
}

/**
 * A number that a dialog asks for a cell. It is read as if it were typed there: 25% is 0.25, and a day has the order of its
 * column. Null for all other texts; `s` shows such numbers.
 */
export function amountFor(
  sheet: Sheet,
  calc: Evaluator,
  { r, c }: CellPosition,
  text: string,
): { amount: number | null; s: CellStyle } {
  const fmt = shownFormat(sheet, calc, r, c)
  const s = { fmt: fmt === '@' ? undefined : fmt }
  const { v } = typedAt(sheet, r, c, text.trim(), { s })
  return { amount: typeof v === 'number' ? v : null, s }
}
