// @vitest-environment happy-dom
// One undoes what the other has written in since: the words stay, in their sentence where it is still there.
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { expect, onTestFinished, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../lib/testing/line'
import { removeThreads, startThread } from '../review/threads'
import { documentSchema, type NodeJson } from '../schema'
import { sortTable } from '../table/commands/data'
import { behind, type Client, openClient } from '../testing/clients'
import { cut, press, select, type } from '../testing/edits'
import { sortSelection } from '../text/tools'
import { moveOutline } from '../view'
import { endStep } from './history'

/**
 * Plays out edits of two clients on one shared document and checks what undo and redo leave of
 * each one's part. A test loads both clients from the same start with `openTwo`, lets them edit,
 * and decides by when it settles the wire whether one has seen the other's edit. `both` settles,
 * expects the two to show the same blocks and hands these back as short strings, so a call without
 * use of the result is a check as well. Edits with no settling between them count as made at the
 * same moment, which makes the order of the calls part of each case.
 */
const line = (text?: string): NodeJson => ({
  type: 'paragraph',
  ...(text && { content: [{ type: 'text', text }] }),
})

/** Each block by its type, with its lines. */
const blocksOf = ({ editor }: Client): string[] =>
  editor.state.doc.children.map(block => {
    // The bar parts the lines within a block, and an empty line counts as well: a list with an
    // empty item above "seven" reads "bulletList: |seven".
    const text = block.isTextblock ? block.textContent : block.textBetween(0, block.content.size, '|')
    return `${block.type.name}: ${text}`
  })

/** Merging decides by their `ids` which of two copies stays. */
function openTwo(content: readonly NodeJson[], ids: readonly number[] = []) {
  // Both clients load the same encoded state, so the letters they start with have the same ids in
  // both. Turned into a document by each for itself, the content would get different ids, and
  // merging would show it twice.
  const doc = prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content } as never, 'default')
  const [here, there] = ['A', 'B'].map((name, i) =>
    openClient(name, Y.encodeStateAsUpdate(doc), undefined, ids[i]),
  )
  // With no time to capture in, edits that follow each other quickly do not merge into one undo
  // step. The tests count on this where they call undo a fixed number of times.
  for (const { undoManager } of [here, there]) undoManager.captureTimeout = 0
  onTestFinished(() => {
    for (const { close } of [here, there]) close()
  })
  const wire = new Line([here, there], () => 1)
  // Settling comes before the comparison, as the clients may differ until the updates have
  // arrived. The blocks are those of `here`, which by then equal those of `there`.
  const both = () => {
    wire.settle()
    expect(blocksOf(there)).toEqual(blocksOf(here))
    return blocksOf(here)
  }
  return { here, there, wire, both }
}

const WHOLE = 'one two three'
// The last entry of each case is what redo has to lead to, the other's words included. A bar in it
// stands for a line end.
test.each<[string, (client: Client) => unknown, string]>([
  [
    'a heading',
    ({ editor }) => editor.commands.toggleHeading({ level: 1 }),
    'heading: one two and more three',
  ],
  ['a list', ({ editor }) => editor.commands.toggleBulletList(), 'bulletList: one two and more three'],
  ['a quote', ({ editor }) => editor.commands.toggleBlockquote(), 'blockquote: one two and more three'],
  ['a new line', ({ editor }) => press(editor, 'Enter'), 'paragraph: one| two and more three'],
])('undoing %s keeps what the other wrote in it, in its place', (_name, act, made) => {
  // Each case runs twice: once the undo knows of the other's words, once it is made without
  // connection and meets them when the updates merge. Both ways have to end in the same text.
  for (const isAway of [false, true]) {
    const { here, there, wire, both } = openTwo([line('first'), line(WHOLE), line('last')])
    select(here.editor, behind(here, 'one'))
    act(here)
    wire.settle()
    // Cut off only after its own edit has arrived, so the other writes into the changed line,
    // while the undo here does not know of that.
    if (isAway) wire.disconnect(here)
    select(there.editor, behind(there, 'two'))
    type(there.editor, ' and more')
    if (!isAway) wire.settle()
    here.editor.commands.undo()
    if (isAway) wire.reconnect(here)
    expect(both()).toEqual(['paragraph: first', 'paragraph: one two and more three', 'paragraph: last'])
    here.editor.commands.redo()
    // "paragraph: one| two and more three" falls into the kind "paragraph" and two lines, each of
    // which is a block of its own in the document. A list or quote is one block, so its string is
    // compared as it stands.
    const [kind, ...lines] = made.split(/: |\|/)
    expect(both()).toEqual([
      'paragraph: first',
      ...(kind === 'paragraph' ? lines.map(text => `${kind}: ${text}`) : [made]),
      'paragraph: last',
    ])
    // The words still belong to the undo of the one who wrote them, even after the line around
    // them has been remade by undo and redo.
    there.editor.commands.undo()
    expect(both().join(' ')).not.toContain('more')
  }
})

test.each<[string, (client: Client) => unknown, string]>([
  [
    'delete across a line end',
    client => {
      select(client.editor, behind(client, 'one '), behind(client, 'three'))
      client.editor.commands.deleteSelection()
    },
    'one  four',
  ],
  [
    'join two lines',
    client => {
      select(client.editor, behind(client, 'three') - 'three'.length)
      press(client.editor, 'Backspace')
    },
    'one twothree four',
  ],
])('when both %s, the two undos bring each word back once, in its place', (_name, act, made) => {
  // Yjs orders what is inserted at one place at the same time by client id, so each case runs with
  // either client having the lower one.
  for (const ids of [
    [1000, 1001],
    [1001, 1000],
  ]) {
    const { here, there, wire, both } = openTwo([line('one two'), line('three four'), line('last')], ids)
    // Nothing settles between the two edits, so each client deletes or joins without knowing that
    // the other does the same.
    for (const client of [here, there]) act(client)
    expect(both()).toEqual([`paragraph: ${made}`, 'paragraph: last'])
    here.editor.commands.undo()
    // The second undo has to see what the first has brought back, or it would be tested as one
    // made at the same time.
    wire.settle()
    there.editor.commands.undo()
    expect(both()).toEqual(['paragraph: one two', 'paragraph: three four', 'paragraph: last'])
  }
})

test('a table in which the other wrote stays whole, and the next undo takes the step before it', () => {
  // The line without text gives the table an empty paragraph to be inserted at.
  const { here, there, wire, both } = openTwo([line('first'), line(), line('last')])
  select(here.editor, behind(here, 'first'))
  type(here.editor, ' words')
  // Ends the step of the typing, so that the table becomes one of its own and the second undo
  // below can take back the words alone.
  endStep(here.undoManager)
  select(here.editor, here.editor.state.doc.child(0).nodeSize + 1)
  here.editor.commands.insertTable({ rows: 2, cols: 2, withHeaderRow: false })
  wire.settle()
  const before = blocksOf(here)
  const table = there.editor.state.doc.children.findIndex(({ type }) => type.name === 'table')
  const start = there.editor.state.doc.children
    .slice(0, table)
    .reduce((sum, { nodeSize }) => sum + nodeSize, 0)
  // Counted from before the table: row, cell and paragraph open at 1, 2 and 3, and the first empty
  // cell ends at 6. The second cell's paragraph opens at 7, so 8 is the place inside it.
  select(there.editor, start + 8)
  type(there.editor, 'mine')
  wire.settle()
  const withWords = blocksOf(here)
  // Makes sure that the word has landed in the table. Otherwise the next check would hold without
  // any words of the other to keep.
  expect(withWords).not.toEqual(before)
  here.editor.commands.undo()
  expect(both()).toEqual(withWords)
  here.editor.commands.undo()
  // The first undo leaves all as it is, yet uses up its step: the second one reaches the typing
  // before it instead of trying the table again.
  expect(both()).toEqual(withWords.map(text => text.replace(' words', '')))
})

test('one splits a line, the other makes it a list without connection: every word stands there once', () => {
  for (const isFirst of [true, false]) {
    const { here, there, wire, both } = openTwo([line('first'), line(WHOLE), line('last')])
    // Which of the two is without connection changes by turns, as the merge must not depend on
    // whose update comes later.
    const [away, other] = isFirst ? [here, there] : [there, here]
    wire.disconnect(away)
    select(here.editor, behind(here, 'one'))
    press(here.editor, 'Enter')
    select(there.editor, behind(there, 'one'))
    there.editor.commands.toggleBulletList()
    wire.settle()
    wire.reconnect(away)
    // Read from the client that stayed connected, before `both` settles the wire again. Words
    // standing twice or missing right after the reconnection would show here.
    expect(other.editor.getText({ blockSeparator: ' ' }).match(/\w+/g)).toEqual([
      'first',
      'one',
      'two',
      'three',
      'last',
    ])
    expect(both()).toEqual([
      'paragraph: first',
      'bulletList: one',
      'paragraph:  two three',
      'paragraph: last',
    ])
  }
})

test('a footnote in which the other wrote stays', () => {
  const { here, there, wire, both } = openTwo([line('first'), line('last')])
  const noteOf = ({ editor }: Client) => {
    const found: string[] = []
    // The `void` matters: a callback that returns false keeps `descendants` from going into that
    // node, and the comparison is false for every paragraph. Without it the notes inside would not
    // be found.
    editor.state.doc.descendants(
      ({ type, attrs }) => void (type.name === 'noteRef' && found.push(attrs.content)),
    )
    return found
  }
  select(here.editor, behind(here, 'first'))
  here.editor.commands.insertContent({
    type: 'noteRef',
    attrs: { id: 'n', kind: 'footnote', content: 'mine' },
  })
  wire.settle()
  // The note stands right behind "first", so that position is the one before the node, as
  // `setNodeAttribute` needs it.
  there.editor.view.dispatch(
    there.editor.state.tr.setNodeAttribute(behind(there, 'first'), 'content', 'theirs'),
  )
  wire.settle()
  here.editor.commands.undo()
  both()
  // The text of a note is an attribute, so it is compared by itself. Undo would remove the note
  // that it had inserted, but the other's text in it keeps it there.
  expect([noteOf(here), noteOf(there)]).toEqual([['theirs'], ['theirs']])
})

test.each([
  ['words', false],
  ['lines', true],
])('undoing a sort takes the %s along that the other wrote in the rows since', (_name, isLine) => {
  const rows = ['pear', 'plum', 'apple', 'fig']
  const cell = (text: string) => ({ type: 'tableCell', content: [line(text)] })
  const table = { type: 'table', content: rows.map(row => ({ type: 'tableRow', content: [cell(row)] })) }
  const { here, there, wire, both } = openTwo([line('first'), table, line('last')])
  select(here.editor, behind(here, 'plum'))
  sortTable(here.editor, [{ col: 0, desc: false }], false)
  expect(both()[1]).toBe('table: apple|fig|pear|plum')
  for (const row of rows) {
    select(there.editor, behind(there, row))
    // The words then stand in a second line of the cell, which the sort has not written, instead
    // of behind the word that it has moved.
    if (isLine) press(there.editor, 'Enter')
    type(there.editor, ' tree')
  }
  wire.settle()
  here.editor.commands.undo()
  // A new line begins with the space of " tree", so "pear| tree" becomes "pear tree" and both
  // cases can be compared with one text. Bars between cells have no space behind them and stay.
  expect(both()[1].replaceAll('| ', ' ')).toBe('table: pear tree|plum tree|apple tree|fig tree')
  // Words could also be kept by leaving the sorted row beside the old one. The number of rows
  // rules that out.
  expect(here.editor.state.doc.child(1).childCount).toBe(rows.length)
})

const FRUIT = ['kiwi', 'plum', 'fig', 'apple']
const item = (text: string): NodeJson => ({ type: 'listItem', content: [line(text)] })
const row = (text: string): NodeJson => ({
  type: 'tableRow',
  content: [{ type: 'tableCell', content: [line(text)] }],
})
// The number tells how many levels above its paragraph the deleted thing stands: none for a line,
// one for a list item, two for a row, with the cell between.
test.each<[string, NodeJson[], number]>([
  ['lines', FRUIT.map(line), 0],
  ['a list', [{ type: 'bulletList', content: FRUIT.map(item) }], 1],
  ['a table', [{ type: 'table', content: FRUIT.map(row) }], 2],
])(
  'undoing a sort of %s leaves out what the other deleted since, and he can have it back',
  (_name, content, above) => {
    for (const gone of FRUIT) {
      const { here, there, both } = openTwo([line('first'), ...content, line('last')])
      const fruit = () =>
        both()
          .join()
          .match(/kiwi|plum|fig|apple/g)
      // The selection begins in the middle of "kiwi": a line that is selected in part is sorted
      // along with the others.
      select(here.editor, behind(here, 'kiwi') - 2, behind(here, 'apple'))
      if (above === 2) sortTable(here.editor, [{ col: 0, desc: false }], false)
      else sortSelection(here.editor, 'asc')
      expect(fruit()).toEqual(FRUIT.toSorted())
      const $gone = there.editor.state.doc.resolve(behind(there, gone))
      // In a table the paragraph has depth 4, below table, row and cell, so 4 - 2 gives the row at
      // depth 2. In a list it is 3 - 1, the item.
      const depth = $gone.depth - above
      there.editor.view.dispatch(there.editor.state.tr.delete($gone.before(depth), $gone.after(depth)))
      both()
      here.editor.commands.undo()
      // The rest has to be back in its order from before the sort, with a gap where the other has
      // deleted.
      expect(fruit()).toEqual(FRUIT.filter(each => each !== gone))
      there.editor.commands.undo()
      // Sorted on both sides, as this asks whether each fruit is there once, and not where the one
      // that came back stands.
      expect(fruit()?.toSorted()).toEqual(FRUIT.toSorted())
    }
  },
)

test.each<[string, (client: Client) => unknown]>([
  ['a heading', ({ editor }) => editor.commands.toggleHeading({ level: 1 })],
  ['a list', ({ editor }) => editor.commands.toggleBulletList()],
  ['a new line', ({ editor }) => press(editor, 'Enter')],
])('undoing %s leaves out the word that the other deleted in it, and he can have it back', (_name, act) => {
  const { here, there, both } = openTwo([line('first'), line(WHOLE), line('last')])
  select(here.editor, behind(here, 'one'))
  act(here)
  both()
  select(there.editor, behind(there, 'two') - 3, behind(there, 'two'))
  there.editor.commands.deleteSelection()
  both()
  here.editor.commands.undo()
  // Two spaces, as the word alone was deleted and those on either side of it stay.
  expect(both()[1]).toBe('paragraph: one  three')
  there.editor.commands.undo()
  expect(both()[1]).toBe(`paragraph: ${WHOLE}`)
})

test('a word that was deleted comes back into the line that the other has made a heading since', () => {
  // The word is gone before the heading is made, so the heading is written without it. The undo
  // then has to find the line that stands for the old one.
  const { here, there, both } = openTwo([line('first'), line(WHOLE), line('last')])
  select(there.editor, behind(there, 'two') - 3, behind(there, 'two'))
  there.editor.commands.deleteSelection()
  both()
  select(here.editor, behind(here, 'one'))
  here.editor.commands.toggleHeading({ level: 1 })
  both()
  there.editor.commands.undo()
  expect(both()[1]).toBe(`heading: ${WHOLE}`)
})

test('bold that is taken back goes also from words whose comment the other has deleted since', () => {
  const { here, there, both } = openTwo([line(WHOLE), line('last')])
  const words = { from: 1, to: behind(there, 'three') }
  startThread(there.editor, there.ydoc, [words], { author: 'B', text: 'why?' })
  both()
  select(here.editor, 1, behind(here, 'three'))
  here.editor.commands.toggleBold()
  both()
  // The thread goes while the words are bold, so the undo must not bring back the look from before
  // the bold as a whole, with the comment in it.
  removeThreads(there.editor, there.ydoc, [...there.ydoc.getMap('comments').keys()])
  both()
  here.editor.commands.undo()
  both()
  for (const { editor } of [here, there])
    expect(editor.state.doc.firstChild!.children.flatMap(({ marks }) => marks)).toEqual([])
})

test('words that somebody had remade before go again when their deletion is done again', () => {
  const { here, there, both } = openTwo([line('first'), line(WHOLE), line('last')])
  select(there.editor, behind(there, 'one'))
  there.editor.commands.toggleHeading({ level: 1 })
  press(there.editor, 'Enter')
  const before = both()
  here.editor.commands.selectAll()
  here.editor.commands.deleteSelection()
  // The second round deletes again what the first undo has brought back, so a redo that finds the
  // words just once would fail here.
  for (let i = 0; i < 2; i++) {
    here.editor.commands.undo()
    expect(both()).toEqual(before)
    here.editor.commands.redo()
    expect(both()).toEqual(['paragraph: '])
  }
})

const IDS = [
  [1000, 1001],
  [1001, 1000],
]

// `test.each` spreads each pair over the arguments, and the rest parameter collects it again for
// `openTwo`.
test.each(IDS)(
  'taken back step by step, a new line leaves its words in what the other has made of the old one',
  (...ids) => {
    const { here, there, wire, both } = openTwo([line('first'), line(WHOLE), line('last')], ids)
    wire.disconnect(there)
    select(here.editor, behind(here, 'one'))
    press(here.editor, 'Enter')
    // The cursor is in the new line after Enter, so the quote goes around " two three" alone. The
    // two undos take back first the quote, then the split.
    here.editor.commands.toggleBlockquote()
    select(there.editor, behind(there, 'one'))
    there.editor.commands.toggleHeading({ level: 1 })
    wire.reconnect(there)
    // Joining the lines again must not bring back the old paragraph beside the heading: the words
    // go into the heading, which stands for it now.
    for (let i = 0; i < 2; i++) here.editor.commands.undo()
    expect(both()).toEqual(['paragraph: first', `heading: ${WHOLE}`, 'paragraph: last'])
  },
)

test.each(IDS)('undoing a sort leaves no row in a table that the other has moved meanwhile', (...ids) => {
  const { here, there, wire, both } = openTwo(
    [line('first'), { type: 'table', content: FRUIT.map(row) }],
    ids,
  )
  wire.disconnect(here)
  select(here.editor, behind(here, 'plum'))
  sortTable(here.editor, [{ col: 0, desc: false }], false)
  select(there.editor, behind(there, 'plum'))
  // The move takes the table above "first" while the sort here is unknown to the other, so it is
  // looked for as the first block below.
  moveOutline(there.editor, true)
  wire.reconnect(here)
  here.editor.commands.undo()
  expect(both()[0]).toBe(`table: ${FRUIT.join('|')}`)
})

test('undoing two moves of a table keeps what the other wrote in it when he moved it between them', () => {
  const table = { type: 'table', content: FRUIT.map(row) }
  const { here, there, wire, both } = openTwo([...['first', 'second'].map(line), table, line('last')])
  const move = ({ editor }: Client, isUp: boolean) => {
    select(editor, behind({ editor } as Client, 'plum'))
    moveOutline(editor, isUp)
    wire.settle()
  }
  // The table stands third. It goes up to the second place, down to the third again and, after the
  // other has written, up once more.
  move(here, true)
  move(there, false)
  select(there.editor, behind(there, 'fig'))
  type(there.editor, ' tree')
  wire.settle()
  move(here, true)
  for (let i = 0; i < 2; i++) here.editor.commands.undo()
  // Where the table stands in the end is left open. What counts is that the words are still in
  // their row, between the right neighbours.
  expect(both().join()).toContain('plum|fig tree|apple')
})

test('a line that one deletes again by redo stays whole when the other has written in it since', () => {
  const { here, there, wire, both } = openTwo([line('first'), line(WHOLE), line('and'), line('last')])
  const { doc } = here.editor.state
  // From the start of the second line to the start of the last one. With sizes of 7, 15, 5 and 6,
  // that is from 7 + 1 = 8 to 33 - 6 + 1 = 28, so two whole lines go with their ends.
  here.editor.commands.setTextSelection({
    from: doc.child(0).nodeSize + 1,
    to: doc.content.size - doc.lastChild!.nodeSize + 1,
  })
  press(here.editor, 'Delete')
  expect(both()).toEqual(['paragraph: first', 'paragraph: last'])
  here.editor.commands.undo()
  wire.settle()
  select(there.editor, behind(there, 'two'))
  type(there.editor, ' and more')
  wire.settle()
  here.editor.commands.redo()
  // The redo still deletes "and", in which nobody has written, but leaves the whole line around
  // the other's words, not just these.
  expect(both()).toEqual(['paragraph: first', 'paragraph: one two and more three', 'paragraph: last'])
  here.editor.commands.undo()
  // The undo after it brings back what that redo has really deleted. The line that had stayed must
  // not come a second time.
  expect(both()).toEqual([
    ...['paragraph: first', 'paragraph: one two and more three', 'paragraph: and', 'paragraph: last'],
  ])
})

/** `me` undoes and redoes when all is done. */
test.each<[string, (me: Client, other: Client, settle: () => unknown) => void]>([
  [
    'a word behind which the other has written on',
    (me, other, settle) => {
      // Settles after each text, so the next one is written behind words that the other client has
      // already received.
      const write = (client: Client, place: string, text: string) => {
        select(client.editor, behind(client, place))
        type(client.editor, text)
        settle()
      }
      write(other, 'one', ' his')
      write(me, 'his', ' mine')
      // The line reads "one his mine again two three" now: the undo has to take " mine" out from
      // between two pieces of the other's.
      write(other, 'mine', ' again')
    },
  ],
  [
    'a word for another one, between words of the other',
    (me, other, settle) => {
      // With a length, the letters before the place are replaced: a length of 3 behind "two"
      // selects just that word.
      const write = (client: Client, place: string, text: string, length = 0) => {
        select(client.editor, behind(client, place) - length, behind(client, place))
        type(client.editor, text)
        settle()
      }
      write(me, 'two', 'mine', 3)
      write(other, 'one ', 'his ')
      write(me, 'mine', 'new', 4)
      write(other, 'new', ' again')
    },
  ],
  [
    'a word that one writes in a line while the other deletes what stands there',
    (me, other) => {
      // The 13 letters are the whole line. Nothing settles before the typing, so the new word is
      // written behind letters that are being deleted.
      select(other.editor, behind(other, 'three') - 13, behind(other, 'three'))
      other.editor.commands.deleteSelection()
      select(me.editor, behind(me, 'three'))
      type(me.editor, ' mine')
    },
  ],
  [
    'a word in a line that the other has made a heading again',
    (me, other, settle) => {
      select(other.editor, behind(other, 'one'))
      other.editor.commands.toggleHeading({ level: 1 })
      settle()
      select(me.editor, behind(me, 'two') - 3, behind(me, 'two'))
      type(me.editor, 'mine')
      settle()
      // Remakes the line twice after the word was replaced, so the undo of the word meets copies
      // of the line in which it was written.
      for (const way of ['undo', 'redo'] as const) {
        other.editor.commands[way]()
        settle()
      }
    },
  ],
  [
    'a word in a line that the other joins again at that moment',
    (me, other, settle) => {
      select(other.editor, behind(other, 'one'))
      press(other.editor, 'Enter')
      settle()
      select(me.editor, behind(me, 'two') - 3, behind(me, 'two'))
      type(me.editor, 'mine')
      // Not settled before, so the join does not know of the new word and the word does not know
      // of the join.
      other.editor.commands.undo()
    },
  ],
  [
    'words of two lines that the other parts again at that moment',
    (me, other, settle) => {
      select(other.editor, behind(other, 'four') - 4)
      press(other.editor, 'Backspace')
      settle()
      // The join has made "one two threefour five" of both lines. The selection covers "
      // threefour", and so reaches over the place at which the other parts them again.
      select(me.editor, behind(me, 'two'), behind(me, 'four'))
      type(me.editor, 'mine')
      other.editor.commands.undo()
    },
  ],
  [
    'a word in a list whose items the other joins at that moment, and again',
    (me, other, settle) => {
      select(me.editor, behind(me, 'seven') - 5, behind(me, 'seven'))
      type(me.editor, 'mine')
      // Made before the other's new word has arrived. Only the undo and redo that follow know of
      // it.
      select(other.editor, behind(other, 'six') - 3)
      press(other.editor, 'Backspace')
      settle()
      for (const way of ['undo', 'redo'] as const) {
        other.editor.commands[way]()
        settle()
      }
    },
  ],
])('undo and redo lead back to the same text: %s', (_name, act) => {
  const items = ['six', 'seven'].map(text => ({ type: 'listItem', content: [line(text)] }))
  const content = [line(WHOLE), line('four five'), { type: 'bulletList', content: items }, line('last')]
  for (const ids of IDS) {
    const { here, there, both } = openTwo(content, ids)
    // Both take each part in turn, since what undo does may depend on whether one's own client id
    // is the lower or the higher.
    for (const [me, other] of [
      [here, there],
      [there, here],
    ]) {
      act(me, other, both)
      const before = both()
      for (let i = 0; i < 2; i++) {
        me.editor.commands.undo()
        // Without this, an undo and a redo that both do nothing would pass.
        expect(both()).not.toEqual(before)
        me.editor.commands.redo()
        expect(both()).toEqual(before)
      }
      // The second turn uses the same two clients, and its places, such as behind "two", need the
      // text from the start. Each undo has to take a step off the stack, or this would not end.
      for (const { editor, undoManager } of [me, other])
        while (undoManager.undoStack.length) editor.commands.undo()
      both()
    }
  }
})

test('a new item comes and goes with undo and redo where the other has taken the one above it out of the list', () => {
  const items = ['six', 'seven'].map(text => ({ type: 'listItem', content: [line(text)] }))
  const { here, there, both } = openTwo([line('first'), { type: 'bulletList', content: items }])
  select(here.editor, behind(here, 'six'))
  press(here.editor, 'Enter')
  both()
  select(there.editor, behind(there, 'six') - 3)
  press(there.editor, 'Backspace')
  // The bar before "seven" is the new, empty item, which stays in the list although the one above
  // it has left.
  expect(both()).toEqual(['paragraph: first', 'paragraph: six', 'bulletList: |seven', 'paragraph: '])
  for (let i = 0; i < 2; i++) {
    here.editor.commands.undo()
    expect(both()).toEqual(['paragraph: first', 'paragraph: six', 'bulletList: seven', 'paragraph: '])
    here.editor.commands.redo()
    expect(both()).toEqual(['paragraph: first', 'paragraph: six', 'bulletList: |seven', 'paragraph: '])
  }
})

test('a line is not lost where one takes back a heading, does it again and takes it back once more, while the other takes back a quote around it', () => {
  const item = { type: 'listItem', content: [line('six')] }
  const { here, there, both } = openTwo([
    line('first'),
    { type: 'bulletList', content: [item] },
    line('last'),
  ])
  select(here.editor, behind(here, 'six'))
  here.editor.commands.toggleHeading({ level: 1 })
  both()
  select(there.editor, behind(there, 'six'))
  there.editor.commands.toggleBlockquote()
  both()
  // The two undos and the redo are made without settling, so the redo here does not know yet that
  // the quote is being taken back.
  here.editor.commands.undo()
  there.editor.commands.undo()
  here.editor.commands.redo()
  expect(both()).toEqual(['paragraph: first', 'heading: six', 'paragraph: last'])
  here.editor.commands.undo()
  expect(both()).toEqual(['paragraph: first', 'bulletList: six', 'paragraph: last'])
})

test('what one has written or replaced goes back and forth where another has cut and pasted it', () => {
  // What is replaced, and by what. An empty first entry means that words are put in with nothing
  // deleted: "one mine two three".
  for (const [own, written] of [
    ['two', 'two mine'],
    ['', 'mine '],
  ])
    for (const [from, to, place] of [
      ['first |', ' three'],
      ['first |o', ' th'],
      ['one ', 'mine'],
      ['first |', ' three', 'first '],
      ['first |o', ' th', 'first '],
    ]) {
      const { here, there, both } = openTwo([line('first '), line(WHOLE), line('last')])
      const placeOf = (words: string) => {
        const [above, word] = words.split('|')
        // The 2 steps over the end of one paragraph and the start of the next. "first |o" gives 7
        // + 2 + 1 = 10, behind the "o" of the second line.
        return word === undefined ? behind(there, above) : behind(there, above) + 2 + word.length
      }
      const start = behind(here, 'one ')
      select(here.editor, start, start + own.length)
      type(here.editor, written)
      both()
      const paste = cut(there.editor, placeOf(from), placeOf(to))
      both()
      // The place is worked out after the cut, in the text that is left, so it has to be named by
      // words that are still there.
      paste(placeOf(place ?? from))
      const pasted = both()
      for (let i = 0; i < 2; i++) {
        here.editor.commands.undo()
        // The text must change just in the written words, wherever they were pasted: "two mine"
        // turns back into "two", and "mine " into nothing.
        expect(both()).toEqual(pasted.map(text => text.replace(written, own)))
        here.editor.commands.redo()
        expect(both()).toEqual(pasted)
      }
    }
})

test.each<[string, (client: Client) => void, string[]]>([
  ['the end of a point', ({ editor }) => type(editor, ' mine'), ['one mine|two', 'one|two']],
  [
    'a new point',
    ({ editor }) => {
      press(editor, 'Enter')
      type(editor, 'mine')
    },
    ['one|mine|two', 'one|two'],
  ],
])(
  'what one writes at %s while another deletes the list comes back with it, and goes with his undo',
  (_name, write, [written, rest]) => {
    const items = ['one', 'two'].map(text => ({ type: 'listItem', content: [line(text)] }))
    const { here, there, both } = openTwo([
      line('first'),
      { type: 'bulletList', content: items },
      line('last'),
    ])
    // Replaces the zero from `openTwo`: the new point and the word in it have to be one step, as a
    // single undo is to take back both.
    here.undoManager.captureTimeout = Number.POSITIVE_INFINITY
    select(here.editor, behind(here, 'one'))
    write(here)
    select(here.editor, behind(here, 'last'))
    select(here.editor, behind(here, 'last'))
    // From the start of "one" to the start of "last", so the whole list goes. Nothing has settled
    // since the writing, so the other deletes it without knowing of the new words.
    select(there.editor, behind(there, 'one') - 3, behind(there, 'last') - 4)
    there.editor.commands.deleteSelection()
    const lines = (list: string) => ['paragraph: first', `bulletList: ${list}`, 'paragraph: last']
    expect(both()).toEqual(lines(written))
    here.editor.commands.undo()
    // The undo takes back the written words alone. The list that they had kept from being deleted
    // stays, and the redo finds its place in it.
    expect(both()).toEqual(lines(rest))
    here.editor.commands.redo()
    expect(both()).toEqual(lines(written))
  },
)
