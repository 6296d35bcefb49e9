// @vitest-environment happy-dom
import type { Editor } from '@tiptap/core'
import type { CellSelection } from '@tiptap/pm/tables'
import { expect, onTestFinished, test } from 'vitest'
import { resolveAll } from '../review'
import { openClient } from '../testing/clients'
import { LineSelection } from './commands/selectedLines'

/**
 * Turns "a _ / c d" into two rows of two cells: " / " parts rows, a space parts cells and "_" is
 * an empty cell. So no cell's text may hold a space.
 */
const table = (rows: string) =>
  `<table>${rows
    .split(' / ')
    .map(
      row =>
        `<tr>${row
          .split(' ')
          .map(text => `<td>${text === '_' ? '' : text}</td>`)
          .join('')}</tr>`,
    )
    .join('')}</table>`

/**
 * The way back from the document to the notation of table(). The table has to be the document's
 * first node.
 */
const sketch = (editor: Editor) =>
  editor.state.doc
    .firstChild!.children.map(row => row.children.map(cell => cell.textContent || '_').join(' '))
    .join(' / ')

function open(rows: string) {
  const client = openClient('a')
  onTestFinished(client.close)
  client.editor.commands.setContent(`${table(rows)}<p>end</p>`)
  // Without this, undo could take back the setup along with the paste.
  client.undoManager.clear()
  return client
}

/**
 * Cells are found by their text, so it has to be unique: of two equal ones the later would win.
 * The two cells are opposite corners of what is marked.
 */
function mark({ commands, state }: Editor, from: string, to: string) {
  const cells: Record<string, number> = {}
  state.doc.descendants((node, pos) => {
    if (node.type.name === 'tableCell') cells[node.textContent] = pos
  })
  commands.setCellSelection({ anchorCell: cells[from], headCell: cells[to] })
}

const OLD = 'a b / c d / e f / g h'

// "1 / 2 / 3" over column "b" to "h" is one short: a marked column loses no rows, so the last cell
// is emptied. Over rows "a" to "d" it is one too many, so a row is added and the second column
// emptied. A lone "1" fills whatever is marked.
test.each([
  ['a whole table', 'a h', 'a b / c x', 'a b / c x'],
  ['a whole table', 'a h', '1 2 / 3 4 / 5 6 / 7 8 / 9 0', '1 2 / 3 4 / 5 6 / 7 8 / 9 0'],
  ['a whole table', 'a h', '1 2 3 / 4 5 6', '1 2 3 / 4 5 6'],
  ['a whole table', 'a h', '1 / 2 / 3', '1 / 2 / 3'],
  ['some rows', 'c f', '1 2 / 3 4 / 5 6', 'a b / 1 2 / 3 4 / 5 6 / g h'],
  ['some rows', 'c h', '1 2 / 3 4', 'a b / 1 2 / 3 4'],
  ['some rows', 'c h', '1', 'a b / 1 1 / 1 1 / 1 1'],
  ['some rows', 'c h', '1 / 2', 'a b / 1 _ / 2 _'],
  ['some rows', 'a d', '1 / 2 / 3', '1 _ / 2 _ / 3 _ / e f / g h'],
  ['a column', 'b h', '1 / 2 / 3', 'a 1 / c 2 / e 3 / g _'],
  ['some cells', 'b d', '1 / 2 / 3', 'a 1 / c 2 / e 3 / g h'],
  ['a whole table', 'a h', '1', '1 1 / 1 1 / 1 1 / 1 1'],
  ['some rows', 'a d', '1 2', '1 2 / 1 2 / e f / g h'],
])('pasted over %s, %s: %s', (_name, marked, copied, expected) => {
  const { editor, undoManager } = open(OLD)
  const [from, to] = marked.split(' ')
  mark(editor, from, to)
  editor.view.pasteHTML(table(copied))
  expect(sketch(editor)).toBe(expected)
  // Surplus rows are removed in a transaction of their own, yet one undo has to bring back
  // everything.
  undoManager.undo()
  expect(sketch(editor)).toBe(OLD)
})

test('rows pasted over one beside a merged cell leave the words below in their columns', () => {
  const { editor, undoManager } = open(OLD)
  const merged = '<table><tr><td rowspan="3">x</td><td>a</td><td>b</td></tr>'
  editor.commands.setContent(`${merged}<tr><td>c</td><td>d</td></tr><tr><td>e</td><td>f</td></tr></table>`)
  undoManager.clear()
  mark(editor, 'c', 'd')
  const { $anchorCell, $headCell } = editor.state.selection as CellSelection
  // "c" and "d" alone don't span the table's width, as "x" reaches into their row. A LineSelection
  // says that the whole row is meant.
  editor.view.dispatch(editor.state.tr.setSelection(new LineSelection($anchorCell, $headCell)))
  editor.view.pasteHTML(table('1 2 / 3 4 / 5 6'))
  expect(sketch(editor)).toBe('x a b / 1 2 / 3 4 / 5 6 / e f')
  // Three rows over one add two, so the merged cell grows from 3 to 5. Otherwise "e f" would slip
  // out of its columns.
  expect(editor.state.doc.firstChild!.firstChild!.firstChild!.attrs.rowspan).toBe(5)
})

test.each(['a b / c x', '1 2 3 / 4 5 6', '1 / 2 / 3 / 4 / 5', 'a b / c x / e f / g h / i j'])(
  'while changes are tracked, "%s" pasted over a table stands there once they are accepted',
  copied => {
    // Each outcome gets its own client, since resolving the changes leaves none to resolve the
    // other way.
    for (const accept of [true, false]) {
      const { editor } = open(OLD)
      mark(editor, 'a', 'h')
      Object.assign(editor.storage.trackChanges, { enabled: true, author: 'A' })
      editor.view.pasteHTML(table(copied))
      resolveAll(editor, accept)
      expect(sketch(editor)).toBe(accept ? copied : OLD)
    }
  },
)
