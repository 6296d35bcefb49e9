// @vitest-environment happy-dom
// A chapter that one moves while changes are tracked, and others go on writing in it: no word is lost or doubled, whatever becomes of the move.
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../lib/testing/line'
import { seenDocument } from '../actions/seenDocument'
import { withoutRivals } from '../formats/seen'
import { acceptedDoc, collectRevisions, resolveRevisions } from '../review'
import { documentSchema, type NodeJson } from '../schema'
import { behind, type Client, openClient, randomNumbers } from '../testing/clients'
import { cut, press, select, type } from '../testing/edits'
import { headingsOf, moveSection } from '../view'

/**
 * Seeds run from FIRST to FIRST + RUNS - 1, so 1 to 8 by default, and only the first test below
 * uses them. The log of a failed round begins with its seed: with that as DEVICE_SEED and
 * DEVICE_RUNS at 1, the same round is played alone.
 */
const RUNS = Number(process.env.DEVICE_RUNS ?? 8)
const FIRST = Number(process.env.DEVICE_SEED ?? 1)

const wrap = (type: string, ...content: NodeJson[]): NodeJson => ({ type, content })
const line = (words: string) => wrap('paragraph', { type: 'text', text: words })
/**
 * The order matters: the spread brings the content and the type of a paragraph, and the type after
 * it turns that into a heading.
 */
const heading = (words: string): NodeJson => ({ ...line(words), type: 'heading', attrs: { level: 1 } })
const row = (...words: string[]) => wrap('tableRow', ...words.map(each => wrap('tableCell', line(each))))
/**
 * Each word is a letter and a digit and stands here once, so a round can find loss and doubling by
 * counting. The headings hold no such word. What moves is the chapter from "Two" up to "Three",
 * with a list and a table in it.
 */
const CONTENT = [
  heading('One'),
  heading('Two'),
  line('a1 a2 a3 a4'),
  wrap('bulletList', ...['b1 b2 b3', 'c1 c2 c3'].map(words => wrap('listItem', line(words)))),
  wrap('table', row('d1 d2', 'e1 e2'), row('f1 f2', 'g1 g2')),
  line('h1 h2 h3 h4'),
  heading('Three'),
]
/**
 * As textOf shows it: 'One|Two|a1 a2 a3 a4|b1 b2|Three'. Several tests take it apart by index, so
 * the order of its five blocks has to stay.
 */
const SHORT = [heading('One'), heading('Two'), line('a1 a2 a3 a4'), line('b1 b2'), heading('Three')]
/**
 * The boundary is asked for in front only: "a2!" still yields a2, but in "a2b1", where two lines
 * were joined, b1 is not found. As the pattern is global, it belongs in match and matchAll, which
 * do not depend on where an earlier search ended; test and exec would.
 */
const WORD = /\b[a-h]\d/g
const WORDS = JSON.stringify(CONTENT).match(WORD)!

/**
 * The bars make line ends visible: an empty line shows as two bars in a row, and a lost or added
 * Enter changes the text.
 */
const textOf = ({ editor }: Client) => editor.getText({ blockSeparator: '|' })

/**
 * While a tracked move is open, a word of the moved chapter is found twice, once in each half, in
 * document order. As the tests mostly move upwards, find gives the new copy and findLast the old
 * one. The positions hold until the next change of that document.
 */
function wordsIn({ editor }: Client) {
  const found: { word: string; from: number; to: number }[] = []
  editor.state.doc.descendants((node, pos) => {
    if (!node.isTextblock || node.type.name === 'heading') return
    // A block at pos 10 has its text from 11 on, so a2 in "a1 a2", at index 3, runs from 14 to 16.
    // This counts letters as positions, which holds as long as nothing but text stands before the
    // word in its line.
    for (const { 0: word, index } of node.textContent.matchAll(WORD))
      found.push({ word, from: pos + 1 + index, to: pos + 1 + index + word.length })
  })
  return found
}

/**
 * Gives the bold runs in document order with a space behind each, so a run that itself ends in a
 * space shows two.
 */
function boldIn({ editor }: Client) {
  let words = ''
  editor.state.doc.descendants(({ text, marks }) => {
    if (marks.some(({ type }) => type.name === 'bold')) words += `${text} `
  })
  return words
}

/**
 * Plays one round: X moves the chapter once, while Y and Z write, delete and make bold, and one of
 * the three may be away. Then the move is accepted, rejected or undone, whatever is still open is
 * accepted, and the result is checked against what was noted on the way.
 */
function play(seed: number) {
  // One generator feeds the whole round, also the delays of the line. A draw that is added,
  // dropped or put elsewhere changes what a seed stands for, so seeds noted earlier would play
  // other rounds.
  const random = randomNumbers(seed)
  const below = (limit: number) => Math.floor(random() * limit)
  const pick = <T>(all: readonly T[]) => all[below(all.length)]
  const doc = { type: 'doc', content: CONTENT }
  // Encoded once and given to all three, so that they begin with the very same items. Were each to
  // build the content for himself, merging would put the copies beside one another.
  const state = Y.encodeStateAsUpdate(prosemirrorJSONToYDoc(documentSchema(), doc as never, 'default'))
  // Of two letters at one place, the number of a client decides which comes first.
  const step = pick([1, -1])
  // The numbers are 1010, 1011 and 1012, or with a step of -1 they are 1010, 1009 and 1008, so X
  // has the lowest in some rounds and the highest in others.
  const clients = [...'XYZ'].map((name, i) => openClient(name, state, undefined, 1010 + step * i))
  const people = new Line(clients, () => 1 + below(2))
  const [mover, ...writers] = clients
  const tracking = pick(['X', 'XYZ'])
  for (const { name, editor, undoManager } of clients) {
    // With no time to gather changes in, each stands as an undo step of its own, so one undo of X
    // takes back the move.
    undoManager.captureTimeout = 0
    editor.view.hasFocus = () => true
    Object.assign(editor.storage.trackChanges, { enabled: tracking.includes(name), author: name })
  }
  const log = [`${tracking} tracking`]
  const typed: string[] = []
  // Both writers share these two sets. They are what the end of the round is judged by, and they
  // keep a word from being taken twice.
  const deleted = new Set<string>()
  const bold = new Set<string>()
  /** What each is about to type, letter by letter, where his caret is. */
  const under = new Map<Client, string>()
  // One call does one small thing: it types the next letter of a word that was begun, or it begins
  // something new. Between two letters the line may therefore bring in changes of the others, even
  // the move itself.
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
    // A second toggle would make the word plain again, and a deleted one cannot be judged for its
    // look. The turn is then spent without an act.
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
      // The number counts the words typed by both, so no two are alike, and the closing bracket
      // keeps <Y1> from being counted within <Y10>. Nothing is typed here yet: the caret is set,
      // and the letters follow with the next calls.
      typed.push(`<${name}${typed.length}>`)
      under.set(client, typed.at(-1)!)
    }
  }
  // Between 6 and 19 steps. The move falls on one of them, from 0 to steps - 1, so it happens
  // exactly once in a round.
  const steps = 6 + below(14)
  const moveAt = below(steps)
  let absent: Client | undefined
  for (let at = 0; at < steps; at++) {
    if (at === moveAt) {
      // Read at the moment of the move, as what the others wrote may have shifted the positions.
      // The first two headings are still One and Two, since the writers touch no heading.
      const [one, two] = headingsOf(mover.editor.state.doc)
      moveSection(mover.editor, two, one.pos)
      log.push('X moves')
    } else if (!absent && at < moveAt && random() < 0.1) {
      // At most one leaves, and only before the move, but it may be any of the three, also the one
      // who moves. He goes on working by himself and comes back when all have finished writing.
      absent = pick(clients)
      people.disconnect(absent)
      log.push(`${absent.name} leaves`)
    }
    act(pick(writers))
    // The line advances in about half of the steps, so that the writers often act on a state that
    // is already out of date.
    if (below(2)) people.tick()
  }
  // Words that were begun are typed to the end. A half of one, such as "<Y", would otherwise be
  // reported as lost.
  for (const client of writers) while (under.get(client)) act(client)
  if (absent) people.reconnect(absent)
  people.settle()
  const end = pick(['accepts', 'rejects', 'undoes'])
  // Only X can undo the move, as it stands in his own history. Accepting or rejecting can fall to
  // any of the three.
  const decider = end === 'undoes' ? mover : pick(clients)
  log.push(`${decider.name} ${end}`)
  // The author is looked up in a string of names. Accepting takes in the changes of all three;
  // rejecting names X alone, so that tracked words of Y and Z outlive the rejected move.
  const resolve = ({ editor }: Client, accept: boolean, by = 'XYZ') =>
    resolveRevisions(
      editor,
      collectRevisions(editor.state.doc).filter(({ author }) => by.includes(author)),
      accept,
    )
  if (end === 'undoes') decider.editor.commands.undo()
  else resolve(decider, end === 'accepts', end === 'accepts' ? undefined : 'X')
  people.settle()
  // After a rejection or an undo, tracked changes of the writers may still be open. They are
  // accepted, so that the text below holds no struck words.
  resolve(mover, true)
  people.settle()
  // One entry is left if all three agree. The faults are looked for in the first text alone, which
  // is enough, as a second text fails the round by itself.
  const texts = [...new Set(clients.map(textOf))]
  const [before, after] = end === 'accepts' ? ['Two', 'One'] : ['Two', 'Three']
  // Where the chapter has to stand: after an accepted move from Two up to One, otherwise from Two
  // up to Three. A word that survived but landed outside this stretch counts as a fault.
  const chapter = texts[0].slice(texts[0].indexOf(before), texts[0].indexOf(after))
  const shownBold = boldIn(mover)
  const faults = [...WORDS, ...typed].filter(word => {
    const count = texts[0].split(word).length - 1
    // What both had struck out comes back with the one who moved it.
    if (deleted.has(word)) return count > Number(tracking === 'XYZ' && end !== 'accepts')
    // The look is judged for the words of the start alone. For typed ones both sides of the
    // comparison below are false, so it does not matter whether they took on the bold of their
    // neighbour.
    const isBold = WORDS.includes(word) && shownBold.includes(word)
    return count !== 1 || !chapter.includes(word) || isBold !== bold.has(word)
  })
  for (const { close } of clients) close()
  return { texts, faults, log: `${seed}: ${log.join('; ')}` }
}

test('three devices write, delete and make words bold in a chapter that one of them moves, and all of that holds at its place', () => {
  const rounds = Array.from({ length: RUNS }, (_, i) => play(FIRST + i))
  // Compared with an empty list instead of a count, so that a failure prints the texts, the faults
  // and the log of the round. The long limit of an hour leaves room for a high DEVICE_RUNS.
  expect(rounds.filter(({ texts, faults }) => texts.length > 1 || faults.length)).toEqual([])
}, 3_600_000)

/** A line for each of these people in one text, of whom those in `tracking` have their changes tracked. */
function openFor(names: string, tracking = 'X', content = SHORT, delay = 1) {
  const doc = { type: 'doc', content }
  const state = Y.encodeStateAsUpdate(prosemirrorJSONToYDoc(documentSchema(), doc as never, 'default'))
  // The numbers rise in the order of the names, from 1010 on, and the clients come back in that
  // order. Whoever wants another winner at one place gives the names in another order, as with
  // 'ZYX' or 'XZY'.
  const clients = [...names].map((name, i) => openClient(name, state, undefined, 1010 + i))
  for (const { name, editor } of clients)
    Object.assign(editor.storage.trackChanges, { enabled: tracking.includes(name), author: name })
  return { clients, people: new Line(clients, () => delay) }
}

/**
 * Takes the first two headings as One and Two, so it is for a document in which the chapter still
 * stands at its old place. It does not settle: the others hear of the move when the test lets the
 * line run.
 */
function moveTwo({ editor }: Client) {
  const [one, two] = headingsOf(editor.state.doc)
  moveSection(editor, two, one.pos)
}

test('a deleted word comes back once where first the move is taken back, and then its deletion', () => {
  const { clients, people } = openFor('XY', 'X', CONTENT)
  const [mover, other] = clients
  const before = textOf(mover)
  const { from, to } = wordsIn(other).find(({ word }) => word === 'a2')!
  select(other.editor, from, to)
  press(other.editor, 'Backspace')
  moveTwo(mover)
  // The order of the clients is the order of the undos: first the move goes, then the deletion.
  // The first settling also brings the two together, as neither had heard of the other when he
  // acted.
  for (const { editor } of clients) {
    people.settle()
    editor.commands.undo()
  }
  people.settle()
  expect(clients.map(textOf)).toEqual([before, before])
  for (const { close } of clients) close()
})

test('words that somebody writes in the struck half of a moved line go along, also when a third one comes back who has heard of neither', () => {
  const { clients, people } = openFor('XYZ')
  const [mover, writer, absent] = clients
  people.disconnect(absent)
  moveTwo(mover)
  people.settle()
  // The last one is the old line.
  select(writer.editor, wordsIn(writer).findLast(({ word }) => word === 'a2')!.to)
  type(writer.editor, '!')
  select(absent.editor, wordsIn(absent).find(({ word }) => word === 'b1')!.to)
  type(absent.editor, '?')
  // Until here the third one knows neither the move nor the "!". His "?" was written into the old
  // b1, and it has to reach the moved line as well, as accepting takes the old one away.
  people.reconnect(absent)
  people.settle()
  resolveRevisions(mover.editor, collectRevisions(mover.editor.state.doc), true)
  people.settle()
  expect(clients.map(textOf)).toEqual(Array(3).fill('Two|a1 a2! a3 a4|b1? b2|One|Three'))
  for (const { close } of clients) close()
})

test('a word that one has struck out goes from a line that another moves without connection, also where a third has written behind it', () => {
  const { clients, people } = openFor('XYZ', 'XYZ')
  const [mover, writer, other] = clients
  people.disconnect(mover)
  moveTwo(mover)
  const { from, to } = wordsIn(other).find(({ word }) => word === 'a2')!
  select(other.editor, from, to)
  press(other.editor, 'Backspace')
  // The position was measured in the document of another, but it holds here: nothing has been
  // delivered yet, so the writer still has the text as it was.
  select(writer.editor, to)
  type(writer.editor, '!')
  people.settle()
  people.reconnect(mover)
  people.settle()
  resolveRevisions(mover.editor, collectRevisions(mover.editor.state.doc), true)
  people.settle()
  // Only a2 goes. The spaces on both sides of it stay, with the "!" between them.
  expect(clients.map(textOf)).toEqual(Array(3).fill('Two|a1 ! a3 a4|b1 b2|One|Three'))
  for (const { close } of clients) close()
})

test('a word that one makes plain while moving its line stays so where another makes the one before it bold', () => {
  const bold: NodeJson = { type: 'text', text: 'a3', marks: [{ type: 'bold' }] }
  const text = (words: string): NodeJson => ({ type: 'text', text: words })
  const mixed = wrap('paragraph', text('a1 a2 '), bold, text(' a4'))
  const { clients, people } = openFor('XY', 'X', [SHORT[0], SHORT[1], mixed, ...SHORT.slice(3)])
  const [mover, other] = clients
  people.disconnect(mover)
  moveTwo(mover)
  const plain = wordsIn(mover).find(({ word }) => word === 'a3')!
  select(mover.editor, plain.from, plain.to)
  mover.editor.commands.toggleBold()
  const { from, to } = wordsIn(other).find(({ word }) => word === 'a2')!
  // The space behind a2 is taken along, so that the new bold touches the old bold of a3. The two
  // could then be taken for one run, and a3 would come back bold in the moved line.
  select(other.editor, from, to + 1)
  other.editor.commands.toggleBold()
  people.settle()
  people.reconnect(mover)
  people.settle()
  resolveRevisions(mover.editor, collectRevisions(mover.editor.state.doc), true)
  people.settle()
  // One run "a2 " and the space that boldIn puts behind it make the two spaces. a3 is missing, as
  // the mover has made it plain.
  expect(clients.map(boldIn)).toEqual(['a2  ', 'a2  '])
  for (const { close } of clients) close()
})

test.each([
  ['a4', false, ' a2 a3 a4!'],
  ['a1', false, '! a2 a3 a4'],
  ['a1', true, '! a2 a3 a4'],
  ['a3', true, ' a2 a3! a4'],
])(
  'words that somebody writes without connection behind %s stay where another moves the line, and he has struck out one there, before that: %s',
  (word, isStruckBefore, text) => {
    const { clients, people } = openFor('ZYX', 'XYZ')
    // Here the one who writes has the lowest number and the mover the highest, the other way round
    // than in most tests of this file.
    const [writer, other, mover] = clients
    people.disconnect(writer)
    const acts = [
      () => {
        select(writer.editor, wordsIn(writer).find(each => each.word === word)!.to)
        type(writer.editor, '!')
      },
      () => {
        const { from, to } = wordsIn(writer).find(({ word }) => word === 'a1')!
        select(writer.editor, from, to)
        press(writer.editor, 'Backspace')
      },
    ]
    moveTwo(mover)
    // Either order finds its word: all three track, so a struck a1 stays in the text and can still
    // be written behind. In the rows with a1, the "!" is put right at the struck word and must
    // outlast it.
    for (const act of isStruckBefore ? acts.toReversed() : acts) act()
    people.reconnect(writer)
    people.settle()
    resolveRevisions(other.editor, collectRevisions(other.editor.state.doc), true)
    people.settle()
    expect(clients.map(textOf)).toEqual(Array(3).fill(`Two|${text}|b1 b2|One|Three`))
    for (const { close } of clients) close()
  },
)

type Acts = (one: (word: string) => Client, other: (word: string) => Client, settle: () => void) => void
const highlight = ({ editor }: Client, color: string) => editor.commands.setMark('highlight', { color })
const strikes = ({ editor }: Client) => {
  // Tracking is switched on here even in the rounds that begin without it, so that the word stays
  // visible as struck. It stays on for this person until the round ends.
  editor.storage.trackChanges.enabled = true
  press(editor, 'Backspace')
}

/** In a line in which "a3 a4" is green. Each takes a word, and then does something to it. */
test.each<[string, Acts, string]>([
  [
    'strikes out two words, and another writes behind the first',
    (one, other) => {
      strikes(one('a2'))
      const { editor } = other('a2')
      select(editor, editor.state.selection.to)
      type(editor, '!')
      strikes(one('a5'))
    },
    'a1 [a2 deletion]! [a3 a4 green] [a5 deletion]',
  ],
  [
    'highlights a word beside another colour, and the gap between them goes',
    (one, other, settle) => {
      // The other one has to see the red before he deletes the gap. He does not track, so the
      // space is really gone and the two colours touch, but they must stay two runs.
      highlight(one('a2'), 'red')
      settle()
      const { editor } = other('a2')
      const { to } = editor.state.selection
      select(editor, to, to + 1)
      press(editor, 'Backspace')
    },
    'a1 [a2 red][a3 a4 green] a5',
  ],
  [
    'makes more words green, and the last one once more',
    one => {
      // The space is coloured too, so a2 joins the green that begins at a3. Before a5 the space
      // stays plain, and so a5 is a run of its own.
      highlight(one('a2 '), 'green')
      highlight(one('a5'), 'green')
    },
    'a1 [a2 a3 a4 green] [a5 green]',
  ],
  [
    'takes the colour off one word',
    one => void one('a3').editor.commands.unsetMark('highlight'),
    'a1 a2 a3[ a4 green] a5',
  ],
  [
    'writes in a word that he has made red',
    one => {
      highlight(one('a2'), 'red')
      const { editor } = one('a2')
      // Between the "a" and the "2": what is written inside a coloured word takes on its colour.
      select(editor, editor.state.selection.to - 1)
      type(editor, '!')
    },
    'a1 [a!2 red] [a3 a4 green] a5',
  ],
])(
  'a line looks as the others have made it where one has moved it meanwhile: one %s',
  (_name, act, looks) => {
    const green = { type: 'text', text: 'a3 a4', marks: [{ type: 'highlight', attrs: { color: 'green' } }] }
    const text = (words: string): NodeJson => ({ type: 'text', text: words })
    const coloured = wrap('paragraph', text('a1 a2 '), green as NodeJson, text(' a5'))
    const above = ['One', 'more', 'lines', 'above'].map(line)
    const content = [heading('One'), ...above, heading('Two'), coloured, heading('Three')]
    const shown = ({ editor }: Client) => {
      const runs: [text: string, look: string][] = []
      // Once the chapter stands on top, child 0 is the heading and child 1 the moved line. With
      // tracking on, the struck old line is further down and is not looked at.
      editor.state.doc.child(1).forEach(({ text, marks }) => {
        // The mark for inserted text is left out, as the moved line bears it when X tracks and not
        // otherwise, and the same look is expected in both cases.
        const look = marks.flatMap(({ type, attrs }) =>
          type.name === 'insertion' ? [] : [attrs.color ?? type.name],
        )
        // Neighbours that look alike become one run, so it does not matter how the editor has
        // split the text. Looks are compared as strings: none gives an empty one, two are joined
        // by a comma.
        if (runs.at(-1)?.[1] === `${look}`) runs.at(-1)![0] += text
        else runs.push([text!, `${look}`])
      })
      return runs.map(([text, look]) => (look ? `[${text} ${look}]` : text)).join('')
    }
    for (const tracking of ['X', ''])
      for (const names of ['XYZ', 'XZY']) {
        const { clients, people } = openFor(names, tracking, content)
        const [mover] = clients
        const [one, other] = ['Y', 'Z'].map(name => clients.find(client => client.name === name)!)
        const at = (client: Client) => (word: string) => {
          const to = behind(client, word)
          select(client.editor, to - word.length, to)
          return client
        }
        people.disconnect(mover)
        moveTwo(mover)
        act(at(one), at(other), () => people.settle())
        people.reconnect(mover)
        people.settle()
        // The first two entries are equal on both sides. They are there to show in a failure which
        // case it was.
        expect([tracking, names, ...clients.map(shown)]).toEqual([tracking, names, looks, looks, looks])
        for (const { close } of clients) close()
      }
  },
)

test.each([
  ['deletes', []],
  ['deletes once more after an undo', ['undo', 'redo']],
  ['deletes behind a new line end', []],
] as const)(
  'a word that somebody %s goes also from the chapter that another moves meanwhile, and comes back with his undo',
  (what, ways) => {
    // 0 takes the mover off the line and 1 the one who deletes. He comes back only when both have
    // acted, so either way neither knows of the other.
    for (const absent of [0, 1]) {
      const { clients, people } = openFor('XY')
      const [mover, other] = clients
      // Keeps the Enter and the deletion apart: the undo further down must bring a2 back and leave
      // the new line end standing.
      other.undoManager.captureTimeout = 0
      people.disconnect(clients[absent])
      // The title of the row decides here. Without the words "line end" in it, the row would lose
      // its Enter.
      const isParted = what.includes('line end')
      if (isParted) {
        select(other.editor, wordsIn(other).find(({ word }) => word === 'a2')!.from)
        press(other.editor, 'Enter')
      }
      const { from, to } = wordsIn(other).find(({ word }) => word === 'a2')!
      select(other.editor, from, to)
      press(other.editor, 'Backspace')
      for (const way of ways) other.editor.commands[way]()
      moveTwo(mover)
      people.reconnect(clients[absent])
      people.settle()
      // This looks at what would stand if all were accepted, without changing the document, so the
      // move is still open when the deletion is undone.
      const { content } = acceptedDoc(mover.editor.getJSON())
      expect([absent, JSON.stringify(content).match(WORD)]).toEqual([absent, ['a1', 'a3', 'a4', 'b1', 'b2']])
      other.editor.commands.undo()
      people.settle()
      resolveRevisions(mover.editor, collectRevisions(mover.editor.state.doc), true)
      people.settle()
      expect([absent, ...clients.map(textOf)]).toEqual([
        absent,
        ...Array(2).fill(`Two|a1 ${isParted ? '|' : ''}a2 a3 a4|b1 b2|One|Three`),
      ])
      for (const { close } of clients) close()
    }
  },
)

test.each([
  'X undo, Y undo, X redo',
  'X undo, Y undo, Y types, X redo',
  'X undo, X redo, Y undo',
  'X undo, Y undo, X redo, Y redo, Y undo',
])('a word that somebody has deleted in a moved chapter is back where the move is done again: %s', steps => {
  // The columns say whether the mover has yet to hear of the deletion when he moves, who tracks,
  // and whether the move was undone and redone once before the word is deleted.
  for (const [isUnseen, tracking, isAgain] of [
    [true, 'X', false],
    [false, 'X', false],
    [true, 'XY', false],
    [false, 'XY', false],
    [false, 'X', true],
    [false, 'XY', true],
  ] as const) {
    const { clients, people } = openFor('XY', tracking)
    const [mover, other] = clients
    if (!isUnseen) moveTwo(mover)
    if (isAgain)
      for (const way of ['undo', 'redo'] as const) {
        people.settle()
        mover.editor.commands[way]()
      }
    people.settle()
    const { from, to } = wordsIn(other).find(({ word }) => word === 'a2')!
    select(other.editor, from, to)
    press(other.editor, 'Backspace')
    if (isUnseen) moveTwo(mover)
    people.settle()
    // The title is also the script: a name and a command per step. In each row the last step of Y
    // on his deletion is an undo, which is why a2 has to stand in the end.
    for (const step of steps.split(', ')) {
      const [name, command] = step.split(' ')
      const { editor } = clients['XY'.indexOf(name)]
      if (command === 'types') {
        // One before the end is the inside of the last block, behind "Three". The "!" makes a new
        // change in the history of Y, well away from the chapter, and is taken out of the texts
        // before they are compared.
        select(editor, editor.state.doc.content.size - 1)
        type(editor, '!')
      } else editor.commands[command as 'undo' | 'redo']()
      people.settle()
    }
    resolveRevisions(mover.editor, collectRevisions(mover.editor.state.doc), true)
    people.settle()
    const texts = clients.map(client => textOf(client).replace('!', ''))
    expect(texts, `${tracking} ${isAgain}`).toEqual(Array(2).fill('Two|a1 a2 a3 a4|b1 b2|One|Three'))
    for (const { close } of clients) close()
  }
})

test.each([true, false])(
  'a word struck out again after that was taken back stays so where the move is done again, seen before: %s',
  isSeen => {
    const { clients, people } = openFor('XY', 'XY')
    const [mover, other] = clients
    const strikes = () => {
      const { from, to } = wordsIn(other).find(({ word }) => word === 'a2')!
      select(other.editor, from, to)
      press(other.editor, 'Backspace')
    }
    const acts = [strikes, () => moveTwo(mover)]
    // Seen means that the move comes first and the word is struck in the moved chapter. The second
    // strike falls while the move is undone, and the redo must not bring back the state from
    // before it.
    for (const act of [
      ...(isSeen ? acts.reverse() : acts),
      () => mover.editor.commands.undo(),
      () => other.editor.commands.undo(),
      strikes,
      () => mover.editor.commands.redo(),
    ]) {
      act()
      people.settle()
    }
    resolveRevisions(mover.editor, collectRevisions(mover.editor.state.doc), true)
    people.settle()
    expect(clients.map(textOf)).toEqual(Array(2).fill('Two|a1  a3 a4|b1 b2|One|Three'))
    for (const { close } of clients) close()
  },
)

test.each(
  ['X', 'XY'].flatMap(tracking =>
    ['deleted, moved', 'moved, deleted', 'both at once'].map(order => [tracking, order] as const),
  ),
)(
  'words that somebody has deleted in a moved chapter and brought back stand once, whatever becomes of the move: %s tracking, %s',
  (tracking, order) => {
    for (const words of ['a2', 'a1 a2 a3 a4', 'b1'])
      for (const end of ['accepted', 'rejected', 'undone']) {
        const { clients, people } = openFor('XY', tracking)
        const [mover, other] = clients
        const deletes = () => {
          // Only the first word is looked up and the length gives the rest, so 'a1 a2 a3 a4' takes
          // the whole text of the line but not its line end.
          const { from } = wordsIn(other).find(({ word }) => word === words.slice(0, 2))!
          select(other.editor, from, from + words.length)
          press(other.editor, 'Backspace')
        }
        const acts = [deletes, () => moveTwo(mover)]
        for (const act of order.startsWith('moved') ? acts.reverse() : acts) {
          act()
          // For 'both at once' the line stands still until both have acted.
          if (order !== 'both at once') people.settle()
        }
        people.settle()
        if (end === 'undone') mover.editor.commands.undo()
        people.settle()
        other.editor.commands.undo()
        people.settle()
        resolveRevisions(mover.editor, collectRevisions(mover.editor.state.doc), end === 'accepted')
        people.settle()
        // Rejected and undone end in the same text. What Y deleted is back in each case, as his
        // undo comes after the end of an undone move but before a move is accepted or rejected.
        const text =
          end === 'accepted' ? 'Two|a1 a2 a3 a4|b1 b2|One|Three' : 'One|Two|a1 a2 a3 a4|b1 b2|Three'
        expect(clients.map(textOf), `${words} ${end}`).toEqual([text, text])
        for (const { close } of clients) close()
      }
  },
)

test.each([
  ['Two', 0, 0],
  ['Two', 0, 1],
  ['Two', 1, 0],
  ['a1', 0, 0],
  ['a1', 0, 1],
  ['a1', 1, 0],
])(
  'a chapter that two cut without its last line end, and paste into empty lines, stands once when all is accepted: from %s, %i, %i',
  (start, here, there) => {
    const places = [here, there]
    const [one, two, a, b, three] = SHORT
    const content = [one, wrap('paragraph'), line('above'), two, a, b, three, wrap('paragraph'), line('last')]
    for (const accept of [true, false]) {
      const { clients, people } = openFor('XY', 'XY', content)
      for (const [i, client] of clients.entries()) {
        const { editor } = client
        // From inside the heading or from the first word up to behind b2. The line end after b2 is
        // not cut, so the paste has to do without it.
        const from = start === 'Two' ? headingsOf(editor.state.doc)[1].pos + 1 : wordsIn(client)[0].from
        const paste = cut(editor, from, wordsIn(client).find(({ word }) => word === 'b2')!.to)
        const empty: number[] = []
        // Searched after the cut. Both track, so the cut lines still hold their struck text and
        // are not taken for empty: index 0 is the line below One, index 1 the one before the last.
        editor.state.doc.forEach((block, pos) => void (block.content.size || empty.push(pos + 1)))
        paste(empty[places[i]])
      }
      people.settle()
      resolveRevisions(clients[0].editor, collectRevisions(clients[0].editor.state.doc), accept)
      people.settle()
      const [text, same] = clients.map(textOf)
      expect(same).toBe(text)
      // The two may have pasted at different places, and which copy stays is left open. So the
      // pieces are compared sorted and without empty lines: each has to stand exactly once. A
      // rejection is stricter and must give back the start, empty lines included.
      if (accept)
        expect(text.split(/\|+/).toSorted()).toEqual(
          'One|above|Two|a1 a2 a3 a4|b1 b2|Three|last'.split('|').toSorted(),
        )
      else expect(text).toBe('One||above|Two|a1 a2 a3 a4|b1 b2|Three||last')
      for (const { close } of clients) close()
    }
  },
)

test('words that somebody makes bold stay so while another cuts their lines, tracked, and pastes them into an empty one', () => {
  const [one, two, a, b, three] = SHORT
  for (const [start, end, word] of [
    ['Two', 'b2', 'b1'],
    ['a1', 'b2', 'a2'],
    ['a1', 'Three', 'a2'],
  ]) {
    const { clients, people } = openFor('XY', 'X', [one, wrap('paragraph'), two, a, b, three])
    const [mover, other] = clients
    const { from, to } = wordsIn(other).find(each => each.word === word)!
    select(other.editor, from, to)
    other.editor.commands.toggleBold()
    // Both positions are behind their word. Going back 2, or 3 for "Two", gives the start of the
    // first, and "Three" is taken off by its whole length, so that this cut ends at the start of
    // that heading and takes in the line end before it.
    const [begin, finish] = [start, end].map(each => behind(mover, each))
    // The cut is made before the place to paste is read. As it is tracked, Two is still the second
    // heading, and one position before it lies inside the empty line above.
    cut(
      mover.editor,
      begin - 2 - Number(start === 'Two'),
      finish - (end === 'Three' ? end.length : 0),
    )(headingsOf(mover.editor.state.doc)[1].pos - 1)
    people.settle()
    resolveRevisions(mover.editor, collectRevisions(mover.editor.state.doc), true)
    people.settle()
    for (const { editor, close } of clients) {
      expect(editor.getHTML()).toContain(`<strong>${word}</strong>`)
      close()
    }
  }
})

test.each(['X', 'XY'])(
  'lines that somebody joins while another moves them are one once all is accepted: %s tracking',
  tracking => {
    const lines = [heading('One'), heading('Two'), line('a1 a2'), line('b1 b2'), heading('Three')]
    const { clients, people } = openFor('XY', tracking, lines)
    const [mover, other] = clients
    select(other.editor, wordsIn(other).find(({ word }) => word === 'b1')!.from)
    press(other.editor, 'Backspace')
    moveTwo(mover)
    people.settle()
    const open = textOf(mover)
    // Used twice on the same open state: accepted, taken back with one undo, and then rejected.
    const decide = (accept: boolean) => {
      resolveRevisions(mover.editor, collectRevisions(mover.editor.state.doc), accept)
      people.settle()
      return clients.map(textOf)
    }
    expect(decide(true)).toEqual(Array(2).fill('Two|a1 a2b1 b2|One|Three'))
    mover.editor.commands.undo()
    people.settle()
    expect(clients.map(textOf)).toEqual([open, open])
    // If Y does not track, his joining is no revision, and a rejection leaves it as it is. If he
    // does, it is rejected together with the move, and the line end comes back.
    expect(decide(false)).toEqual(Array(2).fill(`One|Two|a1 a2${tracking === 'X' ? '' : '|'}b1 b2|Three`))
    for (const { close } of clients) close()
  },
)

test.each([
  ['deletes a line', 'a1 a2 a3 a4', (editor: Client['editor']) => press(editor, 'Backspace')],
  ['deletes a word', 'a2', (editor: Client['editor']) => press(editor, 'Backspace')],
  ['makes a word bold', 'a2', (editor: Client['editor']) => editor.commands.toggleBold()],
])('what somebody takes back holds in a chapter that another has moved since: he %s', (_what, words, act) => {
  // -1 leaves both on the line, 0 takes off the mover, 1 the other. In none of them does the line
  // settle between the act and the move.
  for (const [tracking, absent] of ['X', 'XY'].flatMap(who => [-1, 0, 1].map(i => [who, i] as const))) {
    const { clients, people } = openFor('XY', tracking)
    const [mover, other] = clients
    if (absent >= 0) people.disconnect(clients[absent])
    const { from } = wordsIn(other).find(({ word }) => word === words.slice(0, 2))!
    select(other.editor, from, from + words.length)
    act(other.editor)
    moveTwo(mover)
    if (absent >= 0) people.reconnect(clients[absent])
    people.settle()
    other.editor.commands.undo()
    people.settle()
    resolveRevisions(mover.editor, collectRevisions(mover.editor.state.doc), true)
    people.settle()
    const texts = clients.map(textOf)
    expect(texts, `${tracking} ${absent}`).toEqual(Array(2).fill('Two|a1 a2 a3 a4|b1 b2|One|Three'))
    expect(mover.editor.getHTML()).not.toContain('<strong')
    for (const { close } of clients) close()
  }
})

// Four orders, settled or not, with three pairs of tracking and writer: Y and Z where X alone
// tracks, and only Z where Y tracks too. The word is thus never a tracked one, and no decision
// about revisions may take it away.
test.each(
  ['parted, typed, moved', 'moved, parted, typed', 'moved, typed, parted', 'parted, moved, typed'].flatMap(
    order =>
      [true, false].flatMap(settles =>
        ['X', 'XY'].flatMap(tracking =>
          ['Y', 'Z']
            .map(by => [order, settles, tracking, by] as const)
            .filter(([, , tracking, by]) => !tracking.includes(by)),
        ),
      ),
  ),
)(
  'a word typed into a line that another parts stays whatever becomes of the move: %s, settled: %s, tracking: %s, typed by %s',
  (order, settles, tracking, by) => {
    const { clients, people } = openFor('XYZ', tracking)
    const [mover, parter] = clients
    const writer = clients.find(({ name }) => name === by)!
    const steps: Record<string, () => void> = {
      parted: () => {
        select(parter.editor, wordsIn(parter).find(({ word }) => word === 'a3')!.from)
        press(parter.editor, 'Enter')
      },
      typed: () => {
        select(writer.editor, wordsIn(writer).find(({ word }) => word === 'a2')!.from)
        for (const letter of 'new ') type(writer.editor, letter)
      },
      moved: () => moveTwo(mover),
    }
    for (const step of order.split(', ')) {
      steps[step]()
      if (settles) people.settle()
    }
    people.settle()
    const before = textOf(mover)
    const rejected = 'One|Two|a1 new a2 |a3 a4|b1 b2|Three'
    // Rejecting comes twice on purpose: after each decision an undo has to give back the open
    // state so fully that the next decision, also the same one once more, works as on the first
    // day.
    const outcomes = [
      [false, rejected],
      [false, rejected],
      [true, 'Two|a1 new a2 |a3 a4|b1 b2|One|Three'],
    ] as const
    for (const [accept, text] of outcomes) {
      const ofMover = collectRevisions(mover.editor.state.doc).filter(({ author }) => author === 'X')
      resolveRevisions(mover.editor, ofMover, accept)
      people.settle()
      expect(clients.map(textOf)).toEqual(Array(3).fill(text))
      mover.editor.commands.undo()
      people.settle()
      expect(clients.map(textOf)).toEqual(Array(3).fill(before))
    }
    for (const { close } of clients) close()
  },
)

test('words on both sides of an Enter in a moved line go back with it when the move is rejected', () => {
  const { clients, people } = openFor('XY')
  const [mover, other] = clients
  moveTwo(mover)
  people.settle()
  // The first a3 is in the new half, which a rejection takes away. Both "left" and "right", and
  // the Enter between them, must have reached the old line by then.
  select(other.editor, wordsIn(other).find(({ word }) => word === 'a3')!.from)
  for (const letter of 'left') type(other.editor, letter)
  press(other.editor, 'Enter')
  for (const letter of 'right ') type(other.editor, letter)
  people.settle()
  resolveRevisions(mover.editor, collectRevisions(mover.editor.state.doc), false)
  people.settle()
  expect(clients.map(textOf)).toEqual(Array(2).fill('One|Two|a1 a2 left|right a3 a4|b1 b2|Three'))
  for (const { close } of clients) close()
})

test.each(
  ['X', 'XY'].flatMap(tracking =>
    [-1, 0, 1].flatMap(absent =>
      [[], ['undo'], ['undo', 'redo']].map(then => [tracking, absent, then] as const),
    ),
  ),
)(
  'an Enter in a chapter that another is moving stands once the move is accepted: %s tracking, absent: %s, then %j',
  (tracking, absent, then) => {
    const { clients, people } = openFor('XY', tracking)
    const [mover, other] = clients
    if (absent >= 0) people.disconnect(clients[absent])
    select(other.editor, wordsIn(other).find(({ word }) => word === 'a3')!.from)
    press(other.editor, 'Enter')
    moveTwo(mover)
    if (absent >= 0) people.reconnect(clients[absent])
    people.settle()
    for (const each of then) {
      other.editor.commands[each as 'undo' | 'redo']()
      people.settle()
    }
    resolveRevisions(mover.editor, collectRevisions(mover.editor.state.doc), true)
    people.settle()
    // The last command decides: after an undo the line is whole, after a redo or with no command
    // it is parted. The space before a3 stays at the end of the first part.
    const lines = then.at(-1) === 'undo' ? 'a1 a2 a3 a4' : 'a1 a2 |a3 a4'
    expect(clients.map(textOf)).toEqual(Array(2).fill(`Two|${lines}|b1 b2|One|Three`))
    for (const { close } of clients) close()
  },
)

test.each([
  [true, 'Two|a1 new|b1 b2|One|Three'],
  [false, 'One|Two|a1 new|b1 b2|Three'],
])(
  'a word goes with its line also where the halves of that have become unlike each other, accepted: %s',
  (accept, text) => {
    const { clients, people } = openFor('XY', 'XY')
    const [mover, other] = clients
    const [first, , last] = ['a2', 'a3', 'a4'].map(word => wordsIn(other).find(each => each.word === word)!)
    select(other.editor, first.from, last.to)
    press(other.editor, 'Backspace')
    people.settle()
    moveTwo(mover)
    people.settle()
    // Into the half that goes.
    const places = wordsIn(other).filter(({ word }) => word === 'a1')
    // The first a1 is in the new half, the second in the old one. Accepting removes the old half,
    // so the word is written there, and rejecting the other way round. One further is behind the
    // space that was left when a2 to a4 were struck.
    select(other.editor, places[accept ? 1 : 0].to + 1)
    for (const letter of 'new') type(other.editor, letter)
    people.settle()
    const ofMover = collectRevisions(mover.editor.state.doc).filter(({ author }) => author === 'X')
    // First the move alone is decided, then whatever is left is accepted: the strike and the word
    // of Y, who tracks as well.
    resolveRevisions(mover.editor, ofMover, accept)
    resolveRevisions(mover.editor, collectRevisions(mover.editor.state.doc), true)
    people.settle()
    expect(clients.map(textOf)).toEqual([text, text])
    for (const { close } of clients) close()
  },
)

/** What one does while another writes in his chapter, and what stands there once all is accepted; `L` is the line written in. */
const WAYS: [string, string][] = [
  ['cut, paste', 'Two|L|b1 b2|One|Three'],
  ['cut, paste, paste', 'Two|a1 a2 a3 a4|b1 b2|Two|L|b1 b2|One|Three'],
  ['cut, paste, undo, undo', 'One|Two|L|b1 b2|Three'],
  ['cut, paste, undo, undo, redo, redo', 'Two|L|b1 b2|One|Three'],
  ['cut, undo, paste', 'Two|a1 a2 a3 a4|b1 b2|One|Two|L|b1 b2|Three'],
]

test.each(WAYS)('a chapter that was cut and pasted keeps what others write in it: %s', (steps, accepted) => {
  const acts: [string, (editor: Client['editor']) => void][] = [
    [
      'a1 a2 new a3 a4',
      editor => {
        for (const letter of 'new ') type(editor, letter)
      },
    ],
    ['a1 a2 |a3 a4', editor => press(editor, 'Enter')],
  ]
  for (const [written, act] of acts)
    for (const [tracking, isAbsent, accept] of ['X', 'XY'].flatMap(who =>
      [false, true].flatMap(away => [false, true].map(accept => [who, away, accept] as const)),
    )) {
      const { clients, people } = openFor('XY', tracking)
      const [mover, other] = clients
      // Makes the cut and the paste two undo steps, which the rows with two undos and two redos
      // count on.
      for (const { undoManager } of clients) undoManager.captureTimeout = 0
      if (isAbsent) people.disconnect(other)
      select(other.editor, wordsIn(other).find(({ word }) => word === 'a3')!.from)
      act(other.editor)
      let paste: (at: number) => void
      for (const step of steps.split(', ')) {
        // Read anew for each step, as each shifts the headings. For a second paste, the first
        // heading is the Two that was pasted before, so the second copy lands above the first, and
        // the written line is expected in the lower one.
        const [one, two, three] = headingsOf(mover.editor.state.doc)
        // From inside Two to inside Three, so the line end before Three goes along. The function
        // that comes back is kept over the steps, as it may be called twice or after an undo of
        // the cut.
        if (step === 'cut') paste = cut(mover.editor, two.pos + 1, three.pos + 1)
        else if (step === 'paste') paste!(one.pos + 1)
        else mover.editor.commands[step as 'undo' | 'redo']()
        if (!isAbsent) people.settle()
      }
      if (isAbsent) people.reconnect(other)
      people.settle()
      const ofMover = collectRevisions(mover.editor.state.doc).filter(({ author }) => author === 'X')
      resolveRevisions(mover.editor, ofMover, accept)
      resolveRevisions(mover.editor, collectRevisions(mover.editor.state.doc), true)
      people.settle()
      // Whatever was done, a rejection gives back one chapter at its old place, with what the
      // other has written in it.
      const text = (accept ? accepted : 'One|Two|L|b1 b2|Three').replace('L', written)
      expect(clients.map(textOf), `${tracking} ${isAbsent} ${accept}`).toEqual([text, text])
      for (const { close } of clients) close()
    }
})

test.each([
  ['One', 'a1 a2 new words a3 a4One|Two||b1 b2|Three'],
  ['Three', 'One|Two||b1 b2|a1 a2 new words a3 a4Three'],
])(
  'the words of a line that one cuts, tracked, and pastes before "%s" take along what another writes there all the while',
  (place, accepted) => {
    for (const tracking of ['X', 'XY'])
      for (const [delay, end] of [0, 1, 3].flatMap(delay =>
        ['accepts', 'rejects', 'undoes'].map(end => [delay, end] as const),
      )) {
        const { clients, people } = openFor('XY', tracking, SHORT, delay)
        const [mover, other] = clients
        // So that two undos further down take back first the paste and then the cut.
        mover.undoManager.captureTimeout = 0
        other.editor.view.hasFocus = () => true
        const write = (words: string) => {
          for (const letter of words) {
            // The line moves on after each letter, and with a delay of 0, 1 or 3 the cut and the
            // paste reach the writer at different points of his word. In all he writes "new words
            // " in three parts.
            type(other.editor, letter)
            people.tick()
          }
        }
        const [first, last] = ['a1', 'a4'].map(name => wordsIn(mover).find(({ word }) => word === name)!)
        select(other.editor, wordsIn(other).find(({ word }) => word === 'a3')!.from)
        write('n')
        const paste = cut(mover.editor, first.from, last.to)
        write('ew wo')
        const heading = headingsOf(mover.editor.state.doc).find(({ text }) => text === place)!
        // Inside the heading, at its beginning. Text without a line end joins the heading there,
        // hence "a4One", and the cut line stays behind empty, hence "Two||b1".
        paste(heading.pos + 1)
        write('rds ')
        people.settle()
        const ofMover = collectRevisions(mover.editor.state.doc).filter(({ author }) => author === 'X')
        if (end !== 'undoes') resolveRevisions(mover.editor, ofMover, end === 'accepts')
        else for (let i = 0; i < 2; i++) mover.editor.commands.undo()
        people.settle()
        resolveRevisions(mover.editor, collectRevisions(mover.editor.state.doc), true)
        people.settle()
        const text = end === 'accepts' ? accepted : 'One|Two|a1 a2 new words a3 a4|b1 b2|Three'
        expect(clients.map(textOf), `${tracking} ${delay} ${end}`).toEqual([text, text])
        for (const { close } of clients) close()
      }
  },
)

test('devices come to rest where a moved list is accepted in which somebody has begun an empty point', () => {
  const list = wrap('bulletList', ...['b1 b2', 'c1 c2'].map(words => wrap('listItem', line(words))))
  const lines = [heading('One'), heading('Two'), line('a1 a2'), list, line('d1'), heading('Three')]
  const doc = { type: 'doc', content: lines }
  const state = Y.encodeStateAsUpdate(prosemirrorJSONToYDoc(documentSchema(), doc as never, 'default'))
  const clients = [...'XYZ'].map((name, i) => openClient(name, state, undefined, 1010 - i))
  const people = new Line(clients, () => 1)
  for (const { name, editor } of clients) {
    editor.view.hasFocus = () => true
    Object.assign(editor.storage.trackChanges, { enabled: true, author: name })
  }
  const [mover, decider, other] = clients
  moveTwo(mover)
  // An Enter at the end of the first point begins an empty one in the old list, which the others
  // do not know of yet.
  select(other.editor, wordsIn(other).find(({ word }) => word === 'b2')!.to)
  press(other.editor, 'Enter')
  people.settle()
  resolveRevisions(decider.editor, collectRevisions(decider.editor.state.doc), true)
  let changes = 0
  // If two devices kept correcting each other, settling might not end. The count turns that into
  // an error after 500 changes at the mover.
  mover.ydoc.on('afterTransaction', () => {
    if (++changes > 500) throw new Error('They go on answering each other')
  })
  people.settle()
  expect(new Set(clients.map(textOf)).size).toBe(1)
  for (const { close } of clients) close()
})

const PARTS = ['a1 a2', 'b1 b2', 'c1 c2'].map(line)
const PLACE = heading('Place')

/** Drags what stands there to another place. */
function drag({ view }: Client['editor'], from: number, to: number): (at: number) => void {
  // The document and the transaction are those of the moment when the drag begins. The function
  // that comes back is therefore good for one call, with no other change of the editor in between.
  const { doc, tr } = view.state
  return at => {
    tr.delete(from, to)
    // The place is given as it was before the deletion and is carried over: with 5 to 9 taken out,
    // 20 becomes 16. Unlike a cut and a paste, both halves go out in one transaction, marked as a
    // drop.
    const place = tr.mapping.map(at)
    view.dispatch(tr.replaceRange(place, place, doc.slice(from, to)).setMeta('uiEvent', 'drop'))
  }
}

test.each(
  ['b1', 'b2', 'c1', 'c2'].flatMap(last =>
    [cut, drag].flatMap(move =>
      ['nothing', 'seen words', 'unseen words'].map(written => [last, move.name, written, move] as const),
    ),
  ),
)(
  'the beginning of a line stays where it is when the rest of that is moved: up to %s by %s, another writes %s there',
  (last, _name, written, move) => {
    for (const content of [PARTS, [wrap('table', wrap('tableRow', wrap('tableCell', ...PARTS)))]]) {
      const { clients, people } = openFor('XY', 'X', [...content, PLACE])
      const [mover, other] = clients
      // A name that is no such word, here "Place", leads to the beginning of the first heading.
      const placeIn = (client: Client, name: string) =>
        wordsIn(client).find(({ word }) => word === name)?.from ??
        headingsOf(client.editor.state.doc)[0].pos + 1
      const write = () => {
        select(other.editor, placeIn(other, 'a1'))
        for (const letter of 'new ') type(other.editor, letter)
        // The caret leaves the line, so that it does not stand at the border of what is moved.
        select(other.editor, placeIn(other, 'Place'))
      }
      if (written === 'seen words') write()
      people.settle()
      if (written === 'unseen words') write()
      // The place is read after the first call. A cut has been made by then, a drag has changed
      // nothing yet, and the position fits either way.
      move(mover.editor, placeIn(mover, 'a2'), placeIn(mover, last))(placeIn(mover, 'Place'))
      people.settle()
      const open = textOf(mover)
      const words = ['a2', 'b1', 'b2', 'c1', 'c2']
      // This also shortens the list of words. Up to b2, it takes out a2 and b1 and leaves b2, c1
      // and c2. Accepted, the order is then a1 b2 c1 c2 a2 b1 Place.
      const moved = words.splice(0, words.indexOf(last))
      const first = written === 'nothing' ? ['a1'] : ['new', 'a1']
      const rejected = [false, [...first, ...moved, ...words, 'Place']] as const
      const accepted = [true, [...first, ...words, ...moved, 'Place']] as const
      // After each decision one undo has to bring back the open state, and the second rejection
      // shows that accepting in between has left no trace.
      for (const [accept, expected] of [rejected, accepted, rejected]) {
        resolveRevisions(mover.editor, collectRevisions(mover.editor.state.doc), accept)
        people.settle()
        for (const client of clients) expect(textOf(client).match(/\w\w+/g)).toEqual(expected)
        mover.editor.commands.undo()
        people.settle()
        expect(clients.map(textOf)).toEqual([open, open])
      }
      for (const { close } of clients) close()
    }
  },
)

test.each([
  ['new', 0, 'Two|a1 new a3 a4|b1 b2|One|Two|a1 a2 a3 a4|b1 b2|Three'],
  ['old', 1, 'Two|a1 a2 a3 a4|b1 b2|One|Two|a1 new a3 a4|b1 b2|Three'],
])(
  'where both halves of a move are kept, a word put in place of another stays in the %s one',
  (_half, at, text) => {
    const { clients, people } = openFor('XY')
    const [mover] = clients
    const { editor } = mover
    const decide = (accept: boolean, kinds = 'ins, del') => {
      const all = collectRevisions(editor.state.doc)
      resolveRevisions(
        editor,
        all.filter(({ kind }) => kinds.includes(kind)),
        accept,
      )
      people.settle()
    }
    moveTwo(mover)
    people.settle()
    // The strikes are rejected and the insertions accepted, so both halves become plain text. From
    // here on they are two separate chapters, and a change in one must not be carried to the
    // other.
    decide(false, 'del')
    decide(true, 'ins')
    const { from, to } = wordsIn(mover).filter(({ word }) => word === 'a2')[at]
    select(editor, from, to)
    for (const letter of 'new') type(editor, letter)
    people.settle()
    decide(true)
    expect(clients.map(textOf)).toEqual([text, text])
    for (const { close } of clients) close()
  },
)

test('lines that were kept where they had been stay apart when something else is taken back', () => {
  const { clients, people } = openFor('XY')
  const [mover] = clients
  const { editor } = mover
  moveTwo(mover)
  people.settle()
  const struck = collectRevisions(editor.state.doc).filter(({ kind }) => kind === 'del')
  // Only the strikes are decided, and the insertions stay open. The old chapter is plain again,
  // and the undo of a later deletion in it must not tie it to the new one once more.
  resolveRevisions(editor, struck, false)
  people.settle()
  const { from, to } = wordsIn(mover).at(-1)!
  select(editor, from, to)
  press(editor, 'Backspace')
  people.settle()
  editor.commands.undo()
  people.settle()
  resolveRevisions(editor, collectRevisions(editor.state.doc), true)
  people.settle()
  const text = 'Two|a1 a2 a3 a4|b1 b2|One|Two|a1 a2 a3 a4|b1 b2|Three'
  expect(clients.map(textOf)).toEqual([text, text])
  for (const { close } of clients) close()
})

test('lines that end alike keep their last letters when a move is accepted, taken back and rejected', () => {
  const { clients } = openFor('X', 'X', [heading('Top'), ...PARTS, PLACE])
  const [mover] = clients
  const { editor } = mover
  const before = textOf(mover)
  const [from, to] = ['a2', 'c1'].map(name => wordsIn(mover).find(({ word }) => word === name)!.from)
  // From a2 up to c1 over two line ends. What is left of the first line and the start of the third
  // become "a1 c1 c2", and "a2" and "b1 b2" go before Place as lines of their own.
  cut(editor, from, to)(headingsOf(editor.state.doc)[1].pos + 1)
  resolveRevisions(editor, collectRevisions(editor.state.doc), true)
  expect(textOf(mover)).toBe('Top|a1 c1 c2|a2|b1 b2|Place')
  editor.commands.undo()
  resolveRevisions(editor, collectRevisions(editor.state.doc), false)
  expect(textOf(mover)).toBe(before)
  mover.close()
})

test.each([
  ['moves it too', 0],
  ['takes a point out of its list', 2],
])('a chapter that one moves while another %s stands once when all is accepted', (_what, presses) => {
  const point = (words: string) => wrap('listItem', line(words))
  const list = wrap('bulletList', point('b1 b2'), point('c1 c2'))
  for (const turned of [false, true]) {
    const lines = [heading('One'), heading('Two'), line('a1 a2'), list, line('d1 d2'), heading('Three')]
    const { clients, people } = openFor('XY', 'XY', lines)
    // The second pass swaps the roles, so that the mover has the higher number once as well.
    const [mover, other] = turned ? clients.toReversed() : clients
    // No presses means that the other one moves the same chapter himself. Otherwise he stands at
    // the beginning of c1 and goes back twice.
    if (presses) select(other.editor, wordsIn(other).find(({ word }) => word === 'c1')!.from)
    else moveTwo(other)
    for (let i = 0; i < presses; i++) press(other.editor, 'Backspace')
    moveTwo(mover)
    people.settle()
    const open = textOf(mover)
    // Read while all is still open: although two copies may stand in the document, each word has
    // to come out once and in its order.
    const sent = JSON.stringify(acceptedDoc(withoutRivals(seenDocument(mover.editor))))
    expect(sent.match(WORD)).toEqual(['a1', 'a2', 'b1', 'b2', 'c1', 'c2', 'd1', 'd2'])
    resolveRevisions(mover.editor, collectRevisions(mover.editor.state.doc), true)
    people.settle()
    // Several bars are taken as one, so empty lines that are left over do not count here.
    const accepted = clients.map(client => textOf(client).replace(/\|+/g, '|'))
    expect(accepted).toEqual(Array(2).fill('Two|a1 a2|b1 b2|c1 c2|d1 d2|One|Three'))
    mover.editor.commands.undo()
    people.settle()
    expect(clients.map(textOf)).toEqual([open, open])
    for (const { close } of clients) close()
  }
})

test('a word struck out in a point that leaves its list goes with the chapter that somebody moves meanwhile without connection', () => {
  const list = wrap('bulletList', ...['b1 b2', 'c1 c2'].map(words => wrap('listItem', line(words))))
  const { clients, people } = openFor('XY', 'XY', [heading('One'), heading('Two'), list, heading('Three')])
  const [mover, other] = clients
  people.disconnect(mover)
  const { from, to } = wordsIn(other).find(({ word }) => word === 'c2')!
  select(other.editor, from, to)
  press(other.editor, 'Backspace')
  // Back to the beginning of the point. The struck c2 lies behind it and shifts nothing, and the
  // second Backspace takes the point out of its list.
  select(other.editor, from - 'c1 '.length)
  press(other.editor, 'Backspace')
  moveTwo(mover)
  people.reconnect(mover)
  people.settle()
  resolveRevisions(mover.editor, collectRevisions(mover.editor.state.doc), true)
  people.settle()
  const accepted = clients.map(client => textOf(client).replace(/\|+/g, '|'))
  expect(accepted).toEqual(Array(2).fill('Two|b1 b2|c1 |One|Three'))
  for (const { close } of clients) close()
})

test('a move that was accepted is taken back whole, with nothing left struck out, and done again', () => {
  const { clients, people } = openFor('XY')
  const [mover] = clients
  const { editor } = mover
  const shown = () => {
    people.settle()
    // The number of open revisions is compared too: a strike that stays behind would not change
    // the text and would otherwise go unnoticed.
    return clients.map(client => [textOf(client), collectRevisions(client.editor.state.doc).length])
  }
  const states = [shown()]
  moveTwo(mover)
  states.push(shown())
  resolveRevisions(editor, collectRevisions(editor.state.doc), true)
  states.push(shown())
  const [before, open, accepted] = states
  for (const [command, state] of [
    ['undo', open],
    ['undo', before],
    ['redo', open],
    ['redo', accepted],
    ['undo', open],
  ] as const) {
    editor.commands[command]()
    expect(shown()).toEqual(state)
  }
  for (const { close } of clients) close()
})

test.each([
  ['makes it bold', 'toggleBold'],
  ['strikes it out', ''],
])(
  'what somebody takes back holds where another has parted the line and moved its chapter since: he %s',
  (_what, command) => {
    for (const absent of [-1, 0, 1]) {
      const { clients, people } = openFor('XY', 'XY')
      const [mover, other] = clients
      // With both on the line they hear of each step. With one of them away, nothing is delivered
      // until all three steps are done.
      const settle = () => absent < 0 && people.settle()
      if (absent >= 0) people.disconnect(clients[absent])
      const { from, to } = wordsIn(other).find(({ word }) => word === 'a3')!
      select(other.editor, from, to)
      if (command) other.editor.commands.toggleBold()
      else press(other.editor, 'Backspace')
      settle()
      // The Enter is made untracked, so it is a plain change and no revision. Tracking comes back
      // on before the move, which has to be open for the rest of the test.
      mover.editor.storage.trackChanges.enabled = false
      select(mover.editor, wordsIn(mover).find(({ word }) => word === 'a2')!.from)
      press(mover.editor, 'Enter')
      mover.editor.storage.trackChanges.enabled = true
      settle()
      moveTwo(mover)
      if (absent >= 0) people.reconnect(clients[absent])
      people.settle()
      other.editor.commands.undo()
      people.settle()
      resolveRevisions(mover.editor, collectRevisions(mover.editor.state.doc), true)
      people.settle()
      expect(clients.map(textOf), `${absent}`).toEqual(Array(2).fill('Two|a1 |a2 a3 a4|b1 b2|One|Three'))
      expect(mover.editor.getHTML(), `${absent}`).not.toContain('<strong')
      for (const { close } of clients) close()
    }
  },
)

test('text keeps its look where somebody deletes the heading above it while another moves both', () => {
  for (const turned of [false, true]) {
    const lines = [heading('One'), heading('Two'), { ...heading('Sub'), attrs: { level: 2 } }, line('a1 a2')]
    const { clients, people } = openFor('XY', 'XY', [...lines, heading('Three')])
    const [mover, other] = turned ? clients.toReversed() : clients
    const sub = headingsOf(other.editor.state.doc)[2].pos + 1
    // The 2 are the end of the heading and the beginning of the next line. The deletion thus joins
    // the two, and "a1 a2" must still be a paragraph afterwards.
    select(other.editor, sub, sub + 'Sub'.length + 2)
    press(other.editor, 'Backspace')
    moveTwo(mover)
    people.settle()
    resolveRevisions(mover.editor, collectRevisions(mover.editor.state.doc), true)
    people.settle()
    for (const { editor, close } of clients) {
      // Empty blocks that are left over are not looked at.
      const shown = editor.state.doc.children.filter(({ childCount }) => childCount)
      const looks = shown.map(({ type, textContent }) => `${type.name} ${textContent}`)
      expect(looks).toEqual(['heading Two', 'paragraph a1 a2', 'heading One', 'heading Three'])
      close()
    }
  }
})

test('no word is torn where two people sort the same lines at once', () => {
  const words = ['pear', 'apple', 'fig', 'grape']
  const { clients, people } = openFor('XY', 'XY', [...words.map(line), heading('End')])
  for (const { editor } of clients) {
    const { doc, tr, schema } = editor.state
    const sorted = words.toSorted().map(word => schema.node('paragraph', null, schema.text(word)))
    // The place where the last heading begins, so all lines before it are replaced at once and the
    // heading is left alone. Both do this before either hears of the other.
    const end = doc.content.size - doc.lastChild!.nodeSize
    editor.view.dispatch(tr.replaceWith(0, end, sorted))
  }
  people.settle()
  resolveRevisions(clients[0].editor, collectRevisions(clients[0].editor.state.doc), true)
  people.settle()
  const texts = clients.map(textOf)
  expect(texts[1]).toBe(texts[0])
  const left = texts[0].split('|')
  // As sets, the order and doubled lines do not matter. What must not appear is a piece of a word
  // or a line of two words, and none may be missing.
  expect(new Set(left)).toEqual(new Set([...words, 'End']))
  for (const { close } of clients) close()
})

test('a table and a page break stand once where two people move their chapter at once', () => {
  const table = wrap('table', row('d1', 'e1'), row('f1', 'g1'))
  const pageBreak: NodeJson = { type: 'pageBreak' }
  for (const chapter of [
    [table, line('a1')],
    [line('a1'), pageBreak],
    [line('a1'), table, pageBreak],
  ]) {
    const lines = [heading('One'), heading('Two'), ...chapter, heading('Three')]
    const { clients, people } = openFor('XY', 'XY', lines)
    const [mover] = clients
    for (const client of clients) moveTwo(client)
    people.settle()
    const open = textOf(mover)
    // Types are compared, as a page break has no text that textOf could show. They have to come
    // once and in this order, both in what is read out while the moves are open and after
    // accepting.
    const expected = ['heading', ...chapter.map(({ type }) => type), 'heading', 'heading']
    const sent = acceptedDoc(withoutRivals(seenDocument(mover.editor)))
    expect(sent.content!.map(({ type }) => type)).toEqual(expected)
    resolveRevisions(mover.editor, collectRevisions(mover.editor.state.doc), true)
    people.settle()
    for (const { editor } of clients)
      expect(editor.state.doc.children.map(({ type }) => type.name)).toEqual(expected)
    mover.editor.commands.undo()
    people.settle()
    expect(clients.map(textOf)).toEqual([open, open])
    for (const { close } of clients) close()
  }
})
