// Statistics of a rule's range: what duplicates, averages, bars and scales compare each cell with.

import type { Doc } from 'yjs'
import { inRange, rangeName, unkey } from '../model/address'
import type { CellRange, CellValue, Evaluator } from '../model/records'
import type { Sheet } from '../model/workbook'

export interface CondStats {
  numbers: number[]
  sorted: number[]
  sum: number
  /** How often each value occurs, by its text in small letters. */
  counts: Map<string, number>
}

export const isEmpty = (value: CellValue) => value === null || value === undefined || value === ''

export function textOf(value: CellValue): string {
  if (value === null || value === undefined) return ''
  return typeof value === 'object' ? value.message : String(value)
}

/**
 * While a sheet is scrolled each frame asks again for the same statistics of thousands of cells, so they are kept until
 * the document changes. Results can also change by themselves, as the time does: therefore not for long.
 */
const KEPT_FOR = 250 // ms

interface Kept {
  since: number
  change: number
  stats: Map<string, CondStats>
}
const kept = new WeakMap<Evaluator, Kept>()

const changes = new WeakMap<Doc, { count: number }>()

function changesOf(doc: Doc): number {
  let known = changes.get(doc)
  if (!known) {
    const made = { count: 0 }
    doc.on('beforeObserverCalls', () => {
      made.count++
    })
    changes.set(doc, made)
    known = made
  }
  return known.count
}

export function keptStats(sheet: Sheet, calc: Evaluator, range: CellRange): CondStats {
  const { doc } = sheet.map
  if (!doc) return statsOf(sheet, calc, range)
  const change = changesOf(doc)
  const now = performance.now()
  let entry = kept.get(calc)
  if (!entry || entry.change !== change || now - entry.since > KEPT_FOR) {
    entry = { since: now, change, stats: new Map() }
    kept.set(calc, entry)
  }
  const k = `${sheet.id}!${rangeName(range)}`
  let stats = entry.stats.get(k)
  if (!stats) {
    stats = statsOf(sheet, calc, range)
    entry.stats.set(k, stats)
  }
  return stats
}

function statsOf(sheet: Sheet, calc: Evaluator, range: CellRange): CondStats {
  const numbers: number[] = []
  const counts = new Map<string, number>()
  let sum = 0
  forCells(sheet, range, (r, c) => {
    const value = calc.value(sheet, r, c)
    if (isEmpty(value)) return
    if (typeof value === 'number') {
      numbers.push(value)
      sum += value
    }
    const text = textOf(value).toLowerCase()
    counts.set(text, (counts.get(text) ?? 0) + 1)
  })
  return { numbers, counts, sum, sorted: numbers.toSorted((a, b) => a - b) }
}

/** Up to so many cells are read without asking where the sheet ends; more than so many only where some are stored. */
const SMALL = 10_000
const LARGE = 5_000_000

const sizeOf = ({ top, left, bottom, right }: CellRange) => (bottom - top + 1) * (right - left + 1)

/** The cells of a range, as far as the sheet is used. */
function forCells(sheet: Sheet, range: CellRange, visit: (r: number, c: number) => void): void {
  let { bottom, right } = range
  if (sizeOf(range) > SMALL) {
    const end = sheet.usedEnd()
    bottom = Math.min(bottom, end.row)
    right = Math.min(right, end.col)
  }
  // One cell in a far corner makes a sheet of billions of cells, nearly all of them empty.
  if (sizeOf({ ...range, bottom, right }) > LARGE) {
    for (const k of sheet.cells.keys()) {
      const [r, c] = unkey(k)
      if (inRange(range, r, c)) visit(r, c)
    }
    return
  }
  for (let r = range.top; r <= bottom; r++) for (let c = range.left; c <= right; c++) visit(r, c)
}
