// @vitest-environment happy-dom
import { expect, onTestFinished, test } from 'vitest'
import * as Y from 'yjs'
import { lettersFor } from '../../../lib/entryKeys'
import { orphansOf } from '../../../lib/orphans'
import { cellRange } from '../../commands'
import { shiftCells } from '../../model/positions'
import { Workbook } from '../../model/workbook'
import { bookOf, typedIn } from '../../testing/books'
import { screenOf } from '../../testing/screen'
import { bring, twoWindows } from '../../testing/twoWindows'
import { typist } from '../../testing/typist'
import { setValidation } from '../../validation'
import { followMoves } from './following'
import { ROW_GONE } from './orphanedLine'
import { tellOverruled } from './overruled'

/**
 * Plays one person's selecting and typing against another's deletion of the same row or column.
 * The first works on a screen opened with followMoves; the second calls shiftCells on another
 * workbook, with an index and a negative count. What was meant for the lost cells has to wait in a
 * card, whose putBack brings them back, and neighbouring cells must not receive it. Index 1 is
 * coffee's row as well as the column of prices, so B2 lies in both.
 */
const GOODS = [
  ['tea', 5],
  ['coffee', 7],
  ['sugar', 2],
]

test.each<[string, string[], boolean]>([
  ['types', ['8'], true],
  ['empties the cell', ['Delete'], true],
  ['only looks', [], false],
  ['goes on first', ['ArrowDown', '8'], false],
  ['goes on with Enter first', ['Enter', '8'], false],
])('whoever has selected a cell whose row another deletes is told when he %s', (_name, keys, isTold) => {
  const { here, there } = twoWindows(GOODS)
  const orphans = orphansOf(here.book.ydoc)
  // The subscription stands for a screen that shows the cards: offerFromLine adds none while the
  // orphans are not watched.
  onTestFinished(orphans.subscribe(() => undefined))
  const { ctl, select } = screenOf(here.book, { onOpen: [followMoves] })
  ctl.focus.cell = document.body.appendChild(document.createElement('textarea'))
  ctl.focus.cell.className = 'formula-bar'
  select('B2')
  shiftCells(there.book, there.sheet, 'rows', 1, -1)
  // The deletion alone offers nothing; a card needs a key that was meant for the lost cell.
  expect(orphans.get()).toEqual([])
  for (const key of keys) ctl.focus.cell.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  expect(orphans.get()).toHaveLength(isTold ? 1 : 0)
  // Both cases that are told put back 8, also the one that pressed Delete. Without a card nothing
  // happens here, and coffee stays deleted.
  orphans.get()[0]?.putBack?.('8')
  ctl.editing.commit('none')
  const rest = GOODS.filter(([name]) => isTold || name !== 'coffee')
  expect(typedIn(there.sheet)).toEqual(rest.map(([name, price]) => [name, name === 'coffee' ? 8 : price]))
})

// With ArrowDown he has gone on, so his selection belongs to the cell that moved into B2. When
// column B returns, that cell is pushed to C2.
test.each([
  ['B2', 'cols', [], 'B2'],
  ['B1:B1048576', 'cols', [], 'B1'],
  ['B2', 'rows', [], 'B2'],
  ['B2', 'cols', ['ArrowDown'], 'C2'],
] as const)(
  'whoever stood in %s stands there again when another brings back its %s, unless he has pressed %j',
  (at, axis, keys, after) => {
    // The third column leaves a cell to move into B when the prices are deleted.
    const { here, there } = twoWindows(GOODS.map(([name, price]) => [name, price, 'each']))
    const { ctl, select, active } = screenOf(here.book, { onOpen: [followMoves] })
    ctl.focus.cell = document.body.appendChild(document.createElement('textarea'))
    ctl.focus.cell.className = 'formula-bar'
    select(at)
    const { range } = ctl.sel
    shiftCells(there.book, there.sheet, axis, 1, -1)
    for (const key of keys) ctl.focus.cell.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
    there.book.undo.undo()
    // By then, work that the undo has queued as a microtask has run.
    return Promise.resolve().then(() => {
      expect(active()).toBe(after)
      if (!keys.length) expect(ctl.sel.range).toEqual(range)
    })
  },
)

test('who has pressed Enter in the card goes on in the next cell when his row stands again', () => {
  const { here, there } = twoWindows(GOODS)
  const orphans = orphansOf(here.book.ydoc)
  onTestFinished(orphans.subscribe(() => undefined))
  const { ctl, select } = screenOf(here.book, { onOpen: [followMoves] })
  select('B2')
  ctl.editing.start('8', 'enter')
  shiftCells(there.book, there.sheet, 'rows', 1, -1)
  // The line break is the Enter pressed in the card: it commits 8 to coffee and leads to B3. The 9
  // started next therefore replaces sugar's 2.
  orphans.get()[0].putBack!('8\n')
  expect(ctl.editing.edit).toBeNull()
  ctl.editing.start('9', 'enter')
  ctl.editing.commit('none')
  expect(typedIn(there.sheet).map(([, price]) => price)).toEqual([5, 8, 9])
})

// The first two are completed as typing would complete them, and give 5 and -5, both below the
// limit of 10. The 12 is refused: the cell keeps its 7, and the editor opens with 12 for him to
// correct.
test.each([
  ['=SUM(B1:B1', '=SUM(B1:B1)', false],
  ['-B1', '=-B1', false],
  ['12', 7, true],
])('what the card brings back is as if it had been typed in its cell: %s', (typed, stored, isOpen) => {
  const { here, there } = twoWindows(GOODS)
  setValidation(here.book, here.sheet, cellRange({ r: 1, c: 1 }), { type: 'decimal', op: 'lt', a: '10' })
  const orphans = orphansOf(here.book.ydoc)
  onTestFinished(orphans.subscribe(() => undefined))
  const { ctl, select } = screenOf(here.book, { onOpen: [followMoves] })
  select('B2')
  ctl.editing.start(typed, 'enter')
  shiftCells(there.book, there.sheet, 'rows', 1, -1)
  // He has gone elsewhere, so the entry must find its own cell and not the active one.
  select('B1')
  orphans.get()[0].putBack!(typed)
  expect(typedIn(here.sheet)[1][1]).toBe(stored)
  expect(ctl.editing.edit?.text).toBe(isOpen ? typed : undefined)
})

// In the first case 8 stands in B2, 9 goes to B3, two arrows lead up to B1 for the 4, and Enter
// returns to B2, where 6 replaces 8. After F2 the 1 is added to sugar's 2, giving 21; there an
// arrow no longer leaves the cell, so the 0 makes 210.
test.each<[string, string[], (string | number | null)[]]>([
  ['arrows', ['ArrowDown', '9', 'ArrowUp', 'ArrowUp', '4', 'Enter', '6', 'Enter'], [4, 6, 9]],
  ['F2, which opens the next cell', ['Enter', 'F2', '1', 'Enter'], [5, 8, 21]],
  ['an arrow in a cell that is open', ['Enter', 'F2', '1', 'ArrowDown', '0', 'Enter'], [5, 8, 210]],
])('the card also knows %s', (_name, keys, prices) => {
  const { here, there } = twoWindows(GOODS)
  const orphans = orphansOf(here.book.ydoc)
  onTestFinished(orphans.subscribe(() => undefined))
  const { ctl, select } = screenOf(here.book, { onOpen: [followMoves] })
  select('B2')
  ctl.editing.start('8', 'enter')
  shiftCells(there.book, there.sheet, 'rows', 1, -1)
  const [card] = orphans.get()
  let words = card.words
  // Named keys become letters that depend on the words so far; single characters are added as they
  // are.
  for (const key of keys) words += key.length > 1 ? (lettersFor({ key }, words, card.isOpen) ?? '') : key
  card.putBack!(words)
  expect(typedIn(there.sheet).map(([, price]) => price)).toEqual(prices)
})

test.each([
  ['column', 'cols', 'enter', '8 9 2'],
  ['row', 'rows', 'tab', '5 8 2'],
] as const)(
  'numbers typed on in a %s that another deletes at that moment go into no other one',
  (_name, axis, move, prices) => {
    const { book, sheet } = bookOf(GOODS.map(([name, price]) => [name, price, 'each', 'old']))
    // This workbook gets changes only through bring, so the deletion is made without knowledge of
    // the 8.
    const there = new Workbook(new Y.Doc())
    bring(book, there)
    const orphans = orphansOf(book.ydoc)
    onTestFinished(orphans.subscribe(() => undefined))
    const { ctl, select } = screenOf(book, { onOpen: [followMoves, tellOverruled] })
    ctl.focus.cell = document.body.appendChild(document.createElement('textarea'))
    ctl.focus.cell.className = 'formula-bar'
    select(axis === 'cols' ? 'B1' : 'B2')
    ctl.editing.start('8', 'enter')
    ctl.editing.commit(move)
    shiftCells(there, there.sheets()[0], axis, 1, -1)
    bring(there, book)
    expect(orphans.get().map(({ text, caret }) => [text, caret])).toEqual([['8', undefined]])
    const left = typedIn(sheet)
    ctl.focus.cell.dispatchEvent(new KeyboardEvent('keydown', { key: '9', bubbles: true }))
    // The first card holds the 8 that was already committed. The second opens at the key press,
    // still empty with its caret at 0, to receive the letter.
    expect(orphans.get().map(({ text, caret }) => [text, caret])).toEqual([
      ['8', undefined],
      ['', 0],
    ])
    expect(typedIn(sheet)).toEqual(left)
    // putBack removes no card, so the second is still at index 1.
    orphans.get()[0].putBack!('8')
    orphans.get()[1].putBack!('9')
    ctl.editing.commit('none')
    expect(
      typedIn(sheet)
        .map(row => row[1])
        .join(' '),
    ).toBe(prices)
    // Deleting the row loses C2, where Tab had led, so the 9 belongs there; deleting the column
    // must leave C2 alone.
    expect(typedIn(sheet)[1][2]).toBe(axis === 'cols' ? 'each' : 9)
  },
)

const LONGER = [...GOODS, ['salt', 4], ['rice', 9], ['milk', 3]]

/** Somebody types, and another deletes rows where `|` stands. Answers the prices that stand then, and what the cards hold. */
function typeWhile(
  keys: string,
  start: string,
  remove: () => readonly [at: number, count: number],
  rows = LONGER,
) {
  const { here, there } = twoWindows(rows)
  const orphans = orphansOf(here.book.ydoc)
  onTestFinished(orphans.subscribe(() => undefined))
  const { ctl, select, cmd } = screenOf(here.book, { onOpen: [followMoves] })
  const press = typist(ctl)
  const NAMES = { '/': 'Enter', '^': 'Shift+Enter', '>': 'Tab', v: 'ArrowDown' }
  select(start)
  // A run of digits is one press. The callback is asked before each piece, not just at the bar, so
  // it should only answer.
  for (const each of keys.match(/\d+|./g)!) {
    const [at, count] = remove()
    if (each === '|') shiftCells(there.book, there.sheet, 'rows', at, -count)
    else press(each in NAMES ? NAMES[each as '/'] : each)
  }
  ctl.editing.commit('none')
  const prices = () => typedIn(there.sheet).map(row => row[1])
  return { ctl, cmd, there, orphans, prices, words: () => orphans.get().map(({ words }) => words) }
}

// In the first case 2 is open in coffee's row when it goes; the 0 completes 20 in the card, and
// Enter leads to sugar for the 3. A row passed without typing gets no card and does not come back.
// Going up into the lost row again adds Tab and Shift+Tab to the words, so that 21 replaces 20
// instead of making 2021.
test.each<[string, string, number, unknown[], string[], unknown[]]>([
  ['his row', '1/2|0/3/4/', 1, [1, 3, 4, 9, 3], ['20'], [1, 20, 3, 4, 9, 3]],
  ['his row, which he leaves by an arrow', '1/2|0v3/4/', 1, [1, 3, 4, 9, 3], ['20'], [1, 20, 3, 4, 9, 3]],
  ['his row and the next two', '1/2|0/30/40/5/', 3, [1, 5, 3], ['20', '30', '40'], [1, 20, 30, 40, 5, 3]],
  ['three rows, one of which he passes', '1/2|0//40/5/', 3, [1, 5, 3], ['20', '40'], [1, 20, 40, 5, 3]],
  ['his row, and he goes back', '1/2|0^10', 1, [10, 2, 4, 9, 3], ['20'], [10, 20, 2, 4, 9, 3]],
  [
    'his row, and he types it anew',
    '1/2|0/3^21/3/',
    1,
    [1, 3, 4, 9, 3],
    ['20\t\t\ufeff21'],
    [1, 21, 3, 4, 9, 3],
  ],
])(
  'prices typed on while another deletes %s stand with their articles, and the card has only what was meant for it',
  (_name, keys, count, left, words, whole) => {
    const typed = typeWhile(keys, 'B1', () => [1, count])
    expect([typed.prices(), typed.words()]).toEqual([left, words])
    const { r, c } = typed.ctl.sel.active
    // Rows that return above him change his row number, so the article's name tells whether he has
    // stayed.
    const [name] = typedIn(typed.ctl.sheet)[r]
    for (const { words, putBack } of typed.orphans.get()) putBack!(words)
    expect(typed.prices()).toEqual(whole)
    // He stays where he is.
    expect([typedIn(typed.ctl.sheet)[typed.ctl.sel.active.r][0], typed.ctl.sel.active.c]).toEqual([name, c])
  },
)

// The card's 25 breaks the limit of 20, so coffee keeps 7. If he brings it back himself, the open
// 6 is committed to salt first and 25 opens in its cell. An open 66 is refused too and keeps the
// editor, so 25 goes back to a card.
test.each<[string, string, boolean, unknown[], string | undefined, string[]]>([
  ['another brings the row back while he types', '6', true, [1, 7, 3, 4], '6', ['25']],
  ['another brings the row back between two entries', '', true, [1, 7, 3, 4], undefined, ['25']],
  ['he brings it back himself while an entry is open', '6', false, [1, 7, 3, 6], '25', []],
  ['he brings it back himself while a wrong one is open', '66', false, [1, 7, 3, 4], '66', ['25']],
])(
  'an entry that its cell refuses takes the place of no other one when %s',
  async (_name, typed, isOthers, prices, open, words) => {
    const { ctl, there, orphans, ...now } = typeWhile('1/2|5/3/', 'B1', () => [1, 1])
    const range = { top: 0, bottom: 4, left: 1, right: 1 }
    // Set only after the typing, while five rows stand.
    setValidation(ctl.book, ctl.sheet, range, { type: 'decimal', op: 'lt', a: '20' })
    if (typed) ctl.editing.start(typed, 'enter')
    const [card] = orphans.get()
    const bringBack = () => {
      orphans.remove(card.id)
      card.putBack!(card.words)
    }
    // Runs once the row stands again, whoever brought it back.
    card.whenBack!(() => void bringBack())
    if (isOthers) there.book.undo.undo()
    else bringBack()
    await Promise.resolve()
    expect(now.prices().slice(0, 4)).toEqual(prices)
    expect([ctl.editing.edit?.text, now.words()]).toEqual([open, words])
    // The row is no longer gone.
    for (const { message } of orphans.get()) expect(message).not.toBe(ROW_GONE)
    expect(ctl.sel.active.r).toBe(open === '25' ? 1 : 3)
  },
)
