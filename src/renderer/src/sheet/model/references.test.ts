/*
 * These tests pin down how formula text is rewritten when cells, sheets, tables or names change.
 * Most are tables of a formula, the change made to it and the text expected, compared character
 * for character, so spelling and spacing that no change concerns must survive. Small helpers fill
 * in the fixed arguments for shifts and block moves. Only the test of hidden names builds a
 * workbook; the others work on strings alone.
 */
import { describe, expect, test } from 'vitest'
import { bookOf } from '../testing/books'
import { findName, nameKey, setNames, validName } from './names'
import {
  followMove,
  formulaParams,
  formulaRefs,
  moveFormula,
  renameSheetIn,
  renameTableIn,
  shiftFormula,
} from './references'

// Bounds with a $ stay and the others move; A1 moved up would get row -1, hence #REF!. A:A has no
// row bound, so moving down leaves it. A moved reference is written anew in capitals, while sum
// keeps its typed letters.
test.each([
  ['=A1+$B$1+B$2+$C3', 2, 1, '=B3+$B$1+C$2+$C5'],
  ['=A1', -1, 0, '=#REF!'],
  ['=A:A', 1, 0, '=A:A'],
  ['=A:A', 0, 1, '=B:B'],
  ['=Sheet2!A1', 0, 1, '=Sheet2!B1'],
  ['=sum(a1)', 1, 0, '=sum(A2)'],
  ['="A1"&A1&Rate', 1, 0, '="A1"&A2&Rate'],
  ['=SUM(A1،B1)+١', 1, 0, '=SUM(A2،B2)+١'],
  ['=ورقة١!A1', 1, 0, '=ورقة١!A2'],
  ['=A1+"', 1, 0, '=A2+"'],
])('%s copied %i down and %i across reads %s', (formula, rows, cols, expected) => {
  expect(moveFormula(formula, rows, cols)).toBe(expected)
})

/**
 * `at` counts from zero and a negative `count` deletes. With `onSheet` false, a reference without
 * a sheet's name is not taken for one to Sheet1.
 */
const shift = (formula: string, at: number, count: number, onSheet = true, what: 'rows' | 'cols' = 'rows') =>
  shiftFormula(formula, 'Sheet1', onSheet, { axis: what, at, count })

describe('formulas follow rows and columns', () => {
  // Inserting 3 at 2 pushes row 3 to row 6, but a range that ends in row 2 does not grow. Deleting
  // 2 there removes rows 3 and 4, so A3 is lost and $A$6 becomes $A$4.
  test.each([
    ['=SUM(A1:A5)', 2, 3, '=SUM(A1:A8)'],
    ['=A3', 2, 3, '=A6'],
    ['=A2', 2, 3, '=A2'],
    ['=SUM(A1:A2)', 2, 3, '=SUM(A1:A2)'],
    ['=SUM(A1:A5)', 2, -2, '=SUM(A1:A3)'],
    ['=A3+1', 2, -2, '=#REF!+1'],
    ['=$A$6', 2, -2, '=$A$4'],
    ['=Sheet2!A5', 0, 1, '=Sheet2!A5'],
    ['=sheet1!A5', 0, 1, '=sheet1!A6'],
    ['=[1]Sheet1!A5', 0, 1, '=[1]Sheet1!A5'],
    ['=SUM(Sheet1:Sheet3!A5)', 0, 1, '=SUM(Sheet1:Sheet3!A5)'],
    ['=SUM(Sheet0:Sheet1!A5)', 0, 1, '=SUM(Sheet0:Sheet1!A5)'],
    ['=SUM(A:A)+SUM(2:3)', 1, 1, '=SUM(A:A)+SUM(3:4)'],
  ])('%s, at %i by %i, reads %s', (formula, at, count, expected) => {
    expect(shift(formula, at, count)).toBe(expected)
  })

  test('only on the sheet that they name', () => {
    expect(shift('=A5+Sheet1!A5', 0, 1, false)).toBe('=A5+Sheet1!A6')
    // 1:1 has no column bounds, so a shift of columns passes it by.
    expect(shift('=B1+1:1', 1, 1, true, 'cols')).toBe('=C1+1:1')
  })
})

// Whole names are compared, so Data1 stays; a run of sheets keeps one pair of quotes around both
// ends.
test.each([
  ["=Data!A1+'Data'!B2+data!Rate", "='My Data'!A1+'My Data'!B2+'My Data'!Rate"],
  ['="Data!A1"&Data1!A1', '="Data!A1"&Data1!A1'],
  ["=SUM('Data:Last'!A1)", "=SUM('My Data:Last'!A1)"],
])('a renamed sheet: %s reads %s', (formula, expected) => {
  expect(renameSheetIn(formula, 'Data', 'My Data')).toBe(expected)
})

test('a renamed table keeps its columns', () => {
  expect(renameTableIn('=SUM(table1[Sales])+Table11[x]+Table1', 'Table1', 'مبيعات')).toBe(
    '=SUM(مبيعات[Sales])+Table11[x]+مبيعات',
  )
})

test('references are found with their places', () => {
  const formula = "=SUM('My S'!A1:B2,Rate)"
  const found = formulaRefs(formula, true)
  expect(found.map(({ start, end }) => formula.slice(start, end))).toEqual(["'My S'!A1:B2", 'Rate'])
  expect(formulaRefs(formula, false)).toHaveLength(1)
})

test.each(['Sales', '_tmp', 'ضريبة', 'Q1.Total', '\\x', 'R', 'a'.repeat(255)])('%s is a name', name => {
  expect(validName(name)).toBe(true)
})

// With 255 letters accepted above, 256 marks the limit from the other side.
test.each(['A1', 'XFD1', 'R1C1', 'rc', 'true', '1st', 'two words', 'أ،ب', '', 'a'.repeat(256)])(
  '%s is none',
  name => {
    expect(validName(name)).toBe(false)
  },
)

test('a name of the sheet hides one of the workbook', () => {
  const { book, sheet } = bookOf()
  const other = book.addSheet('Other')
  setNames(book, {
    Rate: { ref: '=1' },
    [nameKey('rate', other)]: { ref: '=2', scope: other },
    [nameKey('Own', other)]: { ref: '=3', scope: other },
  })
  expect(findName(book, 'RATE', sheet.id)?.ref).toBe('=1')
  expect(findName(book, 'RATE', other)).toMatchObject({ ref: '=2', name: 'rate' })
  expect(findName(book, 'own', sheet.id)).toBeNull()
})

test('LET and LAMBDA bring in names', () => {
  // A call's own names come before those of calls nested in it, so f precedes y.
  expect(formulaParams('=LET(x,1,f,LAMBDA(y,x+y),f(2))')).toEqual(['x', 'f', 'y'])
  expect([formulaParams('=OUTLET(x)'), formulaParams('=LET(x')]).toEqual([[], []])
})

describe('a range after the last of its columns went between the others, in front of them, or away', () => {
  // The block is E1:E9, and `moved` takes it to columns D, A and H in turn.
  const move = { from: 'S', to: 'S', block: { top: 0, left: 4, bottom: 8, right: 4 }, rows: 0 }
  const moved = (formula: string, columns?: 'whole') =>
    [-1, -4, 3].map(cols => followMove(formula, 'S', 'S', { ...move, cols, columns }))

  // At D the column is still inside B:E, at A it touches the remaining B:D and widens the range,
  // and at H a gap separates them.
  test.each([
    ['=SUM(B2:E2)', '=SUM(A2:E2)'],
    ['=MAX(1,B2:E1000)', '=MAX(1,A2:E1000)'],
    ['=SUM(B:E)', '=SUM(A:E)'],
  ])('%s has it as long as it is beside them', (formula, wider) => {
    expect(moved(formula, 'whole')).toEqual([formula, wider, formula])
  })

  // Widening B:E to A:E would make column 2 of the lookup another column.
  test.each(['=VLOOKUP(H2,B2:E9,2,0)', '=SUM(INDEX(B2:E9,1,2))', '=SUMPRODUCT((B2:E2),$B$1:$E$1)'])(
    '%s counts its columns, and stays',
    formula => {
      expect(moved(formula, 'whole')).toEqual([formula, formula, formula])
    },
  )

  test('a figure that leaves its column by itself is no longer summed', () => {
    expect(moved('=SUM(B2:E2)')).toEqual(['=SUM(B2:E2)', '=SUM(B2:E2)', '=SUM(B2:E2)'])
  })
})
