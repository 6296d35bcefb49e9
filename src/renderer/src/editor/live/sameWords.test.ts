// @vitest-environment happy-dom
// Two correct the same words, and neither has heard of the other. DEVICE_RUNS tries more random rounds, from DEVICE_SEED on.
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../lib/testing/line'
import { replaceAll, setSearch } from '../find'
import { documentSchema } from '../schema'
import { behind, type Client, openClient, randomNumbers } from '../testing/clients'
import { press, select, type } from '../testing/edits'
import { endStep } from '../undo/history'

/**
 * To play one reported round again, set DEVICE_SEED to the number at the front of its fault and
 * DEVICE_RUNS to 1.
 */
const RUNS = Number(process.env.DEVICE_RUNS ?? 12)
const FIRST = Number(process.env.DEVICE_SEED ?? 1)

/** `words` has a | between lines. */
function openAll(words: string, names = 'AB', isTurned = false, delay = (): number => 2) {
  const lines = words.split('|').map(text => ({ type: 'paragraph', content: [{ type: 'text', text }] }))
  const content = { type: 'doc', content: lines }
  // Encoded once and handed to every client, so that all start from the very same shared letters.
  // Documents built one by one from the same text would show it several times after merging.
  const state = Y.encodeStateAsUpdate(prosemirrorJSONToYDoc(documentSchema(), content, 'default'))
  // Whose words come first depends on these numbers.
  const numbers = [...names].map((_, i) => 1000 + (isTurned ? names.length - i : i))
  // With two names the numbers are 1000 and 1001, or 1002 and 1001 when turned, so that each of
  // the two has the higher one once.
  const clients = [...names].map((name, i) => openClient(name, state, undefined, numbers[i]))
  const line = new Line(clients, delay)
  // Settles the line before it reads, so each call is also a check that all clients ended up with
  // the same text. Lines come back joined by |, the form that `openAll` takes.
  const text = () => {
    line.settle()
    const [first, ...others] = clients.map(({ editor }) => editor.getText({ blockSeparator: '|' }))
    for (const other of others) expect(other).toBe(first)
    return first
  }
  const close = () => {
    for (const { close } of clients) close()
  }
  return { clients, line, text, close }
}

/**
 * Replaces the word in a single transaction and leaves the selection alone. `end` is the place
 * behind the word, so its start lies the word's length before it.
 */
function correct(client: Client, word: string, by: string): void {
  const { view } = client.editor
  const end = behind(client, word)
  view.dispatch(view.state.tr.insertText(by, end - word.length, end))
  endStep(client.undoManager)
}

/**
 * The same correction as a person makes it: the first letter replaces the selected word, and the
 * others follow one by one, each in its own change. The step is ended only after the last letter,
 * so one undo takes back the whole word.
 */
function typeOver(client: Client, word: string, by: string): void {
  const end = behind(client, word)
  select(client.editor, end - word.length, end)
  for (const letter of by) type(client.editor, letter)
  endStep(client.undoManager)
}

function typeBehind(client: Client, word: string, more: string): void {
  select(client.editor, behind(client, word))
  type(client.editor, more)
  endStep(client.undoManager)
}

test('a corrected word stays in its place when somebody comes back who had corrected it as well, and has taken that back', () => {
  for (const word of ['ONE', 'TWO', 'THREE']) {
    // B corrects a word and undoes it while cut off, so its text is the old one again, but its
    // shared document has been through both changes. These must not move or double what A wrote
    // meanwhile.
    const { clients, line, text, close } = openAll('(ONE) (TWO) (THREE)')
    const [one, other] = clients
    line.disconnect(other)
    correct(other, word, 'THAT')
    other.editor.commands.undo()
    correct(one, 'TWO', 'THIS')
    if (word !== 'TWO') correct(one, word, 'THIS')
    line.reconnect(other)
    // If the word is TWO, the second replace finds nothing more and changes nothing. For ONE, the
    // line becomes (THIS) (THIS) (THREE).
    expect(text()).toBe('(ONE) (TWO) (THREE)'.replace('TWO', 'THIS').replace(word, 'THIS'))
    close()
  }
})

type Act = (client: Client) => void

const inAll: Act = ({ editor, undoManager }) => {
  setSearch(editor, 'Samir', {})
  replaceAll(editor, 'Sameer')
  endStep(undoManager)
}
const typed: Act = client => typeOver(client, 'Samir', 'Sameer')

// Each row has the title, what A does, what B does, and the letters of those who are cut off
// meanwhile.
test.each<[string, Act, Act, string]>([
  ['Replace All', inAll, inAll, 'B'],
  ['Replace All', inAll, inAll, 'AB'],
  ['Replace All', inAll, inAll, ''],
  ['typing over it', typed, typed, 'B'],
  ['typing over it', typed, typed, 'AB'],
  ['Replace All and typing over it', inAll, typed, 'B'],
])(
  'a word that two correct by %s stands once, and goes back with the undo of either (%#)',
  (_how, first, second, absent) => {
    // Four rounds for each row: either client may have the higher number, and either may be the
    // first to undo.
    for (const isTurned of [false, true])
      for (const order of ['AB', 'BA']) {
        const { clients, line, text, close } = openAll('Dr Samir said', 'AB', isTurned)
        const away = clients.filter(({ name }) => absent.includes(name))
        for (const client of away) line.disconnect(client)
        // Nothing ticks or settles the line between the two acts, so each works on the uncorrected
        // text. A `text()` in between would leave the second one no Samir to replace.
        first(clients[0])
        second(clients[1])
        line.reconnect(...away)
        expect(text()).toBe('Dr Sameer said')
        // `toReversed` gives a copy, so `clients` keeps its order.
        const [one, other] = order === 'AB' ? clients : clients.toReversed()
        one.editor.commands.undo()
        expect(text()).toBe('Dr Samir said')
        one.editor.commands.redo()
        expect(text()).toBe('Dr Sameer said')
        // The undo of the other one alone brings Samir back. The next undo must then change
        // nothing: neither a second Samir nor the return of Sameer.
        for (const { editor } of [other, one]) {
          editor.commands.undo()
          expect(text()).toBe('Dr Samir said')
        }
        close()
      }
  },
)

test('a name that grows in all lines, also in one that has only that, stays in each: once, and with what others write there', () => {
  // The new name contains the old one, so what is replaced and what replaces it begin alike. In
  // the last line the name is all there is, with no letters around it to hold on to.
  const grow: Act = ({ editor, undoManager }) => {
    setSearch(editor, 'Samir', {})
    replaceAll(editor, 'Samir Ali')
    endStep(undoManager)
  }
  for (const isTurned of [false, true])
    for (const isAway of [false, true]) {
      const { clients, line, text, close } = openAll('Dr Samir said|by Samir|Samir', 'AB', isTurned)
      if (isAway) line.disconnect(clients[1])
      for (const client of clients) grow(client)
      line.reconnect(clients[1])
      expect(text()).toBe('Dr Samir Ali said|by Samir Ali|Samir Ali')
      // One undo by A is enough for all three lines, although B made the same replacement.
      clients[0].editor.commands.undo()
      expect(text()).toBe('Dr Samir said|by Samir|Samir')
      grow(clients[0])
      // B has not received the new growth yet and writes behind the bare Samir. The mark may end
      // up on either side of the grown name, but not between Samir and Ali.
      typeBehind(clients[1], 'Samir', '!')
      expect(text()).toMatch(/^Dr Samir Ali said\|by Samir Ali\|(Samir Ali!|!Samir Ali)$/)
      close()
    }
})

test('whoever has just written a name that another replaces goes on behind the new one', () => {
  const { clients, text, close } = openAll('by Mr X')
  const [one, other] = clients
  select(other.editor, behind(other, 'Mr '), behind(other, 'X'))
  for (const letter of 'Samir') type(other.editor, letter)
  expect(text()).toBe('by Mr Samir')
  inAll(one)
  // Called for its settling: the replacement must reach B before B types on. Nothing is selected
  // anew afterwards, so the next letters show where B's caret was left.
  text()
  for (const letter of ' and') type(other.editor, letter)
  expect(text()).toBe('by Mr Sameer and')
  close()
})

const heading: Act = ({ editor, undoManager }) => {
  editor.commands.toggleHeading({ level: 1 })
  endStep(undoManager)
}
/**
 * Looks for Sameer, so it works only after the replacement, as `goOn` does. `behind` is given the
 * editor alone, hence the cast.
 */
const bold: Act = ({ editor, undoManager }) => {
  select(editor, behind({ editor } as Client, 'Dr '), behind({ editor } as Client, 'Sameer'))
  editor.commands.toggleBold()
  endStep(undoManager)
}
const goOn: Act = client => typeBehind(client, 'Sameer', ' Ali')

test.each<[string, Act, string, string]>([
  ['makes the line a heading', heading, 'Dr Sameer said', 'Dr Samir said'],
  ['makes the word bold', bold, 'Dr Sameer said', 'Dr Samir said'],
  ['writes on behind it', goOn, 'Dr Sameer Ali said', 'Dr Samir said'],
])('so it does where one of them also %s', (_what, act, corrected, before) => {
  for (const isTurned of [false, true])
    for (const who of [0, 1]) {
      const { clients, line, text, close } = openAll('Dr Samir said', 'AB', isTurned)
      line.disconnect(clients[1])
      for (const client of clients) inAll(client)
      act(clients[who])
      line.reconnect(clients[1])
      expect(text()).toBe(corrected)
      const [line1] = clients[0].editor.getJSON().content
      // Compares the functions themselves: the heading must be there in the row that makes one,
      // and absent in the others. Bold is checked likewise.
      expect(line1.type === 'heading').toBe(act === heading)
      expect(JSON.stringify(line1).includes('"bold"')).toBe(act === bold)
      // Two undos, since the replacement and the further act each ended their own step: the first
      // takes back the act, the second the name.
      for (let i = 0; i < 2; i++) clients[who].editor.commands.undo()
      expect(text()).toBe(before)
      close()
    }
})

// The counterpart to the tests above: words that were only added, or corrections that differ,
// belong to each writer and must both survive.
test('what two write each for himself stands twice', () => {
  const cases: [Act, Act, RegExp][] = [
    [
      client => typeBehind(client, 'said', ' yes'),
      client => typeBehind(client, 'said', ' yes'),
      /^Dr Samir said yes yes$/,
    ],
    [inAll, client => correct(client, 'Samir', 'Samira'), /^Dr (SameerSamira|SamiraSameer) said$/],
  ]
  const line: Act = client => {
    select(client.editor, behind(client, 'said'))
    press(client.editor, 'Enter')
    type(client.editor, 'yes')
  }
  // In the list, `line` is the act that starts a new line. Inside the loop the name means the
  // connection between the clients.
  for (const [first, second, expected] of [...cases, [line, line, /^Dr Samir said\|yes\|yes$/] as const]) {
    const { clients, line, text, close } = openAll('Dr Samir said')
    line.disconnect(clients[1])
    first(clients[0])
    second(clients[1])
    line.reconnect(clients[1])
    expect(text()).toMatch(expected)
    close()
  }
})

// Only corrections that say the same are joined. 15 and 15.5 are different numbers, so both stay,
// while "15, or so," is 15 with more behind it and stands once. What fills … or ___ is each
// writer's own entry and stays twice.
test.each([
  ['Votes: 12 in all', '12', '15', '15.5', /^Votes: (1515\.5|15\.515) in all$/],
  ['Votes: 12 in all', '12', '15', '15, or so,', /^Votes: 15, or so, in all$/],
  ['Votes: … in all', '…', '+1', '+1', /^Votes: \+1\+1 in all$/],
  ['Votes: ___ in all', '___', 'Ali', 'Ali', /^Votes: AliAli in all$/],
  ['Votes - all', '-', '–', '–', /^Votes – all$/],
  ['Salt & pepper', '&', 'and', 'and', /^Salt and pepper$/],
])('in "%s", two write over "%s": "%s" and "%s"', (words, old, first, second, expected) => {
  for (const isTurned of [false, true]) {
    const { clients, line, text, close } = openAll(words, 'AB', isTurned)
    line.disconnect(clients[1])
    typeOver(clients[0], old, first)
    typeOver(clients[1], old, second)
    line.reconnect(clients[1])
    expect(text()).toMatch(expected)
    // Each takes back only their own step, and the old word must return once, not once for each
    // undo.
    for (const { editor } of clients) editor.commands.undo()
    expect(text()).toBe(words)
    close()
  }
})

/**
 * At most ten, because `check` expects a single digit before each name. The digit also makes every
 * word unique, so "3 Samir" can be found by its text.
 */
const NAMES = 5

/** Gives what went wrong. */
function play(seed: number): string {
  // Every choice, even the delays of the line, is drawn from this one source, so a seed plays the
  // same round again. One more or one less draw changes what all seeds do.
  const random = randomNumbers(seed)
  const below = (limit: number) => Math.floor(random() * limit)
  const words = Array.from({ length: NAMES }, (_, i) => `(${i} Samir)`).join(' ')
  const { clients, line, text, close } = openAll(words, 'ABC', below(2) > 0, () => below(3))
  const log: string[] = []
  const undo = ({ name, editor }: Client) => {
    log.push(`${name} undo`)
    editor.commands.undo()
  }
  // Either spelling will do, as it depends on who took back what. A doubled word such as (2
  // SameerSameer) or a lost one such as (2 ) does not match.
  const check = () => /^(\(\d (Samir|Sameer)\) ?)+$/.test(text())
  let isRight = true
  for (let round = 0; round < 3 && isRight; round++) {
    const away = clients[below(3)]
    line.disconnect(away)
    log.push(`${away.name} leaves`)
    for (let i = below(8) + 2; i > 0; i--) {
      // Half of the draws go straight to the one who is away, and a third of the rest as well: two
      // acts in three happen apart from the others.
      const client = below(2) ? away : clients[below(3)]
      const word = `${below(NAMES)} Samir`
      if (below(4) === 0) undo(client)
      else if (client.editor.getText().includes(word)) {
        const by = word.replace('Samir', 'Sameer')
        if (below(2)) correct(client, word, by)
        else typeOver(client, word, by)
        log.push(`${client.name} corrects ${word}`)
      }
      // Settling or only ticking leaves changes under way for different lengths of time, so that
      // corrections also cross between those who are connected.
      if (below(2)) line.settle()
      else line.tick()
    }
    line.reconnect(away)
    log.push(`${away.name} is back`)
    isRight = check()
    // Up to seven undos by anybody, with a check after each, so that the log ends with the one
    // that broke a word.
    for (let i = below(8); i > 0 && isRight; i--) {
      undo(clients[below(3)])
      isRight = check()
    }
  }
  // Must be put together before the clients are closed, since it reads their text once more.
  const fault = isRight ? '' : `${seed}: ${log.join('; ')}: ${text()}`
  close()
  return fault
}

test('whatever three people correct alike and take back, each word stands once', () => {
  // Rounds without a fault give nothing and are dropped, so a failure lists all seeds with broken
  // words together. Clients whose texts differ fail at once, inside `text()`.
  const faults = Array.from({ length: RUNS }, (_, i) => play(FIRST + i)).filter(Boolean)
  expect(faults).toEqual([])
}, 3_600_000)
