// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { drawCaret } from '../../../live/caretFlags'
import { openEditor, paragraph } from '../../../testing/plainEditor'
import type { Block } from './block'
import { rowSplit, rowsOf } from './rows'

test('a header row stands on later pages without the caret that somebody else has in it', () => {
  const row = (text: string, repeatHeader: boolean) => ({
    type: 'tableRow',
    attrs: { repeatHeader },
    content: [{ type: 'tableCell', content: [paragraph(text)] }],
  })
  // One row must stay without `repeatHeader`: when all rows are headers, `rowSplit` repeats none
  // and `headers` is empty.
  const { view, state } = openEditor({
    type: 'doc',
    content: [{ type: 'table', content: [row('Seat', true), row('12', false)] }, paragraph('')],
  })
  const node = state.doc.firstChild!
  const element = view.nodeDOM(0) as HTMLElement
  const block: Block = { view, node, pos: 0, element, zoom: 1, contentH: 900, hang: 0 }
  const rows = rowsOf(element, node)!
  // The caret goes into the drawn row alone, not into the document, because `rowSplit` clones its
  // headers from the DOM.
  rows.rows[0].querySelector('p')!.prepend(drawCaret({ name: 'Nadia', id: 7 }))
  const { headers } = rowSplit(block, node, rows)
  // Finding the seat matters too: an empty string would also lack the name.
  expect([headers.includes('Seat'), headers.includes('Nadia')]).toEqual([true, false])
})
