// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { paragraphExtensions } from '../paragraph'
import { openEditor, openSharedEditor, placeOf } from '../testing/plainEditor'
import { splitHistory } from '../undo/steps'
import { ListNumbers } from './listNumbers'

const LIST = '<ol><li><p>a</p></li><li><p>b</p></li><li><p>c</p></li><li><p>d</p></li></ol>'

type Editor = ReturnType<typeof openEditor>

/** The text as it is read, without what has no number. */
const numbersOf = ({ state }: Editor) =>
  state.doc.children
    .flatMap(({ type, attrs, children }) =>
      type.name === 'orderedList' ? children.map((item, i) => `${attrs.start + i}${item.textContent}`) : [],
    )
    .join(' ')

const at = (editor: Editor, text: string) => editor.chain().setTextSelection(placeOf(editor, text))
/**
 * The caret is in a numbered item, so the toggle takes that item out and parts the list around it.
 */
const off = (editor: Editor, text: string) => at(editor, text).toggleOrderedList().run()

// Each list at the top is read with its own start, so "1a 2c 3d" is two lists with the unnumbered
// "b" between them, the second beginning at 2.
test.each<[string, (editor: Editor) => unknown, string]>([
  ['a middle item without a number', editor => off(editor, 'b'), '1a 2c 3d'],
  ['the first one', editor => off(editor, 'a'), '1b 2c 3d'],
  [
    'two of them, then a new item in the first part',
    editor => {
      off(editor, 'b')
      off(editor, 'd')
      // The caret is in front of "a", so the split leaves an empty item 1 above it; "a" becomes 2
      // and "c", beyond the gap, 3.
      at(editor, 'a').splitListItem('listItem').run()
    },
    '1 2a 3c',
  ],
  [
    'an item deleted before the gap',
    editor => {
      off(editor, 'c')
      const from = placeOf(editor, 'b')
      // The item opens two places before its letter and closes three after it, so the range is the
      // whole item and no empty one is left.
      editor.commands.deleteRange({ from: from - 2, to: from + 3 })
    },
    '1a 2d',
  ],
  [
    'an item under the one above it',
    editor => {
      off(editor, 'c')
      // "b" now counts inside the item of "a", which reads as "1ab", so "d" moves up to 2.
      at(editor, 'b').sinkListItem('listItem').run()
    },
    '1ab 2d',
  ],
  [
    'a list of its own after it',
    editor => {
      // The paragraph "x" keeps the lists apart. The second must still begin at 1 when the first
      // is broken up.
      editor.commands.insertContentAt(editor.state.doc.content.size, `<p>x</p>${LIST}`)
      off(editor, 'b')
    },
    '1a 2c 3d 1a 2b 3c 4d',
  ],
])('%s: the items below go on counting', (_name, change, wanted) => {
  const editor = openEditor(LIST, [ListNumbers])
  change(editor)
  // Throws if the change has left a document that the schema does not allow.
  editor.state.doc.check()
  expect(numbersOf(editor)).toBe(wanted)
})

test.each(['ol', 'ul'])('an item taken out of a list, then deleted, leaves one list: %s', tag => {
  const editor = openEditor(LIST.replaceAll('ol>', `${tag}>`), [ListNumbers])
  at(editor, 'b').liftListItem('listItem').run()
  // Makes sure that the list really was parted; otherwise the single list below would prove
  // nothing.
  expect(editor.state.doc.childCount).toBeGreaterThan(2)
  const $line = editor.state.selection.$from
  editor.commands.deleteRange({ from: $line.before(), to: $line.after() })
  editor.state.doc.check()
  expect(editor.state.doc.child(0).children.map(item => item.textContent)).toEqual(['a', 'c', 'd'])
})

test('undo brings the item back with the numbers', () => {
  const editor = openSharedEditor(new Y.Doc(), [ListNumbers])
  editor.commands.setContent(LIST)
  // Begins a new undo step, so that the undo below takes back the toggle and not the list itself.
  splitHistory(editor)
  off(editor, 'b')
  expect(numbersOf(editor)).toBe('1a 2c 3d')
  editor.commands.undo()
  expect(numbersOf(editor)).toBe('1a 2b 3c 4d')
})

test('what is left of a list whose levels are numbered together still is numbered so', () => {
  const inner = '<ol><li><p>b</p><ol><li><p>c</p></li></ol></li></ol>'
  const editor = openEditor(`<ol data-list-style="multilevel"><li><p>a</p>${inner}</li></ol>`, [ListNumbers])
  // The style stands on the outer list alone, which goes when its one item is lifted. The inner
  // list has to take it over.
  at(editor, 'a').liftListItem('listItem').run()
  const [, left] = editor.state.doc.children
  expect([left.textContent, left.attrs.listStyle]).toEqual(['bc', 'multilevel'])
})

test('cells that are numbered together count on, also those that had begun anew each', () => {
  const rows = ['a', 'b', 'c', 'd'].map(text => `<tr><td><p>${text}</p></td></tr>`).join('')
  const editor = openEditor(`<table>${rows}</table>`, [...paragraphExtensions, ListNumbers])
  for (const text of ['a', 'b', 'c']) off(editor, text)
  const starts = () =>
    editor.state.doc.child(0).children.map(({ firstChild }) => firstChild!.firstChild!.attrs.start)
  // "d" is still a plain paragraph, which has no start.
  expect(starts()).toEqual([1, 1, 1, undefined])
  const [anchorCell, headCell] = ['a', 'd'].map(text => {
    const $place = editor.state.doc.resolve(placeOf(editor, text))
    // Table, row and cell are the depths 1 to 3, so this is the place before the cell, whether the
    // text is in a list or not.
    return $place.before(3)
  })
  editor.chain().setCellSelection({ anchorCell, headCell }).toggleOrderedList().run()
  expect(starts()).toEqual([1, 2, 3, 4])
})
