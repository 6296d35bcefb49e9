// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import type { NodeJson } from '../schema'
import { openEditor } from '../testing/clients'
import { press } from '../testing/edits'
import { placeOf } from '../testing/plainEditor'
import { BoxKeys } from './boxKeys'

// Presses Ctrl+A twice in a filled text box and twice in an empty one, and compares the selected
// words after each press.
test('Ctrl+A takes the words of a text box, and the whole text when it is pressed again', () => {
  const p = (text: string) => ({ type: 'paragraph', content: text ? [{ type: 'text', text }] : [] })
  const box = (...content: NodeJson[]) => ({ type: 'textBox', content })
  const content = [p('above'), box(p('one'), p('two')), box(p('')), p('below')]
  const editor = openEditor({ type: 'doc', content }, [BoxKeys])
  const selected = () => {
    press(editor, 'a', { ctrlKey: true })
    const { from, to } = editor.state.selection
    return editor.state.doc.textBetween(from, to, ' ').trim()
  }
  editor.commands.setTextSelection(placeOf(editor, 'two'))
  // The second press is left to the editor, which selects everything. The two spaces before
  // 'below' come from the empty box: its paragraph adds a separator but no words.
  expect([selected(), selected()]).toEqual(['one two', 'above one two  below'])
  // 'below' begins at 24, so this is 21, inside the empty box. There the second press must not
  // reach the whole text either.
  editor.commands.setTextSelection(placeOf(editor, 'below') - 3)
  expect([selected(), selected()]).toEqual(['', ''])
})
