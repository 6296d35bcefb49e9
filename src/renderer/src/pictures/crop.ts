// Cropping: how much of each side of a picture is hidden.
import { type PictureAttrs, parse } from './look'

/** Per cent of the whole picture's height (t, b) and width (r, l). */
export interface PictureCrop {
  t: number
  r: number
  b: number
  l: number
}

export const NO_CROP: PictureCrop = { t: 0, r: 0, b: 0, l: 0 }

const MOST = 99 // of two opposite sides together: something has to stay

export function cropOf(attrs: PictureAttrs): PictureCrop {
  return cleanCrop(parse(attrs.crop))
}

export function cleanCrop(value: unknown): PictureCrop {
  const input = (value ?? {}) as Partial<PictureCrop>
  const side = (share: unknown) => {
    return typeof share === 'number' && Number.isFinite(share) ? Math.min(MOST, Math.max(0, share)) : 0
  }
  const [t, b] = shrink(side(input.t), side(input.b))
  const [l, r] = shrink(side(input.l), side(input.r))
  return { t, r, b, l }
}

/** A crop that hides everything still hides nearly all: what was cut away must not come back. */
function shrink(one: number, other: number): [number, number] {
  const sum = one + other
  return sum < 100 ? [one, other] : [(one * MOST) / sum, (other * MOST) / sum]
}

export function cropped({ t, r, b, l }: PictureCrop): boolean {
  return !!(t || r || b || l)
}

export interface Size {
  width: number
  height: number
}

/** The size of the whole picture, given the size of what the crop leaves. */
export function wholeSize(shown: Size, { t, r, b, l }: PictureCrop): Size {
  return { width: shown.width / (1 - (l + r) / 100), height: shown.height / (1 - (t + b) / 100) }
}

/** The part that a crop leaves, in the picture's own px. */
export function keptPart({ width, height }: Size, { t, r, b, l }: PictureCrop) {
  return {
    x: (width * l) / 100,
    y: (height * t) / 100,
    width: width * (1 - (l + r) / 100),
    height: height * (1 - (t + b) / 100),
  }
}

/** The largest centred part of a picture with a proportion of width to height. */
export function ratioCrop({ width, height }: Size, ratio: number): PictureCrop {
  const side = width / height > ratio ? (1 - (height * ratio) / width) / 2 : 0
  const end = width / height > ratio ? 0 : (1 - width / ratio / height) / 2
  return { t: end * 100, r: side * 100, b: end * 100, l: side * 100 }
}
