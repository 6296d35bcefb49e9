// @vitest-environment happy-dom
import { Fragment, Slice } from '@tiptap/pm/model'
import { TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { afterEach, expect, test } from 'vitest'
import { BesideSelected } from '../input/besideSelected'
import { insertTyped } from '../input/insertTyped'
import type { DocumentJson, NodeJson } from '../schema'
import { openEditor } from '../testing/clients'
import { CLIPBOARD_TYPE, DocumentClipboard } from './clipboard'
import { LeadingBookmarks } from './leadingBookmarks'

/**
 * The plugin looks for lost bookmarks by name, so a name must occur only once in a test document.
 */
const bookmark = { type: 'bookmark', attrs: { name: '_Ref1' } }
const bold = [{ type: 'bold' }]
const DOC: DocumentJson = {
  type: 'doc',
  content: [
    { type: 'paragraph', content: [{ type: 'text', text: 'before' }] },
    { type: 'paragraph', content: [bookmark, { type: 'text', text: 'Figure 1', marks: bold }] },
    { type: 'paragraph', content: [{ type: 'text', text: 'after' }] },
  ],
}
/**
 * The first line takes 8 positions, 6 letters and its two edges, and the second one opens at 8.
 * Its bookmark is 9 to 10, its words are 10 to 18, which is START + 9, and the content of the
 * third line begins at 20, START + 11.
 */
const START = 9 // of the second line

let editor: ReturnType<typeof openEditor>
afterEach(() => editor.destroy())

function open(from: number, to: number) {
  editor = openEditor(DOC, [LeadingBookmarks])
  const { view } = editor
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, from, to)))
  return view
}
/**
 * A node without text, such as a bookmark, is written as '#', and '*' follows a node that has
 * marks: '#Figure 1*' is a bookmark and bold words.
 */
const lines = () =>
  editor.state.doc.children.map(line =>
    line.children.map(node => (node.text ?? '#') + (node.marks.length ? '*' : '')).join(''),
  )

test('what is typed over a line keeps its bookmark, and the look of its words', () => {
  const view = open(START, START + 9)
  // The range 9 to 18 holds the bookmark and the words. Position 10, between them, has lost both
  // its sides, so appendTransaction puts the bookmark back.
  view.dispatch(insertTyped(view.state.tr, 'شكل'))
  expect(lines()).toEqual(['before', '#شكل*', 'after'])
})

test('what is typed over a line keeps the bookmark at its end, also that of a cover', () => {
  const mark = { type: 'bookmark', attrs: { name: 'End' } }
  const line = { type: 'paragraph', content: [{ type: 'text', text: 'Date' }, mark] }
  editor = openEditor({ type: 'doc', content: [line, DOC.content[0]] }, [LeadingBookmarks])
  const { view } = editor
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 1, 6)))
  // Only the first letter replaces a selection. The caret must then stand before the restored
  // bookmark, or the other three letters would land behind it.
  for (const letter of '2027') view.dispatch(insertTyped(view.state.tr, letter))
  expect(lines()).toEqual(['2027#', 'before'])
})

test.each([true, false])(
  'a bookmark that is deleted by itself goes, though its line is selected',
  isAtEnd => {
    const line = [DOC.content[0].content![0], { type: 'bookmark', attrs: { name: 'Own' } }]
    const content = [{ type: 'paragraph', content: isAtEnd ? line : line.reverse() }]
    editor = openEditor({ type: 'doc', content }, [LeadingBookmarks])
    const { view } = editor
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 1, 8)))
    // The bookmark is at 7 to 8 behind the six letters, or at 1 to 2 in front of them. The letters
    // stay, so only one side of the edge between them is deleted, and nothing is restored.
    const at = isAtEnd ? 7 : 1
    view.dispatch(view.state.tr.delete(at, at + 1))
    expect(lines()).toEqual(['before'])
  },
)

test('a deleted text leaves the bookmark with its line, a cut one takes it along', () => {
  const view = open(START, START + 9)
  view.dispatch(view.state.tr.deleteSelection())
  expect(lines()[1]).toBe('#')
  // Destroyed here because `open` puts the second editor into the same variable, and afterEach
  // sees only that one.
  editor.destroy()
  const other = open(START, START + 9)
  // ProseMirror marks a cut with this meta, and appendTransaction restores nothing after it.
  other.dispatch(other.state.tr.deleteSelection().setMeta('uiEvent', 'cut'))
  expect(lines()[1]).toBe('')
})

test('a bookmark goes with its line', () => {
  // From behind 'be' to behind 'Figu'. The selection starts in the first line, which has no
  // bookmark to restore, and ends beyond it.
  const view = open(3, START + 5)
  view.dispatch(view.state.tr.deleteSelection())
  expect(lines()).toEqual(['bere 1*', 'after'])
})

test.each([
  ['deleted up to the next line', 'keydown', START + 11, ['before', 'after']],
  ['deleted alone', 'keydown', START + 9, ['before', '#', 'after']],
  ['cut alone', 'cut', START + 9, ['before', '', 'after']],
])('the words of a line, selected from their first letter and %s', (_what, event, to, left) => {
  const view = open(START + 1, to)
  // The event comes first, as its handler may widen the selection to the bookmark, and the
  // deletion below reads the new state. Up to START + 11 it widens for Delete; up to the line's
  // own end, START + 9, only for a cut.
  view.dom.dispatchEvent(event === 'cut' ? new Event(event) : new KeyboardEvent(event, { key: 'Delete' }))
  view.dispatch(view.state.tr.deleteSelection().setMeta('uiEvent', event))
  expect(lines()).toEqual(left)
})

test('a line that is deleted up to the next one leaves it its bookmark', () => {
  // The end, 10, is behind the bookmark of the second line. The key moves it back to 9, so the
  // deletion stops before the bookmark.
  const view = open(1, START + 1)
  view.dom.dispatchEvent(new KeyboardEvent('keydown', { key: 'Delete' }))
  view.dispatch(view.state.tr.deleteSelection())
  expect(lines()).toEqual(['#Figure 1*', 'after'])
})

test.each([
  ['Delete', START + 1],
  ['Backspace', START + 1],
  ['Delete', START - 2],
  ['Backspace', START + 3],
])('an emptied line that %s takes away at %i takes its bookmark along', (key, at) => {
  const view = open(START, START + 9)
  view.dispatch(view.state.tr.deleteSelection())
  // The emptied line now holds its bookmark alone, from 9 to 10. The caret goes behind it, to the
  // end of the line above at 7, or to the start of the line below at 12.
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, at)))
  // The plugin deletes the bookmark and answers false, so that a later handler still gets the key
  // and takes the line away.
  view.someProp('handleKeyDown', handle => handle(view, new KeyboardEvent('keydown', { key })))
  expect(lines()).toEqual(['before', 'after'])
})

test('Delete takes the letter behind a bookmark that nobody sees, and Backspace joins the lines', () => {
  const press = (view: EditorView, key: string) =>
    view.someProp('handleKeyDown', handle => handle(view, new KeyboardEvent('keydown', { key })))
  const view = open(START, START)
  press(view, 'Delete')
  // Only the caret has moved, from 9 to 10, past the bookmark. Deleting the letter is left to the
  // browser, which takes no part here.
  expect(view.state.selection.from).toBe(START + 1)
  // From 10 the caret first goes back to the start of the line, 9, as joining with the line above
  // works only from there.
  press(view, 'Backspace')
  expect(lines()).toEqual(['before#Figure 1*', 'after'])
})

test.each([
  ['pressed in front of a line', START + 1, ['before', '', '#Figure 1*', 'after']],
  ['pressed in it', START + 4, ['before', '#Fig*', 'ure 1*', 'after']],
])('its bookmark stays with the words that it stands before where Enter is %s', (_where, at, left) => {
  const view = open(at, at)
  view.someProp('handleKeyDown', handle => handle(view, new KeyboardEvent('keydown', { key: 'Enter' })))
  expect(lines()).toEqual(left)
})

test('lines that are pasted in front of another one take none of its bookmarks', () => {
  const view = open(START + 1, START + 1)
  const { doc } = view.state
  // Two lines, open at both ends. They are more than goes into one line, so the caret moves before
  // the bookmark, and 'after' ends up in front of it.
  const slice = new Slice(Fragment.from([doc.firstChild!, doc.lastChild!]), 1, 1)
  view.someProp('handlePaste', handle => handle(view, new Event('paste') as ClipboardEvent, slice))
  expect(lines()).toEqual(['before', 'before', 'after#Figure 1*', 'after'])
})

test('what comes above the words of a line takes none of its bookmarks, and leaves it its kind', () => {
  const line = (text: string): NodeJson => ({ type: 'paragraph', content: [{ type: 'text', text }] })
  const [cell, item] = ['tableCell', 'listItem'].map(type => (text: string) => ({
    type,
    content: [line(text)],
  }))
  const table = { type: 'table', content: [{ type: 'tableRow', content: [cell('a'), cell('b')] }] }
  const list = { type: 'bulletList', content: [item('a'), item('b')] }
  // Gives back a function, since each way must run on an editor that is opened later. `open` is
  // the number of levels open at both ends: 3 for a list reaches through list, item and paragraph.
  const paste = (content: NodeJson[], open: number) => () => {
    const clipboardData = new DataTransfer()
    clipboardData.setData(CLIPBOARD_TYPE, JSON.stringify({ content, openStart: open, openEnd: open }))
    clipboardData.setData('text/plain', 'a')
    editor.view.dom.dispatchEvent(new ClipboardEvent('paste', { clipboardData, cancelable: true }))
  }
  const drop = () => {
    const { view } = editor
    // The test DOM has no layout to find a place by, so the drop is told its position.
    view.posAtCoords = () => ({ pos: START + 1, inside: -1, affinity: 1 })
    // From 1 to 9 is the first line with its end, and so an empty piece of the next one. It is
    // copied, not moved, so the first line stays.
    view.dragging = { slice: view.state.doc.slice(1, START), move: false }
    const event = new DragEvent('drop', { cancelable: true })
    view.dom.dispatchEvent(Object.assign(event, { dataTransfer: new DataTransfer() }))
  }
  const ways: [string, () => unknown][] = [
    ['table', () => editor.commands.insertContent(table)],
    ['table', paste([table], 0)],
    ['bulletList', paste([list], 0)],
    ['bulletList', paste([list], 3)],
    ['paragraph', paste([line('a'), line('b'), { type: 'paragraph' }], 1)],
    ['paragraph', drop],
  ]
  for (const [type, add] of ways) {
    editor = openEditor(DOC, [DocumentClipboard, LeadingBookmarks, BesideSelected])
    editor.commands.setTextSelection(START + 1)
    add()
    // What was added stands right behind 'before', and the old line below it is still a paragraph
    // with its bookmark.
    expect(editor.state.doc.child(1).type.name).toBe(type)
    expect(lines().slice(-2)).toEqual(['#Figure 1*', 'after'])
  }
})
