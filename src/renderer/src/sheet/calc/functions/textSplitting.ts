// Texts: cut at delimiters, searched by patterns, in other scripts' widths and numerals, and picked out of XML.

import type { CellValue } from '../../model/records'
import { type FunctionTable, fail, only, sound } from '../define'
import { compact, ERR, type Rows, toText } from '../values'
import { type Match, Pattern } from './regex'
import { selectXml } from './xpath'

/** Delimiters may come as a range. */
const delimiters = (rows: Rows | undefined) => (rows?.flat() ?? []).map(value => toText(sound(value)))

/**
 * A delimiter's place in the text, from its first character up to but not including `to`, so that
 * `slice` takes both ends as they are.
 */
interface Cut {
  from: number
  to: number
}

/** Every place where a delimiter stands, also where two overlap; at one place the one named first comes first. */
function cuts(text: string, marks: readonly string[], ignoresCase: boolean): Cut[] {
  const source = ignoresCase ? text.toLowerCase() : text
  const found: Cut[] = []
  for (const mark of marks) {
    const wanted = ignoresCase ? mark.toLowerCase() : mark
    // Going on one character after the last find lets overlapping finds count: "aa" stands in
    // "aaa" at 0 and at 1. No mark may be empty here, since an empty one would be found at the
    // text's end again and again; aroundDelimiter returns before that can happen.
    for (let at = source.indexOf(wanted); at >= 0; at = source.indexOf(wanted, at + 1)) {
      found.push({ from: at, to: at + wanted.length })
    }
  }
  // The sort is stable, so cuts at the same place keep the order in which the marks were given.
  return found.sort((a, b) => a.from - b.from)
}

const aroundDelimiter =
  (isBefore: boolean) =>
  (text: string, marks: Rows, instance = 1, mode = 0, matchesEnd = 0, otherwise?: Rows): CellValue | Rows => {
    // A delimiter of at least one character cannot occur more often than the text has characters,
    // so larger counts are refused at once.
    if (instance === 0 || Math.abs(instance) > text.length + 1) return fail()
    const list = delimiters(marks)
    const isFromStart = instance > 0
    // The text's own start or end stands in for an empty delimiter and, if asked for, for one that is missing.
    if (list.includes('')) return isBefore === isFromStart ? '' : text
    // A negative instance counts from the end. For "a-b-c" and "-" the cuts start at 1 and 3;
    // instance -1 takes the one at 3, which leaves "a-b" before it and "c" after it.
    const found = cuts(text, list, mode === 1).at(isFromStart ? instance - 1 : instance)
    if (found) return isBefore ? text.slice(0, found.from) : text.slice(found.to)
    if (matchesEnd === 1) return isBefore === isFromStart ? text : ''
    return otherwise ? compact(otherwise) : ERR.na
  }

/**
 * Unlike `cuts`, this goes through the text once and never looks inside a delimiter that it has
 * taken. At one place the mark listed first wins: "a--b" cut by "-" and "--" gives "a", "" and
 * "b", but with "--" listed first it gives "a" and "b".
 */
function splitOn(text: string, marks: readonly string[], ignoresCase: boolean): string[] {
  // Empty marks have to go: one would match at any place without moving `at` forward, and the loop
  // would not end.
  const wanted = marks.filter(Boolean).map(mark => (ignoresCase ? mark.toLowerCase() : mark))
  const source = ignoresCase ? text.toLowerCase() : text
  const pieces: string[] = []
  let from = 0
  for (let at = 0; at < text.length; ) {
    const mark = wanted.find(each => source.startsWith(each, at))
    if (!mark) {
      at++
      continue
    }
    pieces.push(text.slice(from, at))
    at += mark.length
    from = at
  }
  // What follows the last delimiter is a piece too, even when empty, so n delimiters make n + 1
  // pieces.
  return [...pieces, text.slice(from)]
}

/**
 * Cuts into lines first and then each line into cells, and fills short lines up to the longest.
 * "1,2;3" with "," for columns and ";" for rows gives 1 and 2 above 3 and the filler, which is
 * #N/A unless `pad` is given.
 */
function split(
  text: string,
  cols?: Rows,
  rows?: Rows,
  skipsEmpty = 0,
  mode = 0,
  pad?: Rows,
): CellValue | Rows {
  const cut = (source: string, by: Rows | undefined) => {
    const marks = delimiters(by)
    // Without a delimiter that has any characters the source stays one piece, and the next line
    // keeps it even when it is empty.
    const pieces = marks.some(Boolean) ? splitOn(source, marks, mode === 1) : [source]
    return skipsEmpty === 1 && marks.some(Boolean) ? pieces.filter(Boolean) : pieces
  }
  const lines = cut(text, rows).map(line => cut(line, cols))
  const width = Math.max(0, ...lines.map(line => line.length))
  const filler = pad ? only(pad) : ERR.na
  return compact(lines.map(line => Array.from({ length: width }, (_, c) => line[c] ?? filler)))
}

const valueText = (value: CellValue, isStrict: boolean) =>
  isStrict && typeof value === 'string' ? `"${value}"` : toText(value)

function arrayText(rows: Rows, format: number): string {
  if (format !== 1) return rows.flat().map(toText).join(', ')
  // Format 1 writes an array constant, with commas between columns, semicolons between rows and
  // quotes around texts: {1,"a";2,"b"}.
  return `{${rows.map(row => row.map(value => valueText(value, true)).join(',')).join(';')}}`
}

// Patterns

const patterns = new Map<string, Pattern>()

function patternOf(source: string, ignoresCase: boolean): Pattern {
  // The key begins with "true" or "false", so one source read both ways gets two entries that
  // cannot clash.
  const key = `${ignoresCase}${source}`
  const known = patterns.get(key)
  if (known) return known
  const made = new Pattern(source, ignoresCase) // one that cannot be read throws, and the result is #VALUE!
  // The whole cache is dropped instead of its oldest entry. As the check comes before the new
  // entry is added, it holds at most 201 patterns.
  if (patterns.size > 200) patterns.clear()
  patterns.set(key, made)
  return made
}

/**
 * Mode 1 gives the whole text of each match, side by side in one row. Mode 2 gives the groups of
 * the first match, with null for a group that took no part, and #N/A if the pattern has no groups.
 * Other modes give the first match.
 */
function extract(text: string, source: string, mode = 0, caseMode = 0): CellValue | Rows {
  const found = patternOf(source, caseMode === 1).matches(text)
  if (!found.length) return ERR.na
  if (mode === 1) return compact([found.map(({ groups }) => groups[0]!)])
  if (mode !== 2) return found[0].groups[0]!
  const [, ...groups] = found[0].groups
  return groups.length ? compact([groups.map(group => group ?? null)]) : ERR.na
}

function replace(text: string, source: string, next = '', occurrence = 0, caseMode = 0): string {
  const all = patternOf(source, caseMode === 1).matches(text)
  // Positive occurrences count from 1 at the start, negative ones from the end. One that does not
  // exist leaves `chosen` empty, and the text comes back unchanged.
  const one = occurrence > 0 ? all[occurrence - 1] : all.at(occurrence)
  const chosen = occurrence === 0 ? all : one ? [one] : []
  // The positions in a match are used as indexes into this array, so they must count code points
  // and not UTF-16 units.
  const chars = [...text]
  let result = ''
  let at = 0
  for (const match of chosen) {
    result += chars.slice(at, match.start).join('') + filled(next, match)
    at = match.end
  }
  return result + chars.slice(at).join('')
}

/** "$2" stands for the second group, "$$" for a dollar sign. */
function filled(next: string, { groups }: Match): string {
  return next.replace(/\$(?:\$|(\d{1,2})|\{(\d+)\})/g, (whole, plain, braced) => {
    if (whole === '$$') return '$'
    const index = Number(plain ?? braced)
    // A number without a group stays in the text as written, while a group that exists but took no
    // part becomes empty. "$0" gives the whole match.
    return index < groups.length ? (groups[index] ?? '') : whole
  })
}

// Widths and numerals

const shiftChars = (text: string, pattern: RegExp, by: number) =>
  text.replace(pattern, char => String.fromCharCode(char.charCodeAt(0) + by))
/**
 * The full-width forms lie 0xfee0 above their ASCII partners: U+FF21 less 0xfee0 is U+0041, "A".
 * The space does not follow that distance and is replaced separately.
 */
const narrow = (text: string) => shiftChars(text, /[\uff01-\uff5e]/g, -0xfee0).replaceAll('\u3000', ' ')
const wide = (text: string) => shiftChars(text, /[!-~]/g, 0xfee0).replaceAll(' ', '\u3000')

const THAI_DIGITS = ['ศูนย์', 'หนึ่ง', 'สอง', 'สาม', 'สี่', 'ห้า', 'หก', 'เจ็ด', 'แปด', 'เก้า']
const THAI_PLACES = ['', 'สิบ', 'ร้อย', 'พัน', 'หมื่น', 'แสน']
const MILLION = 1_000_000

function thaiWords(value: number): string {
  // The table of places ends below a million, so larger numbers are spoken as a count of millions
  // and a rest. A rest of zero adds nothing, because zero digits give no words.
  if (value >= MILLION) return `${thaiWords(Math.floor(value / MILLION))}ล้าน${thaiWords(value % MILLION)}`
  const digits = [...String(value)].map(Number)
  return digits
    .map((digit, i) => {
      const place = digits.length - 1 - i
      if (!digit) return ''
      // A one in the last place has its own word when other digits stand before it; the next line
      // does the same for one and two in the tens.
      if (place === 0 && digit === 1 && digits.length > 1) return 'เอ็ด'
      if (place === 1 && digit < 3) return digit === 1 ? 'สิบ' : 'ยี่สิบ'
      return THAI_DIGITS[digit] + THAI_PLACES[place]
    })
    .join('')
}

function bahtText(value: number): string {
  // Rounding to whole satangs before splitting lets the carry reach the baht: 1.999 becomes 200
  // satangs, which is 2 baht and no satang.
  const satangs = Math.round(Math.abs(value) * 100)
  if (!Number.isFinite(satangs)) return fail()
  const baht = Math.floor(satangs / 100)
  const satang = satangs % 100
  const words =
    (baht ? `${thaiWords(baht)}บาท` : '') + (satang ? `${thaiWords(satang)}สตางค์` : baht ? 'ถ้วน' : '')
  // An amount that rounds to zero gets no minus word: -0.001 reads as zero baht.
  return (value < 0 && satangs ? 'ลบ' : '') + (words || 'ศูนย์บาทถ้วน')
}

/** Everything but letters, digits and four marks, byte by byte. */
const encodeUrl = (text: string) =>
  encodeURIComponent(text).replace(/[!'()*]/g, char => `%${char.charCodeAt(0).toString(16).toUpperCase()}`)

/**
 * The defaults in these functions take hold only for arguments that arrive as undefined.
 */
export const MORE_TEXTS: FunctionTable = {
  TEXTBEFORE: ['t r i~ i~ i~ r?', aroundDelimiter(true)],
  TEXTAFTER: ['t r i~ i~ i~ r?', aroundDelimiter(false)],
  TEXTSPLIT: ['t r? r? i~ i~ r?', split, { many: true }],
  ARRAYTOTEXT: ['r i~', (rows, format = 0) => arrayText(rows, format)],
  VALUETOTEXT: ['e i~', (value, format = 0) => valueText(value, format === 1)],
  REGEXTEST: ['t t i~', (text, pattern, mode = 0) => patternOf(pattern, mode === 1).matches(text).length > 0],
  REGEXEXTRACT: ['t t i~ i~', extract, { many: true }],
  REGEXREPLACE: ['t t t? i~ i~', replace],
  ENCODEURL: ['t', encodeUrl],
  ASC: ['t', narrow],
  JIS: ['t', wide],
  DBCS: ['t', wide],
  PHONETIC: ['t', text => text],
  HYPERLINK: ['t v~', (link, name = link) => name],
  BAHTTEXT: ['n', bahtText],
  FILTERXML: ['t t', selectXml, { many: true }],
}
