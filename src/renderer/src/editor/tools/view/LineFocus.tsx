// Line focus: the workspace darkened, but for a band of lines around the caret.

import type { Editor } from '@tiptap/core'
import { type RefObject, useEffect, useRef } from 'react'
import './views.css'

/**
 * The least height that a line of the band counts with, so that a very low caret doesn't leave too
 * thin a band.
 */
const LEAST_LINE = 18 // px

interface LineFocusProps {
  editor: Editor
  lines: number
  workspace: RefObject<HTMLElement | null>
}

export function LineFocus({ editor, lines, workspace }: LineFocusProps) {
  const shade = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const [element, room] = [shade.current, workspace.current]
    if (!element || !room) return
    const place = () => {
      // A destroyed editor has no view to ask, so the shade is hidden then, as it is for a caret
      // without height.
      const caret = editor.isDestroyed ? null : editor.view.coordsAtPos(editor.state.selection.head)
      element.hidden = !caret || caret.top === caret.bottom
      if (!caret) return
      const box = room.getBoundingClientRect()
      // With 3 lines and a caret 16 px high, 18 counts instead: 3 * 18 * 1.25 = 67.5 px.
      const band = lines * Math.max(LEAST_LINE, caret.bottom - caret.top) * 1.25
      // The band is centred on the middle of the caret. Both the caret and the box are measured
      // from the window, so the difference is the place within the workspace.
      const top = (caret.top + caret.bottom - band) / 2 - box.top
      // This replaces the whole inline style, so anything else set there would be lost at the next
      // call; `hidden` is an attribute and stays.
      element.style.cssText = `top: ${room.offsetTop}px; height: ${box.height}px; --band-top: ${top}px; --band-end: ${top + band}px`
    }
    const sizes = new ResizeObserver(place) // also another width or spacing of the text
    for (const part of [room, ...room.children]) sizes.observe(part)
    editor.on('transaction', place)
    room.addEventListener('scroll', place, { passive: true })
    return () => {
      sizes.disconnect()
      editor.off('transaction', place)
      room.removeEventListener('scroll', place)
    }
  }, [editor, lines, workspace])
  return <div className="line-focus" ref={shade} />
}
