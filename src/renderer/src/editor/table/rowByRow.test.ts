// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { openEditor } from '../testing/clients'

const p = (text: string) => ({ type: 'paragraph', content: [{ type: 'text', text }] })
const row = (...lines: string[]) => ({
  type: 'tableRow',
  content: [{ type: 'tableCell', content: lines.map(p) }],
})

// "first" has another line below it in its cell, so the handler declines the key and the caret
// stays: a dispatched event doesn't make the browser move it.
test.each([
  ['ArrowUp', 'below', 'last'],
  ['ArrowDown', 'above', 'first'],
  ['ArrowDown', 'first', 'first'],
  ['ArrowDown', 'above', 'first', 'selected as by Tab'],
  ['ArrowUp', 'below', 'last', 'selected as by Tab'],
])(
  '%s from "%s" leads to "%s", the next line on that way, or is left to the browser',
  (key, from, to, whole?) => {
    const content = [{ type: 'table', content: [row('above'), row('first', 'last'), row('below')] }]
    const editor = openEditor({ type: 'doc', content })
    editor.state.doc.descendants((node, pos) => {
      // Either the whole text node, or a caret behind its first letter. From a whole selection,
      // the handler first collapses to the end on the key's side, then looks for the next row.
      const range = whole ? { from: pos, to: pos + node.nodeSize } : pos + 1
      if (node.text === from) editor.commands.setTextSelection(range)
    })
    editor.view.dom.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
    expect(editor.state.selection.$head.parent.textContent).toBe(to)
    editor.destroy()
  },
)
