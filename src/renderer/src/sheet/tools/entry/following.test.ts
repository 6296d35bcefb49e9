import { expect, test } from 'vitest'
import { screenOf } from '../../testing/screen'
import { twoWindows } from '../../testing/twoWindows'
import { followMoves, followRecords } from './following'

const NAMES = ['Ann', 'Ben']

test.each([
  ['in the next free row', [...NAMES], ['Ann', 'Ben', 'theirs', 'mine', '']],
  ['before the total', [...NAMES, '', 'Total'], ['Ann', 'Ben', 'theirs', 'mine', 'Total']],
])('an entry in a free row that another device fills meanwhile stands %s', (_where, column, expected) => {
  const { here, there } = twoWindows(column.map(name => [name]))
  const { ctl, select } = screenOf(here.book, { onOpen: [followMoves, followRecords] })
  select('A3')
  ctl.editing.start('mine', 'enter')
  there.book.setCell(there.sheet, 2, 0, { v: 'theirs' })
  ctl.editing.commit('none')
  for (const { sheet } of [here, there])
    expect(expected.map((_, r) => sheet.cell(r, 0)?.v ?? '')).toEqual(expected)
})

test('an entry over a cell that held something stays in it', () => {
  const { here, there } = twoWindows([['Ann'], ['Ben']])
  const { ctl, select } = screenOf(here.book, { onOpen: [followMoves, followRecords] })
  select('A2')
  ctl.editing.start('mine', 'enter')
  there.book.setCell(there.sheet, 1, 0, { v: 'theirs' })
  ctl.editing.commit('none')
  expect([there.sheet.cell(1, 0)?.v, there.sheet.cell(2, 0)]).toEqual(['mine', undefined])
})
