// Read mode's screens: which one is shown, and turning to the next.

import type { Editor, EditorEvents } from '@tiptap/core'
import { type RefObject, useEffect, useRef, useState } from 'react'
import { follow } from '../../actions/follow'

type Area = Pick<HTMLElement, 'scrollLeft' | 'scrollWidth' | 'clientWidth'>

export interface Screens {
  screen: number // counted from 1
  screens: number
}

export function screensOf(area: Area | null): Screens {
  if (!area?.clientWidth) return { screen: 1, screens: 1 }
  const { scrollWidth, clientWidth } = area
  const scrolled = Math.abs(area.scrollLeft)
  const screens = Math.max(1, Math.ceil(scrollWidth / clientWidth - 0.02))
  // The last screen may be less than half a width further.
  const isAtEnd = scrolled > 0 && scrolled >= scrollWidth - clientWidth - 1
  return { screen: isAtEnd ? screens : Math.min(screens, Math.round(scrolled / clientWidth) + 1), screens }
}

const runsLeft = (area: Element) => getComputedStyle(area).direction === 'rtl'

/** Columns are never cut by the edge: a place in the text is shown with its whole screen, also at another width. */
export function useWholeScreens(editor: Editor, area: RefObject<HTMLElement | null>, on: boolean): void {
  useEffect(() => {
    const element = area.current
    if (!on || !element) return
    const showCaret = ({ transaction }: EditorEvents['transaction']) => {
      if (!transaction.scrolledIntoView) return
      const { left, right, width } = element.getBoundingClientRect()
      const caret = editor.view.coordsAtPos(editor.state.selection.head).left
      const screens = (distance: number) => Math.floor(distance / width) * width
      element.scrollLeft = runsLeft(element)
        ? -screens(right - caret - element.scrollLeft)
        : screens(caret - left + element.scrollLeft)
    }
    // A whole screen again at another width only: to set the place each time would stop a screen that glides in.
    let known = 0
    const align = () => {
      const { width } = element.getBoundingClientRect()
      if (width && width !== known) element.scrollLeft = Math.round(element.scrollLeft / width) * width
      known = width
    }
    align()
    const sizes = new ResizeObserver(align)
    sizes.observe(element)
    editor.on('transaction', showCaret)
    return () => {
      sizes.disconnect()
      editor.off('transaction', showCaret)
    }
  }, [editor, area, on])
}

/** The area scrolls as the document reads. `look` names whatever else lays its text out anew. */
export function useScreens(editor: Editor, area: RefObject<HTMLElement | null>, look: string) {
  const [shown, setShown] = useState(() => screensOf(null))
  /** While it glides there: keys in a row count on from it. */
  const wanted = useRef<number | null>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: another look has other screens
  useEffect(() => {
    const element = area.current
    if (!element) return
    const measure = () => setShown(screensOf(element))
    const listening = new AbortController()
    const { signal } = listening
    element.addEventListener('scroll', measure, { passive: true, signal })
    const arrive = () => {
      wanted.current = null
    }
    element.addEventListener('scrollend', arrive, { signal })
    element.addEventListener('load', measure, { capture: true, signal })
    const sizes = new ResizeObserver(measure)
    for (const part of [element, ...element.children]) sizes.observe(part)
    const stopFollowing = follow(editor, measure)
    return () => {
      stopFollowing()
      listening.abort()
      sizes.disconnect()
    }
  }, [editor, area, look])

  const turn = (by: 1 | -1) => {
    const element = area.current
    if (!element) return
    const { screen, screens } = screensOf(element)
    const next = (wanted.current ?? screen) + by
    if (next < 1 || next > screens) return
    wanted.current = next
    const distance = (next - 1) * element.getBoundingClientRect().width
    element.scrollTo({ left: runsLeft(element) ? -distance : distance, behavior: 'smooth' })
  }
  return { ...shown, turn }
}
