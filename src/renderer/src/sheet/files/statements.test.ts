// Bank statements as banks write them: each adds up to the cent, however it comes in and wherever the computer stands.

import { afterEach, describe, expect, test, vi } from 'vitest'
import { Calc } from '../calc'
import { loadBookData } from '../model/bookData'
import { serialOf } from '../model/dates'
import { finish } from '../model/slices'
import { bookOf } from '../testing/books'
import { readCsv, writeCsv } from './delimitedText'

/**
 * Months count from one. The first two days and the last fit both orders of day and month; only
 * the 15th of January settles it, so a column has to be read as a whole.
 */
const DAYS = [
  [2026, 1, 8],
  [2026, 2, 5],
  [2026, 1, 15],
  [2026, 12, 1],
] as const
/**
 * Beside DAYS, by index. Whole cents keep the amounts exact until they are written. They cover no
 * thousands sign (954.98), two of them (1,234,567.89) and decimals that are only zeros (1,000.00).
 */
const CENTS = [-95498, 123456789, -1250, 100000] as const

const two = (number: number) => String(number).padStart(2, '0')

/** The amount with its thousands and decimals parted by the signs given. */
function amount(cents: number, thousands: string, decimal: string): string {
  // The sign is dropped here; `before`, `behind` or `brackets` puts it back in the manner of the
  // bank.
  const size = Math.abs(cents)
  // A sign goes wherever the digits that follow make whole groups of three: 1234567 becomes
  // 1.234.567. `\B` keeps one from the very front, as in 954.
  const whole = String(Math.floor(size / 100)).replace(/\B(?=(\d{3})+$)/g, thousands)
  // The rest needs its padding: 100000 cents leave 0, which has to be written as 00.
  return `${whole}${decimal}${two(size % 100)}`
}

/**
 * Amounts that are not negative pass unchanged through all three. The sign goes around whatever
 * the text already has, so a dollar amount becomes -$954.98.
 */
const before = (cents: number, text: string) => (cents < 0 ? `-${text}` : text)
const behind = (cents: number, text: string) => (cents < 0 ? `${text}-` : text)
const brackets = (cents: number, text: string) => (cents < 0 ? `(${text})` : text)
/**
 * Digits, points and commas are replaced in one pass, so no replacement is replaced again. Slashes
 * and minus signs stay as they are, which lets this serve for dates and amounts alike.
 */
const arabic = (text: string) =>
  text.replace(/[\d.,]/g, char => (char === '.' ? '٫' : char === ',' ? '٬' : '٠١٢٣٤٥٦٧٨٩'[Number(char)]))

type Day = readonly [number, number, number]
/** A line's separator, its date and its amount. */
type Bank = [name: string, separator: string, date: (day: Day) => string, amount: (cents: number) => string]

/**
 * -95498 cents come out as 954,98- for the first bank, -954,98 for the second and (954.98) for the
 * first American one. Where the separator is also a sign within the amounts, the test puts the
 * field in quotes. The Saudi fields carry invisible direction marks, and the French thousands are
 * parted by a narrow space that does not break.
 */
const BANKS: Bank[] = [
  ['German', ';', ([y, m, d]) => `${two(d)}.${two(m)}.${y}`, c => behind(c, amount(c, '.', ','))],
  [
    'German, short years',
    ';',
    ([y, m, d]) => `${two(d)}.${two(m)}.${y % 100}`,
    c => before(c, amount(c, '', ',')),
  ],
  ['German, between commas', ',', ([y, m, d]) => `${d}.${m}.${y}`, c => before(c, amount(c, '.', ','))],
  ['French', ';', ([y, m, d]) => `${two(d)}/${two(m)}/${y}`, c => before(c, amount(c, '\u202f', ','))],
  ['Swiss', ';', ([y, m, d]) => `${two(d)}.${two(m)}.${y}`, c => before(c, amount(c, '’', '.'))],
  ['American', ',', ([y, m, d]) => `${m}/${d}/${y}`, c => brackets(c, amount(c, ',', '.'))],
  [
    'American, dashes',
    ',',
    ([y, m, d]) => `${two(m)}-${two(d)}-${y}`,
    c => before(c, `$${amount(c, ',', '.')}`),
  ],
  [
    'Egyptian',
    ';',
    ([y, m, d]) => arabic(`${two(d)}/${two(m)}/${y}`),
    c => arabic(behind(c, amount(c, ',', '.'))),
  ],
  [
    'Saudi',
    ',',
    ([y, m, d]) => `\u200f${two(d)}\u200f/${two(m)}\u200f/${y}`,
    c => `\u200e${before(c, amount(c, ',', '.'))}`,
  ],
]

/**
 * A title, the region and the language. The two vary apart, since an Arabic interface may run on
 * an American computer.
 */
const PLACES = [
  ['an American computer', 'en-US', 'en'],
  ['an American computer, in Arabic', 'en-US', 'ar'],
  ['an Egyptian computer', 'ar-EG', 'ar'],
  ['a German computer', 'de-DE', 'en'],
]

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/** The modules as they are on a computer of that region, in that language. */
async function startOn(locale: string, language: string) {
  // A loaded module is kept, with whatever it worked out from the region while loading. So the
  // modules are forgotten first, and imported only after the region and language are in place.
  vi.resetModules()
  vi.stubGlobal('name', language)
  const { resolvedOptions } = Intl.DateTimeFormat.prototype
  vi.spyOn(Intl.DateTimeFormat.prototype, 'resolvedOptions').mockImplementation(function (
    this: Intl.DateTimeFormat,
  ) {
    // Only the locale is replaced; the calendar, the time zone and the rest stay those of the real
    // computer.
    return { ...resolvedOptions.call(this), locale }
  })
  // These hide the imports of the same names at the top of the file, which were loaded under the
  // computer's own region.
  const { bookOf, CALC, typedIn } = await import('../testing/books')
  const { pasteText, textToColumns } = await import('../model/textToCells')
  const { commitEntry, numberText, readTyped, typingIn } = await import('../model/text/entry')
  const { setValidation, storedRule, typedRule } = await import('../validation')
  const { typedOperand } = await import('../tools/conditional/ruleForm')
  const { loadBookData } = await import('../model/bookData')
  const { readCsv } = await import('./delimitedText')
  const { loadQuery } = await import('../queries')

  /** What a sheet holds after each way in. */
  const sheetAfter = (fill: (books: ReturnType<typeof bookOf>) => void, cells: string[][] = []) => {
    // A new workbook for each way in, so that formats left by one cannot help the next to read its
    // texts.
    const books = bookOf(cells)
    fill(books)
    return typedIn(books.book.sheets()[0])
  }
  return {
    /** What a text is under a number with that format, and in what is asked of its column. */
    readEverywhere: (text: string, fmt: string, type: 'decimal' | 'whole' = 'decimal') => {
      // The 2 in the second row carries the format, and the text goes into the cell below it.
      const { book, sheet } = bookOf([['Amount'], [{ v: 2, s: { fmt } }]])
      const range = { top: 1, left: 0, bottom: 9, right: 0 }
      // Worked out while the column holds only its title and the 2, so the text under test has no
      // part in how it is read.
      const manner = typingIn(sheet, range, { type })
      const rule = storedRule({ type, op: 'ge', a: text }, manner)
      setValidation(book, sheet, range, rule)
      commitEntry(book, sheet, 2, 0, text)
      // Opened again and stored unchanged, it is the same.
      const limit = storedRule(typedRule(rule, undefined, manner), manner).a!
      return {
        cell: sheet.cell(2, 0)?.v,
        limit: readTyped(limit)?.value,
        format: Number(typedOperand(text, manner)),
        filter: readTyped(numberText(text, manner.decimal))?.value,
      }
    },
    typed: (rows: string[][]) =>
      sheetAfter(({ book, sheet }) => {
        // Fields go in one at a time, row by row, so a date or an amount is read without those
        // below it.
        for (const [r, row] of rows.entries())
          for (const [c, field] of row.entries()) commitEntry(book, sheet, r, c, field)
      }),
    pasted: (rows: string[][]) =>
      sheetAfter(({ book, sheet }) =>
        pasteText(book, sheet, rows.map(row => row.join('\t')).join('\n'), { r: 0, c: 0 }),
      ),
    opened: (csv: string) =>
      sheetAfter(({ book }) => loadBookData(book, readCsv(new TextEncoder().encode(csv)))),
    split: (csv: string, separator: string) => {
      // Each line becomes one cell of the first column, with its quotes still in it, and is parted
      // only afterwards.
      const lines = csv.split('\r\n').map(line => [line])
      const range = { top: 0, left: 0, bottom: lines.length - 1, right: 0 }
      return sheetAfter(({ book, sheet }) => textToColumns(book, sheet, range, separator), lines)
    },
    loaded: async (csv: string) => {
      const { book, sheet } = bookOf()
      // Only the reading of a data file gives anything here: a query that took the way of a
      // workbook would fail.
      const host = {
        fetchText: async () => null,
        readDataFile: async () => new TextEncoder().encode(csv),
        readWorkbook: () => Promise.reject(new Error('no workbook')),
      }
      // `step` runs the change at once and hands back its result.
      const context = { book, calc: CALC, host, step: <T>(_size: number, change: () => T) => change() }
      const draft = { name: 'q', kind: 'csv' as const, source: { path: 'a.csv' }, header: true, steps: {} }
      await loadQuery(context, 'q', draft, () => ({ sheetId: sheet.id, r: 0, c: 0 }))
      return typedIn(sheet)
    },
  }
}

/**
 * `serialOf` counts months from zero, hence the m - 1. The amounts return to units: -95498 becomes
 * -954.98.
 */
const TRUE_LINES = DAYS.map(([y, m, d], i) => [serialOf(y, m - 1, d), CENTS[i] / 100])

// Four places with nine banks each. The expected values do not depend on the place: the statement
// itself has to tell how it is read.
describe.each(PLACES)('on %s', (_place, locale, language) => {
  test.each(BANKS)('%s statements are read whole', async (_bank, separator, dateOf, amountOf) => {
    const on = await startOn(locale, language)
    const rows = [['Date', 'Amount'], ...DAYS.map((day, i) => [dateOf(day), amountOf(CENTS[i])])]
    // With commas between fields, 1,234,567.89 needs quotes and 12.50 does not. Pasted and typed
    // rows go in without any.
    const quoted = (field: string) => (field.includes(separator) ? `"${field}"` : field)
    const csv = rows.map(row => row.map(quoted).join(separator)).join('\r\n')
    const whole = [rows[0], ...TRUE_LINES]
    // Compared as one object, so a failure shows which of the four ways went wrong.
    expect({
      pasted: on.pasted(rows),
      opened: on.opened(csv),
      split: on.split(csv, separator),
      loaded: await on.loaded(csv),
    }).toEqual({ pasted: whole, opened: whole, split: whole, loaded: whole })
    // Of a single date that fits both orders, the computer decides; its amount has one meaning.
    expect(on.typed(rows).map(row => row[1])).toEqual(whole.map(row => row[1]))
  })
})

// Three digits behind a single sign may be thousands or decimals. Between semicolons the region
// decides: 1.000 is a thousand on the German computer and one on the Egyptian. Between commas the
// point is decimal on the German computer too.
test.each([
  ['de-DE', ';', [1000, 2500]],
  ['ar-EG', ';', [1, 2.5]],
  ['de-DE', ',', [1, 2.5]],
])(
  'where nothing tells what 1.000 is: on a computer of %s, between "%s"',
  async (locale, separator, read) => {
    const on = await startOn(locale, 'en')
    const csv = `Item${separator}Pieces\r\nTea${separator}1.000\r\nOil${separator}2.500`
    const loaded = await on.loaded(csv)
    expect(
      [on.opened(csv), on.split(csv, separator), loaded].map(rows => rows.slice(1).map(row => row[1])),
    ).toEqual([read, read, read])
  },
)

// Only 13,266 depends on the region. In 1.045,900 the last of two different signs is the decimal
// one, and in 1,234,567 the repeated sign can only part thousands.
test.each([
  ['ar-TN', [13.266, 1.25, 1045.9, 1_234_567]],
  ['ar-EG', [13_266, 1.25, 1045.9, 1_234_567]],
])('a typed price with three decimals on a computer of %s', async (locale, read) => {
  const on = await startOn(locale, 'ar')
  const values = (rows: ReturnType<typeof on.typed>) => rows.map(([value]) => value)
  expect(values(on.typed([['13,266'], ['1.250'], ['1.045,900'], ['1,234,567']]))).toEqual(read)
  // Salaries from a program that shows thousands with a comma, as this one does.
  expect(values(on.pasted([['13,601'], ['12,500']]))).toEqual([13_601, 12_500])
})

test.each([
  ['ar-TN', [1.3, 1300, 1300, 1.3]],
  ['ar-EG', [1300, 1300, 1300, 1300]],
])(
  'on a computer of %s, 1,300 is the same number in a cell, its rules and its filter',
  async (locale, read) => {
    const on = await startOn(locale, 'ar')
    const columns = ['General', '#,##0', '#,##0.00', '#,##0.000'].map(fmt => on.readEverywhere('1,300', fmt))
    expect(columns).toEqual(read.map(value => ({ cell: value, limit: value, format: value, filter: value })))
    // A rule for whole numbers leaves no room for 1.3, even in the first region. The other two
    // readings are not compared here.
    expect(on.readEverywhere('1,300', 'General', 'whole')).toMatchObject({ cell: 1300, limit: 1300 })
  },
)

// Alone, -684,000 could be thousands; 1.519,685 further down shows that the comma is decimal. The
// last title holds dates of its own, which must not change how the amounts are read.
test.each([
  ['euros', 'Amount', ['-684,00', '849,90', '1.519,68'], '#,##0.00'],
  ['dinars', 'المبلغ', ['-684,000', '849,900', '1.519,685'], '#,##0.000'],
  ['a period', '01-JAN-2026 / 28-FEB-2026', ['-684,00', '849,90', '1.519,68'], '#,##0.00'],
])(
  'amounts of %s beside thousands have the same decimals, and are written back so',
  (_name, title, amounts, fmt) => {
    // The last line ends with a line break too, since the text written back is compared as a
    // whole.
    const csv = `Day;${title}\r\n${amounts.map((amount, i) => `0${i + 1}.02.2026;${amount}\r\n`).join('')}`
    const { book } = bookOf()
    loadBookData(book, readCsv(new TextEncoder().encode(csv)))
    const [opened] = book.sheets()
    expect([1, 2, 3].map(r => opened.cell(r, 1)?.s?.fmt)).toEqual([fmt, fmt, fmt])
    // `finish` runs the writer's steps to their end. The decoder drops a byte order mark at the
    // front, so the comparison does not tell whether one was written.
    expect(new TextDecoder().decode(finish(writeCsv(book, new Calc(book), opened.id)))).toBe(csv)
  },
)
