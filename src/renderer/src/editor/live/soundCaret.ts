// The caret stands in text: the binding puts it at the document's start, also where a table or a list begins there.
import { Extension } from '@tiptap/core'
import { Plugin, Selection, TextSelection } from '@tiptap/pm/state'

export const SoundCaret = Extension.create({
  name: 'soundCaret',
  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(_transactions, _before, { selection, tr }) {
        if (!(selection instanceof TextSelection) || selection.$head.parent.inlineContent) return null
        return tr.setSelection(Selection.near(selection.$head)).setMeta('addToHistory', false)
      },
    }),
  ],
})
