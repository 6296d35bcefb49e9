// Number formats as categories with settings: read from a code, and built into one.

import {
  accounting,
  OWN_CURRENCY,
  ownDates,
  placesOfMoney,
  signBefore,
  withoutLanguage,
} from '../../model/text/formats'

/**
 * Order counts here and in the times, fractions and special codes: `settingsOf` falls back on the
 * first entry when a cell's code is not in the list.
 */
export const DATE_CODES = [
  'd/m/yyyy',
  'dd/mm/yyyy',
  'dd/mm/yy',
  'yyyy-mm-dd',
  'd-mmm',
  'd-mmm-yy',
  'd mmm yyyy',
  'd mmmm yyyy',
  'dddd, d mmmm yyyy',
  'mmm-yy',
  'mmmm yyyy',
  'm/d/yyyy',
].map(ownDates)

/**
 * The last entry makes this exact mix of date and time a time. Another mix, such as 'm/d/yyyy
 * h:mm', is in neither list and is read as custom.
 */
export const TIME_CODES = [
  'h:mm',
  'h:mm:ss',
  'h:mm AM/PM',
  'h:mm:ss AM/PM',
  'mm:ss',
  '[h]:mm:ss',
  'd/m/yyyy h:mm',
].map(ownDates)

export const FRACTIONS = [
  { value: '# ?/?', label: 'حتى رقم واحد (1/4)' },
  { value: '# ??/??', label: 'حتى رقمين (21/25)' },
  { value: '# ?/2', label: 'أنصاف (1/2)' },
  { value: '# ?/4', label: 'أرباع (2/4)' },
  { value: '# ?/8', label: 'أثمان (4/8)' },
  { value: '# ?/16', label: 'أجزاء من 16 (8/16)' },
  { value: '# ?/10', label: 'أعشار (3/10)' },
  { value: '# ?/100', label: 'أجزاء من مئة (30/100)' },
]

export const SPECIAL = [
  { value: '00000', label: 'رمز بريدي' },
  { value: '00000-0000', label: 'رمز بريدي + 4' },
  { value: '000-000-0000', label: 'رقم هاتف' },
  { value: '000-00-0000', label: 'رقم تعريف' },
]

/**
 * The set keeps a single entry where OWN_CURRENCY is also one of the symbols written out here.
 */
export const SYMBOLS = [
  ...new Set(['', OWN_CURRENCY, '$', '€', '£', '¥', 'د.أ', 'ر.س', 'د.إ', 'د.ك', 'ج.م', '₪'].map(signBefore)),
]

export const CUSTOM_CODES = [
  'General',
  '0',
  '0.00',
  '#,##0',
  '#,##0.00',
  '#,##0;-#,##0',
  '#,##0;[Red]-#,##0',
  '#,##0.00;[Red]-#,##0.00',
  '0%',
  '0.00%',
  '0.00E+00',
  '# ?/?',
  'd/m/yyyy',
  'd-mmm-yy',
  'h:mm AM/PM',
  'h:mm:ss',
  '[h]:mm:ss',
  '@',
  '0.0"kg"',
]

/**
 * Each takes the code for positive numbers and returns the whole code. Without a second section a
 * negative number gets its minus by itself; with one, it shows just what that section writes. So
 * `red` takes the minus as an argument: '0.00' and '-' give '0.00;[Red]-0.00'.
 */
export const NEGATIVES = {
  minus: (base: string) => base,
  red: (base: string, minus: string) => `${base};[Red]${minus}${base}`,
  parens: (base: string) => `${base};(${base})`,
  redparens: (base: string) => `${base};[Red](${base})`,
}
export type Negative = keyof typeof NEGATIVES

/** One record for all categories, so that switching between them keeps every choice. */
export interface NumberSettings {
  cat: Category
  decimals: number
  thousands: boolean
  negative: Negative
  symbol: string
  dateCode: string
  timeCode: string
  fraction: string
  special: string
  custom: string
  /** As the cells have it: unless another one is typed, its names keep their language. */
  stored: string
}

export type Category =
  'عام' | 'رقم' | 'عملة' | 'محاسبة' | 'تاريخ' | 'وقت' | 'نسبة مئوية' | 'كسر' | 'علمي' | 'نص' | 'خاص' | 'مخصص'

/**
 * Besides the settings listed in its row, a `build` reads nothing but `stored`. One that starts to
 * read another setting should list it too, or the user cannot see what shapes the code.
 */
interface CategoryRow {
  about: string
  /** The settings that it shows. */
  settings: readonly Exclude<keyof NumberSettings, 'cat' | 'stored'>[]
  /**
   * Undefined stands for no format: the cell's `fmt` is then removed.
   */
  build: (settings: NumberSettings) => string | undefined
}

/**
 * 2 gives '.00'. 0 gives an empty string, so that no bare point is left at the end of the code.
 */
const places = ({ decimals }: NumberSettings) => (decimals >= 1 ? `.${'0'.repeat(decimals)}` : '')

/** Red numbers keep the minus that the cells' own code gives them: black on white, a debt would read as a credit. */
const withNegatives = ({ negative, stored }: NumberSettings, base: string) =>
  NEGATIVES[negative](base, /^[^;]*;\[Red\]-/.test(stored) ? '-' : '')

/**
 * The quotes make the symbol literal text, and the currency reader and `settingsOf` look for them.
 * With no symbol, currency builds a plain '#,##0.00', which is read back as a number.
 */
const sign = ({ symbol }: NumberSettings) => (symbol ? `"${symbol}"` : '')

export const CATEGORIES: Readonly<Record<Category, CategoryRow>> = {
  عام: {
    about: 'لا تتبع الخلايا ذات التنسيق العام أي تنسيق أرقام محدد.',
    settings: [],
    build: () => undefined,
  },
  رقم: {
    about: 'يُستخدم لعرض الأرقام بشكل عام. للقيم المالية استخدم تنسيق العملة أو المحاسبة.',
    settings: ['decimals', 'thousands', 'negative'],
    // With thousands, 2 decimals, red negatives and '#,##0;[Red]-#,##0' stored, this gives
    // '#,##0.00;[Red]-#,##0.00'.
    build: s => withNegatives(s, `${s.thousands ? '#,##0' : '0'}${places(s)}`),
  },
  عملة: {
    about: 'يُستخدم للقيم المالية العامة. استخدم تنسيق المحاسبة لمحاذاة الفواصل العشرية في عمود.',
    settings: ['decimals', 'symbol', 'negative'],
    build: s => withNegatives(s, `${sign(s)}#,##0${places(s)}`),
  },
  محاسبة: {
    about: 'يحاذي رموز العملة والفواصل العشرية في عمود.',
    settings: ['decimals', 'symbol'],
    build: s => accounting(sign(s), places(s)),
  },
  تاريخ: {
    about: 'يعرض الرقم التسلسلي للتاريخ والوقت كتاريخ.',
    settings: ['dateCode'],
    build: s => s.dateCode,
  },
  وقت: { about: 'يعرض الرقم التسلسلي للتاريخ والوقت كوقت.', settings: ['timeCode'], build: s => s.timeCode },
  'نسبة مئوية': {
    about: 'يضرب قيمة الخلية في 100 ويعرض النتيجة مع رمز النسبة المئوية.',
    settings: ['decimals'],
    build: s => `0${places(s)}%`,
  },
  كسر: { about: 'يعرض الجزء العشري كسرًا.', settings: ['fraction'], build: s => s.fraction },
  علمي: {
    about: 'يعرض الرقم بالصيغة العلمية (الأسية).',
    settings: ['decimals'],
    build: s => `0${places(s)}E+00`,
  },
  نص: {
    about: 'تُعامل الخلايا ذات تنسيق النص كنص حتى لو كان فيها رقم، وتُعرض كما كُتبت تمامًا.',
    settings: [],
    build: () => '@',
  },
  خاص: { about: 'مفيد لتتبع القوائم وقيم قواعد البيانات.', settings: ['special'], build: s => s.special },
  مخصص: {
    about: 'اكتب رمز تنسيق الأرقام، مستخدمًا أحد الرموز الموجودة كنقطة بداية.',
    settings: ['custom'],
    // An empty code and 'General' both mean no format. The stored code goes back untouched;
    // another passes through `ownDates`. So with an Arabic interface a newly typed 'ddd' shows
    // 'الجمعة', while a 'ddd' that the cells already had still shows 'Fri'.
    build: ({ custom, stored }) =>
      custom && custom !== 'General' ? (custom === stored ? custom : ownDates(custom)) : undefined,
  },
}

const codesOf = (list: readonly { value: string }[]) => list.map(({ value }) => value)

/** The first that knows a code is its category. */
const READERS: readonly [Category, readonly string[] | RegExp][] = [
  ['عام', ['', 'General']],
  ['نص', ['@']],
  ['تاريخ', DATE_CODES],
  ['وقت', TIME_CODES],
  ['كسر', codesOf(FRACTIONS)],
  ['علمي', /^0(\.0+)?E\+00$/],
  ['نسبة مئوية', /^0(\.0+)?%$/],
  ['رقم', /^(#,##)?0(\.0+)?(;(\[Red\])?\(?-?(#,##)?0(\.0+)?\)?)?$/],
  ['خاص', codesOf(SPECIAL)],
  ['محاسبة', /^_\(/],
  ['عملة', /^"[^"]*"#,##0/],
]

/**
 * Both sides drop their language first, because the lists were built with `ownDates` and a cell's
 * code may name another language or none.
 */
const isAmong = (codes: readonly string[], code: string) =>
  codes.some(each => withoutLanguage(each) === withoutLanguage(code))

/**
 * The readers are tried in order and the first match wins. '00000' fails the number pattern, which
 * takes a single 0 before the point, and is then found among the special codes. '$#,##0' matches
 * none, as currency wants its symbol in quotes, and so is custom.
 */
export function categoryOf(code = ''): Category {
  const knows = (codes: readonly string[] | RegExp) =>
    codes instanceof RegExp ? codes.test(code) : isAmong(codes, code)
  return READERS.find(([, codes]) => knows(codes))?.[0] ?? 'مخصص'
}

/**
 * Without a format, 2 is the starting value. Otherwise the zeros after the first point that has
 * any are counted: '#,##0.000' gives 3 and '0%' gives 0. The point inside a symbol such as 'ر.ع '
 * is passed over, since no zero follows it.
 */
export function decimalsOf(code = ''): number {
  return !code || code === 'General' ? 2 : (/\.(0+)/.exec(code)?.[1].length ?? 0)
}

/**
 * Looks at the second section alone: '0;[Red](0)' gives 'redparens', and a code of one section
 * gives 'minus'. Whether red numbers also have a minus is not told here; `withNegatives` finds
 * that in `stored`.
 */
export function negativeOf(code = ''): Negative {
  const section = code.split(';')[1] ?? ''
  if (section.includes('[Red]')) return section.includes('(') ? 'redparens' : 'red'
  return section.includes('(') ? 'parens' : 'minus'
}

/**
 * Fills the settings of all categories, so that switching to another has values to start from:
 * '0.00%' gives 2 decimals, OWN_CURRENCY and the first date code. An accounting code that starts
 * with '_(*' has no symbol, and the check for it keeps the quoted "-" of its zero section from
 * being taken for one.
 */
export function settingsOf(code = ''): NumberSettings {
  // Returns the list's entry rather than the given code, so the two may differ in language.
  const among = (codes: readonly string[]) =>
    codes.find(each => withoutLanguage(each) === withoutLanguage(code)) ?? codes[0]
  return {
    cat: categoryOf(code),
    decimals: decimalsOf(code),
    thousands: code.includes('#,##'),
    negative: negativeOf(code),
    symbol: code.startsWith('_(*') ? '' : (/"([^"]*)"/.exec(code)?.[1] ?? OWN_CURRENCY),
    dateCode: among(DATE_CODES),
    timeCode: among(TIME_CODES),
    fraction: among(codesOf(FRACTIONS)),
    special: among(codesOf(SPECIAL)),
    custom: code || 'General',
    stored: code,
  }
}

/**
 * Categories that show no symbol count 2 as usual, whatever symbol the record still holds.
 */
const usualDecimals = ({ cat, symbol }: NumberSettings) =>
  CATEGORIES[cat].settings.includes('symbol') ? placesOfMoney(symbol) : 2

/** Another currency brings its usual decimals, unless others were chosen. */
export function withChoice(settings: NumberSettings, choice: Partial<NumberSettings>): NumberSettings {
  const chosen = { ...settings, ...choice }
  // Judged by the settings before the choice: decimals that still equal the usual number count as
  // not chosen. From 'ر.ع ' with 3, a change to '$' brings 2; from 'ر.ع ' with 2, the same change
  // finds an unusual number and keeps it.
  const isUsual = choice.decimals === undefined && settings.decimals === usualDecimals(settings)
  return isUsual ? { ...chosen, decimals: usualDecimals(chosen) } : chosen
}

export const codeOf = (settings: NumberSettings): string | undefined =>
  CATEGORIES[settings.cat].build(settings)
