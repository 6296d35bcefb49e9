// A Solver job with its references read: what is varied, and what the workbook makes of each trial.

import { type Calc, isError, overrideKey } from '../calc'
import { cellCount, inRange, parseRange, splitReference } from '../model/address'
import type { CellPosition, CellRange, CellValue } from '../model/records'
import { amountFor } from '../model/text/cellText'
import type { Sheet, Workbook } from '../model/workbook'

export type Relation = '<=' | '>=' | '='

export interface SolverCondition {
  left: string
  op: Relation | 'int' | 'bin'
  /** A number, one cell, or as many cells as the left side. */
  right: string
}

export interface SolverJob {
  objective: string
  variables: string
  goal: 'max' | 'min' | 'value'
  /** For the goal "value": as typed. */
  target: string
  conditions: readonly SolverCondition[]
  nonNegative: boolean
}

interface SheetCell extends CellPosition {
  sheet: Sheet
}

/** Holds when the left cell, less the right one if there is one, stands in its relation to the bound. */
export interface Comparison {
  left: SheetCell
  right: SheetCell | null
  op: Relation
  bound: number
  /** What it is judged in: small amounts are held to as strictly as large ones. */
  unit: number
}

export interface Trial {
  /** NaN when its cell holds no number. */
  objective: number
  /** Of each comparison, its left cell less its right one; NaN when either shows an error. */
  sides: number[]
}

export interface Problem extends Pick<SolverJob, 'goal' | 'nonNegative'> {
  target: number
  sheet: Sheet
  cells: CellPosition[]
  start: number[]
  comparisons: Comparison[]
  /** Indexes of `cells`, in the order in which the conditions name them. The binary ones are among the whole ones. */
  whole: Set<number>
  binary: Set<number>
  evaluate: (values: readonly number[]) => Trial
}

interface Block {
  sheet: Sheet
  range: CellRange
}

/** Changing cells and comparisons together. The simplex table grows with their square, and must fit into memory. */
const MOST_CELLS = 5000
const TOO_LARGE = 'المسألة أكبر مما يتسع له Solver. اختر خلايا تغيير وشروطًا أقل.'
const BAD_CONDITION = 'راجع مراجع الشروط.'

export function refOf(book: Workbook, here: Sheet, text: string): Block | null {
  const parts = splitReference(text.trim())
  const sheet = parts.sheet === null ? here : book.sheetByName(parts.sheet)
  const range = parseRange(parts.range)
  return sheet && range && { sheet, range }
}

/** Row by row. */
export function cellsOf({ sheet, range }: Block): SheetCell[] {
  const cells: SheetCell[] = []
  for (let r = range.top; r <= range.bottom; r++) {
    for (let c = range.left; c <= range.right; c++) cells.push({ sheet, r, c })
  }
  return cells
}

/** The indexes that a block's cells have among the changing cells; null when one is not among them. */
function indexesIn(variables: Block, block: Block): number[] | null {
  const { range } = variables
  const { top, left, bottom, right } = block.range
  if (block.sheet !== variables.sheet || !inRange(range, top, left) || !inRange(range, bottom, right))
    return null
  return cellsOf(block).map(({ r, c }) => (r - range.top) * (range.right - range.left + 1) + c - range.left)
}

const LEAST_UNIT = 1e-9

/** That of misses from an amount: 1, or the amount itself where it is smaller. */
export const unitOf = (amount: number): number => Math.max(LEAST_UNIT, Math.min(1, Math.abs(amount) || 1))

function comparisonsOf(
  calc: Calc,
  left: Block,
  op: Relation,
  right: Block | number | null,
): Comparison[] | string {
  if (right === null) return BAD_CONDITION
  if (typeof right === 'number')
    return cellsOf(left).map(cell => ({ left: cell, right: null, op, bound: right, unit: unitOf(right) }))
  if (![1, cellCount(left.range)].includes(cellCount(right.range))) return 'طرفا الشرط مختلفان في الحجم.'
  const others = cellsOf(right)
  return cellsOf(left).map((cell, i) => {
    const other = others[i] ?? others[0]
    const unit = unitOf(amountOf(calc.value(other.sheet, other.r, other.c)))
    return { left: cell, right: other, op, bound: 0, unit }
  })
}

const amountOf = (value: CellValue) => (typeof value === 'number' ? value : isError(value) ? Number.NaN : 0)

function evaluator(
  calc: Calc,
  cells: SheetCell[],
  objective: Block,
  comparisons: Comparison[],
): Problem['evaluate'] {
  const keys = cells.map(({ sheet, r, c }) => overrideKey(sheet, r, c))
  return values => {
    const trial = calc.withValues(new Map(keys.map((key, i) => [key, values[i]])))
    const read = (cell: SheetCell | null) => (cell ? amountOf(trial.value(cell.sheet, cell.r, cell.c)) : 0)
    const value = trial.value(objective.sheet, objective.range.top, objective.range.left)
    return {
      objective: typeof value === 'number' ? value : Number.NaN,
      sides: comparisons.map(({ left, right }) => read(left) - read(right)),
    }
  }
}

/** The problem, or the Arabic message that says what is wrong with the job. */
export function problemOf(calc: Calc, here: Sheet, job: SolverJob): Problem | string {
  const blockOf = (text: string) => refOf(calc.book, here, text)
  const amountIn = ({ sheet, range: { top, left } }: Block, text: string) =>
    amountFor(sheet, calc, { r: top, c: left }, text).amount
  const [objective, variables] = [blockOf(job.objective), blockOf(job.variables)]
  if (!objective || !variables) return 'راجع مرجع الهدف وخلايا التغيير.'
  const room = MOST_CELLS - cellCount(variables.range)
  if (room < 0) return TOO_LARGE

  const comparisons: Comparison[] = []
  const [whole, binary] = [new Set<number>(), new Set<number>()]
  for (const { op, right, ...condition } of job.conditions) {
    const left = blockOf(condition.left)
    if (!left) return BAD_CONDITION
    if (op === 'int' || op === 'bin') {
      const indexes = indexesIn(variables, left)
      if (!indexes) return 'شرط العدد الصحيح يجب أن يكون على خلايا التغيير.'
      for (const index of indexes) whole.add(index)
      if (op === 'bin') for (const index of indexes) binary.add(index)
      continue
    }
    if (comparisons.length + cellCount(left.range) > room) return TOO_LARGE
    const more = comparisonsOf(calc, left, op, blockOf(right) ?? amountIn(left, right))
    if (typeof more === 'string') return more
    comparisons.push(...more)
  }

  const { goal, nonNegative } = job
  const target = goal === 'value' ? amountIn(objective, job.target) : 0
  if (target === null) return 'اكتب القيمة المستهدفة رقمًا.'
  const { sheet } = variables
  const cells = cellsOf(variables)
  const start = cells.map(({ r, c }) => amountOf(calc.value(sheet, r, c)) || 0)
  const evaluate = evaluator(calc, cells, objective, comparisons)
  return { goal, target, nonNegative, sheet, cells, start, comparisons, whole, binary, evaluate }
}
