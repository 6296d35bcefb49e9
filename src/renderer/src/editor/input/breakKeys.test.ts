// @vitest-environment happy-dom
import { GapCursor } from '@tiptap/pm/gapcursor'
import { expect, test } from 'vitest'
import type { NodeJson } from '../schema/json'
import { openEditor } from '../testing/clients'
import { BreakKeys } from './breakKeys'

/**
 * Checks where the caret lands when arrows or letters meet breaks, tables, contents and placed
 * pictures. The first test only sends the key and looks at the selection, since a keydown event
 * made by a script writes no letter; the second hands text to the input handlers without a key.
 * Expected places are counted from the sizes of the blocks.
 */
const p = (text: string) => ({ type: 'paragraph', content: [{ type: 'text', text }] })
const section = { type: 'sectionBreak', attrs: { kind: 'continuous' } }
const table = {
  type: 'table',
  content: [{ type: 'tableRow', content: [{ type: 'tableCell', content: [p('x')] }] }],
}
const cell = { type: 'tableCell', content: [p('x')] }
/**
 * Two cells make this table 14 long, so the gap under it is at 14, while the caret at 5 is in its
 * first cell.
 */
const wide = { type: 'table', content: [{ type: 'tableRow', content: [cell, cell] }] }
const page = { type: 'pageBreak' }
const placed = { type: 'image', attrs: { src: 'a.png', posX: 300, posY: 300 } }
/**
 * 'ab' ends at 3, the breaks fill 4 to 6, and 'cd' begins at 7: an arrow leads from 3 to 7 and
 * back.
 */
const two = [p('ab'), section, page, p('cd')]

/** `at` is the caret; null for the first block without letters, selected. A press is what the editor hears before it writes the letter. */
test.each<[string, NodeJson[], string, number | null, number]>([
  ['an arrow passes breaks back', two, 'ArrowLeft', 7, 3],
  ['an arrow passes breaks onward', two, 'ArrowRight', 3, 7],
  ['an arrow inside a line is left to the browser', two, 'ArrowRight', 2, 2],
  ['an arrow stops between a table and a break', [table, section, p('cd')], 'ArrowRight', 5, 9],
  ['an arrow stops there on its way back too', [table, section, p('cd')], 'ArrowLeft', 11, 9],
  ['an arrow down stops there from any cell of the last row', [wide, section, p('cd')], 'ArrowDown', 5, 14],
  ['an arrow up stops there from any cell of the first row', [p('ab'), section, wide], 'ArrowUp', 15, 5],
  ['an arrow stops above a table behind breaks', [...two.slice(0, 3), table], 'ArrowRight', 3, 6],
  ['an arrow stops on an empty page', [p('ab'), page, page, p('cd')], 'ArrowRight', 3, 5],
  ['an arrow stops there on its way back too', [p('ab'), page, page, p('cd')], 'ArrowLeft', 7, 5],
  ['a letter goes behind a selected break', two.toSpliced(2, 1), 'x', null, 6],
  ['a letter goes before a break above a table', [p('ab'), section, table], 'x', null, 3],
  ['a letter between a break and a table has a line of its own', [section, table], 'x', null, 2],
  [
    'a letter goes behind a selected picture',
    [{ ...p('abc'), content: [...p('abc').content, placed] }],
    'x',
    null,
    5,
  ],
  ['a letter at contents has a line above them', [{ type: 'tableOfContents' }, p('ab')], 'x', null, 1],
])('%s', (_name, content, key, at, caret) => {
  const editor = openEditor({ type: 'doc', content }, [BreakKeys])
  // Counts the top-level blocks without content, so that a break lost to the key shows up.
  const kept = () => editor.state.doc.children.filter(({ isLeaf }) => isLeaf).length
  const before = kept()
  // 4 fits both kinds of case: the break behind 'ab' starts there, and so does the picture behind
  // 'abc'.
  if (at === null) editor.commands.setNodeSelection(content[0].type === 'paragraph' ? 4 : 0)
  else editor.commands.setTextSelection(at)
  editor.view.dom.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
  const { selection } = editor.state
  expect([selection.empty, selection.head, kept()]).toEqual([true, caret, before])
  editor.destroy()
})

test('what is put in below a table without a key has a line of its own, with the caret behind it', () => {
  const editor = openEditor({ type: 'doc', content: [table, section, p('cd')] }, [BreakKeys])
  const { view } = editor
  // The table fills 0 to 9 and the break follows, so 9 is a gap without a line.
  view.dispatch(view.state.tr.setSelection(new GapCursor(view.state.doc.resolve(9))))
  // Only 'n' meets the gap and gets a new paragraph. The caret then stands in text, so the handler
  // declines 'e' and 'w', and the plain insertion puts them into the same line.
  for (const letter of 'new') {
    const insertion = () => view.state.tr.insertText(letter)
    if (!view.someProp('handleTextInput', take => take(view, 0, 0, letter, insertion)))
      view.dispatch(insertion())
  }
  expect(editor.state.doc.child(1).textContent).toBe('new')
  editor.destroy()
})
