// @vitest-environment happy-dom
import { TextSelection } from '@tiptap/pm/state'
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { documentSchema, type NodeJson } from '../schema'
import { endStep } from '../undo/history'
import { type Client, merge, openClient, randomNumbers } from './clients'

const text = (value: string): NodeJson => ({ type: 'text', text: value })
const p = (...content: NodeJson[]): NodeJson => ({ type: 'paragraph', content })
const START = {
  type: 'doc',
  content: [
    p(text('مقدمة قصيرة '), { type: 'citation', attrs: { tag: 'Sib1' } }, text(' وبعدها كلام')),
    { type: 'heading', attrs: { level: 1 }, content: [text('First chapter')] },
    {
      type: 'bulletList',
      content: ['one', 'two', 'three'].map(item => ({ type: 'listItem', content: [p(text(item))] })),
    },
    {
      type: 'table',
      content: [1, 2].map(row => ({
        type: 'tableRow',
        content: [1, 2].map(cell => ({ type: 'tableCell', content: [p(text(`cell ${row} ${cell}`))] })),
      })),
    },
    p(text('The last paragraph of this text.')),
  ],
}

type Act = (client: Client, random: () => number, word: string) => void
const ACTS: Record<string, Act> = {
  type: ({ editor }, _random, word) => editor.view.dispatch(editor.state.tr.insertText(word)),
  delete: ({ editor }) => editor.commands.deleteSelection(),
  split: ({ editor }) =>
    editor.commands.first(({ commands }) => [
      () => commands.splitListItem('listItem'),
      () => commands.splitBlock(),
    ]),
  bold: ({ editor }) => editor.commands.toggleBold(),
  comment: ({ editor }, _random, word) => editor.commands.setMark('comment', { id: word }),
  heading: ({ editor }) => editor.commands.toggleHeading({ level: 2 }),
  indent: ({ editor }) => editor.commands.changeIndent(48),
  citation: ({ editor }, _random, word) =>
    editor.commands.insertContent({ type: 'citation', attrs: { tag: word }, marks: [{ type: 'italic' }] }),
  paste: ({ editor }, _random, word) => editor.commands.insertContent([p(text(word)), p(text(word))]),
  row: ({ editor }) => editor.commands.addRowAfter(),
  track: ({ editor, name }, random) => {
    Object.assign(editor.storage.trackChanges, { enabled: random() < 0.6, author: name })
  },
  undo: ({ editor }) => editor.commands.undo(),
  redo: ({ editor }) => editor.commands.redo(),
}

function act(client: Client, random: () => number, word: string): string {
  const { view, state } = client.editor
  const place = () => state.doc.resolve(Math.floor(random() * state.doc.content.size))
  const from = place()
  view.dispatch(state.tr.setSelection(TextSelection.between(from, random() < 0.6 ? from : place())))
  const names = Object.keys(ACTS)
  const name = names[Math.floor(random() * names.length)]
  ACTS[name](client, random, word)
  return name
}

const openAll = (names: readonly string[]) => {
  const update = Y.encodeStateAsUpdate(prosemirrorJSONToYDoc(documentSchema(), START, 'default'))
  return names.map(name => openClient(name, update))
}

/** How many letters stand there that only one client writes. */
const lettersOf = (client: Client, letter: string) =>
  client.editor.state.doc.textContent.split(letter).length - 1

/** Comments on the same letters stand in no order. */
const contentOf = (client: Client) =>
  JSON.stringify(client.editor.getJSON(), (_key, value) =>
    Array.isArray(value?.marks)
      ? { ...value, marks: value.marks.map((mark: object) => JSON.stringify(mark)).sort() }
      : value,
  )

test.each(Array.from({ length: 12 }, (_, i) => i + 1))(
  'what several people write at once ends equal (%i)',
  seed => {
    const random = randomNumbers(seed)
    const clients = openAll(['q', 'x', 'z'].slice(0, seed % 2 ? 2 : 3))
    const log: string[] = []
    for (let step = 0; step < 60; step++) {
      const client = clients[Math.floor(random() * clients.length)]
      log.push(`${client.name} ${act(client, random, `${client.name}${step}${client.name}`)}`)
      if (random() < 0.25) merge(clients)
    }
    merge(clients)
    merge(clients) // what mending emptied containers added
    const [first, ...others] = clients.map(contentOf)
    for (const other of others) expect(other, log.join(', ')).toBe(first)
    for (const { editor } of clients) editor.state.doc.check()
    for (const client of clients) client.close()
  },
)

test.each([1, 2, 3, 4, 5, 6])('undo takes back only what its own user did (%i)', seed => {
  const random = randomNumbers(seed)
  const [here, there] = openAll(['θ', 'ξ'])
  for (let step = 0; step < 30; step++) {
    for (const client of [here, there]) {
      const { view, state } = client.editor
      const place = state.doc.resolve(Math.floor(random() * state.doc.content.size))
      view.dispatch(state.tr.setSelection(TextSelection.near(place)))
      ACTS[random() < 0.7 ? 'type' : 'bold'](client, random, client.name.repeat(4))
      endStep(client.undoManager)
    }
    if (random() < 0.3) merge([here, there])
  }
  merge([here, there])
  const [own, theirs] = [lettersOf(here, 'θ'), lettersOf(here, 'ξ')]
  expect(Math.min(own, theirs)).toBeGreaterThan(40)
  while (here.undoManager.undoStack.length) here.editor.commands.undo()
  merge([here, there])
  expect([lettersOf(there, 'θ'), lettersOf(there, 'ξ')]).toEqual([0, theirs])
  while (here.undoManager.redoStack.length) here.editor.commands.redo()
  merge([here, there])
  expect([lettersOf(there, 'θ'), lettersOf(there, 'ξ')]).toEqual([own, theirs])
  expect(here.editor.getJSON()).toEqual(there.editor.getJSON())
  here.close()
  there.close()
})
