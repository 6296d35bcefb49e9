// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from 'vitest'
import * as Y from 'yjs'
import { openSharedEditor, placeOf } from '../testing/plainEditor'
import { goInHistory, splitHistory } from './steps'

test('undo of a change far from the caret shows its line, and leaves the view where that is seen already', () => {
  const editor = openSharedEditor(new Y.Doc())
  const workspace = document.createElement('div')
  workspace.className = 'workspace'
  document.body.append(workspace)
  // `showLines` looks for the `.workspace` around the editor and does nothing without one.
  workspace.append(editor.view.dom)
  editor.commands.setContent('<p>first</p><p>middle</p><p>last</p>')
  editor.commands.setTextSelection(placeOf(editor, 'last'))
  Object.defineProperty(workspace, 'clientHeight', { value: 600 })
  // Lines are 20 high from 1100 down and move with the scrolling; anything else, the workspace
  // too, spans 100 to 700.
  const boxes = vi.spyOn(Element.prototype, 'getBoundingClientRect').mockImplementation(function (
    this: Element,
  ) {
    const line = [...editor.view.dom.children].indexOf(this)
    return line < 0
      ? new DOMRect(0, 100, 800, 600)
      : new DOMRect(0, 1100 + 20 * line - workspace.scrollTop, 800, 20)
  })
  onTestFinished(() => boxes.mockRestore())
  const undoAt = (scrollTop: number) => {
    // Without this the undo could take back more than the attribute.
    splitHistory(editor)
    editor.view.dispatch(editor.state.tr.setNodeAttribute(0, 'dir', 'rtl'))
    workspace.scrollTop = scrollTop
    goInHistory(editor, 'undo')
    expect(editor.state.doc.firstChild!.attrs.dir).not.toBe('rtl')
    return workspace.scrollTop
  }
  // From 0, the first line's top at 1100 is below 700, so the view moves by 1100 - 100 - 600 / 3 =
  // 800. At 1030 the line ends at 90, just above the view; at 700 it stands at 400, in sight, and
  // nothing moves.
  expect([5000, 1030, 0, 700].map(undoAt)).toEqual([800, 800, 800, 700])
})
