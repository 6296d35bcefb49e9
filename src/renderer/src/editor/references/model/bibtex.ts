// BibTeX: the sources of reference managers, read and written.
import { escapeLatex, latexText, withoutBraces } from './latexText'
import { type Author, type CitationSource, cleanSources, OTHERS, type SourceTypeId } from './sources'
import { collapsed } from './texts'

const DOI_RESOLVER = 'https://doi.org/'

/**
 * Looked up by the lower-cased entry type. A type that is not listed is read as misc.
 */
export const BIBTEX_TYPES: Record<string, SourceTypeId> = {
  book: 'book',
  inbook: 'bookSection',
  incollection: 'bookSection',
  article: 'article',
  inproceedings: 'conference',
  conference: 'conference',
  techreport: 'report',
  online: 'website',
  electronic: 'website',
  misc: 'misc',
}

/**
 * Several BibTeX types read as one source type, so writing has to choose: an inbook entry is read
 * as bookSection and written back as incollection.
 */
const WRITTEN_TYPES: Record<SourceTypeId, string> = {
  book: 'book',
  bookSection: 'incollection',
  article: 'article',
  conference: 'inproceedings',
  report: 'techreport',
  website: 'online',
  misc: 'misc',
}

/**
 * These blocks hold no source. Only the string block is read further, for its abbreviations.
 */
const NO_SOURCES = ['comment', 'string', 'preamble']

/** Sources from BibTeX text; entries without a usable key are left out. */
export function parseBibTeX(text: string): CitationSource[] {
  const sources: unknown[] = []
  // Filled while the text is read, so an abbreviation has to be defined before the entry that uses
  // it.
  const strings: Strings = new Map()
  const start = /@(\w+)\s*\{/g
  // Sticky, so the key must stand directly behind the opening brace and cannot be picked up from
  // further on.
  const key = /\s*([^,\s]+)\s*,/y
  for (let entry = start.exec(text); entry; entry = start.exec(text)) {
    const type = entry[1].toLowerCase()
    const end = entryEnd(text, start.lastIndex)
    key.lastIndex = start.lastIndex
    const named = NO_SOURCES.includes(type) ? null : key.exec(text)
    if (named && key.lastIndex <= end)
      sources.push(sourceOf(type, named[1], readFields(text.slice(key.lastIndex, end), strings)))
    if (type === 'string')
      for (const [name, value] of readFields(text.slice(start.lastIndex, end), strings))
        strings.set(name, value)
    if (named || NO_SOURCES.includes(type)) start.lastIndex = end
  }
  return cleanSources(sources)
}

/** The brace that closes an entry; an entry that is never closed ends where the next begins. */
function entryEnd(text: string, from: number): number {
  const end = closingBrace(text, from)
  if (end >= 0) return end
  const next = text.slice(from).search(/\n\s*@\w+\s*\{/)
  return next < 0 ? text.length : from + next
}

function closingBrace(text: string, from: number): number {
  // Starts at 1 because the caller has already passed the opening brace.
  let depth = 1
  for (let at = from; at < text.length; at++) {
    if (text[at] === '{') depth++
    else if (text[at] === '}' && --depth === 0) return at
  }
  // Each caller has its own way out: entryEnd looks for the next entry, readValue takes the rest
  // of the body.
  return -1
}

/** Words that a file abbreviates, by their short names. */
type Strings = Map<string, string>

/**
 * Field names are lower-cased for the lookups in sourceOf; when a field is repeated, the last one
 * wins.
 */
function readFields(body: string, strings: Strings): Map<string, string> {
  const fields = new Map<string, string>()
  const name = /(?<![\w-])([\w-]+)\s*=/g
  for (let field = name.exec(body); field; field = name.exec(body)) {
    const { value, end } = readValue(body, name.lastIndex, strings)
    fields.set(field[1].toLowerCase(), value)
    // Resuming behind the value keeps an "=" within it, as in an address, from starting a new
    // field.
    name.lastIndex = end
  }
  return fields
}

/** Pieces joined by "#": in braces, in quotation marks, a number or the name of a string. */
function readValue(body: string, from: number, strings: Strings): { value: string; end: number } {
  // With jan defined as January, the value jan # " 2020" takes two rounds and gives "January
  // 2020": the bare word is trimmed, the quoted blank stays.
  const blanks = /\s*/y
  let value = ''
  let end = from - 1
  const skip = () => {
    blanks.lastIndex = end
    end += blanks.exec(body)![0].length
  }
  do {
    end++ // behind "=" or "#"
    skip()
    const opening = body[end]
    if (opening === '{' || opening === '"') {
      const found = opening === '{' ? closingBrace(body, end + 1) : closingQuote(body, end + 1)
      const close = found < 0 ? body.length : found
      value += body.slice(end + 1, close)
      // The limit matters for a value that is never closed: a position past the end would make the
      // next skip match nothing and throw.
      end = Math.min(close + 1, body.length)
    } else {
      const word = /[^,#]*/y
      word.lastIndex = end
      const found = word.exec(body)![0]
      end += found.length
      // Numbers come this way too, since a word that is no known abbreviation stands for itself.
      value += strings.get(found.trim().toLowerCase()) ?? found.trim()
    }
    skip()
  } while (body[end] === '#')
  return { value, end }
}

/** A mark in braces is an accent. */
function closingQuote(text: string, from: number): number {
  let depth = 0
  for (let at = from; at < text.length; at++) {
    if (text[at] === '{') depth++
    else if (text[at] === '}') depth--
    else if (text[at] === '"' && depth <= 0) return at
  }
  return -1
}

/**
 * Private-use characters that replace blanks and commas inside braces, so that the splits at
 * "and", commas and blanks pass over them. "{Health and Safety Board}" thus stays one author, and
 * whole puts the signs back.
 */
const INSIDE: Record<string, string> = { ' ': '\ue000', ',': '\ue001', '،': '\ue002' }
const OUTSIDE = Object.fromEntries(Object.entries(INSIDE).map(([sign, inside]) => [inside, sign]))

/** What stands in braces is one name, whatever it holds. */
function readAuthors(value: string): Author[] {
  let depth = 0
  const names = collapsed(latexText(value)).replace(/[{}\s,،]/g, sign => {
    if (sign === '{') depth++
    else if (sign === '}') depth--
    else return depth > 0 ? INSIDE[sign] : sign
    return ''
  })
  const whole = (name: string) => name.replace(/[\ue000-\ue002]/g, inside => OUTSIDE[inside]).trim()
  return names
    .split(/\s+and\s+/i)
    .filter(name => name.trim())
    .map(name => {
      const { last, first } = readName(name.trim())
      return { last: whole(last), first: whole(first) }
    })
}

/** "Last, First", "Last, Jr., First" or "First von Last". */
function readName(name: string): Author {
  if (name.toLowerCase() === OTHERS) return { last: OTHERS, first: '' }
  const [last, ...rest] = name.split(/[,،]/)
  // "Last, Jr., First" gives the last name "Last Jr."; the pieces keep their leading blanks, and
  // readAuthors trims them.
  if (rest.length) return { last: [last, ...rest.slice(0, -1)].join(''), first: rest.at(-1)! }
  const words = name.split(' ')
  // A lower-case word opens the last name, but not as the first word or the last: "First von Last"
  // gives "von Last" and "First". Without such a word only the final one is the last name, and a
  // single word has no first name.
  const particle = words.findIndex((word, at) => at > 0 && at < words.length - 1 && /^\p{Ll}/u.test(word))
  const start = particle > 0 ? particle : words.length - 1
  return { last: words.slice(start).join(' '), first: words.slice(0, start).join(' ') }
}

function sourceOf(type: string, tag: string, fields: Map<string, string>) {
  // Takes the first field that is filled, in the order given, so an empty author field falls
  // through to editor.
  const raw = (...names: string[]) => names.map(name => fields.get(name)).find(Boolean) ?? ''
  const first = (...names: string[]) => collapsed(withoutBraces(latexText(raw(...names))))
  // In an address these signs are its own, and only their backslashes are LaTeX.
  const address = (name: string) =>
    withoutBraces(raw(name).replace(/\\url\b|\\(?=[^A-Za-z])/g, '')).replace(/\s/g, '')
  // Used only when there is no url. A DOI that is already a web address stays as it is; a bare one
  // is put behind the resolver.
  const doi = address('doi')
  return {
    tag,
    type: Object.hasOwn(BIBTEX_TYPES, type) ? BIBTEX_TYPES[type] : 'misc',
    authors: readAuthors(raw('author', 'editor')),
    title: first('title'),
    year: first('year') || first('date').slice(0, 4),
    city: first('address', 'location'),
    publisher: first('publisher', 'institution', 'organization', 'school'),
    journal: first('journal', 'journaltitle'),
    bookTitle: first('booktitle'),
    volume: first('volume'),
    issue: first('number', 'issue'),
    pages: first('pages').replace('–', '-'),
    edition: first('edition'),
    url: address('url') || (doi && (/^https?:/i.test(doi) ? doi : DOI_RESOLVER + doi)),
    accessed: first('urldate'),
  }
}

export function writeBibTeX(sources: readonly CitationSource[]): string {
  return sources.map(writeEntry).join('\n\n')
}

function writeEntry(source: CitationSource): string {
  const authors = source.authors.map(({ last, first }) =>
    // Without braces, the words of an organisation would be read as first and last names.
    first ? `${last}, ${first}` : /\s/.test(last) ? `{${last}}` : last,
  )
  // City and issue go out as address and number, the names that sourceOf looks for first.
  const fields = {
    author: authors.filter(Boolean).join(' and '),
    title: source.title,
    year: source.year,
    publisher: source.publisher,
    address: source.city,
    journal: source.journal,
    booktitle: source.bookTitle,
    volume: source.volume,
    number: source.issue,
    pages: source.pages,
    edition: source.edition,
    url: source.url,
  }
  // Empty fields are left out. An address is not escaped, but its braces must still pair up.
  const lines = Object.entries(fields)
    .filter(([, value]) => value)
    .map(([name, value]) => `  ${name} = {${pairedBraces(name === 'url' ? value : escapeLatex(value))}}`)
  return `@${WRITTEN_TYPES[source.type]}{${source.tag},\n${lines.join(',\n')}\n}`
}

/** One brace without its partner would end the value, or swallow every entry after it. */
function pairedBraces(value: string): string {
  // Holds the positions of braces still waiting for a partner. In "a}b{c}" the first closing brace
  // finds none and is dropped, which leaves "ab{c}".
  const open: number[] = []
  const alone = new Set<number>()
  for (let at = 0; at < value.length; at++) {
    if (value[at] === '{') open.push(at)
    else if (value[at] === '}' && open.pop() === undefined) alone.add(at)
  }
  for (const at of open) alone.add(at)
  // Splitting by code units keeps the positions in step with the loop above; spreading the string
  // itself would count a surrogate pair as one.
  return alone.size ? [...value.split('')].filter((_, at) => !alone.has(at)).join('') : value
}
