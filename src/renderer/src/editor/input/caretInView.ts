// The keys of the caret show it, also where it cannot go on: the browser scrolls only when it moves.
import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'

export const CaretInView = Extension.create({
  name: 'caretInView',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleKeyDown(view, { key }) {
          if (!/^(Arrow|Home$|End$)/.test(key)) return false
          const { selection } = view.state
          requestAnimationFrame(() => {
            if (view.isDestroyed || !view.state.selection.eq(selection)) return
            view.dispatch(view.state.tr.scrollIntoView())
          })
          return false
        },
      },
    }),
  ],
})
