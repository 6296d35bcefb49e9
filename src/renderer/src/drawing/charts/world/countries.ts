// Countries by their Arabic or English names, or by their ISO 3166-1 codes.

import * as iso from 'i18n-iso-countries/index.js'
import ARABIC from 'i18n-iso-countries/langs/ar.json'
import ENGLISH from 'i18n-iso-countries/langs/en.json'

/** One spelling for all: without vowels, and with one letter where people write any of several. */
const plain = (name: string) =>
  name
    .toLowerCase()
    .replace(/[\u064b-\u0652\u0640]/g, '')
    .replace(/[أإآ]/g, 'ا')
    .replace(/ى/g, 'ي')
    .replace(/ة/g, 'ه')
    .replace(/[\s\u200c\u200e\u200f-]+/g, ' ')
    .trim()

/** What stands around a country's name in its official form. */
const TITLES =
  /^(?:(?:ال)?(?:مملكه|جمهوريه)|دوله|سلطنه|اماره|(?:the )?(?:republic|kingdom|state|sultanate) of|the) /
const QUALITIES =
  / (?:ال)?(?:عربيه|اسلاميه|ديمقراطيه|شعبيه|هاشميه|امريكيه|اتحاديه|فيدراليه|بوليفاريه)(?= |$)/g

/** Everyday names, without the article, that the lists spell another way. */
const ARABIC_EXTRA = new Map(
  Object.entries({
    أردن: 'JO',
    سعودية: 'SA',
    إمارات: 'AE',
    امارات: 'AE',
    كويت: 'KW',
    بحرين: 'BH',
    عراق: 'IQ',
    يمن: 'YE',
    سودان: 'SD',
    جزائر: 'DZ',
    مغرب: 'MA',
    فلسطين: 'PS',
    سوريا: 'SY',
    لبنان: 'LB',
    مصر: 'EG',
    ليبيا: 'LY',
    تونس: 'TN',
    عمان: 'OM',
    قطر: 'QA',
    تركيا: 'TR',
    إيران: 'IR',
    أمريكا: 'US',
    بريطانيا: 'GB',
    روسيا: 'RU',
    صين: 'CN',
    أردنية: 'JO',
    مغربية: 'MA',
    يمنية: 'YE',
    تونسية: 'TN',
    جزائرية: 'DZ',
    لبنانية: 'LB',
    سورية: 'SY',
    موريتانية: 'MR',
    تركية: 'TR',
    فرنسية: 'FR',
  }).map(([name, code]) => [plain(name), code]),
)

const CODES = Object.keys(ENGLISH.countries)

/** Everyday names as the system writes them: "Syria", which the package only has as "Syrian Arab Republic". */
function systemNames(): [name: string, code: string][] {
  return ['ar', 'en'].flatMap(language => {
    const names = new Intl.DisplayNames([language], { type: 'region' })
    return CODES.map((code): [string, string] => [names.of(code) ?? code, code])
  })
}

/** The package walks its lists for every name, and a chart asks for thousands. The first of two alike holds. */
const BY_NAME = new Map(
  [
    ...[ARABIC, ENGLISH]
      .flatMap(({ countries }) => Object.entries<string | string[]>(countries))
      .flatMap(([code, names]) => [names].flat().map((name): [string, string] => [name, code])),
    ...systemNames(),
  ]
    .map(([name, code]) => [plain(name), code] as const)
    .reverse(),
)

function alpha2Of(name: string): string | undefined {
  const code = name.toUpperCase()
  if (/^[A-Z]{2,3}$/.test(code) && iso.isValid(code)) return iso.toAlpha2(code)
  const whole = plain(name)
  const untitled = whole.replace(TITLES, '')
  for (const form of new Set([whole, untitled, ` ${untitled}`.replace(QUALITIES, '').trim()])) {
    const found = BY_NAME.get(form) ?? ARABIC_EXTRA.get(form.replace(/^ال/, ''))
    if (found) return found
  }
  return undefined
}

/** The numeric code, in three digits. */
export function countryCode(name: string): string | null {
  const alpha2 = alpha2Of(name.trim())
  return (alpha2 && iso.alpha2ToNumeric(alpha2)) || null
}
