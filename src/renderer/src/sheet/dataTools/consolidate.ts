// Consolidation: several ranges combined into one, by the places of their cells or by their titles.

import { type Calc, ERR, isError, Ref, toText } from '../calc'
import { key } from '../model/address'
import { rowsInView } from '../model/clipboard'
import { groupSums } from '../model/lists/sums'
import {
  type CellError,
  type CellPosition,
  type CellRange,
  type CellRecord,
  type CellValue,
  MAX_COLS,
} from '../model/records'
import { isFilled } from '../model/regions'
import { formatOf } from '../model/text/cellText'
import { entryToCell, lookForNumber } from '../model/text/entry'
import { formattedText } from '../model/text/formats'
import { contentOf } from '../model/values'
import type { Sheet, Workbook } from '../model/workbook'

const sum = (numbers: readonly number[]) => numbers.reduce((a, b) => a + b)

interface Combination {
  value: string
  label: string
  en?: string
  /** Of at least one number. Without it the cells are counted, whatever they hold. */
  of?: (numbers: readonly number[]) => number
  /** Of amounts it is an amount, and of days a day. */
  isAlike?: true
}

export const CONSOLIDATE_FNS: readonly Combination[] = [
  { value: 'sum', label: 'المجموع', en: 'Sum', of: sum, isAlike: true },
  { value: 'count', label: 'العدد', en: 'Count' },
  { value: 'average', label: 'المتوسط', of: numbers => sum(numbers) / numbers.length, isAlike: true },
  {
    value: 'max',
    label: 'الحد الأقصى',
    of: numbers => numbers.reduce((a, b) => Math.max(a, b)),
    isAlike: true,
  },
  {
    value: 'min',
    label: 'الحد الأدنى',
    of: numbers => numbers.reduce((a, b) => Math.min(a, b)),
    isAlike: true,
  },
  { value: 'product', label: 'الضرب', of: numbers => numbers.reduce((a, b) => a * b) },
]

export interface ConsolidateOptions {
  refs: readonly string[]
  fn: string
  /** Titles stand in the top row, in the first column. */
  top: boolean
  left: boolean
}

interface Gathered {
  filled: number
  numbers: number[]
  /** The first one: then nothing but the count is known. */
  error?: CellError
  /** Of the first number. */
  fmt?: string
}

/** A row or a column of the result. Its title stays as it stood where it was first met: a date stays a date. */
interface Line {
  place: number
  title: CellRecord
}

/** In the order in which they were first met, by the texts of their titles. */
type Lines = Map<string, Line>

function placeOf(lines: Lines, title: CellRecord): number {
  const name = toText(title.v ?? null)
  if (!lines.has(name)) lines.set(name, { place: lines.size, title })
  return lines.get(name)!.place
}

function titleAt(calc: Calc, sheet: Sheet, r: number, c: number): CellRecord {
  const value = calc.value(sheet, r, c)
  const fmt = formatOf(sheet, sheet.cell(r, c))
  return { v: isError(value) ? value.message : (value ?? undefined), ...(fmt && { s: { fmt } }) }
}

/** By titles, the sum of a group that has none in the first column would make a line of its own, of what is there already. */
function unnamedSums(book: Workbook, calc: Calc, sheet: Sheet, records: CellRange): ReadonlySet<number> {
  const sums = [...groupSums(book, sheet, calc, records).keys()]
  return new Set(sums.filter(r => !isFilled(sheet.cell(r, records.left))))
}

function gather(book: Workbook, calc: Calc, blocks: readonly Ref[], { top, left }: ConsolidateOptions) {
  const [rows, cols]: Lines[] = [new Map(), new Map()]
  const cells = new Map<string, Gathered>()
  for (const { sheet, range } of blocks) {
    const [r, c] = [range.top + Number(top), range.left + Number(left)]
    if (r > range.bottom || c > range.right) continue
    const all = calc.read(new Ref(sheet, { ...range, top: r, left: c }))
    const sums = left ? unnamedSums(book, calc, sheet, { ...range, top: r }) : new Set()
    const places = all.flatMap((_, i) => (sums.has(r + i) ? [] : i))
    const data = places.map(i => all[i])
    const down = places.map(i => placeOf(rows, left ? titleAt(calc, sheet, r + i, range.left) : { v: i }))
    const across = (data[0] ?? []).map((_, j) =>
      placeOf(cols, top ? titleAt(calc, sheet, range.top, c + j) : { v: j }),
    )
    data.forEach((row, i) => {
      row.forEach((value, j) => {
        if (value === null || value === '') return
        const at = key(down[i], across[j])
        const cell = cells.get(at) ?? { filled: 0, numbers: [] }
        cell.filled++
        if (typeof value === 'number' && !cell.numbers.length)
          cell.fmt = formatOf(sheet, sheet.cell(r + places[i], c + j))
        if (typeof value === 'number') cell.numbers.push(value)
        else if (isError(value)) cell.error ??= value
        cells.set(at, cell)
      })
    })
  }
  return { rows: [...rows.values()], cols: [...cols.values()], cells }
}

/** Of cells that hold no number there is a sum, but no mean, no least and no greatest. */
function resultOf({ filled, numbers, error }: Gathered, { of }: Combination): CellValue {
  if (!of) return filled
  if (error) return error
  if (!numbers.length) return of === sum ? 0 : null
  const result = of(numbers)
  return Number.isFinite(result) ? result : ERR.num
}

/** Gives the size of what it wrote, past `hidden` rows, or else the first reference that names no cells. */
export function consolidate(
  book: Workbook,
  calc: Calc,
  sheet: Sheet,
  options: ConsolidateOptions,
  at: CellPosition,
  hidden: ReadonlySet<number> = new Set(),
): { rows: number; cols: number } | string {
  const blocks: Ref[] = []
  for (const text of options.refs) {
    const block = calc.block(text, sheet)
    if (!block) return text
    blocks.push(block)
  }
  const { rows, cols, cells } = gather(book, calc, blocks, options)
  const fn = CONSOLIDATE_FNS.find(({ value }) => value === options.fn) ?? CONSOLIDATE_FNS[0]
  const [down, across] = [Number(options.top), Number(options.left)]
  const places = rowsInView(at.r, rows.length + down, hidden)
  const write = (i: number, j: number, { v, f, s }: CellRecord) => {
    const [r, c] = [places[i], at.c + j]
    if (r === undefined || c >= MAX_COLS) return
    const old = entryToCell('', sheet.cell(r, c))
    // A count has no days, whatever an earlier consolidation left there.
    const look = typeof v === 'number' && old.s ? lookForNumber(old.s) : old.s
    book.setCell(sheet, r, c, { ...old, v, f, s: { ...look, ...s } })
  }
  book.needRoom(rows.length * cols.length)
  book.transact(() => {
    if (down)
      for (const { place, title } of cols)
        write(0, across + place, { v: formattedText(title.v ?? null, title.s?.fmt), s: { b: true } })
    for (const { place, title } of rows) {
      if (across) write(down + place, 0, title)
      for (const col of cols) {
        const cell = cells.get(key(place, col.place))
        const fmt = fn.isAlike && cell?.fmt
        write(down + place, across + col.place, {
          ...(cell && contentOf(resultOf(cell, fn))),
          ...(fmt && { s: { fmt } }),
        })
      }
    }
  })
  return { rows: rows.length + down, cols: cols.length + across }
}
