// Countries by their Arabic or English names, or by their ISO 3166-1 codes.

import * as iso from 'i18n-iso-countries/index.js'
import ARABIC from 'i18n-iso-countries/langs/ar.json'
import ENGLISH from 'i18n-iso-countries/langs/en.json'

/** Everyday names, without the article, that the package's list spells another way. */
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
  }),
)

/** The package walks its lists for every name, and a chart asks for thousands. The first of two alike holds. */
const BY_NAME = new Map(
  [ARABIC, ENGLISH]
    .flatMap(({ countries }) => Object.entries<string | string[]>(countries))
    .flatMap(([code, names]) => [names].flat().map(name => [name.toLowerCase(), code] as const))
    .reverse(),
)

function alpha2Of(name: string): string | undefined {
  const code = name.toUpperCase()
  if (/^[A-Z]{2,3}$/.test(code) && iso.isValid(code)) return iso.toAlpha2(code)
  return BY_NAME.get(name.toLowerCase()) ?? ARABIC_EXTRA.get(name.replace(/^ال/, ''))
}

/** The numeric code, in three digits. */
export function countryCode(name: string): string | null {
  const alpha2 = alpha2Of(name.trim())
  return (alpha2 && iso.alpha2ToNumeric(alpha2)) || null
}
