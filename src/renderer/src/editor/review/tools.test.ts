// @vitest-environment happy-dom
import type { Editor } from '@tiptap/core'
import type { Selection } from '@tiptap/pm/state'
import { CellSelection } from '@tiptap/pm/tables'
import { afterEach, expect, test } from 'vitest'
import * as Y from 'yjs'
import { PointComments } from '../formats/docx/read/pointComments'
import { threadsIn } from '../formats/threads'
import { followRange } from '../positions'
import { placesOf } from '../positions/objectPositions'
import { type NodeJson, withNoteRevisions } from '../schema'
import { openClient } from '../testing/clients'
import { closeEditors, jsonOf, openEditor, paragraph, words } from '../testing/editors'
import { countWords } from '../text/model/wordCount'
import { openUndo, SETTINGS_ORIGIN } from '../undo/history'
import { asOneStep } from '../undo/steps'
import { checkAccessibility } from './accessibility'
import { decideInNotes, resolveRevisions } from './resolve'
import { collectRevisions, revisionsAtSelection } from './revisions'
import { countDocument } from './statistics'
import { placedThreads, readThreads, removeThreads, startThread, writeThread } from './threads'
import { translateDoc } from './translation'
import { overwrite, selectedRanges, textIn } from './words'

// Destroys what openEditor made in each test; the undo test, which uses openClient instead, calls
// the close function it was given.
afterEach(closeEditors)

/**
 * Handed to startThread wherever a test needs a comment, and spread into a reply in the undo test,
 * where createdAt has to be added by hand.
 */
const REMARK = { author: 'ليلى', text: 'ملاحظة' }
/**
 * Runs from 0 to content.size, so it takes in the whole document. textIn passes over struck-out
 * words, which is why the tracked and the untracked run of the overwrite test can expect the same
 * string.
 */
const allText = ({ state: { doc } }: Editor) => textIn(doc, { from: 0, to: doc.content.size })

test('overlapping threads keep their own words, stay where protection refuses, and reach a file only with a place', () => {
  const editor = openEditor([paragraph('one two three')])
  const ydoc = new Y.Doc()
  // Reads both the document and the store afresh at each call, so the same helper serves before
  // and after an edit.
  const quotes = () => placedThreads(editor.state.doc, readThreads(ydoc)).map(({ text }) => text)
  // In "one two three" the word "two" stands at 5 to 8. This range is "two three" and the next is
  // "one two", so both threads cover "two". They are started in the reverse of their order in the
  // text, yet placedThreads must list them by place.
  startThread(editor, ydoc, [{ from: 5, to: 14 }], REMARK)
  startThread(editor, ydoc, [{ from: 1, to: 8 }], REMARK)
  expect(quotes()).toEqual(['one two', 'two three'])

  // The first key belongs to the thread started first, which is the one that stands later in the
  // text, on "two three".
  const [later] = readThreads(ydoc).keys()
  editor.storage.editProtection.mode = 'readOnly'
  // Under readOnly both calls have to report false, and the store must still hold two threads
  // afterwards: a refused call may not leave half its work behind.
  expect(removeThreads(editor, ydoc, [later])).toBe(false)
  expect(startThread(editor, ydoc, [{ from: 1, to: 3 }], REMARK)).toBe(false)
  expect(readThreads(ydoc).size).toBe(2)

  editor.storage.editProtection.mode = ''
  // Takes away "one two", hence all the words of one thread but just a part of the other's.
  // threadsIn is given the stored threads and keeps the one whose mark is still found in the
  // document, on " three".
  editor.commands.deleteRange({ from: 1, to: 8 })
  expect(threadsIn(jsonOf(editor), [...readThreads(ydoc).values()]).map(({ id }) => id)).toEqual([later])
  expect(removeThreads(editor, ydoc, [later])).toBe(true)
  expect(quotes()).toEqual([])
})

test.each([
  [1, 2],
  [2, 1],
])('comments on the same words stand by time (%i, %i)', (...times) => {
  const editor = openEditor([paragraph('one two')])
  const ydoc = new Y.Doc()
  for (const _time of times) startThread(editor, ydoc, [{ from: 1, to: 4 }], REMARK)
  const threads = [...readThreads(ydoc).values()]
  // Rewrites each thread under its own id with a fixed time, so the order does not hang on the
  // clock. In the run (2, 1) the thread stored first is the younger one, and sorting by place
  // alone would leave the pair the wrong way round.
  for (const [i, createdAt] of times.entries()) writeThread(ydoc, { ...threads[i], createdAt })
  const shown = placedThreads(editor.state.doc, readThreads(ydoc))
  expect(shown.map(({ thread }) => thread.createdAt)).toEqual([1, 2])
})

test('a comment on a caption quotes its number', () => {
  const field = { type: 'seqField', attrs: { label: 'Table' } }
  // Builds "Table ", the number field, then the given words. The field holds just its label; the
  // number has to be worked out from its place among the fields of the document.
  const caption = (words: string) => {
    const { content = [] } = paragraph(words)
    return { type: 'paragraph', content: [...(paragraph('Table ').content ?? []), field, ...content] }
  }
  const editor = openEditor([caption(': one'), caption(': two')])
  const ydoc = new Y.Doc()
  // The first caption fills 0 to 14: 6 letters, 1 field, 5 letters and the two paragraph edges.
  // The second one's content therefore runs from 15 to 27, and its field is the second "Table",
  // which gives 2.
  startThread(editor, ydoc, [{ from: 15, to: 27 }], REMARK)
  expect(placedThreads(editor.state.doc, readThreads(ydoc))[0].text).toBe('Table 2: two')
})

test('undo brings back a deleted comment with its replies and its words', () => {
  const { editor, ydoc, undoManager, close } = openClient('a')
  editor.commands.setContent({ type: 'doc', content: [paragraph('one two')] })
  startThread(editor, ydoc, [{ from: 1, to: 4 }], REMARK)
  const [thread] = readThreads(ydoc).values()
  writeThread(ydoc, { ...thread, replies: [{ ...REMARK, createdAt: 1 }] })
  const shown = () => placedThreads(editor.state.doc, readThreads(ydoc))
  const before = shown()
  // A removal touches the marks in the text and the thread in the store. asOneStep binds them
  // together, so the single undo below must restore words, thread and reply at once, and the
  // single redo must take them all away again.
  expect(asOneStep(editor, () => removeThreads(editor, ydoc, [thread.id]))).toBe(true)
  expect(shown()).toEqual([])
  undoManager.undo()
  expect(shown()).toEqual(before)
  undoManager.redo()
  expect(shown()).toEqual([])
  close()
})

test('selected cells are counted, commented and accepted together, and no others', () => {
  const cell = (text: string): NodeJson => ({
    type: 'tableCell',
    content: [paragraph(words(text, 'insertion'))],
  })
  const rows = [
    ['one', 'two'],
    ['three', 'four five'],
  ].map((row): NodeJson => ({ type: 'tableRow', content: row.map(cell) }))
  const editor = openEditor([{ type: 'table', content: rows }])
  const cells: number[] = []
  // The void matters: descendants does not enter a node whose callback returns false, and the
  // comparison gives false for the table itself. Without it no cell would be reached.
  editor.state.doc.descendants((node, pos) => void (node.type.name === 'tableCell' && cells.push(pos)))
  const { doc, tr } = editor.state
  // Cells are collected row by row, so indexes 1 and 3 are the right-hand column, "two" and "four
  // five". The cast is for the type checker and does nothing at run time.
  editor.view.dispatch(tr.setSelection(CellSelection.create(doc, cells[1], cells[3]) as unknown as Selection))

  // "three" lies between the two selected cells in document order. A single range from first to
  // last would take it in; separate ranges give 3 words in 2 paragraphs.
  const ranges = selectedRanges(editor.state.selection)
  expect(countDocument(editor.state.doc, ranges, true)).toMatchObject({ words: 3, paragraphs: 2 })
  const ydoc = new Y.Doc()
  startThread(editor, ydoc, ranges, REMARK)
  expect(placedThreads(editor.state.doc, readThreads(ydoc)).map(({ text }) => text)).toEqual([
    'two four five',
  ])
  resolveRevisions(editor, revisionsAtSelection(editor), true)
  expect(collectRevisions(editor.state.doc).map(({ text }) => text)).toEqual(['one', 'three'])
})

test('changes that a file tracks in its notes are decided there, and only there', () => {
  const [now, former] = ['by post', 'by hand'].map(words => [paragraph(words)])
  const text = JSON.stringify({ type: 'doc', content: now })
  const note = (content: string) => ({ type: 'noteRef', attrs: { content } })
  // Keeps the former content beside the present one, so this note can go either way. The one
  // written below has no former content to return to.
  const open = withNoteRevisions(text, 'open', former)
  const written = withNoteRevisions(text, 'open') // here, after the file was opened
  const decided = (accept: boolean) => {
    const editor = openEditor([paragraph('a', note(open)), paragraph('b', note(text), note(written))])
    // Works across both paragraphs. Accepting settles the two notes with open revisions; rejecting
    // puts "by hand" back in the first and leaves the last as it was. The plain note in between
    // stays the same both times.
    decideInNotes(editor, accept)
    return placesOf(editor.state.doc, 'noteRef').map(({ node }) => JSON.parse(node.attrs.content))
  }
  const accepted = { type: 'doc', content: now, revisions: 'accepted' }
  expect(decided(true)).toEqual([accepted, JSON.parse(text), accepted])
  const rejected = { type: 'doc', content: former, revisions: 'rejected' }
  expect(decided(false)).toEqual([rejected, JSON.parse(text), JSON.parse(written)])
})

test('a bookmark inside a word and a note before a full stop make no more words', () => {
  // Both are inline nodes that split the text: "pl" and "ace" must still count as one word, and
  // the full stop after the note belongs to "at", which makes 2.
  const [note, bookmark] = ['noteRef', 'bookmark'].map(type => ({ type }))
  const { doc } = openEditor([paragraph('pl', bookmark, 'ace at', note, '.')]).state
  expect([countWords(doc), countDocument(doc, [{ from: 0, to: doc.content.size }], true).words]).toEqual([
    2, 2,
  ])
})

test('a comment quotes what is left of its words; the words of a list in a note are counted one by one', () => {
  const item = (text: string): NodeJson => ({ type: 'listItem', content: [paragraph(text)] })
  const list = { type: 'bulletList', content: [item('one'), item('two')] }
  const note = { type: 'noteRef', attrs: { content: JSON.stringify({ type: 'doc', content: [list] }) } }
  const editor = openEditor([paragraph(words('old', 'deletion'), words('new', 'insertion'), note)])
  const ydoc = new Y.Doc()
  // Covers "old" and "new", and quotes "new" because struck-out words are skipped while others
  // remain. The next thread covers "old" alone and quotes it all the same, since it would
  // otherwise have nothing to show.
  startThread(editor, ydoc, [{ from: 1, to: 7 }], REMARK)
  startThread(editor, ydoc, [{ from: 1, to: 4 }], REMARK)
  expect(placedThreads(editor.state.doc, readThreads(ydoc)).map(({ text }) => text)).toEqual(['new', 'old'])
  // One for "new", and one for each of the two items inside the note; "old" is not counted.
  expect(countDocument(editor.state.doc, [{ from: 0, to: 9 }], true).words).toBe(3)
})

test('a comment on a point goes on the nearest word', () => {
  const first: NodeJson = { type: 'text', text: 'one two' }
  const doc = { type: 'doc', content: [{ type: 'paragraph', content: [first] }] }
  const points = new PointComments()
  // There is no text before this point yet, so it waits until follow names the text that comes
  // after it.
  points.note('start', undefined)
  points.follow(first)
  points.note('middle', first)
  // The same text node grows after the point was noted. The point must keep the offset it had, 7,
  // at the end of "two"; measured now, the end would be at " three".
  first.text += ' three'
  points.anchor(doc)
  const pieces = doc.content[0].content.map(({ text, marks }) => [text, marks?.[0].attrs?.id])
  expect(pieces).toEqual([
    ['one', 'start'],
    [' ', undefined],
    ['two', 'middle'],
    [' three', undefined],
  ])
})

test.each([false, true])('a second word replaces the first, wherever it has moved; tracking: %s', enabled => {
  const editor = openEditor([paragraph('a big dog')])
  editor.storage.trackChanges.enabled = enabled
  const target = followRange(editor, { from: 3, to: 6 })
  editor.commands.insertContentAt(3, 'very ')
  expect(target.isIntact()).toBe(true)
  // The inner call runs first and returns the range of "large", which the outer one then replaces.
  // target.now() is needed because "very " has pushed "big" from 3 to 8.
  overwrite(editor, overwrite(editor, target.now(), 'large')!, 'huge')
  expect(allText(editor)).toBe('a very huge dog')
  expect(target.isIntact()).toBe(false)
})

test('a restriction from another device ends the history', () => {
  const ydoc = new Y.Doc()
  const { manager } = openUndo(ydoc)
  ydoc.transact(() => ydoc.getMap('settings').set('pageColor', '#ffeeee'), SETTINGS_ORIGIN)
  expect(manager.canUndo()).toBe(true)
  const other = new Y.Doc()
  other.getMap('settings').set('protection', { mode: 'readOnly' })
  // Arrives as an update from another document, not as a local transaction. The check before it
  // shows that there was a step to undo, so the false below is due to the restriction.
  Y.applyUpdate(ydoc, Y.encodeStateAsUpdate(other))
  expect(manager.canUndo()).toBe(false)
})

test('accessibility is judged across blocks and against the page', () => {
  // From 1 to 3 skips a level and from 3 to 4 does not, so one heading-order finding is expected.
  const heading = (level: number) => ({ type: 'heading', attrs: { level }, content: [words('h')] })
  const colored = (color: string) =>
    paragraph({ ...words('c'), marks: [{ type: 'textStyle', attrs: { color } }] })
  const { doc } = openEditor([
    heading(1),
    heading(3),
    heading(4),
    colored('#777'),
    colored('rgb(118, 118, 118)'),
  ]).state
  // The two greys sit on either side of the 4.5:1 that WCAG asks for: on white #777 reaches about
  // 4.48 and 118 grey about 4.54. On black both pass, so the contrast finding goes.
  const rules = (title: string, page: string) => checkAccessibility(doc, title, page).map(({ rule }) => rule)
  expect(rules('', '')).toEqual(['contrast', 'title', 'heading-order'])
  expect(rules('رسالة', '#000000')).toEqual(['heading-order'])
})

test('translating leaves deleted words out, parts words at a line break, and stops at the first failure', async () => {
  const content = [
    paragraph('a', { type: 'hardBreak' }, words('x', 'deletion'), 'b'),
    paragraph('c'),
    paragraph('d'),
  ]
  const sent: string[] = []
  // push returns the new length, so the first text is echoed and the second call fails. "d" must
  // never be sent, and the result is the error alone, without the part already translated.
  const result = await translateDoc({ type: 'doc', content }, 'ar', async text =>
    sent.push(text) > 1 ? { error: 'limit' } : { text },
  )
  expect([sent, result]).toEqual([['a b', 'c'], { error: 'limit' }])
})
