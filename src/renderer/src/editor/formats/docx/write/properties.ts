// What a Word file says of itself: title, author and the like, and how long its text is.
import { elementsIn, escapeXml, PACKAGE_ROOT, type PackageWriter, type XmlElement } from '../../../../office'
import type { DocLayout } from '../../../pageLayout/model'
import type { Figures } from '../../records'
import { NO_AUTHOR, OWN_PROGRAM } from '../names'

const CORE = 'http://schemas.openxmlformats.org/package/2006/metadata/core-properties'
/**
 * This type lies in the package namespace, whereas the relationship of the extended properties
 * belongs to officeDocument.
 */
const CORE_RELATIONSHIP =
  'http://schemas.openxmlformats.org/package/2006/relationships/metadata/core-properties'
const EXTENDED = 'http://schemas.openxmlformats.org/officeDocument/2006/extended-properties'

export function addCoreProperties(pack: PackageWriter, layout: DocLayout, title: string): void {
  const type = 'application/vnd.openxmlformats-package.core-properties+xml'
  pack.addXml('docProps/core.xml', coreXml(layout, title), type)
  pack.relate(PACKAGE_ROOT, CORE_RELATIONSHIP, 'docProps/core.xml')
}

/**
 * Title, subject and the other optional entries leave no element when they are empty or absent.
 * The author falls back to NO_AUTHOR, so creator and last modifier are written in any case, and
 * with the same name.
 */
export function coreXml({ properties }: DocLayout, title: string): string {
  const { author = '', subject, keywords, comments, category, status } = properties ?? {}
  const name = author || NO_AUTHOR
  // Cut to whole seconds in UTC: 2031-04-05T06:07:08.123Z loses its last five characters, and the
  // Z is put back. Both moments below share this one reading of the clock, so a file never seems
  // changed after it was created.
  const now = `${new Date().toISOString().slice(0, 19)}Z`
  const element = (tag: string, text: string | undefined) =>
    text ? `<${tag}>${escapeXml(text)}</${tag}>` : ''
  // The xsi:type is demanded by the package standard for these two dates; its prefixes are
  // declared on the root element below.
  const moment = (tag: string) => `<dcterms:${tag} xsi:type="dcterms:W3CDTF">${now}</dcterms:${tag}>`
  return [
    `<cp:coreProperties xmlns:cp="${CORE}" xmlns:dc="http://purl.org/dc/elements/1.1/"`,
    ' xmlns:dcterms="http://purl.org/dc/terms/" xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance">',
    element('dc:title', title),
    element('dc:subject', subject),
    element('dc:creator', name),
    element('cp:keywords', keywords),
    element('dc:description', comments),
    element('cp:lastModifiedBy', name),
    moment('created'),
    moment('modified'),
    element('cp:category', category),
    element('cp:contentStatus', status),
    '</cp:coreProperties>',
  ].join('')
}

/** By Word's names. */
const namedFigures = ({ pages, words, letters, lettersAndBlanks, paragraphs }: Figures) => ({
  Pages: pages,
  Words: words,
  Characters: letters,
  CharactersWithSpaces: lettersAndBlanks,
  Paragraphs: paragraphs,
})

/** Other programs take the text of such fields from here. */
export function addFigures(pack: PackageWriter, figures: Figures | undefined): void {
  // Without figures the part is still written and related, but names the program alone.
  const all = Object.entries(figures ? namedFigures(figures) : {})
  const own = all.map(([name, figure]) => `<${name}>${figure}</${name}>`).join('')
  pack.addXml(
    'docProps/app.xml',
    `<Properties xmlns="${EXTENDED}">${own}<Application>${OWN_PROGRAM}</Application></Properties>`,
    'application/vnd.openxmlformats-officedocument.extended-properties+xml',
  )
  pack.relate(PACKAGE_ROOT, 'extended-properties', 'docProps/app.xml')
}

/** A file's own properties with the figures of the text as it is now; nobody counted its lines. */
export function withFigures(properties: XmlElement, figures: Figures): XmlElement {
  // Keyed by local name, so an element matches whatever prefix the file gives it.
  const now = new Map(Object.entries(namedFigures(figures)))
  // Figures are replaced only where the file already has their element: one without Paragraphs
  // gets none. Asking has() instead of testing the number lets a count of 0 replace an old one.
  // Other elements pass through in their order.
  const children = elementsIn(properties)
    .filter(({ local }) => local !== 'Lines')
    .map(one => (now.has(one.local) ? { ...one, children: [String(now.get(one.local))] } : one))
  // The element passed in stays as it was; changed children are copies too.
  return { ...properties, children }
}
