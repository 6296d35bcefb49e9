// Pasting as plain text what a program copied as HTML alone: the paste comes without anything, and finds its words here.
import { DOMParser, type Slice } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'
import { parseHtml, readClip } from './clipboard'

type TextOf = (slice: Slice, view: EditorView) => string

/** For the editor's `handlePaste`. */
export const pasteWords =
  (textOf: TextOf) =>
  (view: EditorView, { clipboardData }: ClipboardEvent): boolean => {
    if (!clipboardData || clipboardData.types.length) return false
    void readClip().then(({ text, html }) => {
      if (!text && html && !view.isDestroyed) view.pasteText(wordsOf(html, view, textOf))
    })
    return true
  }

function wordsOf(html: string, view: EditorView, textOf: TextOf): string {
  let markup = html
  view.someProp('transformPastedHTML', change => {
    markup = change(markup, view)
  })
  return textOf(DOMParser.fromSchema(view.state.schema).parseSlice(parseHtml(markup).body), view)
}
