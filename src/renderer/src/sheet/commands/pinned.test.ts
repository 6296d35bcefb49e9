// What a dialog asks about goes along with its cells while others change the sheet.

import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { rangeName } from '../model/address'
import { shiftCells } from '../model/positions'
import type { Sheet } from '../model/workbook'
import { screenOf } from '../testing/screen'
import { twoWindows } from '../testing/twoWindows'

// On a busy computer too, each step ends at once.
beforeEach(() => void vi.spyOn(performance, 'now').mockReturnValue(0))
afterEach(() => void vi.restoreAllMocks())

const PRICES = [
  ['Name', 'Price', 'Stock'],
  ['tea', 5, 1],
  ['coffee', 2, 3],
  ['sugar', 7, 2],
]

type Screen = ReturnType<typeof screenOf>

interface Asking {
  /** Selected before. */
  at: string
  ask: (screen: Screen) => unknown
  answer: Record<string, string>
  told: (sheet: Sheet) => unknown
}

/**
 * Rows 1 to 3 hold the records; row 0 is the header, which stays out of the comparison.
 */
const column = (sheet: Sheet, c: number) => [1, 2, 3].map(r => sheet.cell(r, c)?.v)

const ASKING: Record<string, Asking> = {
  Sort: {
    at: 'B2',
    ask: ({ cmd }) => cmd.sortDialog(),
    answer: { by: '1', order: 'asc', thenBy: '', thenOrder: 'asc', header: 'yes' },
    // After the insertion the prices of column 1 stand in column 2, though the answer still says
    // `by: '1'`; in ascending order they read 2, 5, 7.
    told: sheet => column(sheet, 2),
  },
  'Top 10': {
    at: 'B2',
    ask({ cmd }) {
      cmd.toggleFilter()
      return cmd.askTopFilter(1)
    },
    answer: { where: 'first', n: '1', unit: 'first' },
    // Rules are keyed by the column's index as text, so one on the prices is found under '2' after
    // the insertion.
    told: sheet => Object.keys(sheet.field('filter')?.rules ?? {}),
  },
  'a quick rule': {
    at: 'B2:B4',
    ask: ({ cmd }) => cmd.styles.duplicates(),
    answer: { kind: 'duplicate', look: 'red' },
    told: sheet => (sheet.field('cond') ?? []).map(({ range }) => rangeName(range)),
  },
  'Column Width': {
    at: 'B2',
    ask: ({ cmd }) => cmd.askSize('cols'),
    answer: { size: '200' },
    // Tests B and C together: the width has to land on the moved column and leave its old place
    // alone, hence false, true.
    told: sheet => [1, 2].map(c => sheet.colWidth(c) === 200),
  },
}

test.each([
  ['Sort', [2, 5, 7]],
  ['Top 10', ['2']],
  ['a quick rule', ['C2:C4']],
  ['Column Width', [false, true]],
])(
  '%s means the column that it asked about, though others insert one before it, and none once that is gone',
  async (name, expected) => {
    // 1 inserts a column before A, which makes B into C; -1 deletes B itself, the column asked
    // about.
    for (const count of [1, -1]) {
      const { here, there } = twoWindows(PRICES)
      const screen = screenOf(here.book)
      const { at, ask, answer, told } = ASKING[name]
      screen.select(at)
      // Taken after the others' change but before the answer, so that an equal result after a
      // deletion shows that the command wrote nothing.
      let before: unknown
      screen.ctl.dialogs.form = async () => {
        await null // others act once it is open
        shiftCells(there.book, there.sheet, 'cols', count > 0 ? 0 : 1, count)
        before = told(here.sheet)
        return answer
      }
      await ask(screen)
      // Gives work that outlasts the awaited call time to end before the sheet is read.
      await new Promise(done => setTimeout(done, 20))
      expect(told(here.sheet)).toEqual(count > 0 ? expected : before)
      expect(screen.told).toHaveLength(count > 0 ? 0 : 1)
    }
  },
)
