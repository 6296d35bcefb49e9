// Calls: hands a function its arguments in the form that it takes, and goes through ranges for it.

import { cellCount, inRange } from '../model/address'
import type { CellValue } from '../model/records'
import {
  attempt,
  fail,
  isSingle,
  only,
  type Param,
  type Plain,
  paramAt,
  type Result,
  type Special,
  signatureOf,
  sound,
} from './define'
import { spend } from './effort'
import type { Engine } from './engine'
import type { Expr } from './formula'
import { lookupFunction } from './functions'
import { contents, dereference, evaluate, invoke, type Place } from './interpreter'
import type { List } from './lists'
import { referencesIn, withReferences } from './references'
import {
  ERR,
  elementAt,
  FormulaError,
  finite,
  gridOf,
  isOpen,
  isSeveral,
  Lambda,
  MAX_VALUES,
  markOpen,
  Ref,
  type Rows,
  scalar,
  toBool,
  toNumber,
  toText,
  type Value,
} from './values'

/** A function's work for one element of an array, and for each value of a list beside it. */
const ELEMENT_STEPS = 100
const LISTED_STEPS = 5

const sizeOf = (values: readonly unknown[]) =>
  values.length * (Array.isArray(values[0]) ? values[0].length : 1)

/** Functions go through their texts. */
function counted(text: string): string {
  spend(text.length)
  return text
}

export class Call {
  readonly engine: Engine
  readonly args: readonly (Expr | null)[]
  readonly place: Place
  /** Each argument is worked out, and read, only once. */
  private readonly given: Value[] = []
  private readonly read: (CellValue | Rows)[] = []
  private made: Map<unknown, unknown> | null = null
  /** Of arrays that stand where one value belongs: how far they reach together, and whose turn it is. */
  private each: { height: number; width: number; r: number; c: number; isOpen: boolean } | null = null

  constructor(engine: Engine, args: readonly (Expr | null)[], place: Place) {
    this.engine = engine
    this.args = args
    this.place = place
  }

  /** The value or values; references are read. */
  contents(value: Value): CellValue | Rows {
    return dereference(this.engine, value)
  }

  /** An expression that the arguments do not hold, such as one made of a text. */
  evaluate(expr: Expr): Value {
    return evaluate(this.engine, expr, { ...this.place, scope: null })
  }

  run(definition: Plain | Special): Value {
    try {
      const options = 'call' in definition ? definition.options : definition[2]
      if (options?.topic) this.engine.noteTopic(options.topic)
      return 'call' in definition ? this.runSpecial(definition) : this.runPlain(definition)
    } catch (error) {
      if (error instanceof FormulaError) return error
      const isFullStack = error instanceof RangeError && /call stack/i.test(error.message)
      if (!(error instanceof Error) || isFullStack) throw error
      return ERR.value
    }
  }

  private runSpecial({ call, givesReferences }: Special): Value {
    const first = this.attempt(call)
    if (!this.each) return first
    const results = this.forEachElement(() => this.attempt(call))
    const rows = results.map(row => row.map(result => this.oneValue(result)))
    if (this.each.isOpen) markOpen(rows)
    return givesReferences ? withReferences(rows, results as (Ref | FormulaError)[][]) : rows
  }

  private attempt(call: Special['call']): Value {
    try {
      return call(this)
    } catch (error) {
      if (error instanceof FormulaError) return error
      throw error
    }
  }

  private forEachElement(answer: () => Value): Value[][] {
    const each = this.each!
    const results: Value[][] = []
    // An argument that only some elements need may turn out to reach further.
    while (results.length < each.height || results[0].length < each.width) {
      if (each.height * each.width > MAX_VALUES) fail(ERR.num)
      for (each.r = 0; each.r < each.height; each.r++) {
        results[each.r] ??= []
        const row = results[each.r]
        for (each.c = row.length; each.c < each.width; each.c++) {
          spend(ELEMENT_STEPS)
          row.push(answer())
        }
      }
    }
    return results
  }

  private oneValue(value: Value): CellValue {
    if (value instanceof Ref && cellCount(value.range) > 1) return ERR.value
    return only(this.contents(value))
  }

  /** The place in an array whose turn it is; single rows and columns repeat. */
  private turnIn(height: number, width: number, isOpen: boolean): [r: number, c: number] {
    this.each ??= { height, width, r: 0, c: 0, isOpen }
    const { each } = this
    each.height = Math.max(each.height, height)
    each.width = Math.max(each.width, width)
    each.isOpen ||= isOpen
    return [height === 1 ? 0 : each.r, width === 1 ? 0 : each.c]
  }

  // For functions that work their arguments out themselves. An error where a value is needed ends the function.

  /** Whether the argument is written and not left empty. */
  has(i: number): boolean {
    return !!this.args[i]
  }

  /** As it comes: a reference stays one. */
  evaluated(i: number): Value {
    const arg = this.args[i]
    if (!arg) return null
    if (this.given[i] === undefined) this.given[i] = evaluate(this.engine, arg, this.place)
    return this.given[i]
  }

  value(i: number): CellValue | Rows {
    const { engine, read, given } = this
    const arg = this.args[i]
    if (!arg) return null
    if (read[i] !== undefined) return read[i]
    read[i] = given[i] === undefined ? contents(engine, arg, this.place) : dereference(engine, given[i])
    return read[i]
  }

  /** What is the same for every element of an array of arguments is made once. */
  once<T>(key: unknown, make: () => T): T {
    this.made ??= new Map()
    if (!this.made.has(key)) this.made.set(key, make())
    return this.made.get(key) as T
  }

  single(i: number): CellValue {
    const value = this.value(i)
    if (!isSeveral(value)) return scalar(value)
    return elementAt(value, ...this.turnIn(value.length, value[0].length, isOpen(value)))
  }

  /** An argument as the result: whole, or its element where the function goes through arrays. */
  chosen(i: number): Value {
    return this.each ? this.single(i) : this.evaluated(i)
  }

  number(i: number, otherwise = 0): number {
    return this.has(i) ? sound(toNumber(this.single(i))) : otherwise
  }

  text(i: number): string {
    return counted(toText(sound(this.single(i))))
  }

  /** As `evaluated`, but of an array of references one. */
  area(i: number): Value {
    const value = this.evaluated(i)
    const references = referencesIn(value)
    if (!references) return value
    const [r, c] = this.turnIn(references.length, references[0].length, isOpen(value as Rows))
    return references[r]?.[c] ?? ERR.na
  }

  reference(i: number): Ref {
    const value = this.area(i)
    if (value instanceof FormulaError) fail(value)
    return value instanceof Ref ? value : fail()
  }

  /** One cell of a reference. */
  cell(i: number): Ref {
    const ref = this.reference(i)
    const { sheet, range } = ref
    if (cellCount(range) === 1) return ref
    const used = this.engine.usedPart(this.engine.cellsOf(sheet), range)
    const [r, c] = this.turnIn(used.bottom - used.top + 1, used.right - used.left + 1, used !== range)
    const [top, left] = [range.top + r, range.left + c]
    return inRange(range, top, left) ? new Ref(sheet, { top, left, bottom: top, right: left }) : fail(ERR.na)
  }

  /** A function given as an argument: a LAMBDA, or a built-in function by its name. */
  lambda(i: number): Lambda {
    const arg = this.args[i]
    if (!arg) return fail()
    const { scope, cells } = this.place
    if (arg.type === 'name' && scope?.find(arg.text) === undefined) {
      const isNamed = this.engine.names.defined(arg.text, cells.sheet.id)
      if (!isNamed && lookupFunction(arg.text)) return new Lambda([], null, scope, arg.text.toUpperCase())
    }
    const value = this.evaluated(i)
    return value instanceof Lambda ? value : fail()
  }

  invoke(fn: Lambda, ...args: Value[]): Value {
    return invoke(this.engine, fn, args, this.place)
  }

  /** What a function gives, as one value. */
  invokeSingle(fn: Lambda, ...args: Value[]): CellValue {
    return only(this.contents(this.invoke(fn, ...args)))
  }

  /** Every value of the arguments from `first` on, row by row, blanks included. */
  allValues(first: number): CellValue[] {
    const values: CellValue[] = []
    for (let i = first; i < this.args.length; i++) {
      const value = this.evaluated(i)
      for (const part of value instanceof Ref ? [value, ...value.more] : [value]) {
        const read = this.contents(part instanceof Ref ? new Ref(part.sheet, part.range) : part)
        if (!Array.isArray(read)) values.push(read)
        else for (const row of read) for (const element of row) values.push(element)
      }
    }
    return values
  }

  /** The numbers of one argument. In ranges only numbers count; a text typed in the formula has to be one. */
  numbers(i: number, into: number[] = []): number[] {
    const value = this.evaluated(i)
    const take = (element: CellValue) => {
      if (typeof element === 'number') into.push(element)
      else if (element instanceof FormulaError) fail(element)
    }
    if (value instanceof Ref) this.engine.forValues(value, take)
    else if (Array.isArray(value)) {
      this.engine.countValues(value)
      for (const row of value) row.forEach(take)
    } else into.push(sound(toNumber(this.contents(value) as CellValue)))
    return into
  }

  /** As `numbers`, but in ranges texts count as 0 and truth values as numbers. */
  private allAsNumbers(i: number, into: number[]): void {
    const value = this.evaluated(i)
    const take = (element: CellValue) => {
      if (element instanceof FormulaError) fail(element)
      if (element !== null) into.push(typeof element === 'string' ? 0 : Number(element))
    }
    if (value instanceof Ref) this.engine.forValues(value, take)
    else if (Array.isArray(value)) for (const row of value) row.forEach(take)
    else into.push(sound(toNumber(this.contents(value) as CellValue)))
  }

  list(i: number): List {
    return this.listOf(this.evaluated(i))
  }

  /** As `list`, but of an array of references one. */
  areaList(i: number): List {
    return this.listOf(this.area(i))
  }

  private listOf(value: Value): List {
    return this.once(value, () => {
      if (value instanceof Ref) return value.more.length ? fail() : this.engine.cache.list(value)
      return this.engine.cache.listOf(sound(this.contents(value)))
    })
  }

  // Plain functions

  private runPlain([kinds, run]: Plain): CellValue | Rows {
    const signature = signatureOf(kinds)
    const { length } = this.args
    if (length < signature.required) fail()
    const params: Param[] = []
    const values: unknown[] = []
    let isMany = false
    for (let i = 0; i < length; i++) {
      const param = paramAt(signature, i) ?? fail()
      params.push(param)
      const value = this.take(param.kind, i)
      values.push(value)
      if (Array.isArray(value)) this.engine.countValues(value)
      if (param.kind < 'a') break // it took all that is left
      if (Array.isArray(value) && isSingle(param.kind)) isMany = true
    }
    if (!isMany) return normal(run(...values.map((value, i) => convert(params[i], value))))
    return spread(params, values, run)
  }

  private take(kind: string, i: number): unknown {
    if (isSingle(kind)) {
      const value = this.value(i)
      return isSeveral(value) ? value : scalar(value)
    }
    switch (kind) {
      case 'r':
        return gridOf(this.value(i))
      case 'l':
        return this.numbers(i)
      case 'c':
        return this.list(i)
      case 'L': {
        const numbers: number[] = []
        for (let k = i; k < this.args.length; k++) this.numbers(k, numbers)
        return numbers
      }
      case 'A': {
        const numbers: number[] = []
        for (let k = i; k < this.args.length; k++) this.allAsNumbers(k, numbers)
        return numbers
      }
      case 'V':
        return this.allValues(i)
      default:
        return this.evaluated(i)
    }
  }
}

function convert({ kind, skipsBlank }: Param, value: unknown): unknown {
  if (!isSingle(kind)) return value
  if (value === null && skipsBlank) return undefined
  const single = value as CellValue
  switch (kind) {
    case 'n':
      return typeof single === 'number' ? single : sound(toNumber(single))
    case 'i':
      return Math.trunc(sound(toNumber(single)))
    case 't':
      return counted(toText(sound(single)))
    case 'b':
      return sound(toBool(single))
    case 'v':
      return sound(single)
    default:
      return single
  }
}

/** Goes through the ranges that were given where one value belongs. */
function spread(params: readonly Param[], values: readonly unknown[], run: (...args: any[]) => Result): Rows {
  const ranges = values.filter((value, i): value is Rows => isSingle(params[i].kind) && Array.isArray(value))
  const height = Math.max(...ranges.map(rows => rows.length))
  const width = Math.max(...ranges.map(rows => rows[0]?.length ?? 0))
  // A list that stands beside them is gone through for each of their elements.
  const listed = values.reduce<number>(
    (sum, value, i) => sum + (Array.isArray(value) && !isSingle(params[i].kind) ? sizeOf(value) : 0),
    0,
  )
  const result: Rows = []
  for (let r = 0; r < height; r++) {
    const row: CellValue[] = []
    for (let c = 0; c < width; c++) {
      row.push(
        attempt(() => {
          spend(ELEMENT_STEPS + listed * LISTED_STEPS)
          const args = values.map((value, i) => {
            const isRange = isSingle(params[i].kind) && Array.isArray(value)
            return convert(params[i], isRange ? elementAt(value, r, c) : value)
          })
          return only(normal(run(...args)))
        }),
      )
    }
    result.push(row)
  }
  return ranges.some(isOpen) ? markOpen(result) : result
}

/** Numbers that are none become #NUM!, also inside rows. */
function normal(result: Result): CellValue | Rows {
  if (result === undefined) return null
  if (!Array.isArray(result)) return finite(result)
  for (const row of result) {
    for (let c = 0; c < row.length; c++) if (typeof row[c] === 'number') row[c] = finite(row[c])
  }
  return result
}
