// The source of a PivotTable: its range, its headers, and its columns as values and as labels.

import { tr } from '../../i18n'
import { cellCount, overlaps, parseRange, splitReference } from '../model/address'
import type { Evaluator } from '../model/evaluator'
import { groupSums } from '../model/lists/sums'
import type { CellRange, CellValue, PivotDef, PivotGroup } from '../model/records'
import { isFilled } from '../model/regions'
import { constantText, formatOf } from '../model/text/cellText'
import { amountsFormat } from '../model/text/formatCodes'
import { formattedText } from '../model/text/formats'
import { textKey } from '../model/text/sameText'
import type { Sheet, Workbook } from '../model/workbook'
import { formulaParts } from './calculated'
import { groupLabel, type Item, itemOrder, needsLong } from './labels'
import { wordsIn } from './words'

/** No workbook holds so many cells: a range beyond it is nearly all empty, and would take minutes to go through. */
export const MOST_CELLS = 20_000_000

export interface PivotSource {
  book: Workbook
  sheet: Sheet
  range: CellRange
  headers: string[]
}

/** A column as labels. */
export interface Field {
  /** In their order. */
  labels: string[]
  /** What each label is in the source, where that is a number or a date: the first that shows so. */
  numbers: (LabelNumber | undefined)[]
  /** For each record, which of them it has. */
  codes: Int32Array
}

export interface LabelNumber {
  value: number
  fmt?: string
}

/** The titles in the first row of a list; one that is missing is named by its place. */
export const listTitles = (sheet: Sheet, { top, left, right }: CellRange): string[] =>
  Array.from(
    { length: right - left + 1 },
    (_, i) => constantText(sheet.cell(top, left + i)) || `${tr('العمود')} ${i + 1}`,
  )

/** Rows that are looked at for the look of a column. */
const SAMPLE = 50

/** How the amounts or days of a column are shown, where its first ones are shown alike. */
export function columnFormat({ sheet, range }: PivotSource, col: number): string | undefined {
  const formats = new Set<string>()
  for (let r = range.top + 1; r <= Math.min(range.bottom, range.top + SAMPLE); r++) {
    const cell = sheet.cell(r, range.left + col)
    if (cell && isFilled(cell)) formats.add(formatOf(sheet, cell) ?? 'General')
  }
  const format = amountsFormat(formats)
  return format === '@' ? undefined : format
}

/** `here` serves a text that names no sheet. */
export function pivotSource(book: Workbook, here: Sheet, text: string): PivotSource | null {
  const parts = splitReference(text)
  const sheet = parts.sheet === null ? here : book.sheetByName(parts.sheet)
  const whole = parseRange(parts.range)
  if (!sheet || !whole || whole.top > whole.bottom || whole.left > whole.right) return null
  const range = book.clip(sheet, whole)
  return cellCount(range) > MOST_CELLS ? null : { book, sheet, range, headers: listTitles(sheet, range) }
}

/** The columns of its source that a PivotTable reads. */
export const sourceColumns = (
  { rows, cols, values, filters = {}, calcFields = [] }: PivotDef,
  headers: readonly string[],
): number[] => {
  const calculated = calcFields
    .filter(({ name }) => values.some(({ calc }) => calc === name))
    .flatMap(({ formula }) => formulaParts(formula, headers).filter(part => typeof part === 'number'))
  const fields = [...rows, ...cols, ...values.map(({ col }) => col), ...Object.keys(filters).map(Number)]
  return [...fields.filter(col => col >= 0), ...calculated]
}

function cached<K, V>(cache: Map<K, V>, key: K, make: () => V): V {
  if (!cache.has(key)) cache.set(key, make())
  return cache.get(key)!
}

/** Reads each column once, when it is first asked for. Good only until the workbook changes. */
export class SourceReader {
  /** The sheet's rows that hold a record. */
  readonly rows: number[] = []
  readonly #values = new Map<number, CellValue[]>()
  readonly #fields = new Map<string, Field>()

  constructor(
    readonly source: PivotSource,
    readonly calc: Evaluator,
    readonly words = wordsIn(),
  ) {
    const { book, sheet, range } = source
    // A table's totals row and the sums of groups would count every record a second time.
    const sums = groupSums(book, sheet, calc, { ...range, top: range.top + 1 })
    const tables = [...(sheet.peek('tables')?.values() ?? [])]
    const totals = tables.flatMap(table =>
      table.totals && overlaps(table.range, range) ? table.range.bottom : [],
    )
    for (let r = range.top + 1; r <= range.bottom; r++) {
      if (!totals.includes(r) && !sums.has(r) && this.#hasValue(r)) this.rows.push(r)
    }
  }

  #valueAt(r: number, col: number): CellValue {
    const { sheet, range } = this.source
    const cell = sheet.cell(r, range.left + col)
    return cell?.v === undefined || cell.f ? this.calc.value(sheet, r, range.left + col) : cell.v
  }

  #hasValue(r: number): boolean {
    return this.source.headers.some((_, col) => (this.#valueAt(r, col) ?? '') !== '')
  }

  values(col: number): readonly CellValue[] {
    return cached(this.#values, col, () => this.rows.map(r => this.#valueAt(r, col)))
  }

  field(col: number, group?: PivotGroup): Field {
    return cached(this.#fields, JSON.stringify([col, group]), () => this.#readField(col, group))
  }

  #readField(col: number, group: PivotGroup | undefined): Field {
    const { sheet, range } = this.source
    const items: Item[] = []
    // Food and food are one item, as they are to SUMIF: the first of them names it.
    const byLabel = new Map<string, number>()
    const isLong = !!group && needsLong(this.values(col), group)
    const numbers: (LabelNumber | undefined)[] = []
    const itemOf = (value: CellValue, format: string | undefined) => {
      const text = formattedText(value, format)
      const label = group ? groupLabel(value, group, text, isLong, this.words.months) : text
      return cached(byLabel, textKey(label), () => {
        numbers.push(typeof value === 'number' && !group ? { value, fmt: format || undefined } : undefined)
        return items.push({ label, value }) - 1
      })
    }
    // Formatting costs far more than looking up, and most values repeat.
    const byFormat = new Map<string | undefined, Map<CellValue, number>>()
    // A number is one item, as a day that stands as 04/01/2026 and as 4/1/2026.
    const byNumber = new Map<CellValue, number>()
    const found = this.values(col).map((value, i) => {
      const isNumber = typeof value === 'number'
      const known = isNumber ? byNumber.get(value) : undefined
      if (known !== undefined) return known
      const format = formatOf(sheet, sheet.cell(this.rows[i], range.left + col))
      if (isNumber) return cached(byNumber, value, () => itemOf(value, format))
      const byValue = cached(byFormat, format, () => new Map<CellValue, number>())
      return byValue.get(value) ?? cached(byValue, value, () => itemOf(value, format))
    })
    const order = itemOrder(items, this.words.months)
    const places = new Int32Array(order.length)
    for (const [place, item] of order.entries()) places[item] = place
    return {
      labels: order.map(item => items[item].label),
      numbers: order.map(item => numbers[item]),
      codes: new Int32Array(found).map(item => places[item]),
    }
  }
}
