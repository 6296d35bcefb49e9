// Filtered rows: what a sheet's filters hide, kept up to date from the cells that change.

import { cellCount, overlaps } from '../address'
import { hasCondFormats } from '../cellLook'
import { ChangeReader } from '../changeLog'
import type { Evaluator } from '../evaluator'
import type { CellRange, SheetFilter } from '../records'
import { finish, inSlices, runSlice, type Steps } from '../slices'
import type { Sheet } from '../workbook'
import { filterSteps, keepsRow, lastRow } from './filtering'

const NONE: ReadonlySet<number> = new Set()

/** With more changed rows than this, the list is read anew, which can be done in slices. */
const MOST_CHANGES = 2000

class FilteredRows {
  rows = NONE
  /** Those that are being worked in. */
  kept: ReadonlySet<number> | null = null
  /** `rows` without those of `kept`, as they were when it was last asked. */
  private others: { of: ReadonlySet<number>; kept: ReadonlySet<number>; rows: ReadonlySet<number> } | null =
    null
  /** Told when a reading in slices has ended. */
  readonly waiting = new Set<() => void>()
  private readonly sheet: Sheet
  private readonly calc: Evaluator
  private readonly changes = new ChangeReader()
  /** What `rows` follows from, beside the cells of the list. */
  private inputs: unknown[] = []
  private last = -1
  /** The test of one row; making it takes long where many values are ticked. */
  private keeps: ((r: number) => boolean) | null = null
  private reading: { steps: Steps<void>; dropping: AbortController | null } | null = null

  constructor(sheet: Sheet, calc: Evaluator) {
    this.sheet = sheet
    this.calc = calc
  }

  /** Takes up what has changed; a reading of the whole list is only begun. */
  follow(): void {
    const { sheet, calc } = this
    const filter = sheet.field('filter')
    const advanced = sheet.field('advFilter')
    if (!advanced && !hasConditions(filter)) {
      this.inputs = []
      this.settle(NONE)
      return
    }
    const changed = this.changes.take(sheet, calc)
    const byColor = Object.values(filter?.rules ?? {}).some(rule => rule.kind === 'color')
    const cond = (byColor || hasCondFormats(sheet)) && sheet.field('cond')
    const inputs = [filter, advanced, cond, advanced && criteriaText(sheet, calc, advanced.criteria)]
    const isSame = inputs.every((input, i) => input === this.inputs[i])
    this.inputs = inputs
    if (!changed || !isSame) this.readAnew()
    else if (!changed.length) return
    // A conditional colour or number format may depend on any cell.
    else if (cond || (advanced && changed.some(part => overlaps(part, advanced.range)))) this.readAnew()
    else if (filter) this.followList(filter, changed)
  }

  private followList(filter: SheetFilter, changed: readonly CellRange[]): void {
    const { sheet, calc } = this
    const { range } = filter
    const last = lastRow(sheet, range)
    const rowsOf = (top: number, bottom: number) => ({
      top: Math.max(top, range.top + 1),
      bottom,
      left: 0,
      right: 0,
    })
    const parts = changed
      .filter(part => conditionColumns(filter).some(c => overlaps(part, { ...range, left: c, right: c })))
      .map(part => rowsOf(part.top, Math.min(part.bottom, last)))
    // A filter over whole columns ends where the sheet does.
    if (last !== this.last) parts.push(rowsOf(Math.min(last, this.last) + 1, Math.max(last, this.last)))
    if (!parts.length) return
    const count = parts.reduce((rows, part) => rows + Math.max(0, cellCount(part)), 0)
    if (this.reading || sheet.field('advFilter') || comparesRows(filter) || count > MOST_CHANGES) {
      this.readAnew()
      return
    }
    this.last = last
    const keeps = (this.keeps ??= finish(keepsRow(sheet, calc, filter)))
    let next: Set<number> | undefined
    for (const { top, bottom } of parts) {
      for (let r = top; r <= bottom; r++) {
        const isHidden = r <= last && !keeps(r)
        if (isHidden === (next ?? this.rows).has(r)) continue
        next ??= new Set(this.rows)
        if (isHidden) next.add(r)
        else next.delete(r)
      }
    }
    this.rows = next ?? this.rows
  }

  private readAnew(): void {
    const { sheet } = this
    const range = sheet.field('filter')?.range
    this.reading?.dropping?.abort()
    this.reading = { steps: this.readRows(), dropping: null }
    this.last = range ? lastRow(sheet, range) : -1
    this.keeps = null
  }

  inView(): ReadonlySet<number> {
    const { rows, kept } = this
    if (!kept) return rows
    if (this.others?.of !== rows || this.others.kept !== kept) {
      const others = [...rows].filter(r => !kept.has(r))
      this.others = { of: rows, kept, rows: others.length < rows.size ? new Set(others) : rows }
    }
    return this.others.rows
  }

  finishNow(): void {
    if (this.reading) finish(this.reading.steps)
  }

  goOnInSlices(): void {
    const { reading } = this
    if (!reading || reading.dropping || runSlice(reading.steps)) return
    reading.dropping = new AbortController()
    void inSlices(reading.steps, reading.dropping.signal)
  }

  /** What was read holds from its last step on, whoever takes that. */
  private *readRows(): Steps<void> {
    this.settle(yield* filterSteps(this.sheet, this.calc))
  }

  private settle(rows: ReadonlySet<number>): void {
    const wasAwaited = !!this.reading?.dropping
    this.reading?.dropping?.abort()
    this.reading = null
    if (!sameRows(rows, this.rows)) this.rows = rows
    if (wasAwaited) for (const tell of this.waiting) queueMicrotask(tell)
  }
}

function sameRows(a: ReadonlySet<number>, b: ReadonlySet<number>): boolean {
  if (a.size !== b.size) return false
  for (const r of a) if (!b.has(r)) return false
  return true
}

function conditionColumns({ criteria, rules }: SheetFilter): number[] {
  const ticked = Object.keys(criteria ?? {}).filter(c => criteria[c]?.length)
  return [...ticked, ...Object.keys(rules ?? {})].map(Number)
}

const hasConditions = (filter: SheetFilter | undefined) => !!filter && conditionColumns(filter).length > 0

/** Whether a row's fate depends on the other rows. */
const comparesRows = ({ rules }: SheetFilter) =>
  Object.values(rules ?? {}).some(({ kind }) => kind === 'top' || kind === 'average')

/** The criteria of an advanced filter may stand on any sheet: they are few, and are compared as a text. */
function criteriaText(sheet: Sheet, calc: Evaluator, reference: string): string {
  const block = reference ? calc.resolve(reference, sheet) : null
  if (!block || !('range' in block)) return ''
  const end = block.sheet.usedEnd()
  const values: unknown[] = []
  for (let r = block.range.top; r <= Math.min(block.range.bottom, end.row); r++) {
    for (let c = block.range.left; c <= Math.min(block.range.right, end.col); c++) {
      values.push(calc.value(block.sheet, r, c))
    }
  }
  return JSON.stringify(values)
}

const cache = new WeakMap<Evaluator, WeakMap<Sheet, FilteredRows>>()

function knownOf(sheet: Sheet, calc: Evaluator): FilteredRows {
  if (!cache.has(calc)) cache.set(calc, new WeakMap())
  const bySheet = cache.get(calc)!
  if (!bySheet.has(sheet)) bySheet.set(sheet, new FilteredRows(sheet, calc))
  return bySheet.get(sheet)!
}

function followed(sheet: Sheet, calc: Evaluator): FilteredRows {
  const known = knownOf(sheet, calc)
  known.follow()
  return known
}

/** Rows under a filter's titles that the advanced filter or the AutoFilter hides: the same set until they change. */
export function filteredRows(sheet: Sheet, calc: Evaluator): ReadonlySet<number> {
  const known = followed(sheet, calc)
  known.finishNow()
  return known.inView()
}

/**
 * While somebody works in some rows of a filtered list they stay in sight, whatever its filters say of them by now, and
 * every command finds them there. Null ends that.
 */
export function keepInView(sheet: Sheet, calc: Evaluator, rows: ReadonlySet<number> | null): void {
  knownOf(sheet, calc).kept = rows
}

/** The same for drawing. While a long list is being read it gives the former rows, and calls `onReady` afterwards. */
export function filteredRowsSoon(sheet: Sheet, calc: Evaluator, onReady: () => void): ReadonlySet<number> {
  const known = followed(sheet, calc)
  known.waiting.add(onReady)
  known.goOnInSlices()
  return known.inView()
}
