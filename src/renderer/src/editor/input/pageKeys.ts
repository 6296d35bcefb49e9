// Page Up and Page Down take the caret along. Over white paper and tall pictures the browser moves the view alone, and what
// is typed next would land pages away.
import { Extension } from '@tiptap/core'
import { Plugin, Selection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'

const LONGEST_SCROLL = 500 // ms

/** A caret that was left behind goes to the first text in view, or to the next after it. */
function fetchCaret(view: EditorView, down: boolean): void {
  const seen = view.dom.closest('.workspace')?.getBoundingClientRect()
  const { selection, doc, tr } = view.state
  if (!seen || !selection.empty) return
  const isBehind = (pos: number) => {
    const { top, bottom } = view.coordsAtPos(pos)
    return down ? bottom < seen.top : top > seen.bottom
  }
  if (!isBehind(selection.head)) return
  const way = down ? 1 : -1
  let found: Selection | null = selection
  while (found && isBehind(found.head)) {
    const { $head } = found
    found = Selection.findFrom(doc.resolve(down ? $head.after() : $head.before()), way, true)
  }
  if (found) view.dispatch(tr.setSelection(found))
}

export const PageKeys = Extension.create({
  name: 'pageKeys',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleKeyDown(view, { key, shiftKey, ctrlKey, altKey }) {
          if (!/^Page(Up|Down)$/.test(key) || shiftKey || ctrlKey || altKey) return false
          // The browser scrolls in several frames, or not at all.
          const scrolled = { once: true, signal: AbortSignal.timeout(LONGEST_SCROLL) }
          const fetch = () => !view.isDestroyed && fetchCaret(view, key === 'PageDown')
          view.dom.closest('.workspace')?.addEventListener('scrollend', fetch, scrolled)
          return false
        },
      },
    }),
  ],
})
