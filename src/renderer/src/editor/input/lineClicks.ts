// Three clicks take a line, also at its number or beside it, where the browser would take the lines around it as well.
import { Extension } from '@tiptap/core'
import { Plugin, Selection, TextSelection } from '@tiptap/pm/state'

export const LineClicks = Extension.create({
  name: 'lineClicks',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleTripleClick(view, pos) {
          const { doc, tr } = view.state
          const $pos = doc.resolve(pos)
          const isAtNumber = /(Item|List)$/.test($pos.parent.type.name)
          const $line = isAtNumber ? Selection.near($pos).$from : $pos
          if (!$line.parent.isTextblock) return false
          view.dispatch(tr.setSelection(TextSelection.create(doc, $line.start(), $line.end())))
          return true
        },
      },
    }),
  ],
})
