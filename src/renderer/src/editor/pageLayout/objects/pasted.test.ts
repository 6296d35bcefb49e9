// @vitest-environment happy-dom
import { afterEach, expect, test } from 'vitest'
import { closeEditors, openEditor, paragraph } from '../../testing/editors'
import { pastedObjects } from './pasted'

// Copies a selected picture and pastes it twice through the plugin, then collects the horizontal
// spots of all images in document order. Editors are closed after each case.
afterEach(closeEditors)

const src = 'data:image/gif;base64,R0lGODlhAQABAAAAACw='
/**
 * A null posX makes posY null as well, which leaves the picture in its line.
 */
const image = (posX: number | null) => ({ type: 'image', attrs: { src, posX, posY: posX && 90 } })

// Pasted twice: the second time, the caret stands behind the first copy.
test.each([
  ['with a spot of its own comes beside it', 300, [300, 320, 340]],
  ['in its line takes its place', null, [null, null]],
])('a selected picture that is copied and pasted %s', (_name, posX, expected) => {
  const editor = openEditor([paragraph({ type: 'text', text: 'a' }, image(posX))])
  editor.registerPlugin(pastedObjects(editor))
  // The paragraph opens at 0 and the letter takes 1, so the picture is at 2.
  editor.commands.setNodeSelection(2)
  const clipboardData = new DataTransfer()
  for (const type of ['copy', 'paste', 'paste'])
    editor.view.dom.dispatchEvent(new ClipboardEvent(type, { clipboardData, cancelable: true }))
  const found: unknown[] = []
  editor.state.doc.descendants(({ type, attrs }) => {
    if (type.name === 'image') found.push(attrs.posX)
  })
  // With 300 taken the first copy goes to 320, and the second one, finding both taken, to 340.
  expect(found).toEqual(expected)
})
