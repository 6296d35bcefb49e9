// The settings that were changed here, written into the file's own: the others stay as they were.
import {
  attribute,
  childrenNamed,
  elementsIn,
  elementXml,
  parseXml,
  XML_HEAD,
  type XmlElement,
} from '../../../../office'
import { cleanDesign } from '../../../design'
import { type BandKind, cleanColumns, DEFAULT_LAYOUT, type DocLayout } from '../../../pageLayout/model'
import {
  cleanCarriedPages,
  keepsFirstPages,
  PAGE_KINDS,
  SETUP_FIELDS,
  settingsNow,
} from '../../../pageLayout/model/carried'
import { turnedPaper, unmovedBands } from '../../../pageLayout/model/ownPage'
import type { DocumentJson } from '../../../schema/json'
import { mostlyRtl } from '../../cssTerms'
import { type Section, sectionsOf } from '../../sections'
import { elementsFrom, withElements } from '../elementOrder'
import { PAGE_WAYS_ADDRESS } from '../names'
import type { FileWithSources } from '../read'
import { allNamed, child, isOn } from '../read/elements'
import { breakKind, readColumns } from '../read/sections'
import { isMostlyRtl, textSideXml } from '../read/textSide'
import { backgroundXml } from '../write'
import { emptyBand, ownBands } from '../write/bands'
import { type DocxWriteContext, MAIN_PART, TextPart, WORD, wordType } from '../write/context'
import { noteSettingsXml } from '../write/notes'
import { addCoreProperties, coreXml } from '../write/properties'
import { ownElements } from '../write/sections'
import { settingsXml } from '../write/settings'
import { dressedBand } from './bandLook'
import { without } from './changedLooks'
import { Unpatchable } from './compare'
import { DESIGN_FIELDS } from './design'
import { withHeadNames } from './headNames'
import type { LineRooms } from './lineRooms'
import { changedPart } from './parts'
import { withReplaced } from './replacedElements'
import { type Band, bandsWithOwnWords, rewordedBands } from './rewordedBands'
import { headersWithMark } from './watermark'

type Field = keyof DocLayout

/**
 * Settings that show in a header or footer. A change of one of them also decides whether the title
 * has to be written to the file's properties.
 */
const BAND_FIELDS: readonly Field[] = [
  ...(['header', 'headerLeft', 'headerRight', 'headerLine'] as const),
  ...(['footer', 'footerLeft', 'footerRight', 'footerLine', 'firstPageDifferent'] as const),
  ...(['pageNumbers', 'pageNumberPos', 'pageNumberAlign', 'pageNumberWords'] as const),
]
/**
 * Laid over the settings when a header is made for the watermark alone, so that it shows no text
 * or line of its own.
 */
const NO_HEADER = { header: '', headerLeft: '', headerRight: '', headerLine: false }

/** By the elements of the settings part that say it. */
const SETTINGS: Record<string, readonly Field[]> = {
  mirrorMargins: ['mirrorMargins'],
  gutterAtTop: ['gutter', 'gutterPos'],
  trackRevisions: ['trackChanges', 'protection'],
  documentProtection: ['protection'],
  autoHyphenation: ['hyphenation'],
  consecutiveHyphenLimit: ['hyphenation'],
  hyphenationZone: ['hyphenation'],
  doNotHyphenateCaps: ['hyphenation'],
  displayBackgroundShape: ['pageColor', 'pageFill'],
  mailMerge: ['mergeType'],
  compat: ['pageNumberFormat'],
}
/**
 * What can be written into a given file. A changed setting that is neither here nor in ELSEWHERE
 * makes the constructor throw, so a new setting of the document has to be entered in one of the
 * two.
 */
const KNOWN = new Set<string>([
  ...BAND_FIELDS,
  ...Object.values(SETUP_FIELDS).flat(),
  ...Object.values(SETTINGS).flat(),
  ...['columns', 'notes', 'properties', 'removedBands', 'newBands', 'partWords', 'watermark'],
])
/** They travel in parts of their own, or not at all. */
const ELSEWHERE: readonly string[] = [
  ...[
    'sensitivity',
    'importedSources',
    'citationStyle',
    'fontLines',
    'arabicFontLines',
    'fullPages',
    'spaceAtTops',
    'cellLines',
    'fileLooks',
    'numberLevels',
  ],
  ...DESIGN_FIELDS,
]

/**
 * The order in which the format wants the children of a section's properties; new elements are put
 * in by it.
 */
const SECTION_ORDER =
  `headerReference footerReference footnotePr endnotePr type pgSz pgMar paperSrc pgBorders lnNumType pgNumType cols
  formProt vAlign noEndnote titlePg textDirection bidi rtlGutter docGrid printerSettings sectPrChange`.split(
    /\s+/,
  )
/** Of the settings part's elements those that come before the ones written here. */
const SETTINGS_ORDER =
  `writeProtection view zoom removePersonalInformation removeDateAndTime doNotDisplayPageBoundaries
  displayBackgroundShape printPostScriptOverText printFractionalCharacterWidth printFormsData embedTrueTypeFonts
  embedSystemFonts saveSubsetFonts saveFormsData mirrorMargins alignBordersAndEdges bordersDoNotSurroundHeader
  bordersDoNotSurroundFooter gutterAtTop hideSpellingErrors hideGrammaticalErrors activeWritingStyle proofState
  formsDesign attachedTemplate linkStyles stylePaneFormatFilter stylePaneSortMethod documentType mailMerge
  revisionView trackRevisions doNotTrackMoves doNotTrackFormatting documentProtection autoFormatOverride
  styleLockTheme styleLockQFSet defaultTabStop autoHyphenation consecutiveHyphenLimit hyphenationZone
  doNotHyphenateCaps showEnvelope summaryLength clickAndTypeStyle defaultTableStyle evenAndOddHeaders
  bookFoldRevPrinting bookFoldPrinting bookFoldPrintingSheets drawingGridHorizontalSpacing drawingGridVerticalSpacing
  displayHorizontalDrawingGridEvery displayVerticalDrawingGridEvery doNotUseMarginsForDrawingGridOrigin
  drawingGridHorizontalOrigin drawingGridVerticalOrigin doNotShadeFormData noPunctuationKerning characterSpacingControl
  printTwoOnOne strictFirstAndLastChars noLineBreaksAfter noLineBreaksBefore savePreviewPicture
  doNotValidateAgainstSchema saveInvalidXml ignoreMixedContent alwaysShowPlaceholderText doNotDemarcateInvalidXml
  saveXmlDataOnly useXSLTWhenSaving saveThroughXslt showXMLTags alwaysMergeEmptyNamespace updateFields hdrShapeDefaults
  footnotePr endnotePr compat`.split(/\s+/)

/** Stands where a section ends that the file does not have: its properties come with those of the others. */
export const NEW_SECTION = '<w:sectPr w:new="1"/>'
/**
 * A missing attribute reads as an empty text, so the mark of NEW_SECTION is told by its having any
 * value.
 */
const isNew = (section: XmlElement | undefined) => section !== undefined && attribute(section, 'new') !== ''

/** The headers and footers that a section names, by their pages. */
type Bands = ReadonlyMap<string, XmlElement>

/**
 * The key joins element and pages, as in "headerReferencefirst". A reference that names no pages
 * counts as one for the default pages.
 */
const bandsOf = (section: XmlElement) =>
  elementsIn(section)
    .filter(({ local }) => /^(header|footer)Reference$/.test(local))
    .map(one => [one.local + (attribute(one, 'type') || 'default'), one] as const)

function sectionsIn(document: XmlElement): XmlElement[] {
  // Properties kept within a tracked change are a section's former ones. Counted as sections they
  // would shift the pairing by number with the sections of the document.
  const former = new Set(allNamed(document, 'sectPrChange').flatMap(one => allNamed(one, 'sectPr')))
  return allNamed(document, 'sectPr').filter(one => !former.has(one))
}

/**
 * Writes changed page settings into a received file. The constructor finds once which settings
 * differ; `text` then works on the sections of the main text, and `parts` gives the headers,
 * footers, settings and properties that have to be replaced. New parts go into the pack of the
 * context directly. What the file cannot take is thrown as Unpatchable, both on construction and
 * while the sections are matched.
 */
export class SetupPatch {
  private readonly was: DocLayout
  /**
   * Names of the settings that differ from the file's, without those of ELSEWHERE. The other
   * methods ask this set before they touch anything.
   */
  private readonly changed: ReadonlySet<string>
  /** Sections of the file, by those of today that were moved or copied. */
  private readonly origins = new Map<XmlElement, XmlElement>()

  constructor(
    private readonly file: FileWithSources,
    private readonly context: DocxWriteContext,
    private readonly rooms: LineRooms,
  ) {
    // Defaults fill in what the file left unsaid, so that such a setting does not count as changed
    // while the document has the default, too.
    this.was = { ...DEFAULT_LAYOUT, ...file.layout }
    const [before, now] = [this.was, context.input.layout].map(
      layout => layout as unknown as Record<string, unknown>,
    )
    // Names of both sides, so that a setting which was taken away is found as well as one that was
    // added.
    const names = [...new Set([...Object.keys(before), ...Object.keys(now)])]
    const isOther = (name: string) =>
      JSON.stringify(before[name] ?? null) !== JSON.stringify(now[name] ?? null)
    // Compared as JSON, so nested values count by their content. Missing and null are the same: a
    // setting that went from absent to null is no change.
    this.changed = new Set(names.filter(name => !ELSEWHERE.includes(name) && isOther(name)))
    const unknown = [...this.changed].find(name => !KNOWN.has(name))
    // Better no patch than a file that silently lacks a setting.
    if (unknown) throw new Unpatchable(`another ${unknown}`)
  }

  /** The text with the properties of its sections and what stands behind it. */
  text(document: XmlElement, doc: DocumentJson): XmlElement {
    // This has to come first. It gives moved sections their own properties and notes their
    // origins; the step for inherited headers looks those up, and `withSections` would otherwise
    // take such a section for a new half of the next one.
    const own = this.withMovedSections(document, doc)
    return this.withBackground(this.withSections(this.withInherited(own), doc))
  }

  /** A section that was moved with its end, or copied, has the properties that the file gives it. */
  private withMovedSections(document: XmlElement, doc: DocumentJson): XmlElement {
    // The break with number i ends the section with number i. The last section has no break, so
    // nothing is found for it.
    const ends = doc.content.filter(({ type }) => type === 'sectionBreak')
    const moved = sectionsIn(document).flatMap((section, i) => {
      const name: unknown = isNew(section) && ends[i]?.attrs?.setup
      return name ? [{ section, name: String(name) }] : []
    })
    if (!moved.length) return document
    const known = cleanCarriedPages(this.context.input.carried)?.sections ?? {}
    const replaced = new Map<XmlElement, XmlElement>()
    for (const { section, name } of moved) {
      // The digits at the end of the name are the place among the sections that were read: a name
      // ending in 2 means sections[2]. A name that the carried pages do not know gives -1, which
      // finds nothing, and the section stays marked as new.
      const at = Object.hasOwn(known, name) ? Number(/\d+$/.exec(name)?.[0]) : -1
      const own = this.file.reading.sections[at]?.properties
      if (!own) continue // it came from another document
      // A fresh object for each place. Replacing and the maps go by identity, and a section copied
      // twice must not be the same element in two places.
      const copy = { ...own }
      replaced.set(section, copy)
      this.origins.set(copy, own)
    }
    return withReplaced(document, replaced)
  }

  /** Sections go on with the headers and footers of those before them, also where these were deleted. */
  private withInherited(document: XmlElement): XmlElement {
    // For each section of the file the headers and footers in force there, its own and those it
    // takes over from before.
    const before = new Map<XmlElement, Bands>()
    // A moved or copied section is asked for by the one it came from, since its copy is not in the
    // file. New sections have no entry and so lose nothing.
    const formerBands = (section: XmlElement) => before.get(this.origins.get(section) ?? section)
    let bands: Bands = new Map()
    for (const section of sectionsIn(this.file.document)) {
      bands = new Map([...bands, ...bandsOf(section)])
      before.set(section, bands)
    }
    const replaced = new Map<XmlElement, XmlElement>()
    let now: Bands = new Map()
    for (const section of sectionsIn(document)) {
      now = new Map([...now, ...bandsOf(section)])
      const idOf = (name: string) => attribute(now.get(name), 'id')
      // What the section showed in the file and would not show now. If the first section named
      // header A, the second relied on it and the first was deleted, the second finds no id now
      // and gets the reference to A for itself.
      const lost = [...(formerBands(section) ?? [])].filter(
        ([name, band]) => idOf(name) !== attribute(band, 'id'),
      )
      if (!lost.length) continue
      // Counted as in force from here on, so that the sections behind, which take them over, do
      // not name them again.
      now = new Map([...now, ...lost])
      // References stand before the other properties of a section, so they go to the front.
      replaced.set(section, { ...section, children: [...lost.map(([, band]) => band), ...section.children] })
    }
    // The same object comes back if nothing was lost.
    return replaced.size ? withReplaced(document, replaced) : document
  }

  private withBackground(document: XmlElement): XmlElement {
    const { context } = this
    // A background that was not changed stays as the file has it, even where it could not be
    // written the same way here.
    if (!this.changed.has('pageColor') && !this.changed.has('pageFill')) return document
    const own = elementsFrom(backgroundXml(context, new TextPart(context.pack, MAIN_PART)))
    // The former background is taken out first, so there are not two. The new one stands in front
    // because the format wants it before the body.
    return { ...document, children: [...own, ...without(document, 'background').children] }
  }

  private withSections(given: XmlElement, doc: DocumentJson): XmlElement {
    const { layout } = this.context.input
    // Texts by element name. An element is written anew only if its text differs between the
    // file's settings and today's.
    const [before, after] = this.settingsByName()
    const names = Object.keys(SETUP_FIELDS).filter(name => before[name] !== after[name])
    // A header or footer is made anew only if its settings differ and its change cannot be set
    // within the file's own parts. The others are left to `parts`.
    const bands = (['header', 'footer'] as const).filter(
      kind => before[kind] !== after[kind] && !this.reworded(kind),
    )
    const now = sectionsOf(doc.content, layout)
    const turned = this.turned(now)
    // Holds for the settings of the whole document. Columns and the kind of a break belong to
    // single sections and are not looked at here.
    const isSame =
      !names.length &&
      !turned.size &&
      !bands.length &&
      !['notes', 'watermark', 'firstPageDifferent'].some(name => this.changed.has(name)) &&
      !sectionsIn(given).some(isNew)
    // With nothing to write, a text whose sections cannot be paired stays as it came. Where the
    // numbers agree the work goes on, since columns or breaks of single sections may still differ.
    if (isSame && sectionsIn(given).length !== now.length) return given
    const document = withLastSection(given)
    const sections = sectionsIn(document)
    // From here on sections are paired by number, so an unequal count would give settings to the
    // wrong pages.
    if (sections.length !== now.length) throw new Unpatchable('settings of other sections')
    // A new end divides a section: both halves have its properties.
    const own = sections.map((_section, i) => sections.slice(i).find(one => !isNew(one))!)
    /** First pages with a header or footer of their own keep it. */
    const firstOf = (section: XmlElement, kind: BandKind) =>
      childrenNamed(section, `${kind}Reference`).filter(
        one => attribute(one, 'type') === 'first' && keepsFirstPages(before[kind], layout, kind),
      )
    // Made once, and named by the first section alone, as the later ones take them over. If that
    // section keeps its own first page, none is made for it.
    const references = bands.map(kind => this.references(kind, firstOf(own[0], kind).length > 0))
    const replaced = new Map<XmlElement, XmlElement>()
    sections.forEach((section, i) => {
      // New XML by element name. What is not in here stays as the section has it; an empty text
      // stands for an element that the section is to lose.
      const elements = this.ownElements(own[i], now[i], names)
      // The side is added by hand, as a turned text changes no setting and its element would not
      // be among the names.
      if (turned.has(now[i])) elements.bidi = ownElements(now[i], layout).bidi
      // Neighbours with the same setup name are parts of one section of the file, just as the half
      // behind a new end is.
      const isCopy = i > 0 && now[i].setup && now[i].setup === now[i - 1].setup
      if (isCopy || isNew(sections[i - 1])) Object.assign(elements, continued(own[i]), elements)
      // The first pages of later sections keep what they have of the file.
      if (this.changed.has('firstPageDifferent') && (i === 0 || bands.length))
        elements.titlePg = i === 0 && layout.firstPageDifferent ? '<w:titlePg/>' : ''
      // Replaced headers and footers have to go from all sections: a later one that still named
      // the file's would not take over the new ones. Kept first pages are the exception.
      bands.forEach((kind, j) => {
        const kept = firstOf(own[i], kind).map(elementXml)
        elements[`${kind}Reference`] = [i === 0 ? references[j] : '', ...kept].join('')
      })
      if (this.changed.has('notes'))
        Object.assign(elements, { footnotePr: noteSettingsXml(layout.notes), endnotePr: '' })
      // Headers made anew just above come from today's settings, so they need no further step for
      // the mark.
      const isMarked = i === 0 && this.changed.has('watermark') && !bands.includes('header')
      if (isMarked) elements.headerReference = this.headersForMark(own[i])
      // Has to follow the steps above, since it adds to the references they have put into
      // `elements`.
      if (i === 0 && this.changed.has('firstPageDifferent') && layout.firstPageDifferent)
        for (const kind of ['header', 'footer'] as const)
          if (!bands.includes(kind)) this.addFirst(own[i], kind, elements)
      // A new section is replaced even with nothing to set, or its placeholder would get into the
      // file.
      if (isNew(section) || Object.keys(elements).length)
        replaced.set(section, withElements(own[i], elements, SECTION_ORDER))
    })
    return withReplaced(document, replaced)
  }

  /** Those of the file, and those that it gets. */
  private settingsByName() {
    return [settingsNow(this.was), settingsNow(this.context.input.layout, this.was.pageNumberWords)]
  }

  /** The sections whose text was turned to the other side: their columns and line numbers begin there, too. */
  private turned(now: readonly Section[]): ReadonlySet<Section> {
    const before = sectionsOf(this.file.content.content, this.was)
    // Relies on the file having had a section with the same number, which the next line makes sure
    // of.
    const isTurned = ({ nodes }: Section, i: number) => mostlyRtl(before[i].nodes) !== mostlyRtl(nodes)
    // With another number of sections the pairs would not match, so none counts as turned.
    return new Set(before.length === now.length ? now.filter(isTurned) : [])
  }

  /** The file's headers or footers with what was set anew in them; null where others take their place. */
  private reworded(kind: BandKind): Band[] | null {
    return rewordedBands(this.file, kind, this.was, this.context.input, this.rooms)
  }

  /** What this section of the file does not say as the document does. */
  private ownElements(section: XmlElement, now: Section, names: readonly string[]): Record<string, string> {
    // Both sides in the same cleaned form, so that another way of writing the same columns in the
    // file is no difference.
    const isSame = JSON.stringify(cleanColumns(readColumns(section))) === JSON.stringify(now.columns)
    // A section of the document without a kind says nothing about it, and the file's break stays.
    const isOtherKind = now.kind !== undefined && breakKind(section) !== now.kind
    const { layout } = this.context.input
    const all = ownElements(now, layout, unmovedBands(child(section, 'pgMar'), this.was, layout))
    // Takes the place of the paper made from the settings, but is written only if `names` holds
    // the paper size as changed.
    const paper = turnedPaper(child(section, 'pgSz'), this.was, layout)
    if (paper) all.pgSz = elementXml(paper)
    const changed = [...names, ...(isSame ? [] : ['cols']), ...(isOtherKind ? ['type'] : [])]
    // Everything was worked out above, but just the differing elements are handed on; the rest of
    // the section stays the file's.
    return Object.fromEntries(changed.map(name => [name, all[name]]))
  }

  /** Pages without a header get one for the watermark. */
  private headersForMark(section: XmlElement): string {
    const there = childrenNamed(section, 'headerReference')
    const lacks = (pages: string) => !there.some(one => (attribute(one, 'type') || 'default') === pages)
    // Pages of the section that name no header. First pages count only where the section sets them
    // apart: with a default header and "titlePg" on, just "first" is left to make.
    const kinds = ['default', ...(isOn(child(section, 'titlePg')) ? ['first'] : [])].filter(lacks)
    const { input } = this.context
    // If the watermark was taken away, no header is made for it.
    const hasMark = kinds.length > 0 && cleanDesign(input.layout).watermark
    const plain = { ...input.layout, ...NO_HEADER, pageNumbers: false }
    const own = hasMark ? this.referencesTo('header', kinds, plain) : ''
    // The file's own references come along because the result takes the place of the section's
    // header references.
    return there.map(elementXml).join('') + own
  }

  /** A first page that was the same as the others has no header and footer now; it gets back one that the file has for it. */
  private addFirst(section: XmlElement, kind: BandKind, elements: Record<string, string>): void {
    const name = `${kind}Reference`
    // What an earlier step has set for this section goes before what the file has, for instance
    // the headers made for the mark.
    const there = elements[name] ?? childrenNamed(section, name).map(elementXml).join('')
    // A reference that the file has for its first page is enough: with "titlePg" set it shows
    // again.
    if (there.includes('w:type="first"')) return
    // An empty part, so that the first page stays blank and does not take over one from elsewhere.
    const id = this.context.pack.relate(MAIN_PART, kind, emptyBand(this.context, kind))
    elements[name] = `${there}<w:${name} w:type="first" r:id="${id}"/>`
  }

  private references(kind: BandKind, hasFirst: boolean): string {
    const { layout } = this.context.input
    // With this setting off no first page is made anew beside the one that the file keeps.
    return this.referencesTo(kind, PAGE_KINDS, hasFirst ? { ...layout, firstPageDifferent: false } : layout)
  }

  private referencesTo(kind: BandKind, kinds: readonly string[], layout: DocLayout): string {
    // A copy of the context with other settings, so that headers can be made from them while the
    // document's own stay untouched.
    const context = { ...this.context, input: { ...this.context.input, layout } }
    const dressBand: DocxWriteContext['dressBand'] = (kind, xml) => dressedBand(this.file, kind, xml)
    const bands = ownBands({ ...context, dressBand }, kind)
    // The file tells even pages from odd ones. Without a reference of their own the even pages
    // would not show the new header or footer.
    if (isOn(child(this.file.part('settings'), 'evenAndOddHeaders'))) bands.even = bands.default
    // Goes through the kinds in a fixed order and leaves out those that were not asked for or have
    // no part.
    return PAGE_KINDS.flatMap(pages => {
      const target = bands[pages]
      if (!target || !kinds.includes(pages)) return []
      const id = this.context.pack.relate(MAIN_PART, kind, target)
      return [`<w:${kind}Reference w:type="${pages}" r:id="${id}"/>`]
    }).join('')
  }

  /** The parts with what holds for the whole file, where they are no longer as they were. */
  parts(document: XmlElement): [part: string, xml: string][] {
    const { layout, title, doc } = this.context.input
    const { headings } = this.file.reading
    // The heading names before and after, by which texts in headers and footers that show such a
    // name are brought up to date.
    const texts = { was: this.file.content, is: doc, levelOf: (style: string) => headings.levelNamed(style) }
    const [headers, footers] = (['header', 'footer'] as const).map(kind => {
      // Null means that others take the place of these, yet the file's parts are still gone
      // through: kept first pages may use them and have words of their own.
      const bands = this.reworded(kind) ?? bandsWithOwnWords(this.file, kind, this.context.input, this.rooms)
      return bands.map(({ target, root }) => ({ target, root: withHeadNames(root, texts) }))
    })
    const isMarked = this.changed.has('watermark')
    // These are the headers with their new words, so the mark and the words end up in one part.
    // The next line leaves headers out in that case, or a part would be given twice.
    const marked = isMarked ? headersWithMark(this.file, this.context, headers) : []
    const reworded = [...(isMarked ? [] : headers), ...footers]
      .filter(({ target, root }) => root !== this.file.parsed(target))
      .map(({ target, root }) => changedPart(this.file, target, root))
    const parts = [...marked, ...reworded, ...this.settings(document)]
    const core = this.file.nameOf('core-properties')
    if (!this.changed.has('properties')) return [...parts, ...this.title()]
    // The file has the part, so its content is replaced under the same name. Otherwise it is added
    // to the pack below and is not in the returned list.
    if (this.file.archive.has(core)) return [...parts, [core, XML_HEAD + coreXml(layout, title)]]
    addCoreProperties(this.context.pack, layout, title)
    return parts
  }

  /** A header or footer made here that shows the title takes it from the file's properties. */
  private title(): [part: string, xml: string][] {
    const { layout, title } = this.context.input
    // Asked only of settings that were changed here: a header that came with the file leaves its
    // title alone.
    const showsTitle = BAND_FIELDS.some(
      field => this.changed.has(field) && String(layout[field]).includes('{title}'),
    )
    const root = this.file.part('core-properties')
    if (!showsTitle) return []
    // Without such a part there is nothing to alter; the new one goes into the pack, and the list
    // stays empty.
    if (!root) {
      addCoreProperties(this.context.pack, layout, title)
      return []
    }
    // Nothing is found if no title is written, and then the former one is dropped as well. The
    // other properties stay.
    const [own] = childrenNamed(parseXml(coreXml(layout, title)), 'title')
    const children = [...(own ? [own] : []), ...without(root, 'title').children]
    return [changedPart(this.file, this.file.nameOf('core-properties'), { ...root, children })]
  }

  private settings(document: XmlElement): [part: string, xml: string][] {
    const root = this.file.part('settings')
    const { mostlyRtl, styles } = this.file.reading
    // Whether the text now leans to the other side than it did on reading. Then "compat" has to be
    // written though none of its settings changed.
    const isTipped = isMostlyRtl(document, styles, root) !== mostlyRtl
    const isChanged = (name: string) =>
      (isTipped && name === 'compat') || SETTINGS[name].some(field => this.changed.has(field))
    const names = Object.keys(SETTINGS).filter(isChanged)
    // Without a change the part is not given at all and stays as it was in the file.
    if (!names.length) return []
    const { layout } = this.context.input
    const hasBackground = Boolean(layout.pageColor || cleanDesign(layout).pageFill)
    // The complete settings as for a new file, from which just the elements in `names` are picked.
    // That is why notes and even pages can be left empty here.
    const own = parseXml(settingsXml(layout, { notes: '', hasBackground, hasEven: false }))
    // A file without this part gets one with the new root's name and attributes but no children,
    // so that it holds nothing beyond the changed settings.
    const given = root ?? { ...own, children: [] }
    // A setting that is off has no element in the new settings and gives an empty text here, which
    // takes the file's element out.
    const elements = names.map(name => [name, allNamed(own, name).map(elementXml).join('')])
    const all = Object.fromEntries(elements)
    // Names the side found on reading, because it no longer follows from the text.
    const side = isTipped ? elementsFrom(textSideXml(mostlyRtl)) : []
    if (all.compat) all.compat = compatXml(child(root, 'compat'), child(own, 'compat')!, side)
    // Elements that were not changed keep their place; the order is needed because the format
    // fixes the sequence in this part.
    const now = withElements(given, all, SETTINGS_ORDER)
    if (root) return [changedPart(this.file, this.file.nameOf('settings'), now)]
    // The new part also needs its relation to the main text, or programs would not find it. Both
    // go through the pack, so nothing is returned.
    this.context.pack.addXml(`${WORD}settings.xml`, elementXml(now), wordType('settings'))
    this.context.pack.relate(MAIN_PART, 'settings', 'settings.xml')
    return []
  }
}

/** How far a file follows older programs is its own; how its pages are laid out, the document says. */
function compatXml(given: XmlElement | undefined, own: XmlElement, more: readonly XmlElement[]): string {
  // Entries with this address are the ones written here. Those of the file are dropped below and
  // the new ones put in, so that none stands twice.
  const isWay = (one: XmlElement) => attribute(one, 'uri') === PAGE_WAYS_ADDRESS
  const kept = given ? elementsIn(given).filter(one => !isWay(one)) : []
  const children = [...kept, ...elementsIn(own).filter(isWay), ...more]
  // An element without children would say nothing and is left out. Otherwise the file's own one is
  // kept with its attributes.
  return children.length ? elementXml({ ...(given ?? own), children }) : ''
}

/** Small programs leave it out where they have nothing to say of the pages. */
function withLastSection(document: XmlElement): XmlElement {
  const body = child(document, 'body')
  // Only a direct child of the body counts: section properties within a paragraph end an earlier
  // section and not the last.
  if (!body || child(body, 'sectPr')) return document
  // Empty properties at the very end, where the format wants them, so that the last section can be
  // counted and take settings.
  const whole = { ...body, children: [...body.children, ...elementsFrom('<w:sectPr/>')] }
  return withReplaced(document, new Map([[body, whole]]))
}

/** The second half of a section has no first page of its own, and its pages count on. */
function continued(section: XmlElement): Record<string, string> {
  const numbers = child(section, 'pgNumType')
  if (!numbers) return { titlePg: '' }
  // Without the start value the pages count on: a section starting at 5 would otherwise begin at 5
  // again in its second half. The other attributes, such as the number format, remain.
  const { 'w:start': _start, ...attributes } = numbers.attributes
  return { titlePg: '', pgNumType: elementXml({ ...numbers, attributes }) }
}
