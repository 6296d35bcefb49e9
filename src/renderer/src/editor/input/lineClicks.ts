// Three clicks take a line, also at its number, beside it or in the space above it, where the browser would take the lines
// around it as well, or none.
import { Extension } from '@tiptap/core'
import { Plugin, Selection } from '@tiptap/pm/state'
import { lineWithEnd } from '../../lib/selectedParagraphs'

export const LineClicks = Extension.create({
  name: 'lineClicks',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleTripleClick(view, pos) {
          const { doc, tr } = view.state
          const $pos = doc.resolve(pos)
          const isBeside = /(Item|List|doc)$/.test($pos.parent.type.name)
          const $line = isBeside ? Selection.near($pos).$from : $pos
          if (!$line.parent.isTextblock) return false
          view.dispatch(tr.setSelection(lineWithEnd($line)))
          return true
        },
      },
    }),
  ],
})
