// OpenDocument text files.
import { type ArchiveEntry, escapeXml, writeArchive } from '../../../office'
import { designOf, headingLooks } from '../../design'
import { type DocLayout, pageDimensions } from '../../pageLayout/model'
import { withDirections } from '../../paragraph/sides'
import { hasRtlLetters } from '../looks'
import { expandToc } from '../plain'
import type { SaveInput } from '../records'
import { fontFamily, fontSize, OdtBody, pt } from './body'

const TYPE = 'application/vnd.oasis.opendocument.text'
const HEAD = '<?xml version="1.0" encoding="UTF-8"?>'
const OASIS = 'urn:oasis:names:tc:opendocument:xmlns'
const NAMESPACES = [
  ...['office', 'style', 'text', 'table'].map(name => `xmlns:${name}="${OASIS}:${name}:1.0"`),
  `xmlns:draw="${OASIS}:drawing:1.0"`,
  `xmlns:fo="${OASIS}:xsl-fo-compatible:1.0"`,
  `xmlns:svg="${OASIS}:svg-compatible:1.0"`,
  'xmlns:xlink="http://www.w3.org/1999/xlink"',
  'office:version="1.2"',
].join(' ')
const LIST_LEVELS = [1, 2, 3, 4, 5, 6]

/** For a document in its plain form with embedded pictures, and with header and footer as one line each. */
export function odtBytes({ doc, layout, title, toc, home }: SaveInput): Uint8Array {
  const body = new OdtBody(headingLooks(designOf(layout)))
  const text = body.blocks(expandToc(withDirections(doc, home), toc).content)
  const numberStyles = [...body.numberStyles].map(([look, name]) => listStyle(name, 'number', look))
  const content = [
    `${HEAD}<office:document-content ${NAMESPACES}>`,
    `<office:automatic-styles>${body.styles.toXml()}${numberStyles.join('')}</office:automatic-styles>`,
    `<office:body><office:text>${text}</office:text></office:body></office:document-content>`,
  ].join('')
  const xmlParts = { 'content.xml': content, 'styles.xml': stylesXml(layout), 'meta.xml': metaXml(title) }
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
  return writeArchive([
    { name: 'mimetype', content: TYPE, stored: true },
    ...body.pictures.map(({ name, mime, bytes }) => ({ name, content: bytes, stored: mime !== 'image/bmp' })),
    ...Object.entries(xmlParts).map(([name, xml]): ArchiveEntry => ({ name, content: xml })),
    { name: 'META-INF/manifest.xml', content: manifest },
  ])
}

function metaXml(title: string): string {
  return [
    `${HEAD}<office:document-meta xmlns:office="${OASIS}:office:1.0" xmlns:meta="${OASIS}:meta:1.0"`,
    ' xmlns:dc="http://purl.org/dc/elements/1.1/" office:version="1.2"><office:meta>',
    `<dc:title>${escapeXml(title)}</dc:title><meta:generator>Quorvel</meta:generator>`,
    '</office:meta></office:document-meta>',
  ].join('')
}

function stylesXml(layout: DocLayout): string {
  const { spacing, fonts, bodySize } = designOf(layout)
  const { w, h } = pageDimensions(layout)
  const { header, footer, pageNumbers, orientation } = layout
  const side = hasRtlLetters(header) ? 'rl-tb' : 'lr-tb'
  const margins = (['top', 'bottom', 'left', 'right'] as const)
    .map(name => `fo:margin-${name}="${pt(marginOf(layout, name))}"`)
    .join(' ')
  const number = '<text:page-number text:select-page="current">1</text:page-number>'
  const footerLine = escapeXml(footer) + (pageNumbers ? (footer ? ' — ' : '') + number : '')
  const band = (name: string, line: string) =>
    line && `<style:${name}><text:p text:style-name="HeaderFooter">${line}</text:p></style:${name}>`
  return [
    `${HEAD}<office:document-styles ${NAMESPACES}><office:styles>`,
    '<style:default-style style:family="paragraph">',
    `<style:paragraph-properties fo:margin-bottom="${spacing.after}pt" fo:line-height="${Math.round(spacing.line * 100)}%"/>`,
    `<style:text-properties ${fontFamily(fonts.body)} ${fontSize(bodySize)}/></style:default-style>`,
    '<style:style style:name="Standard" style:family="paragraph"/>',
    listStyle('BulletList', 'bullet', 'text:bullet-char="•"'),
    '</office:styles><office:automatic-styles>',
    '<style:style style:name="HeaderFooter" style:family="paragraph">',
    `<style:paragraph-properties fo:text-align="center" style:writing-mode="${side}"/></style:style>`,
    `<style:page-layout style:name="Page"><style:page-layout-properties fo:page-width="${pt(w)}"`,
    ` fo:page-height="${pt(h)}" style:print-orientation="${orientation}" ${margins}/>`,
    bandStyle('header', 'bottom'),
    bandStyle('footer', 'top'),
    '</style:page-layout>',
    '</office:automatic-styles><office:master-styles>',
    '<style:master-page style:name="Standard" style:page-layout-name="Page">',
    band('header', escapeXml(header)),
    band('footer', footerLine),
    '</style:master-page></office:master-styles></office:document-styles>',
  ].join('')
}

/** The gap between a band and the text, which would touch otherwise. */
const bandStyle = (name: string, side: string) =>
  `<style:${name}-style><style:header-footer-properties fo:min-height="0pt" fo:margin-${side}="12pt"/></style:${name}-style>`

const MARGINS = {
  top: 'marginTop',
  bottom: 'marginBottom',
  left: 'marginLeft',
  right: 'marginRight',
} as const

const marginOf = (layout: DocLayout, side: keyof typeof MARGINS) => layout[MARGINS[side]]

function listStyle(name: string, kind: string, mark: string): string {
  const levels = LIST_LEVELS.map(level =>
    [
      `<text:list-level-style-${kind} text:level="${level}" ${mark}>`,
      '<style:list-level-properties text:list-level-position-and-space-mode="label-alignment">',
      '<style:list-level-label-alignment text:label-followed-by="listtab" fo:text-indent="-18pt"',
      ` fo:margin-left="${36 * level}pt"/></style:list-level-properties></text:list-level-style-${kind}>`,
    ].join(''),
  )
  return `<text:list-style style:name="${name}">${levels.join('')}</text:list-style>`
}
