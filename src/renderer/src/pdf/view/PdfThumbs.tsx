// The column of page thumbnails: choosing, moving and deleting pages.

import type { PDFDocumentProxy } from 'pdfjs-dist'
import {
  type DragEvent,
  type KeyboardEvent,
  type MouseEvent,
  memo,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { tr } from '../../i18n'
import { takesDrops } from '../../lib/drag'
import { analyzePage, type PageContent } from '../model/analysis'
import { type DropMark, dropPlace, pickPage } from '../model/choosing'
import type { PdfEdit, TextEdit } from '../model/edits'
import type { PageBox } from '../model/geometry'
import { actualTextsOf } from '../work/actualTexts'
import { shownBox } from './draw'
import { EditedPicture } from './EditedPicture'
import { useNearView } from './nearView'
import { drawPage, useOldThings } from './pageDrawing'
import { useShownEdits } from './useSharedValues'

export interface PageSize {
  key: string // unlike that of any page of another version of the file
  w: number
  h: number
}

interface PdfThumbsProps {
  pdf: PDFDocumentProxy
  data: Blob // the bytes that it was loaded from
  sizes: readonly PageSize[]
  editsOf: (index: number) => readonly PdfEdit[]
  values: readonly TextEdit[] // of fields, corrected on whichever page
  selected: readonly number[]
  canChange: boolean
  onSelect: (pages: number[]) => void
  onShow: (index: number) => void
  onMove: (pages: readonly number[], to: number) => void
  onDelete: () => void
}

const THUMB_WIDTH = 120
const FINER = 2 // than shown: browsers leave out some lines that are much thinner than a pixel
const RENDER_MARGIN = 400
const KEEP_MARGIN = 6000

export function PdfThumbs(props: PdfThumbsProps) {
  const { pdf, data, sizes, editsOf, values, selected, canChange, onSelect, onShow, onMove, onDelete } = props
  const column = useRef<HTMLElement>(null)
  const anchor = useRef(selected[0] ?? 0)
  const [moving, setMoving] = useState<readonly number[] | null>(null)
  const [mark, setMark] = useState<DropMark | null>(null)

  // Thumbnails keep their callbacks, so that a new selection draws only what it changes.
  const now = { lastPage: sizes.length - 1, selected, moving, mark, onSelect, onShow, onMove }
  const latest = useRef(now)
  useEffect(() => {
    latest.current = now
  })

  const chosen = selected.length === 1 ? selected[0]! : null
  const count = sizes.length
  useEffect(() => {
    // One that an undo brings back is chosen before it is there.
    if (chosen !== null && chosen < count)
      column.current?.querySelector(`[data-thumb="${chosen + 1}"]`)?.scrollIntoView({ block: 'nearest' })
  }, [chosen, count])

  // Each version of the file has its own thumbnails; the column would start anew with them.
  const scrolled = useRef(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: with each version
  useLayoutEffect(() => {
    if (column.current) column.current.scrollTop = scrolled.current
  }, [pdf])

  const onPick = useCallback((index: number, event: MouseEvent) => {
    const { lastPage, selected, onSelect, onShow } = latest.current
    const keys = { shift: event.shiftKey, ctrl: event.ctrlKey || event.metaKey }
    const [only, ...others] = selected
    // The page on the screen may have been chosen since, and the anchor's own may have been deleted.
    const from = only === undefined || others.length ? Math.min(anchor.current, lastPage) : only
    const choice = pickPage(selected, from, index, keys)
    anchor.current = choice.anchor
    onSelect(choice.pages)
    onShow(index)
  }, [])
  const onDragStart = useCallback((index: number) => {
    const { selected } = latest.current
    // Noted here too: a quick drop comes before the next drawing.
    latest.current.moving = selected.includes(index) ? selected : [index]
    setMoving(latest.current.moving)
  }, [])
  const onDragOver = useCallback((index: number, after: boolean) => {
    if (!latest.current.moving) return
    latest.current.mark = { index, after }
    setMark(before => (before?.index === index && before.after === after ? before : { index, after }))
  }, [])
  const onDragEnd = useCallback(() => {
    setMoving(null)
    setMark(null)
  }, [])
  const finishDrop = useCallback(() => {
    const { moving, mark, onMove } = latest.current
    onDragEnd()
    if (moving && mark) onMove(moving, dropPlace(moving, mark))
  }, [onDragEnd])

  // Between two pages, where the mark itself stands, their column takes the drop; outside it nobody does.
  const onColumnOver = (event: DragEvent) => {
    if (moving) event.preventDefault()
  }
  const onColumnLeave = ({ currentTarget, relatedTarget }: DragEvent) => {
    if (relatedTarget instanceof Node && currentTarget.contains(relatedTarget)) return
    latest.current.mark = null
    setMark(null)
  }
  const onColumnDrop = (event: DragEvent) => {
    event.preventDefault()
    finishDrop()
  }

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === 'Delete' || event.key === 'Backspace') {
      event.preventDefault()
      if (!event.repeat) onDelete()
      return
    }
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (!step) return
    event.preventDefault()
    const next = Math.min(Math.max((selected.at(-1) ?? 0) + step, 0), sizes.length - 1)
    anchor.current = next
    onSelect([next])
    onShow(next)
    column.current?.querySelector<HTMLElement>(`[data-thumb="${next + 1}"]`)?.focus()
  }

  return (
    <nav
      ref={column}
      className="pdf-thumbs"
      aria-label={tr('الصفحات')}
      data-region="pane"
      tabIndex={-1}
      onScroll={event => {
        scrolled.current = event.currentTarget.scrollTop
      }}
      onKeyDown={onKeyDown}
      {...takesDrops(onColumnOver)}
      onDragLeave={onColumnLeave}
      onDrop={onColumnDrop}
    >
      {sizes.map((size, index) => (
        <PdfThumb
          key={size.key}
          pdf={pdf}
          data={data}
          index={index}
          width={size.w}
          height={size.h}
          edits={editsOf(index)}
          values={values}
          selected={selected.includes(index)}
          isStop={index === (selected.at(-1) ?? 0)}
          drop={mark?.index === index ? (mark.after ? 'after' : 'before') : undefined}
          draggable={canChange}
          onPick={onPick}
          onDragStart={onDragStart}
          onDragOver={onDragOver}
          onDragEnd={onDragEnd}
        />
      ))}
    </nav>
  )
}

interface PdfThumbProps {
  pdf: PDFDocumentProxy
  data: Blob
  index: number
  width: number
  height: number
  edits: readonly PdfEdit[]
  values: readonly TextEdit[]
  selected: boolean
  isStop: boolean // the one that Tab goes to
  drop?: 'before' | 'after'
  draggable: boolean
  onPick: (index: number, event: MouseEvent) => void
  onDragStart: (index: number) => void
  onDragOver: (index: number, after: boolean) => void
  onDragEnd: () => void
}

interface ReadPage {
  content: PageContent
  box: PageBox
}

/** Null where none of these values shows. The page has been drawn. */
async function readFields(
  { pdf, data, index }: Pick<PdfThumbProps, 'pdf' | 'data' | 'index'>,
  values: readonly TextEdit[],
): Promise<ReadPage | null> {
  const page = await pdf.getPage(index + 1)
  const fields = await page.getAnnotations()
  if (!fields.some(field => values.some(value => value.fieldName === field.fieldName))) return null
  return { content: await analyzePage(pdf, index, () => actualTextsOf(data, index)), box: shownBox(page) }
}

/** What a page's drawing leaves to what is shown over it. */
interface Drawn {
  gone: ReadonlySet<string>
  moved: ReadonlyMap<string, string>
}

const PdfThumb = memo(function PdfThumb(props: PdfThumbProps) {
  const { pdf, data, index, width, height, values, selected, drop, draggable } = props
  const root = useRef<HTMLButtonElement>(null)
  const picture = useRef<HTMLSpanElement>(null)
  const isNear = useNearView(root, RENDER_MARGIN, KEEP_MARGIN)

  const [shown, setShown] = useState<Drawn | null>(null)
  const [read, setRead] = useState<ReadPage | null>(null)
  const edits = useShownEdits(props, read?.content ?? null, read?.box ?? null, picture)
  const old = useOldThings(edits)

  const isDrawn = !!shown
  useEffect(() => {
    if (!isDrawn || read || !values.length) return
    let isWanted = true
    readFields({ pdf, data, index }, values).then(
      found => isWanted && setRead(found),
      error => console.warn('[pdf] page', index + 1, error),
    )
    return () => {
      isWanted = false
    }
  }, [pdf, data, index, values, isDrawn, read])

  useEffect(() => {
    if (!isNear) return
    let stop: () => void = () => undefined
    let isWanted = true
    const draw = async () => {
      const page = await pdf.getPage(index + 1)
      if (!isWanted) return
      const scale = FINER * (THUMB_WIDTH / width) * (window.devicePixelRatio || 1)
      const { drawing, cancel } = drawPage(pdf, page, scale, old)
      stop = cancel
      const drawn = await drawing
      const moved = await drawn?.moved()
      if (!isWanted || !drawn || !moved) return
      picture.current?.replaceChildren(drawn.canvas) // the old drawing stood in until now
      setShown({ gone: drawn.gone, moved })
    }
    draw().catch(() => undefined) // cancelled, or a page that cannot be drawn: it stays blank
    return () => {
      isWanted = false
      stop()
    }
  }, [pdf, index, width, isNear, old])

  useEffect(() => {
    if (isNear) return
    picture.current?.replaceChildren()
    setShown(null)
  }, [isNear])

  const onDragStart = (event: DragEvent) => {
    event.dataTransfer.effectAllowed = 'move'
    event.dataTransfer.setData('text/plain', String(index))
    props.onDragStart(index)
  }
  const onDragOver = (event: DragEvent) => {
    event.preventDefault() // the drop is this thumbnail's, whatever it is
    const { top, height } = event.currentTarget.getBoundingClientRect()
    props.onDragOver(index, event.clientY > top + height / 2)
  }
  return (
    <button
      ref={root}
      type="button"
      className="pdf-thumb"
      aria-label={tr(`الصفحة ${index + 1}`)}
      aria-pressed={selected}
      tabIndex={props.isStop ? 0 : -1}
      data-thumb={index + 1}
      data-drop={drop}
      draggable={draggable}
      onClick={event => props.onPick(index, event)}
      onDragStart={onDragStart}
      {...takesDrops(onDragOver)}
      onDragEnd={props.onDragEnd}
    >
      <span style={{ width: THUMB_WIDTH, height: Math.round((THUMB_WIDTH * height) / width) }}>
        <span ref={picture} />
        {shown && edits.length > 0 && (
          <EditedPicture edits={edits} {...shown} width={width} scale={THUMB_WIDTH / width} />
        )}
      </span>
      <small>{index + 1}</small>
    </button>
  )
})
