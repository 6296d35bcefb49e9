/*
 * Finding and replacing inside formulas is tested on one cell, A1, in a workbook that also has
 * sheets, names and a table to refer to. Each case builds that workbook anew, searches the
 * formulas, replaces what was found in A1 and reports three things: whether anything was found,
 * the formula afterwards, and how many hits were left as they were. The first table holds texts
 * that are found, whether or not the replacement is accepted; the second holds texts that are mere
 * pieces of an address, name or number and must not be found.
 */
import { describe, expect, test } from 'vitest'
import { bookOf, CALC as calc, put, typedIn } from '../testing/books'
import { parseRange } from './address'
import { findAll, replaceIn } from './find'
import { setNames } from './names'

/** A workbook with the sheets Sheet1, SNB, "Jan 2025", "Feb 2025" and البنك, the names Rate and Rate2, and the table Sales. */
function open(formula: string) {
  // The formula stands in A1 and the table's titles in row 3, so that Rate is A4 with the value 1.
  const { book, sheet } = bookOf([[formula], [], ['Net', 'Net 2025', 'Gross'], [1, 2, 3], [4, 5, 6]])
  for (const name of ['SNB', 'Jan 2025', 'Feb 2025', 'البنك', 'المصرف'])
    put(book, book.sheet(book.addSheet(name))!, [[7]])
  setNames(book, { Rate: { ref: '=Sheet1!$A$4' }, Rate2: { ref: '=Sheet1!$B$4' } })
  const range = parseRange('A3:C5')!
  sheet.tables.set('t', { name: 'Sales', range, style: 'green', header: true, totals: false, banded: true })
  return { book, sheet }
}

function replaced(formula: string, find: string, by: string) {
  const { book, sheet } = open(formula)
  const opts = { matchCase: false, whole: false, inFormulas: true, allSheets: false, sheet }
  // Row 0 alone is kept: a search for "Net" also finds the title in A3, which would be replaced as
  // well.
  const hits = findAll(book, calc, find, opts).filter(({ r }) => !r)
  const { left } = replaceIn(book, calc, hits, find, by, opts)
  return [hits.length > 0, typedIn(sheet)[0][0], left.length]
}

describe('replacing in a formula', () => {
  test.each([
    ['=A1*2', 'a1', 'B1', '=B1*2'],
    ['=SUM(A1:A10)+AA1+$A$1+Sheet1!A1', 'A1', 'A2', '=SUM(A2:A10)+AA1+$A$1+Sheet1!A2'],
    ['=F2100+12100+2100', '2100', '9100', '=F2100+12100+9100'],
    ['=F2100+٢١٠٠', '2100', '9100', '=F2100+9100'],
    ['="INV-02100"&F2100', '2100', '9100', '="INV-09100"&F2100'],
    ['=COUNTIF(C:C,"SNB")', 'SNB', 'Ahli', '=COUNTIF(C:C,"Ahli")'],
    ["='Jan 2025'!A1+2025", '2025', '25', null],
    ["='Jan 2025'!A1", 'Jan', 'Feb', "='Feb 2025'!A1"],
    ['=البنك!A1', 'البنك', 'المصرف', '=المصرف!A1'],
    ['=SNB!A1', 'SNB', 'Ahli', null],
    ['=INDIRECT("SNB!A1")', 'SNB', 'Ahli', null],
    ['=Rate*Rate2', 'Rate', 'Rate2', '=Rate2*Rate2'],
    ['=Rate*2', 'Rate', 'Tax', null],
    ['=SUM(Sales[Net])+SUM(Sales[Net 2025])', 'Net', 'Gross', '=SUM(Sales[Gross])+SUM(Sales[Net 2025])'],
    ['=SUM(Sales[Net])', 'Net', 'Total', null],
    ['=SUM(Sales[Net])', 'Sales', 'Purchases', null],
    ['=SUM(A4:A5)', 'SUM', 'MAX', '=MAX(A4:A5)'],
    ['=SUM(A4:A5)', 'SUM', 'SUMME', null],
    ['=SUM(A4:A5)', ')', '', null],
    ['=LET(x,2,x*A4)', 'x', 'y', '=LET(y,2,y*A4)'],
    ['=Oops!A1+1', 'Oops', 'SNB', '=SNB!A1+1'],
    ['=Oops!A1+1', '1', '2', '=Oops!A1+2'],
    ['=A4+A5', '=', '#', '#A4+A5'],
  ])('%s: "%s" by "%s"', (formula, find, by, expected) => {
    // A null means that the hit is refused: '=SNB!A1' by "Ahli" names no sheet of the workbook, so
    // the formula stays and one hit is left.
    expect(replaced(formula, find, by)).toEqual([true, expected ?? formula, expected ? 0 : 1])
  })

  test.each([
    ['=F2100+12100+1.5', '5'],
    ['=A$49+$B$49', '49'],
    ['=B2*A$5', '$5'], // a price
    ['=SNB!A1', 'N'],
    ["='Jan 2025'!A1", 'Ja'],
    ['=Rate2', 'Rate'],
    ['=SUM(Sales[Net 2025])', '2025'],
    ['=SUMIFS(A:A,B:B,1)', 'IF'],
  ])('%s does not hold "%s"', (formula, find) => {
    // Nothing is found, so nothing counts as left either: the 5 of 1.5 and the IF of SUMIFS lie
    // inside a longer piece.
    expect(replaced(formula, find, 'x')).toEqual([false, formula, 0])
  })
})
