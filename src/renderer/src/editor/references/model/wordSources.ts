// Word's bibliography sources: the XML that a Word file keeps its sources in, written and read.
import { elementXml } from '../../../office/markup'
import { XML_HEAD } from '../../../office/package'
import { escapeXml, parseXml, type XmlElement } from '../../../office/xml'
import { childNamed, elementsIn, textIn } from '../../../office/xmlReading'
import { CITATION_STYLES, type CitationStyleId } from './citationStyles'
import { type CitationSource, cleanSource, cleanSources, SOURCE_TYPES } from './sources'

/**
 * Turns a list of sources into bibliography XML, reads such XML back, and merges an edited list
 * into XML that already exists. One table of elements and fields drives both writing and reading,
 * so an entry added there takes effect in both. What is read stays a loose record until the
 * cleaning functions of the sources model have passed it. The merge renders the old and the new
 * state of a source with the same writer and replaces just the elements that differ.
 */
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
/**
 * Read but not written. It comes after ELEMENTS, so it fills the journal only where JournalName
 * gave nothing.
 */
const ALSO_READ: [element: string, field: keyof CitationSource][] = [['PeriodicalTitle', 'journal']]

const styleOf = (style: string) => CITATION_STYLES.find(({ id }) => id === style) ?? CITATION_STYLES[0]

export function sourcesToWord(sources: readonly CitationSource[], style: string): string {
  const { xsl, word } = styleOf(style)
  return [
    '<?xml version="1.0" encoding="UTF-8" standalone="no"?>',
    `<b:Sources SelectedStyle="${escapeXml(xsl)}" StyleName="${escapeXml(word)}" Version="6"`,
    ` xmlns:b="${NAMESPACE}" xmlns="${NAMESPACE}">`,
    ...sources.map(writeSource),
    '</b:Sources>',
  ].join('')
}

/**
 * An unknown type goes out as Book. For a conference, bookTitle is written as ConferenceName and
 * BookTitle is skipped. The merge also parses this fragment by itself, without the root that
 * declares the prefix.
 */
function writeSource(source: CitationSource): string {
  const type = SOURCE_TYPES.find(({ id }) => id === source.type)?.word ?? 'Book'
  const people = source.authors.map(
    ({ last, first }) => `<b:Person>${element('Last', last)}${element('First', first)}</b:Person>`,
  )
  // The doubled Author is what the format asks for: the outer one holds the roles of contributors,
  // the inner one is the role of author.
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

/**
 * Empty text gives no element at all, so a cleared field shows up in the merge as an element that
 * is missing.
 */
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

/** The sources of today in the part that they came from: what it says of them beside the fields known here stays. */
export function changedSources(xml: string, sources: readonly CitationSource[], style: string): string {
  // Not caught here as in readRoot: XML that cannot be parsed throws to the caller.
  const root = parseXml(xml)
  // Keyed by the cleaned tag, since that is the one the sources in use carry. An element that
  // fails cleaning lands under undefined, matches no source and so drops out.
  const there = new Map(elementsIn(root).map(source => [cleanSource(readSource(source))?.tag, source]))
  const { xsl, word } = styleOf(style)
  const isSameStyle = (styleNamed(root.attributes.SelectedStyle ?? '') ?? CITATION_STYLES[0].id) === style
  const children = sources.map(source => changedSource(there.get(source.tag), source))
  // Compares by identity, which works because changedSource hands back the very element when
  // nothing differs. An added, removed or moved source counts as a change too.
  const isSame =
    children.length === root.children.length && children.every((one, i) => one === root.children[i])
  if (isSame && isSameStyle) return xml
  // The order matters: a declaration of the prefix in the root wins over the default one, and a
  // new style wins over the old attributes. New sources need the prefix even where the root lacked
  // it.
  const attributes = {
    'xmlns:b': NAMESPACE,
    ...root.attributes,
    ...(!isSameStyle && { SelectedStyle: xsl, StyleName: word }),
  }
  return XML_HEAD + elementXml({ ...root, attributes, children })
}

/**
 * The old element is cleaned before it is compared, so what cleaning alone alters is no edit. If
 * the year goes from 1999 to 2001, only Year differs: the old Year is taken out, the new one is
 * added at the end, and elements unknown here stay.
 */
function changedSource(there: XmlElement | undefined, source: CitationSource): XmlElement {
  const now = parseXml(writeSource(source))
  const was = there && cleanSource(readSource(there))
  if (!there || !was) return now
  const before = parseXml(writeSource(was))
  const textOf = (holder: XmlElement, name: string) => {
    const element = childNamed(holder, name)
    return element ? elementXml(element) : ''
  }
  // Names from both sides, so that a field just filled or just cleared is noticed as well.
  const names = new Set([before, now].flatMap(elementsIn).map(({ local }) => local))
  const changed = [...names].filter(name => textOf(before, name) !== textOf(now, name))
  if (!changed.length) return there
  const isChanged = (one: XmlElement | string) => typeof one !== 'string' && changed.includes(one.local)
  return {
    ...there,
    children: [...there.children.filter(one => !isChanged(one)), ...elementsIn(now).filter(isChanged)],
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
  // The slice drops the first character and the last four: "/ab.xsl" is looked for as "ab",
  // anywhere in the selected name.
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
  // The type restriction is ignored when reading, so a BookTitle wins over a ConferenceName
  // whatever the type. The assignment relies on childText giving an empty string for a missing
  // element.
  for (const [name, field] of [...ELEMENTS, ...ALSO_READ]) record[field] ||= childText(source, name)
  return record
}

/**
 * Finds persons at any depth, in document order, whatever elements wrap them.
 */
function peopleIn(element: XmlElement): XmlElement[] {
  return elementsIn(element).flatMap(child => (child.local === 'Person' ? [child] : peopleIn(child)))
}

function childText(element: XmlElement, local: string): string {
  const child = childNamed(element, local)
  return child ? textIn(child) : ''
}
