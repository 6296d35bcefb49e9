// @vitest-environment happy-dom
import { TextSelection } from '@tiptap/pm/state'
import { CellSelection } from '@tiptap/pm/tables'
import { afterAll, expect, test, vi } from 'vitest'
import type { NodeJson } from '../schema'
import { openEditor } from '../testing/clients'
import { resolveAll } from '.'

/**
 * Pastes blocks of table cells with change tracking on and off and compares the outcomes. The
 * paste without tracking is the yardstick: accepting the tracked one must give the same document,
 * and rejecting it must give back the one before. The tests share one editor, whose content is set
 * anew before each paste.
 */
const p = (text: string): NodeJson => ({ type: 'paragraph', content: [{ type: 'text', text }] })
/** Three rows of three cells that say where they stand, as "a12". */
const table = (name: string): NodeJson => ({
  type: 'table',
  content: [0, 1, 2].map(row => ({
    type: 'tableRow',
    content: [0, 1, 2].map(column => ({
      type: 'tableCell',
      attrs: { colwidth: [100] },
      content: [p(`${name}${row}${column}`)],
    })),
  })),
})
const DOC = { type: 'doc', content: [table('a'), p('between'), table('b'), p('end')] }

const editor = openEditor({ type: 'doc', content: [] })
afterAll(() => editor.destroy())

/**
 * An empty `to` puts the caret into the cell instead of selecting cells. Cells are found by their
 * text, so each text must occur once.
 */
function selectCells(from: string, to: string): void {
  const { doc, tr } = editor.state
  const cellOf = (text: string) => {
    let place = -1
    doc.descendants((node, pos) => {
      if (node.type.name === 'tableCell' && node.textContent === text) place = pos
    })
    return place
  }
  // Two steps in: past the opening of the cell and that of its paragraph.
  const caret = TextSelection.near(doc.resolve(cellOf(from) + 2))
  editor.view.dispatch(tr.setSelection(to ? CellSelection.create(doc, cellOf(from), cellOf(to)) : caret))
}

function pasted(from: string, to: string, at: string, until: string, isTracked: boolean): void {
  // Off while the content is replaced, so that the reset itself is not tracked.
  editor.storage.trackChanges.enabled = false
  editor.commands.setContent(DOC)
  Object.assign(editor.storage.trackChanges, { enabled: isTracked, author: 'A' })
  selectCells(from, to)
  // Goes through the clipboard's HTML, so copying and parsing are tested along with the paste.
  const html = editor.view.serializeForClipboard(editor.state.selection.content()).dom.innerHTML
  selectCells(at, until)
  editor.view.pasteHTML(html)
}

/**
 * One cell, a square of four, a row, a column and the whole table.
 */
const COPIED = [
  ['a00', 'a00'],
  ['a00', 'a11'],
  ['a00', 'a02'],
  ['a00', 'a20'],
  ['a00', 'a22'],
]

test.each([
  ['at the caret', 'b00', ''],
  ['past the last cell', 'b22', ''],
  ['over cells of two rows', 'b00', 'b11'],
  ['over a row', 'b10', 'b12'],
])('cells pasted %s are those of the same paste without tracking, or none', (_name, at, until) => {
  for (const [from, to] of COPIED) {
    pasted(from, to, at, until, false)
    const after = editor.getJSON()
    pasted(from, to, at, until, true)
    resolveAll(editor, true)
    expect(editor.getJSON(), `${from} to ${to}, accepted`).toEqual(after)
    pasted(from, to, at, until, true)
    // Taken before the rejection; editor states do not change, so this still holds the tracked
    // paste afterwards.
    const { schema, state } = editor
    resolveAll(editor, false)
    // Without this, a tracked paste that did nothing would pass as well rejected.
    expect(state.doc.eq(editor.state.doc)).toBe(false)
    expect(editor.state.doc.eq(schema.nodeFromJSON(DOC)), `${from} to ${to}, rejected`).toBe(true)
  }
})

test('columns that a table gains have their width with tracking too, and the others make room', () => {
  // The test DOM has no layout and would measure no width, so the table is given 300 pixels.
  const width = vi.spyOn(HTMLElement.prototype, 'offsetWidth', 'get').mockReturnValue(300)
  const widths = [false, true].map(isTracked => {
    pasted('a00', 'a11', 'b22', '', isTracked)
    return editor.state.doc
      .child(2)
      .child(0)
      .children.map(({ attrs }) => attrs.colwidth)
  })
  width.mockRestore()
  // Two columns pasted at the last of three make four, and 300 / 4 = 75 for each.
  expect(widths).toEqual([0, 1].map(() => [[75], [75], [75], [75]]))
})
