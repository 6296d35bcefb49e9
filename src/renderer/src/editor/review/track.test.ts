// @vitest-environment happy-dom
import type { Editor } from '@tiptap/core'
import { Fragment, Slice } from '@tiptap/pm/model'
import { afterEach, expect, test } from 'vitest'
import type { DocumentJson, NodeJson } from '../schema'
import { openEditor } from '../testing/clients'
import { press, select, type } from '../testing/edits'
import { sortSelection } from '../text'
import {
  acceptedDoc,
  collectRevisions,
  goToStop,
  resolveAll,
  resolvedDoc,
  resolveInto,
  resolveRevisions,
  reviewStops,
  revisionsAtSelection,
} from '.'

/**
 * Filled by openTracked. Emptying it with splice after each test keeps an editor from being
 * destroyed a second time after the next one.
 */
const open: Editor[] = []
afterEach(() => {
  for (const editor of open.splice(0)) editor.destroy()
})

/**
 * Mark names with their attributes, or true for a mark that has none, such as bold.
 */
type Marks = Record<string, object | true>
const text = (value: string, marks: Marks = {}): NodeJson => ({
  type: 'text',
  text: value,
  marks: Object.entries(marks).map(([type, attrs]) => ({ type, ...(attrs !== true && { attrs }) })),
})
/**
 * Plain strings become text without marks; nodes are passed through, so both can be mixed in one
 * call.
 */
const p = (...content: (string | NodeJson)[]): NodeJson => ({
  type: 'paragraph',
  content: content.map(piece => (typeof piece === 'string' ? text(piece) : piece)),
})
/**
 * Puts a revision on a block itself, as a JSON string in trackBlock. On a paragraph it concerns
 * the mark at its end, not its words, which need ins() or del() of their own; on a row, a page
 * break or a rule it concerns the whole block.
 */
const marked = (mark: NodeJson, kind: 'ins' | 'del', author = 'A'): NodeJson => ({
  ...mark,
  attrs: { ...mark.attrs, trackBlock: JSON.stringify({ kind, author, date: '' }) },
})
/**
 * The default author is the one openTracked works as, so ins() is one's own insertion and ins('B')
 * somebody else's. Deleting treats the two differently.
 */
const ins = (author = 'A') => ({ insertion: { author, date: '' } })
const del = (author = 'A') => ({ deletion: { author, date: '' } })
const row = (...cells: string[]): NodeJson => ({
  type: 'tableRow',
  content: cells.map(cell => ({ type: 'tableCell', content: [p(cell)] })),
})
const table = (...content: NodeJson[]): NodeJson => ({ type: 'table', content })
/**
 * Each argument is one item, given as the array of its blocks, so a nested list goes in after the
 * item's paragraph.
 */
const list = (...items: NodeJson[][]): NodeJson => ({
  type: 'bulletList',
  content: items.map(content => ({ type: 'listItem', content })),
})

/**
 * The content goes in first and tracking is set afterwards. Tests that need tracking off switch it
 * back on the same storage.
 */
function openTracked(...content: NodeJson[]): Editor {
  const editor = openEditor({ type: 'doc', content })
  Object.assign(editor.storage.trackChanges, { enabled: true, author: 'A' })
  open.push(editor)
  return editor
}

/** Text with its revisions: +new+, -deleted-, ~looks other than before~; ¶ with + or - for paragraph marks. */
function shown(editor: Editor): string {
  const signs: Record<string, string> = { insertion: '+', deletion: '-', formatChange: '~' }
  const lines: string[] = []
  // Goes down through lists, tables and cells until it meets a textblock, then stops there, so
  // nested paragraphs come out as a flat row in document order.
  editor.state.doc.descendants(node => {
    if (!node.isTextblock) return true
    const pieces = node.children.map(child => {
      // Marks without a sign, such as bold or comment, leave no trace. The closing signs are
      // reversed so that two revisions on one piece nest: an insertion that is also deleted reads
      // +-x-+.
      const sign = child.marks.map(mark => signs[mark.type.name] ?? '').join('')
      return sign + (child.text ?? '▪') + [...sign].reverse().join('')
    })
    const revision = JSON.parse(node.attrs.trackBlock ?? 'null')
    lines.push(pieces.join('') + (revision ? { ins: '¶+', del: '¶-' }[revision.kind as 'ins' | 'del'] : ''))
    return false
  })
  return lines.join(' | ')
}

const picture = { type: 'image', attrs: { src: 'x:1' } }

/** What is selected, then keys and texts (after a quotation mark) or commands, and where the caret ends. */
test.each<[string, NodeJson[], [number, number?], (string | ((editor: Editor) => void))[], string, number]>([
  ['typing', [p('abcd')], [3], ['"x'], 'ab+x+cd', 4],
  ['typing over a selection', [p('abcd')], [2, 4], ['"x'], 'a-bc-+x+d', 5],
  ['typing over one letter', [p('abc')], [2, 3], ['"x'], 'a-b-+x+c', 4],
  [
    'typing over struck-out words',
    [p('a', text('bcd', del()), 'e')],
    [3, 4],
    ['"x', '"y'],
    'a-bc-+xy+-d-e',
    6,
  ],
  ['typing within struck-out words', [p('a', text('bcd', del()), 'e')], [3], ['"x'], 'a-b-+x+-cd-e', 4],
  ['Backspace twice', [p('abcd')], [4], ['Backspace', 'Backspace'], 'a-bc-d', 2],
  ['Delete', [p('abcd')], [2], ['Delete'], 'a-b-cd', 3],
  ['deleting what one inserted', [p('a', text('b', ins()), 'c')], [3], ['Backspace'], 'ac', 2],
  ['deleting what another inserted', [p('a', text('b', ins('B')), 'c')], [3], ['Backspace'], 'a+-b-+c', 2],
  ['Enter', [p('abcd')], [3], ['Enter'], 'ab¶+ | cd', 5],
  ['Backspace at the start of a paragraph', [p('ab'), p('cd')], [5], ['Backspace'], 'ab¶- | cd', 3],
  ['taking back one’s own paragraph mark', [marked(p('ab'), 'ins'), p('cd')], [5], ['Backspace'], 'abcd', 3],
  ['a change of look', [p('abcd')], [2, 4], [e => e.commands.toggleBold()], 'a~bc~d', 2],
  ['a picture resized', [p('a', picture)], [1], [e => resizeAt(e, 2)], 'a▪', 2],
  [
    'a paragraph made a heading',
    [marked(p('ab'), 'del'), p('cd'), p('e')],
    [2, 6],
    [e => e.commands.setHeading({ level: 1 })],
    'ab¶- | cd | e',
    2,
  ],
])('%s', (_name, content, [from, to], actions, wanted, caret) => {
  const editor = openTracked(...content)
  select(editor, from, to)
  // An action is a function to run, a text to type if it starts with a quotation mark, or else the
  // name of a key. The mark keeps a typed word apart from a key such as Enter.
  for (const action of actions) {
    if (typeof action === 'function') action(editor)
    else if (action.startsWith('"')) type(editor, action.slice(1))
    else press(editor, action)
  }
  // Block types and a changed node attribute do not appear in this string. For the heading and the
  // resized picture it therefore shows that words and marks are untouched, and that no sign was
  // added.
  expect(shown(editor)).toBe(wanted)
  // Struck-out text still takes up positions. Typing over "bc" in "abcd" puts x behind it at 4 and
  // the caret at 5. Backspace twice goes from 4 to 2, past what it strikes out, while Delete steps
  // forward over it, from 2 to 3.
  expect(editor.state.selection.from).toBe(caret)
})

/**
 * The picture must be selected first, because updateAttributes works on the selection.
 */
function resizeAt(editor: Editor, pos: number) {
  editor.chain().setNodeSelection(pos).updateAttributes('image', { width: 9 }).run()
}

test.each([true, false])('a long document is resolved part by part as a short one is whole (%s)', accept => {
  const blocks = Array.from({ length: 200 }, (_, i) => {
    // Each block carries one insertion and one deletion. The next line marks every seventh
    // paragraph from 3 on, odd ones as inserted and even ones as deleted (3 ins, 10 del, 17 ins),
    // and wraps multiples of 31 in a list. Number 31 fits both and is marked, since that test
    // comes first.
    const block = p(`a${i} `, text('new', ins()), text('old', del()), ' z')
    return i % 7 === 3 ? marked(block, i % 2 ? 'ins' : 'del') : i % 31 ? block : list([block])
  })
  const editor = openTracked(...blocks)
  // Near the end of the document, so whatever is removed above moves the caret, and a part whose
  // shift was not reckoned in would show.
  select(editor, editor.state.doc.content.size - 2)
  // Resolves everything in one transaction that is never dispatched. It has to be built before
  // resolveAll changes the state; the two documents and carets are then compared.
  const whole = resolveInto(editor.state.tr, accept, () => true)
  resolveAll(editor, accept)
  expect(editor.state.doc.toJSON()).toEqual(whole.doc.toJSON())
  expect(editor.state.selection.from).toBe(whole.selection.from)
})

test('sorting paragraphs does not bring their deleted text back', () => {
  const editor = openTracked(p('two'), p('one', text('gone', del())))
  // "two" lies at 1 to 4 and the second paragraph's text starts at 6, so a range up to 7 reaches
  // into both.
  select(editor, 1, 7)
  expect(sortSelection(editor, 'asc')).toBe(true)
  // The struck-out "gone" must move along still struck out. Had sorting lost its mark, accepting
  // would give "onegone | two".
  resolveAll(editor, true)
  expect(shown(editor)).toBe('one | two')
})

test('with tracking off, pasted content leaves its revisions and its deleted text behind', () => {
  const editor = openTracked(p('ab'))
  editor.storage.trackChanges.enabled = false
  const copied = marked(p('x', text('y', ins()), text('z', del())), 'ins')
  let slice = new Slice(Fragment.from(editor.schema.nodeFromJSON(copied)), 0, 0)
  // The callback returns nothing, so someProp goes on to the next plugin and each transformPasted
  // gets the slice the one before it made. Returning the slice would stop after the first.
  editor.view.someProp('transformPasted', change => {
    slice = change(slice, editor.view, false)
  })
  editor.view.dispatch(editor.state.tr.insert(0, slice.content))
  // "y" stays as plain text, "z" goes altogether, and the paragraph loses its inserted mark.
  expect(shown(editor)).toBe('xy | ab')
})

test('with tracking off, what is typed within struck-out words is no part of the deletion', () => {
  const editor = openTracked(p('a', text('bcd', del()), 'e'))
  editor.storage.trackChanges.enabled = false
  select(editor, 3)
  type(editor, 'x')
  // After x went in at 3, "d" stands at 5 to 6. With tracking off it is replaced outright, and y
  // must not take over the deletion of the "c" just before it.
  select(editor, 5, 6)
  type(editor, 'y')
  expect(shown(editor)).toBe('a-b-x-c-ye')
})

test('with tracking off, Enter leaves a paragraph’s revision on its old mark', () => {
  const editor = openTracked(marked(p('abcd'), 'del'), p('ef'))
  editor.storage.trackChanges.enabled = false
  select(editor, 3)
  press(editor, 'Enter')
  // The revision belongs to the end of the old paragraph. After the split that end is behind "cd",
  // so the new mark behind "ab" has none.
  expect(shown(editor)).toBe('ab | cd¶- | ef')
})

test('clearing the formatting keeps revisions and comments', () => {
  const editor = openTracked(p(text('ab', { bold: true, comment: { id: 'c' }, ...ins('B') })))
  select(editor, 1, 3)
  editor.commands.unsetAllMarks()
  // Bold alone goes. The insertion is somebody's pending change and the comment anchors a thread,
  // so neither counts as formatting.
  expect(editor.state.doc.nodeAt(1)!.marks.map(mark => mark.type.name)).toEqual(['comment', 'insertion'])
})

test('pieces of one author that touch make one revision', () => {
  // Puts each revision on one line as kind, author, words and block; the filter drops the block
  // where there is none.
  const kinds = (...content: NodeJson[]) =>
    collectRevisions(openTracked(...content).state.doc).map(({ kind, author, text: words, block }) =>
      [kind, author, words, block].filter(Boolean).join(' '),
    )
  // An unchanged letter between two insertions does not part them, though it is left out of the
  // words. The unchanged space in the next case is kept, giving "on foot". Once that space is
  // itself deleted it makes a revision of its own, and the insertion reads "onfoot".
  expect(kinds(p(text('ab', ins()), 'c', text('de', ins())))).toEqual(['ins A abde'])
  expect(kinds(p(text('on', ins()), ' ', text('foot', ins())))).toEqual(['ins A on foot'])
  expect(kinds(p(text('on', ins()), text(' ', del()), text('foot', ins())))).toEqual([
    'ins A onfoot',
    'del A  ',
  ])
  expect(kinds(p(text('ab', ins()), 'c', text('de', ins('B'))))).toEqual(['ins A ab', 'ins B de'])
  // An inserted paragraph mark counts as a line break and runs on into the insertion that opens
  // the next paragraph.
  expect(kinds(marked(p('a'), 'ins'), p(text('b', ins()), 'c'))).toEqual(['ins A \nb'])
  // The row helper makes plain cells, so the struck-out text is put in afterwards. A deleted row
  // and its deleted words must come out as one revision, not two.
  const deletedRow = marked(row('x'), 'del')
  deletedRow.content![0].content = [p(text('x', del()))]
  expect(kinds(table(deletedRow, row('y')))).toEqual(['del A x row'])
  expect(kinds(marked({ type: 'pageBreak' }, 'del'), p())).toEqual(['del A فاصل صفحات leaf'])
})

test('stops are walked round and round', () => {
  const editor = openTracked(p('a', text('b', ins()), 'cccc', text('d', del())))
  const stops = reviewStops(editor.state.doc)
  const walk = (forward: boolean) => {
    goToStop(editor, stops, forward)
    return editor.state.selection.from
  }
  select(editor, 1)
  // The stops lie at 2 and 7. The third step forward wraps from the last to the first, and the
  // step back from there wraps to the last.
  expect([walk(true), walk(true), walk(true), walk(false)]).toEqual([2, 7, 2, 7])
  expect(goToStop(editor, [], true)).toBe(false)
})

test('a new empty line and a new break hold nobody up on the way', () => {
  const pageBreak = marked({ type: 'pageBreak' }, 'ins')
  const editor = openTracked(p('a'), marked(p(), 'ins'), p('b'), pageBreak, p('c', text('d', ins())))
  const stops = reviewStops(editor.state.doc)
  select(editor, 1)
  // Takes as many steps as there are stops. If the empty line or the break, which have no words to
  // select, held the caret, one of them would turn up twice and "d" would be missing.
  const walked = stops.map(() => {
    goToStop(editor, stops, true)
    return revisionsAtSelection(editor).map(({ text }) => text)
  })
  expect(walked).toEqual([['\n'], ['فاصل صفحات'], ['d']])
})

test('the points of an accepted deletion count on below those of the item above', () => {
  // The paragraph mark behind "b" is deleted, and so is the "c" that follows it, so the second
  // item's paragraph melts into "b". Its sublist must then go on below "b": the first item ends up
  // with "a" and a list of two, and no second item is left.
  const above = [p('a'), list([marked(p('b'), 'del')])]
  const editor = openTracked(list(above, [p(text('c', del())), list([p('d')])]))
  resolveAll(editor, true)
  const [first, ...others] = editor.state.doc.firstChild!.children
  expect(first.children.map(({ childCount }) => childCount)).toEqual([1, 2])
  expect(others).toEqual([])
})

test.each(['', 'x'])(
  'the first item of a list, %j, stays when the deletion of an empty line above it is accepted',
  text => {
    // A text node cannot be empty, hence the choice between p(text) and p(). Removing the empty
    // line's mark joins it with what follows, and that must not pull the first item out of its
    // list.
    const editor = openTracked(p('a'), marked(p(), 'del'), list([text ? p(text) : p()], [p('b')]), p('c'))
    resolveAll(editor, true)
    expect(editor.state.doc.children.map(({ type, childCount }) => `${type.name} ${childCount}`)).toEqual([
      'paragraph 1',
      'bulletList 2',
      'paragraph 1',
    ])
  },
)

/**
 * The text is bold now and was italic before; "before" holds the former marks as a JSON string.
 * The as const keeps true from widening to boolean, which Marks does not accept.
 */
const look = { formatChange: { author: 'A', date: '', before: '[{"type":"italic"}]' }, bold: true as const }
const doc = (...content: NodeJson[]): DocumentJson => ({ type: 'doc', content })

// Each row gives a document, what accepting leaves and what rejecting leaves. A mark that goes
// joins its paragraph to the next, even into a list: with the inserted mark behind "a" rejected,
// "a" and the item "b" become "ab". When every row of a table goes, the table goes too.
test.each<[string, DocumentJson, string, string]>([
  ['text', doc(p('a', text('b', ins()), text('c', del()))), 'ab', 'ac'],
  ['a paragraph mark', doc(marked(p('a'), 'ins'), p('b')), 'a | b', 'ab'],
  ['a deleted paragraph', doc(marked(p(text('a', del())), 'del'), p('b')), 'b', 'a | b'],
  ['a deleted last paragraph', doc(p('a'), marked(p(text('b', del())), 'del')), 'a', 'a | b'],
  ['items of a list', doc(list([marked(p('a'), 'del')], [p('b')]), p('c')), 'ab | c', 'a | b | c'],
  [
    'a paragraph and the list after it',
    doc(marked(p('a'), 'ins'), list([p('b')]), p('c')),
    'a | b | c',
    'ab | c',
  ],
  ['a row', doc(table(marked(row('a'), 'del'), row('b')), p('c')), 'b | c', 'a | b | c'],
  ['every row', doc(table(marked(row('a'), 'del'), marked(row('b'), 'del')), p('c')), 'c', 'a | b | c'],
  ['rules', doc(p('a'), marked({ type: 'horizontalRule' }, 'ins'), p('b')), 'a | b', 'a | b'],
])('accepting and rejecting %s', (_name, json, accepted, rejected) => {
  for (const [accept, wanted] of [
    [true, accepted],
    [false, rejected],
  ] as const) {
    // A fresh editor for each direction, since resolveAll changes the document.
    const editor = openTracked(...json.content)
    resolveAll(editor, accept)
    expect(shown(editor)).toBe(wanted)
    // resolvedDoc works on the JSON without an editor and has to agree with it exactly. For the
    // rule this is the check that counts, because shown lists textblocks and reads "a | b" either
    // way.
    expect(resolvedDoc(json, accept)).toEqual(editor.getJSON())
  }
})

test('rejecting brings the earlier look back, and a shown value stays in a saved copy', () => {
  const editor = openTracked(p(text('ab', look)))
  resolveRevisions(editor, collectRevisions(editor.state.doc), false)
  expect(editor.state.doc.nodeAt(1)!.marks.map(mark => mark.type.name)).toEqual(['italic'])
  const field = { type: 'docField', attrs: { kind: 'title', cached: 'Thesis' } }
  const saved = acceptedDoc(doc(p(field, text('b', del()))))
  // toMatchObject also compares the length of an array, so this shows that the deleted "b" is gone
  // as well as that the field kept its cached value.
  expect(saved.content[0].content).toMatchObject([field])
})

const remark = { comment: { id: 'c' } }
// Where a revision takes a comment's words, the comment moves to what replaces them, or else to a
// neighbouring word. If some of its words remain it stays on those and does not spread: "a" keeps
// it, and the inserted "c" gets none.
test.each<[string, NodeJson[], boolean, string]>([
  [
    'on the words in their place',
    [p('to ', text('600 km', { ...remark, ...del() }), text('six miles', ins()), ' on')],
    true,
    'six miles',
  ],
  [
    'also where more was typed over',
    [
      p(
        text('up to ', del()),
        text('600', { ...remark, ...del() }),
        text(' km', del()),
        text('six miles', ins()),
      ),
    ],
    true,
    'six miles',
  ],
  [
    'on the old words',
    [p('to ', text('600 km', del()), text('six miles', { ...remark, ...ins() }))],
    false,
    '600 km',
  ],
  ['beside their place', [p('one two ', text('three', { ...remark, ...del() }), ' four')], true, 'two'],
  ['after a line', [p('a'), marked(p(text('b', { ...remark, ...del() })), 'del'), p('c d')], true, 'c'],
  [
    'after a row',
    [table(marked(row('a'), 'del'), row('b')), p(text('x', { ...remark, ...del() }), 'y')],
    true,
    'y',
  ],
  [
    'on what is left of them',
    [p(text('a', remark), text('b', { ...remark, ...del() }), text('c', ins()))],
    true,
    'a',
  ],
])('a comment whose words go with a revision stays %s', (_name, content, accept, expected) => {
  // A long document is resolved part by part.
  for (const more of [0, 100]) {
    const editor = openTracked(...content, ...Array.from({ length: more }, () => p('z', text('new', ins()))))
    // Joins the text of all nodes that bear a comment, so a comment that was lost gives nothing
    // and one that spread too far gives too much.
    const commented = () => {
      let words = ''
      editor.state.doc.descendants(node => {
        if (node.marks.some(({ type }) => type.name === 'comment')) words += node.text
      })
      return words
    }
    resolveAll(editor, accept)
    expect(commented()).toBe(expected)
  }
})

test.each(['ins', 'del'] as const)(
  'a heading that goes (%s) leaves nothing to the empty line below it',
  kind => {
    const heading = { ...p(text('a', kind === 'ins' ? ins() : del())), type: 'heading' }
    const editor = openTracked(marked(heading, kind), p(), p('b'))
    // Rejects the inserted heading and accepts the deleted one, so it goes in both runs. Its mark
    // goes with it, which joins it to the empty line; that line must stay a paragraph and not take
    // over the heading's type.
    resolveAll(editor, kind === 'del')
    expect(editor.state.doc.children.map(({ type }) => type.name)).toEqual(['paragraph', 'paragraph'])
  },
)

test('one revision of several is resolved alone', () => {
  const editor = openTracked(p(text('a', ins()), 'b', text('c', ins('B'))))
  const [first] = collectRevisions(editor.state.doc)
  // Only A's insertion is passed, so "a" goes while B's "c" stays pending.
  resolveRevisions(editor, [first], false)
  expect(shown(editor)).toBe('b+c+')
})

test('a line that gets its number back joins the items around it again', () => {
  const editor = openTracked({ ...list([p('a')], [p('b')], [p('c')]), type: 'orderedList' })
  // Position 8 is the start of "b". The first toggle lifts it out and leaves list, paragraph,
  // list; the second must give one list again, not three side by side. Blocks without content are
  // not counted.
  select(editor, 8)
  for (const count of [3, 1]) {
    editor.commands.toggleOrderedList()
    expect(editor.state.doc.children.filter(({ childCount }) => childCount)).toHaveLength(count)
  }
})

test.each([
  ['a page break', { type: 'pageBreak' }],
  ['a table', table({ type: 'tableRow', content: [{ type: 'tableCell', content: [p()] }] })],
])('%s in place of a word stands beside it until that is accepted', (_name, block) => {
  const editor = openTracked(p('one two three'))
  editor.commands.setTextSelection({ from: 5, to: 8 })
  editor.commands.insertContent([block, { type: 'paragraph' }])
  const types = (doc: { content?: NodeJson[] }) => doc.content!.map(({ type }) => type).slice(0, 3)
  // The replaced "two" is struck out but still there, so the text reads the same as before the
  // insertion.
  expect(editor.state.doc.textContent).toBe('one two three')
  // acceptedDoc makes its result from the JSON and leaves the editor alone, so the rejection below
  // still starts from the pending change.
  expect(types(acceptedDoc(editor.getJSON() as DocumentJson))).toEqual(['paragraph', block.type, 'paragraph'])
  resolveAll(editor, false)
  expect(editor.getJSON().content!.map(({ type }) => type)).toEqual(['paragraph'])
})

test.each([
  [
    'one',
    'bulletList(listItem(paragraph("one"), bulletList(listItem(paragraph("in it"))))), paragraph("twoPlace")',
  ],
  ['two', 'paragraph("twoPlace")'],
])(
  'points pasted from “%s” at the start of a paragraph stay points, but for the one that it goes on with',
  (first, now) => {
    const editor = openTracked(p('Place'), list([p('one'), list([p('in it')])], [p('two')]), p('End'))
    const { doc } = editor.state
    const places = new Map<string, number>()
    // Notes where each text starts. The void keeps the callback from returning false for a list or
    // paragraph, which would stop descendants from entering it.
    doc.descendants((node, pos) => void (node.isText && places.set(node.text!, pos)))
    // The last argument keeps the parents of the cut, so the slice still knows that its paragraphs
    // were points of a list.
    const slice = doc.slice(places.get(first)!, places.get('two')! + 'two'.length, true)
    select(editor, 1)
    editor.view.dispatch(editor.state.tr.replaceSelection(slice).setMeta('uiEvent', 'paste'))
    // doc was taken before the paste, so rejecting must lead back to precisely that document. This
    // runs first because resolveAll changes the editor.
    expect(resolvedDoc(editor.getJSON() as DocumentJson, false)).toEqual(doc.toJSON())
    resolveAll(editor, true)
    // The last pasted point, "two", runs on into "Place" and becomes part of that paragraph; the
    // points before it stay a list. The original list must follow straight after.
    expect(editor.state.doc.toString()).toContain(`doc(${now}, bulletList`)
  },
)

/** A paragraph that was `type` before its look was changed. */
const restyled = (line: NodeJson, type: 'paragraph' | 'heading' = 'paragraph'): NodeJson => {
  // Holds the block's type and attributes from before the change. They name no textAlign, so
  // rejecting takes the centring away.
  const formerLook = JSON.stringify({
    author: 'A',
    date: '',
    type,
    attrs: type === 'heading' ? { level: 1 } : {},
  })
  return { ...line, attrs: { ...line.attrs, textAlign: 'center', formerLook } }
}

test('a former heading that is a point by now stays one, and all else is rejected with it', () => {
  const editor = openTracked(
    p('a', text('b', ins())),
    list([restyled(p('c'), 'heading')]),
    restyled(p('d'), 'heading'),
  )
  resolveAll(editor, false)
  const { doc } = editor.state
  expect([shown(editor), collectRevisions(doc)]).toEqual(['a | c | d', []])
  // The paragraph inside the item. It keeps its type although it was a heading once, but its
  // alignment does go back; "d", which stands outside a list, becomes a heading again.
  const point = doc.child(1).firstChild!.firstChild!
  expect([point.type.name, point.attrs.textAlign, doc.child(2).type.name]).toEqual([
    'paragraph',
    null,
    'heading',
  ])
})

test('the changed look of a paragraph is found wherever one stands in it, and around the other changes there', () => {
  const editor = openTracked(p('a'), restyled(p('bcd', text('ef', ins()), 'gh')), p('i'))
  const found = (from: number, to = from) => {
    select(editor, from, to)
    return revisionsAtSelection(editor).map(({ kind }) => kind)
  }
  // The second paragraph's text starts at 4, with the inserted "ef" at 7 to 9. A caret at 8 finds
  // the insertion alone, one at 4 or 11 finds the look, and the range 4 to 11 finds both.
  // Positions 1 and 13 are in the neighbours.
  expect([found(1), found(4), found(4, 6), found(8), found(4, 11), found(11), found(13)]).toEqual([
    ...[[], ['format'], ['format'], ['ins'], ['ins', 'format'], ['format'], []],
  ])
})

test('a new line with another look before a break has both changes in the list', () => {
  const editor = openTracked(restyled(marked(p('a'), 'ins')), marked({ type: 'pageBreak' }, 'ins'), p())
  // The inserted paragraph mark and the inserted break run together into one revision, listed as a
  // leaf. The changed look must not be swallowed by it.
  expect(collectRevisions(editor.state.doc).map(({ kind, block }) => [kind, block])).toEqual([
    ['format', 'paragraph'],
    ['ins', 'leaf'],
  ])
})

test('the bookmark that a cross-reference makes is no change, and comes and goes with the words that it names', () => {
  const editor = openTracked(p('old'), marked(p(text('new', ins())), 'ins'), p('end'))
  // The second place counts the bookmark already put in: "new" starts at 6 before that and at 7
  // after it.
  for (const [place, name] of [
    [1, '_Ref1'],
    [7, '_Ref2'],
  ] as const)
    editor.view.dispatch(editor.state.tr.insert(place, editor.schema.nodes.bookmark.create({ name })))
  // The bookmark before the settled "old" gets no sign, while the one before the inserted "new" is
  // an insertion like its word, so rejecting removes them together.
  expect(shown(editor)).toBe('▪old | +▪++new+¶+ | end')
  resolveAll(editor, false)
  expect(shown(editor)).toBe('▪old | end')

  // Words that are pasted with theirs are new ones.
  const moved = [editor.schema.nodes.bookmark.create({ name: '_Ref3' }), editor.schema.text('moved')]
  editor.view.dispatch(editor.state.tr.insert(5, moved))
  resolveAll(editor, false)
  expect(shown(editor)).toBe('▪old | end')
})
