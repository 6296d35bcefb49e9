// Precedents, dependents, circles, error cells and the steps of a formula.

import { existsSync, readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Calc } from '../calc'
import { readXlsx } from '../files/xlsx'
import { cellName, inRange, rangeName } from '../model/address'
import { loadBookData } from '../model/bookData'
import { setNames } from '../model/names'
import { Workbook } from '../model/workbook'
import { bookOf, put, type Typed } from '../testing/books'
import { circularCells, dependentsOf, errorCells, evaluateSteps, precedentsOf, type SheetCell } from '.'
import { valueText } from './parts'

/**
 * The second sheet is added even when it stays empty. `Calc` is made last, when both sheets are
 * filled.
 */
function twoSheets(first: Typed[][], second: Typed[][] = []) {
  const { book, sheet } = bookOf(first)
  const other = book.sheet(book.addSheet('Other'))!
  put(book, other, second)
  return { book, sheet, other, calc: new Calc(book) }
}

/**
 * Keeps the order of the cells, so the tests that use it check the order as well.
 */
const named = (cells: SheetCell[]) => cells.map(({ sheet, r, c }) => `${sheet.name}!${cellName(r, c)}`)

// Precedents come in the order of writing, and repeated ones are kept. Names for constants,
// unknown names and missing sheets add nothing. In `LET`, a local `Costs` hides the book's name,
// but only after its own value: `SUM(Costs)` there still reads the book's.
test.each([
  ['=B1+A1*B1', 'Sheet1!B1 Sheet1!A1 Sheet1!B1'],
  ['=SUM(A:A)', 'Sheet1!A1:A4'],
  ['=SUM(costs)*Rate+Missing+Gone!A1', 'Other!A1:A2'],
  ['=SUM(Sales[n])', 'Sheet1!A2:A3'],
  ['=SUM(Sheet1:Other!B2)', 'Sheet1!B2 Other!B2'],
  ['=LET(Costs,B1,Costs*2)', 'Sheet1!B1'],
  ['=LET(Costs,SUM(Costs),Costs*2)', 'Other!A1:A2'],
])('the precedents of %s', (formula, expected) => {
  // The formula stands in D1, out of the way of the table in column A.
  const { book, sheet, calc } = twoSheets([['n', 1, null, formula], [2], [3]])
  setNames(book, { Costs: { ref: '=Other!$A$1:$A$2' }, Rate: { ref: '=0.15' } })
  const range = { top: 0, left: 0, bottom: 2, right: 0 }
  sheet.tables.set('t', { name: 'Sales', range, style: 'green', header: true, totals: false, banded: true })
  const found = precedentsOf(calc, sheet, 0, 3).map(read => `${read.sheet.name}!${rangeName(read.range)}`)
  expect(found.join(' ')).toBe(expected)
})

test('dependents are found once, on every sheet, and anew after a change', () => {
  const { book, sheet, calc } = twoSheets([[1, '=A1+A1'], ['=SUM(A1:B1)']], [['=Sheet1!A1', '=A1']])
  // B1 reads A1 twice and is listed once.
  expect(named(dependentsOf(calc, sheet, 0, 0))).toEqual(['Sheet1!B1', 'Sheet1!A2', 'Other!A1'])
  // Overwrites the formula in B1 with a 2. The same `Calc` is asked again, so an index kept from
  // the first call would still name B1.
  put(book, sheet, [[1, 2]])
  expect(named(dependentsOf(calc, sheet, 0, 0))).toEqual(['Sheet1!A2', 'Other!A1'])
})

// In the third formula of the second case `ROW(C1)` is harmless and the added `C1` closes the
// circle. In the last case B1 reads one circle and is read by another, but nothing leads from it
// back to itself.
test.each([
  ['a cell that reads itself', [['=A1', '=A1']], [], 'Sheet1!A1'],
  [
    'not what only asks where a cell lies',
    [['=ROW(A1)', '=SUM(ROW(1:3))+COLUMNS(A:C)', '=ROW(C1)+C1']],
    [],
    'Sheet1!C1',
  ],
  ['two sheets', [['=Other!A1', '=A1']], [['=Sheet1!A1']], 'Sheet1!A1 Other!A1'],
  ['a way through a finished cell', [['=B1+C1', '=A1', '=B1']], [], 'Sheet1!A1 Sheet1!B1 Sheet1!C1'],
  ['not what lies between two circles', [['=A1', '=A1', '=B1+C1']], [], 'Sheet1!A1 Sheet1!C1'],
])('circles: %s', (_name, first, second, expected) => {
  expect(named(circularCells(twoSheets(first, second).calc)).join(' ')).toBe(expected)
})

test('circles are those that a plain search from every cell finds', () => {
  // A fixed seed gives the same hundred books on every run, so a failure can be repeated. The
  // products stay below 2^53 and are therefore exact.
  let seed = 7
  const random = (count: number) => {
    seed = (seed * 48271) % 2147483647
    return seed % count
  }
  // The defaults are drawn anew at each call. Blocks may reach row 10 and column E, beyond the 8
  // by 4 cells that are filled.
  const block = (r = random(8), c = random(4)) =>
    `${cellName(r, c)}:${cellName(r + random(3), c + random(2))}`
  for (let round = 0; round < 100; round++) {
    const row = () => Array.from({ length: 4 }, () => (random(5) < 2 ? `=SUM(${block()})` : 1))
    const { sheet, calc } = twoSheets(Array.from({ length: 8 }, row))
    const cells = calc.formulas(sheet)
    const reads = ({ r, c }: (typeof cells)[0]) =>
      cells.filter(to => precedentsOf(calc, sheet, r, c).some(({ range }) => inRange(range, to.r, to.c)))
    // A set's loop also visits what is added while it runs, so this goes on until nothing new is
    // reached. The cell itself is not put in at the start: it is found only if some way leads back
    // to it.
    const expected = cells.filter(cell => {
      const reached = new Set(reads(cell))
      for (const each of reached) for (const next of reads(each)) reached.add(next)
      return reached.has(cell)
    })
    // `cells` runs in the order of `calc.formulas`, so the order of the result is compared too.
    expect(circularCells(calc).map(({ r, c }) => ({ r, c }))).toEqual(expected)
  }
})

test('a circle through 30,000 running totals is found whole', () => {
  // A1 reads the last cell and each other cell sums all those above it, as A3 does with
  // `=SUM(A$1:A2)`. One edge for each pair would make about 450 million, and a recursive search
  // could go 30,000 calls deep.
  const rows = Array.from({ length: 30_000 }, (_, r) => [r ? `=SUM(A$1:A${r})` : '=A30000'])
  expect(circularCells(twoSheets(rows).calc)).toHaveLength(30_000)
})

test('error cells come from the start sheet first, row by row', () => {
  const { other, calc } = twoSheets(
    [['=1/0']],
    [
      [1, '=NA()'],
      ['=x', '#N/A'],
    ],
  )
  // B2 of the second sheet is missing because `#N/A` was typed there as a value, and only formulas
  // are listed.
  expect(named(errorCells(calc, other))).toEqual(['Other!B1', 'Other!A2', 'Sheet1!A1'])
})

/**
 * The formula is in D1, beside 5, an empty cell and 7 in column A and a text with a quotation mark
 * in B1.
 */
const stepsOf = (formula: string) => {
  const { sheet, calc } = twoSheets([[5, 'a"b', null, formula], [null], [7]])
  return evaluateSteps(calc, sheet, 0, 3)
}

// Brackets mark the part that is worked out next. The empty A2 is shown as 0 but not counted, so
// the average is (5 + 7) / 2 = 6. `OFFSET(5,2,0)` still yields row 3, because the reference goes
// on behind the 5 that is shown.
test.each([
  ['=IF(A1>0,"yes","no")', '=IF([A1]>0,"yes","no") =IF([5>0],"yes","no") =[IF(TRUE,"yes","no")] ="yes"'],
  ['=IFERROR(1/0,"x")', '=IFERROR([1/0],"x") =[IFERROR(#DIV/0!,"x")] ="x"'],
  ['=IF(1/0,1,2)', '=IF([1/0],1,2) =[IF(#DIV/0!,1,2)] =#DIV/0!'],
  ['=IF(0,1)', '=[IF(0,1)] =FALSE'],
  ['=2-(A1-1)%', '=2-([A1]-1)% =2-[(5-1)]% =2-[4%] =[2-0.04] =1.96'],
  ['=AVERAGE(A1:A3)', '=AVERAGE([A1:A3]) =[AVERAGE({5;0;7})] =6'],
  ['=ROW(OFFSET(A1,2,0))', '=ROW(OFFSET([A1],2,0)) =ROW([OFFSET(5,2,0)]) =[ROW(7)] =3'],
  ['=COUNT(A1:A9)', '=COUNT([A1:A9]) =[COUNT({5;0;7;0;0;0;…})] =2'],
  ['=B1', '=[B1] ="a""b"'],
  ['=LET(x,A1,x*2)+1', '=[?]+1 =[10+1] =11'],
  [
    '=SUM(IF(A1:A3>6,1,0))',
    '=SUM(IF([A1:A3]>6,1,0)) =SUM(IF([{5;0;7}>6],1,0)) =SUM([IF({FALSE;FALSE;TRUE},1,0)]) =[SUM({0;0;1})] =1',
  ],
  ['=1+', '=1+'],
])('the steps of %s', (formula, expected) => {
  const steps = stepsOf(formula)
  const marked = steps.map(({ text, span }) =>
    span ? `${text.slice(0, span[0])}[${text.slice(...span)}]${text.slice(span[1])}` : text,
  )
  expect(marked.join(' ')).toBe(expected)
  // The first finished step must also be the last one.
  expect(steps.findIndex(step => step.done)).toBe(steps.length - 1)
})

// Such formulas may stop early, at the limit of steps or of the call stack. A step may then be
// `done` only if it shows the formula as it was written, never with a made-up value.
test.each([
  ['nested a thousand deep', `=${'ABS('.repeat(1000)}A1${')'.repeat(1000)}`],
  ['of 20,000 terms', `=A1${'+A1'.repeat(20_000)}`],
])('a formula %s ends without a result of its own making', (_name, formula) => {
  const steps = stepsOf(formula)
  expect(steps.length).toBeLessThanOrEqual(200)
  expect(steps.filter(({ done, text }) => done && text !== formula)).toEqual([])
})

const FILE = resolve(import.meta.dirname, '../../../../../../shared/files/xlsx/FormulaEvalTestData_Copy.xlsx')

test.runIf(existsSync(FILE))('every formula of a workbook of all functions ends on its value', async () => {
  const book = new Workbook(new Y.Doc())
  loadBookData(book, (await readXlsx(readFileSync(FILE))).book)
  const calc = new Calc(book)
  const cells = book.sheets().flatMap(sheet => calc.formulas(sheet).map(at => ({ sheet, ...at })))
  const wrong = cells.flatMap(({ sheet, r, c }) => {
    const formula = sheet.cell(r, c)!.f!
    const ends = evaluateSteps(calc, sheet, r, c).at(-1)!.text
    // The steps of a formula that spills end on the whole array, while its cell holds just the
    // first element, so the block is compared instead.
    const block = calc.spillsOf(sheet).find(({ range }) => range.top === r && range.left === c)
    const value = valueText(block?.rows ?? calc.value(sheet, r, c))
    // Random numbers and the time differ from one calculation to the next, so their formulas are
    // passed over.
    return /RAND|NOW/.test(formula) || ends === `=${value}` ? [] : `${formula}: ${ends}, not ${value}`
  })
  // Without this, a file that loaded with no formulas would pass.
  expect(cells.length).toBeGreaterThan(1000)
  expect(wrong).toEqual([])
})
