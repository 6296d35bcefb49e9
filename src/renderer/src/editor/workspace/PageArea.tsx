// The page area: the sheet that the document's editor stands on, at the screen's zoom.

import { type CSSProperties, type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import type { EditorActions } from '../actions'
import { arabicLinesCss, designCss, designOf } from '../design'
import { type DocLayout, pageDimensions, sheetCss } from '../pageLayout'
import { cleanNamedStyles, namedStylesCss } from '../styles'
import './styles'

/** What the document writes for itself; first in the page, so that its text is laid out only once. */
export function pageStyles(layout: DocLayout): string {
  const design = designOf(layout)
  const named = namedStylesCss(cleanNamedStyles(layout.namedStyles))
  return [designCss(design), arabicLinesCss(design), named, sheetCss(layout)].join('\n')
}

interface PageAreaProps {
  layout: DocLayout
  zoom: number
  paged: boolean
  workspace: RefObject<HTMLDivElement | null>
  /** Called once, with the element that the editor is to stand in. Answers what ends it. */
  open: (element: HTMLElement) => () => void
  setZoom: EditorActions['setZoom']
  /** Above the text: the editor of a note and the like. */
  children?: ReactNode
}

export function PageArea({ layout, zoom, paged, workspace, open, setZoom, children }: PageAreaProps) {
  const room = useRef<HTMLDivElement>(null)
  const sheet = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  const { w } = pageDimensions(layout)
  const styles = pageStyles(layout)

  const opener = useRef(open)
  const end = useRef<() => void>(undefined)
  useLayoutEffect(() => {
    end.current = opener.current(content.current!)
  }, [])
  // After the layout effects of what stands on the page: a note that is open writes its last letters into the text.
  useEffect(() => () => end.current?.(), [])

  // Scaling is no part of the layout, so lines break at every zoom as they do on paper; only the room is ours to give.
  // It is written on the element: the page would be drawn once without it if this went through the component's state.
  useLayoutEffect(() => {
    const observer = new ResizeObserver(([{ borderBoxSize }]) => {
      room.current!.style.height = `calc(${borderBoxSize[0].blockSize}px * var(--zoom))`
    })
    observer.observe(sheet.current!)
    return () => observer.disconnect()
  }, [])

  const pointer = useRef<number | null>(null)
  useWheelZoom(workspace, zoom, setZoom, pointer)
  useSteadyPlace(workspace, room, zoom, pointer)

  return (
    <div className="workspace" ref={workspace} data-view={paged ? 'pages' : 'plain'}>
      <div
        className="page-room"
        ref={room}
        style={{ width: paged ? w * zoom : undefined, '--zoom': zoom } as CSSProperties}
      >
        <div className="page-sheet" ref={sheet}>
          <style>{styles}</style>
          <div ref={content} />
          {children}
        </div>
      </div>
    </div>
  )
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
  const seen = useRef({ zoom, top: 0 })
  useLayoutEffect(() => {
    const element = workspace.current!
    const onScroll = () => {
      seen.current.top = element.scrollTop
    }
    element.addEventListener('scroll', onScroll, { passive: true })
    return () => element.removeEventListener('scroll', onScroll)
  }, [workspace])
  useLayoutEffect(() => {
    const { zoom: before, top } = seen.current
    if (before === zoom) return
    const element = workspace.current!
    const edge = room.current!.offsetTop
    const depth = caretDepth(room.current!)
    const caret = depth === null ? -1 : (depth * before) / zoom + edge - top
    const isSeen = caret >= 0 && caret < element.clientHeight
    const fixed = pointer.current ?? (isSeen ? caret : element.clientHeight / 2)
    pointer.current = null
    element.scrollTop = ((top + fixed - edge) * zoom) / before + edge - fixed
    seen.current = { zoom, top: element.scrollTop }
  }, [workspace, room, zoom, pointer])
}
