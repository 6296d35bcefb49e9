// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { type DrawingSpec, defaultShape } from '../../../drawing'
import { type Dialogs, untouched } from '../../../ui'
import type { EditorContext } from '../../actions'
import { COVER_MARK } from '../../cover'
import { listBookmarks, setImageAttrs } from '../../insert'
import { DEFAULT_LAYOUT, readLayout } from '../../pageLayout'
import { placesOf } from '../../positions/objectPositions'
import { emptySource, readSources, setReferenceContext, writeSource } from '../../references'
import type { NodeJson } from '../../schema'
import { emptyLookOf } from '../../schema/emptyLook'
import { closeEditors, jsonOf, openEditor, paragraph } from '../../testing/editors'
import { pageNumberMenu } from './bands'
import { addBookmark } from './bookmarks'
import { insertForeign } from './foreign'
import { insertImage, placeDrawing } from './insertion'
import { askLink } from './link'
import { insertPart, readParts, saveQuickPart } from './quickParts'
import { monthTable } from './quickTables'
import { insertTable } from './table'
import { textBoxMenu } from './text'

// The stubs go before the storage is cleared: one test puts an object in place of `localStorage`
// that has no `clear`.
afterEach(() => {
  closeEditors()
  vi.unstubAllGlobals()
  localStorage.clear()
})

/** Every form is answered with that name; `told` collects toasts and notices. */
function open(content: NodeJson[], name = 'قسم_1') {
  const editor = openEditor(content)
  const told: string[] = []
  // A notice leaves its title in `told`, a toast just the word "toast", so that a test can check
  // both kinds and their order in one list.
  const dialogs = { form: async () => ({ name }), info: async (title: string) => void told.push(title) }
  const actions = {
    ydoc: new Y.Doc(),
    userId: 'u',
    layout: DEFAULT_LAYOUT,
    dialogs,
    toast: () => told.push('toast'),
  }
  // The layout is handed over as a function, so a test that replaces `actions.layout` later is
  // seen by the editor too.
  setReferenceContext(editor, { ydoc: actions.ydoc, layout: () => actions.layout })
  const attrsOf = (type: string) => placesOf(editor.state.doc, type).map(({ node }) => node.attrs)
  return {
    context: { editor, actions } as unknown as EditorContext,
    editor,
    ydoc: actions.ydoc,
    told,
    attrsOf,
  }
}

// The second call asks for the same name and has to be refused: one bookmark remains, and `told`
// holds the toast of the first call, then the notice of the second.
test('a bookmark goes in before the selected text, which stays', async () => {
  const { context, editor, told } = open([paragraph('one two')])
  // The text starts at position 1, so "two" runs from 5 to 8 and the bookmark is expected at 5.
  editor.commands.setTextSelection({ from: 5, to: 8 })
  await addBookmark(context)
  await addBookmark(context)
  expect(listBookmarks(editor.state.doc)).toEqual([{ name: 'قسم_1', pos: 5, text: 'one two' }])
  expect(told).toEqual(['toast', 'الاسم مستخدم'])
})

// The last column is what `told` must hold. The first two names are turned down with a notice.
// "fine" passes both checks and is stopped by the protection alone, so nothing is said.
test.each([
  ['a name with a space', 'two words', '', ['اسم غير صالح']],
  ["the cover's own name", COVER_MARK, '', ['الاسم مستخدم']],
  ['a protected document', 'fine', 'readOnly', []],
] as const)('no bookmark and no word of success for %s', async (_case, name, mode, expected) => {
  const { context, editor, told } = open([paragraph('one')], name)
  editor.storage.editProtection.mode = mode
  await addBookmark(context)
  expect([listBookmarks(editor.state.doc), told]).toEqual([[], expected])
})

// None of these selections is a drawing, so `replace` finds nothing to draw anew and the new shape
// must go in beside what is selected.
test.each(['picture', 'page break', 'everything'])(
  'a new drawing leaves a selected %s in place',
  selected => {
    const { editor, attrsOf } = open([
      { type: 'pageBreak' },
      paragraph({ type: 'image', attrs: { src: 'a.png' } }, 'x'),
    ])
    if (selected === 'everything') editor.commands.selectAll()
    else editor.commands.setNodeSelection(selected === 'picture' ? 2 : 0)
    placeDrawing(editor, defaultShape('rect'), true)
    // Two images are the old picture and the new shape. The page break and the "x" show that
    // nothing was overwritten, not even with everything selected.
    expect([
      attrsOf('image').length,
      attrsOf('pageBreak').length,
      editor.state.doc.lastChild?.textContent,
    ]).toEqual([2, 1, 'x'])
  },
)

// Drawing an equation anew must move the caret behind it. Were it still selected, the typed words
// would take its place.
test('what is typed after a changed equation stands behind it', () => {
  const { editor, attrsOf } = open([paragraph('so ')])
  const equation = (latex: string) => ({ kind: 'equation' as const, latex, svg: '<svg/>', w: 9, h: 9 })
  editor.commands.focus('end')
  placeDrawing(editor, equation('a'))
  // "so " fills 1 to 4, so the equation stands at 4.
  editor.commands.setNodeSelection(4)
  placeDrawing(editor, equation('b'), true)
  editor.view.dispatch(editor.state.tr.insertText(' holds'))
  expect(attrsOf('image').map(({ drawing }) => JSON.parse(drawing).latex)).toEqual(['b'])
  // Two blanks, one from either side of the equation, which itself has no text.
  expect(editor.state.doc.textContent).toBe('so  holds')
})

test('a chart fills the size that it is given, also once it is drawn anew', () => {
  const { editor, attrsOf } = open([paragraph()])
  const chart = (title: string): DrawingSpec => ({
    ...{ kind: 'chart', type: 'column', title },
    ...{ categories: ['a'], series: [{ name: 's', values: [1] }] },
  })
  // Gives the size of the image in the text, followed by the size of the canvas in its SVG. The
  // first entry of the match is the whole match and is skipped.
  const drawn = () => {
    const [{ src, width, height }] = attrsOf('image')
    const [, ...box] = / viewBox="0 0 (\d+) (\d+)"/.exec(decodeURIComponent(src))!.map(Number)
    return [width, height, ...box]
  }
  placeDrawing(editor, chart('one'))
  expect(drawn()).toEqual([600, 340, 600, 340])
  editor.commands.setNodeSelection(1)
  setImageAttrs(editor, { width: 600, height: 170 })
  // Half the height at the same width makes the shape twice as wide for its height. The canvas
  // keeps its 340 and widens to 1200, and 1200 by 340 has the same proportions as 600 by 170, so
  // nothing is squeezed.
  expect(drawn()).toEqual([600, 170, 1200, 340])
  // The new title must not bring back 600 by 340: the size set by hand passes to the chart that
  // follows.
  placeDrawing(editor, chart('two'), true)
  expect(drawn()).toEqual([600, 170, 1200, 340])
})

/**
 * A note keeps its content as a JSON string in an attribute. A citation in it is no node of the
 * document, so `attrsOf('citation')` does not count it, but its source must be brought along all
 * the same.
 */
const note = (...content: NodeJson[]): NodeJson => ({
  type: 'noteRef',
  attrs: { id: 'n', content: JSON.stringify({ type: 'doc', content: [paragraph(...content)] }) },
})
const cite = (tag: string): NodeJson => ({ type: 'citation', attrs: { tag } })
const source = (tag: string, title: string) => ({ ...emptySource(), tag, title })

// Both documents have a source tagged "a". The one from elsewhere needs another tag, and its
// citation must follow, or it would point at "Ours".
test('text from elsewhere leaves its cover mark and comments behind, and brings the sources that it cites', () => {
  const { context, editor, ydoc, attrsOf } = open([paragraph(note()), paragraph()])
  writeSource(ydoc, source('a', 'Ours'))
  const commented = { type: 'text', text: 'word', marks: [{ type: 'comment', attrs: { id: '0' } }] }
  const content = [
    paragraph(commented, cite('a'), note(cite('b')), { type: 'bookmark', attrs: { name: COVER_MARK } }),
  ]
  const sources = [source('a', 'Theirs'), source('b', 'In a note'), source('c', 'Never cited')]
  editor.commands.focus('end')
  insertForeign(context, content, { sources })
  // The second time, the sources are already there and must be used again, not added twice.
  insertForeign(context, content, { sources })

  const titleOf = (tag: string) => readSources(ydoc).find(known => known.tag === tag)?.title
  // Two citations from two insertions, both leading to the source that came with them.
  expect(attrsOf('citation').map(({ tag }) => titleOf(tag))).toEqual(['Theirs', 'Theirs'])
  // "In a note" is there though only a note cites it; "Never cited" is left out.
  expect(readSources(ydoc).map(({ title }) => title)).toEqual(['Ours', 'Theirs', 'In a note'])
  // The note that was there and the two inserted ones all began with the id "n", and must end with
  // three different ids.
  expect(new Set(attrsOf('noteRef').map(({ id }) => id)).size).toBe(3)
  expect(JSON.stringify(jsonOf(editor))).not.toMatch(/"comment"|"bookmark"/)
})

test('clauses of an inserted file bring the levels of their list', () => {
  const { editor, context, ydoc } = open([paragraph('text')])
  // Replaces the context from `open`, whose layout is a fixed object. Read from the `ydoc`, the
  // layout shows what the insertion wrote there.
  setReferenceContext(editor, { ydoc, layout: () => readLayout(ydoc) })
  const levels = [{ numbered: '0|decimal|%1.' }, { numbered: '1|decimal,decimal|%1.%2' }]
  editor.commands.focus('end')
  // The paragraph uses the first level alone, yet the whole list of levels has to arrive.
  insertForeign(context, [{ ...paragraph('one'), attrs: levels[0] }], { levels })
  expect(readLayout(ydoc).numberLevels).toEqual(levels)
})

test('a phrase kept from a list goes into a sentence; a full storage is told, and loses nothing', async () => {
  const list = { type: 'bulletList', content: [{ type: 'listItem', content: [paragraph('kind regards')] }] }
  const { context, editor, told } = open([paragraph('<>'), list])
  // The first paragraph takes up 0 to 4; list, item and paragraph open at 4, 5 and 6. So "kind"
  // runs from 7 to 11.
  editor.commands.setTextSelection({ from: 7, to: 11 })
  await saveQuickPart(context)
  // Between "<" and ">": the phrase must join that line as plain text, without the list that it
  // came from.
  editor.commands.setTextSelection(2)
  await insertPart(context, readParts('u')[0])
  expect(editor.state.doc.child(0).textContent).toBe('<kind>')

  // Bound to the real storage, so what was saved before stays readable while writing fails.
  const getItem = localStorage.getItem.bind(localStorage)
  const setItem = () => {
    throw new DOMException('full', 'QuotaExceededError')
  }
  vi.stubGlobal('localStorage', { getItem, setItem })
  editor.commands.selectAll()
  await saveQuickPart(context)
  expect(told).toEqual(['toast', 'تعذّر الحفظ'])
  // "regards" was only in the second selection, so it would show that the failed save had left
  // something behind.
  expect(JSON.stringify(readParts('u'))).not.toContain('regards')
})

// The word with vowel signs runs from 5 to 12, since its signs count as positions. A caret at 7
// stands inside it and is moved to 12; one at 3, inside "one", is moved to 4.
test('a picture, a box or a table parts no word', () => {
  const after = (caret: number, put: (context: EditorContext) => unknown) => {
    const { context, editor } = open([paragraph('one كَلِمَة two')])
    editor.commands.setTextSelection(caret)
    put(context)
    const { doc } = editor.state
    // Images show as "*" and borders between blocks as "|", which makes the place of the object
    // visible in a plain string.
    return doc.textBetween(0, doc.content.size, '|', ({ type }) => (type.name === 'image' ? '*' : ''))
  }
  const shape = ({ editor }: EditorContext) => placeDrawing(editor, defaultShape('rect'))
  const table = ({ editor }: EditorContext) => insertTable(editor, { rows: 1, columns: 1, header: false })
  const picture = ({ editor }: EditorContext) => insertImage(editor, { src: 'a.png' })
  expect([after(7, shape), after(7, picture), after(3, shape)]).toEqual([
    'one كَلِمَة* two',
    'one كَلِمَة* two',
    'one* كَلِمَة two',
  ])
  // At the very start of a word the caret parts nothing, so the object goes in right there.
  expect([after(5, shape), after(1, picture)]).toEqual(['one *كَلِمَة two', '*one كَلِمَة two'])
  // A table is a block: it goes behind the blank too, or the rest of the line would begin with
  // that blank.
  expect(after(7, table)).toMatch(/^one كَلِمَة \|+two$/)
})

test('a table in front of a line leaves it whole, behind the bookmarks that nobody sees', () => {
  const { editor } = open([paragraph({ type: 'bookmark', attrs: { name: '_Ref1' } }, 'clause')])
  // The hidden bookmark takes up position 1, so 2 is in front of the "c". To the user this is the
  // start of the line.
  editor.commands.setTextSelection(2)
  insertTable(editor, { rows: 1, columns: 1, header: false })
  const [table, line] = editor.state.doc.children
  // The line still has two children, bookmark and text: it was not split into a line with the
  // bookmark alone and another with the words.
  expect([table.type.name, line.childCount]).toEqual(['table', 2])
})

test('a table that takes the place of an empty line has the letters that were chosen for it, as has what follows', () => {
  const large = { type: 'textStyle', attrs: { fontSize: '20pt' } }
  const { editor } = open([paragraph({ type: 'text', text: 'one', marks: [large] })])
  editor.commands.focus('end')
  // Makes an empty line after "one", which the table then replaces.
  editor.commands.splitBlock()
  insertTable(editor, { rows: 2, columns: 2, header: false })
  const { doc, selection } = editor.state
  expect(doc.children.map(({ type }) => type.name)).toEqual(['paragraph', 'table', 'paragraph'])
  // The caret stands in a cell by now. Its paragraph and the one behind the table have no text to
  // carry a mark, so the font size has to be kept in `emptyLook`.
  const looks = [selection.$from.parent, doc.lastChild!].map(({ attrs }) => emptyLookOf(attrs.emptyLook))
  expect(looks).toEqual([{ fontSize: '20pt' }, { fontSize: '20pt' }])
})

// Arabic data: which way a table runs is told by letters.
test.each([
  ['English text', ['Plan'], 'ltr'],
  ['Arabic text', ['خطة'], 'rtl'],
  ['a new document', [], null],
  ['an English line of an Arabic text', ['خطة', 'أسبوع', 'Plan'], null],
])('a new table in %s keeps its side, or follows its own letters', (_place, lines, side) => {
  // An empty line is added at the end, and the table goes in there. Its side can thus come only
  // from the lines before it; null means that none is set.
  const { editor } = open([...lines, ''].map(line => paragraph(...(line ? [line] : []))))
  editor.commands.focus('end')
  insertTable(editor, { rows: 2, columns: 2, header: false })
  expect(editor.state.doc.children.find(({ type }) => type.name === 'table')?.attrs.dir).toBe(side)
})

test('a drawing has the look of its line, which goes on behind it', () => {
  const { editor } = open([paragraph({ type: 'text', text: 'one', marks: [{ type: 'bold' }] })])
  editor.commands.focus('end')
  placeDrawing(editor, defaultShape('rect'))
  // The last child is the drawing itself. Bold on it is what lets the text typed behind it go on
  // in bold.
  expect(editor.state.doc.firstChild?.lastChild?.marks.map(({ type }) => type.name)).toEqual(['bold'])
})

// Months count from 0, so 7 is August, and 1 August 2026 is a Saturday. Six empty cells and 31
// days make 37, more than the 35 of five weeks.
test('a month that begins on a Saturday has six whole weeks', () => {
  // The first row is left out, as it holds no days.
  const weeks = monthTable(new Date(2026, 7, 20)).content!.slice(1)
  // An empty cell has no text node and gives an empty entry: six commas before the 1 mean that it
  // stands in the seventh column.
  const days = weeks.map(week => week.content!.map(cell => cell.content![0].content?.[0].text ?? '').join())
  expect([days.length, days[0], days[5]]).toEqual([6, ',,,,,,1', '30,31,,,,,'])
})

test.each([
  ['the start', 5],
  ['the middle', 7],
  ['the end', 8],
])('typing after a new text box at %s of a paragraph replaces its prompt, and no text', (_place, caret) => {
  const two = { ...paragraph('two'), attrs: { dropCap: 'drop' } }
  const { context, editor } = open([paragraph('a'), two, paragraph('three')])
  editor.commands.setTextSelection(caret)
  // A menu may also hold separators and empty entries, hence the check before `run`.
  const row = textBoxMenu(context)[0]
  if (typeof row === 'object' && 'run' in row) row.run?.()
  // Typing replaces the selection, so this works only if the prompt in the new box is left
  // selected.
  editor.view.dispatch(editor.state.tr.insertText('new'))
  const { doc } = editor.state
  expect(placesOf(doc, 'textBox').map(({ node }) => node.textContent)).toEqual(['new'])
  expect(doc.textContent.replace('new', '')).toBe('atwothree')
  // Where the box splits the paragraph, both halves could end up with its drop cap; one alone may
  // keep it.
  expect(doc.children.filter(({ attrs }) => attrs.dropCap)).toHaveLength(1)
})

test.each([
  ['The house was sold.', 'en'],
  ['بيع البيت.', 'ar'],
  ['', 'ar'],
])(
  'the words of page numbers in "%s" are in its language, or else in that of the interface',
  async (text, words) => {
    const { context } = open([text ? paragraph(text) : paragraph()])
    // A mock that changes nothing: the layout stays as it was until the test itself replaces it
    // below.
    const setLayout = vi.fn()
    const answer = { format: 'pageOfPages', start: '1', first: 'no' }
    // The form gives back the same `answer` object each time, so changing its fields later changes
    // the next answer.
    Object.assign(context.actions, { setLayout, dialogs: { form: async () => answer } })
    const rows = pageNumberMenu(context).flatMap(row =>
      typeof row === 'object' && 'run' in row ? [row] : [],
    )
    rows.find(({ label }) => label === 'تنسيق الأرقام…')!.run()
    // `run` is not awaited, so the test waits for the call itself.
    await vi.waitFor(() => expect(setLayout).toHaveBeenCalledOnce())
    expect(setLayout.mock.lastCall![0]).toMatchObject({ pageNumberWords: words })
    // Those of a received file stay where only the first number changes.
    context.actions.layout = { ...context.actions.layout, pageNumberFormat: 'pageOfPages' }
    // The format now equals that of the layout and just the number differs, so the words must not
    // be sent along.
    answer.start = '5'
    rows.find(({ label }) => label === 'تنسيق الأرقام…')!.run()
    await vi.waitFor(() => expect(setLayout).toHaveBeenCalledTimes(2))
    expect(setLayout.mock.lastCall![0]).not.toHaveProperty('pageNumberWords')
    answer.start = '1' // the same again, as in a text that was translated since
    rows.find(({ label }) => label === 'تنسيق الأرقام…')!.run()
    await vi.waitFor(() => expect(setLayout).toHaveBeenCalledTimes(3))
    expect(setLayout.mock.lastCall![0]).toMatchObject({ pageNumberWords: words })
  },
)

// "our" is a link from 1 to 4 and " website" is plain text up to 12; the selection covers both.
test('words marked beside a link become part of it when its address is confirmed', async () => {
  const marks = [{ type: 'link', attrs: { href: 'https://example.org' } }]
  const content = [
    { type: 'text', text: 'our', marks },
    { type: 'text', text: ' website' },
  ]
  const { editor } = open([{ type: 'paragraph', content }])
  editor.commands.setTextSelection({ from: 1, to: 12 })
  // Answers with the fields as the dialog offered them, as if the user had confirmed without
  // typing.
  const form: Dialogs['form'] = async (_title, fields) => untouched(fields)
  await askLink(editor, { form } as Dialogs)
  // One link around both words, not two side by side.
  expect(editor.getHTML()).toMatch(/<a [^>]*>our website<\/a>/)
})
