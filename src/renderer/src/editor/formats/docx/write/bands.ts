// Headers and footers of a Word file, with the watermark that stands in every header.
import { cleanDesign } from '../../../design'
import {
  type BandKind,
  bandParts,
  type DocLayout,
  pageDimensions,
  todayInBands,
} from '../../../pageLayout/model'
import { startsRtl } from '../../looks'
import { loadImage } from '../../pictures'
import { pictureWatermark, type TextAreaSizes, textWatermark } from '../design/watermark'
import { SLOTS } from '../names'
import { twips } from './blocks'
import { type DocxWriteContext, MAIN_PART, ROOT_ATTRIBUTES, TextPart, WORD, wordType } from './context'
import { complexField, runXml, textRun } from './fields'
import { paragraphProps } from './props'

const ROOTS = { header: 'w:hdr', footer: 'w:ftr' }

/** Adds the parts and gives the references that the first section holds. */
export function addBands(context: DocxWriteContext): string {
  const { layout } = context.input
  const references: string[] = []
  const count = { header: 0, footer: 0 }
  const add = (kind: BandKind, type: string, content: (part: TextPart, index: number) => string) => {
    const name = `${kind}${++count[kind]}.xml`
    const part = new TextPart(context.pack, WORD + name)
    const xml = `<${ROOTS[kind]} ${ROOT_ATTRIBUTES}>${content(part, count[kind] - 1)}</${ROOTS[kind]}>`
    context.pack.addXml(part.name, xml, wordType(kind))
    const id = context.pack.relate(MAIN_PART, kind, name)
    references.push(`<w:${kind}Reference w:type="${type}" r:id="${id}"/>`)
  }
  const header = bandRuns(context, 'header')
  const footer = bandRuns(context, 'footer')
  const mark = (part: TextPart, index: number) => watermarkRun(context, part, index)
  if (header || cleanDesign(layout).watermark) {
    add('header', 'default', (part, index) => bandXml(layout, 'header', header, mark(part, index)))
    if (layout.firstPageDifferent) add('header', 'first', (part, index) => `<w:p>${mark(part, index)}</w:p>`)
  }
  if (footer) {
    add('footer', 'default', () => bandXml(layout, 'footer', footer))
    if (layout.firstPageDifferent) add('footer', 'first', () => '<w:p/>')
  }
  return references.join('')
}

interface Band {
  rtl: boolean
  runs: string
}

/** The three slots with tabs between them in the order in which the line runs; null when all are empty. */
function bandRuns({ input }: DocxWriteContext, kind: BandKind): Band | null {
  const { layout, title } = input
  const plain = { ...layout, pageNumbers: false, firstPageDifferent: false }
  const texts = bandParts(plain, kind, 2, 2, { title, date: todayInBands() })
  const isNumbered = layout.pageNumbers && layout.pageNumberPos === (kind === 'header' ? 'top' : 'bottom')
  const words = texts.center || texts.right || texts.left
  const rtl = startsRtl(words) || (isNumbered && layout.pageNumberFormat === 'pageOfPages')
  const slots = SLOTS.map(slot => {
    // An Arabic date has marks that would exchange its parts in a line from left to right.
    const shown = rtl ? texts[slot] : texts[slot].replaceAll('\u200f', '')
    const text = shown ? textRun(shown) : ''
    if (!isNumbered || layout.pageNumberAlign !== slot) return text
    return text + (text && textRun(' — ')) + pageNumber(layout)
  })
  if (!slots.some(Boolean)) return null
  return { rtl, runs: (rtl ? slots.reverse() : slots).join(runXml('<w:tab/>')) }
}

function pageNumber({ pageNumberFormat }: DocLayout): string {
  const page = (form = {}) => complexField('PAGE', textRun('1', form), form)
  if (pageNumberFormat !== 'pageOfPages') return page()
  const form = { props: { rtl: '' } }
  return [
    textRun('صفحة ', form),
    page(form),
    textRun(' من ', form),
    complexField('NUMPAGES', textRun('1', form), form),
  ].join('')
}

function bandXml(layout: DocLayout, kind: BandKind, band: Band | null, mark = ''): string {
  const width = twips(pageDimensions(layout).w - layout.marginLeft - layout.marginRight)
  const hasLine = kind === 'header' ? layout.headerLine : layout.footerLine
  const side = kind === 'header' ? 'bottom' : 'top'
  const properties = paragraphProps({
    ...(hasLine && { pBdr: `<w:${side} w:val="single" w:sz="6" w:space="4" w:color="808080"/>` }),
    tabs: `<w:tab w:val="center" w:pos="${Math.round(width / 2)}"/><w:tab w:val="right" w:pos="${width}"/>`,
    ...(band?.rtl && { bidi: '' }),
  })
  return `<w:p><w:pPr>${properties}</w:pPr>${mark}${band?.runs ?? ''}</w:p>`
}

function watermarkRun({ input, media }: DocxWriteContext, part: TextPart, index: number): string {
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
  const { w, h } = pageDimensions(layout)
  return {
    textWidthPt: (w - layout.marginLeft - layout.marginRight) * 0.75,
    textHeightPt: (h - layout.marginTop - layout.marginBottom) * 0.75,
  }
}
