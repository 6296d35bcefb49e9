// The pages of an OpenDocument text: paper, margins, header and footer, and what lies behind the text.
import { escapeXml } from '../../../office'
import { cleanDesign, designOf, headingLooks, type PageBorder, type TextWatermark } from '../../design'
import { watermarkBox } from '../../pageLayout/draw/decor'
import {
  type BandKind,
  cleanLineNumbers,
  type DocLayout,
  PAGE_OF_PAGES,
  pageDimensions,
  todayInBands,
} from '../../pageLayout/model'
import { cleanNotes } from '../../references/model/notes'
import type { NodeJson } from '../../schema/json'
import { type BandSource, bandLine, type PageNumber, writeSlot } from '../bandLines'
import { hexColor } from '../cssTerms'
import { fileBand } from '../fileBands'
import { loadImage, pageHeights } from '../pictures'
import { textWidth } from '../sections'
import { OdtBody } from './body'
import { fontFamily, fontSize, joined, OdtStyles, pt, tabStopXml } from './styles'

/** Of the sheets with even and with odd numbers. */
const SIDES = ['Left', 'Right'] as const
/**
 * The words have several uses: in front of a page layout ("LeftPage"), behind a master page
 * ("StandardLeft") and, in small letters, as the page usage. STARTS in index.ts hands the same
 * words to the body.
 */
export type PageSide = (typeof SIDES)[number]
const BAND_LINE = 18 // px, as on the screen
const QUIET = '5E6B78'
/**
 * Styles without an entry are drawn as solid lines by borderLine.
 */
const BORDER_LINES: Record<string, string> = {
  double: 'double',
  triple: 'double',
  dotted: 'dotted',
  dashed: 'dashed',
  dotDash: 'dashed',
}
/**
 * A format without an entry, 'pageOfPages' among them, is counted in plain digits.
 */
const NUMBER_FORMS: Record<string, string> = { arabic: '١, ٢, ٣, ...', roman: 'i' }
const NOTE_FORMS: Record<string, string> = {
  arabic: '١, ٢, ٣, ...',
  lowerLetter: 'a',
  upperLetter: 'A',
  lowerRoman: 'i',
  upperRoman: 'I',
}

interface PageFacts extends BandSource {
  /** Most of the text runs from right to left. */
  rtl: boolean
  /** Some text begins on the next left or right page. */
  hasSides: boolean
  /** The pages of documents in the text, by their name, with how many there are. */
  documents: ReadonlyMap<string, number>
  /**
   * Gives back the address that the picture's xlink:href needs.
   */
  addPicture: (picture: { mime: string; ext: string; bytes: Uint8Array }) => string
}

/** The automatic styles and the master pages of the part of styles. */
export function pagesXml(facts: PageFacts): { automatic: string; master: string } {
  const { layout } = facts
  // Apart from the styles of the body, because these belong to styles.xml. The watermark and the
  // bands add to them, so toXml is called after both are made.
  const styles = new OdtStyles('M')
  // Made once and set into the headers, which repeat it on their pages.
  const mark = watermarkXml(facts, styles)
  const made = (['header', 'footer'] as const).map(kind => {
    const usual = bandXml(facts, kind, styles)
    // Without a different first page this stays null, and the band for first pages is not looked
    // for.
    const own = layout.firstPageDifferent ? fileBand(facts, kind, 'first') : null
    const first = own ? fileBandXml(facts, own, styles) : ''
    const hasMark = kind === 'header' && mark !== ''
    // With nothing to show, the band is left out, and the margin keeps its full height. A header
    // that holds just the watermark is still written.
    if (!usual && !first && !hasMark) return { kind, usual: '', first: '' }
    // The mark goes in behind the opening tag of the first paragraph. The pattern passes over a
    // paragraph closed in itself, which could not hold it. Where there is no header, a paragraph
    // with a zero-width space carries the mark.
    const withMark = (xml: string) =>
      hasMark
        ? (xml || '<text:p>\u200b</text:p>').replace(/<text:p(?: [^>]*[^/])?>/, `$&${mark}`)
        : xml || '<text:p/>'
    // An empty first band is filled too: with a plain paragraph it keeps the usual band off the
    // first page, while the watermark still shows there.
    const [all, alone] = [usual, first].map(withMark)
    return {
      kind,
      usual: `<style:${kind}>${all}</style:${kind}>`,
      first: `<style:${kind}-first>${alone}</style:${kind}-first>`,
    }
  })
  const hasBand = { header: made[0].usual !== '', footer: made[1].usual !== '' }
  const bands = made.map(({ usual }) => usual)
  const masterPage = (name: string, own: string, inner: readonly string[]) =>
    `<style:master-page style:name="${name}" ${own} draw:style-name="Ground">${inner.join('')}</style:master-page>`
  // Only the master page under the plain name gets the bands for a first page; the following and
  // side pages use `bands`, so the first-page band does not come back in the middle of the text.
  const all = layout.firstPageDifferent ? made.flatMap(({ usual, first }) => [usual, first]) : bands
  const mastersOf = (name: string) => [
    masterPage(name, 'style:page-layout-name="Page"', all),
    // The first page under each name counts as a first one, so those after these two have a name of their own.
    ...(facts.hasSides
      ? [
          masterPage(`${name}Following`, 'style:page-layout-name="Page"', bands),
          ...SIDES.map(side => {
            // A start on a given side needs its own layout for one page. The next page goes on
            // under the following name, whose layout is the usual one.
            const own = `style:page-layout-name="${side}Page" style:next-style-name="${name}Following"`
            return masterPage(name + side, own, bands)
          }),
        ]
      : []),
  ]
  // The page-count field would count the whole file, so in the masters of a named document it
  // gives way to a fixed number: under Pages3 it becomes 3. The match is by the exact text of
  // PAGE_COUNT.
  const documents = [...facts.documents].flatMap(([name, pages]) =>
    mastersOf(name).map(one => one.replaceAll(PAGE_COUNT, String(pages))),
  )
  const master = [...mastersOf('Standard'), ...documents].join('')
  const automatic = [
    ...DATE_STYLES,
    pageLayoutXml(layout, hasBand, facts.rtl),
    ...(facts.hasSides ? SIDES.map(side => pageLayoutXml(layout, hasBand, facts.rtl, side)) : []),
    groundXml(layout),
    styles.toXml(),
  ].join('')
  return { automatic, master }
}

/** The mark keeps the day first in a line from right to left. */
const DATE_STYLES = ['', '\u200f'].map(mark => {
  // The long form pads day and month to two digits and writes the year in full.
  const part = (name: string) => `<number:${name} number:style="long"/>`
  const stroke = `<number:text>${mark}/</number:text>`
  return `<number:date-style style:name="BandDate${mark && 'Rtl'}">${['day', 'month', 'year'].map(part).join(stroke)}</number:date-style>`
})

function groundXml({ pageColor }: DocLayout): string {
  // The style is written even without a colour, since all master pages refer to it.
  const color = hexColor(pageColor)
  const fill = color ? `draw:fill="solid" draw:fill-color="#${color}"` : 'draw:fill="none"'
  return `<style:style style:name="Ground" style:family="drawing-page"><style:drawing-page-properties draw:background-size="full" ${fill}/></style:style>`
}

/** A border stands where the margin ends; the rest of the way to the text is its padding. */
function pageLayoutXml(
  layout: DocLayout,
  has: Record<BandKind, boolean>,
  rtl: boolean,
  sheet?: PageSide,
): string {
  const { w, h } = pageDimensions(layout)
  const { gutter, gutterPos, mirrorMargins, orientation } = layout
  const border = cleanDesign(layout).pageBorder ?? null
  const color = hexColor(layout.pageColor)
  // The gutter widens either the top or the left margin, not both.
  const atSide = gutterPos === 'top' ? 0 : gutter
  const left = layout.marginLeft + atSide
  const right = layout.marginRight
  const isMirrored = mirrorMargins && sheet === 'Left' // readers turn only pages of both kinds
  // The layout for left pages alone swaps its sides here: a left margin of 96 with a gutter of 24
  // and a right margin of 72 become 72 on the left and 120 on the right. The general layout is
  // marked as mirrored instead, which leaves the swap to the reader.
  const margins = {
    top: layout.marginTop + (gutterPos === 'top' ? gutter : 0),
    bottom: layout.marginBottom,
    left: isMirrored ? right : left,
    right: isMirrored ? left : right,
  }
  // In this format the page margin ends where the header begins, and the header fills the rest.
  // Without a set distance one line is centred in the margin: 96 gives (96 - 18) / 2 = 39. Without
  // a band the whole margin counts.
  const bandStart = (kind: BandKind, margin: number) =>
    has[kind]
      ? (kind === 'header' ? layout.headerDistance : layout.footerDistance) || (margin - BAND_LINE) / 2
      : margin
  const edges = {
    ...margins,
    top: bandStart('header', margins.top),
    bottom: bandStart('footer', margins.bottom),
  }
  const sides = (['top', 'bottom', 'left', 'right'] as const).flatMap(side => {
    // A margin smaller than a line would give a negative start, such as (10 - 18) / 2 = -4, and is
    // held at 0.
    const edge = Math.max(0, edges[side])
    if (!border) return `fo:margin-${side}="${pt(edge)}"`
    // The offset is in points, the margins in pixels: 24 points are 32 px.
    const gap = border.offset / 0.75
    // With an edge and margin of 96 and a gap of 32, a border measured from the page stands at 32
    // with 64 of padding, and one measured from the text at 64 with 32. Both add up to the edge,
    // so the text does not move. The minimum keeps the border outside the header or footer.
    const outside = Math.min(edge, border.offsetFrom === 'page' ? gap : Math.max(0, margins[side] - gap))
    return `fo:margin-${side}="${pt(outside)}" fo:padding-${side}="${pt(edge - outside)}" ${borderLine(border, side)}`
  })
  // The room is what bandStart left of the margin: 96 - 39 = 57, of which 39 are the gap to the
  // text and 18 the line. Dynamic spacing lets a taller band grow into that gap before it pushes
  // the text.
  const band = (kind: BandKind, inner: string, room: number) =>
    has[kind]
      ? `<style:${kind}-style><style:header-footer-properties fo:min-height="${pt(room)}" fo:margin-${inner}="${pt(Math.max(0, room - BAND_LINE))}" style:dynamic-spacing="true"/></style:${kind}-style>`
      : `<style:${kind}-style/>`
  return [
    `<style:page-layout style:name="${sheet ?? ''}Page" style:page-usage="${sheet?.toLowerCase() ?? (mirrorMargins ? 'mirrored' : 'all')}">`,
    `<style:page-layout-properties fo:page-width="${pt(w)}" fo:page-height="${pt(h)}" style:print-orientation="${orientation}"`,
    ` ${sides.join(' ')} style:writing-mode="${rtl ? 'rl-tb' : 'lr-tb'}"${color ? ` fo:background-color="#${color}"` : ''}>`,
    '<style:footnote-sep style:width="0.5pt" style:distance-before-sep="3pt" style:distance-after-sep="3pt"',
    ` style:line-style="solid" style:adjustment="${rtl ? 'right' : 'left'}" style:rel-width="33%" style:color="#000000"/>`,
    '</style:page-layout-properties>',
    band('header', 'bottom', margins.top - edges.top),
    band('footer', 'top', margins.bottom - edges.bottom),
    '</style:page-layout>',
  ].join('')
}

function borderLine(
  { sides, style, color, width, art }: PageBorder,
  side: keyof PageBorder['sides'],
): string {
  // Borders made of pictures become a plain line of 1.5 points.
  const line = `${art ? 1.5 : width}pt ${BORDER_LINES[style] ?? 'solid'} ${color}`
  return `fo:border-${side}="${sides[side] ? line : 'none'}"`
}

/** That of an opened file, with its pictures and tables. */
class FileBand extends OdtBody {
  constructor(
    private readonly facts: PageFacts,
    private readonly write: FieldWriters,
    styles: OdtStyles,
  ) {
    // Taken from the parameter, as `this` does not exist before super(). The fields `facts` and
    // `write` are set when super() returns, so the methods below cannot serve calls from the base
    // constructor.
    const { layout, rtl } = facts
    // The empty document and comments stand in for a body's own text, while the styles handed in
    // are shared, so what the band needs ends up in styles.xml.
    super(headingLooks(designOf(layout)), { type: 'doc' }, [], pageHeights({ layout }), 0, styles)
    this.width = textWidth(layout)
    this.rtlPage = rtl ? pageDimensions(layout).w : 0
  }

  /**
   * Sends pictures to the list that index.ts packs, since the list of this body is not read.
   */
  override address(picture: Parameters<PageFacts['addPicture']>[0]): string {
    return this.facts.addPicture(picture)
  }

  protected override field(attrs: Record<string, any>): string {
    const { kind, dir } = attrs
    // These kinds are written as in the bands made here, so that PAGE_COUNT is the same text and
    // can be replaced. Kinds not handled below go on to the base class.
    if (kind === 'page' || kind === 'pages') return this.write.number(kind)
    if (kind === 'title') return this.write.title()
    return kind === 'date' ? this.write.date(todayInBands(), dir === 'rtl') : super.field(attrs)
  }
}

const fileBandXml = (facts: PageFacts, blocks: readonly NodeJson[], styles: OdtStyles): string =>
  new FileBand(facts, fieldWriters(facts), styles).section(blocks, '')

/** '' without text. */
function bandXml(facts: PageFacts, kind: BandKind, styles: OdtStyles): string {
  // A band that came with an opened file wins over the simple line made from the layout.
  const own = fileBand(facts, kind)
  if (own) return fileBandXml(facts, own, styles)
  const band = bandLine(facts, kind)
  if (!band) return ''
  // The direction of this line, which need not be that of the document in `facts`.
  const { rtl } = band
  const { layout } = facts
  const width = textWidth(layout)
  const side = kind === 'header' ? 'bottom' : 'top'
  const hasLine = kind === 'header' ? layout.headerLine : layout.footerLine
  // Tabs between the slots lead to these stops. In a text 600 px wide, three slots use 300 for the
  // centre and 600 for the right edge; two need just the right one.
  const paragraph = styles.name(
    'paragraph',
    joined([
      `style:writing-mode="${rtl ? 'rl-tb' : 'lr-tb'}" fo:text-align="${rtl ? 'right' : 'left'}" fo:margin-bottom="0pt" text:number-lines="false"`,
      hasLine && `fo:border-${side}="0.75pt solid #808080" fo:padding-${side}="4pt"`,
    ]),
    `<style:tab-stops>${band.slots.length > 2 ? tabStopXml(width / 2, 'center') : ''}${tabStopXml(width, 'right')}</style:tab-stops>`,
  )
  const look = styles.name('text', `fo:color="#${QUIET}" ${fontSize(10)}`)
  // Here `page` can write "page of pages", while `number` from the shared writers gives a bare
  // number for one field.
  const write = { ...fieldWriters(facts), text: escapeXml, page: () => pageNumber(layout) }
  const line = band.slots.map(slot => writeSlot(slot, write)).join('<text:tab/>')
  return `<text:p text:style-name="${paragraph}"><text:span text:style-name="${look}">${line}</text:span></text:p>`
}

type FieldWriters = ReturnType<typeof fieldWriters>

const fieldWriters = ({ layout, title }: PageFacts) => ({
  title: () => `<text:title>${escapeXml(title)}</text:title>`,
  date: (today: string, rtl: boolean) =>
    `<text:date style:data-style-name="BandDate${rtl ? 'Rtl' : ''}">${escapeXml(today)}</text:date>`,
  number: (kind: PageNumber) => (kind === 'page' ? numberField(layout) : PAGE_COUNT),
})

/**
 * pagesXml looks for exactly this text, so all writers have to use the constant.
 */
const PAGE_COUNT = '<text:page-count>1</text:page-count>'

const numberField = ({ pageNumberFormat }: DocLayout) =>
  `<text:page-number style:num-format="${NUMBER_FORMS[pageNumberFormat] ?? '1'}" text:select-page="current">1</text:page-number>`

function pageNumber(layout: DocLayout): string {
  const page = numberField(layout)
  if (layout.pageNumberFormat !== 'pageOfPages') return page
  const [before, between] = PAGE_OF_PAGES[layout.pageNumberWords]
  return `${before} ${page} ${between} ${PAGE_COUNT}`
}

function watermarkXml({ layout, addPicture }: PageFacts, styles: OdtStyles): string {
  // An empty result means no watermark to pagesXml, which may then leave the header out.
  const { watermark } = cleanDesign(layout)
  if (!watermark) return ''
  const { h } = pageDimensions(layout)
  const [width, height] = [textWidth(layout), h - layout.marginTop - layout.marginBottom]
  // From here the lengths are points, so the pixels are multiplied by 0.75.
  if (watermark.kind === 'text') return textMark(watermark, width * 0.75, height * 0.75, styles)
  const picture = loadImage({ src: watermark.src })
  // A picture that cannot be loaded leaves the pages without a mark.
  if (!picture) return ''
  // The scale is a percentage of the text width: 50 of 600 px gives 300, and a picture of 800 by
  // 400 is then 150 high. Without a scale it fills the width.
  const shown = width * (watermark.scale ? watermark.scale / 100 : 1)
  const look = styles.name('graphic', joined([BEHIND, watermark.washout && 'draw:image-opacity="30%"']))
  return [
    `<draw:frame text:anchor-type="char" draw:z-index="0" draw:style-name="${look}"`,
    ` svg:width="${pt(shown)}" svg:height="${pt((shown * picture.height) / picture.width)}">`,
    `<draw:image xlink:href="${addPicture(picture)}" xlink:type="simple" xlink:show="embed" xlink:actuate="onLoad"/></draw:frame>`,
  ].join('')
}

/**
 * The mark is anchored in the header but centred on the text area, and without
 * flow-with-text="false" it would be kept within the header.
 */
const BEHIND =
  'style:run-through="background" style:wrap="run-through" style:vertical-pos="middle" style:vertical-rel="page-content"' +
  ' style:horizontal-pos="center" style:horizontal-rel="page-content" style:flow-with-text="false"'
const LETTER_HEIGHT = 0.72 // of the font size, as the words fill the shape from edge to edge

/** Words that fill their shape; lengths are points. */
function textMark(mark: TextWatermark, textWidth: number, textHeight: number, styles: OdtStyles): string {
  const isDiagonal = mark.layout === 'diagonal'
  const box = watermarkBox(mark.text, mark.font, isDiagonal, textWidth, textHeight)
  // A size of 0 takes the height that watermarkBox found to fit.
  const em = mark.size || box.height
  // The box gives the proportions of the words: one of 400 by 100 at size 50 makes a shape 200
  // wide and 50 * 0.72 = 36 high.
  const [width, height] = [(em * box.width) / box.height, em * LETTER_HEIGHT]
  const look = styles.name(
    'graphic',
    `${BEHIND} draw:stroke="none" draw:fill="solid" draw:fill-color="${mark.color}" draw:opacity="${mark.semitransparent ? 50 : 100}%"` +
      ' draw:auto-grow-height="false" draw:auto-grow-width="false"',
  )
  // The shape stretches the words, so their size comes from its width and height and not from this
  // font size.
  const font = styles.name('text', `${fontFamily(mark.font)} ${fontSize(1)}`)
  // Side of the square that a shape turned by 45 degrees takes up: (200 + 36) * 0.7071 = 166.9.
  const across = (width + height) * Math.SQRT1_2
  // The turn is about the upper left corner and lifts the far end by width * 0.7071, so the shape
  // is moved down by as much after centring. In an area of 450 by 650 the 200 by 36 shape goes to
  // 141.6 and 383.0.
  const turn = isDiagonal
    ? ` draw:transform="rotate(${(Math.PI / 4).toFixed(6)}) translate(${((textWidth - across) / 2).toFixed(1)}pt ${((textHeight - across) / 2 + width * Math.SQRT1_2).toFixed(1)}pt)"`
    : ''
  return [
    `<draw:custom-shape text:anchor-type="char" draw:z-index="0" draw:name="PowerPlusWaterMarkObject1" draw:style-name="${look}"`,
    ` svg:width="${width.toFixed(1)}pt" svg:height="${height.toFixed(1)}pt"${turn}>`,
    `<text:p><text:span text:style-name="${font}">${escapeXml(mark.text)}</text:span></text:p>`,
    '<draw:enhanced-geometry draw:text-path="true" draw:text-path-mode="shape" draw:text-path-scale="path"',
    ' svg:viewBox="0 0 21600 21600" draw:type="fontwork-plain-text" draw:modifiers="10800"',
    ' draw:enhanced-path="M 0 0 L 21600 0 N M 0 21600 L 21600 21600 N"/></draw:custom-shape>',
  ].join('')
}

/** LibreOffice raises the number that begins a note only with a style that nothing else has. */
export const NOTE_NUMBERS = { text: 'NoteNumber', footnote: 'FootnoteStart', endnote: 'EndnoteStart' }

/** What holds for all pages: the numbers of notes and of lines. */
export function countingXml({ notes, lineNumbers }: DocLayout, rtl: boolean): string {
  const { footFormat, footStart, footRestart, endFormat, endStart } = cleanNotes(notes)
  const { mode, countBy, distance } = cleanLineNumbers(lineNumbers)
  // As for endnotes in index.ts, the start is written one lower, so notes that begin at 1 have 0
  // here.
  const numbers = (kind: 'footnote' | 'endnote', format: string, start: number, more = '') =>
    `<text:notes-configuration text:note-class="${kind}" text:citation-body-style-name="${NOTE_NUMBERS.text}" text:citation-style-name="${NOTE_NUMBERS[kind]}"` +
    ` style:num-suffix="&#160;" style:num-format="${NOTE_FORMS[format] ?? '1'}" text:start-value="${start - 1}"${more}/>`
  // Footnotes begin again on each page just for 'page'; other settings count through the document.
  // Without line numbers their element is left out, and a distance of 0 becomes 19 px.
  return [
    numbers(
      'footnote',
      footFormat,
      footStart,
      ` text:footnotes-position="page" text:start-numbering-at="${footRestart === 'page' ? 'page' : 'document'}"`,
    ),
    numbers('endnote', endFormat, endStart),
    mode === 'none'
      ? ''
      : `<text:linenumbering-configuration text:number-lines="true" text:offset="${pt(distance || 19)}" style:num-format="1"` +
        ` text:number-position="${rtl ? 'right' : 'left'}" text:increment="${countBy}" text:restart-on-page="${mode === 'page'}"/>`,
  ].join('')
}
