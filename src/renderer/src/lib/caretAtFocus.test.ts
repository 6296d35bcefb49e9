// @vitest-environment happy-dom
import { Editor } from '@tiptap/core'
import StarterKit from '@tiptap/starter-kit'
import { expect, test } from 'vitest'
import { keepCaretsAtFocus } from './caretAtFocus'

test('a text that gets the focus back shows its own caret before the next key, not the one of the browser', () => {
  keepCaretsAtFocus()
  const shown = getSelection()!
  const element = document.body.appendChild(document.createElement('div'))
  const editor = new Editor({ element, extensions: [StarterKit], content: '<p>word</p>' })
  // Position 1 is before the "w", so 5 is behind the "d": offset 4 in the text node.
  editor.commands.setTextSelection(5)
  // Stands in for the browser's own caret at the start; the focus has to replace it at once.
  shown.collapse(editor.view.dom.querySelector('p')!.firstChild, 0)
  editor.view.dom.focus()
  expect(shown.anchorOffset).toBe(4)
  editor.destroy()

  const cell = document.body.appendChild(document.createElement('div'))
  cell.contentEditable = 'plaintext-only'
  cell.tabIndex = 0
  cell.textContent = 'word'
  cell.focus()
  shown.collapse(cell.firstChild, 3)
  // Leaving stores a copy of the range at 3, so the collapse to 0 that follows cannot change what
  // is restored.
  cell.blur()
  shown.collapse(cell.firstChild, 0)
  cell.focus()
  expect(shown.anchorOffset).toBe(3)
})
