// Word files, read into a document with its layout and comments. Runs in a worker as well as in a page.
//
// `wordFile.ts` opens the package. `blocks.ts` walks through its text, `paragraph.ts` and `inline.ts` read one paragraph, and
// `reading.ts` knows what holds where they stand. What files of other programs mean otherwise is a line in `dialects.ts`.

import { readSensitivity } from '../../../../lib/sensitivity'
import {
  type Archive,
  attribute,
  type Carried,
  childrenNamed,
  dataUrl,
  elementsIn,
  elementXml,
  gatherWhole,
  isHarmless,
  namesBySign,
  openArchive,
  openParts,
  PACKAGE_ROOT,
  packAsRead,
  readRelationships,
  relationshipsPart,
  writeArchive,
  type XmlElement,
} from '../../../../office'
import { OWN_THEME } from '../../../../themes/themePart'
import { DEFAULT_LAYOUT, type DocLayout, NEW_LAYOUT, sanitizeLayout } from '../../../pageLayout/model'
import { withMadeTables } from '../../../references/model/following'
import { withNumbersOfText } from '../../../references/model/renumbered'
import { sourcesFromWord } from '../../../references/model/wordSources'
import type { DocumentJson, NodeJson } from '../../../schema/json'
import {
  containerSide,
  HOME_SIDE,
  isCell,
  isParagraph,
  isSublist,
  isTranslated,
  isTurnedNumber,
  letteredSide,
  ownSide,
  type Side,
  sublistSide,
  tellingText,
  textOf,
  visitSides,
  withDirections,
  withEmptySides,
} from '../../../schema/sides'
import { type NamedStyle, withStyleAlignment } from '../../../styles/model'
import { withOpenHeadings } from '../../pageTops'
import type { CommentThread, ParsedDocument } from '../../records'
import { withResultTexts } from '../../tableResults'
import { freeWholeBlocks } from '../../wholeBlocks'
import { readPageBorders, readPageFill, readWatermark } from '../design'
import { drawEquations } from '../equations'
import { lineRoom } from '../lineRoom'
import { OWN_PROGRAM } from '../names'
import { withSparesBack } from '../spares/putBack'
import {
  type BandName,
  bandSettings,
  type HeaderFooterBand,
  lostBands,
  type NamedBand,
  readHeaderFooter,
  referencesOf,
} from './bands'
import { readBlocks } from './blocks'
import { carryPages, nameSections, WORD_NAMESPACE } from './carriedPages'
import { readComments } from './comments'
import { markCountedLists } from './countedLists'
import { designSettings, namedStyles } from './design'
import { type Dialect, OWN, RESAVED, WORD } from './dialects'
import { type PartPicture, pictureIn } from './drawings'
import { allNamed, child, colorOf, type Element, pixels } from './elements'
import { fileLooks } from './fileLooks'
import { headingNumbers, lineLists, numberLevels } from './headingNumbers'
import { Headings } from './headings'
import { LIMITS, type Limit, shapesNamed } from './limits'
import { ListCounter, readNumbering } from './numbering'
import { OwnStyles } from './ownStyles'
import { mainPaper } from './paper'
import { readThemeFonts } from './properties'
import { gathered, type NotePart, ownText, type PictureAddress, type Reading } from './reading'
import { settleReferences } from './references'
import {
  beginsDocument,
  breakKind,
  coreProperties,
  fileSettings,
  isForMerge,
  isForm,
  noteSettings,
  pageSettings,
  readColumns,
} from './sections'
import { sequencesIn } from './sequences'
import { Sources } from './sources'
import { baseLook, freeText, isUnhyphenated, readStyles } from './styles'
import { isMostlyRtl } from './textSide'
import { bodyOf, openFile, partText, type WordFile } from './wordFile'

export type { WordFile }
export { lineLists }

const embedded: PictureAddress = ({ type, bytes }) => dataUrl(type, bytes)

/** Throws a `DocxError` or the archive's own error for what is no Word file. */
export async function readDocx(data: Uint8Array, addressOf = embedded): Promise<ParsedDocument> {
  const file = openFile(withSparesBack(openArchive(data)))
  const { reading, threads } = prepare(file, addressOf)
  const text = withResultTexts(await readText(file, reading))
  const custom = file.archive.bytes('docProps/custom.xml')
  const sensitivity =
    custom && (await readSensitivity({ 'docProps/custom.xml': custom as Uint8Array<ArrayBuffer> }))
  const layout = sanitizeLayout({ ...layoutOf(file, reading), ...(sensitivity && { sensitivity }) })
  if (reading.dialect.closesTops && !layout.fullPages) freeWholeBlocks(text)
  const doc = withMadeTables(withOpenHeadings(text, layout), layout, sequencesIn(file.body))
  const pages = pagesOf(file, reading, layout)
  const original = reading.dialect.isKept ? keptFile(file, reading, threads, pages) : null
  const asRead = original && packAsRead({ content: doc, layout, comments: threads }, signsOf(reading))
  if (reading.dialect.linesFollowLetters) leaveTurnedLines(doc)
  if (!reading.dialect.isKept) leaveFollowedSides(doc, layout.namedStyles)
  const carried = asRead ? { parts: writeArchive([]), anchors: null, ...pages, original, asRead } : pages
  return {
    content: withNumbersOfText(doc, layout.citationStyle),
    layout,
    ...warningsOf(reading, Boolean(pages)),
    isSigned: [...readRelationships(file.archive, PACKAGE_ROOT).values()].some(
      ({ kind }) => kind === 'origin',
    ),
    comments: threads,
    ...(carried && { carried }),
  }
}

/** Of the pictures by their addresses, as `packAsRead` has them. */
const signsOf = ({ archive, pictures }: Reading) =>
  new Map([...pictures.known].flatMap(([part, { src }]) => (src ? [[src, `#${archive.signOf(part)}`]] : [])))

async function readText({ body }: WordFile, reading: Reading): Promise<DocumentJson> {
  reading.looks = fileLooks(body, reading)
  const content = readBlocks(body, reading)
  const doc: DocumentJson = { type: 'doc', content: content.length ? content : [{ type: 'paragraph' }] }
  await drawEquations(reading.equations)
  reading.pointComments.anchor(doc)
  settleReferences(doc)
  if (reading.dialect.endsPagesOnce) joinPageEnds(doc, reading, sectionsOf(body, reading))
  keepListSides(doc, reading.dialect.paragraphsHaveSides)
  keepLeftToRight(doc)
  return doc
}

/** Without the page breaks in whose paragraph a section ends, where the next one begins a page itself. */
function joinPageEnds(doc: DocumentJson, reading: Reading, sections: readonly XmlElement[]): void {
  const needless = new Set(
    reading.sections.flatMap(({ pageEnd }, i) =>
      pageEnd && breakKind(sections[i + 1]) !== 'continuous' ? [pageEnd] : [],
    ),
  )
  if (needless.size) doc.content = doc.content.filter(node => !needless.has(node))
}

/** A Word file beside the document that it makes. */
export interface FileWithSources extends WordFile {
  content: DocumentJson
  layout: Partial<DocLayout>
  comments: readonly CommentThread[]
  reading: Reading
  sources: Sources
}

/** The document that another text of the file makes, but for its pictures. Comments of the file keep their ids. */
export async function readAgain(file: FileWithSources, document: XmlElement): Promise<DocumentJson> {
  const again = { ...file, document, body: bodyOf(document) ?? file.body }
  const { reading } = prepare(again, () => '', true, file.reading.mostlyRtl)
  const { comments, otherContents: formerOthers } = file.reading
  return readText(again, { ...reading, comments, formerOthers })
}

/** For a file that is written again: also tells what each part of the document came from. Pictures have signs for addresses. */
export async function readWithSources(archive: Archive): Promise<FileWithSources> {
  const file = openFile(archive)
  const sources = new Sources()
  const { reading, threads } = prepare(file, (_picture, part) => `#${archive.signOf(part)}`, true)
  reading.place.sources = sources
  const content = await readText(file, reading)
  const layout = sanitizeLayout(layoutOf(file, reading))
  nameSections(reading, '')
  return { ...file, content, layout, comments: threads, reading, sources }
}

/** What the styles and the theme of a file come to. */
export function readDesign(archive: Archive) {
  const file = openFile(archive)
  const { reading } = prepare(file, () => '')
  const theme = partText(archive, file.nameOf('theme')) ?? ''
  return { ...file, reading, layout: sanitizeLayout(designSettings(theme, reading)) }
}

/**
 * In a file each paragraph may say which way it runs, whatever is written in it; a list here goes by its first letter, or by the one
 * that it stands in. Files of this program say it of those alone that run otherwise.
 */
function keepListSides(doc: NodeJson, isAllSaid: boolean): void {
  const visit = (node: NodeJson, parent = '', around?: Side) => {
    let inside = around
    if (node.type === 'bulletList' || node.type === 'orderedList') {
      const side = firstParagraph(node)?.attrs?.dir === 'rtl' ? 'rtl' : 'ltr'
      const seen = sublistSide(node.type, null, parent, around) ?? containerSide(null, tellingText(node))
      const isSaid = isAllSaid || (isSublist(node.type, parent) && !!letteredSide(null, textOf(node)))
      if (isSaid && (side !== seen || (isAllSaid && side === 'rtl')))
        node.attrs = { ...node.attrs, dir: side }
      inside = side
    }
    for (const child of node.content ?? []) visit(child, node.type, inside)
  }
  visit(doc)
}

const firstParagraph = (node: NodeJson): NodeJson | undefined =>
  isParagraph(node.type) ? node : node.content?.map(firstParagraph).find(found => found)

/** A line of digits that the file runs from the left says so where it would follow Arabic text around it. */
function keepLeftToRight(doc: DocumentJson): void {
  visitSides(doc, (node, side) => {
    if (!isParagraph(node.type)) return side
    if (side === 'rtl') node.attrs = { ...node.attrs, dir: 'ltr' }
    return 'ltr'
  })
}

/** Lines that a tracked translation has turned go by their letters: once it is refused, they run from the left again. */
function leaveTurnedLines(node: NodeJson): void {
  const { type, attrs, content = [] } = node
  if (!isParagraph(type)) content.forEach(leaveTurnedLines)
  else if (attrs?.dir === 'rtl' && !attrs.formerLook && isTranslated(node)) {
    const { dir: _dir, ...others } = attrs
    node.attrs = others
  }
}

/** Empty ones, and the figures of tables. */
function linesWithoutLetters(node: NodeJson, parent = ''): NodeJson[] {
  const { type, attrs, content = [] } = node
  if (!isParagraph(type)) return content.flatMap(child => linesWithoutLetters(child, type))
  const text = isCell(parent) ? textOf(node) : ''
  return !attrs?.formerLook && (text ? !ownSide(null, text) : !content.length) ? [node] : []
}

/** For other programs, files say of these lines too how they run. Here they follow the text around them until they have letters. */
function leaveFollowedSides(doc: DocumentJson, styles: readonly NamedStyle[] = []): void {
  const lines = linesWithoutLetters(doc)
  const said = lines.map(({ attrs }) => attrs)
  for (const line of lines) {
    const { dir: _dir, ...others } = line.attrs ?? {}
    line.attrs = others
  }
  const aligned = withStyleAlignment(doc, styles)
  const shown = linesWithoutLetters(aligned)
  const usual = linesWithoutLetters(withEmptySides(withDirections(aligned, HOME_SIDE), HOME_SIDE))
  const isTextAligned = /^(left|center)$/.test(styles.find(({ id }) => id === 'p')?.align ?? '')
  lines.forEach((line, i) => {
    const dir = said[i]?.dir
    const textAlign = shown[i].attrs?.textAlign
    const is = usual[i].attrs ?? {}
    if (dir && (dir !== is.dir || textAlign !== is.textAlign)) line.attrs = said[i]
    // A number that reads from the left had to say at which side it stands, unless the style has another.
    else if (
      !isTextAligned &&
      dir === 'ltr' &&
      textAlign === 'right' &&
      isTurnedNumber(textOf(line), line.attrs)
    )
      delete line.attrs!.textAlign
  })
}

/** Tracked changes that stand in the file alone. */
const UNTOLD_CHANGES = ['tblPrChange', 'trPrChange', 'tcPrChange', 'sectPrChange']

const EMPTY_TEXT = 100 // px: the least that tables are fitted to

/** A file that is kept beside its document is without the sources, which the document has itself. */
function prepare(file: WordFile, addressOf: PictureAddress, isKept = false, wasMostlyRtl?: boolean) {
  const { archive, body, part } = file
  const themePart = part('theme')
  const theme = readThemeFonts(themePart)
  const styles = readStyles(part('styles'), theme)
  const dialect = dialectOf(file)
  if (hasWholeText(part, dialect)) freeText(styles)
  const { threads, byNumber } = readComments(part('comments'), part('commentsExtended'))
  const mostlyRtl = wasMostlyRtl ?? isMostlyRtl(body, styles, part('settings'))
  const normalBase = baseLook(styles, styles.defaultPara, mostlyRtl)
  const { section, hasOthers } = mainPaper(body)
  const numbering = readNumbering(part('numbering'), styles)
  const headings = new Headings(body, styles, dialect.stylesNameHeadings, mostlyRtl)
  if (dialect.listsGoOn) markCountedLists(body, numbering, styles, headings)
  let asksInMerge: boolean | undefined // asked for by few files
  const reading: Reading = {
    ...gathered(numbering, addressOf),
    archive,
    styles,
    ownStyles: new OwnStyles(styles, dialect),
    theme,
    numbering,
    dialect,
    mostlyRtl,
    section,
    textWidth: textWidth(section),
    lines: linesOf(file),
    normalBase,
    headings,
    comments: byNumber,
    notes: { footnote: readNotes(file, 'footnotes'), endnote: readNotes(file, 'endnotes') },
    looks: [],
    isForm: isForm(part('settings'), body),
    asksInMerge: () => (asksInMerge ??= dialect.keepsFields || isForMerge(part('settings'), body)),
    inBand: false,
    mergeValueNames: new Set(),
    sourceTags: isKept ? null : new Set(sourcesIn(archive).importedSources?.map(({ tag }) => tag)),
    place: {
      ...ownText({ normalBase }, new ListCounter(numbering)),
      relationships: file.relationships,
      inNote: false,
      depth: 0,
    },
  }
  if (hasOthers) reading.limits.add('otherPaper')
  if (allNamed(body, ...UNTOLD_CHANGES).length) reading.limits.add('otherLooks')
  return { reading, threads }
}

/** Other programs keep the theme and put in their own name. Files of this one once named none. */
function dialectOf({ part }: WordFile): Dialect {
  const [writer = OWN_PROGRAM] = child(part('extended-properties'), 'Application')?.children ?? []
  const isBegunHere = attribute(part('theme'), 'name') === OWN_THEME
  if (isBegunHere && writer === OWN_PROGRAM) return OWN
  const isLibreOffice = String(writer).startsWith('LibreOffice')
  return {
    ...(isBegunHere ? RESAVED : WORD),
    renamesStyles: isLibreOffice,
    tellsLanguages: isBegunHere && isLibreOffice, // Word names one for most of what is typed there
    endsPagesOnce: isLibreOffice,
    repeatsFields: isLibreOffice,
  }
}

/** Whether the style of all text speaks for the pages that the document has here. */
export const hasWholeText = (part: WordFile['part'], { closesTops }: Dialect): boolean =>
  closesTops && child(part('settings'), 'mirrorMargins') !== undefined

function textWidth(section: Element): number {
  const px = (name: string, side: string, twips: number) =>
    pixels(attribute(child(section, name), side)) ?? twips / 15
  const width = px('pgSz', 'w', 12240) - px('pgMar', 'left', 1440) - px('pgMar', 'right', 1440)
  return Math.max(EMPTY_TEXT, width)
}

/** In px, of each section. */
function linesOf({ body, part }: WordFile): number[] {
  const layout: DocLayout = {
    ...DEFAULT_LAYOUT,
    ...(child(part('settings'), 'gutterAtTop') && { gutterPos: 'top' }),
  }
  const former = new Set(allNamed(body, 'sectPrChange').flatMap(elementsIn))
  return allNamed(body, 'sectPr')
    .filter(section => !former.has(section))
    .map(section => {
      const page = { pgSz: child(section, 'pgSz'), pgMar: child(section, 'pgMar') }
      return lineRoom({ columns: readColumns(section) }, page, layout) / 15
    })
}

function readNotes({ archive, nameOf, part }: WordFile, kind: string): NotePart {
  const root = part(kind)
  const notes = childrenNamed(root, kind.slice(0, -1)).filter(note =>
    ['', 'normal'].includes(attribute(note, 'type')),
  )
  return {
    notes: new Map(notes.map(note => [attribute(note, 'id'), note])),
    relationships: root ? readRelationships(archive, nameOf(kind)) : new Map(),
    texts: new Map(),
  }
}

function layoutOf(file: WordFile, reading: Reading): Partial<DocLayout> {
  const { archive, document, relationships, nameOf, part } = file
  const { styles, dialect } = reading
  const layout: Partial<DocLayout> = {
    ...NEW_LAYOUT,
    ...(dialect.fillsPages && { fullPages: true }),
    ...(!dialect.closesTops && { spaceAtTops: true, cellLines: true }),
    ...designSettings(partText(archive, nameOf('theme')) ?? '', reading),
  }
  const numbers = headingNumbers(reading)
  if (numbers.length) layout.headingNumbers = numbers
  const levels = numberLevels(reading)
  if (levels.length) layout.numberLevels = levels
  if (reading.looks.length) layout.fileLooks = reading.looks
  const named = namedStyles(reading)
  if (named.length) layout.namedStyles = named
  const color = colorOf(attribute(child(document, 'background'), 'color'))
  if (color && color.toUpperCase() !== '#FFFFFF') layout.pageColor = color

  const sections = sectionsOf(file.body, reading)
  const last = sections.at(-1)
  if (!last) return layout
  reading.sections.forEach(({ node }, i) => {
    node.attrs.kind = breakKind(sections[i + 1])
    if (dialect.joinsDocuments && beginsDocument(sections[i + 1])) node.attrs.numbersAnew = true
  })
  const pictureOf = (name: string) => {
    const picture: PartPicture | undefined = pictureIn(name, archive)
    return picture && dataUrl(picture.type, picture.bytes)
  }
  const settings = part('settings')
  const properties = coreProperties(part('core-properties'))
  return {
    ...layout,
    pageFill: readPageFill(document, relationships, pictureOf) ?? undefined,
    pageBorder: readPageBorders(ofLastPages(sections)) ?? undefined,
    watermark: watermarkIn(file, pictureOf, reading.textWidth) ?? undefined,
    ...fileSettings(settings, isUnhyphenated(styles), reading.isForm),
    ...(properties && { properties }),
    ...bandSettings(
      bandsOf(file, sections, 'header', reading).shown,
      bandsOf(file, sections, 'footer', reading).shown,
    ),
    ...pageSettings(reading.section ?? last, sections[0]),
    columns: readColumns(last),
    notes: noteSettings(last, settings),
    ...sourcesIn(archive),
  }
}

/** A page has the border of the section that begins it: a continuous one may say nothing of it. */
const ofLastPages = (sections: readonly XmlElement[]): XmlElement =>
  sections.findLast((section, i) => !i || breakKind(section) !== 'continuous')!

/** The properties of each, the last one's from the end of the text; none for a file without that one. */
function sectionsOf(body: XmlElement, reading: Reading): XmlElement[] {
  const last = child(body, 'sectPr')
  return last ? [...reading.sections.map(({ properties }) => properties), last] : []
}

function pagesOf(file: WordFile, reading: Reading, layout: Partial<DocLayout>): Carried | undefined {
  const sections = sectionsOf(file.body, reading)
  const isUsual = file.document.attributes['xmlns:w'] === WORD_NAMESPACE
  const { carried, isCarried } =
    isUsual && sections.length
      ? carryPages(file, reading, sections, layout)
      : { carried: undefined, isCarried: undefined }
  const hasOwnBands = isCarried?.header || isCarried?.footer
  if (reading.dialect.setsBands && !hasOwnBands) partByPages(reading, sections)
  for (const name of ['header', 'footer'] as const) {
    if (!isCarried?.[name]) noteLostBands(bandsOf(file, sections, name, reading), name, reading)
  }
  return carried
}

/** Documents in one text whose pages are alike need no sections here: page breaks parted them when the file was written. */
function partByPages({ sections }: Reading, properties: readonly XmlElement[]): void {
  const pageOf = (section: XmlElement) =>
    ['pgSz', 'pgMar', 'cols', 'vAlign'].map(name => {
      const own = child(section, name)
      return own && elementXml(own)
    })
  sections.forEach(({ node }, i) => {
    const { numbersAnew, trackBlock } = node.attrs
    if (!numbersAnew || pageOf(properties[i]).join() !== pageOf(properties[i + 1]).join()) return
    Object.assign(node, { type: 'pageBreak', attrs: { numbersAnew, trackBlock } })
  })
}

/** Relationships to what no longer holds, such as signatures, and to what may do harm. */
const NOT_KEPT = ['thumbnail', 'origin', 'vbaProject']
const TEMPLATE = 'attachedTemplate'

const LARGE = 2 ** 16 // bytes of a part that is not to be stored a second time

/** Null for what is written anew in any case. */
function keptFile(
  { archive, document, nameOf }: WordFile,
  { pictures }: Reading,
  threads: readonly CommentThread[],
  pages: Carried | undefined,
): Uint8Array | null {
  if (document.attributes['xmlns:w'] !== WORD_NAMESPACE) return null
  const main = nameOf('officeDocument')
  const settings = nameOf('settings')
  const isRemote = [...readRelationships(archive, settings).values()].some(
    ({ kind, target }) => kind === TEMPLATE && !isHarmless(kind, target),
  )
  const xml = isRemote && archive.text(settings)?.replace(/<w:attachedTemplate\b[^>]*\/>/, '')
  const ledTo = archive.names
    .filter(part => part !== main && archive.has(relationshipsPart(part)))
    .flatMap(part => [...readRelationships(archive, part).values()].map(({ target }) => target))
  const inText = [...pictures.known].flatMap(([part, { src }]) =>
    src && !ledTo.includes(part) ? [part] : [],
  )
  const inPages = namesBySign(openParts(pages))
  const held = archive.names.filter(
    part => archive.sizeOf(part) > LARGE && (inText.includes(part) || inPages.has(archive.signOf(part))),
  )
  const changed = new Map(xml ? [[settings, xml]] : [])
  const parts = sourceParts(archive)
    .slice(0, -1) // the last one holds
    .map(({ name }) => name)
  const kinds = isRemote ? [...NOT_KEPT, TEMPLATE] : NOT_KEPT
  return gatherWhole(archive, { kinds, parts, held, changed, about: threads.map(({ id }) => id) })
}

interface Bands {
  /** The last section's own or, where it has none, that of the nearest section before it. */
  shown: HeaderFooterBand
  all: NamedBand[]
}

function noteLostBands({ shown, all }: Bands, name: BandName, { limits, skipped }: Reading): void {
  if (all.some(({ band }) => band.hasPictures)) limits.add('bandPictures')
  if (shown.hasLines) limits.add('bandLines')
  skipped.names.push(...lostBands(name, shown, all))
}

function bandsOf(
  file: WordFile,
  sections: readonly XmlElement[],
  name: BandName,
  { dialect, styles }: Reading,
): Bands {
  const hasEven = child(file.part('settings'), 'evenAndOddHeaders') !== undefined
  const all = [...sections].reverse().flatMap(section =>
    referencesOf(section, name).flatMap((reference): NamedBand[] => {
      const type = attribute(reference, 'type') || 'default'
      const target = file.relationships.get(attribute(reference, 'id'))?.target
      const isShown = type === 'first' ? child(section, 'titlePg') : type !== 'even' || hasEven
      return target && isShown
        ? [{ type, band: readHeaderFooter(file.parsed(target), styles, dialect.keepsFields) }]
        : []
    }),
  )
  const shown = all.find(({ type }) => type === 'default')?.band ?? readHeaderFooter(undefined, styles)
  return { shown, all }
}

function watermarkIn(
  { archive, relationships, parsed }: WordFile,
  pictureOf: (part: string) => string | undefined,
  textWidth: number,
) {
  for (const { kind, target } of relationships.values()) {
    const header = kind === 'header' ? parsed(target) : undefined
    const mark =
      header && readWatermark(header, readRelationships(archive, target), pictureOf, textWidth * 0.75)
    if (mark) return mark
  }
  return null
}

function sourcesIn(archive: Archive): Partial<DocLayout> {
  const { sources, style } = sourceParts(archive).at(-1) ?? {}
  return sources ? { importedSources: sources, ...(style && { citationStyle: style }) } : {}
}

export const sourceParts = (archive: Archive) =>
  archive.names
    .filter(name => /^customXml\/item\d+\.xml$/.test(name))
    .map(name => ({ name, ...sourcesFromWord(partText(archive, name) ?? '') }))
    .filter(({ sources }) => sources.length > 0)

/** Arabic, in words that the interface table knows with their number. */
function warningsOf({ skipped: { shapes, names }, limits }: Reading, hasPages: boolean) {
  const kindOf = (limit: Limit) => {
    if (limit === 'controls') return 'unseen'
    return limit === 'bandShapes' || (limit === 'otherPaper' && hasPages) ? 'differing' : 'missing'
  }
  const named = (kind: string) =>
    [...limits].filter(limit => kindOf(limit) === kind).map(name => LIMITS[name])
  return {
    warnings: [...(shapes ? [shapesNamed(shapes)] : []), ...names, ...named('missing')],
    differing: named('differing'),
    unseen: named('unseen'),
  }
}
