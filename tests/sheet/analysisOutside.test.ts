// The analysis tools against the functions of LibreOffice, to 9 digits.

import { beforeAll, expect, test } from 'vitest'
import { FIRST_VALUES, TOOLS, type ToolTable, toolTable } from '../../src/renderer/src/sheet/analysis'
import { Calc } from '../../src/renderer/src/sheet/calc'
import { parseRange } from '../../src/renderer/src/sheet/model/address'
import { bookOf } from '../../src/renderer/src/sheet/testing/books'
import { randomFrom } from '../../src/renderer/src/sheet/testing/random'
import { calculated, workbookFile } from '../../src/renderer/src/sheet/testing/reference/libreOffice'

// A follows the dates in B and the numbers in C; D is another sample; E and F are A and D with blanks.
const random = randomFrom(7)
/**
 * The same rows go into the file for LibreOffice and into the book of each test, so they are made
 * once. Both sides would differ if the numbers were drawn again.
 */
const DATA = Array.from({ length: 30 }, (_, i) => {
  // The dates rise by 3 with at most 2 added, so no two rows share a date and their order is kept.
  const [day, x] = [46_000 + 3 * i + random.int(0, 2), random.int(0, 500) / 10]
  const [y, other] = [20 + i / 2 + 0.3 * x + random.int(0, 900) / 100, random.int(150, 550) / 10]
  // E is blank at indexes 2, 9, 16 and 23, F at 4, 15 and 26, which leaves 26 and 27 numbers, and
  // 23 complete pairs. The degrees of freedom in the cases rest on this: 30 + 27 - 2 = 55 for A
  // with F, 26 + 27 - 2 = 51 for E with F. Changing the pattern or the row count means changing
  // them too.
  return [y, day, x, other, i % 7 === 2 ? null : y, i % 11 === 4 ? null : other]
})

/**
 * `BC` becomes `B1:C30`; for a single letter the first and last are the same, so `A` gives
 * `A1:A30`.
 */
const rangeOf = (columns: string) => `${columns[0]}1:${columns.at(-1)}30`
const [A, B, BC, D, E, F] = ['A', 'B', 'BC', 'D', 'E', 'F'].map(rangeOf)
/**
 * `LINEST` lists its coefficients from the last variable to the first, with the intercept at the
 * end. For `BC`, column 1 is therefore C, column 2 is B and column 3 the intercept. Row 2 holds
 * the standard errors, row 3 starts with R², row 4 with F, and row 5 has the two sums of squares.
 */
const linest = (x: string, row: number, col: number) => `INDEX(LINEST(${A},${x},TRUE,TRUE),${row},${col})`

/** The tool, its ranges, and for cells of its table the formulas that should give the same. */
const CASES: [keyof typeof TOOLS, string, string, Record<string, string>][] = [
  [
    'regression',
    A,
    BC,
    {
      B5: linest(BC, 3, 1),
      B6: `1-(1-${linest(BC, 3, 1)})*29/27`,
      B7: linest(BC, 3, 2),
      C12: linest(BC, 5, 1),
      E12: linest(BC, 4, 1),
      F12: `FDIST(${linest(BC, 4, 1)},2,27)`,
      C13: linest(BC, 5, 2),
      C14: `DEVSQ(${A})`,
      B17: linest(BC, 1, 3),
      C17: linest(BC, 2, 3),
      B18: linest(BC, 1, 2),
      C18: linest(BC, 2, 2),
      B19: linest(BC, 1, 1),
      E19: `TDIST(${linest(BC, 1, 1)}/${linest(BC, 2, 1)},27,2)`,
      F19: `${linest(BC, 1, 1)}-TINV(0.05,27)*${linest(BC, 2, 1)}`,
    },
  ],
  [
    'regression',
    A,
    B,
    { B4: `CORREL(${A},${B})`, B7: `STEYX(${A},${B})`, B17: `INTERCEPT(${A},${B})`, B18: `SLOPE(${A},${B})` },
  ],
  ['ftest', A, F, { B6: `VAR(${A})/VAR(${F})`, B7: `FTEST(${A},${F})/2`, B8: 'FINV(0.95,29,26)' }],
  ['ftest', F, A, { B7: `FTEST(${A},${F})/2`, B8: 'FINV(0.05,26,29)' }],
  [
    'ttestEqual',
    A,
    F,
    { B9: `TTEST(${A},${F},1,2)`, B10: 'TINV(0.1,55)', B11: `TTEST(${A},${F},2,2)`, B12: 'TINV(0.05,55)' },
  ],
  ['ttestUnequal', A, D, { B7: `(AVERAGE(${A})-AVERAGE(${D}))/SQRT(VAR(${A})/30+VAR(${D})/30)` }],
  ['ttestPaired', A, D, { B5: `PEARSON(${A},${D})`, B11: `TTEST(${A},${D},2,1)` }],
  [
    'ttestPaired',
    E,
    F,
    { B5: `PEARSON(${E},${F})`, B9: `TTEST(${E},${F},1,1)`, B11: `TTEST(${E},${F},2,1)` },
  ],
  [
    'ztest',
    A,
    D,
    { B9: `2*NORMSDIST(-ABS(AVERAGE(${A})-AVERAGE(${D}))/SQRT(2/30))`, B10: 'NORMSINV(0.975)' },
  ],
  [
    'correlation',
    rangeOf('AF'),
    '',
    { B3: `CORREL(${A},${B})`, C6: `CORREL(${B},${E})`, F7: `CORREL(${E},${F})` },
  ],
  ['covariance', rangeOf('EF'), '', { B2: `VARP(${E})`, B3: `COVAR(${E},${F})` }],
  [
    'anova',
    rangeOf('EF'),
    '',
    { F8: `TTEST(${E},${F},2,2)`, G8: 'FINV(0.05,1,51)', B10: `DEVSQ(${E},${F})` },
  ],
  [
    'descriptive',
    E,
    '',
    {
      B5: `MEDIAN(${E})`,
      B7: `STDEV(${E})`,
      B9: `KURT(${E})`,
      B10: `SKEW(${E})`,
      B16: `TINV(0.05,25)*STDEV(${E})/SQRT(26)`,
    },
  ],
]

/**
 * The position in this list decides the row of the answer. Some formulas occur twice, such as the
 * correlation of A and B; `indexOf` then finds the first, whose answer is the same.
 */
const FORMULAS = CASES.flatMap(([, , , cells]) => Object.values(cells))
let answers: Awaited<ReturnType<typeof calculated>>

beforeAll(async () => {
  // All formulas are worked out in one file before the tests. They stand in column A below the
  // data, the first in A31, so the ranges that end at row 30 do not take them in.
  answers = await calculated(workbookFile([...DATA, ...FORMULAS.map(formula => [`=${formula}`])]))
}, 200_000)

test.each(CASES)('%s of %s %s', (tool, input, input2, cells) => {
  const { book, sheet } = bookOf(DATA)
  // The case sets the ranges, and the remaining options of the tool come from `FIRST_VALUES`.
  const table = toolTable(TOOLS[tool], { ...FIRST_VALUES, input, input2 }, new Calc(book), sheet) as ToolTable
  for (const [cell, formula] of Object.entries(cells)) {
    const { top, left } = parseRange(cell)!
    const [ours, theirs] = [table[top][left], answers.get(`A${DATA.length + 1 + FORMULAS.indexOf(formula)}`)]
    // The difference is relative, so large and small results are held to the same number of
    // digits. A missing answer turns into NaN, which is not less than the limit and fails, as does
    // a wrong sign.
    expect(Math.abs(Number(ours) / Number(theirs) - 1), `${formula}: ${ours}, ${theirs}`).toBeLessThan(5e-10)
  }
})
