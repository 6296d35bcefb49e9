// Arrays: filtering, sorting, stacking and cutting blocks of values, and functions that are applied to each of them.

import { cellOrder } from '../../../../../common/textOrder'
import type { CellValue } from '../../model/records'
import { textKey } from '../../model/text/sameText'
import type { Call } from '../call'
import { type FunctionTable, fail, makeRows, type Options, only, sound } from '../define'
import {
  compact,
  compare,
  ERR,
  FormulaError,
  gridOf,
  isOpen,
  type Lambda,
  OMITTED,
  Ref,
  type Rows,
  toBool,
  toNumber,
  toText,
  type Value,
} from '../values'

const MANY: Options = { many: true }

/**
 * Lets the functions below work on columns: they flip, treat the columns as rows and flip back.
 * The width comes from the first row, and gaps become null.
 */
const flip = (rows: Rows): Rows => (rows[0] ?? []).map((_, c) => rows.map(row => row[c] ?? null))
/**
 * DROP can take away all columns and still leave rows with no cells in them, so the width is
 * tested as well as the height.
 */
const rowsLeft = (rows: Rows): CellValue | Rows =>
  rows.length && rows[0].length ? compact(rows) : fail(ERR.calc)

// Order: numbers, texts, truth values, errors, blanks

const RANKS: Readonly<Record<string, number>> = { number: 0, string: 1, boolean: 2 }
/**
 * Null is tested first because its typeof is "object", like that of an error. An error is missing
 * from RANKS and gets 3.
 */
const rankOf = (value: CellValue) => (value === null ? 4 : (RANKS[typeof value] ?? 3))
const compareTexts = cellOrder({ sensitivity: 'base' })

/**
 * Kinds are compared before values, so 99 comes before "1". Two errors count as equal, as do two
 * blanks, and FALSE comes before TRUE.
 */
function cmp(a: CellValue, b: CellValue): number {
  const ranks = rankOf(a) - rankOf(b)
  if (ranks) return ranks
  if (typeof a === 'string') return compareTexts(a, b as string)
  return typeof a === 'object' ? 0 : Number(a) - Number(b)
}

/**
 * One value for each row to be sorted, found by the row's original place, and a direction of 1 or
 * -1.
 */
interface SortKey {
  values: CellValue[]
  direction: number
}

/** `blanksLast` keeps them there in both directions. */
function sorted(rows: Rows, keys: readonly SortKey[], blanksLast: boolean): Rows {
  // Places are sorted instead of rows, so that the values of a key can still be looked up by the
  // original index.
  const places = rows.map((_, i) => i)
  places.sort((a, b) => {
    for (const { values, direction } of keys) {
      // The first key that tells two rows apart decides. With blanksLast the result for a blank is
      // not turned round: 5 against a blank gives 0 - 4 = -4 in both directions, so 5 stays ahead.
      const result = cmp(values[a], values[b])
      if (result)
        return blanksLast && (values[a] === null || values[b] === null) ? result : result * direction
    }
    // Rows that are equal in all keys keep their original order.
    return a - b
  })
  return places.map(i => rows[i])
}

/**
 * A missing argument becomes one 1, which means the first column as an index and ascending as an
 * order. Blanks inside a given one count as 1 too.
 */
const numbersOr1 = (rows: Rows = [[1]]) => rows.flat().map(value => sound(toNumber(value ?? 1)))

/** Several indexes are several keys, with one direction for all or one for each. */
function sort(array: Rows, indexes?: Rows, orders?: Rows, byCol = 0): CellValue | Rows {
  const rows = byCol === 1 ? flip(array) : array
  const directions = numbersOr1(orders)
  const keys = numbersOr1(indexes).map((index, i, all) => {
    const key = Math.trunc(index) - 1
    const direction =
      directions.length === all.length ? directions[i] : directions.length === 1 && directions[0]
    // Also catches a count of directions that fits neither case above, where `direction` is false.
    // Index 0 becomes key -1, which no row has.
    if (!(key in rows[0]) || (direction !== 1 && direction !== -1)) return fail()
    return { values: rows.map(row => row[key]), direction }
  })
  const result = sorted(rows, keys, true)
  return compact(byCol === 1 ? flip(result) : result)
}

/** Each key is one row or one column. */
function sortBy(array: Rows, ...by: (Rows | number | undefined)[]): CellValue | Rows {
  // A row of keys that fits only the columns sorts those.
  const { length } = (by[0] as Rows).flat()
  // Where the keys fit both ways, as two keys in a row for a 2 by 2 array, the rows are sorted.
  const isByCol = length !== array.length && (by[0] as Rows).length === 1
  const rows = isByCol ? flip(array) : array
  const keys: SortKey[] = []
  for (let i = 0; i < by.length; i += 2) {
    const line = by[i] as Rows
    const values = line.flat()
    // The sign is what counts, so 5 sorts ascending and -3 descending. A 0 is refused below.
    const direction = Math.sign((by[i + 1] as number | undefined) ?? 1)
    if ((line.length > 1 && line[0].length > 1) || values.length !== rows.length || !direction) return fail()
    keys.push({ values, direction })
  }
  // Unlike in sort, blanks follow the direction and come first when it is descending.
  const result = sorted(rows, keys, false)
  return compact(isByCol ? flip(result) : result)
}

function unique(array: Rows, byCol = 0, once = 0): CellValue | Rows {
  const rows = byCol === 1 ? flip(array) : array
  const groups = new Map<string, CellValue[][]>()
  for (const row of rows) {
    // The separator keeps columns apart: "ab","c" and "a","bc" would otherwise share a key.
    const key = row.map(value => (value === null ? 'null' : textKey(toText(value)))).join('\0')
    const group = groups.get(key)
    if (group) group.push(row)
    else groups.set(key, [row])
  }
  // A Map keeps the order of insertion, so the rows come out in the order of their first
  // appearance, each group by its first row.
  const kept = [...groups.values()].filter(group => once !== 1 || group.length === 1).map(([row]) => row)
  if (!kept.length) return fail(ERR.calc)
  return compact(byCol === 1 ? flip(kept) : kept)
}

function filter(call: Call): Value {
  const array = gridOf(sound(call.value(0)))
  const flags = gridOf(sound(call.value(1)))
  const list = flags.flat().map(value => sound(toBool(value)))
  // Whole columns are read only as far as their sheets are used, which may differ.
  const fits = (size: number) => size === list.length || (isOpen(array) && isOpen(flags))
  let kept: Rows
  // A column of flags picks rows, a row of flags picks columns, and a single flag keeps everything
  // or nothing. For open ranges the list may be shorter than the array; flags beyond its end are
  // undefined and drop their rows.
  if (flags[0].length === 1 && fits(array.length)) kept = array.filter((_, r) => list[r])
  else if (flags.length === 1 && fits(array[0].length)) kept = array.map(row => row.filter((_, c) => list[c]))
  else if (list.length === 1) kept = list[0] ? array : []
  else return ERR.value
  if (kept.length && kept[0].length) return compact(kept)
  // The third argument is evaluated only once nothing is left to show.
  return call.has(2) ? call.value(2) : ERR.calc
}

// Shapes

function inLine(array: Rows, ignore: number, byCol: number): CellValue[] {
  const values = (byCol === 1 ? flip(array) : array).flat()
  // `ignore` is 1 for leaving out blanks, 2 for errors and 3 for both.
  return values.filter(
    value =>
      !((ignore === 1 || ignore === 3) && value === null) &&
      !((ignore === 2 || ignore === 3) && value instanceof FormulaError),
  )
}

function wrap(array: Rows, count: number, pad?: Rows): Rows {
  if (count < 1) return fail(ERR.num)
  const values = array.flat()
  const filler = pad ? only(pad) : ERR.na
  // Five values with a count of 2 give three rows, the last one padded. Three values with a count
  // of 5 give one row of three, without padding.
  return makeRows(Math.ceil(values.length / count), Math.min(count, values.length), (r, c) => {
    const i = r * count + c
    return i < values.length ? values[i] : filler
  })
}

/**
 * A negative count takes from the end. 0 gives an empty list, which rowsLeft then turns into
 * #CALC!.
 */
const takeFrom = <T>(list: T[], n: number | undefined): T[] =>
  n === undefined ? list : n < 0 ? list.slice(n) : list.slice(0, n)
const dropFrom = <T>(list: T[], n = 0): T[] => (n < 0 ? list.slice(0, n) : list.slice(n))

/**
 * Places count from 1, or from the end when negative: -1 in three rows gives index 2. For 0 the
 * index is -1, where no array has an item, so it fails like places past either end.
 */
function pick(array: Rows, wanted: readonly Rows[]): Rows {
  return wanted.flat(2).map(value => {
    // Errors are made NaN, which is neither above nor below 0 and so ends at index -1 too.
    const n = Math.trunc(Number(typeof value === 'object' && value !== null ? Number.NaN : value))
    return array[n > 0 ? n - 1 : n < 0 ? array.length + n : -1] ?? fail()
  })
}

function expand(array: Rows, height = array.length, width = array[0].length, pad?: Rows): CellValue | Rows {
  // Sizes left out stay as they are, and smaller ones fail, since this can add cells but not cut
  // them.
  if (height < array.length || width < array[0].length) return fail()
  const filler = pad ? only(pad) : ERR.na
  return compact(makeRows(height, width, (r, c) => (r in array && c in array[r] ? array[r][c] : filler)))
}

function stack(...arrays: Rows[]): CellValue | Rows {
  // The widest array sets the width. Narrower ones are filled up with #N/A, while blanks inside an
  // array stay blank.
  const width = Math.max(...arrays.map(rows => rows[0].length))
  const rows = arrays.flat()
  return compact(makeRows(rows.length, width, (r, c) => (c in rows[r] ? rows[r][c] : ERR.na)))
}

function trim(array: Rows, rowMode = 3, colMode = 3): CellValue | Rows {
  const isBlank = (value: CellValue) => value === null || value === ''
  const cut = (rows: Rows, mode: number) => {
    const filled = rows.map(row => !row.every(isBlank))
    // Bit 1 of the mode trims the start and bit 2 the end. For the rows blank, x, blank, mode 3
    // keeps x, and mode 1 keeps x and the blank after it.
    const from = mode & 1 ? Math.max(0, filled.indexOf(true)) : 0
    const to = mode & 2 ? Math.max(from, filled.lastIndexOf(true)) : rows.length - 1
    // A block with nothing in it keeps its first row, so the result is never without cells. Mode 0
    // leaves it whole.
    return filled.includes(true) || !(mode & 3) ? rows.slice(from, to + 1) : rows.slice(0, 1)
  }
  return compact(flip(cut(flip(cut(array, rowMode & 3)), colMode & 3)))
}

// Functions applied to values

const givenRows = (call: Call, i: number) => gridOf(call.value(i))

function map(call: Call): Rows {
  const last = call.args.length - 1
  const fn = call.lambda(last)
  const arrays = call.args.slice(0, last).map((_, i) => givenRows(call, i))
  const [first] = arrays
  // Without this test a smaller array would pass blanks to the function unnoticed. `first` is
  // missing when the function is the one argument.
  if (!first || arrays.some(rows => rows.length !== first.length || rows[0].length !== first[0].length))
    return fail()
  return first.map((row, r) =>
    row.map((_, c) => call.invokeSingle(fn, ...arrays.map(rows => rows[r][c] ?? null))),
  )
}

function reduce(call: Call): Value {
  const fn = call.lambda(2)
  let total: Value = call.value(0)
  // The total goes through invoke, not invokeSingle, so it may be an array or a reference from one
  // step to the next.
  for (const row of givenRows(call, 1)) for (const value of row) total = call.invoke(fn, total, value)
  return total instanceof Ref ? call.engine.contents(total) : total
}

function scan(call: Call): Rows {
  const fn = call.lambda(2)
  // The start has to be a single value, unlike in reduce. The total runs on from the end of one
  // row into the next: adding up {1,2;3,4} from 0 gives 1,3;6,10.
  let total: CellValue = only(call.value(0))
  return givenRows(call, 1).map(row =>
    row.map(value => {
      total = call.invokeSingle(fn, total, value)
      return total
    }),
  )
}

function make(call: Call): Rows {
  const [height, width] = [0, 1].map(i => Math.trunc(call.number(i)))
  const fn = call.lambda(2)
  // Written as a negation so that NaN fails as well.
  if (!(height >= 1 && width >= 1)) return fail()
  return makeRows(height, width, (r, c) => call.invokeSingle(fn, r + 1, c + 1))
}

/** What the argument on headings can say: they are there or not, and are shown or not. */
const HEADINGS = [
  { given: false, shown: false },
  { given: true, shown: false },
  { given: false, shown: true },
  { given: true, shown: true },
]

/** Where nothing is said, a text above numbers is a heading. */
function headingsIn(call: Call, values: Rows): (typeof HEADINGS)[number] {
  if (call.has(3)) return HEADINGS[Math.trunc(call.number(3))] ?? fail()
  // The first value under the top one that is not blank, in the first column of the values; the
  // other columns have no say.
  const below = values.slice(1).find(([value]) => value !== null)
  return HEADINGS[typeof values[0][0] === 'string' && typeof below?.[0] === 'number' ? 1 : 0]
}

function groupBy(call: Call): Rows {
  const fn: Lambda = call.lambda(2)
  const allFields = givenRows(call, 0)
  const allValues = givenRows(call, 1)
  // Fields and values are matched by row number, here and in the grouping below.
  if (allFields.length !== allValues.length) return fail()
  const headings = headingsIn(call, allValues)
  // The heading row is cut from both, so that it neither forms a group nor reaches the function.
  const [fields, values] = [allFields, allValues].map(rows => rows.slice(headings.given ? 1 : 0))
  if (!values.length) return fail(ERR.calc)
  const groups = new Map<string, { label: CellValue[]; rows: Rows }>()
  fields.forEach((row, r) => {
    // Fields that give the same key fall into one group, and its label is taken from the first row
    // found.
    const key = row.map(value => textKey(toText(value))).join('\0')
    const group = groups.get(key)
    if (group) group.rows.push(values[r])
    else groups.set(key, { label: row, rows: [values[r]] })
  })
  // Runs the function once for each column of values, and hands it that column as rows of one
  // cell.
  const summary = (rows: Rows) =>
    values[0].map((_, c) =>
      call.invokeSingle(
        fn,
        rows.map(row => [row[c]]),
      ),
    )
  const result = [...groups.values()]
    .sort((a, b) => compare(a.label[0], b.label[0]) || 0)
    .map(({ label, rows }) => [...label, ...summary(rows)])
  const depth = call.has(4) ? toNumber(call.single(4)) : 1
  // The total is computed from all rows, not from the results of the groups, so functions such as
  // an average come out right.
  if (depth !== 0 && typeof depth === 'number')
    result.push(['Total', ...fields[0].slice(1).map(() => null), ...summary(values)])
  if (!headings.shown) return result
  const titles = headings.given
    ? [...allFields[0], ...allValues[0]]
    : [...fields[0].map((_, i) => `Row Field ${i + 1}`), ...values[0].map((_, i) => `Value ${i + 1}`)]
  return [titles, ...result]
}

/**
 * Looks at the argument as it is written: it must be a name whose entry in the scope is the
 * OMITTED mark. A computed value does not qualify.
 */
function isOmitted(call: Call): boolean {
  const [arg] = call.args
  return arg?.type === 'name' && call.place.scope?.find(arg.text) === OMITTED
}

const truth = (value: CellValue | undefined) =>
  value === true || (value !== undefined && toNumber(value) === 1)

export const ARRAYS: FunctionTable = {
  FILTER: { call: filter, options: MANY },
  SORT: ['r r? r? n~', sort, MANY],
  SORTBY: ['r ... r n~', sortBy, MANY],
  UNIQUE: ['r n~ n~', unique, MANY],
  SEQUENCE: [
    'i~ i~ n~ n~',
    (height = 1, width = 1, start = 1, step = 1) =>
      height < 1 || width < 1 ? null : makeRows(height, width, (r, c) => start + (r * width + c) * step),
    MANY,
  ],
  RANDARRAY: [
    'i~ i~ n~ n~ e~',
    (height = 1, width = 1, low = 0, high = 1, isWhole = false) => {
      if (height < 1 || width < 1 || low > high) return fail()
      // Math.random stays below 1, so whole numbers need the + 1 to reach `high`: for 1 to 6 the
      // floor gives 0 to 5, and `low` is added afterwards.
      const span = truth(isWhole)
        ? () => Math.floor(Math.random() * (high - low + 1))
        : () => Math.random() * (high - low)
      return makeRows(height, width, () => low + span())
    },
    { many: true, topic: 'always' },
  ],
  TOCOL: [
    'r i~ n~',
    (rows, ignore = 0, byCol = 0) => rowsLeft(inLine(rows, ignore, byCol).map(value => [value])),
    MANY,
  ],
  TOROW: ['r i~ n~', (rows, ignore = 0, byCol = 0) => rowsLeft([inLine(rows, ignore, byCol)]), MANY],
  WRAPROWS: ['r i r?', (rows, count, pad) => compact(wrap(rows, count, pad)), MANY],
  WRAPCOLS: ['r i r?', (rows, count, pad) => compact(flip(wrap(rows, count, pad))), MANY],
  TAKE: [
    'r i~ i~',
    (rows, height, width) => rowsLeft(takeFrom(rows, height).map((row: any) => takeFrom(row, width))),
    MANY,
  ],
  DROP: [
    'r i~ i~',
    (rows, height, width) => rowsLeft(dropFrom(rows, height).map((row: any) => dropFrom(row, width))),
    MANY,
  ],
  CHOOSEROWS: ['r ... r', (rows, ...wanted) => compact(pick(rows, wanted)), MANY],
  CHOOSECOLS: ['r ... r', (rows, ...wanted) => compact(flip(pick(flip(rows), wanted))), MANY],
  EXPAND: ['r i~ i~ r?', expand, MANY],
  VSTACK: ['... r', stack, MANY],
  HSTACK: [
    '... r',
    (...arrays: Rows[]) => {
      // The tallest array sets the height. Below the end of a shorter one stands #N/A, for as many
      // columns as its first row has.
      const height = Math.max(...arrays.map(rows => rows.length))
      return compact(
        Array.from({ length: height }, (_, r) =>
          arrays.flatMap(rows => rows[0].map((__, c) => (r in rows ? (rows[r][c] ?? null) : ERR.na))),
        ),
      )
    },
    MANY,
  ],
  TRIMRANGE: ['r i~ i~', trim, MANY],

  MAP: { call: map, options: MANY },
  REDUCE: { call: reduce, options: MANY },
  SCAN: { call: scan, options: MANY },
  BYROW: {
    call: call => {
      // The row goes in as a block of one row, and its answer must be a single value, so the
      // result is one column.
      const fn = call.lambda(1)
      return givenRows(call, 0).map(row => [call.invokeSingle(fn, [row])])
    },
    options: MANY,
  },
  BYCOL: {
    call: call => {
      const fn = call.lambda(1)
      // Flipping makes columns into rows; each is handed over as a block one cell wide, and the
      // answers form a single row.
      return [
        flip(givenRows(call, 0)).map(column =>
          call.invokeSingle(
            fn,
            column.map(value => [value]),
          ),
        ),
      ]
    },
    options: MANY,
  },
  MAKEARRAY: { call: make, options: MANY },
  GROUPBY: { call: groupBy, options: MANY },
  ISOMITTED: { call: isOmitted },
}
