// @vitest-environment happy-dom
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { expect, onTestFinished, test, vi } from 'vitest'
import * as Y from 'yjs'
import { isItem } from '../../../lib/listItems'
import type { Dialogs } from '../../../ui'
import type { EditorContext } from '../../actions'
import { DEFAULT_LAYOUT } from '../../pageLayout'
import { placesOf } from '../../positions/objectPositions'
import {
  deleteSource,
  emptySource,
  insertNote,
  readSources,
  referenceText,
  setReferenceContext,
  withReferenceValues,
  writeSource,
} from '../../references'
import type { NodeJson } from '../../schema'
import { merge, openClient } from '../../testing/clients'
import { paragraph, words } from '../../testing/editors'
import { endStep } from '../../undo/history'
import { controlProperties } from '../developer/properties'
import { FIGURE, insertCaption, labelField } from './captions'
import { cite, saveEdited } from './citations'
import { placeToc } from './contents'
import { insertCrossReference } from './crossReference'
import { mark, markAll } from './marking'
import { importSources } from './sourceFiles'
import { insertRows, update } from './tables'

/**
 * Tests the reference tools against real editors: captions, cross-references, citations, sources,
 * index entries, generated lists and the clipboard. Most tests start from `open`, which loads the
 * same content into two clients and returns the first with its helpers. `formDuring` replaces a
 * dialog and lets the second client change the document before the answer arrives, so that a
 * command has to cope with positions that moved while it waited. The context has no dialogs of its
 * own; tests of captions add them to its actions before they call the command. Expected positions
 * are ProseMirror positions, where entering or leaving a block and passing an atom count one each.
 */
function open(...content: NodeJson[]) {
  const [here, there] = [openClient('here'), openClient('there')]
  onTestFinished(() => [here, there].forEach(({ close }) => void close()))
  here.editor.commands.setContent({ type: 'doc', content })
  // Clears the history, so that undo in a test cannot take away the content it began with.
  here.undoManager.clear()
  // The second client has to hold the same document before it can make a change of its own in it.
  merge([here, there])
  const toast = vi.fn()
  const context = {
    editor: here.editor,
    actions: { toast, layout: DEFAULT_LAYOUT },
  } as unknown as EditorContext
  /** A form that is answered after another device has made a change. */
  const formDuring = (change: (other: Editor) => unknown, answer: Record<string, string>) => ({
    info: vi.fn(),
    form: (async (_title, fields) => {
      // The order matters: the other client changes first, the merge carries this over, and only
      // then does the waiting command get its answer.
      change(there.editor)
      merge([here, there])
      // Fields keep the value that the form offered, or an empty string, unless the test answers
      // them itself.
      return { ...Object.fromEntries(fields.map(({ name, value = '' }) => [name, value])), ...answer }
    }) satisfies Dialogs['form'],
  })
  // Sets the mode directly in the storage, so a test can go from open to protected halfway
  // through.
  const protect = () => Object.assign(here.editor.storage.editProtection, { mode: 'readOnly' })
  const attrsOf = (type: string) => placesOf(here.editor.state.doc, type).map(({ node }) => node.attrs)
  return { ...here, context, toast, formDuring, protect, attrsOf }
}

// In the two rows that mix languages the last label decides: جدول and then Figure gives Figure,
// Figure and then شكل gives شكل. With no caption at all the result is شكل.
test.each([
  ['شكل', []],
  ['Figure', ['Table']],
  ['Figure', ['جدول', 'Figure']],
  ['شكل', ['Figure', 'شكل']],
])('the next caption is a "%s" after %j', (expected, labels) => {
  const { context } = open(paragraph(...labels.map(label => ({ type: 'seqField', attrs: { label } }))))
  const { value, options } = labelField(context, FIGURE)
  expect(value).toBe(expected)
  // The proposed value must also be among the options, or the form would start with a choice that
  // it does not list.
  expect(options!.map(({ value }) => value)).toContain(expected)
})

test('the first caption is in the language of its article', () => {
  const lines = ['مقال', 'An article', 'with two lines'].map(text => paragraph(text))
  // The empty paragraph goes in as the second line, so it has Arabic above it and English below.
  const { editor, context } = open(...lines.toSpliced(1, 0, { type: 'paragraph' }))
  const labelAt = (pos: number) => {
    editor.commands.setTextSelection(pos)
    return labelField(context, FIGURE).value
  }
  // The first line takes up 0 to 6 and the empty one 6 to 8. Position 2 is thus in the Arabic
  // words, 7 in the empty line and 10 in the English one; the empty line follows what stands above
  // it.
  expect([labelAt(2), labelAt(7), labelAt(10)]).toEqual(['شكل', 'شكل', 'Figure'])
})

test('a label has the word that its captions have in the text, and no other has the same', () => {
  const number = { type: 'seqField', attrs: { label: 'Table' } }
  // The label is stored as Table while the text says جدول, so the stored name and the visible word
  // differ on purpose.
  const { context } = open({ ...paragraph('جدول ', number), attrs: { caption: 'Table' } })
  const { value, options } = labelField(context, FIGURE)
  expect(value).toBe('شكل')
  // Exactly one option may read جدول, and it must carry the stored value, so that a new caption
  // joins the existing count.
  expect(options!.filter(({ label }) => label === 'جدول').map(({ value }) => value)).toEqual(['Table'])
})

const heading = (text: string): NodeJson => ({ type: 'heading', attrs: { level: 1 }, content: [words(text)] })
/**
 * A function and not a constant, since `markAll` asks for an entry once for each place.
 */
const entry = (): NodeJson => ({ type: 'indexEntry', attrs: { main: 'word' } })

// The chosen heading "two" stands from 5 to 10.
test.each<[string, (other: Editor) => unknown, string[]]>([
  [
    'inserts above it',
    other => other.commands.insertContentAt(0, [heading('new'), paragraph('text')]),
    ['two'],
  ],
  ['types in it', other => other.commands.insertContentAt(9, words('!')), ['two!']],
  [
    'moves it',
    other =>
      other.commands.setContent({ type: 'doc', content: [heading('two'), heading('one'), paragraph('see')] }),
    ['two'],
  ],
  ['deletes it', other => other.commands.deleteRange({ from: 5, to: 10 }), []],
])(
  'a cross-reference hits its heading, or nothing, while another device %s',
  async (_name, change, shown) => {
    const { editor, formDuring, attrsOf } = open(heading('one'), heading('two'), paragraph('see'))
    // Target 1 is the second heading. `noteNumber` does not apply to a heading, so the reference
    // falls back to its text, which is what the rows expect.
    await insertCrossReference(editor, formDuring(change, { target: '1', show: 'noteNumber' }))
    expect(attrsOf('crossRef').map(({ target, show }) => referenceText(editor, target, show, 0))).toEqual(
      shown,
    )
    // When the heading is gone there must be no stray hidden bookmark either, so both counts go to
    // zero together.
    expect(attrsOf('bookmark')).toHaveLength(shown.length)
  },
)

test('a cross-reference to a numbered clause shows its number, also once others come above it', async () => {
  // The third level displays only its letter, as in (a); the full number has to be put together
  // from the levels above it.
  const clause = (level: number, text: string) => ({
    ...paragraph(text),
    attrs: {
      numbered: ['0|decimal|%1.', '1|decimal,decimal|%1.%2', '2|decimal,decimal,lowerLetter|(%3)'][level],
    },
  })
  const { editor, formDuring, attrsOf } = open(
    clause(0, 'Sale'),
    clause(1, 'Price'),
    clause(2, 'in cash'),
    paragraph('see'),
  )
  // The two clauses above come first in the list of targets, so index 2 is the clause "in cash".
  await insertCrossReference(
    editor,
    formDuring(() => undefined, { target: '2', show: 'fullNumber' }),
  )
  // Reads the number anew from the document at each call, with nothing kept from the insertion.
  const shown = () => {
    const [{ target, show }] = attrsOf('crossRef')
    return referenceText(editor, target, show, 0)
  }
  expect(shown()).toBe('1.1(a)')
  // One more clause of the top level in front turns the leading 1 into 2 and leaves the rest of
  // the number alone.
  editor.commands.insertContentAt(0, clause(0, 'Definitions'))
  expect(shown()).toBe('2.1(a)')
})

// Bookmarks are listed before items of lists, so the one called Fee is 0. The items Price, cash
// and card follow as 1, 2 and 3, and both rows end at the same line. The bulleted item has no
// number and is not offered.
test.each([
  ['a bookmark in it', '0'],
  ['itself', '3'],
])('a cross-reference to an item of a list by %s shows its number', async (_by, target) => {
  const mark = { type: 'bookmark', attrs: { name: 'Fee' } }
  const item = (...content: NodeJson[]) => ({ type: 'listItem', content })
  const inner = { type: 'orderedList', content: [item(paragraph('cash')), item(paragraph(mark, 'card'))] }
  const bullets = { type: 'bulletList', content: [item(paragraph('no number'))] }
  const list = { type: 'orderedList', content: [item(paragraph('Price'), inner)] }
  const { editor, formDuring, attrsOf } = open(bullets, list, paragraph('see'))
  // The end of the last paragraph, so that the reference goes in outside the lists whose numbers
  // it shows.
  editor.commands.setTextSelection(editor.state.doc.content.size - 1)
  await insertCrossReference(
    editor,
    formDuring(() => undefined, { target, show: 'fullNumber' }),
  )
  // The second item of the inner list within the first item of the outer one gives 1.b.
  expect(attrsOf('crossRef').map(({ target, show }) => referenceText(editor, target, show, 0))).toEqual([
    '1.b',
  ])
})

test('a cross-reference names each caption once', async () => {
  const caption = (...content: (string | NodeJson)[]): NodeJson => ({
    ...paragraph(...content),
    attrs: { caption: 'شكل' },
  })
  const number: NodeJson = { type: 'seqField', attrs: { label: 'شكل', format: 'decimal' } }
  // Four shapes of a caption: with its word before the number, with the number alone, with no
  // words after it, and with no number field. The second takes its word from the `caption`
  // attribute, the fourth its number from the running count.
  const { editor } = open(
    caption('شكل ', number, ': الهطول'),
    caption(number, ': الحرارة'),
    caption('شكل ', number),
    caption('الرياح: شتاءً'),
  )
  // Answering null cancels the command, so nothing is inserted and only the offered options are
  // examined.
  const form = vi.fn<Dialogs['form']>(async () => null)
  await insertCrossReference(editor, { info: vi.fn(), form })
  const [targets] = form.mock.calls[0][1]
  // The third label has no colon because no words follow, and the fourth keeps the colon that
  // belongs to its own text.
  expect(targets.options?.map(({ label }) => label)).toEqual([
    'شكل 1: الهطول',
    'شكل 2: الحرارة',
    'شكل 3',
    'شكل 4: الرياح: شتاءً',
  ])
})

test('clauses to refer to run as their words do, whatever letters their numbers have', async () => {
  // The second level shows a Latin letter, which is what can pull an Arabic line to the wrong
  // side.
  const clause = (level: number, text: string) => ({
    ...paragraph(text),
    attrs: { numbered: ['0|decimal|%1.', '1|decimal,lowerLetter|(%2)'][level] },
  })
  const { editor } = open(clause(0, 'البيع'), clause(1, 'نقداً'), clause(1, 'by card'))
  const form = vi.fn<Dialogs['form']>(async () => null)
  await insertCrossReference(editor, { info: vi.fn(), form })
  const [{ options = [] }] = form.mock.calls[0][1]
  // Takes the first character that sets a direction, be it a letter or a mark. Digits are passed
  // over, since they decide nothing here.
  const sides = options.map(({ label }) => /[\p{L}\u200e\u200f]/u.exec(label)![0])
  // The first clause has only a digit and needs no mark. The second would begin with the Latin
  // letter of its number, so a right-to-left mark comes first. In the third, number and words
  // agree.
  expect(sides).toEqual(['ا', '\u200f', 'b'])
})

test('properties reach their own control and leave unchanged items whole', async () => {
  // The first choice contains a comma of its own, so it would fall into two if the list were
  // joined and split at commas.
  const options = JSON.stringify(['Amman, Jordan', 'Cairo'])
  const list: NodeJson = { type: 'contentControl', attrs: { kind: 'dropdown', options } }
  const { editor, formDuring, attrsOf } = open(paragraph(list))
  editor.commands.setNodeSelection(1)
  // Puts another control at the very position that was selected, which pushes the chosen one to
  // the right while its form is open.
  const before = (other: Editor) =>
    other.commands.insertContentAt(1, { type: 'contentControl', attrs: { kind: 'text' } })
  await controlProperties(editor, formDuring(before, { title: ' City ' }))
  // The newcomer keeps its empty title. The chosen control gets the trimmed one, and its options
  // come back exactly as they were stored.
  expect(attrsOf('contentControl')).toMatchObject([
    { kind: 'text', title: '' },
    { title: 'City', options },
  ])
})

test('a new tag is one step with its citations, and is not taken where they may not change', () => {
  const { editor, ydoc, undoManager, protect, attrsOf } = open(
    paragraph({ type: 'citation', attrs: { tag: 'old' } }),
  )
  const source = { ...emptySource(), tag: 'old', title: 'Book' }
  // Reads the list of sources and the citations in the text together, so a change that reached
  // only one of them shows up as two different tags.
  const tags = () => [...readSources(ydoc), ...attrsOf('citation')].map(({ tag }) => tag)
  writeSource(ydoc, source)
  saveEdited(editor, ydoc, { ...source, tag: 'new' }, source)
  expect(tags()).toEqual(['new', 'new'])
  // A single undo has to restore both sides; two separate steps would leave the tags unlike here.
  undoManager.undo()
  expect(tags()).toEqual(['old', 'old'])
  protect()
  // The citation cannot be changed now, so the source must keep its old tag too, or the citation
  // would point at nothing.
  saveEdited(editor, ydoc, { ...source, tag: 'new' }, source)
  expect(tags()).toEqual(['old', 'old'])
})

test('a source that two change at once has what both did, and one that is gone stays so', () => {
  const { editor, ydoc } = open(paragraph())
  // `seen` is the source as the form showed it. Comparing with it tells which fields the user has
  // changed.
  const seen = { ...emptySource(), tag: 'a', title: 'Book', year: '2020' }
  // Stands for the other user, who changes the year after the form was filled.
  writeSource(ydoc, { ...seen, year: '2021' })
  // Only the title differs from `seen`, so only the title is written and the year 2021 survives.
  expect(saveEdited(editor, ydoc, { ...seen, title: 'The Book' }, seen)).toBe('a')
  expect(readSources(ydoc)).toMatchObject([{ title: 'The Book', year: '2021' }])
  deleteSource(ydoc, 'a')
  // Saving after the deletion answers null and must not bring the source back.
  expect(saveEdited(editor, ydoc, { ...seen, title: 'Late' }, seen)).toBeNull()
  expect(readSources(ydoc)).toEqual([])
})

test('a corrected file replaces its sources, which undo brings back; RIS is read from a text file too', () => {
  const { ydoc, undoManager } = open(paragraph())
  const bib = '@book{a1, title={One}, author={الصالح، سمير}, year={2020}}'
  // The second file corrects the first under the same key. The fourth brings the title of the
  // third again with a year added, and counts as its replacement although the file has another
  // name.
  const files = [
    ['a.bib', bib],
    ['a.bib', bib.replace('One', 'First')],
    ['b.txt', 'TY  - BOOK\nTI  - Two\nER  - '],
    ['b.ris', 'TY  - BOOK\nTI  - Two\nPY  - 2001\nER  - '],
    ['c.bib', 'nothing'],
  ]
  const results = files.map(([name, text]) => {
    // Closes the step before each import, so that every file can be undone by itself.
    endStep(undoManager)
    const { count, replaced } = importSources(ydoc, name, text)
    return [count, replaced]
  })
  expect(results).toEqual([
    [1, 0],
    [1, 1],
    [1, 0],
    [1, 1],
    [0, 0],
  ])
  const titles = () => readSources(ydoc).map(({ title, year }) => `${title} ${year}`)
  expect(titles()).toEqual(['First 2020', 'Two 2001'])
  // Three undos take back the RIS file, the text file and the corrected title in that order. The
  // last file held no source, so it has no step to undo.
  for (let step = 0; step < 3; step++) undoManager.undo()
  expect(titles()).toEqual(['One 2020'])
})

test('marking passes over code, and nothing is called done that protection refused', () => {
  // The words match twice in the first paragraph, once alone and once inside "swords". The code
  // block has them as well but is not entered.
  const { editor, context, toast, protect } = open(
    paragraph('word swords'),
    { type: 'codeBlock', content: [words('word')] },
    paragraph(),
  )
  insertRows(context, {
    kind: 'index',
    id: 'i',
    runIn: false,
    columns: 1,
    rightAlign: false,
    leader: 'dot',
    letters: false,
  })
  expect(markAll(editor, 'word', entry)).toBe(2)
  // From here on the same calls are refused: `markAll` has to answer null and not 0, which would
  // mean that no place was found.
  protect()
  expect(markAll(editor, 'word', entry)).toBeNull()
  update(context, 'index', 'done')
  // The message "done" was passed to `update`, and it may not appear when nothing was updated.
  expect(toast).not.toHaveBeenCalled()
})

test('an entry that stands nowhere as it is written marks the selected words', () => {
  const { editor } = open(paragraph('Yasmin Hegazy'), paragraph('by Yasmin Hegazy'))
  const places = () => placesOf(editor.state.doc, 'indexEntry').map(({ pos }) => pos)
  // Selects the whole name in the first paragraph, since the inverted form given below occurs
  // nowhere in the text.
  editor.commands.setTextSelection({ from: 1, to: 14 })
  expect(markAll(editor, 'Hegazy, Yasmin', entry)).toBe(2)
  // The first name ends at 14. The second ends at 32 in the untouched document, and the entry that
  // went in before it moves this to 33.
  expect(places()).toEqual([14, 33])
})

test('an index of columns leaves the text before it the columns of its own section', () => {
  // A break of three columns already stands below the text, so the text in front of the index
  // belongs to a section of three.
  const three: NodeJson = { type: 'sectionBreak', attrs: { kind: 'continuous', columns: '{"count":3}' } }
  const { editor, context, attrsOf } = open(paragraph('text', entry()), three, paragraph())
  editor.commands.setTextSelection(2)
  insertRows(context, {
    kind: 'index',
    id: 'i',
    runIn: false,
    columns: 2,
    rightAlign: false,
    leader: 'dot',
    letters: false,
  })
  // The outer values are the three columns that must survive around the index, and the 2 between
  // them is the index's own.
  expect(attrsOf('sectionBreak').map(({ columns }) => JSON.parse(columns).count)).toEqual([3, 2, 3])
})

test('a list that comes into an empty line leaves the line below it, and the caret there', () => {
  const { editor, context } = open(paragraph('text'), paragraph(), heading('Next'))
  // The first paragraph takes up 0 to 6, so 7 is inside the empty second line.
  editor.commands.setTextSelection(7)
  for (const title of ['Books', 'Works']) {
    insertRows(context, { kind: 'bibliography', id: title, title })
    // Typing shows where the caret was left: the word has to land below the new list. The split
    // then gives the next round an empty line to start from.
    editor.commands.insertContent('below')
    editor.commands.splitBlock()
  }
  const lines = editor.state.doc.children.map(({ textContent }) => textContent)
  // Drops the rows that the lists generate, as only the order of titles and typed lines matters
  // here.
  expect(lines.filter(line => /text|Books|Works|below|Next/.test(line))).toEqual([
    'text',
    'Books',
    'below',
    'Works',
    'below',
    'Next',
  ])
})

// A line that already reads as a heading for contents is taken over as the title, and the table
// gets none of its own. Any other line stays as it is, and the table carries the title.
test.each([
  ['Contents', ['Table of Contents', '']],
  ['Prepared by Amira', ['Prepared by Amira', 'Table of Contents']],
])('contents below the line "%s" get one title', (line, expected) => {
  const { editor, attrsOf } = open(
    paragraph({ type: 'text', text: line }),
    { type: 'tableOfContents', attrs: { title: '' } },
    paragraph(),
  )
  placeToc(editor, {
    title: 'Table of Contents',
    levels: 3,
    showPages: true,
    rightAlign: true,
    leader: 'dot',
  })
  expect([editor.state.doc.firstChild!.textContent, attrsOf('tableOfContents')[0].title]).toEqual(expected)
})

test('a new note goes in after the selected words', () => {
  const { editor } = open(paragraph('keep this'))
  // Selects "keep". The note must follow the selection and not replace it.
  editor.commands.setTextSelection({ from: 1, to: 5 })
  insertNote(editor, 'footnote')
  expect(String(editor.state.doc.firstChild)).toBe('paragraph("keep", noteRef, " this")')
})

test('a citation of Latin names has the look of Latin letters, whatever stands before it', () => {
  const { editor } = open(paragraph('نص'))
  const ydoc = new Y.Doc()
  writeSource(ydoc, { ...emptySource(), tag: 'a', authors: [{ last: 'Ray', first: '' }] })
  // A font that is meant for left-to-right text only, so finding it on the citation proves which
  // side was chosen.
  const others = { side: 'ltr', fontFamily: 'Georgia' }
  setReferenceContext(editor, { ydoc, layout: () => ({ fileLooks: [{ kind: 'text', others }] }) })
  const digit = { type: 'text', text: '1) ', marks: [{ type: 'bold' }] }
  // What stands directly before the caret is a digit and a bracket in bold, which say nothing
  // about the script; the only letters before it are Arabic.
  editor.commands.setContent({ type: 'doc', content: [paragraph('نص ', digit)] })
  editor.commands.setTextSelection(7)
  cite(editor, 'a')
  const { marks } = editor.state.doc.firstChild!.lastChild!
  expect(marks.find(({ type }) => type.name === 'textStyle')?.attrs.fontFamily).toBe('Georgia')
})

test.each<[string, (editor: Editor) => unknown]>([
  ['a note', editor => insertNote(editor, 'footnote')],
  ['a citation', editor => cite(editor, 'a')],
])('%s is part of a link only within it', (_name, add) => {
  const link = { type: 'link', attrs: { href: 'https://example.com' } }
  const { editor } = open(paragraph({ type: 'text', text: 'site', marks: [link] }, ' text'))
  // The link covers 1 to 5. Its end comes first, so that this insertion does not shift position 3,
  // which lies within it.
  for (const place of [5, 3]) {
    editor.commands.setTextSelection(place)
    add(editor)
  }
  // Five children in order: half of the link, the addition inside it, the other half, the addition
  // at its end, and the plain text. Only the first three carry the mark.
  expect(editor.state.doc.firstChild!.children.map(({ marks }) => marks.length)).toEqual([1, 1, 1, 0, 0])
})

test.each<[string, (editor: Editor) => unknown]>([
  ['a note', editor => insertNote(editor, 'footnote')],
  ['a citation', editor => cite(editor, 'a')],
  ['an index entry', editor => mark(editor, entry())],
])('what is typed after %s looks like the text before it', (_name, add) => {
  const { editor } = open(paragraph(words('large', 'bold'), ' plain'))
  // Position 6 is the end of the bold word and at once the start of the plain one, so the look
  // could go either way.
  editor.commands.setTextSelection(6)
  add(editor)
  const { from } = editor.state.selection
  // With an empty range ProseMirror uses the stored marks or, without any, those at that place,
  // much as for typed text.
  editor.view.dispatch(editor.state.tr.insertText('!', from, from))
  expect(String(editor.state.doc.firstChild)).toMatch(
    /^paragraph\(bold\("large"\), .+, bold\("!"\), " plain"\)$/,
  )
})

test('copied text brings its sources along, under a tag that is free', () => {
  const [from, to] = [openClient('from'), openClient('to')]
  onTestFinished(() => [from, to].forEach(({ close }) => void close()))
  // B is cited only inside the note, whose content is kept as a JSON string in an attribute. A
  // search of the document's own nodes alone would miss it.
  const note = { type: 'doc', content: [paragraph({ type: 'citation', attrs: { tag: 'B' } })] }
  const noteRef = { type: 'noteRef', attrs: { id: 'n', content: JSON.stringify(note) } }
  from.editor.commands.setContent({
    type: 'doc',
    content: [paragraph('see ', { type: 'citation', attrs: { tag: 'A' } }, noteRef)],
  })
  // C is cited nowhere, so it must stay behind. A has the same tag as another source in the
  // receiving file, which forces a new tag.
  for (const tag of ['A', 'B', 'C']) writeSource(from.ydoc, { ...emptySource(), tag, title: `theirs ${tag}` })
  writeSource(to.ydoc, { ...emptySource(), tag: 'A', title: 'ours', year: '2001' })
  for (const { editor, ydoc } of [from, to])
    setReferenceContext(editor, { ydoc, layout: () => DEFAULT_LAYOUT })
  // One object serves both events, so the paste reads just what the copy has written.
  const clipboardData = new DataTransfer()
  const send = ({ editor }: typeof from, type: string) =>
    editor.view.dom.dispatchEvent(
      new ClipboardEvent(type, { clipboardData, bubbles: true, cancelable: true }),
    )
  from.editor.commands.selectAll()
  send(from, 'copy')
  send(to, 'paste')
  const titles = new Map(readSources(to.ydoc).map(({ tag, title }) => [tag, title]))
  expect([...titles.values()].sort()).toEqual(['ours', 'theirs A', 'theirs B'])
  const [cited] = placesOf(to.editor.state.doc, 'citation')
  // The pasted citation has to follow its source to the new tag; under the old one it would cite
  // the source of the receiving file.
  expect(titles.get(cited.node.attrs.tag)).toBe('theirs A')
})

// After a copy the first paragraph still holds the comment, so the pasted words come without it.
// After a cut it has gone from there, and the pasted words bring it along.
test.each([
  ['copy', ['asked', 'end '], ['asked']],
  ['cut', ['', 'end '], ['asked']],
])(
  'words are pasted with their comment only where it stands nowhere else: %s',
  (type, [first, last], commented) => {
    const asked: NodeJson = { type: 'text', text: 'asked', marks: [{ type: 'comment', attrs: { id: 'c' } }] }
    const { editor } = open({ type: 'paragraph', content: [asked] }, paragraph('end ')).context
    const clipboardData = new DataTransfer()
    const send = (type: string) =>
      editor.view.dom.dispatchEvent(
        new ClipboardEvent(type, { clipboardData, bubbles: true, cancelable: true }),
      )
    editor.commands.setTextSelection({ from: 1, to: 6 })
    send(type)
    // The end of the last paragraph, so the pasted words join "end " in one line.
    editor.commands.setTextSelection(editor.state.doc.content.size - 1)
    send('paste')
    expect(editor.state.doc.children.map(({ textContent }) => textContent)).toEqual([first, `${last}asked`])
    // Gathers the text that has marks. Exactly one piece is expected in both rows, wherever it
    // stands.
    const found: string[] = []
    editor.state.doc.descendants(({ text, marks }) => {
      if (text && marks.length) found.push(text)
    })
    expect(found).toEqual(commented)
  },
)

test('the caption of a table that was just pasted stands above it, also from the empty line below', async () => {
  const cell = { type: 'tableCell', content: [paragraph('12')] }
  const table = { type: 'table', content: [{ type: 'tableRow', content: [cell] }] }
  const opened = open(paragraph('Results'), table, paragraph(), heading('Palm station'))
  const { editor } = opened
  const { doc } = editor.state
  // Steps back over the last heading and out of the empty paragraph's closing edge, which puts the
  // caret into the empty line below the table.
  editor.commands.setTextSelection(doc.content.size - doc.lastChild!.nodeSize - 1)
  const dialogs = opened.formDuring(() => undefined, {})
  Object.assign(opened.context.actions, { userId: 'a', dialogs })
  await insertCaption(opened.context)
  const blocks = editor.state.doc.content.content
  // The caption goes above the table and the empty line is still there, so it was not used up for
  // the caption.
  expect(blocks.map(({ type, attrs }) => attrs.caption ?? type.name)).toEqual([
    'paragraph',
    'Table',
    'table',
    'paragraph',
    'heading',
  ])
})

// The number is a field without text, so nothing stands between the label and the colon. In an
// Arabic document the label شكل lets the direction stay automatic even with a Latin title. The
// label Plan would turn the line to the left, so those rows expect an explicit `rtl`. Without a
// title there is no colon.
test.each([
  ['the house was sold', 'rooms', '', 'Figure : rooms', 'auto'],
  ['بيع البيت', 'الغرف', '', 'شكل : الغرف', 'auto'],
  ['بيع البيت', 'System GMM', '', 'شكل : System GMM', 'auto'],
  ['بيع البيت', 'الغرف', 'Plan', 'Plan : الغرف', 'rtl'],
  ['بيع البيت', '', 'Plan', 'Plan ', 'rtl'],
])(
  'below "%s", the caption "%s" has its language in front and runs as it does',
  async (text, title, newLabel, line, dir) => {
    const opened = open(paragraph(text))
    const answer = { title, newLabel }
    Object.assign(opened.context.actions, {
      userId: 'b',
      dialogs: opened.formDuring(() => undefined, answer),
    })
    await insertCaption(opened.context)
    const caption = opened.context.editor.state.doc.child(1)
    expect([caption.textContent, caption.attrs.dir]).toEqual([line, dir])
  },
)

test('a caption has the number of the chapter in front that those above it have', async () => {
  // The chapter number is plain text in front of the field, so a new caption can only learn it
  // from its neighbours.
  const caption = (before: string) => ({
    ...paragraph(before, { type: 'seqField', attrs: { label: 'Table' } }, ': given'),
    attrs: { caption: 'Table' },
  })
  const opened = open(caption('جدول 2.'), paragraph('هنا'), caption('جدول 3.'), paragraph('وهنا'))
  const { editor } = opened.context
  const answer = { label: 'Table', title: 'new' }
  Object.assign(opened.context.actions, { userId: 'a', dialogs: opened.formDuring(() => undefined, answer) })
  // The lower line comes first, and each caption goes in below its line.
  for (const text of ['وهنا', 'هنا']) {
    editor.state.doc.forEach((line, pos) => {
      if (line.textContent === text) editor.commands.setTextSelection(pos + 1)
    })
    await insertCaption(opened.context)
  }
  // Each new caption copies the words of the nearest one above it, 2. in the first half and 3. in
  // the second.
  expect(editor.state.doc.children.map(({ textContent }) => textContent)).toEqual([
    ...['جدول 2.: given', 'هنا', 'جدول 2.: new'],
    ...['جدول 3.: given', 'وهنا', 'جدول 3.: new'],
  ])
  const form = vi.fn(async () => null)
  await insertCrossReference(editor, { form, info: vi.fn() } as unknown as Dialogs)
  const [, [{ options }]] = form.mock.lastCall as unknown as Parameters<Dialogs['form']>
  // The fields count on through the whole document, giving 1 to 4, because nothing tells them to
  // restart at a heading.
  expect(options?.map(({ label }) => label)).toEqual([
    ...['جدول 2.1: given', 'جدول 2.2: new'],
    ...['جدول 3.3: given', 'جدول 3.4: new'],
  ])
})

// The caption follows the second heading and the caret follows the third, so a written 2 becomes
// 3, whether the heading's number is bare or has a word around it. With plain text in between, the
// written 7 is kept even though it is not the chapter's number.
test.each([
  ['%1.', 'Table 2.', 'Table 3.'],
  ['Chapter %1', 'Table 2.', 'Table 3.'],
  ['Chapter %1', 'Table 7.', 'Table 7.', 'text'], // no heading since the one above
])(
  'below a heading with the number %s, the first caption after "%s" begins with "%s"',
  async (number, before, expected, between = 'heading') => {
    const heading = (text: string) => ({
      ...paragraph(text),
      type: 'heading',
      attrs: { level: 1, numbered: `0|decimal|${number}` },
    })
    const caption = {
      ...paragraph(before, { type: 'seqField', attrs: { label: 'Table' } }, ': given'),
      attrs: { caption: 'Table' },
    }
    const third = between === 'heading' ? heading('Three') : paragraph('Three')
    const opened = open(heading('One'), heading('Two'), caption, third, paragraph('here'))
    const { editor } = opened.context
    const dialogs = opened.formDuring(() => undefined, { label: 'Table', title: 'new' })
    Object.assign(opened.context.actions, { userId: 'a', dialogs })
    // Lands within the word "here", below all headings and the caption.
    editor.commands.setTextSelection(editor.state.doc.content.size - 2)
    await insertCaption(opened.context)
    expect(editor.state.doc.lastChild!.textContent).toBe(`${expected}: new`)
  },
)

test('captions that a thesis counts by chapters begin anew below each, and new ones have its number', async () => {
  const heading = (text: string) => ({
    ...paragraph(text),
    type: 'heading',
    attrs: { level: 1, numbered: '0|decimal|%1.' },
  })
  // `perHeading` makes the count start again below each heading of level 1, while the chapter in
  // front remains typed text.
  const number = { type: 'seqField', attrs: { label: 'Table', perHeading: 1 } }
  const caption = (chapter: string) => ({
    ...paragraph(`Table ${chapter}-`, number, ': given'),
    attrs: { caption: 'Table' },
  })
  const content = [heading('One'), caption('1'), caption('1'), heading('Two'), caption('2'), heading('Three')]
  const opened = open(...content, paragraph('here'))
  const { editor } = opened.context
  const dialogs = opened.formDuring(() => undefined, { label: 'Table', title: 'new' })
  Object.assign(opened.context.actions, { userId: 'a', dialogs })
  editor.commands.setTextSelection(editor.state.doc.content.size - 2)
  await insertCaption(opened.context)
  // Joins the typed words with the number that `withReferenceValues` stores in each field, which
  // is how the caption reads outside the editor.
  const shown = () => {
    const { content: blocks } = withReferenceValues(editor, editor.state.doc.toJSON())
    return blocks.flatMap(({ attrs, content: [before, field] = [] }) =>
      attrs?.caption ? before.text! + field.attrs!.cached : [],
    )
  }
  // The last one is the new caption: the first below the third heading, with that heading's number
  // in front.
  expect(shown()).toEqual(['Table 1-1', 'Table 1-2', 'Table 2-1', 'Table 3-1'])
  const form = vi.fn(async () => null)
  await insertCrossReference(editor, { form, info: vi.fn() } as unknown as Dialogs)
  const [, [{ options }]] = form.mock.lastCall as unknown as Parameters<Dialogs['form']>
  const labels = options!.map(({ label }) => label).filter(label => label.startsWith('Table'))
  // What the form offers must agree with these numbers, so both ways of counting are held to the
  // same rule.
  expect(labels.map(label => label.split(':')[0])).toEqual(shown())
  // Reads the rendered page, as a third view of the same numbers.
  const live = () => editor.view.dom.textContent!.match(/Table \d-\d/g)
  expect(live()).toEqual(shown())
  editor.state.doc.forEach(({ textContent }, pos) => {
    if (textContent === 'Two') editor.view.dispatch(editor.state.tr.setNodeAttribute(pos, 'level', 2))
  })
  // Once "Two" is of level 2 it no longer restarts the count. Its caption becomes the third below
  // "One", while the typed 2 in front stays.
  expect(live()).toEqual(['Table 1-1', 'Table 1-2', 'Table 2-3', 'Table 3-1'])
})

test('the caption of an equation is called so, also when the caret stands behind it', async () => {
  const drawing = JSON.stringify({ kind: 'equation', latex: 'a', svg: '<svg/>', w: 9, h: 9 })
  const opened = open({ type: 'paragraph', content: [{ type: 'image', attrs: { drawing } }] })
  const { editor } = opened.context
  Object.assign(opened.context.actions, { userId: 'a', dialogs: opened.formDuring(() => undefined, {}) })
  // The image takes up 1 to 2, so this is the caret right behind it with nothing selected.
  editor.commands.setTextSelection(2)
  await insertCaption(opened.context)
  // The second round selects the image itself, and both ways have to recognise the equation.
  editor.commands.setNodeSelection(1)
  await insertCaption(opened.context)
  expect(editor.state.doc.children.map(({ attrs }) => attrs.caption)).toEqual([null, 'معادلة', 'معادلة'])
})

test('the caption of a picture between two lines stands under it, not under the paragraph that it was put in', async () => {
  const picture = { type: 'image', attrs: { wrapType: 'topBottom' } }
  // Picture and words share one paragraph, so a caption put below that paragraph would stand under
  // the words and not the picture.
  const opened = open({ type: 'paragraph', content: [picture, { type: 'text', text: 'words below' }] })
  const { editor } = opened.context
  Object.assign(opened.context.actions, { userId: 'a', dialogs: opened.formDuring(() => undefined, {}) })
  editor.commands.setNodeSelection(1)
  await insertCaption(opened.context)
  const [line, caption, text] = editor.state.doc.children
  // The paragraph has been divided, and the caption stands between its two parts.
  expect([line.firstChild!.type.name, caption.attrs.caption, text.textContent]).toEqual([
    'image',
    'Figure',
    'words below',
  ])
  // The caret ends up in the caption; `toBe` asks for the very node and not for one that merely
  // looks the same.
  expect(editor.state.selection.$from.parent).toBe(caption)
})

test('a picture behind words stays behind them when it gets a caption', async () => {
  const picture = { type: 'image', attrs: { wrapType: 'topBottom' } }
  const opened = open({ type: 'paragraph', content: [{ type: 'text', text: 'See:' }, picture] })
  const { editor } = opened.context
  Object.assign(opened.context.actions, { userId: 'a', dialogs: opened.formDuring(() => undefined, {}) })
  // The four characters in front fill 1 to 5, so the picture stands at 5.
  editor.commands.setNodeSelection(5)
  await insertCaption(opened.context)
  const [line, caption] = editor.state.doc.children
  // Words before the picture are no reason to divide the line, so both stay together and the
  // caption follows.
  expect(line.children.map(({ type }) => type.name)).toEqual(['text', 'image'])
  expect(caption.attrs.caption).toBe('Figure')
})

// In the wanted strings a star marks the line with the picture. A caption above goes to the end of
// whatever precedes the line: the item before, the parent item's own line or, for the very first
// item, the place in front of the list. It thus never becomes the first line of an item.
test.each([
  ['below', 1, 'list[item[one] item[two* caption list[item[sub]]] item[three]]'],
  ['above', 1, 'list[item[one caption] item[two* list[item[sub]]] item[three]]'],
  ['below', 2, 'list[item[one] item[two list[item[sub* caption]]] item[three]]'],
  ['above', 2, 'list[item[one] item[two caption list[item[sub*]]] item[three]]'],
  ['above', 0, 'caption list[item[one*] item[two list[item[sub]]] item[three]]'],
])('the caption of a picture in a list stands %s its line (%#)', async (position, line, wanted) => {
  const item = (text: string, ...more: NodeJson[]): NodeJson => ({
    type: 'listItem',
    content: [paragraph(text), ...more],
  })
  const list = (...content: NodeJson[]): NodeJson => ({ type: 'orderedList', content })
  const opened = open(list(item('one'), item('two', list(item('sub'))), item('three')))
  const { editor } = opened.context
  // The ends of the texts in document order, which is one, two, sub, three; `line` is an index
  // into these.
  const ends: number[] = []
  editor.state.doc.descendants((node, pos) => {
    if (node.isText) ends.push(pos + node.nodeSize)
  })
  editor.commands.insertContentAt(ends[line], { type: 'image', attrs: { src: 'a.png' } })
  editor.commands.setNodeSelection(ends[line])
  const dialogs = opened.formDuring(() => undefined, { position })
  Object.assign(opened.context.actions, { userId: 'a', dialogs })
  await insertCaption(opened.context)
  // Writes the tree as a short string, so that a misplaced caption is visible at once. A line with
  // more than one child holds the picture besides its text.
  const tell = (node: PmNode): string => {
    if (node.isTextblock)
      return node.attrs.caption ? 'caption' : node.textContent + (node.childCount > 1 ? '*' : '')
    const inside = node.children.map(tell).join(' ')
    return node.type.name === 'doc' ? inside : `${isItem(node) ? 'item' : 'list'}[${inside}]`
  }
  // An empty paragraph contributes an empty string, which would leave a space at the edge without
  // the trim.
  expect(tell(editor.state.doc).trim()).toBe(wanted)
})

test('the caption of a picture in a cell stands under it, not beside the table', async () => {
  const cells = ['a', 'b'].map(src => ({
    type: 'tableCell',
    content: [{ type: 'paragraph', content: [{ type: 'image', attrs: { src } }] }],
  }))
  const opened = open({ type: 'table', content: [{ type: 'tableRow', content: cells }] })
  const { editor } = opened.context
  Object.assign(opened.context.actions, { userId: 'a', dialogs: opened.formDuring(() => undefined, {}) })
  // Table, row, cell and paragraph open at 0 to 3, so 4 is the picture in the first cell.
  editor.commands.setNodeSelection(4)
  await insertCaption(opened.context)
  const row = editor.state.doc.firstChild!.firstChild!
  // The first cell has gained a caption below its picture, and the second is unchanged.
  expect(row.children.map(cell => cell.children.map(({ attrs }) => !!attrs.caption))).toEqual([
    [false, true],
    [false],
  ])
})

test('lists that come in at the start of a line stand above it in their order, and the caret stays in it', () => {
  const { editor, context } = open(paragraph('text'), heading('Abstract'), paragraph('below'))
  // The first line takes up 0 to 6, so 7 is the start of the heading's text.
  editor.commands.setTextSelection(7)
  // Both lists go in from the same caret, which has to stay in the heading; otherwise the second
  // list could end up above the first.
  for (const title of ['Books', 'Works']) insertRows(context, { kind: 'bibliography', id: title, title })
  const lines = editor.state.doc.children.map(({ textContent }) => textContent)
  // Keeps the lines of a single Latin word, which leaves out the other rows of the lists.
  expect(lines.filter(line => /^[A-Za-z]+$/.test(line))).toEqual([
    'text',
    'Books',
    'Works',
    'Abstract',
    'below',
  ])
  expect(editor.state.selection.$from.parent.textContent).toBe('Abstract')
})
