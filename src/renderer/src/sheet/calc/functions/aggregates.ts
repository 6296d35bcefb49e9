// Aggregates: SUBTOTAL and AGGREGATE, which look at the rows behind a reference.

import type { CellValue } from '../../model/records'
import type { Call } from '../call'
import { FormulaCell, type SheetCells } from '../cells'
import { type FunctionTable, fail } from '../define'
import type { Skips } from '../engine'
import { mayGiveReferences, referencesIn } from '../references'
import { ERR, FormulaError, finite, Ref, toNumber } from '../values'
import { sum } from './numbers'
import { STATISTICS, variance } from './statistics'

/**
 * What collect gathers and the entries of SUMMARIES read: texts and truth values in cells raise
 * `filled` but add nothing to `numbers`.
 */
interface Counted {
  numbers: number[]
  /** Cells of references that are neither empty nor hold an empty text. */
  filled: number
}

/**
 * Lets a summary that divides by the count end in #DIV/0! where there are no numbers.
 */
const needSome = (numbers: readonly number[]) => (numbers.length ? numbers : fail(ERR.div0))
/**
 * No numbers give 0, where a bare reduce would throw. The wrapper passes on two arguments, because
 * reduce also hands over an index and the array, and Math.max would turn that array into NaN.
 */
const best = (numbers: readonly number[], pick: (a: number, b: number) => number) =>
  numbers.length ? numbers.reduce((a, b) => pick(a, b)) : 0

/** By function number; from 14 on a second argument says which one, or how far. */
const SUMMARIES: Readonly<Record<number, (counted: Counted) => CellValue>> = {
  1: ({ numbers }) => sum(needSome(numbers)) / numbers.length,
  2: ({ numbers }) => numbers.length,
  3: ({ filled }) => filled,
  4: ({ numbers }) => best(numbers, Math.max),
  5: ({ numbers }) => best(numbers, Math.min),
  // The start value 1 would be the answer for no numbers, so that case gives 0 instead.
  6: ({ numbers }) => (numbers.length ? numbers.reduce((a, b) => a * b, 1) : 0),
  7: ({ numbers }) => Math.sqrt(variance(numbers, false)),
  8: ({ numbers }) => Math.sqrt(variance(numbers, true)),
  9: ({ numbers }) => sum(numbers),
  10: ({ numbers }) => variance(numbers, false),
  11: ({ numbers }) => variance(numbers, true),
}

/**
 * Keys into STATISTICS. Numbers 12 and 13 run on the numbers alone, those from 14 on also get the
 * place from the fourth argument.
 */
const STATISTIC_NAMES: Readonly<Record<number, string>> = {
  12: 'MEDIAN',
  13: 'MODE.SNGL',
  14: 'LARGE',
  15: 'SMALL',
  16: 'PERCENTILE.INC',
  17: 'QUARTILE.INC',
  18: 'PERCENTILE.EXC',
  19: 'QUARTILE.EXC',
}

/** Options of AGGREGATE that leave out hidden rows, and those that leave out errors. */
const SKIP_HIDDEN = new Set([1, 3, 5, 7])
const SKIP_ERRORS = new Set([2, 3, 6, 7])

/**
 * Tested against the whole text of a formula, so `=1+subtotal(9,A1:A3)` matches as well; a longer
 * name that merely ends in SUBTOTAL does not.
 */
const NESTED = /\b(?:SUBTOTAL|AGGREGATE)\s*\(/i

/** Which rows do not count: none, those that a filter hides, or all hidden ones. */
type Skipped = 'none' | 'filtered' | 'hidden'

function rowTest(call: Call, cells: SheetCells, skipped: Skipped): (r: number) => boolean {
  if (skipped === 'none') return () => false
  const filtered = call.engine.cache.filteredRows(cells.sheet)
  if (skipped === 'filtered') return filtered.size ? r => filtered.has(r) : () => false
  // A copy, because rows are added below and the set from the engine's cache must stay as it is.
  const hidden = new Set(filtered)
  cells.sheet.rows.forEach((row, r) => {
    if (row.hidden) hidden.add(Number(r))
  })
  return r => hidden.has(r)
}

function collect(call: Call, from: number, to: number, skipped: Skipped, skipsErrors: boolean): Counted {
  const counted: Counted = { numbers: [], filled: 0 }
  const take = (value: CellValue) => {
    // Without skipsErrors the first error becomes the answer of the whole call. With it, the next
    // line drops the error.
    if (value instanceof FormulaError && !skipsErrors) fail(value)
    if (value === null || value === '' || value instanceof FormulaError) return
    // Counted before the type is looked at: cells with 3, "a", TRUE and an empty text give filled
    // 3 and numbers [3].
    counted.filled++
    if (typeof value === 'number') counted.numbers.push(value)
  }
  // The mode is the key, since the tests kept in this map differ by it. Inside, they are kept by
  // sheet cells, as the references may lead to several sheets.
  const tests = call.once(skipped, () => new Map<SheetCells, (r: number) => boolean>())
  const skips: Skips = (entry, r, cells) => {
    let isHidden = tests.get(cells)
    if (!isHidden) {
      isHidden = rowTest(call, cells, skipped)
      tests.set(cells, isHidden)
    }
    // Subtotals inside the range would count what they sum up a second time.
    return isHidden(r) || (entry instanceof FormulaCell && NESTED.test(entry.text))
  }
  for (let i = from; i < to; i++) {
    const value = call.area(i)
    if (value instanceof Ref) call.engine.forValues(value, take, skips)
    else {
      const read = call.contents(value)
      if (Array.isArray(read)) for (const row of read) row.forEach(take)
      else if (typeof read === 'number') counted.numbers.push(read)
      else if (read instanceof FormulaError) take(read)
    }
  }
  return counted
}

function subtotal(call: Call): CellValue {
  const code = Math.trunc(call.number(0))
  const isHiding = code > 100
  // 109 becomes 9 with hidden rows left out. Numbers without a summary, such as 12 or 100, fail
  // before a cell is read.
  const summary = SUMMARIES[isHiding ? code - 100 : code] ?? fail()
  call.engine.noteTopic('looks')
  return summary(collect(call, 1, call.args.length, isHiding ? 'hidden' : 'filtered', false))
}

function aggregate(call: Call): CellValue {
  const code = Math.trunc(call.number(0))
  const option = toNumber(call.single(1))
  const options = typeof option === 'number' ? Math.trunc(option) : 0
  const hasPlace = code >= 14
  // From 14 on, the argument at index 3 is the place and not data, so collecting stops before it.
  const end = hasPlace ? 3 : call.args.length
  call.engine.noteTopic('looks')
  const skipped = SKIP_HIDDEN.has(options) ? 'hidden' : 'none'
  // A function, so that nothing is read until the function number has proved valid.
  const counted = () => collect(call, 2, end, skipped, SKIP_ERRORS.has(options))
  const summary = SUMMARIES[code]
  if (summary) return summary(counted())
  const name = STATISTIC_NAMES[code] ?? fail()
  const run = (STATISTICS[name] as readonly [string, (...args: unknown[]) => CellValue])[1]
  if (!hasPlace) return run(counted().numbers)
  if (call.args.length !== 4) return fail()
  // Values that are not references are collected through `once`. The options belong in the key
  // because they decide whether errors are dropped or end the call.
  const { numbers } = referencesIn(call.evaluated(2)) ? counted() : call.once(`numbers ${options}`, counted)
  return finite(run(numbers, call.number(3)))
}

export const AGGREGATES: FunctionTable = {
  SUBTOTAL: {
    call: subtotal,
    options: { many: (args, isMany) => isMany(args[0]) || args.some(arg => mayGiveReferences(arg, isMany)) },
  },
  AGGREGATE: {
    call: aggregate,
    options: {
      // An array as third argument is data and does not multiply the call, unless it may give
      // several references. An array elsewhere does: {4,5} as function number gives two answers.
      many: (args, isMany) => args.some((arg, i) => (i === 2 ? mayGiveReferences(arg, isMany) : isMany(arg))),
    },
  },
}
