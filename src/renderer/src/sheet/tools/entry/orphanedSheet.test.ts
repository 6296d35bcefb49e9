// @vitest-environment happy-dom
import { expect, onTestFinished, test } from 'vitest'
import * as Y from 'yjs'
import { orphansOf } from '../../../lib/orphans'
import { shiftCells } from '../../model/positions'
import { Workbook } from '../../model/workbook'
import { bookOf } from '../../testing/books'
import { screenOf } from '../../testing/screen'
import { bring, twoWindows } from '../../testing/twoWindows'
import { followMoves, followRecords } from './following'
import { followSheets } from './orphanedSheet'

/**
 * Gives two windows whose books pass changes on at once, with a sheet "Survey" in both; one screen
 * is open on the first book, at C3 of that sheet. C3 is row 2, column 2 in the checks below.
 */
function openTwo() {
  const { here, there } = twoWindows([['a'], ['b']])
  const id = here.book.addSheet('Survey')
  const survey = here.book.sheet(id)!
  here.book.setCell(survey, 0, 0, { v: 'What do you think?' })
  here.book.setCell(survey, 0, 1, { f: 'LEN(A1)' })
  // Without this, the steps that a test takes back would also include the making of the sheet and
  // its cells.
  for (const { book } of [here, there]) book.undo.clear()
  const screen = screenOf(here.book, { onOpen: [followMoves, followRecords, followSheets] })
  const orphans = orphansOf(here.book.ydoc)
  const stop = orphans.subscribe(() => undefined)
  onTestFinished(stop)
  screen.ctl.showSheet(id)
  screen.select('C3')
  // For each book the text of A1 and the formula of B1 in one string, "What do you
  // think?,LEN(A1)", or null where the sheet is gone.
  const cells = () =>
    [here.book, there.book].map(book => {
      const sheet = book.sheetByName('Survey')
      return sheet && [sheet.cell(0, 0)?.v, sheet.cell(0, 1)?.f].join()
    })
  return { ...screen, here, there, id, orphans, cells }
}

// The two cases take different ways through putBack: a sheet still deleted is taken back by the
// card itself, while one already undone is found standing and he is merely led to it.
test.each(['stays deleted', 'is undone by the other'])(
  'an entry in a sheet that another device deletes goes nowhere else, and comes back with the sheet; the deletion %s',
  how => {
    const { ctl, here, there, id, orphans, cells } = openTwo()
    ctl.editing.start('The phone is', 'enter')
    there.book.removeSheet(id)
    // The open entry is cancelled, so his next commit cannot write it into whichever sheet is
    // shown now. Its words were read for the card before that.
    expect([ctl.editing.edit, cells()]).toEqual([null, [null, null]])
    const [{ text, caret, putBack }] = orphans.get()
    expect([text, caret]).toEqual(['The phone is', 12])
    if (how !== 'stays deleted') there.book.undo.undo()
    // The card hands back more than it was given, as he typed on in it. The old text begins the
    // new, so its 12 letters count as the entry's own. With no key at the end the entry stays
    // open, hence the commit that follows.
    putBack!('The phone is the reason')
    ctl.editing.commit('none')
    expect(cells()).toEqual(Array(2).fill('What do you think?,LEN(A1)'))
    expect([here, there].map(({ book }) => book.sheetByName('Survey')?.cell(2, 2)?.v)).toEqual(
      Array(2).fill('The phone is the reason'),
    )
    // The first sheet and Survey: where the other had undone the deletion, putBack must not add a
    // second one.
    expect([here, there].map(({ book }) => book.sheets().length)).toEqual([2, 2])
    // In the other case this window did not bring the sheet back, so its own undo has no such step
    // to take back.
    if (how !== 'stays deleted') return
    // The first undo takes back the entry in C3, the second the return of the sheet.
    here.book.undo.undo()
    here.book.undo.undo()
    expect(cells()).toEqual([null, null])
  },
)

// With no entry, run of entries or draft there are no words, so the card has no text and putBack
// ends by focusing the grid. A local deletion makes no card.
test('a sheet that is only shown can be brought back too; one that the user deletes himself is no news', () => {
  const { here, there, id, orphans, cells } = openTwo()
  there.book.removeSheet(id)
  const [{ text, putBack }] = orphans.get()
  expect(text).toBeUndefined()
  putBack!('')
  expect(cells()).toEqual(Array(2).fill('What do you think?,LEN(A1)'))
  here.book.removeSheet(id)
  // This is still the card from before, as calling putBack directly does not take it off the list.
  expect(orphans.get()).toHaveLength(1)
})

test('whoever stood in a sheet that another deletes stands in it again once the other has undone that', async () => {
  const { here, there } = twoWindows([['a']])
  const id = there.book.addSheet('Survey')
  there.book.setCell(there.book.sheet(id)!, 0, 0, { v: 'asked' })
  there.book.undo.clear()
  const { ctl, select } = screenOf(here.book, { onOpen: [followSheets] })
  const orphans = orphansOf(here.book.ydoc)
  onTestFinished(orphans.subscribe(() => undefined))
  ctl.showSheet(id)
  select('C3')
  there.book.removeSheet(id)
  const [{ isKept, whenBack, putBack }] = orphans.get()
  let told = 0
  onTestFinished(whenBack!(() => ++told))
  // The notice is queued as a microtask when the sheet returns. Waiting one turn lets it run
  // before the count is read.
  const after = async (change: () => unknown) => {
    change()
    await Promise.resolve()
    return told
  }
  // The changes run one after the other: a cell elsewhere gives no notice, the return gives one,
  // and a later change adds none.
  const others = [
    await after(() => there.book.setCell(there.sheet, 0, 0, { v: 'b' })),
    await after(() => there.book.undo.undo()),
    await after(() => there.book.setCell(there.sheet, 0, 0, { v: 'c' })),
  ]
  expect([isKept, ...others]).toEqual([true, 0, 1, 1])
  // The sheet stands already, so this just shows it and selects C3 again, which was noted at the
  // deletion.
  putBack!('')
  expect([ctl.sheet.id, ctl.sel.active]).toEqual([id, { r: 2, c: 2 }])
})

test('a sheet that another device deletes, though he has written in it without a connection, is offered wherever he is', () => {
  const { book } = bookOf([['a']])
  const id = book.addSheet('Survey')
  const other = new Workbook(new Y.Doc())
  bring(book, other)
  const { ctl } = screenOf(book, { onOpen: [followSheets] })
  const orphans = orphansOf(book.ydoc)
  onTestFinished(orphans.subscribe(() => undefined))
  // Written after the books were last brought together, so the other deletes the sheet without
  // having seen it. That is what brings up a card although another sheet is shown.
  book.setCell(book.sheet(id)!, 0, 0, { v: 'What do you think?' })
  other.removeSheet(id)
  bring(other, book)
  // No caret, because his keys go to another sheet; the card must not take them.
  const [{ caret, putBack }] = orphans.get()
  expect([caret, book.sheets().length]).toEqual([undefined, 1])
  putBack!('')
  expect([ctl.sheet.id, book.sheet(id)?.cell(0, 0)?.v]).toEqual([id, 'What do you think?'])
})

test('what he had written there stands again once the other has undone the deletion, and his card writes it over nothing newer', () => {
  const { ctl, here, there, id, orphans } = openTwo()
  const value = () => [here, there].map(({ book }) => book.sheet(id)!.cell(2, 2)?.v)
  here.book.setCell(here.book.sheet(id)!, 2, 2, { v: 3 })
  bring(here.book, there.book)
  // A third book that learns of changes through bring alone. It knows the 3 but not the 5 when it
  // deletes the sheet.
  const away = new Workbook(new Y.Doc())
  bring(there.book, away)
  here.book.setCell(here.book.sheet(id)!, 2, 2, { v: 5 })
  away.removeSheet(id)
  bring(away, here.book)
  ctl.showSheet(here.sheet.id)
  away.undo.undo()
  bring(away, here.book)
  // The undo returns the sheet with the 5 that its author had not seen, before any card is used.
  expect(value()).toEqual([5, 5])
  there.book.setCell(there.book.sheet(id)!, 2, 2, { v: 7 })
  // The card still remembers the 5. As the sheet is there, putBack skips writing it, or it would
  // replace the newer 7.
  orphans.get()[0].putBack!('')
  expect(value()).toEqual([7, 7])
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
  // This closes the entry and moves to C4, but his run of entries goes on in this sheet. The card
  // therefore starts with empty text and caret 0 to catch what follows.
  ctl.editing.commit('down')
  there.book.removeSheet(id)
  const [{ text, caret, putBack }] = orphans.get()
  expect([text, caret]).toEqual(['', 0])
  // Each line break ends an entry and moves down: "two" goes to C4, "three" to C5, and "four"
  // stays open in C6 until the commit.
  putBack!('two\nthree\nfour')
  ctl.editing.commit('none')
  for (const { book } of [here, there]) {
    const survey = book.sheetByName('Survey')!
    expect([2, 3, 4, 5].map(r => survey.cell(r, 2)?.v)).toEqual(['one', 'two', 'three', 'four'])
  }
})

test('what he writes in a sheet that the other deletes and brings back meanwhile stays in it, and he goes on there', () => {
  const { book } = bookOf([['a']])
  const id = book.addSheet('Survey')
  book.setCell(book.sheet(id)!, 0, 0, { v: 'asked' })
  book.setCell(book.sheet(id)!, 0, 1, { v: 1 })
  const other = new Workbook(new Y.Doc())
  bring(book, other)
  const { ctl, select } = screenOf(book, { onOpen: [followMoves, followRecords, followSheets] })
  ctl.showSheet(id)
  select('A2')
  ctl.editing.start('answered', 'enter')
  ctl.editing.commit('down')
  select('B1')
  ctl.editing.start('5', 'enter')
  ctl.editing.commit('down')
  select('A3')
  ctl.editing.start('half', 'enter')
  other.removeSheet(id)
  other.undo.undo()
  // The deletion and its undoing arrive in one go while "half" is still open. The entry must keep
  // its cell, and the next one must land in A4 below it.
  bring(other, book)
  ctl.editing.commit('down')
  ctl.editing.start('next', 'enter')
  ctl.editing.commit('down')
  bring(book, other)
  for (const each of [book, other]) {
    const survey = each.sheet(id)!
    expect([0, 1, 2, 3].map(r => survey.cell(r, 0)?.v)).toEqual(['asked', 'answered', 'half', 'next'])
    // B1 held 1 when the other deleted the sheet, so this tells whether an overwritten value comes
    // back in place of his.
    expect(survey.cell(0, 1)?.v).toBe(5)
  }
})

test('both bring the sheet back at once: what one of them had written there stays', () => {
  const { book } = bookOf([['a']])
  const id = book.addSheet('Survey')
  for (const r of [0, 1, 2]) book.setCell(book.sheet(id)!, r, 0, { v: r })
  // Yjs settles simultaneous writes to one map key by client id. With 1 and 2 ** 31 against 1000,
  // this book has once the lower and once the higher id, so the outcome may not hang on that.
  for (const client of [1, 2 ** 31]) {
    const [mine, other] = [client, 1000].map(
      clientID => new Workbook(Object.assign(new Y.Doc(), { clientID })),
    )
    for (const each of [mine, other]) bring(book, each)
    screenOf(mine, { onOpen: [followSheets] })
    const orphans = orphansOf(mine.ydoc)
    const stop = orphans.subscribe(() => undefined)
    mine.setCell(mine.sheet(id)!, 0, 0, { v: 'changed' })
    mine.setCell(mine.sheet(id)!, 3, 0, { v: 'new' })
    other.removeSheet(id)
    bring(other, mine)
    // Neither has heard of the other's return of the sheet yet; both reach each other in the
    // rounds below.
    orphans.get()[0].putBack!('')
    other.undo.undo()
    // Several rounds, so that whatever one book writes in answer to the other's changes gets
    // across too.
    for (let i = 0; i < 3; i++) {
      bring(mine, other)
      bring(other, mine)
    }
    for (const each of [mine, other])
      expect([0, 1, 2, 3].map(r => each.sheet(id)!.cell(r, 0)?.v)).toEqual(['changed', 1, 2, 'new'])
    stop()
  }
})

// No screen is open here, so no card plays a part: the workbooks alone have to join both sides'
// changes.
test('what he writes and empties goes along with the rows that the other moves in the sheet that he brings back', () => {
  const { book } = bookOf([['a']])
  const id = book.addSheet('Survey')
  for (const r of [0, 1, 2]) book.setCell(book.sheet(id)!, r, 0, { v: r })
  const [mine, other] = [new Workbook(new Y.Doc()), new Workbook(new Y.Doc())]
  for (const each of [mine, other]) bring(book, each)
  mine.setCell(mine.sheet(id)!, 1, 1, { v: 'beside 1' })
  mine.setCell(mine.sheet(id)!, 2, 0, null)
  other.removeSheet(id)
  other.undo.undo()
  // Moves the rows down by two from the top, so what was in rows 0, 1 and 2 is looked for in 2, 3
  // and 4. The emptied cell must stay empty there, although the undo returns the sheet with its
  // old 2.
  shiftCells(other, other.sheet(id)!, 'rows', 0, 2)
  bring(other, mine)
  bring(mine, other)
  for (const each of [mine, other]) {
    const survey = each.sheet(id)!
    expect([2, 3, 4].map(r => survey.cell(r, 0)?.v)).toEqual([0, 1, undefined])
    expect(survey.cell(3, 1)?.v).toBe('beside 1')
  }
})

test.each(['The phone is', ''])(
  'what he is writing elsewhere when he brings the sheet back is written there first (%s)',
  words => {
    const { ctl, select, here, there, id, orphans } = openTwo()
    if (words) ctl.editing.start(words, 'enter')
    there.book.removeSheet(id)
    select('A5')
    ctl.editing.start('meanwhile', 'enter')
    // putBack commits the open entry before it changes sheets, so "meanwhile" stays in A5 of the
    // sheet where it was typed.
    orphans.get()[0].putBack!(words)
    ctl.editing.commit('none')
    expect([here, there].map(({ sheet }) => sheet.cell(4, 0)?.v)).toEqual(['meanwhile', 'meanwhile'])
    // With no words of his own the card just shows the sheet again, and C3 stays empty.
    expect(here.book.sheet(id)!.cell(2, 2)?.v).toBe(words || undefined)
  },
)
