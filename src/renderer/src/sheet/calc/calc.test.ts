/*
 * Checks the evaluator from outside: each test builds a small workbook, lets a Calc work on it,
 * edits the workbook and compares what the cells show before and after. The Calc usually stays the
 * same across the edits, so a result that was kept too long fails the test. Errors are compared by
 * their text. The tests of single formulas share one workbook and one Calc, and some of them write
 * to H9 and H10, so a new case there should not rely on these cells being empty.
 */
import { describe, expect, test, vi } from 'vitest'
import { key, parseRange } from '../model/address'
import { namesOf, setNames } from '../model/names'
import { renameSheet, shiftLines } from '../model/positions'
import type { CellRecord } from '../model/records'
import type { Sheet, Workbook } from '../model/workbook'
import { bookOf, put, type Typed } from '../testing/books'
import { Calc } from './calc'
import { type FormulaNode, parseFormula } from './formula'
import { isError, Ref } from './values'

/**
 * An error becomes its message, such as #REF!, so that errors and ordinary values can stand side
 * by side in one expected list.
 */
const plain = (value: unknown) => (isError(value) ? value.message : value)

function at(calc: Calc, sheet: Sheet, cell: string): unknown {
  const { top, left } = parseRange(cell)!
  return plain(calc.value(sheet, top, left))
}

function type(book: Workbook, sheet: Sheet, cell: string, typed: Typed): void {
  const { top, left } = parseRange(cell)!
  // null has to clear the cell through setCell; anything else, be it a value, a formula or a whole
  // record, goes through put as a block of one cell.
  if (typed === null) book.setCell(sheet, top, left, null)
  else put(book, sheet, [[typed]], top, left)
}

/** What a range shows, row by row. */
function block(calc: Calc, sheet: Sheet, range: string): unknown[][] {
  const { top, left, bottom, right } = parseRange(range)!
  return Array.from({ length: bottom - top + 1 }, (_, r) =>
    Array.from({ length: right - left + 1 }, (__, c) => plain(calc.value(sheet, top + r, left + c))),
  )
}

// The references are written as seen from A1 and wrap round the sheet's edges: XFD1 is one column
// to the left, XFB1048576 three columns left and one row up. So Left in C1 means B1 and gives
// 1+10=11, and Above in E3 means B2 and gives 20. SoFar in D3 adds A1 to A3, 1+2+4=7. Here has no
// sheet before its "!" and reads the sheet that uses it.
test('a defined name without $ counts from the cell that uses it, whatever moves', () => {
  const { book, sheet } = bookOf([
    [1, 10, '=First+Left'],
    [2, 20, '=First+Left'],
    [4, 40, '=First+Left', '=SoFar', '=Above', '=COLUMN(Same)'],
  ])
  const other = book.sheet(book.addSheet('Other'))!
  put(book, other, [[5, '=Here'], ['=First']])
  setNames(book, {
    First: { ref: '=Sheet1!$A1' },
    Left: { ref: 'Sheet1!XFD1' },
    Above: { ref: '=Sheet1!XFB1048576' },
    SoFar: { ref: '=SUM(Sheet1!$A$1:$A1)' },
    Same: { ref: '=Sheet1!A:A' },
    Here: { ref: '=!$A$1' },
  })
  const calc = new Calc(book)
  expect([block(calc, sheet, 'C1:C3'), block(calc, sheet, 'D3:F3')]).toEqual([
    [[11], [22], [44]],
    [[7, 20, 6]],
  ])
  expect(block(calc, other, 'A1:B2')).toEqual([
    [5, 5],
    [2, null],
  ])
  // A row and a column go in before everything. The $ parts of the names move along, $A1 becoming
  // $B1 and $A$1 becoming $B$2, while the parts without $ stay, since they only count distances.
  // The values therefore remain, except for COLUMN(Same), which is now in column G and gives 7.
  shiftLines(book, sheet, { axis: 'rows', at: 0, count: 1 })
  shiftLines(book, sheet, { axis: 'cols', at: 0, count: 1 })
  renameSheet(book, sheet, 'ورقة 1')
  expect([block(calc, sheet, 'D2:D4'), block(calc, sheet, 'E4:G4')]).toEqual([
    [[11], [22], [44]],
    [[7, 20, 7]],
  ])
  expect(Object.values(namesOf(book)).map(({ ref }) => ref)).toEqual([
    "='ورقة 1'!$B1",
    "'ورقة 1'!XFD1",
    "='ورقة 1'!XFB1048576",
    "=SUM('ورقة 1'!$B1:$B$2)",
    "='ورقة 1'!A:A",
    '=!$A$1',
  ])
  // Deletes column B, the one that First points to with its $, so the formula, now in C2, has lost
  // its reference.
  shiftLines(book, sheet, { axis: 'cols', at: 1, count: -1 })
  expect(plain(calc.value(sheet, 1, 2))).toBe('#REF!')
})

describe('one formula', () => {
  const { book, sheet } = bookOf([
    [1, 2, 3],
    [4, null, 6],
    ['a', 'b', true],
  ])
  const other = book.sheet(book.addSheet('Sheet2'))!
  book.addSheet('Sheet3')
  put(book, other, [[10], [20]])
  setNames(book, {
    Rate: { ref: '=Sheet1!$A$2' },
    [`Rate@${other.id}`]: { ref: '=7', scope: other.id },
    Loop: { ref: '=Loop+1' },
    Twice: { ref: '=LAMBDA(x,x*2)' },
    Block: { ref: 'Sheet1!$A$1:$B$2' },
  })
  const calc = new Calc(book)

  // Some pairs hang on small differences. A comma is a decimal sign in 7*0,5 beside semicolons,
  // and in (1,5+SUM(1,5))*2 it is one outside SUM but separates arguments inside: (1.5+6)*2=15. In
  // =1,250*2 it is neither and gives #NAME?. Rate means A2, hence 4, but Sheet2!Rate takes the
  // name scoped to Sheet2, hence 7. Sheet1:Sheet3!A1 has no single value, yet SUM adds 1, 10 and
  // an empty cell to 11.
  test.each([
    ['=B2', null],
    ['=B2+0', 0],
    ['=Sheet9!A1', '#REF!'],
    ['=Sheet1:Sheet3!A1', '#REF!'],
    ['=SUM(Sheet1:Sheet3!A1)', 11],
    ['=[1]Sheet1!A1', '#REF!'],
    ['=#FIELD!', '#VALUE!'],
    ["=SUM('Old sheet'!#REF!,1)", '#REF!'],
    ['=TEXT(TRUE,"0;;;<@>")', '<TRUE>'],
    ['=DATE(YEAR(G9),MONTH(G9),1)', 1],
    ['=#N/A', '#N/A'],
    ['=A1+', '#NAME?'],
    ['=FOO(1)', '#NAME?'],
    ['=LAMBDA(x,x+1)', '#CALC!'],
    ['=LAMBDA(x,x+1)(2)', 3],
    ['=LAMBDA(x,x)(1,2)', '#VALUE!'],
    ['=LAMBDA(a,b,a+b)(1)', '#VALUE!'],
    ['=LET(f,LAMBDA(n,IF(n<2,1,n*f(n-1))),f(5))', 120],
    ['=@B1:B5', '#VALUE!'],
    ['=@B1:B12', null],
    ['=@A8:C8', '#VALUE!'],
    ['=NA()+#REF!', '#N/A'],
    ['=SUM(A1:C1،1)', 7],
    ['=SUM(A1؛B1;{1;2})&";"', '6;'],
    ['=SUM(7*0,5;{1,2;3,4})', 13.5],
    ['=62,5*38*0,2', 475],
    ['=(1,5+SUM(1,5))*2', 15],
    ['=LAMBDA(x,y,x+y)(1,2)', 3],
    ['=1,250*2', '#NAME?'],
    ['=١+٢٫٥', 3.5],
    ['=٥٠*١٠٪&"٪"', '5٪'],
    ['=Rate', 4],
    ['=Sheet2!Rate', 7],
    ['=Loop', '#REF!'],
    ['=Twice(4)', 8],
    ['=ROWS(Block)', 2],
    ['=SUM(Block)', 7],
    ['=SUM(INDIRECT("Block"))', 7],
    ['=INDIRECT("Nowhere!A1")', '#REF!'],
    ['=SUM(BYROW(A1:C2,Nothing))', '#VALUE!'],
    ['=SUM(BYROW(A1:B2,LAMBDA(r,SUM(r))))', 7],
    ['=IF(TRUE,,2)', 0],
    ['=IF(TRUE,1,1/0)', 1],
    ['=ISREF(IF(TRUE,A1))', true],
    ['=SHEET()', 1],
    ['=SHEET("sheet3")', 3],
    ['=SHEET("none")', '#N/A'],
    ['=SHEETS()', 3],
    ['=CELL("filename")', 'Sheet1'],
    ['=TEXTBEFORE(NA(),"/")', '#N/A'],
    ['=_xlfn._xlws.SORT({2;1})&""', '1'],
    ['=_xlfn.SINGLE(A1:A1)', 1],
    ['=SEQUENCE(0)', null],
  ])('%s', (formula, wanted) => {
    // Row 8 and column 8 are I9, on which the cases with @ depend: B1:B12 crosses row 9 at an
    // empty cell, while B1:B5 does not reach it.
    expect(plain(calc.evalAt(formula, sheet, 8, 8))).toEqual(wanted)
  })

  test('the same name means what each sheet says', () => {
    expect(plain(calc.evalAt('=Rate', other, 8, 8))).toBe(7)
  })

  test('nested a thousand deep, and a sum of thousands of terms', () => {
    const nested = (depth: number) => `=${'ABS('.repeat(depth)}-5${')'.repeat(depth)}`
    expect(plain(calc.evalAt(nested(200), sheet, 8, 8))).toBe(5)
    // Only some error is asked for here: what matters is that too deep a nesting ends as a value
    // of the formula and does not throw out of evalAt.
    expect(plain(calc.evalAt(nested(5000), sheet, 8, 8))).toMatch(/^#/)
    expect(plain(calc.evalAt(`=${'('.repeat(1000)}5${')'.repeat(1000)}`, sheet, 8, 8))).toBe(5)
    expect(plain(calc.evalAt(`=0${'+1'.repeat(4000)}`, sheet, 8, 8))).toBe(4000)
    // The function calls itself without end. console.error is muted while H9 is read and restored
    // at once, so that later tests report as usual.
    const quiet = vi.spyOn(console, 'error').mockImplementation(() => undefined)
    type(book, sheet, 'H9', '=LET(f,LAMBDA(n,f(n+1)),f(1))')
    expect(at(calc, sheet, 'H9')).toBe('#VALUE!')
    quiet.mockRestore()
  })

  test('a formula without end gives #NUM!, and the next one is worked out', { timeout: 300_000 }, () => {
    // Each call makes two more, so f(50) would end in 2^50 calls, though it is never more than
    // about 50 deep. The IFERROR within H9 must not turn the stop into 0; H9 itself shows #NUM!.
    // H10, which is asked first, can catch that error and still call a LAMBDA: 0+2=2.
    type(book, sheet, 'H9', '=IFERROR(LET(f,LAMBDA(n,IF(n,f(n-1)+f(n-1),1)),f(50)),0)')
    type(book, sheet, 'H10', '=IFERROR(H9,0)+LAMBDA(x,x)(2)')
    expect([at(calc, sheet, 'H10'), at(calc, sheet, 'H9')]).toEqual([2, '#NUM!'])
  })

  // Nested repeats and long runs of wildcards let a backtracking search try an enormous number of
  // ways before it fails; #VALUE! is the agreed answer for giving up.
  test.each([
    ['=REGEXTEST(REPT("a",40),"^(a+)+$x")'],
    ['=SEARCH(REPT("a*",60)&"b",REPT("a",30000))'],
    ['=REGEXREPLACE(REPT("ab",9000),"(a|b|ab)*c","")'],
  ])('a pattern that would never end does: %s', formula => {
    expect(plain(calc.evalAt(formula, sheet, 8, 8))).toBe('#VALUE!')
  })
})

test('a formula that names an empty cell holds 0 for whoever reads it; a plus keeps a text', () => {
  // Z9 is empty, but A1 holds a real 0: it is counted as a number, differs from "" and has the
  // length 1 of the text "0".
  const { book, sheet } = bookOf([['=Z9', '=COUNT(A1)', '=A1=""', '=LEN(A1)', '=+"x"']])
  expect(block(new Calc(book), sheet, 'A1:E1')).toEqual([[0, 1, false, 1, 'x']])
})

describe('many formulas', () => {
  test('a balance through 100,000 rows is read from its end', () => {
    const rows = 100_000
    const { book, sheet } = bookOf()
    book.transact(() => {
      // Row r names the cell above it, since A1 notation counts from 1 and r from 0. Each cell
      // thus holds r+1, and the last one can only be known after all the others, a chain far too
      // long for one nested call per cell.
      for (let r = 0; r < rows; r++) sheet.cells.set(key(r, 0), { f: r ? `=A${r}+1` : '=1' })
      // And one that only runs through references found while it is worked out.
      for (let r = 0; r < 5000; r++) sheet.cells.set(key(r, 1), { f: r ? `=OFFSET(B${r + 1},-1,0)+1` : '=1' })
    })
    const calc = new Calc(book)
    expect(calc.value(sheet, rows - 1, 0)).toBe(rows)
    expect(calc.value(sheet, 4999, 1)).toBe(5000)
    // The start goes from 1 to 11, so the far end must rise by exactly 10; the change has to
    // spread through the whole chain.
    type(book, sheet, 'A1', 11)
    expect(calc.value(sheet, rows - 1, 0)).toBe(rows + 10)
  })

  test('all cells of a circle show 0, also of one of 10,000, and others count with that', () => {
    // A1 reads itself, B1 and C1 read each other, and A2, B2 and C2 form a ring. D1 and D2 only
    // look at circles without being part of one, so they count with zeros: 0+5 and 0+1.
    const { book, sheet } = bookOf([
      ['=A1+1', '=C1+1', '=B1+1', '=C1+5'],
      ['=B2+C2', '=A2+1', '=B2+7', '=SUM(A1:C2)+1'],
    ])
    book.transact(() => {
      for (let r = 0; r < 10_000; r++) sheet.cells.set(key(r, 4), { f: `=E${r || 10_000}+1` })
    })
    const calc = new Calc(book)
    expect(['A1', 'B1', 'C1', 'D1', 'A2', 'B2', 'C2', 'D2'].map(cell => at(calc, sheet, cell))).toEqual([
      0, 0, 0, 5, 0, 0, 0, 1,
    ])
    expect([0, 4999, 9998, 9999].map(r => calc.value(sheet, r, 4))).toEqual([0, 0, 0, 0])
    // A typed 3 opens the ring in row 2: B2 is 3+1=4, C2 is 4+7=11, and D2 adds 3, 4, 11 and 1 to
    // 19.
    type(book, sheet, 'A2', 3)
    expect(['B2', 'C2', 'D2'].map(cell => at(calc, sheet, cell))).toEqual([4, 11, 19])
  })

  test('only chance and the clock change without a reason, and nothing in manual mode', () => {
    const { book, sheet } = bookOf([['=RAND()', '=A2', '=NOW()'], [5]])
    const calc = new Calc(book)
    const first = at(calc, sheet, 'A1')
    expect(at(calc, sheet, 'A1')).toBe(first)
    // F9 has nothing to do with RAND, but any edit in automatic mode draws a new number, while
    // merely reading A1 again does not.
    type(book, sheet, 'F9', 1)
    const second = at(calc, sheet, 'A1')
    expect(second).not.toBe(first)
    expect(at(calc, sheet, 'B1')).toBe(5)

    book.setProp('calc', 'manual')
    type(book, sheet, 'A2', 6)
    // A formula typed in manual mode has no earlier result to keep, so D1 is worked out with the
    // new A2, 6*2=12, while B1 goes on showing 5.
    type(book, sheet, 'D1', '=A2*2')
    expect(block(calc, sheet, 'A2:A2')).toEqual([[6]])
    expect([at(calc, sheet, 'A1'), at(calc, sheet, 'B1'), at(calc, sheet, 'D1')]).toEqual([second, 5, 12])
    // Forgetting the sheet's results is what brings B1 up to date while the mode is still manual.
    calc.clearSheet(sheet.id)
    expect(at(calc, sheet, 'B1')).toBe(6)
    type(book, sheet, 'A2', 7)
    book.setProp('calc', null)
    expect(at(calc, sheet, 'B1')).toBe(7)
  })

  test('follows names, sheets and their order', () => {
    const { book, sheet } = bookOf([['=Rate*2', '=Late!A1', '=SHEETS()', '=SUM(Late!A:A)']])
    const calc = new Calc(book)
    expect(block(calc, sheet, 'A1:D1')).toEqual([['#NAME?', '#REF!', 1, '#REF!']])
    setNames(book, { Rate: { ref: '=21' } })
    const late = book.sheet(book.addSheet('Late'))!
    // The formulas named Late before it existed. They must find it now, 5 and 5+6=11, and lose it
    // again once the sheet is removed.
    put(book, late, [[5], ['=A1+1']])
    expect(block(calc, sheet, 'A1:D1')).toEqual([[42, 5, 2, 11]])
    book.removeSheet(late.id)
    expect(block(calc, sheet, 'A1:D1')).toEqual([[42, '#REF!', 1, '#REF!']])
  })

  test('typed values are new in the midst of a change', () => {
    const { book, sheet } = bookOf([[1, '=A1']])
    const calc = new Calc(book)
    // Inside the transaction only the typed cell is asked; the formula that reads it is asked
    // after the transaction has ended.
    book.transact(() => {
      type(book, sheet, 'A1', 2)
      expect(at(calc, sheet, 'A1')).toBe(2)
    })
    expect(at(calc, sheet, 'B1')).toBe(2)
  })
})

describe('several values of one formula', () => {
  test('cover empty cells, and give way to what is typed there', () => {
    const { book, sheet } = bookOf([
      ['=C1:D2', null, 1, 2],
      [null, null, null, 4],
      [],
      ['=SUM(A:A)', '=A1#', '=SUM(A1#)'],
    ])
    const calc = new Calc(book)
    // C2 is empty and arrives as 0 in A2, which is why SUM(A1#) in C4 is 1+2+0+4=7.
    expect(block(calc, sheet, 'A1:B2')).toEqual([
      [1, 2],
      [0, 4],
    ])
    expect(calc.spillAt(sheet, 1, 1)).toEqual({ range: parseRange('A1:B2'), r: 0, c: 0 })
    expect([calc.isSpilled(sheet, 0, 0), calc.isSpilled(sheet, 1, 1), calc.isSpilled(sheet, 2, 0)]).toEqual([
      true,
      true,
      false,
    ])
    expect(at(calc, sheet, 'C4')).toBe(7)
    // A text in the way leaves A1 with #SPILL! and no block at all, so A1# has nothing to refer to
    // and C4 becomes #REF!.
    type(book, sheet, 'B2', 'x')
    expect(block(calc, sheet, 'A1:B2')).toEqual([
      ['#SPILL!', null],
      [null, 'x'],
    ])
    expect([at(calc, sheet, 'C4'), calc.spillsOf(sheet).length]).toEqual(['#REF!', 0])
    // A record with only a style holds no value and does not stand in the way, whereas the merged
    // cells below do.
    type(book, sheet, 'B2', { s: { b: true } } as CellRecord)
    expect(at(calc, sheet, 'B2')).toBe(4)
    book.merge(sheet, parseRange('B1:C1')!)
    expect(at(calc, sheet, 'A1')).toBe('#SPILL!')
  })

  test('belong to whole columns, whoever asks first', () => {
    const { book, sheet } = bookOf([
      ['=SUM(C:C)', '=COUNT(C1:C9)', '=SEQUENCE(4)'],
      [],
      [],
      [],
      [],
      ['=XLOOKUP(2,E6:E7,E6:G7)', null, null, null, 1, 5, 6],
      [null, null, null, null, 2, 7, 8],
    ])
    const calc = new Calc(book)
    // A1 is asked before the formulas in C1 and A6, yet it must include what they lay into column
    // C: 1+2+3+4 from the one and 8 from the other, 18 in all and 5 numbers.
    expect(block(calc, sheet, 'A1:B1')).toEqual([[18, 5]])
    expect(block(calc, sheet, 'A6:C6')).toEqual([[2, 7, 8]])
    type(book, sheet, 'C1', '=SEQUENCE(2)')
    expect(block(calc, sheet, 'A1:B1')).toEqual([[11, 3]])
  })

  test('a whole column ends with its sheet, and columns of two sheets go together', () => {
    const { book, sheet } = bookOf([[1], [2], [3]])
    const other = book.sheet(book.addSheet('Other'))!
    put(book, other, [
      ['=Sheet1!A:A', '=SUMPRODUCT(Sheet1!A:A*C:C)', 5],
      [null, '=SUMPRODUCT(Sheet1!A:A,C:C)', 6],
    ])
    const calc = new Calc(book)
    // Sheet1 ends at row 3, so its whole column fills three cells and A4 stays empty. Column C
    // here is shorter, and its missing third value counts as 0: 1*5+2*6=17.
    expect(block(calc, other, 'A1:B4')).toEqual([
      [1, 17],
      [2, 17],
      [3, null],
      [null, null],
    ])
    type(book, sheet, 'A4', 4)
    expect(at(calc, other, 'A4')).toBe(4)
  })

  test('the last row and column end them', () => {
    const { book, sheet } = bookOf()
    // These are the very last row and column, counted from 0; each formula needs one cell more,
    // beyond the edge of the sheet.
    book.setCell(sheet, 1_048_575, 0, { f: '=SEQUENCE(2)' })
    book.setCell(sheet, 0, 16_383, { f: '={1,2}' })
    const calc = new Calc(book)
    expect(plain(calc.value(sheet, 1_048_575, 0))).toBe('#SPILL!')
    expect(plain(calc.value(sheet, 0, 16_383))).toBe('#SPILL!')
  })
})

describe('tables', () => {
  function sales() {
    const { book, sheet } = bookOf([
      ['Item', 'Price', 'Count', 'Sum'],
      ['pen', 2, 3, '=[@Price]*[@Count]'],
      ['ink', 5, 4, '=Sales[[#This Row],[Price]]*Sales[[#This Row],[Count]]'],
      [null, null, null, '=SUBTOTAL(109,D2:D3)'],
      [],
      ['=SUM(Sales[Sum])', '=[@Price]', '=SUBTOTAL(9,B2:B3)', '=SUBTOTAL(109,B2:B3)'],
    ])
    const range = parseRange('A1:D4')!
    sheet.tables.set('t', { name: 'Sales', range, style: 'green', header: true, totals: true, banded: true })
    return { book, sheet, calc: new Calc(book) }
  }

  test('columns go by their titles, this row by its place', () => {
    const { book, sheet, calc } = sales()
    expect(block(calc, sheet, 'D2:D4')).toEqual([[6], [20], [26]])
    // Sales[Sum] leaves the totals row out, otherwise 26 would be counted twice. B6 lies outside
    // the table, so it has no row of its own for @.
    expect(block(calc, sheet, 'A6:B6')).toEqual([[26, '#NAME?']])
    // The titles change places while the formulas stay: Price is now column C and Count column B,
    // so D2 is 3*10=30.
    type(book, sheet, 'B1', 'Count')
    type(book, sheet, 'C1', 'Price')
    type(book, sheet, 'B2', 10)
    expect(at(calc, sheet, 'D2')).toBe(30)
    type(book, sheet, 'C1', 'Other')
    expect(at(calc, sheet, 'D2')).toBe('#NAME?')
    // Titles wander several times without a read in between, and only the final order counts:
    // Price, Count, Sum, Other. D3 then multiplies the text "ink" by 4.
    type(book, sheet, 'D1', 'Price')
    type(book, sheet, 'C1', 'Sum')
    type(book, sheet, 'D1', 'Other')
    type(book, sheet, 'A1', 'Price')
    expect(at(calc, sheet, 'D3')).toBe('#VALUE!')
  })

  test('subtotals leave out filtered rows, and hidden ones when asked', () => {
    const { book, sheet, calc } = sales()
    expect(block(calc, sheet, 'C6:D6')).toEqual([[7, 7]])
    // Row 2 is hidden by hand, which only function 109 heeds: it drops the 2 and keeps 5.
    book.setHidden(sheet, 'rows', [1], true)
    expect(block(calc, sheet, 'C6:D6')).toEqual([[7, 5]])
    // The filter hides row 3, which both functions leave out. 9 still counts the 2 of row 2, and
    // 109 has nothing left.
    book.setSheet(sheet.id, { filter: { range: parseRange('A1:D3')!, criteria: { 0: ['pen'] } } })
    expect(block(calc, sheet, 'C6:D6')).toEqual([[2, 0]])
    type(book, sheet, 'A3', 'pen')
    expect(block(calc, sheet, 'C6:D6')).toEqual([[7, 5]])
  })
})

describe('data tables', () => {
  test('work a formula out with the values of their edges, also one that reads another table', () => {
    const { book, sheet } = bookOf([
      ['=F1*10+F2', 1, 2, null, null, 5],
      [3, '=TABLE(F1,F2)', '=TABLE(F1,F2)', null, null, 6],
      [4, '=TABLE(F1,F2)', '=TABLE(F1,F2)'],
      [null, '=TABLE(F1,F2)'],
    ])
    book.setSheet(sheet.id, { dataTables: [{ range: parseRange('A1:C3')!, rowInput: 'F1', colInput: 'F2' }] })
    const calc = new Calc(book)
    // The top edge stands in for F1 and the left edge for F2, so C3 is 2*10+4=24, while A1 uses
    // the real 5 and 6. B4 lies outside the table's range and gets #REF!.
    expect(block(calc, sheet, 'A1:C4')).toEqual([
      [56, 1, 2],
      [3, 13, 23],
      [4, 14, 24],
      [null, '#REF!', null],
    ])
    type(book, sheet, 'A1', '=F1*100+F2+G1')
    type(book, sheet, 'G1', 0.5)
    expect(block(calc, sheet, 'B2:C3')).toEqual([
      [103.5, 203.5],
      [104.5, 204.5],
    ])
    // Read last, A1 must show the real inputs again, 5*100+6+0.5, with nothing left of the values
    // assumed for the table.
    expect(at(calc, sheet, 'A1')).toBe(506.5)
  })
})

describe('linked data', () => {
  test('answers to its fields in two languages', () => {
    const { book, sheet } = bookOf([
      ['=A2.Price', '=A2.[52 week high]', '=FIELDVALUE(A2,"السعر")', '=A2.Nothing', '=B2.Price', '=A2.الرمز'],
    ])
    const fields = { price: 12.5, yearHigh: 20, ticker: 'ABC' }
    book.setCell(sheet, 1, 0, { v: 'ABC', dt: { type: 'stock', key: 'abc', name: 'ABC', fields, at: 0 } })
    const calc = new Calc(book)
    // An unknown field of a linked cell gives #N/A, while a cell without linked data, B2, gives
    // #VALUE!.
    expect(block(calc, sheet, 'A1:F1')).toEqual([[12.5, 20, 12.5, '#N/A', '#VALUE!', 'ABC']])
    // The shown text stays ABC and only the data behind it changes, which must be enough to renew
    // the formulas.
    book.setCell(sheet, 1, 0, {
      v: 'ABC',
      dt: { type: 'stock', key: 'abc', name: 'ABC', fields: { price: 13 }, at: 1 },
    })
    expect(at(calc, sheet, 'A1')).toBe(13)
  })
})

test('parts of a formula are worked out one by one, for whoever shows how it comes to its result', () => {
  const { book, sheet } = bookOf([[1, 2, 3]])
  const calc = new Calc(book)
  const tree = parseFormula('=SUM(A1:C1)*IF(A1>5,10,2)') as FormulaNode
  const [sum, choice] = tree.arguments
  const place = { sheet, row: 3, col: 0 }
  // A range comes back as a reference, not as values, until deref reads it.
  const range = calc.evaluate(sum.arguments[0], place)
  expect(range).toBeInstanceOf(Ref)
  expect(calc.deref(range)).toEqual([[1, 2, 3]])
  expect(
    [sum, choice.arguments[0], choice, tree].map(node => calc.deref(calc.evaluate(node, place))),
  ).toEqual([6, false, 2, 12])
  expect(calc.resolve('Sheet1!B1:C1', sheet)).toMatchObject({ sheet, range: parseRange('B1:C1') })
  expect([plain(calc.resolve('Nowhere!B1', sheet)), plain(calc.resolve('no range', sheet))]).toEqual([
    '#REF!',
    '#NAME?',
  ])
})

test('pivot tables are read by their data field and items', () => {
  const { book, sheet } = bookOf([
    ['Region', 'Sum of Pay'],
    ['East', 10],
    ['West', 20],
    ['Total', 30],
    ['=GETPIVOTDATA("Pay",A1)', '=GETPIVOTDATA("Pay",A1,"Region","west")', '=GETPIVOTDATA("Pay",F9)'],
  ])
  // The source X1:Y9 is empty and no value fields are listed, so the answers can only come from
  // the cells shown in A1:B4. "west" finds West despite its case, and F9 lies outside the pivot
  // table.
  sheet.pivots.set('p', {
    source: 'X1:Y9',
    name: 'P',
    rows: [0],
    cols: [],
    values: [],
    at: { r: 0, c: 0 },
    out: parseRange('A1:B4')!,
  })
  const calc = new Calc(book)
  expect(block(calc, sheet, 'A5:C5')).toEqual([[30, 20, '#REF!']])
})
