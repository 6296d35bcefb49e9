// @vitest-environment happy-dom
import { Editor } from '@tiptap/core'
import { Slice } from '@tiptap/pm/model'
import { NodeSelection, TextSelection } from '@tiptap/pm/state'
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { expect, onTestFinished, test, vi } from 'vitest'
import { Awareness } from 'y-protocols/awareness'
import * as Y from 'yjs'
import { withoutSelection } from '../input/clipboard'
import { CLIPBOARD_TYPE } from '../insert/clipboard'
import { editorExtensions, openUndo } from '../live/extensions'
import { resolveAll } from '../review'
import { documentSchema, type NodeJson } from '../schema'
import { headingsOf, moveSection } from '../view'
import { KeptColumns } from './keptColumns'
import { cleanColumns } from './model'

/**
 * Blocks by their words, with a capital for a heading. A number is a break behind that many columns, on the same page or, with
 * "!", on a new one; the last number stands for the settings. "_" is an empty line, "#" a table.
 */
function blocksOf(sketch: string): NodeJson[] {
  // 'T 1! a' becomes a heading, a break with kind 'nextPage', setup 'file-0' and one column, and a
  // paragraph. Just the first digit counts, so a sketch can't ask for ten columns.
  return sketch.split(' ').map(word => {
    if (/^\d/.test(word)) {
      const attrs = {
        kind: word[1] ? 'nextPage' : 'continuous',
        setup: word[1] ? 'file-0' : null,
        columns: JSON.stringify(cleanColumns({ count: +word[0] })),
      }
      return { type: 'sectionBreak', attrs }
    }
    // ProseMirror allows no empty text nodes, so an empty line gets no content at all.
    const content = word === '_' ? [] : [{ type: 'text', text: word }]
    // The '#' stays in the text of the cell, so that `sketchNow` reads the table back as the same
    // word.
    if (word[0] === '#') {
      const cell = { type: 'tableCell', content: [{ type: 'paragraph', content }] }
      return { type: 'table', content: [{ type: 'tableRow', content: [cell] }] }
    }
    return /^[A-Z]/.test(word)
      ? { type: 'heading', attrs: { level: 1 }, content }
      : { type: 'paragraph', content }
  })
}

/**
 * Each editor from `open` gets this same mock, and nothing in this file clears it. A case that
 * sets it off ahead of the test that counts its calls could upset that count.
 */
const onBreakLeft = vi.fn()

/**
 * Turns a sketch into a live editor with sync, undo and `KeptColumns`, and hands back what reads
 * the document as a sketch again. `getLayout` answers with the same columns throughout, as the
 * settings don't change in these tests.
 */
function open(sketch: string) {
  // 'a b _ 2' is parted into the blocks 'a b _' and the settings '2'. A sketch has to end with a
  // space and one digit; otherwise there is no match and the destructuring throws.
  const [, blocks, last] = /^(.*) (\d)$/.exec(sketch)!
  const ydoc = new Y.Doc()
  // The content is made in a document of its own and comes in as an update before `openUndo`. So
  // filling the document is no step to undo, and undoing everything ends at the sketch rather than
  // at an empty page.
  const made = prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content: blocksOf(blocks) }, 'default')
  Y.applyUpdate(ydoc, Y.encodeStateAsUpdate(made))
  const awareness = new Awareness(ydoc)
  const { manager, close } = openUndo(ydoc)
  const columns = cleanColumns({ count: +last })
  const editor = new Editor({
    element: document.createElement('div'),
    extensions: [
      ...editorExtensions({ ydoc, awareness, user: { name: 'A', color: '#1565c0' }, undoManager: manager }),
      KeptColumns.configure({ getLayout: () => ({ columns }), onBreakLeft }),
    ],
  })
  onTestFinished(() => {
    editor.destroy()
    awareness.destroy()
    close()
  })
  // The way back from `blocksOf`. The last number is copied from the sketch, not read from the
  // document, so it proves nothing by itself; what counts are the breaks before it.
  const sketchNow = () =>
    [
      ...editor.state.doc.children.map(({ type, attrs, textContent }) =>
        type.name === 'sectionBreak'
          ? `${cleanColumns(attrs.columns).count}${attrs.kind === 'continuous' ? '' : '!'}`
          : textContent || '_',
      ),
      last,
    ].join(' ')
  return { editor, sketchNow, manager }
}

/** Before the first letter of a word; behind the last one with a dot after it. */
function placeOf({ state: { doc } }: Editor, given: string): number {
  // In 'a b c 2' the paragraph of 'b' begins at 3 and its text at 4, so 'b' gives 4 and 'b.' gives
  // 5. The search doesn't stop at a match: of equal words, or of several empty lines, the last one
  // wins. A word has to fill its text node, or the answer is -1.
  const word = given.replace('.', '')
  let place = -1
  doc.descendants((node, pos) => {
    if (node.isText && node.text === word) place = pos + (given.endsWith('.') ? word.length : 0)
    if (word === '_' && node.isTextblock && !node.content.size) place = pos + 1
  })
  return place
}

function select(editor: Editor, range: string): void {
  const { tr, doc } = editor.state
  // Any digit selects the first break of the document, whatever columns it holds: the number is
  // there for the reader of the table.
  if (/^\d/.test(range)) {
    let place = -1
    doc.forEach((node, pos) => {
      if (node.type.name === 'sectionBreak' && place < 0) place = pos
    })
    editor.view.dispatch(tr.setSelection(NodeSelection.create(doc, place)))
  } else if (range === 'all') editor.commands.selectAll()
  else {
    // One word alone gives a caret. 'b-c' goes from before 'b' to before 'c' and so takes the end
    // of the paragraph along, while 'b-b.' takes nothing but the word.
    const [from, to = from] = range.split('-').map(word => placeOf(editor, word))
    editor.view.dispatch(tr.setSelection(TextSelection.create(doc, from, to)))
  }
}

function paste(editor: Editor, json: string): void {
  const clipboardData = new DataTransfer()
  clipboardData.setData(CLIPBOARD_TYPE, json)
  const event = new ClipboardEvent('paste', { clipboardData })
  // The handlers are called directly, until one answers that it has pasted. They get an empty
  // slice, so what is pasted has to come from the clipboard data.
  editor.view.someProp('handlePaste', handle => handle(editor.view, event, Slice.empty))
}

/**
 * `KeptColumns` wraps this `write` when the editor is created, so the text may hold the columns
 * that the end of the selection takes along. It reads the selection, and so has to run before the
 * cut.
 */
const copied = ({ state, storage }: Editor) =>
  storage.documentClipboard.write(state.selection.content(), state)

/** Everything on the way through the clipboard, from a document to another one or, without `target`, in the same. */
function carry(source: string, range: string, place: string, target?: string) {
  const from = open(source)
  select(from.editor, range)
  const json = copied(from.editor)
  if (!target) from.editor.view.dispatch(withoutSelection(from.editor))
  const to = target ? open(target) : from
  const cut = to.sketchNow()
  // Looked up only now, since a cut in the same document has moved the positions behind it.
  select(to.editor, place)
  paste(to.editor, json)
  return { ...to, cut }
}

const THESIS = 'x y Z z 1'

// Take 'a b _ 2' pasted before 'Z': the whole section is selected, so it brings 2 along. From the
// end upwards, 'Z' has 1 and 'b' has 2, which puts a break of 2 behind 'b'; 'y' has 1 and 'a' has
// 2, which puts a break of 1 behind 'y'. A part of a section, such as 'b-c', brings nothing and
// takes the columns of its place.
test.each([
  ['an article', 'T 1 a 2 #t 1 b _ 2', 'all', 'Z', THESIS, 'x y T 1 a 2 #t 1 b 2 Z z 1'],
  ['an article without an empty end', 'T 1 a 2 #t 1 b 2', 'all', 'Z', THESIS, 'x y T 1 a 2 #t 1 b 2 Z z 1'],
  [
    'an article, on an empty line',
    'T 1 a 2 #t 1 b _ 2',
    'all',
    '_',
    'x _ Z z 1',
    'x T 1 a 2 #t 1 b 2 _ Z z 1',
  ],
  ['an article, at the end', 'a 2 #t 1 b _ 2', 'all', '_', 'x _ 1', 'x 1 a 2 #t 1 b 2 _ 1'],
  ['an article in an empty document', 'T 1 a 2 b _ 2', 'all', '_', '_ 1', 'T 1 a b 2 _ 1'],
  ['a whole section of columns', 'a b _ 2', 'all', 'Z', THESIS, 'x y 1 a b 2 Z z 1'],
  ['plain text among columns', 'a b _ 1', 'all', 'Z', 'x Z z 2', 'x a b Z z 2'],
  ['a paragraph out of columns', 'a b c 2', 'b-c', 'Z', THESIS, 'x y b Z z 1'],
  ['words out of columns', 'a b c 2', 'b-b.', 'z.', THESIS, 'x y Z zb 1'],
  ['text like that around it', 'a 1 b _ 1', 'all', 'Z', THESIS, 'x y a b Z z 1'],
])(
  '%s keeps its columns where it is pasted, as the text around it does',
  (_what, source, range, place, target, result) => {
    const { sketchNow, manager } = carry(source, range, place, target)
    expect(sketchNow()).toBe(result)
    // The added breaks are in the same transaction as the paste, so one undo has to take back
    // both.
    manager.undo()
    expect(sketchNow()).toBe(target)
    manager.redo()
    expect(sketchNow()).toBe(result)
  },
)

// With 'C-D' cut from 'A a B b 1 C c 2 D d 1', the break behind 'b' parts 1 from 1 and goes.
// Pasted before 'B', the chapter needs a break of 1 before it and its own of 2 behind it.
test.each([
  [
    'a chapter before columns',
    'A a B b C c 1! D d 2',
    'C-D',
    'B',
    'A a B b 1! D d 2',
    'A a C c B b 1! D d 2',
  ],
  ['the same, to the top', 'A a B b C c 1! D d 2', 'C-D', 'A', 'A a B b 1! D d 2', 'C c A a B b 1! D d 2'],
  [
    'the same without a new page',
    'A a B b C c 1 D d 2',
    'C-D',
    'B',
    'A a B b 1 D d 2',
    'A a C c B b 1 D d 2',
  ],
  ['a chapter that begins a page', 'A 1! B 1! C c 1', 'B-C', 'A', 'A 1! C c 1', 'B 1! A 1! C c 1'],
  ['a chapter in columns', 'A a B b 1 C c 2 D d 1', 'C-D', 'B', 'A a B b D d 1', 'A a 1 C c 2 B b D d 1'],
  ['the last line before columns', 'a b 1 c d 2 e f 1', 'b-c', 'a', 'a 1 c d 2 e f 1', 'b a 1 c d 2 e f 1'],
  ['text over the end of columns', 'a b 1 c d 2 e f 1', 'd-f', 'b', 'a b 1 c 2 f 1', 'a 1 d 2 e b 1 c 2 f 1'],
  [
    'a chapter in columns, back again',
    'A a B b 1 C c 2 D d 1',
    'C-D',
    'D',
    'A a B b D d 1',
    'A a B b 1 C c 2 D d 1',
  ],
])(
  '%s is cut and pasted, and nothing else changes its columns',
  (_what, source, range, place, without, result) => {
    const { sketchNow, cut, manager } = carry(source, range, place)
    expect(cut).toBe(without)
    expect(sketchNow()).toBe(result)
    // Cut and paste may be one step or two for the undo manager, so this goes on until nothing is
    // left.
    while (manager.undoStack.length) manager.undo()
    expect(sketchNow()).toBe(source)
  },
)

// In 'a 1! b 2' the columns still differ once the break is deleted, so one comes back, but as
// 'continuous': whoever deletes just the break gives up the new page. In 'a 2! b 2' nothing
// differs, and it goes.
test.each([
  ['a chapter', 'A a 1! B b 2! C c 1', 'B-C', 'A a 1! C c 1'],
  ['a chapter between pages alike', 'A a 1 B b 2 C c 1', 'B-C', 'A a C c 1'],
  ['words over a break', 'a b 1! c d 2', 'b-c.', 'a _ 1 d 2'],
  ['a break between unlike columns', 'a 1! b 2', '1', 'a 1 b 2'],
  ['a break between like columns', 'a 2! b 2', '2', 'a b 2'],
  ['the last line before columns', 'a b 1 c d 2 e f 1', 'b-c', 'a 1 c d 2 e f 1'],
  ['the last chapter', 'A a 1 B b 2', 'B-b.', 'A a 1 _ 2'],
])('deleting %s leaves all text in its columns, also as a tracked change', (_what, source, range, result) => {
  const { editor, sketchNow, manager } = open(source)
  const remove = () => {
    select(editor, range)
    editor.view.dispatch(withoutSelection(editor))
  }
  remove()
  expect(sketchNow()).toBe(result)
  manager.undo()
  expect(sketchNow()).toBe(source)

  // The same deletion again, now tracked: rejecting it has to give the source, and accepting it
  // the result from above.
  Object.assign(editor.storage.trackChanges, { enabled: true, author: 'A' })
  remove()
  resolveAll(editor, false)
  expect(sketchNow()).toBe(source)
  remove()
  resolveAll(editor, true)
  // Accepting may differ from deleting directly by an empty line, so the first one is left out on
  // both sides.
  expect(sketchNow().replace(' _', '')).toBe(result.replace(' _', ''))
})

test('a break that has to stay says so', () => {
  const { editor, sketchNow } = open('a 1 b 2')
  select(editor, '1')
  editor.view.dispatch(withoutSelection(editor))
  // The deleted break is put back just as it was, which leaves the document equal to the one
  // before; that is what calls `onBreakLeft`. With 'a 1! b 2' the kind changes, so the edit does
  // something and nobody is told.
  expect([sketchNow(), onBreakLeft.mock.calls.length]).toEqual(['a 1 b 2', 1])
})

test('a tracked paste is rejected with the breaks that it brought', () => {
  const article = open('T 1 a 2 #t 1 b _ 2')
  const { editor, sketchNow } = open('x 2 y Z z 1')
  select(article.editor, 'all')
  // Before a heading, before a paragraph, and at the end of a word in the section of two columns.
  // Each round starts from what the rejection before it has left.
  for (const place of ['Z', 'y', 'x.']) {
    Object.assign(editor.storage.trackChanges, { enabled: true, author: 'A' })
    select(editor, place)
    paste(editor, copied(article.editor))
    expect(sketchNow()).toMatch(/T 1 a 2 #t 1 b/)
    resolveAll(editor, false)
    expect(sketchNow()).toBe('x 2 y Z z 1')
  }
})

// When 'B' goes before 'A' in 'A a 2 B b 1', 'a' becomes the last text but keeps 2, while the
// settings say 1. So a break of 2 stands behind it, and an empty line is all that the last section
// holds.
test.each([
  ['before a chapter', 'A a B b 1 C c 2', 'C', 'B', 'A a 1 C c 2 B b 1 _ 2'],
  ['over its break', 'A a 2 B b 1', 'B', 'A', 'B b 1 A a 2 _ 1'],
  ['to the end', 'A a 2 B b 1', 'A', null, 'B b 1 A a 2 _ 1'],
])('a chapter that is moved %s by its heading keeps its columns', (_way, source, heading, before, result) => {
  const { editor, sketchNow, manager } = open(source)
  const at = (word: string) => headingsOf(editor.state.doc).find(({ text }) => text === word)!
  moveSection(editor, at(heading), before === null ? null : at(before).pos)
  expect(sketchNow()).toBe(result)
  manager.undo()
  expect(sketchNow()).toBe(source)
})

// The page breaks stay between the chapters instead of travelling with one: the last chapter has
// none behind it, yet gets one when it moves up, and the new last one loses its own.
test.each([
  ['the last one upwards', 'f 1! A a 1! B b 1! C c 1', 'C', 'A', 'f 1! C c 1! A a 1! B b 1'],
  ['the last one to the start', 'A a 1! B b 1', 'B', 'A', 'B b 1! A a 1'],
  ['one to the end', 'A a 1! B b 1! C c 1', 'A', null, 'B b 1! C c 1! A a 1'],
  ['one in between', 'A a 1! B b 1! C c 1! D d 1', 'C', 'B', 'A a 1! C c 1! B b 1! D d 1'],
  ['before one that follows on', 'A a B b 1! C c 1', 'C', 'B', 'A a 1! C c B b 1'],
  ['in other columns', 'A a 2! B b 2! C c 1', 'C', 'B', 'A a 2! C c 1! B b 2 _ 1'],
])('of chapters that begin a page each, %s leaves it so', (_way, source, heading, before, result) => {
  const { editor, sketchNow, manager } = open(source)
  const at = (word: string) => headingsOf(editor.state.doc).find(({ text }) => text === word)!
  moveSection(editor, at(heading), before === null ? null : at(before).pos)
  expect(sketchNow()).toBe(result)
  expect(editor.state.selection.$from.parent.textContent).toBe(heading)
  manager.undo()
  expect(sketchNow()).toBe(source)
})

test.each([
  ['a chapter', 'A a B b C c 1! D d 2', 'C-D', 'B', 'A a C c B b 1! D d 2'],
  ['a chapter in columns', 'A a B b 1 C c 2 D d 1', 'C-D', 'B', 'A a 1 C c 2 B b D d 1'],
  ['a line out of columns', 'a b 1 c d e 2', 'd-e', 'b', 'a d b 1 c e 2'],
])(
  '%s that is dragged elsewhere leaves all other text in its columns',
  (_what, source, range, place, result) => {
    const { editor, sketchNow, manager } = open(source)
    select(editor, range)
    const { view, state } = editor
    const slice = state.selection.content()
    // A position in the document before the deletion, used below without mapping. That holds only
    // because each place in the table lies before the dragged range.
    const at = state.doc.resolve(placeOf(editor, place)).before()
    // `KeptColumns` takes an edit for a move only if `dragging` is set and the transaction says
    // 'drop'; it then reads the moved range from the selection that the editor still has. No real
    // drop event runs here, so the field is set and cleared by hand.
    view.dragging = { slice, move: true }
    const tr = state.tr.deleteSelection()
    view.dispatch(tr.replaceRange(at, at, slice).setMeta('uiEvent', 'drop'))
    view.dragging = null
    expect(sketchNow().replace(' _', '')).toBe(result)
    manager.undo()
    expect(sketchNow()).toBe(source)
  },
)

test('a tracked move that is rejected leaves no break behind', () => {
  const source = 'a b 1 c d 2 e f 1'
  const { editor, sketchNow } = open(source)
  // Tracking has to be on before the cut, so that the cut text stays in the document as a
  // deletion.
  Object.assign(editor.storage.trackChanges, { enabled: true, author: 'A' })
  select(editor, 'c-e')
  const json = copied(editor)
  editor.view.dispatch(withoutSelection(editor))
  select(editor, 'b')
  paste(editor, json)
  // 'c d 2' stands here twice, as pasted and as deleted. The breaks that came with the paste are
  // marked as insertions, so the rejection can take them away with the text.
  expect(sketchNow()).toBe('a 1 c d 2 b 1 c d 2 e f 1')
  resolveAll(editor, false)
  expect(sketchNow()).toBe(source)
})
