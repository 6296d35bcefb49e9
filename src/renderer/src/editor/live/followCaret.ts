// The view follows the caret also where the framework leaves off: while the keyboard is in another field, such as that
// of the find bar, and when pages that are laid out afterwards move the caret's line.
import type { Editor } from '@tiptap/core'
import type { EditorView } from '@tiptap/pm/view'

/** Px between the caret's line and the edge of the view; nearer than `SCROLL_THRESHOLD` it counts as out of sight. */
export const SCROLL_MARGIN = 40
export const SCROLL_THRESHOLD = 16

const scrollerOf = (view: EditorView) => view.dom.closest<HTMLElement>('.workspace')

/** How far a stretch has to move to lie between two edges with a margin; 0 when it is seen. */
function overhang(start: number, end: number, low: number, high: number, margin: number): number {
  if (end > high - SCROLL_THRESHOLD) return end - high + margin
  // Of what is higher than the view, the end is shown.
  return start < low + SCROLL_THRESHOLD && end - start < high - low - 2 * margin ? start - low - margin : 0
}

function showCaret(view: EditorView, scroller: HTMLElement): void {
  const caret = view.coordsAtPos(view.state.selection.head, -1)
  if (caret.top === caret.bottom) return // not drawn
  const box = scroller.getBoundingClientRect()
  const left = box.left + scroller.clientLeft
  // What was found is read with the lines around it.
  const margin = view.hasFocus() ? SCROLL_MARGIN : Math.max(SCROLL_THRESHOLD, scroller.clientHeight / 3)
  scroller.scrollBy(
    overhang(caret.left, caret.right, left, left + scroller.clientWidth, SCROLL_MARGIN),
    overhang(caret.top, caret.bottom, box.top, box.top + scroller.clientHeight, margin),
  )
}

/** Gives the function to call after every pass over the pages. */
export function followCaret(editor: Editor): () => void {
  /** Where the view stood when the caret was last asked for. Whoever scrolls on from there is left alone. */
  let shownAt: number | null = null
  editor.on('transaction', ({ transaction }) => {
    const scroller = transaction.scrolledIntoView && scrollerOf(editor.view)
    if (scroller) {
      if (!editor.view.hasFocus()) showCaret(editor.view, scroller)
      shownAt = scroller.scrollTop
    } else if (transaction.selectionSet) shownAt = null
  })
  return () => {
    const scroller = shownAt !== null && !editor.isDestroyed && scrollerOf(editor.view)
    if (!scroller || scroller.scrollTop !== shownAt) return
    showCaret(editor.view, scroller)
    shownAt = scroller.scrollTop
  }
}
