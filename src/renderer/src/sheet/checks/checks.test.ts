/*
 * Builds small workbooks in memory and checks what the counts, the search for unused formatting,
 * the accessibility rules and the spelling round make of them. Rows of typed values become a sheet
 * through bookOf, and objects, tables and merges are added where a test needs them. The sliced
 * generators are run to their end with finish. The spelling tests share a helper that takes the
 * misspelt words as a plain set, so no dictionary is involved, and then step through the round by
 * reading current after each answer.
 */
import { expect, test } from 'vitest'
import { parseRange } from '../model/address'
import type { SheetObject } from '../model/records'
import { finish } from '../model/slices'
import { addObject } from '../objects'
import { bookOf, CALC, put, type Typed, typedIn } from '../testing/books'
import {
  accessibilityIssues,
  bookStats,
  clearUnusedFormatting,
  SpellCheck,
  sheetStats,
  textCells,
  unusedFormatting,
} from '.'

const BOLD = { s: { b: true } }
const table = (range: string, header = true) => ({
  name: 'Table1',
  range: parseRange(range)!,
  style: 'green',
  header,
  totals: false,
  banded: true,
})
const chart = (alt?: string): SheetObject => ({
  kind: 'chart',
  chart: { type: 'column', range: 'A1:B2', title: '' },
  anchor: { r: 4, c: 1, dx: 0, dy: 0 },
  w: 100,
  h: 100,
  alt,
})

test('counts', () => {
  // A1, C1 and A2 hold data, as 0 and false are values too. The third row has only a note and
  // formatting, so the end stays in row 2; its column comes from C1, though C2 itself is empty.
  const { book, sheet } = bookOf([[0, null, '=A1'], [false], [{ note: 'n' }, null, null, BOLD]])
  addObject(book, sheet, chart())
  const empty = book.sheet(book.addSheet('Empty'))!
  expect(sheetStats(sheet)).toMatchObject({
    end: 'C2',
    cells: 3,
    formulas: 1,
    notes: 1,
    charts: 1,
    objects: 0,
  })
  expect(sheetStats(empty).end).toBe('—')
  expect(bookStats(book)).toMatchObject({ sheets: 2, cells: 3, charts: 1 })
})

// Keys are row and column counted from zero, so "1,0" is A2. The end is the corner of what is in
// use, and A1 where nothing is.
test.each<[string, Typed[][], string[], string]>([
  ['all of an empty sheet', [[BOLD]], ['0,0'], 'A1'],
  ['what lies below or beside the data', [[BOLD, 1, BOLD], [BOLD]], ['0,2', '1,0'], 'B1'],
  ['nothing before a note', [[1, BOLD, { note: 'n' }]], [], 'C1'],
  ['nothing that a formula spills into', [['=SEQUENCE(2)'], [BOLD], [BOLD]], ['2,0'], 'A1'],
])('unused formatting is %s', (_name, rows, keys, end) => {
  expect(finish(unusedFormatting(bookOf(rows).sheet, CALC))).toEqual({ count: keys.length, keys, end })
})

test('clearing unused formatting spares a table', () => {
  const { book, sheet } = bookOf([[1], [BOLD], [BOLD]])
  sheet.tables.set('t', table('A1:A2'))
  // The table reaches down to A2 and keeps its formatting there, so A3 is the one cell cleared.
  expect(clearUnusedFormatting(book, sheet, CALC)).toBe(1)
  expect([...sheet.cells.keys()]).toEqual(['0,0', '1,0'])
})

test('accessibility findings, in the order of their rules', () => {
  // The value 0 makes the cell count as having content; the fourth cell below has a colour but no
  // value and must not be reported.
  const ink = (color: string, fill?: string) => ({ v: 0, s: { color, fill } })
  const { book, sheet } = bookOf([
    [ink('#ffffff'), ink('#000000'), ink('#ffffff', '#000000'), { s: { color: '#ffffff' } }],
  ])
  const object = addObject(book, sheet, chart('  '))
  addObject(book, sheet, chart('Sales'))
  sheet.tables.set('t', table('F1:G3', false))
  book.merge(sheet, parseRange('A8:B9')!)
  book.setSheet(book.addSheet('sheet 2'), { hidden: true })
  // Thirty faint cells, of which twenty are reported. The name ends in a letter and so brings no
  // tip.
  put(book, book.sheet(book.addSheet('Sheet 10a'))!, [Array(30).fill(ink('#cccccc'))])
  const issues = finish(accessibilityIssues(book))
  expect(issues[0]).toMatchObject({ object, at: { r: 4, c: 1 }, sheetId: sheet.id })
  // Names are wrapped in invisible direction marks, which are of the class Cf and would spoil the
  // comparison.
  expect(issues.slice(0, 7).map(({ level, detail }) => `${level} ${detail.replace(/\p{Cf}/gu, '')}`)).toEqual(
    [
      'error مخطط (Sheet1)',
      'error Table1 (Sheet1)',
      'tip Table1: اختر اسمًا يصف محتواه',
      'warning A8:B9 (Sheet1)',
      'warning A1 (Sheet1)',
      'tip Sheet1: أعد تسمية الورقة باسم يصف محتواها',
      'tip sheet 2',
    ],
  )
  // Six from the first sheet, one from the hidden sheet and twenty faint cells from the last.
  expect(issues).toHaveLength(27)
})

function spelling(rows: Typed[][], misspelt: string[], from = { r: 0, c: 0 }) {
  const { book, sheet } = bookOf(rows)
  const check = new SpellCheck(book, sheet, textCells(sheet, from), new Set(misspelt), change => change())
  return { book, sheet, check }
}

test('spelling goes round the sheet from the start cell, past formulas and ignored words', () => {
  const { check } = spelling(
    [
      ['aa', '="aa"', 'Bb'],
      [5, 'bb1 cc-cc'],
    ],
    ['aa', 'bb', 'Bb', 'cc'],
    { r: 1, c: 0 },
  )
  // The first hit is the "bb" of "bb1" in B2. Ignoring it holds for any letter case, so "Bb" in C1
  // is not asked about either.
  check.ignoreAll(check.current!)
  const seen: string[] = []
  for (let place = check.current; place; place = check.current) {
    seen.push(`${place.word} ${place.at}`)
    check.ignoreOnce(place)
  }
  expect(seen).toEqual(['cc 4', 'cc 7', 'aa 0'])
})

test('Change All takes the exact spelling, also where it was ignored once, and does not ask twice', () => {
  const { sheet, check } = spelling([[{ v: 'teh zz teh Teh', note: 'n' }, 'teh']], ['teh', 'Teh', 'zz'])
  check.ignoreOnce(check.current!)
  check.ignoreOnce(check.current!)
  // The offset stands at 6, behind "zz". The "teh" before it grows by four letters, so the offset
  // must move to 10; left at 6, it would bring up "zz" again, now at 8.
  check.changeAll(check.current!, 'another')
  expect(typedIn(sheet)).toEqual([['another zz another Teh', 'another']])
  expect([sheet.cell(0, 0)?.note, check.current?.word]).toEqual(['n', 'Teh'])
})

test('spelling stays on a word whose change was refused, and writes over nobody else’s edit', () => {
  const { book, sheet, check } = spelling([['teh']], ['teh'])
  const place = check.current!
  book.guard = () => false
  check.change(place, 'the')
  // The refused change leaves the text as it was, so the same object comes back, not merely an
  // equal one.
  expect(check.current).toBe(place)
  book.guard = null
  put(book, sheet, [['mended']])
  // The cell no longer has "teh" at that place, so nothing is written and the round finds no
  // further word.
  check.change(place, 'the')
  expect([typedIn(sheet), check.current]).toEqual([[['mended']], undefined])
})
