// The page area: the sheet that the document's editor stands on, at the screen's zoom.

import { type CSSProperties, type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import type { EditorActions } from '../actions'
import { designCss, designOf } from '../design'
import { type DocLayout, pageDimensions, sheetCss } from '../pageLayout'
import { cleanNamedStyles, namedStylesCss } from '../styles'
import './styles'

/** What the document writes for itself; first in the page, so that its text is laid out only once. */
export const pageStyles = (layout: DocLayout): string =>
  [designCss(designOf(layout)), namedStylesCss(cleanNamedStyles(layout.namedStyles)), sheetCss(layout)].join(
    '\n',
  )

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

  useWheelZoom(workspace, zoom, setZoom)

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
): void {
  const latest = useRef({ zoom, setZoom })
  latest.current = { zoom, setZoom }
  useLayoutEffect(() => {
    const element = workspace.current!
    const onWheel = (event: WheelEvent) => {
      if (!event.ctrlKey && !event.metaKey) return
      event.preventDefault()
      const { zoom, setZoom } = latest.current
      setZoom(Math.round((zoom - Math.sign(event.deltaY) * 0.1) * 100) / 100)
    }
    element.addEventListener('wheel', onWheel, { passive: false })
    return () => element.removeEventListener('wheel', onWheel)
  }, [workspace])
}
