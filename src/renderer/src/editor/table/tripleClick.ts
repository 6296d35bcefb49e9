// Three clicks select a paragraph in a cell as they do elsewhere; the framework would select the whole cell.
import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import { lineWithEnd } from '../../lib/selectedParagraphs'

export const TripleClick = Extension.create({
  name: 'tripleClick',
  priority: 200, // before the framework's tables
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleTripleClick(view, pos) {
          const { doc, tr } = view.state
          const $pos = doc.resolve(pos)
          if (!$pos.parent.isTextblock || !$pos.parent.childCount) return false
          view.dispatch(tr.setSelection(lineWithEnd($pos)))
          return true
        },
      },
    }),
  ],
})
