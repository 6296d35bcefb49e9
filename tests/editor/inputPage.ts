// An editor inside the page, to type into.
import { Editor } from '@tiptap/core'
import { inputExtensions, setInputViaContext } from '../../src/renderer/src/editor/input'
import { documentExtensions, joinExtensions } from '../../src/renderer/src/editor/live/extensions'
import { distribute, setColumnWidth } from '../../src/renderer/src/editor/table/commands'

let editor: Editor | undefined

/** Opens a document with the caret where "|" stands. */
export function open(html: string, viaContext: boolean): void {
  editor?.destroy()
  document.body.replaceChildren()
  editor = new Editor({
    element: document.body,
    extensions: joinExtensions(documentExtensions(), inputExtensions),
    content: html,
  })
  setInputViaContext(editor, viaContext)
  const places: number[] = []
  editor.state.doc.descendants((node, pos) => {
    for (const { index } of node.text?.matchAll(/\|/g) ?? []) places.push(pos + index)
  })
  for (const pos of places.toReversed()) editor.commands.deleteRange({ from: pos, to: pos + 1 })
  const [from, to = from + 1] = places
  editor.commands.setTextSelection({ from, to: to - 1 })
  // The framework's own command would put the focus here only with the next frame.
  editor.view.focus()
}

export function result(): unknown {
  if (!editor) return null
  const { selection, doc } = editor.state
  return {
    viaContext: Boolean(editor.view.dom.editContext),
    html: editor.getHTML(),
    shown: editor.view.dom.textContent,
    selection: [selection.from, selection.to, doc.textBetween(selection.from, selection.to, '\n')],
  }
}

/** What somebody else might write meanwhile. */
export function writeAbove(text: string): void {
  editor?.view.dispatch(editor.state.tr.insertText(text, 1).insert(0, editor.schema.nodes.paragraph.create()))
}

/** Of the table at the caret: all alike, or the one there that wide in px. */
export function sizeColumns(width?: number): void {
  if (!editor) return
  if (width) setColumnWidth(editor, width)
  else distribute(editor, 'cols')
}
