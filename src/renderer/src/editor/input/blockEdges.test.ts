// @vitest-environment happy-dom
import type { Node } from '@tiptap/pm/model'
import { expect, test } from 'vitest'
import type { NodeJson } from '../schema/json'
import { openEditor } from '../testing/clients'
import { BlockEdges } from './blockEdges'
import { Deletion } from './deletion'

/**
 * Opens small documents with BlockEdges, sends Backspace or Delete to the editor's DOM as key
 * events, and checks the caret or the lines that are left. Most carets are positions counted by
 * hand, so another letter or block in front shifts them; the last test finds its line by the text
 * and compares the result as a short string.
 */
const p = (text = '') => ({ type: 'paragraph', content: text ? [{ type: 'text', text }] : [] })
const cell = (text: string) => ({ type: 'tableCell', content: [p(text)] })
const table = { type: 'table', content: [{ type: 'tableRow', content: [cell('one'), cell('two')] }] }

// 'above' fills 0 to 7 and the table 7 to 25, so 6 ends the line above and 26 begins the line
// under. Backspace at 26 finds the table's end at 25 and searches back from there to the end of
// 'two'.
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
  // A table that got selected instead of entered would fail here, as its selection is not empty.
  expect(empty && editor.state.doc.eq(before)).toBe(true)
  expect(`${textContent.slice(0, $head.parentOffset)}|${textContent.slice($head.parentOffset)}`).toBe(caret)
  editor.destroy()
})

test('Delete in an empty cell stays in it', () => {
  const row = { type: 'tableRow', content: [cell(''), cell('next')] }
  const editor = openEditor({ type: 'doc', content: [{ type: 'table', content: [row] }, p('under')] }, [
    BlockEdges,
  ])
  // Table, row, cell and paragraph open at 0 to 3, so 4 is inside the empty paragraph. It is the
  // last in its cell, where withLineBelow returns an untouched transaction: the key counts as
  // handled and nothing moves.
  editor.commands.setTextSelection(4)
  const before = editor.state
  editor.view.dom.dispatchEvent(
    new KeyboardEvent('keydown', { key: 'Delete', bubbles: true, cancelable: true }),
  )
  expect(editor.state.doc.eq(before.doc)).toBe(true)
  expect(editor.state.selection.eq(before.selection)).toBe(true)
  editor.destroy()
})

test('a held key leaves the text box that it selected', () => {
  const content = [p('above'), { type: 'textBox', content: [p('in')] }, p('under')]
  const editor = openEditor({ type: 'doc', content }, [BlockEdges])
  // 14 begins 'under', and the box spans 7 to 13. The first press selects the box; the repeats
  // meet a selection that is not of text and are swallowed.
  editor.commands.setTextSelection(14)
  for (const repeat of [false, true, true])
    editor.view.dom.dispatchEvent(
      new KeyboardEvent('keydown', { key: 'Backspace', repeat, bubbles: true, cancelable: true }),
    )
  expect(editor.state.selection.toJSON()).toEqual({ type: 'node', anchor: 7 })
  editor.destroy()
})

const item = (...content: NodeJson[]): NodeJson => ({ type: 'listItem', content })
const list = (...content: NodeJson[]): NodeJson => ({ type: 'orderedList', content })
const row = (...content: NodeJson[]): NodeJson => ({
  type: 'tableRow',
  content: [{ type: 'tableCell', content }, cell('next')],
})
/** Items in brackets, and a break as a dash. */
const shape = (node: Node): string =>
  node.isLeaf
    ? '-'
    : node.isTextblock
      ? node.textContent
      : node.type.name.endsWith('Item')
        ? `[${node.children.map(shape).join(' ')}]`
        : node.children.map(shape).join('')

// In the second case the caret is at 9, behind 'b'. The climb ends at the outer item, the next one
// begins at 13 and its letters at 15, so 9 to 15 is deleted and 'c' joins 'b'.
test.each<[string, NodeJson[], string, string]>([
  ['an item above its own', [list(item(p('a'), list(item(p('b')), item(p('c')))))], 'a', '[ab [c]]'],
  ['the last item below', [list(item(p('a'), list(item(p('b')))), item(p('c')))], 'b', '[a [bc]]'],
  ['a list above text', [list(item(p('a'))), p('b')], 'a', '[ab]'],
  ['a list above a break', [list(item(p('a'))), { type: 'sectionBreak' }, p('b')], 'a', '[a]b'],
  [
    'an empty item above a break',
    [list(item(p('a')), item(p())), { type: 'sectionBreak' }, p('b')],
    '',
    '[a]-b',
  ],
  [
    'an empty line of an item above a break',
    [list(item(p('a'), p())), { type: 'sectionBreak' }, p('b')],
    '',
    '[a]-b',
  ],
  ['a line above a list', [p('a'), list(item(p('b')), item(p('c')))], 'a', 'ab[c]'],
  ['an empty item above text', [list(item(p('a')), item(p())), p('b')], '', '[a]b'],
  [
    "a cell's list",
    [{ type: 'table', content: [row(list(item(p('a')))), row(p('b'))] }],
    'a',
    '[a]nextbnext',
  ],
])(
  'Delete at the end of %s brings up the next line, and of the same cell alone',
  (_name, content, line, left) => {
    const editor = openEditor({ type: 'doc', content }, [BlockEdges, Deletion])
    let end = 0
    // The first line with this text counts; an empty string finds the first empty paragraph.
    editor.state.doc.descendants((node, pos) => {
      if (node.isTextblock && node.textContent === line && !end) end = pos + 1 + node.content.size
    })
    editor.commands.setTextSelection(end)
    editor.view.dom.dispatchEvent(
      new KeyboardEvent('keydown', { key: 'Delete', bubbles: true, cancelable: true }),
    )
    // Throws where a join left nodes that the schema does not allow, which the string need not
    // show.
    editor.state.doc.check()
    expect(shape(editor.state.doc)).toBe(left)
    editor.destroy()
  },
)
