// @vitest-environment happy-dom
import type { Node as PmNode } from '@tiptap/pm/model'
import { afterEach, expect, test } from 'vitest'
import { resolveAll } from '../review'
import { openEditor } from '../testing/clients'

/**
 * The helpers below all work on this one editor. afterEach destroys only the one it holds last, so
 * a test that calls open() twice has to destroy the first itself.
 */
let editor: ReturnType<typeof openEditor>
afterEach(() => editor.destroy())

const comment = { type: 'comment', attrs: { id: 'c' } }
const cell = (text: string, marks: { type: string; attrs: object }[] = []) => ({
  type: 'tableCell',
  content: [{ type: 'paragraph', content: [{ type: 'text', text, marks }] }],
})
const LIST = [
  [cell('Tanks'), cell('500')],
  [cell('Total'), cell('800', [comment])],
]

function open() {
  const rows = LIST.map(content => ({ type: 'tableRow', content }))
  editor = openEditor({ type: 'doc', content: [{ type: 'table', content: rows }] })
  // The caret goes before "Tanks": the table opens at 0, its row at 1, the cell at 2 and the
  // paragraph at 3.
  editor.commands.setTextSelection(4)
}

const paste = (...rows: string[][]) =>
  editor.view.pasteHTML(
    `<table>${rows.map(row => `<tr>${row.map(text => `<td>${text}</td>`).join('')}</tr>`).join('')}</table>`,
  )

/**
 * The commented words, joined without a gap: empty when the comment is gone, and longer than the
 * figure when it has spread.
 */
function commented(): string {
  let text = ''
  editor.state.doc.descendants(node => {
    if (node.marks.some(({ type }) => type.name === 'comment')) text += node.text
  })
  return text
}

// In none of these does more than one cell of an old row differ, which is the condition for
// handing a comment on to the new words. "800" over "800" counts as equal despite its comment.
test.each([
  [
    'a corrected figure',
    [
      ['Tanks', '700'],
      ['Total', '1000'],
    ],
    '1000',
  ],
  [
    'the same figure',
    [
      ['Tanks', '700'],
      ['Total', '800'],
    ],
    '800',
  ],
  [
    'a longer list',
    [
      ['Tanks', '700'],
      ['Total', '1000'],
      ['Rest', '0'],
    ],
    '1000',
  ],
])('a comment on a figure stays when %s is pasted over it', (_name, rows, expected) => {
  open()
  paste(...rows)
  expect([editor.state.doc.firstChild!.textContent, commented()]).toEqual([rows.flat().join(''), expected])
})

test('a comment stays in a marked table that gets more rows', () => {
  open()
  // Marks all four cells: the first row ends at 19, "Total" begins at 20 and takes 9, so the cell
  // of "800" is at 29.
  editor.commands.setCellSelection({ anchorCell: 2, headCell: 29 })
  paste(['Tanks', '700'], ['Total', '1000'], ['Rest', '0'])
  expect(commented()).toBe('1000')
})

test('a comment on a figure does not spread where a list with other columns is pasted over the table', () => {
  open()
  editor.commands.setCellSelection({ anchorCell: 2, headCell: 29 })
  // Three columns against two: pastedOver then takes the pasted steps as they are and names no
  // words that could inherit the comment.
  paste(['Tanks', '700', 'kg'], ['Total', '1000', 'kg'])
  expect(commented()).toBe('')
})

test('a comment on a figure does not go to the figure of another row', () => {
  open()
  // Against the old second row, both "Total" and "800" differ, so "90" doesn't count as a
  // correction of "800". "890" stands in an added row.
  paste(['Tanks', '500'], ['Pumps', '90'], ['Total', '890'])
  expect(commented()).toBe('')
})

test('cells that are pasted over equal ones stay as they are', () => {
  open()
  const { firstChild: table } = editor.state.doc
  paste(['Tanks', '700'], ['Total', '800'])
  const now = editor.state.doc.firstChild!
  // toBe asks for the very same node, so replacing a cell with an equal copy would fail here.
  expect(now.child(0).child(0).firstChild).toBe(table!.child(0).child(0).firstChild)
  expect(now.child(1)).toBe(table!.child(1))
})

/** The lines of each cell, their words with their marks. */
function cells(): string[] {
  const found: string[] = []
  // Gives "800 comment deletion" for a struck, commented figure. Paragraphs are parted by " / ",
  // so an empty one shows up as a stray separator.
  const wordsOf = ({ text, marks }: PmNode) => [text, ...marks.map(({ type }) => type.name)].join(' ')
  editor.state.doc.descendants(({ type, children }) => {
    if (type.name === 'tableCell')
      found.push(children.map(line => line.children.map(wordsOf).join(' ')).join(' / '))
  })
  return found
}
const track = () => Object.assign(editor.storage.trackChanges, { enabled: true, author: 'A' })

test.each([
  [
    'a corrected figure',
    [
      ['Tanks', '500'],
      ['Total', '1000'],
    ],
    ['Tanks', '500', 'Total', '800 comment deletion / 1000 insertion'],
    ['Tanks', '500', 'Total', '1000 comment'],
  ],
  [
    'a figure for the first row alone',
    [['Tanks', '700']],
    ['Tanks', '500 deletion / 700 insertion', 'Total', '800 comment'],
    ['Tanks', '700', 'Total', '800 comment'],
  ],
  [
    'a longer list',
    [
      ['Tanks', '500'],
      ['Total', '800'],
      ['Rest', '0'],
    ],
    ['Tanks', '500', 'Total', '800 comment', 'Rest insertion', '0 insertion'],
    ['Tanks', '500', 'Total', '800 comment', 'Rest', '0'],
  ],
])('tracked, %s marks only what is new', (_name, rows, marked, accepted) => {
  open()
  const before = cells()
  track()
  paste(...rows)
  expect(cells()).toEqual(marked)
  resolveAll(editor, true)
  expect(cells()).toEqual(accepted)
  // Rejecting needs a fresh editor, as accepting has used up the changes. Its tracking has to be
  // switched on again, after open().
  editor.destroy()
  open()
  track()
  paste(...rows)
  resolveAll(editor, false)
  expect(cells()).toEqual(before)
})

test('tracked, what is pasted over cells of an own new table leaves no empty lines', () => {
  open()
  // The table from open() is removed before tracking starts, so the pasted one is wholly an
  // insertion by "A". "500" can then go without being kept as a deletion.
  editor.commands.setContent('<p></p>')
  track()
  paste(['Tanks', '500'], ['Total', '800'])
  editor.commands.setTextSelection(6)
  paste(['Tanks', '700'], ['Total', '800'])
  expect(cells()).toEqual(['Tanks insertion', '700 insertion', 'Total insertion', '800 insertion'])
})
