// Jobs that give pictures of the document new pixels.
import type { Editor } from '@tiptap/core'
import { charsToBytes, compressPicture, cropOf, cropped, type PictureAttrs } from '../../pictures'
import { selectedImage, shownPicture, sizeAt } from './commands'
import { followPictures, type PictureChange } from './follow'

/**
 * Gives the selected picture the pixels that a job makes from it, and keeps those it was inserted with. It is that
 * picture which changes, whatever is selected or written meanwhile; false when it is gone or has changed. Fails
 * when the job fails.
 */
export async function changePixels(
  editor: Editor,
  make: (attrs: PictureAttrs) => Promise<string>,
  more: PictureAttrs = {},
): Promise<boolean> {
  const node = selectedImage(editor)
  if (!node) return false
  const followed = followPictures(editor, [editor.state.selection.from])
  try {
    const src = await make(node.attrs)
    const [written] = followed.write([attrs => ({ src, original: attrs.original ?? attrs.src, ...more })])
    return written
  } finally {
    followed.stop()
  }
}

/** Puts another picture in the selected one's place, as wide and with the same look. `choose` may answer none. */
export async function changePicture(
  editor: Editor,
  choose: () => Promise<HTMLImageElement | null>,
): Promise<boolean> {
  if (!selectedImage(editor)) return false
  const followed = followPictures(editor, [editor.state.selection.from])
  try {
    const picture = await choose()
    if (!picture) return false
    const [written] = followed.write([
      (_attrs, pos) => {
        const { width } = sizeAt(editor, pos)
        const height = Math.max(1, Math.round((width * picture.naturalHeight) / picture.naturalWidth))
        return { src: picture.src, crop: null, original: null, artistic: null, width, height }
      },
    ])
    return written
  } finally {
    followed.stop()
  }
}

export interface CompressOptions {
  ppi: number // px per inch on the page
  all: boolean // every picture of the document, not only the selected one
  dropCropped: boolean // cut away for good what crops hide
}

export interface CompressResult {
  count: number
  saved: number // bytes, about; below zero when cutting made a picture larger
}

/** Pictures that cannot be decoded are passed over, and so are those that would not become smaller. */
export async function compressPictures(editor: Editor, options: CompressOptions): Promise<CompressResult> {
  const positions = options.all ? allPositions(editor) : [editor.state.selection.from]
  const targets = positions.flatMap(pos => {
    const attrs = editor.state.doc.nodeAt(pos)?.attrs
    const isPlain = attrs && !attrs.drawing && String(attrs.src).startsWith('data:')
    return isPlain ? { pos, attrs, width: attrs.width || shownPicture(editor, pos)?.offsetWidth || null } : []
  })
  const followed = followPictures(
    editor,
    targets.map(({ pos }) => pos),
  )
  try {
    const gains: number[] = []
    const changes: PictureChange[] = []
    for (const { attrs, width } of targets) {
      const compressed = await compress(attrs, width, options)
      gains.push(compressed?.gain ?? 0)
      changes.push(compressed && (() => compressed.change))
    }
    const written = followed.write(changes)
    const won = gains.filter((_, i) => written[i])
    return { count: won.length, saved: won.reduce((sum, gain) => sum + gain, 0) }
  } finally {
    followed.stop()
  }
}

function allPositions(editor: Editor): number[] {
  const positions: number[] = []
  editor.state.doc.descendants((node, pos) => {
    if (node.type.name === 'image') positions.push(pos)
  })
  return positions
}

async function compress(
  { src, crop: saved }: PictureAttrs,
  shownWidth: number | null,
  { ppi, dropCropped }: CompressOptions,
): Promise<{ change: PictureAttrs; gain: number } | null> {
  const crop = cropOf({ crop: saved })
  const dropsCrop = dropCropped && cropped(crop)
  try {
    const smaller = await compressPicture(src, { crop, shownWidth, ppi, dropCropped })
    const gain = charsToBytes(src) - charsToBytes(smaller)
    if (gain <= 0 && !dropsCrop) return null
    return { change: { src: smaller, original: null, ...(dropsCrop ? { crop: null } : {}) }, gain }
  } catch (error) {
    console.warn('[pictures]', error)
    return null
  }
}
