// Texts: cutting, joining, searching and writing them.

import type { CellValue } from '../../model/records'
import { latinNumber } from '../../model/text/entry'
import { isValidCode, writeValue } from '../../model/text/formats'
import { type FunctionTable, fail, sound } from '../define'
import { spend } from '../effort'
import { FormulaError, hasWildcard, type Rows, toNumber, toNumberOrSelf, toText } from '../values'
import { startsLike, wildcard } from '../wildcards'
import { near, roundTo } from './numbers'

/** The longest text that a cell holds. */
const LONGEST = 32_767

/**
 * Too long a text fails as a whole instead of being cut.
 */
const short = (text: string) => (text.length > LONGEST ? fail() : text)
const counted = (n: number) => (n < 0 ? fail() : n)

/** Characters 128 to 255 as old programs numbered them. */
const ANSI = new TextDecoder('windows-1252')
/**
 * The reverse of charOf, filled when codeOf first needs it and kept from then on.
 */
const codes = new Map<string, number>()

function charOf(code: number): string {
  return code < 1 || code > 255 ? fail() : ANSI.decode(new Uint8Array([code]))
}

function codeOf(text: string): number {
  if (!text) return fail()
  if (!codes.size) for (let code = 1; code < 256; code++) codes.set(charOf(code), code)
  return codes.get(text[0]) ?? 63 // "?", as for every character that they had not
}

function find(wanted: string, text: string, from: number): number {
  // Places count from 1, and one past the end is allowed, so an empty text is found there: at 4 in
  // "abc".
  const at = from < 1 || from > text.length + 1 ? -1 : text.indexOf(wanted, from - 1)
  return at < 0 ? fail() : at + 1
}

function search(wanted: string, text: string, from: number): number {
  if (!hasWildcard(wanted)) return find(wanted.toLowerCase(), text.toLowerCase(), from)
  if (from < 1) return fail()
  // What follows a "*" is found from the first place where its beginning fits, or from none.
  const [, head, rest] = /^((?:~.|[^*])*)(.*)$/s.exec(wanted)!
  // An escaped character such as "~*" stands for one, so "a~*b" has length 3. Without a bare "*"
  // the head always matches texts of exactly this length.
  const length = head.replace(/~([*?~])/g, '$1').length
  const begins = wildcard(head)
  const goesOn = startsLike(rest)
  for (let i = from - 1; i + length <= text.length; i++) {
    // Only the first fit of the head needs its rest tested: the rest starts with "*" or is empty,
    // so whatever would follow a later fit also follows this one. For "b*d" in "abcbd" the result
    // is 2.
    if (begins(text.slice(i, i + length))) return goesOn(text.slice(i + length)) ? i + 1 : fail()
  }
  return fail()
}

/** For each place at which the old text may stand. */
const PLACE_STEPS = 10

function substitute(text: string, old: string, next: string, instance?: number): string {
  if (instance !== undefined && instance < 1) return fail()
  if (!old) return text
  // The effort is charged before the search begins, so a long text is accounted for even if
  // nothing is found.
  spend(text.length * PLACE_STEPS)
  // The new text is given as a function because replaceAll would expand patterns such as "$&" in a
  // plain string.
  if (instance === undefined) return short(text.replaceAll(old, () => next))
  let at = -1
  for (let n = 0; n < instance; n++) {
    // The search goes on behind the last match, so matches do not overlap: the second "aa" in
    // "aaaa" starts at index 2. With fewer matches than asked for the text stays as it is.
    at = text.indexOf(old, at < 0 ? 0 : at + old.length)
    if (at < 0) return text
  }
  return text.slice(0, at) + next + text.slice(at + old.length)
}

/**
 * A letter becomes a capital after anything but a letter or a combining mark, so digits and
 * apostrophes start a new word: "it's 2nd" becomes "It'S 2Nd".
 */
const proper = (text: string) =>
  text
    .toLowerCase()
    .replace(
      /(^|[^\p{L}\p{M}])(\p{L})/gu,
      (_, before: string, letter: string) => before + letter.toUpperCase(),
    )

function writeAs(value: CellValue, code: string): string {
  if (value instanceof FormulaError) return fail(value)
  if (!code) return ''
  // Booleans are written as their text and not as 1 or 0, while an empty value counts as 0.
  const shown = typeof value === 'boolean' ? toText(value) : toNumberOrSelf(value ?? 0)
  const isPlain = typeof shown === 'string' || typeof shown === 'number'
  if (!isPlain || !isValidCode(code)) return fail()
  try {
    return writeValue(shown, code, true)
  } catch {
    return fail() // the renderer refuses the code
  }
}

function fixed(value: number, digits: number, isPlain: boolean): string {
  // Negative digits round to the left of the point and show no places: 1234 with -2 gives 1,200.
  const places = Math.max(0, Math.min(127, digits))
  const rounded = roundTo(value, digits)
  // toFixed takes at most 100 places; padEnd below adds the zeros for the rest.
  const [whole, part = ''] = rounded.toFixed(Math.min(100, places)).split('.')
  // A comma goes wherever a multiple of three digits follows. \B keeps one from standing before
  // the first digit, also after a minus sign.
  const grouped = isPlain ? whole : whole.replace(/\B(?=(\d{3})+$)/g, ',')
  return places ? `${grouped}.${part.padEnd(places, '0')}` : grouped
}

function dollars(value: number, digits: number): string {
  const text = `$${fixed(Math.abs(value), digits, false)}`
  // Parentheses need a digit other than 0, so -0.001 with 2 digits is $0.00, while -1234.5 is
  // ($1,234.50).
  return value < 0 && /[1-9]/.test(text) ? `(${text})` : text
}

function numberValue(text: string, point: string, group: string): number {
  const [decimal] = point
  const plain = latinNumber(text).replace(/\s/g, '')
  if (!plain) return 0
  const at = plain.indexOf(decimal)
  const whole = at < 0 ? plain : plain.slice(0, at)
  const rest = at < 0 ? '' : plain.slice(at + 1)
  // Group marks are allowed only before the decimal mark.
  if (group[0] && rest.includes(group[0])) return fail()
  // Each percent sign at the end divides by 100. With "," as point and "." as group, "1.234,5%%"
  // becomes 1234.5 with two signs, which gives 0.12345.
  const [, digits, percents] = /^(.*?)(%*)$/.exec(
    (group[0] ? whole.replaceAll(group[0], '') : whole) + (at < 0 ? '' : `.${rest}`),
  )!
  return /^[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?$/i.test(digits)
    ? near(Number(digits) / 100 ** percents.length)
    : fail()
}

function join(between: Rows, skipsEmpty: boolean, ...texts: Rows[]): string {
  const marks = between.flat().map(value => toText(sound(value)))
  let result = ''
  let count = 0
  for (const value of texts.flat(2)) {
    const text = toText(sound(value))
    if (skipsEmpty && !text) continue
    // The marks are used in turn: "," and ";" join a, b, c, d as "a,b;c,d". Skipped empty texts do
    // not raise `count`, so they use up no mark.
    if (count) result += marks[(count - 1) % marks.length] ?? ''
    result += text
    count++
  }
  return short(result)
}

const concat = (values: CellValue[]) => short(values.map(value => toText(sound(value))).join(''))

/**
 * Some short entries guard an edge: RIGHT treats 0 apart because slice(-0) would return the whole
 * text, REPT checks the length before it builds anything, and UNICHAR refuses surrogates, which
 * are no characters by themselves. LEN counts UTF-16 units, so most emoji count as 2 or more.
 */
export const TEXTS: FunctionTable = {
  CHAR: ['i', charOf],
  CODE: ['t', codeOf],
  UNICHAR: [
    'i',
    code =>
      code < 1 || code > 0x10ffff || (code >= 0xd800 && code < 0xe000) ? fail() : String.fromCodePoint(code),
  ],
  UNICODE: ['t', text => text.codePointAt(0) ?? fail()],
  LEN: ['t', text => text.length],
  LEFT: ['t i?', (text, n = 1) => text.slice(0, counted(n))],
  RIGHT: ['t i?', (text, n = 1) => (counted(n) ? text.slice(-n) : '')],
  MID: ['t i i', (text, from, n) => (from < 1 ? fail() : text.substr(from - 1, counted(n)))],
  FIND: ['t t i?', (wanted, text, from = 1) => find(wanted, text, from)],
  SEARCH: ['t t i?', (wanted, text, from = 1) => search(wanted, text, from)],
  REPLACE: [
    't i i t',
    (text, from, n, next) =>
      from < 1 ? fail() : short(text.slice(0, from - 1) + next + text.slice(from - 1 + counted(n))),
  ],
  SUBSTITUTE: ['t t t i?', substitute],
  REPT: ['t i', (text, n) => (counted(n) * text.length > LONGEST ? fail() : text.repeat(n))],
  UPPER: ['t', text => text.toUpperCase()],
  LOWER: ['t', text => text.toLowerCase()],
  PROPER: ['t', proper],
  TRIM: ['t', text => text.replace(/ +/g, ' ').replace(/^ | $/g, '')],
  CLEAN: ['t', text => text.replace(/[\0-\x1f]/g, '')],
  EXACT: ['t t', (a, b) => a === b],
  CONCAT: ['V', concat],
  CONCATENATE: ['... t', (...texts) => short(texts.join(''))],
  TEXTJOIN: ['r b ... r', join],
  TEXT: ['e t', writeAs],
  VALUE: ['v', value => (typeof value === 'boolean' ? fail() : sound(toNumber(value)))],
  NUMBERVALUE: ['t t~ t~', (text, point = '.', group = ',') => numberValue(text, point, group)],
  FIXED: ['n i~ b?', (value, digits = 2, isPlain = false) => fixed(value, digits, isPlain)],
  DOLLAR: ['n i?', (value, digits = 2) => dollars(value, digits)],
  T: ['v', value => (typeof value === 'string' ? value : '')],
}
