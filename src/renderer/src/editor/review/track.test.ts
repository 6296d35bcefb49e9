// @vitest-environment happy-dom
import type { Editor } from '@tiptap/core'
import { expect, test } from 'vitest'
import type { NodeJson } from '../schema'
import { openEditor } from '../testing/clients'
import { collectRevisions, resolveAll } from '.'

const text = (value: string, ...marks: any[]): NodeJson => ({
  type: 'text',
  text: value,
  ...(marks.length ? { marks } : {}),
})
const p = (value: string): NodeJson => ({ type: 'paragraph', content: value ? [text(value)] : [] })
function open(...content: NodeJson[]): Editor {
  const editor = openEditor({ type: 'doc', content })
  Object.assign(editor.storage.trackChanges, { enabled: true, author: 'سلمى' })
  return editor
}

test('x', () => {
  const editor = open(p('hello world'), p('second'))
  editor.commands.setTextSelection({ from: 3, to: 6 })
  editor.commands.insertContent('XY')
  console.log(JSON.stringify(editor.getJSON().content![0].content), editor.state.selection.from)
  editor.commands.setTextSelection(17)
  editor.commands.keyboardShortcut('Backspace')
  console.log(collectRevisions(editor.state.doc))
  resolveAll(editor, true)
  console.log(editor.getText())
  expect(1).toBe(1)
})
