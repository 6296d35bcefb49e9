// @vitest-environment happy-dom
// Three people write the minutes of a meeting at once: they move lines and words, also each other's, delete and restyle them, write
// in them letter by letter, correct words, and take all that back, in every second round with one of them offline. What nobody
// deleted stands once, and in one piece, and no word comes back that somebody has corrected. DEVICE_RUNS tries more of them, from DEVICE_SEED on.
import { TextSelection } from '@tiptap/pm/state'
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { orphansOf } from '../../lib/orphans'
import { Line } from '../../lib/testing/line'
import { documentSchema, type NodeJson } from '../schema'
import { type Client, openClient, randomNumbers } from '../testing/clients'
import { cut, press, select } from '../testing/edits'
import { Writer } from '../testing/writer'
import { endStep } from '../undo/history'

const RUNS = Number(process.env.DEVICE_RUNS ?? 16)
const FIRST = Number(process.env.DEVICE_SEED ?? 1)
const LINES = 7
const ACTS = 5 // of each person
/** Of a hundred random rounds: two who write at one place, while a third moves it, may still part a sentence. */
const TORN = 3

beforeAll(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }))
afterAll(() => void vi.useRealTimers())

const signsOf = (n: number) => [`(${n}:`, `:${n})`]
const wordOf = (n: number) => `boxes${n}`
const START: NodeJson[] = Array.from({ length: LINES }, (_, n) => ({
  type: 'paragraph',
  content: [{ type: 'text', text: signsOf(n).join(` about ${wordOf(n)} `) }],
}))

interface Person extends Client {
  writer: Writer
  act: Generator<void> | null
  acts: number
}

interface Round {
  below: (limit: number) => number
  /** What is to stand in the end. */
  sentences: Set<string>
  /** Words that were corrected: they are to stand nowhere, unless somebody has put them back from a card. */
  corrected: Set<string>
  putBack: string[]
}

function lineWith({ editor }: Client, sign: string): { start: number; end: number } | null {
  let found: { start: number; end: number } | null = null
  editor.state.doc.descendants((node, pos) => {
    if (node.isTextblock && node.textContent.includes(sign))
      found ??= { start: pos + 1, end: pos + 1 + node.content.size }
    return !node.isTextblock
  })
  return found
}

function* write(
  { editor, writer, undo, undoManager }: Person,
  { below, sentences }: Round,
  name: string,
  sign: string,
) {
  const line = lineWith({ editor } as Client, sign)
  if (!line) return
  const place = below(3)
  select(editor, place === 1 ? line.start + 9 : line.end)
  if (place === 2) press(editor, 'Enter')
  const sentence = `<${name} says well ${name}>`
  sentences.add(sentence)
  for (let i = 0; i < sentence.length; i += 3) {
    writer.type(sentence.slice(i, i + 3))
    yield
  }
  if (below(3) || writer.inCard !== null) return
  endStep(undoManager)
  editor.commands.undo()
  yield
  yield
  // He is told when its line is gone by now.
  undo.onSkipped = () => void sentences.delete(sentence)
  if (writer.inCard === null) editor.commands.redo()
  else sentences.delete(sentence)
  undo.onSkipped = null
}

function* changeAndBack({ editor, undoManager }: Person, { below }: Round, sign: string) {
  const line = lineWith({ editor } as Client, sign)
  if (!line) return
  select(editor, line.start, line.end)
  const { commands } = editor
  const change = [
    () => commands.deleteSelection(),
    () => commands.toggleHeading({ level: 3 }),
    () => commands.toggleBulletList(),
  ]
  if (!change[below(change.length)]()) return // a heading becomes no list
  endStep(undoManager)
  for (let i = 0; i < 3; i++) yield
  commands.undo()
}

function* correct({ editor, writer }: Person, { below, corrected }: Round, name: string) {
  const word = wordOf(below(LINES))
  const line = lineWith({ editor } as Client, word)
  if (!line || writer.inCard !== null) return
  const start = line.start + editor.state.doc.textBetween(line.start, line.end).indexOf(word)
  select(editor, start, start + word.length)
  corrected.add(word)
  for (const letter of `crates${name}`) {
    writer.type(letter)
    if (below(2)) yield
  }
}

/** Takes back all that he has done since, also what he has written meanwhile. */
function* takeBack({ editor, undoManager }: Person, { sentences }: Round, steps: number) {
  while (undoManager.undoStack.length > steps) {
    yield
    yield
    const written = [...sentences].filter(sentence => editor.getText().includes(sentence))
    editor.commands.undo()
    for (const sentence of written) if (!editor.getText().includes(sentence)) sentences.delete(sentence)
  }
}

function* move(person: Person, round: Round, sign: string, other: string) {
  const { below } = round
  const { editor, undoManager } = person
  const line = lineWith(person, sign)
  const isWhole = below(2) > 0
  const next = line && TextSelection.findFrom(editor.state.doc.resolve(line.end + 1), 1, true)
  if (!line || sign === other || (isWhole && !next)) return
  const steps = undoManager.undoStack.length
  const paste = cut(editor, line.start, isWhole ? next!.from : line.end)
  endStep(undoManager)
  for (let i = below(5); i >= 0; i--) yield
  const place = lineWith(person, other)
  if (!place) {
    yield* takeBack(person, round, steps)
    return
  }
  if (!isWhole) {
    select(editor, place.end)
    press(editor, 'Enter')
  }
  paste(isWhole ? place.start : editor.state.selection.from)
  endStep(undoManager)
  if (below(3)) return
  yield
  editor.commands.undo()
  // He takes back his cut as well.
  yield* takeBack(person, round, steps)
}

function putBack({ writer }: Person, round: Round): void {
  round.putBack.push(writer.inCard ?? '')
  writer.putBack()
}

function begin(person: Person, round: Round, isAway: boolean): Generator<void> {
  const { below } = round
  if (person.writer.inCard !== null) putBack(person, round)
  endStep(person.undoManager)
  const [[sign], [other]] = [below(LINES), below(LINES)].map(signsOf)
  const kind = below(isAway ? 2 : 6)
  const name = `${person.name}${person.acts}`
  if (isAway && kind) return move(person, round, sign, other)
  if (kind < 2) return write(person, round, name, sign)
  if (kind === 5) return correct(person, round, name)
  return kind === 2 ? changeAndBack(person, round, sign) : move(person, round, sign, other)
}

const textOf = ({ editor }: Client) => editor.getText({ blockSeparator: '\n' }).replace(/\n+/g, '\n')

function play(seed: number) {
  const below = (
    random => (limit: number) =>
      Math.floor(random() * limit)
  )(randomNumbers(seed))
  const content = { type: 'doc', content: START }
  const state = Y.encodeStateAsUpdate(prosemirrorJSONToYDoc(documentSchema(), content, 'default'))
  const people = [...'ABC'].map((name, i): Person => {
    const client = openClient(name, state, undefined, 1000 + ((i + seed) % 3))
    client.undoManager.captureTimeout = Number.POSITIVE_INFINITY
    return { ...client, writer: new Writer(client), act: null, acts: 0 }
  })
  const line = new Line(people, () => below(4))
  const settle = () => {
    for (let i = 0; i < 3; i++) {
      line.settle()
      vi.runOnlyPendingTimers()
    }
  }
  const round: Round = { below, sentences: new Set(), corrected: new Set(), putBack: [] }
  const away = seed % 2 ? people[0] : null
  if (away) line.disconnect(away)
  while (people.some(({ act, acts }) => act || acts < ACTS)) {
    const person = people[below(3)]
    if (!person.act && person.acts < ACTS) {
      person.acts++
      person.act = begin(person, round, person === away)
    }
    if (person.act?.next().done) person.act = null
    line.tick()
    vi.runOnlyPendingTimers()
  }
  if (away) line.reconnect(away)
  settle()
  for (const person of people) {
    const { editor, writer, ydoc } = person
    if (writer.inCard !== null) putBack(person, round)
    settle()
    const orphans = orphansOf(ydoc)
    for (const { id, caret, text, putBack } of orphans.get()) {
      // Who sees all of it stand elsewhere lets it go.
      const signs = text?.match(/\(\d:|:\d\)|<\w+ says well \w+>/g) ?? []
      const standing = editor.getText()
      if (caret === undefined && !signs.every(sign => standing.includes(sign))) {
        round.putBack.push(text ?? '')
        putBack?.(text ?? '')
      }
      orphans.remove(id)
      settle()
    }
    writer.stop()
  }
  const [text, ...others] = people.map(textOf)
  for (const { close } of people) close()
  const lines = text.split('\n')
  const isOnce = (sign: string) => text.split(sign).length === 2
  const kept = Array.from({ length: LINES }, (_, n) => signsOf(n))
  const isWhole = (signs: string[]) => lines.some(line => signs.every(sign => line.includes(sign)))
  return {
    seed,
    text,
    isEqual: others.every(other => other === text),
    lost: kept.flat().filter(sign => !isOnce(sign)),
    back: [...round.corrected].filter(word => text.includes(word) && !round.putBack.join().includes(word)),
    torn: [
      ...kept.filter(signs => !isWhole(signs)).flat(),
      ...[...round.sentences].filter(sentence => !isOnce(sentence)),
    ],
  }
}

test('three people who move, delete and restyle lines and write in them, and take that back, lose none of them', async () => {
  const rounds: ReturnType<typeof play>[] = []
  // Lines that somebody had cut come back, and are moved by another or pasted beside themselves, before he goes on.
  // Somebody corrects a word in a line that another has pasted, and cuts once more. Two give way to each other's copies, and one of them
  // has undone his cut by then. Somebody corrects a word in a line that another moves for the second time, or brings back by an undo
  // before he has heard of that. Two have cut the same line, and one pastes it where the other has corrected it, or takes his cut back
  // where the other remakes it. Somebody corrects a word in a line that comes back by itself, as others have taken their copies of it
  // away. Somebody pastes what he had cut, and his own window has kept it for others since. Two cut the same line, one
  // pastes it and corrects a word, and the other pastes it too and takes all of that back. Two delete a line that a third has pasted
  // elsewhere, and both take that back. Somebody puts a line back that is no heading any more, and whoever had deleted it takes that back.
  const also = [
    ...[80414, 110491, 5200037, 5000001, 83000035, 51000138, 86000158, 86000218, 920000009, 771500200],
    ...[997100074, 997100198, 340000214, 2106, 35000037],
  ]
  const seeds = [...Array.from({ length: RUNS }, (_, i) => FIRST + i), ...also]
  for (const seed of seeds) {
    rounds.push(play(seed))
    const over = new Promise(done => setImmediate(done)) // closed editors would stay in memory
    vi.runOnlyPendingTimers()
    await over
  }
  expect(rounds.filter(({ isEqual, lost, back }) => !isEqual || lost.length || back.length)).toEqual([])
  const torn = rounds.slice(0, RUNS).filter(({ torn }) => torn.length)
  expect(torn.length, JSON.stringify(torn, null, 1)).toBeLessThanOrEqual(Math.ceil((RUNS * TORN) / 100))
}, 3_600_000)
