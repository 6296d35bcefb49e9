// The caret stays behind its letter while others write, and stands in text: the binding knows neither for sure.
import { Extension } from '@tiptap/core'
import { type EditorState, Plugin, Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import { relativePositionToAbsolutePosition, ySyncPluginKey } from '@tiptap/y-tiptap'

/** A change from another device; an undo puts the caret where it was by itself. */
const isFromElsewhere = (tr: Transaction) => tr.getMeta(ySyncPluginKey)?.isUndoRedoOperation === false

/**
 * The ends of the selection as the shared letters have them. The binding mistrusts this when the line's text has changed,
 * and guesses. Null for what was deleted; `lines` finds the place for those.
 */
function keptEnds(state: EditorState): (number | null)[] {
  const binding = ySyncPluginKey.getState(state)?.binding
  const kept = binding?.beforeTransactionSelection
  if (!binding || !kept) return []
  return [kept.anchor, kept.head].map(
    place => place && relativePositionToAbsolutePosition(binding.doc, binding.type, place, binding.mapping),
  )
}

export const SoundCaret = Extension.create({
  name: 'soundCaret',
  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction([change], before, state) {
        const { selection, tr } = state
        if (!(selection instanceof TextSelection)) return null
        let { anchor, head } = selection
        if (isFromElsewhere(change) && before.selection instanceof TextSelection) {
          const kept = keptEnds(state)
          anchor = kept[0] ?? anchor
          head = kept[1] ?? head
        }
        const $head = tr.doc.resolve(head)
        // The binding puts the caret at the document's start, also where a table or a list begins there.
        if (!$head.parent.inlineContent)
          return tr.setSelection(Selection.near($head)).setMeta('addToHistory', false)
        if (anchor === selection.anchor && head === selection.head) return null
        return tr
          .setSelection(TextSelection.between(tr.doc.resolve(anchor), $head))
          .setMeta('addToHistory', false)
      },
    }),
  ],
})
