// A Word file as a package: its parts by what they are, wherever they stand in it, each parsed once.

import {
  type Archive,
  childrenNamed,
  elementsIn,
  PACKAGE_ROOT,
  parseXml,
  type Relationship,
  readRelationships,
  type XmlElement,
} from '../../../../office'
import type { Element } from './elements'

type DocxFault = 'not_docx' | 'damaged' | 'too_large'

class DocxError extends Error {
  constructor(readonly reason: DocxFault) {
    super(reason)
  }
}

/** Some five thousand pages. What is longer would fill the memory before it was a document. */
const MOST_XML = 120 * 2 ** 20 // bytes of one part
const MOST_ELEMENTS = 3_000_000

/** Where the parts stand when the relationships do not say it. */
const USUAL: Record<string, string> = {
  officeDocument: 'word/document.xml',
  styles: 'word/styles.xml',
  numbering: 'word/numbering.xml',
  settings: 'word/settings.xml',
  theme: 'word/theme/theme1.xml',
  comments: 'word/comments.xml',
  commentsExtended: 'word/commentsExtended.xml',
  footnotes: 'word/footnotes.xml',
  endnotes: 'word/endnotes.xml',
  'core-properties': 'docProps/core.xml',
  'extended-properties': 'docProps/app.xml',
}

export interface WordFile {
  archive: Archive
  document: XmlElement
  body: XmlElement
  relationships: ReadonlyMap<string, Relationship>
  /** The part of that kind, by the relationships of the document or of the package. */
  nameOf: (kind: string) => string
  part: (kind: string) => Element
  /** By its name. */
  parsed: (name: string) => Element
}

export function openFile(archive: Archive): WordFile {
  const top = [...readRelationships(archive, PACKAGE_ROOT).values()]
  const main = nameIn(archive, top, 'officeDocument')
  const xml = partText(archive, main)
  if (xml === undefined) throw new DocxError('not_docx')
  let document: XmlElement
  try {
    document = parseXml(xml, MOST_ELEMENTS)
  } catch (error) {
    console.warn('[docx]', error)
    throw new DocxError('damaged')
  }
  const body = bodyOf(document)
  if (!body) throw new DocxError('not_docx')
  const relationships = readRelationships(archive, main)
  const own = [...relationships.values()]
  const nameOf = (kind: string) => nameIn(archive, [...own, ...top], kind)
  const parts = new Map<string, Element>()
  const byName = (name: string) => {
    if (!parts.has(name)) parts.set(name, parsed(archive, name))
    return parts.get(name)
  }
  const part = (kind: string) => byName(nameOf(kind))
  return { archive, document, body, relationships, nameOf, part, parsed: byName }
}

/** Files that a program has put together may have several: they follow each other, on the page setup of the last. */
export function bodyOf(document: XmlElement): Element {
  const bodies = childrenNamed(document, 'body')
  if (bodies.length < 2) return bodies[0]
  const all = bodies.flatMap(elementsIn)
  const last = all.findLast(({ local }) => local === 'sectPr')
  return { ...bodies[0], children: all.filter(one => one.local !== 'sectPr' || one === last) }
}

function nameIn(archive: Archive, relationships: readonly Relationship[], kind: string): string {
  const found = relationships.find(one => one.kind === kind && archive.has(one.target))
  return found?.target ?? USUAL[kind]
}

export function partText(archive: Archive, name: string): string | undefined {
  // What it declares saves unpacking it; what it holds may be more.
  if (archive.sizeOf(name) > MOST_XML) throw new DocxError('too_large')
  if ((archive.bytes(name)?.length ?? 0) > MOST_XML) throw new DocxError('too_large')
  return archive.text(name)
}

/** A part that is missing or damaged says nothing; the others still make a document. */
function parsed(archive: Archive, name: string): Element {
  const xml = partText(archive, name)
  if (!xml) return undefined
  try {
    return parseXml(xml, MOST_ELEMENTS)
  } catch (error) {
    console.warn('[docx]', name, error)
    return undefined
  }
}
