// @vitest-environment happy-dom
import { expect, onTestFinished, test } from 'vitest'
import * as Y from 'yjs'
import { orphansOf } from '../../../lib/orphans'
import { Workbook } from '../../model/workbook'
import { bookOf } from '../../testing/books'
import { screenOf } from '../../testing/screen'
import { bring, twoWindows } from '../../testing/twoWindows'
import { followMoves } from './following'
import { followSheets } from './orphanedSheet'

function openTwo() {
  const { here, there } = twoWindows([['a'], ['b']])
  const id = here.book.addSheet('Survey')
  const survey = here.book.sheet(id)!
  here.book.setCell(survey, 0, 0, { v: 'What do you think?' })
  here.book.setCell(survey, 0, 1, { f: 'LEN(A1)' })
  for (const { book } of [here, there]) book.undo.clear()
  const screen = screenOf(here.book, { onOpen: [followMoves, followSheets] })
  const orphans = orphansOf(here.book.ydoc)
  const stop = orphans.subscribe(() => undefined)
  onTestFinished(stop)
  screen.ctl.showSheet(id)
  screen.select('C3')
  const cells = () =>
    [here.book, there.book].map(book => {
      const sheet = book.sheetByName('Survey')
      return sheet && [sheet.cell(0, 0)?.v, sheet.cell(0, 1)?.f].join()
    })
  return { ...screen, here, there, id, orphans, cells }
}

test.each(['stays deleted', 'is undone by the other'])(
  'an entry in a sheet that another device deletes goes nowhere else, and comes back with the sheet; the deletion %s',
  how => {
    const { ctl, here, there, id, orphans, cells } = openTwo()
    ctl.editing.start('The phone is', 'enter')
    there.book.removeSheet(id)
    expect([ctl.editing.edit, cells()]).toEqual([null, [null, null]])
    const [{ text, caret, putBack }] = orphans.get()
    expect([text, caret]).toEqual(['The phone is', 12])
    if (how !== 'stays deleted') there.book.undo.undo()
    putBack!('The phone is the reason')
    ctl.editing.commit('none')
    expect(cells()).toEqual(Array(2).fill('What do you think?,LEN(A1)'))
    expect([here, there].map(({ book }) => book.sheetByName('Survey')?.cell(2, 2)?.v)).toEqual(
      Array(2).fill('The phone is the reason'),
    )
    expect([here, there].map(({ book }) => book.sheets().length)).toEqual([2, 2])
    if (how !== 'stays deleted') return
    here.book.undo.undo()
    here.book.undo.undo()
    expect(cells()).toEqual([null, null])
  },
)

test('a sheet that is only shown can be brought back too; one that the user deletes himself is no news', () => {
  const { here, there, id, orphans, cells } = openTwo()
  there.book.removeSheet(id)
  const [{ text, putBack }] = orphans.get()
  expect(text).toBeUndefined()
  putBack!('')
  expect(cells()).toEqual(Array(2).fill('What do you think?,LEN(A1)'))
  here.book.removeSheet(id)
  expect(orphans.get()).toHaveLength(1)
})

test('a sheet that another device deletes, though he has written in it without a connection, is offered wherever he is', () => {
  const { book } = bookOf([['a']])
  const id = book.addSheet('Survey')
  const other = new Workbook(new Y.Doc())
  bring(book, other)
  const { ctl } = screenOf(book, { onOpen: [followSheets] })
  const orphans = orphansOf(book.ydoc)
  onTestFinished(orphans.subscribe(() => undefined))
  book.setCell(book.sheet(id)!, 0, 0, { v: 'What do you think?' })
  other.removeSheet(id)
  bring(other, book)
  const [{ caret, putBack }] = orphans.get()
  expect([caret, book.sheets().length]).toEqual([undefined, 1])
  putBack!('')
  expect([ctl.sheet.id, book.sheet(id)?.cell(0, 0)?.v]).toEqual([id, 'What do you think?'])
})

test('what he has written there comes back also when the other has undone the deletion', () => {
  const { book } = bookOf([['a']])
  const id = book.addSheet('Survey')
  book.setCell(book.sheet(id)!, 0, 0, { v: 'asked' })
  const other = new Workbook(new Y.Doc())
  bring(book, other)
  screenOf(book, { onOpen: [followSheets] })
  const orphans = orphansOf(book.ydoc)
  onTestFinished(orphans.subscribe(() => undefined))
  book.setCell(book.sheet(id)!, 1, 0, { v: 'answered' })
  other.removeSheet(id)
  bring(other, book)
  other.undo.undo()
  bring(other, book)
  orphans.get()[0].putBack!('')
  expect([0, 1].map(r => book.sheet(id)!.cell(r, 0)?.v)).toEqual(['asked', 'answered'])
})

test('who types down a list in a sheet that another device deletes between two entries has all of them in its cells again', () => {
  const { ctl, here, there, id, orphans, select } = openTwo()
  select('C3')
  ctl.editing.start('one', 'enter')
  ctl.editing.commit('down')
  there.book.removeSheet(id)
  const [{ text, caret, putBack }] = orphans.get()
  expect([text, caret]).toEqual(['', 0])
  putBack!('two\nthree\nfour')
  ctl.editing.commit('none')
  for (const { book } of [here, there]) {
    const survey = book.sheetByName('Survey')!
    expect([2, 3, 4, 5].map(r => survey.cell(r, 2)?.v)).toEqual(['one', 'two', 'three', 'four'])
  }
})
