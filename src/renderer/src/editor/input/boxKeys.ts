// Ctrl+A in a text box selects what stands in it. Pressed again, it selects the whole text.
import { Extension, findParentNode } from '@tiptap/core'
import { Selection, TextSelection } from '@tiptap/pm/state'

/**
 * Spans the text box around the selection from its first caret place to its last, and returns
 * false where the key should go on to the editor's own handling.
 */
export const BoxKeys = Extension.create({
  name: 'boxKeys',
  addKeyboardShortcuts() {
    return {
      'Mod-a': () => {
        const { state, view } = this.editor
        const box = findParentNode(({ type }) => type.name === 'textBox')(state.selection)
        if (!box) return false
        const first = Selection.findFrom(state.doc.resolve(box.start), 1, true)
        const last = Selection.findFrom(state.doc.resolve(box.start + box.node.content.size), -1, true)
        if (!first || !last) return false
        const words = TextSelection.between(first.$from, last.$to)
        // In an empty box the span is a mere caret, which equals the selection at once: without
        // the first test, one press would already select the whole text.
        if (!words.empty && words.eq(state.selection)) return false
        view.dispatch(state.tr.setSelection(words))
        return true
      },
    }
  },
})
