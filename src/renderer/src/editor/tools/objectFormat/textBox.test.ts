// @vitest-environment happy-dom
import { afterEach, expect, test } from 'vitest'
import { closeEditors, openEditor, paragraph } from '../../testing/editors'
import { removeBox } from './textBox'

afterEach(closeEditors)

test.each([
  ['all of its text', { from: 2, to: 9 }, 'paragraph paragraph paragraph'],
  ['its middle paragraph', { from: 5, to: 5 }, 'textBox paragraph textBox'],
  ['the box itself', null, 'paragraph paragraph paragraph'],
])('removing a box with %s selected', (_name, range, blocks) => {
  const editor = openEditor([
    { type: 'textBox', content: ['a', 'b', 'c'].map(text => paragraph(text)) },
    paragraph('d'),
  ])
  if (range) editor.commands.setTextSelection(range)
  else editor.commands.setNodeSelection(0)
  removeBox(editor)
  const { children, textContent } = editor.state.doc
  expect([children.map(({ type }) => type.name).join(' '), textContent]).toEqual([
    `${blocks} paragraph`,
    'abcd',
  ])
})
