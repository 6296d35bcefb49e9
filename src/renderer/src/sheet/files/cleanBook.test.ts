import { expect, test } from 'vitest'
import { cleanBook } from './cleanBook'

const PIVOT = {
  source: 'A1:B3',
  name: 'P',
  at: { r: 0, c: 5 },
  rows: [0],
  cols: [1],
  values: [{ col: 1, fn: 'sum' }],
}
const QUERY = {
  name: 'Q',
  kind: 'range',
  source: { range: 'A1:B2' },
  header: true,
  steps: { dedupe: true },
  target: { sheetId: '#0', r: 1, c: 1 },
}
const SCENARIO = { name: 'S', cells: 'A1', values: ['1'] }

const bookOf = (pivot: object, query: object, scenario: object) => ({
  sheets: [{ name: 'x', pivots: { p: pivot }, scenarios: [scenario] }],
  props: { queries: { q: query } },
})

test.each([
  [
    'the rows of a PivotTable',
    [{ ...PIVOT, rows: null }, QUERY, SCENARIO],
    [{ ...PIVOT, rows: [] }, QUERY, SCENARIO],
  ],
  ['its columns', [{ ...PIVOT, cols: 5 }, QUERY, SCENARIO], [{ ...PIVOT, cols: [] }, QUERY, SCENARIO]],
  ['its values', [{ ...PIVOT, values: {} }, QUERY, SCENARIO], [{ ...PIVOT, values: [] }, QUERY, SCENARIO]],
  [
    'the source of a query',
    [PIVOT, { ...QUERY, source: null }, SCENARIO],
    [PIVOT, { ...QUERY, source: {} }, SCENARIO],
  ],
  ['its steps', [PIVOT, { ...QUERY, steps: 'x' }, SCENARIO], [PIVOT, { ...QUERY, steps: {} }, SCENARIO]],
  [
    'the entries of a scenario',
    [PIVOT, QUERY, { ...SCENARIO, values: null }],
    [PIVOT, QUERY, { ...SCENARIO, values: [] }],
  ],
])('a workbook in which %s cannot be read has everything else, and nothing there', (_what, stored, sound) => {
  const [before, after] = [stored, sound].map(([pivot, query, scenario]) => bookOf(pivot, query, scenario))
  expect(cleanBook(before)).toMatchObject(after)
})
