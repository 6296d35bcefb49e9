// Typing in a text box or a shape. It stands in the element's own text layer, and so has its look.

import { Editor } from '@tiptap/core'
import { Selection } from '@tiptap/pm/state'
import { useLayoutEffect, useRef } from 'react'
import { emptyText, type RichText, type SlideElement } from '../model'
import { allOf, lettersBefore, textExtensions } from '../text'
import { canGrow, WORD_MARGINS } from './boxHeight'

interface BoxEditorProps {
  el: SlideElement
  label: string
  selectAll: boolean
  /**
   * `caret` counts the letters and line ends before it. What was cut, pasted or dropped is a step of undo by itself. `h` is the
   * box's new height, where the words give it one.
   */
  onChange: (text: RichText, caret: number, isStep: boolean, h?: number) => void
  /** Shows in the editor what others write; answers the function that ends it. */
  follow: (editor: Editor) => () => void
  onReady: (editor: Editor | null) => void
}

const STEPS = ['cut', 'paste', 'drop']

/** Words past the slide's edges can be seen and scrolled to while they are typed. Answers the function that ends it. */
function showOverflow(editor: Editor): () => void {
  const words = editor.view.dom
  const stage = words.closest<HTMLElement>('.editing-stage')
  if (!stage) return () => undefined
  const sizes = new ResizeObserver(() => {
    const [inner, outer] = [words, stage].map(element => element.getBoundingClientRect())
    const isOver = inner.bottom > outer.bottom + 1 || inner.top < outer.top - 1
    if (isOver === stage.hasAttribute('data-overflowing')) return
    stage.toggleAttribute('data-overflowing', isOver)
    if (isOver) editor.commands.scrollIntoView()
  })
  sizes.observe(words)
  return () => {
    sizes.disconnect()
    stage.removeAttribute('data-overflowing')
  }
}

/**
 * A text box grows with its words, and goes back with them to what it had when typing began. One that they stood out of by
 * then stays as it is.
 */
function useHeight(el: SlideElement) {
  const began = useRef<number>(undefined)
  /** Its words may have reached into the margins then. */
  const neededFirst = useRef(0)
  /** What typing has made of it. */
  const grown = useRef<number>(undefined)
  const neededBy = (words: HTMLElement) => words.offsetHeight + WORD_MARGINS
  useLayoutEffect(() => {
    if (el.h === grown.current) return
    grown.current = undefined
    if (began.current !== undefined) began.current = el.h
  }, [el.h])

  return {
    begin(words: HTMLElement) {
      neededFirst.current = neededBy(words)
      began.current = canGrow(el) && words.offsetHeight <= el.h ? el.h : undefined
    },
    after(words: HTMLElement): number | undefined {
      if (began.current === undefined) return undefined
      const wasGrown = grown.current !== undefined
      const needed = neededBy(words)
      grown.current = needed > Math.max(began.current, neededFirst.current) ? needed : undefined
      return grown.current ?? (wasGrown ? began.current : undefined)
    },
  }
}

export function BoxEditor(props: BoxEditorProps) {
  const { el } = props
  const height = useHeight(el)
  const place = useRef<HTMLDivElement>(null)
  const now = { ...props, height }
  const latest = useRef(now)
  latest.current = now

  useLayoutEffect(() => {
    const { el, label, selectAll, follow, onReady } = latest.current
    const made = new Editor({
      element: place.current,
      extensions: textExtensions(),
      content: el.text ?? emptyText(),
      injectCSS: false,
      editorProps: { attributes: { 'aria-label': label, 'aria-multiline': 'true' } },
      onUpdate: ({ editor: { state, view }, transaction }) =>
        latest.current.onChange(
          state.doc.toJSON() as RichText,
          lettersBefore(state.doc, state.selection.head),
          STEPS.includes(transaction.getMeta('uiEvent')),
          latest.current.height.after(view.dom),
        ),
    })
    latest.current.height.begin(made.view.dom)
    const stops = [follow(made), showOverflow(made)]
    // Now and not, as the framework's own command would, a frame later: that would take back the caret that a key has moved.
    const { doc, tr } = made.state
    made.view.dispatch(tr.setSelection(selectAll ? allOf(doc) : Selection.atEnd(doc)))
    made.view.focus()
    onReady(made)
    return () => {
      onReady(null)
      for (const stop of stops) stop()
      made.destroy()
    }
  }, [])

  return <div ref={place} className="box-editor" lang={el.lang} spellCheck={!el.noProof} />
}
