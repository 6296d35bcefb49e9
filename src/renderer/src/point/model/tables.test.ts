// Three people delete rows and columns of one table on a slide, and take that back, in any order: each figure stays under its heading
// and beside its name, and whatever is undone is there again. DEVICE_RUNS tries more of them, from DEVICE_SEED on.
import { expect, test } from 'vitest'
import { Line } from '../../lib/testing/line'
import { random } from '../../lib/testing/random'
import { deckWith, el, secondDevice, slideOf } from '../testing/decks'
import type { Deck } from '.'

const RUNS = Number(process.env.DEVICE_RUNS ?? 60)
const FIRST = Number(process.env.DEVICE_SEED ?? 1)
const ACTS = 8
const START = ['', 'w', 'x', 'y', 'z'].map(name => ['', 'A', 'B', 'C', 'D'].map(head => head + name))

const rowsOf = (deck: Deck) => deck.element('a', 't')!.table!.rows

function change(deck: Deck, act: (rows: readonly string[][]) => string[][]): void {
  const { table } = deck.element('a', 't')!
  deck.updateEl('a', 't', { table: { ...table!, rows: act(table!.rows) } })
  deck.undo.lastChange = 0
}

const inPlace = ([heads, ...rows]: readonly string[][]) => [
  heads,
  ...rows.map(([name]) => heads.map(head => head + name)),
]

test('rows and columns that go and come back keep their figures', () => {
  for (let seed = FIRST; seed < FIRST + RUNS; seed++) {
    const below = random(seed)
    const isTyped = seed % 2 === 0
    const rows = isTyped ? START.map(row => row.map(() => '')) : START
    const first = deckWith([slideOf('a', [el('t', { kind: 'table', table: { rows } })])])
    for (const [r, row] of isTyped ? START.entries() : [])
      for (const [c, text] of row.entries())
        change(first, now => now.map((each, i) => (i === r ? each.with(c, text) : each)))
    first.undo.clear()
    const decks = [first, secondDevice(first), secondDevice(first)]
    for (const [i, { ydoc }] of decks.entries()) ydoc.clientID = 1000 + i
    const line = new Line(decks, () => 1)
    const steps = decks.map(() => ({ done: 0, undone: 0 }))
    const acts: string[] = []
    for (let n = 0; n < ACTS; n++) {
      const who = below(3)
      const [deck, own] = [decks[who], steps[who]]
      const rows = rowsOf(deck)
      const [row, col] = [rows, rows[0]].map(({ length }) => 1 + below(length - 1))
      const what = ['row', 'column', 'undo', 'undo', 'redo'][below(5)]
      acts.push(`${who} ${what} ${row} ${col}`)
      if (what === 'undo' && own.done) {
        deck.undo.undo()
        own.done--
        own.undone++
      } else if (what === 'redo' && own.undone) {
        deck.undo.redo()
        own.done++
        own.undone--
      } else if ((what === 'row' && rows.length > 2) || (what === 'column' && rows[0].length > 2)) {
        change(deck, now =>
          what === 'row' ? now.toSpliced(row, 1) : now.map(each => each.toSpliced(col, 1)),
        )
        Object.assign(own, { done: own.done + 1, undone: 0 })
      }
      line.settle()
      for (const each of decks)
        expect(rowsOf(each), `seed ${seed}: ${acts.join(', ')}`).toEqual(inPlace(rowsOf(first)))
    }
    for (const [who, { done }] of steps.entries())
      for (let i = 0; i < done; i++) {
        decks[who].undo.undo()
        line.settle()
      }
    for (const deck of decks) {
      expect(rowsOf(deck), `seed ${seed}: ${acts.join(', ')}, all undone`).toEqual(START)
      deck.destroy()
    }
  }
})
