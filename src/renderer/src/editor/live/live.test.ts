// @vitest-environment happy-dom
import { Plugin, TextSelection } from '@tiptap/pm/state'
import { CellSelection } from '@tiptap/pm/tables'
import { prosemirrorJSONToYDoc, ySyncPluginKey } from '@tiptap/y-tiptap'
import { afterEach, describe, expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { orphansOf } from '../../lib/orphans'
import { documentSchema, type NodeJson } from '../schema'
import { applyNamedStyle } from '../styles'
import { addColumn, deleteColumns, deleteRows } from '../table'
import { type Client, merge, openClient } from '../testing/clients'
import { endStep } from '../undo/history'

/**
 * Clients a test has opened. They are registered as soon as they exist, so they get closed even
 * where an expectation fails halfway through the test.
 */
const open: Client[] = []
afterEach(() => {
  // `splice(0)` empties the list while handing over its clients, so the next test starts with none
  // and no client is closed twice.
  for (const client of open.splice(0)) client.close()
})

const text = (value: string): NodeJson => ({ type: 'text', text: value })
const p = (...content: NodeJson[]): NodeJson => ({ type: 'paragraph', content })
/**
 * Encodes the content as one Yjs update. Clients that load the same update share the ids of its
 * items; if each built its own document from the JSON, merging would put the content there twice.
 */
const stateOf = (...content: NodeJson[]) =>
  Y.encodeStateAsUpdate(prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content }, 'default'))

/**
 * Both clients start from the very same update, so they hold the same items and differ only by
 * what a test then does. Nothing passes between them in these tests until it calls `merge` or
 * applies an update itself.
 */
function openTwo(...content: NodeJson[]): [Client, Client] {
  const state = stateOf(...content)
  const clients: [Client, Client] = [openClient('A', state), openClient('B', state)]
  open.push(...clients)
  return clients
}

/**
 * The position must be directly before a node: in a paragraph that starts the document, 1 is its
 * first letter and 2 what follows that letter. Where no node is found, this throws instead of
 * returning an empty list.
 */
const marksAt = ({ editor }: Client, pos: number) =>
  editor.state.doc.nodeAt(pos)!.marks.map(mark => mark.type.name)

test.each([
  ['citation', {}],
  ['hardBreak', {}],
  ['docField', { format: 'en-short' }],
  ['seqField', { format: 'arabic' }],
  ['contentControl', { value: 'x' }],
  ['bookmark', { name: 'here' }],
])('the look of a %s reaches other devices and stays there', (type, attrs) => {
  const [here, there] = openTwo(p(text('a'), { type, attrs }), p(text('b')))
  // Covers the letter at 1 and the node at 2, so bold has to be kept for something that is not
  // text.
  here.editor.commands.setTextSelection({ from: 1, to: 3 })
  here.editor.commands.toggleBold()
  merge([here, there])
  expect(marksAt(there, 2)).toEqual(['bold'])
  // Any edit from elsewhere, even in another paragraph, brings the node without its marks.
  here.editor.commands.insertContentAt(5, 'c')
  merge([here, there])
  expect([marksAt(here, 2), marksAt(there, 2)]).toEqual([['bold'], ['bold']])
  expect(there.editor.state.doc.nodeAt(2)!.attrs).toMatchObject(attrs)
  // Neither the look nor the later letter may become a step that the receiving user could undo.
  expect(there.undoManager.undoStack).toEqual([])
  for (let steps = 0; steps < 2; steps++) here.editor.commands.undo() // one where both came within half a second
  merge([here, there])
  expect(marksAt(there, 2)).toEqual([])
})

// The caret is set before the paste arrives and is used after it. In 494.75, offsets 0 and 3 are
// before and inside the old figure, and both end up before 510.25; offset 6 is behind it and ends
// up behind the new one.
test('new figures that one pastes over a table stay whole, whoever types in a cell, and a caret behind the old figure is behind the new one', () => {
  const row = (...words: string[]) => ({
    type: 'tableRow',
    content: words.map(word => ({ type: 'tableCell', content: [p(text(word))] })),
  })
  const table = { type: 'table', content: [row('Doors', '500'), row('Total', '494.75')] }
  // With 500 the pasted cell equals the one it replaces, with 700 it differs, so the result may
  // not depend on whether the neighbouring cell changes.
  for (const doors of [500, 700])
    for (const [behind, expected] of [
      [0, '$510.25'],
      [3, '$510.25'],
      [6, '510.25$'],
    ] as const) {
      const clients = openTwo(table, p())
      const [here, there] = clients.map(({ editor }) => editor)
      const cells: number[] = []
      // `void` matters here: `descendants` skips the children of a node when the callback returns
      // false, which the bare condition would do at the table itself, and no cell would be found.
      here.state.doc.descendants(({ type }, pos) => void (type.name === 'tableCell' && cells.push(pos)))
      // The last cell holds the total. Adding 2 steps over the openings of the cell and its
      // paragraph, to the start of the text.
      there.commands.setTextSelection(cells[3] + 2 + behind)
      here.commands.setCellSelection({ anchorCell: cells[0], headCell: cells[3] })
      here.view.pasteHTML(`<table><tr><td>Doors<td>${doors}</tr><tr><td>Total<td>510.25</tr></table>`)
      merge(clients)
      there.view.dispatch(there.state.tr.insertText('$'))
      merge(clients)
      for (const { state } of [here, there])
        expect(state.doc.textContent).toBe(`Doors${doors}Total${expected}`)
    }
})

test('a caret at the end of a line stays before what another person joins to it', () => {
  const clients = openTwo(p(text('firstly')), p(text('second')))
  const [here, there] = clients.map(({ editor }) => editor)
  there.commands.setTextSelection(8)
  // 'firstly' takes positions 1 to 8 and 'second' starts at 10, so this leaves 'fir' and 'nd' in
  // one line. The caret at 8 stood behind deleted letters and must come to rest between the two
  // remainders.
  here.view.dispatch(here.state.tr.delete(4, 14))
  merge(clients)
  there.view.dispatch(there.state.tr.insertText('$'))
  merge(clients)
  expect(here.state.doc.textContent).toBe('fir$nd')
})

describe('all screens have the same text', () => {
  const bindingOf = ({ editor }: Client) => ySyncPluginKey.getState(editor.state)!.binding
  // The separator makes line borders visible, so words that landed in the wrong paragraph make the
  // comparison fail.
  const textsOf = (clients: readonly Client[]) =>
    clients.map(({ editor }) => editor.getText({ blockSeparator: ' ' }))

  test('an edit that is written otherwise than it is shown is written once more', () => {
    const report = vi.spyOn(console, 'error').mockReturnValue()
    const clients = openTwo(p(text('a')), p(text('b')))
    const [here] = clients
    const { view } = here.editor
    here.editor.commands.insertContentAt(5, 'c')
    // Closes the step with 'c', so that the undo below takes back x and y together and leaves
    // 'bc'.
    endStep(here.undoManager)
    for (const letter of ['x', 'y']) {
      const { tr } = view.state
      const edit = tr.insertText(letter, tr.doc.content.size - 1).setNodeAttribute(3, 'align', letter)
      const { type, mapping } = bindingOf(here)
      // The mapping pairs Yjs elements with the nodes they were last seen as. Entering the edited
      // node before the dispatch makes the binding find no difference, so the letter shows on
      // screen but is missing from the shared document.
      mapping.set(type.get(1) as Y.XmlElement, edit.doc.child(1)) // it takes the line for written
      view.dispatch(edit.setSelection(TextSelection.atEnd(edit.doc)))
      expect(view.state.selection.eq(TextSelection.atEnd(view.state.doc))).toBe(true)
    }
    // One report for each of the two letters; the text must nevertheless have reached both
    // clients.
    expect(report).toHaveBeenCalledTimes(2)
    report.mockRestore()
    merge(clients)
    expect(textsOf(clients)).toEqual(['a bcxy', 'a bcxy'])
    here.editor.commands.undo()
    merge(clients)
    expect(textsOf(clients)).toEqual(['a bc', 'a bc'])
  })

  test('words that were not written are handed back, and the caret stays', () => {
    const report = vi.spyOn(console, 'error').mockReturnValue()
    const clients = openTwo(p(text('a')), p(text('b')))
    const [here] = clients
    const stop = orphansOf(here.ydoc).subscribe(() => undefined)
    const { state, view } = here.editor
    const edit = state.tr.insertText('xyz', 4)
    const { binding } = ySyncPluginKey.getState(state)!
    // Here the whole document is entered as written, not just one line as in the test before, and
    // the words are withdrawn instead of written again.
    binding.mapping.set(binding.type, edit.doc) // it takes the edit for written
    view.dispatch(edit.setSelection(TextSelection.create(edit.doc, 8)))
    expect(report).toHaveBeenCalledOnce()
    report.mockRestore()
    expect(textsOf(clients)).toEqual(['a b', 'a b'])
    expect(orphansOf(here.ydoc).get()).toMatchObject([{ words: 'xyz' }])
    stop()
    // The caret was set to 8, behind 'xyzb'. Without the three withdrawn letters, the same place
    // behind 'b' is 5.
    expect(view.state.selection.head).toBe(5)
    view.dispatch(view.state.tr.insertText('c'))
    merge(clients)
    expect(textsOf(clients)).toEqual(['a bc', 'a bc'])
  })
})

test('marks that an early document kept as a list come back', () => {
  const kept = { type: 'citation', attrs: { tag: 'Old', format: [{ type: 'bold' }, { type: 'sparkle' }] } }
  const [here] = openTwo(p(kept))
  expect(marksAt(here, 1)).toEqual(['bold'])
  // Writing into the line moves the citation from 1 to 2 and checks that the unknown entry
  // survives an edit beside it.
  here.editor.commands.insertContentAt(1, 'a')
  expect(here.editor.state.doc.nodeAt(2)!.attrs.format).toContain('sparkle') // a later version may know it
})

// The item holds two paragraphs, at 2 to 5 and 5 to 8. Either deletion alone leaves it one; only
// both together leave it empty, which neither user's editor could see beforehand.
test('a container that merging emptied gets one line, outside undo, and editing goes on', () => {
  const item = (...content: NodeJson[]): NodeJson => ({ type: 'listItem', content })
  const [here, there] = openTwo({ type: 'bulletList', content: [item(p(text('a')), p(text('b')))] }, p())
  here.editor.commands.deleteRange({ from: 2, to: 5 })
  there.editor.commands.deleteRange({ from: 5, to: 8 })
  // Both updates are taken before either is applied, so each client meets the emptied item by
  // itself. The single child expected below shows that two mendings do not add up to two lines.
  const [mine, theirs] = [here, there].map(({ ydoc }) => Y.encodeStateAsUpdate(ydoc))
  Y.applyUpdate(here.ydoc, theirs)
  Y.applyUpdate(there.ydoc, mine)
  merge([here, there])
  expect(here.editor.getJSON()).toEqual(there.editor.getJSON())
  expect(here.editor.state.doc.firstChild!.firstChild!.childCount).toBe(1)
  expect(here.editor.isEditable && here.editor.view.editable).toBe(true)
  here.editor.view.dispatch(here.editor.state.tr.insertText('x', 3))
  merge([here, there])
  expect(there.editor.getText()).toContain('x')
})

// The caret positions refer to 'one' at 1 to 4, an empty line at 6 and 'two' from 8. In the last
// case the item and its paragraph both add a separator, hence the two bars in front.
test.each<[string, number, (editor: Client['editor']) => unknown, string]>([
  ['begins an empty line above', 6, e => e.chain().setTextSelection(1).splitBlock().run(), '|one|x|two'],
  ['splits its line', 4, e => e.chain().setTextSelection(2).splitBlock().run(), 'o|nex||two'],
  ['makes its line an item', 3, e => e.chain().setTextSelection(1).toggleBulletList().run(), '||onxe||two'],
])('a caret keeps its place when someone else %s', (_name, at, change, expected) => {
  const [here, there] = openTwo(p(text('one')), p(), p(text('two')))
  here.editor.commands.setTextSelection(at)
  change(there.editor)
  merge([here, there])
  here.editor.view.dispatch(here.editor.state.tr.insertText('x'))
  expect(here.editor.getText({ blockSeparator: '|' })).toBe(expected)
})

describe('selected cells', () => {
  const cell = (value: string): NodeJson => ({ type: 'tableCell', content: [p(text(value))] })
  const row = (...values: string[]): NodeJson => ({ type: 'tableRow', content: values.map(cell) })
  const table: NodeJson = {
    type: 'table',
    content: [row('a', 'b', 'x'), row('c', 'd', 'y'), row('e', 'f', 'z')],
  }
  // Finds the text node that consists of exactly this word, so words must be unique in the table.
  // An unknown word gives 0 rather than an error. `void` keeps the search from stopping at the
  // first node that does not match.
  const placeOf = ({ editor }: Client, word: string) => {
    let place = 0
    editor.state.doc.descendants((node, pos) => void (node.text === word && (place = pos)))
    return place
  }
  // The selection runs from c to f, which is the first two columns of the lower two rows. Expected
  // texts are in row order, so a column added between them shows up as an empty text in both rows.
  test.each<[string, string[], (there: Client) => void]>([
    [
      'writes, also in one of them and in a row above',
      ['c', 'new d', 'e', 'f'],
      there => {
        there.editor.commands.insertContentAt(2, 'x')
        there.editor.commands.insertContentAt(placeOf(there, 'd'), 'new ')
        there.editor.chain().setTextSelection(placeOf(there, 'a')).addRowBefore().run()
      },
    ],
    [
      'adds a column before',
      ['c', 'd', 'e', 'f'],
      there => goTo(there, 'a', () => addColumn(there.editor, 'left')),
    ],
    [
      'adds one behind',
      ['c', 'd', 'e', 'f'],
      there => goTo(there, 'z', () => addColumn(there.editor, 'right')),
    ],
    [
      'adds one among them',
      ['c', '', 'd', 'e', '', 'f'],
      there => goTo(there, 'c', () => addColumn(there.editor, 'right')),
    ],
    ['deletes their last column', ['c', 'e'], there => goTo(there, 'b', () => deleteColumns(there.editor))],
    ['deletes their last row', ['c', 'd'], there => goTo(there, 'f', () => deleteRows(there.editor))],
  ])('stay selected while someone else %s', (_what, expected, change) => {
    const [here, there] = openTwo(p(text('one')), table, p(text('two')))
    // Taking 2 from the place of the word goes back over the openings of paragraph and cell, to
    // the position of the cell itself, which a cell selection needs.
    here.editor.commands.setCellSelection({
      anchorCell: placeOf(here, 'c') - 2,
      headCell: placeOf(here, 'f') - 2,
    })
    change(there)
    merge([here, there])
    const { selection } = here.editor.state
    // Stays empty if the selection has turned into one of another kind, so that case fails the
    // comparison too.
    const selected: string[] = []
    if (selection instanceof CellSelection)
      selection.forEachCell(({ textContent }) => selected.push(textContent))
    expect(selected).toEqual(expected)
  })
  // Table commands act on the cell that holds the caret, so it is set there first.
  function goTo(there: Client, word: string, act: () => void): void {
    there.editor.commands.setTextSelection(placeOf(there, word))
    act()
  }
})

test.each([
  ['behind it', ['a b', 'new', 'c'], 'new c'],
  ['and in its place', ['a b more', 'new', 'c'], 'new c'],
])('a line selected with its end takes no new line of someone else along: %s', (_name, lines, left) => {
  const [here, there] = openTwo(p(text('a b')), p(text('c')))
  const linesOf = ({ editor }: Client) =>
    editor.getJSON().content!.map(line => editor.schema.nodeFromJSON(line).textContent)
  // 'a b' ends at 4 and the text of the next line starts at 6, so the border between the lines is
  // selected as well.
  here.editor.commands.setTextSelection({ from: 1, to: 6 })
  // Only the second case has more than three letters: ' more' goes to the end of the line, inside
  // the selection, and is therefore deleted with it.
  if (lines[0].length > 3) there.editor.commands.insertContentAt(4, lines[0].slice(3))
  merge([here, there])
  there.editor
    .chain()
    .setTextSelection(1 + lines[0].length)
    .splitBlock()
    .run()
  merge([here, there])
  there.editor.commands.insertContent('new')
  merge([here, there])
  expect(linesOf(here)).toEqual(lines)
  here.editor.commands.deleteSelection()
  merge([here, there])
  // Joined with spaces, a line left behind empty would show as an extra space in front.
  expect(linesOf(there).join(' ')).toBe(left)
})

test('what others write never cuts a sentence into several steps of undo', () => {
  const [here, there] = openTwo(p(text('one')), p(text('two')))
  here.editor.commands.setTextSelection(4)
  for (const letter of ' and more') {
    here.editor.view.dispatch(here.editor.state.tr.insertText(letter))
    there.editor.commands.insertContentAt(there.editor.state.doc.content.size - 1, 'x')
    merge([here, there])
    // A transaction that changes no text, sent between the letters, must not end the step either.
    here.editor.view.dispatch(here.editor.state.tr.setMeta('their caret', true))
  }
  expect(here.undoManager.undoStack).toHaveLength(1)
})

test('what plugins add to an edit that is no step is none either', () => {
  const [{ editor, undoManager }] = openTwo(p(text('a')))
  const adding = new Plugin({
    // Once 'c' is added the text no longer ends in 'b', which stops the plugin from adding to its
    // own addition.
    appendTransaction: (_transactions, _before, { doc, tr }) =>
      doc.textContent.endsWith('b') ? tr.insertText('c', doc.content.size - 1) : null,
  })
  editor.registerPlugin(adding)
  editor.view.dispatch(editor.state.tr.insertText('b', 2).setMeta('addToHistory', false))
  expect([editor.getText(), undoManager.undoStack]).toEqual(['abc', []])
})

test('a document stored with an empty container opens mended', () => {
  // Built directly in Yjs, since the list item lacks a paragraph and the table lacks rows. Yjs
  // prints element names in lower case, as expected below.
  const ydoc = new Y.Doc()
  const list = new Y.XmlElement('bulletList')
  list.insert(0, [new Y.XmlElement('listItem')])
  ydoc.getXmlFragment('default').insert(0, [list, new Y.XmlElement('table')])
  const here = openClient('A', Y.encodeStateAsUpdate(ydoc))
  open.push(here)
  expect(here.editor.view.editable).toBe(true)
  expect(here.ydoc.getXmlFragment('default').toString()).toBe(
    '<bulletlist><listitem><paragraph></paragraph></listitem></bulletlist>' +
      '<table><tablerow><tablecell><paragraph></paragraph></tablecell></tablerow></table>',
  )
  expect(here.undoManager.undoStack).toEqual([])
})

test('what a later version wrote stays, and the document cannot be edited until it is gone', () => {
  const state = stateOf(p(text('known')))
  const told = vi.fn()
  const here = openClient('A', state, told)
  open.push(here)
  const later = new Y.Doc()
  Y.applyUpdate(later, state)
  const fragment = later.getXmlFragment('default')
  fragment.insert(1, [new Y.XmlElement('hologram')])
  Y.applyUpdate(here.ydoc, Y.encodeStateAsUpdate(later))
  expect(told).toHaveBeenCalledTimes(1)
  expect(here.editor.view.editable).toBe(false)
  // The command is given although the view is locked. The shared document must show neither the
  // 'x' nor the loss of the unknown element.
  here.editor.commands.insertContentAt(1, 'x')
  Y.applyUpdate(later, Y.encodeStateAsUpdate(here.ydoc))
  expect(fragment.toString()).toBe('<paragraph dir="auto">known</paragraph><hologram></hologram>')
  // This client meets the unknown element on opening, not through a later update, and has to tell
  // of it and keep it as well.
  const there = openClient('B', Y.encodeStateAsUpdate(later), told)
  open.push(there)
  expect(told).toHaveBeenCalledTimes(2)
  expect(there.ydoc.getXmlFragment('default').length).toBe(2)
  fragment.delete(1)
  Y.applyUpdate(here.ydoc, Y.encodeStateAsUpdate(later))
  expect(here.editor.view.editable).toBe(true)
})

test('a document that starts with a table opens with the caret in its first cell', () => {
  const cell: NodeJson = { type: 'tableCell', content: [p(text('a'))] }
  const [here] = openTwo({ type: 'table', content: [{ type: 'tableRow', content: [cell] }] }, p())
  expect(here.editor.state.selection.$from.parent.textContent).toBe('a')
  expect(here.undoManager.undoStack).toEqual([])
})

test('settings and text share one history, which outlives a second editor', () => {
  const [here] = openTwo(p(text('a')))
  const settings = here.ydoc.getMap('settings')
  here.editor.commands.insertContentAt(1, 'x')
  endStep(here.undoManager)
  here.ydoc.transact(() => settings.set('pageSize', 'A5'), 'settings')
  here.undoManager.destroy() // as a closing editor does
  endStep(here.undoManager)
  here.editor.commands.insertContentAt(1, 'y')
  // Undo goes backwards through three steps: the y written after the manager was destroyed, then
  // the page size, then the x.
  const states: unknown[] = []
  for (let i = 0; i < 3; i++) {
    here.editor.commands.undo()
    states.push([here.editor.getText(), settings.get('pageSize')])
  }
  expect(states).toEqual([
    ['xa', 'A5'],
    ['xa', undefined],
    ['a', undefined],
  ])
})

test('signs that lines have in common stay in their lines when a list is taken apart and put back', () => {
  const list = (...content: NodeJson[]): NodeJson => ({ type: 'orderedList', content })
  const item = (words: string, ...more: NodeJson[]): NodeJson => ({
    type: 'listItem',
    content: [p(text(words)), ...more],
  })
  // The nested items share signs such as the full stop and many letters, so a comparison by text
  // alone could match them to the wrong line.
  const clauses = list(item('Terms:', list(item('Supplier.'), item('Buyer.'))), item('Headings.'))
  const [{ editor }] = openTwo(list(item('Definitions', clauses)), p())
  const before = editor.getJSON()
  // Inside 'Definitions', whose text starts at 3, behind the openings of list, item and paragraph.
  editor.commands.setTextSelection(5)
  // The first round applies the style, the second redoes it, so the list must come back unchanged
  // from both.
  for (let again = 0; again < 2; again++) {
    if (again) editor.commands.redo()
    else applyNamedStyle(editor, 'h4')
    expect(editor.state.doc.firstChild!.type.name).toBe('heading')
    editor.commands.undo()
    expect(editor.getJSON()).toEqual(before)
  }
})
