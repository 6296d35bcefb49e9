// @vitest-environment happy-dom

import { Selection } from '@tiptap/pm/state'
import { expect, test } from 'vitest'
import { makeDecorations } from '../positions'
import { reviewExtensions } from '../review'
import { emptyLookText } from '../schema/emptyLook'
import { openEditor, placeOf } from '../testing/plainEditor'
import {
  type CaseMode,
  changeCase,
  convert,
  formattingMarksOn,
  selectParagraph,
  sortSelection,
  textExtensions,
  toggleFormattingMarks,
} from './index'
import { buildMarks } from './marks'

test.each<[CaseMode, string, string]>([
  ['toggle', 'aBc عربي', 'AbC عربي'],
  ['title', 'new-york (CITY) "x" don\'t \'tis don’t', 'New-York (City) "X" Don\'t \'Tis Don’t'],
  ['sentence', 'ONE. two? three.four ماذا؟ five', 'One. Two? Three.four ماذا؟ Five'],
  ['upper', 'straße', 'STRASSE'],
])('%s case of "%s"', (mode, text, converted) => {
  expect(convert(text, mode, true)).toBe(converted)
})

test('words that are struck out keep their case', () => {
  const editor = openEditor('<p>one <span class="rev-del">two</span> three</p>', [
    ...textExtensions,
    ...reviewExtensions,
  ])
  editor.commands.selectAll()
  changeCase(editor, 'upper')
  expect(editor.getText()).toBe('ONE two THREE')
})

test.each<[string, string, CaseMode, string, string]>([
  ['the word at the caret', '<p>say he|llo there</p>', 'upper', '<p>say HELLO there</p>', 'HELLO'],
  ['nothing between two blanks', '<p>say  | hello</p>', 'upper', '<p>say   hello</p>', ''],
  [
    'no letter inside a word where its formatting changes',
    '<p>|wo<strong>rld</strong> wide|</p>',
    'title',
    '<p>Wo<strong>rld</strong> Wide</p>',
    'World Wide',
  ],
  [
    'a sentence only where the range starts it',
    '<p>one |two. three|</p>',
    'sentence',
    '<p>one Two. Three</p>',
    'Two. Three',
  ],
])('changeCase changes %s', (_name, content, mode, result, selected) => {
  const editor = openEditor(content.replaceAll('  ', ' \u00a0'))
  const from = placeOf(editor, '|')
  editor.commands.deleteRange({ from, to: from + 1 })
  const to = placeOf(editor, '|')
  if (to >= 0) editor.commands.deleteRange({ from: to, to: to + 1 })
  editor.commands.setTextSelection({ from, to: Math.max(from, to) })
  changeCase(editor, mode)
  const { selection, doc } = editor.state
  expect(
    editor
      .getHTML()
      .replace(/&nbsp;|\u00a0/g, ' ')
      .replaceAll(' dir="auto"', ''),
  ).toBe(result)
  expect(doc.textBetween(selection.from, selection.to)).toBe(selected)
})

test('sorting puts numbers by value and keeps equal paragraphs in their order', () => {
  const editor = openEditor('<p>item 10</p><p>item 2</p><p>Item 1</p><p><em>ITEM 2</em></p><p>باب</p>')
  const texts = () => editor.state.doc.children.map(node => node.textContent)
  editor.commands.selectAll()
  expect(sortSelection(editor, 'asc')).toBe(true)
  expect(texts()).toEqual(['باب', 'Item 1', 'item 2', 'ITEM 2', 'item 10'])
  expect(sortSelection(editor, 'desc')).toBe(true)
  expect(texts()).toEqual(['item 10', 'item 2', 'ITEM 2', 'Item 1', 'باب'])
  editor.commands.setTextSelection({ from: 1, to: 4 })
  expect(sortSelection(editor, 'asc')).toBe(false)
  selectParagraph(editor)
  expect(editor.state.doc.textBetween(editor.state.selection.from, editor.state.selection.to)).toBe('item 10')
})

test('items of one list are sorted within it', () => {
  const editor = openEditor('<ul><li><p>b</p></li><li><p>a</p></li></ul><p>last</p>')
  editor.commands.setTextSelection({ from: placeOf(editor, 'b'), to: placeOf(editor, 'a') + 1 })
  expect(sortSelection(editor, 'asc')).toBe(true)
  expect(editor.getText()).toMatch(/^\s*a\s+b\s+last$/)
})

test('formatting marks stay equal to marks made anew, whatever is edited', () => {
  const editor = openEditor(
    '<p>one two</p><table><tr><td><p></p></td></tr></table><p>three</p>',
    textExtensions,
  )
  toggleFormattingMarks(editor)
  expect(formattingMarksOn(editor)).toBe(true)
  expect(editor.view.dom.querySelectorAll('.mark-pilcrow')).toHaveLength(3)
  editor.commands.insertContentAt(4, ' x\ty ')
  editor.commands.splitBlock()
  editor.chain().setTextSelection(placeOf(editor, 'three')).joinBackward().run()
  editor.chain().selectAll().toggleBold().run()
  const describe = (marks: { from: number; to: number }[]) =>
    marks.map(({ from, to }) => `${from}-${to}`).sort()
  const shown = editor.state.plugins
    .map(plugin => (plugin as any).key.startsWith('formattingMarks') && plugin.getState(editor.state))
    .find(Boolean)
  expect(describe(shown.decorations.find())).toEqual(
    describe(makeDecorations(editor.state.doc, buildMarks).find()),
  )
  editor.view.dom.dispatchEvent(
    new KeyboardEvent('keydown', { key: '*', keyCode: 56, ctrlKey: true, shiftKey: true, bubbles: true }),
  )
  expect(formattingMarksOn(editor)).toBe(false)
  expect(editor.view.dom.querySelector('.mark-pilcrow')).toBeNull()
})

test('an empty line keeps the look chosen for its text until it gets another style', () => {
  const editor = openEditor('<p>a</p><p></p><p>b</p>', textExtensions)
  const typed = () => {
    editor.view.dispatch(editor.state.tr.insertText('x'))
    return String(editor.state.doc.child(1))
  }
  editor.commands.setTextSelection(4)
  editor.commands.toggleBold()
  editor.commands.updateAttributes('paragraph', { dir: 'rtl' })
  editor.commands.setTextSelection(1)
  editor.commands.insertContent('more')
  editor.commands.setTextSelection(8)
  expect(typed()).toBe('paragraph(bold("x"))')

  editor.commands.deleteRange({ from: 8, to: 9 })
  editor.commands.toggleItalic()
  editor.commands.setHeading({ level: 1 })
  expect(typed()).toBe('heading("x")')
})

test.each(['6pt|Georgia', '11pt||6pt|Georgia'])(
  'what is typed in an empty line takes the look that the line has by itself: %s',
  look => {
    const editor = openEditor(`<p>a</p><p data-empty-look="${look}"></p>`, textExtensions)
    editor.commands.setTextSelection(4)
    editor.view.dispatch(editor.state.tr.insertText('x'))
    editor.view.dispatch(editor.state.tr.insertText('y'))
    const line = editor.state.doc.child(1)
    expect([line.textContent, line.attrs.emptyLook]).toEqual(['xy', null])
    expect(line.firstChild!.marks[0].attrs).toMatchObject({ fontSize: '6pt', fontFamily: 'Georgia' })
  },
)

test('and so do its weight, lines and colours', () => {
  const look = '||||#c00000 bold on#ffff00 underline-double upright'
  const editor = openEditor(`<p>a</p><p data-empty-look="${look}"></p>`, textExtensions)
  editor.commands.setTextSelection(4)
  editor.view.dispatch(editor.state.tr.insertText('x'))
  const { marks } = editor.state.doc.child(1).firstChild!
  expect(emptyLookText(marks.map(mark => mark.toJSON()))).toBe(look)
})

test.each([
  ['looks as that does', ''],
  ['looks as its words do, also where these are referred to', '<span data-bookmark="_Ref1"></span>'],
])('a line opened above another %s', (_what, start) => {
  const words = '<span style="font-size: 18pt"><em>letter</em></span>'
  const editor = openEditor(`<p>${start}${words}</p>`, textExtensions)
  editor.commands.setTextSelection(1)
  editor.commands.splitBlock()
  editor.commands.setTextSelection(1)
  editor.view.dispatch(editor.state.tr.insertText('date'))
  const [above, below] = editor.state.doc.children
  expect([above.textContent, below.textContent]).toEqual(['date', 'letter'])
  expect(above.firstChild!.marks).toEqual(below.lastChild!.marks)
  expect(below.childCount).toBe(start ? 2 : 1)
})

test('empty lines get the look that the words around them get', () => {
  const editor = openEditor(
    '<p>a</p><p></p><p><span style="font-size: 20pt">b</span></p><p data-empty-look="9pt||||bold"></p><p></p>',
    textExtensions,
  )
  const looks = () => editor.state.doc.children.map(({ attrs }) => attrs.emptyLook)
  editor.chain().setTextSelection({ from: 1, to: 3 }).toggleItalic().run()
  expect(looks()).toEqual([null, null, null, '9pt||||bold', null])
  editor.chain().selectAll().setMark('textStyle', { fontFamily: 'Amiri' }).run()
  expect(looks()).toEqual([null, '|Amiri', null, '9pt|Amiri|||bold', '|Amiri'])
  editor.chain().toggleUnderline().toggleUnderline().run()
  expect(looks()).toEqual([null, '|Amiri', null, '9pt|Amiri|||bold', '|Amiri'])
  editor.commands.setTextSelection(4)
  editor.chain().selectAll().unsetMark('textStyle').run()
  editor.commands.setTextSelection(4)
  editor.view.dispatch(editor.state.tr.insertText('x'))
  expect(editor.state.doc.child(1).firstChild!.marks).toEqual([])
})

test('a list that a typed sign begins looks as the sign did', () => {
  const editor = openEditor('<p><span style="font-size: 18pt">-</span></p>', textExtensions)
  const { view } = editor
  view.dispatch(view.state.tr.setSelection(Selection.atEnd(view.state.doc)))
  const insertion = () => view.state.tr.insertText(' ')
  expect(view.someProp('handleTextInput', take => take(view, 2, 2, ' ', insertion))).toBe(true)
  view.dispatch(view.state.tr.insertText('x'))
  const item = editor.state.doc.firstChild!
  expect([item.type.name, item.textContent]).toEqual(['bulletList', 'x'])
  expect(item.firstChild!.firstChild!.firstChild!.marks[0].attrs.fontSize).toBe('18pt')
})

test.each([
  ['١.', 'arabic', 1],
  ['٣.', 'arabic', 3],
  ['2.', null, 2],
])('a line that is begun with "%s" becomes a list that counts in these digits', (number, style, start) => {
  const { view } = openEditor(`<p>${number}</p>`, textExtensions)
  view.dispatch(view.state.tr.setSelection(Selection.atEnd(view.state.doc)))
  const insertion = () => view.state.tr.insertText(' ')
  const end = view.state.selection.from
  expect(view.someProp('handleTextInput', take => take(view, end, end, ' ', insertion))).toBe(true)
  const list = view.state.doc.firstChild!
  expect([list.type.name, list.attrs.listStyle, list.attrs.start, list.textContent]).toEqual([
    'orderedList',
    style,
    start,
    '',
  ])
})

test('the number of an item follows the look of its whole text', () => {
  const editor = openEditor('<ol><li><p>one two</p></li><li><p></p></li></ol>', textExtensions)
  const looks = () => editor.state.doc.firstChild!.children.map(({ attrs }) => attrs.numberLook)
  editor.chain().setTextSelection({ from: 3, to: 6 }).setMark('textStyle', { fontSize: '20pt' }).run()
  expect(looks()).toEqual([null, null])
  editor.chain().setTextSelection({ from: 3, to: 10 }).setMark('textStyle', { fontSize: '20pt' }).run()
  editor.commands.toggleBold()
  expect(looks()).toEqual(['bold 20pt', null])
  editor.commands.toggleBold()
  editor.commands.setTextSelection(14)
  editor.chain().setMark('textStyle', { color: '#c00000' }).insertContent('x').run()
  editor.view.dispatch(editor.state.tr.insertText('y'))
  expect(looks()).toEqual(['20pt', '#c00000'])
})

test('the number of an item follows the size of the formula that is all of it', () => {
  const editor = openEditor('<ol><li><p></p></li></ol>', textExtensions)
  const drawing = JSON.stringify({ kind: 'equation', latex: 'x', svg: '', w: 9, h: 9 })
  editor.commands.insertContentAt(3, { type: 'image', attrs: { drawing } })
  editor.chain().selectAll().setMark('textStyle', { fontSize: '18pt' }).run()
  expect(editor.state.doc.firstChild!.firstChild!.attrs.numberLook).toBe('18pt')
})

test('the number of a clause that came with a file follows the look of its whole text', () => {
  const editor = openEditor('<p data-numbered="0|decimal|%1.">Price</p>', textExtensions)
  const look = () => editor.state.doc.firstChild!.attrs.numberLook
  editor.chain().setTextSelection({ from: 1, to: 3 }).setMark('textStyle', { fontSize: '9pt' }).run()
  expect(look()).toBe(null)
  editor.chain().selectAll().setMark('textStyle', { fontSize: '9pt' }).run()
  expect(look()).toBe('9pt')
})

// Arabic data: words whose first letter is joined to the next one, and some where it is not.
test.each<[string, string[]]>([
  ['كان', ['ك', 'ا']],
  ['«عَنِ', ['«عَ', 'نِ']],
  ['دار', []],
  ['ماء', ['م', 'ا']],
  ['شيء', ['ش', 'ي']],
  ['جء', []],
  ['ك تاب', []],
  ['once', []],
])('the large first letter of %s is joined to the rest', (word, joined) => {
  const editor = openEditor(`<p>x</p><p>${word}</p>`, textExtensions)
  const parts = () =>
    [...editor.view.dom.querySelectorAll('.large-joined, .after-large')].map(part => part.textContent)
  expect(parts()).toEqual([])
  editor.commands.setTextSelection(5)
  editor.commands.updateAttributes('paragraph', { dropCap: 'drop' })
  expect(parts()).toEqual(joined)
  editor.commands.updateAttributes('paragraph', { dropCap: null })
  expect(parts()).toEqual([])
})
