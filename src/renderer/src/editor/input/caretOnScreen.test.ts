// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { openEditor } from '../testing/clients'
import { CaretOnScreen } from './caretOnScreen'

test('a text has no caret on paper, and the keyboard again right behind it', () => {
  const editor = openEditor({ type: 'doc', content: [{ type: 'paragraph' }] }, [CaretOnScreen])
  const button = document.createElement('button')
  // Only elements attached to the document can become its activeElement.
  document.body.append(editor.view.dom, button)
  const focusWhilePrinting = () => {
    window.dispatchEvent(new Event('beforeprint'))
    const during = document.activeElement
    window.dispatchEvent(new Event('afterprint'))
    return [during, document.activeElement]
  }
  editor.view.focus()
  expect(focusWhilePrinting()).toEqual([document.body, editor.view.dom])
  // With the focus on the button, hide overwrites the true that the first round left in hadFocus,
  // so afterprint leaves the focus where it is and does not pull it into the editor.
  button.focus()
  expect(focusWhilePrinting()).toEqual([button, button])
  editor.destroy()
})
