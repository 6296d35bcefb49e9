// The things on a page, in the order in which they are read.

import { useMemo } from 'react'
import type { FormField, ImageBlock, TextBlock } from '../model/analysis'
import { editOf, type ImageEdit, isAdded, type StampEdit, type TextEdit, takesPicture } from '../model/edits'
import { type Box, type PageBox, type PdfRect, toPdfRect } from '../model/geometry'
import { clampBox } from '../model/placing'
import { inReadingOrder } from '../model/readingOrder'
import { type DrawnPage, imageEditOf, textEditOf } from './blockEdits'
import type { PdfPageProps } from './PdfPage'
import { pickImage } from './pickImage'
import type { Thing } from './thing'
import type { TextEditing } from './useTextEditing'

/** A line or picture of the file, and where it stands in user space. */
export interface Placed<Block> {
  block: Block
  rect: PdfRect
}

export interface Blocks {
  texts: readonly Placed<TextBlock>[]
  images: readonly Placed<ImageBlock>[]
  fields: readonly FormField[]
}

interface TextArea {
  thing: Thing
  line: TextBlock | TextEdit
}

interface PictureArea {
  thing: Thing
  label: string
  src: string | null
}

interface ThingsOptions {
  props: PdfPageProps
  box: PageBox | null
  blocks: Blocks
  /**
   * By the key of an edit: a picture to show in place of the edit's own.
   */
  moved: ReadonlyMap<string, string>
  drawnPage: () => DrawnPage
  text: TextEditing
  interactive: boolean
  chosen: string | null
  choose: (key: string | null) => void
}

/**
 * Makes the things from the file's blocks and the edits laid over them. Each is numbered by its
 * layer first and sorted for reading afterwards, so the list runs in reading order while `z` still
 * tells what lies on top.
 */
export function useThings(options: ThingsOptions): (TextArea | PictureArea)[] {
  const { props, box, blocks, moved, drawnPage, text, interactive, chosen, choose } = options
  const { index, width, height, edits, apply } = props
  const { editing } = text
  const size = { width, height }

  const toggle = (key: string) => choose(chosen === key ? null : key)
  // When nothing is picked the edit stays as it was; the choice ends either way. A picture that
  // was taken out comes back with the new one, as `deleted` is cleared.
  const replaceImage = async (edit: ImageEdit) => {
    try {
      const src = await pickImage()
      if (src) apply(edit.key, { ...edit, src, deleted: false })
    } catch (error) {
      console.error('[pdf]', error)
      props.notifyImageError()
    } finally {
      choose(null)
    }
  }

  // `edit` is a function so that an unedited line is made into an edit only once it is opened or
  // moved.
  const textThing = (key: string, place: Box, edit: () => TextEdit): Thing => ({
    key,
    box: place,
    open: at => {
      if (!interactive) return
      choose(null)
      text.openAt(edit(), at)
    },
    put: ({ x, y }) => text.moveTo(edit(), x, y),
    actions: [],
  })
  const imageThing = ({ block, rect }: Placed<ImageBlock>, edit: ImageEdit | undefined): Thing => {
    const key = block.id
    // The present edit, or a new one for a picture not yet touched. Each action starts from it, so
    // earlier changes are kept.
    const base = () => edit ?? imageEditOf(block, rect, drawnPage())
    const replace = ['استبدال', () => void replaceImage(base())] as const
    const restore = () => {
      if (edit) apply(edit.key, null)
      choose(null)
    }
    // No `put`, `copy` or `remove` here: a picture that was taken out can only be replaced or had
    // back.
    if (edit?.deleted)
      return {
        key,
        box: edit,
        isGone: true,
        open: () => choose(key),
        actions: [replace, ['إرجاع الأصل', restore]],
      }
    const remove = () => {
      const known = base()
      // The edit stays, marked as deleted. Dropping it instead would bring the file's picture
      // back, as `restore` does.
      apply(known.key, { ...known, deleted: true, src: null })
      choose(null)
    }
    const put = (place: Box) => {
      const known = base()
      const { x, y, w, h } = clampBox(place, size)
      choose(key)
      // The place is kept twice, on the page and in user space. Both come from the clamped box, so
      // they agree.
      apply(known.key, { ...known, x, y, w, h, pdfTarget: toPdfRect(box!, { x, y, w, h }) })
    }
    const copy = () => base().preview
    const actions: Thing['actions'] = [
      replace,
      ['حذف', remove],
      ...(edit ? [['إرجاع الأصل', restore] as const] : []),
    ]
    return { key, box: edit ?? block, open: () => toggle(key), put, copy, remove, actions }
  }
  const stampThing = (edit: StampEdit): Thing => {
    const { key } = edit
    const put = (place: Box) => {
      choose(key)
      apply(key, { ...edit, ...clampBox(place, size) })
    }
    const remove = () => {
      apply(key, null)
      choose(null)
    }
    return { key, box: edit, open: () => toggle(key), put, remove, actions: [['حذف', remove]] }
  }

  const texts = blocks.texts.flatMap(({ block, rect }): TextArea[] => {
    const edit = editOf(edits, 'text', index, rect)
    // The line that is open for typing gets no thing. A text without `pdfRect` matches no line of
    // the file.
    const isOpen = editing?.pdfRect && editOf([editing], 'text', index, rect)
    const isGone = edit?.text.trim() === ''
    // A page that is not interactive gives only lines with an edit that still has words; untouched
    // and emptied ones are left out.
    if (isOpen || !((edit && !isGone) || interactive)) return []
    const thing = textThing(block.id, edit ?? block, () => edit ?? textEditOf(block, rect, drawnPage()))
    if (block.field !== undefined) thing.put = undefined // it stays in its field
    // An emptied line stands at its first place with its first words, and can be opened but not
    // moved.
    if (isGone) return [{ thing: { ...thing, box: block, put: undefined, isGone }, line: block }]
    return [{ thing, line: edit ?? block }]
  })
  const images = blocks.images.flatMap((placed): PictureArea[] => {
    const edit = editOf(edits, 'image', index, placed.rect)
    const isShown = edit && !edit.deleted && takesPicture(edit)
    // Null for an untouched picture, which the page itself shows. Otherwise a moved picture goes
    // before the edit's own, and the preview comes last.
    const src = isShown ? (moved.get(edit.key) ?? edit.src ?? edit.preview) : null
    return interactive || src ? [{ thing: imageThing(placed, edit), label: 'صورة', src }] : []
  })
  const added = edits
    .filter(isAdded)
    .filter(({ key }) => key !== editing?.key)
    .map((edit): TextArea | PictureArea => {
      if (edit.kind === 'text') return { thing: textThing(edit.key, edit, () => edit), line: edit }
      const label = edit.what === 'signature' ? 'توقيع' : 'صورة مضافة'
      return { thing: stampThing(edit), label, src: edit.src }
    })
  const order = useMemo(() => {
    // Stands in for what pictures lack. It is spread first, so that whatever an item has itself
    // wins.
    const late = { text: '', drawn: Number.POSITIVE_INFINITY, rtl: false }
    const all = [
      ...blocks.texts.map(({ block }) => block),
      ...blocks.images.map(({ block }) => ({ ...late, ...block })),
      ...edits.filter(isAdded).map(edit => ({ ...late, ...edit, id: edit.key })),
    ]
    // The ids are those used as thing keys, so the sort below can look them up.
    return new Map(inReadingOrder(all).map(({ id }, place) => [id, place]))
  }, [blocks, edits])
  const byHeight = texts.toSorted((a, b) => b.thing.box.h - a.thing.box.h) // a watermark lies under the lines
  const stack: (TextArea | PictureArea)[] = [...images, ...byHeight, ...added]
  for (const [z, { thing }] of stack.entries()) thing.z = z
  return stack.sort((a, b) => (order.get(a.thing.key) ?? 0) - (order.get(b.thing.key) ?? 0))
}
