// Engineering: numerals in other bases, bits, units, complex numbers and Bessel functions.

import type { CellValue } from '../../model/records'
import { type FunctionTable, fail, sound } from '../define'
import { ERR, toText } from '../values'
import { near } from './numbers'
import { besselI, besselJ, besselK, besselY } from './special'
import { convertUnits } from './units'

// Numerals: ten digits at most, the highest saying that the number is negative

const DIGITS: Readonly<Record<string, number>> = { BIN: 2, OCT: 8, HEX: 16 }

function readNumeral(text: string, radix: number): number {
  const digits = text.trim().toLowerCase()
  // Blank text counts as zero, not as an error.
  if (!digits) return 0
  // Each digit is tested alone because parseInt stops silently at the first bad one: '12' in base
  // 2 would read as 1. This refuses signs and points too.
  const isValid = digits.length <= 10 && [...digits].every(digit => Number.parseInt(digit, radix) >= 0)
  if (!isValid) return fail(ERR.num)
  const value = Number.parseInt(digits, radix)
  const span = radix ** 10
  // The upper half of the ten-digit range stands for negative numbers. Binary 1111111111 is 1023,
  // and 1023 - 1024 gives -1.
  return value >= span / 2 ? value - span : value
}

function writeNumeral(value: number, radix: number, length?: number): string {
  const whole = Math.trunc(value)
  const span = radix ** 10
  // Binary therefore runs from -512 to 511.
  if (whole < -span / 2 || whole >= span / 2) return fail(ERR.num)
  // Adding the span lands in the upper half, which takes all ten digits, so the length has no
  // effect here. In binary -1 becomes 1023 and so 1111111111.
  if (whole < 0) return (span + whole).toString(radix).toUpperCase()
  const text = whole.toString(radix).toUpperCase()
  // A length too short for the digits fails, since cutting them off would change the number.
  if (length !== undefined && (length < text.length || length > 10)) return fail(ERR.num)
  return text.padStart(length ?? 0, '0')
}

function numerals(): FunctionTable {
  const table: Record<string, FunctionTable[string]> = {}
  for (const [from, radix] of Object.entries(DIGITS)) {
    table[`${from}2DEC`] = ['t', text => readNumeral(text, radix)]
    table[`DEC2${from}`] = ['n i~', (value, length) => writeNumeral(value, radix, length)]
    for (const [to, other] of Object.entries(DIGITS)) {
      if (from === to) continue
      // Goes through the plain number, so the sign survives the change of base: ten binary ones
      // are -1 and become FFFFFFFFFF.
      table[`${from}2${to}`] = [
        't i~',
        (text, length) => writeNumeral(readNumeral(text, radix), other, length),
      ]
    }
  }
  return table
}

const LARGEST_BITS = 2 ** 48

function bits(a: number, b: number, combine: (x: bigint, y: bigint) => bigint): number {
  const isValid = (x: number) => Number.isInteger(x) && x >= 0 && x < LARGEST_BITS
  // The check comes first because BigInt throws on fractions. BigInt is needed because the bit
  // operators on plain numbers work with 32 bits only.
  return isValid(a) && isValid(b) ? Number(combine(BigInt(a), BigInt(b))) : fail(ERR.num)
}

function shiftBits(value: number, by: number): number {
  if (!Number.isInteger(value) || value < 0 || value >= LARGEST_BITS || Math.abs(by) > 53)
    return fail(ERR.num)
  // Multiplying by a power of two shifts beyond 32 bits as well. A negative shift divides, and the
  // floor drops the bits that fall out: 13 by -2 is 3.25 and gives 3.
  const result = Math.floor(value * 2 ** Math.trunc(by))
  // A shift to the left can leave the 48 bits even when the value was inside them.
  return result < LARGEST_BITS ? result : fail(ERR.num)
}

// Complex numbers, as texts such as 3+4i

interface Complex {
  re: number
  im: number
  /**
   * Empty when the number was written without a letter, as real numbers are.
   */
  unit: string
}

const PART = String.raw`(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?`
/**
 * The lookahead keeps the real part from taking digits that belong to the letter. Without it 12i
 * could be split into 1 and 2i; with it the whole 12 goes to the imaginary part.
 */
const COMPLEX = new RegExp(`^([+-]?${PART}(?![\\d.]*[ij]))?(?:([+-]?)(${PART})?([ij]))?$`, 'i')

function readComplex(value: CellValue): Complex {
  if (typeof value === 'number') return { re: value, im: 0, unit: '' }
  if (typeof value === 'boolean') return fail()
  const text = toText(sound(value)).trim()
  // Empty text skips the pattern and fails like text that does not match.
  const [, re, sign, size, unit] = (text && COMPLEX.exec(text)) || fail(ERR.num)
  // A letter without digits means one: i reads as 1 and 3-i as -1.
  const im = unit ? Number(`${sign || '+'}${size ?? 1}`) : 0
  // Two parts need a sign between them.
  return re && unit && !sign ? fail(ERR.num) : { re: Number(re ?? 0), im, unit: unit ?? '' }
}

function writeComplex({ re, im, unit }: Complex): CellValue {
  if (!Number.isFinite(re) || !Number.isFinite(im)) return fail(ERR.num)
  // A part that is only the rounding of the other one is none.
  const least = Math.hypot(re, im) * 1e-15
  // The square root of -4 comes out with a real part near 1e-16 beside an imaginary 2. That is
  // under the limit of 2e-15, so it is dropped and the text is 2i.
  const [real, imaginary] = [re, im].map(part => (Math.abs(part) < least ? 0 : near(part)))
  const letter = unit || 'i'
  if (!imaginary) return toText(real)
  // A size of one is left unwritten, as in 3+i and 3-i.
  const size = imaginary === 1 ? '' : imaginary === -1 ? '-' : toText(imaginary)
  if (!real) return size + letter
  // Only the plus is added by hand; a negative size brings its own sign.
  return `${toText(real)}${imaginary > 0 ? '+' : ''}${size}${letter}`
}

/**
 * Arithmetic leaves the letter out. The wrappers ofOne and ofAll put it back before anything is
 * written.
 */
const complex = (re: number, im: number): Complex => ({ re, im, unit: '' })
const times = (a: Complex, b: Complex) => complex(a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re)
const over = (a: Complex, b: Complex) => {
  // The division multiplies by the mirrored divisor, which turns the lower part into this real
  // number. It is 0 for a zero divisor.
  const size = b.re ** 2 + b.im ** 2
  if (!size) return fail(ERR.num)
  return complex((a.re * b.re + a.im * b.im) / size, (a.im * b.re - a.re * b.im) / size)
}
const angle = ({ re, im }: Complex) => Math.atan2(im, re)
const length = ({ re, im }: Complex) => Math.hypot(re, im)
const log = (z: Complex) => (length(z) ? complex(Math.log(length(z)), angle(z)) : fail(ERR.num))
const polar = (size: number, turn: number) => complex(size * Math.cos(turn), size * Math.sin(turn))
const sin = ({ re, im }: Complex) => complex(Math.sin(re) * Math.cosh(im), Math.cos(re) * Math.sinh(im))
const cos = ({ re, im }: Complex) => complex(Math.cos(re) * Math.cosh(im), -Math.sin(re) * Math.sinh(im))
const sinh = ({ re, im }: Complex) => complex(Math.sinh(re) * Math.cos(im), Math.cosh(re) * Math.sin(im))
const cosh = ({ re, im }: Complex) => complex(Math.cosh(re) * Math.cos(im), Math.sinh(re) * Math.sin(im))
const ONE = complex(1, 0)

function power(z: Complex, exponent: number): Complex {
  // Zero has no direction to turn, so it is settled here: a positive exponent leaves 0, and any
  // other fails.
  if (!length(z)) return exponent > 0 ? complex(0, 0) : fail(ERR.num)
  // The size is raised and the angle multiplied. Squaring i keeps size 1 and doubles a quarter
  // turn to a half, which is -1.
  return polar(length(z) ** exponent, angle(z) * exponent)
}

/** Results keep the letter, i or j, that the number was written with. */
const ofOne = (f: (z: Complex) => Complex): FunctionTable[string] => [
  'e',
  value => {
    const z = readComplex(value)
    return writeComplex({ ...f(z), unit: z.unit })
  },
]

function ofAll(values: readonly CellValue[], combine: (a: Complex, b: Complex) => Complex): CellValue {
  // Empty values are passed over. IMSUB and IMDIV turn theirs into 0 beforehand, because dropping
  // one would leave the other as the result.
  const numbers = values.filter(value => value !== null).map(readComplex)
  const units = new Set(numbers.map(({ unit }) => unit).filter(Boolean))
  // Real numbers mix with either letter, but i and j do not mix. An empty list has to end here, as
  // reduce throws on it.
  if (!numbers.length || units.size > 1) return fail()
  return writeComplex({ ...numbers.reduce(combine), unit: [...units][0] ?? '' })
}

const logarithm = (radix: number) => (z: Complex) => {
  const { re, im } = log(z)
  return complex(re / Math.log(radix), im / Math.log(radix))
}

/** The functions go from order to order. */
const HIGHEST_ORDER = 1_000_000
/**
 * The limit bounds the work, which grows with the order.
 */
const order = (n: number) => (n >= 0 && n <= HIGHEST_ORDER ? n : fail(ERR.num))

/**
 * The numerals are generated and spread in; the rest are written out. Entries made by ofOne work
 * on one number and keep its letter, while IMPOWER restores it itself because it takes an exponent
 * too. BITRSHIFT is the left shift with its sign turned.
 */
export const ENGINEERING: FunctionTable = {
  ...numerals(),
  BITAND: ['n n', (a, b) => bits(a, b, (x, y) => x & y)],
  BITOR: ['n n', (a, b) => bits(a, b, (x, y) => x | y)],
  BITXOR: ['n n', (a, b) => bits(a, b, (x, y) => x ^ y)],
  BITLSHIFT: ['n n', shiftBits],
  BITRSHIFT: ['n n', (value, by) => shiftBits(value, -by)],
  DELTA: ['n n?', (a, b = 0) => Number(a === b)],
  GESTEP: ['n n?', (a, step = 0) => Number(a >= step)],
  CONVERT: ['n t t', convertUnits],

  COMPLEX: [
    'n n t~',
    (re, im, unit = 'i') => (unit === 'i' || unit === 'j' ? writeComplex({ re, im, unit }) : fail()),
  ],
  IMREAL: ['e', value => readComplex(value).re],
  IMAGINARY: ['e', value => readComplex(value).im],
  IMABS: ['e', value => length(readComplex(value))],
  IMARGUMENT: ['e', value => (length(readComplex(value)) ? angle(readComplex(value)) : fail(ERR.div0))],
  IMCONJUGATE: ofOne(z => complex(z.re, -z.im)),
  IMSUM: ['V', values => ofAll(values, (a, b) => complex(a.re + b.re, a.im + b.im))],
  IMPRODUCT: ['V', values => ofAll(values, times)],
  IMSUB: ['e e', (a, b) => ofAll([a ?? 0, b ?? 0], (x, y) => complex(x.re - y.re, x.im - y.im))],
  IMDIV: ['e e', (a, b) => ofAll([a ?? 0, b ?? 0], over)],
  IMPOWER: [
    'e n',
    (value, exponent) => {
      const z = readComplex(value)
      return writeComplex({ ...power(z, exponent), unit: z.unit })
    },
  ],
  IMSQRT: ofOne(z => (length(z) ? power(z, 0.5) : z)),
  IMEXP: ofOne(z => polar(Math.exp(z.re), z.im)),
  IMLN: ofOne(log),
  IMLOG10: ofOne(logarithm(10)),
  IMLOG2: ofOne(logarithm(2)),
  IMSIN: ofOne(sin),
  IMCOS: ofOne(cos),
  IMTAN: ofOne(z => over(sin(z), cos(z))),
  IMSEC: ofOne(z => over(ONE, cos(z))),
  IMCSC: ofOne(z => over(ONE, sin(z))),
  IMCOT: ofOne(z => over(cos(z), sin(z))),
  IMSINH: ofOne(sinh),
  IMCOSH: ofOne(cosh),
  IMSECH: ofOne(z => over(ONE, cosh(z))),
  IMCSCH: ofOne(z => over(ONE, sinh(z))),

  BESSELJ: ['n i', (x, n) => besselJ(x, order(n))],
  BESSELI: ['n i', (x, n) => besselI(x, order(n))],
  BESSELK: ['n i', (x, n) => (x > 0 ? besselK(x, order(n)) : fail(ERR.num))],
  BESSELY: ['n i', (x, n) => (x > 0 ? besselY(x, order(n)) : fail(ERR.num))],
}
