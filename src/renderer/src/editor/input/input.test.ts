// @vitest-environment happy-dom
import type { Editor } from '@tiptap/core'
import type { EditorView } from '@tiptap/pm/view'
import { afterEach, expect, test, vi } from 'vitest'
import { type DocumentJson, emptyDocument, type NodeJson } from '../schema'
import { openClient, openEditor } from '../testing/clients'
import { placeOf } from '../testing/plainEditor'
import { BesideSelected } from './besideSelected'
import { Deletion } from './deletion'
import { EmptiedCells } from './emptiedCells'
import { LeaderKeys } from './leaderKeys'
import { ParagraphKeys } from './paragraphKeys'
import { PlainClipboard } from './plainClipboard'

/**
 * Shared by all tests and by lines(): open() sets it, or the test itself does, and afterEach
 * destroys it. Some tests end their editor themselves, so it may be destroyed twice.
 */
let editor: Editor
const open = () => {
  editor = openEditor(emptyDocument(), [
    PlainClipboard,
    LeaderKeys,
    ParagraphKeys,
    Deletion,
    EmptiedCells,
    BesideSelected,
  ])
  return editor.view
}
afterEach(() => editor.destroy())

/**
 * Goes the way of real typing: each letter is first offered to the plugins, and is inserted
 * plainly if none takes it. The selection is read anew for each letter, since a rule that fires on
 * one may move the caret or change the block.
 */
function type(view: EditorView, text: string): void {
  for (const letter of text) {
    const { from, to } = view.state.selection
    const insertion = () => view.state.tr.insertText(letter)
    if (!view.someProp('handleTextInput', take => take(view, from, to, letter, insertion)))
      view.dispatch(insertion())
  }
}

/**
 * One entry for each block at the top of the document: a whole list or table gives a single
 * string, with the words of its items or cells run together.
 */
const lines = () => editor.state.doc.children.map(({ textContent }) => textContent)

test('pasted text keeps its signs and its empty lines', () => {
  const text = ['2 * 3 * 4', '', '__init__ *a* `b` ==c== ~~d~~', '  e\tf']
  open().pasteText(text.join('\r\n'))
  expect(lines()).toEqual(text)
})

// A return followed by U+2029 is two line ends, unlike a return with a line feed, so an empty line
// stands between "1 cup" and "oil".
test('pasted text keeps its lines, whichever sign ends them', () => {
  open().pasteText('3 eggs\u20282 cups\v1 cup\r\u2029oil')
  expect(lines()).toEqual(['3 eggs', '2 cups', '1 cup', '', 'oil'])
})

test('lines pasted over items of a list are items with such numbers', () => {
  const view = open()
  const first = '<li data-number-look="9pt"><p>a</p></li>'
  editor.commands.setContent(`<ol>${first}<li><p>b</p></li><li><p>c</p></li></ol>`)
  // From before "a" to behind "b": two items are selected and three lines replace them, so the
  // list grows from three items to four.
  editor.commands.setTextSelection({ from: placeOf(editor, 'a'), to: placeOf(editor, 'b') + 1 })
  view.pasteText('one\ntwo\nthree')
  const [list, ...rest] = editor.state.doc.children
  expect([list.children.map(item => item.textContent), rest.length]).toEqual([
    ['one', 'two', 'three', 'c'],
    1,
  ])
  // "b" had no look of its own, yet all three new items have that of the first one replaced. "c"
  // lay outside the selection and keeps null.
  expect(list.children.map(item => item.attrs.numberLook)).toEqual(['9pt', '9pt', '9pt', null])
})

test('Home and End go over the dots before a page number, but not to another line of a long name', () => {
  const view = open()
  editor.commands.setContent('<p>one two<span data-leader="dot"></span>12</p>')
  // Null means that no handler took the key and the browser is left to move the caret.
  const caretAfter = (key: string, at: number) => {
    editor.commands.setTextSelection(at)
    const event = new KeyboardEvent('keydown', { key })
    const isTaken = view.someProp('handleKeyDown', take => take(view, event))
    return isTaken ? editor.state.selection.head : null
  }
  // The text begins at 1, the dots stand at 8, "12" follows at 9 and the line ends at 11. Two
  // carets are before the dots, for End, and one is behind them, for Home.
  const carets = () => [caretAfter('End', 2), caretAfter('End', 6), caretAfter('Home', 10)]
  const line = (top: number) => ({ top, bottom: top + 10, left: 0, right: 0 })
  // There is no layout in happy-dom, so the places on screen are made up. Here everything is on
  // one line, and each key crosses the dots.
  vi.spyOn(view, 'coordsAtPos').mockReturnValue(line(0))
  expect(carets()).toEqual([11, 11, 1])
  // Now the name wraps: places below 5 are on the upper line, the dots at 8 on the lower. End from
  // 2 is left to the browser, as its bottom is 10 away from that of the dots and less than 5 is
  // asked for; End from 6 still goes to 11. Home would go to 1, on the upper line, so it is left
  // too.
  vi.spyOn(view, 'coordsAtPos').mockImplementation(pos => line(pos < 5 ? 0 : 10))
  expect(carets()).toEqual([null, 11, null])
  vi.restoreAllMocks()
})

test('a paste as text finds the words of what was copied as HTML alone', async () => {
  const html = new Blob(['<p>a <b>b</b></p><ul><li>c</li></ul>'], { type: 'text/html' })
  vi.spyOn(navigator.clipboard, 'read').mockResolvedValue([new ClipboardItem({ 'text/html': html })])
  const view = open()
  // The event carries no data of its own, so the words can come from the mocked clipboard alone,
  // which has HTML and no plain text.
  const event = new ClipboardEvent('paste', { clipboardData: new DataTransfer(), cancelable: true })
  view.dom.dispatchEvent(event)
  // Reading the clipboard takes a promise, so the text is not there yet when dispatchEvent
  // returns.
  await vi.waitFor(() => expect(lines()).toEqual(['a b', 'c']))
  vi.restoreAllMocks()
})

// Signs with a space on their inner side are kept as typed; a pair that encloses a word closely is
// taken away and becomes its look.
test.each([
  ['2 * 3 * 4', '2 * 3 * 4'],
  ['a == b == c', 'a == b == c'],
  ['an *aside* here', 'an aside here'],
])('typing %s leaves %s', (typed, left) => {
  type(open(), typed)
  expect(lines()).toEqual([left])
})

// A line above that shows its number or dash as plain text is gone on with as plain text. If there
// is none, or it is of the other kind, the sign begins a list.
test.each([
  ['2. ', '1. One', 'paragraph'],
  ['- ', '- one', 'paragraph'],
  ['1. ', 'Terms', 'orderedList'],
  ['- ', '1. One', 'bulletList'],
])('"%s" typed below "%s" begins a %s', (typed, above, kind) => {
  const view = open()
  editor.commands.setContent(`<p>${above}</p><p></p>`)
  // One before the end of the content is inside the last paragraph, the empty one.
  editor.commands.setTextSelection(view.state.doc.content.size - 1)
  type(view, `${typed}Two`)
  expect(view.state.doc.child(1).type.name).toBe(kind)
})

test('undo gives back the sign that began a list as it was typed, and the words before it stay', () => {
  const client = openClient('A')
  editor = client.editor
  type(editor.view, 'He left.')
  editor.commands.splitBlock()
  type(editor.view, '- Why')
  // The state is read before each undo, so the three entries show the start and what the first two
  // undos left: first the word goes, then the list turns back into the typed "- ".
  const undone = Array.from({ length: 3 }, () => {
    const { doc } = editor.state
    editor.commands.undo()
    return `${doc.child(1).type.name} ${doc.child(1).textContent}`
  })
  expect(undone).toEqual(['bulletList Why', 'bulletList ', 'paragraph - '])
  client.close()
})

// In the typed case the fallback gives an empty transaction, so "new" gets into the text only if a
// handler writes it.
test.each<[string, (view: EditorView) => unknown]>([
  ['pasted', view => view.pasteText('new')],
  ['inserted', () => editor.commands.insertContent({ type: 'text', text: 'new' })],
  ['typed', view => view.someProp('handleTextInput', take => take(view, 1, 6, 'new', () => view.state.tr))],
])('words that are %s take the place of a line, and the next one stays', (_how, write) => {
  const view = open()
  editor.commands.setContent('<p>one</p><h1>two</h1>')
  // From 1 to 6: the word, the end of its line and the start of the heading, but no letter of
  // "two". Replacing just that range would join both lines; the test wants the heading left as a
  // block of its own.
  editor.commands.setTextSelection({ from: 1, to: placeOf(editor, 'two') })
  write(view)
  const [line, next] = editor.state.doc.children
  expect([line.textContent, next.textContent, next.type.name]).toEqual(['new', 'two', 'heading'])
})

test('copied text has a line for each paragraph, item and row, and tabs between cells', () => {
  const view = open()
  editor.commands.setContent(
    '<p>a<br>b</p><p></p><ul><li><p>c</p></li><li><p>d</p></li></ul>' +
      '<table><tr><td><p>e</p><p>f</p></td><td><p>g</p></td></tr></table><p>h</p>',
  )
  editor.commands.selectAll()
  // The empty paragraph gives the empty line between "b" and "c". The two paragraphs of the first
  // cell are joined by a space, as a line break there would end the row.
  expect(view.serializeForClipboard(view.state.selection.content()).text).toBe('a\nb\n\nc\nd\ne f\tg\nh')
})

test('Ctrl with the arrows goes from the start of one paragraph to that of the next', () => {
  const view = open()
  editor.commands.setContent('<p>one</p><p>two</p><p>three</p>')
  editor.commands.setTextSelection(8)
  const at = (key: string, shiftKey = false) => {
    const event = new KeyboardEvent('keydown', { key, ctrlKey: true, shiftKey })
    view.someProp('handleKeyDown', handle => handle(view, event))
    return [view.state.selection.anchor, view.state.selection.head]
  }
  // The paragraphs begin at 1, 6 and 11. From 8, the first press goes to the start of the same
  // paragraph, 6. At the top the caret stays at 1, and in the last paragraph Down goes to its end,
  // 16.
  expect(
    ['ArrowUp', 'ArrowUp', 'ArrowUp', 'ArrowDown', 'ArrowDown', 'ArrowDown'].map(key => at(key)[1]),
  ).toEqual([6, 1, 1, 6, 11, 16])
  // With Shift the anchor stays at 16 and the head alone moves.
  expect(at('ArrowUp', true)).toEqual([16, 11])
})

// Tiptap's own extensions give such chords to alignment, lists and the like. All of the text is
// selected, so a mark or a new kind of block would show in the HTML.
test('chords that no button names leave the text as it is', () => {
  const view = open()
  editor.commands.setContent('<p>one</p>')
  editor.commands.selectAll()
  const before = editor.getHTML()
  for (const key of [...'EHJLRS79']) {
    const event = new KeyboardEvent('keydown', {
      key,
      keyCode: key.charCodeAt(0),
      ctrlKey: true,
      shiftKey: true,
    })
    view.someProp('handleKeyDown', handle => handle(view, event))
    // The key is compared along with the text so that a failure names it.
    expect([key, editor.getHTML()]).toEqual([key, before])
  }
})

test('Ctrl and Shift with the arrows stop at a table, then take it whole, and stay in a cell', () => {
  const view = open()
  const table = '<table><tr><td><p>a</p><p>b</p></td><td>c</td></tr></table>'
  editor.commands.setContent(
    `<p>one</p>${table}<p>two</p><p>three</p><div data-page-break="true"></div><p>four</p>`,
  )
  // Puts the caret before a word, presses the keys one after another and gives the selected text
  // after each. A bar at either end means that the selection reaches into the neighbouring block
  // without any of its letters.
  const selected = (from: string, ...keys: ('Down' | 'Up')[]) => {
    editor.commands.setTextSelection(placeOf(editor, from))
    return keys.map(key => {
      const event = new KeyboardEvent('keydown', { key: `Arrow${key}`, ctrlKey: true, shiftKey: true })
      view.someProp('handleKeyDown', handle => handle(view, event))
      const { from: start, to } = view.state.selection
      return view.state.doc.textBetween(start, to, '|')
    })
  }
  // Down stops at the end of "one" before it takes the table; Up gives the same steps back in
  // reverse.
  expect(selected('one', 'Down', 'Down', 'Down', 'Up', 'Up')).toEqual([
    'one',
    'one|a|b|c|',
    'one|a|b|c|two|',
    'one|a|b|c|',
    'one',
  ])
  // The bar in front of "a" shows that the head is at the end of "one", above the table.
  expect(selected('three', 'Up', 'Up', 'Up', 'Down')).toEqual([
    'two|',
    '|a|b|c|two|',
    'one|a|b|c|two|',
    '|a|b|c|two|',
  ])
  expect(selected('three', 'Down', 'Down')).toEqual(['three', 'three|'])
  // The third press changes nothing: "b" is the last line of the cell, and the selection does not
  // leave it.
  expect(selected('a', 'Down', 'Down', 'Down')).toEqual(['a|', 'a|b', 'a|b'])
  expect(selected('c', 'Up')).toEqual([''])
  expect(selected('two', 'Up')).toEqual(['|a|b|c|'])
  // The selection runs from the end of "one" to the start of "two". The table goes, but the two
  // lines are not joined.
  editor.commands.deleteSelection()
  expect(lines()).toEqual(['one', 'two', 'three', '', 'four'])
})

test('words typed over selected cells look like those that stood there', () => {
  const view = open()
  const cell = (text: string) =>
    `<td><p style="text-align: center"><strong>${text}</strong></p><p>more</p></td>`
  editor.commands.setContent(`<table><tr>${cell('a')}${cell('b')}<td><p>c</p></td></tr></table>`)
  const places: number[] = []
  // Void hides the false that && gives for other nodes: descendants would take it as a reason not
  // to look inside the table and its rows.
  editor.state.doc.descendants((node, pos) => void (node.type.name === 'tableCell' && places.push(pos)))
  // Selected backwards, from the second cell to the first; the words are still expected in the
  // first.
  editor.commands.setCellSelection({ anchorCell: places[1], headCell: places[0] })
  for (const letter of 'new') {
    // The range offered is 0 to 0, so a handler has to go by the selection to find the place.
    const insertion = () => view.state.tr.insertText(letter)
    if (!view.someProp('handleTextInput', take => take(view, 0, 0, letter, insertion)))
      view.dispatch(insertion())
  }
  const [row] = (editor.getJSON() as DocumentJson).content[0].content!
  const shown = row.content!.map(({ content: [line, ...rest] = [] }) => [
    line.attrs!.textAlign,
    line.content?.map(({ text, marks }) => [text, marks?.[0].type]),
    rest.length,
  ])
  // The first cell has the word, bold and centred, and has lost its second line. The second cell
  // is emptied but stays centred, and the third is untouched.
  expect(shown).toEqual([
    ['center', [['new', 'bold']], 0],
    ['center', undefined, 0],
    [null, [['c', undefined]], 0],
  ])
})

test.each(['Backspace', 'Delete'])('%s on a whole list leaves its first line and the caret in it', key => {
  const view = open()
  const list = '<ol><li><p>a</p><ol><li><p>b</p></li></ol></li><li><p>c</p></li></ol>'
  editor.commands.setContent(`<table><tr><td>${list}</td><td><p>next</p></td></tr></table><p>end</p>`)
  const [from, to] = ['a', 'c'].map(text => placeOf(editor, text))
  editor.commands.setTextSelection({ from, to: to + 1 })
  const event = new KeyboardEvent('keydown', { key })
  view.someProp('handleKeyDown', handle => handle(view, event))
  // Written at the caret, so the word shows where the key has left it: still in the first cell.
  editor.commands.insertContent('new')
  // Nested blocks may put several bars in a row; splitting at runs of them keeps their number out
  // of the comparison.
  expect(editor.getText({ blockSeparator: '|' }).split(/\|+/)).toEqual(['', 'new', 'next', 'end'])
})

test.each([
  [
    'that has left its line stays, and no block parts its paragraph',
    { posX: 9, posY: 9 },
    ['one*=two', 'one*two='],
  ],
  ['in its line gives way', {}, ['one=two', 'one=two']],
])('a selected picture %s', (_case, spot, expected) => {
  const picture = { type: 'image', attrs: { src: 'a.png', ...spot } }
  const text = (text: string) => ({ type: 'text', text })
  const line = (...content: NodeJson[]) => ({ type: 'paragraph', content })
  const after = (inserted: NodeJson) => {
    open()
    editor.commands.setContent({ type: 'doc', content: [line(text('one'), picture, text('two'))] })
    // "one" fills 1 to 4, so the picture is the node at 4.
    editor.commands.setNodeSelection(4)
    editor.commands.insertContent(inserted)
    const { doc } = editor.state
    editor.destroy()
    // The picture reads as an asterisk and blocks are parted by nothing, so the string shows the
    // order alone. With a place of its own the picture stays: a letter goes right behind it, a box
    // behind the whole paragraph.
    return doc.textBetween(0, doc.content.size, '', '*')
  }
  expect([after(text('=')), after({ type: 'textBox', content: [line(text('='))] })]).toEqual(expected)
})
