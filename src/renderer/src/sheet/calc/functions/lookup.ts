// Lookup: values found by other values, and references made and taken apart.

import { cellRef, colName } from '../../model/address'
import { type CellValue, MAX_COLS, MAX_ROWS } from '../../model/records'
import type { Call } from '../call'
import { FormulaCell, isLarge } from '../cells'
import { ANY_MANY, type FunctionTable, fail, makeRows, manyAt, only, sound } from '../define'
import { type Expr, fixedExpression } from '../formula'
import { linkedField } from '../linkedData'
import { List } from '../lists'
import {
  compact,
  ERR,
  elementAt,
  FormulaError,
  gridOf,
  isOpen,
  isSeveral,
  markOpen,
  Ref,
  type Rows,
  toNumber,
  type Value,
} from '../values'
import { matchAnywhere, matchExactly, matchFalling, matchRising } from './matching'
import { pivotData } from './pivotData'

/**
 * Judges an argument by its expression, before it is worked out: whether it can stand for several
 * values.
 */
type IsMany = (expr: Expr | null | undefined) => boolean

/** A reference or an array that is searched or answered from. */
interface Table {
  height: number
  width: number
  /** Worked out from whole columns or rows, so its size is only that of their used part. */
  isOpen: boolean
  /**
   * A reference is read cell by cell as needed; rows are values that have been worked out already.
   */
  source: Ref | Rows
}

/**
 * Measures a reference without reading its cells, so that a lookup in a large range costs no more
 * than its search and its answer. A reference of several areas fails.
 */
function tableOf(call: Call, i: number): Table {
  const value = call.evaluated(i)
  if (value instanceof Ref) {
    const { top, left, bottom, right } = value.more.length ? fail() : value.range
    return { height: bottom - top + 1, width: right - left + 1, isOpen: false, source: value }
  }
  const rows = gridOf(sound(call.value(i)))
  return { height: rows.length, width: rows[0].length, isOpen: isOpen(rows), source: rows }
}

function valueIn({ engine }: Call, { source }: Table, r: number, c: number): CellValue {
  // A place outside the rows reads as blank. This matters for open tables, whose rows end with the
  // used part.
  if (Array.isArray(source)) return source[r]?.[c] ?? null
  return engine.valueAt(engine.cellsOf(source.sheet), source.range.top + r, source.range.left + c)
}

/** The first column or the first row. */
function firstLine(call: Call, { source }: Table, isColumn: boolean): List {
  // The key names neither the table nor the direction, so one call can ask for the first line of
  // one table only. lookup() therefore reads its separate results through valueIn.
  return call.once('line', () => {
    if (Array.isArray(source)) return new List(isColumn ? source.map(row => [row[0]]) : [source[0]])
    const { sheet, range } = source
    // The range is narrowed to its first column or row, so the list covers only the cells that are
    // searched.
    const line = isColumn ? { ...range, right: range.left } : { ...range, bottom: range.top }
    return call.engine.cache.list(new Ref(sheet, line))
  })
}

const tableLookup = (isColumn: boolean) => (call: Call) => {
  const value = sound(call.single(0))
  const table = tableOf(call, 1)
  // Counted from 0 from here on. With three columns, number 3 gives offset 2; 0 gives -1 and
  // #VALUE!, and 4 gives 3, which is past the width and #REF!.
  const offset = Math.trunc(call.number(2)) - 1
  if (offset < 0) return ERR.value
  if (offset >= (isColumn ? table.width : table.height)) return ERR.ref
  // A missing fourth argument means a near match, which expects a rising first line.
  const isNear = call.args.length > 3 ? !!call.number(3) : true
  const i = (isNear ? matchRising : matchExactly)(firstLine(call, table, isColumn), value)
  if (i < 0) return ERR.na
  // The search settles one coordinate and the offset the other: i is the row for VLOOKUP and the
  // column for HLOOKUP.
  return isColumn ? valueIn(call, table, i, offset) : valueIn(call, table, offset, i)
}

function match(call: Call): CellValue {
  const value = sound(call.single(0))
  const list = call.list(1)
  if (!list.isLine) return ERR.na
  // Left out, the mode is 1. Its sign alone decides below: 0 is exact, above 0 expects a rising
  // list, below 0 a falling one.
  const mode = call.args.length > 2 ? call.number(2) : 1
  const i = (mode === 0 ? matchExactly : mode > 0 ? matchRising : matchFalling)(list, value)
  return i < 0 ? ERR.na : i + 1
}

/** Searches the longer side of the table's first line; the old form answers from its last. */
function lookup(call: Call): CellValue {
  const value = sound(call.single(0))
  const table = tableOf(call, 1)
  // A square table counts as a column: 3 by 3 is searched down its first column.
  const isColumn = table.height >= table.width
  const i = matchRising(firstLine(call, table, isColumn), value)
  if (i < 0) return ERR.na
  // Without results the answer comes from the far side of the same table: in A1:C9 a match in the
  // second row returns C2.
  if (!call.has(2))
    return valueIn(call, table, isColumn ? i : table.height - 1, isColumn ? table.width - 1 : i)
  const results = tableOf(call, 2)
  const { height, width } = results
  // The results have to be a single line but may run in the other direction than the table. A
  // place past their end is #N/A, except in an open one, where the line merely stopped being used
  // and valueIn gives a blank.
  if ((height > 1 && width > 1) || (i >= height * width && !results.isOpen)) return ERR.na
  return width === 1 ? valueIn(call, results, i, 0) : valueIn(call, results, 0, i)
}

/** Whether what was found in the list is a row of the results, or a column. They have to be as long as the list. */
function answersByRow(list: List, results: Table): boolean {
  const { source } = results
  const isWhole = results.isOpen || (source instanceof Ref && isLarge(source.range))
  // Open tables are cut to their used part, so a whole column and its counterpart may differ in
  // length without being wrong. If the list is open, the results have to be open or a large
  // reference; if only the results are, the list has to be large.
  const mayDiffer = list.isOpen
    ? isWhole
    : results.isOpen && isLarge({ top: 1, left: 1, bottom: list.height, right: list.width })
  // Rows are tried first, so a list of one cell with results of one row answers with that row. A
  // list of 3 rows with results of 3 by 2 is by row too; with 2 by 2, neither way fits and the
  // call fails.
  if (list.width === 1 && (results.height === list.height || mayDiffer)) return true
  return list.height === 1 && (results.width === list.width || mayDiffer) ? false : fail()
}

function xlookup(call: Call): Value {
  const list = call.list(1)
  const results = tableOf(call, 2)
  const isByRow = answersByRow(list, results)
  // No match gives undefined, not an error, so that the caller can put the fallback in its place.
  const found = (value: CellValue): Value | undefined => {
    const i = matchAnywhere(list, value, call.number(4), call.number(5, 1), true)
    return i < 0 ? undefined : line(results.source, i, isByRow)
  }
  const wanted = call.value(0)
  // This case needs a column of wanted values and results with several columns. A single wanted
  // value takes the plain path below, whatever the width of the results.
  const isTable = isSeveral(wanted) && wanted[0].length === 1 && isByRow && results.width > 1
  // The fallback is worked out only after the search has failed.
  if (!isTable) return found(sound(call.single(0))) ?? (call.has(3) ? call.chosen(3) : ERR.na)
  // A column of values, each with a row of results.
  const otherwise = () => (call.has(3) ? call.value(3) : ERR.na)
  // Each wanted value becomes one row: {2;3} looked up in {1;2;3} with results
  // {"a","b";"c","d";"e","f"} gives c, d and then e, f. A wanted value that is itself an error is
  // not searched and keeps its error in its own row.
  const rows = wanted.map(([value]) =>
    gridOf(value instanceof FormulaError ? value : call.contents(found(value) ?? otherwise())),
  )
  return makeRows(rows.length, results.width, (r, c) =>
    rows[r].length > 1 ? only(rows[r]) : elementAt(rows[r], 0, c),
  )
}

/** One row or column of what a lookup answers from; a reference stays one. */
function line(results: Ref | Rows, i: number, isByRow: boolean): Value {
  if (results instanceof Ref) {
    const { sheet, range } = results
    // With A1:C9 by row, i = 1 moves both top and bottom to the second row, which gives A2:C2.
    const at = (isByRow ? range.top : range.left) + i
    return new Ref(sheet, isByRow ? { ...range, top: at, bottom: at } : { ...range, left: at, right: at })
  }
  // Rows that were cut to their used part may end before i. The answer is then a blank row as wide
  // as the first, or a blank in each row for a column.
  return compact(isByRow ? [results[i] ?? results[0].map(() => null)] : results.map(row => [row[i] ?? null]))
}

function xmatch(call: Call): CellValue {
  const i = matchAnywhere(call.list(1), sound(call.single(0)), call.number(2), call.number(3, 1), false)
  return i < 0 ? ERR.na : i + 1
}

// References

function index(call: Call): Value {
  const source = call.evaluated(0)
  const row = Math.trunc(call.number(1))
  const col = Math.trunc(call.number(2))
  if (!(source instanceof Ref)) {
    const rows = gridOf(sound(call.value(0)))
    // Placed within the array first, so that a 0 left in row or col afterwards means the whole
    // extent.
    const at = placeIn(row, col, rows.length, rows[0].length)
    const height = at.row ? [rows[at.row - 1]] : rows
    return compact(at.col ? height.map(each => [each[at.col - 1]]) : height)
  }
  // The fourth argument picks one of the areas, counted from 1, and a number without an area gives
  // #REF!. INDEX((A1:A3,C1:C3),2,1,2) takes C1:C3 and answers with a reference to C2.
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
  // INDEX(A1:E1,3) has row 3 and no column, and becomes row 1, column 3. For a single cell, row 0
  // or 1 is the cell itself, while 2 becomes column 2 and fails the check below.
  if (height === 1 && !col) {
    at.col = width === 1 && row <= 1 ? 1 : row
    at.row = 1
  } else {
    // A missing number becomes 1 where there is only one line to choose: INDEX(A1:A5,3) is row 3,
    // column 1. In a block it stays 0, for all.
    at.row ||= height === 1 ? 1 : 0
    at.col ||= width === 1 ? 1 : 0
  }
  if (at.row < 0 || at.col < 0 || at.row > height || at.col > width) return fail(ERR.ref)
  return at
}

/** One cell, as far as the text tells: both numbers are there, or one for a single row or column. */
function mayIndexGiveMany(args: readonly (Expr | null)[], isMany: IsMany): boolean {
  // Decides from the expressions alone, before any value is known. A number that has yet to be
  // worked out counts as one line here, even if it turns out to be 0.
  const [source, row, col] = args
  if (args.slice(1).some(isMany)) return true
  if (source?.type !== 'range') return isMany(source)
  // Left out, or typed as a constant 0.
  const isZero = (expr: Expr | null | undefined) => !expr || (expr.type === 'value' && !expr.value)
  // Both ends have to be anchored alike as well, since a fixed end and a relative one move apart
  // when the formula is copied.
  const isOne = (a: { at: number; fixed: boolean }, b: { at: number; fixed: boolean }) =>
    a.at === b.at && a.fixed === b.fixed
  // INDEX(A1:A9,3) needs one number for a single cell; INDEX(A1:B9,3) lacks its column and would
  // give a whole row.
  if (isOne(source.left, source.right) || isOne(source.top, source.bottom)) return isZero(row) && isZero(col)
  return isZero(row) || isZero(col)
}

function offset(call: Call): Value {
  const { sheet, range } = call.reference(0)
  // null keeps a missing size apart from a typed 0: missing takes the size of the reference, while
  // 0 puts the bottom above the top and ends in #REF!.
  const numbers = [1, 2, 3, 4].map(i => (call.has(i) ? Math.trunc(call.number(i)) : null))
  const [rows, cols, height, width] = numbers
  const top = range.top + (rows ?? 0)
  const left = range.left + (cols ?? 0)
  // OFFSET(A1:B2,1,0,3) starts at row index 1 and ends at 1 + 3 - 1 = 3; the width stays 2, so the
  // result is A2:B4.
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
  // Only a cell, a range or a name may be given. Text such as 1+2 parses, but gives #REF! without
  // being worked out.
  if (!['cell', 'range', 'name'].includes(expr.type)) return ERR.ref
  const value = call.evaluate(expr)
  // A name can also stand for a plain value, which is no reference.
  return value instanceof Ref ? value : ERR.ref
}

/** Row and column numbers, those in square brackets counted from the formula's own cell. */
function fromR1C1(text: string, { place }: Call): string {
  // What precedes the last exclamation mark, the sheet, is passed on unchanged. Without one,
  // lastIndexOf gives -1 and the mark is 0, so the whole text is taken as corners.
  const mark = text.lastIndexOf('!') + 1
  const corners = text.slice(mark).split(':')
  const cells = corners.map(corner => {
    const [, row = '', col = ''] = /^R(\d+|\[-?\d+\])?C(\d+|\[-?\d+\])?$/i.exec(corner) ?? fail(ERR.ref)
    // From row index 20, [-20] gives 0; a plain 1 also gives 0, since typed numbers count from 1.
    // An empty part, as in RC1, is the formula's own row or column.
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
  // A reference within one row or one column gives a plain number, not an array of one.
  if (isRow ? range.top === range.bottom : range.left === range.right) return first + 1
  // One line: whole rows are as wide as the sheet, and still no more than they are.
  const line = isRow ? { ...range, right: range.left } : { ...range, bottom: range.top }
  const used = call.engine.usedPart(call.engine.cellsOf(sheet), line)
  const count = isRow ? used.bottom - used.top + 1 : used.right - used.left + 1
  // One of r and c is always 0, so their sum counts along the line: ROW(A3:A5) starts from index 2
  // and gives 3, 4 and 5.
  const rows = makeRows(isRow ? count : 1, isRow ? 1 : count, (r, c) => first + r + c + 1)
  // The same object back means that nothing was cut. Otherwise the rows are marked open, so that
  // functions which compare lengths know that more could follow.
  return used === line ? rows : markOpen(rows)
}

const sizeOf = (isRows: boolean) => (call: Call) => {
  const value = call.evaluated(0)
  if (value instanceof Ref) {
    // Measured from the corners, so ROWS(A1:A9) is 9 even when the cells are blank.
    const { top, left, bottom, right } = value.range
    return isRows ? bottom - top + 1 : right - left + 1
  }
  const rows = gridOf(sound(value as CellValue | Rows))
  return isRows ? rows.length : rows[0].length
}

function address(row: number, col: number, kind = 1, isA1: CellValue = true, sheet = ''): string {
  if (row < 1 || col < 1) return fail()
  // Kind 1 fixes both, 2 the row, 3 the column and any other kind neither: ADDRESS(2,3,2) is C$2.
  const isRowFixed = kind === 1 || kind === 2
  const isColFixed = kind === 1 || kind === 3
  // A sheet name with anything but letters, digits and underscores is quoted, and quotes within it
  // are doubled: a'b becomes 'a''b'!.
  const prefix = sheet && `${/^[\p{L}\p{N}_]+$/u.test(sheet) ? sheet : `'${sheet.replaceAll("'", "''")}'`}!`
  // An argument that is there but empty is null and keeps the A1 form; only a value that counts as
  // 0 switches to R1C1.
  if (toNumber(isA1) !== 0 || isA1 === null)
    return `${prefix}${isColFixed ? '$' : ''}${colName(col - 1)}${isRowFixed ? '$' : ''}${row}`
  return `${prefix}R${isRowFixed ? row : `[${row}]`}C${isColFixed ? col : `[${col}]`}`
}

function formulaText(call: Call): CellValue {
  // A value that is no reference gives #N/A here, before call.cell asks for its cell.
  if (!(call.area(0) instanceof Ref)) return ERR.na
  const { sheet, range } = call.cell(0)
  const cells = call.engine.cellsOf(sheet)
  // The entry is read directly, so the engine is told which cell this answer depends on.
  call.engine.note(cells, range.top, range.left, range.top, range.left)
  const entry = cells.get(range.top, range.left)
  return entry instanceof FormulaCell ? entry.text : ERR.na
}

/**
 * The many option tells from the arguments whether a formula may give several values. manyAt names
 * the places that count, so a table to search in is left out: a range there is normal and gives
 * one answer.
 */
export const LOOKUP: FunctionTable = {
  VLOOKUP: { call: tableLookup(true), options: manyAt(0, 2, 3) },
  HLOOKUP: { call: tableLookup(false), options: manyAt(0, 2, 3) },
  LOOKUP: { call: lookup, options: manyAt(0) },
  MATCH: { call: match, options: manyAt(0, 2) },
  XMATCH: { call: xmatch, options: manyAt(0, 2, 3) },
  XLOOKUP: {
    call: xlookup,
    options: {
      many: ([value, list, results, ...more], isMany) =>
        isMany(value) || more.some(isMany) || !isSameShape(list, results),
    },
  },
  INDEX: { call: index, options: { many: mayIndexGiveMany } },
  CHOOSE: {
    call: call => {
      const i = Math.trunc(call.number(0))
      // Only the chosen argument is worked out; numbers below 1 or past the last choice give
      // #VALUE!.
      return i >= 1 && i < call.args.length ? call.chosen(i) : ERR.value
    },
    options: ANY_MANY,
  },
  OFFSET: {
    call: offset,
    givesReferences: true,
    options: { many: (args, isMany) => args.length > 3 || args.some(isMany) },
  },
  INDIRECT: { call: indirect, givesReferences: true, options: { many: true } },
  ROW: { call: numbersOf(true), options: manyAt(0) },
  COLUMN: { call: numbersOf(false), options: manyAt(0) },
  ROWS: { call: sizeOf(true) },
  COLUMNS: { call: sizeOf(false) },
  AREAS: { call: call => call.reference(0).more.length + 1 },
  ADDRESS: ['i i n~ e~ t?', address],
  TRANSPOSE: ['r', (rows: Rows) => rows[0].map((_, c) => rows.map(row => row[c])), { many: true }],
  FORMULATEXT: { call: formulaText, options: manyAt(0) },
  GETPIVOTDATA: {
    call: pivotData,
    options: { many: (args, isMany) => args.some((arg, i) => i !== 1 && isMany(arg)) },
  },
  FIELDVALUE: { call: call => linkedField(call.engine, call.cell(0), call.text(1)), options: ANY_MANY },
}

/** A column looked through and a column answered from: one value comes back. */
function isSameShape(list: Expr | null | undefined, results: Expr | null | undefined): boolean {
  // Anything but two plain ranges counts as different, and XLOOKUP is then taken as able to give
  // several values.
  if (list?.type !== 'range' || results?.type !== 'range') return false
  const isOne = (a: { at: number }, b: { at: number }) => a.at === b.at
  // Both have to be one column wide or both one row high. Lengths are not compared here;
  // answersByRow does that once the tables are known.
  return (
    (isOne(results.left, results.right) && isOne(list.left, list.right)) ||
    (isOne(results.top, results.bottom) && isOne(list.top, list.bottom))
  )
}
