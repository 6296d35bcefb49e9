// @vitest-environment happy-dom
import type { Editor } from '@tiptap/core'
import { afterEach, expect, test } from 'vitest'
import { emptyDocument } from '../schema'
import { openEditor } from '../testing/clients'
import { PlainClipboard } from './plainClipboard'

let editor: Editor
const open = () => {
  editor = openEditor(emptyDocument(), [PlainClipboard])
  return editor.view
}
afterEach(() => editor.destroy())

const lines = () => editor.state.doc.children.map(({ textContent }) => textContent)

test('pasted text keeps its signs and its empty lines', () => {
  const text = ['2 * 3 * 4', '', '__init__ *a* `b` ==c== ~~d~~', '  e\tf']
  open().pasteText(text.join('\r\n'))
  expect(lines()).toEqual(text)
})

test.each([
  ['2 * 3 * 4', '2 * 3 * 4'],
  ['a == b == c', 'a == b == c'],
  ['an *aside* here', 'an aside here'],
])('typing %s leaves %s', (typed, left) => {
  const view = open()
  for (const letter of typed) {
    const { from, to } = view.state.selection
    const insertion = () => view.state.tr.insertText(letter)
    if (!view.someProp('handleTextInput', take => take(view, from, to, letter, insertion)))
      view.dispatch(insertion())
  }
  expect(lines()).toEqual([left])
})

test('copied text has a line for each paragraph, item and row, and tabs between cells', () => {
  const view = open()
  editor.commands.setContent(
    '<p>a<br>b</p><p></p><ul><li><p>c</p></li><li><p>d</p></li></ul>' +
      '<table><tr><td><p>e</p><p>f</p></td><td><p>g</p></td></tr></table><p>h</p>',
  )
  editor.commands.selectAll()
  expect(view.serializeForClipboard(view.state.selection.content()).text).toBe('a\nb\n\nc\nd\ne f\tg\nh')
})
