// The view follows the caret also where the framework leaves off: while the keyboard is in another field, such as that
// of the find bar, and when pages that are laid out afterwards move the caret's line. So it does with a block that was
// put in elsewhere. Where the whole document is laid out otherwise, as on turned pages, and when others write above it, what was
// seen stays in its place.
import type { Editor } from '@tiptap/core'
import { AllSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import type * as Y from 'yjs'
import { BEFORE_DELIVERY, deliveryUnderWay } from '../../../../common/sync'
import { SETTINGS_MAP } from '../pageLayout'
import { mappingOf } from '../positions'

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

/** What was found or put in is read with the lines around it. */
const readingMargin = ({ clientHeight }: HTMLElement) => Math.max(SCROLL_THRESHOLD, clientHeight / 3)

/** Whoever marks the whole text to give it another look goes on reading where he was. */
export const isAllSelected = ({ state }: EditorView): boolean => state.selection instanceof AllSelection

function showCaret(view: EditorView, scroller: HTMLElement): void {
  if (isAllSelected(view)) return
  const caret = view.coordsAtPos(view.state.selection.head, -1)
  if (caret.top === caret.bottom) return // not drawn
  const box = scroller.getBoundingClientRect()
  const left = box.left + scroller.clientLeft
  const margin = view.hasFocus() ? SCROLL_MARGIN : readingMargin(scroller)
  scroller.scrollBy(
    overhang(caret.left, caret.right, left, left + scroller.clientWidth, SCROLL_MARGIN),
    overhang(caret.top, caret.bottom, box.top, box.top + scroller.clientHeight, margin),
  )
}

function showTop(block: HTMLElement, scroller: HTMLElement): void {
  const { top, bottom } = block.getBoundingClientRect()
  const box = scroller.getBoundingClientRect()
  scroller.scrollBy(
    0,
    overhang(top, bottom, box.top, box.top + scroller.clientHeight, readingMargin(scroller)),
  )
}

const blockFollowers = new WeakMap<Editor, (block: HTMLElement) => void>()

/** Shows a block while the caret stays where it is, and follows it until the caret moves. */
export const followBlock = (editor: Editor, block: HTMLElement): void => blockFollowers.get(editor)?.(block)

/** A place on screen. */
interface Point {
  left: number
  top: number
}

/** A line on screen, and how far below the edge of the view it stood. */
interface Held {
  pos: number
  top: number // px
  /** Where the pointer was that held it. */
  aim: Point | null
}

const edgeOf = (scroller: HTMLElement) => scroller.getBoundingClientRect().top

const scrolledTo = ({ scrollLeft, scrollTop }: HTMLElement): Point => ({ left: scrollLeft, top: scrollTop })

/** Whether nobody has scrolled on from there. Where pages have gone, the browser has moved the view back to the new end. */
function isStillAt(scroller: HTMLElement, { left, top }: Point): boolean {
  const stays = (now: number, before: number, end: number) =>
    Math.abs(Math.abs(now) - Math.min(Math.abs(before), end)) < 1 // below 0 where pages follow each other leftwards
  const { scrollLeft, scrollTop, scrollWidth, scrollHeight, clientWidth, clientHeight } = scroller
  return (
    stays(scrollTop, top, scrollHeight - clientHeight) && stays(scrollLeft, left, scrollWidth - clientWidth)
  )
}

/**
 * Where the pointer is, once it has moved since the last key: its user may be about to click there. The browser also tells of one
 * that rests while the text moves under it.
 */
function watchAim(editor: Editor, signal: AbortSignal): () => Point | null {
  let last: Point | null = null
  let aim: Point | null = null
  const onMove = ({ clientX: left, clientY: top, target }: PointerEvent) => {
    if (last?.left === left && last.top === top) return
    last = { left, top }
    aim = target instanceof Node && editor.view.dom.contains(target) ? last : null
  }
  const onKey = () => {
    aim = null
  }
  document.addEventListener('pointermove', onMove, { signal, passive: true })
  document.addEventListener('keydown', onKey, { signal, capture: true })
  return () => aim
}

/** The line under the pointer, or that of the caret where it is seen, else the first one in the view. */
function lineInView(view: EditorView, scroller: HTMLElement, aim: Point | null): Held | null {
  const { left, right, top, bottom } = scroller.getBoundingClientRect()
  const heldAt = (point: Point): Held | null => {
    const place = view.posAtCoords(point)
    return place && { pos: place.pos, top: view.coordsAtPos(place.pos).top - top, aim }
  }
  const aimed = aim && heldAt(aim)
  if (aimed) return aimed
  const { head } = view.state.selection
  const caret = view.coordsAtPos(head, -1)
  if (caret.top >= top && caret.bottom <= bottom && caret.top < caret.bottom)
    return { pos: head, top: caret.top - top, aim }
  return heldAt({ left: (left + right) / 2, top: top + SCROLL_MARGIN })
}

/** Gives the function to call after every pass over the pages. */
export function followCaret(editor: Editor, ydoc: Y.Doc): () => void {
  /** Where the view stood when the caret or the block was last shown. Whoever scrolls on from there is left alone. */
  let shownAt: Point | null = null
  /** In place of the caret. */
  let block: HTMLElement | null = null
  let held: Held | null = null
  const show = (scroller: HTMLElement) => {
    if (held) scroller.scrollBy(0, editor.view.coordsAtPos(held.pos).top - edgeOf(scroller) - held.top)
    else if (!block) showCaret(editor.view, scroller)
    else if (block.isConnected) showTop(block, scroller)
    shownAt = scrolledTo(scroller)
  }
  blockFollowers.set(editor, shown => {
    const scroller = !editor.isDestroyed && scrollerOf(editor.view)
    if (!scroller) return
    block = shown
    held = null
    show(scroller)
  })
  const closing = new AbortController()
  const aim = watchAim(editor, closing.signal)
  const hold = (aim: Point | null) => {
    const scroller = scrollerOf(editor.view)
    held = scroller && lineInView(editor.view, scroller, aim)
    if (scroller && held) shownAt = scrolledTo(scroller)
  }
  const settings = ydoc.getMap(SETTINGS_MAP)
  const holdCaret = () => hold(null)
  settings.observe(holdCaret)
  // Pages may still be on their way after what others wrote last: then the line's place is the one from before that.
  const holdOn = () => {
    const scroller = scrollerOf(editor.view)
    if (held?.aim !== aim() || !shownAt || !scroller || !isStillAt(scroller, shownAt)) hold(aim())
  }
  ydoc.on(BEFORE_DELIVERY, holdOn)
  editor.on('destroy', () => {
    closing.abort()
    settings.unobserve(holdCaret)
    ydoc.off(BEFORE_DELIVERY, holdOn)
  })
  editor.on('transaction', ({ transaction }) => {
    if (held && transaction.docChanged) held = { ...held, pos: mappingOf(transaction).map(held.pos) }
    // The binding sets the selection anew, and shows it, with whatever others write.
    if (held && deliveryUnderWay(ydoc)) {
      const seen = transaction.docChanged && scrollerOf(editor.view)
      if (seen) show(seen)
      return
    }
    const scroller = transaction.scrolledIntoView && scrollerOf(editor.view)
    if (scroller || transaction.selectionSet) held = null
    if (scroller) {
      block = null
      if (!editor.view.hasFocus()) showCaret(editor.view, scroller)
      shownAt = scrolledTo(scroller)
    } else if (transaction.selectionSet) shownAt = null
  })
  return () => {
    if (shownAt === null || editor.isDestroyed) return
    const scroller = scrollerOf(editor.view)
    if (scroller && isStillAt(scroller, shownAt)) show(scroller)
  }
}
