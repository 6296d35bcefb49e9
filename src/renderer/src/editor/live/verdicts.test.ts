// @vitest-environment happy-dom
// Tracked changes on which several people decide: accepted, rejected or open as a whole.
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { orphansOf } from '../../lib/orphans'
import { Line } from '../../lib/testing/line'
import { placesOf } from '../positions/objectPositions'
import { collectRevisions, decideInNotes, resolveRevisions, resolveAll as resolveText } from '../review'
import { documentSchema, type NodeJson, noteRevisions, withNoteRevisions } from '../schema'
import { behind, type Client, openClient, randomNumbers } from '../testing/clients'
import { press, select, type } from '../testing/edits'
import { decisionsOf } from '../undo/decisions'
import { asOneStep } from '../undo/steps'
import { headingsOf, moveSection } from '../view'

const stamp = { author: 'ليلى', date: '2026-01-01T10:00:00Z' }
/**
 * With no marks named, the list of marks is empty. Otherwise the one stamp serves as attributes
 * for each of them, "bold" included.
 */
const text = (text: string, ...marks: string[]): NodeJson => ({
  type: 'text',
  text,
  marks: marks.map(type => ({ type, attrs: stamp })),
})
const line = (...content: NodeJson[]): NodeJson => ({ type: 'paragraph', content })

/**
 * While it is open, "ten" and "twenty" both stand in the text, which reads "The price is tentwenty
 * dollars." Accepting takes "ten" away and leaves "twenty"; rejecting does the opposite.
 */
const PRICE = line(
  text('The price is '),
  text('ten', 'deletion'),
  text('twenty', 'insertion'),
  text(' dollars.'),
)

/**
 * One letter of names makes one client. The document is built and encoded once and loaded by all
 * of them: built anew for each, its content would count as different in Yjs and stand there
 * several times after a merge. The numbers from 1000 on go by place, and the function given to
 * Line returns 1 at each call, so neither varies from run to run.
 */
function start(content: NodeJson[], names = 'XYZ') {
  const doc = { type: 'doc', content }
  const state = Y.encodeStateAsUpdate(prosemirrorJSONToYDoc(documentSchema(), doc as never, 'default'))
  const clients = [...names].map((name, i) => openClient(name, state, undefined, 1000 + i))
  return { clients, line: new Line(clients, () => 1) }
}
/**
 * The changes are collected from the client's own document at the moment of the call, so a
 * decision covers just what has reached him by then. With an author given, what others have
 * proposed stays open.
 */
const resolveAll = ({ editor }: Client, accept: boolean, by?: string) => {
  const revisions = collectRevisions(editor.state.doc)
  resolveRevisions(editor, by ? revisions.filter(({ author }) => author === by) : revisions, accept)
}
/**
 * Runs of separators shrink to one and those at the ends go, so "|a||b|" becomes "a|b". Empty
 * lines thus leave no trace, and a test that has to see them compares the JSON or counts the
 * children.
 */
const textOf = ({ editor }: Client) =>
  editor
    .getText({ blockSeparator: '|' })
    .replace(/\|+/g, '|')
    .replace(/^\||\|$/g, '')
/**
 * Equal texts fall together in the set, so a result with a single entry says both that the clients
 * agree and on what.
 */
const shown = (clients: readonly Client[]) => [...new Set(clients.map(textOf))]

const del = JSON.stringify({ kind: 'del', ...stamp })
/**
 * The mark strikes out the words, trackBlock the line itself. With the mark alone there would be
 * no change to the line as such.
 */
const struck = (words: string): NodeJson => ({ ...line(text(words, 'deletion')), attrs: { trackBlock: del } })
const wrap = (type: string, ...content: NodeJson[]): NodeJson => ({ type, content })
const row = (...words: string[]) =>
  wrap('tableRow', ...words.map(each => wrap('tableCell', line(text(each)))))
/**
 * Struck out on three levels: the row by its own trackBlock, the line in each cell by another, and
 * the words by their marks. They have to share one fate, or half a row would be left.
 */
const goneRow: NodeJson = {
  ...wrap('tableRow', ...['c', 'd'].map(each => wrap('tableCell', struck(each)))),
  attrs: { trackBlock: del },
}

/**
 * Its paragraph has neither words nor a trackBlock, so the row alone says that it is to go. The
 * colour shows in a comparison of the JSON whether the cell has come back as it was.
 */
const EMPTY_CELL = { ...wrap('tableCell', { type: 'paragraph' }), attrs: { backgroundColor: '#ff0000' } }

/** With the second copy of its marks that is shared. */
const picture = (mark: string): NodeJson => {
  const marks = [{ type: mark, attrs: stamp }]
  const attrs = { src: 'data:image/png;base64,iVBORw0KGgo=', format: JSON.stringify(marks) }
  return { type: 'image', marks, attrs }
}

/**
 * Beside each document stands its text after a rejection, which keeps whatever was struck out.
 * Pictures and empty cells add no text: in "a bc d" the picture is between b and c, and in
 * "a|b|c|x" the empty cell follows c.
 */
const CHANGES: Record<string, [NodeJson[], string]> = {
  'a replaced word': [[PRICE], 'The price is ten dollars.'],
  'a picture between words': [
    [line(text('a '), text('b', 'deletion'), picture('deletion'), text('c', 'deletion'), text(' d'))],
    'a bc d',
  ],
  'a line': [[line(text('one')), struck('two'), line(text('three'))], 'one|two|three'],
  'the first line': [[struck('two'), line(text('three'))], 'two|three'],
  'an item': [
    [
      wrap(
        'bulletList',
        ...[line(text('one')), struck('two'), line(text('x'))].map(each => wrap('listItem', each)),
      ),
    ],
    'one|two|x',
  ],
  'a row': [[wrap('table', row('a', 'b'), goneRow, row('e', 'f')), line(text('x'))], 'a|b|c|d|e|f|x'],
  'a row with an empty cell': [
    [
      wrap('table', row('a', 'b'), { ...goneRow, content: [goneRow.content![0], EMPTY_CELL] }),
      line(text('x')),
    ],
    'a|b|c|x',
  ],
}

/**
 * The acts to decide are an acceptance by the first client and a rejection by the second. In all
 * three ways both decide before either has heard of the other; where one is cut off, the third
 * client learns of the two verdicts at different times.
 */
const WAYS: Record<string, (line: Line, clients: readonly Client[], decide: (() => void)[]) => void> = {
  'at once': (_line, _clients, decide) => {
    for (const each of decide) each()
  },
  'the one who accepts without connection': (line, [accepting], [accept, reject]) => {
    line.disconnect(accepting)
    accept()
    reject()
    line.settle()
    line.reconnect(accepting)
  },
  'the one who rejects without connection': (line, [, rejecting], [accept, reject]) => {
    line.disconnect(rejecting)
    reject()
    accept()
    line.settle()
    line.reconnect(rejecting)
  },
}

const cases = Object.keys(CHANGES).flatMap(what => Object.keys(WAYS).map(way => [what, way]))

// Of two opposite verdicts the rejection wins, in whatever order they arrive. The third client is
// asked for open changes because he has decided nothing and knows the verdicts from the others
// alone.
test.each(cases)('%s stays as it was where one accepts and another rejects its change, %s', (what, way) => {
  const [content, before] = CHANGES[what]
  const { clients, line } = start(content)
  WAYS[way](line, clients, [() => resolveAll(clients[0], true), () => resolveAll(clients[1], false)])
  line.settle()
  expect(shown(clients)).toEqual([before])
  expect(collectRevisions(clients[2].editor.state.doc)).toEqual([])
})

const OPEN = 'The price is tentwenty dollars.'
const REJECTED = 'The price is ten dollars.'
const ACCEPTED = 'The price is twenty dollars.'

const ACTS: Record<string, (client: Client, line: Line) => void> = {
  accepts: client => resolveAll(client, true),
  rejects: client => resolveAll(client, false),
  undoes: ({ editor }) => void editor.commands.undo(),
  redoes: ({ editor }) => void editor.commands.redo(),
  away: (client, line) => line.disconnect(client),
}

/** "|" is where all hear of it, ";" where the server does, each one a step on the way, and "Y away" of nothing until the end. */
function perform(acts: string, clients: readonly Client[], line: Line): void {
  // The lookahead splits in front of a sign and leaves it at the head of its part: "Y redoes ;; Z
  // rejects" gives "Y redoes" and ";; Z rejects". The second part ticks twice, and once the signs
  // are cut off, Z rejects. Between acts joined by commas nothing is delivered.
  for (const part of acts.split(/ (?=[|;])/)) {
    if (part[0] === '|') line.settle()
    for (const _ of part.match(/^;+/)?.[0] ?? '') line.tick()
    for (const act of part.replace(/^[|;]+ /, '').split(', '))
      ACTS[act.slice(2)](clients['XYZ'.indexOf(act[0])], line)
  }
  // Those who are connected hear everything from each other before the one who was away returns.
  // No settling follows his return, so the expectations after this call count on the reconnection
  // itself to bring both sides up to date.
  line.settle()
  for (const client of clients) if (acts.includes(`${client.name} away`)) line.reconnect(client)
}

// Where two agree, one undo is enough to open the change. Where they differ, undoing the
// acceptance leaves it rejected, while undoing the rejection opens it. A verdict given after an
// undo stands by itself: X and Y reject, X undoes, Z rejects, and Y's later undo no longer opens
// anything.
test.each([
  ['X accepts, Y accepts | X undoes', OPEN],
  ['X rejects, Y rejects | Y undoes', OPEN],
  ['X accepts, Y rejects | Y undoes', OPEN],
  ['X accepts, Y rejects ; X undoes, Y undoes', OPEN],
  ['X rejects, X undoes, Z rejects, X redoes | Z undoes', OPEN],
  ['Y rejects, Y undoes, Y redoes ;; Z rejects ;;; Z undoes', OPEN],
  ['X accepts, Y rejects | X undoes', REJECTED],
  ['X away, X accepts, X undoes, Y rejects', REJECTED],
  ['X accepts | X undoes | Y rejects | X redoes', REJECTED],
  ['X rejects, Y rejects | X undoes | Z rejects | Y undoes', REJECTED],
  ['Z accepts ;; X accepts ;;; X undoes ; Z undoes ;;;; Z accepts', ACCEPTED],
  ['Z accepts ; Y rejects ; X rejects ; X undoes ;;; Y undoes ; X redoes ; X undoes', OPEN],
])('%s: the change stays whole', (acts, after) => {
  const { clients, line } = start([PRICE])
  perform(acts, clients, line)
  expect(shown(clients)).toEqual([after])
  // An open change must still have both halves, the struck word and the inserted one. After a
  // decision no mark may be left, which the text alone would not show.
  expect(collectRevisions(clients[2].editor.state.doc).map(({ kind }) => kind)).toEqual(
    after === OPEN ? ['del', 'ins'] : [],
  )
})

const heading = (words: string): NodeJson => ({ ...wrap('heading', text(words)), attrs: { level: 1 } })
const CHAPTERS = [
  heading('One'),
  heading('Two'),
  wrap('bulletList', wrap('listItem', line(text('a point'))), wrap('listItem', line(text('more')))),
  line(text('the end')),
  heading('Three'),
]
/**
 * The writer's " here" and " of it" are in both texts; they differ in the place of the chapter
 * alone.
 */
const MOVED = 'Two|a point here|more|the end of it|One|Three'
const IN_PLACE = 'One|Two|a point here|more|the end of it|Three'

test.each([
  ['before he hears of it', 'X'],
  ['before he hears of it', 'XY'],
  ['knowing of it', 'X'],
  ['knowing of it', 'XY'],
  ['without connection', 'XY'],
])(
  'a chapter that one moves has what another writes in it %s, whatever becomes of the move; tracking: %s',
  (how, tracking) => {
    // Sets up afresh for each ending, since an ending changes the documents and the next one has
    // to begin with an undecided move.
    const open = () => {
      const { clients, line } = start(CHAPTERS, 'XY')
      const [mover, writer] = clients
      // X tracks in all five cases, so the move is itself a change to be decided on. Whether Y
      // tracks settles if his words are changes of their own or plain text.
      for (const { name, editor } of clients)
        Object.assign(editor.storage.trackChanges, { enabled: tracking.includes(name), author: name })
      const write = () => {
        for (const [word, more] of Object.entries({ 'the end': ' of it', 'a point': ' here' })) {
          select(writer.editor, behind(writer, word)) // of two, the old one
          type(writer.editor, more)
        }
      }
      if (how === 'without connection') line.disconnect(writer)
      // Without connection the writer also comes first: cut off, he writes in the old place, and
      // the mover goes ahead without having these words. The one who knows of the move writes
      // after it has been delivered, further down.
      if (how !== 'knowing of it') write()
      const [one, two] = headingsOf(mover.editor.state.doc)
      moveSection(mover.editor, two, one.pos)
      if (how === 'without connection') line.reconnect(writer)
      line.settle()
      if (how === 'knowing of it') write()
      line.settle()
      return { mover, clients, line }
    }
    // Both decisions take the changes of author X alone. Words that Y has tracked stay open and
    // show in the text however the move ends.
    const endings: Record<string, [(client: Client) => void, string]> = {
      accepted: [client => resolveAll(client, true, 'X'), MOVED],
      rejected: [client => resolveAll(client, false, 'X'), IN_PLACE],
      undone: [({ editor }) => void editor.commands.undo(), IN_PLACE],
    }
    for (const [ending, [end, after]] of Object.entries(endings)) {
      const { mover, clients, line } = open()
      end(mover)
      line.settle()
      // The name of the ending stands on both sides so that a failure tells which of the three it
      // was.
      expect([ending, ...shown(clients)]).toEqual([ending, after])
      for (const { close } of clients) close()
    }
  },
)

test('a sentence at the end of a line stays whole where another moves that when he knows the first half of it', () => {
  // The two clients swap their parts, so that the outcome cannot hang on which of them has the
  // lower number.
  for (const isFirst of [true, false]) {
    const { clients, line } = start(CHAPTERS, 'XY')
    const [mover, writer] = isFirst ? clients : clients.toReversed()
    for (const { name, editor } of clients)
      Object.assign(editor.storage.trackChanges, { enabled: true, author: name })
    select(writer.editor, behind(writer, 'the end'))
    for (const letter of ' of the second chapter') {
      type(writer.editor, letter)
      line.tick()
      // There is one "d" in the sentence, at the end of "second". The move thus comes after 14 of
      // 22 characters, and the writer begins the other eight, " chapter", before he has heard of
      // it.
      if (letter !== 'd') continue
      const [one, two] = headingsOf(mover.editor.state.doc)
      moveSection(mover.editor, two, one.pos)
    }
    line.settle()
    resolveAll(mover, true)
    line.settle()
    expect(shown(clients)).toEqual(['Two|a point|more|the end of the second chapter|One|Three'])
    for (const { close } of clients) close()
  }
})

const END = line(text('end'))
/**
 * Seven documents times eleven scripts make 77 cases. Nearly all end in a rejection: a redone
 * acceptance does not override one that somebody has given meanwhile. In the last script both
 * rejections are taken back, and X's acceptance is what remains.
 */
const wholly = Object.keys(CHANGES).flatMap(what =>
  [
    ['X accepts, Y accepts | X undoes | Z rejects | Y undoes', 'rejected'],
    ['X accepts, Y rejects | X undoes', 'rejected'],
    ['X accepts, Z accepts, Y rejects', 'rejected'],
    ['X accepts, Y rejects | X undoes, Y undoes', 'open'],
    ['X accepts, Y rejects | Y undoes | Y redoes', 'rejected'],
    ['X accepts, Y accepts | X undoes | Z rejects | X redoes', 'rejected'],
    ['X accepts, Y rejects | X undoes | Y undoes | Y redoes', 'rejected'],
    ['Y away, X rejects, X undoes, Y rejects', 'rejected'],
    ['Z accepts ; Z undoes, X rejects | Z redoes', 'rejected'],
    ['X rejects | X undoes | Y accepts | Y undoes | X redoes', 'rejected'],
    ['Y rejects, Z rejects ; Y undoes, Z undoes, X accepts', 'accepted'],
  ].map(([acts, after]) => [what, acts, after]),
)

test('whoever writes in a new line of a long text which another rejects is offered his own words, and nothing that stays', () => {
  const pages = Array.from({ length: 90 }, (_, i) => line(text(`line ${i}`)))
  const people = start([...pages, line(text('SOME WORDS THE TAIL')), ...pages], 'XY')
  const [writer, other] = people.clients
  for (const { editor, name } of people.clients)
    Object.assign(editor.storage.trackChanges, { enabled: true, author: name })
  const orphans = orphansOf(writer.ydoc)
  const stop = orphans.subscribe(() => undefined)
  select(writer.editor, behind(writer, 'SOME WORDS'))
  press(writer.editor, 'Enter')
  for (const letter of 'NEW') type(writer.editor, letter)
  people.line.settle()
  // Not yet sent when the other rejects, so his rejection knows of "NEW" but not of "!". The
  // writer must be offered both as one piece, without " THE TAIL", which was there before him.
  type(writer.editor, '!')
  resolveText(other.editor, false)
  people.line.settle()
  const [{ text: words, putBack }] = orphans.get()
  expect(words).toBe('NEW!')
  // The rejection has joined the line again. Putting the words back has to part it at the same
  // place, with "NEW!" in front of " THE TAIL".
  putBack!(words!)
  people.line.settle()
  for (const client of people.clients)
    expect(textOf(client)).toContain('line 89|SOME WORDS|NEW! THE TAIL|line 0|')
  stop()
  for (const { close } of people.clients) close()
})

test('a picture alone comes back in its place where two accept that it goes, and a third rejects it', () => {
  const content = [line(text('a '), picture('deletion'), text(' d'))]
  const { clients, line: connection } = start(content)
  // A lone client in a session of his own decides once, and his document is the measure for the
  // three. The JSON is compared because a picture has no text and its loss would go unseen.
  const [single] = start(content, 'A').clients
  resolveAll(single, false)
  perform('X accepts, Y accepts, Z rejects', clients, connection)
  for (const { editor } of clients) expect(editor.getJSON()).toEqual(single.editor.getJSON())
})

test.each([
  ['X accepts, Y rejects', 'rejected'],
  ['X accepts, Y rejects | X undoes', 'rejected'],
  ['X away, X accepts, Y rejects', 'rejected'],
  ['X accepts, Z accepts, Y rejects', 'rejected'],
  ['X accepts, Y rejects, Z rejects', 'rejected'],
  ['X accepts, Y accepts | X undoes | Z rejects | X redoes', 'rejected'],
  ['X accepts, X undoes, Y accepts', 'accepted'],
  ['X accepts, Y accepts | X undoes | X redoes', 'accepted'],
  ['X accepts, Y accepts | X undoes', 'open'],
  ['X away, Y accepts, Z accepts | Z undoes', 'open'],
])('lines of which the ends are struck out stay as they were, or become one: %s', (acts, after) => {
  // The struck part runs from "two" over the end of its line and the whole of "six" to "seven ".
  // Accepted, one line is left, "one three"; rejected, there are three, with "two" still bold.
  const content = [
    { ...line(text('one '), text('two', 'deletion', 'bold')), attrs: { trackBlock: del } },
    struck('six'),
    line(text('seven ', 'deletion'), text('three')),
  ]
  const { clients, line: connection } = start(content)
  const [single] = start(content, 'A').clients
  if (after !== 'open') resolveAll(single, after === 'accepted')
  perform(acts, clients, connection)
  for (const { editor } of clients) expect(editor.getJSON()).toEqual(single.editor.getJSON())
})

test('two lines are parted once where two people decide again on the end of the upper one', () => {
  const upper = { ...line(text('one '), text('two', 'deletion')), attrs: { trackBlock: del } }
  const { clients, line: connection } = start([upper, line(text('six ', 'deletion'), text('three'))])
  perform('X rejects, Y accepts | X undoes, Y undoes | X redoes, Y redoes', clients, connection)
  // Should both redos part the lines, an empty one might stand between them. The text would hide
  // it, as separators run together there, but the number of children does not.
  expect(clients.map(({ editor }) => editor.state.doc.childCount)).toEqual([2, 2, 2])
  expect(shown(clients)).toEqual(['one two|six three'])
})

test.each([
  ['accepted', [true, false, true]],
  ['rejected', [false, true, false]],
])(
  'an end that is struck out above one that was put in: first %s, then otherwise, each time taken back',
  (_what, verdicts) => {
    // The words are plain here, and the end of the line alone is tracked.
    const tracked = (words: string, kind: string): NodeJson => ({
      ...line(text(words)),
      attrs: { trackBlock: JSON.stringify({ kind, ...stamp }) },
    })
    const { clients, line: wire } = start([
      tracked('one', 'del'),
      tracked('two', 'ins'),
      line(text('six')),
      END,
    ])
    const [, { editor }] = clients
    const open = JSON.stringify(editor.getJSON())
    for (const accept of verdicts) {
      resolveText(editor, accept)
      wire.settle()
      // Accepting drops the struck end of "one", which joins it to "two", and keeps the new end of
      // "two". Rejecting keeps the first end and drops the second, so "two" runs on into "six".
      expect(shown(clients)).toEqual([accept ? 'onetwo|six|end' : 'one|twosix|end'])
      editor.commands.undo()
      wire.settle()
      expect([...new Set(clients.map(({ editor }) => JSON.stringify(editor.getJSON())))]).toEqual([open])
    }
  },
)

// The words of the first line begin at 1. For the letter the cursor goes to 4, behind "one", and
// Backspace strikes out the "e". For the end of the line it goes to 6, in front of "two", as the
// first line takes up 0 to 5, and Backspace strikes out the break.
test.each([
  ['a letter', 'one'.length],
  ['the end of a line', 'one'.length + 2],
])('%s that is struck out again after a rejection is open once its acceptance is taken back', (_what, at) => {
  const { clients, line: wire } = start([line(text('one')), line(text('two')), END], 'XY')
  const [{ editor, undoManager }] = clients
  Object.assign(editor.storage.trackChanges, { enabled: true, author: 'X' })
  const states: string[] = []
  const note = () => {
    // Closes the undo step, so that one undo takes back one act. The time of day is cut out of the
    // JSON, so that states do not differ by the moment of a strike.
    undoManager.stopCapturing()
    wire.settle()
    return JSON.stringify(editor.getJSON()).replace(/\d\d:\d\d:\d\d/g, '')
  }
  const strike = () => {
    select(editor, at + 1)
    press(editor, 'Backspace')
  }
  // The first strike is rejected, the second accepted. The states are those before each of the
  // four acts: undo walks them from the last to the first, redo from the second on to the state
  // after the last act.
  const acts = [strike, () => resolveText(editor, false), strike, () => resolveText(editor, true)]
  for (const act of acts) {
    states.push(note())
    act()
  }
  const after = note()
  for (const state of states.toReversed()) {
    editor.commands.undo()
    expect(note()).toBe(state)
  }
  for (const state of [...states.slice(1), after]) {
    editor.commands.redo()
    expect(note()).toBe(state)
  }
  expect(shown(clients)).toHaveLength(1)
})

test.each(wholly)('%s is tracked as a whole: %s', (what, acts, after) => {
  // The editor adds a line behind a list or table at the end.
  const content = [...CHANGES[what][0], END]
  const { clients, line } = start(content)
  const [single] = start(content, 'A').clients
  // For an open ending the lone client decides nothing, and his untouched document is the measure.
  // The comparison also finds marks, a trackBlock or a cell colour that was lost or left behind.
  if (after !== 'open') resolveAll(single, after === 'accepted')
  perform(acts, clients, line)
  for (const { editor } of clients) expect(editor.getJSON()).toEqual(single.editor.getJSON())
})

test('what was accepted in notes with all other changes is open again with them, also where others have written', () => {
  const note = { type: 'noteRef', attrs: { content: withNoteRevisions('{"type":"doc"}', 'open') } }
  const { clients, line: connection } = start([line(...PRICE.content!, note)], 'XY')
  const [{ editor }, other] = clients
  // As two steps, a single undo would open either the text or the notes and leave the other
  // accepted.
  asOneStep(editor, () => {
    resolveAll(clients[0], true)
    decideInNotes(editor, true)
  })
  connection.settle()
  // Written between the decision and its undo, so going back to an old copy of the document will
  // not do: " new" has to outlast all three turns.
  select(other.editor, behind(other, 'The'))
  type(other.editor, ' new')
  connection.settle()
  const states = (['undo', 'redo', 'undo'] as const).map(way => {
    editor.commands[way]()
    connection.settle()
    const notes = placesOf(other.editor.state.doc, 'noteRef')
    return [textOf(other), ...notes.map(({ node }) => noteRevisions(node.attrs.content))]
  })
  const open = ['The new price is tentwenty dollars.', 'open']
  expect(states).toEqual([open, ['The new price is twenty dollars.', 'accepted'], open])
})

const ins = JSON.stringify({ kind: 'ins', ...stamp })
/**
 * Ten thousand characters in a line; the eleven lines used below come to 110,000.
 */
const ADDED = { ...line(text('word '.repeat(2000), 'insertion')), attrs: { trackBlock: ins } }

test.each<[string, NodeJson[], number]>([
  ['says no more of it', [PRICE], Number.POSITIVE_INFINITY],
  ['says no more how it looked', [PRICE], 1],
  ['was too long to say all of it', Array(11).fill(ADDED), 0],
])('a decision is taken back whole where others have written and the document %s', (_what, content, lost) => {
  const { clients, line: connection } = start([line(text('The')), ...content, END], 'XY')
  const [{ editor, ydoc }, other] = clients
  const { doc } = editor.state
  resolveAll(clients[0], true)
  const accepted = editor.state.doc
  const log = decisionsOf(ydoc)
  // Takes entries from the front of the shared log before it is delivered: none, one, or as many
  // as there are. The cap keeps the infinite number within the length. The undo then has to manage
  // without what the entries said.
  log.delete(0, Math.min(lost, log.length))
  connection.settle()
  // The line "The" takes up 5, so the place is 8, two characters into the second line. No words
  // come or go in front of it by the decision, so it still holds after each undo and redo.
  const place = accepted.child(0).nodeSize + 3
  other.editor.view.dispatch(other.editor.state.tr.insertText('Z', place))
  connection.settle()
  for (const [way, after] of [
    ['undo', doc],
    ['redo', accepted],
    ['undo', doc],
  ] as const) {
    editor.commands[way]()
    connection.settle()
    // The Z is taken out in a transaction that is not dispatched. The editors keep it, and the
    // rest can be compared with the document from before or after the decision.
    for (const { editor } of clients)
      expect(editor.state.tr.delete(place, place + 1).doc.toJSON()).toEqual(after.toJSON())
  }
})

test('who goes back to what was saved loses all that he has written since, also where he has decided on changes and others have written', () => {
  const { clients, line: connection } = start([line(text('first')), PRICE, line(text('last'))], 'XY')
  const [{ editor, undo }, other] = clients
  const write = (client: Client, word: string, more: string) => {
    select(client.editor, behind(client, word))
    type(client.editor, more)
  }
  write(clients[0], 'last', ' words')
  const saved = undo.manager.mark()
  // Typed and removed again between two marks: a stretch that leaves nothing in the text but lies
  // on the way back to the first mark.
  write(clients[0], 'first', 'x')
  press(editor, 'Backspace')
  undo.manager.mark()
  write(clients[0], 'first', ' typed')
  resolveAll(clients[0], true)
  write(clients[0], 'typed', ' more')
  connection.settle()
  write(other, 'The', ' new')
  write(other, 'typed', ' theirs')
  connection.settle()
  // Goes back past the second mark in one call and takes away " typed", the decision and " more".
  // The words of the other stay, though they were written in among these: " theirs" now follows
  // "first", and " new" stands in the reopened price.
  expect(undo.manager.goBackTo(saved)).toBe(true)
  connection.settle()
  expect(shown(clients)).toEqual(['first theirs|The new price is tentwenty dollars.|last words'])
})

/**
 * The environment can set how many seeds are played and which is the first. By default these are 1
 * to 12, and with the five fixed ones below there are 17 games.
 */
const RUNS = Number(process.env.DEVICE_RUNS ?? 12)
const FIRST = Number(process.env.DEVICE_SEED ?? 1)
const STEPS = 12

/** How a change stands in a text: open, accepted or rejected as a whole, or else with what is left of it. */
function stateOf({ editor }: Client, name: string): string {
  // For the name "a" it looks for "oa" and "na" and notes the first letter with its marks, so an
  // open change gives "o deletionn insertion". Whatever is not in the table counts as torn, also
  // an empty string, where both words are gone.
  let state = ''
  editor.state.doc.descendants(({ text = '', marks }) => {
    for (const [word] of text.matchAll(new RegExp(`[on]${name}`, 'g')))
      state += marks.reduce((all, { type }) => `${all} ${type.name}`, word[0])
  })
  return { 'o deletionn insertion': 'open', n: 'accepted', o: 'rejected' }[state] ?? `torn: ${state}`
}

/** Words of two letters, each with another that is to replace it. */
const replaced = (names: string): NodeJson =>
  line(
    ...[...names].flatMap(name => [text(`o${name}`, 'deletion'), text(`n${name}`, 'insertion'), text(' + ')]),
  )

function play(seed: number) {
  const random = randomNumbers(seed)
  const below = (limit: number) => Math.floor(random() * limit)
  const { clients, line } = start([
    replaced('ab'),
    wrap('bulletList', wrap('listItem', replaced('c')), wrap('listItem', replaced('d'))),
    replaced('e'),
  ])
  // With 0 no two acts are joined, so one undo takes back one decision.
  for (const { undoManager } of clients) undoManager.captureTimeout = 0
  const log: string[] = []
  let absent: Client | null = null
  for (let step = 0; step < STEPS; step++) {
    const client = clients[below(3)]
    const { editor } = client
    // Five acts, equally likely: 0 undoes, 1 redoes, 2 accepts, 3 rejects, and 4 leaves the
    // verdict to chance.
    const act = below(5)
    if (act === 0) editor.commands.undo()
    else if (act === 1) editor.commands.redo()
    else {
      const open = collectRevisions(editor.state.doc)
      // The second letter of a revision's text names its change, as in "oa" and "na", so both
      // halves are decided together. With nothing open the name is undefined and the list empty,
      // and the step decides on nothing.
      const names = [...new Set(open.map(({ text }) => text[1]))]
      const name = names[below(names.length)]
      const own = open.filter(({ text }) => text[1] === name)
      resolveRevisions(editor, own, act < 4 ? !(act % 2) : random() < 0.5)
      log.push(`${client.name} ${name} ${act}`)
    }
    if (act < 2) log.push(`${client.name} ${act ? 'redo' : 'undo'}`)
    // One device at most is away: if there is one, it returns, otherwise the one that has just
    // acted leaves. The variable changes after that, since its old value says whom to reconnect.
    if (random() < 0.15) {
      if (absent) line.reconnect(absent)
      else line.disconnect(client)
      absent = absent ? null : client
      log.push(absent ? `${client.name} leaves` : 'all there')
    }
    // A single tick, so that news may still be on its way when the next device acts.
    line.tick()
  }
  if (absent) line.reconnect(absent)
  line.settle()
  const texts = shown(clients)
  const torn = [...'abcde'].filter(name => stateOf(clients[0], name).startsWith('torn'))
  for (const { close } of clients) close()
  return { texts, torn, log: `${seed}: ${log.join('; ')}` }
}

test('three devices that accept, reject and undo by chance end with the same text, and each change is open, accepted or rejected as a whole', () => {
  // Two have decided on a change, and one of them takes that back, or both at once.
  const seeds = [...Array.from({ length: RUNS }, (_, i) => FIRST + i), 303, 333, 344, 1313, 1381]
  // The log of a faulty game begins with its seed and shows in the failure, so that the game can
  // be played again.
  const faults = seeds.map(play).filter(({ texts, torn }) => texts.length > 1 || torn.length)
  expect(faults).toEqual([])
}, 3_600_000)

test.each([false, true])(
  'undo brings back what was open in each of several lines, after accept: %s',
  accept => {
    const added = {
      ...line(text('Come at last.', 'insertion')),
      attrs: { trackBlock: JSON.stringify({ kind: 'ins', ...stamp }) },
    }
    // Accepted, this line loses two pieces, one on each side of "New"; the undo must put both back
    // in their order.
    const changed = line(text('Old', 'deletion'), text('New', 'insertion'), text(' words.', 'deletion'))
    const { clients } = start([struck('Gone at last.'), added, changed], 'X')
    const [client] = clients
    const before = client.editor.getJSON()
    resolveAll(client, accept)
    client.undoManager.undo()
    expect(client.editor.getJSON()).toEqual(before)
    client.close()
  },
)

test.each([
  [true, 'The price is twenty dollars.'],
  [false, 'The price is ten dollars.'],
])(
  'what goes since somebody has decided on it stays away when another takes back what he had made of its line: accepted %s',
  (accept, decided) => {
    const { clients, line } = start([PRICE])
    const [first, second, third] = clients
    select(first.editor, behind(first, 'price'))
    first.editor.commands.toggleHeading({ level: 2 })
    line.settle()
    resolveAll(second, accept)
    line.settle()
    // Nobody else is there to put it right.
    for (const away of [second, third]) line.disconnect(away)
    const { undo, redo } = first.editor.commands
    // The heading is older than the decision, from when "ten" and "twenty" both stood in the line.
    // Taking it back and making it again must not revive the word that has gone since.
    for (const press of [undo, redo, undo]) {
      press()
      line.settle()
      expect(shown([first])).toEqual([decided])
    }
    for (const away of [second, third]) line.reconnect(away)
    second.editor.commands.undo()
    line.settle()
    expect(shown(clients)).toEqual([OPEN])
  },
)

test.each([false, true])(
  'all changes of a long text are open again after an undo, be they whole lines or words: accepted %s',
  accept => {
    const inserted = (words: string): NodeJson => ({
      ...line(text(words, 'insertion')),
      attrs: { trackBlock: JSON.stringify({ kind: 'ins', ...stamp }) },
    })
    const lines = (make: (words: string) => NodeJson, words: string) =>
      Array.from({ length: 30 }, (_, i) => make(`${words} ${i}.`))
    // Thirty struck lines, thirty new ones and a price make 61, and three such parts 183. The same
    // words occur three times, so an undo cannot tell by them where a line belongs.
    const part = [...lines(struck, 'Old line'), ...lines(inserted, 'New line'), PRICE]
    const { clients } = start([...part, ...part, ...part], 'X')
    const [client] = clients
    const before = client.editor.getJSON()
    resolveText(client.editor, accept)
    const decided = [
      ...Array.from({ length: 30 }, (_, i) => `${accept ? 'New' : 'Old'} line ${i}.`),
      `The price is ${accept ? 'twenty' : 'ten'} dollars.`,
    ]
    expect(textOf(client).split('|')).toEqual([...decided, ...decided, ...decided])
    client.undoManager.undo()
    expect(client.editor.getJSON()).toEqual(before)
    client.close()
  },
)

test('a point whose new heading is rejected stays on its way up a level, for everybody and through undo', () => {
  const item = (...content: NodeJson[]) => wrap('listItem', ...content)
  const list = (...items: NodeJson[]) => wrap('orderedList', ...items)
  const ins = JSON.stringify({ kind: 'ins', ...stamp })
  const heading: NodeJson = {
    ...line(text('N', 'insertion', 'deletion'), text('ew', 'insertion')),
    attrs: { trackBlock: ins },
  }
  const point = item(line(text('sells nothing', 'insertion')))
  const { clients, line: wire } = start([
    list(
      item(line(text('One')), list(item(line(text('a'))))),
      item(heading, list(point)),
      item(line(text('Two'))),
    ),
  ])
  const [rejecting] = clients
  const shape = ({ editor }: Client) => JSON.stringify(editor.getJSON())
  const before = shape(rejecting)
  const orphans = orphansOf(rejecting.ydoc)
  const stop = orphans.subscribe(() => undefined)
  // The comparison picks the struck "N" and the new words around it, with or without a line break
  // behind them. "sells nothing", an insertion too, is left undecided.
  const found = collectRevisions(rejecting.editor.state.doc).filter(({ text }) => 'New\n'.startsWith(text))
  expect(found.map(({ kind }) => kind)).toEqual(['ins', 'del'])
  resolveRevisions(rejecting.editor, found, false)
  wire.settle()
  // The point has lost the line it hung under and now stands between "One" and "Two". As its words
  // are still there, nothing may be offered to be put back.
  expect(shown(clients)).toEqual(['One|a|sells nothing|Two'])
  expect(orphans.get()).toEqual([])
  rejecting.editor.commands.undo()
  wire.settle()
  expect(new Set(clients.map(shape))).toEqual(new Set([before]))
  stop()
})
