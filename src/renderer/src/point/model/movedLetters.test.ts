// Lines that one drags, or cuts and pastes, while another writes in them.

import { expect, test } from 'vitest'
import { Line } from '../../lib/testing/line'
import { deckWith, el, secondDevice, slideOf } from '../testing/decks'
import { type Deck, plainText, TYPING, textOf } from '.'

/**
 * In the order of the alphabet too: a test below sorts what it finds and compares it with this as
 * it is.
 */
const LINES = ['First point', 'Second point', 'Third point']

/**
 * Read from the element anew by each call, so a list kept from before a pause or a settling may be
 * out of date.
 */
const linesOf = (deck: Deck, id = 'box') => plainText(deck.element('a', id)!.text).split('\n')
/**
 * Gives the whole box new lines, not the one line that moves: a drag is told by nothing but the
 * difference between the two texts. The caret is put at 0.
 */
const step = (deck: Deck, lines: string[], id = 'box') =>
  deck.transact(() => deck.updateEl('a', id, { text: textOf(lines, true) }, TYPING, 0))

/** Each with a pause between what it does. */
const MOVES: Record<
  string,
  [(deck: Deck, pause: () => void) => void, (line: string) => [string[], string[]]]
> = {
  'drags it to the end': [
    deck => step(deck, [...linesOf(deck).slice(1), linesOf(deck)[0]]),
    line => [['Second point', 'Third point', line], ['Last']],
  ],
  'cuts and pastes it at the end': [
    (deck, pause) => {
      // `first` is held over the pause like a clipboard: it has the words as they were at the cut,
      // without what arrives later.
      const [first, ...others] = linesOf(deck)
      step(deck, others)
      pause()
      // The lines are read again after the pause, since writing `others` back would delete what
      // has arrived meanwhile.
      step(deck, [...linesOf(deck), first])
    },
    line => [['Second point', 'Third point', line], ['Last']],
  ],
  'cuts and pastes it in another box': [
    (deck, pause) => {
      // The first line goes from this box, and the paste gives the other box its whole text, so
      // 'Last' has to be named again there.
      const [first, ...others] = linesOf(deck)
      step(deck, others)
      pause()
      step(deck, ['Last', first], 'other')
    },
    line => [
      ['Second point', 'Third point'],
      ['Last', line],
    ],
  ],
  'deletes it': [
    deck => step(deck, linesOf(deck).slice(1)),
    line => [[...left(line), 'Second point', 'Third point'], ['Last']],
  ],
}
/** Of a line that is deleted, only what the other wrote in it stays. */
const left = (line: string) => (line === LINES[0] ? [] : [', really'])

/**
 * Where in 'First point' the first letter of ', really' goes, and the line once all of them are
 * in. With 5: 'First' + ', really' + ' point'. 11 is the length of the line, so its end.
 */
const PLACES: Record<string, [number, string]> = {
  'at its end': [11, 'First point, really'],
  'within it': [5, 'First, really point'],
  'at its start': [0, ', reallyFirst point'],
}

/** Three devices with one slide that has two boxes. */
function three() {
  const first = deckWith([
    slideOf('a', [el('box', { text: textOf(LINES, true) }), el('other', { text: textOf(['Last'], true) })]),
  ])
  // Both are made from the first once it has the slide. The third neither moves nor writes below;
  // it has to show the same as the two that do.
  const decks = [first, secondDevice(first), secondDevice(first)]
  const line = new Line(decks, () => 2)
  const settle = () => {
    for (const deck of decks) deck.writeTyped()
    line.settle()
  }
  return { decks, line, settle }
}

test.each(Object.keys(MOVES))('a line that one moves takes along what the other writes: he %s', name => {
  // `expected` takes the words that the line has in the end and answers the lines of both boxes,
  // first those of 'box', then those of 'other'.
  const [move, expected] = MOVES[name]
  for (const [place, [from, written]] of Object.entries(PLACES))
    for (const away of [null, 0, 1])
      for (const undoes of [0, 1]) {
        // New devices for each of the 18 cases of a move (3 places, 3 for who is away, 2 for who
        // undoes), so no step of undo is left from the case before.
        const { decks, line, settle } = three()
        const [mover, writer] = decks
        // Nobody is away with null, the one who moves with 0, the one who writes with 1.
        if (away !== null) line.disconnect(decks[away])
        // Letter by letter, as one types: the text is read again for each, and `at` goes on by
        // one. From 5 the line becomes 'First, point', then 'First,  point' with the blank at 6,
        // and so on.
        for (const [i, letter] of [...', really'].entries()) {
          const lines = linesOf(writer)
          const at = from + i
          lines[0] = lines[0].slice(0, at) + letter + lines[0].slice(at)
          writer.updateEl('a', 'box', { text: textOf(lines, true) }, TYPING, at + 1)
        }
        move(mover, () => line.settle())
        if (away !== null) line.reconnect(decks[away])
        settle()
        const where = `${place}, away: ${away}`
        const seen = () => decks.map(deck => [linesOf(deck), linesOf(deck, 'other')])
        expect(seen(), where).toEqual(decks.map(() => expected(written)))
        // The loop has no body: it undoes until no step is left, so it does not matter how many
        // steps the typing or the move has made.
        while (decks[undoes].undo.undo());
        settle()
        // Undone by the mover, the line is back in its place with what the other wrote; undone by
        // the writer, it stays moved or deleted, without the addition. This `left` hides the
        // function of that name only here: the entries of MOVES still call the function.
        const left = undoes ? expected('First point') : [[written, ...LINES.slice(1)], ['Last']]
        expect(seen(), `${where}, undone by ${undoes}`).toEqual(decks.map(() => left))
        for (const deck of decks) deck.destroy()
      }
})

// Without the last entry, 'deletes it', whose expected lines know only ', really' as what is left.
// The number relies on the order of the entries in MOVES.
test.each(Object.keys(MOVES).slice(0, 3))(
  'a word that another corrects in a line stands once when one %s',
  name => {
    const [move, expected] = MOVES[name]
    for (const away of [null, 0, 1])
      for (const undoes of [0, 1]) {
        const { decks, line, settle } = three()
        const [mover, writer] = decks
        if (away !== null) line.disconnect(decks[away])
        // The correction takes letters away before it adds some: 'First' loses 'rs', then gets
        // 'n', then 'al' for 't'. The caret goes from 2 to 4 with it.
        for (const [i, text] of ['Fit point', 'Fint point', 'Final point'].entries())
          writer.updateEl('a', 'box', { text: textOf([text, ...LINES.slice(1)], true) }, TYPING, 2 + i)
        move(mover, () => line.settle())
        if (away !== null) line.reconnect(decks[away])
        settle()
        const seen = () => decks.map(deck => [linesOf(deck), linesOf(deck, 'other')])
        expect(seen(), `away: ${away}`).toEqual(decks.map(() => expected('Final point')))
        while (decks[undoes].undo.undo());
        settle()
        const left = undoes ? expected('First point') : [['Final point', ...LINES.slice(1)], ['Last']]
        expect(seen(), `away: ${away}, undone by ${undoes}`).toEqual(decks.map(() => left))
        for (const deck of decks) deck.destroy()
      }
  },
)

test.each([
  ['corrects a word', ['Fit point', 'Fint point', 'Final point'], 2],
  ['writes on', ['First point,', 'First point, r', 'First point, re'], 12],
])(
  'one who %s without a connection has that in its line when another deletes the line and undoes that',
  (_what, texts, caret) => {
    // Somebody is away in each case here, first the one who deletes, then the one who writes.
    for (const away of [0, 1])
      for (const at of [0, 1, 2]) {
        const first = deckWith([slideOf('a', [el('box', { text: textOf(LINES, true) })])])
        // Swaps the first line with the one at `at`. With 2: 'Third point', 'Second point', 'First
        // point'; with 0 nothing changes.
        const lines = LINES.with(at, LINES[0]).with(0, LINES[at])
        // Done before the other devices are made, so these begin with the line in its place.
        step(first, lines)
        const decks = [first, secondDevice(first), secondDevice(first)]
        const line = new Line(decks, () => 2)
        const [other, writer] = decks
        line.disconnect(decks[away])
        for (const [i, text] of texts.entries())
          writer.updateEl('a', 'box', { text: textOf(lines.with(at, text), true) }, TYPING, caret + i)
        step(other, lines.toSpliced(at, 1))
        // One undo, not a loop: only the deletion is to be taken back, and the swap before it has
        // to stay. Both are done before the connection is back, so the two sides meet with the
        // line deleted and restored on one and written in on the other.
        other.undo.undo()
        line.reconnect(decks[away])
        for (const deck of decks) deck.writeTyped()
        line.settle()
        const expected = lines.with(at, texts[2])
        expect(
          decks.map(deck => linesOf(deck)),
          `away: ${away}, line ${at}`,
        ).toEqual(decks.map(() => expected))
        // Leads back to `lines`, not to LINES: the swap was a step of the other device, which the
        // undo of the writer does not touch.
        while (writer.undo.undo());
        line.settle()
        expect(
          decks.map(deck => linesOf(deck)),
          `away: ${away}, line ${at}, undone`,
        ).toEqual(decks.map(() => lines))
        for (const deck of decks) deck.destroy()
      }
  },
)

test('a line that two move at once, or one after the other, stands once, also when one undoes that', () => {
  // Known means that the first move has arrived before the second is made; otherwise both start
  // from the same text.
  for (const isKnown of [false, true])
    for (const undoes of [0, 1])
      for (const [one, other] of [
        [1, 2],
        [2, 1],
      ]) {
        const first = deckWith([slideOf('a', [el('box', { text: textOf(LINES, true) })])])
        const decks = [first, secondDevice(first)]
        // Of two copies, the device with the lower number gives up its own, so both orders are
        // tried. The numbers are set after the slide is there, before anything is moved.
        decks[0].ydoc.clientID = one
        decks[1].ydoc.clientID = other
        const line = new Line(decks, () => 2)
        step(decks[0], ['Second point', 'First point', 'Third point'])
        if (isKnown) line.settle()
        const lines = linesOf(decks[1]).filter(line => line !== 'First point')
        step(decks[1], [...lines, 'First point'])
        // Both devices must agree on the order, but which order that is stays open: the lines are
        // sorted, so a line that is doubled or lost shows, and its place does not.
        const seen = () => {
          line.settle()
          expect(linesOf(decks[1])).toEqual(linesOf(decks[0]))
          return linesOf(decks[0]).toSorted()
        }
        expect(seen()).toEqual(LINES)
        while (decks[undoes].undo.undo());
        expect(seen(), `known: ${isKnown}, undone by ${undoes}`).toEqual(LINES)
        while (decks[1 - undoes].undo.undo());
        expect(seen(), `known: ${isKnown}, undone by both`).toEqual(LINES)
      }
})

test('a line that one moves keeps what the other makes bold in it meanwhile', () => {
  // The words of the bold pieces, cut out of the JSON: between the quotation marks, the part at 3
  // follows '"text":"'. Without a match it answers undefined, which is what is expected after
  // undo.
  const bold = (deck: Deck) =>
    JSON.stringify(deck.element('a', 'box')!.text)
      .match(/"text":"[^"]*","marks":\[\{"type":"bold"/g)
      ?.map(text => text.split('"')[3])
  for (const away of [null, 0, 1]) {
    const first = deckWith([slideOf('a', [el('box', { text: textOf(LINES) })])])
    const decks = [first, secondDevice(first)]
    const line = new Line(decks, () => 2)
    if (away !== null) line.disconnect(decks[away])
    decks[1].updateEl('a', 'box', { text: textOf([{ text: LINES[0], bold: true }, ...LINES.slice(1)]) })
    decks[0].transact(() =>
      decks[0].updateEl('a', 'box', { text: textOf([LINES[1], LINES[2], LINES[0]]) }, TYPING, 0),
    )
    if (away !== null) line.reconnect(decks[away])
    line.settle()
    for (const deck of decks) {
      expect(linesOf(deck)).toEqual([LINES[1], LINES[2], LINES[0]])
      expect(bold(deck), `away: ${away}`).toEqual(['First point'])
    }
    while (decks[1].undo.undo());
    line.settle()
    for (const deck of decks) expect(bold(deck), `away: ${away}`).toBeUndefined()
    for (const deck of decks) deck.destroy()
  }
})

test('a word behind which the other has written on comes back in its place when it is undone and done again', () => {
  const first = deckWith([slideOf('a', [el('box', { text: textOf(['One'], true) })])])
  const decks = [first, secondDevice(first)]
  const line = new Line(decks, () => 2)
  const seen = () => {
    for (const deck of decks) deck.writeTyped()
    line.settle()
    return decks.map(deck => linesOf(deck).join())
  }
  // The devices take turns: ' his' and ' again' come from the first, ' mine' from the second.
  // Settling after each word lets the next one be added to the whole line.
  for (const [i, word] of [' his', ' mine', ' again'].entries()) {
    step(decks[i % 2], [linesOf(first) + word])
    seen()
  }
  // Twice, since the second round has to work on letters that undo and redo have already brought
  // back once.
  for (let i = 0; i < 2; i++)
    for (const [way, expected] of [
      ['undo', 'One his again'],
      ['redo', 'One his mine again'],
    ] as const) {
      decks[1].undo[way]()
      expect(seen()).toEqual([expected, expected])
    }
  for (const deck of decks) deck.destroy()
})

test.each<[string, string[], string]>([
  ['where they stood', ['First', '', 'First', 'First, more'], 'box'],
  ['behind others', ['First', '', 'A ', 'A First'], 'box'],
  ['in an empty box', ['First', '', 'First'], 'other'],
])('undo and redo of words that are cut and pasted %s lead through the same texts', (_name, texts, end) => {
  const deck = deckWith([slideOf('a', [el('box'), el('other')])])
  const seen = () => deck.all()[0].els.map(({ text }) => text)
  const states = [seen()]
  for (const [i, text] of texts.entries()) {
    // The first two texts, the word and its cut, are for 'box'; those from the third on go to the
    // box that the case names.
    deck.updateEl('a', i > 1 ? end : 'box', { text: textOf([text]) }, TYPING, text.length)
    // Ends the typing after each text, so that each is a step of its own and undo passes through
    // every state.
    deck.endTyping()
    states.push(seen())
  }
  // The last state is what stands now, so undo is compared from the one before it back to the
  // empty boxes.
  for (const state of states.slice(0, -1).reverse()) {
    deck.undo.undo()
    expect(seen()).toEqual(state)
  }
  // The first state is where undo has ended, so redo is compared from the second on.
  for (const state of states.slice(1)) {
    deck.undo.redo()
    expect(seen()).toEqual(state)
  }
})
