// File formulas: shared, array and data-table formulas of a sheet, each as its cells hold it here.

import { fromFileFormula } from '../../calc/fileFormula'
import { type Expr, fixedExpression, parseFormula } from '../../calc/formula'
import { mayGiveMany, repeatedArguments } from '../../calc/spilling'
import { ERROR_CODES, isError } from '../../calc/values'
import { FilledFormula } from '../../conditional/filledFormula'
import { key, parseRange } from '../../model/address'
import {
  type BookSheetData,
  type CellRange,
  type CellRecord,
  type DataTableDef,
  MAX_COLS,
  MAX_ROWS,
} from '../../model/records'
import type { Intersections } from './intersections'
import type { Attributes } from './sheetData'

/** A formula as the file writes it; its cell's record already holds the stored result. */
export interface FileFormula {
  r: number
  c: number
  record: CellRecord
  text: string
  attributes: Attributes
  /** It fills as many cells as it has values, in programs that know such formulas. */
  isDynamic: boolean
}

export interface FormulaContext {
  intersections: Intersections
  /** Whether a formula needs what is not here, such as another workbook: its stored value stays in its place. */
  isOutOfReach(formula: string): boolean
  /** Told of a text that is no formula; its stored value stays too. */
  onUnreadable(): void
}

type Cells = NonNullable<BookSheetData['cells']>

/** In place of a formula that needs what is not here, and has no stored value. */
export const NO_VALUE = '=#N/A'

/** Writes the formulas into their cells. Gives the sheet's data tables. */
export function placeFormulas(
  formulas: readonly FileFormula[],
  cells: Cells,
  context: FormulaContext,
): DataTableDef[] {
  const shared = new Map<string, FilledFormula | null>()
  for (const { r, c, text, attributes } of formulas) {
    const { t, si } = attributes
    if (t === 'shared' && text && !shared.has(si)) {
      const usable = context.isOutOfReach(text) ? text : context.intersections.mark(cellFormula(text))
      shared.set(si, usable === null ? null : new FilledFormula(usable, r, c))
    }
  }
  const tables: DataTableDef[] = []
  const operations = new Operations()
  const room = { left: MOST_RESULTS }
  for (const formula of formulas) {
    const { r, c, record, text, attributes } = formula
    const { t } = attributes
    if (t === 'dataTable') {
      const table = dataTable(attributes)
      if (table) tables.push(table)
      continue
    }
    if (operations.take(text, r, c)) continue
    const common = t === 'shared' ? shared.get(attributes.si) : undefined
    if (common === null) context.onUnreadable()
    const source = text || common?.source
    if (!source || common === null) continue
    if (context.isOutOfReach(source)) {
      // Without a stored value the cell would pass for an empty one.
      if (record.v === undefined) record.f ??= NO_VALUE
      continue
    }
    if (t === 'array') {
      placeArray(formula, cells, room)
      continue
    }
    const f = common ? common.at(r, c) : context.intersections.mark(cellFormula(text))
    if (f) record.f = f
    else context.onUnreadable()
  }
  tables.push(...operations.tables(context))
  for (const table of tables) fillTable(table, cells, room)
  return tables
}

/** With "=", and without the line breaks around it that some files have. */
const cellFormula = (text: string) => `=${fromFileFormula(text.trim())}`

// Array formulas

/** Cells that the arrays and data tables of a sheet may fill: a damaged file may claim the whole sheet, many times. */
const MOST_RESULTS = 1_000_000
interface Room {
  left: number
}

/** Whether the range is still given its cells. */
function takes(room: Room, range: CellRange): boolean {
  const { rows, cols } = sizeOf(range)
  if (rows * cols > room.left) return false
  room.left -= rows * cols
  return true
}

const sizeOf = ({ top, left, bottom, right }: CellRange) => ({
  rows: bottom - top + 1,
  cols: right - left + 1,
})

function placeArray(
  { r, c, record, text, attributes, isDynamic }: FileFormula,
  cells: Cells,
  room: Room,
): void {
  const formula = cellFormula(text)
  const own = { top: r, left: c, bottom: r, right: c }
  const named = parseRange(attributes.ref ?? '') ?? own
  const range = takes(room, named) ? named : own
  const { rows, cols } = sizeOf(range)
  // One error stands in every cell of the block, whatever size the values would have.
  const isFailed = ERROR_CODES.has(String(record.v))
  delete record.v
  const isFree = isDynamic || isSpilling(fixedExpression(formula))
  record.f = isFree ? formula : filling(formula, rows, cols, isFailed)
  for (let row = range.top; row <= range.bottom; row++) {
    for (let col = range.left; col <= range.right; col++) {
      if (row === r && col === c) continue
      const { v: _v, f: _f, ...rest }: CellRecord = cells[key(row, col)] ?? {}
      if (Object.keys(rest).length) cells[key(row, col)] = rest
      else delete cells[key(row, col)]
    }
  }
}

/** These came with the formulas that fill as many cells as they have values. */
const SPILLING = new Set(
  `BYCOL BYROW CHOOSECOLS CHOOSEROWS DROP EXPAND FILTER GROUPBY HSTACK MAKEARRAY MAP PIVOTBY RANDARRAY REDUCE SCAN
   SEQUENCE SORT SORTBY TAKE TEXTSPLIT TOCOL TOROW TRIMRANGE UNIQUE VSTACK WRAPCOLS WRAPROWS XLOOKUP XMATCH`.split(
    /\s+/,
  ),
)

/** Whether a formula is of that time: it had no fixed block, though a program may have dropped the mark for it. */
function isSpilling(expr: Expr | null): boolean {
  if (!expr || !mayGiveMany(expr)) return false
  switch (expr.type) {
    case 'let':
      return true
    case 'unary':
      // A2# is all that another such formula gives.
      return expr.op === '#' || isSpilling(expr.arg)
    case 'binary':
      return isSpilling(expr.a) || isSpilling(expr.b)
    case 'call':
      return SPILLING.has(expr.name) || expr.args.some(isSpilling)
    default:
      return false
  }
}

/** An old array formula fills its own block, whatever the size of its result. */
function filling(formula: string, rows: number, cols: number, isFailed: boolean): string {
  const expr = fixedExpression(formula)
  const isSingle = !mayGiveMany(expr)
  if (rows * cols === 1) return isSingle ? formula : `=INDEX(${formula.slice(1)},1,1)`
  const size = isFailed ? null : sizeGiven(expr)
  return size && size.rows === rows && size.cols === cols ? formula : withinBlock(formula, rows, cols)
}

function withinBlock(formula: string, rows: number, cols: number): string {
  const block = cols === 1 ? `SEQUENCE(${rows})` : `SEQUENCE(${rows},${cols})`
  const filled = `IF(${block},${formula.slice(1)})`
  return mayGiveMany(fixedExpression(formula)) ? `=TAKE(${filled},${rows},${cols})` : `=${filled}`
}

/**
 * The old array formula that stands in this one within its block, which older programs know too; null for any other. Documents
 * may also keep some within theirs that `filling` leaves as they are.
 */
export function unfilled(formula: string, block: CellRange): string | null {
  const found = /^=IF\(SEQUENCE\([\d,]+\),(.*)\)$|^=TAKE\(IF\(SEQUENCE\([\d,]+\),(.*)\),\d+,\d+\)$/s.exec(
    formula,
  )
  if (!found) return null
  const inner = `=${found[1] ?? found[2]}`
  const { rows, cols } = sizeOf(block)
  return !isError(parseFormula(inner)) && withinBlock(inner, rows, cols) === formula ? inner : null
}

interface Size {
  rows: number
  cols: number
}

const ONE: Size = { rows: 1, cols: 1 }

/** How many values an expression gives, where its text alone tells. */
function sizeGiven(expr: Expr | null): Size | null {
  if (!expr || !mayGiveMany(expr)) return ONE
  switch (expr.type) {
    case 'range': {
      const rows = expr.bottom.at - expr.top.at + 1
      const cols = expr.right.at - expr.left.at + 1
      // Of whole columns and rows only the used part counts.
      return rows === MAX_ROWS || cols === MAX_COLS ? null : { rows, cols }
    }
    case 'array':
      return { rows: expr.rows.length, cols: expr.rows[0].length }
    case 'unary':
      return expr.op === '#' ? null : sizeGiven(expr.arg)
    case 'binary':
      return / |,|:/.test(expr.op) ? null : together([expr.a, expr.b])
    case 'call':
      return sizeOfCall(expr.name, expr.args)
    default:
      return null
  }
}

function sizeOfCall(name: string, args: readonly (Expr | null)[]): Size | null {
  const [first, second] = args.map(sizeGiven)
  switch (name) {
    case 'TRANSPOSE':
      return first && { rows: first.cols, cols: first.rows }
    case 'MMULT':
      return first && second && { rows: first.rows, cols: second.cols }
    case 'MINVERSE':
      return first
    case 'FREQUENCY':
      return second && { rows: second.rows * second.cols + 1, cols: 1 }
    case 'IF':
    case 'IFERROR':
      return together(args)
    default: {
      const repeated = repeatedArguments(name, args)
      return repeated && together(repeated)
    }
  }
}

/** Single values, rows and columns repeat beside larger blocks. */
function together(parts: readonly (Expr | null)[]): Size | null {
  let size: Size | null = ONE
  for (const part of parts) {
    const next = sizeGiven(part)
    if (!next || !size) return null
    const fits = (a: number, b: number) => a === b || a === 1 || b === 1
    if (!fits(size.rows, next.rows) || !fits(size.cols, next.cols)) return null
    size = { rows: Math.max(size.rows, next.rows), cols: Math.max(size.cols, next.cols) }
  }
  return size
}

// Data tables

/** The file names the block of results; the record here also holds the inputs above it and before it. */
function dataTable({ ref = '', r1 = '', r2 = '', dt2D, dtr }: Attributes): DataTableDef | null {
  const results = parseRange(ref)
  if (!results?.top || !results.left || !parseRange(r1)) return null
  const isOn = (text: string | undefined) => text === '1' || text === 'true'
  const range = { ...results, top: results.top - 1, left: results.left - 1 }
  if (isOn(dt2D)) return { range, rowInput: r1, ...(r2 && { colInput: r2 }) }
  return isOn(dtr) ? { range, rowInput: r1 } : { range, colInput: r1 }
}

const CELL = String.raw`(\$?[A-Z]{1,3}\$?\d+)`
const OPERATION = new RegExp(`^TABLE\\(${CELL},${CELL},${CELL}(?:,${CELL},${CELL})?\\)$`)

/**
 * Data tables as LibreOffice writes them: each result names the cell of its formula, then an input with the cell of the
 * value that it gets, or two of them.
 */
class Operations {
  private readonly found = new Map<string, { table: DataTableDef; count: number }>()

  /** False for any other formula. */
  take(text: string, r: number, c: number): boolean {
    const parts = text.startsWith('TABLE(') && OPERATION.exec(text)
    if (!parts) return false
    const [formula, ...inputs] = parts.slice(1).map(name => name?.replaceAll('$', ''))
    const place = parseRange(formula)!
    let { top, left } = place
    const def: Omit<DataTableDef, 'range'> = {}
    for (const i of [0, 2]) {
      const value = inputs[i] && parseRange(inputs[i + 1])
      if (!value) continue
      // A value in the row of the result stands in the table's first column, and is that of its column input.
      if (value.top === r) {
        def.colInput = inputs[i]
        left = value.left
      } else if (value.left === c) {
        def.rowInput = inputs[i]
        top = value.top
      }
    }
    const id = JSON.stringify([top, left, def])
    const known = this.found.get(id) ?? {
      table: { range: { top, left, bottom: r, right: c }, ...def },
      count: 0,
    }
    const isUsual = Object.keys(def).length === inputs.filter(Boolean).length / 2
    // Tables here read their formula in the corner, or with one input above the result or before it.
    const isThere = place.top === (def.colInput ? top : r) && place.left === (def.rowInput ? left : c)
    if (isUsual && isThere) known.count++
    known.table.range.bottom = Math.max(known.table.range.bottom, r)
    known.table.range.right = Math.max(known.table.range.right, c)
    this.found.set(id, known)
    return true
  }

  /** Of one that somebody has written in, or whose formula stands elsewhere, the results stay as values. */
  tables({ onUnreadable }: FormulaContext): DataTableDef[] {
    return [...this.found.values()].flatMap(({ table, count }) => {
      const { rows, cols } = sizeOf(table.range)
      if (count === (rows - 1) * (cols - 1)) return [table]
      onUnreadable()
      return []
    })
  }
}

function fillTable({ range, rowInput = '', colInput = '' }: DataTableDef, cells: Cells, room: Room): void {
  if (!takes(room, range)) return
  for (let r = range.top + 1; r <= range.bottom; r++) {
    for (let c = range.left + 1; c <= range.right; c++) {
      cells[key(r, c)] = { ...cells[key(r, c)], f: `=TABLE(${rowInput},${colInput})` }
    }
  }
}
