// Somebody changes a deck at random and leaves without saving: it is as before, and as he left it once another brings that back.

import { expect, test } from 'vitest'
import { random } from '../../lib/testing/random'
import { joined, keptChange } from '../../lib/undo'
import { changeTable, type TableChange } from '../../point/insert'
import { type Deck, TYPING, textOf } from '../../point/model'
import { deckWith, el, exchange, secondDevice, slideOf } from '../../point/testing/decks'
import { CONTENT } from './content'

const RUNS = 60
const TABLE_CHANGES: TableChange[] = ['rowAbove', 'rowBelow', 'colBefore', 'colAfter', 'delRow', 'delCol']

type Next = (limit: number) => number
const any = <Each>(list: readonly Each[], next: Next) => list[next(list.length)]

const ACTS: ((deck: Deck, next: Next, n: number) => void)[] = [
  (deck, _next, n) => void deck.addSlide(slideOf('', [el('', { text: textOf([`slide ${n}`]) })])),
  (deck, next) => deck.move(any(deck.ids(), next), next(deck.ids().length)),
  (deck, next) => void deck.duplicate(any(deck.ids(), next)),
  (deck, next) => void (deck.ids().length > 1 && deck.remove([any(deck.ids(), next)])),
  (deck, next) => deck.updateEl('a', 'p', { x: next(100) }),
  (deck, _next, n) => deck.updateEl('a', 'p', { text: textOf([`typed ${n}`, 'Second']) }, TYPING, 3),
  (deck, _next, n) => deck.setSlide('a', { notes: `Greet. Note ${n}` }, TYPING, 13),
  (deck, next) => {
    const box = deck.element('a', 't')
    const { rows } = box?.table ?? { rows: [[]] }
    const patch =
      box && changeTable(box, any(TABLE_CHANGES, next), { row: next(rows.length), col: next(rows[0].length) })
    if (patch) deck.updateEl('a', 't', patch)
  },
  (deck, next, n) => {
    const table = deck.element('a', 't')?.table
    if (!table) return
    const row = next(table.rows.length)
    const rows = table.rows.with(row, table.rows[row].with(0, `cell ${n}`))
    deck.updateEl('a', 't', { table: { ...table, rows } }, TYPING, 0)
  },
  deck => void deck.undo.undo(),
  deck => void deck.undo.redo(),
]

test('leaving without saving takes back all that was done, and another can bring back all of it', () => {
  for (let seed = 1; seed <= RUNS; seed++) {
    const next = random(seed)
    const rows = [
      ['Well', 'Litres'],
      ['Mazra', '900'],
      ['Bir', '20'],
    ]
    const here = deckWith([
      slideOf(
        'a',
        [
          el('p', { text: textOf(['First', 'Second'], true) }),
          el('t', { kind: 'table', table: { rows, widths: [0.3, 0.7] } }),
        ],
        { notes: 'Greet.' },
      ),
      slideOf('b', [el('q', { text: textOf(['Thanks']) })]),
    ])
    const there = secondDevice(here)
    const changes = CONTENT.watchChanges(here.ydoc)
    const before = here.all()
    for (let n = 0; n < 6; n++) {
      any(ACTS, next)(here, next, n)
      exchange(here, there)
    }
    const left = here.all()
    const parts: ReturnType<typeof keptChange>[] = []
    there.ydoc.on('afterTransaction', change => void (change.local || parts.push(keptChange(change))))
    changes.takeBack()
    exchange(here, there)
    expect([here.all(), there.all()], `seed ${seed}`).toEqual([before, before])
    expect(here.slides.get('a')!.get('notes'), `seed ${seed}`).toBe('Greet.') // nor does it stay unseen
    const step = there.undo.othersStep(joined(parts))
    if (step) there.undo.takeBackOthers(step)
    expect(there.all(), `seed ${seed}`).toEqual(left)
  }
})
