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
import { tr, trWith } from '../../i18n'
import type { ImageBlock, PageContent, TextBlock } from '../model/analysis'
import { LINE_HEIGHT } from '../model/analysis'
import { type ColorSample, sampleColors } from '../model/colors'
import { editOf, type ImageEdit, newKey, type StampEdit, type TextEdit } from '../model/edits'
import { textRuns } from '../model/families'
import { type Box, toPdfRect } from '../model/geometry'
import { coverBox, coverColor, fontStack } from '../model/overlay'
import { CORNERS, type Corner, clampBox, resizedBox } from '../model/placing'
import { boxStyle, textStyle } from './boxStyle'
import { trackDrag } from './drag'
import { partOfCanvas, shownBox } from './draw'
import { familyHere } from './fontName'
import { inkBox } from './inkBox'
import { keptInColumn, keptOnPage } from './keptOnPage'
import { hasMissingLetters } from './missingLetters'
import type { DrawingHolder, PdfPageProps } from './PdfPage'
import { pickImage } from './pickImage'
import { TextEditor } from './TextEditor'

interface EditLayerProps extends PdfPageProps {
  page: PDFPageProxy | null
  content: PageContent | null
  holder: DrawingHolder
}

/** What is being dragged, by its key, and how far it has come. */
interface LiveOffset {
  key: string
  dx: number
  dy: number
  dw: number
  dh: number
  preview?: string | null
}

const NEW_TEXT_SIZE = 12
const STRIP = 3 // page units above a picture, where its background is read
const NO_SAMPLE: ColorSample = { bg: '#ffffff', fg: '#000000' }

const moved = ({ x, y, w, h }: Box, live: LiveOffset | null, key: string): Box =>
  live?.key === key ? { x: x + live.dx, y: y + live.dy, w: w + live.dw, h: h + live.dh } : { x, y, w, h }

export function EditLayer(props: EditLayerProps) {
  const { index, width, height, zoom, mode, readOnly, edits, apply, page, content, holder } = props
  const [editing, setEditing] = useState<TextEdit | null>(null)
  const [selected, setSelected] = useState<string | null>(null)
  const [live, setLive] = useState<LiveOffset | null>(null)
  const interactive = mode === 'edit' && !readOnly
  const size = { width, height }
  useEffect(() => {
    if (!interactive) setSelected(null)
  }, [interactive])

  const box = useMemo(() => page && shownBox(page), [page])
  const toRect = (place: Box) => toPdfRect(box!, place)
  const blocks = useMemo(() => {
    if (!content || !box) return { texts: [], images: [] }
    const withRect = <B extends Box>(block: B) => ({ block, rect: toPdfRect(box, block) })
    return { texts: content.texts.map(withRect), images: content.images.map(withRect) }
  }, [content, box])

  const canvas = () => holder.current?.querySelector('canvas') ?? null
  const sample = (place: Box) => {
    const drawing = canvas()
    return drawing ? sampleColors(drawing, place, width) : NO_SAMPLE
  }

  const textEditOf = (block: TextBlock): TextEdit => {
    const { id: _id, words: _words, wordsAfterArabic: _after, drawn: _drawn, cell: _cell, ...look } = block
    const cover = boxOnly(block)
    const { bg, fg } = sample(cover)
    const drawing = canvas()
    return {
      kind: 'text',
      key: newKey('text'),
      page: index,
      ...look,
      family: familyHere(look.family),
      families: Object.fromEntries(
        Object.entries(look.families).map(([kind, name]) => [kind, familyHere(name)]),
      ),
      cover,
      ink: drawing ? inkBox(drawing, cover, width) : undefined,
      pdfRect: toRect(cover),
      color: look.color ?? fg, // a small letter looks paler than it is
      bg,
    }
  }
  const imageEditOf = (block: ImageBlock): ImageEdit => {
    const origin = boxOnly(block)
    const pdfRect = toRect(origin)
    const known = editOf(edits, 'image', index, pdfRect)
    if (known) return known
    const { x, y, w } = origin
    const { bg } = sample({ x: x - STRIP, y: y - STRIP, w: w + 2 * STRIP, h: STRIP })
    const preview = partOfCanvas(canvas(), origin, width) ?? ''
    const place = { page: index, ...origin, origin, pdfRect, pdfTarget: pdfRect }
    return { kind: 'image', key: newKey('image'), src: null, deleted: false, ...place, preview, bg }
  }
  const put = (edit: ImageEdit, place: Box) => {
    const { x, y, w, h } = clampBox(place, size)
    apply(edit.key, { ...edit, x, y, w, h, pdfTarget: toRect({ x, y, w, h }) })
  }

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

  const startTextDrag = (event: PointerEvent<HTMLElement>, key: string, base: () => TextEdit) => {
    if (!interactive) return
    trackDrag(event, zoom, {
      onMove: (dx, dy) => setLive({ key, dx, dy, dw: 0, dh: 0 }),
      onRelease: (dragged, dx, dy) => {
        setLive(null)
        const edit = base()
        if (!dragged) return setEditing(edit)
        putText(clampBox({ ...edit, x: edit.x + dx, y: edit.y + dy }, size))
      },
    })
  }

  /** `onDrop` gets the box at its new place. */
  const startBoxDrag = (
    event: PointerEvent<HTMLElement>,
    key: string,
    base: Box,
    onDrop: (place: Box) => void,
    preview?: string | null,
  ) => {
    if (!interactive) return
    trackDrag(event, zoom, {
      onMove: (dx, dy) => setLive({ key, dx, dy, dw: 0, dh: 0, preview }),
      onRelease: (dragged, dx, dy) => {
        setLive(null)
        if (!dragged) return setSelected(selected === key ? null : key)
        setSelected(key)
        onDrop({ ...boxOnly(base), x: base.x + dx, y: base.y + dy })
      },
    })
  }
  const startResize = (
    event: PointerEvent<HTMLElement>,
    key: string,
    base: Box,
    corner: Corner,
    onDrop: (place: Box) => void,
    preview?: string | null,
  ) =>
    trackDrag(event, zoom, {
      onMove: (dx, dy) => {
        const next = resizedBox(base, corner, dx, dy)
        setLive({
          key,
          dx: next.x - base.x,
          dy: next.y - base.y,
          dw: next.w - base.w,
          dh: next.h - base.h,
          preview,
        })
      },
      onRelease: (dragged, dx, dy) => {
        setLive(null)
        if (dragged) onDrop(resizedBox(base, corner, dx, dy))
      },
    })

  const replaceImage = async (edit: ImageEdit) => {
    try {
      const src = await pickImage()
      if (src) apply(edit.key, { ...edit, src, deleted: false })
    } catch (error) {
      console.error('[pdf]', error)
      props.notifyImageError()
    } finally {
      setSelected(null)
    }
  }

  const onClick = (event: MouseEvent<HTMLElement>) => {
    if (readOnly || (mode !== 'add-text' && mode !== 'place')) return setSelected(null)
    const corner = event.currentTarget.getBoundingClientRect()
    const [x, y] = [(event.clientX - corner.left) / zoom, (event.clientY - corner.top) / zoom]
    if (mode === 'place') return props.onPlace(index, x, y)
    setEditing({
      kind: 'text',
      key: newKey('text'),
      page: index,
      text: '',
      cover: null,
      pdfRect: null,
      x,
      y: y - NEW_TEXT_SIZE / 2,
      w: 1,
      h: NEW_TEXT_SIZE * LINE_HEIGHT,
      size: NEW_TEXT_SIZE,
      family: 'Arial',
      bold: false,
      italic: false,
      rtl: false,
      color: '#000000',
      bg: 'transparent',
    })
    props.onAddedText()
  }

  const drawnText = (edit: TextEdit, key: string) => {
    const place = moved(edit, live, key)
    return (
      <button
        key={key}
        type="button"
        className="pdf-hit pdf-text"
        aria-label={trWith('تعديل: {0}', edit.text)}
        translate="no"
        style={textStyle({ ...edit, ...place }, width)}
        onPointerDown={event => startTextDrag(event, key, () => edit)}
        onClick={event => interactive && openByKey(event, () => setEditing(edit))}
      >
        {textRuns(edit).map(({ text, family }, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: runs have nothing but their place
          <span key={i} style={{ fontFamily: fontStack(family) }}>
            {text}
          </span>
        ))}
      </button>
    )
  }

  const textArea = ({ block, rect }: { block: TextBlock; rect: ReturnType<typeof toRect> }) => {
    const edit = editOf(edits, 'text', index, rect)
    if (editing?.pdfRect && editOf([editing], 'text', index, rect)) return null
    if (edit) return drawnText(edit, edit.key)
    if (!interactive) return null
    const isDragged = live?.key === block.id
    const shown = { ...block, ...moved(block, live, block.id), color: '#000000' }
    return (
      <button
        key={block.id}
        type="button"
        className={isDragged ? 'pdf-hit pdf-text' : 'pdf-hit'}
        aria-label={trWith('تعديل: {0}', block.text)}
        translate="no"
        style={isDragged ? textStyle(shown, width) : boxStyle(shown)}
        onPointerDown={event => startTextDrag(event, block.id, () => textEditOf(block))}
        onClick={event => openByKey(event, () => setEditing(textEditOf(block)))}
      >
        {isDragged && block.text}
      </button>
    )
  }

  const imageArea = ({ block, rect }: { block: ImageBlock; rect: ReturnType<typeof toRect> }) => {
    const edit = editOf(edits, 'image', index, rect)
    const src = edit?.deleted
      ? null
      : (edit?.src ?? edit?.preview ?? (live?.key === block.id ? live.preview : null))
    if (!interactive && !src) return null
    const start = (event: PointerEvent<HTMLElement>) => {
      if (!interactive) return
      const base = imageEditOf(block)
      if (base.deleted) {
        event.preventDefault()
        event.stopPropagation()
        return setSelected(block.id)
      }
      startBoxDrag(event, block.id, base, place => put(base, place), base.preview)
    }
    return (
      <button
        key={block.id}
        type="button"
        className="pdf-hit pdf-image"
        aria-label={tr('صورة')}
        aria-pressed={selected === block.id}
        style={boxStyle(moved(edit ?? block, live, block.id))}
        onPointerDown={start}
        onClick={event => openByKey(event, () => setSelected(selected === block.id ? null : block.id))}
      >
        {src && <img src={src} alt="" draggable={false} />}
      </button>
    )
  }

  const stampArea = (edit: StampEdit) => (
    <button
      key={edit.key}
      type="button"
      className="pdf-hit pdf-image"
      aria-label={tr(edit.what === 'signature' ? 'توقيع' : 'صورة مضافة')}
      aria-pressed={selected === edit.key}
      style={boxStyle(moved(edit, live, edit.key))}
      onPointerDown={event =>
        startBoxDrag(event, edit.key, edit, place => apply(edit.key, { ...edit, ...clampBox(place, size) }))
      }
      onClick={event => openByKey(event, () => setSelected(selected === edit.key ? null : edit.key))}
    >
      <img src={edit.src} alt="" draggable={false} />
    </button>
  )

  const covers = edits.flatMap(edit => {
    const old = edit.kind === 'text' ? (edit.ink ?? edit.cover) : edit.kind === 'image' ? edit.origin : null
    return old && edit.kind !== 'stamp' ? [{ key: edit.key, old, bg: edit.bg }] : []
  })
  const newTexts = edits.filter(
    edit => edit.kind === 'text' && !edit.cover && edit.key !== editing?.key,
  ) as TextEdit[]
  const stamps = edits.filter(edit => edit.kind === 'stamp')
  const chosenStamp = interactive && stamps.find(edit => edit.key === selected)
  const chosenImage = interactive && blocks.images.find(({ block }) => block.id === selected)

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
      {blocks.images.map(imageArea)}
      {blocks.texts.map(textArea)}
      {newTexts.map(edit => drawnText(edit, edit.key))}
      {stamps.map(stampArea)}
      {chosenStamp && (
        <Chosen
          box={moved(chosenStamp, live, chosenStamp.key)}
          zoom={zoom}
          onResize={(event, corner) =>
            startResize(event, chosenStamp.key, chosenStamp, corner, place =>
              apply(chosenStamp.key, { ...chosenStamp, ...clampBox(place, size) }),
            )
          }
          actions={[['حذف', () => act(() => apply(chosenStamp.key, null))]]}
        />
      )}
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
      {chosenImage && imageTools(chosenImage.block, chosenImage.rect)}
    </div>
  )

  function act(change: () => void) {
    change()
    setSelected(null)
  }

  function imageTools(block: ImageBlock, rect: ReturnType<typeof toRect>) {
    const edit = editOf(edits, 'image', index, rect)
    const actions: [string, () => void][] = [['استبدال', () => void replaceImage(imageEditOf(block))]]
    if (!edit?.deleted)
      actions.push([
        'حذف',
        () =>
          act(() => {
            const base = imageEditOf(block)
            apply(base.key, { ...base, deleted: true, src: null })
          }),
      ])
    if (edit) actions.push(['إرجاع الأصل', () => act(() => apply(edit.key, null))])
    return (
      <Chosen
        box={moved(edit ?? block, live, block.id)}
        zoom={zoom}
        onResize={
          edit?.deleted
            ? undefined
            : (event, corner) => {
                const base = imageEditOf(block)
                startResize(event, block.id, base, corner, place => put(base, place), base.preview)
              }
        }
        actions={actions}
      />
    )
  }
}

const boxOnly = ({ x, y, w, h }: Box): Box => ({ x, y, w, h })

/** The pointer has its own way; a click without one comes from the keyboard. */
function openByKey(event: MouseEvent<HTMLElement>, open: () => void): void {
  event.stopPropagation()
  if (event.detail === 0) open()
}

interface ChosenProps {
  box: Box
  zoom: number
  onResize?: (event: PointerEvent<HTMLElement>, corner: Corner) => void
  actions: readonly (readonly [label: string, run: () => void])[]
}

const BAR_HEIGHT = 42 // px above the box

/** The handles and the buttons of a chosen picture: as large on screen at every zoom. */
function Chosen({ box, zoom, onResize, actions }: ChosenProps) {
  const stay = (event: { stopPropagation: () => void }) => event.stopPropagation()
  return (
    <>
      {onResize &&
        CORNERS.map(corner => (
          <span
            key={corner}
            className="pdf-handle"
            data-corner={corner}
            style={{
              left: corner.endsWith('e') ? box.x + box.w : box.x,
              top: corner.startsWith('s') ? box.y + box.h : box.y,
            }}
            onPointerDown={event => onResize(event, corner)}
            onClick={stay}
          />
        ))}
      <div
        className="pdf-bar"
        role="toolbar"
        dir={document.documentElement.dir}
        style={{ left: Math.max(0, box.x), top: Math.max(0, box.y - BAR_HEIGHT / zoom) }}
        onClick={stay}
        onPointerDown={stay}
      >
        {actions.map(([label, run]) => (
          <button key={label} type="button" className="btn" onClick={run}>
            {tr(label)}
          </button>
        ))}
      </div>
    </>
  )
}
