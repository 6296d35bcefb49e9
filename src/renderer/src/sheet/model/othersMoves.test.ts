// The own steps of undo stay, moved along, when another device inserts, deletes or sorts rows.
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { takeDelivery } from '../../../../common/sync'
import { shiftCells } from './positions'
import { Workbook } from './workbook'

/**
 * The seed has its own origin and is no undo step: once the three edits are undone, `canUndo` must
 * be false.
 */
function openTwo(): [Workbook, Workbook] {
  const one = new Workbook(new Y.Doc())
  one.ydoc.transact(() => {
    const sheet = one.sheet(one.addSheet('S'))!
    for (let r = 0; r < 5; r++) one.setCell(sheet, r, 0, { v: `row ${r}` })
  }, 'seed')
  const other = new Workbook(new Y.Doc())
  exchange(one, other)
  return [one, other]
}

/**
 * Each pass sends only what the receiver's state vector shows it lacks. The last one brings
 * `other` whatever `one` gained or wrote during the second.
 */
function exchange(one: Workbook, other: Workbook): void {
  for (const [from, to] of [
    [one, other],
    [other, one],
    [one, other],
  ]) {
    const update = Y.encodeStateAsUpdate(from.ydoc, Y.encodeStateVector(to.ydoc))
    takeDelivery(to.ydoc, { updates: [update] }, 'remote')
  }
}

const column = (book: Workbook, c: number) =>
  Array.from({ length: 7 }, (_, r) => book.sheets()[0].cell(r, c)?.v ?? '').join()

test.each([
  ['inserts a row above', 0, 1, 'row 0,row 1,row 2,row 3,row 4'],
  ['deletes a row above', 0, -1, 'row 1,row 2,row 3,row 4'],
])('undo and redo go on when someone %s', (_name, at, count, rows) => {
  const [one, other] = openTwo()
  const [sheet] = one.sheets()
  one.setCell(sheet, 2, 1, { v: 'paid' })
  // Yjs merges edits made in quick succession into one undo step; closing the step here lets each
  // edit be undone separately.
  one.undo.stopCapturing()
  one.setCell(sheet, 2, 1, { v: 'paid twice' })
  one.undo.stopCapturing()
  one.setCell(sheet, 3, 0, { v: 'wrong' })
  exchange(one, other)
  shiftCells(other, other.sheets()[0], 'rows', at, count)
  exchange(one, other)
  const row = 2 + count
  const states: unknown[] = []
  for (const way of ['undo', 'undo', 'undo', 'redo', 'redo', 'redo'] as const) {
    one.undo[way]()
    states.push(one.sheets()[0].cell(row, 1)?.v)
  }
  // The first undo takes back 'wrong' in column 0, so this cell still reads 'paid twice'; the last
  // redo likewise leaves it alone.
  expect(states).toEqual(['paid twice', 'paid', undefined, 'paid', 'paid twice', 'paid twice'])
  for (let i = 0; i < 3; i++) one.undo.undo()
  exchange(one, other)
  // An inserted row leaves one comma in front, and unused rows of the seven leave commas at the
  // end.
  expect(column(other, 0).replace(/^,|,+$/g, '')).toBe(rows)
  expect(column(one, 0)).toBe(column(other, 0))
  expect(one.undo.canUndo()).toBe(false)
})
