// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { openEditor } from '../testing/clients'
import { FocusAtOnce } from './focus'

test('the key after a command from a button is one of the text', async () => {
  const editor = openEditor({ type: 'doc', content: [{ type: 'paragraph' }] }, [FocusAtOnce])
  const button = document.createElement('button')
  document.body.append(editor.view.dom, button)
  button.focus()
  editor.chain().focus().toggleBold().run()
  // Lets the microtask that the focus command queued run. No frame comes in between, so the focus
  // checked below is not owed to the later animation callback.
  await Promise.resolve()
  expect(document.activeElement).toBe(editor.view.dom)
  editor.destroy()
})
