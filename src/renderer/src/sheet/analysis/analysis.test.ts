/*
 * Runs the analysis tools on small books and compares whole result tables, so the position of a
 * value counts as much as the value. Most cases go through one helper, which fills in the usual
 * options and lets a case name only those it changes. A tool that refuses its input gives a text
 * instead of a table, and the same comparison covers both. The filter test builds its own book,
 * because it must hide a row before the calculator reads the sheet.
 */
import { expect, test } from 'vitest'
import { Calc } from '../calc'
import { bookOf, type Typed } from '../testing/books'
import { FIRST_VALUES, TOO_LARGE, TOOLS, type ToolTable, type ToolValues, toolTable } from '.'

const NA = '#N/A'
const column = (...values: Typed[]) => values.map(value => [value])

/**
 * The cast covers both outcomes: a case that expects a refusal receives a string here and compares
 * it as such. Options in `values` come last, so they override the input A:A.
 */
function run(tool: keyof typeof TOOLS, rows: Typed[][], values: Partial<ToolValues> = {}) {
  const { book, sheet } = bookOf(rows)
  return toolTable(
    TOOLS[tool],
    { ...FIRST_VALUES, input: 'A:A', ...values },
    new Calc(book),
    sheet,
  ) as ToolTable
}

type Case = [string, keyof typeof TOOLS, Typed[][], Partial<ToolValues>, unknown]

// With the usual interval of 3, the text in the first case is skipped but keeps its place: (1 + 2)
// / 2 = 1.5, then (2 + 6) / 2 = 4. In the case with 1e20, a running sum would lose the 1 and end
// at 1.5 instead of 2. Smoothing with 0.3 gives 0.7 × 20 + 0.3 × 10 = 17, repeats it after the
// gap, then gives 0.7 × 30 + 0.3 × 17 = 26.1.
test.each<Case>([
  ['a moving average', 'moving', column(1, 2, 'x', 6, 7, 8), {}, column(NA, NA, 1.5, 4, 6.5, 7)],
  ['none of gaps', 'moving', column(4, null, null, null, 6), {}, column(NA, NA, 4, '#DIV/0!', 6)],
  ['an interval of at least 2', 'moving', column(1e20, 1, 3), { interval: '١' }, column(NA, 5e19, 2)],
  [
    'each mean beside its value, under a heading beside the label',
    'moving',
    column('days', 1, 2, 3),
    { labels: 'yes', output: 'C1' },
    column('متوسط متحرك', NA, NA, 2),
  ],
  [
    'no heading where the results begin beside the first value',
    'moving',
    column('days', 1, 2, 3),
    { labels: 'yes', output: 'C2' },
    column(NA, NA, 2),
  ],
  ['smoothing', 'smoothing', column(null, 10, 20, null, 30, 1), {}, column(NA, NA, 10, 17, 17, 26.1)],
  [
    'every second value of a spilled list',
    'sampling',
    column('=SEQUENCE(5)'),
    { how: 'periodic', n: '2' },
    column(2, 4),
  ],
  [
    'every second cell',
    'sampling',
    column(1, null, 3, 4, 5, null),
    { how: 'periodic', n: '2' },
    column(null, 4),
  ],
  ['no table for an unreadable range', 'anova', [], { input: 'Sheet1!A1' }, 'راجع نطاق الإدخال.'],
  [
    'statistics of cells that failed',
    'descriptive',
    column(2, '=1/0', 4),
    {},
    expect.arrayContaining([
      ['المجموع', '#DIV/0!'],
      ['العدد', 2],
    ]),
  ],
  ['no statistics of texts', 'descriptive', column('x'), {}, 'نطاق الإدخال يجب أن يحتوي أرقامًا.'],
  ['no average that moves over texts', 'moving', column('x'), {}, 'نطاق الإدخال يجب أن يحتوي أرقامًا.'],
  [
    'no test at a level that cannot be read',
    'ztest',
    column(1, 2),
    { input2: 'A:A', alpha: 'B3' },
    'اكتب الخيارات أرقامًا، مثل 0.05.',
  ],
  ['no test of one sample', 'ztest', column(1), {}, 'راجع نطاق المتغير الثاني.'],
  ['no billion random numbers', 'random', [], { rows: '1000000', cols: '1000' }, TOO_LARGE],
  ['no billion samples', 'sampling', column(1), { n: '1e9' }, TOO_LARGE],
])('the tools make %s', (_case, tool, rows, values, expected) => {
  expect(run(tool, rows, values)).toEqual(expected)
})

test.each<Case>([
  [
    'its own bins',
    'histogram',
    column(1, 2, 3, 4),
    {},
    [
      [2.5, 2],
      [4, 2],
      ['أكبر', 0],
    ],
  ],
  [
    'the largest value in the last bin',
    'histogram',
    column(0, '=1/3'),
    {},
    [
      [0.166666666667, 1],
      [1 / 3, 1],
      ['أكبر', 0],
    ],
  ],
  [
    'given bins by their counts',
    'histogram',
    [[10, 20], [11, 10], [25], [26]],
    { input2: 'B1:B2', pareto: 'yes', cumulative: 'yes' },
    [
      ['أكبر', 2, 0.5],
      [10, 1, 0.75],
      [20, 1, 1],
    ],
  ],
  [
    'one rank for equal values',
    'rank',
    column(7, 9, null, 9, 'x', 1),
    {},
    [
      [2, 9, 1, 0.666666666667],
      [4, 9, 1, 0.666666666667],
      [1, 7, 3, 0.333333333333],
      [6, 1, 4, 0],
    ],
  ],
  [
    'no correlation with a constant row',
    'correlation',
    [
      ['a', 1, 2, 4],
      ['b', 0.1, 0.1, 0.1],
    ],
    { input: '1:2', labels: 'yes', group: 'rows' },
    [
      ['a', 1, null],
      ['b', '#DIV/0!', '#DIV/0!'],
    ],
  ],
])('below its titles a table has %s', (_case, tool, rows, values, expected) => {
  // The title row is cut off, so a case lists only the rows of data.
  expect(run(tool, rows, values).slice(1)).toEqual(expected)
})

test('what a filter hides is in no statistics, and the rest keeps its place', () => {
  const { book, sheet } = bookOf([
    ['group', 'x', 'y', 5],
    ['a', 1, 2, 10],
    ['b', 100, 0],
    ['a', 3, 6],
    ['a', 5, 10],
  ])
  const range = { top: 0, left: 0, bottom: 4, right: 2 }
  // Only the row of "b" is hidden, and its 100 and 0 would visibly upset each result below.
  book.setSheet(sheet.id, { filter: { range, criteria: { 0: ['a'] } } })
  const calc = new Calc(book)
  const table = (tool: keyof typeof TOOLS, values: Partial<ToolValues>) =>
    toolTable(TOOLS[tool], { ...FIRST_VALUES, labels: 'yes', ...values }, calc, sheet) as ToolTable
  // Among the shown rows y is exactly twice x, hence a correlation of 1.
  expect(table('correlation', { input: 'B1:C5' })[2]).toEqual(['y', 1, 1])
  expect(table('sampling', { input: 'B1:B5', how: 'periodic', n: '2' })).toEqual(column(3))
  // The hidden place stays as an empty entry, while the average reaches across it: (1 + 3) / 2 =
  // 2.
  expect(table('moving', { input: 'B1:B5', interval: '2' })).toEqual(column(NA, null, 2, 4))
  expect(
    table('rank', { input: 'B1:B5' })
      .slice(1)
      .map(([at]) => at),
  ).toEqual([4, 3, 1])
  // The 5 in D1 counts as the label of the bins, which leaves 10 as the only edge.
  const counts = table('histogram', { input: 'B1:B5', input2: 'D1:D2' }).slice(1)
  expect(counts).toEqual([
    [10, 3],
    ['أكبر', 0],
  ])
})

test('one number has no spread, and the mode is the first of the most frequent', () => {
  const table = run(
    'descriptive',
    [
      [7, 3],
      [null, 5],
      [null, 5],
      [null, 3],
    ],
    { input: 'A1:B4' },
  )
  // The names and an empty row come before the statistics, hence the slice. The second entry of
  // each row belongs to the first variable, whose only number is 7.
  expect(table.slice(2).map(row => row[1])).toEqual([7, 0, 7, NA, 0, 0, 0, 0, 0, 7, 7, 7, 1, 0])
  // Row 5 is the mode and entry 3 the second variable's value: 3 and 5 both occur twice, and 3
  // comes first.
  expect(table[5][3]).toBe(3)
})

test.each([
  [
    'too few observations',
    [
      [1, 1],
      [2, 3],
    ],
    'B:B',
    'البيانات لا تكفي للانحدار.',
  ],
  [
    'an X that another explains',
    [
      [1, 1, 2],
      [2, 3, 6],
      [4, 4, 8],
      [3, 7, 14],
    ],
    'B:C',
    'البيانات لا تكفي للانحدار.',
  ],
  [
    'a constant X',
    [
      [1, 0.1],
      [2, 0.1],
      [4, 0.1],
    ],
    'B:B',
    'البيانات لا تكفي للانحدار.',
  ],
  ['ranges of unequal length', [[1, 1], [2], [4, 2], [5, 3]], 'B1:B3', 'عدد قيم X وY يجب أن يكون متساويًا.'],
])('a regression refuses %s', (_case, rows, input2, message) => {
  expect(run('regression', rows, { input2 })).toBe(message)
})

test.each(['regression', 'ttestPaired'] as const)(
  '%s leaves out the rows in which a value is missing',
  tool => {
    const whole = [
      [1, 1],
      [3, 2],
      [4, 3],
      [8, 4],
    ]
    // The incomplete rows stand in the middle, so dropping blanks from each column separately
    // would pair the wrong numbers afterwards.
    const gaps = [...whole.slice(0, 2), [99, null], [null, 7], [98, null], ...whole.slice(2)]
    expect(run(tool, gaps, { input2: 'B:B' })).toEqual(run(tool, whole, { input2: 'B:B' }))
  },
)

test.each<[string, Typed[][]]>([
  ['single numbers', [[1, 2]]],
  ['no numbers', [['a', 'b']]],
  [
    'constants',
    [
      [1, 1],
      [1, 2],
      [1, 3],
    ],
  ],
  [
    'the largest numbers',
    [
      [1e308, -1e308],
      [1.7e308, 1e308],
      [-1e308, 5],
    ],
  ],
])('no tool makes NaN or infinity of %s', (_case, rows) => {
  for (const tool of Object.keys(TOOLS) as (keyof typeof TOOLS)[]) {
    const values = { input2: 'B:B', cumulative: 'yes', confidence: '100', a: '-1e308', b: '1e308' }
    // Wrapping the result first lets a refusal text pass as a single cell, while a table is
    // flattened to its cells.
    const cells = [run(tool, rows, values)].flat(2)
    expect(
      cells.filter(cell => cell === undefined || (typeof cell === 'number' && !Number.isFinite(cell))),
      tool,
    ).toEqual([])
  }
})

test('random numbers keep to their distribution', () => {
  // The 500.9 rows are cut to 500, which makes 1000 numbers in two columns. An upper bound typed
  // as 0 must hold and not give way to the usual 1.
  const uniform = run('random', [], { rows: '500.9', cols: '2', a: '-5', b: '0' }).flat() as number[]
  expect([uniform.length, uniform.every(x => x >= -5 && x <= 0)]).toEqual([1000, true])
  const normal = run('random', [], { rows: '20000', dist: 'normal', a: '50', b: '2' }).flat() as number[]
  // About 68.3% of a normal distribution lies within one standard deviation, here 2. The tolerance
  // of 0.05 is many times what chance moves a share of 20,000 draws.
  expect(normal.filter(x => Math.abs(x - 50) < 2).length / 20_000).toBeCloseTo(0.683, 1)
})
