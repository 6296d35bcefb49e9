// @vitest-environment happy-dom
import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { expect, test } from 'vitest'
import { encodeStateAsUpdate } from 'yjs'
import { readDocx } from '../formats/docx/read'
import { docxBytes } from '../formats/docx/write'
import { DEFAULT_LAYOUT } from '../pageLayout/model'
import { documentSchema } from '../schema'
import type { DocumentJson, NodeJson } from '../schema/json'
import { applyNamedStyle, leaveListsFor } from '../styles'
import { openClient, openEditor } from '../testing/clients'
import { press } from '../testing/edits'
import { BlockEdges } from './blockEdges'
import { Deletion } from './deletion'

/**
 * ProseMirror allows no empty text node, so an empty line gets an empty content array instead.
 */
const p = (text = ''): NodeJson => ({ type: 'paragraph', content: text ? [{ type: 'text', text }] : [] })
const item = (...content: NodeJson[]): NodeJson => ({ type: 'listItem', content })
const list = (...content: NodeJson[]): NodeJson => ({ type: 'orderedList', content })
/** Lists and items in brackets. */
const shape = (node: Node): string => {
  // A line ends the recursion. An empty one gives an empty string, which shows as two spaces in a
  // row in results such as `[One ([1.1])  2(…)]`.
  if (node.isTextblock) return node.textContent
  const inner = node.children.map(shape).join(' ')
  // The first number is written only above 1, so `2([2.1] [2.2])` starts at 2, while a list
  // without a start and one that starts at 1 read the same.
  if (node.type.name.endsWith('List')) return `${node.attrs.start > 1 ? node.attrs.start : ''}(${inner})`
  return node.type.name.endsWith('Item') ? `[${inner}]` : inner
}

/**
 * Left out, `second` falls back to the default of `p`, and the middle item has an empty line with
 * its points still under it.
 */
const points = (second?: string) => [
  list(
    item(p('One'), list(item(p('1.1')))),
    item(p(second), list(item(p('2.1')), item(p('2.2')))),
    item(p('Three')),
  ),
]

// Each row gives the lines at whose ends the selection starts and stops, then the key. With '1.1'
// twice it is a caret, so Delete pulls "Two" up into that line; from '1.1' to 'Two' the whole word
// is selected and goes.
test.each<[string, NodeJson[], [string, string], string, string]>([
  ['an emptied one', points(), ['', ''], 'Backspace', '([One ([1.1] [2.1] [2.2])] [Three])'],
  ['an emptied one', points(), ['', ''], 'Delete', '([One ([1.1] [2.1] [2.2])] [Three])'],
  [
    'one under another without points',
    [list(item(p('One')), item(p(), list(item(p('2.1')))))],
    ['', ''],
    'Backspace',
    '([One ([2.1])])',
  ],
  [
    'one selected from the end of the line above',
    points('Two'),
    ['1.1', 'Two'],
    'Delete',
    '([One ([1.1] [2.1] [2.2])] [Three])',
  ],
  [
    'one joined to the line above',
    points('Two'),
    ['1.1', '1.1'],
    'Delete',
    '([One ([1.1Two] [2.1] [2.2])] [Three])',
  ],
])('the points of %s keep their level and count on', (_name, content, [from, to], key, left) => {
  const editor = openEditor({ type: 'doc', content }, [BlockEdges, Deletion])
  const endOf = (line: string) => {
    let end = 0
    // The first match counts: a position in a line is at least 1, so 0 can stand for none yet.
    // "One" has its paragraph at 2 and so ends at 2 + 1 + 3 = 6.
    editor.state.doc.descendants((node, pos) => {
      if (node.isTextblock && node.textContent === line && !end) end = pos + 1 + node.content.size
    })
    return end
  }
  editor.commands.setTextSelection({ from: endOf(from), to: endOf(to) })
  editor.view.dom.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
  // Throws where the steps left a tree that the schema forbids, which the shape alone would not
  // show.
  editor.state.doc.check()
  expect(shape(editor.state.doc.firstChild!)).toBe(left)
  editor.destroy()
})

const keys =
  (...all: string[]) =>
  (editor: Editor) => {
    for (const key of all) press(editor, key)
  }
const number = ({ commands }: Editor) => commands.toggleOrderedList()

/**
 * "Two" becomes a second line of the first item. The list above it holds one point, so the one
 * after it has to start at 1 + 1 = 2.
 */
const LEFT = '([One ([1.1]) Two 2([2.1] [2.2])] [Three])'
// The fourth value is the line at whose start the caret is put before the act; the row of several
// lines then sets its own selection.
test.each<[string, (editor: Editor) => void, string, string]>([
  ['Backspace', keys('Backspace'), 'Two', LEFT],
  ['Backspace twice', keys('Backspace', 'Backspace'), 'Two', '([One ([1.1Two] [2.1] [2.2])] [Three])'],
  [
    'Backspace on an inner level',
    keys('Backspace'),
    '2.2',
    '([One ([1.1])] [Two ([2.1 2.2 ([a] [b])])] [Three])',
  ],
  ['Shift+Tab', ({ commands }) => commands.changeItemLevel(-1), 'Two', LEFT],
  ['the button', number, 'Two', LEFT],
  [
    'the button, pressed twice',
    editor => number(editor) && number(editor),
    'Two',
    '([One ([1.1])] [Two ([2.1] [2.2])] [Three])',
  ],
  [
    'the button, of several lines',
    editor =>
      editor.commands.setTextSelection({ from: placeOf(editor, 'Two'), to: placeOf(editor, '2.1') + 3 }) &&
      number(editor),
    'Two',
    '([One ([1.1]) Two 2.1 2([2.2])] [Three])',
  ],
  ['a heading', editor => applyNamedStyle(editor, 'h1'), 'Two', LEFT],
  ['Enter in an empty one', keys('Enter'), '', '([One ([1.1])  2([2.1] [2.2])] [Three])'],
  ['Backspace, then Enter', keys('Backspace', 'Enter'), 'Two', '([One ([1.1])  Two 2([2.1] [2.2])] [Three])'],
])('an item loses its number by %s, and its points keep theirs', (name, act, words, left) => {
  // Rests on the wording of the row's name: only that row gets a third level, with a and b under
  // 2.2.
  const isInner = name.includes('inner')
  // An empty `words` leaves the middle line empty; any other, also '2.2', gives it the text "Two".
  const content = points(words && 'Two')
  if (isInner) content[0].content![1].content![1].content![1].content!.push(list(item(p('a')), item(p('b'))))
  const ydoc = prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content }, 'default')
  const { editor, undo, close } = openClient('Layla', encodeStateAsUpdate(ydoc))
  const before = shape(editor.state.doc.firstChild!)
  editor.commands.setTextSelection(placeOf(editor, words))
  act(editor)
  editor.state.doc.check()
  expect(shape(editor.state.doc.firstChild!)).toBe(left)
  // One undo has to take back the whole act, the renumbering and a second key press included.
  undo.manager.undo()
  expect(shape(editor.state.doc.firstChild!)).toBe(before)
  close()
})

const quote = (editor: Editor) => editor.chain().command(leaveListsFor).toggleBlockquote().run()

// An empty result means that the list is whole again. Otherwise `1:2(2.1 2.2)` is a list by itself
// that starts at 2 and repeats 1 from the level above; a 0 stands there where no item is above.
test.each<[string, (editor: Editor) => void, string, string]>([
  ['the first item', keys('Backspace'), 'One', 'One 0:1(1.1) 1(Two(2.1 2.2) Three)'],
  ['the first item, and numbers it again', editor => keys('Backspace')(editor) ?? number(editor), 'One', ''],
  ['a quotation', quote, 'Two', '1(One(1.1)) Two 1:2(2.1 2.2) 2(Three)'],
  ['a quotation of a point', quote, '2.1', '1(One(1.1) Two) 2.1 2:1(2.2) 3(Three)'],
  [
    'one quotation after the other',
    editor => {
      quote(editor)
      editor.commands.setTextSelection(placeOf(editor, 'Two'))
      quote(editor)
    },
    'One',
    'One 0:1(1.1) Two 0:2(2.1 2.2) 1(Three)',
  ],
])('points keep their level where no item is above them: %s', async (_name, act, words, left) => {
  const [list, ...others] = points('Two')
  // Only the outer list is multilevel, so a list of points left by itself must have taken that
  // style over to pass in `numbersIn`.
  const content = [{ ...list, attrs: { listStyle: 'multilevel' } }, ...others, p('text')]
  const ydoc = prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content }, 'default')
  const { editor, undo, close } = openClient('Layla', encodeStateAsUpdate(ydoc))
  const before = editor.state.doc
  editor.commands.setTextSelection(placeOf(editor, words))
  act(editor)
  editor.state.doc.check()
  const doc = editor.getJSON() as DocumentJson
  const whole = '1(One(1.1) Two(2.1 2.2) Three)'
  expect(numbersIn(doc)).toBe(`${left || whole} text`)
  // Written to docx and read again, the lists must give the same numbers, not only in the editor's
  // own document.
  const { content: read } = await readDocx(docxBytes({ doc, layout: DEFAULT_LAYOUT, title: '', toc: [] }))
  expect(numbersIn(read)).toBe(`${left || whole} text`)
  undo.manager.undo()
  // Compares attributes too, so a leftover indent or start would fail here.
  expect(editor.state.doc.eq(before)).toBe(true)
  close()
})

/** Lists by themselves with their first numbers, and what these repeat of the levels above. */
function numbersIn({ type, attrs = {}, content = [], text }: NodeJson, around = ''): string {
  // What stands in an item is joined without a space, hence `One(1.1)`.
  const inner = content.map(child => numbersIn(child, type)).join(type === 'listItem' ? '' : ' ')
  if (type !== 'orderedList') return text ?? inner
  // A list within an item shows its content alone; its start is not checked here.
  if (around === 'listItem') return `(${inner})`
  expect(attrs.listStyle).toBe('multilevel')
  // The string '0' is truthy, so a list with no item above it must be indented as well. Only those
  // without `under` stand at the margin.
  expect(attrs.indent ?? 0).toBe(attrs.under ? 32 : 0)
  return `${attrs.under ? `${attrs.under}:` : ''}${attrs.start ?? 1}(${inner})`
}

/**
 * Gives the start of the first line with exactly this text, 3 for "One", and 0 where there is
 * none.
 */
function placeOf(editor: Editor, line: string): number {
  let place = 0
  editor.state.doc.descendants((node, pos) => {
    if (node.isTextblock && node.textContent === line && !place) place = pos + 1
  })
  return place
}
