// Conditions: sums, counts and averages of what meets a condition, and the functions that read a list as a database.

import { plainPart } from '../../model/pattern'
import type { CellValue } from '../../model/records'
import { textKey } from '../../model/text/sameText'
import type { Call } from '../call'
import { type FunctionTable, fail, manyAt, type Options } from '../define'
import { type List, together } from '../lists'
import { mayGiveReferences } from '../references'
import {
  compareNear,
  ERR,
  errorOf,
  hasWildcard,
  nearlyEqual,
  Ref,
  type Rows,
  toNumber,
  toText,
} from '../values'
import { wildcard } from '../wildcards'
import { failOn, sum } from './numbers'
import { type Size, totalBySize } from './sizeSums'
import { maximum, minimum, variance } from './statistics'

/** A condition such as ">5", "<>x" or "a*", read once for many values. */
export interface Condition {
  test: (value: CellValue) => boolean
  /** The values that meet it, where they can be named: an index finds them. */
  only?: readonly CellValue[]
  /** Where only texts meet it: a part that all their keys hold. */
  part?: string
  /** Where only numbers meet it: those on this side of a limit. */
  size?: Size
}

type Sieve = (numbers: Float64Array, marks: Uint8Array, limit: number) => void

/**
 * They take the marks off the numbers that lie elsewhere. One loop for each comparison: a shared one that called the
 * comparison would take ten times as long.
 */
const SIEVES: Readonly<Record<Size['operator'], Sieve>> = {
  '>': (numbers, marks, limit) => {
    for (let i = 0; i < numbers.length; i++) if (!(numbers[i] > limit)) marks[i] = 0
  },
  '<': (numbers, marks, limit) => {
    for (let i = 0; i < numbers.length; i++) if (!(numbers[i] < limit)) marks[i] = 0
  },
  '>=': (numbers, marks, limit) => {
    for (let i = 0; i < numbers.length; i++) if (!(numbers[i] >= limit)) marks[i] = 0
  },
  '<=': (numbers, marks, limit) => {
    for (let i = 0; i < numbers.length; i++) if (!(numbers[i] <= limit)) marks[i] = 0
  },
}

const COMPARED: Readonly<Record<string, (order: number) => boolean>> = {
  '>': order => order > 0,
  '<': order => order < 0,
  '>=': order => order >= 0,
  '<=': order => order <= 0,
}

const isEmpty = (value: CellValue) => value === null || value === ''

function conditionOf(criterion: CellValue): Condition {
  if (typeof criterion !== 'string') {
    // A condition read from an empty cell looks for 0.
    const wanted = criterion ?? 0
    return equalTo(wanted, toText(wanted))
  }
  const operator = /^(?:<>|>=|<=|=|>|<)/.exec(criterion)?.[0] ?? ''
  const text = criterion.slice(operator.length)
  const wanted = typed(text)
  const order = COMPARED[operator]
  if (order) {
    const kind = typeof wanted
    const test = (value: CellValue) => typeof value === kind && order(compareNear(value, wanted))
    if (typeof wanted !== 'number') return { test }
    const limit = lastEqual(wanted, operator === '>' || operator === '<=' ? 1 : -1)
    return { test, size: { operator: operator as Size['operator'], limit } }
  }
  if (!text) {
    if (!operator) return { test: isEmpty }
    return operator === '=' ? { test: value => value === null } : { test: value => value !== null }
  }
  const equal = equalTo(wanted, text)
  if (operator !== '<>') return equal
  return { test: value => !equal.test(value) }
}

/** What a text says as a value: a number, a date, a truth value, an error, or itself. */
function typed(text: string): CellValue {
  const number = text.trim() ? toNumber(text) : ERR.value
  if (typeof number === 'number') return number
  if (/^(?:true|false)$/i.test(text)) return text.toLowerCase() === 'true'
  const error = text.startsWith('#') ? errorOf(text) : ERR.value
  return error === ERR.value && text.toUpperCase() !== '#VALUE!' ? text : error
}

/** A number or a date is also met by the text that it was written as: telephone numbers and codes are such texts. */
function equalTo(wanted: CellValue, written: string): Condition {
  if (typeof wanted === 'string' && hasWildcard(wanted)) {
    const matches = wildcard(wanted)
    return { test: value => typeof value === 'string' && matches(value), part: plainPart(wanted) }
  }
  const key = textKey(written)
  const test = (value: CellValue) => {
    if (typeof value === 'string') return textKey(value) === key
    return typeof value === 'number' && typeof wanted === 'number'
      ? nearlyEqual(value, wanted)
      : value === wanted
  }
  return { test, only: typeof wanted === 'string' ? [wanted] : [wanted, written] }
}

/** The furthest number, upward or downward, that is still equal to this one. */
function lastEqual(number: number, direction: 1 | -1): number {
  let inside = number
  let outside = number + direction * Math.abs(number) * 2 ** -47
  for (;;) {
    const middle = inside + (outside - inside) / 2
    if (middle === inside || middle === outside) return inside
    if (nearlyEqual(middle, number)) inside = middle
    else outside = middle
  }
}

/** Kept from one call to the next: new lists of 100,000 places cost more than going through them. */
let marks = new Uint8Array(0)
let places = new Uint32Array(0)

interface Met {
  /** The places where all conditions are met; they stand there until the next call. */
  places: Uint32Array | readonly number[]
  /** How many more lie past the stored part of whole columns. */
  blanks: number
}

function meet(lists: readonly List[], conditions: readonly Condition[]): Met {
  const [first] = lists
  if (lists.some(list => list.height !== first.height || list.width !== first.width)) fail()
  const named = conditions.findIndex(condition => condition.only !== undefined)
  const indexed = named >= 0 ? named : conditions.findIndex(condition => condition.part !== undefined)
  if (indexed >= 0) {
    const list = lists[indexed]
    const { only, part = '' } = conditions[indexed]
    const found = only ? together(only.map(value => list.placesOf(value))) : list.placesWith(part)
    if (only && conditions.length === 1) return { places: found, blanks: 0 }
    const isMet = (i: number) =>
      conditions.every(({ test }, k) => k === named || test(lists[k].values[i] ?? null))
    return { places: found.filter(isMet), blanks: 0 }
  }
  const length = Math.max(...lists.map(list => list.values.length))
  if (marks.length < length) {
    marks = new Uint8Array(length)
    places = new Uint32Array(length)
  }
  const marked = marks.fill(1, 0, length)
  conditions.forEach(({ test, size }, k) => {
    const { values } = lists[k]
    if (size && values.length === length) SIEVES[size.operator](lists[k].numbers, marked, size.limit)
    else for (let i = 0; i < length; i++) if (marked[i] && !test(values[i] ?? null)) marked[i] = 0
  })
  let count = 0
  for (let i = 0; i < length; i++) if (marked[i]) places[count++] = i
  const blanks = conditions.every(({ test }) => test(null)) ? first.length - length : 0
  return { places: places.subarray(0, count), blanks }
}

/** Pairs of a range and its condition, from argument `first` on. */
function pairsOf(call: Call, first: number): [lists: List[], conditions: Condition[]] {
  const lists: List[] = []
  const conditions: Condition[] = []
  if (call.args.length <= first || (call.args.length - first) % 2) fail()
  for (let i = first; i < call.args.length; i += 2) {
    lists.push(call.areaList(i))
    conditions.push(conditionOf(call.single(i + 1)))
  }
  return [lists, conditions]
}

/** The range of values takes the size of the range of conditions, from its own first cell on. */
function valuesLike(call: Call, i: number, { height, width }: List): List {
  const value = call.area(i)
  if (!(value instanceof Ref)) return call.areaList(i)
  const { top, left } = value.range
  const range = { top, left, bottom: top + height - 1, right: left + width - 1 }
  const key = `${value.sheet.id}!${top},${left},${height},${width}`
  return call.once(key, () => call.engine.cache.list(new Ref(value.sheet, range)))
}

interface Summary {
  (numbers: number[]): number
  /** The same where the sum is known already. */
  ofTotal?: (total: { sum: number; count: number }) => number
}

let found = new Float64Array(0)

/** The numbers stand there until the next call. */
function numbersAt(values: List, lists: readonly List[], conditions: readonly Condition[]): number[] {
  if (values.height !== lists[0].height || values.width !== lists[0].width) fail()
  const { numbers, stored } = values
  const stride = lists[0].stored
  const met = meet(lists, conditions).places
  if (found.length < met.length) found = new Float64Array(met.length)
  let count = 0
  for (let k = 0; k < met.length; k++) {
    const place = met[k]
    // Lists cut at a sheet's end may differ in how much of each row they hold.
    const i = stored === stride ? place : Math.floor(place / stride) * stored + (place % stride)
    const number = numbers[i] ?? Number.NaN
    if (!Number.isNaN(number)) found[count++] = number
    else failOn(values.values[i] ?? null)
  }
  return found.subarray(0, count) as unknown as number[]
}

function summaryOf(
  summary: Summary,
  values: List,
  lists: readonly List[],
  conditions: readonly Condition[],
): number {
  const total =
    summary.ofTotal && lists.length === 1 ? totalBySize(lists[0], values, conditions[0].size) : null
  return total ? summary.ofTotal!(total) : summary(numbersAt(values, lists, conditions))
}

/** SUMIF and AVERAGEIF: range, condition, values. */
const overOne = (summary: Summary) => (call: Call) => {
  const list = call.areaList(0)
  const values = call.has(2) ? valuesLike(call, 2, list) : list
  return summaryOf(summary, values, [list], [conditionOf(call.single(1))])
}

/** SUMIFS and its like: values, then pairs of range and condition. */
const overMany = (summary: Summary) => (call: Call) =>
  summaryOf(summary, call.areaList(0), ...pairsOf(call, 1))

function countMany(call: Call): number {
  const met = meet(...pairsOf(call, 0))
  return met.places.length + met.blanks
}

const total: Summary = Object.assign((numbers: number[]) => sum(numbers), {
  ofTotal: (found: { sum: number }) => found.sum,
})
const averageOf = (found: { sum: number; count: number }) =>
  found.count ? found.sum / found.count : fail(ERR.div0)
const average: Summary = Object.assign(
  (numbers: number[]) => averageOf({ sum: sum(numbers), count: numbers.length }),
  { ofTotal: averageOf },
)

/** One value for each condition and each range, and both may come as arrays. */
const byCriteria = (first: number): Options => ({
  many: (args, isMany) =>
    args.some((arg, i) =>
      i >= first && (i - first) % 2 === 0 ? isMany(arg) : mayGiveReferences(arg, isMany),
    ),
})

// Databases: a range with titles, a column of it, and a range of conditions under the same titles

function records(call: Call): CellValue[] {
  const [titles, ...rows] = call.list(0).height > 1 ? gridAt(call, 0) : fail()
  const criteria = gridAt(call, 2)
  const columns = titles.map(titleText)
  const tests = criteria.slice(1).map(row =>
    row.flatMap((value, c) => {
      if (value === null) return []
      const column = columns.indexOf(titleText(criteria[0][c]))
      return column < 0 ? [] : [{ column, test: databaseTest(value) }]
    }),
  )
  const found = rows.filter(row => tests.some(all => all.every(({ column, test }) => test(row[column]))))
  const field = call.has(1) ? call.single(1) : null
  if (field === null) return found.map(() => 0)
  const column = typeof field === 'number' ? field - 1 : columns.indexOf(titleText(field))
  return column in titles ? found.map(row => row[column]) : fail()
}

const titleText = (value: CellValue) =>
  String(value ?? '')
    .trim()
    .toLowerCase()

function gridAt(call: Call, i: number): Rows {
  const value = call.value(i)
  return Array.isArray(value) ? value : [[value]]
}

/** A plain text there means every text that begins with it. */
function databaseTest(criterion: CellValue): (value: CellValue) => boolean {
  const isPlain =
    typeof criterion === 'string' && !/^[<>=]/.test(criterion) && typeof toNumber(criterion) !== 'number'
  return conditionOf(isPlain ? `${criterion}*` : criterion).test
}

const overRecords = (summary: (numbers: number[], values: CellValue[]) => CellValue) => ({
  call: (call: Call) => {
    const values = records(call)
    const numbers = values.filter(value => {
      if (typeof value === 'object' && value !== null) fail(value)
      return typeof value === 'number'
    })
    return summary(numbers as number[], values)
  },
  options: manyAt(1),
})

export const CONDITIONS: FunctionTable = {
  COUNTIF: { call: countMany, options: byCriteria(1) },
  COUNTIFS: { call: countMany, options: byCriteria(1) },
  SUMIF: { call: overOne(total), options: byCriteria(1) },
  AVERAGEIF: { call: overOne(average), options: byCriteria(1) },
  SUMIFS: { call: overMany(total), options: byCriteria(2) },
  AVERAGEIFS: { call: overMany(average), options: byCriteria(2) },
  MAXIFS: { call: overMany(maximum), options: byCriteria(2) },
  MINIFS: { call: overMany(minimum), options: byCriteria(2) },

  DSUM: overRecords(sum),
  DAVERAGE: overRecords(average),
  DCOUNT: overRecords(numbers => numbers.length),
  DCOUNTA: overRecords((_, values) => values.filter(value => value !== null).length),
  DMAX: overRecords(maximum),
  DMIN: overRecords(minimum),
  DPRODUCT: overRecords(numbers => (numbers.length ? numbers.reduce((a, b) => a * b, 1) : 0)),
  DVAR: overRecords(numbers => variance(numbers, false)),
  DVARP: overRecords(numbers => variance(numbers, true)),
  DSTDEV: overRecords(numbers => Math.sqrt(variance(numbers, false))),
  DSTDEVP: overRecords(numbers => Math.sqrt(variance(numbers, true))),
  DGET: overRecords((_, values) =>
    values.length === 1 ? values[0] : fail(values.length ? ERR.num : ERR.value),
  ),
}
