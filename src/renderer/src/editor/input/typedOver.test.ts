// @vitest-environment happy-dom
import { TextSelection } from '@tiptap/pm/state'
import { afterEach, expect, test, vi } from 'vitest'
import { openEditor } from '../testing/clients'
import { TextInput } from './editContext'

const comment = [{ type: 'comment', attrs: { id: 'c' } }]
/**
 * Places used below: "Up to " stands from 1 to 7, "600 km" from 7 to 13, the first paragraph
 * closes at 14, and "after" stands from 15 to 20.
 */
const DOC = {
  type: 'doc' as const,
  content: [
    {
      type: 'paragraph',
      content: [
        { type: 'text', text: 'Up to ' },
        { type: 'text', text: '600 km', marks: comment },
      ],
    },
    { type: 'paragraph', content: [{ type: 'text', text: 'after' }] },
  ],
}

let editor: ReturnType<typeof openEditor>
// The editor is closed after each test and the globals are put back, so that a stubbed EditContext
// does not reach the next one.
afterEach(() => {
  editor.destroy()
  vi.unstubAllGlobals()
})

function select(from: number, to = from) {
  const { view } = editor
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, from, to)))
}
/**
 * The first letter replaces the selection and the others follow at the caret, each in its own
 * transaction. The remark has to be handed on from one letter to the next.
 */
const type = (text: string) => {
  for (const letter of text) editor.view.dispatch(editor.state.tr.insertText(letter))
}
/**
 * Joins all commented text without a separator, so words from two paragraphs appear side by side.
 */
const commented = () => {
  let text = ''
  editor.state.doc.descendants(node => {
    if (node.marks.some(({ type }) => type.name === 'comment')) text += node.text
  })
  return text
}

// In the last case only "600" is replaced, and " km" keeps the remark it had.
test.each<[string, number, number, string]>([
  ['a commented line', 1, 13, 'حتى 600 كم'],
  ['the commented words', 7, 13, 'حتى 600 كم'],
  ['a part of them', 7, 10, 'حتى 600 كم km'],
])('what is typed over %s', (_name, from, to, expected) => {
  editor = openEditor(DOC)
  select(from, to)
  type('حتى 600 كم')
  expect(commented()).toBe(expected)
})

// The three new letters stand from 7 to 10. Once the caret has been elsewhere, typing at 10 is
// outside the comment. Deleting 7 to 10 leaves no words there to carry the remark, so it is not
// put back.
test('the comment ends with the new words, and a deletion takes it away', () => {
  editor = openEditor(DOC)
  select(7, 13)
  type('هنا')
  select(2)
  select(10)
  type(' وهناك')
  expect(commented()).toBe('هنا')
  select(7, 10)
  editor.commands.deleteSelection()
  expect(commented()).toBe('')
})

// A selection up to 15 ends before the first letter of "after". It takes no words from that line,
// so it still counts as one line, and "after" has to survive the paste.
test.each<[string, string, number, number, string]>([
  ['a commented line', 'حتى 600 كم', 1, 13, 'حتى 600 كم'],
  ['a whole line, up to the next one', 'حتى 600 كم', 1, 15, 'حتى 600 كم'],
  ['a whole line by several', 'حتى\n600 كم', 1, 15, 'حتى600 كم'],
])('what is pasted over %s has its remarks', (_name, words, from, to, expected) => {
  editor = openEditor(DOC)
  select(from, to)
  editor.view.pasteText(words)
  expect(commented()).toBe(expected)
  expect(editor.getText()).toMatch(/after$/)
})

function openInBrowser() {
  class Context extends EventTarget {
    text = ''
    updateText = () => undefined
    updateSelection = () => undefined
  }
  vi.stubGlobal('EditContext', Context)
  editor = openEditor(DOC, [TextInput])
}
/**
 * The ranges count from the start of the typed text: the first letter goes in at 0 with the caret
 * at 1, the second at 1 with the caret at 2.
 */
const typeInBrowser = (letters: string) =>
  [...letters].forEach((text, at) => {
    const place = { updateRangeStart: at, updateRangeEnd: at, selectionStart: at + 1, selectionEnd: at + 1 }
    editor.view.dom.editContext!.dispatchEvent(Object.assign(new Event('textupdate'), { text, ...place }))
  })

// Up to 20 the selection holds words of both paragraphs, and remarks on several lines are not
// kept. Up to 15 the second paragraph stays.
test.each<[string, number, string, string]>([
  ['a whole line, up to the next one, has its remarks', 15, 'حت\n\nafter', 'حت'],
  ['a text has none of its remarks', 20, 'حت', ''],
])('by way of the browser, what is typed over %s', (_name, to, expected, remarked) => {
  openInBrowser()
  select(1, to)
  typeInBrowser('حت')
  expect(editor.getText()).toBe(expected)
  expect(commented()).toBe(remarked)
})

test('what is typed over the whole document looks like its first letter', () => {
  openInBrowser()
  editor.chain().selectAll().setMark('textStyle', { fontSize: '16pt' }).run()
  // An empty paragraph now comes first, so the look cannot be read from the start of the document:
  // the first letter is in the second paragraph.
  editor.chain().insertContentAt(0, { type: 'paragraph' }).selectAll().run()
  typeInBrowser('حت')
  const shown = editor.state.doc.firstChild!.children.map(({ text, marks }) => [
    text,
    marks[0]?.attrs.fontSize,
  ])
  // A single entry means that both letters have the same marks and form one text node.
  expect(shown).toEqual([['حت', '16pt']])
})
