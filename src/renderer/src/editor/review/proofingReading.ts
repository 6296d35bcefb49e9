// The word that is being read aloud.
import { type Editor, Extension } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { moveDecorations, onScreenOnly } from '../positions'

interface Range {
  from: number
  to: number
}

const key = new PluginKey<DecorationSet>('readAloud')

export const ReadAloudMark = Extension.create({
  name: 'readAloudMark',
  addProseMirrorPlugins: () => [
    new Plugin<DecorationSet>({
      key,
      state: {
        init: () => DecorationSet.empty,
        apply(tr, set) {
          // Undefined means that the transaction says nothing about reading, so the mark moves
          // along with the edit. Null takes the mark away, and a range replaces whatever was
          // marked before.
          const range: Range | null | undefined = tr.getMeta(key)
          if (range === undefined) return moveDecorations(set, tr)
          if (!range) return DecorationSet.empty
          return DecorationSet.create(tr.doc, [
            Decoration.inline(range.from, range.to, { class: 'read-aloud-word' }),
          ])
        },
      },
    }),
    onScreenOnly(state => key.getState(state)),
  ],
})

/** Highlights a word; null takes the highlight away. */
export function showReading(editor: Editor, range: Range | null): void {
  if (editor.isDestroyed) return
  // The range travels as metadata because the highlight lives in the plugin's state, not in the
  // document; kept out of the history, it gives undo no step of its own.
  editor.view.dispatch(editor.state.tr.setMeta(key, range).setMeta('addToHistory', false))
}
