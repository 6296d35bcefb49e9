// Dates of text files: they keep the form in which the file writes them, so that they go back as they came.

import type { DecimalSign } from '../../../../../common/writtenNumbers'
import type { CellRecord, CellStyle } from '../records'
import type { Manner } from './entry'
import { PARSE_LOCALE } from './formats'
import type { DateOrder } from './typedDates'

/** Alone, or with a time of day behind it. */
const DATE = /^(\d{4}|\d\d?)([/.-])(\d\d?)\2(\d{4}|\d\d?)(?: (\d{1,2}):\d\d(:\d\d(?:[.,]\d{1,3})?)?)?$/
const TIME = /^\d\d:\d\d(?::\d\d(?:[.,]\d{1,3})?)?$/
const [ZERO, NINE] = [48, 57]

/** Most fields are none, and are passed over quickly. */
const dateIn = (field: string) =>
  field.length >= 5 && field.charCodeAt(0) >= ZERO && field.charCodeAt(0) <= NINE ? DATE.exec(field) : null

const isYearFirst = ([, first]: readonly string[]) => first.length > 2

export class WrittenDates {
  /** Columns and signs of dates whose days or months may have one digit. */
  readonly #plain = new Set<string>()
  readonly #styles = new Map<string, CellStyle>()
  /** Of day and month, where the file has dates that begin with one of them. */
  readonly order: DateOrder | undefined
  /** Before parts of a second. */
  decimal: DecimalSign | undefined

  constructor(
    rows: readonly (readonly string[])[],
    private readonly manners: readonly Manner[],
  ) {
    let usual: DateOrder | undefined
    for (const row of rows) {
      for (let c = 0; c < row.length; c++) {
        const date = dateIn(row[c])
        if (!date) continue
        const [, first, sign, middle, last] = date
        const isLast = isYearFirst(date)
        if (middle.length < 2 || (isLast ? last : first).length < 2) this.#plain.add(c + sign)
        if (!isLast) usual ??= this.#orderOf(sign, c)
      }
    }
    this.order = manners.find(({ order }) => order)?.order ?? usual
  }

  #orderOf(sign: string, c: number): DateOrder {
    const { order, dottedOrder } = this.manners[c] ?? {}
    return sign === '.' ? (dottedOrder ?? 'en-GB') : (order ?? PARSE_LOCALE)
  }

  /** The cell that was made from the field, looking as it was written. */
  shown(cell: CellRecord, field: string, c: number): CellRecord {
    const { v, s } = cell
    if (typeof v !== 'number' || !s?.fmt) return cell
    if (s.fmt.includes('ss.0')) this.decimal ??= field.includes(',') ? ',' : '.'
    const date = dateIn(field)
    const fmt = date ? this.#codeOf(date, c) : s.fmt.startsWith('h:mm') && TIME.test(field) && `h${s.fmt}`
    if (!fmt) return cell
    if (!this.#styles.has(fmt)) this.#styles.set(fmt, { fmt })
    return { ...cell, s: this.#styles.get(fmt) }
  }

  #codeOf(date: RegExpExecArray, c: number): string {
    const [, first, sign, , last, hours, seconds] = date
    const [day, month] = this.#plain.has(c + sign) ? ['d', 'm'] : ['dd', 'mm']
    const year = 'y'.repeat(Math.max(first.length, last.length))
    const parts = isYearFirst(date)
      ? [year, month, day]
      : this.#orderOf(sign, c) === 'en-US'
        ? [month, day, year]
        : [day, month, year]
    const ofSeconds = seconds?.replace(',', '.').replace(/\d/g, '0').replace('00', 'ss') ?? ''
    const time = hours ? ` ${'h'.repeat(hours.length)}:mm${ofSeconds}` : ''
    return parts.join(sign) + time
  }
}
