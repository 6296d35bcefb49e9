// Pictures of a document on their way into a file and out of it.
import { latinLineBase } from '../../fonts/lineHeights'
import { dataUrl, type PictureSize, pictureSize, readDataUrl } from '../../office'
import { fitsFile, keepsShape, redrawn, sizeOfDrawing } from '../../pictures/forFiles'
import { designOf } from '../design'
import { turnedRoom } from '../insert/pictures'
import { effectiveLayout, pageBox } from '../pageLayout/model'
import type { NodeJson } from '../schema/json'
import { shownSize } from '../schema/shownSize'
import { isFree } from '../schema/spots'
import type { SaveInput } from './records'

/** The picture types that files take as they are, with their extensions. */
export const EXT_BY_MIME: Readonly<Record<string, string>> = {
  'image/png': 'png',
  'image/jpeg': 'jpg',
  'image/gif': 'gif',
  'image/bmp': 'bmp',
  'image/webp': 'webp',
}

export interface LoadedImage {
  bytes: Uint8Array
  mime: string
  ext: string
  width: number // px at which it is shown
  height: number
}

/** Stands before the number of a picture that travels beside its document. No text of a file can have it. */
const SENT = '\u0003'

export const sentAddress = (number: number): string => SENT + number
export const numberOfSent = (address: string): number | null =>
  address.startsWith(SENT) ? Number(address.slice(SENT.length)) : null

/** Gives the address that takes the place of one; null leaves the place empty. Originals are not shown themselves. */
export type Replace = (src: string, isOriginal: boolean) => string | null

/** Gives the size of a picture in the text whose address is about to be replaced by one with other pixels. */
type SizeBefore = (src: string, attrs: Record<string, any>) => PictureSize | undefined

/**
 * A copy with other addresses in every place that holds a picture: picture nodes with their untouched originals, the
 * text of notes, and picture controls. The places themselves always stay.
 */
export function mapImages<T extends NodeJson>(node: T, replace: Replace, sizeBefore?: SizeBefore): T {
  const attrs = node.attrs && replacedAttrs(String(node.type), node.attrs, replace, sizeBefore)
  const content = node.content?.map(child => mapImages(child, replace, sizeBefore))
  return { ...node, ...(attrs && { attrs }), ...(content && { content }) }
}

/** A file from elsewhere may have a list in the place of a text, which the page then takes for one. */
function replacedAttrs(
  type: string,
  attrs: Record<string, any>,
  replace: Replace,
  sizeBefore?: SizeBefore,
): Record<string, any> {
  const other = (src: unknown, isOriginal = false) =>
    typeof src === 'string' && src ? replace(src, isOriginal) : null
  if (type === 'image') {
    const { original, src } = attrs
    return {
      ...attrs,
      ...(typeof src === 'string' && sizeBefore?.(src, attrs)),
      src: other(src),
      ...(original && { original: other(original, true) }),
    }
  }
  if (type === 'contentControl' && String(attrs.kind) === 'picture')
    return { ...attrs, value: other(attrs.value) ?? '' }
  if (type === 'noteRef' && attrs.content) {
    const note = noteContent(String(attrs.content))
    const content = note && JSON.stringify(mapImages(note, replace, sizeBefore))
    if (content !== JSON.stringify(note)) return { ...attrs, content }
  }
  return attrs
}

/** A note's own document; null when it is empty or damaged. */
export function noteContent(content: unknown): NodeJson | null {
  if (typeof content !== 'string' || !content) return null
  try {
    const note = JSON.parse(content)
    return typeof note === 'object' && note ? note : null
  } catch (error) {
    console.warn('[notes]', error)
    return null
  }
}

/** A picture that travels with its document. */
const EMBEDDED = /^data:image\/(png|jpeg|gif|bmp|webp);base64,/

export const isEmbedded = (src: string): boolean => EMBEDDED.test(src)

interface DecodedPicture extends Pick<LoadedImage, 'bytes' | 'mime'> {
  natural: PictureSize
}
/** By address: a letterhead that stands on a thousand letters is decoded once. */
export type DecodedPictures = Map<string, DecodedPicture | undefined>

/** A picture node's picture with the size at which it is shown; nothing for one that `embedPictures` could not fetch. */
export function loadImage(
  attrs: Record<string, any>,
  known: DecodedPictures = new Map(),
  widest?: number, // px, of a picture without a width of its own
): LoadedImage | undefined {
  if (typeof attrs.src !== 'string') return undefined
  if (!known.has(attrs.src)) known.set(attrs.src, decoded(attrs.src))
  const picture = known.get(attrs.src)
  if (!picture) return undefined
  const { bytes, mime, natural } = picture
  return { bytes, mime, ext: EXT_BY_MIME[mime], ...shownSize(attrs, natural, widest) }
}

/** The most that pictures may have of a page, in px. */
export interface PageHeights {
  text: number
  sheet: number // for one of its own size behind the text or in front of it
  line: number
}

/** In the text a picture leaves room for the rest of its line. */
export function pageHeights({ layout, textHeight }: Pick<SaveInput, 'layout' | 'textHeight'>): PageHeights {
  const { h, contentH } = pageBox(effectiveLayout(layout))
  const { fonts, bodySize, spacing } = designOf(layout)
  const line = (bodySize / 0.75) * spacing.line * latinLineBase(fonts.body)
  return { text: (textHeight ?? contentH) - line, sheet: h, line }
}

const GAPS = 16 // px, above and below a picture between lines

/** As on the page: none is higher than it, and one in its line no wider than its column or cell. */
export function fittedSize<T extends PictureSize>(
  picture: T,
  attrs: Record<string, any>,
  room: number,
  { text, sheet, line }: PageHeights,
): T {
  const { posX, wrapType, rotate } = attrs
  const isPlaced = typeof posX === 'number'
  const between = !isPlaced && wrapType === 'topBottom' ? GAPS + line : 0
  const most = isPlaced && attrs.height && isFree(wrapType) ? sheet : text - between
  const { x, y } = isPlaced ? { x: 0, y: 0 } : turnedRoom({ ...picture, rotate })
  const highest = picture.height + Math.max(0, 2 * y)
  const scale = Math.min(1, isPlaced ? 1 : room / (picture.width + 2 * x), most / highest)
  if (scale >= 1) return picture
  // Other programs round lengths in their own way: half a pixel would come back as another size.
  const [width, height] = [picture.width, picture.height].map(side => Math.max(1, Math.round(side * scale)))
  return { ...picture, width: isPlaced ? width : Math.min(width, room), height }
}

const BOX_SIDES = 26 // px, the lines of a text box and the room beside its words

/** Where the caption stands, too. */
export const heightsInBox = ({ text, ...heights }: PageHeights): PageHeights => ({
  ...heights,
  text: text - Math.min(5 * heights.line, (text + heights.line) / 3),
})

/** That of a text box in its place, which holds it smaller where it is narrow; px. */
export const seenBoxWidth = ({ width }: Record<string, any>, around: number): number =>
  Math.min(Number(width) || 240, around)

export const roomInBox = (box: Record<string, any>, around: number): number =>
  Math.max(1, seenBoxWidth(box, around) - BOX_SIDES)

function decoded(src: string): DecodedPicture | undefined {
  const data = readDataUrl(src)
  const mime = data?.type === 'image/jpg' ? 'image/jpeg' : data?.type
  if (!data || !mime || !Object.hasOwn(EXT_BY_MIME, mime)) return undefined
  const natural = pictureSize(mime, data.bytes)
  return natural ? { bytes: data.bytes, mime, natural } : undefined
}

/**
 * A copy whose pictures are all embedded and of a type that the file can hold. Runs where a page can
 * fetch and draw; what fails keeps its address, and the writers say so in the file.
 */
export async function embedPictures<T extends NodeJson>(
  doc: T,
  types: readonly string[] = Object.keys(EXT_BY_MIME),
  fits = (src: string) => fitsFile(src, types),
): Promise<T> {
  const found = new Map<string, Embedded | null>()
  mapImages(doc, (src, isOriginal) => {
    if (!isOriginal && !fits(src)) found.set(src, null)
    return src
  })
  if (!found.size) return doc
  for (const src of found.keys()) found.set(src, await embedded(src, types))
  const next = (src: string, isOriginal: boolean) => (isOriginal ? src : (found.get(src)?.src ?? src))
  return mapImages(doc, next, (src, attrs) => {
    const drawing = found.get(src)?.drawing
    return drawing && drawnSize(attrs, drawing)
  })
}

/** Files stretch every picture to its box: that of a drawing which a page shows whole becomes as small as it is seen. */
function drawnSize(attrs: Record<string, any>, { size, keeps }: Drawing): PictureSize | undefined {
  const box = shownSize(attrs, size)
  if (!attrs.width) return box
  const scale = Math.min(box.width / size.width, box.height / size.height)
  const [width, height] = [size.width * scale, size.height * scale]
  const isSame = box.width - width < 1 && box.height - height < 1 // but for what was rounded
  return keeps && !isSame ? { width, height } : undefined
}

/** In a web page, word processors draw letters in other places, and leave out pictures, shadows, glows and reliefs. */
const SURE_TO_DIFFER = /^data:image\/svg\+xml(?:;[^,]*;base64,|[^,]*,.*%3C(?:text|image|filter)\b)/s

/** There such drawings become PNG. */
export const withDrawnLetters = <T extends NodeJson>(doc: T): Promise<T> =>
  embedPictures(doc, undefined, src => !SURE_TO_DIFFER.test(src))

interface Drawing {
  size: PictureSize // px at which it is shown; it has more
  keeps: boolean // its shape, whatever its box
}

interface Embedded {
  src: string
  drawing?: Drawing
}

async function embedded(src: string, types: readonly string[]): Promise<Embedded | null> {
  try {
    const picture = await (await fetch(src)).blob()
    const address = dataUrl(picture.type, new Uint8Array(await picture.arrayBuffer()))
    if (fitsFile(address, types)) return { src: address }
    const next = await redrawn(picture)
    if (!picture.type.startsWith('image/svg')) return { src: next }
    return { src: next, drawing: { size: sizeOfDrawing(next), keeps: keepsShape(await picture.text()) } }
  } catch (error) {
    console.warn('[pictures]', error)
    return null
  }
}
