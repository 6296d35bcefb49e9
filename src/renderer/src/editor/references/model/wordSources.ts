// Word's bibliography sources: the XML that a Word file keeps its sources in, written and read.
import { escapeXml, parseXml, type XmlElement } from '../../../office/xml'
import { childNamed, elementsIn, textIn } from '../../../office/xmlReading'
import { CITATION_STYLES, type CitationStyleId } from './citationStyles'
import { type CitationSource, cleanSources, SOURCE_TYPES } from './sources'

const NAMESPACE = 'http://schemas.openxmlformats.org/officeDocument/2006/bibliography'

/** Elements in the order written, with the field each holds; read in the same order, the first non-empty wins. */
const ELEMENTS: [element: string, field: keyof CitationSource, only?: CitationSource['type']][] = [
  ['Title', 'title'],
  ['Year', 'year'],
  ['City', 'city'],
  ['Publisher', 'publisher'],
  ['JournalName', 'journal'],
  ['BookTitle', 'bookTitle', 'bookSection'],
  ['ConferenceName', 'bookTitle', 'conference'],
  ['Volume', 'volume'],
  ['Issue', 'issue'],
  ['Pages', 'pages'],
  ['Edition', 'edition'],
  ['URL', 'url'],
  ['YearAccessed', 'accessed'],
]
const ALSO_READ: [element: string, field: keyof CitationSource][] = [['PeriodicalTitle', 'journal']]

export function sourcesToWord(sources: readonly CitationSource[], style: string): string {
  const { xsl, word } = CITATION_STYLES.find(({ id }) => id === style) ?? CITATION_STYLES[0]
  return [
    '<?xml version="1.0" encoding="UTF-8" standalone="no"?>',
    `<b:Sources SelectedStyle="${escapeXml(xsl)}" StyleName="${escapeXml(word)}" Version="6"`,
    ` xmlns:b="${NAMESPACE}" xmlns="${NAMESPACE}">`,
    ...sources.map(writeSource),
    '</b:Sources>',
  ].join('')
}

function writeSource(source: CitationSource): string {
  const type = SOURCE_TYPES.find(({ id }) => id === source.type)?.word ?? 'Book'
  const people = source.authors.map(
    ({ last, first }) => `<b:Person>${element('Last', last)}${element('First', first)}</b:Person>`,
  )
  const authors = `<b:Author><b:Author><b:NameList>${people.join('')}</b:NameList></b:Author></b:Author>`
  return [
    '<b:Source>',
    `<b:Tag>${escapeXml(source.tag)}</b:Tag>`,
    `<b:SourceType>${type}</b:SourceType>`,
    people.length ? authors : '',
    ...ELEMENTS.map(([name, field, only]) =>
      !only || only === source.type ? element(name, String(source[field])) : '',
    ),
    '</b:Source>',
  ].join('')
}

function element(name: string, text: string): string {
  return text && `<b:${name}>${escapeXml(text)}</b:${name}>`
}

export function sourcesFromWord(xml: string): { sources: CitationSource[]; style: CitationStyleId | null } {
  const root = readRoot(xml)
  if (root?.local !== 'Sources') return { sources: [], style: null }
  return {
    sources: cleanSources(elementsIn(root).map(readSource)),
    style: styleNamed(root.attributes.SelectedStyle ?? ''),
  }
}

/** A damaged part of a Word file counts as no sources: the rest of the document still opens. */
function readRoot(xml: string): XmlElement | null {
  try {
    return parseXml(xml)
  } catch (error) {
    console.warn('[sources]', error)
    return null
  }
}

/** The longest name decides: one style sheet's name may begin another's. */
function styleNamed(selected: string): CitationStyleId | null {
  const lower = selected.toLowerCase()
  const found = CITATION_STYLES.filter(({ xsl }) => lower.includes(xsl.slice(1, -4).toLowerCase()))
  return found.sort((a, b) => b.xsl.length - a.xsl.length)[0]?.id ?? null
}

function readSource(source: XmlElement) {
  const type = childText(source, 'SourceType')
  const record: Record<string, unknown> = {
    tag: childText(source, 'Tag'),
    type: SOURCE_TYPES.find(({ word }) => word === type)?.id ?? 'misc',
    authors: peopleIn(source).map(person => ({
      last: childText(person, 'Last'),
      first: childText(person, 'First'),
    })),
  }
  for (const [name, field] of [...ELEMENTS, ...ALSO_READ]) record[field] ||= childText(source, name)
  return record
}

function peopleIn(element: XmlElement): XmlElement[] {
  return elementsIn(element).flatMap(child => (child.local === 'Person' ? [child] : peopleIn(child)))
}

function childText(element: XmlElement, local: string): string {
  const child = childNamed(element, local)
  return child ? textIn(child) : ''
}
