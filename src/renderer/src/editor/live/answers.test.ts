// @vitest-environment happy-dom
// Devices answer what arrives: they put words back, take copies away, and make the text say what was decided. Whatever three people do by
// chance while changes are tracked, all of them come to rest with the same text. DEVICE_RUNS tries more, from DEVICE_SEED on.
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../lib/testing/line'
import { collectRevisions, resolveRevisions } from '../review'
import { documentSchema, type NodeJson } from '../schema'
import { type Client, openClient, randomNumbers } from '../testing/clients'
import { press, select, type } from '../testing/edits'
import { headingsOf, moveSection } from '../view'

const RUNS = Number(process.env.DEVICE_RUNS ?? 10)
const FIRST = Number(process.env.DEVICE_SEED ?? 1)
const STEPS = 14

const wrap = (type: string, ...content: NodeJson[]): NodeJson => ({ type, content })
const line = (words: string) => wrap('paragraph', { type: 'text', text: words })
const heading = (words: string): NodeJson => ({ ...line(words), type: 'heading', attrs: { level: 1 } })
const START = wrap(
  'doc',
  heading('One'),
  line('o1 o2'),
  heading('Two'),
  line('a1 a2 a3 a4'),
  wrap('bulletList', ...['b1 b2 b3', 'c1 c2 c3'].map(words => wrap('listItem', line(words)))),
  line('h1 h2 h3 h4'),
  heading('Three'),
  line('t1 t2'),
)

function play(seed: number) {
  const random = randomNumbers(seed)
  const below = (limit: number) => Math.floor(random() * limit)
  const pick = <T>(all: readonly T[]) => all[below(all.length)]
  const state = Y.encodeStateAsUpdate(prosemirrorJSONToYDoc(documentSchema(), START as never, 'default'))
  // Of two letters at one place, the number of a client decides which comes first.
  const step = pick([1, -1])
  const clients = [...'XYZ'].map((name, i) => openClient(name, state, undefined, 1010 + step * i))
  const people = new Line(clients, () => 1 + below(2))
  const tracking = pick(['X', 'XY', 'XYZ'])
  for (const { name, editor, undoManager } of clients) {
    undoManager.captureTimeout = 0
    editor.view.hasFocus = () => true
    Object.assign(editor.storage.trackChanges, { enabled: tracking.includes(name), author: name })
  }
  const selectSome = ({ editor }: Client, most: number) => {
    const last = editor.state.doc.content.size - 1
    const from = 1 + below(last - 1)
    select(editor, from, Math.min(last, from + below(most)))
  }
  const decide = ({ editor }: Client, accept: boolean) => {
    const all = collectRevisions(editor.state.doc)
    if (all.length) resolveRevisions(editor, below(2) ? all : [pick(all)], accept)
  }
  const acts: Record<string, (client: Client) => unknown> = {
    types: client => {
      selectSome(client, 1)
      type(client.editor, client.name.toLowerCase())
    },
    'types on': ({ editor, name }) => type(editor, name.toLowerCase()),
    'deletes words': client => {
      selectSome(client, 12)
      press(client.editor, 'Backspace')
    },
    'deletes lines': client => {
      selectSome(client, 40)
      client.editor.commands.deleteSelection()
    },
    'presses Enter': client => {
      selectSome(client, 1)
      press(client.editor, 'Enter')
    },
    'moves a chapter': ({ editor }) => {
      const all = headingsOf(editor.state.doc)
      if (all.length < 2) return
      const at = 1 + below(all.length - 1)
      moveSection(editor, all[at], all[at - 1].pos)
    },
    undoes: ({ editor }) => editor.commands.undo(),
    redoes: ({ editor }) => editor.commands.redo(),
    accepts: client => decide(client, true),
    rejects: client => decide(client, false),
  }
  const log = [`${tracking} tracking`]
  let absent: Client | null = null
  let fault = ''
  try {
    for (let at = 0; at < STEPS; at++) {
      const client = pick(clients)
      const name = pick(Object.keys(acts))
      log.push(`${client.name} ${name}`)
      acts[name](client)
      if (random() < 0.06) {
        if (absent) people.reconnect(absent)
        else people.disconnect(client)
        absent = absent ? null : client
        log.push(absent ? `${client.name} leaves` : 'all there')
      }
      if (random() < 0.3) people.settle()
      else people.tick()
    }
    if (absent) people.reconnect(absent)
    people.settle()
  } catch (error) {
    fault = String(error)
  }
  const texts = [...new Set(clients.map(({ editor }) => editor.getText({ blockSeparator: '|' })))]
  for (const { close } of clients) close()
  return { fault, texts, log: `${seed}: ${log.join('; ')}` }
}

test('devices that answer each other come to rest, whatever is written, moved, undone and decided at once', () => {
  const seeds = [
    // Somebody stands in a half of a moved chapter that goes when others decide on it.
    ...[43, 107],
    // A word is struck out once more since others have decided on it, or stands behind one on which they have.
    ...[35, 121, 142, 244],
    // The last line was to go, and the editor begins another one there.
    910043,
  ]
  const rounds = [...Array.from({ length: RUNS }, (_, i) => FIRST + i), ...seeds].map(play)
  expect(rounds.filter(({ fault, texts }) => fault || texts.length > 1)).toEqual([])
}, 3_600_000)
