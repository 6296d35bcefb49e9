// The page area: the sheet that the document's editor stands on, at the screen's zoom.

import type { Editor } from '@tiptap/core'
import {
  type CSSProperties,
  type ReactNode,
  type RefObject,
  useCallback,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useSyncExternalStore,
} from 'react'
import { type EditorActions, isPaged, surfaceOf, type ViewState } from '../actions'
import { follow } from '../actions/follow'
import { designCss, designOf, linesCss } from '../design'
import { type DocLayout, pageDimensions, sheetCss } from '../pageLayout'
import { readingSide } from '../paragraph'
import { numberCounters } from '../schema'
import {
  cleanFileLooks,
  cleanNamedStyles,
  cleanNumberLevels,
  namedStylesCss,
  otherNumbersCss,
} from '../styles'
import { Gridlines } from './Gridlines'
import { IMMERSIVE_WIDTH, READ_WIDTH } from './viewState'
import { ACROSS_GAP } from './zoom'
import './styles'

const READER_SCALE = 1.25

/** What the document writes for itself; first in the page, so that its text is laid out only once. */
function pageStyles(layout: DocLayout): string {
  const design = designOf(layout)
  const named = namedStylesCss(cleanNamedStyles(layout.namedStyles), layout)
  const lists = cleanNumberLevels(layout.numberLevels)?.flatMap(({ numberList }) => numberList ?? []) ?? []
  const counters = numberCounters('.doc-content', [...new Set(lists)])
  const numbers = otherNumbersCss(cleanFileLooks(layout.fileLooks) ?? [])
  return [designCss(design), linesCss(design, layout), named, sheetCss(layout), counters, numbers].join('\n')
}

interface PageAreaProps {
  editor: Editor | null
  layout: DocLayout
  view: ViewState
  zoom: number
  selectsInk: boolean
  /** Another area on the screen has written the document's style sheet. */
  second?: boolean
  workspace: RefObject<HTMLDivElement | null>
  /** Called once, with the element that the editor is to stand in. Answers what ends it. */
  open: (element: HTMLElement) => () => void
  setZoom: EditorActions['setZoom']
  /** Above the text: the editor of a note and the like. */
  children?: ReactNode
}

export function PageArea(props: PageAreaProps) {
  const { editor, layout, view, zoom, selectsInk, second, workspace, open, setZoom, children } = props
  const room = useRef<HTMLDivElement>(null)
  const sheet = useRef<HTMLDivElement>(null)
  const depth = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  const { w, h } = pageDimensions(layout)
  const surface = surfaceOf(view)
  const isAcross = surface === 'across'
  const turnsSideways = isAcross || surface === 'columns'
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked once for each surface, so that no key turns the pages round
  const reads = useMemo(
    () => (turnsSideways && editor ? readingSide(editor.state.doc) : undefined),
    [editor, surface],
  )
  const pages = usePageCount(isAcross ? editor : null)
  const sheetWidth = pages * (w + ACROSS_GAP) - ACROSS_GAP
  const width = surface === 'column' ? IMMERSIVE_WIDTH[view.imWidth] : isPaged(view) ? sheetWidth : undefined
  const scale = surface === 'column' ? zoom * READER_SCALE : zoom
  const lengths = {
    '--page-width': `${w}px`,
    '--page-height': `${h}px`,
    '--across-gap': `${ACROSS_GAP}px`,
    '--column': `${READ_WIDTH[view.read.column]}px`,
  }

  const opener = useRef(open)
  const end = useRef<() => void>(undefined)
  useLayoutEffect(() => {
    end.current = opener.current(content.current!)
  }, [])
  // After the layout effects of what stands on the page: a note that is open writes its last letters into the text.
  useEffect(() => () => end.current?.(), [])

  // Scaling is no part of the layout, so lines break at every zoom as they do on paper; only the room is ours to give.
  // It is written on an element: the page would be drawn once without it if this went through the component's state. That
  // one holds nothing, as a new style around the text restyles all of it, which every new page would do.
  useLayoutEffect(() => {
    const observer = new ResizeObserver(([{ borderBoxSize }]) => {
      depth.current!.style.height = `calc(${borderBoxSize[0].blockSize}px * var(--zoom))`
    })
    observer.observe(sheet.current!)
    return () => observer.disconnect()
  }, [])

  const pointer = useRef<number | null>(null)
  useWheelZoom(workspace, zoom, setZoom, pointer)
  useSteadyPlace(workspace, room, zoom, pointer)

  return (
    <div className="workspace" ref={workspace} data-view={surface} data-reads={reads} data-region="document">
      <div
        className={selectsInk ? 'page-room ink-selecting' : 'page-room'}
        ref={room}
        style={{ width: width && width * zoom, '--zoom': scale, ...lengths } as CSSProperties}
      >
        <div className="page-depth" ref={depth} />
        <div
          className="page-sheet editor-shell"
          ref={sheet}
          style={{ width: isAcross ? sheetWidth : undefined }}
        >
          {!second && <style>{pageStyles(layout)}</style>}
          <div className={isAcross ? 'page-text pages-across' : 'page-text'} ref={content} />
          {view.gridlines && view.mode !== 'read' && <Gridlines layout={layout} paged={isPaged(view)} />}
          {children}
        </div>
      </div>
    </div>
  )
}

/** 1 without an editor. */
function usePageCount(editor: Editor | null): number {
  const subscribe = useCallback(
    (listener: () => void) => (editor ? follow(editor, listener) : () => undefined),
    [editor],
  )
  return useSyncExternalStore(subscribe, () => editor?.storage.pagination.pages ?? 1)
}

/** Ctrl and the wheel zoom the page, not the window. */
function useWheelZoom(
  workspace: RefObject<HTMLDivElement | null>,
  zoom: number,
  setZoom: (zoom: number) => void,
  pointer: RefObject<number | null>,
): void {
  const latest = useRef({ zoom, setZoom })
  latest.current = { zoom, setZoom }
  useLayoutEffect(() => {
    const element = workspace.current!
    const onWheel = (event: WheelEvent) => {
      if (!event.ctrlKey && !event.metaKey) return
      event.preventDefault()
      const { zoom, setZoom } = latest.current
      pointer.current = event.clientY - element.getBoundingClientRect().top
      setZoom(Math.round((zoom - Math.sign(event.deltaY) * 0.1) * 100) / 100)
    }
    element.addEventListener('wheel', onWheel, { passive: false })
    return () => element.removeEventListener('wheel', onWheel)
  }, [workspace, pointer])
}

/** How far below the top of its surroundings the caret stands on screen. */
function caretDepth(around: HTMLElement): number | null {
  const selection = getSelection()
  const node = selection?.focusNode
  if (!selection || !node || !around.contains(node)) return null
  const element = node instanceof Element ? node : node.parentElement!
  const rect = selection.getRangeAt(0).getClientRects()[0] ?? element.getBoundingClientRect()
  return rect.top - around.getBoundingClientRect().top
}

/** At another zoom this stays where it is: the text under the pointer that zooms, else the caret, else the middle. */
function useSteadyPlace(
  workspace: RefObject<HTMLElement | null>,
  room: RefObject<HTMLElement | null>,
  zoom: number,
  pointer: RefObject<number | null>,
): void {
  // Noted before: once the pages are smaller, the browser has moved them.
  const seen = useRef({ zoom, top: 0, left: 0 })
  useLayoutEffect(() => {
    const element = workspace.current!
    const onScroll = () => {
      seen.current.top = element.scrollTop
      seen.current.left = element.scrollLeft
    }
    element.addEventListener('scroll', onScroll, { passive: true })
    return () => element.removeEventListener('scroll', onScroll)
  }, [workspace])
  useLayoutEffect(() => {
    const { zoom: before, top, left } = seen.current
    if (before === zoom) return
    const element = workspace.current!
    const edge = room.current!.offsetTop
    const depth = caretDepth(room.current!)
    const caret = depth === null ? -1 : (depth * before) / zoom + edge - top
    const isSeen = caret >= 0 && caret < element.clientHeight
    const fixed = pointer.current ?? (isSeen ? caret : element.clientHeight / 2)
    pointer.current = null
    element.scrollTop = ((top + fixed - edge) * zoom) / before + edge - fixed
    if (element.dataset.view === 'across') element.scrollLeft = (left * zoom) / before
    seen.current = { zoom, top: element.scrollTop, left: element.scrollLeft }
  }, [workspace, room, zoom, pointer])
}
