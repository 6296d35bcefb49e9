// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import type { NodeJson } from '../schema'
import { merge, openClient, openEditor } from '../testing/clients'
import { press, select, type } from '../testing/edits'
import {
  cleanProtection,
  isProtected,
  NO_PROTECTION,
  type ProtectionSettings,
  passwordFits,
  resolveAll,
  setException,
} from '.'
import { commentPlaces, removeThreads } from './threads'

test('a record from outside is cleaned', () => {
  expect(cleanProtection(null)).toEqual(NO_PROTECTION)
  // Each field is cleaned by itself: an unknown mode and a hash that is no text fall back to
  // empty, while the 1 turns into true. `legacy: false` becomes undefined, which toEqual treats
  // like a missing key.
  expect(cleanProtection({ mode: 'all', formatting: 1, hash: 5, salt: 'c2FsdA==', legacy: false })).toEqual({
    mode: '',
    formatting: true,
    hash: '',
    salt: 'c2FsdA==',
  })
  // The ban on formatting counts as protection even with an empty mode.
  expect([NO_PROTECTION, { ...NO_PROTECTION, formatting: true }].map(isProtected)).toEqual([false, true])
})

test('a password fits by the digest of today or that of earlier versions, and never a foreign one', () => {
  const typed = { hash: 'new', plain: 'old' }
  const fits = (hash: string, legacy?: true) => passwordFits({ ...NO_PROTECTION, hash, legacy }, typed)
  // The last case carries a matching digest and still fails, because `legacy` is asked about
  // before any digest is compared.
  expect([fits('new'), fits('old'), fits('other'), fits('new', true)]).toEqual([true, true, false, false])
})

const text = (value: string, ...marks: string[]): NodeJson => ({
  type: 'text',
  text: value,
  marks: marks.map(mark => ({ type: mark })),
})
// Positions: ab 1-3, the exception cd 3-5, ef 5-7, a rule at 8, gh 10-12, the exception ij 14-16.
const CONTENT: NodeJson[] = [
  { type: 'paragraph', content: [text('ab'), text('cd', 'editException'), text('ef')] },
  { type: 'horizontalRule' },
  { type: 'paragraph', content: [text('gh')] },
  { type: 'paragraph', content: [text('ij', 'editException')] },
]

type Edit = (editor: ReturnType<typeof openEditor>) => unknown
/**
 * Without `to` the x goes in at a bare caret; with it, the x replaces the range.
 */
const typeAt =
  (from: number, to = from): Edit =>
  editor => {
    select(editor, from, to)
    type(editor, 'x')
  }
const markAt =
  (from: number, to: number, mark: string): Edit =>
  editor => {
    select(editor, from, to)
    editor.commands.setMark(mark)
  }

// The last column says whether the edit goes through. An edge counts as inside for a caret, so 3
// passes, but a range must be exempt throughout: 4 to 6 covers d and e, and e is closed. Joining
// at 12 to 14 touches gh as well as the exempt ij, and both sides would have to be open.
test.each<[ProtectionSettings['mode'] | 'formatting', string, Edit, boolean]>([
  ['readOnly', 'typing outside exceptions', typeAt(2), false],
  ['readOnly', 'typing inside one', typeAt(4), true],
  ['readOnly', 'typing at its edge', typeAt(3), true],
  ['readOnly', 'typing over its end', typeAt(4, 6), false],
  ['readOnly', 'deleting a rule', editor => editor.commands.deleteRange({ from: 8, to: 9 }), false],
  [
    'readOnly',
    'joining protected paragraphs',
    editor => editor.commands.deleteRange({ from: 12, to: 14 }),
    false,
  ],
  ['readOnly', 'a comment', markAt(1, 3, 'comment'), false],
  ['readOnly', 'a comment on an exception', markAt(3, 5, 'comment'), true],
  ['readOnly', 'indenting', editor => editor.commands.changeIndent(48), false],
  ['comments', 'a comment', markAt(1, 3, 'comment'), true],
  ['comments', 'typing outside exceptions', typeAt(2), false],
  ['tracked', 'typing', typeAt(2), true],
  ['tracked', 'accepting changes', editor => resolveAll(editor, true), false],
  ['formatting', 'bold, in an exception too', markAt(3, 5, 'bold'), false],
  ['formatting', 'code', markAt(1, 3, 'code'), true],
  ['formatting', 'typing', typeAt(2), true],
])('%s: %s', (restriction, _name, edit, passes) => {
  const editor = openEditor({ type: 'doc', content: CONTENT })
  Object.assign(editor.storage.trackChanges, { enabled: restriction === 'tracked', author: 'A' })
  select(editor, 16)
  // The z goes in at the very end of the text, so the positions in the table still hold after it.
  type(editor, 'z') // something to accept
  const onBlocked = vi.fn()
  const mode = restriction === 'formatting' ? '' : restriction
  // The filter reads this storage at every transaction, so the restriction holds from the next
  // edit on. The row "formatting" stands for an empty mode with the flag switched on.
  Object.assign(editor.storage.editProtection, { mode, formatting: !mode, onBlocked })
  const before = editor.state.doc
  edit(editor)
  // Checks both ways: an edit that passes must really change the document, and a refused one must
  // leave no trace in it.
  expect(editor.state.doc.eq(before)).toBe(!passes)
  expect(onBlocked).toHaveBeenCalledTimes(passes ? 0 : 1)
  editor.destroy()
})

test.each([
  ['comments', true],
  ['readOnly', false],
])('%s: a comment on contents can be deleted: %s', (mode, passes) => {
  // These ids sit in an attribute of the node, not in a mark. `markOf` counts a step on that
  // attribute as a comment, which the mode "comments" lets through; in "readOnly" such a step has
  // no range that could lie in an exception, so it is refused.
  const contents = { type: 'tableOfContents', attrs: { comments: 'c d' } }
  const editor = openEditor({ type: 'doc', content: [contents, { type: 'paragraph' }] })
  Object.assign(editor.storage.editProtection, { mode, onBlocked: () => undefined })
  expect(removeThreads(editor, new Y.Doc(), ['c'])).toBe(passes)
  expect([...commentPlaces(editor.state.doc).keys()]).toEqual(passes ? ['d'] : ['c', 'd'])
  editor.destroy()
})

test('tracking gets in nobody’s way inside an exception', () => {
  const editor = openEditor({ type: 'doc', content: CONTENT })
  Object.assign(editor.storage.trackChanges, { enabled: true, author: 'A' })
  const onBlocked = vi.fn()
  Object.assign(editor.storage.editProtection, { mode: 'readOnly', onBlocked })
  typeAt(3)(editor)
  // The line reads abxcdef by now, and 5 lies between c and d. Enter parts it there, the first
  // Backspace takes the y, and the second joins the halves again.
  select(editor, 5)
  press(editor, 'Enter')
  type(editor, 'y')
  press(editor, 'Backspace')
  press(editor, 'Backspace')
  expect(onBlocked).not.toHaveBeenCalled()
  expect(editor.state.doc.firstChild!.textContent).toBe('abxcdef')
  // The caret stands between a and b, outside the exception, so Delete would take the protected b.
  select(editor, 2)
  press(editor, 'Delete')
  expect(onBlocked).toHaveBeenCalledTimes(1)
  editor.destroy()
})

test('one writes on in an exception after Enter, and after all of it was deleted', () => {
  const editor = openEditor({ type: 'doc', content: CONTENT })
  const onBlocked = vi.fn()
  Object.assign(editor.storage.editProtection, { mode: 'readOnly', onBlocked })
  const lines = () => editor.state.doc.children.map(({ textContent }) => textContent)
  select(editor, 16)
  press(editor, 'Enter')
  press(editor, 'Enter')
  press(editor, 'Backspace')
  // The caret leaves the empty line after ij and comes back to it at 18. No exempt text stands
  // beside it there, so typing depends on the remembered opening, which a mere move of the
  // selection must not drop.
  select(editor, 4)
  select(editor, 18)
  for (const letter of 'kl') type(editor, letter)
  expect(lines()).toEqual(['abcdef', '', 'gh', 'ij', 'kl'])
  select(editor, 3, 5)
  editor.commands.deleteSelection()
  // Deleting cd has put a blank at 3, so gh begins at 9 instead of 10. The first letter typed at 3
  // takes the blank away again, which is why the line ends up as abxyef.
  select(editor, 9)
  select(editor, 3)
  for (const letter of 'xy') type(editor, letter)
  expect(lines()[0]).toBe('abxyef')
  expect(onBlocked).not.toHaveBeenCalled()
  typeAt(2)(editor)
  expect(onBlocked).toHaveBeenCalledTimes(1)
  editor.destroy()
})

test('an exception can be typed over as a whole, in whatever steps', () => {
  const content = [text('ij', 'editException')]
  const closed = { type: 'paragraph', content: [text('closed')] }
  const editor = openEditor({ type: 'doc', content: [{ type: 'paragraph', content }, closed] })
  const onBlocked = vi.fn()
  Object.assign(editor.storage.editProtection, { mode: 'forms', onBlocked })
  select(editor, 1, 5)
  const { tr, schema } = editor.state
  const typed = schema.text('x', [schema.marks.editException.create()])
  // The first step leaves an empty line with no exempt text to vouch for the second. `allowed`
  // therefore counts the place of each passed step as open for the steps after it; without that,
  // the insertion at 1 would be refused.
  editor.view.dispatch(tr.delete(1, 3).insert(1, typed))
  select(editor, 2)
  type(editor, 'y')
  expect(onBlocked).not.toHaveBeenCalled()
  expect(editor.getJSON().content!.map(({ content }) => content)).toMatchObject([
    [text('xy', 'editException')],
    closed.content.map(({ text }) => ({ text })),
  ])
  editor.destroy()
})

test('empty lines of an exception are open too', () => {
  const lines = [{ type: 'paragraph', content: [text('why')] }, { type: 'paragraph' }, { type: 'paragraph' }]
  const editor = openEditor({ type: 'doc', content: lines })
  const first = editor.state.doc
  editor.commands.selectAll()
  setException(editor, true)
  setException(editor, false)
  // Opening puts a blank into each of the two empty lines and closing takes it out, so the round
  // trip must give back the same document.
  expect(editor.state.doc.eq(first)).toBe(true)
  // Reaches from the first line into the second, whose content starts at 6; the third stays
  // closed.
  select(editor, 1, 6)
  setException(editor, true)
  const onBlocked = vi.fn()
  Object.assign(editor.storage.editProtection, { mode: 'readOnly', onBlocked })
  // Right behind the blank that now fills 6 to 7. The first letter makes it go, so the line reads
  // "ill" with nothing before it.
  select(editor, 7)
  for (const letter of 'ill') type(editor, letter)
  expect([onBlocked.mock.calls.length, editor.state.doc.child(1).textContent]).toEqual([0, 'ill'])
  select(editor, 12)
  type(editor, 'x')
  expect(onBlocked).toHaveBeenCalledTimes(1)
  editor.destroy()
})

test('each empty cell of a selected column is open too, and closed again', () => {
  const cell = () => ({ type: 'tableCell', content: [{ type: 'paragraph' }] })
  const rows = [0, 1, 2].map(() => ({ type: 'tableRow', content: [cell(), cell()] }))
  const editor = openEditor({ type: 'doc', content: [{ type: 'table', content: rows }] })
  const first = editor.state.doc
  // An empty cell measures 4 and a row of two 10, so the cells at 2 and 22 are the first of the
  // first row and the first of the last: the left column is selected.
  editor.commands.setCellSelection({
    anchorCell: 2,
    headCell: 2 + 2 * first.firstChild!.firstChild!.nodeSize,
  })
  setException(editor, true)
  // A length of 1 is the blank that opens an empty cell; the right column must have none.
  const open = editor.state.doc.firstChild!.children.map(row =>
    row.children.map(cell => cell.textContent.length),
  )
  expect(open).toEqual([0, 1, 2].map(() => [1, 0]))
  setException(editor, false)
  expect(editor.state.doc.firstChild!.eq(first.firstChild!)).toBe(true)
  editor.destroy()
})

test('an exception that was emptied keeps its place until it is filled again', () => {
  type Content = Parameters<typeof openEditor>[0]
  // Runs an edit in a new editor under "readOnly", in which nothing may be refused, and returns
  // the document with its lines, blanks shown as "_". A second run on that JSON starts without
  // remembered openings, so only the blanks can keep the places open.
  const linesAfter = (content: Content, edit: Edit): [Content, string[]] => {
    const editor = openEditor(content)
    const onBlocked = vi.fn()
    Object.assign(editor.storage.editProtection, { mode: 'readOnly', onBlocked })
    edit(editor)
    expect(onBlocked).not.toHaveBeenCalled()
    const lines = editor.state.doc.children.map(({ textContent }) => textContent.replace('\u2003', '_'))
    const json = editor.getJSON() as Content
    editor.destroy()
    return [json, lines]
  }
  const [emptied, lines] = linesAfter({ type: 'doc', content: CONTENT }, editor => {
    select(editor, 5)
    // Two presses take d and c, and a blank steps in. The third deletes the blank, which comes
    // back because the line still holds other text.
    for (let i = 0; i < 3; i++) press(editor, 'Backspace')
    // With one blank in place of cd, ij now lies at 13 to 15.
    select(editor, 13, 15)
    editor.commands.deleteSelection()
  })
  expect(lines).toEqual(['ab_ef', '', 'gh', '_'])
  const [, refilled] = linesAfter(emptied, editor => {
    select(editor, 3)
    for (const letter of 'xyz') type(editor, letter)
    press(editor, 'Backspace')
    select(editor, 15)
    for (const letter of 'kl') type(editor, letter)
    press(editor, 'Enter')
    type(editor, 'm')
    // The first press takes the m and leaves a blank. The second takes the blank, which is not put
    // back, since the line before ends in an exception. The third removes the empty line.
    for (let i = 0; i < 3; i++) press(editor, 'Backspace')
  })
  expect(refilled).toEqual(['abxyef', '', 'gh', 'kl'])
})

test('the ban on formatting covers what is typed next', () => {
  const editor = openEditor({ type: 'doc', content: CONTENT })
  const onBlocked = vi.fn()
  Object.assign(editor.storage.editProtection, { formatting: true, onBlocked })
  select(editor, 2)
  // At a bare caret this changes no document, only the marks stored for the next letter, so the
  // filter has to compare those. Typing the x then passes, without bold.
  editor.commands.toggleBold()
  type(editor, 'x')
  expect(onBlocked).toHaveBeenCalledTimes(1)
  expect(editor.state.doc.nodeAt(2)!.marks).toEqual([])
  editor.destroy()
})

test('moving about is never refused', () => {
  const editor = openEditor({ type: 'doc', content: CONTENT })
  // A transaction that leaves the document as it is gets weighed against the ban on formatting
  // alone, so no mode can stop the caret.
  editor.storage.editProtection.mode = 'readOnly'
  select(editor, 2)
  press(editor, 'ArrowRight')
  expect(editor.state.selection.from).toBeGreaterThan(1)
})

test('a part that its author has locked stays as it is, and its copy is free', () => {
  const line = (text: string, locked?: string) => ({
    type: 'paragraph',
    ...(locked && { attrs: { locked } }),
    content: [{ type: 'text', text }],
  })
  const editor = openEditor({ type: 'doc', content: [line('free'), line('30 days', 'whole'), line('end')] })
  const onBlocked = vi.fn()
  // Mode and formatting stay off: a lock holds without any protection of the document.
  Object.assign(editor.storage.editProtection, { onBlocked })
  const lines = () => editor.state.doc.children.map(({ textContent }) => textContent)
  const before = lines()
  // The locked paragraph spans 6 to 15. The tries write into it, delete across its start, delete
  // it whole and change its alignment; "whole" forbids even the removal in one piece, which
  // "content" would allow.
  const tries = [
    () => editor.commands.insertContentAt(8, 'x'),
    () => editor.commands.deleteRange({ from: 2, to: 9 }),
    () => editor.commands.deleteRange({ from: 6, to: 15 }),
    () => editor.chain().setTextSelection(8).setTextAlign('right').run(),
  ]
  tries.forEach((change, i) => {
    change()
    expect(lines()).toEqual(before)
    expect(onBlocked).toHaveBeenCalledTimes(i + 1)
  })
  editor.commands.insertContentAt(3, 'r')
  expect(lines()[0]).toBe('frree')
  // The lock is not written into the HTML, so what is made from it carries none.
  expect(editor.getHTML()).not.toContain('whole')
  editor.destroy()
})

test('a field in a locked part can be filled in, and not deleted', () => {
  const field = { type: 'contentControl', attrs: { kind: 'text' } }
  const locked = { type: 'paragraph', attrs: { locked: 'whole' }, content: [field] }
  const editor = openEditor({ type: 'doc', content: [locked] })
  editor.view.dispatch(editor.state.tr.setNodeMarkup(1, undefined, { kind: 'text', value: 'Amira' }))
  // Filling in puts a field where a field was, which the lock lets pass. After this deletion no
  // field stands at 1, so it counts as a change of the locked part.
  editor.view.dispatch(editor.state.tr.delete(1, 2))
  expect(editor.state.doc.textContent).toBe('Amira')
  editor.destroy()
})

test('in a form only the fields can be filled in', () => {
  const field = { type: 'contentControl', attrs: { kind: 'text' } }
  const editor = openEditor({ type: 'doc', content: [{ type: 'paragraph', content: [field, text('fee')] }] })
  Object.assign(editor.storage.editProtection, { mode: 'forms' })
  editor.view.dispatch(editor.state.tr.setNodeMarkup(1, undefined, { kind: 'text', value: 'Amira' }))
  typeAt(3)(editor)
  select(editor, 2)
  // An answer must not make the place of the caret an opening, or the x typed at 2 would get into
  // the closed text.
  editor.view.dispatch(editor.state.tr.setNodeMarkup(1, undefined, { kind: 'text', value: 'Amira' }))
  type(editor, 'x') // the caret is right behind the field
  // Unlike "comments" and "tracked", a form admits no comment on closed text.
  markAt(2, 4, 'comment')(editor)
  editor.view.dispatch(editor.state.tr.delete(1, 2))
  expect(editor.state.doc.textContent).toBe('Amirafee')
  expect(editor.getHTML()).not.toContain('data-comment')
  editor.destroy()
})

// In "readOnly" these fields are open only through the exception mark on each of them. Had undo or
// merging lost it, the next answer would be refused.
test('fields that everybody may fill in stay open after an undo, and after what somebody else fills in', () => {
  const field = (name: string) => ({
    type: 'contentControl',
    attrs: { kind: 'text', title: name },
    marks: [{ type: 'editException' }],
  })
  const people = [openClient('A'), openClient('B')]
  const [a, b] = people
  a.editor.commands.setContent({
    type: 'doc',
    content: [{ type: 'paragraph', content: [text('Name '), field('name'), text(', born '), field('born')] }],
  })
  merge(people)
  const onBlocked = vi.fn()
  for (const { editor } of people)
    Object.assign(editor.storage.editProtection, { mode: 'readOnly', onBlocked })
  // The fields stand at 6, after "Name ", and at 14, after ", born "; each measures 1 whatever its
  // value, so both places hold throughout.
  const fill = ({ editor }: typeof a, pos: number, value: string) => {
    const { attrs, marks } = editor.state.doc.nodeAt(pos)!
    editor.view.dispatch(editor.state.tr.setNodeMarkup(pos, undefined, { ...attrs, value }, marks))
  }
  select(b.editor, 1)
  fill(b, 6, 'Lena')
  b.undo.manager.undo()
  fill(b, 14, '2016')
  merge(people)
  fill(a, 6, 'Tim')
  merge(people)
  expect(people.map(({ editor }) => editor.state.doc.textContent)).toEqual(
    Array(2).fill('Name Tim, born 2016'),
  )
  expect(onBlocked).not.toHaveBeenCalled()
  // The caret waits at 1 in closed text while the field at 14 is filled in, so the x is the first
  // change to be refused.
  select(b.editor, 1)
  fill(b, 14, '2017')
  type(b.editor, 'x') // the caret was only there while a field was filled in
  expect(onBlocked).toHaveBeenCalledOnce()
  for (const { close } of people) close()
})
