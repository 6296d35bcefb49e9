// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { openEditor } from '../../testing/clients'
import { objectKeys } from './keys'

const src = 'data:image/gif;base64,R0lGODlhAQABAAAAACw='
const placed = { src, posX: 300, posY: 300, wrapType: 'square' }

/** The picture stands at 2, between two letters. `at` is the selection: null for the picture itself. */
test.each<[string, object, string, number | null, number]>([
  ['a placed picture is passed to the right', placed, 'ArrowRight', 2, 3],
  ['a placed picture is passed to the left', placed, 'ArrowLeft', 3, 2],
  ['Backspace deletes the letter before a placed picture', placed, 'Backspace', 3, 2],
  ['Delete deletes the letter behind a wrapped picture', { src, wrap: 'right' }, 'Delete', 2, 3],
  ['a picture in its line is deleted as a letter is', { src }, 'Backspace', 3, 3],
  ['Enter begins a line behind a selected picture', { src }, 'Enter', null, 3],
  ['Delete deletes a selected picture', placed, 'Delete', null, 2],
])('%s', (_name, attrs, key, at, expected) => {
  const letter = { type: 'text', text: 'a' }
  const content = [{ type: 'paragraph', content: [letter, { type: 'image', attrs }, letter] }]
  const editor = openEditor({ type: 'doc', content })
  if (at === null) editor.commands.setNodeSelection(2)
  else editor.commands.setTextSelection(at)
  const plugin = objectKeys()
  const isTaken = plugin.props.handleKeyDown?.call(plugin, editor.view, new KeyboardEvent('keydown', { key }))
  expect([isTaken, editor.state.selection.from]).toEqual([false, expected])
  editor.destroy()
})
