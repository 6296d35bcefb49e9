// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { openEditor, placeOf } from '../testing/plainEditor'
import { Deletion } from './deletion'
import { LineClicks } from './lineClicks'

const html =
  '<p>one</p><h1>two</h1><ol><li><p>three</p></li><li><p>four</p></li></ol><p>five</p>' +
  '<table><tr><td><p>a</p><p>b</p></td><td><p>c</p></td></tr></table><p>last</p>'

// Lines at the top of the document have their kind in front, those in lists and cells have not. A
// bare "p:" is a paragraph that was emptied but stays, as above the table and at the end; the two
// spaces after "a" are the emptied last line of its cell. Elsewhere the line goes, and the heading
// below "one" stays a heading.
test.each([
  ['a paragraph above a heading', 'one', 'h1:two three four p:five a b c p:last'],
  ['an item', 'three', 'p:one h1:two four p:five a b c p:last'],
  ['the last item', 'four', 'p:one h1:two three p:five a b c p:last'],
  ['a line above a table', 'five', 'p:one h1:two three four p: a b c p:last'],
  ['a line of a cell', 'a', 'p:one h1:two three four p:five b c p:last'],
  ['the last line of a cell', 'b', 'p:one h1:two three four p:five a  c p:last'],
  ['the last line', 'last', 'p:one h1:two three four p:five a b c p:'],
])('three clicks and Delete take %s and no other', (_name, line, left) => {
  const editor = openEditor(html, [Deletion, LineClicks])
  const { view } = editor
  // The handler is called with a position, as happy-dom has no layout in which to find one from a
  // click.
  view.someProp('handleTripleClick', handle => handle(view, placeOf(editor, line), new MouseEvent('click')))
  editor.commands.deleteSelection()
  const lines: string[] = []
  editor.state.doc.descendants((node, _pos, parent) => {
    if (!node.isTextblock) return true
    const name = { paragraph: 'p:', heading: 'h1:' }[node.type.name] ?? ''
    lines.push((parent === editor.state.doc ? name : '') + node.textContent)
    return false
  })
  expect(lines.join(' ')).toBe(left)
})
