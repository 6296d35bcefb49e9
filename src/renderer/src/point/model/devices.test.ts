// Three people make one deck, one of them now and then without connection: all end with the same slides, and every word
// that its writer did not take back is there.

import { expect, test } from 'vitest'
import { Line } from '../../lib/testing/line'
import { random } from '../../lib/testing/random'
import { deckWith, el, secondDevice, slideOf } from '../testing/decks'
import { type Deck, lettersBeforeCell, plainText, type SlideElement, TYPING, textOf } from '.'

/**
 * Seeds run from FIRST up to FIRST + RUNS - 1. A failed check prints its seed, so SEED=5 with
 * RUNS=1 plays that case alone.
 */
const RUNS = Number(process.env.RUNS ?? 8)
const FIRST = Number(process.env.SEED ?? 1)
/**
 * One alphabet for each deck, by index. They share no letter, so a word tells who wrote it. The
 * eight letters match the eight turns of a round.
 */
const LETTERS = ['abcdefgh', 'αβγδεζηθ', 'ابتثجحخد']

/**
 * A cell counts as one line, row after row, so that tables and texts can be typed into by the same
 * index.
 */
const linesOf = ({ text, table }: SlideElement) => table?.rows.flat() ?? plainText(text).split('\n')
const wordsOf = (deck: Deck, slides = deck.all()) =>
  slides.flatMap(slide => [...slide.els.flatMap(linesOf), slide.notes ?? '']).join('\n')

/** Types a letter behind its word, which begins at the end of a line that is there. */
function typeBehind(deck: Deck, word: string, letter: string, next: (limit: number) => number): void {
  const boxes = deck.all().flatMap(slide => slide.els.map(el => ({ slide, el })))
  // Every line includes the empty string, so without the check for a word each new one would begin
  // in the first box.
  const place = word && boxes.find(({ el }) => linesOf(el).some(line => line.includes(word)))
  const { slide, el } = place || boxes[next(boxes.length)]
  const lines = linesOf(el)
  const at = word && place ? lines.findIndex(line => line.includes(word)) : next(lines.length)
  // Others may have typed behind the word meanwhile, so the letter goes right after the word and
  // not at the end of the line: in "Thanksa0bα0" the word "a0b" ends at 6 + 3 = 9.
  const start = word && place ? lines[at].indexOf(word) + word.length : lines[at].length
  const typed = lines.with(at, lines[at].slice(0, start) + letter + lines[at].slice(start))
  if (el.table) {
    const columns = el.table.rows[0].length
    // Cuts the flat list into rows again. With two columns, index 3 is row 1, column 1.
    const rows = el.table.rows.map((_, row) => typed.slice(row * columns, (row + 1) * columns))
    const caret = lettersBeforeCell(rows, Math.floor(at / columns), at % columns) + start + letter.length
    deck.updateEl(slide.id, el.id, { table: { ...el.table, rows } }, TYPING, caret)
  } else {
    // Counts the lines before, and one more for the break that join leaves out after them. Typing
    // "a0" behind "Second point" gives 11 + 1 + 12 + 2 = 26.
    const caret = typed.slice(0, at).join('\n').length + (at ? 1 : 0) + start + letter.length
    deck.updateEl(slide.id, el.id, { text: textOf(typed) }, TYPING, caret)
  }
}

/**
 * The act that adds a slide has to stay first: the test below knows it by index 0 and notes its
 * words as written.
 */
const ACTS: ((deck: Deck, next: (limit: number) => number, n: number) => void)[] = [
  (deck, _next, n) =>
    deck.addSlide(slideOf('', [el(`new${n}`, { text: textOf([`slide ${n}`]) })], { notes: `note ${n}` })),
  (deck, next) => deck.move(deck.ids()[next(deck.ids().length)], next(deck.ids().length)),
  (deck, next) => void deck.duplicate(deck.ids()[next(deck.ids().length)]),
  (deck, next) => deck.updateEl('a', 'p', { x: next(100), size: 20 + next(30) }),
  (deck, next) => deck.reorder('a', 'p', next(2) ? 'front' : 'back'),
  deck => {
    const { table } = deck.element('a', 't')!
    deck.updateEl('a', 't', { table: { ...table!, rows: [...table!.rows, ['', '']] } })
  },
  deck => deck.setTheme(deck.theme === 'plain' ? 'ion' : 'plain'),
  (deck, next) => {
    const id = next(2) ? 'p' : 'q'
    const from = deck.all().find(({ els }) => els.some(each => each.id === id))
    // The slide that the element is cut from stays in the list, as the cut frees the id there.
    // Others that hold the id are left out.
    const places = deck.ids().filter(to => to === from?.id || !deck.element(to, id))
    if (!from) return
    deck.cutEls(from.id, [id])
    deck.pasteEl(places[next(places.length)], id, { x: next(100) })
  },
  (deck, next) => {
    const id = deck.ids()[next(deck.ids().length)]
    deck.remove([id])
    // The length is read after the removal, so one more than it allows for the end, too. Coming
    // back within the same act keeps slide "a" there for the acts that name it.
    deck.bringBack(id, next(deck.ids().length + 1))
  },
  (deck, next) => {
    // The act that cuts and pastes may have moved "p" to another slide.
    const slide = deck.all().find(({ els }) => els.some(({ id }) => id === 'p'))
    if (!slide) return
    const lines = linesOf(deck.element(slide.id, 'p')!)
    const [line] = lines.splice(next(lines.length), 1)
    lines.splice(next(lines.length + 1), 0, line)
    deck.transact(() => deck.updateEl(slide.id, 'p', { text: textOf(lines) }, TYPING, 0))
  },
]

test('three people who make one deck keep all that each of them wrote', () => {
  for (let seed = FIRST; seed < FIRST + RUNS; seed++) {
    // All choices, and the delays of the line, draw from this one generator. One more call to it
    // anywhere changes all that follows in a seed.
    const next = random(seed)
    const table = {
      rows: [
        ['Well', 'Litres'],
        ['Mazra', '900'],
      ],
    }
    const first = deckWith([
      slideOf('a', [
        el('p', { text: textOf(['First point', 'Second point'], true) }),
        el('t', { kind: 'table', table }),
      ]),
      slideOf('b', [el('q', { text: textOf(['Thanks']) })]),
    ])
    const decks = [first, secondDevice(first), secondDevice(first)]
    // Yjs orders what was inserted at one place at the same time by client ID. Seed 1 gives 2, 3,
    // 1 and seed 2 gives 3, 1, 2, so each deck gets each rank in turn.
    for (const [i, { ydoc }] of decks.entries()) ydoc.clientID = 1 + ((i + seed) % 3) // or no seed would tell twice the same
    const line = new Line(decks, () => next(6))
    const written: string[] = []
    const added: string[] = []
    for (let round = 0; round < 8; round++) {
      const away = next(3) ? null : decks[next(3)]
      if (away) line.disconnect(away)
      const words = decks.map(() => '')
      const busy = next(4) // the fourth: all three write
      for (let i = 0; i < 8; i++) {
        for (const [n, deck] of decks.entries()) {
          if (n === busy) {
            if (i % 3) continue
            const act = next(ACTS.length)
            // The number differs for each act of a run: seed 1, round 2, turn 3 make 1023.
            ACTS[act](deck, next, seed * 1000 + round * 10 + i)
            if (!act)
              added.push(`slide ${seed * 1000 + round * 10 + i}`, `note ${seed * 1000 + round * 10 + i}`)
            continue
          }
          // The round follows the first letter, as in "a2bcdefgh", so that a word is not taken for
          // the one its writer typed a round before.
          const letter = i ? LETTERS[n][i] : `${LETTERS[n][0]}${round}`
          typeBehind(deck, words[n], letter, next)
          words[n] += letter
        }
        line.tick()
      }
      if (away) line.reconnect(away)
      line.settle()
      // The busy deck has typed nothing, and its empty word is dropped.
      written.push(...words.filter(Boolean))
    }
    const all = decks.map(deck => deck.toData())
    for (const data of all) expect(data, `seed ${seed}`).toEqual(all[0])
    // One deck will do, as all were just found equal.
    const text = wordsOf(first)
    expect(
      [...written, ...added].filter(word => !text.includes(word)),
      `seed ${seed}\n${text}`,
    ).toEqual([])
    // What one takes back is his own: the words of the others stay.
    const [mine, ...others] = LETTERS
    while (first.undo.canUndo()) first.undo.undo()
    line.settle()
    // Read from another deck, so that the undo must have got there.
    const left = wordsOf(decks[1])
    const begun = wordsOf(decks[1], [decks[1].slide('a')!, decks[1].slide('b')!]) // others may have copied a slide
    // The tail "bcdefgh" is the same in all words of the first deck, whatever their round.
    expect(begun.includes(mine.slice(1)), `seed ${seed}: ${begun}`).toBe(false)
    for (const letters of others)
      expect(
        written.filter(word => word.startsWith(letters[0]) && !left.includes(word)),
        `seed ${seed}\n${left}`,
      ).toEqual([])
    for (const deck of decks) deck.destroy()
  }
})

test('undo and redo never say that others have changed something where they have only worked elsewhere', () => {
  for (let seed = FIRST; seed < FIRST + RUNS; seed++) {
    const next = random(seed)
    const table = { rows: [['Well', 'Litres']] }
    const first = deckWith([
      slideOf('a', [el('p', { text: textOf(['First', 'Second'], true) }), el('t', { kind: 'table', table })]),
      slideOf('b', [el('q', { text: textOf(['Thanks']) })]),
    ])
    const decks = [first, secondDevice(first)]
    const line = new Line(decks, () => next(6))
    const acts: string[] = []
    first.onSkipped = () => acts.push('skipped')
    // The other deck sets guides below, which the first one's undo does not take back, so they are
    // left out on both sides.
    const start = { ...first.toData(), guides: null }
    for (let i = 0; i < 12; i++) {
      const act = next(ACTS.length)
      acts.push(`${act}`)
      ACTS[act](first, next, i)
      decks[1].setGuides({ x: [i], y: [] })
      if (next(2)) line.tick()
    }
    line.settle()
    // The length is read once for each way, as every step moves the stack. The last way is undo,
    // so the deck must end as it started.
    for (const way of ['undo', 'redo', 'undo'] as const)
      for (let steps = first.undo[`${way}Stack`].length; steps; steps--) first.undo[way]()
    expect(acts, `seed ${seed}`).not.toContain('skipped')
    expect({ ...first.toData(), guides: null }, `seed ${seed}`).toEqual(start)
    for (const deck of decks) deck.destroy()
  }
})
