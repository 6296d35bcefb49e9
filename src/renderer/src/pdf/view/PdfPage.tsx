// One page in the workspace: its drawing, its text to select, and what can be edited on it.

import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist'
import { memo, type RefObject, useEffect, useMemo, useRef, useState } from 'react'
import { tr } from '../../i18n'
import { Icon } from '../../ui'
import { analyzePage, type PageContent } from '../model/analysis'
import type { PdfEdit, TextEdit } from '../model/edits'
import type { FieldWay } from '../model/fieldOrder'
import { actualTextsOf } from '../work/actualTexts'
import { takeFonts } from '../work/embeddedFonts'
import { shownBox } from './draw'
import { EditLayer } from './EditLayer'
import { useNearView } from './nearView'
import { drawPage, useOldThings } from './pageDrawing'
import { ReadableText } from './ReadableText'
import { useSharedValues } from './useSharedValues'

export type PdfMode = 'edit' | 'read' | 'add-text' | 'place'

export interface PdfPageProps {
  pdf: PDFDocumentProxy
  data: Blob // the bytes that it was loaded from
  index: number
  width: number // page units
  height: number
  zoom: number
  mode: PdfMode
  readOnly: boolean
  edits: readonly PdfEdit[]
  values: readonly TextEdit[] // of fields, corrected on whichever page
  apply: (key: string, edit: PdfEdit | null) => void
  /** The line that is being typed, as it would be if it ended now; null when there is none. */
  onTyping: (line: PdfEdit | null) => void
  /** Tab has nowhere to go among the fields of this page. */
  onFieldsLeft: (index: number, way: FieldWay) => void
  entered?: FieldWay // its first field is to be opened, or its last one
  onFieldsEntered: () => void
  onContent: (index: number, content: PageContent) => void
  onAddedText: () => void
  notifyImageError: () => void
  notifyNoFont: () => Promise<void>
  notifyFixedText: () => void
  /** Escape was pressed in a line after something was typed there. */
  notifyGivenUp: (putBack: () => void) => void
  /** Answers the key of what now stands there. */
  onPlace: (index: number, x: number, y: number) => string | undefined
  isStop: boolean // the one that Tab goes to
}

/** The element that says what the keys do on a page. */
export const PAGE_KEYS = 'pdf-page-keys'

/** Drawn this far ahead of what is seen, and let go only much further away. */
const RENDER_MARGIN = 600
const KEEP_MARGIN = 4000

const NONE: ReadonlySet<string> = new Set()
const NO_PICTURES: ReadonlyMap<string, string> = new Map()

export const PdfPage = memo(function PdfPage(props: PdfPageProps) {
  const { pdf, data, index, width, height, zoom, mode, onContent } = props
  const root = useRef<HTMLDivElement>(null)
  const holder = useRef<HTMLDivElement>(null)
  const isNear = useNearView(root, RENDER_MARGIN, KEEP_MARGIN)
  const [page, setPage] = useState<PDFPageProxy | null>(null)
  const [content, setContent] = useState<PageContent | null>(null)
  const [isDrawn, setDrawn] = useState(false)
  const [gone, setGone] = useState(NONE)
  const [moved, setMoved] = useState(NO_PICTURES)
  const [failed, setFailed] = useState(false)

  useEffect(() => {
    if (!isNear) return
    let isWanted = true
    pdf.getPage(index + 1).then(
      found => isWanted && setPage(found),
      error => {
        console.warn('[pdf] page', index + 1, error)
        if (isWanted) setFailed(true)
      },
    )
    return () => {
      isWanted = false
    }
  }, [pdf, index, isNear])

  const box = useMemo(() => page && shownBox(page), [page])
  const known = useRef(false)
  const shared = useSharedValues(props, content, box, holder)
  const old = useOldThings(shared.edits)
  useEffect(() => {
    if (!page || !isNear) return
    let isWanted = true
    const { drawing, cancel } = drawPage(pdf, page, (window.devicePixelRatio || 1) * zoom, old)
    const draw = async () => {
      const drawn = await drawing.catch(error => {
        if (!isWanted) return null
        setFailed(true)
        throw error
      })
      if (!isWanted || !drawn) return
      const { canvas, gone } = drawn
      canvas.setAttribute('role', 'img')
      canvas.setAttribute('aria-label', tr(`الصفحة ${index + 1}`))
      holder.current?.replaceChildren(canvas) // the old drawing stood in until now
      setGone(gone)
      setDrawn(true)
      setFailed(lostPicture(page))
      const moved = await drawn.moved()
      if (!isWanted) return
      setMoved(moved)
      if (known.current) return
      const found = await analyzePage(pdf, index, () => actualTextsOf(data, index))
      if (!isWanted) return
      known.current = true
      takeFonts(page, found.signs)
      setContent(found)
      onContent(index, found)
    }
    draw().catch(error => console.warn('[pdf] page', index + 1, error))
    return () => {
      isWanted = false
      cancel()
    }
  }, [pdf, page, data, isNear, zoom, index, onContent, old])

  useEffect(() => {
    if (isNear) return
    const canvas = holder.current?.querySelector('canvas')
    holder.current?.replaceChildren()
    setDrawn(false)
    if (canvas) canvas.width = 0 // its pixels go at once
    page?.cleanup()
  }, [isNear, page])

  return (
    <div
      ref={root}
      className="pdf-page"
      data-page={index + 1}
      dir="ltr"
      role="group"
      tabIndex={props.isStop ? 0 : -1}
      aria-label={tr(`الصفحة ${index + 1}`)}
      aria-describedby={PAGE_KEYS}
      aria-busy={isNear && !content && !failed}
      style={{ width: width * zoom, height: height * zoom }}
    >
      <div ref={holder} className="pdf-drawing" />
      {isNear && !isDrawn && !failed && (
        <p className="pdf-waiting" dir={document.documentElement.dir}>
          <span className="pdf-spinner" />
          {tr('جارٍ عرض الصفحة…')}
        </p>
      )}
      {mode === 'read' && page && box && content && isNear && (
        <ReadableText page={page} box={box} content={content} edits={shared.edits} zoom={zoom} />
      )}
      <EditLayer {...props} {...shared} {...{ page, content, isDrawn, holder, gone, moved }} />
      {failed && (
        <p className="pdf-notice warning pdf-undrawn" role="alert" dir={document.documentElement.dir}>
          <Icon name="warning" size={16} />
          <span>{tr('تعذّر عرض هذه الصفحة أو جزء منها.')}</span>
        </p>
      )}
    </div>
  )
})

/** The renderer draws on without a picture that it cannot decode, and leaves nothing under its name. */
const lostPicture = (page: PDFPageProxy) => [...page.objs].some(([, picture]) => picture === null)

export type DrawingHolder = RefObject<HTMLElement | null>
