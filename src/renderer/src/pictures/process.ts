// Picture processing: effects, cut-outs, compression and baking. Each gives a new picture and changes no document.
import { cropOf, cropped, NO_CROP, type PictureCrop } from './crop'
import { lookOf, type PictureAttrs, type PictureLook } from './look'
import { loadPicture, type NewPicture, work } from './work'

const srcOf = async (job: Promise<NewPicture>) => (await job).src

export function pictureEffect(src: string, effect: string): Promise<string> {
  return srcOf(work('effect', src, effect))
}

/** Takes the colour at a spot, given in per cent of the picture, out of all of it. */
export function setTransparentColor(src: string, xPercent: number, yPercent: number): Promise<string> {
  return srcOf(work('clearSpot', src, xPercent, yPercent))
}

export function removeBackground(src: string, tolerance: number): Promise<string> {
  return srcOf(work('clearBackground', src, tolerance))
}

export interface CompressChoice {
  crop: PictureCrop
  shownWidth: number | null // page px of the part that is shown
  ppi: number
  dropCropped: boolean
}

/** The picture at a lower resolution, with or without what its crop hides. It may come out larger than it was. */
export function compressPicture(
  src: string,
  { crop, shownWidth, ppi, dropCropped }: CompressChoice,
): Promise<string> {
  const visible = dropCropped ? 1 : 1 - (crop.l + crop.r) / 100
  const wholeWidth = shownWidth === null ? null : shownWidth / visible
  return srcOf(work('compress', src, { crop: dropCropped ? crop : NO_CROP, wholeWidth, ppi }))
}

/** The picture with its longer side `edge` px at most; a smaller one comes back as it is. */
export async function scalePicture(src: string, edge: number): Promise<string> {
  const { naturalWidth, naturalHeight } = await loadPicture(src)
  return Math.max(naturalWidth, naturalHeight) <= edge ? src : srcOf(work('scale', src, edge, null, 0.85))
}

export function hasLook(attrs: PictureAttrs): boolean {
  return !!(attrs.fx || attrs.crop)
}

const TEXT_WIDTH = 620 // page px: what files give a picture at most that names no width

/** `textWidth`, in page px, is what a picture without a width of its own gets at most. */
export function bakePicture(attrs: PictureAttrs, textWidth = TEXT_WIDTH): Promise<NewPicture> {
  return bake(attrs, textWidth, lookOf(attrs))
}

function bake(attrs: PictureAttrs, most: number, look: PictureLook): Promise<NewPicture> {
  const side = (value: unknown) => (typeof value === 'number' && value > 0 ? value : null)
  const { src, width, height } = attrs
  return work('bake', src, { look, crop: cropOf(attrs), width: side(width), height: side(height), most })
}

/** A document as JSON, or a part of one. */
interface TreeNode {
  type?: string
  attrs?: PictureAttrs
  content?: TreeNode[]
}

/** A copy of a document in which every picture with a look or a crop has them drawn in. */
export async function bakePictures<Tree extends TreeNode>(tree: Tree, textWidth?: number): Promise<Tree> {
  const { type, attrs, content } = tree
  if (type === 'image' && attrs && hasLook(attrs))
    return { ...tree, attrs: await bakedAttrs(attrs, textWidth) }
  if (!content) return tree
  return { ...tree, content: await Promise.all(content.map(child => bakePictures(child, textWidth))) }
}

async function bakedAttrs(attrs: PictureAttrs, textWidth?: number): Promise<PictureAttrs> {
  const done = (baked: NewPicture) => ({ ...attrs, ...baked, fx: null, crop: null })
  try {
    return done(await bakePicture(attrs, textWidth))
  } catch (error) {
    console.warn('[pictures]', error)
  }
  // What was cut away must not go into the file because a shadow failed.
  try {
    if (cropped(cropOf(attrs))) return done(await bake(attrs, textWidth ?? TEXT_WIDTH, {}))
  } catch (error) {
    console.warn('[pictures]', error)
  }
  return attrs
}
