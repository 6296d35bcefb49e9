// Formulas and what they name, through deletions, sorts, cuts and undo of several people.

import { expect, test } from 'vitest'
import { TYPED_VALUES as calc, type Typed, typedIn } from '../../testing/books'
import { sortRange } from '../../testing/lists'
import { randomFrom } from '../../testing/random'
import { twoWindows } from '../../testing/twoWindows'
import { copyRange, pasteClip } from '../clipboard'
import { fill } from '../filling'
import { shiftCells } from '../positions'
import type { Sheet, Workbook } from '../workbook'

/**
 * One person's window on a shared workbook. An act gets a `Side` rather than a sheet, so the same
 * act can be played by either person.
 */
interface Side {
  book: Workbook
  sheet: Sheet
}
type Act = (side: Side) => unknown
type Step = readonly ['here' | 'there', Act]

/**
 * Places count from 0 while formulas count from 1, so `rows(4, -1)` deletes what formulas call row
 * 5. A positive count puts rows in.
 */
const rows =
  (at: number, count: number): Act =>
  ({ book, sheet }) =>
    shiftCells(book, sheet, 'rows', at, count)
const cols =
  (at: number, count: number): Act =>
  ({ book, sheet }) =>
    shiftCells(book, sheet, 'cols', at, count)
const undo: Act = ({ book }) => book.undo.undo()
const redo: Act = ({ book }) => book.undo.redo()
/**
 * `right` is the last column that goes along, as it stands when the step runs: with Margin
 * deleted, 2 reaches Price.
 */
const moveRows =
  (top: number, bottom: number, to: number, right: number): Act =>
  ({ book, sheet }) => {
    const clip = copyRange(sheet, calc, { top, left: 0, bottom, right }, true)
    pasteClip(book, calc, clip, sheet, { top: to, left: 0, bottom: to, right: 0 })
  }
/**
 * Starts at row 1 so that the headings stay out of the order, and ends at row 4, the last product
 * in `PRICES`.
 */
const sort =
  (col: number, right: number): Act =>
  ({ book, sheet }) =>
    sortRange(book, sheet, calc, { top: 1, left: 0, bottom: 4, right }, [{ col, desc: true }], false)

/**
 * Runs the steps in turn, requires that both windows end up showing the same, and returns what
 * they show.
 */
function play(table: readonly (readonly Typed[])[], steps: readonly Step[]): Typed[][] {
  const windows = twoWindows(table)
  for (const [who, act] of steps) {
    // Makes each act an undo step of its own. Without this, deletions made in quick succession
    // could be taken back by a single undo, and the undos listed in the cases would no longer
    // match them.
    windows[who].book.undo.stopCapturing()
    act(windows[who])
  }
  const [here, there] = [windows.here, windows.there].map(({ sheet }) => typedIn(sheet))
  expect(there).toEqual(here)
  return here as Typed[][]
}

/**
 * Salt, in row 5, is named from three directions: alone by `=B5`, as the end of a range by the
 * sum, and within a calculation by `=B5/B2`.
 */
const LIST = [
  ['Name', 'Price', 'Copy'],
  ['tea', 5, '=B5'],
  ['coffee', 7, null],
  ['sugar', 2, null],
  ['salt', 1, null],
  ['Total', '=SUM(B2:B5)', '=B5/B2'],
]

// Each person undoes as often as they acted, so every case has to end at `LIST`. Places are those
// at the time of the step: once row 4 is gone, a second `rows(4, -1)` takes the total, which has
// moved up.
test.each<[string, Step[]]>([
  [
    'who deleted first undoes first',
    [
      ['here', rows(4, -1)],
      ['there', rows(1, -1)],
      ['here', undo],
      ['there', undo],
    ],
  ],
  [
    'who deleted last undoes first',
    [
      ['here', rows(4, -1)],
      ['there', rows(1, -1)],
      ['there', undo],
      ['here', undo],
    ],
  ],
  [
    'a total goes after the last of its rows, which comes back first',
    [
      ['here', rows(4, -1)],
      ['there', rows(4, -1)],
      ['here', undo],
      ['there', undo],
    ],
  ],
  [
    'the row above goes last, and comes back last',
    [
      ['here', rows(4, -1)],
      ['there', rows(3, -1)],
      ['here', undo],
      ['there', undo],
    ],
  ],
  [
    'the row above goes first, with another step before',
    [
      ['there', rows(0, 1)],
      ['there', rows(5, -1)],
      ['here', rows(4, -1)],
      ['there', rows(1, 1)],
      ['here', undo],
      ['there', undo],
      ['there', undo],
      ['there', undo],
    ],
  ],
  [
    'both redo and undo once more, the other way round',
    [
      ['here', rows(3, -2)],
      ['there', rows(1, -1)],
      ['here', undo],
      ['there', undo],
      ['there', redo],
      ['here', redo],
      ['there', undo],
      ['here', undo],
    ],
  ],
  [
    'rows came in and went above meanwhile',
    [
      ['here', rows(4, -1)],
      ['there', rows(0, 2)],
      ['there', rows(3, -1)],
      ['here', undo],
      ['there', undo],
      ['there', undo],
    ],
  ],
])('a formula names the same cells again after two people delete rows and undo: %s', (_name, steps) => {
  expect(play(LIST, steps)).toEqual(LIST)
})

/**
 * Each price needs the Margin column, which is deleted in the cases below; meanwhile Price stands
 * in its place, at column 2.
 */
const PRICES = [
  ['Name', 'Cost', 'Margin', 'Price'],
  ['tea', 5, 2, '=B2*C2'],
  ['coffee', 7, 3, '=B3*C3'],
  ['sugar', 2, 4, '=B4*C4'],
  ['salt', 1, 5, '=B5*C5'],
]

// The last entry is the table once Margin is back. The other person's step stays done, so cut rows
// must get their margins at their new place: tea's 2 in row 7.
test.each<[string, Step, Typed[][]]>([
  [
    'cuts two rows and pastes them below the list',
    ['there', moveRows(1, 2, 6, 2)],
    [
      PRICES[0],
      [null, null, null, null],
      [null, null, null, null],
      ...PRICES.slice(3),
      [null, null, null, null],
      ['tea', 5, 2, '=B7*C7'],
      ['coffee', 7, 3, '=B8*C8'],
    ],
  ],
  [
    'sorts the list',
    ['there', sort(0, 2)],
    [
      PRICES[0],
      ['tea', 5, 2, '=B2*C2'],
      ['sugar', 2, 4, '=B3*C3'],
      ['salt', 1, 5, '=B4*C4'],
      ['coffee', 7, 3, '=B5*C5'],
    ],
  ],
  [
    'deletes a column before it',
    ['there', cols(0, -1)],
    [
      ['Cost', 'Margin', 'Price'],
      [5, 2, '=A2*B2'],
      [7, 3, '=A3*B3'],
      [2, 4, '=A4*B4'],
      [1, 5, '=A5*B5'],
    ],
  ],
  [
    'copies a formula that lacks it',
    [
      'there',
      ({ book, sheet }) =>
        fill(
          book,
          sheet,
          calc,
          { top: 4, left: 2, bottom: 4, right: 2 },
          { top: 4, left: 2, bottom: 5, right: 2 },
        ),
    ],
    [...PRICES, [null, null, null, '=B6*C6']],
  ],
])(
  'prices name a deleted column again when it comes back, though another %s meanwhile',
  (_name, step, expected) => {
    // The step in the middle meets formulas that have already lost a column, and the undo takes
    // back the deletion alone.
    expect(play(PRICES, [['here', cols(2, -1)], step, ['here', undo]])).toEqual(expected)
  },
)

test('a name means the same cell again though another has deleted a row above it meanwhile', () => {
  const { here, there } = twoWindows(LIST)
  // Reads the name anew at each call, since its reference changes with every step.
  const refs = () => here.book.prop('names')!.rate.ref
  here.book.setProp('names', { rate: { name: 'rate', ref: 'Sheet1!$B$5' } } as never)
  rows(4, -1)(here)
  rows(1, -1)(there)
  expect(refs()).toContain('#REF!')
  undo(here)
  // Salt is back, but tea above it is still gone, so the cell stands in row 4 until the other
  // undo.
  expect(refs()).toBe('Sheet1!$B$4')
  undo(there)
  expect(refs()).toBe('Sheet1!$B$5')
})

/**
 * Unset, seeds 1 to 60 are played. To repeat one failing table, set `DEVICE_SEED` to its seed and
 * `DEVICE_RUNS` to 1.
 */
const RUNS = Number(process.env.DEVICE_RUNS ?? 60)
const FIRST = Number(process.env.DEVICE_SEED ?? 1)

test('whatever two people delete, all is as it was when both have undone that, in any order', () => {
  for (let seed = FIRST; seed < FIRST + RUNS; seed++) {
    const { int } = randomFrom(seed)
    // The sum starts in rows 1 to 4 and ends in rows 5 to 8, so its range is never upside down.
    const table = Array.from({ length: 8 }, (_, r) => [
      `row ${r}`,
      r,
      `=B${int(1, 8)}`,
      `=B${r + 1}*2`,
      `=SUM(B${int(1, 4)}:B${int(5, 8)})`,
    ])
    // Deletions that each person has yet to undo, by the number drawn for them: 1 is `here`, 0 is
    // `there`.
    const left = [0, 0]
    const steps = Array.from({ length: 5 }, (): Step => {
      const who = int(0, 1)
      left[who]++
      const act = int(0, 2) ? rows(int(0, 5), -int(1, 2)) : cols(int(0, 3), -1)
      return [who ? 'here' : 'there', act]
    })
    while (left[0] + left[1]) {
      // Draws between the two only while both have something left; from [2, 0] it has to be 0.
      const who = left[1] && (!left[0] || int(0, 1)) ? 1 : 0
      left[who]--
      steps.push([who ? 'here' : 'there', undo])
    }
    // The seed stands on both sides so that a failure shows which one to repeat.
    expect([seed, play(table, steps)]).toEqual([seed, table])
  }
})
