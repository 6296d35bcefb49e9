// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { openSharedEditor, placeOf } from '../testing/plainEditor'
import { goInHistory, splitHistory } from './steps'

test('undo of a change far from the caret shows its line, and leaves the view where that is seen already', () => {
  const editor = openSharedEditor(new Y.Doc())
  const workspace = document.createElement('div')
  workspace.className = 'workspace'
  document.body.append(workspace)
  workspace.append(editor.view.dom)
  editor.commands.setContent('<p>first</p><p>middle</p><p>last</p>')
  editor.commands.setTextSelection(placeOf(editor, 'last'))
  Object.defineProperty(workspace, 'clientHeight', { value: 600 })
  workspace.getBoundingClientRect = () => new DOMRect(0, 100, 800, 600)
  const undoAt = (scrollTop: number) => {
    splitHistory(editor)
    editor.view.dispatch(editor.state.tr.insertText('x', placeOf(editor, 'first')))
    const line = editor.view.dom.firstElementChild!
    line.getBoundingClientRect = () => new DOMRect(0, 1100 - workspace.scrollTop, 800, 20)
    workspace.scrollTop = scrollTop
    goInHistory(editor, 'undo')
    expect(editor.state.doc.firstChild!.textContent).toBe('first')
    return workspace.scrollTop
  }
  expect([5000, 0, 700].map(undoAt)).toEqual([800, 800, 700])
})
