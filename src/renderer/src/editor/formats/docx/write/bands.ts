// Headers and footers of a Word file, with the watermark that stands in every header.
import { cleanDesign } from '../../../design'
import { type BandKind, type DocLayout, PAGE_OF_PAGES, pageDimensions } from '../../../pageLayout/model'
import { SIDE_MARKS } from '../../../pageLayout/model/bandWords'
import { PAGE_KINDS, type PageKind, type SectionBands } from '../../../pageLayout/model/carried'
import { bandLine, bandWidth, type PageNumber, writeSlot } from '../../bandLines'
import { loadImage } from '../../pictures'
import { BAND_LINE, countKey, type OwnCount, textWidth } from '../../sections'
import { pictureWatermark, type TextAreaSizes, textWatermark } from '../design/watermark'
import { PARAGRAPH_STYLES } from '../names'
import { withOwnCount } from '../ownCounts'
import { BAND_FIELDS } from './bandFields'
import { twips } from './blocks'
import { addCarriedBands, hasCarriedBand, hasEvenBands, losesFirst, type SectionOfFile } from './carriedPages'
import { type DocxWriteContext, MAIN_PART, ROOT_ATTRIBUTES, TextPart, WORD, wordType } from './context'
import { complexField, runXml, textRun } from './fields'
import { BAND_BORDER, paragraphProps, value } from './props'
import { edgeDistance } from './sections'

/** Else some programs count the empty lines of headers and footers. */
const UNNUMBERED = '<w:pPr><w:suppressLineNumbers/></w:pPr>'

const ROOTS = { header: 'w:hdr', footer: 'w:ftr' }

/** Adds the parts and gives the references that each section holds. */
export function addBands(
  context: DocxWriteContext,
  sections: readonly (SectionOfFile | undefined)[],
  counts: readonly OwnCount[],
): string[] {
  const carriedTargets = addCarriedBands(context, sections, counts, (part, index) => {
    const picture = (target: string) =>
      context.pack.relate(part, 'image', `/${WORD}${target}`, { id: 'rIdWatermark' })
    const run = watermarkRun(context, { picture }, index)
    return run.replace('<w:r>', `<w:r ${ROOT_ATTRIBUTES}>`)
  })
  const ids = new Map<string, string>()
  const reference = (kind: BandKind, pages: PageKind, target: string) => {
    const id = ids.get(target) ?? context.pack.relate(MAIN_PART, kind, target)
    ids.set(target, id)
    return `<w:${kind}Reference w:type="${pages}" r:id="${id}"/>`
  }
  const isCovered = sections.length > 0 && sections.every(one => one?.section.header.default)
  const saysPages = (kind: BandKind) => bandRuns(context, kind)?.runs.includes('NUMPAGES') === true
  const isCounted = { header: saysPages('header'), footer: saysPages('footer') }
  const made: Record<BandKind, Map<string, SectionBands>> = { header: new Map(), footer: new Map() }
  /** Each number of pages needs parts of its own, as not every program counts the pages of a section. */
  const ownFor = (kind: BandKind, i: number): SectionBands => {
    if (kind === 'header' && hasCarriedBand(context, kind) && isCovered) return {}
    const count = isCounted[kind] ? counts[i] : undefined
    const key = countKey(count)
    const bands = made[kind].get(key) ?? ownBands(context, kind, count, made[kind].size + 1)
    made[kind].set(key, bands)
    return bands
  }
  const referencesOf = (kind: BandKind, i: number): string => {
    const given = carriedTargets(kind, i)
    // Later sections take over what they do not name themselves.
    const isOther = (isCounted[kind] && counts[i]?.isOpening) || (given && hasCarriedBand(context, kind))
    const parts: SectionBands = {
      ...((i === 0 || isOther) && ownFor(kind, i)),
      ...given,
    }
    if (i === 0 && hasCarriedBand(context, kind) && losesFirst(context))
      parts.first ??= emptyBand(context, kind)
    return PAGE_KINDS.map(pages => (parts[pages] ? reference(kind, pages, parts[pages]) : '')).join('')
  }
  return Array.from(
    { length: Math.max(1, sections.length, counts.length) },
    (_, i) => referencesOf('header', i) + referencesOf('footer', i),
  )
}

/** Those that the document's settings make, as targets by the pages that they are for. `number` counts them from 1. */
export function ownBands(
  context: DocxWriteContext,
  kind: BandKind,
  count?: OwnCount,
  number = 1,
): SectionBands {
  const { layout } = context.input
  const bands: SectionBands = {}
  const isHeader = kind === 'header'
  const runs = hasCarriedBand(context, kind) ? null : bandRuns(context, kind)
  const mark = (part: TextPart, index: number) => (isHeader ? watermarkRun(context, part, index) : '')
  if (!runs && !(isHeader && cleanDesign(layout).watermark)) return bands
  const { dressBand = (_kind, paragraph) => paragraph } = context
  const name = `${context.prefix}${kind}${number}.xml`
  const part = new TextPart(context.pack, WORD + name)
  const xml = withOwnCount(dressBand(kind, bandXml(context, kind, runs, mark(part, number - 1))), count)
  context.pack.addXml(part.name, `<${ROOTS[kind]} ${ROOT_ATTRIBUTES}>${xml}</${ROOTS[kind]}>`, wordType(kind))
  bands.default = name
  if (layout.firstPageDifferent && number === 1) bands.first = emptyBand(context, kind) // later ones take it over
  if (hasEvenBands(context)) bands.even = bands.default
  return bands
}

/** For a first page without a header or footer, which has its watermark still. */
export function emptyBand(context: DocxWriteContext, kind: BandKind): string {
  const name = `${context.prefix}${kind}-first.xml`
  const part = new TextPart(context.pack, WORD + name)
  const mark = kind === 'header' ? watermarkRun(context, part, PAGE_KINDS.indexOf('first')) : ''
  const xml = `<${ROOTS[kind]} ${ROOT_ATTRIBUTES}><w:p>${UNNUMBERED}${mark}</w:p></${ROOTS[kind]}>`
  context.pack.addXml(part.name, xml, wordType(kind))
  return name
}

interface Band {
  rtl: boolean
  hasMiddle: boolean
  runs: string
  lines: number // that its words take
}

/** The title and the date as fields, which go on with their file. Null without text. */
function bandRuns({ input }: DocxWriteContext, kind: BandKind): Band | null {
  const { layout, title } = input
  const line = bandLine(input, kind)
  const write = {
    text: textRun,
    title: () => BAND_FIELDS.title(title, false),
    date: (_today: string, rtl: boolean) => BAND_FIELDS.date(title, rtl),
    page: () => pageNumber(layout, line?.rtl === true),
    number: (kind: PageNumber) => BAND_FIELDS[kind](title, false),
  }
  if (!line) return null
  const words = line.slots.map(({ text }) => text.replaceAll('{title}', title)).join('')
  return {
    rtl: line.rtl,
    hasMiddle: line.slots.length > 2,
    lines: Math.max(1, Math.ceil(bandWidth(words) / textWidth(layout))),
    runs: line.slots.map(slot => writeSlot(slot, write)).join(runXml('<w:tab/>')),
  }
}

function pageNumber({ pageNumberFormat, pageNumberWords }: DocLayout, isLineRtl: boolean): string {
  const page = (form = {}) => complexField('PAGE', textRun('1', form), form)
  if (pageNumberFormat !== 'pageOfPages') return page()
  const form = pageNumberWords === 'ar' ? { props: { rtl: '' } } : {}
  const [before, between] = PAGE_OF_PAGES[pageNumberWords]
  return [
    textRun(`${before} `, form),
    page(form),
    textRun(` ${between} `, form),
    complexField('NUMPAGES', textRun('1', form), form),
    // Behind words of the other side the last number would stand in front of all.
    ...(pageNumberWords === 'en' && isLineRtl ? [textRun(SIDE_MARKS.ltr)] : []),
  ].join('')
}

const BORDER = 95 // twips, of `BAND_BORDER` with its distance

/**
 * On the first page of a section that begins on an odd or even page, LibreOffice lets the text begin right below the header, and
 * it ends the section with that page when it saves the file. A header that reaches to the text by itself leaves both whole.
 */
function wholeRoom({ input }: DocxWriteContext, kind: BandKind, hasLine: boolean, lines = 1): string {
  const { doc, layout } = input
  if (!doc.content.some(({ attrs }) => attrs?.kind === 'oddPage' || attrs?.kind === 'evenPage')) return ''
  const { marginTop, headerDistance, marginBottom, footerDistance } = layout
  const [margin, distance, side, other] =
    kind === 'header'
      ? [marginTop, headerDistance, 'after', 'before']
      : [marginBottom, footerDistance, 'before', 'after']
  const rest = twips(margin) - edgeDistance(distance, margin) - lines * BAND_LINE - (hasLine ? BORDER : 0)
  return rest < 0 ? '' : `w:${other}="0" w:${side}="${rest}" w:line="${BAND_LINE}" w:lineRule="exact"`
}

function bandXml(context: DocxWriteContext, kind: BandKind, band: Band | null, mark = ''): string {
  const { layout } = context.input
  const width = twips(textWidth(layout))
  const hasLine = kind === 'header' ? layout.headerLine : layout.footerLine
  const side = kind === 'header' ? 'bottom' : 'top'
  const hasMiddle = band?.hasMiddle !== false
  const spacing = context.dressBand ? '' : wholeRoom(context, kind, hasLine, band?.lines)
  const properties = paragraphProps({
    pStyle: value(PARAGRAPH_STYLES[kind].id),
    suppressLineNumbers: '',
    ...(hasLine && { pBdr: `<w:${side} ${BAND_BORDER}/>` }),
    ...(spacing && { spacing }),
    tabs: `${hasMiddle ? `<w:tab w:val="center" w:pos="${Math.round(width / 2)}"/>` : ''}<w:tab w:val="right" w:pos="${width}"/>`,
    ...(band?.rtl && { bidi: '' }),
  })
  return `<w:p><w:pPr>${properties}</w:pPr>${mark}${band?.runs ?? ''}</w:p>`
}

export function watermarkRun(
  { input, media }: DocxWriteContext,
  part: Pick<TextPart, 'picture'>,
  index: number,
): string {
  const { watermark } = cleanDesign(input.layout)
  if (!watermark) return ''
  const sizes = textAreaSizes(input.layout)
  const run = (shape: string) => `<w:r><w:rPr><w:noProof/></w:rPr>${shape}</w:r>`
  if (watermark.kind === 'text') return run(textWatermark(watermark, sizes, index))
  const picture = loadImage({ src: watermark.src })
  if (!picture) return ''
  const id = part.picture(media.add(watermark.src, picture, 'quorvel-watermark'))
  return run(pictureWatermark(watermark, sizes, id, index, picture))
}

function textAreaSizes(layout: DocLayout): TextAreaSizes {
  return {
    textWidthPt: textWidth(layout) * 0.75,
    textHeightPt: (pageDimensions(layout).h - layout.marginTop - layout.marginBottom) * 0.75,
  }
}
