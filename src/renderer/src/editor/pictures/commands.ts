// Commands on the selected picture: its look, its crop and its size. Each gives false when no picture is selected.
import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import {
  cleanLook,
  cropOf,
  cropped,
  loadPicture,
  lookOf,
  NO_CROP,
  type PictureAttrs,
  type PictureCrop,
  type PictureLook,
  ratioCrop,
  type Size,
  wholeSize,
} from '../../pictures'
import { setImageAttrs } from '../insert'
import { formulaPlace } from '../insert/formulas'
import { followPictures } from './follow'

export function selectedImage(editor: Editor): Node | null {
  const node = editor.state.doc.nodeAt(editor.state.selection.from)
  return node?.type.name === 'image' ? node : null
}

/** The size on the page of what is seen of the selected picture. */
export function shownSize(editor: Editor): Size {
  return sizeAt(editor, editor.state.selection.from)
}

/** As the page shows it: one without a size of its own, and one that is larger than its page or column. */
export function sizeAt(editor: Editor, pos: number): Size {
  const attrs = editor.state.doc.nodeAt(pos)?.attrs ?? {}
  const { width, height } = attrs
  const { offsetWidth = 0, offsetHeight = 0 } = shownPicture(editor, pos) ?? {}
  const isFitted = offsetWidth > 0 && offsetWidth < width - 1 && !formulaPlace(attrs)
  return {
    width: (!isFitted && width) || offsetWidth || 100,
    height: (!isFitted && height) || offsetHeight || 100,
  }
}

/** What a picture takes along to a spot of its own, where no column holds it smaller; nothing while it is not on screen. */
export function seenSize(editor: Editor, pos: number): Partial<Size> {
  return shownPicture(editor, pos)?.offsetWidth ? sizeAt(editor, pos) : {}
}

export function shownPicture(editor: Editor, pos: number): HTMLElement | null {
  const dom = editor.view.nodeDOM(pos)
  if (!(dom instanceof HTMLElement)) return null
  return dom.matches('img') ? dom : dom.querySelector('img')
}

/** Lays a patch over the look. A field given as undefined goes. */
export function setLook(editor: Editor, patch: PictureLook): boolean {
  const node = selectedImage(editor)
  return !!node && setImageAttrs(editor, { fx: textOf({ ...lookOf(node.attrs), ...patch }) })
}

/** Frame and effects become the style's own; the colours and the transparency stay. */
export function setPictureStyle(editor: Editor, style: PictureLook): boolean {
  const node = selectedImage(editor)
  if (!node) return false
  const { brightness, contrast, saturation, tone, recolor, transparency } = lookOf(node.attrs)
  const kept = { brightness, contrast, saturation, tone, recolor, transparency }
  return setImageAttrs(editor, { fx: textOf({ ...kept, ...style }) })
}

function textOf(look: PictureLook): string | null {
  const text = JSON.stringify(cleanLook(look))
  return text === '{}' ? null : text
}

/** Cuts the picture without changing its scale: what is left becomes smaller on the page. */
export function applyCrop(editor: Editor, crop: PictureCrop): boolean {
  const node = selectedImage(editor)
  return !!node && setImageAttrs(editor, cropAttrs(node.attrs, shownSize(editor), crop))
}

export const SMALLEST = 8 // px

function cropAttrs(attrs: PictureAttrs, shown: Size, { t, r, b, l }: PictureCrop): PictureAttrs {
  const whole = wholeSize(shown, cropOf(attrs))
  const [top, right, bottom, left] = [t, r, b, l].map(side => Math.round(side * 100) / 100)
  const crop = { t: top, r: right, b: bottom, l: left }
  return {
    crop: cropped(crop) ? JSON.stringify(crop) : null,
    width: Math.max(SMALLEST, Math.round(whole.width * (1 - (left + right) / 100))),
    height: Math.max(SMALLEST, Math.round(whole.height * (1 - (top + bottom) / 100))),
  }
}

/** Keeps the largest centred part with a proportion of width to height. Fails when the picture cannot be decoded. */
export async function cropToRatio(editor: Editor, ratio: number): Promise<boolean> {
  const node = selectedImage(editor)
  if (!node) return false
  const followed = followPictures(editor, [editor.state.selection.from])
  try {
    const { naturalWidth, naturalHeight } = await loadPicture(node.attrs.src)
    const crop = ratioCrop({ width: naturalWidth, height: naturalHeight }, ratio)
    const [written] = followed.write([(attrs, pos) => cropAttrs(attrs, sizeAt(editor, pos), crop)])
    return written
  } finally {
    followed.stop()
  }
}

/** Brings back the picture as it was inserted; with `size`, also at its own size and upright. */
export function resetPicture(editor: Editor, size = false): boolean {
  const node = selectedImage(editor)
  if (!node) return false
  const { src, original } = node.attrs
  return setImageAttrs(editor, {
    ...cropAttrs(node.attrs, shownSize(editor), NO_CROP),
    fx: null,
    artistic: null,
    original: null,
    src: original ?? src,
    ...(size ? { width: null, height: null, rotate: 0, flipH: false, flipV: false } : {}),
  })
}
