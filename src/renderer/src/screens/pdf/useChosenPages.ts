// The pages that the page tools work on: the one on the screen, until others are chosen by their thumbnails.

import { type RefObject, useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { trimSelection } from '../../pdf'

const pageAt = (target: EventTarget | null): number | undefined => {
  const page = target instanceof Element && target.closest<HTMLElement>('[data-page]')
  return page ? Number(page.dataset.page) - 1 : undefined
}

const isSeen = (page: Element, view: Element) => {
  const [own, seen] = [page.getBoundingClientRect(), view.getBoundingClientRect()]
  return own.top < seen.bottom && own.bottom > seen.top
}

/** The top of a page where it is seen, else what stands in the middle: as shares of the page, and on the screen. */
function placeOn(page: Element, view: Element) {
  const [own, seen] = [page.getBoundingClientRect(), view.getBoundingClientRect()]
  const x = seen.left + seen.width / 2
  const middle = Math.min(seen.top + seen.height / 2, own.bottom)
  const y = own.top < seen.top ? middle : own.top
  return { x, y, across: (x - own.left) / own.width, down: (y - own.top) / own.height }
}

/** `version` is that of the shown bytes, whose pages are `count`. */
export function useChosenPages(
  workspace: RefObject<HTMLDivElement | null>,
  count: number,
  version: number | undefined,
) {
  const [selected, select] = useState<readonly number[]>([0])
  const placed = useRef(0) // where the pages were scrolled to from here, which chooses none
  const isAimed = useRef(false) // somebody has pointed at the pages

  const show = useCallback(
    (index: number) => {
      const view = workspace.current
      view?.querySelector(`[data-page="${index + 1}"]`)?.scrollIntoView({ block: 'start' })
      if (view) placed.current = view.scrollTop
    },
    [workspace],
  )
  /** Pages grow and shrink around what one looks at. */
  const resize = (change: () => void) => {
    const view = workspace.current!
    const pages = [...view.querySelectorAll('[data-page]')]
    const chosen = selected.flatMap(index => pages[index] ?? [])
    const page = [...chosen, ...pages].find(page => isSeen(page, view))
    const place = page && placeOn(page, view)
    flushSync(change)
    if (!place) return
    const { left, top, width, height } = page.getBoundingClientRect()
    view.scrollLeft += left + place.across * width - place.x
    view.scrollTop += top + place.down * height - place.y
    placed.current = view.scrollTop
  }
  const choose = (index: number | undefined) => {
    if (index !== undefined && (selected.length !== 1 || selected[0] !== index)) select([index])
  }

  useEffect(() => select(pages => trimSelection(pages, count)), [count])

  // A page tool may have taken its pages out of sight.
  const now = useRef(selected)
  useEffect(() => {
    now.current = selected
  }, [selected])
  useLayoutEffect(() => {
    const view = workspace.current
    const [first] = now.current
    const page = first !== undefined && view?.querySelector(`[data-page="${first + 1}"]`)
    if (version === undefined || !view || !page) return
    const [seen, own] = [view.getBoundingClientRect(), page.getBoundingClientRect()]
    const common = Math.min(seen.bottom, own.bottom) - Math.max(seen.top, own.top)
    if (common < Math.min(seen.height, own.height) / 2) show(first)
    else placed.current = view.scrollTop
  }, [workspace, version, show])

  // Notices come and go above the pages, also while one aims at a line: the pages stay where they are. Those that come
  // with the file would hide its top.
  useEffect(() => {
    const view = workspace.current
    if (version === undefined || !view) return
    let { top } = view.getBoundingClientRect()
    const observer = new ResizeObserver(() => {
      const now = view.getBoundingClientRect().top
      const isPlaced = view.scrollTop === placed.current
      if (isAimed.current || view.scrollTop) view.scrollTop += now - top
      if (isPlaced) placed.current = view.scrollTop
      top = now
    })
    observer.observe(view)
    return () => observer.disconnect()
  }, [workspace, version])

  const following = {
    onPointerMove: () => {
      isAimed.current = true
    },
    onPointerDownCapture: ({ target }: { target: EventTarget }) => choose(pageAt(target)),
    onFocusCapture: ({ target }: { target: EventTarget }) => choose(pageAt(target)),
    onScroll: () => {
      const view = workspace.current
      if (!view || view.scrollTop === placed.current || selected.length > 1) return
      placed.current = -1
      const { left, top, width, height } = view.getBoundingClientRect()
      choose(pageAt(document.elementFromPoint(left + width / 2, top + height / 2)))
    },
  }
  return { selected, select, show, resize, following }
}
