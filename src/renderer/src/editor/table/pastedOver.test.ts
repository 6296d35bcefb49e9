// @vitest-environment happy-dom
import { afterEach, expect, test } from 'vitest'
import { openEditor } from '../testing/clients'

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
  editor.commands.setTextSelection(4)
}

const paste = (...rows: string[][]) =>
  editor.view.pasteHTML(
    `<table>${rows.map(row => `<tr>${row.map(text => `<td>${text}</td>`).join('')}</tr>`).join('')}</table>`,
  )

function commented(): string {
  let text = ''
  editor.state.doc.descendants(node => {
    if (node.marks.some(({ type }) => type.name === 'comment')) text += node.text
  })
  return text
}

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

test('cells that are pasted over equal ones stay as they are', () => {
  open()
  const { firstChild: table } = editor.state.doc
  paste(['Tanks', '700'], ['Total', '800'])
  const now = editor.state.doc.firstChild!
  expect(now.child(0).child(0).firstChild).toBe(table!.child(0).child(0).firstChild)
  expect(now.child(1)).toBe(table!.child(1))
})

test('tracked, only the figures that differ are marked', () => {
  open()
  Object.assign(editor.storage.trackChanges, { enabled: true, author: 'A' })
  paste(['Tanks', '700'], ['Total', '1000'])
  const marked: string[] = []
  editor.state.doc.descendants(({ text, marks }) => {
    if (text) marked.push([text, ...marks.map(({ type }) => type.name)].join(' '))
  })
  expect(marked).toEqual([
    'Tanks',
    '500 deletion',
    '700 insertion',
    'Total',
    '800 comment deletion',
    '1000 comment insertion',
  ])
})
