// What lies over a page's drawing: covers, changed and new things, and the places that can be edited.

import type { PDFPageProxy } from 'pdfjs-dist'
import {
  type CSSProperties,
  type MouseEvent,
  type PointerEvent,
  useCallback,
  useEffect,
  useMemo,
  useState,
} from 'react'
import type { ImageBlock, PageContent, TextBlock } from '../model/analysis'
import { LINE_HEIGHT } from '../model/analysis'
import { editOf, type ImageEdit, newKey, type StampEdit, type TextEdit } from '../model/edits'
import { type Box, type PdfRect, toPdfRect } from '../model/geometry'
import { coverBox, coverColor } from '../model/overlay'
import { clampBox } from '../model/placing'
import { imageEditOf, textEditOf } from './blockEdits'
import { boxStyle } from './boxStyle'
import { ChosenTools } from './ChosenTools'
import { shownBox } from './draw'
import { keptInColumn, keptOnPage } from './keptOnPage'
import { hasMissingLetters } from './missingLetters'
import type { DrawingHolder, PdfPageProps } from './PdfPage'
import { PictureThing } from './PictureThing'
import { pickImage } from './pickImage'
import { TextEditor } from './TextEditor'
import { TextThing } from './TextThing'
import { type Thing, useDragged } from './thing'

interface EditLayerProps extends PdfPageProps {
  page: PDFPageProxy | null
  content: PageContent | null
  holder: DrawingHolder
}

const NEW_TEXT = {
  kind: 'text',
  text: '',
  cover: null,
  pdfRect: null,
  w: 1,
  size: 12,
  family: 'Arial',
  bold: false,
  italic: false,
  rtl: false,
  color: '#000000',
  bg: 'transparent',
} as const

/** A line or picture of the file, and where it stands in user space. */
interface Placed<Block> {
  block: Block
  rect: PdfRect
}

export function EditLayer(props: EditLayerProps) {
  const { index, width, height, zoom, mode, readOnly, edits, apply, page, content, holder } = props
  const [editing, setEditing] = useState<TextEdit | null>(null)
  const [chosen, choose] = useState<string | null>(null)
  const { dragged, move, resize } = useDragged(zoom)
  const interactive = mode === 'edit' && !readOnly
  const size = { width, height }
  useEffect(() => {
    if (!interactive) choose(null)
  }, [interactive])

  const box = useMemo(() => page && shownBox(page), [page])
  const blocks = useMemo(() => {
    if (!content || !box) return { texts: [], images: [] }
    const withRect = <B extends Box>(block: B): Placed<B> => ({ block, rect: toPdfRect(box, block) })
    return { texts: content.texts.map(withRect), images: content.images.map(withRect) }
  }, [content, box])
  const drawnPage = () => ({ index, width, canvas: holder.current?.querySelector('canvas') ?? null })

  /** A line is written anew as a whole: one with letters that no font has stays as it is. */
  const putText = (edit: TextEdit, onRefused?: () => void) => {
    if (hasMissingLetters(edit.text, edit.family)) void props.notifyNoFont().then(onRefused)
    else apply(edit.key, keptOnPage(edit, width))
  }
  const { onTyping } = props
  const keepTyping = useCallback(
    (edit: TextEdit | null) => {
      if (!edit || !(edit.cover || edit.text.trim())) onTyping(null)
      else if (!hasMissingLetters(edit.text, edit.family)) onTyping(keptOnPage(edit, width))
    },
    [onTyping, width],
  )
  const finishText = (final: TextEdit) => {
    setEditing(null)
    const block = blocks.texts.find(
      ({ rect }) => final.pdfRect && editOf([final], 'text', index, rect),
    )?.block
    const isUntouched = block && final.text === block.text && final.x === block.x && final.y === block.y
    const isEmpty = !final.cover && !final.text.trim()
    if (isUntouched || isEmpty) return apply(final.key, null)
    // Refused typing comes back to be put right. Left as it is once more, it is given up.
    const isTyped = final.text !== editing?.text
    const others = blocks.texts.flatMap(({ block: other }) => (other === block ? [] : other))
    putText(editing ? keptInColumn(final, editing, others, width, block?.cell) : final, () => {
      if (isTyped) setEditing(open => open ?? final)
    })
  }

  const toggle = (key: string) => choose(chosen === key ? null : key)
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

  const textThing = (key: string, place: Box, edit: () => TextEdit): Thing => ({
    key,
    box: place,
    open: () => interactive && setEditing(edit()),
    put: ({ x, y }) => putText(clampBox({ ...edit(), x, y }, size)),
    actions: [],
  })
  const imageThing = ({ block, rect }: Placed<ImageBlock>, edit: ImageEdit | undefined): Thing => {
    const key = block.id
    const base = () => edit ?? imageEditOf(block, rect, drawnPage())
    const change = (edit: ImageEdit | null) => {
      apply((edit ?? base()).key, edit)
      choose(null)
    }
    const replace = ['استبدال', () => void replaceImage(base())] as const
    const remove = ['حذف', () => change({ ...base(), deleted: true, src: null })] as const
    const restore = ['إرجاع الأصل', () => edit && change(null)] as const
    if (edit?.deleted) return { key, box: edit, open: () => choose(key), actions: [replace, restore] }
    const put = (place: Box) => {
      const known = base()
      const { x, y, w, h } = clampBox(place, size)
      choose(key)
      apply(known.key, { ...known, x, y, w, h, pdfTarget: toPdfRect(box!, { x, y, w, h }) })
    }
    const copy = () => base().preview
    const actions = edit ? [replace, remove, restore] : [replace, remove]
    return { key, box: edit ?? block, open: () => toggle(key), put, copy, actions }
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
    return { key, box: edit, open: () => toggle(key), put, actions: [['حذف', remove]] }
  }

  const onClick = (event: MouseEvent<HTMLElement>) => {
    if (readOnly || (mode !== 'add-text' && mode !== 'place')) return choose(null)
    const corner = event.currentTarget.getBoundingClientRect()
    const [x, y] = [(event.clientX - corner.left) / zoom, (event.clientY - corner.top) / zoom]
    if (mode === 'place') return props.onPlace(index, x, y)
    const { size } = NEW_TEXT
    setEditing({ ...NEW_TEXT, key: newKey('text'), page: index, x, y: y - size / 2, h: size * LINE_HEIGHT })
    props.onAddedText()
  }

  const covers = edits.flatMap(edit => {
    const old = edit.kind === 'text' ? (edit.ink ?? edit.cover) : edit.kind === 'image' ? edit.origin : null
    return old && edit.kind !== 'stamp' ? [{ key: edit.key, old, bg: edit.bg }] : []
  })
  const texts = blocks.texts.flatMap(({ block, rect }) => {
    const edit = editOf(edits, 'text', index, rect)
    const isOpen = editing?.pdfRect && editOf([editing], 'text', index, rect)
    if (isOpen || !(edit || interactive)) return []
    const thing = textThing(block.id, edit ?? block, () => edit ?? textEditOf(block, rect, drawnPage()))
    return { thing, line: edit ?? block }
  })
  const newTexts = edits.flatMap(edit =>
    edit.kind === 'text' && !edit.cover && edit.key !== editing?.key
      ? { thing: textThing(edit.key, edit, () => edit), line: edit }
      : [],
  )
  const images = blocks.images.flatMap(placed => {
    const edit = editOf(edits, 'image', index, placed.rect)
    const src = edit && !edit.deleted ? (edit.src ?? edit.preview) : null
    return interactive || src ? { thing: imageThing(placed, edit), label: 'صورة', src } : []
  })
  const stamps = edits.flatMap(edit =>
    edit.kind === 'stamp'
      ? {
          thing: stampThing(edit),
          label: edit.what === 'signature' ? 'توقيع' : 'صورة مضافة',
          src: edit.src,
        }
      : [],
  )
  const chosenThing =
    interactive && [...images, ...stamps].map(({ thing }) => thing).find(({ key }) => key === chosen)

  /** Where the pointer has it now. */
  const shown = (thing: Thing): Thing => (dragged?.key === thing.key ? { ...thing, box: dragged.box } : thing)
  const grab = (thing: Thing) => (event: PointerEvent<HTMLElement>) => {
    if (!interactive) return
    if (thing.put) return move(event, thing)
    event.preventDefault()
    event.stopPropagation()
    thing.open()
  }
  const textArea = ({ thing, line }: { thing: Thing; line: TextBlock | TextEdit }) => (
    <TextThing
      key={thing.key}
      thing={shown(thing)}
      line={line}
      isDrawn={'cover' in line || dragged?.key === thing.key}
      pageWidth={width}
      onGrab={grab(thing)}
    />
  )
  const pictureArea = ({ thing, label, src }: { thing: Thing; label: string; src: string | null }) => (
    <PictureThing
      key={thing.key}
      thing={shown(thing)}
      label={label}
      src={src ?? (dragged?.key === thing.key ? dragged.copy : null)}
      isChosen={chosen === thing.key}
      onGrab={grab(thing)}
    />
  )

  return (
    <div
      className="pdf-layer"
      data-mode={readOnly ? 'read' : mode}
      style={{ width, height, transform: `scale(${zoom})`, '--zoom': zoom } as CSSProperties}
      onClick={onClick}
    >
      {covers.map(({ key, old, bg }) => (
        <div
          key={key}
          className="pdf-cover"
          style={{ ...boxStyle(coverBox(old)), background: coverColor(bg) }}
        />
      ))}
      {images.map(pictureArea)}
      {[...texts, ...newTexts].map(textArea)}
      {stamps.map(pictureArea)}
      {editing && (
        <TextEditor
          key={editing.key}
          edit={editing}
          pageWidth={width}
          onTyping={keepTyping}
          onDone={finishText}
          onCancel={() => setEditing(null)}
        />
      )}
      {chosenThing && (
        <ChosenTools
          thing={shown(chosenThing)}
          zoom={zoom}
          onResize={(event, corner) => resize(event, chosenThing, corner)}
        />
      )}
    </div>
  )
}
