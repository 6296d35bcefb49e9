// @vitest-environment happy-dom
import { expect, onTestFinished, test } from 'vitest'
import * as Y from 'yjs'
import { orphansOf } from '../../../lib/orphans'
import { bookToData } from '../../model/bookData'
import { shiftLines } from '../../model/positions'
import type { Workbook } from '../../model/workbook'
import { put, type Typed, typedIn } from '../../testing/books'
import { screenOf } from '../../testing/screen'
import { twoWindows } from '../../testing/twoWindows'
import { followSheets } from '../entry'
import { replaceBook, replaceForNow, tellRestores } from './restoring'

/**
 * Tests what becomes of one person's later work when another takes the workbook back to a version.
 * `open` sets up two linked workbooks: `here` goes back, while `there` has a screen that runs
 * `followSheets` and `tellRestores` and collects cards in `orphans`. A test takes a version with
 * `keep`, lets somebody write, goes back and then uses the card's functions. The order matters, as
 * only work done after `keep` can end up in a card.
 */
const VERSION = { label: 'Before the sale', createdAt: 1 }
const TEA = ['tea', 5]

/**
 * Reduces a workbook to sheet names and typed rows, so both sides can be compared with plain
 * arrays.
 */
const sheetsOf = (book: Workbook) => book.sheets().map(each => [each.name, typedIn(each)])

/** Two people in one workbook; `goBack` is done by the first, and `keep` makes a version. */
function open(rows: readonly (readonly Typed[])[] = [TEA]) {
  const { here, there } = twoWindows(rows)
  const { ctl, told } = screenOf(there.book, { onOpen: [followSheets, tellRestores] })
  const orphans = orphansOf(there.book.ydoc)
  // Keeps one subscriber on the cards for the length of the test and removes it at the end.
  onTestFinished(orphans.subscribe(() => undefined))
  // The state vector records how far the document had come when the version was made, which lets
  // later changes be told from earlier ones.
  const keep = () => ({ data: bookToData(here.book), state: Y.encodeStateVector(here.book.ydoc) })
  const goBack = ({ data, state }: ReturnType<typeof keep>) =>
    replaceBook(screenOf(here.book).ctl, data, VERSION, state)
  const first = (book: Workbook) => book.sheets()[0]
  return { here: here.book, there: there.book, ctl, told, orphans, keep, goBack, first }
}

// Each case gives what is written before going back, what `here` writes afterwards, and what both
// must hold once the card is put back. In the second case both records want row 1, so the one put
// back may not overwrite and gets a copy of the sheet.
test.each<[string, (here: Workbook, there: Workbook) => void, (here: Workbook) => void, unknown]>([
  [
    'a record and a price',
    (_here, there) => {
      // The last argument of `put` is the row, counted from 0: soap lands in row 2 and leaves row
      // 1 empty. Without it the rows start at the top.
      put(there, there.sheets()[0], [['soap', 3]], 2)
      put(there, there.sheets()[0], [['tea', 6]])
    },
    here => put(here, here.sheets()[0], [['salt', 1]], 4),
    [
      [
        'Sheet1',
        [
          ['tea', 6],
          [null, null],
          ['soap', 3],
          [null, null],
          ['salt', 1],
        ],
      ],
    ],
  ],
  [
    'a record in whose row another has begun one since',
    (_here, there) => put(there, there.sheets()[0], [['soap', 3]], 1),
    here => put(here, here.sheets()[0], [['salt']], 1),
    [
      ['Sheet1', [TEA, ['salt', null]]],
      ['Sheet1 (2)', [TEA, ['soap', 3]]],
    ],
  ],
  [
    'a record below rows that others have inserted and filled, with its formula',
    (here, there) => {
      // The two new rows push tea to B3, which the formula reads. Going back removes them, so the
      // record must return to row 1 with its formula pointing at B1.
      const [sheet] = here.sheets()
      shiftLines(here, sheet, { axis: 'rows', at: 0, count: 2 })
      put(here, sheet, [['salt', 1]])
      put(there, there.sheets()[0], [['soap', '=B3*2']], 3)
    },
    () => undefined,
    [['Sheet1', [TEA, ['soap', '=B1*2']]]],
  ],
  [
    'a record in a row that he had inserted',
    (_here, there) => {
      // Here the row was inserted by the writer of the record himself, so it comes back with the
      // record, above tea.
      const [sheet] = there.sheets()
      shiftLines(there, sheet, { axis: 'rows', at: 0, count: 1 })
      put(there, sheet, [['soap', 3]])
    },
    () => undefined,
    [['Sheet1', [['soap', 3], TEA]]],
  ],
  [
    'a record in a sheet that the version does not have',
    (here, there) => {
      // Added after the version was taken, so going back removes the sheet and the card has to
      // bring it back too.
      here.addSheet('Prices')
      put(there, there.sheetByName('Prices')!, [['soap', 3]])
    },
    () => undefined,
    [
      ['Sheet1', [TEA]],
      ['Prices', [['soap', 3]]],
    ],
  ],
])(
  'what somebody has written since a version was made waits in a card when another goes back to that, and comes back: %s',
  (_name, write, writeSince, back) => {
    const { here, there, ctl, orphans, keep, goBack } = open()
    const version = keep()
    write(here, there)
    goBack(version)
    // Checked before the card is used: the other person sees the version alone, and the work is in
    // the card only.
    expect(sheetsOf(there)).toEqual([['Sheet1', [TEA]]])
    writeSince(here)
    // All that was written must be in a single card, however many cells it touched.
    const [card, ...more] = orphans.get()
    expect([card.message, more]).toEqual([expect.stringContaining('Before the sale'), []])
    card.putBack!(card.words)
    expect(sheetsOf(there)).toEqual(back)
    expect(sheetsOf(here)).toEqual(back)
    expect(ctl.closed).toBe(false)
  },
)

test('the card goes when all that is in it stands again, and whoever had gone back returns from that as long as nothing else was done', async () => {
  const { here, there, told, orphans, keep, first } = open()
  const version = keep()
  put(there, first(there), [['soap', 3]], 1)
  const whole = sheetsOf(there)
  const screen = screenOf(here)
  const replace = () => replaceForNow(screen.ctl, version.data, VERSION, version.state)
  // Unlike `goBack`, this hands out a `run` that leads back to the state before.
  const back = replace()
  const [card] = orphans.get()
  let isBack = false
  // Stands in for the interface that shows the card: it removes the card once its contents are in
  // the sheet again.
  card.whenBack!(() => {
    isBack = true
    orphans.remove(card.id)
    return undefined
  })
  expect([sheetsOf(there), card.words]).toEqual([[['Sheet1', [TEA]]], 'soap · 3'])
  back.run()
  // Lets waiting microtasks run first, as the callback need not come within `run` itself.
  await Promise.resolve()
  expect([sheetsOf(there), isBack]).toEqual([whole, true])
  const late = replace()
  expect(orphans.get()).toMatchObject([{ text: 'soap · 3' }])
  // A change after the second replacement. Returning now would lose it, so `late.run()` must leave
  // the sheets as they are and point to the version history instead.
  put(there, first(there), [['salt', 1]], 4)
  const now = sheetsOf(there)
  late.run()
  expect(sheetsOf(here)).toEqual(now)
  expect(screen.told).toEqual([expect.stringContaining('سجل النسخ')])
  expect(told).toEqual([])
})

test('what somebody is typing when another goes back to a version waits in a card, and goes on in its cell', () => {
  const { here, there, ctl, orphans, keep, goBack, first } = open()
  const version = keep()
  shiftLines(here, first(here), { axis: 'rows', at: 0, count: 1 })
  // The row inserted above makes this row 3; once it is gone the same cell is row 2, where the
  // finished formula is expected.
  ctl.selectCell(3, 1)
  ctl.editing.start('=SUM(1', 'enter')
  goBack(version)
  expect(ctl.editing.edit).toBe(null)
  // The caret stands after the sixth character, the end of '=SUM(1', so typing can go on where it
  // stopped.
  expect(orphans.get()).toMatchObject([{ text: '=SUM(1', caret: 6 }])
  // Opens the edit again with the longer text; it reaches the sheet only with the commit.
  orphans.get()[0].putBack!('=SUM(1;2)')
  ctl.editing.commit('none')
  expect(sheetsOf(there)).toEqual([['Sheet1', [TEA, [null, null], [null, '=SUM(1;2)']]]])
})

test('whoever goes on to other cells while another goes back to a version has each entry in its own', () => {
  const { here, there, ctl, orphans, keep, goBack, first } = open()
  const version = keep()
  put(here, first(here), [['ink', 6]], 1)
  ctl.selectCell(0, 0)
  window.dispatchEvent(new Event('pointerdown')) // ends what other tests have begun
  goBack(version)
  // Tab goes on to the second column, so the 7 belongs in row 0 beside tea and not in the selected
  // cell.
  for (const key of ['Tab', '7'])
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  const { words, putBack } = orphans.get()[0]
  // Continues the card's text as if typed there: the 7 completes the entry in the second column,
  // and the line break takes soap to the first column of row 1.
  const typed = `${words}7\nsoap\n`
  putBack!(typed, typed.length)
  expect(sheetsOf(there)).toEqual([
    [
      'Sheet1',
      [
        ['tea', 7],
        ['soap', null],
      ],
    ],
  ])
})

test('a sheet that the version lacks comes back once, though something was being typed there as well', () => {
  const { here, there, ctl, orphans, keep, goBack } = open()
  const version = keep()
  here.addSheet('Prices')
  const prices = there.sheetByName('Prices')!
  // Leaves two things to save in the lost sheet: this finished record and, below, an entry still
  // being typed in the next row.
  put(there, prices, [['soap', 3]])
  ctl.visitSheet(prices.id)
  ctl.selectCell(1, 0)
  ctl.editing.start('sal', 'enter')
  goBack(version)
  // Each card may need the sheet again, yet the second must use the one the first has made.
  // Otherwise a second copy would appear in the list below.
  for (const { putBack, words } of orphans.get()) putBack!(words)
  ctl.editing.commit('none')
  expect(sheetsOf(there)).toEqual([
    ['Sheet1', [TEA]],
    [
      'Prices',
      [
        ['soap', 3],
        ['sal', null],
      ],
    ],
  ])
})
