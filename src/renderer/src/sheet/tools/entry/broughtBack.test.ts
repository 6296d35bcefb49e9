// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { shiftCells } from '../../model/positions'
import { Workbook } from '../../model/workbook'
import { bookOf, typedIn } from '../../testing/books'
import { screenOf } from '../../testing/screen'
import { bring } from '../../testing/twoWindows'
import { tellBroughtBack } from './broughtBack'
import { followMoves } from './following'

const GUESTS = ['Nour', 'Omar', 'Lina', 'Sami', 'Huda'].map((name, i) => [name, 'invited', i])

test.each<[string, number, string[]]>([
  ['had deleted: it stands again, and he is told which one', 3, ['Lina']],
  ['had left alone: he hears nothing', 0, []],
])('a row in which another device wrote, and that this user %s', (_name, written, names) => {
  // The third column holds each guest's row index, 0 to 4.
  const { book } = bookOf(GUESTS)
  const there = new Workbook(new Y.Doc())
  bring(book, there)
  const { ctl, told } = screenOf(book, { onOpen: [followMoves, tellBroughtBack] })
  // Takes out Omar, Lina and Sami here, while the other book still has all five rows.
  shiftCells(book, ctl.sheet, 'rows', 1, -3)
  const [theirs] = there.sheets()
  // Any `written` but 0 means row index 2, Lina, which is among the deleted. With 0 it is Nour's
  // row, which was never deleted, so nothing has to come back.
  there.setCell(theirs, written && 2, 1, { v: 'accepted' })
  bring(there, book)
  bring(book, there)
  const left = ['Nour', ...names, 'Huda']
  for (const sheet of [ctl.sheet, theirs]) expect(typedIn(sheet).map(([name]) => name)).toEqual(left)
  // One notice that names Lina, or no notice at all.
  expect(told.map(text => names.filter(name => text.includes(name)))).toEqual(names.map(name => [name]))
})
