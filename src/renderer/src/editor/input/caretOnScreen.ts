// The caret is on screen only. Browsers print it, and between two blinks it still parts the text around it in a PDF.
import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'

export const CaretOnScreen = Extension.create({
  name: 'caretOnScreen',

  addProseMirrorPlugins: () => [
    new Plugin({
      view(view) {
        const ending = new AbortController()
        const { signal } = ending
        let hadFocus = false
        const hide = () => {
          hadFocus = view.hasFocus()
          if (hadFocus) view.dom.blur()
        }
        // At once: keys that were pressed meanwhile arrive next.
        const show = () => {
          if (hadFocus) view.focus()
        }
        window.addEventListener('beforeprint', hide, { signal })
        window.addEventListener('afterprint', show, { signal })
        return { destroy: () => ending.abort() }
      },
    }),
  ],
})
