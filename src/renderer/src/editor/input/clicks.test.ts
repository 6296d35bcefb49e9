// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { openEditor, placeOf } from '../testing/plainEditor'
import { Clicks } from './clicks'
import { Deletion } from './deletion'

const html =
  '<p>one</p><h1>two</h1><ol><li><p>three</p></li><li><p>four</p></li></ol><p>five</p>' +
  '<table><tr><td><p>a</p><p>b</p></td><td><p>c</p></td></tr></table><p>last</p>'

// The optional number shifts the click from where the line's text begins. With -1 it falls between
// the paragraphs a and b, where the parent is the cell, so the handler has to find the nearest
// line, b.
test.each<[string, string, string, number?]>([
  ['a paragraph above a heading', 'one', 'h1:two three four p:five a b c p:last'],
  ['an item', 'three', 'p:one h1:two four p:five a b c p:last'],
  ['the last item', 'four', 'p:one h1:two three p:five a b c p:last'],
  ['a line above a table', 'five', 'p:one h1:two three four p: a b c p:last'],
  ['a line of a cell', 'a', 'p:one h1:two three four p:five b c p:last'],
  ['the last line of a cell', 'b', 'p:one h1:two three four p:five a  c p:last'],
  ['the last line', 'last', 'p:one h1:two three four p:five a b c p:'],
  ['the line under a space of its cell', 'b', 'p:one h1:two three four p:five a  c p:last', -1],
])('three clicks and Delete take %s and no other', (_name, line, left, beside = 0) => {
  const editor = openEditor(html, [Deletion, Clicks])
  const { view } = editor
  view.someProp('handleTripleClick', handle =>
    handle(view, placeOf(editor, line) + beside, new MouseEvent('click')),
  )
  editor.commands.deleteSelection()
  // Only blocks directly under the document get a prefix, so an emptied one still shows as a bare
  // "p:". Inside a cell an emptied line shows as a double space, while a removed one leaves no
  // gap.
  const lines: string[] = []
  editor.state.doc.descendants((node, _pos, parent) => {
    if (!node.isTextblock) return true
    const name = { paragraph: 'p:', heading: 'h1:' }[node.type.name] ?? ''
    lines.push((parent === editor.state.doc ? name : '') + node.textContent)
    return false
  })
  expect(lines.join(' ')).toBe(left)
})

test('Shift and a click on a field take what lies between it and the caret, or another field, with the fields', () => {
  const words = (text: string) => ({ type: 'text', text })
  const field = (name: string) => ({ type: 'mergeField', attrs: { name } })
  const content = [words('one '), field('Town'), words('two'), field('Street')]
  const editor = openEditor({ type: 'doc', content: [{ type: 'paragraph', content }] }, [Clicks])
  const { view } = editor
  // The paragraph's text begins at 1: "one " fills 1 to 4, Town stands at 5, "two" at 6 to 8,
  // Street at 9.
  const town = placeOf(editor, 'one') + 4
  const street = town + 4
  const taken = (at: number) => {
    const click = new MouseEvent('click', { shiftKey: true })
    const node = view.state.doc.nodeAt(at)!
    view.someProp('handleClickOn', handle => handle(view, at, node, at, click, true))
    const { from, to } = view.state.selection
    return [from, to]
  }
  const fromCaret = (anchor: number) => editor.commands.setTextSelection(anchor) && taken(town)
  const fromField = (at: number, other: number) => editor.commands.setNodeSelection(at) && taken(other)
  // The caret at 2 lies before Town, so the head goes behind the field, to 6. From 8 it goes
  // before the field, to 5.
  expect([fromCaret(2), fromCaret(town + 3)]).toEqual([
    [2, town + 1],
    [town, town + 3],
  ])
  // Going back from Street, the anchor moves to its far side, 10, so the selection spans 5 to 10
  // in either direction.
  expect([fromField(town, street), fromField(street, town), fromField(town, town)]).toEqual([
    [town, street + 1],
    [town, street + 1],
    [town, town + 1],
  ])
})
