import { expect, test } from 'vitest'
import { bookOf } from '../testing/books'
import { parseRange } from './address'
import { oldHash, unlockKey, writeAllowed } from './protection'
import type { CellRecord } from './records'

const OPEN = { unlocked: true }
const [LOCKED_ROW, FREE_ROW, PASSWORD_ROW] = [0, 1, 2]

test.each<[string, number, CellRecord | undefined, CellRecord | null, string[], object]>([
  ['typing into a locked cell', LOCKED_ROW, undefined, { v: 1 }, ['formatCells'], { ok: false }],
  ['a note on a locked cell', LOCKED_ROW, { v: 1 }, { v: 1, note: 'n' }, [], { ok: false }],
  [
    'a date in an unlocked cell',
    LOCKED_ROW,
    { s: OPEN },
    { v: 9, s: { ...OPEN, fmt: 'd/m' } },
    [],
    { ok: true },
  ],
  ['its format alone', LOCKED_ROW, { s: OPEN }, { s: { ...OPEN, fmt: 'd/m' } }, [], { ok: false }],
  ['emptying a cell of looks alone', LOCKED_ROW, { s: { b: true } }, null, [], { ok: false }],
  [
    'the same where formatting is allowed',
    LOCKED_ROW,
    { s: { b: true } },
    null,
    ['formatCells'],
    { ok: true },
  ],
  ['a write that changes nothing', LOCKED_ROW, { v: 1 }, { v: 1, s: {} }, [], { ok: true }],
  ['an edit range, the first of two', FREE_ROW, undefined, { v: 1, s: { b: true } }, [], { ok: true }],
  ['a range with a password', PASSWORD_ROW, { s: OPEN }, { v: 1, s: OPEN }, [], { ok: false, range: 'pay' }],
])('writeAllowed: %s', (_name, r, before, after, allow, verdict) => {
  const { book, sheet } = bookOf()
  expect(writeAllowed(sheet, r, 0, before, after, new Set())).toEqual({ ok: true })
  book.setSheet(sheet.id, {
    protect: { hash: '', salt: '', allow },
    editRanges: [
      { title: 'free', range: parseRange('A2')! },
      { title: 'pay', range: parseRange('A2:A3')!, hash: 'h', salt: 's' },
    ],
  })
  expect(writeAllowed(sheet, r, 0, before, after, new Set())).toEqual(verdict)
  if (r === PASSWORD_ROW)
    expect(writeAllowed(sheet, r, 0, before, after, new Set([unlockKey(sheet, 'pay')])).ok).toBe(true)
})

test('an empty cell of an unlocked column can be filled in', () => {
  const { book, sheet } = bookOf()
  sheet.cols.set('1', { s: OPEN })
  book.setSheet(sheet.id, { protect: { hash: '', salt: '', allow: [] } })
  const typed = (c: number) => writeAllowed(sheet, 7, c, undefined, { v: 1, s: OPEN }, new Set()).ok
  expect([typed(0), typed(1)]).toEqual([false, true])
})

const FRAMED = { ...OPEN, fill: '#ffff00' }

test.each<[string, string[], CellRecord | null, CellRecord]>([
  ['an entry comes in without its look', [], { v: 5, s: { b: true } }, { v: 5, s: FRAMED }],
  ['a date with its format', [], { v: 46000, s: { fmt: 'd/m' } }, { v: 46000, s: { ...FRAMED, fmt: 'd/m' } }],
  ['what is cut leaves an open cell', [], null, { s: FRAMED }],
  ['looks alone do not come in', [], { v: 1, s: OPEN }, { v: 1, s: FRAMED }],
  [
    'where they may, the cell stays open',
    ['formatCells'],
    { v: 1, s: { b: true } },
    { v: 1, s: { b: true, ...OPEN } },
  ],
  ['so it does when it is emptied', ['formatCells'], null, { s: OPEN }],
])('an open cell of a protected sheet: %s', (_name, allow, written, after) => {
  const { book, sheet } = bookOf([[{ v: 1, s: FRAMED }, 2]])
  book.setSheet(sheet.id, { protect: { hash: 'h', salt: 's', allow } })
  book.guard = (...[on, r, c, before, record]) => writeAllowed(on, r, c, before, record, new Set()).ok
  book.setCell(sheet, 0, 0, written)
  expect(sheet.cell(0, 0)).toEqual(after)
  // A look that was copied from it opens no other cell.
  book.setCell(sheet, 0, 1, { v: 2, s: FRAMED })
  expect(sheet.cell(0, 1)?.s?.unlocked).toBeUndefined()
})

test('older programs keep four digits of a password', () => {
  expect([oldHash('password'), oldHash('test')]).toEqual(['83AF', 'CBEB'])
})
