// Page Up and Page Down move the view by what it shows, but for a line or two, and the caret along with it. The browser
// counts white paper, headers and notes as text: it would pass over lines that nobody has seen, or stay where it is.
import { Extension } from '@tiptap/core'
import { Plugin, Selection, TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'

const OVERLAP = 60 // px that stay in sight
const STEP = 12 // px: lower than any line

type Way = 1 | -1

/** What the last press has left: the next one goes on from there, also where no line of text was. */
interface Turned {
  head: number
  scrollTop: number
  /** In px of the window: where the caret was to stand. */
  left: number
  top: number
}

/** The text in view that is nearest to that place, and not back again. */
function textAt(view: EditorView, seen: DOMRect, { left, top }: Turned, isOn: (pos: number) => boolean) {
  for (let away = 0; away < seen.height; away += STEP)
    for (const y of [top + away, top - away]) {
      const pos = y >= seen.top && y <= seen.bottom && view.posAtCoords({ left, top: y })?.pos
      if (pos === false || pos === undefined || !isOn(pos)) continue
      const line = view.coordsAtPos(pos)
      if (line.top - STEP <= y && line.bottom + STEP >= y) return pos
    }
  return null
}

/** The caret, or the next text where the view has left it behind: what is typed is not to land pages away. */
function notPassed(view: EditorView, seen: DOMRect, way: Way): number {
  const { doc, selection } = view.state
  const isPassed = (pos: number) => {
    const { top, bottom } = view.coordsAtPos(pos)
    return way > 0 ? bottom < seen.top : top > seen.bottom
  }
  let { $head } = selection
  while (isPassed($head.pos)) {
    const edge = $head.depth ? (way > 0 ? $head.after() : $head.before()) : $head.pos
    const next = Selection.findFrom(doc.resolve(edge), way, true)
    if (!next) break
    $head = next.$head
  }
  return $head.pos
}

/** Where the caret stands, which is brought into view first. */
function atCaret(view: EditorView, scroller: HTMLElement, seen: DOMRect): Turned {
  const { head } = view.state.selection
  const { top, bottom } = view.coordsAtPos(head)
  if (bottom < seen.top || top > seen.bottom) scroller.scrollTop += top - seen.top - seen.height / 2
  const line = view.coordsAtPos(head)
  return { head, scrollTop: scroller.scrollTop, left: line.left, top: (line.top + line.bottom) / 2 }
}

export const PageKeys = Extension.create({
  name: 'pageKeys',
  addProseMirrorPlugins() {
    let last: Turned | null = null

    const turn = (view: EditorView, scroller: HTMLElement, way: Way, isSelecting: boolean) => {
      const seen = scroller.getBoundingClientRect()
      const { doc, selection, tr } = view.state
      const goesOn = last?.head === selection.head && last.scrollTop === scroller.scrollTop
      const from = goesOn ? last! : atCaret(view, scroller, seen)
      const step = way * Math.max(STEP, scroller.clientHeight - OVERLAP)
      scroller.scrollTop += step
      // Where the view can go no further, the caret goes on alone.
      const top = from.top + step - (scroller.scrollTop - from.scrollTop)
      const isAtEnd = top < seen.top || top > seen.bottom
      const place = { ...from, top: isAtEnd ? from.top : top, scrollTop: scroller.scrollTop }
      const isOn = (pos: number) =>
        (pos - selection.head) * way >= (goesOn ? 0 : 1) && doc.resolve(pos).parent.isTextblock
      const end = way > 0 ? Selection.atEnd(doc) : Selection.atStart(doc)
      const found = isAtEnd ? end.head : textAt(view, seen, place, isOn)
      const $to = doc.resolve(found ?? notPassed(view, seen, way))
      const now = isSelecting ? TextSelection.between(selection.$anchor, $to) : Selection.near($to)
      const reached = scroller.scrollTop
      tr.setSelection(now)
      view.dispatch(found === null ? tr : tr.scrollIntoView())
      // To show all of a high picture, it would go back at every press, or pass over lines that nobody has seen.
      const further = (scroller.scrollTop - reached) * way
      if (further > OVERLAP || further < -seen.height / 2) scroller.scrollTop = reached
      last = { ...place, head: now.head, scrollTop: scroller.scrollTop }
    }

    return [
      new Plugin({
        props: {
          handleKeyDown(view, { key, shiftKey, ctrlKey, altKey }) {
            const scroller = view.dom.closest<HTMLElement>('.workspace')
            if (!/^Page(Up|Down)$/.test(key) || ctrlKey || altKey) return false
            // Pages beside each other are turned by the browser.
            if (!scroller || scroller.scrollHeight <= scroller.clientHeight) return false
            turn(view, scroller, key === 'PageDown' ? 1 : -1, shiftKey)
            return true
          },
        },
      }),
    ]
  },
})
