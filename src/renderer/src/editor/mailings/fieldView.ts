// Merge fields on screen: their label, or their text while a recipient is previewed.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import type { NodeView } from '@tiptap/pm/view'
import { afterTransactions } from '../insert/liveView'
import { mergeFieldLabel } from '../schema'
import { previewedText } from './preview'

export function fieldView(editor: Editor, node: PmNode, getPos: () => number | undefined): NodeView {
  // The side of a line of `dir="auto"` is that of its own words: a browser passes over this element when it looks for them.
  const dom = document.createElement('bdi')
  dom.className = 'merge-field'
  dom.contentEditable = 'false'
  const label = mergeFieldLabel({ type: node.type.name, attrs: node.attrs })
  const redraw = () => {
    const previewing = !!editor.storage.mergeField.preview
    const text = (previewing ? previewedText(editor, getPos()) : null) ?? label
    if (dom.textContent !== text) dom.textContent = text
    dom.classList.toggle('previewing', previewing)
    // Arabic lines are higher, and the paragraph does not know what its fields show.
    dom.toggleAttribute('data-arabic', previewing && /\p{Script=Arabic}/u.test(text))
  }
  redraw()
  return { dom, ignoreMutation: () => true, destroy: afterTransactions(editor, redraw) }
}
