// @vitest-environment happy-dom
import { afterEach, expect, test } from 'vitest'
import type { EditorContext } from '../../actions'
import { DEFAULT_LAYOUT } from '../../pageLayout'
import { closeEditors, openEditor, paragraph } from '../../testing/editors'
import { boxPositionMenu, removeBox } from './textBox'

afterEach(closeEditors)

// Positions count from the box at 0: paragraph "a" opens at 1 and its text runs from 2 to 3, "b"
// starts at 5, and "c" ends at 9. So 2 to 9 covers all the text, and 5 to 5 is a bare cursor in
// the middle paragraph.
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
  // Checking the text as well as the block types shows that lifting neither drops nor reorders a
  // paragraph.
  const { children, textContent } = editor.state.doc
  expect([children.map(({ type }) => type.name).join(' '), textContent]).toEqual([
    `${blocks} paragraph`,
    'abcd',
  ])
})

test('a box on its own line is as wide as that, and leaves room for the text beside it again', () => {
  const editor = openEditor([
    { type: 'textBox', attrs: { width: 300, float: 'left' }, content: [paragraph('a')] },
  ])
  const rows = boxPositionMenu({ editor, actions: { layout: DEFAULT_LAYOUT } } as unknown as EditorContext)
  // Both rows run on the same editor, so the order matters: the second starts from the full line
  // width of 602 that the first has set, and so narrows the box to 260.
  const shown = [0, 1].map(at => {
    const row = rows[at]
    if (typeof row === 'object' && 'run' in row) row.run?.()
    const { float, width } = editor.state.doc.child(0).attrs
    return [float, width]
  })
  expect(shown).toEqual([
    ['none', 602],
    ['right', 260],
  ])
})
