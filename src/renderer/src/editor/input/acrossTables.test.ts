// @vitest-environment happy-dom
import { generateJSON } from '@tiptap/core'
import { TextSelection } from '@tiptap/pm/state'
import { expect, test } from 'vitest'
import { type DocumentJson, schemaExtensions } from '../schema'
import { openEditor as openTracked } from '../testing/clients'
import { type } from '../testing/edits'
import { openEditor, paragraph, placeOf } from '../testing/plainEditor'
import { copiedWords } from './acrossTables'
import { Deletion, deleteWhole } from './deletion'

/**
 * Checks what is left when a selection crosses the border of a table cell, a text box or a list
 * item, and what a copy of such a selection holds. Most tests build a small document, select
 * between two words found by `placeOf`, delete, and compare the document flattened to a short
 * string. This one has words of their own in each cell, so that a word in the wrong place shows in
 * the comparison. The later tests with boxes and lists build their own documents.
 */
const html =
  '<p>above one</p><p>above two</p>' +
  '<table><tr><td><p>a1</p></td><td><p>a2</p></td></tr><tr><td><p>b1</p></td><td><p>b2</p></td></tr>' +
  '<tr><td><p>c1</p></td><td><p>c2</p></td></tr></table>' +
  '<p>under one</p><p>under two</p><table><tr><td><p>d1</p></td></tr></table>'

/** Paragraphs apart, cells in brackets, rows in braces. */
function shown(editor: ReturnType<typeof openEditor>): string {
  // An empty cell gives nothing beside its bar, so `{b1|}` is a row whose second cell was emptied
  // but stayed. The expected strings end in ` / ` because an empty block stands behind the last
  // table, though the HTML has none there.
  return editor.state.doc.children
    .map(node =>
      node.type.name === 'table'
        ? node.children.map(row => `{${row.children.map(cell => cell.textContent).join('|')}}`).join('')
        : node.textContent,
    )
    .join(' / ')
}

// Rows that were selected whole go, while a row that keeps some words keeps all its cells. From
// "two" to the "b" of "b2", the row of a1 goes, but b1 is only emptied because "2" stays beside
// it: `{|2}`. Between two tables one empty paragraph is left, which is the gap in `{a1|a2} /  /
// {1}`.
test.each<[string, string, string, string]>([
  ['into a cell', 'one', 'b1', 'above  / {1|b2}{c1|c2} / under one / under two / {d1} / '],
  [
    'into a later cell of a row',
    'two',
    'b2',
    'above one / above  / {|2}{c1|c2} / under one / under two / {d1} / ',
  ],
  ['out of a cell', 'b2', 'under two', 'above one / above two / {a1|a2}{b1|} / nder two / {d1} / '],
  ['up to the end of a table', 'two', 'c2+', 'above one / above  / under one / under two / {d1} / '],
  ['from one table into another', 'b1', 'd1', 'above one / above two / {a1|a2} /  / {1} / '],
])('what is deleted %s leaves every other word in its place', (_name, from, to, left) => {
  const editor = openEditor(html, [Deletion])
  // The selection ends behind the first letter of the word, so "b1" leaves "1". A plus takes the
  // second letter too: "c2+" reaches the end of the last cell, and the whole table goes.
  const end = placeOf(editor, to.replace('+', '')) + (to.endsWith('+') ? 2 : 1)
  editor.commands.setTextSelection({ from: placeOf(editor, from), to: end })
  editor.commands.deleteSelection()
  expect(shown(editor)).toBe(left)
  // Throws if a node holds content that the schema does not allow, such as a row without cells,
  // which the flattened string might not show.
  editor.state.doc.check()
})

// From b2 the row stays because of b1, so the typed word goes into the emptied cell. From b1 both
// remaining rows are selected whole and go; the word then stands at the start of the line below,
// not in a2, the cell before.
test.each([
  ['of its last row', 'b2', 'above one / above two / {a1|a2}{b1|new} / nder two / {d1} / '],
  ['of rows that go', 'b1', 'above one / above two / {a1|a2} / newnder two / {d1} / '],
])('words typed over a selection from a cell %s stand in no other cell', (_name, from, left) => {
  const editor = openEditor(html, [Deletion])
  editor.commands.setTextSelection({ from: placeOf(editor, from), to: placeOf(editor, 'under two') + 1 })
  type(editor, 'new')
  expect(shown(editor)).toBe(left)
})

test('a line is deleted with the whole table below it, the last cell of which is empty', () => {
  const cells = '<td><p>a</p></td><td><p></p></td>'
  const { state, view } = openEditor(`<p>one</p><table><tr>${cells}</tr></table><p>two</p>`)
  // Position 1 is the start of "one". The table opens at 5, its second cell at 12 and the
  // paragraph in that at 13, so 14 lies inside the empty last cell. The editor has no `Deletion`
  // here: `deleteWhole` is called on the transaction itself.
  const tr = state.tr.setSelection(TextSelection.create(state.doc, 1, 14))
  view.dispatch(deleteWhole(tr))
  expect(view.state.doc.children.map(({ type }) => type.name)).toEqual(['paragraph', 'paragraph'])
})

test('a cell that is emptied while changes are tracked gets no other line', () => {
  const editor = openTracked(generateJSON(html, schemaExtensions()) as DocumentJson, [Deletion])
  Object.assign(editor.storage.trackChanges, { enabled: true, author: 'A' })
  editor.commands.setTextSelection({ from: placeOf(editor, 'two'), to: placeOf(editor, 'b2') + 1 })
  editor.commands.deleteSelection()
  // Tracked deletions stay in the document with a mark, so the places still count as before: child
  // 2 is the table, its child 1 the second row, and child 0 of that the cell b1. It lies wholly
  // within the selection and is the one that would be emptied without tracking.
  const [line] = editor.state.doc.child(2).child(1).child(0).children
  expect(editor.state.doc.child(2).child(1).child(0).childCount).toBe(1)
  expect(line.firstChild!.marks.map(({ type }) => type.name)).toEqual(['deletion'])
  // Only the words are marked as deleted. The paragraph is the one line that the cell must keep,
  // so it carries no change of its own.
  expect(line.attrs.trackBlock).toBeNull()
})

// A box keeps an empty line when its last line is deleted up to the next block, and stays
// untouched when the selection only reaches its start. With words selected on either side it goes
// whole, and the two ends join: "a" and "nder" give "ander".
test.each<[string, string, string, string]>([
  ['out of a box', 'in two+', 'under+', 'above / [in one|i] / nder'],
  ['into a box', 'above+', 'in two+', 'a / [n two] / under'],
  ['the last line of a box, up to the next one', 'in two', 'under', 'above / [in one|] / under'],
  ['the line above a box, up to that', 'above', 'in one', '[in one|in two] / under'],
  ['a box with words on either side', 'above+', 'under+', 'ander'],
])('what is deleted %s leaves the words in the box there, and no others', (_name, from, to, left) => {
  const box = { type: 'textBox', content: [paragraph('in one'), paragraph('in two')] }
  const editor = openEditor({ type: 'doc', content: [paragraph('above'), box, paragraph('under')] }, [
    Deletion,
  ])
  // Here a plus means behind the first letter and no plus means before the word, unlike in the
  // table test above, where the end always takes at least one letter.
  const at = (mark: string) => placeOf(editor, mark.replace('+', '')) + (mark.endsWith('+') ? 1 : 0)
  editor.commands.setTextSelection({ from: at(from), to: at(to) })
  editor.commands.deleteSelection()
  const blocks = editor.state.doc.children.map(({ type, children, textContent }) =>
    type.name === 'textBox' ? `[${children.map(line => line.textContent).join('|')}]` : textContent,
  )
  expect(blocks.join(' / ')).toBe(left)
})

test.each([
  ['into', 'above', 'two', 'two | rest | last | under'],
  ['into', 'before', 'two', 'above | two | rest | last | under'],
  ['out of', 'two', 'last', 'above | before | item | one | last | under'],
  ['out of', 'two', 'under', 'above | before | item | one | under'],
])(
  'what is deleted %s a box in an item, from "%s" to "%s", leaves the other words',
  (_how, from, to, left) => {
    const box = { type: 'textBox', content: [paragraph('one two')] }
    // The box stands between two paragraphs of the middle item, so that a deletion has to clear
    // blocks of the same item as well as the items before or behind it.
    const items = [[paragraph('before')], [paragraph('item'), box, paragraph('rest')], [paragraph('last')]]
    const list = { type: 'bulletList', content: items.map(content => ({ type: 'listItem', content })) }
    const editor = openEditor({ type: 'doc', content: [paragraph('above'), list, paragraph('under')] }, [
      Deletion,
    ])
    editor.commands.setTextSelection({ from: placeOf(editor, from), to: placeOf(editor, to) })
    editor.commands.deleteSelection()
    editor.state.doc.check()
    const lines: string[] = []
    // Only lines with words are compared, and without spaces at their ends: the "one " left in the
    // box counts as "one", and empty lines that stay are not seen. That the lists and items are
    // still well formed is left to the check above.
    editor.state.doc.descendants(({ isTextblock, textContent }) => {
      if (isTextblock && textContent.trim()) lines.push(textContent.trim())
    })
    expect(lines.join(' | ')).toBe(left)
  },
)

// The selection runs from the start of one line to the start of another, so the second must keep
// its kind: a heading stays a heading. Where "four" goes, "five" below it moves up beside "three"
// instead of hanging under an empty item.
test.each([
  ['above a heading', 'one', 'two', '<h1>two</h1><p></p><ul><li><p>three'],
  ['that is a heading above an empty line', 'two', '', '<p>one</p><p></p><ul><li><p>three'],
  ['in and above a list', 'one', 'four', '<ul><li><p>four</p><ul><li><p>five</p></li></ul></li></ul><p>six'],
  ['with items under it', 'four', 'five', '<li><p>three</p></li><li><p>five</p></li></ul><p>six'],
  ['at the end of a list', 'five', 'six', '<li><p>four</p></li></ul><p>six'],
])('a line %s is deleted up to the next one, which stays as it is', (_name, from, to, left) => {
  const list = '<ul><li><p>three</p></li><li><p>four</p><ul><li><p>five</p></li></ul></li></ul>'
  const editor = openEditor(`<p>one</p><h1>two</h1><p></p>${list}<p>six</p>`, [Deletion])
  editor.commands.setTextSelection({
    from: placeOf(editor, from),
    to: to ? placeOf(editor, to) : placeOf(editor, 'two') + 5,
  })
  editor.commands.deleteSelection()
  // Attributes are taken out so that the expected pieces need only tags and words. Each piece
  // covers just the part around the deletion.
  expect(editor.getHTML().replace(/ [a-z-]+="[^"]*"/g, '')).toContain(left)
})

test('a table that was copied with the words above it takes none of those behind the caret', () => {
  const editor = openEditor(html)
  editor.commands.setTextSelection({ from: placeOf(editor, 'two'), to: placeOf(editor, 'b1') + 1 })
  const slice = copiedWords(editor.state.selection.content())
  // The start is open by one level, so "two" joins "under" where it is pasted. The end is closed
  // although the copy stopped inside b1: an open one would draw " one" from behind the caret into
  // that cell.
  expect([slice.openStart, slice.openEnd]).toEqual([1, 0])
  editor.view.dispatch(editor.state.tr.replace(placeOf(editor, 'under one') + 5, undefined, slice))
  expect(shown(editor)).toContain('undertwo / {a1|a2}{b|} /  one')
})

test('a line that was copied up to the start of a list makes no item of what follows it', () => {
  const editor = openEditor('<p>one</p><ol><li><p>two</p></li></ol><p>three four</p>')
  // The selection ends before the first letter of "two", so the copy holds "one" and the start of
  // an empty list item. `copiedWords` puts an empty paragraph in place of that list.
  editor.commands.setTextSelection({ from: 1, to: placeOf(editor, 'two') })
  const slice = copiedWords(editor.state.selection.content())
  editor.view.dispatch(editor.state.tr.replace(placeOf(editor, ' four'), undefined, slice))
  // The first two blocks are the source of the copy. Behind them " four" has to be a paragraph and
  // not an item of a list.
  expect(editor.state.doc.children.map(({ type, textContent }) => [type.name, textContent]).slice(2)).toEqual(
    [
      ['paragraph', 'threeone'],
      ['paragraph', ' four'],
    ],
  )
})
