// Sources: the works that a document cites, how a record of one is cleaned, and the tags that name them.
import {
  among,
  type Cleaner,
  type Cleaners,
  filledWith,
  listOf,
  NEEDED,
  recordWith,
} from '../../../../../common/cleaning'
import { trAs } from '../../../i18n'
import { collapsed, commaAfter, firstUnits, semicolonAfter } from './texts'

export interface Author {
  last: string
  first: string
}

/** The last name in a list of authors that goes on: "et al.". */
export const OTHERS = 'others'

/** How long each text of a source may be, in UTF-16 units. */
const TEXT_LIMITS = {
  title: 1000,
  year: 20,
  city: 500,
  publisher: 500,
  journal: 500,
  bookTitle: 500,
  volume: 20,
  issue: 20,
  pages: 40,
  edition: 40,
  url: 1000,
  accessed: 40,
}
export type SourceField = keyof typeof TEXT_LIMITS
const MAX_TAG = 40
const MAX_AUTHORS = 50
const MAX_NAME = 100

interface SourceType {
  id: string
  label: string
  word: string
  fields: SourceField[]
}

export const SOURCE_TYPES = [
  { id: 'book', label: 'كتاب', word: 'Book', fields: ['title', 'year', 'city', 'publisher', 'edition'] },
  {
    id: 'bookSection',
    label: 'فصل من كتاب',
    word: 'BookSection',
    fields: ['title', 'bookTitle', 'year', 'pages', 'city', 'publisher'],
  },
  {
    id: 'article',
    label: 'مقالة في مجلة علمية',
    word: 'JournalArticle',
    fields: ['title', 'journal', 'year', 'volume', 'issue', 'pages'],
  },
  {
    id: 'conference',
    label: 'وقائع مؤتمر',
    word: 'ConferenceProceedings',
    fields: ['title', 'bookTitle', 'year', 'pages', 'city', 'publisher'],
  },
  { id: 'report', label: 'تقرير', word: 'Report', fields: ['title', 'year', 'publisher', 'city'] },
  {
    id: 'website',
    label: 'موقع إلكتروني',
    word: 'InternetSite',
    fields: ['title', 'year', 'publisher', 'url', 'accessed'],
  },
  { id: 'misc', label: 'أخرى', word: 'Misc', fields: ['title', 'year', 'publisher', 'city', 'url'] },
] as const satisfies SourceType[]
export type SourceTypeId = (typeof SOURCE_TYPES)[number]['id']

export const FIELD_LABELS: Record<SourceField, string> = {
  title: 'العنوان',
  year: 'السنة',
  city: 'المدينة',
  publisher: 'الناشر',
  journal: 'اسم المجلة',
  bookTitle: 'عنوان الكتاب أو المؤتمر',
  volume: 'المجلد',
  issue: 'العدد',
  pages: 'الصفحات',
  edition: 'الطبعة',
  url: 'الرابط',
  accessed: 'تاريخ الدخول',
}

export interface CitationSource extends Record<SourceField, string> {
  /** The key under which a document keeps the source. */
  tag: string
  type: SourceTypeId
  authors: Author[]
}

export function emptySource(type: SourceTypeId = 'book'): CitationSource {
  const texts = Object.fromEntries(Object.keys(TEXT_LIMITS).map(field => [field, '']))
  return { tag: '', type, authors: [], ...(texts as Record<SourceField, string>) }
}

/** What a typed name gives as a tag; empty when nothing of it can be one. */
export const tagOf = (typed: string): string => firstUnits(typed.replace(/[^\p{L}\p{N}_-]/gu, ''), MAX_TAG)

/** Numbers are texts here, such as a year in a file. */
const upTo =
  (limit: number): Cleaner<string> =>
  value =>
    typeof value === 'string' || typeof value === 'number' ? firstUnits(String(value), limit) : undefined

const TEXTS = Object.fromEntries(
  Object.entries(TEXT_LIMITS).map(([field, limit]) => [field, upTo(limit)]),
) as Cleaners<Record<SourceField, string>>

const cleanAuthor = filledWith<Author>(
  { last: upTo(MAX_NAME), first: upTo(MAX_NAME) },
  { last: '', first: '' },
)

/** A whole record from anything; undefined when it has no usable tag. */
export const cleanSource = recordWith<CitationSource>(
  {
    ...TEXTS,
    url: value => (/^https?:\/\//i.test(String(value)) ? TEXTS.url(value) : undefined),
    tag: value => tagOf(upTo(MAX_TAG)(value) ?? '') || undefined,
    type: among(...SOURCE_TYPES.map(({ id }) => id)),
    authors: value => (Array.isArray(value) ? value.slice(0, MAX_AUTHORS).map(cleanAuthor) : undefined),
  },
  { ...emptySource('misc'), tag: NEEDED },
)

export const cleanSources = (values: unknown): CitationSource[] => listOf(cleanSource)(values) ?? []

/** A tag from the first author and the year, unlike those already taken. */
export function makeTag(
  source: Pick<CitationSource, 'authors' | 'title' | 'year'>,
  taken: Iterable<string>,
): string {
  const used = new Set(taken)
  const name = source.authors[0]?.last || source.title || trAs('مصدر', 'Source')
  const stem = firstUnits(name.replace(/[^\p{L}\p{N}]/gu, ''), 6)
  const tag = stem + source.year.replace(/\D/g, '').slice(-2) || 'source'
  if (!used.has(tag)) return tag
  for (let n = 2; ; n++) if (!used.has(tag + n)) return tag + n
}

/** Reads authors as people type them: "last, first; last, first", with either script's marks. */
export function parseAuthors(typed: string): Author[] {
  return typed
    .split(/[;؛]/)
    .map(piece => piece.trim())
    .filter(Boolean)
    .map(piece => {
      const [last, first = ''] = piece.split(/[,،]/)
      return { last: last.trim(), first: first.trim() }
    })
}

export function authorsText(authors: readonly Author[]): string {
  const separator = semicolonAfter(authors[0]?.last ?? '')
  return authors.map(({ last, first }) => (first ? last + commaAfter(last) + first : last)).join(separator)
}

/** An author written "Last, First" or "First Last", as exchange formats hold them. */
export function readAuthor(name: string): Author {
  const [last, first] = name.split(/[,،]/)
  if (first !== undefined) return { last: last.trim(), first: first.trim() }
  const words = collapsed(name).split(' ')
  return { last: words.pop() ?? '', first: words.join(' ') }
}
