// Mathematics: arithmetic, rounding, trigonometry, numerals, sums of products and matrices.

import type { CellValue } from '../../model/records'
import type { Call } from '../call'
import { type FunctionTable, fail, makeRows } from '../define'
import { needSteps } from '../effort'
import { ERR, isError, Ref, type Rows } from '../values'
import { evened, failOn, near, pairs, roundHalf, roundTo, sum } from './numbers'

/**
 * A divisor of 0 ends the call with ERR.div0, even for 0 / 0, so neither Infinity nor NaN gets
 * through. QUOTIENT, PERCENTOF and the reciprocals of `oneOver` rely on this.
 */
const quotient = (a: number, b: number) => (b === 0 ? fail(ERR.div0) : a / b)

/** The multiple of `step` that `how` picks among those around the number. */
function toMultiple(value: number, step: number, how: (x: number) => number): number {
  // The quotient goes through `near` before `how` sees it: in binary 0.3 / 0.1 is
  // 2.9999999999999996, which a bare floor would take down to 2. A step of 0 gives 0 without
  // dividing.
  return step === 0 ? 0 : near(how(near(value / step)) * step)
}

/** The old CEILING and FLOOR: a positive number cannot be rounded to multiples of a negative one. */
function signedMultiple(value: number, step: number, how: (x: number) => number): number {
  // Two negatives are allowed and give a positive quotient, so the ceiling leads away from zero:
  // -7 by -2 is 3.5, then 4, then -8. With a step of 2 it is -3.5, then -3, then -6.
  return value > 0 && step < 0 ? fail(ERR.num) : toMultiple(value, step, how)
}

/** Negative numbers go toward zero or away from it by `mode`. */
function mathMultiple(value: number, step: number, mode: number, up: boolean): number {
  const away = value < 0 && mode !== 0
  // The step loses its sign, so only `up` and `away` decide. For -5.5 by 2 with `up`, mode 0 takes
  // the ceiling of -2.75 and gives -4, while mode 1 takes the floor and gives -6.
  return toMultiple(value, Math.abs(step), up !== away ? Math.ceil : Math.floor)
}

function remainder(value: number, divisor: number): number {
  if (divisor === 0) fail(ERR.div0)
  // 100 holds 0.1 exactly a thousand times, though no binary fraction says so.
  const times = value / divisor
  // Without this, % would leave almost 0.1 for 100 and 0.1. Quotients of 2 ** 40 and more go
  // straight to %.
  if (Math.abs(times) < 2 ** 40 && Number.isInteger(near(times))) return 0
  const rest = value % divisor
  // % takes the sign of the value, but the result must have that of the divisor: -7 by 3 leaves -1
  // and becomes 2, 7 by -3 leaves 1 and becomes -2. A rest of 0 is kept out, or a negative divisor
  // would be added to it.
  return rest !== 0 && rest < 0 !== divisor < 0 ? rest + divisor : rest
}

function gcd(a: number, b: number): number {
  let [x, y] = [a, b]
  // Euclid's steps: 12 and 18 go through (18, 12) and (12, 6) to (6, 0). With 0 as the first
  // number the other comes back unchanged, which is why GCD can start its reduce from 0.
  while (y) [x, y] = [y, x % y]
  return x
}

/** Whole numbers that are not negative. */
function wholes(numbers: readonly number[]): number[] {
  // Cutting comes before the test for negatives, so -0.5 passes as zero while -1 fails.
  const list = numbers.map(Math.trunc)
  return list.some(number => number < 0) ? fail(ERR.num) : list
}

function factorial(n: number): number {
  if (n < 0) return fail(ERR.num)
  let product = 1
  // 171! is already beyond the largest double, so stopping there gives the same Infinity as any
  // larger n and keeps the loop short. For 0 and 1 the loop does not run and the product stays 1.
  for (let i = 2; i <= Math.min(n, 171); i++) product *= i
  return product
}

export function combinations(n: number, k: number): number {
  if (n < 0 || k < 0 || k > n) return fail(ERR.num)
  let result = 1
  // Choosing k is the same as leaving out n - k, so the smaller count is used: 48 of 50 takes two
  // rounds. What remains above 100,000 rounds is refused.
  const count = Math.min(k, n - k)
  if (count > 100_000) return fail(ERR.num)
  // Multiplying before dividing keeps each intermediate result a binomial coefficient itself, so
  // whole but for rounding. For 5 and 2 it goes 4 / 1 = 4, then 4 * 5 / 2 = 10.
  for (let i = 1; i <= count; i++) result = (result * (n - count + i)) / i
  // From 2 ** 53 on doubles have no fractions, so there is nothing left to round.
  return result < 2 ** 53 ? Math.round(result) : result
}

/**
 * The order matters: values fall, powers of ten stand at even places and the fives between them at
 * odd ones. `roman` finds neighbours by index and breaks if a symbol is moved.
 */
const SYMBOLS: readonly [string, number][] = [
  ['M', 1000],
  ['D', 500],
  ['C', 100],
  ['L', 50],
  ['X', 10],
  ['V', 5],
  ['I', 1],
]

/** Each form allows one more step between the symbol taken away and the one it is taken from. */
function roman(value: number, form: number): string {
  if (value < 0 || value > 3999 || form < 0 || form > 4) return fail()
  const digits = SYMBOLS.filter((_, i) => i % 2 === 0)
  let rest = value
  let text = ''
  for (let i = 0; i < digits.length; i++) {
    const [, unit] = digits[i]
    const digit = Math.floor(rest / unit)
    const at = i * 2
    // Digits 4 and 9 are written by subtraction, 4 from the symbol one place up and 9 from the one
    // two places up. The limit of 3999 keeps the thousands digit at 3 or less, so the index never
    // goes below 0 there.
    if (digit % 5 === 4) {
      const [high, highValue] = SYMBOLS[digit === 4 ? at - 1 : at - 2]
      let low = at
      // A shorter form reaches for a smaller symbol while the number allows it.
      for (let step = 0; step < form && low + 1 < SYMBOLS.length; step++) {
        // Going on would write more than what is left and make `rest` negative. For 499 in form 4
        // the smaller symbol moves from C through L, X and V to I, since 500 - 1 is still not
        // above 499, and the text is ID.
        if (highValue - SYMBOLS[low + 1][1] > rest) break
        low++
      }
      text += SYMBOLS[low][0] + high
      // Takes off what the pair stands for. In form 0, 499 writes CD and leaves 99, which the next
      // rounds turn into XC and IX.
      rest = rest - highValue + SYMBOLS[low][1]
    } else {
      if (digit > 4) text += SYMBOLS[at - 1][0]
      text += SYMBOLS[at][0].repeat(digit % 5)
      rest %= unit
    }
  }
  return text
}

function arabic(text: string): number {
  // The letters may be missing, so an empty text counts as 0; any other character ends the call.
  const [, sign, letters] = /^\s*(-?)([MDCLXVI]*)\s*$/i.exec(text) ?? fail()
  let total = 0
  let last = 0
  for (const letter of [...letters.toUpperCase()].reverse()) {
    const value = SYMBOLS.find(([symbol]) => symbol === letter)![1]
    // Reading from the right, a letter smaller than the largest one seen so far is subtracted: IX
    // is 10 - 1, and the short form ID is 500 - 1.
    total += value < last ? -value : value
    last = Math.max(last, value)
  }
  return sign ? -total : total
}

function base(value: number, radix: number, length: number): string {
  // Below 2 ** 53 every whole number is exact, and toString throws for a radix outside 2 to 36.
  if (value < 0 || value >= 2 ** 53 || radix < 2 || radix > 36 || length < 0 || length > 255)
    return fail(ERR.num)
  return value.toString(radix).toUpperCase().padStart(length, '0')
}

function decimal(text: string, radix: number): number {
  if (radix < 2 || radix > 36) return fail(ERR.num)
  // Hexadecimal may carry a leading x or 0x or a trailing h, binary a trailing b. For other
  // radixes the pattern matches only an empty text, so nothing is removed.
  const digits = text.trim().replace(radix === 16 ? /^0?x|h$/i : radix === 2 ? /b$/i : /^$/, '')
  let value = 0
  for (const digit of digits.toLowerCase()) {
    const n = Number.parseInt(digit, 36)
    // Base 36 reads every digit and letter, so a digit too large for the radix has to be caught
    // here: in radix 8 a 9 fails.
    if (Number.isNaN(n) || n >= radix) return fail(ERR.num)
    value = value * radix + n
  }
  return value
}

function sumProduct(...given: Rows[]): number {
  const ranges = evened(given)
  const [first] = ranges
  const products: number[] = []
  const width = first[0]?.length ?? 0
  // Sizes are compared after `evened`, so open ranges that differ only in used height are not
  // refused.
  if (ranges.some(rows => rows.length !== first.length || (rows[0]?.length ?? 0) !== width)) fail()
  for (let r = 0; r < first.length; r++) {
    for (let c = 0; c < width; c++) {
      let product = 1
      for (const rows of ranges) {
        const value = rows[r][c]
        // An error ends the function even when the product is already 0. Texts, booleans and
        // blanks count as 0.
        failOn(value)
        product *= typeof value === 'number' ? value : 0
      }
      products.push(product)
    }
  }
  return sum(products)
}

/** Columns longer than this may be part of a running total. */
const LONG = 60

function total(call: Call): number {
  const numbers: number[] = []
  call.args.forEach((arg, i) => {
    const value = arg?.type === 'range' ? call.evaluated(i) : null
    const isColumn = value instanceof Ref && !value.more.length && value.range.left === value.range.right
    // A long single column adds its cached sum as one number; other arguments add their numbers to
    // the same list. The difference must pass 60, so a column of 62 rows is the first to qualify.
    if (isColumn && value.range.bottom - value.range.top > LONG)
      numbers.push(call.engine.cache.columnSum(value))
    else call.numbers(i, numbers)
  })
  return sum(numbers)
}

const overPairs = (f: (x: number, y: number) => number) => (a: Rows, b: Rows) => {
  // `pairs` drops a position unless both sides are numbers, so x and y stay equally long and one
  // index serves both.
  const { x, y } = pairs(a, b)
  return sum(x.map((value, i) => f(value, y[i])))
}

// Matrices

function matrix(rows: Rows): number[][] {
  // Unlike in `sumProduct`, a blank or text fails here. The rows are new arrays, which lets
  // `determinant` and `pivot` change them in place without touching the given values.
  return rows.map(row =>
    row.map(value => (typeof value === 'number' ? value : fail(isError(value) ? value : ERR.value))),
  )
}

function square(rows: Rows): number[][] {
  // The cost of elimination grows with the cube of the size, so it is claimed before any row is
  // copied.
  needSteps(rows.length ** 3)
  return rows.length && rows.every(row => row.length === rows.length) ? matrix(rows) : fail()
}

function multiply(a: Rows, b: Rows): Rows {
  const left = matrix(a)
  const right = matrix(b)
  if (left[0].length !== right.length) fail()
  needSteps(left.length * right.length * right[0].length)
  const columns = right[0].map((_, c) => right.map(row => row[c]))
  // One buffer serves all cells: each callback overwrites it fully and sums it before the next one
  // starts.
  const products = new Array<number>(right.length).fill(0)
  return makeRows(left.length, columns.length, (r, c) => {
    const [row, column] = [left[r], columns[c]]
    for (let i = 0; i < products.length; i++) products[i] = row[i] * column[i]
    return sum(products)
  })
}

/** Below this a pivot counts as zero. */
const NOTHING = 1e-14

/** Brings the largest number of the column, from row i down, to row i; false when there is none. */
function pivot(rows: number[][], i: number): { sign: number } | null {
  // Dividing by the largest number available keeps rounding errors small. The sign tells
  // `determinant` whether rows were swapped, since each swap turns its sign around.
  let best = i
  for (let r = i + 1; r < rows.length; r++) if (Math.abs(rows[r][i]) > Math.abs(rows[best][i])) best = r
  if (Math.abs(rows[best][i]) < NOTHING) return null
  ;[rows[i], rows[best]] = [rows[best], rows[i]]
  return { sign: best === i ? 1 : -1 }
}

function determinant(values: Rows): number {
  const rows = square(values)
  let result = 1
  for (let i = 0; i < rows.length; i++) {
    const found = pivot(rows, i)
    if (!found) return 0
    // Once all below the diagonal is cleared, the determinant is the product of the diagonal. For
    // rows (0, 2) and (3, 4) the swap gives -1 * 3, then times 2 is -6.
    result *= found.sign * rows[i][i]
    for (let r = i + 1; r < rows.length; r++) {
      const factor = rows[r][i] / rows[i][i]
      for (let c = i; c < rows.length; c++) rows[r][c] -= factor * rows[i][c]
    }
  }
  return near(result)
}

function inverse(values: Rows): Rows {
  const size = values.length
  // The identity is set to the right of the matrix; the steps that turn the left half into the
  // identity turn the right half into the inverse.
  const rows = square(values).map((row, r) => [...row, ...row.map((_, c) => (c === r ? 1 : 0))])
  for (let i = 0; i < size; i++) {
    if (!pivot(rows, i)) fail(ERR.num)
    const own = rows[i]
    // Read before the loop, because own[i] itself becomes 1 on the way; `factor` below is kept for
    // the same reason. `own` must be taken after `pivot`, which may swap rows.
    const lead = own[i]
    for (let c = 0; c < own.length; c++) own[c] /= lead
    for (const row of rows) {
      const factor = row[i]
      if (row !== own && factor) for (let c = 0; c < own.length; c++) row[c] -= factor * own[c]
    }
  }
  return rows.map(row => row.slice(size).map(near))
}

const oneOver = (f: (x: number) => number) => (x: number) => quotient(1, f(x))

/**
 * Each name leads to a string describing its arguments and the function that gets them; arguments
 * marked with ? have a default there. SUM takes the whole call instead, because `total` needs the
 * references and the cache.
 */
export const MATH: FunctionTable = {
  ABS: ['n', Math.abs],
  SIGN: ['n', Math.sign],
  INT: ['n', x => Math.floor(near(x))],
  TRUNC: ['n n?', (x, digits = 0) => roundTo(x, digits, Math.floor)],
  ROUND: ['n n?', (x, digits = 0) => roundTo(x, digits)],
  ROUNDDOWN: ['n n?', (x, digits = 0) => roundTo(x, digits, Math.floor)],
  ROUNDUP: ['n n?', (x, digits = 0) => roundTo(x, digits, Math.ceil)],
  EVEN: ['n', x => Math.sign(x) * Math.ceil(near(Math.abs(x) / 2)) * 2],
  ODD: ['n', x => (x < 0 ? -1 : 1) * (Math.ceil(near((Math.max(1, Math.abs(x)) - 1) / 2)) * 2 + 1)],
  MROUND: ['n n', (x, step) => (x * step < 0 ? fail(ERR.num) : toMultiple(x, step, roundHalf))],
  CEILING: ['n n?', (x, step = Math.sign(x)) => signedMultiple(x, step, Math.ceil)],
  FLOOR: [
    'n n?',
    (x, step = Math.sign(x)) => (step === 0 && x ? fail(ERR.div0) : signedMultiple(x, step, Math.floor)),
  ],
  'CEILING.MATH': ['n n~ n?', (x, step = 1, mode = 0) => mathMultiple(x, step, mode, true)],
  'FLOOR.MATH': ['n n~ n?', (x, step = 1, mode = 0) => mathMultiple(x, step, mode, false)],
  'CEILING.PRECISE': ['n n~', (x, step = 1) => toMultiple(x, Math.abs(step), Math.ceil)],
  'ISO.CEILING': ['n n~', (x, step = 1) => toMultiple(x, Math.abs(step), Math.ceil)],
  'FLOOR.PRECISE': ['n n~', (x, step = 1) => toMultiple(x, Math.abs(step), Math.floor)],

  MOD: ['n n', remainder],
  QUOTIENT: ['n n', (a, b) => Math.trunc(near(quotient(a, b)))],
  POWER: ['n n', (x, power) => (x === 0 && power <= 0 ? fail(power ? ERR.div0 : ERR.num) : x ** power)],
  SQRT: ['n', Math.sqrt],
  SQRTPI: ['n', x => Math.sqrt(x * Math.PI)],
  EXP: ['n', Math.exp],
  LN: ['n', x => (x > 0 ? Math.log(x) : fail(ERR.num))],
  LOG10: ['n', x => (x > 0 ? Math.log10(x) : fail(ERR.num))],
  LOG: [
    'n n?',
    (x, radix = 10) => {
      if (x <= 0 || radix <= 0) return fail(ERR.num)
      if (radix === 1) return fail(ERR.div0)
      // 10 and 2 have functions of their own because a quotient of logarithms can just miss: for
      // 1000 and 10 it gives 2.9999999999999996.
      return radix === 10 ? Math.log10(x) : radix === 2 ? Math.log2(x) : Math.log(x) / Math.log(radix)
    },
  ],
  PI: ['', () => Math.PI],

  SIN: ['n', Math.sin],
  COS: ['n', Math.cos],
  TAN: ['n', Math.tan],
  SEC: ['n', oneOver(Math.cos)],
  CSC: ['n', oneOver(Math.sin)],
  COT: ['n', oneOver(Math.tan)],
  ASIN: ['n', Math.asin],
  ACOS: ['n', Math.acos],
  ATAN: ['n', Math.atan],
  ACOT: ['n', x => Math.PI / 2 - Math.atan(x)],
  ATAN2: ['n n', (x, y) => (x === 0 && y === 0 ? fail(ERR.div0) : Math.atan2(y, x))],
  SINH: ['n', Math.sinh],
  COSH: ['n', Math.cosh],
  TANH: ['n', Math.tanh],
  SECH: ['n', oneOver(Math.cosh)],
  CSCH: ['n', oneOver(Math.sinh)],
  COTH: ['n', oneOver(Math.tanh)],
  ASINH: ['n', Math.asinh],
  ACOSH: ['n', Math.acosh],
  ATANH: ['n', Math.atanh],
  ACOTH: ['n', x => (Math.abs(x) > 1 ? Math.atanh(1 / x) : fail(ERR.num))],
  DEGREES: ['n', x => (x * 180) / Math.PI],
  RADIANS: ['n', x => (x * Math.PI) / 180],

  FACT: ['i', factorial],
  FACTDOUBLE: [
    'i',
    n => {
      if (n < -1) return fail(ERR.num)
      let product = 1
      // 301 is enough to reach Infinity, so larger n need no more rounds. 7 gives 7 * 5 * 3 = 105,
      // while -1, 0 and 1 skip the loop and give 1.
      for (let i = Math.min(n, 301); i > 1; i -= 2) product *= i
      return product
    },
  ],
  COMBIN: ['i i', combinations],
  COMBINA: ['i i', (n, k) => (n === 0 && k === 0 ? 1 : n < k ? fail(ERR.num) : combinations(n + k - 1, k))],
  PERMUT: [
    'i i',
    (n, k) => {
      if (n < 0 || k < 0 || k > n) return fail(ERR.num)
      let product = 1
      // Since k is at most n, no factor falls below 1, and once the product is infinite further
      // rounds cannot change it.
      for (let i = 0; i < k && product < Number.POSITIVE_INFINITY; i++) product *= n - i
      return product
    },
  ],
  PERMUTATIONA: ['i i', (n, k) => (n < 0 || k < 0 ? fail(ERR.num) : n ** k)],
  MULTINOMIAL: [
    'L',
    numbers => {
      let total = 0
      let result = 1
      for (const n of wholes(numbers)) {
        total += n
        // A product of binomials avoids large factorials: 2, 3, 4 give 1 * 10 * 126 = 1260. The
        // total must grow first, so that n is never above it.
        result *= combinations(total, n)
      }
      return result
    },
  ],
  GCD: ['L', numbers => wholes(numbers).reduce(gcd, 0)],
  LCM: ['L', numbers => wholes(numbers).reduce((a, b) => (a === 0 || b === 0 ? 0 : (a / gcd(a, b)) * b), 1)],
  ROMAN: [
    'i e?',
    (value, form = 0) => roman(value, form === true ? 0 : form === false ? 4 : Math.trunc(Number(form))),
  ],
  ARABIC: ['t', arabic],
  BASE: ['i i i?', (value, radix, length = 0) => base(value, radix, length)],
  DECIMAL: ['t i', decimal],

  SUM: { call: total },
  SUMSQ: ['L', numbers => sum(numbers.map((x: number) => x * x))],
  PRODUCT: ['L', numbers => (numbers.length ? numbers.reduce((a: number, b: number) => a * b, 1) : 0)],
  SUMPRODUCT: ['... r', sumProduct],
  SUMX2MY2: ['r r', overPairs((x, y) => x * x - y * y)],
  SUMX2PY2: ['r r', overPairs((x, y) => x * x + y * y)],
  SUMXMY2: ['r r', overPairs((x, y) => (x - y) ** 2)],
  SERIESSUM: [
    'n n n l',
    (x, from, step, factors) => sum(factors.map((a: number, i: number) => a * x ** (from + i * step))),
  ],

  MMULT: ['r r', multiply, { many: true }],
  MDETERM: ['r', determinant],
  MINVERSE: ['r', inverse, { many: true }],
  MUNIT: [
    'i',
    size => (size < 1 ? fail() : makeRows(size, size, (r, c) => (r === c ? 1 : 0))),
    { many: true },
  ],

  RAND: ['', Math.random, { topic: 'always' }],
  RANDBETWEEN: [
    'n n',
    (from, to) => {
      const low = Math.ceil(from)
      const high = Math.floor(to)
      // Math.random stays below 1, so the added 1 makes `high` reachable but never passed. From
      // 1.5 to 3.2 the results are 2 and 3; between 1.2 and 1.8 there is no whole number and the
      // call fails.
      return low > high ? fail(ERR.num) : low + Math.floor(Math.random() * (high - low + 1))
    },
    { topic: 'always' },
  ],
  PERCENTOF: [
    'r r',
    (part, all) => {
      const numbers = (rows: Rows) =>
        sum(rows.flat().filter((x: CellValue): x is number => typeof x === 'number'))
      // A whole without numbers sums to 0 and ends in ERR.div0.
      return quotient(numbers(part), numbers(all))
    },
  ],
}
