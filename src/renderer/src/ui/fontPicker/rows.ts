// The rows of the font list: which fonts it offers, in what order, and which of them are in sight.

import { availableFonts, CATALOG, type CatalogFont, catalogFont, isAvailable, recentFonts } from '../../fonts'

export type FontRow =
  { kind: 'head'; label: string } | { kind: 'font'; family: string; cloud?: CatalogFont; note?: string }

export interface ThemeFonts {
  heading: string
  body: string
}

export interface FontQuery {
  search: string // '' lists everything
  arabicOnly: boolean
  theme?: ThemeFonts
}

/** Installed fonts with Arabic letters: the system doesn't say which ones have them. */
const ARABIC_SYSTEM =
  /arab|naskh|kufi|sakkal|majalla|typesetting|dubai|tahoma|times new roman|courier new|microsoft sans serif|aldhabi|andalus|urdu|uighur|segoe ui$|^arial$/i

/** The catalogue knows; a name such as "Sarabun" only sounds like it. */
const hasArabic = (family: string, font = catalogFont(family)) =>
  font ? font.s.includes('arabic') : ARABIC_SYSTEM.test(family)

const fontRow = (family: string): FontRow => ({ kind: 'font', family })
const cloudRow = (font: CatalogFont): FontRow => ({ kind: 'font', family: font.f, cloud: font })
const head = (label: string): FontRow => ({ kind: 'head', label })

const ONLINE = 'مجانية على الإنترنت (تُنزَّل عند اختيارها)'

export function fontRows({ search, arabicOnly, theme }: FontQuery): FontRow[] {
  const passes = (family: string, font?: CatalogFont) => !arabicOnly || hasArabic(family, font)
  const here = availableFonts().filter(family => passes(family))
  const online = CATALOG.filter(font => !isAvailable(font.f) && passes(font.f, font))

  const wanted = search.trim().toLowerCase()
  if (wanted) {
    return [
      ...section('على هذا الجهاز', matching(here, wanted, String).map(fontRow)),
      ...section(ONLINE, matching(online, wanted, font => font.f).map(cloudRow)),
    ]
  }
  const themeRows: FontRow[] =
    theme && !arabicOnly
      ? [
          { kind: 'font', family: theme.heading, note: 'العناوين' },
          { kind: 'font', family: theme.body, note: 'النص' },
        ]
      : []
  const recent = recentFonts().filter(family => passes(family))
  return [
    ...section('خطوط النسق', themeRows),
    ...section('المستخدمة مؤخرًا', recent.map(fontRow)),
    head('كل الخطوط'),
    ...here.map(fontRow),
    head(ONLINE),
    ...online.map(cloudRow),
  ]
}

const section = (label: string, rows: FontRow[]): FontRow[] => (rows.length ? [head(label), ...rows] : [])

/** Names that start with the text come before those that merely hold it. */
function matching<Font>(fonts: readonly Font[], wanted: string, nameOf: (font: Font) => string): Font[] {
  const places = fonts.map(font => nameOf(font).toLowerCase().indexOf(wanted))
  return [...fonts.filter((_font, i) => places[i] === 0), ...fonts.filter((_font, i) => places[i] > 0)]
}

const ROW = 30 // px, a font
const HEAD = 26

/** The top of every row, and the height of all as one more entry. */
export function rowTops(rows: readonly FontRow[]): number[] {
  const tops = [0]
  for (const row of rows) tops.push(tops[tops.length - 1] + (row.kind === 'head' ? HEAD : ROW))
  return tops
}

const ABOVE = 2 // rows
const BELOW = 60 // px

/** The rows to draw: those in sight and a few around them. */
export function rowsInSight(
  tops: readonly number[],
  scroll: number,
  height: number,
): [from: number, to: number] {
  const last = tops.length - 1
  let first = 0
  while (first < last && tops[first + 1] <= scroll) first++
  let end = first
  while (end < last && tops[end] < scroll + height + BELOW) end++
  return [Math.max(0, first - ABOVE), end]
}

const sameName = (a: string, b: string) => a.trim().toLowerCase() === b.trim().toLowerCase()

/** The row to mark when the list opens: the font in force, rather not as one of the theme's. */
export function rowOf(rows: readonly FontRow[], family: string): number {
  const isIt = (row: FontRow) => row.kind === 'font' && sameName(row.family, family)
  const found = rows.findIndex(row => isIt(row) && row.kind === 'font' && !row.note)
  return found >= 0 ? found : firstFont(rows)
}

export const firstFont = (rows: readonly FontRow[]): number =>
  Math.max(
    0,
    rows.findIndex(row => row.kind === 'font'),
  )

/** The next font row in that direction; the same one at the end of the list. */
export function stepRow(rows: readonly FontRow[], active: number, step: 1 | -1): number {
  for (let at = active + step; at >= 0 && at < rows.length; at += step) {
    if (rows[at].kind === 'font') return at
  }
  return rows[active]?.kind === 'font' ? active : firstFont(rows)
}

/** How far to scroll so that the row is in sight with its heading, moving as little as needed. */
export function scrollTo(tops: readonly number[], row: number, scroll: number, height: number): number {
  if (tops[row] < scroll) return Math.max(0, tops[row] - HEAD)
  return Math.max(scroll, tops[row + 1] - height)
}

/** What Enter picks; null when there is nothing to pick. */
export function pickedByEnter(rows: readonly FontRow[], active: number, query: string | null): string | null {
  const typed = query?.trim()
  if (typed === '') return null
  const named = typed && rows.find(row => row.kind === 'font' && sameName(row.family, typed))
  const row = named || rows[active]
  return row?.kind === 'font' ? row.family : typed || null
}

/** The name as the computer or the catalogue writes it, else as it was typed. */
export function properName(family: string): string {
  const name = family.trim()
  return availableFonts().find(other => sameName(other, name)) ?? catalogFont(name)?.f ?? name
}
