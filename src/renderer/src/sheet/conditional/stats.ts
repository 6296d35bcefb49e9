// Statistics of a rule's range: what duplicates, averages, bars and scales compare each cell with.

import { cellCount, inRange, rangeName, unkey } from '../model/address'
import { ChangeReader } from '../model/changeLog'
import type { Evaluator } from '../model/evaluator'
import type { CellRange, CellValue } from '../model/records'
import { textKey } from '../model/text/sameText'
import { toText } from '../model/values'
import type { Sheet } from '../model/workbook'

export interface CondStats {
  readonly sorted: readonly number[]
  readonly sum: number
  /** How often each value occurs, by its text in small letters. */
  readonly counts: Pick<ReadonlyMap<string, number>, 'get'>
}

/** Of several ranges together. Numbers are put in order only where somebody asks for that. */
export function joinedStats(parts: readonly CondStats[]): CondStats {
  if (parts.length === 1) return parts[0]
  let sorted: number[] | null = null
  return {
    get sorted() {
      return (sorted ??= parts.flatMap(part => part.sorted).sort((a, b) => a - b))
    },
    get sum() {
      return parts.reduce((sum, part) => sum + part.sum, 0)
    },
    counts: { get: text => parts.reduce((count, part) => count + (part.counts.get(text) ?? 0), 0) },
  }
}

export const isEmpty = (value: CellValue) => value === null || value === undefined || value === ''

/** With more changed cells than this, sorting all numbers anew is quicker than placing each. */
const MOST_CHANGES = 200

/** Every frame asks for them, so they follow the cells that change instead of counting the range again. */
class RangeStats implements CondStats {
  sorted: number[] = []
  private readonly range: CellRange
  private readonly changes = new ChangeReader()
  /** What was counted, by column and by row from the range's top. */
  private columns = new Map<number, CellValue[]>()
  private knownSum: number | null = null
  private knownCounts: Map<string, number> | null = null

  constructor(range: CellRange) {
    this.range = range
  }

  get sum(): number {
    return (this.knownSum ??= this.sorted.reduce((sum, n) => sum + n, 0))
  }

  get counts(): Map<string, number> {
    if (this.knownCounts) return this.knownCounts
    this.knownCounts = new Map()
    for (const column of this.columns.values()) column.forEach(value => void this.count(value, 1))
    return this.knownCounts
  }

  refresh(sheet: Sheet, calc: Evaluator): void {
    const changed = this.changes.take(sheet, calc)?.flatMap(part => within(part, this.range))
    if (!changed || changed.reduce((cells, part) => cells + cellCount(part), 0) > MOST_CHANGES) {
      this.readAll(sheet, calc)
      return
    }
    for (const part of changed) forCells(sheet, part, (r, c) => this.replace(r, c, calc.value(sheet, r, c)))
  }

  private readAll(sheet: Sheet, calc: Evaluator): void {
    const numbers: number[] = []
    this.columns = new Map()
    forCells(sheet, this.range, (r, c) => {
      const value = calc.value(sheet, r, c)
      if (!isEmpty(value)) this.column(c)[r - this.range.top] = value
      if (typeof value === 'number') numbers.push(value)
    })
    new Float64Array(numbers).sort().forEach((n, i) => {
      numbers[i] = n
    })
    this.sorted = numbers
    this.knownSum = null
    this.knownCounts = null
  }

  private replace(r: number, c: number, value: CellValue): void {
    const column = this.column(c)
    const old = column[r - this.range.top] ?? null
    if (old === value) return
    column[r - this.range.top] = value
    if (typeof old === 'number') this.sorted.splice(placeOf(this.sorted, old), 1)
    if (typeof value === 'number') this.sorted.splice(placeOf(this.sorted, value), 0, value)
    this.knownSum = null
    this.count(old, -1)
    this.count(value, 1)
  }

  private column(c: number): CellValue[] {
    let column = this.columns.get(c)
    if (!column) this.columns.set(c, (column = []))
    return column
  }

  private count(value: CellValue, change: 1 | -1): void {
    if (!this.knownCounts || isEmpty(value)) return
    const text = textKey(toText(value))
    this.knownCounts.set(text, (this.knownCounts.get(text) ?? 0) + change)
  }
}

/** The first place in a sorted list whose number is not smaller. */
function placeOf(sorted: readonly number[], n: number): number {
  let low = 0
  let high = sorted.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (sorted[middle] < n) low = middle + 1
    else high = middle
  }
  return low
}

function within(a: CellRange, b: CellRange): CellRange[] {
  const [top, bottom] = [Math.max(a.top, b.top), Math.min(a.bottom, b.bottom)]
  const [left, right] = [Math.max(a.left, b.left), Math.min(a.right, b.right)]
  return top <= bottom && left <= right ? [{ top, left, bottom, right }] : []
}

interface SheetStats {
  /** The rules that the ranges belong to: statistics of a range that no rule has any more are dropped. */
  rules: unknown
  byRange: Map<string, RangeStats>
}
const cache = new WeakMap<Evaluator, WeakMap<Sheet, SheetStats>>()

export function keptStats(sheet: Sheet, calc: Evaluator, range: CellRange): CondStats {
  const byRange = statsOfSheet(sheet, calc)
  const name = rangeName(range)
  const stats = byRange.get(name) ?? new RangeStats(range)
  byRange.set(name, stats)
  stats.refresh(sheet, calc)
  return stats
}

function statsOfSheet(sheet: Sheet, calc: Evaluator): Map<string, RangeStats> {
  if (!cache.has(calc)) cache.set(calc, new WeakMap())
  const bySheet = cache.get(calc)!
  const rules = sheet.field('cond')
  const known = bySheet.get(sheet)
  if (known && known.rules === rules) return known.byRange
  const names = new Set(rules?.map(rule => rangeName(rule.range)))
  const byRange = new Map([...(known?.byRange ?? [])].filter(([name]) => names.has(name)))
  bySheet.set(sheet, { rules, byRange })
  return byRange
}

/** Up to so many cells are read without asking where the sheet ends; more than so many only where some are stored. */
const SMALL = 10_000
const LARGE = 5_000_000

/** The cells of a range, as far as the sheet is used. */
function forCells(sheet: Sheet, range: CellRange, visit: (r: number, c: number) => void): void {
  let { bottom, right } = range
  if (cellCount(range) > SMALL) {
    const end = sheet.usedEnd()
    bottom = Math.min(bottom, end.row)
    right = Math.min(right, end.col)
  }
  // One cell in a far corner makes a sheet of billions of cells, nearly all of them empty.
  if (cellCount({ ...range, bottom, right }) > LARGE) {
    for (const k of sheet.cells.keys()) {
      const [r, c] = unkey(k)
      if (inRange(range, r, c)) visit(r, c)
    }
    return
  }
  for (let r = range.top; r <= bottom; r++) for (let c = range.left; c <= right; c++) visit(r, c)
}
