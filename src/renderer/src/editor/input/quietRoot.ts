// The interface's framework counts all letters before the caret whenever it draws anything while an editable element
// has the keyboard, to put the selection back in case it is lost. In a long document that takes longer than the drawing,
// and the editor keeps its selection itself: its element does not say that it is editable.
import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'

export const QuietRoot = Extension.create({
  name: 'quietRoot',
  addProseMirrorPlugins: () => [
    new Plugin({
      view({ dom }) {
        Object.defineProperty(dom, 'contentEditable', {
          configurable: true,
          get: () => (dom.getAttribute('contenteditable') === 'false' ? 'false' : 'inherit'),
          set: (value: string) => dom.setAttribute('contenteditable', value),
        })
        return { destroy: () => void Reflect.deleteProperty(dom, 'contentEditable') }
      },
    }),
  ],
})
