// @vitest-environment happy-dom
import { afterEach, expect, test } from 'vitest'
import { closeEditors, openEditor, paragraph } from '../testing/editors'

afterEach(closeEditors)

test('a press on a handle changes no picture, also where the page shows it smaller than it is', () => {
  const editor = openEditor([
    paragraph({ type: 'image', attrs: { src: 'a.png', width: 900, height: 300 } }),
    paragraph(),
  ])
  const { doc } = editor.state
  document.body.append(editor.view.dom)
  const handle = editor.view.dom.querySelector('[data-resize-handle="top-left"]')!
  // No mousemove comes between press and release, so the size that reaches onCommit is the one the
  // drag began with, not the stored 900 by 300.
  handle.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }))
  handle.dispatchEvent(new PointerEvent('pointerup', { bubbles: true }))
  handle.dispatchEvent(new MouseEvent('mouseup', { bubbles: true }))
  // Identity is the strict check here: documents are immutable, and writing even the same size
  // back would make a new one.
  expect(editor.state.doc).toBe(doc)
})
