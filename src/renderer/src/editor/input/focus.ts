// Commands give the text the focus at once. The framework would wait for the next frame: until then, keys would still go
// to the button that was pressed.
import { Extension, type FocusPosition, resolveFocusPosition } from '@tiptap/core'

export const FocusAtOnce = Extension.create({
  name: 'focusAtOnce',
  addCommands: () => ({
    focus:
      (position: FocusPosition = null, { scrollIntoView = true } = {}) =>
      ({ editor, view, tr, dispatch }) => {
        if (position === false || (position === null && view.hasFocus())) return true
        const selection = position === null ? null : resolveFocusPosition(tr.doc, position)
        if (!dispatch) return true
        if (selection && !selection.eq(tr.selection)) tr.setSelection(selection)
        const takeFocus = () => {
          if (!editor.isDestroyed && !view.hasFocus()) view.focus()
        }
        queueMicrotask(takeFocus) // the command is done then
        requestAnimationFrame(() => {
          takeFocus() // a dialog that closed may have given it back to its button
          if (scrollIntoView && !editor.isDestroyed) editor.commands.scrollIntoView()
        })
        return true
      },
  }),
})
