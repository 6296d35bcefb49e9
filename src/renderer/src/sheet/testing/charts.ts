// Testing: cells that suit each kind of chart, and the odd data that every kind has to bear.

import type { Typed } from './books'

/**
 * Supplies sample rows shaped for each kind of chart, and ways to distort them. sampleRows picks
 * the layout by chart type and the words by language; a VARIANTS function then takes those rows
 * and returns them whole, shortened or with changed numbers.
 */
type Rows = Typed[][]

export const ARAB_COUNTRIES =
  'مصر،السعودية،الإمارات،الكويت،البحرين،قطر،عمان،اليمن،العراق،الأردن،فلسطين،لبنان،سوريا،السودان،ليبيا،تونس،الجزائر،المغرب،موريتانيا،الصومال،جيبوتي،جزر القمر'.split(
    '،',
  )

const WORDS = {
  ar: {
    series: ['الرياض', 'جدة', 'الدمام'],
    months: ['يناير', 'فبراير', 'مارس', 'أبريل', 'مايو', 'يونيو'],
    countries: ARAB_COUNTRIES,
  },
  en: {
    series: ['North', 'R&D <West>', 'South'],
    months: ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun'],
    countries: ['Egypt', 'FRA', 'br', 'Singapore', 'Atlantis'],
  },
}

export function sampleRows(type: string, language: keyof typeof WORDS): Rows {
  const { series, months, countries } = WORDS[language]
  // Three fixed series values for a month: index 2 gives 90, 64 and 58.
  const of = (i: number) => [[120, 150, 90, 180, 210, 160][i], 60 + ((i * 37) % 70), 30 + i * 14]
  const heading = [null, ...series]
  const sales: Rows = [heading, ...months.map((month, i) => [month, ...of(i)])]
  const pairs: Rows = months.map((_, i) => of(i))
  const nested: Rows = months.map((month, i) => [series[i % 3], month, of(i)[0]])
  const special: Record<string, Rows> = {
    scatter: pairs,
    bubble: pairs,
    treemap: nested,
    sunburst: nested,
    stock: months.map((month, i) => [month, 50 + i * 5, 90 + i, 30 + i * 2, 75 - i * 6]),
    map: countries.map((country, i) => [country, 10 + i * 7]),
  }
  // Types without a layout of their own get the sales table with its heading row.
  return special[type] ?? sales
}

/**
 * Words and nulls pass through untouched, and the given rows are not modified.
 */
const numbersChanged = (change: (v: number, r: number, c: number) => Typed) => (rows: Rows) =>
  rows.map((row, r) => row.map((v, c) => (typeof v === 'number' ? change(v, r, c) : v)))

export const VARIANTS: Record<string, (rows: Rows) => Rows> = {
  whole: rows => rows,
  gaps: numbersChanged((v, r, c) => ((r + c) % 4 === 0 ? null : v)),
  negative: numbersChanged((v, r, c) => ((r + c) % 3 ? v : -v)),
  // A null corner marks a heading row, which is kept along with one data row.
  single: rows => rows.slice(0, rows[0][0] === null ? 2 : 1),
  zeros: numbersChanged(() => 0),
  huge: numbersChanged((v, r) => v * (r % 2 ? 1e305 : -1e305)),
}
