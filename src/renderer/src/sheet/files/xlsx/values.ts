// File values: the text between a cell's tags as the value that the cell holds.

import { exactMoment, serialOf } from '../../model/dates'
import type { CellRecord } from '../../model/records'
import type { FileCell } from './sheetData'
import { unescaped } from './strings'

export interface ValueContext {
  strings: readonly string[]
  /** Days between the file's own first day and the one used here. */
  dayShift: number
  /** Whether cells of that look show dates. */
  isDate(look: number | undefined): boolean
  /** Whether they show dates or times. */
  isMoment(look: number | undefined): boolean
}

/** Of programs that count days from 1 January 1904. */
export const DAYS_TO_1904 = 1462

/** Undefined for an empty cell. */
export function scalarOf({ type, value, look }: FileCell, context: ValueContext): CellRecord['v'] {
  if (value === undefined) return undefined
  switch (type) {
    case 's':
      return context.strings[Number(value)]
    case 'str':
    case 'inlineStr':
    case 'e':
      return unescaped(String(value))
    case 'b':
      return /^\s*(?:1|true)\s*$/.test(String(value))
    case 'd':
      return isoSerial(String(value)) ?? value
    default:
      if (typeof value === 'string') return value.trim() ? value : undefined
      if (context.dayShift && context.isDate(look)) return exactMoment(value + context.dayShift)
      return Number.isInteger(value) || !context.isMoment(look) ? value : exactMoment(value)
  }
}

/** A date, a time or both as the standard writes them; undefined for other texts. */
export function isoSerial(text: string): number | undefined {
  const parts = /^(?:(\d{4})-(\d\d)-(\d\d))?T?(?:(\d\d):(\d\d)(?::(\d\d(?:\.\d+)?))?)?Z?$/.exec(text.trim())
  if (!parts || !text.trim()) return undefined
  const [, year, month, day, hours = 0, minutes = 0, seconds = 0] = parts.map(part => part && Number(part))
  const date = year ? serialOf(year, Number(month) - 1, Number(day)) : 0
  return date + (Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds)) / 86_400
}
