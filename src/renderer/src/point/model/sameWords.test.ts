// Several people correct the same words in one text, now and then without connection, and take that back and do it again: each word
// stands once, as it was or corrected.

import { expect, test } from 'vitest'
import { Line } from '../../lib/testing/line'
import { random } from '../../lib/testing/random'
import { deckWith, el, secondDevice, slideOf } from '../testing/decks'
import { type Deck, plainText, TYPING, textOf } from '.'

/**
 * With RUNS=1 and SEED set to the number that a failed run names, that run alone is played again.
 */
const RUNS = Number(process.env.RUNS ?? 20)
const FIRST = Number(process.env.SEED ?? 1)

/**
 * The place of a pair here is also the place of its word in the text, and no form holds a space:
 * the check below splits the text at spaces and looks up each word by its index.
 */
const WORDS = [
  ['Samir', 'Sameer'],
  ['recieves', 'receives'],
  ['5', '6'],
  ['الهاتف', 'الجوال'],
]

const textIn = (deck: Deck) => plainText(deck.element('a', 'p')!.text)
const begun = (words: readonly string[]) =>
  deckWith([slideOf('a', [el('p', { text: textOf([words.join(' ')]) })])])

/** By keys, which are one step, or by a command. */
function correct(deck: Deck, from: string, to: string, isTyped: boolean): void {
  const text = textIn(deck)
  const at = text.indexOf(from)
  // A word that already stands corrected is not found, so drawing the same correction twice on one
  // device does nothing.
  if (at < 0) return
  const write = (words: string, caret: number) =>
    deck.updateEl('a', 'p', { text: textOf([words]) }, isTyped ? TYPING : null, caret)
  // The caret goes behind the new word: for "Samir works" corrected to "Sameer" it is 0 + 6.
  write(text.slice(0, at) + to + text.slice(at + from.length), at + to.length)
  deck.endTyping()
}

test('two who make the same correction without hearing of each other have it once, and take it back once', () => {
  for (const [typing, first, second] of [
    [[true, true], 0, 1],
    [[true, true], 1, 0],
    [[false, false], 0, 1],
    [[false, false], 1, 0],
    [[true, false], 0, 1],
    [[true, false], 1, 0],
    [[false, true], 0, 1],
    [[false, true], 1, 0],
  ] as const) {
    const one = begun(['Samir', 'works'])
    const decks = [one, secondDevice(one)]
    // A constant in place of random draws, so that all cases run under the same conditions.
    const line = new Line(decks, () => 1)
    for (const deck of decks) line.disconnect(deck)
    for (const [i, deck] of decks.entries()) correct(deck, 'Samir', 'Sameer', typing[i])
    for (const deck of decks) line.reconnect(deck)
    const shown = () => decks.map(textIn)
    expect(shown()).toEqual(['Sameer works', 'Sameer works'])
    // Even steps go to `first`, odd ones to `second`. So the undo at 0 must already bring "Samir"
    // back on both devices, and the one at 1 must change nothing more; the redos at 2 and 3
    // likewise.
    const steps = ['undo', 'undo', 'redo', 'redo', 'undo', 'undo'] as const
    const seen = steps.map((way, i) => {
      decks[i % 2 ? second : first].undo[way]()
      line.settle()
      return shown()
    })
    expect(seen).toEqual(
      ['Samir', 'Samir', 'Sameer', 'Sameer', 'Samir', 'Samir'].map(word => [
        `${word} works`,
        `${word} works`,
      ]),
    )
    for (const deck of decks) deck.destroy()
  }
})

test('so does a figure in a table, and a word in the notes; each has his own answer in a gap that is to be filled', () => {
  const table = { rows: [['Litres', '900']] }
  const one = deckWith([
    slideOf('a', [el('t', { kind: 'table', table }), el('p', { text: textOf(['Name: ____']) })], {
      notes: 'Ask Samir',
    }),
  ])
  const decks = [one, secondDevice(one)]
  const line = new Line(decks, () => 1)
  for (const deck of decks) line.disconnect(deck)
  for (const deck of decks) {
    deck.updateEl('a', 't', { table: { rows: [['Litres', '950']] } })
    deck.setSlide('a', { notes: 'Ask Sameer' })
    deck.updateEl('a', 'p', { text: textOf(['Name: Ali']) })
  }
  line.reconnect(...decks)
  for (const deck of decks) {
    expect(deck.element('a', 't')!.table!.rows).toEqual([['Litres', '950']])
    expect(deck.slide('a')!.notes).toBe('Ask Sameer')
    // What both have replaced here is only a gap, so equal answers are not taken for one
    // correction, and both stay.
    expect(textIn(deck)).toBe('Name: AliAli')
    deck.destroy()
  }
})

test('corrections that several made apart leave each word once, and so does whatever takes them back and does them again', () => {
  for (let seed = FIRST; seed < FIRST + RUNS; seed++) {
    const next = random(seed)
    const first = begun(WORDS.map(([word]) => word))
    const decks = [first, secondDevice(first), secondDevice(first)]
    // Yjs orders what was written at the same place at once by client id. Fixed ids make a seed
    // repeatable, and turning them by the seed changes who comes first: seed 1 gives 2, 3, 1.
    for (const [i, { ydoc }] of decks.entries()) ydoc.clientID = 1 + ((i + seed) % 3)
    // The line draws from the same generator as the acts, so one more or one less call of `next`
    // anywhere changes what each seed plays.
    const line = new Line(decks, () => next(4))
    const acts: string[] = []
    const look = () => {
      line.settle()
      acts.push(textIn(first))
      const told = `seed ${seed}\n${acts.join('\n')}`
      for (const deck of decks) expect(textIn(deck), told).toBe(textIn(first))
      const shown = textIn(first).split(' ')
      expect(shown.length, told).toBe(WORDS.length)
      // `toContain` on a pair asks for one of its two words as a whole, so "66" or a mixture of
      // both forms fails as well.
      for (const [i, word] of shown.entries()) expect(WORDS[i], told).toContain(word)
    }
    // The first device stays connected in some runs; the other two are always cut off.
    const away = decks.filter((_, i) => i || next(2))
    for (const deck of away) line.disconnect(deck)
    for (let i = 0; i < 9; i++) {
      const [old, corrected] = WORDS[next(WORDS.length)]
      acts.push(`${i % 3}: ${corrected}`)
      correct(decks[i % 3], old, corrected, !!next(2))
    }
    // Coming back together or one after another are different cases: in the second, a later device
    // meets what earlier ones have already settled.
    if (next(2)) line.reconnect(...away)
    else for (const deck of away) line.reconnect(deck)
    look()
    for (let i = 0; i < 16; i++) {
      const [n, way] = [next(3), next(2) ? 'undo' : 'redo'] as const
      acts.push(`${n}: ${way}`)
      decks[n].undo[way]()
      // Checked after each step, so that a failure shows at the step that caused it, with all acts
      // before it in the message.
      look()
    }
    for (const deck of decks) deck.destroy()
  }
})
