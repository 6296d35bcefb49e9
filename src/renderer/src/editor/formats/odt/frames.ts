// Frames of an OpenDocument text: pictures and text boxes, in their line, beside the text or at a place of the page.
import { escapeXml } from '../../../office'
import type { LoadedImage } from '../pictures'
import { hasWordsBeside } from '../sections'
import { joined, type OdtStyles, pt } from './styles'

type Attrs = Record<string, any>

const GAP = 9 // points between an object and the text beside it

/** What a text box is made from: LibreOffice takes one of its own for a shape, which holds no tables, pictures or list marks. */
export const BOX_STYLE = 'Frame'

interface Place {
  anchor: 'as-char' | 'char'
  attributes: string // of the frame
  properties: string // of its style
}

/** The room beside a placed picture. */
interface Around {
  before: number // px
  after: number
  isFree: boolean // not in a cell, nor over two columns
  isPaired: boolean // beside another one
}

/** Only at the wider side of a picture, as on the page. */
function sideOf({ before, after, isFree, isPaired }: Around): string {
  if (isPaired) return 'parallel'
  if (!isFree) return 'dynamic'
  if (!hasWordsBeside({ before, after })) return 'none'
  return before > after ? 'left' : 'right'
}

/** For a picture's attributes with the room beside it, and for a box with `wrap` as its side. */
function placeOf({ wrap, wrapType, posX, posY, z, around, depth, height, from, below }: Attrs): Place {
  const isBeside = wrap === 'left' || wrap === 'right'
  if (typeof posX === 'number' && typeof posY === 'number') {
    const run = { behind: 'background', front: 'foreground' }[String(wrapType)]
    return {
      anchor: 'char',
      attributes: `svg:x="${pt(posX)}" svg:y="${pt(posY)}" draw:z-index="${Math.max(0, 100 + (Number(z) || 0))}"`,
      properties: joined([
        'style:horizontal-pos="from-left" style:horizontal-rel="page" style:vertical-pos="from-top" style:vertical-rel="page"',
        run
          ? `style:wrap="run-through" style:run-through="${run}"`
          : `style:wrap="${wrapType === 'topBottom' ? 'none' : sideOf(around)}" fo:margin-left="${GAP}pt" fo:margin-right="${GAP}pt"`,
      ]),
    }
  }
  if (!isBeside)
    return {
      anchor: 'as-char',
      attributes: depth ? `svg:y="${pt(depth - height)}"` : '',
      properties: depth ? 'style:vertical-pos="from-top" style:vertical-rel="baseline"' : '',
    }
  return {
    anchor: 'char',
    attributes: `${from === undefined ? '' : `svg:x="${pt(from)}" `}svg:y="${pt(below ?? 0)}"`,
    properties: joined([
      `style:horizontal-pos="${from === undefined ? wrap : 'from-left'}" style:horizontal-rel="paragraph" style:vertical-pos="from-top" style:vertical-rel="${below ? 'paragraph' : 'line'}"`,
      `style:wrap="parallel" style:number-wrapped-paragraphs="no-limit" fo:margin-${wrap === 'left' ? 'right' : 'left'}="${GAP}pt"`,
    ]),
  }
}

export function pictureFrame(
  attrs: Attrs,
  { width, height }: LoadedImage,
  address: string,
  styles: OdtStyles,
): string {
  const { anchor, attributes, properties } = placeOf(attrs)
  const alt = String(attrs.alt ?? '')
  return [
    `<draw:frame text:anchor-type="${anchor}"${properties && ` draw:style-name="${styles.name('graphic', properties)}"`}`,
    ` svg:width="${pt(width)}" svg:height="${pt(height)}" ${attributes}>`,
    `<draw:image xlink:href="${address}" xlink:type="simple" xlink:show="embed" xlink:actuate="onLoad"/>`,
    `${alt && `<svg:desc>${escapeXml(alt)}</svg:desc>`}</draw:frame>`,
  ].join('')
}

/** `text` are finished blocks. */
export function boxFrame({ width, float, fill, border }: Attrs, text: string, styles: OdtStyles): string {
  const color = (value: unknown, standard: string) =>
    /^#[0-9a-f]{6}$/i.test(String(value)) ? value : standard
  const line = color(border, '#5e6b78')
  const { anchor, attributes, properties } = placeOf({ wrap: float })
  const look = joined([
    properties,
    fill === 'transparent'
      ? 'fo:background-color="transparent"'
      : `fo:background-color="${color(fill, '#ffffff')}" draw:fill="solid" draw:fill-color="${color(fill, '#ffffff')}"`,
    `fo:border="${border === 'transparent' ? 'none' : `0.75pt solid ${line}`}"`,
    'fo:padding-left="9pt" fo:padding-right="9pt" fo:padding-top="6pt" fo:padding-bottom="6pt"',
  ])
  const style = styles.name('graphic', look, '', ` style:parent-style-name="${BOX_STYLE}"`)
  return [
    `<draw:frame text:anchor-type="${anchor}" draw:style-name="${style}" svg:width="${pt(width)}" ${attributes}>`,
    `<draw:text-box fo:min-height="12pt">${text || '<text:p/>'}</draw:text-box></draw:frame>`,
  ].join('')
}
