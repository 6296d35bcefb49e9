// @vitest-environment happy-dom
import type { Editor } from '@tiptap/core'
import { afterEach, expect, test } from 'vitest'
import * as Y from 'yjs'
import { resolveAll } from '../review'
import { commentPlaces } from '../review/threads'
import type { DocumentJson, NodeJson } from '../schema'
import { closeEditors, jsonOf, openEditor, openPair, paragraph, words } from '../testing/editors'
import {
  emptySource,
  followTables,
  type GeneratedTableSpec,
  hasTable,
  jumpToNote,
  rowsFor,
  setReferenceContext,
  updateTables,
  withReferenceValues,
  writeSource,
} from '.'
import { withMadeTables } from './model/following'
import { withNumbersOfText } from './model/renumbered'

afterEach(closeEditors)

const entry = (main: string, more = {}): NodeJson => ({ type: 'indexEntry', attrs: { main, ...more } })
const authority = (short: string, more = {}): NodeJson => ({
  type: 'authorityEntry',
  attrs: { short, ...more },
})

/** An editor whose every top-level block is a page. */
function openPages(content: NodeJson[], firstPage = 1) {
  const editor = openEditor(content)
  // The index of the top-level block plus one is its page. Rows put in above therefore push
  // everything below them on by one page each, which explains the page numbers in the tests that
  // follow.
  const pageAt = (pos: number) => editor.state.doc.resolve(pos).index(0) + 1
  // happy-dom lays nothing out, so the pagination is replaced by one that can be counted by hand.
  // The context comes after it, with an empty Y.Doc for tests that need no sources.
  Object.assign(editor.storage, {
    pagination: {
      ...{ pages: 9, pageByPos: new Map(), pageAt, refresh: () => undefined },
      numbered: (page: number) => ({ number: page, count: 9 }),
    },
  })
  setReferenceContext(editor, { ydoc: new Y.Doc(), layout: () => ({ pageNumberStart: firstPage }) })
  return editor
}

/**
 * Makes one readable string of a row: a leader tab is '…', bold text stands in double asterisks,
 * and text with another mark in underscores. With several marks the first one ends up innermost.
 */
const rowText = (row: NodeJson): string =>
  (row.content ?? [])
    .map(({ type, text = '', marks = [] }) => {
      if (type === 'leaderTab') return '…'
      return marks.reduce((inner, mark) => (mark.type === 'bold' ? `**${inner}**` : `_${inner}_`), text)
    })
    .join('')
/**
 * The defaults come first, so that a test can override the id where a document holds two tables.
 */
const spec = (given: object) => ({ id: 'x', leader: 'dot', ...given }) as GeneratedTableSpec

/**
 * One paragraph is one page. 'Axe' is italic on page 1, both bold and not bold on page 2, and bold
 * on page 3, which gives _1_, 2, **3**: a page with mixed entries is plain. 'kiwi' has a `see` and
 * so shows no page.
 */
const INDEXED = [
  paragraph(entry('Axe', { italic: true }), entry('apple', { sub: 'green' })),
  paragraph(entry('Axe', { bold: true }), entry('Axe', { bold: false }), entry('apple')),
  paragraph(entry('تفاح'), entry('kiwi', { see: 'apple' }), entry('Axe', { bold: true })),
]
// 'apple' stands before 'Axe', so capitals do not go first, and the Arabic entry comes before the
// Latin ones with an Arabic comma. `runIn` moves 'green' into the row of 'apple', and `rightAlign`
// puts a leader tab where the comma was.
test.each([
  [
    { letters: true },
    [
      '**ت**',
      'تفاح، 3',
      '**A**',
      'apple, 2',
      'green, 1',
      'Axe, _1_, 2, **3**',
      '**K**',
      'kiwi_. انظر apple_',
    ],
  ],
  [{ runIn: true }, ['تفاح، 3', 'apple, 2: green, 1', 'Axe, _1_, 2, **3**', 'kiwi_. انظر apple_']],
  [{ rightAlign: true }, ['تفاح…3', 'apple…2', 'green…1', 'Axe…_1_, 2, **3**', 'kiwi_. انظر apple_']],
])('an index with %o', (options, rows) => {
  expect(rowsFor(openPages(INDEXED), spec({ kind: 'index', ...options })).map(rowText)).toEqual(rows)
})

test('an index follows its document, but not where its owner has locked it; nothing is made anew without need', () => {
  const editor = openPages([paragraph(entry('apple'))])
  const made = rowsFor(editor, spec({ kind: 'index' }))
  // This table has an empty `made`, and followTables leaves such a table alone: its row says
  // 'apple, 7' to the end, though no entry stands on page 7.
  const locked = spec({ id: 'y', kind: 'index', made: '' })
  const given = { ...paragraph('apple, 7'), attrs: { gen: JSON.stringify(locked) } }
  editor.commands.insertContentAt(editor.state.doc.content.size, [...made, given])
  const end = () => editor.state.doc.children.slice(-2).map(({ textContent }) => textContent)
  // One position into the second block, so the next step writes into the row of the index and not
  // into the paragraph that holds the entry.
  const corrected = editor.state.doc.child(0).nodeSize + 1
  editor.view.dispatch(editor.state.tr.insertText('Green ', corrected))
  // The entries are as they were when the table was made, so the correction by hand is no reason
  // to make it anew.
  expect([followTables(editor), end()]).toEqual([0, ['Green apple, 1', 'apple, 7']])
  // Each editor has a schema of its own, and ProseMirror does not mix nodes of two schemas. The
  // paragraph therefore goes over as JSON and is built again with the schema of the receiving
  // editor.
  const [added] = openPages([paragraph(entry('pear'))]).state.doc.children
  editor.view.dispatch(editor.state.tr.insert(0, editor.schema.nodeFromJSON(added.toJSON())))
  expect([followTables(editor), end()]).toEqual([1, ['pear, 1', 'apple, 7']])
  // A second call finds nothing to do. Without that, each call would change the document again.
  expect(followTables(editor)).toBe(0)
})

test('the index of another program gets its pages too, also where somebody wrote in it', () => {
  const gen = JSON.stringify(spec({ kind: 'index', rightAlign: true }))
  const row = (text: string) => ({ ...paragraph(text), attrs: { gen } })
  // The empty paragraph is page 1, so 'Treaty of 1740' is on page 2 and 'Azm' on pages 2 and 3.
  // The year at the end of the first name is there to be told from a page number.
  const named = [paragraph(), paragraph(entry('Treaty of 1740'), entry('Azm')), paragraph(entry('Azm'))]
  const rows = [row('Azm (family), 7, 8'), row('Treaty of 1740, 7')]
  const editor = openPages(withMadeTables({ type: 'doc', content: [...named, ...rows] }, {}).content)
  const shown = () => editor.state.doc.children.slice(-2).map(({ textContent }) => textContent)
  // Following puts new pages into the rows but keeps their words, here the '(family)' that no
  // entry has.
  expect([followTables(editor), shown()]).toEqual([1, ['Azm (family), 2, 3', 'Treaty of 1740, 2']])
  expect(followTables(editor)).toBe(0)
  // An update that is asked for makes the rows from the entries, and what was written by hand
  // goes. The comma before the pages stays, although the spec has `rightAlign`.
  updateTables(editor, ['index'])
  expect(shown()).toEqual(['Azm, 2, 3', 'Treaty of 1740, 2'])
})

test('a comment on a row of a list stays with its words when the list is made anew', () => {
  const caption = (words: string): NodeJson => ({ ...paragraph(words), attrs: { caption: 'Figure' } })
  const editor = openPages([caption('Lake'), caption('River')])
  const made = rowsFor(editor, spec({ kind: 'figures', label: 'Figure' }))
  editor.commands.insertContentAt(editor.state.doc.content.size, made)
  // The end of the document less the size of its last block is where that block opens; one further
  // is the start of its words.
  const river = editor.state.doc.content.size - editor.state.doc.lastChild!.nodeSize + 1
  const comment = editor.schema.marks.comment.create({ id: 'c' })
  // Three letters are marked, 'Riv'. In the lists made later the comment covers all the words of
  // the row.
  editor.view.dispatch(editor.state.tr.addMark(river, river + 3, comment))
  const commented = () => [...commentPlaces(editor.state.doc).values()].map(({ text }) => text)
  updateTables(editor, ['figures'])
  const settled = editor.state.doc
  updateTables(editor, ['figures'])
  // The first update may still settle the comment and the pages. The second has to give an equal
  // document, or each update would count as a change.
  expect(editor.state.doc.eq(settled)).toBe(true)
  // A new first caption moves every row down by one. A comment kept by the index of its row would
  // now stand at 'Lake'.
  editor.commands.insertContentAt(0, caption('Sea'))
  updateTables(editor, ['figures'])
  expect(commented()).toEqual(['River'])
  // Behind 'Sea' and 'Lake', at the start of the caption 'River'. This time the words themselves
  // change, and the comment has to go along to the reworded row.
  const second = editor.state.doc.child(0).nodeSize + editor.state.doc.child(1).nodeSize + 1
  editor.view.dispatch(editor.state.tr.insertText('Long ', second))
  updateTables(editor, ['figures'])
  expect(commented()).toEqual(['Long River'])
  // The picture goes into the last row itself and not into a caption, so the row holds something
  // that the new one does not have. The comment has to survive that as well.
  const last = editor.state.doc.content.size - editor.state.doc.lastChild!.nodeSize + 1
  editor.commands.insertContentAt(last, {
    type: 'image',
    attrs: { src: 'data:image/gif;base64,R0lGODlhAQABAAAAACw=' },
  })
  updateTables(editor, ['figures'])
  expect(commented()).toEqual(['Long River'])
})

test('a table out of a file follows it with its own look: its words once the document has others, its numbers always', () => {
  const caption = (words: string): NodeJson => ({ ...paragraph(words), attrs: { caption: 'Figure' } })
  const row = (words: string, page: string): NodeJson => ({
    ...paragraph(words, { type: 'leaderTab' }, page),
    attrs: { gen: JSON.stringify(spec({ kind: 'figures', label: 'Figure' })), indent: 20 },
  })
  // How many captions of the label the file is said to have, while `open` puts two into the
  // document. It is read at each call of `open`, so setting it to 2 further down changes the
  // documents opened from there on.
  let inFile = 3
  const open = (...rows: NodeJson[]) => {
    const doc: DocumentJson = { type: 'doc', content: [...rows, caption('Lake'), caption('River')] }
    return openPages(withMadeTables(doc, {}, new Map([['Figure', inFile]])).content)
  }
  const rowsOf = (editor: Editor) =>
    editor.state.doc.children
      .filter(({ attrs }) => attrs.gen)
      .map(({ textContent, attrs }) => `${textContent} ${attrs.indent}`)

  const written = open(row('Lake (by hand)', '9'), row('River', '9'))
  // The two rows are pages 1 and 2, so the captions are on 3 and 4. Those numbers replace the 9,
  // while the words written by hand stay, because no caption has changed since the file was
  // opened.
  expect([followTables(written), rowsOf(written)]).toEqual([1, ['Lake (by hand)\t3 20', 'River\t4 20']])
  expect(followTables(written)).toBe(0)
  // The last paragraph, 'River', takes seven positions, so six before the end is the start of its
  // text. Once a caption differs, the rows take their words from the captions, and '(by hand)'
  // goes. The indent of 20 stays.
  written.view.dispatch(written.state.tr.insertText('A ', written.state.doc.content.size - 6))
  expect([followTables(written), rowsOf(written)]).toEqual([1, ['Lake\t3 20', 'A River\t4 20']])

  // Three rows for three captions in the file, of which the document has two. Making the table
  // anew would lose the row for the one in the drawing, so it is left alone even when a caption
  // changes.
  const longer = open(row('Lake', '9'), row('A caption in a drawing', '9'), row('River', '9'))
  longer.view.dispatch(longer.state.tr.insertText('A ', longer.state.doc.content.size - 6))
  expect(followTables(longer)).toBe(0)
  inFile = 2
  const shortened = open(row('Lake', '9'), row('A caption that was deleted', '9'), row('River', '9'))
  // Now the file has two captions for three rows, so the extra row can go. The pages are taken
  // while all three rows still stand, which puts 'Lake' on 4 and 'River' on 5.
  expect([followTables(shortened), rowsOf(shortened)]).toEqual([1, ['Lake\t4 20', 'River\t5 20']])
  const undrawn = withMadeTables(
    { type: 'doc', content: [row('In a drawing', '9')] },
    {},
    new Map([['Figure', 1]]),
  )
  // None of the captions that the file counts is in the document, so the table gets the empty
  // `made` that keeps followTables away from it.
  expect(JSON.parse(undrawn.content[0].attrs!.gen).made).toBe('')

  // Rows in the wrong order are no hindrance: both documents end with the order of the captions.
  for (const rows of [
    [row('Lake', '9'), row('River', '9')],
    [row('River', '9'), row('Lake', '9')],
  ]) {
    const numbered = open(...rows)
    expect([followTables(numbered), rowsOf(numbered)]).toEqual([1, ['Lake\t3 20', 'River\t4 20']])
  }
})

test('a list of sources out of a file follows its text, also with a work that nothing cites', () => {
  const sources = ['one', 'two', 'three'].map(tag => ({ ...emptySource(), tag, title: `The ${tag}` }))
  const gen = JSON.stringify(bibliography())
  const rows = ['[1] The two', '[2] The one'].map(text => ({ ...paragraph(text), attrs: { gen } }))
  // The text cites 'two' alone. 'one' is listed without being cited and 'three' is known but not
  // listed, so the list can be told apart from one made of the citations, and from one of all
  // sources.
  const text: NodeJson = { type: 'doc', content: [paragraph('First ', cite('two')), ...rows] }
  const settings = { importedSources: sources, citationStyle: 'ieee' }
  const editor = openEditor(withMadeTables(text as DocumentJson, settings).content)
  const ydoc = new Y.Doc()
  for (const source of sources) writeSource(ydoc, source)
  setReferenceContext(editor, { ydoc, layout: () => ({ citationStyle: 'ieee' }) })
  const titles = () =>
    editor.state.doc.children.slice(1).map(({ textContent }) => textContent.match(/^\[\d\] The \w+/)?.[0])
  // The list agrees with its text as it came, including the work that is not cited, so there is
  // nothing to follow.
  expect([followTables(editor), titles()]).toEqual([0, ['[1] The two', '[2] The one']])
  editor.commands.insertContentAt(1, cite('three'))
  // No call of followTables stands between: the list is renumbered with the edit itself. 'three'
  // is now cited first, 'two' second, and the uncited 'one' moves to the end with 3.
  expect(titles()).toEqual(['[1] The three', '[2] The two', '[3] The one'])
  editor.commands.insertContentAt(1, cite('one'))
  expect(titles()).toEqual(['[1] The one', '[2] The three', '[3] The two'])
})

test('a list of sources that is sorted by name keeps the order that somebody gave it, and names nothing new', () => {
  // The names are chosen to be confused: the row of 'Ant' begins with the author Alami, which
  // contains 'Al', and its publisher contains 'The An' and 'The Animals'. None of these may be
  // taken for a listed source.
  const sources = ['Zoo', 'Ant', 'An', 'Animals', 'Al'].map(tag => ({
    ...emptySource(),
    ...(tag === 'Ant' && { authors: [{ last: 'Alami', first: '' }], publisher: 'In: The Animals' }),
    tag,
    title: tag === 'Al' ? tag : `The ${tag}`,
  }))
  const ydoc = new Y.Doc()
  for (const source of sources) writeSource(ydoc, source)
  const context = { ydoc, layout: () => ({ citationStyle: 'apa' }) }
  const made = openEditor([paragraph(cite('Ant'), cite('Zoo'))])
  setReferenceContext(made, context)
  // Any `made` is taken out of the specs, so that withMadeTables gets rows without a record of how
  // they were made, as if they came out of a file.
  const rows = rowsFor(made, bibliography()).map(({ attrs, ...row }) => {
    const { made: _, ...gen } = JSON.parse(attrs!.gen)
    return { ...row, attrs: { ...attrs, gen: JSON.stringify(gen) } }
  })
  // Sorted by name, Alami would precede Zoo. The rows are turned round to stand for an order that
  // somebody chose.
  const text = { type: 'doc' as const, content: [...made.getJSON().content!, ...rows.toReversed()] }
  const settings = { importedSources: sources, citationStyle: 'apa' }
  const editor = openEditor(withMadeTables(text as DocumentJson, settings).content)
  setReferenceContext(editor, context)
  const titles = () =>
    editor.state.doc.children.slice(1).map(({ textContent }) => textContent.match(/The \w+/)?.[0])
  expect([followTables(editor), titles()]).toEqual([0, ['The Zoo', 'The Ant']])
  // The citation of 'Ant' is the first thing in the first paragraph, from 1 to 2. Once it is gone,
  // its row goes too, and no other source moves in.
  editor.commands.deleteRange({ from: 1, to: 2 })
  expect(titles()).toEqual(['The Zoo'])
})

test('a list of sources out of a file has the numbers that its text has by now, each with its work', () => {
  const cited = (tag: string, cached: string): NodeJson => ({ type: 'citation', attrs: { tag, cached } })
  const entry = (...text: (string | NodeJson)[]): NodeJson => ({
    ...paragraph(...text),
    attrs: { gen: JSON.stringify(bibliography()) },
  })
  // The heading has no number and must keep its place. The Arabic digit has to stay Arabic, and
  // the text of that row is split in two, so the number is not in one piece with its words.
  const list = [entry('Sources'), entry('[1] Gone'), entry('[٢] ', 'Ali 2001'), entry('[3] Brix, 11 p.')]
  const listed = (citationStyle: string, ...text: NodeJson[]) =>
    withNumbersOfText({ type: 'doc', content: [paragraph(...text), ...list] }, citationStyle)
      .content.slice(1)
      .map(({ content = [] }) => content.map(({ text }) => text).join(''))
  const moved = [cited('Brix', '[3]'), cited('Ali', '(2)')]
  // Brix is cited first and Ali second, so they get 1 and 2. The cached numbers 3 and 2 tell which
  // row belongs to which work. Gone, cited nowhere, comes last with 3.
  expect(listed('ieee', ...moved)).toEqual(['Sources', '[1] Brix, 11 p.', '[٢] Ali 2001', '[3] Gone'])
  const asItCame = ['Sources', '[1] Gone', '[٢] Ali 2001', '[3] Brix, 11 p.']
  // This style does not number its sources, so the list stays as it came.
  expect(listed('apa', ...moved)).toEqual(asItCame)
  // Cited in the order Gone, Ali, Brix, the works already have the numbers 1, 2 and 3.
  expect(listed('ieee', cited('Gone', '[1]'), ...moved.toReversed())).toEqual(asItCame)
  // A page behind the number does not hide it: '[3, p. 5]' still points to row 3.
  expect(listed('ieee', cited('Brix', '[3, p. 5]'), moved[1])).toEqual(listed('ieee', ...moved))
  // Which number the list has for a work cannot be told.
  const both = (cached: string) => ({ type: 'citation', attrs: { tag: 'Ali', others: 'Gone', cached } })
  expect(listed('ieee', moved[0], both('[2, 5], [1]'))).toEqual(asItCame)
  // With one number in each bracket, 2 belongs to Ali and 1 to Gone, and the list can be
  // renumbered.
  expect(listed('ieee', moved[0], both('[2], [1]'))).toEqual(listed('ieee', ...moved))
  // `listed` reads this same array, so from here on the text has a second list with another id and
  // no heading. Each list must be renumbered by itself, with equal results.
  list.push(
    ...list.slice(1).map(row => ({ ...row, attrs: { gen: JSON.stringify({ ...bibliography(), id: 'y' }) } })),
  )
  expect(listed('ieee', ...moved).slice(4)).toEqual(listed('ieee', ...moved).slice(1, 4))
})

test('sources of a list out of a file run by their letters, or as somebody has set them', () => {
  const editor = openWithSources([paragraph(cite('two'), cite('one'))])
  // The first row gets Arabic words and runs from the right, the second keeps its Latin source and
  // runs from the left. The indent of 20 is common to both and has to survive.
  const rows = rowsFor(editor, bibliography()).map(({ content, attrs }, i) => ({
    ...paragraph(...(i ? content! : ['[1] كتاب، 2001.'])),
    attrs: { ...attrs, dir: i ? 'ltr' : 'rtl', textAlign: i ? 'left' : 'right', indent: 20 },
  }))
  const sides = (...given: NodeJson[]) => {
    const { doc } = editor.state
    const from = doc.firstChild!.nodeSize
    // All behind the citing paragraph is replaced, so each call starts with just the rows it is
    // given.
    editor.commands.insertContentAt({ from, to: doc.content.size }, given)
    updateTables(editor, ['bibliography'])
    return editor.state.doc.children
      .slice(1)
      .map(({ attrs }) => [attrs.dir, attrs.textAlign, attrs.indent].join(' '))
  }
  expect(sides(...rows)).toEqual(['ltr left 20', 'ltr left 20'])
  // One Arabic row does not tell how a Latin source should run, so both rows get 'auto'. The
  // alignment is null, which `join` writes as nothing, hence the two spaces.
  expect(sides(rows[0])).toEqual(['auto  20', 'auto  20'])
  // Latin words that run from the right do not follow their letters, so this side counts as set by
  // somebody and is kept.
  const turned = { ...rows[1], attrs: { ...rows[1].attrs, dir: 'rtl' } }
  expect(sides(rows[0], turned)[1]).toBe('rtl left 20')
})

test('a table of figures lists the captions of its label, pages counted from the first', () => {
  const caption = (label: string): NodeJson => ({
    ...paragraph(`${label} `, { type: 'seqField', attrs: { label, format: 'lowerRoman' } }, ': words'),
    attrs: { caption: label },
  })
  // With the first page numbered 0, the captions of the first label, in blocks 1 and 3, are on
  // pages 0 and 2. The caption between them has a count of its own and is i again.
  const editor = openPages([caption('شكل'), caption('جدول'), caption('شكل')], 0)
  const rows = (label: string, showPages: boolean) =>
    rowsFor(editor, spec({ kind: 'figures', label, showPages })).map(rowText)
  expect(rows('شكل', true)).toEqual(['شكل i: words…0', 'شكل ii: words…2'])
  expect(rows('جدول', false)).toEqual(['جدول i: words'])
  // A label without captions gives one row that says so, and not an empty table.
  expect(rows('معادلة', true)).toEqual(['لا توجد تسميات توضيحية بهذا الاسم.'])
})

test('of several documents in a text, each lists its own figures', () => {
  const caption = (name: string): NodeJson => ({
    ...paragraph({ type: 'seqField', attrs: { label: 'Figure' } }, name),
    attrs: { caption: 'Figure' },
  })
  const gen = JSON.stringify({ ...spec({ kind: 'figures', label: 'Figure' }), made: '-' })
  const letter = (name: string) => [
    { ...paragraph(`old ${name}`), attrs: { gen } },
    ...['one', 'two'].map(figure => caption(`${figure} ${name}`)),
  ]
  const anew = { type: 'pageBreak', attrs: { numbersAnew: true } }
  // Both tables have the same spec and id, and only the break divides them. It is a block as well
  // and takes page 4, so the second letter has its table on 5 and its figures on 6 and 7, while
  // their numbers start again at 1.
  const editor = openPages([...letter('Ali'), anew, ...letter('Mona')])
  updateTables(editor, ['figures'])
  const rows = editor.state.doc.children.filter(({ attrs }) => attrs.gen)
  expect(rows.map(({ textContent }) => textContent)).toEqual([
    '1one Ali\t2',
    '2two Ali\t3',
    '1one Mona\t6',
    '2two Mona\t7',
  ])
})

test.each([
  ['that stands only says by now something else', 'stands', true, true],
  ['that was inserted goes when that is rejected, whatever it says by now', 'inserted', true, false],
  ['that was struck out stays so, and comes back when that is rejected', 'struck', false, true],
])('while changes are tracked, a list %s', (_, change, isAccepted, isRejected) => {
  const caption = (name: string): NodeJson => ({
    ...paragraph({ type: 'seqField', attrs: { label: 'Figure' } }, name),
    attrs: { caption: 'Figure' },
  })
  // The same history is played twice, since accepting and rejecting use up the changes: first with
  // all accepted, then with all rejected.
  const left = [true, false].map(accept => {
    const editor = openEditor([paragraph(), caption('one')])
    setReferenceContext(editor, { ydoc: new Y.Doc(), layout: () => ({}) })
    const track = () => Object.assign(editor.storage.trackChanges, { enabled: true, author: 'A' })
    // Tracking before the insertion makes the list itself a change. In the other two cases it
    // enters as settled text.
    if (change === 'inserted') track()
    editor.commands.insertContentAt(0, rowsFor(editor, spec({ kind: 'figures', label: 'Figure' })))
    track()
    if (change === 'struck')
      editor.commands.deleteRange({ from: 0, to: editor.state.doc.firstChild!.nodeSize })
    editor.commands.insertContentAt(editor.state.doc.content.size, caption('two'))
    // The second caption gives the list something new to say. Updating twice shows that rows which
    // are themselves tracked are not piled up or lost by the next update.
    for (let i = 0; i < 2; i++) updateTables(editor, ['figures'])
    resolveAll(editor, accept)
    const blocks = editor.state.doc.children
    const rows = blocks.filter(({ attrs }) => attrs.gen)
    // The block behind the rows must be the empty paragraph from the start, so no remains of a row
    // are left in between and the paragraph was not swallowed.
    expect(blocks[rows.length].childCount).toBe(0)
    return rows.length > 0
  })
  expect(left).toEqual([isAccepted, isRejected])
})

test.each([
  ['in its row, with the pages of that', 'kiwi', 'apple5 fig7 kiwiKiwis5 plum6'],
  ['where its row was, once that would say something else', 'lime', 'apple6 kiwiKiwis4 fig8 lime6 plum7'],
])('a tracked correction in a list stays until somebody decides on it: %s', (_, name, expected) => {
  const editor = openPages([paragraph(entry('apple'), entry('kiwi')), paragraph(entry('plum'))])
  const rowsNow = () =>
    editor.state.doc.children.flatMap(row => (row.attrs.gen ? [row.textContent.replace(', ', '')] : []))
  const track = (author: string) =>
    Object.assign(editor.storage.trackChanges, { enabled: author !== '', author })
  const update = () => {
    // The first update can add rows, and each row is a page here. The second one gets the pages
    // right for the text that has come out of that.
    for (let i = 0; i < 2; i++) updateTables(editor, ['index'])
  }
  editor.commands.insertContentAt(0, rowsFor(editor, spec({ kind: 'index', columns: 1 })))
  update()
  track('Mona')
  // The start of the words in the second row, 'kiwi', whose four letters are replaced.
  const at = 1 + editor.state.doc.firstChild!.nodeSize
  editor.commands.insertContentAt({ from: at, to: at + 4 }, 'Kiwis')
  track('')
  editor.state.doc.descendants(({ attrs }, pos) => {
    if (attrs.main === 'kiwi') editor.view.dispatch(editor.state.tr.setNodeAttribute(pos, 'main', name))
  })
  editor.commands.insertContentAt(editor.state.doc.content.size, paragraph(entry('fig')))
  track('Ali')
  update()
  // With four rows above it the first paragraph is page 5. If the entry is renamed, the corrected
  // row stays as a fifth with its old page 4, and a row for 'lime' joins it, so the entries move
  // on to page 6.
  expect(rowsNow().join(' ')).toBe(expected)
  resolveAll(editor, false)
  update()
  // Once the correction is rejected, its row has no reason to stay apart: four rows remain in both
  // cases, and the pages are the same.
  expect(rowsNow().join(' ')).toBe(`apple5 fig7 ${name}5 plum6`)
})

test('a corrected entry of a list of figures has the number that its figure has by now', () => {
  const caption = (name: string): NodeJson => ({
    ...paragraph({ type: 'seqField', attrs: { label: 'Figure' } }, `: ${name}`),
    attrs: { caption: 'Figure' },
  })
  const editor = openPages([paragraph('text'), caption('old view')])
  editor.commands.insertContentAt(
    0,
    rowsFor(editor, spec({ kind: 'figures', label: 'Figure', showPages: false })),
  )
  Object.assign(editor.storage.trackChanges, { enabled: true, author: 'Mona' })
  // The number in the row is plain text, '1: old view', so the index in textContent is also the
  // offset in the block.
  const at = 1 + editor.state.doc.firstChild!.textContent.indexOf('old')
  editor.commands.insertContentAt({ from: at, to: at + 3 }, 'new')
  // The new caption goes right behind the list and before the other, so it becomes figure 1. The
  // corrected row has to turn from 1 to 2 although its words are kept.
  editor.commands.insertContentAt(editor.state.doc.firstChild!.nodeSize, caption('first'))
  updateTables(editor, ['figures'])
  const rows = editor.state.doc.children.filter(({ attrs }) => attrs.gen)
  expect(rows.map(({ textContent }) => textContent)).toEqual(['1: first', '2: oldnew view'])
})

test('a corrected entry takes the place of its row also once its caption says something else', () => {
  const caption = (name: string): NodeJson => ({
    ...paragraph({ type: 'seqField', attrs: { label: 'Figure' } }, `: ${name}`),
    attrs: { caption: 'Figure' },
  })
  const editor = openPages([paragraph('text'), caption('old view'), caption('harbour')])
  editor.commands.insertContentAt(
    0,
    rowsFor(editor, spec({ kind: 'figures', label: 'Figure', showPages: false })),
  )
  // Replaces words in the top-level block with that index. The sum begins at 1 to get past the
  // opening of the block itself.
  const reword = (from: string, to: string, index: number) => {
    const block = editor.state.doc.child(index)
    const start = editor.state.doc.children.slice(0, index).reduce((sum, { nodeSize }) => sum + nodeSize, 1)
    // A seqField takes one position but gives no text by itself, so one character stands in for
    // it. Otherwise each index behind it would be too small by one.
    const at = start + block.textBetween(0, block.content.size, '', '\ufffc').indexOf(from)
    editor.commands.insertContentAt({ from: at, to: at + from.length }, to)
  }
  Object.assign(editor.storage.trackChanges, { enabled: true, author: 'Mona' })
  reword('old', 'new', 0)
  Object.assign(editor.storage.trackChanges, { enabled: false })
  // Block 3 is the caption, behind two rows and the line 'text'. It is reworded with tracking off,
  // so the row has an open correction while its caption is simply different.
  reword('old view', 'the town', 3)
  for (let i = 0; i < 2; i++) updateTables(editor, ['figures'])
  const rows = editor.state.doc.children.filter(({ attrs }) => attrs.gen)
  // The corrected row stays the one for figure 1. A row for 'the town' beside it would list that
  // figure twice.
  expect(rows.map(({ textContent }) => textContent)).toEqual(['1: oldnew view', '2: harbour'])
})

test('authorities stand by category, those found everywhere as passim', () => {
  const pages = [1, 2, 3, 4, 5].map(n =>
    paragraph(authority('b'), authority('a', { category: 0, long: `long ${n}` })),
  )
  const editor = openPages([
    ...pages,
    paragraph(authority('c', { category: 9 }), authority('c', { category: 9 })),
  ])
  const rows = (options: object) =>
    rowsFor(editor, spec({ kind: 'authorities', category: 0, ...options })).map(rowText)
  // 'a' and 'b' are each on five pages, which is passim. 'a' shows the last long form it was
  // given, yet stands before 'b', so the order does not come from that form. 'c', twice on page 6,
  // has that page once.
  expect(rows({ passim: true, headings: true })).toEqual([
    '**قضايا**',
    'long 5…passim',
    'b…passim',
    '**مراجع**',
    'c…6',
  ])
  expect(rows({ passim: false, category: 1 })[1]).toBe('b…1, 2, 3, 4, 5')
  // Category 2 has no entries, and the table still has one row.
  expect(rows({ category: 2 })).toHaveLength(1)
})

const cite = (tag: string): NodeJson => ({ type: 'citation', attrs: { tag } })
const bibliography = (title = '') => spec({ id: 'b1', kind: 'bibliography', title })

/**
 * Two sources, each with its tag as its title, in a style that numbers them. A citation of another
 * tag finds no source.
 */
function openWithSources(content: NodeJson[]) {
  const editor = openEditor(content)
  const ydoc = new Y.Doc()
  for (const tag of ['one', 'two']) writeSource(ydoc, { ...emptySource(), tag, title: tag, year: '2001' })
  setReferenceContext(editor, { ydoc, layout: () => ({ citationStyle: 'ieee' }) })
  return editor
}

test('all rows of a table have their pages at one side, whatever they are written in', () => {
  const editor = openPages([paragraph(authority('المادة 12')), paragraph(authority('Smith v. Jones'))])
  const sidesOf = () => rowsFor(editor, spec({ kind: 'authorities' })).map(({ attrs }) => attrs?.dir ?? null)
  // With one row of each script the table runs from the right. A `dir` is given to the row whose
  // own letters run the other way, and the Arabic row does without.
  expect(sidesOf()).toEqual([null, 'rtl'])
  editor.commands.insertContentAt(0, paragraph(authority('In re Gault'), authority('Roe v. Wade')))
  // Three Latin rows against one Arabic turn the table round, and now the Arabic row needs the
  // `dir`.
  expect(sidesOf()).toEqual(['ltr', null, null, null])
})

test('citations are numbered by first citation, on screen and in saved copies', () => {
  const editor = openWithSources([paragraph(cite('two'), cite('one'), cite('two'), cite('gone'))])
  // The context was set after the editor had been opened, so an empty transaction follows before
  // the citations are read from the screen.
  editor.view.dispatch(editor.state.tr)
  const shown = [...editor.view.dom.querySelectorAll('.citation')].map(element => element.textContent)
  // The second citation of 'two' repeats its 1, and the unknown tag shows a notice in place of a
  // number.
  expect(shown).toEqual(['[1]', '[2]', '[1]', '(مصدر غير موجود)'])
  const saved = withReferenceValues(editor, jsonOf(editor)).content[0].content
  expect(saved?.map(node => node.attrs?.cached)).toEqual(shown)
})

test('in a file the stop of "et al." stays at its words, whatever side the line runs', () => {
  const editor = openEditor([paragraph(cite('one'))])
  const ydoc = new Y.Doc()
  const authors = ['Smith', 'Brown', 'Lee', 'Gray'].map(last => ({ first: '', last }))
  writeSource(ydoc, { ...emptySource(), tag: 'one', title: 'One', authors })
  setReferenceContext(editor, { ydoc, layout: () => ({ citationStyle: 'mla' }) })
  const [saved] = withReferenceValues(editor, jsonOf(editor)).content[0].content!
  // A full stop has no direction of its own. Between Latin letters and the invisible left-to-right
  // mark it stays with the letters, even if the line and its closing bracket run from the right.
  expect(saved.attrs?.cached).toBe('(Smith et al.\u200e)')
})

test('updating makes one table, and leaves what was typed between its rows', () => {
  const editor = openWithSources([paragraph(cite('one'), cite('two'))])
  const rows = rowsFor(editor, bibliography('المراجع'))
  editor.commands.insertContentAt(editor.state.doc.content.size, rows)
  // Blocks that rowText finds empty drop out, among them the first paragraph, since citations
  // carry no text in the JSON.
  const blocks = () => jsonOf(editor).content.map(rowText).filter(Boolean)
  const table = ['المراجع', '[1] _one_, 2001.', '[2] _two_, 2001.']
  expect(blocks()).toEqual(table)

  // Before the last row, so the typed line splits the table in two.
  const second = editor.state.doc.content.size - editor.state.doc.lastChild!.nodeSize
  editor.commands.insertContentAt(second, paragraph('typed'))
  expect(updateTables(editor, ['index'])).toBe(0)
  expect(updateTables(editor, ['bibliography'])).toBe(1)
  // The rows are gathered where the table began, and the typed line comes out behind them.
  expect(blocks()).toEqual([...table, 'typed'])
  const settled = editor.state.doc
  expect(updateTables(editor, ['bibliography'])).toBe(1)
  // The same object, not just an equal one: an update that changes nothing leaves the document
  // untouched, though it still counts the table.
  expect(editor.state.doc).toBe(settled)
  expect([hasTable(editor, 'bibliography'), hasTable(editor, 'index')]).toEqual([true, false])
})

const clipboardEvent = (type: string, data: DataTransfer) =>
  new ClipboardEvent(type, { clipboardData: data, cancelable: true })

test('a bookmark stays with its place when its text is copied, and comes back where it was replaced', () => {
  const editor = openEditor([paragraph({ type: 'bookmark', attrs: { name: 'here' } }, 'text'), paragraph()])
  const data = new DataTransfer()
  const names = () =>
    jsonOf(editor).content.map(({ content = [] }) => content.map(({ type }) => type).join('+'))
  const paste = () => editor.view.dom.dispatchEvent(clipboardEvent('paste', data))
  // From before the bookmark, at 1, to the end of the four letters. The first paste then replaces
  // the bookmark together with its text, so the name is free and can come back.
  editor.commands.setTextSelection({ from: 1, to: 6 })
  editor.view.dom.dispatchEvent(clipboardEvent('copy', data))
  paste()
  expect(names()).toEqual(['bookmark+text', ''])
  // Into the empty last paragraph. The name is now taken by the first one, so the text arrives
  // without its bookmark.
  editor.commands.setTextSelection(editor.state.doc.content.size - 1)
  paste()
  expect(names()).toEqual(['bookmark+text', 'text'])
})

test('a pasted table has an id of its own, some of its rows elsewhere are plain text', () => {
  const editor = openWithSources([paragraph(cite('one'), cite('two'))])
  editor.commands.insertContentAt(editor.state.doc.content.size, [
    ...rowsFor(editor, bibliography('T')),
    paragraph(),
  ])
  const { doc } = editor.state
  const start = doc.firstChild!.nodeSize
  // Copies a range and pastes it into the last paragraph, with one DataTransfer as the clipboard
  // of both events.
  const copy = (from: number, to: number) => {
    const data = new DataTransfer()
    editor.commands.setTextSelection({ from, to })
    editor.view.dom.dispatchEvent(clipboardEvent('copy', data))
    editor.commands.setTextSelection(editor.state.doc.content.size - 1)
    editor.view.dom.dispatchEvent(clipboardEvent('paste', data))
  }
  const ids = () => jsonOf(editor).content.map(({ attrs }) => attrs?.gen && JSON.parse(attrs.gen).id)
  // From the first letter of the heading to the last of the final row: the empty paragraph behind
  // takes two positions and the end of that row one.
  copy(start + 1, doc.content.size - 3)
  // Block 0 is the citing paragraph, 1 to 3 are the table and 4 to 6 its copy. If the copy kept
  // the id 'b1', the two would be taken for one table, and an update could not count 2.
  const [, first, , , second, , last] = ids()
  expect(first).toBe('b1')
  expect(second).toMatch(/^[0-9a-f]{8}$/)
  expect(last).toBe(second)
  expect(updateTables(editor, ['bibliography'])).toBe(2)
})

test('a text pasted into another document lists there the sources that came with it; one undo takes all back', () => {
  const from = openWithSources([paragraph(cite('two'), cite('one'))])
  from.commands.insertContentAt(from.state.doc.content.size, rowsFor(from, bibliography()))
  const data = new DataTransfer()
  from.commands.selectAll()
  from.view.dom.dispatchEvent(clipboardEvent('copy', data))

  // No source is written into this document, so the titles in the list must have come with the
  // clipboard.
  const ydoc = new Y.Doc()
  const to = openEditor([], ydoc)
  setReferenceContext(to, { ydoc, layout: () => ({ citationStyle: 'ieee' }) })
  to.view.dom.dispatchEvent(clipboardEvent('paste', data))
  const listed = to.state.doc.children.map(row => /^\[\d\] \w+/.exec(row.textContent)?.[0])
  expect(listed.filter(Boolean)).toEqual(['[1] two', '[2] one'])
  // The text, its sources and the list made from them have to be one step, or a part of the paste
  // would remain here.
  to.commands.undo()
  expect(to.state.doc.textContent).toBe('')
})

test('notes are found one after the other', () => {
  const note = (kind: string): NodeJson => ({ type: 'noteRef', attrs: { id: kind, kind } })
  const editor = openEditor([
    paragraph('a', note('footnote'), note('endnote'), 'b', note('footnote'), words('c')),
  ])
  // The footnotes stand at 2 and 5, with an endnote at 3 that is passed over. Beyond the last or
  // the first one the answer is false and the selection stays. Both footnotes have the same id, so
  // it is the place that counts.
  const jumps = [1, 1, 1, -1, -1].map(way => [
    jumpToNote(editor, 'footnote', way),
    editor.state.selection.from,
  ])
  expect(jumps).toEqual([
    [true, 2],
    [true, 5],
    [false, 5],
    [true, 2],
    [false, 2],
  ])
})

test('what is struck out counts nowhere, and shows the number that it would have', () => {
  const struck = (node: NodeJson): NodeJson => ({
    ...node,
    marks: [{ type: 'deletion', attrs: { author: 'A' } }],
  })
  // One note, citation and index entry with a numbered caption, all by one name. `change` wraps
  // each of the inline nodes, so that a whole part can be struck out.
  const part = (name: string, change = (node: NodeJson) => node): NodeJson[] => [
    paragraph(
      ...[
        { type: 'noteRef', attrs: { id: name, kind: 'footnote' } },
        { type: 'citation', attrs: { tag: name } },
        entry(name),
      ].map(change),
    ),
    {
      ...paragraph(...[{ type: 'seqField', attrs: { label: 'Figure' } }, words(`: ${name}`)].map(change)),
      attrs: { caption: 'Figure' },
    },
  ]
  // A caption without words or number must not become an empty row in the list of figures.
  const emptied: NodeJson = { type: 'paragraph', attrs: { caption: 'Figure' } }
  const editor = openEditor([...part('one'), ...part('two', struck), emptied, ...part('three')])
  const ydoc = new Y.Doc()
  for (const tag of ['one', 'two', 'three']) writeSource(ydoc, { ...emptySource(), tag, title: tag })
  setReferenceContext(editor, { ydoc, layout: () => ({ citationStyle: 'ieee' }) })
  const shown = withReferenceValues(editor, jsonOf(editor))
    .content.flatMap(({ content = [] }) => content)
    .map(({ attrs }) => attrs?.cached)
  // Three values for each part: note, citation, figure. The struck part shows 2, the number it
  // would have, and the third part has 2 as well, because the struck one is not counted.
  expect(shown.filter(Boolean)).toEqual(['1', '[1]', '1', '2', '[2]', '2', '2', '[2]', '2'])
  const list = (given: object) => rowsFor(editor, spec(given)).map(rowText)
  expect(list({ kind: 'figures', label: 'Figure' })).toEqual(['1: one', '2: three'])
  expect(list({ kind: 'index' })).toEqual(['one, 1', 'three, 1'])
  expect(list({ kind: 'bibliography', title: '' })).toHaveLength(2)
})

test('the bibliography has the numbers of the text after each change, also where two people cite at once', () => {
  const { a, b, here, exchange } = openPair()
  for (const tag of ['one', 'two', 'three']) writeSource(here, { ...emptySource(), tag, title: tag })
  for (const editor of [a, b])
    setReferenceContext(editor, { ydoc: here, layout: () => ({ citationStyle: 'ieee' }) })
  const cite = (tag: string): NodeJson => ({ type: 'citation', attrs: { tag } })
  // The rows lie between the first two paragraphs and the last. Cutting each at its second space
  // leaves the number and the title.
  const listed = () => a.state.doc.children.slice(2, -1).map(row => row.textContent.split(' ', 2).join(' '))
  a.commands.setContent({ type: 'doc', content: [paragraph(cite('one')), paragraph('y'), paragraph('z')] })
  const rows = rowsFor(a, spec({ kind: 'bibliography', title: '' }))
  // The paragraph 'z' takes three positions, so this is right before it.
  a.commands.insertContentAt(a.state.doc.content.size - 3, rows)
  exchange()
  a.commands.insertContentAt(1, cite('two'))
  expect(listed()).toEqual(['[1] two,', '[2] one,'])
  // `b` has not yet received the citation of 'two'. Its first paragraph is still three long, and 4
  // is the start of 'y', behind all citations.
  b.commands.insertContentAt(4, cite('three'))
  exchange()
  followTables(a)
  // Both edits are merged: 'two' and 'one' in the first paragraph, 'three' in the second. Each
  // side alone had a list of two works, so the merged text needs one that neither had made.
  expect(listed()).toEqual(['[1] two,', '[2] one,', '[3] three,'])
  // Takes out the citation of 'two'. Its row goes and the others move up, with no further call of
  // followTables.
  a.commands.deleteRange({ from: 1, to: 2 })
  expect(listed()).toEqual(['[1] one,', '[2] three,'])
})
