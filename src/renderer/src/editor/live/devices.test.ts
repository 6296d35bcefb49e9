// @vitest-environment happy-dom
// Three devices write, delete, restyle, sort, insert, cut, paste and undo by chance over slow and broken lines, through the
// server's own code: all end with the same document, and no word is gone that nobody deleted.
// DEVICE_RUNS tries more of them, from DEVICE_SEED on.
import type { ResolvedPos } from '@tiptap/pm/model'
import { TextSelection } from '@tiptap/pm/state'
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { expect, onTestFinished, test, vi } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../lib/testing/line'
import { documentSchema, type NodeJson } from '../schema'
import { sortTable } from '../table/commands/data'
import { watchCards } from '../testing/cards'
import { type Client, openClient, randomNumbers } from '../testing/clients'
import { cut, press, select, type } from '../testing/edits'
import { sortSelection } from '../text/tools'
import { endStep } from '../undo/history'
import { moveOutline } from '../view'

const RUNS = Number(process.env.DEVICE_RUNS ?? 12)
const FIRST = Number(process.env.DEVICE_SEED ?? 1)
const STEPS = 30

/** Every word is written once, and begins and ends with a sign of its own: halves of two make none. */
function wordOf(name: string): string {
  const sign = String.fromCharCode(0x4e00 + 100 * (name.charCodeAt(0) - 64) + Number(name.slice(1)))
  return sign + name + sign
}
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

const wordsIn = (text: string): string[] =>
  (text.match(/([\u4e00-\u9fff])[a-zA-Z]\d+\1/g) ?? []).filter(word => word === wordOf(word.slice(1, -1)))
const wordsOf = ({ editor }: Client): string[] => wordsIn(editor.getText({ blockSeparator: '\n' }))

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
const LINES: Acts = {
  heading: ({ editor }) => editor.commands.toggleHeading({ level: 2 }),
  list: ({ editor }) => editor.commands.toggleBulletList(),
  quote: ({ editor }) => editor.commands.toggleBlockquote(),
}
const TABLES: Acts = {
  row: ({ editor }) => editor.commands.addRowAfter(),
  'delete row': ({ editor }) => editor.commands.deleteRow(),
  'sort table': ({ editor }) => sortTable(editor, [{ col: 0, desc: true }], false),
  'move up': ({ editor }) => moveOutline(editor, true),
  'move down': ({ editor }) => moveOutline(editor, false),
  'sort lines': ({ editor }) => {
    const { from } = editor.state.selection
    select(editor, from, Math.min(from + 60, editor.state.doc.content.size - 1))
    sortSelection(editor, 'desc')
  },
}

/** What each has cut last. */
const clipboards = new WeakMap<Client, { words: string[]; paste: (at: number) => void }>()

/** Cut and paste are steps of their own. */
function asStep({ undoManager }: Client, act: () => void): void {
  endStep(undoManager)
  act()
  endStep(undoManager)
}

function cutOut(client: Client, from: number, to: number): void {
  const { editor } = client
  const words = wordsIn(editor.state.doc.textBetween(from, to, '\n'))
  asStep(client, () => clipboards.set(client, { words, paste: cut(editor, from, to) }))
}

const cellAround = ($pos: ResolvedPos) =>
  Array.from({ length: $pos.depth }, (_, i) => $pos.node(i + 1)).findLast(({ type }) => type.spec.tableRole)

const CUTS: Acts = {
  cut: client => {
    const { empty, from, to } = client.editor.state.selection
    if (!empty) cutOut(client, from, to)
  },
  /** A line with its end, or with the next one. */
  'cut lines': client => {
    const { doc, selection } = client.editor.state
    const { $from } = selection
    const $next = $from.depth ? TextSelection.findFrom(doc.resolve($from.after()), 1, true)?.$from : null
    if ($next && cellAround($next) === cellAround($from))
      cutOut(client, $from.start(), $from.pos % 2 ? $next.pos : $next.end())
  },
  /** Once: where the words stand by now, or a part of them, this would copy them. */
  paste: client => {
    const clipboard = clipboards.get(client)
    const standing = client.editor.getText()
    if (!clipboard || clipboard.words.some(([sign]) => standing.includes(sign))) return
    asStep(client, () => clipboard.paste(client.editor.state.selection.from))
  },
}

/** Comments on the same letters stand in no order, nor do other marks. */
const contentOf = ({ editor }: Client) =>
  JSON.stringify(editor.getJSON(), (_key, value) =>
    Array.isArray(value?.marks)
      ? { ...value, marks: value.marks.map((mark: object) => JSON.stringify(mark)).sort() }
      : value,
  )

const PASTING: Acts = { ...TEXT, ...LINES, ...CUTS }

const runTimers = () => vi.isFakeTimers() && vi.runOnlyPendingTimers()

/** Who has other lines after as many redos as undos, though nobody else has done anything meanwhile. */
function notLedBack(clients: readonly Client[], settle: () => void): string[] {
  const linesOf = ({ editor }: Client) => editor.getText({ blockSeparator: '\n' }).replace(/\n+/g, '\n')
  const isLedBack = (client: Client, most: number) => {
    const before = linesOf(client)
    const steps = Math.min(most, client.undoManager.undoStack.length)
    for (const way of ['undo', 'redo'] as const)
      for (let i = 0; i < steps; i++) {
        client.editor.commands[way]()
        settle()
      }
    return linesOf(client) === before
  }
  return clients.filter(client => ![1, 2, 4].every(steps => isLedBack(client, steps))).map(({ name }) => name)
}

function play(seed: number, acts: Acts) {
  const random = randomNumbers(seed)
  const below = (limit: number) => Math.floor(random() * limit)
  const state = Y.encodeStateAsUpdate(prosemirrorJSONToYDoc(documentSchema(), START as never, 'default'))
  const clients = [...'XYZ'].map((name, i) => openClient(name, state, undefined, 1000 + ((i + seed) % 3)))
  // The clock has no say in what is one step of undo.
  for (const { undoManager } of clients) undoManager.captureTimeout = Number.POSITIVE_INFINITY
  const line = new Line(clients, () => below(5))
  const cards = acts === PASTING ? clients.map(watchCards) : []
  /** Words that somebody has cut, with his name: they are gone until he pastes them. */
  const [cutBy, inHand] = [new Set<string>(), new Set<string>()]
  const written = new Set(wordsOf(clients[0]))
  const deleted = new Set<string>()
  const taken: string[] = []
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
    const left = wordsOf(client)
    const after = new Set(left)
    /** A word may stand twice for a moment: who changes one of them has changed it. */
    const isLeft = (word: string) =>
      left.filter(each => each === word).length >= before.filter(each => each === word).length
    if (after.has(word)) written.add(word)
    // Undo takes back what its user did, and no word of anyone else's.
    const isReplay = name === 'undo' || name === 'redo'
    for (const each of after) if (!before.includes(each)) inHand.delete(each + client.name)
    for (const each of before) {
      if ((isReplay ? after.has(each) : isLeft(each)) || deleted.has(each)) continue
      const own = each + client.name
      if (name.startsWith('cut') && clipboards.get(client)?.words.includes(each)) cutBy.add(own)
      else if (!isReplay) cutBy.delete(own)
      if (cutBy.has(own)) inHand.add(own)
      else if (isReplay && each[1] !== client.name) taken.push(`${each} by ${name} at ${step}`)
      else deleted.add(each)
    }
    log.push(`${step} ${client.name} ${name}`)
    if (random() < 0.08) {
      if (absent) line.reconnect(absent)
      else line.disconnect(client)
      absent = absent ? null : client
      log.push(absent ? `${client.name} leaves` : 'all there')
    }
    line.tick()
    runTimers()
  }
  if (absent) line.reconnect(absent)
  const settle = () => {
    for (let i = 0; i < (cards.length ? 3 : 1); i++) {
      line.settle()
      runTimers()
    }
  }
  settle()
  for (const [i, { next, stop }] of cards.entries()) {
    for (let card = next(); card; card = next()) {
      const words = wordsIn(card.text)
      const standing = wordsOf(clients[i])
      // Who sees them stand elsewhere lets them go.
      if (words.some(word => standing.includes(word))) for (const word of words) deleted.add(word)
      else card.putBack()
      settle()
    }
    stop()
  }
  const late = openClient('late', line.state())
  const [first, ...others] = [...clients, late].map(contentOf)
  const words = wordsOf(late)
  const left = new Set(words)
  const isHeld = (word: string) => clients.some(({ name }) => inHand.has(word + name))
  const lost = [...written].filter(word => !left.has(word) && !deleted.has(word) && !isHeld(word))
  const doubled = words.filter((word, at) => words.indexOf(word) < at)
  const strayed = acts === TEXT ? notLedBack(clients, settle) : []
  for (const { close } of [...clients, late]) close()
  const isEqual = others.every(other => other === first)
  // A table that stands twice for a moment leaves no empty rows. Cells may be pasted below the last row.
  const rowsMade = 3 + log.filter(entry => /[XYZ] (row|paste)$/.test(entry)).length
  const moreRows = Math.max(0, first.split('"tableRow"').length - 1 - rowsMade)
  return { isEqual, lost, doubled, taken, moreRows, strayed, log: `${seed}: ${log.join('; ')}` }
}

/** What went wrong, seed by seed. In between, timers run: closed editors would stay in memory until these are over. */
async function faultsIn(acts: Acts, also: number[] = []) {
  const faults: (ReturnType<typeof play> & { errors: unknown[] })[] = []
  // What fails in an undo or in putting lines right is only told there.
  const told = vi.spyOn(console, 'error')
  onTestFinished(() => told.mockRestore())
  for (const seed of [...Array.from({ length: RUNS }, (_, i) => FIRST + i), ...also]) {
    told.mockClear()
    const played = play(seed, acts)
    const errors = told.mock.calls.flat()
    const { isEqual, lost, doubled, taken, moreRows, strayed } = played
    if (!isEqual || [lost, doubled, taken, strayed, errors].some(found => found.length) || moreRows)
      faults.push({ ...played, errors })
    const over = new Promise(done => setTimeout(done))
    runTimers()
    await over
  }
  return faults
}

test('three devices that write, delete, restyle and undo end with the same document: no word is lost that nobody deleted, none stands there twice, and as many redos as undos lead back', async () => {
  const seeds = [
    // Somebody writes on where letters were put right.
    670231,
    // What an undo takes away was put elsewhere by others, or stood beside words that have come back elsewhere since.
    ...[51, 52, 70, 98, 108, 120, 215, 249],
    // An undo brings back only what others had put elsewhere: its redo is one press, too.
    9080,
    // A redo parts a line that an undo before it has put back into its list.
    70051,
    // A redo begins a point again in which later ones delete words, or part it. Another has parted the line above it.
    ...[400017, 400042, 400122],
    // A redo begins a point again, and the next one brings back a line that stood above it.
    7700228,
    // A redo parts a line in which another has deleted a part of a word.
    5600064,
    // An undo asks where a letter is that another undo has made of one which this step takes away.
    9100020,
    // A redo deletes again what an undo has brought back in a line that somebody else had put back without it.
    ...[82, 5500053],
    // What a step has deleted stands where others have put it: its undo is no way back to what was there before.
    ...[41000071, 41000118],
    // A point that was parted elsewhere is one again with the point above it.
    83000182,
    // An undo takes back a point with a word that another undo has found standing elsewhere.
    55000141,
    // A point that another has taken out of its list was parted before its last letter.
    612000102,
  ]
  expect(await faultsIn(TEXT, seeds)).toEqual([])
}, 3_600_000)

test('so they do when they also make headings, lists and quotes', async () => {
  const seeds = [
    // One remakes lines without connection in which another writes on, or a list in a quote in a cell.
    ...[2107, 2244, 690124],
    // An undo brings a word back in a line that is gone on the other device, or that somebody has joined to another one.
    ...[600555, 600562],
    // An undo takes a line away in which others have written, and which its user has put elsewhere since.
    5001170,
  ]
  expect(await faultsIn({ ...TEXT, ...LINES }, seeds)).toEqual([])
}, 3_600_000)

test('so they do when they also sort and change tables and move lines', async () => {
  const seeds = [
    // Two move a table in which one of them has just written, one comes back to a table that came and went, joins a line to a
    // list, or writes in a table whose rows are of different lengths.
    ...[628, 5041, 7136, 7177, 30033],
    // Several move a table, change it and take that back.
    ...[3015, 5049, 71003, 72033, 91002, 97031, 97188, 97194, 97195, 97213, 98004, 98025, 98231, 98271],
    ...[130141, 130291, 150545, 302179],
    // An undo brings a letter back in a table that gives way, or joins two lines of a table that another moves meanwhile.
    ...[1520030, 530223],
    // Three give way to each other's copies of a word. Lines go to and fro between blocks that are gone.
    ...[97167, 98174, 930008],
    // An undo takes back a copy of a list or table with what others had written in it, or had brought back.
    ...[600803, 600816],
    // A cell is taken away in a copy of a table that gives way: its column stays.
    4100133,
    // Words come back by themselves after a step of undo that has nothing to do with them.
    782222,
    // A line that has left its list comes back into it while others write beside it.
    70089,
    // One takes back that he has sorted a table, and comes back to where others have moved it.
    300522,
    // A point gets its level where the editor shows a last line that is not written yet.
    5000137,
    // An undo takes a line away in which others have written, and which its user has sorted since.
    5400068,
    // A word is typed in a row that an undo brings back, and another moves the table before he hears of it.
    33000061,
    // Three bring the same line to where it belongs by now, and it has two texts for a moment.
    72000128,
    // A redo brings a point back into a list that two have moved at once.
    715000058,
  ]
  expect(await faultsIn({ ...TEXT, ...LINES, ...TABLES }, seeds)).toEqual([])
}, 3_600_000)

test('so they do when they also cut and paste: that moves words, and whoever writes in them goes on there', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const seeds = [
    // Somebody makes a line a quote and a paragraph again before he hears that it was cut, or two write in it.
    ...[730038, 801208, 6, 730070, 801380],
    // A list item goes after words that were pasted into a cell.
    4200402,
    // One makes a list item a heading while another takes the next one out, and takes that back.
    11019,
    // A delivery empties a list item: the editor shows that only after it.
    31218,
    // Two cut the same lines, and one pastes them into a line in which the other is writing.
    5000234,
    // Another deletes a word of a line that was begun meanwhile among his words.
    83000083,
  ]
  expect(await faultsIn(PASTING, seeds)).toEqual([])
}, 3_600_000)
