// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { openEditor } from '../testing/clients'
import { BlockEdges } from './blockEdges'

const p = (text = '') => ({ type: 'paragraph', content: text ? [{ type: 'text', text }] : [] })
const cell = (text: string) => ({ type: 'tableCell', content: [p(text)] })
const table = { type: 'table', content: [{ type: 'tableRow', content: [cell('one'), cell('two')] }] }

test.each<[string, string, boolean, number, string]>([
  ['leads into the last cell', 'Backspace', false, 26, 'two|'],
  ['stops under the table when it is held down', 'Backspace', true, 26, '|under'],
  ['leads into the first cell', 'Delete', false, 6, '|one'],
  ['stops above the table when it is held down', 'Delete', true, 6, 'above|'],
])('the key beside a table %s', (_name, key, repeat, at, caret) => {
  const editor = openEditor({ type: 'doc', content: [p('above'), table, p('under')] }, [BlockEdges])
  const before = editor.state.doc
  editor.commands.setTextSelection(at)
  editor.view.dom.dispatchEvent(
    new KeyboardEvent('keydown', { key, repeat, bubbles: true, cancelable: true }),
  )
  const { $head, empty } = editor.state.selection
  const { textContent } = $head.parent
  expect(empty && editor.state.doc.eq(before)).toBe(true)
  expect(`${textContent.slice(0, $head.parentOffset)}|${textContent.slice($head.parentOffset)}`).toBe(caret)
  editor.destroy()
})

test('a held key leaves the text box that it selected', () => {
  const content = [p('above'), { type: 'textBox', content: [p('in')] }, p('under')]
  const editor = openEditor({ type: 'doc', content }, [BlockEdges])
  editor.commands.setTextSelection(14)
  for (const repeat of [false, true, true])
    editor.view.dom.dispatchEvent(
      new KeyboardEvent('keydown', { key: 'Backspace', repeat, bubbles: true, cancelable: true }),
    )
  expect(editor.state.selection.toJSON()).toEqual({ type: 'node', anchor: 7 })
  editor.destroy()
})
