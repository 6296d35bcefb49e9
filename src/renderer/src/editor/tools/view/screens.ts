// Read mode's screens: which one is shown, and turning to the next.

import type { Editor, EditorEvents } from '@tiptap/core'
import { type RefObject, useEffect, useState } from 'react'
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

/** At once: the browser may drop a scroll that glides, before it begins as well as half way. */
function show(area: Element, screen: number): void {
  const distance = (screen - 1) * area.getBoundingClientRect().width
  area.scrollLeft = runsLeft(area) ? -distance : distance
}

/** The screen that is already there comes in from its side. */
function glide(area: Element, by: 1 | -1): void {
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) return
  const side = runsLeft(area) ? -by : by
  area.animate({ translate: [`${side * 80}px`, '0'], opacity: [0, 1] }, { duration: 200, easing: 'ease-out' })
}

/** Columns are never cut by the edge: a place in the text is shown with its whole screen, also at another width. */
export function useWholeScreens(editor: Editor, area: RefObject<HTMLElement | null>, on: boolean): void {
  useEffect(() => {
    const element = area.current
    if (!on || !element) return
    const showCaret = ({ transaction }: EditorEvents['transaction']) => {
      if (!transaction.scrolledIntoView) return
      const { left, right, width } = element.getBoundingClientRect()
      const caret = editor.view.coordsAtPos(editor.state.selection.head).left
      const distance = runsLeft(element) ? right - caret : caret - left
      show(element, Math.floor((distance + Math.abs(element.scrollLeft)) / width) + 1)
    }
    const sizes = new ResizeObserver(() => show(element, screensOf(element).screen))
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

  // biome-ignore lint/correctness/useExhaustiveDependencies: another look has other screens
  useEffect(() => {
    const element = area.current
    if (!element) return
    const measure = () => setShown(screensOf(element))
    const listening = new AbortController()
    const { signal } = listening
    element.addEventListener('scroll', measure, { passive: true, signal })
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
    const next = screen + by
    if (next < 1 || next > screens) return
    show(element, next)
    glide(element, by)
  }
  return { ...shown, turn }
}
