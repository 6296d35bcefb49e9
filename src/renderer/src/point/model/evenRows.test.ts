// A table on a slide that several people change: all words stay in their columns.
import { expect, test } from 'vitest'
import { Line } from '../../lib/testing/line'
import { deckWith, el, secondDevice, slideOf } from '../testing/decks'
import type { Deck } from '.'

/**
 * Plays short scripts of table edits on three decks that share one slide, and expects the same
 * rows on each deck at the end. A step names the deck that acts; what it does is delivered before
 * the next step, unless that deck has left the line. The third deck never acts, so it shows what
 * someone who only receives changes gets.
 */
const ROWS = ['name,answers,minutes', 'medicine,30,35', 'arts,28,46', 'law,32,41']

const rowsOf = (deck: Deck) => deck.element('a', 't')!.table!.rows.map(row => row.join())
const change = (act: (rows: string[][]) => string[][]) => (deck: Deck) => {
  const { table } = deck.element('a', 't')!
  deck.updateEl('a', 't', { table: { ...table!, rows: act(table!.rows) } })
  // With no time of a last change, a later edit starts an undo step of its own instead of joining
  // this one.
  deck.undo.lastChange = 0
}
const deleteAnswers = change(rows => rows.map(row => row.toSpliced(1, 1)))
const addYear = change(rows => rows.map(row => row.toSpliced(1, 0, '')))
/**
 * Takes its cells from the titles that its deck has at that moment: once the answers are deleted,
 * the row is only "name!,minutes!", and the returning column must add the empty cell between them.
 */
const addMusic = change(rows =>
  rows.toSpliced(
    3,
    0,
    rows[0].map(title => `${title}!`),
  ),
)
const undo = (deck: Deck) => void deck.undo.undo()
const redo = (deck: Deck) => void deck.undo.redo()
const leave = (deck: Deck, line: Line) => line.disconnect(deck)
const join = (deck: Deck, line: Line) => line.reconnect(deck)

type Step = [who: number, act: (deck: Deck, line: Line) => void]
const WITH_MUSIC = ROWS.toSpliced(3, 0, 'name!,,minutes!')
const WITH_YEAR = [
  'name,,answers,minutes',
  'medicine,,30,35',
  'arts,,28,46',
  'name!,,answers!,minutes!',
  'law,,32,41',
]

test.each<[string, Step[], string[]]>([
  [
    'a column that comes back beside a new row',
    [
      [0, deleteAnswers],
      [1, addMusic],
      [0, undo],
    ],
    WITH_MUSIC,
  ],
  [
    'and goes again',
    [
      [0, deleteAnswers],
      [1, addMusic],
      [0, undo],
      [0, redo],
    ],
    ['name,minutes', 'medicine,35', 'arts,46', 'name!,minutes!', 'law,41'],
  ],
  [
    'and comes back once more',
    [
      [0, deleteAnswers],
      [1, addMusic],
      [0, undo],
      [0, redo],
      [0, undo],
    ],
    WITH_MUSIC,
  ],
  [
    'a new row that goes after that',
    [
      [0, deleteAnswers],
      [1, addMusic],
      [0, undo],
      [1, undo],
    ],
    ROWS,
  ],
  [
    'a new column beside a new row',
    [
      [0, leave],
      [0, addYear],
      [1, addMusic],
      [0, join],
    ],
    WITH_YEAR,
  ],
])('%s', (_name, steps, rows) => {
  const first = deckWith([
    slideOf('a', [el('t', { kind: 'table', table: { rows: ROWS.map(row => row.split(',')) } })]),
  ])
  const decks = [first, secondDevice(first), secondDevice(first)]
  const line = new Line(decks, () => 3)
  for (const [who, act] of steps) {
    act(decks[who], line)
    // Without this, the second deck would add its row before it knew that the column was gone.
    line.settle()
  }
  for (const deck of decks) expect(rowsOf(deck)).toEqual(rows)
})
