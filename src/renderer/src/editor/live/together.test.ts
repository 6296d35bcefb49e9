// @vitest-environment happy-dom
// Two and more write in the same lines, over a slow line. What each one types stays together and in order.
import { Selection, TextSelection } from '@tiptap/pm/state'
import { prosemirrorJSONToYDoc, ySyncPluginKey } from '@tiptap/y-tiptap'
import { expect, onTestFinished, test, vi } from 'vitest'
import * as Y from 'yjs'
import { RESTORED } from '../../../../common/sync'
import { orphansOf } from '../../lib/orphans'
import { goBack } from '../../lib/restoring'
import { Line } from '../../lib/testing/line'
import { replaceAll, setSearch } from '../find'
import { followRange } from '../positions'
import { cleanSources, setReferenceContext, writeSource } from '../references'
import { documentSchema, type NodeJson } from '../schema'
import { deleteColumns, deleteRows, deleteTable, textToTable } from '../table'
import { followFormulas, sortTable, tableFormula } from '../table/commands/data'
import { behind, type Client, openClient, randomNumbers } from '../testing/clients'
import { press, select, type } from '../testing/edits'
import { Writer } from '../testing/writer'
import { changeCase } from '../text'
import { endStep } from '../undo/history'
import { moveOutline } from '../view'

/**
 * An empty or absent text yields a paragraph without a `content` key, since ProseMirror does not
 * allow text nodes without characters. `p()` is thus an empty line that takes up two positions,
 * while `p('SAME')` takes up six: four letters and the two edges.
 */
const p = (text?: string): NodeJson => ({
  type: 'paragraph',
  ...(text && { content: [{ type: 'text', text }] }),
})

/**
 * Builds the document once and hands that one encoded state to all clients, so that they share the
 * same Yjs items. Were it built anew for each client, merging would put the copies side by side.
 * The seed rotates the number that each client gets: with the names 'AB', seed 1 gives A 1001 and
 * B 1000, and seed 2 the other way round. Tests that run over several seeds therefore see both
 * orders.
 */
function openAll(names: string, seed: number, content: NodeJson[]): Client[] {
  const state = Y.encodeStateAsUpdate(
    prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content }, 'default'),
  )
  return [...names].map((name, i) => openClient(name, state, undefined, 1000 + ((i + seed) % names.length)))
}

/**
 * Blocks are parted by a bar, so an empty line shows as two bars in a row. Lists, quotes and
 * tables add further bars for the blocks that wrap their lines, which is why many expectations
 * below fold a run of bars into one before they compare.
 */
const textOf = ({ editor }: Client) => editor.getText({ blockSeparator: '|' })

/** What the cards hold that tell of lost words. Without a window that shows them there are none. */
function cardsOf(ydoc: Y.Doc) {
  // To be called before the words are lost: the subscription stands in for the window that shows
  // the cards.
  const orphans = orphansOf(ydoc)
  // `subscribe` returns the function that ends the subscription, and `onTestFinished` runs it when
  // the test is over, also when an expectation has failed before.
  onTestFinished(orphans.subscribe(() => undefined))
  return orphans
}

/**
 * What another user does at one moment. The random numbers are handed in rather than drawn from
 * `Math.random`, so that a run can be repeated from its seed.
 */
type Act = (other: Client, random: () => number) => void
const at =
  (word: string, act: Act): Act =>
  (other, random) => {
    // The word is looked up when the act runs, in the text as the other one has it then. Over a
    // slow line that can lag behind what the typist has already written.
    select(other.editor, behind(other, word))
    act(other, random)
  }
/**
 * The keys complete the titles of the tests ("someone else presses Enter in the line"), and some
 * tests fetch single acts by these very words, so renaming a key means changing it there too.
 */
const ACTS: Record<string, Act> = {
  'presses Enter in the line': at('STORY', ({ editor }) => press(editor, 'Enter')),
  'presses Enter before the line': at('STORY', ({ editor }) => {
    // With the caret at the start of its line, Enter pushes all of the line down and leaves an
    // empty one above it, whereas the act before this parts the line behind its first word.
    select(editor, editor.state.selection.$from.start())
    press(editor, 'Enter')
  }),
  'joins the line to the one above': at('STORY', ({ editor }) => {
    // Backspace joins two lines only from the very start of the lower one; anywhere else it would
    // take a letter away, and the count of letters in `play` would no longer come out.
    select(editor, editor.state.selection.$from.start())
    press(editor, 'Backspace')
  }),
  'joins the line below to it': at('MAZRA', ({ editor }) => {
    // The mirror of the act above: Delete at the end of the line draws the next line up to it, so
    // here the typist's line is the one that receives.
    select(editor, editor.state.selection.$from.end())
    press(editor, 'Delete')
  }),
  'makes the line a heading': at('STORY', ({ editor }) => editor.commands.toggleHeading({ level: 3 })),
  'makes the line an item': at('STORY', ({ editor }) => editor.commands.toggleBulletList()),
}

/**
 * The typing goes on in the middle line. The lines around it are there to be joined to it, and
 * they show whether a change has spilled over into its neighbours.
 */
const START = [p('FIRST LINE'), p('STORY OF MAZRA.'), p('LAST LINE')]
/**
 * No letter occurs twice within a sentence, and the two use different alphabets. So one `includes`
 * tells whether a sentence is in one piece, and a letter of one that has slipped into the other
 * shows at once. The first has 26 letters and the second 24, so the second typist is done two
 * rounds earlier.
 */
const SENTENCES = ['abcdefghijklmnopqrstuvwxyz', 'αβγδεζηθικλμνξοπρστυφχψω']
/**
 * Reduces a text to its letters in sorted order, so that two texts can be compared for lost or
 * doubled letters wherever these stand: 'ba|c' gives 'abc'. Bars are dropped because acts part and
 * join lines.
 */
const inOrder = (text: string) => [...text.replace(/\|/g, '')].sort().join('')

/**
 * The number of places is the number of typists, at most two, as there are two sentences. If there
 * are acts, one more client is opened to carry them out.
 */
interface Scene {
  lines?: NodeJson[]
  /** Behind which words each typist writes; an empty text for the last line. */
  places: string[]
  /** What someone else does meanwhile, each once. */
  acts?: Act[]
  /** Who has no connection until all is written. */
  offline?: 'typist' | 'other'
}

/** Gives what went wrong, and nothing when all is well. */
function play(seed: number, { lines = START, places, acts = [], offline }: Scene): string {
  // The delays of the line, the moments of the acts and the choices within them all come from this
  // one stream, so the same seed plays the same scene again. Drawing one number more or fewer
  // changes what follows.
  const random = randomNumbers(seed)
  // One letter for each typist and one for the person who acts: a single place with an act gives
  // 'AB', two places with an act 'ABC', and two places without acts 'AB' again.
  const clients = openAll('ABC'.slice(0, places.length + (acts.length ? 1 : 0)), seed, lines)
  const typists = clients.slice(0, places.length)
  // The last client is the one who acts. Without acts it is the last typist himself; his changes
  // are then not taken back below, as that part is skipped.
  const other = clients.at(-1)!
  // Gives a delay of 0 to 6, drawn anew at each call.
  const line = new Line(clients, () => Math.floor(random() * 7))
  // Taken before anything is typed. The letters of this text and those of the sentences are what
  // must be there in the end.
  const first = textOf(other)
  // An empty place puts the caret at the end of the last line: the size of the document lies
  // behind the closing edge of that line, and one less is within it. For 'FIRST LINE' and an empty
  // line the size is 12 + 2 = 14, and position 13 is in the empty one.
  for (const [i, typist] of typists.entries())
    select(typist.editor, places[i] ? behind(typist, places[i]) : typist.editor.state.doc.content.size - 1)
  const absent = offline && { typist: typists[0], other }[offline]
  if (absent) line.disconnect(absent)
  // Each act gets a round from 0 to 23, within the 26 rounds of the loop, so none is left out. Two
  // acts may fall in the same round and then run in the order of the list.
  const when = acts.map(() => Math.floor(random() * 24))
  // In each round the typists write a letter first, then the acts that are due run, and then the
  // line moves on by one tick. An act of round 5 thus comes when the typist has written six
  // letters, of which some may not have arrived yet.
  for (let i = 0; i < 26; i++) {
    for (const [n, { editor }] of typists.entries()) if (SENTENCES[n][i]) type(editor, SENTENCES[n][i])
    for (const [n, act] of acts.entries()) if (when[n] === i) act(other, random)
    line.tick()
  }
  // The connection has to be back before the line is settled, or the changes of the absent one
  // would still be missing from the comparison.
  if (absent) line.reconnect(absent)
  line.settle()

  const faults: string[] = []
  // Looks at three things: that each sentence stands in one piece, that no letter has been lost or
  // doubled, and that all clients read the same. The second is asked only if the first holds,
  // since a torn sentence is fault enough.
  const check = (what: string, written: string[]) => {
    const text = textOf(typists[0])
    // A line break within a sentence counts as torn too, because the bar would stand between its
    // letters.
    if (written.some(sentence => !text.includes(sentence))) faults.push(`${what} torn: ${text}`)
    else if (inOrder(text) !== inOrder(first + written.join('')))
      faults.push(`${what} other letters: ${text}`)
    for (const client of clients)
      if (textOf(client) !== text) faults.push(`${what} unequal: ${textOf(client)}`)
  }
  const written = SENTENCES.slice(0, typists.length)
  check('written', written)
  // The one who acted takes back all he did, and the sentences must stay as they are. A loop is
  // needed because acts that lie apart can be several steps on his stack.
  if (acts.length) {
    while (other.undoManager.undoStack.length) other.editor.commands.undo()
    line.settle()
    check('taken back by the other', written)
  }
  // Last, the first typist takes back his own words. The sentence of a second typist has to
  // survive that, hence `slice(1)`. With a single typist the list is empty, and the letters must
  // be those of the beginning.
  const [{ editor, undoManager }] = typists
  while (undoManager.undoStack.length) editor.commands.undo()
  line.settle()
  check('undone', written.slice(1))
  for (const client of clients) client.close()
  // The seed leads the message, so that a failing scene can be played again by itself.
  return faults.length ? `${seed} ${faults.join('; ')}` : ''
}

/**
 * Six seeds in an ordinary run; the environment variable RUNS asks for more of them when rare
 * orders are to be looked for.
 */
const RUNS = Number(process.env.RUNS ?? 6)
/**
 * Plays the scene with the seeds from 1 to RUNS and keeps the messages of those that went wrong.
 * Comparing the result with an empty list makes a failing test print the messages themselves.
 */
const faultsOf = (scene: Scene) =>
  Array.from({ length: RUNS }, (_, i) => play(i + 1, scene)).filter(fault => fault)

// The caret behind 'OF' has words on both sides, so the break or the join lies apart from it,
// while behind 'MAZRA.' it is at the very end of the line, where the next line may be joined on.
test.each(Object.keys(ACTS))('a sentence stays whole when someone else %s', name => {
  for (const place of ['OF', 'MAZRA.']) expect(faultsOf({ places: [place], acts: [ACTS[name]] })).toEqual([])
})

test.each([
  ['a line', START],
  [
    'an item',
    [START[0], { type: 'bulletList', content: START.map(line => ({ type: 'listItem', content: [line] })) }],
  ],
])(
  'what is typed into the empty line that Enter has put above %s stands there, while another writes in that',
  (_name, lines) => {
    // Delays of 2 to 6 make sure that what the typist writes is still under way when the other
    // presses Enter and goes up into the empty line.
    for (let seed = 1; seed <= RUNS; seed++) {
      const random = randomNumbers(seed)
      const clients = openAll('AB', seed, lines)
      const [typist, { editor }] = clients
      const line = new Line(clients, () => 2 + Math.floor(random() * 5))
      select(typist.editor, behind(typist, 'MAZRA.'))
      for (const [i, letter] of [...SENTENCES[0]].entries()) {
        type(typist.editor, letter)
        // After the seventh letter the other puts an empty line above and moves into it.
        // `before()` is the position ahead of the pushed line, and `near` with -1 searches
        // backwards from there for the next place a caret can stand. That works in a plain line as
        // well as in a list item, where more edges lie between.
        if (i === 6) {
          select(editor, behind(clients[1], 'STORY') - 5)
          press(editor, 'Enter')
          const { $from } = editor.state.selection
          select(editor, Selection.near(editor.state.doc.resolve($from.before()), -1).head)
        }
        // The digits follow in rounds 10 to 14, some rounds after the move. Letters of the typist
        // come in before and between them and must not carry the other's caret down into his line.
        if (i > 9 && i < 15) type(editor, '12345'[i - 10])
        line.tick()
      }
      line.settle()
      // Empty pieces come from the blocks that wrap the lines of a list and are dropped. Only the
      // last three lines are compared, because the two cases start differently: the one with items
      // has a further first line above its list.
      const written = textOf(typist)
        .split('|')
        .filter(each => each)
      expect(written.slice(-3)).toEqual(['12345', `STORY OF MAZRA.${SENTENCES[0]}`, 'LAST LINE'])
      for (const { close } of clients) close()
    }
  },
)

test('a sentence stays whole through several such acts', () => {
  // Chooses when its round has come, not when the scene is set up. The same act can therefore come
  // twice, and a later one meets a text that an earlier one has already changed.
  const anyAct: Act = (other, random) => {
    const acts = Object.values(ACTS)
    acts[Math.floor(random() * acts.length)](other, random)
  }
  expect(faultsOf({ places: ['OF'], acts: [anyAct, anyAct, anyAct] })).toEqual([])
})

// Three clients take part here: both typists write in one paragraph, each at his own place, and
// the third acts on that same paragraph.
test.each(Object.keys(ACTS))('two sentences in one paragraph stay whole when a third one %s', name => {
  expect(faultsOf({ places: ['OF', 'MAZRA.'], acts: [ACTS[name]] })).toEqual([])
})

// Both carets start at the same spot and there are no acts, so the two clients are the typists
// themselves. Which sentence comes first is left open; they just may not be mixed.
test.each([
  ['empty line', [p('FIRST LINE'), p()], ['', '']],
  ['line with text', START, ['MAZRA.', 'MAZRA.']],
])('two sentences that are begun in one %s both stay whole', (_name, lines, places) => {
  expect(faultsOf({ lines, places })).toEqual([])
})

test('a sentence that another begins behind a half one stands behind all of it', () => {
  for (let seed = 1; seed <= RUNS; seed++) {
    const random = randomNumbers(seed)
    const clients = openAll('AB', seed, START)
    const [first, second] = clients
    const line = new Line(clients, () => Math.floor(random() * 5))
    select(first.editor, behind(first, 'MAZRA.'))
    // The first writes in rounds 0 to 25. The second puts his caret in the line in round 9, goes
    // to the end of it as he sees it in round 10, and writes his 24 letters in rounds 11 to 34.
    // Since the two moves belong to different rounds, their order in the code does not matter.
    for (let i = 0; i < 40; i++) {
      if (SENTENCES[0][i]) type(first.editor, SENTENCES[0][i])
      if (i === 10) select(second.editor, second.editor.state.selection.$from.end())
      if (i === 9) select(second.editor, behind(second, 'MAZRA.'))
      if (i > 10 && SENTENCES[1][i - 11]) type(second.editor, SENTENCES[1][i - 11])
      line.tick()
    }
    line.settle()
    // Here the order is fixed as well: the second began behind a sentence of which he had seen
    // eleven letters at most, and the fifteen or more that were written later must still come
    // before his own.
    const written = [first, second].map(textOf)
    expect([seed, written]).toEqual([
      seed,
      Array(2).fill(`FIRST LINE|STORY OF MAZRA.${SENTENCES.join('')}|LAST LINE`),
    ])
    for (const { close } of clients) close()
  }
})

test.each(['typist', 'other'] as const)('nothing is lost when the %s was without connection', offline => {
  // Every act of the table is played, once with the typist cut off and once with the other. The
  // one who is cut off gets and sends nothing during the 26 rounds, so both sides merge two longer
  // histories at the end.
  const scenes = Object.values(ACTS).map(act => ({ places: ['OF'], acts: [act], offline }))
  expect(scenes.flatMap(faultsOf)).toEqual([])
})

test('nothing is lost in a long text that also changed far from there', () => {
  // 110 paragraphs of about a thousand letters each. The size is the point: the change of one
  // short line has to be found again in a text that differs in nearly all of its paragraphs.
  const pages = Array.from({ length: 110 }, (_, i) => p(`${i} ${'word '.repeat(200)}`))
  const [typist, other] = openAll('AB', 1, [...START, ...pages, p('THE END')])
  const line = new Line([typist, other], () => 3)
  line.disconnect(typist)
  select(typist.editor, behind(typist, 'OF'))
  type(typist.editor, ' THE OLD')
  // Having written near the start, the typist moves his caret far down to paragraph 55, so that
  // the merge has to keep both his words and a place that lies elsewhere.
  const caret = behind(typist, '55 word')
  select(typist.editor, caret)
  select(other.editor, behind(other, 'STORY'))
  // Parts the line behind 'STORY' and makes the lower half, in which the caret then stands, a
  // heading. The typist's words belong to that half.
  press(other.editor, 'Enter')
  other.editor.commands.toggleHeading({ level: 3 })
  select(other.editor, behind(other, 'THE END'))
  type(other.editor, '.')
  // Aligning everything touches each paragraph, so the typist receives a change that spans the
  // whole text and not just the lines near his own.
  other.editor.chain().selectAll().setTextAlign('center').run()
  line.reconnect(typist)
  line.settle()
  for (const client of [typist, other]) {
    const lines = textOf(client).split('|')
    // The words written without connection stand behind 'OF' in the half that was split off, and
    // the first and last lines show that nothing around them has shifted.
    expect([...lines.slice(0, 4), lines.at(-1)]).toEqual([
      'FIRST LINE',
      'STORY',
      ' OF THE OLD MAZRA.',
      'LAST LINE',
      'THE END.',
    ])
  }
  // The position itself has moved, since a line break and a few words were put in above it, so it
  // is looked up again instead of being compared with the old number.
  expect(typist.editor.state.selection.head).toBe(behind(typist, '55 word'))
  for (const { close } of [typist, other]) close()
})

/**
 * Each one remakes the whole document in a single step. The name completes the title of the test,
 * which runs every look twice, with either side cut off.
 */
const LOOKS: Record<string, (other: Client) => unknown> = {
  bold: ({ editor }) => editor.chain().selectAll().toggleBold().run(),
  'a heading': ({ editor }) => editor.chain().selectAll().toggleHeading({ level: 2 }).run(),
  'a list': ({ editor }) => editor.chain().selectAll().toggleBulletList().run(),
  centred: ({ editor }) => editor.chain().selectAll().setTextAlign('center').run(),
}

test.each([
  ...Object.keys(LOOKS).map(look => [look, 'typist'] as const),
  ...Object.keys(LOOKS).map(look => [look, 'other'] as const),
])(
  'words written in a long text are kept when it is made %s as a whole, while the %s has no connection',
  (look, offline) => {
    // The marks at the end let the test count paragraphs and find the end of each one. 'END70'
    // occurs in one of them only, so it also gives a definite place to write.
    const pages = Array.from({ length: 110 }, (_, i) => p(`${i} ${'word '.repeat(200)}END${i}`))
    const [typist, other] = openAll('AB', 1, pages)
    const line = new Line([typist, other], () => 3)
    line.disconnect(offline === 'typist' ? typist : other)
    select(typist.editor, behind(typist, '55 word'))
    type(typist.editor, ' IN THE MIDDLE')
    select(typist.editor, behind(typist, 'END70'))
    type(typist.editor, ' AT THE END')
    LOOKS[look](other)
    line.reconnect(offline === 'typist' ? typist : other)
    line.settle()
    for (const client of [typist, other]) {
      // A list wraps its lines in more blocks than a heading does; with the bars folded, one
      // expectation fits all looks.
      const text = textOf(client).replace(/\|+/g, '|')
      // One match for each paragraph: fewer than 110 would mean lost paragraphs, more would mean
      // that some stand there twice after the merge.
      expect(text.match(/END\d/g)).toHaveLength(110)
      expect(text).toContain('|55 word IN THE MIDDLE word')
      expect(text).toContain('END70 AT THE END|71 word')
    }
    for (const { close } of [typist, other]) close()
  },
)

test('a long text of many lines is made a heading and back while two others write in it, one of them without connection', () => {
  // Many short paragraphs instead of a few long ones. Two of the three clients write near the end
  // while the third remakes all 1300 lines.
  const pages = Array.from({ length: 1300 }, (_, i) => p(`${i} ${'word '.repeat(4)}END${i}`))
  const [absent, typist, other] = openAll('ABC', 1, pages)
  const line = new Line([absent, typist, other], () => 3)
  // Asked twice, after the merge and after the heading has been taken back. Both additions must
  // stand in their own lines each time, and the number of lines must not change.
  const check = () => {
    line.settle()
    for (const client of [absent, typist, other]) {
      const text = textOf(client).replace(/\|+/g, '|')
      expect(text).toContain('END1270 FROM AFAR|1271 word')
      expect(text).toContain('END1250 AT ONCE|1251 word')
      expect(text.match(/END\d/g)).toHaveLength(1300)
    }
  }
  // One writes while cut off. The other two are connected, but the second of them writes before
  // the heading has reached him, so his words too go into a line that is being replaced.
  line.disconnect(absent)
  select(absent.editor, behind(absent, 'END1270'))
  type(absent.editor, ' FROM AFAR')
  LOOKS['a heading'](other)
  select(typist.editor, behind(typist, 'END1250'))
  type(typist.editor, ' AT ONCE')
  line.settle()
  line.reconnect(absent)
  check()
  other.editor.commands.undo()
  check()
  for (const { close } of [absent, typist, other]) close()
})

test.each([60, 110])(
  'words written in a long text that is deleted as a whole meanwhile are offered to their writer: %i paragraphs',
  count => {
    // Run with 60 and with 110 paragraphs, so that the same loss is seen in texts of different
    // length. Paragraph 55 exists in both.
    const pages = Array.from({ length: count }, (_, i) => p(`${i} ${'word '.repeat(200)}`))
    const [typist, other] = openAll('AB', 1, pages)
    const orphans = cardsOf(typist.ydoc)
    const line = new Line([typist, other], () => 3)
    line.disconnect(typist)
    select(typist.editor, behind(typist, '55 word'))
    type(typist.editor, ' IN THE MIDDLE')
    // All goes at once while the typist is away. He learns of it when he is connected again, and
    // his own addition has no line left to stand in.
    other.editor.commands.selectAll()
    press(other.editor, 'Backspace')
    line.reconnect(typist)
    line.settle()
    // There is one card, for the paragraph he wrote in, and none for the others that were deleted
    // with it. The first 26 characters are the 7 of '55 word', the 14 he added and the 5 of the
    // next word with its space.
    expect(orphans.get().map(({ text }) => text?.slice(0, 26))).toEqual(['55 word IN THE MIDDLE word'])
    orphans.get()[0].putBack!(orphans.get()[0].text!)
    line.settle()
    for (const client of [typist, other]) expect(textOf(client)).toContain('55 word IN THE MIDDLE word')
    for (const { close } of [typist, other]) close()
  },
)

test('a deleted line is offered as its writer reads it, and comes back with its citation, number, note and line break', () => {
  const words = (text: string): NodeJson => ({ type: 'text', text })
  // Four kinds of inline nodes that are not text. They are listed apart so that their order can be
  // compared with what comes back.
  const objects: NodeJson[] = [
    { type: 'citation', attrs: { tag: 'Smi19' } },
    { type: 'seqField', attrs: { label: 'Figure' } },
    { type: 'noteRef', attrs: { id: 'note', kind: 'footnote', content: '' } },
    { type: 'hardBreak' },
  ]
  const [citation, number, note, lineBreak] = objects
  const content = [
    words('Said '),
    citation,
    words(' of '),
    number,
    words(' here'),
    note,
    lineBreak,
    words('MAZRA.'),
  ]
  const [typist, other] = openAll('AB', 1, [p('FIRST LINE'), { type: 'paragraph', content }, p('LAST LINE')])
  const line = new Line([typist, other], () => 2)
  const { editor, ydoc } = typist
  // Without an entry for the tag the citation could not be read as '(Smith, 2019)', the form in
  // which the card has to show it.
  writeSource(
    ydoc,
    cleanSources([{ tag: 'Smi19', authors: [{ last: 'Smith', first: 'A' }], year: '2019' }])[0],
  )
  setReferenceContext(editor, { ydoc, layout: () => ({}) })
  const orphans = cardsOf(ydoc)
  // Makes the editor act as if it held the keyboard; the card is then expected to carry a caret,
  // which is checked below.
  editor.view.hasFocus = () => true
  select(editor, behind(typist, 'MAZRA.'))
  type(editor, ' Long ago')
  // The other deletes the second block by its positions: 'FIRST LINE' takes up 12, so the block
  // starts at 12. The typist's ' Long ago' has not reached him yet, so it is lost to him unseen.
  const { doc } = other.editor.state
  const start = doc.firstChild!.nodeSize
  other.editor.commands.deleteRange({ from: start, to: start + doc.child(1).nodeSize })
  line.settle()
  const [{ text, caret, putBack }] = orphans.get()
  // In the card the citation and the number are words, the line break is a newline, and the note
  // leaves no trace. The writer can thus edit plain text without seeing the nodes.
  expect(text).toBe('Said (Smith, 2019) of 1 here\nMAZRA. Long ago')
  expect(caret).toBe(text!.length)
  // Edits the text at both ends: 'S' becomes 'It s', three characters more, and an exclamation
  // mark follows. The caret moves by four in all and is at the very end again.
  putBack!(`It s${text!.slice(1)}!`, caret! + 4)
  line.settle()
  for (const client of [typist, other]) {
    const back = client.editor.state.doc.child(1)
    // `textContent` skips nodes that are not text, hence the double spaces where the citation and
    // the number stand. They came back as nodes and not as the words that the card showed for
    // them.
    expect(back.textContent).toBe('It said  of  hereMAZRA. Long ago!')
    const kinds = back.children.flatMap(({ isText, type }) => (isText ? [] : [type.name]))
    expect(kinds).toEqual(objects.map(({ type }) => type))
  }
  const { $head } = editor.state.selection
  expect($head.parent.textBetween(0, $head.parentOffset)).toMatch(/ago!$/)
  for (const { close } of [typist, other]) close()
})

test('whoever deletes a selected line takes what its writer types on, and he is offered all of it', () => {
  const [typist, other] = openAll('AB', 1, START)
  const orphans = cardsOf(typist.ydoc)
  const line = new Line([typist, other], () => 2)
  // The selection is given from the end of the line back to its start. What the typist adds comes
  // in exactly at its edge, and the selection has to take it in as it arrives.
  const end = behind(other, 'MAZRA.')
  select(other.editor, end, other.editor.state.doc.resolve(end).start())
  select(typist.editor, behind(typist, 'MAZRA.'))
  for (const letter of ' It was long ago') {
    type(typist.editor, letter)
    line.tick()
  }
  // By now he has seen most of the letters. The full stop after this is written before the typist
  // hears of the deletion, and it must end up in the same card as the rest.
  press(other.editor, 'Delete')
  type(typist.editor, '.')
  line.settle()
  // Deleting the words leaves the line itself, empty, which is why two bars follow each other.
  for (const client of [typist, other]) expect(textOf(client)).toBe('FIRST LINE||LAST LINE')
  expect(orphans.get().map(({ text }) => text)).toEqual(['STORY OF MAZRA. It was long ago.'])
  for (const { close } of [typist, other]) close()
})

test('whoever types over a line takes none of what its writer types on apart', () => {
  // How many of her letters he has seen by then.
  for (const seen of [0, 5]) {
    const [typist, other] = openAll('AB', 1, START)
    const orphans = cardsOf(typist.ydoc)
    const line = new Line([typist, other], () => 2)
    select(typist.editor, behind(typist, 'MAZRA.'))
    type(typist.editor, ' It was long ago'.slice(0, seen))
    // Settling here divides the letters: those before it are known to the other when he selects
    // the line, those after it are not. With `seen` at 5 he knows ' It w'.
    line.settle()
    type(typist.editor, ' It was long ago'.slice(seen))
    const $end = other.editor.state.doc.resolve(behind(other, 'MAZRA.'))
    select(other.editor, $end.start(), $end.end())
    // The first letter replaces the selection and the others follow it. The words that were still
    // under way arrive while or after the line is typed over.
    for (const letter of 'NEWS') type(other.editor, letter)
    line.settle()
    const [first, second, last] = textOf(other).split('|')
    expect([first, last]).toEqual(['FIRST LINE', 'LAST LINE'])
    // If he knew some of the added words, he has replaced the sentence and all of it goes into a
    // card. If he knew none, they are taken as new words beside his own and stay in the line,
    // before or behind them, and nobody is asked.
    if (seen) expect(second).toBe('NEWS')
    else expect(['NEWS It was long ago', ' It was long agoNEWS']).toContain(second)
    expect(textOf(typist)).toBe(textOf(other))
    const offered = orphans.get().map(({ text }) => text)
    expect(offered).toEqual(seen ? ['STORY OF MAZRA. It was long ago'] : [])
    for (const { close } of [typist, other]) close()
  }
})

test.each<[string, (other: Client) => () => void]>([
  ['types', other => () => type(other.editor, 'NEWS')],
  [
    'pastes',
    ({ editor }) => {
      // The copy is taken while the line still has its old words. The returned function runs
      // later, when the line is longer, so what is pasted equals the earlier line and not the one
      // it replaces.
      const { from, to } = editor.state.selection
      const copied = editor.state.doc.slice(from, to)
      return () => editor.view.dispatch(editor.state.tr.replaceSelection(copied).setMeta('uiEvent', 'paste'))
    },
  ],
])(
  'who has just written in a line is told when somebody %s over it, though he had it already',
  (_how, act) => {
    const [typist, other] = openAll('AB', 1, START)
    const line = new Line([typist, other], () => 2)
    const writer = new Writer(typist)
    const $end = other.editor.state.doc.resolve(behind(other, 'MAZRA.'))
    select(other.editor, $end.start(), $end.pos)
    const write = act(other)
    // The typist's words are settled before anything is done to them, so the other deliberately
    // replaces what he sees. The writer has to be told all the same.
    select(typist.editor, behind(typist, 'MAZRA.'))
    writer.type(' It was long ago')
    line.settle()
    // The start of the line is still right, as the words were added at its end. The end is looked
    // up anew so that the selection covers the addition.
    select(other.editor, $end.start(), behind(other, 'ago'))
    write()
    line.settle()
    expect(writer.inCard).toBe('STORY OF MAZRA. It was long ago')
    writer.stop()
    for (const { close } of [typist, other]) close()
  },
)

test.each<[string, string, (other: Client) => void]>([
  [
    'sets it in capitals',
    'HELLO',
    ({ editor }) => {
      select(editor, editor.state.selection.$from.start(), editor.state.selection.$from.end())
      changeCase(editor, 'upper')
    },
  ],
  [
    'corrects a number that it sums up',
    '120',
    other => {
      // Replaces 55 by 80 in the cell above and has the formulas worked out anew: 40 + 55 made 95,
      // and 40 + 80 makes the expected 120. The line with the sum is rewritten by somebody else
      // without being lost.
      select(other.editor, behind(other, '55') - 2, behind(other, '55'))
      type(other.editor, '80')
      followFormulas(other.editor)
    },
  ],
])('who has just written in a line goes on there when somebody else %s', (_how, text, act) => {
  // One column with two numbers and an empty cell below them, which takes the typed word or the
  // sum.
  const rows = ['40', '55', undefined].map(text => ({
    type: 'tableRow',
    content: [{ type: 'tableCell', content: [p(text)] }],
  }))
  const [typist, other] = openAll('AB', 1, [{ type: 'table', content: rows }, p('LAST')])
  const line = new Line([typist, other], () => 2)
  const writer = new Writer(typist)
  for (const { editor } of [typist, other]) select(editor, behind(typist, '55') + 4)
  if (text === '120') tableFormula(typist.editor, '=SUM(ABOVE)', '')
  else writer.type('hello')
  line.settle()
  act(other)
  line.settle()
  // A change of the words by somebody else is no loss: the line is still there with its new text,
  // so no card may appear.
  expect(writer.inCard).toBeNull()
  expect(textOf(typist)).toContain(text)
  writer.stop()
  for (const { close } of [typist, other]) close()
})

test.each<[string, (client: Client) => void]>([
  [
    'a citation',
    ({ editor }) => editor.commands.insertContent({ type: 'citation', attrs: { tag: 'Smi19' } }),
  ],
  ['a sum', ({ editor }) => tableFormula(editor, '=SUM(ABOVE)', '')],
])('whoever has just put %s alone into a line is told when somebody else deletes it', (what, insert) => {
  // The line to be deleted holds nothing but what was just put in. A citation has no text of its
  // own, so the loss cannot be noticed by looking for lost letters alone.
  const rows = ['40', undefined].map(text => ({
    type: 'tableRow',
    content: [{ type: 'tableCell', content: [p(text)] }],
  }))
  const [typist, other] = openAll('AB', 1, [{ type: 'table', content: rows }, p('LAST')])
  const line = new Line([typist, other], () => 2)
  const writer = new Writer(typist)
  const place = behind(typist, '40') + 4
  select(typist.editor, place)
  insert(typist)
  line.settle()
  const { state, view } = other.editor
  const $line = state.doc.resolve(place)
  const { tr } = state
  // The formula is an attribute and not part of the line, so it is cleared in the same step.
  // Setting an attribute moves no positions, and the range deleted next is still right.
  if (what === 'a sum') tr.setNodeAttribute($line.before(-1), 'formula', null)
  view.dispatch(tr.delete($line.start(), $line.end()))
  line.settle()
  expect(writer.inCard).not.toBeNull()
  writer.putBack()
  line.settle()
  expect(other.editor.state.doc.resolve(place).parent.childCount).toBe(1)
  writer.stop()
  for (const { close } of [typist, other]) close()
})

test('whoever begins a line above the one in which somebody else is writing has it to himself', () => {
  // Nine runs: three delays, and for each of them three numbers of letters that come in between
  // the steps of the other, from none to five.
  for (const delay of [0, 1, 2])
    for (const gap of [0, 2, 5]) {
      const [typist, other] = openAll('AB', 1, START)
      const line = new Line([typist, other], () => delay)
      const letters = SENTENCES[0].split('')
      // Takes letters from the front of the list and writes them, one a tick. The final call with
      // 26 writes whatever is left: with a gap of 5, 4 + 5 + 5 = 14 are gone by then and 12
      // remain.
      const write = (count: number) => {
        for (const letter of letters.splice(0, count)) {
          type(typist.editor, letter)
          line.tick()
        }
      }
      select(typist.editor, behind(typist, 'MAZRA.'))
      write(4)
      select(other.editor, behind(other, 'STORY') - 5)
      press(other.editor, 'Enter')
      write(gap)
      // From the end of the first line two steps lead into the empty one: out of the first and
      // into the next. Letters that come in after this must not draw the caret along.
      select(other.editor, behind(other, 'FIRST LINE') + 2)
      write(gap)
      type(other.editor, 'NEWS')
      write(26)
      line.settle()
      for (const client of [typist, other]) {
        expect(textOf(client)).toBe(`FIRST LINE|NEWS|STORY OF MAZRA.${SENTENCES[0]}|LAST LINE`)
        client.close()
      }
    }
})

test('undo takes back words that someone else has deleted and brought back', () => {
  const [typist, other] = openAll('AB', 1, START)
  const line = new Line([typist, other], () => 2)
  select(typist.editor, behind(typist, 'MAZRA.'))
  type(typist.editor, ' It was long ago')
  line.settle()
  // Yjs does not revive deleted items when a deletion is undone; it puts in new ones with the same
  // content. The typist's undo step still points at the old ones and has to find what replaced
  // them.
  other.editor.chain().selectAll().deleteSelection().run()
  line.settle()
  other.editor.commands.undo()
  line.settle()
  expect(textOf(typist)).toBe('FIRST LINE|STORY OF MAZRA. It was long ago|LAST LINE')
  typist.editor.commands.undo()
  line.settle()
  for (const client of [typist, other]) expect(textOf(client)).toBe('FIRST LINE|STORY OF MAZRA.|LAST LINE')
  for (const { close } of [typist, other]) close()
})

// Three sizes of what is cut, each with two places, and each of these six in two ways: cut and
// paste reach the reader together, or the cut alone comes first.
test.each(
  [
    ['a line', 'an empty line'],
    ['a line', 'a line'],
    ['all words of a line', 'an empty line'],
    ['all words of a line', 'words'],
    ['words', 'an empty line'],
    ['words', 'words'],
  ].flatMap(([what, place]) => ['at once', 'one after the other'].map(how => [what, place, how])),
)('a range is followed when somebody else cuts %s and pastes that into %s, %s', (what, place, how) => {
  const [reader, other] = openAll('AB', 1, [p('FIRST LINE'), p('ONE TWO THREE'), p('LAST LINE'), p()])
  const line = new Line([reader, other], () => 2)
  const end = behind(reader, 'TWO')
  const range = followRange(reader.editor, { from: end - 3, to: end })
  const { editor } = other
  const at = behind(other, 'ONE') - 3
  // Position `at` is the start of 'ONE TWO THREE', which has 13 letters. So 13 takes the words and
  // leaves the line, 15 reaches over the edge into the next line and takes the line with its
  // break, and 8 takes 'ONE TWO ' and its space.
  select(editor, at, at + { 'a line': 15, 'all words of a line': 13, words: 8 }[what]!)
  const cut = editor.state.selection.content()
  // Cut off, the reader misses the moment at which the words are nowhere. In the other case he
  // lives through it, and his range has to wait without a place until the paste arrives.
  if (how === 'at once') line.disconnect(reader)
  editor.view.dispatch(editor.state.tr.deleteSelection().setMeta('uiEvent', 'cut'))
  if (how !== 'at once') line.settle()
  if (place === 'an empty line') select(editor, editor.state.doc.content.size)
  else select(editor, behind(other, place === 'words' ? 'LAST' : 'LAST LINE'))
  editor.view.dispatch(editor.state.tr.replaceSelection(cut).setMeta('uiEvent', 'paste'))
  if (how === 'at once') line.reconnect(reader)
  line.settle()
  const { from, to } = range.now()
  // Both are asked: that the range reads the right word at the new place, and that it counts as
  // whole.
  expect([reader.editor.state.doc.textBetween(from, to), range.isIntact()]).toEqual(['TWO', true])
  range.stop()
})

test.each(['FAIR', '9 May', '7', 'none'])(
  'whoever writes behind "%s" in a line that others make a row of a table goes on in that cell',
  word => {
    for (const delay of [0, 1, 4]) {
      // Tabs mark the later columns. One cell ends in a no-break space, and another holds a lone
      // number.
      const [typist, other] = openAll('AB', 1, [
        p('FAIR\t9 May\t7'),
        p('TREE\t26 June\u00a0\tnone'),
        p('END'),
      ])
      const orphans = cardsOf(typist.ydoc)
      const line = new Line([typist, other], () => delay)
      const write = (words: string) => {
        for (const letter of words) {
          type(typist.editor, letter)
          line.tick()
        }
      }
      select(typist.editor, behind(typist, word))
      write(' and so')
      // Where the line has no delay the typist is cut off instead, so that ' on' is again written
      // into a line that no longer exists for the other.
      if (!delay) line.disconnect(typist)
      select(other.editor, 1, behind(other, 'none'))
      textToTable(other.editor)
      write(' on')
      if (!delay) line.reconnect(typist)
      line.settle()
      const cells = () => textOf(typist).split(/\|+/).filter(Boolean)
      // The no-break space behind '26 June' is not in the cell, yet it must be there again when
      // the table is undone, as the last expectation demands.
      const rows = ['FAIR', '9 May', '7', 'TREE', '26 June', 'none', 'END']
      expect(cells()).toEqual(rows.map(cell => (cell === word ? `${word} and so on` : cell)))
      expect(orphans.get()).toEqual([])
      other.editor.commands.undo()
      line.settle()
      // After the undo the typist's words may stand in the line or be gone with the table: the
      // comparison takes them out where it finds them and asks for the rest to be as at the start.
      for (const client of [typist, other])
        expect(textOf(client).replace(`${word} and so on`, word)).toBe(
          'FAIR\t9 May\t7|TREE\t26 June\u00a0\tnone|END',
        )
      for (const { close } of [typist, other]) close()
    }
  },
)

test('whoever writes in the middle of a line that someone cuts and pastes goes on at that place', () => {
  const [typist, other] = openAll('AB', 1, [p('FIRST LINE'), p('ONE TWO THREE'), p('LAST LINE')])
  const orphans = cardsOf(typist.ydoc)
  const line = new Line([typist, other], () => 2)
  select(typist.editor, behind(typist, 'TWO'))
  type(typist.editor, ' AND')
  const { editor } = other
  // The other has not yet received ' AND', so the line he cuts, and will paste, is the one without
  // it.
  const [first, cut] = editor.state.doc.children
  const at = first.nodeSize
  editor.view.dispatch(editor.state.tr.delete(at, at + cut.nodeSize).setMeta('uiEvent', 'cut'))
  line.settle()
  const [{ text = '', putBack, whenBack }] = orphans.get()
  const typed = text.replace('AND', 'AND A')
  // `whenBack` is given what to do once the line is in the text again: here, to put in the words
  // edited in the card and set the caret before ' THREE'. It returns the function that ends the
  // waiting.
  const end = whenBack!(() => {
    putBack!(typed, typed.indexOf(' THREE'))
    return undefined
  })
  // The false clock must be in place before the paste, so that delays begun by its arrival can be
  // run off at once by `runAllTimers`.
  vi.useFakeTimers()
  editor.view.dispatch(editor.state.tr.insert(editor.state.doc.content.size, cut).setMeta('uiEvent', 'paste'))
  line.settle()
  vi.runAllTimers()
  vi.useRealTimers()
  // Written without choosing a place, so the letters show where the caret has been left: between
  // 'A' and ' THREE' of the pasted line.
  for (const letter of ' HALF') type(typist.editor, letter)
  line.settle()
  for (const client of [typist, other])
    expect(textOf(client)).toBe('FIRST LINE|LAST LINE|ONE TWO AND A HALF THREE')
  end()
  for (const { close } of [typist, other]) close()
})

test('whoever writes in a table that someone cuts and pastes goes on there, and it stands once', () => {
  const cell = (text: string) => ({ type: 'tableCell', content: [p(text)] })
  const rows = ['ONE', 'TWO'].map(text => ({ type: 'tableRow', content: [cell(text), cell('SAME')] }))
  const [typist, other] = openAll('AB', 1, [
    p('FIRST LINE'),
    { type: 'table', content: rows },
    p('LAST LINE'),
  ])
  const orphans = cardsOf(typist.ydoc)
  const line = new Line([typist, other], () => 2)
  select(typist.editor, behind(typist, 'TWO'))
  type(typist.editor, ' AND')
  const { editor } = other
  const table = editor.state.doc.child(1)
  const at = editor.state.doc.child(0).nodeSize
  // The whole table goes, but the typist wrote in one cell, and the card holds the words of that
  // cell alone.
  editor.view.dispatch(editor.state.tr.delete(at, at + table.nodeSize).setMeta('uiEvent', 'cut'))
  line.settle()
  const [{ text, putBack, whenBack }] = orphans.get()
  expect(text).toBe('TWO AND')
  const end = whenBack!(() => {
    putBack!(`${text} MORE`)
    return undefined
  })
  const paste = () => {
    const { tr, doc } = editor.state
    editor.view.dispatch(tr.insert(doc.content.size, table).setMeta('uiEvent', 'paste'))
  }
  vi.useFakeTimers()
  // Ends the undo step of the cut. Without that the paste could join it, and the undo further down
  // would take back both together.
  endStep(other.undoManager)
  paste()
  line.settle()
  vi.runAllTimers()
  line.settle()
  vi.useRealTimers()
  // The pasted table must be the only one, with the edited words in their cell. 'SAME' stands in
  // both rows, so the right cell cannot be told by its neighbour.
  for (const client of [typist, other])
    expect(textOf(client)).toMatch(/^FIRST LINE\|LAST LINE\|+ONE\|+SAME\|+TWO AND MORE\|+SAME\|*$/)
  end()
  // Taking back the paste removes the pasted rows, but the words the typist put in are his and
  // stay as a line of their own.
  editor.commands.undo()
  line.settle()
  expect(textOf(typist)).toMatch(/^FIRST LINE\|LAST LINE\|+TWO AND MORE\|*$/)
  for (const { close } of [typist, other]) close()
})

/**
 * Two lines of code are one block with a newline in its text, unlike two paragraphs.
 */
const CODE: NodeJson = { type: 'codeBlock', content: [{ type: 'text', text: 'let one\nlet two' }] }

test.each([
  ['code of two lines', CODE],
  ['a page break', { type: 'pageBreak' }],
])('a sentence stays whole when someone else remakes the lines around %s', (_name, between) => {
  const lines = [...START.slice(0, 2), between, p('LAST LINE')]
  // The lines above and below the block in the middle are both remade, while the block itself,
  // which cannot become part of a heading, stays between them.
  const acts = ['STORY', 'LAST'].map(word =>
    at(word, ({ editor }) => editor.commands.toggleHeading({ level: 3 })),
  )
  expect(faultsOf({ lines, places: ['OF'], acts, offline: 'typist' })).toEqual([])
})

test('deleted code comes back as one block, with the line that was typed on', () => {
  const [typist, other] = openAll('AB', 1, [p('FIRST LINE'), CODE, p('LAST LINE')])
  const orphans = cardsOf(typist.ydoc)
  const line = new Line([typist, other], () => 3)
  select(typist.editor, behind(typist, 'let one'))
  type(typist.editor, ' = 1')
  // One behind the end of the first line is the position before the code, so the range covers
  // exactly that block.
  const start = behind(other, 'FIRST LINE') + 1
  other.editor.commands.deleteRange({ from: start, to: start + other.editor.state.doc.child(1).nodeSize })
  line.settle()
  const [{ text = '', putBack }] = orphans.get()
  // The added line is parted by a newline and must stay within the block instead of becoming a
  // paragraph after it.
  putBack!(`${text}\nend`)
  line.settle()
  for (const client of [typist, other])
    expect(textOf(client)).toBe('FIRST LINE|let one = 1\nlet two\nend|LAST LINE')
  for (const { close } of [typist, other]) close()
})

test('undo takes back the same words in two lines that someone else has remade', () => {
  const [typist, other] = openAll('AB', 1, START)
  const line = new Line([typist, other], () => 3)
  const words = ['FIRST', 'OF']
  line.disconnect(typist)
  // The same letter goes into two lines. When these have been remade, an undo that searched by
  // content alone could take the wrong 'x', or the same one twice.
  for (const word of words) {
    select(typist.editor, behind(typist, word))
    type(typist.editor, 'x')
  }
  for (const word of words) {
    select(other.editor, behind(other, word))
    other.editor.commands.toggleHeading({ level: 3 })
  }
  line.reconnect(typist)
  line.settle()
  expect(textOf(other)).toBe('FIRSTx LINE|STORY OFx MAZRA.|LAST LINE')
  while (typist.undoManager.undoStack.length) typist.editor.commands.undo()
  line.settle()
  for (const client of [typist, other]) expect(textOf(client)).toBe('FIRST LINE|STORY OF MAZRA.|LAST LINE')
  for (const { close } of [typist, other]) close()
})

test('of two lines with the same words that were put back, each has what was typed in it meanwhile', () => {
  const clients = openAll('ABC', 1, [p('FIRST LINE'), p('SAME'), p('SAME'), p('LAST LINE')])
  const [typist, other, absent] = clients
  const orphans = cardsOf(typist.ydoc)
  const line = new Line(clients, () => 3)
  const start = behind(other, 'FIRST LINE') + 1
  // The ends of both lines: each 'SAME' takes up six positions, one edge, four letters and the
  // other edge, so they end at 5 and at 6 + 5 = 11 behind the start.
  const ends = [start + 5, start + 11]
  line.disconnect(absent)
  select(absent.editor, ends[1])
  type(absent.editor, '!')
  // From the bottom up, because a letter in the upper line would move the end of the lower one by
  // one.
  for (const end of ends.toReversed()) {
    select(typist.editor, end)
    type(typist.editor, 'x')
  }
  // The other has not seen the added letters, so for him both lines together still have the length
  // 12.
  other.editor.commands.deleteRange({ from: start, to: start + 12 })
  line.settle()
  const [{ text = '', putBack }] = orphans.get()
  putBack!(text)
  line.settle()
  // Only now does the exclamation mark arrive, written in the second line before it was deleted.
  // The words of both lines are alike, so the text cannot say where it belongs; it must be in the
  // second one, on either side of the 'x'.
  line.reconnect(absent)
  line.settle()
  for (const client of clients) expect(textOf(client)).toMatch(/^FIRST LINE\|SAMEx\|SAME(x!|!x)\|LAST LINE$/)
  for (const { close } of clients) close()
})

/**
 * From behind one word to behind another; an empty text for the start of the line, or for all of it. Without `from`, all above goes
 * too.
 */
const deletes =
  (from: string | null, to: string): Act =>
  other => {
    const lineStart = () => behind(other, 'STORY') - 'STORY'.length
    // Null stands for the start of the whole text, an empty word for the start of the line, and
    // otherwise the deletion begins behind the given word.
    const start = from === null ? 1 : from ? behind(other, from) : lineStart()
    const { state, view } = other.editor
    // With no end given the block itself goes, edges included: `start - 1` lies before the block
    // if `start` is the start of its text. In the other cases a selection is deleted, which can
    // join two lines.
    if (!to) {
      view.dispatch(state.tr.delete(start - 1, state.doc.resolve(start).after()))
      return
    }
    view.dispatch(state.tr.setSelection(TextSelection.create(state.doc, start, behind(other, to))))
    other.editor.commands.deleteSelection()
  }

/** Writes on where his words are offered to him, as the card does that has the keyboard then. */
function keepsWords(seed: number, delete_: Act, isOffline: boolean) {
  const random = randomNumbers(seed)
  const [typist, other] = openAll('AB', seed, START)
  // An element can hold the focus only when it is part of the document, and the card's caret
  // depends on where the writer was.
  document.body.append(typist.editor.view.dom.parentElement!)
  typist.editor.view.focus()
  const orphans = cardsOf(typist.ydoc)
  const line = new Line([typist, other], () => Math.floor(random() * 7))
  select(typist.editor, behind(typist, 'OF'))
  const at = Math.floor(random() * 24)
  let typedOn = ''
  if (isOffline) line.disconnect(typist)
  for (const [i, letter] of [...SENTENCES[0]].entries()) {
    // As soon as there is a card, the letters go there and no longer into the editor. If the
    // typist is cut off, no card appears during the loop and all 26 go into his own copy.
    if (orphans.get().length) typedOn += letter
    else type(typist.editor, letter)
    if (i === at) delete_(other, random)
    line.tick()
  }
  if (isOffline) line.reconnect(typist)
  line.settle()
  const left = [typist, other].map(textOf)
  // The later letters are put in at the caret that the card reports: with 'STORY OFabc MAZRA.' and
  // the caret behind 'c', a 'd' typed on gives 'STORY OFabcd MAZRA.'. A wrong caret would thus
  // show as letters out of order.
  const [{ text = '', caret = 0, putBack }] = orphans.get()
  const words = text.slice(0, caret) + typedOn + text.slice(caret)
  putBack!(words)
  line.settle()
  const mended = [typist, other].map(textOf)
  // The deletion is taken back after the words have been put back. The line then has two reasons
  // to be there, yet it may stand there once only.
  other.editor.commands.undo()
  line.settle()
  const undone = [typist, other].map(textOf)
  for (const { close } of [typist, other]) close()
  return { left, words, mended, undone }
}

/**
 * The line with all that was typed behind 'OF'.
 */
const WRITTEN = `STORY OF${SENTENCES[0]} MAZRA.`
test.each([
  ['a line', '', '', 'FIRST LINE|LAST LINE', 'FIRST LINE|#|LAST LINE'],
  ['all the words of a line', '', 'MAZRA.', 'FIRST LINE||LAST LINE', 'FIRST LINE|#|LAST LINE'],
  ['a line with the end of the one above', 'FIRST', 'MAZRA.', 'FIRST|LAST LINE', 'FIRST|#|LAST LINE'],
  ['a line with the start of the one below', '', 'LAST', 'FIRST LINE| LINE', 'FIRST LINE|#| LINE'],
  ['half a line and half of the next', 'STORY ', 'LAST ', 'FIRST LINE|STORY LINE', 'FIRST LINE|STORY #|LINE'],
  ['half a line and half of the one above', 'FIRST', 'MAZ', 'FIRSTRA.|LAST LINE', 'FIRST|#RA.|LAST LINE'],
  ['half a line and all of the one above', null, 'MAZ', 'RA.|LAST LINE', '#RA.|LAST LINE'],
])(
  'whoever writes in %s that someone else deletes keeps all of his words, also when that is undone',
  (_name, from, to, left, mended) => {
    // What is lost to the writer is his part of the deletion, not the whole line, where some of it
    // is left. Starting behind 'STORY ' leaves these six characters in place, and ending behind
    // 'MAZ' leaves 'RA.'.
    const words = WRITTEN.slice(from === 'STORY ' ? from.length : 0, to === 'MAZ' ? -'RA.'.length : undefined)
    for (const isOffline of [false, true])
      for (let seed = 1; seed <= RUNS; seed++)
        expect([seed, keepsWords(seed, deletes(from, to), isOffline)]).toEqual([
          seed,
          {
            left: [left, left],
            words,
            mended: Array(2).fill(mended.replace('#', words)),
            undone: Array(2).fill(`FIRST LINE|${WRITTEN}|LAST LINE`),
          },
        ])
  },
)

test.each([
  [
    'its start and the end of the one above',
    'FIRST',
    'STORY',
    'MAZRA',
    'FIRST OF MAZRAxy.|LAST LINE',
    'STORY',
  ],
  ['its start and all of the one above', '', 'STORY', 'MAZRA', ' OF MAZRAxy.|LAST LINE', 'STORY'],
  ['its end and the start of the one below', 'STORY', 'LAST', 'STO', 'FIRST LINE|STOxyRY LINE', ' OF MAZRA.'],
  ['a word at its other end', 'OF ', 'MAZRA.', 'STO', 'FIRST LINE|STOxyRY OF |LAST LINE', undefined],
])(
  'whoever writes on in a line of which someone else deletes %s keeps his place, and is told where that tears it',
  (_name, from, to, word, left, offered) => {
    // The columns are where the deletion starts and ends, where the typist stands, what is left
    // after it, and what the card offers. In the last row a word goes from the middle of things,
    // the line is not torn, and there is no card.
    for (const isOffline of [false, true]) {
      const [typist, other] = openAll('AB', 1, START)
      document.body.append(typist.editor.view.dom.parentElement!)
      typist.editor.view.focus()
      const orphans = cardsOf(typist.ydoc)
      const line = new Line([typist, other], () => 2)
      const settled = () => {
        line.settle()
        expect(textOf(other)).toBe(textOf(typist))
        return textOf(typist)
      }
      select(typist.editor, behind(typist, word))
      if (isOffline) line.disconnect(typist)
      // One letter is written before the deletion arrives and one after it. If they stand side by
      // side in the end, the caret has kept its place.
      type(typist.editor, 'x')
      select(other.editor, from ? behind(other, from) : 1, behind(other, to))
      press(other.editor, 'Delete')
      other.editor.commands.deleteSelection()
      if (isOffline) line.reconnect(typist)
      line.settle()
      type(typist.editor, 'y')
      expect(settled()).toBe(left)
      // The card has no caret here, as the writer still stands in what is left of his line and not
      // in the part that went.
      expect(orphans.get().map(({ text, caret }) => [text, caret])).toEqual(
        offered ? [[offered, undefined]] : [],
      )

      // The line as it should be with both letters, for instance 'STORY OF MAZRAxy.'. It must be
      // reached by putting the card back, where there is one, and again after the other has undone
      // his deletion, without doubling the part that came back twice.
      const whole = 'STORY OF MAZRA.'.replace(word, `${word}xy`)
      orphans.get()[0]?.putBack?.(offered ?? '')
      if (offered) expect(settled().split('|')).toContain(whole)
      other.editor.commands.undo()
      expect(settled()).toBe(`FIRST LINE|${whole}|LAST LINE`)
      while (typist.undoManager.undoStack.length) typist.editor.commands.undo()
      expect(settled()).toBe('FIRST LINE|STORY OF MAZRA.|LAST LINE')
      for (const { close } of [typist, other]) close()
    }
  },
)

test('whoever writes in a line of which someone else corrects the first word, and deletes the one above, is asked nothing', () => {
  // Once the typist writes within the word that is replaced, and once behind the next one. In the
  // first case his letters lose the word around them and have to stay behind the new one: 'TALExy
  // OF'.
  for (const word of ['STO', 'OF']) {
    const [typist, other] = openAll('AB', 1, START)
    document.body.append(typist.editor.view.dom.parentElement!)
    typist.editor.view.focus()
    const orphans = cardsOf(typist.ydoc)
    const line = new Line([typist, other], () => 2)
    line.disconnect(other)
    select(typist.editor, behind(typist, word))
    type(typist.editor, 'xy')
    const end = behind(other, 'STORY')
    select(other.editor, end - 'STORY'.length, end)
    type(other.editor, 'TALE')
    other.editor.commands.deleteRange({ from: 0, to: other.editor.state.doc.firstChild!.nodeSize })
    line.reconnect(other)
    line.settle()
    const left = word === 'OF' ? 'TALE OFxy MAZRA.|LAST LINE' : 'TALExy OF MAZRA.|LAST LINE'
    // No card, because his letters are still in the text and his line was changed on purpose, not
    // torn.
    expect([orphans.get(), textOf(typist), textOf(other)]).toEqual([[], left, left])
    for (const { close } of [typist, other]) close()
  }
})

/**
 * Each argument holds the blocks of one item, so an item can have a paragraph and a further list
 * below it.
 */
const list = (...items: NodeJson[][]): NodeJson => ({
  type: 'bulletList',
  content: items.map(content => ({ type: 'listItem', content })),
})

/** `UPPER` and `LOWER` are lines, of which somebody deletes the end of the one and the start of the other. */
const [UPPER, LOWER] = [p('UPPER GONE'), p('GONE LOWER')]
test.each<[string, NodeJson[]]>([
  ['in two points', [list([p('TOP')], [UPPER], [LOWER], [p('END')])]],
  ['above a list and in its first point', [UPPER, list([LOWER], [p('END')])]],
  ['in a point and in the first one under it', [list([UPPER, list([LOWER], [p('IN')])], [p('END')])]],
  ['in two points, with others under the lower one', [list([p('TOP')], [UPPER], [LOWER, list([p('IN')])])]],
  ['in a point and in one above its level', [list([p('TOP'), list([UPPER])], [LOWER], [p('END')])]],
  [
    'in a point and in the first one under the next',
    [list([p('TOP')], [UPPER], [p('GONE'), list([LOWER], [p('IN')])], [p('END')])],
  ],
  ['above a quote and in it', [UPPER, { type: 'blockquote', content: [LOWER, p('END')] }]],
])(
  'whoever brings back what others have deleted from one line into the next %s has both of them where they stood',
  (_name, content) => {
    // The writer stands once in the line whose end is deleted and once in the one whose start is,
    // since the two halves are merged into one line and either may be the one that has to leave.
    for (const word of ['UPPER', 'LOWER']) {
      const [typist, other] = openAll('AB', 1, [p('FIRST LINE'), ...content, p('LAST LINE')])
      typist.editor.view.hasFocus = () => true
      const orphans = cardsOf(typist.ydoc)
      const line = new Line([typist, other], () => 2)
      // Compares the printed document and not its text, so that the level of an item or its place
      // in a quote counts as well.
      const shown = () => {
        line.settle()
        const [text, same] = [typist, other].map(({ editor }) => String(editor.state.doc))
        expect(same).toBe(text)
        return text
      }
      const before = shown()
      select(typist.editor, behind(typist, word))
      type(typist.editor, '!')
      // 'GONE ' with its space is found only in the lower line, so the selection runs from behind
      // 'UPPER' to just before 'LOWER'. The writer's mark is still under way and arrives after the
      // selection has been made.
      select(other.editor, behind(other, 'UPPER'), behind(other, 'GONE '))
      line.settle()
      other.editor.commands.deleteSelection()
      line.settle()
      const [{ text = '', putBack }] = orphans.get()
      putBack!(text)
      line.settle()
      other.editor.commands.undo()
      // The undo follows the putting back, so both bring the same line break and words; the result
      // has to be the first document plus the one mark.
      expect(shown()).toBe(before.replace(word, `${word}!`))
      while (typist.undoManager.undoStack.length) typist.editor.commands.undo()
      expect(shown()).toBe(before)
      for (const { close } of [typist, other]) close()
    }
  },
)

test.each([
  ['all its words', 'MAZRA!.'],
  ['the line', ''],
])(
  'a press of undo takes back a step that can be seen where both have brought back %s, the other by his own undo',
  (_name, to) => {
    const [typist, other] = openAll('AB', 1, START)
    typist.editor.view.hasFocus = () => true
    const orphans = cardsOf(typist.ydoc)
    const line = new Line([typist, other], () => 2)
    // Two marks in two lines, each closed as an undo step of its own, so that the presses below
    // can be told apart.
    for (const word of ['FIRST', 'MAZRA']) {
      select(typist.editor, behind(typist, word))
      type(typist.editor, '!')
      endStep(typist.undoManager)
      line.settle()
    }
    deletes('', to)(other, () => 0)
    line.settle()
    const [{ text = '', putBack }] = orphans.get()
    putBack!(`${text} MORE`)
    line.settle()
    other.editor.commands.undo()
    line.settle()
    // The last line was put back by the typist and also by the other's undo. Taking back the
    // typist's part therefore removes just ' MORE', and each further press must change something
    // that can be seen. The three redos lead the same way back.
    for (const [command, lines] of [
      ['undo', 'FIRST! LINE|STORY OF MAZRA!.|LAST LINE'],
      ['undo', 'FIRST! LINE|STORY OF MAZRA.|LAST LINE'],
      ['undo', 'FIRST LINE|STORY OF MAZRA.|LAST LINE'],
      ['redo', 'FIRST! LINE|STORY OF MAZRA.|LAST LINE'],
      ['redo', 'FIRST! LINE|STORY OF MAZRA!.|LAST LINE'],
      ['redo', 'FIRST! LINE|STORY OF MAZRA!. MORE|LAST LINE'],
    ] as const) {
      typist.editor.commands[command]()
      line.settle()
      expect([typist, other].map(textOf), command).toEqual([lines, lines])
    }
    for (const { close } of [typist, other]) close()
  },
)

test.each<[string, string[], string | null]>([
  ['types on', ['x'], 'STORY OF MAZRA.'],
  ['takes a letter away', ['Shift', 'Backspace'], 'STORY OF MAZRA.'],
  ['only reads', [], null],
  ['goes elsewhere before he types', ['ArrowDown', 'x'], null],
])('of a deleted line in which he has only stood, a user who %s is told', (_name, keys, words) => {
  const [reader, other] = openAll('AB', 1, START)
  // The editor is put into the page, as its focus and its key events are part of what is tested
  // here.
  const page = document.body.appendChild(reader.editor.view.dom.parentElement!)
  reader.editor.view.focus()
  const orphans = cardsOf(reader.ydoc)
  const line = new Line([reader, other], () => 3)
  const { dom } = reader.editor.view
  // A press of the pointer comes first, so that the caret stands there by the user's own doing.
  dom.dispatchEvent(new Event('pointerdown', { bubbles: true }))
  select(reader.editor, behind(reader, 'MAZRA.'))
  deletes('', '')(other, () => 0)
  line.settle()
  // Nobody is asked yet: he has written nothing, and perhaps he was just reading.
  expect(orphans.get()).toEqual([])
  // The keys are sent as bare events. A key that writes or erases brings the card, while an arrow
  // key first means that he has left the place, and the letter after it no longer concerns the
  // lost line.
  for (const key of keys) dom.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  expect(orphans.get().map(({ text }) => text)).toEqual(words === null ? [] : [words])
  if (words !== null) {
    const [{ text = '', caret, putBack }] = orphans.get()
    // The letter that called up the card is part of what he wants to write, so it is added at the
    // caret and the caret moves on by one.
    putBack!(`${text}x`, caret! + 1)
    line.settle()
    for (const client of [reader, other]) expect(textOf(client)).toBe(`FIRST LINE|${words}x|LAST LINE`)
  }
  page.remove()
  for (const { close } of [reader, other]) close()
})

test('who takes back that he has put a torn line together finds it torn, also where it was deleted and brought back before', () => {
  const [typist, other] = openAll('AB', 1, START)
  document.body.append(typist.editor.view.dom.parentElement!)
  typist.editor.view.focus()
  const orphans = cardsOf(typist.ydoc)
  const line = new Line([typist, other], () => 2)
  // Does something, lets it arrive, makes sure that both read the same, and returns that text.
  // This keeps the long chain below to one line a step.
  const after = (act: () => void) => {
    act()
    line.settle()
    expect(textOf(other)).toBe(textOf(typist))
    return textOf(typist)
  }
  // The words are known to the other when he deletes, the exclamation mark is not. He deletes from
  // behind 'FIRST' to behind 'STORY', which joins what is left of the line to the one above.
  const tear = (words: string) => () => {
    select(typist.editor, behind(typist, 'MAZRA'))
    type(typist.editor, words)
    line.settle()
    type(typist.editor, '!')
    deletes('FIRST', 'STORY')(other, () => 0)
  }
  const putBack = () => {
    const [{ id, text = '', putBack }] = orphans.get()
    putBack!(text)
    // The card is removed once used, since the next one is read from the front of the list again.
    orphans.remove(id)
  }
  const undo = ({ editor }: Client) => after(() => editor.commands.undo())
  after(tear(' YOU'))
  after(putBack)
  // Undo and redo of the mending must lead back to the mended line, not to a second copy of the
  // torn part.
  undo(typist)
  expect(after(() => typist.editor.commands.redo())).toBe('FIRST|STORY OF MAZRA YOU!.|LAST LINE')
  expect(undo(other)).toBe('FIRST LINE|STORY OF MAZRA YOU!.|LAST LINE')
  // Torn a second time, after the line had been deleted in part and brought back by two people. '
  // AND!' is written behind 'MAZRA' and so comes before the earlier ' YOU!'.
  after(tear(' AND'))
  expect(after(putBack)).toBe('FIRST|STORY OF MAZRA AND! YOU!.|LAST LINE')
  // After the undo 'STORY' is missing again, while the lines stay apart.
  expect(undo(typist)).toBe('FIRST| OF MAZRA AND! YOU!.|LAST LINE')
  after(() => typist.editor.commands.redo())
  expect(undo(other)).toBe('FIRST LINE|STORY OF MAZRA AND! YOU!.|LAST LINE')
  for (const { close } of [typist, other]) close()
})

test('whoever writes in a paragraph is told nothing where another takes back that he has parted it, with his own words', () => {
  const [typist, other] = openAll('AB', 1, START)
  document.body.append(typist.editor.view.dom.parentElement!)
  typist.editor.view.focus()
  const orphans = cardsOf(typist.ydoc)
  const line = new Line([typist, other], () => 2)
  select(other.editor, behind(other, 'STORY '))
  press(other.editor, 'Enter')
  type(other.editor, 'NOTE: ')
  line.settle()
  select(typist.editor, behind(typist, 'MAZRA'))
  type(typist.editor, 'x')
  line.settle()
  // Goes on until both the added word and the break are gone, as they may be one step or two on
  // the stack.
  while (textOf(other).includes('NOTE') || textOf(other).includes('STORY |')) other.editor.commands.undo()
  line.settle()
  // The words that go were not the typist's, and his own line is moved rather than lost, so there
  // is nothing to ask him.
  expect([textOf(typist), orphans.get()]).toEqual(['FIRST LINE|STORY OF MAZRAx.|LAST LINE', []])
  for (const { close } of [typist, other]) close()
})

test('whoever has only stood in what is left of a torn line is told when he types, and the key writes there', () => {
  const [reader, other] = openAll('AB', 1, START)
  const page = document.body.appendChild(reader.editor.view.dom.parentElement!)
  const { dom } = reader.editor.view
  reader.editor.view.focus()
  const line = new Line([reader, other], () => 3)
  const orphans = cardsOf(reader.ydoc)
  dom.dispatchEvent(new Event('pointerdown', { bubbles: true }))
  select(reader.editor, behind(reader, 'MAZRA'))
  deletes('FIRST', 'STORY')(other, () => 0)
  line.settle()
  expect(orphans.get()).toEqual([])
  // Notes which keys reach the editor. The card may open on a key, but it must not swallow it,
  // because the line the user stands in is still there to take the letter.
  const keys: string[] = []
  dom.addEventListener('keydown', ({ key }) => void keys.push(key))
  dom.dispatchEvent(new KeyboardEvent('keydown', { key: 'x', bubbles: true }))
  expect([keys, orphans.get().map(({ text, caret }) => [text, caret])]).toEqual([
    ['x'],
    [['STORY', undefined]],
  ])
  page.remove()
  for (const { close } of [reader, other]) close()
})

test('replacing a word everywhere leaves alone what someone else changed between two of them', () => {
  const [editing, other] = openAll('AB', 1, [p('a cat saw one bird and one mouse near the cat house')])
  const line = new Line([editing, other], () => 3)
  setSearch(editing.editor, 'cat', {})
  replaceAll(editing.editor, 'lion')
  // The other adds and deletes words between the two places that are replaced. If the replacement
  // rewrote all from the first to the last, his changes would be lost.
  select(other.editor, behind(other, 'one bird '))
  type(other.editor, 'sing ')
  // Looked up after 'sing ' has been typed, so that the position already counts these five
  // letters.
  const mouse = behind(other, 'one mouse ')
  other.editor.commands.deleteRange({ from: mouse - 'one mouse '.length, to: mouse })
  line.settle()
  const merged = 'a lion saw one bird sing and near the lion house'
  expect([editing, other].map(textOf)).toEqual([merged, merged])
  editing.editor.commands.undo()
  line.settle()
  // The undo gives back the two old words and leaves the changes of the other in place.
  expect([editing, other].map(textOf)).toEqual(Array(2).fill(merged.replaceAll('lion', 'cat')))
  for (const { close } of [editing, other]) close()
})

test('an undo brings back more letters than a function takes arguments', () => {
  // 300,000 letters. Spreading that many into the arguments of one call goes beyond what
  // JavaScript engines take and throws.
  const text = 'story '.repeat(50_000)
  const [{ editor, close }] = openAll('A', 1, [p(text), p('end')])
  editor.commands.deleteRange({ from: 1, to: 1 + text.length })
  expect(editor.getText().trim()).toBe('end')
  editor.commands.undo()
  // Compares to a boolean, so that a failure does not print the whole text twice.
  expect(editor.state.doc.child(0).textContent === text).toBe(true)
  close()
})

const cell = (text: string): NodeJson => ({ type: 'tableCell', content: [p(text)] })
const TABLE: NodeJson = {
  type: 'table',
  content: ['1', '2'].map(n => ({ type: 'tableRow', content: [cell(`a${n}`), cell(`b${n}`)] })),
}
/**
 * Writes a table as one string for each row: cells are parted by commas and the blocks within a
 * cell by slashes. 'a1/new,b1' is a row whose first cell has two lines. Rows of a table that
 * stands there twice would show up as further entries.
 */
const rowsOf = ({ editor }: Client) => {
  const rows: string[] = []
  editor.state.doc.descendants(node => {
    if (node.type.name === 'tableRow')
      rows.push(node.children.map(({ children }) => children.map(each => each.textContent).join('/')).join())
  })
  return rows
}
const beginLine = (client: Client, word: string, text: string) => {
  select(client.editor, behind(client, word))
  press(client.editor, 'Enter')
  type(client.editor, text)
}

test('a line that someone begins in a cell stays in its row when the quote around the table is undone', () => {
  const [quoting, typist] = openAll('AB', 1, [p('first'), TABLE, p('last')])
  const line = new Line([quoting, typist], () => 3)
  // From within the first line to within the last one, so the quote takes in the table between
  // them.
  select(quoting.editor, 2, behind(quoting, 'las'))
  quoting.editor.commands.toggleBlockquote()
  line.settle()
  beginLine(typist, 'a1', 'new')
  line.settle()
  // The undo moves the table out of the quote again, together with a line that was not there when
  // the quote was made.
  quoting.editor.commands.undo()
  line.settle()
  for (const client of [quoting, typist]) expect(rowsOf(client)).toEqual(['a1/new,b1', 'a2,b2'])
  for (const { close } of [quoting, typist]) close()
})

test('a line that someone begins in a cell stays in its row when two have moved the table', () => {
  const [one, other, typist] = openAll('ABC', 2, [p('first'), p('second'), TABLE, p('last')])
  const line = new Line([one, other, typist], () => 3)
  // One moves the table while cut off, and the other makes the same move with a connection. The
  // typist writes in the table as the other has moved it, and then the first move arrives on top.
  line.disconnect(one)
  for (const client of [one, other]) {
    select(client.editor, behind(client, 'a1'))
    moveOutline(client.editor, true)
  }
  line.settle()
  beginLine(typist, 'a1', 'new')
  line.settle()
  line.reconnect(one)
  line.settle()
  for (const client of [one, other, typist]) expect(rowsOf(client)).toEqual(['a1/new,b1', 'a2,b2'])
  for (const { close } of [one, other, typist]) close()
})

test('where one adds a row and another a column at once, the table has one more of each, whoever writes on', () => {
  const people = openAll('ABC', 1, [p('first'), TABLE, p('last')])
  const line = new Line(people, () => 3)
  const [one, other] = people
  for (const client of [one, other]) select(client.editor, behind(client, 'a1'))
  one.editor.commands.addRowAfter()
  other.editor.commands.addColumnAfter()
  line.settle()
  // Each of the three writes in the same three places, since a merged table may need cells added
  // to be even again. The middle row must keep three empty cells: the one where the new row and
  // the new column cross has been made by neither of them.
  for (const word of ['first', 'a1', 'b2']) {
    for (const client of people) {
      select(client.editor, behind(client, word))
      type(client.editor, '!')
    }
    line.settle()
  }
  for (const client of people) {
    expect(rowsOf(client)).toEqual(['a1!!!,,b1', ',,', 'a2,,b2!!!'])
    client.close()
  }
})

/**
 * Who takes back his steps first.
 */
const ORDERS = [
  [0, 1],
  [1, 0],
]
test.each(['paragraph', 'tableRow'])(
  'a %s that two cut and paste to different places stands there once, also when they take it back',
  type => {
    for (const [seed, order] of [0, 1].flatMap(seed => ORDERS.map(order => [seed, order] as const))) {
      const rows = ['one', 'two', 'three', 'four'].map(text => ({ type: 'tableRow', content: [cell(text)] }))
      const lines =
        type === 'paragraph' ? ['one', 'two', 'three', 'four'].map(p) : [{ type: 'table', content: rows }]
      const people = openAll('AB', seed, lines)
      const line = new Line(people, () => 3)
      const words = () => people.map(client => textOf(client).match(/\w+/g)!.join(' '))
      for (const [i, { editor, undoManager }] of people.entries()) {
        // Finds the node to move by a word in it. In a plain text it is the block at depth 1; in a
        // table depth 1 is the table itself and depth 2 the row.
        const around = (word: string) => {
          const $word = editor.state.doc.resolve(behind(people[i], word))
          const depth = type === 'paragraph' ? 1 : 2
          return { node: $word.node(depth), start: $word.before(depth), end: $word.after(depth) }
        }
        const { node, start, end } = around('two')
        editor.view.dispatch(editor.state.tr.delete(start, end).setMeta('uiEvent', 'cut'))
        endStep(undoManager)
        // The first client pastes above 'one' and the second below 'four'. Which of the two places
        // wins is left open, but it must be one of them for both clients.
        const place = i ? around('four').end : around('one').start
        editor.view.dispatch(editor.state.tr.insert(place, node).setMeta('uiEvent', 'paste'))
        endStep(undoManager)
      }
      line.settle()
      const [here, there] = words()
      expect(there).toBe(here)
      expect(['two one three four', 'one three four two']).toContain(here)
      // The first undo of each takes back his paste and the second his cut. In between the word
      // may be missing, but once a cut is taken back it must be there exactly once.
      for (const who of order)
        for (const isCut of [false, true]) {
          people[who].editor.commands.undo()
          line.settle()
          if (isCut) for (const text of words()) expect(text.match(/two/g)).toHaveLength(1)
        }
      expect(words()).toEqual(Array(2).fill('one two three four'))
      for (const { close } of people) close()
    }
  },
)

test('two who sort a long table at once agree on one order, and neither draws it row by row', () => {
  // 17 and 40 have no common divisor, so this gives every number from 0 to 39 once in a mixed
  // order.
  const numbers = Array.from({ length: 40 }, (_, i) => (i * 17) % 40)
  const table = {
    type: 'table',
    content: numbers.map(n => ({ type: 'tableRow', content: [cell(`a${n}`), cell(`b${40 - n}`)] })),
  }
  const people = openAll('AB', 1, [p('first'), table, p('last')])
  const line = new Line(people, () => 3)
  // One sorts by the first column and the other by the second, where the numbers run the opposite
  // way, so the two want contrary orders.
  for (const [col, { editor }] of people.entries()) {
    select(editor, behind(people[col], 'a7'))
    sortTable(editor, [{ col, desc: false }], false)
  }
  let drawn = 0
  // Listens only after the sorting, and so counts the updates that come in from the other. Fewer
  // than 20 for both clients together excludes one for each of the 40 rows.
  for (const { editor } of people) editor.on('update', () => drawn++)
  line.settle()
  expect(drawn).toBeLessThan(20)
  expect(rowsOf(people[0])).toEqual(rowsOf(people[1]))
  expect(rowsOf(people[0]).toSorted()).toEqual(numbers.map(n => `a${n},b${40 - n}`).toSorted())
  for (const { close } of people) close()
})

test('words in a heading that two made at once stay when one takes back both making it and undoing it', () => {
  const people = openAll('ABC', 1, [p('first'), p('title'), p('last')])
  const [one, other, typist] = people
  // Yjs merges changes into one undo step as long as they follow within this time, so everything
  // the first one does is a single step. His undo then takes back the making of the heading and
  // its undoing together.
  one.undoManager.captureTimeout = Number.POSITIVE_INFINITY
  const line = new Line(people, () => 1)
  const toggle = (client: Client) => {
    select(client.editor, behind(client, 'title'))
    client.editor.commands.toggleHeading({ level: 2 })
  }
  // Both make the heading before either hears of the other, so the same line is remade twice.
  for (const client of [one, other]) toggle(client)
  line.settle()
  select(typist.editor, behind(typist, 'title'))
  type(typist.editor, ' of all')
  line.settle()
  toggle(one)
  one.editor.commands.undo()
  line.settle()
  for (const client of people) {
    expect(textOf(client)).toBe('first|title of all|last')
    client.close()
  }
})

test.each(['bulletList', 'blockquote'])(
  'a %s that two move, one of them without connection, stays whole where a third moves it on',
  type => {
    const lines = ['one', 'two'].map(p)
    // The lines of a list have to be wrapped in items, while a quote takes the paragraphs as they
    // are.
    const content = type === 'blockquote' ? lines : lines.map(line => ({ type: 'listItem', content: [line] }))
    const people = openAll('ABC', 1, [p('first'), { type, content }, p('last')])
    const [one, other, third] = people
    const line = new Line(people, () => 3)
    const move = (client: Client, isUp: boolean) => {
      select(client.editor, behind(client, 'one'))
      moveOutline(client.editor, isUp)
    }
    line.disconnect(one)
    // Both moves go up past 'first' and mean the same, so together they count as one. The third
    // then moves the block down again, and the late arrival of the first move must not undo that
    // or split the block.
    for (const client of [one, other]) move(client, true)
    line.settle()
    move(third, false)
    line.reconnect(one)
    line.settle()
    for (const { editor, close } of people) {
      const blocks = editor.state.doc.children.map(block => `${block.type.name} ${block.textContent}`)
      expect(blocks).toEqual(['paragraph first', `${type} onetwo`, 'paragraph last'])
      close()
    }
  },
)

function moveTable(client: Client, isUp: boolean): void {
  select(client.editor, behind(client, 'a2'))
  moveOutline(client.editor, isUp)
}

test.each<[string, (clients: readonly Client[], line: Line) => void, string]>([
  [
    'one takes that back without connection',
    ([one, other], line) => {
      // The line is begun but not yet known to the one who moves the table next; he takes back his
      // move while cut off.
      beginLine(other, 'b1', 'new')
      moveTable(one, true)
      line.disconnect(one)
      moveTable(other, true)
      one.editor.commands.undo()
      line.reconnect(one)
    },
    'b1new',
  ],
  [
    'one takes that back, and a third has begun a line in it',
    ([one, other, typist], line) => {
      for (const client of [one, other]) moveTable(client, true)
      line.settle()
      beginLine(typist, 'b1', 'new')
      line.settle()
      one.editor.commands.undo()
    },
    'b1new',
  ],
  [
    'one has made a quote in it, and a third begins a line there',
    ([one, other, typist]) => {
      // The new line is still under way while the same cell gets a quote around its words, and two
      // moves follow at once.
      beginLine(typist, 'b1', 'new')
      select(one.editor, behind(one, 'b1'))
      one.editor.commands.toggleBlockquote()
      for (const client of [one, other]) moveTable(client, true)
    },
    'b1new',
  ],
])('a table that two have moved stands there once and whole when %s', (_name, act, cell) => {
  for (const seed of [0, 1, 2]) {
    const clients = openAll('ABC', seed, [...['first', 'second', 'third'].map(p), TABLE, p('last')])
    const line = new Line(clients, () => 3)
    act(clients, line)
    line.settle()
    // The slash is taken out because the new line may be inside the quote or beside it, which
    // gives 'b1new' or 'b1/new'. Either will do as long as it is in its cell.
    for (const client of clients)
      expect([seed, ...rowsOf(client).map(row => row.replace('/', ''))]).toEqual([
        seed,
        `a1,${cell}`,
        'a2,b2',
      ])
    for (const { close } of clients) close()
  }
})

test('words whose line comes back by an undo are put into it', () => {
  const [typist, other] = openAll('AB', 1, START)
  const orphans = cardsOf(typist.ydoc)
  const line = new Line([typist, other], () => 3)
  select(typist.editor, behind(typist, 'OF'))
  // Deletes from the start of the line into the next one. The random numbers are not used by this
  // act.
  deletes('', 'LAST')(other, Math.random)
  type(typist.editor, ' THE')
  line.settle()
  other.editor.commands.undo()
  line.settle()
  const [{ text = '', putBack }] = orphans.get()
  // The line is back by the undo when the card is used, so the edited words have to go into it and
  // not into a new line beside it.
  putBack!(text.replace('THE', 'THE OLD'))
  line.settle()
  expect([typist, other].map(textOf)).toEqual(Array(2).fill('FIRST LINE|STORY OF THE OLD MAZRA.|LAST LINE'))
  for (const { close } of [typist, other]) close()
})

test.each([
  ['row', deleteRows],
  ['column', deleteColumns],
  ['table', deleteTable],
])('words in a cell come back in their %s, which stands once when its deletion is undone', (part, act) => {
  const table = ['1', '2', '3'].map(n => ({
    type: 'tableRow',
    content: [cell(`a${n}`), cell(`b${n}`), cell('')],
  }))
  // The words are written in a filled cell and in an empty one, and the deletion is taken back not
  // at all, before the words are put back, or after it. All of these must give the same table.
  for (const isEmpty of [true, false])
    for (const undone of ['never', 'before', 'after']) {
      const [typist, other] = openAll('AB', 1, [p('first'), { type: 'table', content: table }, p('last')])
      const orphans = cardsOf(typist.ydoc)
      const line = new Line([typist, other], () => 3)
      // From the end of 'b2' four steps lead into the next cell: out of the paragraph and the
      // cell, and into the next cell and its paragraph.
      const place = behind(typist, 'b2') + (isEmpty ? 4 : 0)
      for (const { editor } of [typist, other]) select(editor, place)
      type(typist.editor, ' new')
      act(other.editor)
      line.settle()
      const undo = () => {
        other.editor.commands.undo()
        line.settle()
      }
      if (undone === 'before') undo()
      const [{ text = '', putBack }] = orphans.get()
      putBack!(`${text} words`)
      line.settle()
      if (undone === 'after') undo()
      const rows = isEmpty
        ? ['a1,b1,', 'a2,b2, new words', 'a3,b3,']
        : ['a1,b1,', 'a2,b2 new words,', 'a3,b3,']
      for (const client of [typist, other])
        expect([part, isEmpty, undone, ...rowsOf(client)]).toEqual([part, isEmpty, undone, ...rows])
      for (const { close } of [typist, other]) close()
    }
})

test('of two who write in a deleted row, each puts his words into the same one', () => {
  for (const isAtOnce of [false, true]) {
    const clients = openAll('ABC', 1, [p('first'), TABLE, p('last')])
    const [one, two, other] = clients
    const line = new Line(clients, () => 3)
    const stops = [one, two].map(({ ydoc }) => orphansOf(ydoc).subscribe(() => undefined))
    // The first writes in 'a2' and the second in 'b2' of the row that the third, standing in it
    // too, deletes.
    for (const [i, client] of clients.entries()) select(client.editor, behind(client, i ? 'b2' : 'a2'))
    type(one.editor, ' ONE')
    type(two.editor, ' TWO')
    deleteRows(other.editor)
    line.settle()
    for (const { ydoc } of [one, two]) {
      const [{ text = '', putBack }] = orphansOf(ydoc).get()
      putBack!(text)
      // Either the second knows of the row that the first has brought back, or both bring it back
      // at the same moment. There may be one row in both cases.
      if (!isAtOnce) line.settle()
    }
    line.settle()
    for (const client of clients)
      expect([isAtOnce, ...rowsOf(client)]).toEqual([isAtOnce, 'a1,b1', 'a2 ONE,b2 TWO'])
    for (const stop of stops) stop()
    for (const { close } of clients) close()
  }
})

test('when two press Enter in one line at once, each goes on at the start of what stood behind his caret', () => {
  // The places of the two carets and the lines expected. In the third case A stands behind B, so
  // the upper of the two new lines is B's.
  for (const [places, lines] of [
    [['one', 'two'], 'one|A two|B three'],
    [['two', 'one'], 'one|B two|A three'],
    [['three', 'one'], 'one|B two three|A'],
    [['one', 'three'], 'one|A two three|B'],
  ] as const)
    for (const seed of [0, 1])
      for (const isLate of [false, true]) {
        const clients = openAll('AB', seed, [p('one two three'), p('last')])
        const line = new Line(clients, () => 2)
        for (const [i, client] of clients.entries()) select(client.editor, behind(client, places[i]))
        for (const { editor } of clients) press(editor, 'Enter')
        // Typing may begin before or after the other's break has arrived. The carets have to go
        // with the words behind them either way.
        if (isLate) line.settle()
        for (const { name, editor } of clients) type(editor, name)
        line.settle()
        for (const client of clients) expect(textOf(client)).toBe(`${lines}|last`)
        for (const { close } of clients) close()
      }
})

test('a line that somebody joins to the one above stays behind its words, while another parts that', () => {
  for (const seed of [0, 1])
    for (const word of ['one', 'two']) {
      const clients = openAll('AB', seed, [p('one two three'), p('four'), p('last')])
      const line = new Line(clients, () => 2)
      const [parting, joining] = clients
      select(parting.editor, behind(parting, word))
      press(parting.editor, 'Enter')
      select(joining.editor, behind(joining, 'four') - 4)
      press(joining.editor, 'Backspace')
      line.settle()
      // The joined word stays behind 'three', at the end of the lower part, and does not go to the
      // end of the upper one.
      const lines = 'one two threefour|last'.replace(word, `${word}|`)
      for (const client of clients) expect(textOf(client)).toBe(lines)
      for (const { close } of clients) close()
    }
})

test('a row or column comes back through merged cells, and an undo takes it away again', () => {
  const merged = (text: string, attrs: object): NodeJson => ({ ...cell(text), attrs })
  // Three columns: a title across all of them, a cell that reaches down over two rows, and single
  // cells beside it. Deleting a row or a column narrows a merged cell instead of removing it.
  const rows = [
    [merged('title', { colspan: 3 })],
    [merged('side', { rowspan: 2 }), cell('b1'), cell('c1')],
    [cell('b2'), cell('c2')],
  ]
  const table = { type: 'table', content: rows.map(content => ({ type: 'tableRow', content })) }
  for (const [act, word] of [
    [deleteRows, 'b2'],
    [deleteColumns, 'b2'],
    [deleteColumns, 'c2'],
  ] as const) {
    const [typist, other] = openAll('AB', 1, [p('first'), table, p('last')])
    const stop = orphansOf(typist.ydoc).subscribe(() => undefined)
    const line = new Line([typist, other], () => 3)
    // Notes text, width and height of each cell, so 'title 31' is three columns wide and one row
    // high.
    const spans = ({ editor }: Client) => {
      const found: string[] = []
      editor.state.doc.descendants(({ attrs, textContent, type }) => {
        if (type.name === 'tableCell') found.push(`${textContent} ${attrs.colspan}${attrs.rowspan}`)
      })
      return found
    }
    for (const client of [typist, other]) select(client.editor, behind(client, word))
    type(typist.editor, '!')
    const whole = ['title 31', 'side 12', 'b1 11', 'c1 11', 'b2 11', 'c2 11'].map(each =>
      each.replace(word, `${word}!`),
    )
    expect(spans(typist)).toEqual(whole)
    act(other.editor)
    line.settle()
    // Read from the table after the deletion, to be compared with the state after the undo.
    // Bringing the row or column back has to widen the merged cells again, and the undo to narrow
    // them.
    const rest = spans(other)
    const [{ text = '', putBack }] = orphansOf(typist.ydoc).get()
    putBack!(text)
    line.settle()
    for (const client of [typist, other]) expect(spans(client)).toEqual(whole)
    typist.editor.commands.undo()
    line.settle()
    for (const client of [typist, other]) expect(spans(client)).toEqual(rest)
    typist.editor.commands.redo()
    line.settle()
    for (const client of [typist, other]) expect(spans(client)).toEqual(whole)
    stop()
    for (const { close } of [typist, other]) close()
  }
})

test.each(['a version', 'one with an earlier version of the program'])(
  'going back to %s leaves nothing between its words of what someone types meanwhile: a card takes that, with its line',
  async what => {
    for (let seed = 1; seed <= RUNS; seed++) {
      const random = randomNumbers(seed)
      const [typist, other] = openAll('AB', seed, START)
      const line = new Line([typist, other], () => Math.floor(random() * 7))
      const writer = new Writer(typist)
      const version = [p('FIRST LINE'), p('STORY.'), p('AN EARLIER END')]
      select(typist.editor, behind(typist, 'OF'))
      for (const [i, letter] of [...SENTENCES[0]].entries()) {
        writer.type(letter)
        // The other goes back after the ninth letter, and the writer goes on typing until he hears
        // of it and beyond.
        if (i === 8) {
          const { state, view } = other.editor
          const content = version.map(json => state.schema.nodeFromJSON(json))
          const change = state.tr.replaceWith(0, state.doc.content.size, content)
          const name = { label: 'Earlier', createdAt: 0 }
          const replace = () => view.dispatch(change)
          if (what === 'a version') goBack(other.ydoc, name, new Uint8Array([0]), ySyncPluginKey, replace)
          else
            other.ydoc.transact(() => {
              // Sets the mark and replaces the text in one transaction, so the others receive both
              // in the same update. This is the other way of going back, with no more than the
              // name of the version beside it.
              other.ydoc.getMap(RESTORED).set('last', { version: name })
              replace()
            }, ySyncPluginKey)
        }
        line.tick()
      }
      line.settle()
      const same = () => {
        line.settle()
        expect(textOf(other)).toBe(textOf(typist))
        return textOf(typist)
      }
      // The restored text must be free of any of the typed letters, as these belonged to a line
      // that the version does not have in this form.
      expect(same()).toBe('FIRST LINE|STORY.|AN EARLIER END')
      const whole = `STORY OF${SENTENCES[0]} MAZRA.`
      expect(writer.inCard).toBe(whole)
      // By odd and even seeds the line comes back from the card or by the other's undo. In the
      // first case it takes the place of 'STORY.' in the version; in the second the text of before
      // returns as a whole.
      if (seed % 2) writer.putBack()
      else other.editor.commands.undo()
      line.settle()
      // Lets work that was put off with a timer run before the texts are compared.
      await new Promise(done => setTimeout(done))
      expect([seed, same()]).toEqual([
        seed,
        `FIRST LINE|${whole}|${seed % 2 ? 'AN EARLIER END' : 'LAST LINE'}`,
      ])
      writer.stop()
      for (const { close } of [typist, other]) close()
    }
  },
)

/** Gives the lines after one has deleted these words, the other did something to their line, and the first took his step back. */
function deletedAndBack(words: string, act: (other: Client) => void, isKnown = false): string {
  const [owner, other] = openAll('AB', words.length, START)
  const line = new Line([owner, other], () => 2)
  const end = behind(owner, words)
  select(owner.editor, end - words.length, end)
  owner.editor.commands.deleteSelection()
  // Settled, the other acts on a line that already lacks the words; otherwise he still sees them,
  // and the deletion meets his change on the way.
  if (isKnown) line.settle()
  act(other)
  line.settle()
  owner.editor.commands.undo()
  line.settle()
  const [text, same] = [owner, other].map(textOf)
  for (const { close } of [owner, other]) close()
  // If the two differ, both texts are returned in one string, which the patterns of the callers do
  // not match.
  return text === same ? text : `${text} and ${same}`
}

test.each(Object.keys(ACTS))('undo brings back words of a line though someone else %s meanwhile', name => {
  // A word at the start, one in the middle and all the words. The bars are optional in the pattern
  // because some acts join lines and another parts them, and these changes stay.
  for (const words of ['STORY', 'OF ', 'STORY OF MAZRA.'])
    expect(deletedAndBack(words, other => ACTS[name](other, () => 0))).toMatch(
      /^FIRST LINE\|*STORY\|? OF MAZRA\.\|?LAST LINE$/,
    )
})

test('undo brings back all words of a line that someone else has remade since', () => {
  const acts: ((editor: Client['editor']) => void)[] = [
    ({ commands }) => commands.toggleHeading({ level: 3 }),
    ({ commands }) => commands.toggleBulletList(),
  ]
  for (const act of acts) {
    const remake = ({ editor }: Client) => {
      // 'FIRST LINE' takes up 12 positions, so 13 is inside the line below it, which is empty by
      // now and cannot be found by a word.
      select(editor, 'FIRST LINE'.length + 3)
      act(editor)
    }
    expect(deletedAndBack('STORY OF MAZRA.', remake, true)).toMatch(
      /^FIRST LINE\|+STORY OF MAZRA\.\|LAST LINE$/,
    )
  }
})

test('undo brings back an item of a list that someone else has numbered, once or again and again', () => {
  const item = (text: string) => ({ type: 'listItem', content: [p(text)] })
  const list = { type: 'bulletList', content: ['one', 'two', 'three'].map(item) }
  for (const isKnown of [false, true])
    for (const times of [1, 3]) {
      const [owner, other] = openAll('AB', times, [p('above'), list, p('below')])
      const line = new Line([owner, other], () => 2)
      // Deletes from the end of one item to the end of the next, so the second item goes with its
      // words.
      select(owner.editor, behind(owner, 'one'), behind(owner, 'two'))
      owner.editor.commands.deleteSelection()
      if (isKnown) line.settle()
      select(other.editor, behind(other, 'three'))
      // Numbers the list, takes that back and numbers it again: with one round or with three it
      // ends up numbered, which the expectation relies on. Each change remakes the items around
      // the deleted one.
      for (let i = 0; i < times; i++) {
        endStep(other.undoManager)
        if (i % 2) other.editor.commands.undo()
        else other.editor.commands.toggleOrderedList()
        line.settle()
      }
      owner.editor.commands.undo()
      line.settle()
      for (const { editor, close } of [owner, other]) {
        const items = editor.getJSON().content[1]
        expect(items.type).toBe('orderedList')
        expect(editor.getText({ blockSeparator: ' ' }).split(/ +/)).toEqual([
          ...['above', 'one', 'two', 'three', 'below'],
        ])
        close()
      }
    }
})

test('whoever numbers a list from which another deletes his item at that moment is offered all of its words', () => {
  const item = (text: string) => ({ type: 'listItem', content: [p(text)] })
  const list = { type: 'bulletList', content: ['one', 'two', 'three'].map(item) }
  for (const seed of [0, 1]) {
    const people = openAll('AB', seed, [p('above'), list, p('below')])
    const [writer, other] = people
    const line = new Line(people, () => 2)
    document.body.append(writer.editor.view.dom.parentElement!)
    writer.editor.view.focus()
    const orphans = cardsOf(writer.ydoc)
    select(writer.editor, behind(writer, 'two'))
    type(writer.editor, ' and')
    writer.editor.commands.toggleOrderedList()
    // Depth 2 is the item, with the list at 1 and the paragraph at 3. The other deletes it from
    // the list as it was before the numbering.
    const $two = other.editor.state.doc.resolve(behind(other, 'two'))
    other.editor.commands.deleteRange({ from: $two.before(2), to: $two.after(2) })
    type(writer.editor, ' more')
    line.settle()
    expect(orphans.get().map(({ text }) => text)).toEqual(['two and more'])
    // The item must be gone from the text for both. Numbering has made it anew for the writer, and
    // that copy may not survive the deletion.
    for (const client of people) expect(textOf(client)).not.toMatch(/two|and|more/)
    for (const { close } of people) close()
  }
})

test('a selected line stays selected when one types in it and another remakes it at the same moment', () => {
  for (const act of ['makes the line a heading', 'makes the line an item']) {
    const people = openAll('ABC', 1, START)
    const [owner, typist, other] = people
    const line = new Line(people, () => 1)
    select(typist.editor, behind(typist, 'MAZRA.'))
    type(typist.editor, ' On')
    line.settle()
    const end = behind(owner, 'MAZRA. On')
    select(owner.editor, end - 'STORY OF MAZRA. On'.length, end)
    type(typist.editor, 'c')
    line.tick()
    ACTS[act](other, () => 0)
    type(typist.editor, 'e')
    // Asks after each tick and not just at the end, since a selection could be lost for a moment
    // while the line is replaced and a letter comes in.
    for (let i = 0; i < 9; i++) {
      line.tick()
      const { from, to } = owner.editor.state.selection
      expect(owner.editor.state.doc.textBetween(from, to)).toMatch(/^STORY OF MAZRA\. On/)
    }
    for (const { close } of people) close()
  }
})

test('an item that someone begins in a numbered list stays in its place when the numbering is undone, and done again', () => {
  const item = (text: string) => ({ type: 'listItem', content: [p(text)] })
  const list = { type: 'bulletList', content: ['one', 'two', 'three'].map(item) }
  // The new item stands once before and once behind the item in which the numbering was made.
  for (const word of ['one', 'three']) {
    const [owner, other] = openAll('AB', 1, [p('above'), list, p('below')])
    const line = new Line([owner, other], () => 2)
    select(owner.editor, behind(owner, 'two'))
    owner.editor.commands.toggleOrderedList()
    line.settle()
    select(other.editor, behind(other, word))
    press(other.editor, 'Enter')
    type(other.editor, 'new')
    line.settle()
    const expected = 'above one two three below'.replace(word, `${word} new`)
    for (const way of ['undo', 'redo', 'undo'] as const) {
      owner.editor.commands[way]()
      line.settle()
      for (const { editor } of [owner, other]) {
        expect(editor.getText({ blockSeparator: ' ' }).split(/ +/).join(' ')).toBe(expected)
        // The list must not fall apart into several: the line above, one list and the line below
        // make three.
        expect(editor.state.doc.childCount).toBe(3)
      }
    }
    for (const { close } of [owner, other]) close()
  }
})

test('amounts stay in their column where one adds or deletes another and somebody else sorts the rows or adds one', () => {
  const acts: Record<
    string,
    [(editor: Client['editor']) => unknown, (editor: Client['editor']) => unknown, string[]]
  > = {
    'a column beside sorted rows': [
      ({ commands }) => commands.addColumnAfter(),
      editor => sortTable(editor, [{ col: 0, desc: true }], false),
      ['a2,,b2', 'a1,,b1'],
    ],
    'a column at the end beside a new row': [
      editor => {
        // Counts from the end: the last paragraph takes up 6, and another 4 lead back over the
        // edges of the table, row, cell and paragraph to the end of 'b2'. The new column thus
        // comes last.
        select(editor, editor.state.doc.content.size - 'last'.length - 6)
        editor.commands.addColumnAfter()
      },
      ({ commands }) => commands.addRowAfter(),
      ['a1,b1,', ',,', 'a2,b2,'],
    ],
    'a deleted column beside a new row': [
      ({ commands }) => commands.deleteColumn(),
      ({ commands }) => commands.addRowAfter(),
      ['b1', '', 'b2'],
    ],
    'a deleted column beside sorted rows': [
      ({ commands }) => commands.deleteColumn(),
      editor => sortTable(editor, [{ col: 0, desc: true }], false),
      ['b2', 'b1'],
    ],
    'sorted rows beside a deleted column': [
      editor => sortTable(editor, [{ col: 0, desc: true }], false),
      ({ commands }) => commands.deleteColumn(),
      ['b2', 'b1'],
    ],
  }
  const cases = Object.entries(acts).flatMap(([name, act]) => [
    { name, act, isAway: false },
    { name: `${name}, without connection`, act, isAway: true },
  ])
  // The first act is by one client and the second by another, before either hears of it. Each pair
  // is played with a short delay and with the first client cut off, and the rows expected are the
  // same. A third client only looks on.
  for (const { name, act, isAway } of cases) {
    const [one, other, rows] = act
    const people = openAll('ABC', 1, [p('first'), TABLE, p('last')])
    const line = new Line(people, () => 3)
    for (const client of people) select(client.editor, behind(client, 'a1'))
    if (isAway) line.disconnect(people[0])
    one(people[0].editor)
    other(people[1].editor)
    line.settle()
    if (isAway) line.reconnect(people[0])
    for (const client of people) {
      expect([name, ...rowsOf(client)]).toEqual([name, ...rows])
      client.close()
    }
  }
})

test.each([
  ['the same place', 'LAST', 'LAST'],
  ['different places', 'FIRST', 'LAST'],
])('a word that two cut and paste to %s stands there once', (_name, ...places) => {
  const people = openAll('AB', 1, START)
  const line = new Line(people, () => 3)
  for (const [i, client] of people.entries()) {
    const { editor, undoManager } = client
    const end = behind(client, 'STORY ')
    // The word with its space, six letters, kept as a slice before it is deleted. Both cut the
    // same word before either hears of the other.
    const word = editor.state.doc.slice(end - 6, end)
    editor.view.dispatch(editor.state.tr.delete(end - 6, end).setMeta('uiEvent', 'cut'))
    endStep(undoManager)
    const place = behind(client, places[i])
    editor.view.dispatch(editor.state.tr.replaceRange(place, place, word).setMeta('uiEvent', 'paste'))
  }
  line.settle()
  for (const client of people) {
    expect(textOf(client).match(/STORY/g)).toEqual(['STORY'])
    client.close()
  }
})

test('a deletion is done again though somebody else has undone and redone a heading around it meanwhile', () => {
  const people = openAll('AB', 1, START)
  const line = new Line(people, () => 2)
  const [one, other] = people
  // Run in this order, with all changes delivered after each step. The heading remakes the line
  // twice more between the undo and the redo of the deletion, so the redo has to find the words in
  // a line that is not the one they were deleted from.
  const steps = [
    () => {
      const end = behind(one, 'STORY ')
      select(one.editor, end - 6, end)
      one.editor.commands.deleteSelection()
    },
    () => other.editor.commands.toggleHeading({ level: 3 }),
    () => one.editor.commands.undo(),
    () => other.editor.commands.undo(),
    () => other.editor.commands.redo(),
    () => one.editor.commands.redo(),
  ]
  select(other.editor, behind(other, 'STORY'))
  for (const step of steps) {
    step()
    line.settle()
  }
  for (const client of people) expect(textOf(client)).toBe('FIRST LINE|OF MAZRA.|LAST LINE')
  for (const { close } of people) close()
})

test('what two have deleted at once is there again when both take that back, and each can do it again', () => {
  const list = { type: 'bulletList', content: [{ type: 'listItem', content: [START[1]] }] }
  for (const story of [START[1], list])
    for (const to of [0, 10])
      for (const how of ['at once', 'in turn']) {
        const clients = openAll('AB', 1, [START[0], story, START[2]])
        const line = new Line(clients, () => 2)
        const textNow = () => {
          line.settle()
          const [one, other] = clients.map(textOf)
          expect(other).toBe(one)
          return one
        }
        // Both take back or do again, either with the line settled in between or at the same
        // moment.
        const both = (way: 'undo' | 'redo', isInTurn = how === 'in turn') => {
          for (const { editor } of clients) {
            editor.commands[way]()
            if (isInTurn) line.settle()
          }
          return textNow()
        }
        const first = textNow()
        for (const client of clients) {
          const at = behind(client, 'STORY')
          select(client.editor, at - 5, at + to)
          client.editor.commands.deleteSelection()
        }
        const rest = textNow()
        expect([to, how, both('undo')]).toEqual([to, how, first])
        // One redo is enough to delete the words for both, and the second changes nothing more. To
        // have them back, both must take back their deletion again.
        clients[0].editor.commands.redo()
        expect([to, how, textNow()]).toEqual([to, how, rest])
        clients[1].editor.commands.redo()
        expect(textNow()).toBe(rest)
        expect([to, how, both('undo')]).toEqual([to, how, first])
        for (const { close } of clients) close()
      }
})

test('a cell that one deletes with its column and another with its row is there again when both take that back', () => {
  const people = openAll('AB', 1, [p('first'), TABLE, p('last')])
  const line = new Line(people, () => 3)
  const [one, other] = people
  for (const client of people) select(client.editor, behind(client, 'a2'))
  // The cell 'a2' belongs to the column that one deletes and to the row that the other deletes, so
  // neither undo brings it back alone.
  one.editor.commands.deleteColumn()
  other.editor.commands.deleteRow()
  for (const { editor } of people) {
    line.settle()
    editor.commands.undo()
  }
  line.settle()
  for (const client of people) {
    expect(rowsOf(client)).toEqual(['a1,b1', 'a2,b2'])
    client.close()
  }
})

test('words that their writer has taken back stay away when somebody else takes back the joining of their line', () => {
  const [typist, other] = openAll('AB', 1, START)
  const line = new Line([typist, other], () => 2)
  select(typist.editor, behind(typist, 'OF'))
  type(typist.editor, ' THE OLD')
  line.settle()
  ACTS['joins the line to the one above'](other, () => 0)
  // First the typist takes back his words, then the other his join. That second undo restores the
  // line as it was before the join, and the words that were in it then must not come back with it.
  for (const { editor } of [typist, other]) {
    line.settle()
    editor.commands.undo()
  }
  line.settle()
  for (const client of [typist, other]) {
    expect(textOf(client)).toBe('FIRST LINE|STORY OF MAZRA.|LAST LINE')
    client.close()
  }
})

test.each([9, 10, 12])(
  'words stay in their line when another joins it to the one above as they come in, and takes that back at tick %i',
  undoAt => {
    const clients = openAll('AB', 0, [p('first line'), p('second line'), p('third')])
    const [joining, writing] = clients
    const line = new Line(clients, () => 0)
    select(writing.editor, behind(writing, 'second line'))
    const words = [...' and all that']
    // Letters are typed at even ticks and the lines are joined at 8. Undoing at 9 falls between
    // two letters; at 10 and 12 it comes right before a letter in the same round.
    for (let tick = 4; words.length; tick++) {
      if (tick === 8) {
        select(joining.editor, behind(joining, 'second') - 'second'.length)
        press(joining.editor, 'Backspace')
      }
      if (tick === undoAt) joining.editor.commands.undo()
      if (tick % 2 === 0) type(writing.editor, words.shift()!)
      line.tick()
    }
    line.settle()
    for (const client of clients) expect(textOf(client)).toBe('first line|second line and all that|third')
    for (const { close } of clients) close()
  },
)

test('a deleted line that comes back while changes are tracked is no new one, except for what its writer typed on', () => {
  // Lists what is marked as new: the text under an insertion mark, and with a sign behind it the
  // text of a block that is itself tracked as new.
  const insertedIn = ({ editor }: Client) => {
    const found: string[] = []
    editor.state.doc.descendants(({ attrs, marks, text, textContent }) => {
      if (marks.some(({ type }) => type.name === 'insertion')) found.push(text!)
      if (attrs.trackBlock) found.push(`${textContent}¶`)
    })
    return found
  }
  for (const isAsked of [false, true])
    for (const isWhole of [false, true]) {
      const item = { type: 'bulletList', content: [{ type: 'listItem', content: [START[1]] }] }
      const clients = openAll('AB', 1, [START[0], isWhole ? item : START[1], START[2]])
      const [typist, other] = clients
      const orphans = orphansOf(typist.ydoc)
      // Without a subscriber nobody can be asked, and the line is expected to come back of itself,
      // with nothing marked.
      const stop = isAsked ? orphans.subscribe(() => undefined) : () => undefined
      const line = new Line(clients, () => 2)
      select(typist.editor, behind(typist, 'OF'))
      type(typist.editor, ' old')
      const { doc, tr } = other.editor.state
      const start = doc.child(0).nodeSize
      other.editor.view.dispatch(tr.delete(start, start + doc.child(1).nodeSize))
      // Tracking is turned on after the writing and before the deletion arrives, so what comes
      // back is restored under tracking although it was written without it.
      Object.assign(typist.editor.storage.trackChanges, { enabled: true, author: 'A' })
      typist.editor.storage.editProtection.mode = 'tracked'
      line.settle()
      if (isAsked) orphans.get()[0].putBack!('STORY OF old MAZRA. It goes on\nand on')
      line.settle()
      for (const client of clients) {
        expect(textOf(client)).toContain('STORY OF old MAZRA.')
        // Only the added words and the added line are new. Where the whole list was deleted, the
        // mark for a new block is on the first line instead of the second.
        const typedOn = isWhole
          ? ['STORY OF old MAZRA. It goes on¶', ' It goes on', 'and on'] // as Enter does
          : [' It goes on', 'and on¶', 'and on']
        expect(insertedIn(client)).toEqual(isAsked ? typedOn : [])
      }
      stop()
      for (const { close } of clients) close()
    }
})

test.each(['joins the line to the one above', 'makes the line a heading', 'makes the line an item'])(
  'what one begins below a line stands below it when another, who %s, takes that back',
  name => {
    const clients = openAll('AB', 0, START)
    const [writer, other] = clients
    const line = new Line(clients, () => 2)
    ACTS[name](other, Math.random)
    line.settle()
    select(writer.editor, behind(writer, 'MAZRA.'))
    press(writer.editor, 'Enter')
    type(writer.editor, 'NEXT')
    line.settle()
    const { undo, redo } = other.editor.commands
    // Undo, redo and undo again remake the line above three times. 'NEXT' was begun out of that
    // line while it was changed, and has to stay its neighbour from below.
    for (const act of [undo, redo, undo]) {
      act()
      line.settle()
    }
    for (const client of clients)
      expect(textOf(client).replace(/\|+/g, '|')).toBe('FIRST LINE|STORY OF MAZRA.|NEXT|LAST LINE')
    for (const { close } of clients) close()
  },
)

test('a line that one has begun below another stays there when somebody takes back the break before that', () => {
  const clients = openAll('ABC', 0, [p('FIRST TWO'), p('LAST')])
  const [breaker, writer, beginner] = clients
  const line = new Line(clients, () => 2)
  // Begins a line behind a word and lets it arrive, so the next person starts from the text as it
  // then is.
  const begin = (client: Client, word: string, text: string) => {
    select(client.editor, behind(client, word))
    press(client.editor, 'Enter')
    type(client.editor, text)
    line.settle()
  }
  // The three calls give 'FIRST|MINE TWO', then 'FIRST|MINE|ONE TWO', and then 'NEXT' below that.
  // The undo of the first break takes 'MINE' away and 'TWO' back up to 'FIRST', while the lines
  // that the others began stay.
  begin(breaker, 'FIRST', 'MINE')
  begin(writer, 'MINE', 'ONE')
  begin(beginner, 'TWO', 'NEXT')
  for (const way of ['undo', 'redo', 'undo'] as const) {
    breaker.editor.commands[way]()
    line.settle()
    const lines = way === 'undo' ? 'FIRST TWO|ONE|NEXT|LAST' : 'FIRST|MINE|ONE TWO|NEXT|LAST'
    for (const client of clients) expect(textOf(client).replace(/\|+/g, '|')).toBe(lines)
  }
  for (const { close } of clients) close()
})

test('a point that others have taken out of its list stands below that again after an undo and redo', () => {
  const item = { type: 'bulletList', content: [{ type: 'listItem', content: [p('ONE')] }] }
  const clients = openAll('AB', 0, [p('FIRST'), item, p('LAST')])
  const [writer, other] = clients
  const line = new Line(clients, () => 2)
  select(writer.editor, behind(writer, 'ONE'))
  press(writer.editor, 'Enter')
  type(writer.editor, 'TWO')
  line.settle()
  select(other.editor, behind(other, 'TWO'))
  // Takes the new item out of the list, so it is a paragraph below it when its writer takes back
  // and repeats its making.
  other.editor.commands.liftListItem('listItem')
  line.settle()
  for (const way of ['undo', 'redo'] as const) {
    writer.editor.commands[way]()
    line.settle()
    const lines = way === 'undo' ? 'FIRST|ONE|LAST' : 'FIRST|ONE|TWO|LAST'
    for (const client of clients) expect(textOf(client).replace(/\|+/g, '|')).toBe(lines)
  }
  for (const { close } of clients) close()
})

test('a line above one that was taken out of its list stands above it again after two undos and redos', () => {
  const items = ['ONE', 'TWO'].map(text => ({ type: 'listItem', content: [p(text)] }))
  const clients = openAll('AB', 0, [p('FIRST'), { type: 'bulletList', content: items }, p('LAST')])
  const [{ editor, undoManager }, other] = clients
  const line = new Line(clients, () => 2)
  select(editor, behind(clients[0], 'ONE'))
  editor.commands.liftListItem('listItem')
  // Taking the item out and beginning the new line are to be two steps, matching the two undos and
  // two redos below.
  endStep(undoManager)
  select(editor, behind(clients[0], 'FIRST'))
  press(editor, 'Enter')
  type(editor, 'NEW')
  line.settle()
  // The other extends the list from which the item was taken, so the redos meet a list that has
  // changed meanwhile.
  select(other.editor, behind(other, 'TWO'))
  press(other.editor, 'Enter')
  type(other.editor, 'MORE')
  line.settle()
  for (const way of ['undo', 'undo', 'redo', 'redo'] as const) {
    editor.commands[way]()
    line.settle()
  }
  for (const client of clients)
    expect(textOf(client).replace(/\|+/g, '|')).toBe('FIRST|NEW|ONE|TWO|MORE|LAST')
  for (const { close } of clients) close()
})

test('a word that somebody has corrected without connection stays in its place where he and another have parted the line', () => {
  // Puts the caret before the word and presses Enter, as an undo step of its own.
  const breakBefore = ({ editor, undoManager }: Client, word: string) => {
    select(editor, behind({ editor } as Client, word) - word.length)
    press(editor, 'Enter')
    endStep(undoManager)
  }
  const correct = ({ editor, undoManager }: Client) => {
    const end = behind({ editor } as Client, 'THREE')
    editor.view.dispatch(editor.state.tr.insertText('DREI', end - 5, end))
    endStep(undoManager)
  }
  // Where the other breaks the line, where the absent one does, and what must come out. If both
  // break at the same place, one break is left; otherwise there are two. The corrected word stays
  // between its brackets in all cases.
  for (const [theirs, own, lines] of [
    ['(2', '(2', '(1 ONE) |(2 TWO) (3 DREI)|LAST'],
    ['(3', '(2', '(1 ONE) |(2 TWO) |(3 DREI)|LAST'],
    ['(2', '(3', '(1 ONE) |(2 TWO) |(3 DREI)|LAST'],
  ])
    for (const isFirst of [true, false])
      for (const seed of [0, 1]) {
        const clients = openAll('AB', seed, [p('(1 ONE) (2 TWO) (3 THREE)'), p('LAST')])
        const [other, absent] = clients
        const line = new Line(clients, () => 2)
        line.disconnect(absent)
        breakBefore(other, theirs)
        if (isFirst) correct(absent)
        breakBefore(absent, own)
        if (!isFirst) correct(absent)
        line.reconnect(absent)
        for (const client of clients) expect(textOf(client).replace(/\|+/g, '|')).toBe(lines)
        for (const { close } of clients) close()
      }
})
