// Pasted references: a copied note or generated table gets an id of its own.
import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import { withFreshIds } from './model/freshIds'

export const PastedReferences = Extension.create({
  name: 'pastedReferences',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        transformPasted: (slice, view) => withFreshIds(slice, view.state.doc, view.state.selection.from),
      },
    }),
  ],
})
