// @vitest-environment happy-dom
// What someone else deletes around a line in which somebody writes comes back with it, as it stood.
import type { Node as PmNode } from '@tiptap/pm/model'
import { prosemirrorJSONToYDoc, ySyncPluginKey } from '@tiptap/y-tiptap'
import { expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { orphansOf } from '../../../lib/orphans'
import { goBack, watchRestores } from '../../../lib/restoring'
import { Line } from '../../../lib/testing/line'
import { documentSchema, type NodeJson } from '../../schema'
import { type Client, openClient } from '../../testing/clients'
import { press, select, type } from '../../testing/edits'

/**
 * The text must have at least one letter, since ProseMirror refuses empty text nodes.
 */
const p = (text: string): NodeJson => ({ type: 'paragraph', content: [{ type: 'text', text }] })
/**
 * Takes the type first and the content in a second call, so `holder('bulletList')` can be kept as
 * `list` and filled later.
 */
const holder =
  (type: string) =>
  (...content: NodeJson[]): NodeJson => ({ type, content })
/**
 * The text comes first, and further blocks follow it inside the same item: `item('two',
 * list(item('under')))` is a point with a list below it.
 */
const item = (text: string, ...more: NodeJson[]) => holder('listItem')(p(text), ...more)
const list = holder('bulletList')
const quote = holder('blockquote')
/**
 * Two rows of two cells, a1 and a2 above b1 and b2. Text up to "a2" thus ends with the first row,
 * and text up to "b2" with the table.
 */
const table = holder('table')(
  ...['a', 'b'].map(text =>
    holder('tableRow')(holder('tableCell')(p(`${text}1`)), holder('tableCell')(p(`${text}2`))),
  ),
)

/**
 * Types that are not listed keep their own names in a shape, such as `table` and `orderedList`.
 */
const NAMES: Record<string, string> = {
  bulletList: 'list',
  listItem: 'item',
  blockquote: 'quote',
  tableRow: 'row',
  tableCell: 'cell',
}

/** The blocks as `list(item(one) item(two))`. */
function shapeOf({ editor }: Client): string {
  // A block of text gives its bare text, so a heading and a paragraph with the same words look
  // alike here, and attributes and marks do not show. A test that depends on those has to read
  // them from the nodes.
  const shape = (node: PmNode): string => {
    if (node.isTextblock) return node.textContent
    return `${NAMES[node.type.name] ?? node.type.name}(${shapes(node)})`
  }
  // Blocks are joined by one space, so an empty block shows as two spaces in a row. `shape` may
  // call this before it is defined, as neither of them runs before the last line.
  const shapes = ({ children }: PmNode) => children.map(shape).join(' ')
  return shapes(editor.state.doc)
}

/**
 * Gives the caret position in front of the word; adding the length of the word gives the one
 * behind it. With "first" and then "two" as paragraphs, these words are at 1 and 8. The word has
 * to lie within one text node, and -1 means that it was not found.
 */
function placeOf({ editor }: Client, word: string): number {
  let place = -1
  // The walk does not stop at a find, so the last text node with the word wins, and in that node
  // the first place where it occurs.
  editor.state.doc.descendants((node, pos) => {
    if (node.isText && node.text!.includes(word)) place = pos + node.text!.indexOf(word)
  })
  return place
}

function openAll(names: string, content: NodeJson[]) {
  // The content becomes a Yjs document once, and every client starts from that state. Were each to
  // convert it alone, Yjs would take the results for different insertions, and all blocks would
  // stand there several times after syncing.
  const state = Y.encodeStateAsUpdate(
    prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content }, 'default'),
  )
  const clients = [...names].map((name, i) => openClient(name, state, undefined, 1000 + i))
  // The callback has nothing to do, but the subscription is held until `close` ends it, ahead of
  // closing the clients.
  const stops = clients.map(({ ydoc }) => orphansOf(ydoc).subscribe(() => undefined))
  const close = () => {
    for (const stop of stops) stop()
    for (const { close } of clients) close()
  }
  return { clients, line: new Line(clients, () => 3), close }
}

/** From behind one word to behind another. */
function deleteWords(client: Client, from: string, to: string): void {
  // Both ends lie behind their words: `from` stays and `to` goes. From "first" to "two" in two
  // paragraphs, that is 6 to 11, so the end of the first line goes along with the whole second
  // one. Both are measured before anything is deleted.
  const [start, end] = [from, to].map(word => placeOf(client, word) + word.length)
  client.editor.commands.deleteRange({ from: start, to: end })
}

function putBack({ ydoc }: Client, more = ''): void {
  // Takes the first entry, and throws if there is none. Calling this therefore also checks that
  // the client has something to put back. `more` goes behind the text that was kept.
  const [{ text = '', putBack }] = orphansOf(ydoc).get()
  putBack!(text + more)
}

const LIST = list(item('one'), item('two'), item('three'))

// Each row names the words behind which the deletion begins and ends, then the word at which is
// typed, then what stands there if nothing is undone. Deleting from "one" to "three" while
// somebody types at "two" brings back "two" alone; "three" stays gone.
test.each([
  ['an item', LIST, 'one', 'two', 'two', 'list(item(one) item(two) item(three))'],
  ['the first item', LIST, 'first', 'one', 'one', 'list(item(one) item(two) item(three))'],
  ['one of two items', LIST, 'one', 'three', 'two', 'list(item(one) item(two))'],
  ['a list', LIST, 'first', 'three', 'two', 'list(item(one) item(two) item(three))'],
  [
    'an item below another',
    list(item('one'), item('two', list(item('under')))),
    'one',
    'under',
    'under',
    'list(item(one) item(two list(item(under))))',
  ],
  ['a quote', quote(p('one'), p('two')), 'first', 'two', 'two', 'quote(one two)'],
  [
    'a table in a quote',
    quote(p('one'), table, p('two')),
    'first',
    'two',
    'a2',
    'quote(one table(row(cell(a1) cell(a2)) row(cell(b1) cell(b2))) two)',
  ],
])(
  'words in %s come back in it, which stands once when its deletion is undone',
  (_name, block, from, to, word, back) => {
    // Says when the deletion is undone, compared with the putting back. With "before", the line is
    // there again already, but its entry must still be on the list, as `putBack` would throw
    // otherwise.
    for (const undone of ['never', 'before', 'after']) {
      const { clients, line, close } = openAll('AB', [p('first'), block, p('last')])
      const [typist, other] = clients
      // Taken before any edit. After an undo, the blocks have to be these again, each of them
      // once, whether the line was put back earlier or later.
      const whole = shapeOf(typist)
      const undo = () => {
        other.editor.commands.undo()
        line.settle()
      }
      select(typist.editor, placeOf(typist, word) + word.length)
      type(typist.editor, ' new')
      // No `settle` stands between the typing and this, so the deletion is made without knowledge
      // of the new words. The other tests let edits cross in the same way.
      deleteWords(other, from, to)
      line.settle()
      if (undone === 'before') undo()
      putBack(typist, ' words')
      line.settle()
      if (undone === 'after') undo()
      // The typed " new" and the " words" added on putting back both follow the word, so "two"
      // becomes "two new words". The rest is the given shape if nothing was undone, and otherwise
      // the whole document.
      const shape = undone === 'never' ? `first ${back} last` : whole
      for (const client of clients)
        expect([undone, shapeOf(client)]).toEqual([undone, shape.replace(word, `${word} new words`)])
      close()
    }
  },
)

test('a numbered point keeps its number where the others have lost theirs meanwhile', () => {
  const points = holder('orderedList')(...['one', 'two', 'three', 'four'].map(text => item(text)))
  const { clients, line, close } = openAll('AB', [p('first'), points, p('last')])
  const [typist, other] = clients
  select(typist.editor, placeOf(typist, 'three') + 5)
  type(typist.editor, ' new')
  deleteWords(other, 'two', 'three')
  // Makes plain paragraphs of the points that are left, before the two clients are brought
  // together. When the third point is put back, there is no numbered list left for it to join.
  select(other.editor, placeOf(other, 'one'), placeOf(other, 'four') + 4)
  other.editor.commands.toggleOrderedList()
  line.settle()
  putBack(typist)
  line.settle()
  // Shapes do not show numbers, so they are read from the top blocks. The point has to stand in a
  // list of its own that starts at 3; what the other blocks are is not checked here.
  const numbers = other.editor.state.doc.children.map(({ attrs, textContent }) => [textContent, attrs.start])
  expect(numbers).toContainEqual(['three new', 3])
  close()
})

test.each([
  ['a line', p('two'), 'first', 'two'],
  ['an item', LIST, 'one', 'two'],
  ['a table', table, 'first', 'b2'],
])('%s comes back as often as somebody deletes it', (_name, block, from, to) => {
  const { clients, line, close } = openAll('AB', [p('first'), block, p('last')])
  const [typist, other] = clients
  // The end of the line rather than of the word, as each round adds a "!". In the third round
  // "two!!" stands there at first, and the end of the word would lie in front of both marks.
  const endOf = (client: Client, word: string) => client.editor.state.doc.resolve(placeOf(client, word)).end()
  for (const time of [1, 2, 3]) {
    select(typist.editor, endOf(typist, to))
    type(typist.editor, '!')
    // Holds the "!" of this round, which the other client has not received when it deletes the
    // line.
    const whole = shapeOf(typist)
    other.editor.commands.deleteRange({ from: endOf(other, from), to: endOf(other, to) })
    line.settle()
    // The id is noted first, since the entry is removed by it after the line was put back. The
    // next round again takes the first entry, which has to be that of its own deletion.
    const [{ id }] = orphansOf(typist.ydoc).get()
    putBack(typist)
    orphansOf(typist.ydoc).remove(id)
    line.settle()
    for (const client of clients) expect([time, shapeOf(client)]).toEqual([time, whole])
  }
  close()
})

const TASKS = ['one', 'two', 'three', 'four', 'five']

test.each([
  [
    'items of a list',
    [list(...TASKS.map(text => item(text)))],
    'list(item(one) item(two) item(three!) item(four) item(five))',
  ],
  ['paragraphs', TASKS.map(p), 'one two three! four five'],
  [
    'rows of a table',
    [holder('table')(...TASKS.map(text => holder('tableRow')(holder('tableCell')(p(text)))))],
    'table(row(cell(one)) row(cell(two)) row(cell(three!)) row(cell(four)) row(cell(five)))',
  ],
])(
  '%s stand in their order when one of them was put back before their deletion is undone',
  (_name, blocks, whole) => {
    const { clients, line, close } = openAll('AB', [p('first'), ...blocks, p('last')])
    const [typist, other] = clients
    select(typist.editor, placeOf(typist, 'three') + 5)
    type(typist.editor, '!')
    if (shapeOf(other).includes('row'))
      for (const _ of [1, 2, 3, 4]) {
        // "first" is at 1, and its paragraph ends at 7. Table, row, cell and paragraph each open
        // with one position, so 11 is the start of the text in the top row. Each round deletes the
        // row that is on top by then: four go, and "five" stays.
        select(other.editor, placeOf(other, 'first') + 10)
        other.editor.commands.deleteRow()
      }
    else {
      // Whole blocks go, from in front of "one" to in front of "five". Paragraphs lie at depth 1,
      // but in a single list depth 1 is the list itself and its items lie at depth 2.
      const from = other.editor.state.doc.resolve(placeOf(other, 'one')).before(blocks.length > 1 ? 1 : 2)
      const to = other.editor.state.doc.resolve(placeOf(other, 'five')).before(blocks.length > 1 ? 1 : 2)
      other.editor.commands.deleteRange({ from, to })
    }
    line.settle()
    // "three!" is back before the undo, which then has to put two blocks above it and one below
    // it, and must not bring a second "three".
    putBack(typist)
    line.settle()
    other.editor.commands.undo()
    line.settle()
    for (const client of clients) expect(shapeOf(client)).toBe(`first ${whole} last`)
    close()
  },
)

test.each(['never', 'three', 'two'])(
  'lines deleted up to the midst of the last one stand in their order again after %s was put back',
  word => {
    const heading: NodeJson = {
      type: 'heading',
      attrs: { level: 1 },
      content: [{ type: 'text', text: 'one' }],
    }
    const { clients, line, close } = openAll('AB', [
      p('first'),
      heading,
      ...['two', 'three', 'four', 'five and more', 'last'].map(p),
    ])
    const [typist, other] = clients
    if (word !== 'never') {
      select(typist.editor, placeOf(typist, word) + word.length)
      type(typist.editor, '!')
    }
    // Of the last line only the beginning goes. Its rest, " and more", moves up into the line of
    // the heading, and its own leading space makes two in the shape checked below.
    select(other.editor, placeOf(other, 'one'), placeOf(other, 'five') + 4)
    other.editor.commands.deleteSelection()
    line.settle()
    expect(shapeOf(other)).toBe('first  and more last')
    if (word !== 'never') putBack(typist)
    line.settle()
    for (const step of ['undo', 'redo', 'undo'] as const) {
      other.editor.commands[step]()
      line.settle()
    }
    // With "never" the replacement finds nothing and leaves the shape as it is, so all three cases
    // can share this line.
    const whole = 'first one two three four five and more last'
    for (const client of clients) expect(shapeOf(client)).toBe(whole.replace(word, `${word}!`))
    close()
  },
)

test.each([
  ['a list', LIST, 'list(item(one!) item(two) item(three?))'],
  [
    'a table',
    holder('table')(...['one', 'two', 'three'].map(text => holder('tableRow')(holder('tableCell')(p(text))))),
    'table(row(cell(one!)) row(cell(two)) row(cell(three?)))',
  ],
])(
  'words in %s stay in their line where somebody who had not heard of them brings it back, and others do so too',
  (_name, block, back) => {
    const { clients, line, close } = openAll('ABC', [p('first'), block, p('last')])
    const [typist, away, other] = clients
    // From here on, what this client types stays with it, and it does not hear of the "!" behind
    // "one" either.
    line.disconnect(away)
    for (const [client, word, letter] of [
      [typist, 'one', '!'],
      [away, 'three', '?'],
    ] as const) {
      select(client.editor, placeOf(client, word) + word.length)
      type(client.editor, letter)
    }
    // Brings the "!" to the client that deletes next, so its deletion takes that letter along. The
    // "?" is still unknown to it.
    line.settle()
    const { doc } = other.editor.state
    other.editor.commands.deleteRange({
      from: doc.child(0).nodeSize,
      to: doc.content.size - doc.lastChild!.nodeSize,
    })
    line.reconnect(away)
    putBack(away)
    line.settle()
    // The steps build on each other, so each shape is what has come of all steps up to it. The
    // last two show that "?" can still be undone and redone by its writer.
    for (const [{ editor }, step, shape] of [
      [other, 'undo', back],
      // As it was before his undo: the others had brought back all but that letter.
      [other, 'redo', back.replace('!', '')],
      [other, 'undo', back],
      [away, 'undo', back.replace('?', '')],
      [away, 'redo', back],
    ] as const) {
      editor.commands[step]()
      line.settle()
      for (const client of clients) expect(shapeOf(client)).toBe(`first ${shape} last`)
    }
    close()
  },
)

test('words that their writer has brought back can still be taken back when others bring them back as well', () => {
  const { clients, line, close } = openAll('AB', [p('first'), ...['one', 'two', 'three'].map(p), p('last')])
  const [typist, other] = clients
  select(typist.editor, placeOf(typist, 'two') + 3)
  type(typist.editor, '!')
  const { doc } = other.editor.state
  other.editor.commands.deleteRange({
    from: doc.child(0).nodeSize,
    to: doc.content.size - doc.lastChild!.nodeSize,
  })
  line.settle()
  putBack(typist)
  line.settle()
  // The order matters: first the deletion is undone, which must not bring a second "two", and then
  // the typing, which must take away the "!" alone. Both shapes are read from the client that
  // deleted, so the second one also has to have reached it.
  const shapes = [other, typist].map(({ editor }) => {
    editor.commands.undo()
    line.settle()
    return shapeOf(other)
  })
  expect(shapes).toEqual(['first one two! three last', 'first one two three last'])
  close()
})

test.each([
  ['deleted', 'one', false, 'first abXabef: end'],
  ['pasted over', 'one', true, 'first  first abXabef: end'],
  ['pasted over from some place on', 'e two', true, 'first on first abXabef: end'],
])(
  'a word behind lines that are %s stays whole when somebody replaces the one before it',
  (_name, start, isPasted, lines) => {
    const heading: NodeJson = {
      type: 'heading',
      attrs: { level: 1 },
      content: [{ type: 'text', text: 'one' }],
    }
    const { clients, line, close } = openAll('AB', [p('first'), heading, p('two'), p('abcd abef: end')])
    const [typist, { editor }] = clients
    // Only the first letter of `start` counts: "o" is at 0 in "one" and "e" at 2. The selection
    // thus begins either at the heading's start or behind "on", which then stays.
    const from = placeOf(clients[1], 'one') + 'one'.indexOf(start[0])
    select(editor, from, placeOf(clients[1], 'abef'))
    if (isPasted) {
      const { state, view } = editor
      // Positions 0 to 7 are the whole first paragraph, five letters and its two borders. It is
      // pasted as a line of its own, hence the second "first" in the expected lines.
      view.dispatch(state.tr.replaceSelection(state.doc.slice(0, 7)))
    } else editor.commands.deleteSelection()
    select(typist.editor, placeOf(typist, 'abcd'), placeOf(typist, 'abcd') + 4)
    type(typist.editor, 'abX')
    line.settle()
    // "abX" was not known to the deletion and stays, while the space behind "abcd" was deleted
    // with the rest. A soft check lets the undo below be tested even if this one fails.
    for (const client of clients) expect.soft(shapeOf(client)).toBe(lines)
    editor.commands.undo()
    line.settle()
    // The undo brings back the space but not "abcd", as that was replaced by its writer and not by
    // this client.
    for (const client of clients) expect.soft(shapeOf(client)).toBe('first one two abX abef: end')
    close()
  },
)

/** One writes behind "one" and another behind "three", while somebody else deletes the block with these words. */
function twoWriteInDeleted(block: NodeJson) {
  const { clients, line, close } = openAll('ABC', [p('first'), block, p('last')])
  const [one, two, other] = clients
  for (const [client, word] of [
    [one, 'one'],
    [two, 'three'],
  ] as const) {
    select(client.editor, placeOf(client, word) + word.length)
    type(client.editor, '!')
  }
  // Made before anything is sent, so it knows of neither "!", and both writers lose the place of
  // their words to one and the same deletion.
  deleteWords(other, 'first', 'three')
  line.settle()
  return { clients, one, two, line, close }
}

test('of two who write in a deleted list, each puts his words into the same one', () => {
  // Either the second writer has received what the first one put back, or both do it without
  // knowing of each other. In both cases one list must come of it, with "two" in it although
  // nobody wrote there.
  for (const isAtOnce of [false, true]) {
    const { clients, one, two, line, close } = twoWriteInDeleted(LIST)
    for (const client of [one, two]) {
      putBack(client)
      if (!isAtOnce) line.settle()
    }
    line.settle()
    for (const client of clients)
      expect([isAtOnce, shapeOf(client)]).toEqual([
        isAtOnce,
        'first list(item(one!) item(two) item(three!)) last',
      ])
    close()
  }
})

test('of two who write in one deleted line, each puts his words back into it', () => {
  const { clients, one, two, line, close } = twoWriteInDeleted(p('one two three'))
  for (const client of [two, one]) {
    putBack(client)
    line.settle()
  }
  for (const client of clients) expect(shapeOf(client)).toBe('first one! two three! last')
  close()
})

test('an item that someone begins in a deleted list comes back as one', () => {
  const { clients, line, close } = openAll('AB', [p('first'), LIST, p('last')])
  const [typist, other] = clients
  select(typist.editor, placeOf(typist, 'two') + 3)
  // Splits the item, so "new" stands in one that only this client has when the list is deleted. It
  // has to come back as an item between "two" and "three", not as part of "two".
  press(typist.editor, 'Enter')
  type(typist.editor, 'new')
  deleteWords(other, 'first', 'three')
  line.settle()
  putBack(typist, '!')
  line.settle()
  for (const client of clients)
    expect(shapeOf(client)).toBe('first list(item(one) item(two) item(new!) item(three)) last')
  close()
})

test('a list that joins the next one when it comes back has its words once', () => {
  const [one, two, three] = ['one', 'two', 'three'].map(text => list(item(text)))
  const { clients, line, close } = openAll('AB', [one, p('first'), two, p('second'), three, p('last')])
  const [typist, other] = clients
  select(typist.editor, placeOf(typist, 'two') + 3)
  type(typist.editor, '!')
  // Takes the second list and the paragraph "second" behind it. When the list comes back, nothing
  // parts it from the third one, and the two become one list. Of the two "!", one was typed and
  // the other added on putting back.
  deleteWords(other, 'first', 'second')
  line.settle()
  putBack(typist, '!')
  line.settle()
  for (const client of clients)
    expect(shapeOf(client)).toBe('list(item(one)) first list(item(two!!) item(three)) last')
  close()
})

function deleteUpTo(client: Client, word: string): void {
  // Ends in front of the word, so its line is not deleted but joined. Up to "one" takes the line
  // "intro" alone; up to "two" takes the first item too, which then stays gone when only "intro"
  // is put back.
  select(client.editor, placeOf(client, 'intro'), placeOf(client, word))
  client.editor.commands.deleteSelection()
}

// The first function deletes the line, and the second one changes the list once both clients know
// of the deletion. Only after that is the line put back.
test.each<[string, (other: Client) => void, (other: Client) => void, string]>([
  [
    'with the first item',
    other => deleteUpTo(other, 'two'),
    () => undefined,
    'first intro! list(item(two) item(three))',
  ],
  [
    'when that is numbered since',
    other => deleteUpTo(other, 'one'),
    other => {
      select(other.editor, placeOf(other, 'two'))
      other.editor.commands.toggleOrderedList()
    },
    'first intro! orderedList(item(one) item(two) item(three))',
  ],
  [
    'when the first item, which had taken its line, is one again',
    other => {
      // Empties the line but leaves it standing. The key then draws the first item up into it, so
      // "one" is no longer a point until the list is switched on again below.
      const start = placeOf(other, 'intro')
      select(other.editor, start, start + 'intro'.length)
      other.editor.commands.deleteSelection()
      press(other.editor, 'Delete')
    },
    other => {
      select(other.editor, placeOf(other, 'one'), placeOf(other, 'three'))
      other.editor.commands.toggleBulletList()
    },
    'first intro! list(item(one) item(two) item(three))',
  ],
])('a line that was deleted above a list comes back above it: %s', (_name, deleteLine, change, back) => {
  const { clients, line, close } = openAll('AB', [p('first'), p('intro'), LIST, p('last')])
  const [typist, other] = clients
  select(typist.editor, placeOf(typist, 'intro') + 'intro'.length)
  type(typist.editor, '!')
  deleteLine(other)
  line.settle()
  change(other)
  line.settle()
  putBack(typist)
  line.settle()
  expect(clients.map(shapeOf)).toEqual(clients.map(() => `${back} last`))
  close()
})

test('a deletion above a list is undone above it, though somebody has numbered the list since', () => {
  const { clients, line, close } = openAll('AB', [p('first'), p('intro'), LIST, p('last')])
  const [numbering, other] = clients
  deleteUpTo(other, 'one')
  line.settle()
  select(numbering.editor, placeOf(numbering, 'two'))
  numbering.editor.commands.toggleOrderedList()
  line.settle()
  // The numbering has arrived before this. Undoing must bring "intro" back as a paragraph above
  // the list without turning the numbers into bullets again.
  other.editor.commands.undo()
  line.settle()
  const back = 'first intro orderedList(item(one) item(two) item(three)) last'
  expect(clients.map(shapeOf)).toEqual([back, back])
  close()
})

// The number says how many letters of "two" the caret is behind, and the next text is typed on
// there after the deletion. In the expected items "+" marks where the caret was in the end.
test.each([
  ['in front of its words', 0, 'one\nnew\n', 'item(!one) item(new) item(+two)'],
  ['among them', 1, '\nnew\n', 'item(t!) item(new) item(+wo)'],
  ['behind them', 3, '\nnew', 'item(two!) item(new+)'],
])(
  'lines typed on in a deleted item, %s, are items, and none of its words stands twice',
  (_name, at, typed, back) => {
    for (const isUndone of [true, false]) {
      const { clients, line, close } = openAll('AB', [
        p('first'),
        list(item('0'), item('two'), item('three')),
        p('last'),
      ])
      const [typist, other] = clients
      select(typist.editor, placeOf(typist, 'two') + at)
      type(typist.editor, '!')
      deleteWords(other, '0', 'two')
      line.settle()
      const [{ text = '', putBack, whenBack }] = orphansOf(typist.ydoc).get()
      const caret = at + 1
      // With 1, the kept text is "t!wo" and the caret is at 2. The words become "t!", "new" and
      // "wo" on three lines, and the new caret is 2 + 5 = 7, in front of "wo".
      const words = text.slice(0, caret) + typed + text.slice(caret)
      const finish = () => putBack!(words, caret + typed.length)
      // With an undo, the words are handed over only when the line is reported back; otherwise at
      // once. What either call returns may be a function, which is called at the end.
      const end = isUndone ? whenBack!(() => void finish()) : finish()
      if (isUndone) {
        // Has to come before the undo, since only timers set from here on are run by
        // `runAllTimers`. Real ones are back before typing goes on.
        vi.useFakeTimers()
        other.editor.commands.undo()
        line.settle()
        vi.runAllTimers()
        vi.useRealTimers()
      }
      // Nothing is selected before this, so the letter lands where putting back has left the
      // caret.
      type(typist.editor, '+')
      line.settle()
      const shape = `first list(item(0) ${back} item(three)) last`
      for (const client of clients) expect([isUndone, shapeOf(client)]).toEqual([isUndone, shape])
      end?.()
      close()
    }
  },
)

test('a line goes whole when its writer takes it back, though somebody has made points of the lines there since', () => {
  const { clients, line, close } = openAll('AB', ['one', 'two', 'last'].map(p))
  const [writer, other] = clients
  select(writer.editor, placeOf(writer, 'one') + 3)
  press(writer.editor, 'Enter')
  type(writer.editor, 'new')
  line.settle()
  // From the first line to the end of "two", so the new line becomes a point as well, while "last"
  // stays a paragraph.
  select(other.editor, 1, placeOf(other, 'two') + 3)
  other.editor.commands.toggleBulletList()
  line.settle()
  // Undoing must take the whole point and not leave an empty one, and redoing must bring the line
  // back as a point, though it was a paragraph when it was written.
  for (const [step, shape] of [
    ['undo', 'list(item(one) item(two)) last'],
    ['redo', 'list(item(one) item(new) item(two)) last'],
  ] as const) {
    writer.editor.commands[step]()
    line.settle()
    for (const client of clients) expect(shapeOf(client)).toBe(shape)
  }
  close()
})

test('a row that was on its way when another went back to a version comes back in its table', () => {
  const { clients, line, close } = openAll('AB', [p('first'), table, p('last')])
  const [typist, other] = clients
  watchRestores(typist.ydoc, () => undefined)
  const cells = ['c1', 'c2'].map(text => holder('tableCell')(p(text)))
  // The text lies in a paragraph in a cell in a row, and -2 counts up from the paragraph to the
  // row. The position is thus behind the last row but still inside the table.
  const end = typist.editor.state.doc.resolve(placeOf(typist, 'b2')).after(-2)
  typist.editor.commands.insertContentAt(end, holder('tableRow')(...cells))
  const { state, view } = other.editor
  const version = state.schema.nodeFromJSON({ type: 'doc', content: [p('other')] })
  const change = state.tr.replaceWith(0, state.doc.content.size, version.content)
  const name = { label: 'Earlier', createdAt: 0 }
  // The whole document is replaced while the new row has not been sent yet, so the row arrives
  // where its table is gone.
  goBack(other.ydoc, name, new Uint8Array([0]), ySyncPluginKey, () => view.dispatch(change))
  line.settle()
  expect(clients.map(shapeOf)).toEqual(['other', 'other'])
  putBack(typist)
  line.settle()
  // At least one row has to stand in front of the returned one, but its content is left open.
  for (const client of clients)
    expect(shapeOf(client)).toMatch(/^other table\(row\(.* row\(cell\(c1\) cell\(c2\)\)\)/)
  close()
})
