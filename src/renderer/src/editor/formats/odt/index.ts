// OpenDocument text files.
import { type ArchiveEntry, escapeXml, writeArchive } from '../../../office'
import { designOf, headingLooks } from '../../design'
import { cleanHyphenation, type DocLayout, pageDimensions } from '../../pageLayout/model'
import { cleanNotes } from '../../references/model/notes'
import { withDirections } from '../../schema/sides'
import { mostlyRtl } from '../cssTerms'
import { pageHeights } from '../pictures'
import { expandToc } from '../plain'
import type { SaveInput, Written } from '../records'
import { ownCounts, type Section, sectionsOf, textWidth, withDocumentSections } from '../sections'
import { CAP_STYLE, NOTE_STYLE, OdtBody, RESULT_STYLE } from './body'
import { withFonts } from './fonts'
import { BOX_STYLE } from './frames'
import { MARK_STYLE } from './lists'
import { countingXml, NOTE_NUMBERS, type PageSide, pagesXml } from './pages'
import { both, fontFamily, fontSize, joined, pt } from './styles'

/**
 * The same string is the content of the mimetype entry and the media type of "/" in the manifest,
 * and the two have to agree.
 */
const TYPE = 'application/vnd.oasis.opendocument.text'
const HEAD = '<?xml version="1.0" encoding="UTF-8"?>'
const OASIS = 'urn:oasis:names:tc:opendocument:xmlns'
/**
 * Both content.xml and styles.xml open with these. A fragment written with any other prefix leaves
 * the part unreadable as XML with namespaces, so a new prefix has to be declared here first. The
 * settings, meta and manifest parts declare their own.
 */
const NAMESPACES = [
  ...['office', 'style', 'text', 'table'].map(name => `xmlns:${name}="${OASIS}:${name}:1.0"`),
  `xmlns:draw="${OASIS}:drawing:1.0"`,
  `xmlns:fo="${OASIS}:xsl-fo-compatible:1.0"`,
  `xmlns:svg="${OASIS}:svg-compatible:1.0"`,
  `xmlns:number="${OASIS}:datastyle:1.0"`,
  'xmlns:loext="urn:org:documentfoundation:names:experimental:office:xmlns:loext:1.0"',
  'xmlns:ooow="http://openoffice.org/2004/writer"',
  'xmlns:dc="http://purl.org/dc/elements/1.1/"',
  'xmlns:xlink="http://www.w3.org/1999/xlink"',
  'office:version="1.2"',
].join(' ')

/** For a document in its plain form with embedded pictures. */
export const savedOdt = async (input: SaveInput): Promise<Written> => ({
  bytes: writeArchive(await withFonts(odtEntries(input))),
})

/**
 * Packs the entries as they come, without the step through withFonts that savedOdt awaits.
 */
export const odtBytes = (input: SaveInput): Uint8Array => writeArchive(odtEntries(input))

/**
 * The order of the steps matters: writing the sections fills the body with styles, pictures and
 * flags, so the styles are turned into XML after all text exists. pagesXml can still bring in
 * pictures of headers and the watermark, so the manifest and the list of entries come last.
 */
function odtEntries(input: SaveInput): ArchiveEntry[] {
  const { doc, layout, title, toc, home, comments, carried } = input
  // Each step works on the result of the one inside it: directions, then the table of contents,
  // then the sections. From here on `ready` is what counts, not `doc`.
  const ready = withDocumentSections(expandToc(withDirections(doc, home), toc, true), layout)
  const rtl = mostlyRtl(ready.content)
  const firstPage = layout.pageNumberStart === 1 ? 0 : layout.pageNumberStart
  const body = new OdtBody(
    headingLooks(designOf(layout)),
    ready,
    comments ?? [],
    pageHeights(input),
    firstPage,
  )
  body.rtlPage = rtl ? pageDimensions(layout).w : 0
  // The margin on the side where lines begin. sectionXml spreads the old columns into the new
  // ones, so this value lasts through all sections.
  body.columns.start = rtl ? layout.marginRight : layout.marginLeft
  const sectionList = sectionsOf(ready.content, layout)
  const counts = ownCounts(sectionList, input.documentPages)
  const documents = new Map<string, number>()
  const texts: string[] = []
  for (const [i, section] of sectionList.entries()) {
    // A section without an entry in the counts is added to the text of document 0 and opens
    // nothing.
    const { pages, document, isOpening } = counts[i] ?? { document: 0 }
    // Documents with odd numbers get a suffix, so two neighbours differ even with equal lengths:
    // two of 3 pages in a row become Pages3 and Pages3Other. A third one of 3 pages is Pages3
    // again and shares its master pages, which fits, as the name holds the page count.
    if (isOpening) {
      // The first page under each name counts as a first one.
      const name = `Pages${pages}${document % 2 ? 'Other' : ''}`
      documents.set(name, pages)
      // Has to precede sectionXml for the same section, which then passes no page start of its
      // own. A start of 0 counts as 1 here.
      body.beginDocument(name, layout.pageNumberStart || 1, document > 0)
    }
    const text = sectionXml(section, i, body, textWidth(layout))
    // Text is gathered by document rather than by section, so that withEndnotes can put one
    // section of the file around a whole document.
    texts[document] = (texts[document] ?? '') + text
  }
  const hasColumns = sectionList.some(({ columns }) => columns.count > 1)
  // Known only after the loop, since the body meets the endnotes while it writes. Columns in one
  // section switch the wrapping off for all documents.
  const isWrapped = body.hasEndnotes && !hasColumns
  const text = texts.map((one, i) => (isWrapped ? withEndnotes(one, i, layout, body) : one)).join('')
  const numbers = body.hasResults
    ? `<number:number-style style:name="${RESULT_STYLE}"><number:number number:min-integer-digits="1"/></number:number-style>`
    : ''
  // The styles are read here, after the sections and withEndnotes have asked for their names. A
  // style named later would be used in the text but missing from the file.
  const content = [
    `${HEAD}<office:document-content ${NAMESPACES}>`,
    `<office:automatic-styles>${body.styles.toXml()}${numbers}</office:automatic-styles>`,
    `<office:body><office:text>${text}</office:text></office:body></office:document-content>`,
  ].join('')
  // 'Left' and 'Right' count as true; the '' of a continuous section and the undefined of other
  // kinds do not.
  const hasSides = sectionList.some(({ kind }) => STARTS[String(kind)])
  const pages = pagesXml({
    ...{ layout, title, carried, rtl, hasSides, documents },
    // Pictures of headers, footers and the watermark go through the body too, so body.pictures may
    // be read for the manifest and the archive only after this call.
    addPicture: picture => body.address(picture),
  })
  const styles = [
    `${HEAD}<office:document-styles ${NAMESPACES}><office:styles>${usualStyles(layout)}${countingXml(layout, rtl)}</office:styles>`,
    `<office:automatic-styles>${pages.automatic}</office:automatic-styles>`,
    `<office:master-styles>${pages.master}</office:master-styles></office:document-styles>`,
  ].join('')
  // The keys are both names in the archive and paths in the manifest, so a part added here turns
  // up in both.
  const xmlParts = {
    'content.xml': content,
    'styles.xml': styles,
    'meta.xml': metaXml(title),
    'settings.xml': SETTINGS,
  }
  const files = [
    ['/', TYPE],
    ...Object.keys(xmlParts).map(name => [name, 'text/xml']),
    ...body.pictures.map(({ name, mime }) => [name, mime]),
  ]
  const manifest = [
    `${HEAD}<manifest:manifest xmlns:manifest="${OASIS}:manifest:1.0" manifest:version="1.2">`,
    ...files.map(
      ([path, type]) => `<manifest:file-entry manifest:full-path="${path}" manifest:media-type="${type}"/>`,
    ),
    '</manifest:manifest>',
  ].join('')
  // The format wants the mimetype first and uncompressed, so that the kind of file can be told
  // from its first bytes. Pictures are stored as they are, since their formats are mostly
  // compressed already; bitmaps are the exception.
  return [
    { name: 'mimetype', content: TYPE, stored: true },
    ...body.pictures.map(({ name, mime, bytes }) => ({ name, content: bytes, stored: mime !== 'image/bmp' })),
    ...Object.entries(xmlParts).map(([name, xml]): ArchiveEntry => ({ name, content: xml })),
    { name: 'META-INF/manifest.xml', content: manifest },
  ]
}

/**
 * Even pages lie on the left and odd ones on the right. An empty string means that no new page
 * begins, while a kind that is not listed falls back to 'page' in sectionXml; hence the `??`
 * there, which lets the empty string through.
 */
const STARTS: Record<string, PageSide | ''> = { evenPage: 'Left', oddPage: 'Right', continuous: '' }

/** Text in one column needs no section of the file. */
function sectionXml(section: Section, i: number, body: OdtBody, width: number): string {
  const { nodes, columns, kind, beginsDocument } = section
  const { count, spacing, line, equal, widths } = columns
  // What the gaps leave is divided evenly: 600 px in two columns 48 apart gives (600 - 48) / 2 =
  // 276. Columns of unequal widths are given this mean as well.
  body.width = count > 1 ? (width - spacing * (count - 1)) / count : width
  // Width and columns are state of the body, so they have to be set before its section method
  // runs.
  body.columns = { ...body.columns, text: width, width: body.width, gap: count > 1 ? spacing : 0 }
  // The first section and one that begins a document pass no start. Otherwise 'oddPage' gives
  // 'Right', 'continuous' gives '' and a kind without an entry gives 'page'.
  const text = body.section(nodes, i === 0 || beginsDocument ? '' : (STARTS[String(kind)] ?? 'page'))
  if (count < 2 || !text) return text
  // Judged from this section alone, so it may differ from the direction of the whole document.
  const rtl = mostlyRtl(nodes)
  // They count from the left, whichever way the text runs.
  const shares = Array.from({ length: count }, (_, at) => {
    // Equal columns get the same share. Otherwise the widths are read backwards for text from
    // right to left: of three columns, the leftmost takes widths[2]. A missing width counts as
    // 1000.
    const share = equal ? 1000 : Math.round(widths[rtl ? count - 1 - at : at] ?? 1000)
    // Neighbours carry half of the gap each, and the outer edges none: with 48 px between columns,
    // 24 fall on either side.
    const gap = (side: string, isEdge: boolean) => `fo:${side}-indent="${isEdge ? '0pt' : pt(spacing / 2)}"`
    return `<style:column style:rel-width="${share}*" ${gap('start', at === 0)} ${gap('end', at === count - 1)}/>`
  })
  const separator = line
    ? '<style:column-sep style:width="0.5pt" style:color="#000000" style:height="100%"/>'
    : ''
  const style = body.styles.name(
    'section',
    joined([`style:writing-mode="${rtl ? 'rl-tb' : 'lr-tb'}"`, 'text:dont-balance-text-columns="false"']),
    `<style:columns fo:column-count="${count}"${equal ? ` fo:column-gap="${pt(spacing)}"` : ''}>${separator}${shares.join('')}</style:columns>`,
  )
  return `<text:section text:style-name="${style}" text:name="Section${i + 1}">${text}</text:section>`
}

/**
 * Endnotes stand at the end of a section of the file, and without one on a page of their own. Around columns LibreOffice
 * would put them at the foot of pages.
 */
function withEndnotes(text: string, document: number, layout: DocLayout, { styles }: OdtBody): string {
  // The value is one less than the first number, so a start at 1 is written as 0. The first
  // document has no need of it, as countingXml sets the same start for the whole file; later ones
  // would otherwise count on.
  const from = document ? ` text:start-value="${cleanNotes(layout.notes).endStart - 1}"` : ''
  const notes = `<text:notes-configuration text:note-class="endnote"${from}/>`
  const style = styles.name(
    'section',
    'style:editable="false"',
    `<style:columns fo:column-count="1"/>${notes}`,
  )
  // Document 0 is named "Text", the next one "Text1". These names stay apart from the "Section1"
  // and so on of sectionXml.
  return `<text:section text:style-name="${style}" text:name="Text${document || ''}">${text}</text:section>`
}

/** Between two paragraphs stands the larger of their distances. Where that is said, the rest has to be said as well. */
const SETTINGS = settingsXml({
  AddParaTableSpacing: false,
  AddExternalLeading: true,
  AddFrameOffsets: false,
  AddParaLineSpacingToTableCells: true,
  AddParaSpacingToTableCells: true,
  AddParaTableSpacingAtStart: true,
  CollapseEmptyCellPara: true,
  ConsiderTextWrapOnObjPos: true, // a placed picture takes its paragraph to the next page rather than cover what stands above
  DoNotJustifyLinesWithManualBreak: false,
  DoNotResetParaAttrsForNumFont: false,
  IgnoreFirstLineIndentInNumbering: false,
  PropLineSpacingShrinksFirstLine: true,
  TableRowKeep: false,
  TabsRelativeToIndent: true,
  TreatSingleColumnBreakAsPageBreak: true,
  UseFormerLineSpacing: false,
  UseFormerObjectPositioning: false,
  UseFormerTextWrapping: false,
  UseOldNumbering: false,
})

/**
 * Runs while the module loads, as SETTINGS is filled at once, so HEAD and OASIS have to be
 * declared above SETTINGS.
 */
function settingsXml(settings: Record<string, boolean>): string {
  // The type is written as boolean for all items; a setting with a number or a string would need a
  // type of its own.
  const items = Object.entries(settings).map(
    ([name, value]) =>
      `<config:config-item config:name="${name}" config:type="boolean">${value}</config:config-item>`,
  )
  return [
    `${HEAD}<office:document-settings xmlns:office="${OASIS}:office:1.0" xmlns:config="${OASIS}:config:1.0"`,
    ' xmlns:ooo="http://openoffice.org/2004/office" office:version="1.2"><office:settings>',
    `<config:config-item-set config:name="ooo:configuration-settings">${items.join('')}</config:config-item-set>`,
    '</office:settings></office:document-settings>',
  ].join('')
}

function metaXml(title: string): string {
  return [
    `${HEAD}<office:document-meta xmlns:office="${OASIS}:office:1.0" xmlns:meta="${OASIS}:meta:1.0"`,
    ' xmlns:dc="http://purl.org/dc/elements/1.1/" office:version="1.2"><office:meta>',
    `<dc:title>${escapeXml(title)}</dc:title><meta:generator>Quorvel</meta:generator>`,
    '</office:meta></office:document-meta>',
  ].join('')
}

/** Links follow them by their names. */
const LINK_STYLES = ['Internet_20_link', 'Visited_20_Internet_20_Link']

/** Words are divided by the rules of a language. */
function hyphenation({ hyphenation }: SaveInput['layout']): { lines: string; words: string } {
  const { mode, limit, caps } = cleanHyphenation(hyphenation)
  // Empty strings leave the attributes out altogether. The filled ones begin with a space, because
  // usualStyles sets them directly behind another attribute.
  if (mode !== 'auto') return { lines: '', words: '' }
  return {
    lines: ` fo:hyphenation-ladder-count="${limit || 'no-limit'}"`,
    words:
      ' fo:language="en" fo:country="US" fo:hyphenate="true" fo:hyphenation-remain-char-count="2"' +
      ` fo:hyphenation-push-char-count="2" loext:hyphenation-no-caps="${!caps}"`,
  }
}

/**
 * The default style carries the spacing, font and size of the design, and "Standard" stays empty
 * to inherit them. The other styles are found by name from the text, so their names come from the
 * constants shared with the modules that use them.
 */
function usualStyles(layout: SaveInput['layout']): string {
  const { lines, words } = hyphenation(layout)
  const { spacing, fonts, bodySize, colors } = designOf(layout)
  // Line spacing is a factor in the design and a percentage here: 1.15 becomes 115%.
  return [
    '<style:default-style style:family="paragraph">',
    `<style:paragraph-properties fo:margin-top="${spacing.before}pt" fo:margin-bottom="${spacing.after}pt"`,
    ` fo:line-height="${Math.round(spacing.line * 100)}%" fo:widows="2" fo:orphans="2" style:tab-stop-distance="36pt"${lines}/>`,
    `<style:text-properties ${fontFamily(fonts.body)} ${fontSize(bodySize)}${words}/></style:default-style>`,
    '<style:style style:name="Standard" style:family="paragraph"/>',
    `<style:style style:name="${BOX_STYLE}" style:family="graphic"/>`,
    `<style:style style:name="${NOTE_STYLE}" style:family="paragraph"><style:paragraph-properties fo:margin-bottom="0pt"`,
    ` fo:line-height="100%" text:number-lines="false"/><style:text-properties ${fontSize(10)}/></style:style>`,
    `<style:style style:name="${MARK_STYLE}" style:family="text"><style:text-properties ${fontSize(bodySize)}`,
    ` ${both('font-weight', 'normal')} ${both('font-style', 'normal')} fo:color="#000000"/></style:style>`,
    `<style:style style:name="${CAP_STYLE}" style:family="text"><style:text-properties ${both('font-weight', 'bold')}/></style:style>`,
    ...Object.values(NOTE_NUMBERS).map(
      name =>
        `<style:style style:name="${name}" style:family="text"><style:text-properties style:text-position="super 58%"/></style:style>`,
    ),
    ...LINK_STYLES.map(
      name =>
        `<style:style style:name="${name}" style:family="text"><style:text-properties fo:color="${colors.hlink}"` +
        ' style:text-underline-style="solid" style:text-underline-color="font-color"/></style:style>',
    ),
  ].join('')
}
