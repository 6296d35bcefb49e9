// Long lists follow edits cell by cell: what is found in them is what a new evaluator finds.

import { expect, test } from 'vitest'
import { bookOf, put } from '../testing/books'
import { randomFrom } from '../testing/random'
import { Calc } from './calc'
import { sum } from './functions/numbers'
import { toText } from './values'

/**
 * Both A1:A150 and the 121 cells of A20:A140 reach the 100 cells from which CachedLists keeps a
 * list, so their lists can be followed instead of read each time.
 */
const ROWS = 150
/**
 * 0.3 and =0.1+0.2 differ in their last binary digits, 7 and "7" in type, a and A in case. The two
 * formulas on $C$1 change their results without an edit of their own cells.
 */
const VALUES = [1, 2, 3, 7, 0.3, '=0.1+0.2', '=$C$1', '=$C$1+1', 'a', 'A', 'b', '7', 'b~a?', 'Ba', true, null]
const FORMULAS = ['A1:A150', 'A:A', 'A20:A140'].flatMap(list => [
  ...['7', '0.3', '"a"', '">2"', '"<>1"', '""'].map(wanted => `=COUNTIF(${list},${wanted})`),
  `=SUMIF(${list},"<3",B1)`,
  `=SUMIF(${list},"b",B1)`,
  ...['*a', 'b*', '?a*', 'b~~*~?', '*', '<>*a*'].map(wanted => `=COUNTIF(${list},"${wanted}")`),
  `=MATCH("*A?",${list},0)`,
  `=XMATCH("*a*",${list},2,-1)`,
  `=MATCH(C1,${list},0)`,
  `=MATCH(2,${list})`,
  `=XMATCH(2.5,${list},1,-1)`,
  `=XMATCH("aa",${list},-1)`,
  '=COUNTIF(A:B,3)',
  // What operators make of whole ranges is kept, too.
  ...['a2', 'b3', '17', '77'].map(wanted => `=MATCH("${wanted}",${list}&B1:B150,0)`),
  `=SUM((${list}=B1:B150)*1)`,
  `=SUM((${list}<>B1:B150)*1)`,
  `=XLOOKUP("a-2",${list}&"-"&B1:B150,B1:B150-C1:C150,0)`,
  `=XLOOKUP("a+2",${list}&"+"&B1:B150,C1:C150-B1:B150,0)`,
])

test.each([1, 2, 3])('with seed %i', seed => {
  const { int, pick } = randomFrom(seed)
  const { book, sheet } = bookOf(Array.from({ length: ROWS }, () => [pick(VALUES), int(1, 9)]))
  put(
    book,
    sheet,
    FORMULAS.map(formula => [formula]),
    0,
    4,
  )
  const results = (calc: Calc) =>
    FORMULAS.map((formula, r) => `${formula} ${toText(calc.value(sheet, r, 4))}`)
  const calc = new Calc(book)
  for (let step = 0; step < 120; step++) {
    // Now and then more edits than a column remembers.
    for (let edits = step % 40 ? int(1, 3) : 700; edits; edits--) {
      // As the steps go on, rows reach further past 150, so some edits lie outside A1:A150 but
      // still inside A:A.
      const [r, c, value] = [int(0, ROWS + step), int(0, 1), pick(VALUES)]
      if (value === null) book.setCell(sheet, r, c, null)
      else put(book, sheet, [[value]], r, c)
    }
    if (step % 3 === 0) put(book, sheet, [[int(1, 7)]], 0, 2)
    // Works everything out with A31 taken as 7 and drops the answers; anything this left behind in
    // the kept lists would show in the comparison below.
    if (step % 7 === 0) results(calc.withValues(new Map([[`${sheet.id}!30,0`, 7]])))
    // A new evaluator has no kept lists to go on from, so its results are the measure for the one
    // that followed all the edits.
    const fresh = new Calc(book)
    expect(results(calc)).toEqual(results(fresh))
    fresh.close()
  }
})

test('after a large change the sheet is read anew, and in manual mode results stay', () => {
  const column = (value: number) => Array.from({ length: 12_000 }, () => [value])
  const { book, sheet } = bookOf([[1, '=SUM(A:A)']])
  const calc = new Calc(book)
  expect(calc.value(sheet, 0, 1)).toBe(1)
  put(book, sheet, column(2))
  expect(calc.value(sheet, 0, 1)).toBe(24_000)
  // From here on, 12,000 threes would make 36,000; a result that stays at 24,000 shows that manual
  // mode did not work the sum out again.
  book.setProp('calc', 'manual')
  put(book, sheet, column(3))
  expect(calc.value(sheet, 0, 1)).toBe(24_000)
})

test('sums by size hold for every limit, and after edits', () => {
  const { int, pick } = randomFrom(4)
  const row = () => [pick([1, 2, 2.5, 3, 3, 7, -4, 'a', null]), pick([0.1, 5, -20, 1e9, 'b', null])]
  const rows = Array.from({ length: 1500 }, row)
  const { book, sheet } = bookOf(rows)
  const calc = new Calc(book)
  const tests: Record<string, (size: number, limit: number) => boolean> = {
    '>': (size, limit) => size > limit,
    '<': (size, limit) => size < limit,
    '>=': (size, limit) => size >= limit,
    '<=': (size, limit) => size <= limit,
  }
  // -9 lies below every size and 8 above every one; 2, 2.5 and 7 equal some of them, and 4 falls
  // into a gap.
  const cases = Object.keys(tests).flatMap(operator =>
    [-9, 2, 2.5, 4, 7, 8].map(limit => ({ operator, limit })),
  )
  const formulas = cases.map(({ operator, limit }) => [
    `=SUMIF(A1:A1500,"${operator}${limit}",B1:B1500)`,
    `=SUMIFS(B1:B1500,A1:A1500,"${operator}${limit}")`,
    `=IFERROR(AVERAGEIF(A1:A1500,"${operator}${limit}",B1),"none")`,
  ])
  put(book, sheet, formulas, 0, 4)
  for (let step = 0; step < 6; step++) {
    for (const [i, { operator, limit }] of cases.entries()) {
      // A row counts only if its size and its value are both numbers, so a text or an empty cell
      // on either side drops it.
      const met = rows.flatMap(([size, value]) =>
        typeof size === 'number' && typeof value === 'number' && tests[operator](size, limit) ? [value] : [],
      )
      // The results are compared exactly, with values from 0.1 to 1e9, so the numbers are added by
      // the same function that the kept lists use.
      const whole = sum(met)
      const [one, many, average] = [4, 5, 6].map(c => calc.value(sheet, i, c))
      expect([one, many], `${operator}${limit}`).toEqual([whole, whole])
      expect(average).toEqual(met.length ? whole / met.length : 'none')
    }
    const at = int(0, 1499)
    rows[at] = row()
    for (const c of [0, 1]) {
      if (rows[at][c] === null) book.setCell(sheet, at, c, null)
      else put(book, sheet, [[rows[at][c]!]], at, c)
    }
  }
  // Row 4 now has size 5, which meets the first three cases, >-9, >2 and >2.5, so the error in B4
  // must come through as their result.
  put(book, sheet, [['=1/0']], 3, 1)
  put(book, sheet, [[5]], 3, 0)
  expect([0, 1, 2].map(i => toText(calc.value(sheet, i, 4)))).toEqual(['#DIV/0!', '#DIV/0!', '#DIV/0!'])
})
