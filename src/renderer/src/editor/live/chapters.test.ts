// @vitest-environment happy-dom
// Chapters that some move while somebody writes without connection: each keeps its lines, in their order.
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../lib/testing/line'
import { documentSchema, type NodeJson } from '../schema'
import { behind, type Client, openClient } from '../testing/clients'
import { cut, press, select, type } from '../testing/edits'
import { endStep } from '../undo/history'
import { headingsOf, moveSection } from '../view'

const tableOf = (line: NodeJson): NodeJson => ({
  type: 'table',
  content: [{ type: 'tableRow', content: [{ type: 'tableCell', content: [line] }] }],
})

/** Chapters of a heading and its lines. */
function open(chapters: readonly string[], names: string, hasTables = false) {
  // The first word of a chapter becomes its heading, each further one a paragraph: "One a b" gives
  // the heading One and the lines a and b. A line can therefore hold no space.
  const blocks = chapters.flatMap(chapter =>
    chapter.split(' ').map((text, i): NodeJson => {
      const content = [{ type: 'text', text }]
      if (!i) return { type: 'heading', attrs: { level: 1 }, content }
      const line = { type: 'paragraph', content }
      return hasTables ? tableOf(line) : line
    }),
  )
  const doc = { type: 'doc', content: blocks }
  // All clients start from one encoded state, so that the same words have the same Yjs ids
  // everywhere. A document built for each of them would bring ids of its own, and merging would
  // repeat the chapters.
  const state = Y.encodeStateAsUpdate(prosemirrorJSONToYDoc(documentSchema(), doc, 'default'))
  const clients = [...names].map((name, i) => openClient(name, state, undefined, 1000 + i))
  const line = new Line(clients, () => 1)
  // Settles before it reads, and fails unless all clients show the same, so it is also called just
  // for that. While someone is disconnected with changes of his own, the texts differ: then only
  // line.settle() will do. Runs of spaces become one, which hides empty lines.
  const text = () => {
    line.settle()
    const texts = clients.map(({ editor }) => editor.getText({ blockSeparator: ' ' }).replace(/ +/g, ' '))
    expect(new Set(texts).size).toBe(1)
    return texts[0].trim()
  }
  const close = () => {
    for (const client of clients) client.close()
  }
  return { clients, line, text, close }
}

/**
 * Both headings are looked up in this client's own document at that moment, and the chapter goes
 * before the one named by "to". Both titles must exist there, as the lookup has no fallback.
 */
function move({ editor }: Client, title: string, to: string): void {
  const [moved, place] = [title, to].map(
    title => headingsOf(editor.state.doc).find(({ text }) => text === title)!,
  )
  moveSection(editor, moved, place.pos)
}

/** Each word in a line of its own, behind the one with `place`. */
function write(client: Client, place: string, ...words: string[]): void {
  select(client.editor, behind(client, place))
  for (const word of words) {
    // A step of its own for each word with its Enter, so that one undo takes back the last line
    // alone. An empty word leaves an empty line.
    endStep(client.undoManager)
    press(client.editor, 'Enter')
    for (const letter of word) type(client.editor, letter)
  }
}

test.each([0, 1])(
  'a new line stays in its chapter when one cuts and pastes that, and another moves the next ones, number %i of them without connection',
  away => {
    const { clients, line, text, close } = open(['One a b c', 'Two d e f', 'Three g h i'], 'AB')
    const [cutter, writer] = clients
    line.disconnect(clients[away])
    move(writer, 'Three', 'Two')
    write(writer, 'b', 'NEW')
    // The cut reaches from before One to behind c, while NEW is written behind b. Pasted below i,
    // the chapter follows Three, which the writer puts before Two: hence Three, then One with NEW,
    // then Two.
    const paste = cut(cutter.editor, behind(cutter, 'One') - 3, behind(cutter, 'c'))
    select(cutter.editor, behind(cutter, 'i'))
    press(cutter.editor, 'Enter')
    paste(cutter.editor.state.selection.from)
    line.reconnect(clients[away])
    expect(text()).toBe('Three g h i One a b NEW c Two d e f')
    close()
  },
)

test.each([0, 1])(
  'a line that is written above another one stays there when its chapter is moved, number %i being without connection',
  away => {
    const { clients, line, text, close } = open(['One a b c', 'Two d mm f', 'Three g h i'], 'AB')
    const [mover, writer] = clients
    line.disconnect(clients[away])
    // Before mm. Enter behind NEW leaves NEW in the upper line and mm in the lower one, and both
    // are one undo step, as no endStep comes between.
    select(writer.editor, behind(writer, 'mm') - 2)
    for (const letter of 'NEW') type(writer.editor, letter)
    press(writer.editor, 'Enter')
    move(mover, 'Two', 'One')
    line.reconnect(clients[away])
    expect(text()).toBe('Two d NEW mm f One a b c Three g h i')
    writer.editor.commands.undo()
    expect(text()).toBe('Two d mm f One a b c Three g h i')
    writer.editor.commands.redo()
    expect(text()).toBe('Two d NEW mm f One a b c Three g h i')
    mover.editor.commands.undo()
    expect(text()).toBe('One a b c Two d NEW mm f Three g h i')
    close()
  },
)

test.each(['Two', 'd', 'f'])(
  'lines that others begin behind "%s" in a moved chapter go along when its mover takes that back',
  place => {
    const { clients, text, close } = open(['One a b', 'Two d f', 'Three g'], 'AB')
    const [mover, writer] = clients
    move(mover, 'Two', 'One')
    // Brings the move to the writer first, so that he writes in the chapter at its new place.
    text()
    write(writer, place, 'NEW', 'MORE')
    const chapter = 'Two d f'.replace(place, `${place} NEW MORE`)
    expect(text()).toBe(`${chapter} One a b Three g`)
    for (let i = 0; i < 2; i++) {
      mover.editor.commands.undo()
      expect(text()).toBe(`One a b ${chapter} Three g`)
      mover.editor.commands.redo()
      expect(text()).toBe(`${chapter} One a b Three g`)
    }
    mover.editor.commands.undo()
    text()
    // MORE was the writer's last step; NEW stays, by now in the chapter's old place.
    writer.editor.commands.undo()
    expect(text()).toBe(`One a b ${chapter.replace(' MORE', '')} Three g`)
    close()
  },
)

test('a moved chapter stays whole when somebody without connection remakes lines around it, and has never touched its own', () => {
  const { clients, line, text, close } = open(['One a', 'Two b', 'Three c', 'Four d'], 'ABC')
  const [mover, author, absent] = clients
  write(author, 'b', 'e', 'f', '')
  line.settle()
  write(absent, 'c', 'g', 'h', '')
  line.settle()
  line.disconnect(absent)
  // Of the author's three steps this takes back the last, the empty line; e and f stay.
  author.editor.commands.undo()
  select(absent.editor, behind(absent, 'Four') - 4)
  press(absent.editor, 'Enter')
  select(absent.editor, behind(absent, 'c') - 1, behind(absent, 'c'))
  type(absent.editor, 'C')
  line.settle()
  move(mover, 'Three', 'Two')
  line.reconnect(absent)
  expect(text()).toBe('One a Three C g h Two b e f Four d')
  close()
})

/** Cuts it and pastes it before another one, as two steps. */
function carry(client: Client, title: string, to: string): void {
  const placeOf = (title: string) => headingsOf(client.editor.state.doc).find(({ text }) => text === title)!
  const { pos, end } = placeOf(title)
  endStep(client.undoManager)
  // Plus one leads from before a block to inside it, so the cut runs from the heading's first
  // letter into the block behind the chapter. The target is looked up after the cut, since that
  // shifts positions.
  const paste = cut(client.editor, pos + 1, end + 1)
  endStep(client.undoManager)
  paste(placeOf(to).pos + 1)
  endStep(client.undoManager)
}

test.each([
  ['in the navigation pane', move, move],
  ['by cut and paste', carry, carry],
  ['in the navigation pane and by cut and paste', move, carry],
  ['by cut and paste and in the navigation pane', carry, move],
])(
  'a chapter that two move at once, %s, stands once, and each takes back and redoes his own move and words alone',
  (_how, ofFirst, ofSecond) => {
    const old = 'One a Two b Three c Four d Five e Six f'
    for (const away of [-1, 0, 1]) {
      const { clients, line, text, close } = open(
        ['One a', 'Two b', 'Three c', 'Four d', 'Five e', 'Six f'],
        'AB',
      )
      const [first, second] = clients
      const stepsOf = (client: Client) => client.undoManager.undoStack.length
      const take = (client: Client, way: 'undo' | 'redo', steps: number, expected: string) => {
        for (let i = 0; i < steps; i++) {
          client.editor.commands[way]()
          // Holds after each single step, also between taking back a paste and its cut: the
          // chapter may not vanish on the way.
          expect(text()).toContain('Three c')
        }
        expect(text()).toBe(expected)
      }
      if (away >= 0) line.disconnect(clients[away])
      select(first.editor, behind(first, 'c'))
      for (const letter of 'NEW') type(first.editor, letter)
      ofFirst(first, 'Three', 'One')
      ofSecond(second, 'Three', 'Six')
      if (away >= 0) line.reconnect(clients[away])
      const moved = 'One a Two b Four d Five e Three cNEW Six f'
      expect(text()).toBe(moved)
      // The first one's oldest step is his typing, the rest are his move, however many steps that
      // takes. All steps of the second belong to a move.
      const [moves, others] = [stepsOf(first) - 1, stepsOf(second)]
      // The chapter stands where the second has put it, so this undo changes nothing that can be
      // seen.
      take(first, 'undo', moves, moved)
      take(first, 'undo', 1, moved.replace('NEW', ''))
      take(second, 'undo', others, old)
      take(second, 'redo', others, moved.replace('NEW', ''))
      take(first, 'redo', 1, moved)
      take(first, 'redo', moves, moved)
      close()
    }
  },
)

test.each(['lines', 'tables'])(
  'chapters of %s are in their old order when two who have moved neighbours take that back',
  of => {
    for (const [first, last] of [
      [0, 1],
      [1, 0],
    ]) {
      const { clients, text, close } = open(
        ['One a', 'Two b', 'Three c', 'Four d', 'Five e'],
        'AB',
        of === 'tables',
      )
      // Past a single one, that other one moves.
      move(clients[0], 'Two', 'Four')
      // Made before the first move is settled, so both start from the old order.
      move(clients[1], 'Two', 'Five')
      expect(text()).toBe('One a Three c Four d Two b Five e')
      clients[first].editor.commands.undo()
      // Where Two and Four stand in between is left open; One, Three and Five have to keep their
      // order.
      expect(text()).toMatch(/One a.*Three c.*Five e/)
      clients[last].editor.commands.undo()
      expect(text()).toBe('One a Two b Three c Four d Five e')
      close()
    }
  },
)
