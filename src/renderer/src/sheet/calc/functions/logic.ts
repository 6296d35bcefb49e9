// Logic: conditions, and values that depend on them. What is not chosen is not worked out.

import type { CellValue } from '../../model/records'
import type { Call } from '../call'
import { attempt, type FunctionTable, fail, sound } from '../define'
import type { Expr } from '../formula'
import { dereference } from '../interpreter'
import {
  compare,
  ERR,
  elementAt,
  FormulaError,
  gridOf,
  isOpen,
  map1,
  markOpen,
  nearlyEqual,
  type Rows,
  scalar,
  toBool,
  type Value,
} from '../values'

/** A result for each element of a test, in which only what some element needs is worked out. */
function eachElement(
  test: Rows,
  choose: (value: CellValue, part: (i: number) => CellValue) => CellValue,
  call: Call,
): Rows {
  const parts = new Map<number, CellValue | Rows>()
  const result: Rows = []
  const widest = { height: test.length, width: test[0]?.length ?? 0 }
  const read = (i: number): Rows => {
    let value = parts.get(i)
    if (value === undefined) {
      value = call.value(i)
      parts.set(i, value)
    }
    return gridOf(value)
  }
  // A chosen range may be larger than the test.
  const grow = (rows: Rows) => {
    widest.height = Math.max(widest.height, rows.length)
    widest.width = Math.max(widest.width, rows[0]?.length ?? 0)
  }
  const fill = () => {
    result.length = 0
    for (let r = 0; r < widest.height; r++) {
      const row: CellValue[] = []
      for (let c = 0; c < widest.width; c++) {
        row.push(attempt(() => choose(elementAt(test, r, c), i => elementAt(read(i), r, c))))
      }
      result.push(row)
    }
  }
  fill()
  const before = { ...widest }
  for (const value of parts.values()) if (Array.isArray(value)) grow(value)
  if (widest.height > before.height || widest.width > before.width) fill()
  return isOpen(test) ? markOpen(result) : result
}

const isMany = (value: CellValue | Rows): value is Rows =>
  Array.isArray(value) && (value.length > 1 || (value[0]?.length ?? 0) > 1)

function choose(call: Call): Value {
  const test = call.value(0)
  if (isMany(test)) {
    return eachElement(
      test,
      (value, part) => {
        const i = sound(toBool(value)) ? 1 : 2
        return i < call.args.length ? part(i) : i === 1
      },
      call,
    )
  }
  const isMet = sound(toBool(scalar(test)))
  if (isMet) return call.has(1) ? call.evaluated(1) : true
  return call.has(2) ? call.evaluated(2) : false
}

function chooseFirst(call: Call): Value {
  const { length } = call.args
  const first = call.value(0)
  if (isMany(first)) {
    return eachElement(
      first,
      (value, part) => {
        if (sound(toBool(value))) return part(1)
        for (let i = 2; i + 1 < length; i += 2) if (sound(toBool(part(i)))) return part(i + 1)
        return ERR.na
      },
      call,
    )
  }
  for (let i = 0; i + 1 < length; i += 2) {
    if (sound(toBool(i ? call.single(i) : scalar(first)))) return call.evaluated(i + 1)
  }
  return ERR.na
}

const instead = (isCaught: (value: CellValue) => boolean) => (call: Call) => {
  const value = call.evaluated(0)
  const read = dereference(call.engine, value)
  if (isMany(read)) return eachElement(read, (element, part) => (isCaught(element) ? part(1) : element), call)
  return isCaught(scalar(read)) ? call.evaluated(1) : value
}

function switchOver(call: Call): Value {
  const { length } = call.args
  const value = sound(call.single(0))
  for (let i = 1; i + 1 < length; i += 2) {
    const other = sound(call.single(i))
    const isSame =
      typeof value === 'number' && typeof other === 'number'
        ? nearlyEqual(value, other)
        : compare(value, other) === 0
    if (isSame) return call.evaluated(i + 1)
  }
  return length % 2 ? ERR.na : call.evaluated(length - 1)
}

/** Texts and blanks in ranges do not count; without any truth value there is no answer. */
function truths(values: readonly CellValue[], isTyped: boolean): boolean[] {
  const found = values.flatMap(value => {
    if (typeof value === 'object' && value !== null) return fail(value)
    if (value === null) return []
    if (typeof value !== 'string') return [value !== 0 && value !== false]
    return isTyped ? [sound(toBool(value))] : []
  })
  return found
}

const over = (answer: (found: boolean[]) => boolean) => (call: Call) => {
  const found: boolean[] = []
  for (let i = 0; i < call.args.length; i++) {
    const arg = call.args[i]
    const value = call.value(i)
    const isTyped = !Array.isArray(value) && arg?.type !== 'cell'
    found.push(...truths(Array.isArray(value) ? value.flat() : [value], isTyped))
  }
  return found.length ? answer(found) : ERR.value
}

type IsMany = (expr: Expr | null | undefined) => boolean
const anyMany = (args: readonly (Expr | null)[], many: IsMany) => args.some(many)

export const LOGIC: FunctionTable = {
  IF: { call: choose, options: { many: anyMany } },
  IFS: { call: chooseFirst, options: { many: anyMany } },
  IFERROR: { call: instead(value => value instanceof FormulaError), options: { many: anyMany } },
  IFNA: { call: instead(value => value === ERR.na), options: { many: anyMany } },
  SWITCH: { call: switchOver, options: { many: anyMany } },
  AND: { call: over(found => found.every(Boolean)) },
  OR: { call: over(found => found.some(Boolean)) },
  XOR: { call: over(found => found.filter(Boolean).length % 2 === 1) },
  NOT: {
    call: call => map1(call.value(0), value => attempt(() => !sound(toBool(value)))),
    options: { many: anyMany },
  },
  TRUE: ['', () => true],
  FALSE: ['', () => false],
}
