/*
 * Plays one window leaving without saving while another stays, and the one that stays bringing the
 * lost work back. The leaver's edits, an inserted row among them, are taken back, then the other
 * window types and inserts a row before it runs the notice's action. The restored work has to land
 * in the moved rows.
 */
import { expect, test } from 'vitest'
import { takeBackTelling, watchLeaving } from '../../../lib/leaving'
import { put, typedIn } from '../../testing/books'
import { twoWindows } from '../../testing/twoWindows'
import { shiftCells } from '../positions'
import { type OthersEdit, OthersSteps } from './othersSteps'
import { WorkbookChanges } from './ownChanges'

test('what somebody takes back who leaves without saving can be had again, beside what was done since', async () => {
  const { here, there } = twoWindows([
    ['tea', 5],
    ['sugar', 2],
  ])
  const changes = new WorkbookChanges(here.book)
  put(here.book, here.sheet, [['coffee', 7]], 2, 0)
  put(here.book, here.sheet, [[6]], 0, 1)
  shiftCells(here.book, here.sheet, 'rows', 1, 1)
  put(here.book, here.sheet, [['milk', 3]], 1, 0)
  put(there.book, there.sheet, [['black']], 0, 2)
  const whole = typedIn(there.sheet)
  expect(whole.map(([name]) => name)).toEqual(['tea', 'milk', 'sugar', 'coffee'])

  const steps = new OthersSteps(there.book)
  const notices: (() => void)[] = []
  const stop = watchLeaving<OthersEdit>(
    there.book.ydoc,
    change => steps.read(change),
    edits => () => steps.takeBack(edits),
    (_text, action) => void (action && notices.push(action.run)),
  )
  takeBackTelling(here.book.ydoc, () => changes.takeBack())
  here.book.ydoc.destroy() // he is gone
  await new Promise(done => setTimeout(done))
  expect(typedIn(there.sheet).map(([name, price]) => [name, price])).toEqual([
    ['tea', 5],
    ['sugar', 2],
  ])
  put(there.book, there.sheet, [['white']], 1, 2)
  shiftCells(there.book, there.sheet, 'rows', 0, 1)
  notices[0]()
  const expected = [[null, null, null], ...whole.map(row => [...row])]
  // The blank row on top moves sugar from index 2 of `whole` to index 3, so "white" is expected
  // there.
  expected[3][2] = 'white'
  expect(typedIn(there.sheet)).toEqual(expected)
  // One undo must be enough, since `takeBack` keeps everything it writes in a single step.
  there.book.undo.undo()
  expect(typedIn(there.sheet).flat()).not.toContain('coffee')
  stop()
  steps.stop()
})
