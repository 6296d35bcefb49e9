// Kept lists: what was found out about ranges, or worked out of them, and holds as long as their columns stand still.

import { stillHidden } from '../model/lists/filteredRows'
import { filterSteps } from '../model/lists/filtering'
import type { CellRange, CellValue } from '../model/records'
import { finish } from '../model/slices'
import type { Sheet } from '../model/workbook'
import { FormulaCell, isLarge, type SheetCells } from './cells'
import type { Engine } from './engine'
import { RunningSum, sum } from './functions/numbers'
import { List } from './lists'
import { FormulaError, gridOf, type Ref, type Rows } from './values'

/** Lists shorter than this are not worth keeping. */
const SHORT = 100
const LIMIT = 500
/** The same for what operators make of whole ranges, which may be large. */
const MOST_WORKED_OUT = 20
const NO_ROWS: ReadonlySet<number> = new Set()

/** A list, and how far the changes of its columns were counted when it was right: together, and one by one. */
type KeptList = { list: List } & ReturnType<typeof stampsOf>

function stampsOf(cells: SheetCells, { left, right }: CellRange) {
  return { cells, stamp: cells.stamp(left, right), stamps: cells.stamps.slice(left, right + 1) }
}

export class CachedLists {
  private readonly engine: Engine
  private readonly lists = new Map<string, KeptList>()
  private readonly sums = new Map<string, { stamp: number; sums: RunningSum | null }>()
  private readonly workedOut = new Map<string, { stamps: string; value: CellValue | Rows }>()
  private readonly listOfRows = new WeakMap<Rows, List>()
  private readonly hidden = new Map<string, { rows: ReadonlySet<number>; stamp: string }>()

  constructor(engine: Engine) {
    this.engine = engine
  }

  clear(): void {
    this.lists.clear()
    this.sums.clear()
    this.workedOut.clear()
    this.hidden.clear()
  }

  /** Filters and the styles that they may go by stand beside the cells. */
  forgetFilters(): void {
    this.hidden.clear()
  }

  /**
   * The sum of one column's numbers. Sums that begin at the same cell, as those of a running total do, go on from
   * one another.
   */
  columnSum(ref: Ref): number {
    const { sheet, range } = ref
    const { top, left, bottom } = range
    const { engine } = this
    const cells = engine.cellsOf(sheet)
    const key = `${sheet.id}!${top},${left}`
    const stamp = cells.stamp(left, left)
    let running = this.sums.get(key)
    if (running?.stamp !== stamp || cells.blocks.size) {
      // Only a second sum from there shows that there are more to come.
      running = { stamp, sums: null }
      if (this.sums.size >= LIMIT) this.sums.clear()
      this.sums.set(key, running)
      const numbers: number[] = []
      engine.forValues(ref, value => takeNumber(value, numbers))
      return sum(numbers)
    }
    engine.note(cells, top, left, bottom, left)
    running.sums ??= new RunningSum()
    const { sums } = running
    const { circles } = engine
    const from = top + sums.length
    if (from <= bottom) {
      const numbers: number[] = []
      cells.forColumn(left, from, bottom, (entry, r) => {
        sums.fillTo(r - top)
        takeNumber(entry instanceof FormulaCell ? engine.result(entry) : (entry as CellValue), numbers)
        sums.add(numbers.pop() ?? 0)
      })
      sums.fillTo(bottom - top + 1)
    }
    if (circles !== engine.circles) this.sums.delete(key)
    return sums.at(bottom - top)
  }

  /** The values of a reference in one line, kept with whatever was found out about them while nothing changes. */
  list(ref: Ref): List {
    const { engine } = this
    const { sheet, range } = ref
    const cells = engine.cellsOf(sheet)
    const { top, left, bottom, right } = range
    const size = { height: bottom - top + 1, width: right - left + 1 }
    if (size.height * size.width < SHORT) return new List(engine.rows(ref), size)
    engine.note(cells, top, left, bottom, right)
    if (isLarge(range)) engine.noteTopic('extent')
    const key = `${sheet.id}!${top},${left},${bottom},${right}`
    const known = this.lists.get(key)
    if (known?.cells === cells && (known.stamp === cells.stamp(left, right) || this.follow(known, range)))
      return known.list
    const { circles } = engine
    const list = new List(engine.rows(ref), size)
    if (this.lists.size >= LIMIT) this.lists.clear()
    // A value read in a circle is not the cell's last word.
    if (circles === engine.circles) this.lists.set(key, { list, ...stampsOf(cells, range) })
    return list
  }

  /**
   * What operators make of ranges alone, as of two columns in which thousands of formulas look something up together. `text`
   * tells the operators apart.
   */
  combined(text: string, refs: readonly Ref[], workOut: () => CellValue | Rows): CellValue | Rows {
    const { engine } = this
    const isKept = ({ range }: Ref) =>
      !isLarge(range) && (range.bottom - range.top + 1) * (range.right - range.left + 1) >= SHORT
    if (!refs.every(isKept)) return workOut()
    const stampsNow = () =>
      refs.map(({ sheet, range }) => engine.cellsOf(sheet).stamp(range.left, range.right)).join()
    const places = refs.map(
      ({ sheet, range: { top, left, bottom, right } }) => `${sheet.id}!${top},${left},${bottom},${right}`,
    )
    const key = `${text} ${places.join(' ')}`
    const known = this.workedOut.get(key)
    if (known?.stamps === stampsNow()) {
      for (const { sheet, range } of refs)
        engine.note(engine.cellsOf(sheet), range.top, range.left, range.bottom, range.right)
      return known.value
    }
    const { circles } = engine
    const value = workOut()
    if (this.workedOut.size >= MOST_WORKED_OUT) this.workedOut.clear()
    if (circles === engine.circles) this.workedOut.set(key, { stamps: stampsNow(), value })
    return value
  }

  /** The list of an array, which is the same one as long as the array is kept. */
  listOf(value: CellValue | Rows): List {
    const rows = gridOf(value)
    const known = this.listOfRows.get(rows)
    if (known) return known
    const list = new List(rows)
    this.listOfRows.set(rows, list)
    return list
  }

  /** Brings a list up to date by the cells that changed. False when it has to be read anew. */
  private follow(known: KeptList, range: CellRange): boolean {
    const { engine } = this
    // The formula that waits may hold this very list.
    if (engine.isSupposing) return false
    const { list, cells, stamps } = known
    const { top, left, bottom, right } = range
    const { circles } = engine
    const now = stampsOf(cells, range)
    const changed = new Map<number, CellValue>()
    for (let c = left; c < left + now.stamps.length; c++) {
      const rows = cells.rowsSince(c, stamps[c - left] ?? 0)?.filter(r => r >= top && r <= bottom)
      if (!rows || (rows.length && c - left >= list.stored)) return false
      for (const r of rows) changed.set((r - top) * list.stored + c - left, engine.peek(cells, r, c))
    }
    if (circles !== engine.circles || now.stamp !== cells.stamp(left, right)) return false
    for (const [i, value] of changed) list.set(i, value)
    Object.assign(known, now)
    return true
  }

  /** The rows that a sheet's filters hide. */
  filteredRows(sheet: Sheet): ReadonlySet<number> {
    const { engine } = this
    engine.noteTopic('looks')
    const calc = engine.evaluator!
    const advanced = sheet.field('advFilter')
    const criteria = advanced?.criteria ? engine.unnoted(() => calc.resolve(advanced.criteria, sheet)) : null
    const read = [sheet.field('filter')?.range, advanced?.range].flatMap(range =>
      range ? { sheet, range } : [],
    )
    if (!read.length) return NO_ROWS
    if (criteria && 'range' in criteria) read.push(criteria)
    for (const { sheet: on, range } of read)
      engine.note(engine.cellsOf(on), range.top, range.left, range.bottom, range.right)
    const stampNow = () =>
      read.map(({ sheet: on, range }) => engine.cellsOf(on).stamp(range.left, range.right)).join()
    const known = this.hidden.get(sheet.id)
    if (known?.stamp === stampNow()) return known.rows
    const rows = engine.unnoted(() => stillHidden(sheet, calc, finish(filterSteps(sheet, calc)).hidden))
    this.hidden.set(sheet.id, { rows, stamp: stampNow() })
    return rows
  }
}

function takeNumber(value: CellValue, numbers: number[]): void {
  if (typeof value === 'number') numbers.push(value)
  else if (value instanceof FormulaError) throw value
}
