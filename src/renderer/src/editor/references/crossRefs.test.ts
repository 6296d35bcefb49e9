// @vitest-environment happy-dom
import { afterEach, expect, test } from 'vitest'
import { jumpToBookmark, setDocMeta, setImageAttrs } from '../insert'
import { pictureClasses } from '../insert/imageLayout'
import { angleOf } from '../insert/pictureFrame'
import type { NodeJson } from '../schema'
import { closeEditors, jsonOf, openEditor, openPair, paragraph, words } from '../testing/editors'
import { splitHistory } from '../undo/steps'
import { referenceText, withFieldValues } from './index'

afterEach(closeEditors)

const bookmark = (name: string): NodeJson => ({ type: 'bookmark', attrs: { name } })
const crossRef = (target: string, show: string): NodeJson => ({ type: 'crossRef', attrs: { target, show } })
const number = (label: string): NodeJson => ({ type: 'seqField', attrs: { label, format: 'decimal' } })
/**
 * The `caption` attribute, not the words, sends a 'text' reference through captionParts, so that
 * the live number of the seqField is part of what it shows.
 */
const caption = (...content: (NodeJson | string)[]): NodeJson => ({
  ...paragraph(...content),
  attrs: { caption: 'شكل' },
})

const numbered = (form: string, ...content: (NodeJson | string)[]): NodeJson => ({
  ...paragraph(...content),
  attrs: { numbered: form },
})

/**
 * The first three captions each hold a seqField of one label, so 'b' is 2 and 'bare' is 3. The
 * last three lines have names that begin with an underscore: one without words, one with a space,
 * and one where a second bookmark, 'photo', gives the place a name that can be shown.
 */
const DOCUMENT = [
  caption('شكل ', number('شكل'), ': أول'),
  paragraph(crossRef('b', 'position')),
  caption(bookmark('b'), 'شكل ', number('شكل'), ' :  ثانٍ'),
  caption(bookmark('bare'), number('شكل'), ': ثالث'),
  paragraph(bookmark('note'), { type: 'noteRef', attrs: { id: 'n', kind: 'endnote' } }, ' words '),
  paragraph(bookmark('empty')),
  numbered('1|decimal,decimal|%1.%2.', 'above'),
  paragraph('between'),
  numbered('2|decimal,decimal,lowerLetter|(%3)', bookmark('clause'), 'x'),
  numbered('3|decimal,decimal,lowerLetter,lowerRoman|(%4)', bookmark('sub'), 'x'),
  caption(bookmark('_RefEmptied')),
  paragraph(bookmark('_RefBlank'), ' '),
  paragraph(bookmark('_RefPhoto'), bookmark('photo'), ' '),
]

// Behind the number of 'b' stands ' :  ثانٍ'. 'text' keeps that as written, 'captionText' strips
// the colon and the spaces around it. For 'clause', 'fullNumber' drops the last stop of the line
// above, 1.1., before it adds (a), and 'dottedNumber' keeps it.
test.each([
  ['b', 'text', 'شكل 2 :  ثانٍ'],
  ['b', 'labelNumber', 'شكل 2'],
  ['b', 'captionText', 'ثانٍ'],
  ['b', 'page', '1'],
  ['bare', 'labelNumber', '3'],
  ['note', 'noteNumber', 'i'],
  ['note', 'text', 'words'],
  ['empty', 'text', 'empty'],
  ['clause', 'number', '(a)'],
  ['clause', 'fullNumber', '1.1(a)'],
  ['clause', 'dottedNumber', '1.1.(a)'],
  ['sub', 'number2', '(a)(i)'],
  ['sub', 'fullNumber', '1.1(a)(i)'],
  ['bare', 'number', 'خطأ! المرجع غير موجود'],
  ['gone', 'text', 'خطأ! المرجع غير موجود'],
  ['_RefEmptied', 'labelNumber', 'خطأ! المرجع غير موجود'],
  ['_RefBlank', 'text', 'خطأ! المرجع غير موجود'],
  ['_RefPhoto', 'text', 'photo'],
])('a reference to %s shows its %s', (target, show, text) => {
  // The own position can be 0, as it matters for "above" and "below" alone, and none of these rows
  // asks for that.
  expect(referenceText(openEditor(DOCUMENT), target, show, 0)).toBe(text)
})

test('items are numbered for references as the page shows them', () => {
  const item = (name: string, ...more: NodeJson[]): NodeJson => ({
    type: 'listItem',
    content: [paragraph(bookmark(name), 'x'), ...more],
  })
  const list = (attrs: object, ...content: NodeJson[]): NodeJson => ({ type: 'orderedList', attrs, content })
  const cell = { type: 'tableCell', content: [list({}, item('cell'))] }
  const table = { type: 'table', content: [{ type: 'tableRow', content: [cell] }] }
  const editor = openEditor([
    list({ start: 3 }, item('c', list({}, item('ca'), item('cb', list({}, item('cbi'))))), item('d', table)),
    list({ listStyle: 'multilevel', bareFrom: 1 }, item('1', list({}, item('11'), item('12')))),
    list(
      { listStyle: 'multilevel', indent: 32, start: 4, under: '2' },
      item('24', paragraph(bookmark('more'), 'x')),
    ),
    list(
      { listStyle: 'arabic' },
      item('ar', { type: 'bulletList', content: [item('bullet', list({}, item('in')))] }),
    ),
    list(
      { listStyle: 'Article decimal:' },
      item('article', list({ listStyle: '(lowerLetter)' }, item('(a)'))),
    ),
  ])
  const shown = (names: string) => names.split(' ').map(name => referenceText(editor, name, 'fullNumber', 0))
  // 'cbi' joins the numbers of all items around it: 3, b and i. 'cell' starts again at 1 although
  // its table stands in item 4, because an isolating node puts an entry without an item on the
  // stack.
  expect(shown('c ca cb cbi d cell')).toEqual(['3', '3.a', '3.b', '3.b.i', '4', '1'])
  // `under` puts 2 before a list that starts at 4, hence 2.4. 'more' is the second paragraph of
  // that item, and an item gives its number to its first line.
  expect(shown('1 11 12 24 more')).toEqual(['1', '1.1', '1.2', '2.4', 'خطأ! المرجع غير موجود'])
  // A bullet has no number, and what stands below passes over it: 'in' joins its own ١ to that of
  // 'ar'.
  expect(shown('ar bullet in')).toEqual(['١', 'خطأ! المرجع غير موجود', '١.١'])
  expect(shown('article (a)')).toEqual(['Article 1:', 'Article 1:(a)'])
  expect(referenceText(editor, 'cb', 'number', 0)).toBe('b')
})

test('a reference says above or below in the language of its line, on screen and in files', () => {
  const reference = crossRef('b', 'position')
  const content = [
    paragraph('see ', reference),
    paragraph('انظر ', reference),
    paragraph(bookmark('b'), 'x'),
    paragraph('(', reference, ') as said'),
  ]
  const editor = openEditor(content)
  const shown = [...editor.view.dom.querySelectorAll('.cross-ref')].map(({ textContent }) => textContent)
  expect(shown).toEqual(['below', 'أدناه', 'above'])
  // The copy is made from JSON, without positions, so it tells above from below by the bookmarks
  // met so far. It has to agree with the screen, which compares positions.
  const saved = JSON.stringify(withFieldValues(editor, jsonOf(editor)))
  expect([...saved.matchAll(/"cached":"([^"]*)"/g)].map(([, text]) => text)).toEqual(shown)
})

test('a reference to a place that is struck out shows the words that took its place, or those that stood there', () => {
  const struck = (node: NodeJson): NodeJson => ({ ...node, marks: [{ type: 'deletion', attrs: {} }] })
  const old = paragraph(struck(bookmark('b')), struck({ type: 'text', text: 'old' }))
  const shown = (...content: NodeJson[]) => referenceText(openEditor(content), 'b', 'text', 0)
  // With all words struck out liveText has nothing to give, and the full textContent of the line
  // steps in.
  expect(shown(old)).toBe('old')
  // Both bookmarks have one name. The later one is taken, because it is not struck out.
  expect(shown(old, paragraph(bookmark('b'), 'new'))).toBe('new')
})

test('a reference is live: it follows its bookmark out of the document and back', () => {
  const { a } = openPair()
  a.commands.insertContentAt(0, [paragraph(crossRef('b', 'text')), paragraph(bookmark('b'), 'target')])
  const shown = () => a.view.dom.querySelector('.cross-ref')?.textContent
  expect(shown()).toBe('target')
  // Without the split, undo could take back the insertion together with the deletion, and no
  // reference would be left to look at.
  splitHistory(a)
  // The first paragraph takes 0 to 3 with its one reference and the second opens at 3, so the
  // bookmark lies from 4 to 5.
  a.commands.deleteRange({ from: 4, to: 5 })
  expect(shown()).toBe('خطأ! المرجع غير موجود')
  a.commands.undo()
  expect(shown()).toBe('target')
  expect(jumpToBookmark(a, 'b')).toBe(true)
  expect(a.state.selection.from).toBe(4)
  expect(jumpToBookmark(a, 'gone')).toBe(false)
})

test('a copy for saving holds what each field shows', () => {
  const field = { type: 'docField', attrs: { kind: 'fileName', format: 'ar-long' } }
  const editor = openEditor([
    paragraph(field, crossRef('b', 'position')),
    paragraph(bookmark('b'), words('x'), crossRef('b', 'position'), crossRef('gone', 'page')),
  ])
  setDocMeta(editor, { title: 'Thesis' })
  const before = jsonOf(editor)
  const cached = withFieldValues(editor, before).content.flatMap(({ content = [] }) =>
    content.flatMap(node => node.attrs?.cached ?? []),
  )
  expect(cached).toEqual(['Thesis', 'أدناه', 'above', 'خطأ! المرجع غير موجود'])
  // withFieldValues builds new nodes on its way down. Had it written into `before`, the two would
  // differ here.
  expect(jsonOf(editor)).toEqual(before)
})

test('changing the selected picture keeps its marks and the selection', () => {
  const editor = openEditor([
    paragraph('a', { type: 'image', attrs: { src: 'x' }, marks: [{ type: 'bold' }] }),
  ])
  // No picture is selected yet, so the answer is false. The picture stands at 2, behind the letter
  // at 1.
  expect(setImageAttrs(editor, { rotate: 90 })).toBe(false)
  editor.commands.setNodeSelection(2)
  expect(setImageAttrs(editor, { rotate: 90 })).toBe(true)
  expect(editor.state.selection.toJSON()).toEqual({ type: 'node', anchor: 2 })
  expect(editor.state.doc.nodeAt(2)).toMatchObject({
    attrs: { src: 'x', rotate: 90 },
    marks: [{ type: { name: 'bold' } }],
  })
  expect((editor.view.nodeDOM(2) as HTMLElement).style.transform).toBe('rotate(90deg)')
})

// Degrees run clockwise from straight up. (-2.7, -10) lies at 344.9, rounded to 345; (-3, -10)
// lies at 343.3, which Shift brings to 345. For -0.01 the result would round to 360, which has to
// become 0.
test.each([
  [0, -10, false, 0],
  [10, 0, false, 90],
  [-2.7, -10, false, 345],
  [-3, -10, true, 345],
  [-0.01, -10, false, 0],
])('the pointer at %d, %d turns a picture (Shift: %s) by %d degrees', (x, y, stepped, angle) => {
  expect(angleOf(x, y, stepped)).toBe(angle)
})

test('a placed picture does not float', () => {
  // A `posX` of 0 is a place too, so it must be told from null. Once there is a place, the wrap to
  // the left adds no class.
  expect(pictureClasses({ posX: 0, wrap: 'left', wrapType: 'topBottom', hidden: true })).toBe('object-hidden')
  expect(pictureClasses({ posX: null, wrap: 'left' })).toBe('img-wrap-left')
})
