// Format codes: what the renderer reads otherwise than workbooks mean it, put into its terms.

import { isDateFormat, tokenize } from 'numfmt'
import { calendarDate } from '../dates'

/** Texts, single characters and brackets, in which letters mean nothing; or an exponent with a small e. */
const SMALL_EXPONENT = /"[^"]*"|[\\_*].|\[[^\]]*\]|(?<=[0#?.])(e)(?=[+-][0#?])/g
/** Texts and single characters, or a tag of a currency's sign and a language. */
const TAG = /"[^"]*"|[\\_*].|\[\$([^\]-]*)-[^\]]*\]/g

/** The renderer takes a small e for a year, and the separators from the language of a currency. */
export function rendererCode(code: string): string {
  if (!/[e$]/.test(code)) return code
  const capital = code.replace(SMALL_EXPONENT, (part, e) => (e ? 'E' : part))
  if (!capital.includes('[$') || isDateFormat(capital)) return capital
  return capital.replace(TAG, (part, sign?: string) => (sign === undefined ? part : sign && `[$${sign}]`))
}

/** Stand for the digits of a code's own texts while those of the number are written in other digits. */
const FIRST_STAND_IN = 0xe000
const STAND_INS = /[\ue000-\ue009]/g

export function hideOwnDigits(code: string): string {
  const standIn = (digit: string) => String.fromCharCode(FIRST_STAND_IN + Number(digit))
  return code.replace(/"[^"]*"|\\./g, part => part.replace(/\d/g, standIn))
}

export function showOwnDigits(text: string): string {
  return text.replace(STAND_INS, standIn => String(standIn.charCodeAt(0) - FIRST_STAND_IN))
}

/** Texts, single characters, and brackets but those of elapsed hours, minutes and seconds. */
const BESIDE_FIELDS = /"[^"]*"|[\\_*].|\[(?!(?:h+|m+|s+)\])[^\]]*\]/gi

/** Whether a format shows a day, a month or a year, and not a time alone. */
export function showsDate(code: string): boolean {
  const fields = code.replace(BESIDE_FIELDS, '')
  return isDateFormat(code) && (/[dy]/i.test(fields) || !/[hs]/i.test(fields))
}

export const showsTime = (code: string): boolean => isDateFormat(code) && !showsDate(code)

export const showsPercent = (code: string): boolean => code.replace(BESIDE_FIELDS, '').includes('%')

/** A currency or another unit, with the blanks around it. */
const UNIT = /\s*(?:"[^"]*"|\[\$[^\]]*\]|\p{Sc})\s*/gu

/**
 * The format that amounts share. Where only their decimals differ, it is the one with the most; where they are in two
 * currencies, it shows none.
 */
export function amountsFormat(formats: Iterable<string>): string | undefined {
  const codes = [...new Set(formats)]
  return codes.length < 2 ? sharedCode(codes) : sharedCode(codes) || sharedCode(codes.map(withoutUnit))
}

const withoutUnit = (code: string) => code.replace(UNIT, '')

function sharedCode(codes: readonly string[]): string | undefined {
  const [longest] = [...codes].sort((a, b) => b.length - a.length)
  const shapes = new Set(codes.map(code => code.replace(/\.0+/g, '')))
  return shapes.size === 1 && longest !== 'General' ? longest : undefined
}

/** A length of time by a code's own fields: 30 hours are 30:00, and not 6:00. */
export function elapsedCode(code: string): string {
  const fields = code.replace(BESIDE_FIELDS, '')
  if (!/h/i.test(fields)) return '[m]:ss'
  return /s/i.test(fields) ? '[h]:mm:ss' : '[h]:mm'
}

/** Whether two days never look the same, or at least not two of one year. */
export function tellsDays(code: string, inYear: boolean): boolean {
  const fields = code.replace(BESIDE_FIELDS, '').replace(/h.*$/i, '')
  return /(?<!d)d{1,2}(?!d)/i.test(fields) && /m/i.test(fields) && (inYear || /y/i.test(fields))
}

export const showsDay = (code: string): boolean => /d/i.test(code.replace(BESIDE_FIELDS, ''))

export function hasSmallExponent(code: string): boolean {
  return [...code.matchAll(SMALL_EXPONENT)].some(([, e]) => e)
}

/** By their numbers in a tag. */
const CALENDARS: Readonly<Record<number, string>> = { 6: 'islamic-tbla', 23: 'islamic-umalqura' }
const ARABIC = 1

/** "[$-1170401]" holds digits, calendar and language in hexadecimal; "[$-ar-SA,117]" the first two after its comma. */
function tagOf(code: string): { digits: number; calendar: string | undefined; language: string } {
  const packed = /\[\$[^\]-]*-([\da-f]{5,8})\]/i.exec(code)?.[1]
  const [, name, number] = /\[\$[^\]-]*-([a-z]+)[^\],]*,([\da-f]+)\]/i.exec(code) ?? []
  const bits = packed ? Number.parseInt(packed, 16) : Number.parseInt(number, 16) << 16
  const isArabic = packed ? (bits & 0x3ff) === ARABIC : name?.toLowerCase() === 'ar'
  return { digits: bits >>> 24, calendar: CALENDARS[(bits >> 16) & 0xff], language: isArabic ? 'ar' : 'en' }
}

/** The zeros of Arabic and Persian digits, by their numbers in a tag. */
const ZEROS: Readonly<Record<number, number>> = { 2: 0x660, 3: 0x6f0 }

/** Writes a text in the digits that the code's tag asks for; null for codes that show Latin ones. */
export function digitsOf(code: string): ((text: string) => string) | null {
  const zero = code.includes('[$') && ZEROS[tagOf(code).digits]
  return zero ? text => text.replace(/\d/g, digit => String.fromCharCode(zero + Number(digit))) : null
}

const LAST_DAY = 2_958_465

/**
 * For a code in the Hijri calendar: gives for each day the code with its day, month and year written out, which
 * leaves weekdays and times to the renderer. Null for other codes.
 */
export function hijriCodes(code: string): ((serial: number) => string) | null {
  if (!code.includes('[$')) return null
  const { calendar, language } = tagOf(code)
  if (!calendar) return null
  const options = { calendar, numberingSystem: 'latn', timeZone: 'UTC' }
  const numbers = new Intl.DateTimeFormat('en', {
    ...options,
    day: 'numeric',
    month: 'numeric',
    year: 'numeric',
  })
  const months = new Intl.DateTimeFormat(language, { ...options, month: 'long' })
  const tokens = tokenize(code)
  const fields = tokens.filter(({ type }) => type === 'DATETIME' || type === 'BREAK')
  // After hours and before seconds "m" means minutes.
  const minutes = new Set(
    fields.filter(
      ({ raw }, i) =>
        /^mm?$/i.test(raw) && (/^h/i.test(fields[i - 1]?.raw ?? '') || /^s/i.test(fields[i + 1]?.raw ?? '')),
    ),
  )
  return serial => {
    if (!(serial >= 0 && serial < LAST_DAY + 1)) return code
    const { year, month, day } = calendarDate(serial)
    const date = Date.UTC(year, month, day)
    const parts = Object.fromEntries(numbers.formatToParts(date).map(({ type, value }) => [type, value]))
    const written = tokens.map((token, i) => {
      // Without a date beside them the renderer would take these for the signs of a number.
      if (/^[/,.]$/.test(token.raw) && tokens[i + 1]?.type !== 'ZERO') return `"${token.raw}"`
      const isField = token.type === 'DATETIME' && !minutes.has(token)
      const text = isField && fieldText(token.raw.toLowerCase(), parts, () => months.format(date))
      return text ? `"${text}"` : token.raw
    })
    return written.join('')
  }
}

function fieldText(
  field: string,
  { day, month, year }: Record<string, string>,
  name: () => string,
): string | null {
  if (/^dd?$/.test(field)) return day.padStart(field.length, '0')
  if (/^mm?$/.test(field)) return month.padStart(field.length, '0')
  if (field.startsWith('m')) return field.length === 5 ? name()[0] : name()
  if (/^yy?$/.test(field)) return year.slice(-2)
  return /^[ye]/.test(field) ? year : null
}

/** A code in the order of its signs, also behind a currency in Arabic letters. */
export const readableCode = (code: string): string =>
  `\u2066${code.replace(/"[^"]*"/g, quoted => `\u2066${quoted}\u2069`)}\u2069`
