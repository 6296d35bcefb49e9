// Citation styles: a source written as an in-text citation and as an entry of the bibliography.
import { tr } from '../../../i18n'
import { type Author, type CitationSource, OTHERS } from './sources'
import { ARABIC, compareTexts } from './texts'

/**
 * The code below reads only id and numbered. The latter decides between a number in brackets and
 * author with year, and between citation order and name order in the bibliography.
 */
export const CITATION_STYLES = [
  { id: 'apa', label: 'APA', numbered: false, xsl: '\\APASixthEditionOfficeOnline.xsl', word: 'APA' },
  {
    id: 'chicago',
    label: 'Chicago',
    numbered: false,
    xsl: '\\ChicagoFifteenthEditionOfficeOnline.xsl',
    word: 'Chicago',
  },
  {
    id: 'harvard',
    label: 'Harvard',
    numbered: false,
    xsl: '\\HarvardAnglia2008OfficeOnline.xsl',
    word: 'Harvard - Anglia',
  },
  { id: 'ieee', label: 'IEEE', numbered: true, xsl: '\\IEEE2006OfficeOnline.xsl', word: 'IEEE' },
  {
    id: 'iso',
    label: 'ISO 690',
    numbered: false,
    xsl: '\\ISO690.xsl',
    word: 'ISO 690 - First Element and Date',
  },
  {
    id: 'isoNum',
    label: 'ISO 690 رقمي',
    numbered: true,
    xsl: '\\ISO690Nmerical.xsl',
    word: 'ISO 690 - Numerical Reference',
  },
  { id: 'mla', label: 'MLA', numbered: false, xsl: '\\MLASeventhEditionOfficeOnline.xsl', word: 'MLA' },
  {
    id: 'turabian',
    label: 'Turabian',
    numbered: false,
    xsl: '\\TurabianSixthEdition.xsl',
    word: 'Turabian',
  },
] as const
/**
 * Derived from the list, so a style added there does not compile until ENTRY_STYLES has a layout
 * for it.
 */
export type CitationStyleId = (typeof CITATION_STYLES)[number]['id']

/**
 * A numbered style heeds only the pages, since its citation shows neither author nor year.
 */
export interface CiteOptions {
  pages?: string
  noAuthor?: boolean
  noYear?: boolean
}

export interface EntryRun {
  text: string
  italic: boolean
}

/** How many names a citation lists before it stops at the first. */
const LISTED_NAMES: Record<string, number> = { apa: 2, harvard: 2 }

export function isCitationStyle(id: unknown): id is CitationStyleId {
  return CITATION_STYLES.some(style => style.id === id)
}

/** What a document cites in that names none, or one that nobody knows. */
export const styleNamed = (id: unknown): CitationStyleId => (isCitationStyle(id) ? id : 'apa')

/**
 * An id that is not in the list counts as not numbered.
 */
export function isNumeric(style: string): boolean {
  return CITATION_STYLES.some(({ id, numbered }) => id === style && numbered)
}

/**
 * One Arabic last name is enough, even under a Latin title. The answer sets commas, page words,
 * "et al." and the missing year for the whole source.
 */
export function isArabic(source: CitationSource): boolean {
  return ARABIC.test(source.title) || source.authors.some(author => ARABIC.test(author.last))
}

/**
 * The marker for further authors counts only in last place and behind at least one other author.
 */
const hasOthers = ({ authors }: CitationSource) => authors.length > 1 && authors.at(-1)!.last === OTHERS
const othersOf = (source: CitationSource) => (isArabic(source) ? 'وآخرون' : 'et al.')

interface Wording {
  comma: string
  page: string
  pages: string
  volume: string
  issue: string
}

// Arabic data: a source is cited and listed in its own language, whatever the interface speaks.
const ARABIC_WORDS: Wording = { comma: '، ', page: 'ص ', pages: 'ص ', volume: 'مج. ', issue: 'ع. ' }
const LATIN_WORDS: Wording = { comma: ', ', page: 'p. ', pages: 'pp. ', volume: 'vol. ', issue: 'no. ' }

const wordsFor = (source: CitationSource): Wording => (isArabic(source) ? ARABIC_WORDS : LATIN_WORDS)

/** The authors as an in-text citation names them. */
export function authorPart(source: CitationSource, style: string): string {
  const names = source.authors.map(author => author.last).filter(Boolean)
  // A source without named authors is cited by its title.
  if (!names.length) return source.title
  // Three names become "A et al." in APA, whose limit is 2, but "A, B and C" in Chicago, where 3
  // are allowed. A list that ends in the marker is cut to its first name however short it is.
  if (names.length > (LISTED_NAMES[style] ?? 3) || hasOthers(source)) return `${names[0]} ${othersOf(source)}`
  if (names.length === 1) return names[0]
  return namesJoined(source, names, style === 'apa' || style === 'harvard' ? ' & ' : ' and ')
}

/**
 * With pages 12 and the year 2020, APA gives "(Last, 2020, p. 12)", Chicago "(Last 2020, 12)", MLA
 * "(Last 12)" and IEEE, for number 3, "[3, 12]". Parts that are empty or switched off vanish
 * together with their separator. A source that is not found gives a visible notice instead.
 */
export function citeText(
  style: string,
  source: CitationSource | null | undefined,
  number: number,
  options: CiteOptions = {},
): string {
  if (!source) return tr('(مصدر غير موجود)')
  const pages = options.pages ?? ''
  const { comma, page } = wordsFor(source)
  if (isNumeric(style)) return `[${joined(comma, String(number), pages)}]`
  const authors = options.noAuthor ? '' : authorPart(source, style)
  // Only iso gets here with capitals to set; isoNum has already returned with its number.
  const who = style === 'iso' ? authors.toLocaleUpperCase() : authors
  const when = options.noYear ? '' : yearOf(source)
  // Harvard and iso take the default branch, as does an id that is not in the list.
  switch (style) {
    case 'mla':
      return `(${joined(' ', who, pages)})`
    case 'chicago':
    case 'turabian':
      return `(${joined(comma, joined(' ', who, when), pages)})`
    case 'apa':
      return `(${joined(comma, who, when, before(page, pages))})`
    default:
      return `(${joined(comma, who, when, pages)})`
  }
}

/**
 * Spreading the word takes a whole character, even one outside the basic plane. "Mary Ann" gives
 * "M. A."
 */
export function initials(first: string): string {
  return first
    .split(/\s+/)
    .filter(Boolean)
    .map(word => `${[...word][0]}.`)
    .join(' ')
}

/** `joint` stands before the last name. Arabic has one word for all of them, written against the name. */
function namesJoined(source: CitationSource, names: readonly string[], joint: string): string {
  if (names.length < 2) return names[0] ?? ''
  // Only whether the joint opens with a comma carries over to Arabic; the sign or word in it is
  // replaced. No blank follows, because the Arabic word is joined to the name.
  const last = isArabic(source) ? (joint.startsWith(',') ? '، و' : ' و') : joint
  return names.slice(0, -1).join(wordsFor(source).comma) + last + names.at(-1)
}

/** The authors of an entry, each written by `write`. */
function nameList(
  source: CitationSource,
  write: (author: Author, comma: string, place: number) => string,
  joint: string,
): string {
  const { comma } = wordsFor(source)
  // The place lets a style treat the first author differently, as MLA does by inverting only that
  // name.
  const names = source.authors.map((author, place) => write(author, comma, place))
  if (!hasOthers(source)) return namesJoined(source, names, joint)
  // The marker itself is dropped: "A", "B" and the marker give "A, B, et al.", and Arabic has no
  // comma before its words.
  return `${names.slice(0, -1).join(comma)}${isArabic(source) ? '' : ','} ${othersOf(source)}`
}

/** What the styles put together: the values of a source, with the words that go along with them. */
interface EntryParts {
  source: CitationSource
  words: Wording
  number: number
  /**
   * Never empty: a source without a year carries the words for "no date".
   */
  year: string
  place: string
  container: string
  volume: string // with the issue in parentheses
  /**
   * Brings its own leading sign or blank, or is empty, so layouts append it directly to the title.
   */
  edition: string
  /**
   * Also starts with a blank when present, and comes last in every layout, behind the final stop.
   */
  link: string
}

/** The first run of an entry is plain, the second italic, the third plain. */
type Layout = (parts: EntryParts) => [string, string, string]
/**
 * bibliographyEntry chooses between the two by source type: article, bookSection and conference
 * are parts, the others wholes.
 */
interface EntryStyle {
  part: Layout // an article or a piece of a book
  whole: Layout
}

/**
 * An author without a first name, such as an organisation, gets no trailing comma.
 */
const lastInitials = ({ last, first }: Author, comma: string) => joined(comma, last, initials(first))
const lastFirst = ({ last, first }: Author, comma: string) => joined(comma, last, first)

const apaAuthors = (source: CitationSource) => nameList(source, lastInitials, ', & ') || source.title
const harvardAuthors = (source: CitationSource) => nameList(source, lastInitials, ' & ') || source.title
/**
 * The comma is added only if there are names, so an entry without authors goes straight on to its
 * title.
 */
const ieeeAuthors = (source: CitationSource) =>
  after(
    nameList(source, ({ last, first }) => joined(' ', initials(first), last), ' and '),
    wordsFor(source).comma,
  )
const isoAuthors = (source: CitationSource) =>
  sentence(
    nameList(source, ({ last, first }, comma) => joined(comma, last.toLocaleUpperCase(), first), ' and '),
  )
const mlaAuthors = (source: CitationSource) =>
  sentence(
    nameList(
      source,
      (author, comma, place) =>
        place === 0 ? lastFirst(author, comma) : joined(' ', author.first, author.last),
      ', and ',
    ),
  )

/**
 * Also serves Turabian, so a change here alters both.
 */
const chicago: EntryStyle = {
  // Gives, for instance: Last, First. 2020. "Title." Journal 12(3): 45-50.
  part: ({ source, year, container, volume, link }) => [
    `${mlaAuthors(source)}${sentence(year)}"${stopped(source.title)}" `,
    container,
    `${before(' ', volume)}${before(': ', source.pages)}.${link}`,
  ],
  // The third run opens with the stop that closes the title. bibliographyEntry takes it away when
  // the title ends in a stop or question mark of its own, so these layouts need not check.
  whole: ({ source, year, edition, place, link }) => [
    mlaAuthors(source) + sentence(year),
    source.title + edition,
    `.${placeAfter(place)}${link}`,
  ],
}

const iso: EntryStyle = {
  // Gives, for instance: LAST, First. Title. Journal, 2020, 12(3), 45-50.
  part: ({ source, words: { comma }, year, container, volume, link }) => [
    isoAuthors(source) + sentence(source.title),
    container,
    comma + stopped(joined(comma, year, volume, source.pages)) + link,
  ],
  whole: ({ source, words: { comma }, year, place, link }) => [
    isoAuthors(source),
    source.title,
    `. ${stopped(joined(comma, place, year))}${link}`,
  ],
}

/**
 * Wraps a layout instead of repeating it, so the numbered form follows each change to iso. The
 * number goes into the plain first run.
 */
const numberedIso = (layout: Layout): Layout => {
  return parts => {
    const [first, italic, last] = layout(parts)
    return [`${parts.number}. ${first}`, italic, last]
  }
}

const ENTRY_STYLES: Record<CitationStyleId, EntryStyle> = {
  apa: {
    part: ({ source, words: { comma }, year, container, volume, link }) => [
      `${apaAuthors(source)} (${year}). ${sentence(source.title)}`,
      container,
      `${before(comma, volume)}${before(comma, source.pages)}.${link}`,
    ],
    whole: ({ source, year, edition, place, link }) => [
      `${apaAuthors(source)} (${year}). `,
      source.title + edition,
      `.${placeAfter(place)}${link}`,
    ],
  },
  mla: {
    // Volume and issue are read from the source, since MLA writes 12.3 where the prepared volume
    // would be 12(3).
    part: ({ source, year, container, link }) => [
      `${mlaAuthors(source)}"${stopped(source.title)}" `,
      container,
      `${before(' ', joined('.', source.volume, source.issue))} (${year})${before(': ', source.pages)}.${link}`,
    ],
    whole: ({ source, words: { comma }, year, link }) => [
      mlaAuthors(source),
      source.title,
      `. ${stopped(joined(comma, source.publisher, year))}${link}`,
    ],
  },
  chicago,
  turabian: chicago,
  harvard: {
    // The page words join the comma in one prefix, so both disappear when there are no pages.
    part: ({ source, words: { comma, pages }, year, container, volume, link }) => [
      `${harvardAuthors(source)}${comma}${sentence(year)}${sentence(source.title)}`,
      container,
      `${before(comma, volume)}${before(comma + pages, source.pages)}.${link}`,
    ],
    whole: ({ source, words: { comma }, year, place, link }) => [
      harvardAuthors(source) + comma + sentence(year),
      source.title,
      `.${placeAfter(place)}${link}`,
    ],
  },
  ieee: {
    // The comma after the title stands inside the quotation marks and is left out when the title
    // ends itself. A full entry reads: [3] F. Last, "Title," Journal, vol. 12, no. 3, pp. 45-50,
    // 2020.
    part: ({ source, words, number, year, container, link }) => [
      `[${number}] ${ieeeAuthors(source)}"${endsItself(source.title) ? source.title : source.title + words.comma.trim()}" `,
      container,
      words.comma +
        stopped(
          joined(
            words.comma,
            before(words.volume, source.volume),
            before(words.issue, source.issue),
            before(words.pages, source.pages),
            year,
          ),
        ) +
        link,
    ],
    whole: ({ source, words: { comma }, number, year, place, link }) => [
      `[${number}] ${ieeeAuthors(source)}`,
      source.title,
      comma + stopped(joined(comma, place, year)) + link,
    ],
  },
  iso,
  isoNum: { part: numberedIso(iso.part), whole: numberedIso(iso.whole) },
}

/**
 * Prepares the values once, lets the style arrange them in three strings, then settles the
 * punctuation where they meet. The number shows only in numbered styles.
 */
export function bibliographyEntry(style: string, source: CitationSource, number: number): EntryRun[] {
  const arabic = isArabic(source)
  const parts: EntryParts = {
    source,
    words: wordsFor(source),
    number,
    year: yearOf(source),
    place: joined(': ', source.city, source.publisher),
    container: source.journal || source.bookTitle,
    volume: source.volume + (source.issue && `(${source.issue})`),
    edition: source.edition && (arabic ? `، الطبعة ${source.edition}` : ` (${source.edition} ed.)`),
    link: linkOf(source, arabic),
  }
  // An id that is not in the list is laid out as iso.
  const layout = ENTRY_STYLES[isCitationStyle(style) ? style : 'iso']
  const isPart = ['article', 'bookSection', 'conference'].includes(source.type)
  const [first, italic, rest] = (isPart ? layout.part : layout.whole)(parts)
  // A title such as "Why?" would otherwise be followed by "?.".
  const last = endsItself(italic) ? rest.replace(/^\./, '') : rest
  // Without a journal or title between them, the signs that would follow it have nothing to follow.
  if (!italic) return [{ text: (first + last.replace(/^[.,،]?\s*/, '')).trimEnd(), italic: false }]
  const runs = [
    { text: first, italic: false },
    { text: italic, italic: true },
  ]
  // The last run can be empty, for a title that ends itself with neither place nor link behind it,
  // and is then left out.
  return last ? [...runs, { text: last, italic: false }] : runs
}

/** The cited sources as the bibliography lists them: by first citation, or by name. */
export function orderSources(
  style: string,
  sources: readonly CitationSource[],
  cited: readonly string[],
): CitationSource[] {
  const byTag = new Map(sources.map(source => [source.tag, source]))
  // A cited tag without a source is passed over, so the result can be shorter than the list of
  // tags.
  const used = cited.map(tag => byTag.get(tag)).filter(source => source !== undefined)
  if (isNumeric(style)) return used
  // Sorting in place is harmless to the caller, as the filter above has made a new array.
  return used.sort((a, b) => compareTexts(sortKey(a), sortKey(b)))
}

/**
 * Falls back to the title, as the citation itself does when there are no authors.
 */
function sortKey(source: CitationSource): string {
  return source.authors[0]?.last || source.title
}

function yearOf(source: CitationSource): string {
  return source.year || (isArabic(source) ? 'د.ت' : 'n.d.')
}

function linkOf({ url, accessed }: CitationSource, arabic: boolean): string {
  if (!url) return ''
  if (!accessed) return ` ${url}`
  // Arabic data: an entry is written in its source's language.
  return ` ${url} ${arabic ? `(تاريخ الدخول: ${accessed})` : `(accessed ${accessed})`}`
}

/**
 * Empty parts leave no doubled or dangling separator; the layouts rely on this for values a source
 * lacks.
 */
function joined(separator: string, ...parts: string[]): string {
  return parts.filter(Boolean).join(separator)
}

/**
 * An empty value yields nothing at all, so a label like "vol. " never stands alone.
 */
function before(words: string, value: string): string {
  return value && words + value
}

function after(value: string, words: string): string {
  return value && value + words
}

/** With a full stop, unless it ends with one, as "n.d." and initials do. */
const endsItself = (words: string): boolean => /[.?!؟]$/.test(words)
const stopped = (words: string): string => (endsItself(words) ? words : `${words}.`)

/**
 * Closes the words and adds the blank before what follows; empty words stay empty instead of
 * becoming a lone stop.
 */
const sentence = (words: string): string => words && `${stopped(words)} `

/**
 * Starts with a blank because the layouts put it right behind the stop that ends the title.
 */
function placeAfter(place: string): string {
  return place && ` ${place}.`
}
