// Consolidation: several ranges combined into one, by the places of their cells or by their titles.

import { type Calc, ERR, type Rows, toText } from '../calc'
import { key } from '../model/address'
import { entryToCell } from '../model/entry'
import { type CellPosition, type CellRecord, MAX_COLS, MAX_ROWS } from '../model/records'
import type { Sheet, Workbook } from '../model/workbook'

const sum = (numbers: readonly number[]) => numbers.reduce((a, b) => a + b)

interface Combination {
  value: string
  label: string
  en?: string
  /** Of at least one number. Without it the cells are counted, whatever they hold. */
  of?: (numbers: readonly number[]) => number
}

export const CONSOLIDATE_FNS: readonly Combination[] = [
  { value: 'sum', label: 'المجموع', en: 'Sum', of: sum },
  { value: 'count', label: 'العدد', en: 'Count' },
  { value: 'average', label: 'المتوسط', of: numbers => sum(numbers) / numbers.length },
  { value: 'max', label: 'الحد الأقصى', of: numbers => numbers.reduce((a, b) => Math.max(a, b)) },
  { value: 'min', label: 'الحد الأدنى', of: numbers => numbers.reduce((a, b) => Math.min(a, b)) },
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
}

/** Keys with their places, in the order in which they were first met. */
type Keys = Map<string, number>

function placeOf(keys: Keys, name: string): number {
  if (!keys.has(name)) keys.set(name, keys.size)
  return keys.get(name)!
}

function gather(sources: readonly Rows[], { top, left }: ConsolidateOptions) {
  const rows: Keys = new Map()
  const cols: Keys = new Map()
  const cells = new Map<string, Gathered>()
  for (const source of sources) {
    source.slice(Number(top)).forEach((row, i) => {
      row.slice(Number(left)).forEach((value, j) => {
        const r = placeOf(rows, left ? toText(row[0]) : String(i))
        const c = placeOf(cols, top ? toText(source[0][j + Number(left)]) : String(j))
        if (value === null || value === '') return
        const cell = cells.get(key(r, c)) ?? { filled: 0, numbers: [] }
        cell.filled++
        if (typeof value === 'number') cell.numbers.push(value)
        cells.set(key(r, c), cell)
      })
    })
  }
  return { rows, cols, cells }
}

function resultOf({ filled, numbers }: Gathered, { of }: Combination): number | string {
  if (!of) return filled
  const result = numbers.length ? of(numbers) : 0
  return Number.isFinite(result) ? result : ERR.num.message
}

/** Gives the size of what it wrote, or else the first reference that names no cells. */
export function consolidate(
  book: Workbook,
  calc: Calc,
  sheet: Sheet,
  options: ConsolidateOptions,
  at: CellPosition,
): { rows: number; cols: number } | string {
  const sources: Rows[] = []
  for (const text of options.refs) {
    const block = calc.block(text, sheet)
    if (!block) return text
    sources.push(calc.read(block))
  }
  const { rows, cols, cells } = gather(sources, options)
  const fn = CONSOLIDATE_FNS.find(({ value }) => value === options.fn) ?? CONSOLIDATE_FNS[0]
  const [down, across] = [Number(options.top), Number(options.left)]
  const write = (i: number, j: number, make: (old: CellRecord) => CellRecord) => {
    const [r, c] = [at.r + i, at.c + j]
    if (r < MAX_ROWS && c < MAX_COLS) book.setCell(sheet, r, c, make(entryToCell('', sheet.cell(r, c))))
  }
  book.needRoom(rows.size * cols.size)
  book.transact(() => {
    if (down)
      for (const [v, j] of cols) write(0, across + j, old => ({ ...old, v, s: { ...old.s, b: true } }))
    for (const [title, i] of rows) {
      if (across) write(down + i, 0, old => entryToCell(title, old))
      for (const j of cols.values()) {
        const cell = cells.get(key(i, j))
        write(down + i, across + j, old => ({ ...old, v: cell && resultOf(cell, fn) }))
      }
    }
  })
  return { rows: rows.size + down, cols: cols.size + across }
}
