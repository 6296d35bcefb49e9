// Typing in a text box or a shape. It stands in the element's own text layer, and so has its look.

import { Editor } from '@tiptap/core'
import { useLayoutEffect, useRef } from 'react'
import { emptyText, type RichText, type SlideElement, sameText } from '../model'
import { takeOver, textExtensions } from '../text'

interface BoxEditorProps {
  el: SlideElement
  selectAll: boolean
  onChange: (text: RichText) => void
  onReady: (editor: Editor | null) => void
}

export function BoxEditor(props: BoxEditorProps) {
  const { el } = props
  const place = useRef<HTMLDivElement>(null)
  const editor = useRef<Editor>(null)
  const latest = useRef(props)
  latest.current = props

  useLayoutEffect(() => {
    const { el, selectAll, onReady } = latest.current
    const made = new Editor({
      element: place.current,
      extensions: textExtensions(),
      content: el.text ?? emptyText(),
      injectCSS: false,
      onUpdate: () => latest.current.onChange(made.getJSON() as RichText),
    })
    editor.current = made
    made.commands.focus(selectAll ? 'all' : 'end', { scrollIntoView: false })
    made.view.focus() // the command waits for a frame, and a key may come before it
    onReady(made)
    return () => {
      onReady(null)
      made.destroy()
    }
  }, [])

  // Undo, or another device, changed the text: the next key would write the old one over it.
  useLayoutEffect(() => {
    const text = el.text ?? emptyText()
    if (editor.current && !sameText(text, editor.current.getJSON() as RichText))
      takeOver(editor.current, text)
  }, [el.text])

  return <div ref={place} className="box-editor" lang={el.lang} spellCheck={!el.noProof} />
}
