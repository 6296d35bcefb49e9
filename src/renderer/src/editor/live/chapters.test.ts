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

/** Chapters of a heading and its lines. */
function open(chapters: readonly string[], names: string) {
  const blocks = chapters.flatMap(chapter =>
    chapter.split(' ').map(
      (text, i): NodeJson => ({
        type: i ? 'paragraph' : 'heading',
        ...(!i && { attrs: { level: 1 } }),
        content: [{ type: 'text', text }],
      }),
    ),
  )
  const doc = { type: 'doc', content: blocks }
  const state = Y.encodeStateAsUpdate(prosemirrorJSONToYDoc(documentSchema(), doc, 'default'))
  const clients = [...names].map((name, i) => openClient(name, state, undefined, 1000 + i))
  const line = new Line(clients, () => 1)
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
    const paste = cut(cutter.editor, behind(cutter, 'One') - 3, behind(cutter, 'c'))
    select(cutter.editor, behind(cutter, 'i'))
    press(cutter.editor, 'Enter')
    paste(cutter.editor.state.selection.from)
    line.reconnect(clients[away])
    expect(text()).toBe('Three g h i One a b NEW c Two d e f')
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
