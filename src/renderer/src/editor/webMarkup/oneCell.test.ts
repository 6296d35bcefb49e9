// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { openEditor } from '../testing/clients'

/**
 * Selects the sum in the sentence, pastes a row with these cells over it and answers the HTML of
 * the whole document.
 */
function pasted(cells: string, into = 'Spent: 500 JD'): string {
  const content = into ? [{ type: 'text', text: into }] : []
  const editor = openEditor({ type: 'doc', content: [{ type: 'paragraph', content }] })
  // "Spent: " fills positions 1 to 7, so 8 to 11 is "500"; an empty paragraph has only position 1
  // for a caret.
  editor.commands.setTextSelection(into ? { from: 8, to: 11 } : 1)
  editor.view.pasteHTML(`<table><tr>${cells}</tr></table>`)
  const html = editor.getHTML().replace(/ (dir|target|rel)="[^"]*"/g, '')
  editor.destroy()
  return html
}

test.each([
  ['a figure', '<td style="text-align:right">219,680.00</td>', '219,680.00'],
  ['a figure of merged cells', '<td colspan="3">7</td>', '7'],
  [
    'a line with a link, which its program has wrapped',
    '<td><p>see <a href="https://a.example/">this\n  page</a> <b>now</b></p></td>',
    'see <a href="https://a.example/">this page</a> <strong>now</strong>',
  ],
])('%s from one cell of a sheet stays in its sentence', (_name, cells, words) => {
  expect(pasted(cells)).toBe(`<p>Spent: ${words} JD</p>`)
})

// Undefined lets the default sentence in, so the cells alone decide in the last two rows; an empty
// string is kept and gives the empty line.
test.each([
  ['in an empty line', '<td>7</td>', ''],
  ['of several cells', '<td>7</td><td>8</td>', undefined],
  ['with several lines in its cell', '<td><p>a</p><ul><li>b</li></ul></td>', undefined],
])('a table %s stays one', (_name, cells, into) => {
  expect(pasted(cells, into)).toContain('<table')
})
