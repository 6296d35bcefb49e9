// The interpreter: works out one expression at one place of a workbook.

import { union } from '../model/address'
import { type CellRange, type CellValue, MAX_COLS, MAX_ROWS } from '../model/records'
import type { Sheet } from '../model/workbook'
import { Call } from './call'
import type { SheetCells } from './cells'
import type { Engine } from './engine'
import { type Bound, type Expr, fixedExpression, nameExpression, type SheetNames } from './formula'
import { lookupFunction } from './functions'
import { linkedField } from './linkedData'
import type { FoundName } from './names'
import {
  ERR,
  FormulaError,
  finite,
  intersect,
  Lambda,
  map1,
  map2,
  OMITTED,
  operate,
  Ref,
  type Rows,
  Scope,
  scalar,
  toNumber,
  type Value,
} from './values'

/** Where an expression is worked out: references without a sheet mean this one. */
export interface Place {
  /**
   * The sheet's cells, with the formula's own row and column counted from 0; relative references
   * start from these.
   */
  cells: SheetCells
  row: number
  col: number
  /**
   * The names bound by LET and LAMBDA around the expression, null where there are none.
   */
  scope: Scope | null
}

/**
 * Works out one node of the parsed formula by calling itself for the parts. A result may be a
 * reference that has not been read: operators such as ":" and functions that need the place get it
 * as it is, and `contents` reads it for the others.
 */
export function evaluate(engine: Engine, expr: Expr, place: Place): Value {
  switch (expr.type) {
    case 'value':
      return expr.value
    case 'cell':
    case 'range':
      return reference(engine, expr, place)
    case 'name':
      return evaluateName(engine, expr, place)
    case 'binary':
      return counted(engine, evaluateBinary(engine, expr, place))
    case 'unary':
      return counted(engine, evaluateUnary(engine, expr, place))
    case 'call':
      return counted(engine, evaluateCall(engine, expr, place))
    case 'array':
      return expr.rows.map(row => row.map(element => scalar(contents(engine, element, place))))
    case 'let': {
      const inner = { ...place, scope: new Scope(place.scope) }
      expr.names.forEach((name, i) => {
        // The names are bound one after another in the same scope, so a later value can use the
        // earlier names.
        inner.scope.bind(name, evaluate(engine, expr.values[i], inner))
      })
      return evaluate(engine, expr.body, inner)
    }
    case 'lambda':
      // The lambda keeps the scope where it was written but not the place: relative references in
      // its body follow the place of the call.
      return new Lambda(expr.params, expr.body, place.scope)
  }
}

/**
 * Reports arrays that operators and calls result in to the engine and hands the value on
 * unchanged.
 */
function counted(engine: Engine, value: Value): Value {
  if (Array.isArray(value)) engine.countValues(value)
  return value
}

/** The expression's value or values; references are read. */
export function contents(engine: Engine, expr: Expr, place: Place): CellValue | Rows {
  // Most operands are single cells of the formula's own sheet.
  if (expr.type === 'cell' && !expr.sheet) {
    const { row, col } = expr
    // Does what `reference` and `dereference` would do together, but without making a Ref for each
    // operand.
    return engine.valueAt(place.cells, lineAt(row, place.row, MAX_ROWS), lineAt(col, place.col, MAX_COLS))
  }
  return dereference(engine, evaluate(engine, expr, place))
}

export function dereference(engine: Engine, value: Value): CellValue | Rows {
  if (value instanceof Ref) return engine.contents(value)
  // A lambda that was not called has no value to show and gives #CALC!.
  return value instanceof Lambda ? ERR.calc : value
}

export function reference(
  engine: Engine,
  expr: Expr & { type: 'cell' | 'range' },
  place: Place,
): Ref | FormulaError {
  const range = rangeOf(expr, place.row, place.col)
  if (!expr.sheet) return new Ref(place.cells.sheet, range)
  const sheets = sheetsNamed(engine, expr.sheet)
  if (!sheets.length) return ERR.ref
  const [first, ...more] = sheets.map(sheet => new Ref(sheet, range))
  // With a span of sheets, the first carries the others in `more`, all with the same range.
  return more.length ? new Ref(first.sheet, range, more) : first
}

/** Only names reach beyond the sheet's end, and go on at its beginning: so they say "the row above". */
function lineAt({ at, fixed }: Bound, own: number, count: number): number {
  const line = fixed ? at : at + own
  return line < count ? line : line - count
}

/** The cells that a reference means in a formula at that place. */
export function rangeOf(expr: Expr & { type: 'cell' | 'range' }, row: number, col: number): CellRange {
  if (expr.type === 'cell') {
    const r = lineAt(expr.row, row, MAX_ROWS)
    const c = lineAt(expr.col, col, MAX_COLS)
    return { top: r, left: c, bottom: r, right: c }
  }
  // A fixed and a relative end can pass each other as the place changes. A fixed row 4 with a
  // relative end that comes to row 1 must still give top 1 and bottom 4, hence the minimum and
  // maximum below.
  const top = lineAt(expr.top, row, MAX_ROWS)
  const bottom = lineAt(expr.bottom, row, MAX_ROWS)
  const left = lineAt(expr.left, col, MAX_COLS)
  const right = lineAt(expr.right, col, MAX_COLS)
  return {
    top: Math.min(top, bottom),
    left: Math.min(left, right),
    bottom: Math.max(top, bottom),
    right: Math.max(left, right),
  }
}

/** One sheet, or all from the first to the second in the order of the tabs. */
function sheetsNamed(engine: Engine, names: NonNullable<SheetNames>): Sheet[] {
  // Noted before the lookup, so that it also happens for a sheet that is not found.
  engine.noteTopic('sheets')
  const ends = names.map(name => engine.names.sheet(name))
  if (ends.includes(null)) return []
  if (ends.length === 1) return ends as Sheet[]
  const sheets = engine.book.sheets()
  // The two ends may be named in either order: sorting the tab positions 3 and 1 gives the sheets
  // from 1 to 3, both included.
  const [from, to] = ends.map(end => sheets.indexOf(end!)).sort((a, b) => a - b)
  return sheets.slice(from, to + 1)
}

// Names

/** A field of a cell's linked data, such as "A2.Price". */
export const FIELD = /^(.*?\$?[A-Z]{1,3}\$?\d{1,7})\.(?:\[(.+)\]|(.+))$/i

/**
 * Tries the meanings of a name in turn: bound by LET or LAMBDA, defined in the workbook, a field
 * of linked data, and last a reference into a table. The first that fits wins, so a bound name
 * hides a defined one.
 */
function evaluateName(engine: Engine, expr: Expr & { type: 'name' }, place: Place): Value {
  const { text } = expr
  const bound = place.scope?.find(text)
  // A parameter for which the call gave no argument has no value, and reading it gives #VALUE!.
  if (bound === OMITTED) return ERR.value
  if (bound !== undefined) return bound
  if (expr.isName) {
    const value = definedName(engine, text, place)
    if (value !== undefined) return value
  }
  const field = FIELD.exec(text)
  if (field) {
    // For "A2.Price" the part before the dot is worked out as the formula "=A2", and "Price" is
    // then looked up in that cell. A name in square brackets comes without them.
    const ref = evaluate(engine, fixedExpression(`=${field[1]}`), place)
    return ref instanceof Ref ? linkedField(engine, ref, field[2] ?? field[3]) : ref
  }
  engine.noteTopic('names')
  const { sheet } = place.cells
  const found = engine.names.structured(text.slice(text.lastIndexOf('!') + 1), sheet, place.row, place.col)
  // The titles say which columns are meant, or that there is none.
  const ref = found && new Ref(found.sheet, found.range)
  // The title rows are noted even when nothing was found, since the answer depends on them either
  // way.
  for (const [home, { range }] of engine.names.tablesFor(ref)) {
    engine.note(engine.cellsOf(home), range.top, range.left, range.top, range.right)
  }
  return ref ?? ERR.name
}

/**
 * The names being worked out at the moment, in lower case. A name that leads back to itself,
 * directly or through others, is found here and gives #REF! instead of endless recursion.
 */
const busyNames = new Set<string>()

/** The value of a defined name, which may stand behind a sheet's name; undefined when there is none. */
export function definedName(engine: Engine, text: string, place: Place): Value | undefined {
  engine.noteTopic('names')
  const found = nameMeant(engine, text, place.cells.sheet)
  if (!found) return undefined
  const { name, own } = found
  const key = name.key.toLowerCase()
  if (busyNames.has(key)) return ERR.ref
  busyNames.add(key)
  try {
    const ref = name.ref.startsWith('=') ? name.ref : `=${name.ref}`
    // References without a sheet inside the name mean the sheet that the name belongs to or, for a
    // name of the whole workbook, the one from which it is seen. Row and column stay those of the
    // formula.
    const home = (name.scope && engine.book.sheet(name.scope)) || own
    const cells = home === place.cells.sheet ? place.cells : engine.cellsOf(home)
    return evaluate(engine, nameExpression(ref), { ...place, cells })
  } finally {
    // Needed also when the evaluation throws: a name left in the set would give #REF! from then
    // on.
    busyNames.delete(key)
  }
}

/** The defined name that a formula on that sheet means, and the sheet from which it is seen. */
export function nameMeant(
  engine: Engine,
  text: string,
  sheet: Sheet,
): { name: FoundName; own: Sheet } | null {
  // The last mark separates sheet and name, because a quoted sheet name may itself contain one.
  const mark = text.lastIndexOf('!')
  const own = mark < 0 ? sheet : engine.names.sheet(unquoted(text.slice(0, mark)))
  const name = own && engine.names.defined(text.slice(mark + 1), own.id)
  return name && { name, own }
}

/**
 * Within quotes a doubled apostrophe stands for one: 'It''s' is the sheet It's.
 */
const unquoted = (name: string) => (name.startsWith("'") ? name.slice(1, -1).replaceAll("''", "'") : name)

// Operators

/** Sums with more terms are worked out without a call for each. */
const LONG_SUM = 30

/**
 * Operators that join references get their operands unread. The others get values, and where an
 * operand is a range the result may come from the engine's cache, so that equal calculations over
 * equal ranges can share it.
 */
function evaluateBinary(engine: Engine, expr: Expr & { type: 'binary' }, place: Place): Value {
  if (expr.length > LONG_SUM) return evaluateLong(engine, expr, place)
  const { op, a, b } = expr
  if (isReferenceOperator(op)) return combine(op, evaluate(engine, a, place), evaluate(engine, b, place))
  const workOut = () => calculate(op, contents(engine, a, place), contents(engine, b, place))
  // The operands are checked first because the search through the expression is only worth it with
  // a range directly at hand.
  const ranges = a.type === 'range' || b.type === 'range' ? rangesOf(expr) : null
  if (!ranges) return workOut()
  const refs = ranges.ranges.map(range => reference(engine, range, place))
  // References to several sheets and failed ones go past the cache, which makes the cast in the
  // next line hold.
  const areSingle = refs.every(ref => ref instanceof Ref && !ref.more.length)
  return areSingle ? engine.cache.combined(ranges.text, refs as Ref[], workOut) : workOut()
}

type RangeExpr = Expr & { type: 'range' }
/** What operators join: the ranges, and a text of all else. */
interface OfRanges {
  text: string
  ranges: readonly RangeExpr[]
}
/**
 * Keeps the answer for as long as the parsed expression lives. Null is an answer too, which is why
 * the lookup below compares with undefined.
 */
const ofRanges = new WeakMap<Expr, OfRanges | null>()

/** Null for an expression that holds more than ranges and constants. */
function rangesOf(expr: Expr): OfRanges | null {
  if (expr.type === 'range') return { text: '#', ranges: [expr] }
  if (expr.type === 'value') {
    const { value } = expr
    const isPlain = typeof value === 'string' || typeof value === 'number'
    // JSON keeps the text "1" and the number 1 apart, which may give different results.
    return isPlain ? { text: JSON.stringify(value), ranges: [] } : null
  }
  if (expr.type !== 'binary' || isReferenceOperator(expr.op)) return null
  const known = ofRanges.get(expr)
  if (known !== undefined) return known
  const [a, b] = [rangesOf(expr.a), rangesOf(expr.b)]
  // The brackets keep the grouping in the text, as (A-B)-C and A-(B-C) must not share a result.
  // The ranges stand in the order of their "#" signs: A1:A9=2 becomes "(#=2)" with one range.
  const joined = a && b && { text: `(${a.text}${expr.op}${b.text})`, ranges: [...a.ranges, ...b.ranges] }
  ofRanges.set(expr, joined)
  return joined
}

/**
 * Walks down the left operands in a loop and then calculates from the innermost outwards, so the
 * depth of calls does not grow with the number of terms. For a+b+c it collects the outer and the
 * inner sum, starts with a, then adds b and c.
 */
function evaluateLong(engine: Engine, expr: Expr & { type: 'binary' }, place: Place): Value {
  const spine: (Expr & { type: 'binary' })[] = []
  let first: Expr = expr
  while (first.type === 'binary') {
    spine.push(first)
    first = first.a
  }
  let value = evaluate(engine, first, place)
  for (const { op, b } of spine.reverse()) {
    // The value so far may still be a reference, which ":" and its like need; it is read only when
    // an operator calculates with it.
    value = isReferenceOperator(op)
      ? combine(op, value, evaluate(engine, b, place))
      : calculate(op, dereference(engine, value), contents(engine, b, place))
  }
  return value
}

function calculate(op: string, x: CellValue | Rows, y: CellValue | Rows): CellValue | Rows {
  return Array.isArray(x) || Array.isArray(y) ? map2(x, y, (p, q) => operate(op, p, q)) : operate(op, x, y)
}

const isReferenceOperator = (op: string) => op === ':' || op === ' ' || op === ','

/**
 * Joins two references without reading them. An error on the left is returned before one on the
 * right, and anything else that is no reference gives #VALUE!.
 */
function combine(op: string, a: Value, b: Value): Value {
  if (a instanceof FormulaError) return a
  if (b instanceof FormulaError) return b
  if (!(a instanceof Ref && b instanceof Ref)) return ERR.value
  // The areas of both sides end up in one flat list, so `b` is entered without its own `more`,
  // which follows after it. They may lie on different sheets, unlike those of the other two
  // operators.
  if (op === ',') return new Ref(a.sheet, a.range, [...a.more, new Ref(b.sheet, b.range), ...b.more])
  if (a.sheet !== b.sheet) return ERR.value
  // The smallest rectangle around both ranges, which may include cells that neither of them has.
  if (op === ':') return new Ref(a.sheet, union(a.range, b.range))
  const range = intersect(a.range, b.range)
  return range ? new Ref(a.sheet, range) : ERR.nil
}

function evaluateUnary(engine: Engine, { op, arg }: Expr & { type: 'unary' }, place: Place): Value {
  if (op === '#') return spilledBlock(engine, evaluate(engine, arg, place))
  if (op === '@') return atOwnPlace(engine, evaluate(engine, arg, place), place)
  // A plus in front changes nothing, not even a text.
  if (op === '+') return contents(engine, arg, place)
  // What is left is minus and percent, for single values and arrays alike. A value that cannot
  // become a number passes on its error.
  return map1(contents(engine, arg, place), value => {
    const number = toNumber(value)
    return typeof number === 'number' ? finite(op === '-' ? -number : number / 100) : number
  })
}

function spilledBlock(engine: Engine, value: Value): Value {
  if (!(value instanceof Ref)) return ERR.ref
  const { sheet, range } = value
  const cells = engine.cellsOf(sheet)
  // The value itself is not used. The cell is read first so that it has been worked out when its
  // spilled block is asked for.
  engine.valueAt(cells, range.top, range.left)
  const anchor = engine.spillAt(cells, range.top, range.left)
  return anchor?.block ? new Ref(sheet, anchor.block.range) : ERR.ref
}

/** Of a range only the cell in the formula's own row or column: the value that a single cell can use. */
export function atOwnPlace(engine: Engine, value: Value, { row, col }: Place): CellValue {
  if (!(value instanceof Ref)) return scalar(dereference(engine, value))
  const { sheet, range } = value
  // A range one row high gives its own row wherever the formula stands, and one column wide its
  // own column. So A1:A10 gives A5 to any formula in row 5, and #VALUE! to one in row 20.
  const r = range.top === range.bottom ? range.top : row
  const c = range.left === range.right ? range.left : col
  const isInside = r >= range.top && r <= range.bottom && c >= range.left && c <= range.right
  return isInside ? engine.valueAt(engine.cellsOf(sheet), r, c) : ERR.value
}

// Calls

function evaluateCall(engine: Engine, expr: Expr & { type: 'call' }, place: Place): Value {
  const { name, callee, args } = expr
  // Either an expression stands in front of the brackets, such as a LAMBDA called on the spot, or
  // a name, which is first looked for among the bound ones. A bound name that holds no lambda does
  // not stop the search: the call goes on to callByName.
  const bound = callee ? evaluate(engine, callee, place) : place.scope?.find(name)
  if (bound instanceof Lambda) {
    return invoke(
      engine,
      bound,
      args.map(arg => (arg ? evaluate(engine, arg, place) : null)),
      place,
    )
  }
  if (callee) return bound instanceof FormulaError ? bound : ERR.value
  return callByName(engine, name, args, place)
}

/**
 * Built-in functions come before defined names, so a defined name cannot replace one. They get
 * their arguments as expressions, still to be worked out, while a lambda gets values.
 */
function callByName(engine: Engine, name: string, args: readonly (Expr | null)[], place: Place): Value {
  const definition = lookupFunction(name)
  if (definition) return new Call(engine, args, place).run(definition)
  const own = definedName(engine, name, place)
  // A defined name that is missing or holds something other than a lambda is no function: #NAME?.
  if (!(own instanceof Lambda)) return ERR.name
  return invoke(
    engine,
    own,
    args.map(arg => (arg ? evaluate(engine, arg, place) : null)),
    place,
  )
}

/**
 * Calls a lambda with arguments that are already worked out. Too many give #VALUE!, while missing
 * ones are allowed and marked as omitted.
 */
export function invoke(engine: Engine, fn: Lambda, args: readonly Value[], place: Place): Value {
  engine.countCall()
  if (fn.native) {
    // A lambda that stands for a built-in function has no body to evaluate. Its values are wrapped
    // as constant expressions, because that is the form callByName takes.
    return callByName(
      engine,
      fn.native,
      args.map(value => ({ type: 'value', value })),
      place,
    )
  }
  if (args.length > fn.params.length) return ERR.value
  // The new scope rests on the one where the lambda was written and not on the caller's, so the
  // caller's names cannot leak into the body.
  const scope = new Scope(fn.scope)
  fn.params.forEach((param, i) => {
    // An argument left empty between commas arrives as null and is bound as such; only those
    // beyond the end of the list count as omitted.
    scope.bind(param, i < args.length ? args[i] : OMITTED)
  })
  return evaluate(engine, fn.body!, { ...place, scope })
}
