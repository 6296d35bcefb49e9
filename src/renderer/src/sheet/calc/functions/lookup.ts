// Lookup: values found by other values, and references made and taken apart.

import { cellRef, colName, inRange } from '../../model/address'
import { type CellRange, type CellValue, MAX_COLS, MAX_ROWS } from '../../model/records'
import type { Call } from '../call'
import { FormulaCell } from '../cells'
import { attempt, type FunctionTable, fail, makeRows, type Options, sound } from '../define'
import { type Expr, fixedExpression } from '../formula'
import { evaluate } from '../interpreter'
import { linkedField } from '../linkedData'
import { List } from '../lists'
import {
  compact,
  ERR,
  elementAt,
  gridOf,
  map1,
  map2,
  markOpen,
  Ref,
  type Rows,
  scalar,
  toNumber,
  toText,
  type Value,
} from '../values'
import { matchAnywhere, matchExactly, matchFalling, matchRising } from './matching'

type IsMany = (expr: Expr | null | undefined) => boolean
const manyAt =
  (...places: number[]): Options['many'] =>
  (args, isMany) =>
    places.some(i => isMany(args[i]))

/** Each value that is looked for; a lookup in a range stays one lookup for each. */
function eachValue(call: Call, i: number, find: (value: CellValue) => CellValue): CellValue | Rows {
  return map1(call.value(i), value => attempt(() => find(sound(value))))
}

/** One line of a table that searches go through, and the values of another at the same place. */
interface Line {
  list: List
  at: (i: number) => CellValue
}

function tableLine(call: Call, i: number, isColumn: boolean, offset: number): Line {
  const value = call.evaluated(i)
  if (offset < 0) return fail()
  if (value instanceof Ref) {
    const { sheet, range } = value
    const { top, left, bottom, right } = range
    if (offset > (isColumn ? right - left : bottom - top)) return fail(ERR.ref)
    const line = isColumn ? { ...range, right: left } : { ...range, bottom: top }
    const cells = call.engine.cellsOf(sheet)
    return {
      list: call.engine.kept.list(new Ref(sheet, line)),
      at: k =>
        call.engine.valueAt(cells, isColumn ? top + k : top + offset, isColumn ? left + offset : left + k),
    }
  }
  const rows = gridOf(call.value(i))
  if (offset >= (isColumn ? rows[0].length : rows.length)) return fail(ERR.ref)
  return {
    list: new List(isColumn ? rows.map(row => [row[0]]) : [rows[0]]),
    at: k => (isColumn ? rows[k][offset] : rows[offset][k]),
  }
}

const tableLookup = (isColumn: boolean) => (call: Call) => {
  const line = tableLine(call, 1, isColumn, Math.trunc(call.number(2)) - 1)
  const isNear = call.args.length > 3 ? call.has(3) && !!call.number(3) : true
  return eachValue(call, 0, value => {
    const i = isNear ? matchRising(line.list, value) : matchExactly(line.list, value)
    return i < 0 ? ERR.na : line.at(i)
  })
}

function match(call: Call): CellValue | Rows {
  const list = call.list(1)
  if (!list.isLine) return ERR.na
  const mode = call.args.length > 2 ? call.number(2) : 1
  const find = mode === 0 ? matchExactly : mode > 0 ? matchRising : matchFalling
  return eachValue(call, 0, value => {
    const i = find(list, value)
    return i < 0 ? ERR.na : i + 1
  })
}

/** The old form searches the longer side of the table's first line and answers from its last. */
function lookup(call: Call): CellValue | Rows {
  const list = call.list(1)
  if (call.has(2)) {
    const results = call.list(2)
    return eachValue(call, 0, value => {
      const i = matchRising(list, value)
      return i < 0 ? ERR.na : (results.values[i] ?? null)
    })
  }
  const isColumn = list.height >= list.width
  const line = tableLine(call, 1, isColumn, (isColumn ? list.width : list.height) - 1)
  return eachValue(call, 0, value => {
    const i = matchRising(line.list, value)
    return i < 0 ? ERR.na : line.at(i)
  })
}

function xlookup(call: Call): Value {
  const list = call.list(1)
  const results = call.evaluated(2)
  const mode = call.number(4)
  const search = call.number(5, 1)
  const size =
    results instanceof Ref
      ? results.range.bottom - results.range.top + 1
      : gridOf(results as CellValue | Rows).length
  const isByRow = size === list.length
  const found = (value: CellValue): Value | undefined => {
    const i = matchAnywhere(list, value, mode, search, true)
    return i < 0 ? undefined : line(results, i, isByRow)
  }
  const wanted = call.value(0)
  if (Array.isArray(wanted) && (wanted.length > 1 || wanted[0].length > 1)) {
    const otherwise = call.has(3) ? call.single(3) : ERR.na
    const read = (value: Value) =>
      value instanceof Ref ? call.engine.contents(value) : (value as CellValue | Rows)
    const all = wanted.map(row =>
      row.map(value => {
        const result = value instanceof Object ? value : found(value)
        return result === undefined ? otherwise : read(result)
      }),
    )
    // A column of values each with a row of results makes a table.
    const isTable =
      wanted[0].length === 1 && all.some(([result]) => Array.isArray(result) && result[0].length > 1)
    if (!isTable) return all.map(row => row.map(result => scalar(result)))
    const width = Math.max(...all.map(([result]) => gridOf(result)[0].length))
    return makeRows(all.length, width, (r, c) => elementAt(gridOf(all[r][0]), 0, c))
  }
  return found(sound(scalar(wanted))) ?? (call.has(3) ? call.evaluated(3) : ERR.na)
}

/** One row or column of what a lookup answers from; a reference stays one. */
function line(results: Value, i: number, isByRow: boolean): Value {
  if (results instanceof Ref) {
    const { sheet, range } = results
    const at = (isByRow ? range.top : range.left) + i
    return new Ref(sheet, isByRow ? { ...range, top: at, bottom: at } : { ...range, left: at, right: at })
  }
  const rows = gridOf(results as CellValue | Rows)
  return compact(isByRow ? [rows[i]] : rows.map(row => [row[i] ?? null]))
}

function xmatch(call: Call): CellValue | Rows {
  const list = call.list(1)
  const mode = call.number(2)
  const search = call.number(3, 1)
  return eachValue(call, 0, value => {
    const i = matchAnywhere(list, value, mode, search, false)
    return i < 0 ? ERR.na : i + 1
  })
}

// References

function index(call: Call): Value {
  const source = call.evaluated(0)
  const row = call.value(1)
  const col = call.value(2)
  const isMany = (value: CellValue | Rows) =>
    Array.isArray(value) && (value.length > 1 || value[0].length > 1)
  if (isMany(row) || isMany(col)) {
    return map2(row, col, (r, c) => attempt(() => scalar(read(call, element(call, source, r, c)))))
  }
  return element(call, source, scalar(row), scalar(col))
}

const read = (call: Call, value: Value): CellValue | Rows =>
  value instanceof Ref ? call.engine.contents(value) : (value as CellValue | Rows)

function element(call: Call, source: Value, rowValue: CellValue, colValue: CellValue): Value {
  const row = Math.trunc(sound(toNumber(rowValue)))
  const col = Math.trunc(sound(toNumber(colValue)))
  if (!(source instanceof Ref)) {
    const rows = gridOf(sound(source as CellValue | Rows))
    const at = placeIn(row, col, rows.length, rows[0].length)
    const height = at.row ? [rows[at.row - 1]] : rows
    return compact(at.col ? height.map(each => [each[at.col - 1]]) : height)
  }
  const { sheet, range } = [source, ...source.more][Math.trunc(call.number(3, 1)) - 1] ?? fail(ERR.ref)
  const at = placeIn(row, col, range.bottom - range.top + 1, range.right - range.left + 1)
  return new Ref(sheet, {
    top: at.row ? range.top + at.row - 1 : range.top,
    bottom: at.row ? range.top + at.row - 1 : range.bottom,
    left: at.col ? range.left + at.col - 1 : range.left,
    right: at.col ? range.left + at.col - 1 : range.right,
  })
}

/** In a single row the first number counts columns; 0 means all of them. */
function placeIn(row: number, col: number, height: number, width: number): { row: number; col: number } {
  const at = { row, col }
  if (height === 1 && !col) {
    at.col = width === 1 && row <= 1 ? 1 : row
    at.row = 1
  } else {
    at.row ||= height === 1 ? 1 : 0
    at.col ||= width === 1 ? 1 : 0
  }
  if (at.row < 0 || at.col < 0 || at.row > height || at.col > width) return fail(ERR.ref)
  return at
}

/** One cell, as far as the text tells: both numbers are there, or one for a single row or column. */
function mayIndexGiveMany(args: readonly (Expr | null)[], isMany: IsMany): boolean {
  const [source, row, col] = args
  if (isMany(row) || isMany(col) || source?.type !== 'range')
    return isMany(row) || isMany(col) || isMany(source)
  const isZero = (expr: Expr | null | undefined) => !expr || (expr.type === 'value' && !expr.value)
  const isOne = (a: { at: number; fixed: boolean }, b: { at: number; fixed: boolean }) =>
    a.at === b.at && a.fixed === b.fixed
  if (isOne(source.left, source.right) || isOne(source.top, source.bottom)) return isZero(row) && isZero(col)
  return isZero(row) || isZero(col)
}

function offset(call: Call): Value {
  const { sheet, range } = call.reference(0)
  const numbers = [1, 2, 3, 4].map(i => (call.has(i) ? Math.trunc(call.number(i)) : null))
  const [rows, cols, height, width] = numbers
  const top = range.top + (rows ?? 0)
  const left = range.left + (cols ?? 0)
  const bottom = top + (height ?? range.bottom - range.top + 1) - 1
  const right = left + (width ?? range.right - range.left + 1) - 1
  if (top < 0 || left < 0 || bottom < top || right < left || bottom >= MAX_ROWS || right >= MAX_COLS)
    return ERR.ref
  return new Ref(sheet, { top, left, bottom, right })
}

function indirect(call: Call): Value {
  const text = call.text(0).trim()
  const isA1 = !call.has(1) || !!call.number(1)
  const reference = isA1 ? text : fromR1C1(text, call)
  const expr = fixedExpression(`=${reference}`)
  if (!['cell', 'range', 'name'].includes(expr.type)) return ERR.ref
  const value = evaluate(call.engine, expr, { ...call.place, scope: null })
  return value instanceof Ref ? value : ERR.ref
}

/** Row and column numbers, those in square brackets counted from the formula's own cell. */
function fromR1C1(text: string, { place }: Call): string {
  const mark = text.lastIndexOf('!') + 1
  const corners = text.slice(mark).split(':')
  const cells = corners.map(corner => {
    const [, row = '', col = ''] = /^R(\d+|\[-?\d+\])?C(\d+|\[-?\d+\])?$/i.exec(corner) ?? fail(ERR.ref)
    const at = (part: string, own: number) =>
      part.startsWith('[') ? own + Number(part.slice(1, -1)) : part ? Number(part) - 1 : own
    const r = at(row, place.row)
    const c = at(col, place.col)
    return r >= 0 && r < MAX_ROWS && c >= 0 && c < MAX_COLS ? cellRef(r, c) : fail(ERR.ref)
  })
  return text.slice(0, mark) + cells.join(':')
}

/** The numbers of the rows or columns of a reference. */
const numbersOf = (isRow: boolean) => (call: Call) => {
  if (!call.args.length) return (isRow ? call.place.row : call.place.col) + 1
  const { sheet, range } = call.reference(0)
  const first = isRow ? range.top : range.left
  if (isRow ? range.top === range.bottom : range.left === range.right) return first + 1
  const used = call.engine.usedPart(call.engine.cellsOf(sheet), range)
  const count = isRow ? used.bottom - used.top + 1 : used.right - used.left + 1
  const rows = makeRows(isRow ? count : 1, isRow ? 1 : count, (r, c) => first + r + c + 1)
  return used === range ? rows : markOpen(rows)
}

const sizeOf = (isRows: boolean) => (call: Call) => {
  const value = call.evaluated(0)
  if (value instanceof Ref) {
    const { top, left, bottom, right } = value.range
    return isRows ? bottom - top + 1 : right - left + 1
  }
  const rows = gridOf(sound(value as CellValue | Rows))
  return isRows ? rows.length : rows[0].length
}

function address(row: number, col: number, kind = 1, isA1: CellValue = true, sheet = ''): string {
  if (row < 1 || col < 1) return fail()
  const isRowFixed = kind === 1 || kind === 2
  const isColFixed = kind === 1 || kind === 3
  const prefix = sheet && `${/^[\p{L}\p{N}_]+$/u.test(sheet) ? sheet : `'${sheet.replaceAll("'", "''")}'`}!`
  if (toNumber(isA1) !== 0 || isA1 === null)
    return `${prefix}${isColFixed ? '$' : ''}${colName(col - 1)}${isRowFixed ? '$' : ''}${row}`
  return `${prefix}R${isRowFixed ? row : `[${row}]`}C${isColFixed ? col : `[${col}]`}`
}

function formulaText(call: Call): CellValue {
  const value = call.evaluated(0)
  if (!(value instanceof Ref)) return ERR.na
  const { sheet, range } = value
  const cells = call.engine.cellsOf(sheet)
  call.engine.note(cells, range.top, range.left, range.top, range.left)
  const entry = cells.get(range.top, range.left)
  return entry instanceof FormulaCell ? entry.text : ERR.na
}

// Pivot tables: row labels in the first columns of what they wrote, field names in its first rows, totals at its end

function pivotData(call: Call): CellValue {
  const field = toText(call.single(0)).toLowerCase()
  const place = call.evaluated(1)
  if (!(place instanceof Ref)) return ERR.ref
  const { sheet, range } = place
  call.engine.noteTopic('names')
  const pivot = [...(sheet.peek('pivots')?.values() ?? [])].find(
    ({ out }) => out && inRange(out, range.top, range.left),
  )
  if (!pivot?.out) return ERR.ref
  const { out, rows } = pivot
  const items: string[] = []
  for (let i = 3; i < call.args.length; i += 2) items.push(toText(call.single(i)).toLowerCase())
  const cells = call.engine.cellsOf(sheet)
  const textAt = (r: number, c: number) => toText(call.engine.valueAt(cells, r, c)).toLowerCase()
  const labels = Math.max(1, rows.length)
  const row = items.length
    ? firstRow(out, r => range1(labels).some(i => items.includes(textAt(r, out.left + i))))
    : out.bottom
  let col = out.right
  for (let r = out.top; r <= Math.min(out.top + 2, out.bottom); r++) {
    // Past the labels, where an item would be found a second time.
    for (let c = out.left + labels; c <= out.right; c++) {
      const text = textAt(r, c)
      if (text && (text.includes(field) || items.includes(text))) col = c
    }
  }
  return call.engine.valueAt(cells, row, col)
}

const range1 = (count: number) => Array.from({ length: count }, (_, i) => i)

function firstRow({ top, bottom }: CellRange, test: (r: number) => boolean): number {
  for (let r = top; r <= bottom; r++) if (test(r)) return r
  return bottom
}

export const LOOKUP: FunctionTable = {
  VLOOKUP: { call: tableLookup(true), options: { many: manyAt(0) } },
  HLOOKUP: { call: tableLookup(false), options: { many: manyAt(0) } },
  LOOKUP: { call: lookup, options: { many: manyAt(0) } },
  MATCH: { call: match, options: { many: manyAt(0) } },
  XMATCH: { call: xmatch, options: { many: manyAt(0) } },
  XLOOKUP: {
    call: xlookup,
    options: {
      many: ([value, list, results, otherwise], isMany) =>
        isMany(value) || isMany(otherwise) || !isSameShape(list, results),
    },
  },
  INDEX: { call: index, options: { many: mayIndexGiveMany } },
  CHOOSE: {
    call: call => {
      const chosen = call.value(0)
      const pick = (value: CellValue) => {
        const i = Math.trunc(sound(toNumber(value)))
        return i >= 1 && i < call.args.length ? i : fail()
      }
      if (Array.isArray(chosen)) return map1(chosen, value => attempt(() => call.single(pick(value))))
      return call.evaluated(pick(chosen))
    },
    options: { many: (args, isMany) => args.some(isMany) },
  },
  OFFSET: {
    call: offset,
    options: { many: (args, isMany) => args.length > 3 || args.some(isMany) },
  },
  INDIRECT: { call: indirect, options: { many: true } },
  ROW: { call: numbersOf(true), options: { many: manyAt(0) } },
  COLUMN: { call: numbersOf(false), options: { many: manyAt(0) } },
  ROWS: { call: sizeOf(true) },
  COLUMNS: { call: sizeOf(false) },
  AREAS: { call: call => call.reference(0).more.length + 1 },
  ADDRESS: ['i i n~ e~ t?', address],
  TRANSPOSE: ['r', (rows: Rows) => rows[0].map((_, c) => rows.map(row => row[c])), { many: true }],
  FORMULATEXT: { call: formulaText },
  GETPIVOTDATA: { call: pivotData },
  FIELDVALUE: { call: call => linkedField(call.engine, call.reference(0), call.text(1)) },
}

/** A column looked through and a column answered from: one value comes back. */
function isSameShape(list: Expr | null | undefined, results: Expr | null | undefined): boolean {
  if (list?.type !== 'range' || results?.type !== 'range') return false
  const isOne = (a: { at: number }, b: { at: number }) => a.at === b.at
  return (
    (isOne(results.left, results.right) && isOne(list.left, list.right)) ||
    (isOne(results.top, results.bottom) && isOne(list.top, list.bottom))
  )
}
