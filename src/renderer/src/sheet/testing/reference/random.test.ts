// Random calls, worked out here and by LibreOffice: they agree, but where a row of the table below says why not.

import { expect, test } from 'vitest'
import { Calc } from '../../calc/calc'
import { isError } from '../../calc/values'
import { cellName } from '../../model/address'
import { bookOf, type Typed } from '../books'
import { randomFrom } from '../random'
import { calculated, workbookFile } from './libreOffice'
import { HEIGHT, RANDOM_CELLS, randomCalls } from './randomCalls'

type Result = string | number | boolean

interface Difference {
  formula: string
  ours: Result
  theirs: Result
  /** What another formula gives here. */
  ask(formula: string): Result
}

/**
 * The first row that explains a difference is the one that counts. Each row has to explain at
 * least one, so a row whose cases are all taken by rows above it makes the test fail.
 */
const ON_PURPOSE: readonly (readonly [why: string, explains: (difference: Difference) => boolean])[] = [
  [
    'a lookup of a text finds no number, as "=" does not; the reference reads the text as one',
    ({ formula }) =>
      /LOOKUP|MATCH/.test(formula) && /"(?:20|0501234567|1e3|2024-03-15)"|\bI[369]\b/.test(formula),
  ],
  [
    'a number as a condition is also met by the text that spells it, such as the "20" in C3',
    ({ formula }) =>
      /IFS?\(/.test(formula) && /\b[AC][1-3]:C\d+,(?:I2\b|20\b|\{[^}]*(?<!")\b20\b)/.test(formula),
  ],
  [
    'numbers in an array are found as "=" compares them; the reference does that only in cells',
    ({ formula, ours, theirs, ask }) =>
      formula.includes('0.1+0.2,CHOOSE') &&
      theirs === '#N/A' &&
      ours === ask(formula.replace('0.1+0.2', '0.3')),
  ],
  [
    'a rate that there is not is #NUM!, and in the reference #N/A',
    ({ formula, ours, theirs }) => /^(?:RATE|X?IRR)\(/.test(formula) && ours === '#NUM!' && theirs === '#N/A',
  ],
  [
    'the reference finds no rate above -100 %, and the payments do come to nothing at ours',
    ({ formula, ours, theirs, ask }) => {
      // The first argument, either an array in braces or all up to a comma or bracket:
      // "IRR(G1:G9,0.5)" gives "G1:G9". Our rate is then put into NPV, which has to come to nearly
      // 0. An error there becomes NaN and explains nothing.
      const payments = /^IRR\((\{.*\}|[^,)]*)/.exec(formula)?.[1]
      const hasFailed = typeof theirs !== 'number' || theirs <= -1
      return !!payments && hasFailed && Math.abs(Number(ask(`NPV(${ours},${payments})`))) < 1e-6
    },
  ],
]

/**
 * Texts, errors and truth values have to be equal. Numbers may differ by 1e-7 up to a size of 1,
 * and in proportion above it: by 0.0001 at 1000.
 */
function isSame(ours: Result, theirs: Result): boolean {
  if (typeof ours !== 'number' || typeof theirs !== 'number') return ours === theirs
  return Math.abs(ours - theirs) <= 1e-7 * Math.max(1, Math.abs(theirs))
}

test('random calls agree with the reference', { timeout: 240_000 }, async () => {
  // Each seed gives its own run of calls. A plain call is doubled, so that from here on each is a
  // pair of our formula and theirs.
  const calls = [1, 2]
    .flatMap(seed => randomCalls(randomFrom(seed), 40))
    .map(call => (typeof call === 'string' ? [call, call] : call))
  // The formulas follow below the cells in column A, the first in row 13. Ranges end at row 12 at
  // the latest, so no formula reads another one.
  const rows: (readonly Typed[])[] = [...RANDOM_CELLS, ...calls.map(([, theirs]) => [`=${theirs}`])]
  const reference = await calculated(workbookFile(rows))
  const { book, sheet } = bookOf(RANDOM_CELLS)
  const calc = new Calc(book)
  const ask = (formula: string): Result => {
    // Ours are all worked out at A13, just below the cells, without being written into the book.
    // An empty result counts as 0.
    const value = calc.evalAt(`=${formula}`, sheet, HEIGHT, 0)
    return isError(value) ? value.message : (value ?? 0)
  }
  const unused = new Set(ON_PURPOSE.map(([why]) => why))
  const unexplained = calls.flatMap(([formula], i) => {
    // The place in the list leads to the cell of the reference: call 0 stands in A13, call 1 in
    // A14.
    const [ours, theirs] = [ask(formula), reference.get(cellName(HEIGHT + i, 0)) ?? '']
    if (isSame(ours, theirs)) return []
    const reason = ON_PURPOSE.find(([, explains]) => explains({ formula, ours, theirs, ask }))
    if (reason) unused.delete(reason[0])
    return reason ? [] : [`${formula} gives ${ours}, not ${theirs}`]
  })
  // Differences are checked first, as the list of unused rows says little while some are
  // unexplained.
  expect(unexplained).toEqual([])
  expect([...unused]).toEqual([])
})
