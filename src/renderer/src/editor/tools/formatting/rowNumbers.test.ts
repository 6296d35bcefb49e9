// @vitest-environment happy-dom
import { CellSelection } from '@tiptap/pm/tables'
import { afterEach, expect, test } from 'vitest'
import * as Y from 'yjs'
import type { EditorContext } from '../../actions'
import { DEFAULT_LAYOUT, type DocLayout } from '../../pageLayout'
import { setReferenceContext } from '../../references'
import type { NodeJson } from '../../schema'
import { LineNumbers } from '../../schema/lineNumbers'
import { closeEditors, openEditor, paragraph } from '../../testing/editors'
import { placeOf } from '../../testing/plainEditor'
import { deepenRows, numberRows } from './rowNumbers'

afterEach(closeEditors)

const cell = (...content: NodeJson[]) => ({ type: 'tableCell', content })
const item = (...content: NodeJson[]) => ({ type: 'listItem', content })
/**
 * `start` is given by hand, since the list in each cell is a node of its own and counts on only if
 * it says from where.
 */
const list = (start: number, ...content: NodeJson[]) => ({
  type: 'orderedList',
  attrs: { start, listStyle: 'multilevel' },
  content,
})
const row = (...content: NodeJson[]) => ({ type: 'tableRow', content })

function open(...rows: NodeJson[]) {
  const editor = openEditor([{ type: 'table', content: rows }])
  const layout: DocLayout = { ...DEFAULT_LAYOUT }
  // Patches go into the same object that the reference context hands out, so the levels that a
  // command writes are there at once for whatever reads the layout next.
  const setLayout = (patch: Partial<DocLayout>) => Object.assign(layout, patch)
  setReferenceContext(editor, { ydoc: new Y.Doc(), layout: () => layout })
  const context = { editor, actions: { layout, setLayout } } as unknown as EditorContext
  // Counts from the top of the document at each call. Only lines with `numbered` get a number, so
  // items still in a list show their bare words, and the spaces that empty cells leave at the ends
  // are trimmed.
  const shown = () => {
    const numbers = new LineNumbers()
    const found: string[] = []
    editor.state.doc.descendants(({ isTextblock, attrs, textContent }) => {
      if (isTextblock) found.push(`${attrs.numbered ? numbers.next(attrs) : ''}${textContent}`)
    })
    return found.join(' ').trim()
  }
  const select = (from: number, to: number) => {
    const cells: number[] = []
    // Without `void`, the `false` for a node that is no cell would keep `descendants` from going
    // into it, and the cells inside the table would not be found.
    editor.state.doc.descendants(({ type }, pos) => void (type.name === 'tableCell' && cells.push(pos)))
    editor.view.dispatch(
      editor.state.tr.setSelection(CellSelection.create(editor.state.doc, cells[from], cells[to])),
    )
  }
  return { editor, context, layout, shown, select }
}

test('a list down the columns of a table has levels, and each column counts by itself', () => {
  const { editor, context, shown, select } = open(
    row(cell(paragraph('Sale')), cell(paragraph('بيع'))),
    row(cell(paragraph('Price')), cell(paragraph('ثمن'))),
    row(cell(list(1, item(paragraph('Term'), list(1, item(paragraph('one year')))))), cell(paragraph())),
  )
  // Cells are counted along the rows: 0 and 1 are the first row of this table, 0 to 5 all three
  // rows of both columns.
  select(0, 1)
  expect(numberRows(context, 'multilevel')).toBe(false) // a single row has steps of its own
  select(0, 5)
  expect(numberRows(context, 'multilevel')).toBe(true)
  // The nested item comes out as 3.1 because one more item is around it than around Term. The
  // empty cell beside it gets no number.
  expect(shown()).toBe('1.Sale 1.بيع 2.Price 2.ثمن 3.Term 3.1.one year')
  for (const line of ['Price', 'ثمن']) {
    editor.commands.setTextSelection(placeOf(editor, line))
    editor.commands.changeItemLevel(1)
  }
  // Both columns move by themselves: once Price is 1.1, Term closes up from 3 to 2 in the first
  // column, though nothing was done to it.
  expect(shown()).toBe('1.Sale 1.بيع 1.1.Price 1.1.ثمن 2.Term 2.1.one year')
})

test('an item comes a level deeper under the one in the cell above', () => {
  // The second list starts at 2 to go on from the single item above it. That makes the two cells
  // one column of numbers.
  const rows = (first: NodeJson) => [
    row(cell(list(1, first)), cell(paragraph('x'))),
    row(cell(list(2, item(paragraph('Price')), item(paragraph('Term')))), cell(paragraph('y'))),
  ]
  const { editor, context, shown } = open(...rows(item(paragraph('Sale'))))
  const at = (words: string) => editor.commands.setTextSelection(placeOf(editor, words))
  at('Term')
  expect(deepenRows(context)).toBe(false) // it comes under the item above it
  at('Price')
  // The lists turn into clauses and every position after them shifts, so the caret is compared by
  // its offset in the paragraph, not by its place in the document.
  const { parentOffset } = editor.state.selection.$from
  expect(deepenRows(context)).toBe(true)
  expect(shown()).toBe('1.Sale x 1.1.Price 2.Term y')
  expect(editor.state.selection.$from).toMatchObject({ parentOffset, parent: { textContent: 'Price' } })
  editor.commands.changeItemLevel(-1)
  expect(shown()).toBe('1.Sale x 2.Price 3.Term y')

  const first = open(...rows(item(paragraph('Sale'))))
  first.editor.commands.setTextSelection(placeOf(first.editor, 'Sale'))
  // Its list is the topmost of its column, so there is nothing to come under. Cells 0 and 2, the
  // first column, fail for the same reason, as Sale is among them.
  expect(deepenRows(first.context)).toBe(false) // as the first item of any list
  first.select(0, 2)
  expect(deepenRows(first.context)).toBe(false)

  // The bullet is in the cell above, not in the selected one. The whole column has to be rewritten
  // as clauses, and one line that cannot be part of it stops the change.
  const bullets = { type: 'bulletList', content: [item(paragraph('a'))] }
  const other = open(...rows(item(paragraph('Sale'), bullets)))
  other.editor.commands.setTextSelection(placeOf(other.editor, 'Price'))
  expect(deepenRows(other.context)).toBe(false)
})

test('numbers that go on from another table do so with levels, too', () => {
  // The lists start at 7, 8 and 9. Only the first line of the column takes over its start, as
  // `numberFrom`; the rest count on from there, or Term could not become 8 when Price goes under
  // Sale.
  const rows = ['Sale', 'Price', 'Term'].map((words, i) => row(cell(list(7 + i, item(paragraph(words))))))
  const deeper = open(...rows)
  deeper.editor.commands.setTextSelection(placeOf(deeper.editor, 'Price'))
  expect(deepenRows(deeper.context)).toBe(true)
  expect(deeper.shown()).toBe('7.Sale 7.1.Price 8.Term')

  const { context, shown, select } = open(...rows)
  select(0, 2)
  expect(numberRows(context, 'multilevel')).toBe(true)
  expect(shown()).toBe('7.Sale 8.Price 9.Term')
})
