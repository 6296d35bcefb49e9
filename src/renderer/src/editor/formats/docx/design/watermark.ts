// Watermarks of Word files: shapes in the headers, in the form that Word's own Design tab recognises.
import { attributeNamed, elementsIn, escapeXml, type Relationship, type XmlElement } from '../../../../office'
import { isHex } from '../../../../themes'
import { firstNamed } from '../../../../themes/themePart'
import type { PictureWatermark, TextWatermark, Watermark } from '../../../design'
import { watermarkBox } from '../../../pageLayout/draw/decor'

/** The room between the margins, in points. */
export interface TextAreaSizes {
  textWidthPt: number
  textHeightPt: number
}

/**
 * The header's index is added to this and the next two numbers, so that shapes in different
 * headers get their own id and layer.
 */
const FIRST_NUMBER = 357476640
const FIRST_SHAPE = 2049
/**
 * Written with a minus sign: a negative z-index puts the shape behind the text.
 */
const FIRST_LAYER = 251658752
const LETTER_HEIGHT = 0.72 // of the font size, as the words fill the shape from edge to edge
/**
 * Centres the shape between the margins, whatever its size, which is why `shapeStyle` can leave
 * both its offsets at 0.
 */
const CENTERED = [
  'mso-position-horizontal:center',
  'mso-position-horizontal-relative:margin',
  'mso-position-vertical:center',
  'mso-position-vertical-relative:margin',
]

const formulas = (...equations: string[]) =>
  `<v:formulas>${equations.map(equation => `<v:f eqn="${equation}"/>`).join('')}</v:formulas>`

/**
 * The shape type that `textWatermark` refers to as `#_x0000_t136`. With `fitshape` the words are
 * stretched to the shape, so the shape's width and height decide how large the letters look.
 */
const SHAPE_TYPE_TEXT = [
  '<v:shapetype id="_x0000_t136" coordsize="21600,21600" o:spt="136" adj="10800" path="m@7,l@8,m@5,21600l@6,21600e">',
  formulas(
    'sum #0 0 10800',
    'prod #0 2 1',
    'sum 21600 0 @1',
    'sum 0 0 @2',
    'sum 21600 0 @3',
    'if @0 @3 0',
    'if @0 21600 @1',
    'if @0 0 @2',
    'if @0 @4 21600',
    'mid @5 @6',
    'mid @8 @5',
    'mid @7 @8',
    'mid @6 @7',
    'sum @6 0 @5',
  ),
  '<v:path textpathok="t" o:connecttype="custom" o:connectlocs="@9,0;@10,10800;@11,21600;@12,10800"',
  ' o:connectangles="270,180,90,0"/><v:textpath on="t" fitshape="t"/>',
  '<v:handles><v:h position="#0,bottomRight" xrange="6629,14971"/></v:handles>',
  '<o:lock v:ext="edit" text="t" shapetype="t"/></v:shapetype>',
].join('')

/**
 * The counterpart for pictures, referred to as `#_x0000_t75`; its aspect ratio is locked.
 */
const SHAPE_TYPE_PICTURE = [
  '<v:shapetype id="_x0000_t75" coordsize="21600,21600" o:spt="75" o:preferrelative="t"',
  ' path="m@4@5l@4@11@9@11@9@5xe" filled="f" stroked="f"><v:stroke joinstyle="miter"/>',
  formulas(
    'if lineDrawn pixelLineWidth 0',
    'sum @0 1 0',
    'sum 0 0 @1',
    'prod @2 1 2',
    'prod @3 21600 pixelWidth',
    'prod @3 21600 pixelHeight',
    'sum @0 0 1',
    'prod @6 1 2',
    'prod @7 21600 pixelWidth',
    'sum @8 21600 pixelWidth',
    'prod @7 21600 pixelHeight',
    'sum @10 21600 pixelHeight',
  ),
  '<v:path o:extrusionok="f" gradientshapeok="t" o:connecttype="rect"/>',
  '<o:lock v:ext="edit" aspectratio="t"/></v:shapetype>',
].join('')

/** The `w:pict` of a text watermark for the header of that index. */
export function textWatermark(mark: TextWatermark, sizes: TextAreaSizes, index: number): string {
  const isDiagonal = mark.layout === 'diagonal'
  const box = watermarkBox(mark.text, mark.font, isDiagonal, sizes.textWidthPt, sizes.textHeightPt)
  // Size 0 means automatic: the font size is then the height of the measured box.
  const em = mark.size || box.height
  // The width follows the font size in the proportions of the box. A box of 400 by 100 at size 50
  // gives a shape 200pt wide and 36pt high; at size 0 the width is that of the box itself.
  const style = shapeStyle((em * box.width) / box.height, em * LETTER_HEIGHT, index, isDiagonal)
  // The quotes are escaped because this text lands inside a double-quoted attribute. The 1pt is no
  // real size, as the words are fitted to the shape.
  const words = `font-family:&quot;${escapeXml(mark.font)}&quot;;font-size:1pt`
  return [
    `<w:pict>${SHAPE_TYPE_TEXT}<v:shape id="PowerPlusWaterMarkObject${FIRST_NUMBER + index}"`,
    ` o:spid="_x0000_s${FIRST_SHAPE + index}" type="#_x0000_t136" style="${style}" o:allowincell="f"`,
    ` fillcolor="${mark.color}" stroked="f">${mark.semitransparent ? '<v:fill opacity=".5"/>' : ''}`,
    `<v:textpath trim="t" style="${words}" string="${escapeXml(mark.text)}"/></v:shape></w:pict>`,
  ].join('')
}

/** The `w:pict` of a picture watermark; `picture` is its size in px, `id` the relationship to its part. */
export function pictureWatermark(
  mark: PictureWatermark,
  sizes: TextAreaSizes,
  id: string,
  index: number,
  picture: { width: number; height: number },
): string {
  // Scale is a percentage of the text width, with 0 for the full width: 50 over 450pt gives 225pt.
  const width = sizes.textWidthPt * (mark.scale ? mark.scale / 100 : 1)
  // Keeps the picture's proportions; a dimension of 0 is replaced by 300 for the height or 400 for
  // the width, which avoids dividing by zero.
  const height = (width * (picture.height || 300)) / (picture.width || 400)
  return [
    `<w:pict>${SHAPE_TYPE_PICTURE}<v:shape id="WordPictureWatermark${FIRST_NUMBER + index}"`,
    ` o:spid="_x0000_s${FIRST_SHAPE + index}" type="#_x0000_t75" style="${shapeStyle(width, height, index, false)}"`,
    ` o:allowincell="f"><v:imagedata r:id="${id}" o:title=""`,
    `${mark.washout ? ' gain="19661f" blacklevel="22938f"' : ''}/></v:shape></w:pict>`,
  ].join('')
}

/**
 * The reader depends on this form: `readWatermark` takes the scale from the width in `pt`, and
 * `readText` knows a diagonal mark by its rotation of 315.
 */
function shapeStyle(width: number, height: number, index: number, isDiagonal: boolean): string {
  return [
    'position:absolute',
    'margin-left:0',
    'margin-top:0',
    `width:${width.toFixed(1)}pt`,
    `height:${height.toFixed(1)}pt`,
    ...(isDiagonal ? ['rotation:315'] : []),
    `z-index:-${FIRST_LAYER + index}`,
    ...CENTERED,
  ].join(';')
}

/** The watermark in a header over a text so many points wide; `pictureOf` gives the picture of a part as a data address. */
export function readWatermark(
  header: XmlElement,
  relationships: ReadonlyMap<string, Relationship>,
  pictureOf: (part: string) => string | undefined,
  textWidthPt: number,
): Watermark | null {
  for (const shape of allNamed(header, 'shape')) {
    // Both ids written above contain the word, in different capitals; other shapes in the header,
    // such as a logo, are passed over.
    if (!/watermark/i.test(attributeNamed(shape, 'id'))) continue
    const words = firstNamed(shape, 'textpath')
    if (words) return readText(shape, words)
    const image = firstNamed(shape, 'imagedata')
    const target = image && relationships.get(attributeNamed(image, 'id'))?.target
    const src = target && pictureOf(target)
    // A picture that can't be resolved doesn't end the search; the next shape is tried.
    if (src) {
      const washout = Boolean(attributeNamed(image, 'gain') || attributeNamed(image, 'blacklevel'))
      // The name has to start a declaration, so that a property merely ending in "width" isn't
      // taken for it. Without a width in points the result is 0.
      const width = Number(/(?:^|;)\s*width:\s*([\d.]+)pt/.exec(attributeNamed(shape, 'style'))?.[1]) || 0
      // Rounding absorbs the single decimal kept in the style: 449.8 of 450pt gives 100, which is
      // returned as 0, the value for full width.
      const scale = Math.round((width / textWidthPt) * 100)
      return { kind: 'picture', src, scale: scale === 100 ? 0 : scale, washout }
    }
  }
  return null
}

function readText(shape: XmlElement, words: XmlElement): TextWatermark {
  const color = attributeNamed(shape, 'fillcolor')
  const fill = firstNamed(shape, 'fill')
  // The size always comes back as 0, whatever the shape's height. A colour that isn't hex, such as
  // a named one, becomes the default grey, and any opacity at all counts as semitransparent.
  return {
    kind: 'text',
    text: attributeNamed(words, 'string'),
    font: /font-family:\s*"?([^";]+)/.exec(attributeNamed(words, 'style'))?.[1] ?? 'Calibri',
    size: 0,
    color: isHex(color) ? color : '#C0C0C0',
    semitransparent: Boolean(fill && attributeNamed(fill, 'opacity')),
    layout: /rotation:\s*(315|-45)/.test(attributeNamed(shape, 'style')) ? 'diagonal' : 'horizontal',
  }
}

/**
 * Searches the whole subtree, the element itself included, and keeps document order with parents
 * before children. `readWatermark` relies on that order, since the first usable shape wins.
 */
function allNamed(element: XmlElement, local: string): XmlElement[] {
  const below = elementsIn(element).flatMap(child => allNamed(child, local))
  return element.local === local ? [element, ...below] : below
}
