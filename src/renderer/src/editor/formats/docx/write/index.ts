// Word files, written in one walk through the document.

import { ARABIC_STAND_IN } from '../../../../fonts/families'
import { PACKAGE_ROOT, PackageWriter } from '../../../../office'
import { THEME_TYPE, themeXml } from '../../../../themes/themePart'
import { cleanDesign, designOf } from '../../../design'
import type { DocLayout } from '../../../pageLayout/model'
import { sourcesToWord } from '../../../references/model/wordSources'
import type { DocumentJson, NodeJson } from '../../../schema/json'
import { REVISION_MARKS } from '../../../schema/revisions'
import { withDirections, withEmptySides } from '../../../schema/sides'
import { withStyleAlignment } from '../../../styles/model'
import { hexColor } from '../../cssTerms'
import { withShownFirstLines } from '../../firstLines'
import { withItemSides } from '../../listSides'
import { withClosedTops } from '../../pageTops'
import { loadImage } from '../../pictures'
import type { SaveInput } from '../../records'
import { ownCounts, sectionsOf, textColumns, withDocumentSections } from '../../sections'
import { threadsIn } from '../../threads'
import { withWholeBlocks } from '../../wholeBlocks'
import { pageFillXml } from '../design/pageFill'
import { lineRoom } from '../lineRoom'
import { withOwnCount } from '../ownCounts'
import { addBands } from './bands'
import { blocksXml, lineAbove } from './blocks'
import {
  carriedSections,
  carriedStyles,
  hasEvenBands,
  hasUsualMargins,
  heightsOn,
  openCarriedPages,
  ownPage,
} from './carriedPages'
import { addComments, CommentRanges } from './comments'
import {
  type DocxWriteContext,
  MAIN_PART,
  Media,
  newCounters,
  ROOT_ATTRIBUTES,
  TextPart,
  usualRoom,
  wordType,
} from './context'
import { Notes } from './notes'
import { Numbering } from './numbering'
import { addCoreProperties, addFigures } from './properties'
import { withOwnTargets, withoutLostTargets } from './references'
import { sectionXml } from './sections'
import { settingsXml } from './settings'
import { capStyles, rolledStyles, wordStyles } from './styles'
import { hasPlainCells } from './tables'

/**
 * Both namespaces are identifiers that readers compare letter by letter, so they must stay exactly
 * as they stand. This one marks the custom XML item as a list of citation sources.
 */
const SOURCES = 'http://schemas.openxmlformats.org/officeDocument/2006/bibliography'
const CUSTOM_XML = 'http://schemas.openxmlformats.org/officeDocument/2006/customXml'

/** What draws Arabic where its face is lacking. */
const FONT_TABLE =
  `<w:fonts ${ROOT_ATTRIBUTES}><w:font w:name="${ARABIC_STAND_IN}"><w:altName w:val="Segoe UI"/>` +
  '<w:charset w:val="B2"/><w:family w:val="swiss"/><w:pitch w:val="variable"/></w:font></w:fonts>'

/** A file that the content is put into: names and numbers keep apart from its own. */
export interface OtherFile {
  /**
   * Handed to the context and to `Media`; it stays '' where the file is written on its own.
   */
  prefix: string
  /** The highest number of its lists and notes. */
  last: number
  /** Of objects, bookmarks and the like. */
  first: number
}

/**
 * Without `other`, numbering and notes count from 1 and names get no prefix. With it, `Numbering`
 * and `Notes` add `last` to each number they give: after a file whose highest number is 7, the
 * first note here is 8. `caps` is a map only for a file of its own that holds revisions, otherwise
 * null. `carried` is left for the caller to set.
 */
export function newContext(input: SaveInput, pack: PackageWriter, other?: OtherFile): DocxWriteContext {
  const { prefix = '', last = 0, first = 0 } = other ?? {}
  return {
    input,
    threads: threadsIn(input.doc, input.comments ?? []),
    pack,
    prefix,
    font: designOf(input.layout).fonts.body,
    ids: newCounters(first),
    numbering: new Numbering(last),
    notes: new Notes(pack, input.doc, last),
    media: new Media(pack, prefix),
    decoded: new Map(),
    rolled: new Map(),
    caps: !other && isRevised(input.doc) ? new Map() : null,
  }
}

/**
 * Looks at the node's own attributes, then its marks, then its children, and stops at the first
 * hit. The defaults let text nodes without marks or content pass through.
 */
const isRevised = ({ attrs, marks = [], content = [] }: NodeJson): boolean =>
  Boolean(attrs?.trackBlock || attrs?.formerLook) ||
  marks.some(({ type }) => (REVISION_MARKS as readonly string[]).includes(type)) ||
  content.some(isRevised)

/** For a document whose pictures are embedded. */
export const docxBytes = (input: SaveInput): Uint8Array => docxPackage(input).finish()

/**
 * Gives the package before `finish()`, so a caller can still add parts; `docxBytes` finishes it at
 * once. `kind` changes nothing but the content type of the main part.
 */
export function docxPackage(input: SaveInput, kind: 'document' | 'template' = 'document'): PackageWriter {
  const { layout, title } = input
  const pack = new PackageWriter()
  const context = newContext(input, pack)
  context.carried = openCarriedPages(input)
  const part = new TextPart(pack, MAIN_PART)
  pack.relate(PACKAGE_ROOT, 'officeDocument', MAIN_PART)

  const design = designOf(layout)
  // From here to `doc`, each step takes the result of the one before. Only the body is written
  // from that copy: the threads, the notes and `hasPlainCells` go by `input.doc`.
  const parted = withDocumentSections(withoutLostTargets(input.doc), layout)
  const aligned = withStyleAlignment(withOwnTargets(parted), layout.namedStyles ?? [])
  const directed = withDirections(aligned, input.home)
  const sided = withItemSides(withEmptySides(directed, input.home))
  const closed = withClosedTops(withShownFirstLines(sided), layout)
  const doc = layout.fullPages ? closed : withWholeBlocks(closed, layout)
  const background = backgroundXml(context, part)
  // Must run before the other parts are put together. Writing the blocks fills the shared context:
  // each note reference stores its text in `notes`, and lists and numbered lines add their
  // instances to `numbering`. If those parts were made first, the body would point to numbers they
  // don't contain.
  const body = bodyXml(context, part, doc)
  pack.addXml(
    MAIN_PART,
    `<w:document ${ROOT_ATTRIBUTES}>${background}<w:body>${body}</w:body></w:document>`,
    wordType(`${kind}.main`),
  )
  // The part is stored under its full path, but the relation's target is relative to the main
  // part's folder: `word/styles.xml` is related as `styles.xml`.
  const add = (name: string, relation: string, xml: string, type: string) => {
    pack.addXml(`word/${name}`, xml, type)
    pack.relate(MAIN_PART, relation, name)
  }
  add(
    'styles.xml',
    'styles',
    wordStyles(design, layout.namedStyles ?? [], {
      more: carriedStyles(context) + rolledStyles(context, layout.namedStyles ?? []) + capStyles(context),
      isClose: hasPlainCells(input.doc),
      rtl: isMostlyRtl(body),
      isWhole: layout.mirrorMargins && !layout.fullPages,
    }),
    wordType('styles'),
  )
  add('fontTable.xml', 'fontTable', FONT_TABLE, wordType('fontTable'))
  const numbering = `<w:numbering ${ROOT_ATTRIBUTES}>${context.numbering.toXml()}</w:numbering>`
  add('numbering.xml', 'numbering', numbering, wordType('numbering'))
  add(
    'theme/theme1.xml',
    'theme',
    themeXml(design.colors, design.fonts, { inEnglish: input.home === 'ltr' }),
    THEME_TYPE,
  )
  // Names the separators only for kinds of note that occur, by the same test that `finish()` uses
  // to add their parts, so the settings don't refer to a part that isn't there.
  const settings = settingsXml(layout, {
    notes: context.notes.settingsXml(),
    hasBackground: background !== '',
    hasEven: hasEvenBands(context),
  })
  add('settings.xml', 'settings', settings, wordType('settings'))
  // Collects the texts stored so far; a note referenced after this would be missing from its part.
  context.notes.finish()
  addComments(pack, context.threads)
  addSourcesPart(pack, layout)
  addCoreProperties(pack, layout, title)
  addFigures(pack, input.figures)
  return pack
}

/** Told by the same paragraphs as when the file is read: the sides of its styles go by it. */
function isMostlyRtl(body: string): boolean {
  // Each piece begins behind a `<w:pPr>` and is cut at its end or at a `<w:sectPr`, because a
  // section can have a `<w:bidi/>` of its own that says nothing about the paragraph.
  const settings = body.split('<w:pPr>').slice(1)
  const rtl = settings.filter(text => text.slice(0, text.search(/<\/w:pPr>|<w:sectPr/)).includes('<w:bidi/>'))
  // Paragraphs without properties count in the total too. More than half must run from right to
  // left: 3 of 5 gives 6 > 5, true; 2 of 4 gives 4 > 4, false. An empty body gives false.
  return 2 * rtl.length > Math.max(1, body.match(/<w:p[ />]/g)?.length ?? 0)
}

function bodyXml(context: DocxWriteContext, part: TextPart, doc: DocumentJson): string {
  const { layout } = context.input
  const comments = new CommentRanges(doc, context.threads)
  const usual = usualRoom(context.input)
  const sections = sectionsOf(doc.content, layout)
  const fromFile = carriedSections(context, sections)
  // `fromFile`, `counts` and `bands` run parallel to `sections` and are read by the same index.
  const counts = ownCounts(sections, context.input.documentPages)
  const bands = addBands(context, fromFile, counts)
  return sections
    .map((section, i) => {
      const page = {
        textTwips: lineRoom(section, ownPage(fromFile[i]), layout),
        heights: heightsOn(fromFile[i], layout, usual.heights),
        columns: fromFile[i] ? undefined : textColumns(section.columns, layout),
        hasUsualMargins: hasUsualMargins(fromFile[i], layout),
      }
      // Made anew for each section, since `page` differs, while `context` and `comments` are
      // shared so that ids and comment ranges carry on across sections.
      const scope = { context, part, comments, page, document: counts[i]?.document }
      const properties = sectionXml(section, layout, bands[i] ?? '', fromFile[i]?.setup)
      const isLast = i === sections.length - 1
      // Word expects the last section's properties at the end of the body, and those of earlier
      // ones inside a paragraph, so `blocksXml` gets them to place. An empty last section still
      // gets one paragraph.
      const text = isLast
        ? (blocksXml(section.nodes, scope) || '<w:p/>') + properties
        : blocksXml(section.nodes, scope, '', { properties, trackBlock: section.trackBlock })
      return withOwnCount(lineAbove(section) + text, counts[i])
    })
    .join('')
}

/** What stands behind the pages; '' where they are white. */
export function backgroundXml({ input, media }: DocxWriteContext, part: TextPart): string {
  const fill = cleanDesign(input.layout).pageFill ?? null
  const digits = hexColor(input.layout.pageColor)
  // Undefined for other fills and where no image can be loaded; then no media is added and
  // `pictureId` stays undefined.
  const picture = fill?.kind === 'picture' ? loadImage({ src: fill.src }) : undefined
  const pictureId =
    fill?.kind === 'picture' && picture
      ? part.picture(media.add(fill.src, picture, 'quorvel-page'))
      : undefined
  return pageFillXml({ color: digits ? `#${digits}` : null, fill, pictureId })
}

/** The citation sources, in the part where Word keeps its own. */
export function addSourcesPart(
  pack: PackageWriter,
  { importedSources, citationStyle }: DocLayout,
  number = 1,
): void {
  if (!importedSources?.length) return
  const item = `customXml/item${number}.xml`
  // New on each call, so saving the same sources twice gives different bytes.
  const id = crypto.randomUUID().toUpperCase()
  // The XML declaration is taken off, as the other parts here are handed over without one too.
  pack.addXml(item, sourcesToWord(importedSources, citationStyle).replace(/^<\?xml[^>]*\?>\s*/, ''))
  pack.addXml(
    `customXml/itemProps${number}.xml`,
    `<ds:datastoreItem ds:itemID="{${id}}" xmlns:ds="${CUSTOM_XML}"><ds:schemaRefs><ds:schemaRef ds:uri="${SOURCES}"/></ds:schemaRefs></ds:datastoreItem>`,
    'application/vnd.openxmlformats-officedocument.customXmlProperties+xml',
  )
  pack.relate(item, 'customXmlProps', `itemProps${number}.xml`)
  // The item lies outside the main part's folder, hence `../`, while its properties lie beside it
  // and need only their name.
  pack.relate(MAIN_PART, 'customXml', `../${item}`, { id: 'rIdQuorvelSources' })
}
