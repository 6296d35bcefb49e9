// @vitest-environment happy-dom
import { CellSelection, deleteCellSelection, deleteRow } from '@tiptap/pm/tables'
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { documentSchema, type NodeJson } from '../schema'
import { type Client, openClient } from '../testing/clients'
import { endStep } from '../undo/history'

/**
 * Builds a document with a table of three rows between two paragraphs, opens it in one client and
 * changes selected cells there, then checks which cells undo selects again. The table starts as
 * JSON nodes and goes through a Yjs document, so that the editor under test works on shared
 * content with an undo manager. The selection is read back as the joined texts of its cells.
 */
const p = (text: string): NodeJson => ({ type: 'paragraph', content: [{ type: 'text', text }] })
const row = (...texts: string[]): NodeJson => ({
  type: 'tableRow',
  content: texts.map(text => ({ type: 'tableCell', content: [p(text)] })),
})

function open(): Client {
  const content = [
    p('before'),
    { type: 'table', content: [row('a', 'b'), row('c', 'd'), row('e', 'f')] },
    p('after'),
  ]
  const ydoc = prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content }, 'default')
  return openClient('A', Y.encodeStateAsUpdate(ydoc))
}

const selected = ({ editor }: Client): string => {
  const { selection } = editor.state
  const cells: string[] = []
  // Any other selection leaves the list empty, so an empty result means that no cells are
  // selected.
  if (selection instanceof CellSelection) selection.forEachCell(cell => cells.push(cell.textContent))
  return cells.join()
}

test.each([
  ['emptied', deleteCellSelection],
  ['gone with their rows', deleteRow],
])('cells that were %s are selected again by undo, also after an edit elsewhere', (_name, change) => {
  const client = open()
  const { editor, undoManager } = client
  const cells: number[] = []
  editor.state.doc.descendants((node, pos) => void (node.type.name === 'tableCell' && cells.push(pos)))
  // Cells are listed in document order, two to a row, so 0 and 3 are the corners a and d of the
  // first two rows.
  editor.view.dispatch(
    editor.state.tr.setSelection(CellSelection.create(editor.state.doc, cells[0], cells[3]) as never),
  )
  change(editor.state, editor.view.dispatch)
  // Without this the x typed next could join the same undo step, and one undo would take back
  // both.
  endStep(undoManager)
  editor.commands.setTextSelection(3)
  editor.commands.insertContent('x')
  editor.commands.undo()
  expect(selected(client)).toBe('')
  editor.commands.undo()
  expect(selected(client)).toBe('a,b,c,d')
  // Redo makes a new history item, so the last undo finds the cells only if their corners were
  // handed on through both stacks.
  editor.commands.redo()
  editor.commands.setTextSelection(3)
  editor.commands.undo()
  expect(selected(client)).toBe('a,b,c,d')
  client.close()
})
