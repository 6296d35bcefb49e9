// BibTeX: the sources of reference managers, read and written.
import { type CitationSource, cleanSources, readAuthor, type SourceTypeId } from './sources'
import { collapsed } from './texts'

const DOI_RESOLVER = 'https://doi.org/'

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

const WRITTEN_TYPES: Record<SourceTypeId, string> = {
  book: 'book',
  bookSection: 'incollection',
  article: 'article',
  conference: 'inproceedings',
  report: 'techreport',
  website: 'online',
  misc: 'misc',
}

const NO_SOURCES = ['comment', 'string', 'preamble']

/** Sources from BibTeX text; entries without a usable key are left out. */
export function parseBibTeX(text: string): CitationSource[] {
  const sources: unknown[] = []
  const start = /@(\w+)\s*\{/g
  const key = /\s*([^,\s]+)\s*,/y
  for (let entry = start.exec(text); entry; entry = start.exec(text)) {
    const type = entry[1].toLowerCase()
    const end = entryEnd(text, start.lastIndex)
    key.lastIndex = start.lastIndex
    const named = NO_SOURCES.includes(type) ? null : key.exec(text)
    if (named && key.lastIndex <= end)
      sources.push(sourceOf(type, named[1], readFields(text.slice(key.lastIndex, end))))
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
  let depth = 1
  for (let at = from; at < text.length; at++) {
    if (text[at] === '{') depth++
    else if (text[at] === '}' && --depth === 0) return at
  }
  return -1
}

function readFields(body: string): Map<string, string> {
  const fields = new Map<string, string>()
  const name = /(?<![\w-])(\w+)\s*=\s*/g
  for (let field = name.exec(body); field; field = name.exec(body)) {
    const from = name.lastIndex
    const opening = body[from]
    const start = opening === '{' || opening === '"' ? from + 1 : from
    const found =
      opening === '{' ? closingBrace(body, start) : body.indexOf(opening === '"' ? '"' : ',', start)
    const end = found < 0 ? body.length : found
    fields.set(field[1].toLowerCase(), collapsed(body.slice(start, end).replace(/[{}]/g, '')))
    name.lastIndex = end
  }
  return fields
}

function sourceOf(type: string, tag: string, fields: Map<string, string>) {
  const first = (...names: string[]) => names.map(name => fields.get(name)).find(Boolean) ?? ''
  const doi = first('doi')
  return {
    tag,
    type: Object.hasOwn(BIBTEX_TYPES, type) ? BIBTEX_TYPES[type] : 'misc',
    authors: first('author', 'editor')
      .split(/\s+and\s+/i)
      .filter(Boolean)
      .map(readAuthor),
    title: first('title'),
    year: first('year') || first('date').slice(0, 4),
    city: first('address', 'location'),
    publisher: first('publisher', 'institution', 'organization'),
    journal: first('journal', 'journaltitle'),
    bookTitle: first('booktitle'),
    volume: first('volume'),
    issue: first('number', 'issue'),
    pages: first('pages').replace('--', '-'),
    edition: first('edition'),
    url: first('url') || (doi && (/^https?:/i.test(doi) ? doi : DOI_RESOLVER + doi)),
    accessed: first('urldate'),
  }
}

export function writeBibTeX(sources: readonly CitationSource[]): string {
  return sources.map(writeEntry).join('\n\n')
}

function writeEntry(source: CitationSource): string {
  const authors = source.authors.map(({ last, first }) => [last, first].filter(Boolean).join(', '))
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
  const lines = Object.entries(fields)
    .filter(([, value]) => value)
    .map(([name, value]) => `  ${name} = {${pairedBraces(value)}}`)
  return `@${WRITTEN_TYPES[source.type]}{${source.tag},\n${lines.join(',\n')}\n}`
}

/** One brace without its partner would end the value, or swallow every entry after it. */
function pairedBraces(value: string): string {
  const open: number[] = []
  const alone = new Set<number>()
  for (let at = 0; at < value.length; at++) {
    if (value[at] === '{') open.push(at)
    else if (value[at] === '}' && open.pop() === undefined) alone.add(at)
  }
  for (const at of open) alone.add(at)
  return alone.size ? [...value.split('')].filter((_, at) => !alone.has(at)).join('') : value
}
