// @vitest-environment happy-dom
// A chapter that one moves while changes are tracked, and others go on writing in it: no word is lost or doubled, whatever becomes of the move.
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../lib/testing/line'
import { collectRevisions, resolveRevisions } from '../review'
import { documentSchema, type NodeJson } from '../schema'
import { type Client, openClient, randomNumbers } from '../testing/clients'
import { press, select, type } from '../testing/edits'
import { headingsOf, moveSection } from '../view'

const RUNS = Number(process.env.DEVICE_RUNS ?? 8)
const FIRST = Number(process.env.DEVICE_SEED ?? 1)

const wrap = (type: string, ...content: NodeJson[]): NodeJson => ({ type, content })
const line = (words: string) => wrap('paragraph', { type: 'text', text: words })
const heading = (words: string): NodeJson => ({ ...line(words), type: 'heading', attrs: { level: 1 } })
const row = (...words: string[]) => wrap('tableRow', ...words.map(each => wrap('tableCell', line(each))))
const CONTENT = [
  heading('One'),
  heading('Two'),
  line('a1 a2 a3 a4'),
  wrap('bulletList', ...['b1 b2 b3', 'c1 c2 c3'].map(words => wrap('listItem', line(words)))),
  wrap('table', row('d1 d2', 'e1 e2'), row('f1 f2', 'g1 g2')),
  line('h1 h2 h3 h4'),
  heading('Three'),
]
const WORD = /\b[a-h]\d/g
const WORDS = JSON.stringify(CONTENT).match(WORD)!

const textOf = ({ editor }: Client) => editor.getText({ blockSeparator: '|' })

function wordsIn({ editor }: Client) {
  const found: { word: string; from: number; to: number }[] = []
  editor.state.doc.descendants((node, pos) => {
    if (!node.isTextblock || node.type.name === 'heading') return
    for (const { 0: word, index } of node.textContent.matchAll(WORD))
      found.push({ word, from: pos + 1 + index, to: pos + 1 + index + word.length })
  })
  return found
}

function play(seed: number) {
  const random = randomNumbers(seed)
  const below = (limit: number) => Math.floor(random() * limit)
  const pick = <T>(all: readonly T[]) => all[below(all.length)]
  const doc = { type: 'doc', content: CONTENT }
  const state = Y.encodeStateAsUpdate(prosemirrorJSONToYDoc(documentSchema(), doc as never, 'default'))
  // Of two letters at one place, the number of a client decides which comes first.
  const step = pick([1, -1])
  const clients = [...'XYZ'].map((name, i) => openClient(name, state, undefined, 1010 + step * i))
  const people = new Line(clients, () => 1 + below(2))
  const [mover, ...writers] = clients
  const tracking = pick(['X', 'XYZ'])
  for (const { name, editor, undoManager } of clients) {
    undoManager.captureTimeout = 0
    editor.view.hasFocus = () => true
    Object.assign(editor.storage.trackChanges, { enabled: tracking.includes(name), author: name })
  }
  const log = [`${tracking} tracking`]
  const typed: string[] = []
  const deleted = new Set<string>()
  const bold = new Set<string>()
  /** What each is about to type, letter by letter, where his caret is. */
  const under = new Map<Client, string>()
  const act = (client: Client) => {
    const { editor, name } = client
    const rest = under.get(client)
    if (rest) {
      type(editor, rest[0])
      under.set(client, rest.slice(1))
      return
    }
    const words = wordsIn(client)
    // Whoever sees both halves makes words bold, or deletes them, in that one alone.
    const hasHeard = words.length > new Set(words.map(({ word }) => word)).size
    const what = hasHeard ? 'types' : pick(['types', 'types', 'bold', 'deletes'])
    // Two who begin at one place may part each other's words.
    const own = words.filter(({ word }) => Number(word[1]) % 2 === Number(name === 'Y'))
    const { word, from, to } = pick(what === 'types' ? own : words)
    if (what !== 'types' && (bold.has(word) || deleted.has(word))) return
    log.push(`${name} ${what} ${word}`)
    select(editor, what === 'types' ? to : from, to)
    if (what === 'bold') {
      bold.add(word)
      editor.commands.toggleBold()
    } else if (what === 'deletes') {
      deleted.add(word)
      press(editor, 'Backspace')
    } else {
      typed.push(`<${name}${typed.length}>`)
      under.set(client, typed.at(-1)!)
    }
  }
  const steps = 6 + below(14)
  const moveAt = below(steps)
  let absent: Client | undefined
  for (let at = 0; at < steps; at++) {
    if (at === moveAt) {
      const [one, two] = headingsOf(mover.editor.state.doc)
      moveSection(mover.editor, two, one.pos)
      log.push('X moves')
    } else if (!absent && at < moveAt && random() < 0.1) {
      absent = pick(clients)
      people.disconnect(absent)
      log.push(`${absent.name} leaves`)
    }
    act(pick(writers))
    if (below(2)) people.tick()
  }
  for (const client of writers) while (under.get(client)) act(client)
  if (absent) people.reconnect(absent)
  people.settle()
  const end = pick(['accepts', 'rejects', 'undoes'])
  const decider = end === 'undoes' ? mover : pick(clients)
  log.push(`${decider.name} ${end}`)
  const resolve = ({ editor }: Client, accept: boolean, by = 'XYZ') =>
    resolveRevisions(
      editor,
      collectRevisions(editor.state.doc).filter(({ author }) => by.includes(author)),
      accept,
    )
  if (end === 'undoes') decider.editor.commands.undo()
  else resolve(decider, end === 'accepts', end === 'accepts' ? undefined : 'X')
  people.settle()
  resolve(mover, true)
  people.settle()
  const texts = [...new Set(clients.map(textOf))]
  const [before, after] = end === 'accepts' ? ['Two', 'One'] : ['Two', 'Three']
  const chapter = texts[0].slice(texts[0].indexOf(before), texts[0].indexOf(after))
  const boldIn = ({ editor }: Client) => {
    let words = ''
    editor.state.doc.descendants(({ text, marks }) => {
      if (marks.some(({ type }) => type.name === 'bold')) words += `${text} `
    })
    return words
  }
  const shownBold = boldIn(mover)
  const faults = [...WORDS, ...typed].filter(word => {
    const count = texts[0].split(word).length - 1
    // What both had struck out comes back with the one who moved it.
    if (deleted.has(word)) return count > Number(tracking === 'XYZ' && end !== 'accepts')
    const isBold = WORDS.includes(word) && shownBold.includes(word)
    return count !== 1 || !chapter.includes(word) || isBold !== bold.has(word)
  })
  for (const { close } of clients) close()
  return { texts, faults, log: `${seed}: ${log.join('; ')}` }
}

test('three devices write, delete and make words bold in a chapter that one of them moves, and all of that holds at its place', () => {
  const rounds = Array.from({ length: RUNS }, (_, i) => play(FIRST + i))
  expect(rounds.filter(({ texts, faults }) => texts.length > 1 || faults.length)).toEqual([])
}, 3_600_000)

test('a deleted word comes back once where first the move is taken back, and then its deletion', () => {
  const doc = { type: 'doc', content: CONTENT }
  const state = Y.encodeStateAsUpdate(prosemirrorJSONToYDoc(documentSchema(), doc as never, 'default'))
  const clients = [...'XY'].map((name, i) => openClient(name, state, undefined, 1010 + i))
  const people = new Line(clients, () => 1)
  const [mover, other] = clients
  const before = textOf(mover)
  Object.assign(mover.editor.storage.trackChanges, { enabled: true, author: 'X' })
  const { from, to } = wordsIn(other).find(({ word }) => word === 'a2')!
  select(other.editor, from, to)
  press(other.editor, 'Backspace')
  const [one, two] = headingsOf(mover.editor.state.doc)
  moveSection(mover.editor, two, one.pos)
  for (const { editor } of clients) {
    people.settle()
    editor.commands.undo()
  }
  people.settle()
  expect(clients.map(textOf)).toEqual([before, before])
  for (const { close } of clients) close()
})
