/*
 * Takes the code of a field through switchesIn and then shownWith, as a merge does, and compares
 * the text that comes out. Texts that are no amount or date come back as they were, and empty ones
 * stay empty.
 */
import { expect, test } from 'vitest'
import { shownWith, switchesIn } from './fieldSwitches'

// Of three forms the second brings its own sign, so -1200 gives (1,200) without a minus.
test.each([
  ['MERGEFIELD Amount \\# "£#,##0.00" \\* MERGEFORMAT', '1250.5', '£1,250.50'],
  ['MERGEFIELD Amount \\# #,##0.00', '1,250.5', '1,250.50'],
  ['MERGEFIELD Amount \\# "0.0#"', '84', '84.0'],
  ['MERGEFIELD Amount \\# "000"', '7', '007'],
  ['MERGEFIELD Amount \\# "#,##0;(#,##0);none"', '-1200', '(1,200)'],
  ['MERGEFIELD Amount \\# "#,##0;(#,##0);none"', '0', 'none'],
  ['MERGEFIELD Amount \\# "0.00"', '-3', '-3.00'],
  ['MERGEFIELD Amount \\# "0.00"', 'to be agreed', 'to be agreed'],
  ['MERGEFIELD Amount \\# "0.00"', '', ''],
  ['MERGEFIELD Name \\* Upper', 'Anna', 'ANNA'],
  ['MERGEFIELD Name \\* Caps', "o'neil smith", "O'neil Smith"],
  ['MERGEFIELD "Second Line" \\b "c/o " \\f ","', 'Mill House', 'c/o Mill House,'],
  ['MERGEFIELD "Second Line" \\b "c/o "', '', ''],
  ['MERGEFIELD Name', 'Anna', 'Anna'],
  ['MERGEFIELD End \\@ "dddd, d MMMM yyyy"', '30 Oct 2027', 'Saturday, 30 October 2027'],
  ['MERGEFIELD End \\@ dd/MM/yy', '2027-09-01', '01/09/27'],
  [`MERGEFIELD End \\@ "DD/MM/YYYY 'Day'"`, '2027-09-01', '01/09/2027 Day'],
  [`MERGEFIELD End \\@ "d 'day of' MMM"`, '1 Sep 2027', '1 day of Sep'],
  ['MERGEFIELD End \\@ "d MMMM"', 'open', 'open'],
  ['MERGEFIELD End \\@ "d MMMM"', '', ''],
])('%s of "%s" shows "%s"', (code, value, shown) => {
  // Side 'ltr' has the names of days and months written in English.
  expect(shownWith(value, switchesIn(code), { side: 'ltr' })).toBe(shown)
})
