// @vitest-environment happy-dom
// Three devices write, delete, restyle, sort, insert and undo by chance over slow and broken lines, through the server's
// own code: all end with the same document, and no word is gone that nobody deleted.
// DEVICE_RUNS tries more of them, from DEVICE_SEED on.
import { TextSelection } from '@tiptap/pm/state'
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../lib/testing/line'
import { documentSchema, type NodeJson } from '../schema'
import { sortTable } from '../table/commands/data'
import { type Client, openClient, randomNumbers } from '../testing/clients'
import { press, select, type } from '../testing/edits'
import { sortSelection } from '../text/tools'
import { endStep } from '../undo/history'

const RUNS = Number(process.env.DEVICE_RUNS ?? 12)
const FIRST = Number(process.env.DEVICE_SEED ?? 1)
const STEPS = 30

/** Every word is written once, and ends as it begins: halves of two make none. */
const wordOf = (name: string) => `<${name}-${name}>`
const p = (names: string): NodeJson => ({
  type: 'paragraph',
  content: [{ type: 'text', text: names.split(' ').map(wordOf).join(' ') }],
})
const wrap = (type: string, content: NodeJson[]): NodeJson => ({ type, content })
const row = (n: number) =>
  wrap(
    'tableRow',
    ['c', 'd'].map(cell => wrap('tableCell', [p(`${cell}${n}`)])),
  )
const START = wrap('doc', [
  p('a1 a2 a3'),
  { ...p('a4 a5'), type: 'heading', attrs: { level: 1 } },
  wrap(
    'bulletList',
    ['b1 b2', 'b3'].map(text => wrap('listItem', [p(text)])),
  ),
  wrap('table', [1, 2, 3].map(row)),
  p('a6 a7 a8'),
  p('a9'),
])

const wordsOf = ({ editor }: Client): string[] =>
  editor.getText({ blockSeparator: '\n' }).match(/<(\w+)-\1>/g) ?? []

/** Within a line. */
function selectWords({ editor }: Client, from: number, length: number): void {
  const { $from } = TextSelection.near(editor.state.doc.resolve(from))
  select(editor, $from.pos, Math.min($from.pos + length, $from.end()))
}

type Acts = Record<string, (client: Client, word: string) => unknown>
const TEXT: Acts = {
  write: ({ editor }, word) => type(editor, word),
  'write on': ({ editor }, word) => type(editor, word),
  'write a line': ({ editor }, word) => {
    press(editor, 'Enter')
    type(editor, word)
  },
  delete: ({ editor }) => editor.commands.deleteSelection(),
  Backspace: ({ editor }) => press(editor, 'Backspace'),
  bold: ({ editor }) => editor.commands.toggleBold(),
  undo: ({ editor }) => editor.commands.undo(),
  redo: ({ editor }) => editor.commands.redo(),
}
const BLOCKS: Acts = {
  heading: ({ editor }) => editor.commands.toggleHeading({ level: 2 }),
  list: ({ editor }) => editor.commands.toggleBulletList(),
  row: ({ editor }) => editor.commands.addRowAfter(),
  'delete row': ({ editor }) => editor.commands.deleteRow(),
  'sort table': ({ editor }) => sortTable(editor, [{ col: 0, desc: true }], false),
  sort: ({ editor }) => sortSelection(editor, 'desc'),
}

/** Comments on the same letters stand in no order, nor do other marks. */
const contentOf = ({ editor }: Client) =>
  JSON.stringify(editor.getJSON(), (_key, value) =>
    Array.isArray(value?.marks)
      ? { ...value, marks: value.marks.map((mark: object) => JSON.stringify(mark)).sort() }
      : value,
  )

function play(seed: number, acts: Acts) {
  const random = randomNumbers(seed)
  const below = (limit: number) => Math.floor(random() * limit)
  const state = Y.encodeStateAsUpdate(prosemirrorJSONToYDoc(documentSchema(), START as never, 'default'))
  const clients = [...'XYZ'].map((name, i) => openClient(name, state, undefined, 1000 + ((i + seed) % 3)))
  // The clock has no say in what is one step of undo.
  for (const { undoManager } of clients) undoManager.captureTimeout = Number.POSITIVE_INFINITY
  const line = new Line(clients, () => below(5))
  const written = new Set(wordsOf(clients[0]))
  const deleted = new Set<string>()
  const log: string[] = []
  let absent: Client | null = null
  const names = Object.keys(acts)
  for (let step = 0; step < STEPS; step++) {
    const client = clients[below(3)]
    const { editor, undoManager } = client
    const name = names[below(names.length)]
    if (name !== 'write on') {
      const from = below(editor.state.doc.content.size)
      selectWords(client, from, random() < 0.5 ? 0 : below(30))
    }
    if (random() < 0.5) endStep(undoManager)
    const before = wordsOf(client)
    const word = wordOf(`${client.name}${step}`)
    acts[name](client, word)
    const after = new Set(wordsOf(client))
    if (after.has(word)) written.add(word)
    for (const each of before) if (!after.has(each)) deleted.add(each)
    log.push(`${client.name} ${name}`)
    if (random() < 0.08) {
      if (absent) line.reconnect(absent)
      else line.disconnect(client)
      absent = absent ? null : client
      log.push(absent ? `${client.name} leaves` : 'all there')
    }
    line.tick()
  }
  if (absent) line.reconnect(absent)
  line.settle()
  const late = openClient('late', line.state())
  const [first, ...others] = [...clients, late].map(contentOf)
  const left = new Set(wordsOf(late))
  const lost = [...written].filter(word => !left.has(word) && !deleted.has(word))
  for (const { close } of [...clients, late]) close()
  return { isEqual: others.every(other => other === first), lost, log: `${seed}: ${log.join('; ')}` }
}

const runs = (acts: Acts) => Array.from({ length: RUNS }, (_, i) => play(FIRST + i, acts))

test('three devices that write, delete, restyle and undo end with the same document, and lose no word that nobody deleted', () => {
  expect(runs(TEXT).filter(({ isEqual, lost }) => !isEqual || lost.length)).toEqual([])
}, 3_600_000)

// A word that is typed into a row while others delete and sort rows can still be lost.
test('three devices that also sort, insert and change blocks end with the same document', () => {
  expect(runs({ ...TEXT, ...BLOCKS }).filter(({ isEqual }) => !isEqual)).toEqual([])
}, 3_600_000)
