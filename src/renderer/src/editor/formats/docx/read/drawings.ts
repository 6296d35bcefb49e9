// Drawn objects of Word files: pictures with their looks and places, and text boxes.
import {
  type Archive,
  attribute,
  cropOfUpright,
  elementsIn,
  pictureSize,
  pictureType,
  turnAroundUpright,
  type XmlElement,
} from '../../../../office'
import type { PictureCrop } from '../../../../pictures/crop'
import { luminance } from '../../../../themes'
import type { NodeJson } from '../../../schema/json'
import { isDark } from '../../cssTerms'
import { BASE_LAYER } from '../names'
import {
  allNamed,
  child,
  colorOf,
  drawnPixels,
  type Element,
  firstBelow,
  isTrue,
  lookUp,
  numberOf,
  pixels,
} from './elements'
import type { Reading } from './reading'

type Attrs = Record<string, any>

/** The text of a box, with the attributes that its shape gives. */
export interface Box {
  content: XmlElement
  attrs: Attrs
  /** Text without a colour is white in it; nothing where it shows what is below. */
  isDark?: boolean
}

export interface DrawnObject {
  boxes: Box[]
  picture: NodeJson | null
  /** Lines and shapes without text that stand in one group with them, and are not shown. */
  others: number
}

/** For the note on what is missing: a picture of a kind that cannot be shown, and no shape. */
export const isPicture = (element: XmlElement): boolean => allNamed(element, 'blip', 'imagedata').length > 0

/** The file only tells where the picture lies. */
export const isLinkedPicture = (element: XmlElement): boolean =>
  allNamed(element, 'blip').some(blip => attribute(blip, 'link') && !attribute(blip, 'embed'))

/** Both are empty for a shape that cannot be shown. */
export function drawnObject(element: XmlElement, reading: Reading): DrawnObject {
  const fallback = child(element, 'Fallback')
  if (firstBelow(element, 'contentPart')) {
    const ink = firstBelow(fallback, 'drawing')
    const picture = ink ? imageNode(ink, reading) : null
    if (picture)
      return { boxes: [], picture: { ...picture, attrs: { ...picture.attrs, ink: true } }, others: 0 }
  }
  // A choice is the same drawing told twice: in the newer form, and in the older one for older programs.
  const forms = element.local === 'AlternateContent' ? [child(element, 'Choice'), fallback] : [element]
  // The older form spells out the colours that the newer one has from its theme.
  const spelled = boxesIn(fallback)
  for (const form of forms) {
    const found = boxesIn(form)
    const isSame = found.length === spelled.length
    const boxes = found.map(({ content, attrs: own, hasLightText }, i) => {
      const attrs = { ...BOX, ...own, ...(isSame && spelled[i].attrs) }
      return { content, attrs, ...darkness(attrs.fill, hasLightText) }
    })
    const picture = pictureOf(form, boxes.length > 0, reading)
    if (boxes.length || picture) return { boxes, picture, others: plainShapes(form) }
  }
  return { boxes: [], picture: null, others: 0 }
}

const LIGHT = 0.6 // luminance on which white words cannot be read

const darkness = (fill: string, hasLightText: boolean) =>
  fill === 'transparent' ? {} : { isDark: isDark(fill) || (hasLightText && luminance(fill) < LIGHT) }

const SHAPES = ['wsp', 'shape', 'rect', 'roundrect', 'oval', 'line', 'polyline', 'arc', 'curve']

const plainShapes = (form: Element): number =>
  ['wgp', 'group'].some(name => firstBelow(form, name))
    ? allNamed(form, ...SHAPES).filter(shape => !firstBelow(shape, 'txbxContent') && !isPicture(shape)).length
    : 0

interface FoundBox extends Omit<Box, 'isDark'> {
  /** The shape's style gives text without a colour a light one. */
  hasLightText: boolean
}

const LIGHT_TEXT = ['lt1', 'bg1']

function boxesIn(form: Element): FoundBox[] {
  const boxes: FoundBox[] = []
  const visit = (element: XmlElement, parent: Element, above: Element) => {
    if (element.local === 'txbxContent')
      boxes.push({
        content: element,
        attrs: (above?.local === 'wsp' ? newBoxAttrs : boxAttrs)(above),
        hasLightText: LIGHT_TEXT.includes(
          attribute(child(child(child(above, 'style'), 'fontRef'), 'schemeClr'), 'val'),
        ),
      })
    else for (const inner of elementsIn(element)) visit(inner, element, parent)
  }
  if (form) visit(form, undefined, undefined)
  return boxes
}

const BOX = { width: 240, float: 'none', fill: '#ffffff', border: '#5e6b78' }
/** A theme's colour has its number behind it: "#4f81bd [3204]". */
const BOX_COLOR = /^(#[0-9a-f]{3,8}|[a-z]+)\b/i
const COLOR_NAMES: Record<string, string> = {
  black: '#000000',
  white: '#ffffff',
  red: '#ff0000',
  yellow: '#ffff00',
  green: '#008000',
  lime: '#00ff00',
  blue: '#0000ff',
  navy: '#000080',
  gray: '#808080',
  silver: '#c0c0c0',
}

const boxWidth = (px: number) => Math.min(800, Math.max(40, Math.round(px)))

/** What a shape of the newer kind says without its theme. */
function newBoxAttrs(shape: Element): Attrs {
  const properties = child(shape, 'spPr')
  const color = (holder: Element) =>
    child(holder, 'noFill')
      ? 'transparent'
      : colorOf(attribute(child(child(holder, 'solidFill'), 'srgbClr'), 'val'))?.toLowerCase()
  const width = numberOf(attribute(child(child(properties, 'xfrm'), 'ext'), 'cx'))
  const [fill, border] = [color(properties), color(child(properties, 'ln'))]
  return { ...(width && { width: boxWidth(width / 9525) }), ...(fill && { fill }), ...(border && { border }) }
}

/** What a shape of the older kind says. */
function boxAttrs(shape: Element): Attrs {
  const style = attribute(shape, 'style')
  const points = numberOf(/(?:^|;)\s*width:\s*([\d.]+)pt/.exec(style)?.[1] ?? '')
  const side = /mso-position-horizontal:\s*(left|right)\b/.exec(style)?.[1]
  const color = (name: string, isShown: string) => {
    if (/^f(alse)?$/.test(attribute(shape, isShown))) return 'transparent'
    const [given = ''] = BOX_COLOR.exec(attribute(shape, name)) ?? []
    return given.startsWith('#') ? given : lookUp(COLOR_NAMES, given)
  }
  const [fill, border] = [color('fillcolor', 'filled'), color('strokecolor', 'stroked')]
  return {
    ...(points !== undefined && { width: boxWidth(points / 0.75) }),
    ...(side && { float: side }),
    ...(fill && { fill }),
    ...(border && { border }),
    ...(/(?:^|;)\s*visibility:\s*hidden/.test(style) && { hidden: true }),
  }
}

/** Pictures among the words of a box belong to those. */
const withoutBoxes = (element: XmlElement): XmlElement => ({
  ...element,
  children: element.children.flatMap((inner): (XmlElement | string)[] => {
    if (typeof inner === 'string') return [inner]
    return inner.local === 'txbxContent' ? [] : [withoutBoxes(inner)]
  }),
})

/** In a group with text boxes only a picture of its own counts, not the filling of a shape. */
function pictureOf(whole: Element, hasBoxes: boolean, reading: Reading): NodeJson | null {
  const form = whole && hasBoxes ? withoutBoxes(whole) : whole
  const drawing = form?.local === 'drawing' ? form : firstBelow(form, 'drawing')
  if (drawing && (!hasBoxes || firstBelow(drawing, 'pic'))) return imageNode(drawing, reading)
  return hasBoxes ? null : oldPicture(form, reading)
}

const SVG = /\.svg$/i
const MOST_BYTES = 400_000_000 // of all pictures together, as often as each is shown

export interface PartPicture {
  type: string
  bytes: Uint8Array
}

/** The picture of a part; nothing for kinds that cannot be shown, such as metafiles. */
export function pictureIn(part: string, archive: Archive): PartPicture | undefined {
  const bytes = archive.bytes(part)
  const type = bytes && (pictureType(bytes) ?? (SVG.test(part) ? 'image/svg+xml' : null))
  return bytes && type ? { type, bytes } : undefined
}

function addressOf(part: string | undefined, { archive, pictures }: Reading): string | undefined {
  if (!part) return undefined
  let known = pictures.known.get(part)
  if (!known) {
    const picture = pictureIn(part, archive)
    known = picture
      ? { src: pictures.addressOf(picture, part), size: picture.bytes.length }
      : { src: undefined, size: 0 }
    pictures.known.set(part, known)
    const angle = picture && pictureSize(picture.type, picture.bytes)?.angle
    if (known.src && angle) pictures.angles.set(known.src, angle)
  }
  // One picture shown ten thousand times is as heavy as as many pictures.
  pictures.size += known.size
  return pictures.size > MOST_BYTES ? undefined : known.src
}

/** Names that say nothing: those that programs give by themselves. */
const PLAIN_NAME = /^(صورة|(Picture|Image)\s*\d*)$/i

function imageNode(drawing: XmlElement, reading: Reading): NodeJson | null {
  // A picture may be there twice: in a form that few programs know, and in one for all others.
  const src = allNamed(drawing, 'blip')
    .map(blip => addressOf(reading.place.relationships.get(attribute(blip, 'embed'))?.target, reading))
    .find(address => address)
  if (!src) return null
  const attrs: Attrs = { src }
  const extent = firstBelow(drawing, 'extent')
  const width = Math.round(drawnPixels(attribute(extent, 'cx')) ?? 0)
  const height = Math.round(drawnPixels(attribute(extent, 'cy')) ?? 0)
  if (width > 0) attrs.width = width
  if (height > 0) attrs.height = height

  const transform = firstBelow(drawing, 'xfrm')
  const rotate = Math.round((numberOf(attribute(transform, 'rot')) ?? 0) / 60000)
  if (rotate) attrs.rotate = rotate
  if (isTrue(attribute(transform, 'flipH'))) attrs.flipH = true
  if (isTrue(attribute(transform, 'flipV'))) attrs.flipV = true

  const about = firstBelow(drawing, 'docPr')
  const name = attribute(about, 'name').slice(0, 80)
  const alt = attribute(about, 'descr')
  if (isTrue(attribute(about, 'hidden'))) attrs.hidden = true
  if (alt) attrs.alt = alt
  if (name && name !== alt && !PLAIN_NAME.test(name)) attrs.name = name

  Object.assign(attrs, pictureLookFromWord(drawing))
  const anchor = child(drawing, 'anchor')
  if (anchor) Object.assign(attrs, anchorAttrs(anchor, Math.max(0, width), Math.max(0, height), reading))
  const angle = reading.pictures.angles.get(src)
  if (angle) standUpright(attrs, angle)
  return { type: 'image', attrs }
}

function standUpright(attrs: Attrs, angle: number): void {
  const { width, height, rotate, flipH, flipV, crop } = attrs
  attrs.rotate = turnAroundUpright({ rot: rotate, flipH, flipV }, angle)
  if (!attrs.rotate) delete attrs.rotate
  if (crop) attrs.crop = JSON.stringify(cropOfUpright(JSON.parse(crop), angle))
  if (angle === 180 || !width || !height) return
  Object.assign(attrs, { width: height, height: width })
  // Its middle stays where it was.
  if (attrs.posX !== undefined) attrs.posX += Math.round((width - height) / 2)
  if (attrs.posY !== undefined) attrs.posY += Math.round((height - width) / 2)
}

/** A picture of the older kind, also the one that an embedded object shows. */
function oldPicture(form: Element, reading: Reading): NodeJson | null {
  const shape = allNamed(form, 'shape', 'rect').find(one => child(one, 'imagedata'))
  const part = reading.place.relationships.get(attribute(child(shape, 'imagedata'), 'id'))?.target
  const src = addressOf(part, reading)
  if (!src) return null
  const side = (name: string) => {
    const [, digits, unit] =
      new RegExp(`(?:^|;)\\s*${name}:\\s*([\\d.]+)(pt|in)`).exec(attribute(shape, 'style')) ?? []
    const points = (numberOf(digits ?? '') ?? 0) * (unit === 'in' ? 72 : 1)
    return points ? { [name]: Math.round(points / 0.75) } : {}
  }
  return { type: 'image', attrs: { src, ...side('width'), ...side('height') } }
}

const WORD_SHAPES: Record<string, string> = {
  roundRect: 'round',
  ellipse: 'oval',
  diamond: 'diamond',
  triangle: 'triangle',
  pentagon: 'pentagon',
  hexagon: 'hexagon',
  octagon: 'octagon',
  star5: 'star',
  rightArrow: 'arrow',
  parallelogram: 'parallelogram',
}

/** Crop and effects as JSON texts, each only when there is one. */
function pictureLookFromWord(drawing: XmlElement): { crop?: string; fx?: string } {
  const number = (element: Element, name: string, standard = 0) =>
    numberOf(attribute(element, name)) ?? standard
  const cut = firstBelow(drawing, 'srcRect')
  const percent = (side: string) => Math.max(0, number(cut, side) / 1000)
  const crop: PictureCrop = { t: percent('t'), r: percent('r'), b: percent('b'), l: percent('l') }

  const blip = firstBelow(drawing, 'blip')
  const fx: Attrs = {}
  const alpha = firstBelow(blip, 'alphaModFix')
  if (alpha) fx.transparency = Math.round(100 - number(alpha, 'amt', 100_000) / 1000)
  const light = firstBelow(blip, 'lum')
  const [brightness, contrast] = [number(light, 'bright'), number(light, 'contrast')]
  if (brightness) fx.brightness = Math.round(brightness / 1000)
  if (contrast) fx.contrast = Math.round(contrast / 1000)
  if (firstBelow(blip, 'grayscl')) fx.recolor = 'gray'
  if (firstBelow(blip, 'biLevel')) fx.recolor = 'bw'

  const properties = firstBelow(drawing, 'spPr')
  const shape = lookUp(WORD_SHAPES, attribute(firstBelow(properties, 'prstGeom'), 'prst'))
  if (shape) fx.shape = shape
  const line = child(properties, 'ln')
  const color = colorOf(attribute(firstBelow(line, 'srgbClr'), 'val'))
  if (color && !firstBelow(line, 'noFill')) {
    fx.border = { color, width: Math.max(1, Math.round(number(line, 'w', 9525) / 9525)) }
  }
  const effects = child(properties, 'effectLst')
  const isSeen = (name: string) => {
    const effect = firstBelow(effects, name)
    return !!effect && number(firstBelow(effect, 'alpha'), 'val', 1) > 0
  }
  if (isSeen('outerShdw')) fx.shadow = 'outer'
  if (firstBelow(effects, 'reflection')) fx.reflect = 0.25
  if (isSeen('glow')) fx.glow = 'blue'
  const soft = firstBelow(effects, 'softEdge')
  if (soft) fx.soft = Math.round(number(soft, 'rad') / 9525)
  return {
    ...(Object.values(crop).some(Boolean) && { crop: JSON.stringify(crop) }),
    ...(Object.keys(fx).length && { fx: JSON.stringify(fx) }),
  }
}

const WRAPS: Record<string, string> = {
  wrapSquare: 'square',
  wrapTight: 'tight',
  wrapThrough: 'through',
  wrapTopAndBottom: 'topBottom',
}
const LOW_ENDS = ['left', 'top', 'inside']
const HIGH_ENDS = ['right', 'bottom', 'outside']
const FROM_MARGIN = ['margin', 'column', 'text']

interface Axis {
  page: number // px, as are the margins
  start: number
  end: number
}

/** Where a floating picture stands: on the page, or at least at which side of the text. */
function anchorAttrs(anchor: XmlElement, width: number, height: number, reading: Reading): Attrs {
  const { section } = reading
  const size = child(section, 'pgSz')
  const margins = child(section, 'pgMar')
  const px = (element: Element, name: string, twips: number) => pixels(attribute(element, name)) ?? twips / 15
  const across: Axis = {
    page: px(size, 'w', 11906),
    start: px(margins, 'left', 1440),
    end: px(margins, 'right', 1440),
  }
  const down: Axis = {
    page: px(size, 'h', 16838),
    start: px(margins, 'top', 1440),
    end: px(margins, 'bottom', 1440),
  }
  const [positionH, positionV] = [child(anchor, 'positionH'), child(anchor, 'positionV')]
  const x = placeOf(positionH, width, across)
  const y = placeOf(positionV, height, down)

  const isBehind = isTrue(attribute(anchor, 'behindDoc'))
  const wrap = elementsIn(anchor).find(({ local }) => local.startsWith('wrap'))
  const wrapType = lookUp(WRAPS, wrap?.local ?? '') ?? (isBehind ? 'behind' : 'front')
  const above = reading.dialect.placesPictures ? BASE_LAYER : 0
  const layer = (Math.abs(numberOf(attribute(anchor, 'relativeHeight')) ?? 1) % 10_000) - above
  const z = wrapType === 'behind' ? -1 : Math.max(1, Math.round(layer))
  const isFree = wrapType === 'behind' || wrapType === 'front'
  const under = isFree && y === undefined ? underParagraph(positionV) : undefined
  if (isFree || (x !== undefined && y !== undefined)) {
    const posY = Math.round(under ?? y ?? down.start)
    return {
      wrapType,
      posX: Math.round(x ?? across.start),
      posY,
      z,
      ...(under !== undefined && FROM_PARAGRAPH),
      // For facing pages: in a header it goes along with their margins.
      ...(reading.inBand && attribute(positionH, 'relativeFrom') !== 'page' && { fromMargin: true }),
    }
  }
  if (wrapType === 'topBottom') return { wrapType, wrap: 'inline' }
  // Here, one whose words have a single side belongs to the other, wherever pictures beside it keep it.
  const words = reading.dialect.placesPictures && attribute(wrap, 'wrapText')
  if (words === 'left' || words === 'right') return { wrapType, wrap: words === 'left' ? 'right' : 'left' }
  const isRight = textOfChild(positionH, 'align') === 'right' || (x !== undefined && x > across.page / 2)
  return { wrapType, wrap: isRight ? 'right' : 'left' }
}

const FROM_PARAGRAPH = { fromParagraph: true }

/** How far a seal or signature stands under the top of its paragraph, with which it moves. */
function underParagraph(position: Element): number | undefined {
  if (!['paragraph', 'line'].includes(attribute(position, 'relativeFrom'))) return undefined
  return (numberOf(textOfChild(position, 'posOffset')) ?? 0) / 9525
}

const textOfChild = (element: Element, local: string): string => {
  const [text] = child(element, local)?.children ?? []
  return typeof text === 'string' ? text.trim() : ''
}

function placeOf(position: Element, length: number, { page, start, end }: Axis): number | undefined {
  const from = attribute(position, 'relativeFrom')
  const isFromPage = from === 'page'
  if (!isFromPage && !FROM_MARGIN.includes(from)) return undefined
  const low = isFromPage ? 0 : start
  const offset = numberOf(textOfChild(position, 'posOffset'))
  if (offset !== undefined) return low + offset / 9525
  const align = textOfChild(position, 'align')
  if (!align || from === 'text') return undefined
  const high = isFromPage ? page : page - end
  if (LOW_ENDS.includes(align)) return low
  if (HIGH_ENDS.includes(align)) return high - length
  return (low + high - length) / 2
}
