/*
 * Checks that cleanBook gives back a sound workbook unchanged, and that a part which cannot be
 * read costs only itself. A set of sound records, one for each part, is built into a workbook of
 * one sheet, in which a case may replace some parts. Each case names the damaged parts and what
 * should become of them, and both go through the same builder, so that the two workbooks differ
 * nowhere else.
 */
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
const RANGE = { top: 0, left: 0, bottom: 9, right: 3 }
const FILTER = {
  range: RANGE,
  criteria: { 0: ['x', ''] },
  rules: { 1: { kind: 'top', n: 3, percent: true } },
}
const PAGE = {
  scale: 50,
  margins: 'custom',
  custom: { top: 1, bottom: 1, left: 2, right: 2 },
  hf: { header: { l: 'x', c: '&[Page]' }, diffFirst: true },
  titleRows: [0, 1],
  rowBreaks: [3, 7],
}
const TABLE = { name: 'T', range: RANGE, style: 'blue', header: true, totals: false, banded: true }
const SPARK = { type: 'line', range: 'A1:A9' }
const LINKED = { type: 'stock', key: 'X', name: 'X Inc.', fields: { price: 5, currency: 'JOD' }, at: 7 }
const DOC_PROPS = { title: 'x', lastPrinted: 7 }

/**
 * Sparklines are given as a whole table by cell, unlike the single records beside them, because
 * one case damages the key and not the entry.
 */
const SOUND = {
  pivot: PIVOT,
  query: QUERY,
  scenario: SCENARIO,
  filter: FILTER,
  page: PAGE,
  table: TABLE,
  sparks: { '0,5': SPARK },
  linked: LINKED,
  docProps: DOC_PROPS,
}

/**
 * A part that is passed replaces the sound one whole and is not merged with it, so the cases
 * spread the sound record themselves.
 */
function bookWith(parts: { [Part in keyof typeof SOUND]?: object }) {
  const { pivot, query, scenario, filter, page, table, sparks, linked, docProps } = { ...SOUND, ...parts }
  const sheet = {
    name: 'x',
    cells: { '0,0': { v: 'X Inc.', dt: linked } },
    rows: {},
    cols: {},
    merges: {},
    pivots: { p: pivot },
    scenarios: [scenario],
    filter,
    page,
    tables: { t: table },
    sparks,
  }
  // Queries and document properties belong to the workbook; the other parts sit on the sheet, with
  // the linked record inside a cell.
  return { sheets: [sheet], props: { queries: { q: query }, docProps } }
}

test('a sound workbook comes out as it was', () => {
  expect(cleanBook(bookWith({}))).toEqual(bookWith({}))
})

/**
 * A list of breaks that is no list loses its field, while one bad entry among good ones is just
 * skipped: [3, 'x', 7] becomes [3, 7].
 */
const { rowBreaks: _breaks, ...UNBROKEN } = PAGE
/**
 * The setting 'custom' stays on the page even when the margins it refers to are dropped.
 */
const { custom: _margins, ...WITHOUT_MARGINS } = PAGE

// The second record is the damage and the third what is expected in its place. An empty third one
// means that the sound workbook comes back, as the bad entry was an extra.
test.each<[string, Parameters<typeof bookWith>[0], Parameters<typeof bookWith>[0]]>([
  ['the rows of a PivotTable', { pivot: { ...PIVOT, rows: null } }, { pivot: { ...PIVOT, rows: [] } }],
  ['its columns', { pivot: { ...PIVOT, cols: 5 } }, { pivot: { ...PIVOT, cols: [] } }],
  ['its values', { pivot: { ...PIVOT, values: {} } }, { pivot: { ...PIVOT, values: [] } }],
  ['the source of a query', { query: { ...QUERY, source: null } }, { query: { ...QUERY, source: {} } }],
  ['its steps', { query: { ...QUERY, steps: 'x' } }, { query: { ...QUERY, steps: {} } }],
  [
    'the entries of a scenario',
    { scenario: { ...SCENARIO, values: null } },
    { scenario: { ...SCENARIO, values: [] } },
  ],
  ['the page breaks', { page: { ...PAGE, rowBreaks: 5 } }, { page: UNBROKEN }],
  ['one page break', { page: { ...PAGE, rowBreaks: [3, 'x', 7] } }, { page: PAGE }],
  ['a margin', { page: { ...PAGE, custom: { top: 'x' } } }, { page: WITHOUT_MARGINS }],
  [
    'a part of a header',
    { page: { ...PAGE, hf: { header: { l: 5, c: 'x' } } } },
    { page: { ...PAGE, hf: { header: { c: 'x' } } } },
  ],
  [
    'the conditions of a filter',
    { filter: { range: RANGE, criteria: { 0: 'x', 1: ['y'] }, rules: { 2: null } } },
    { filter: { range: RANGE, criteria: { 1: ['y'] }, rules: {} } },
  ],
  ['the style of a table', { table: { ...TABLE, fileStyle: 5 } }, { table: TABLE }],
  ['the cell of a sparkline', { sparks: { '0,5': SPARK, x: SPARK } }, {}],
  [
    'a field of linked data',
    { linked: { ...LINKED, key: undefined, fields: { price: 5, currency: {} } } },
    { linked: { ...LINKED, key: 'X Inc.', fields: { price: 5 } } },
  ],
  ['a document property', { docProps: { ...DOC_PROPS, author: {} } }, {}],
])('a workbook in which %s cannot be read has everything else, and nothing there', (_what, stored, sound) => {
  expect(cleanBook(bookWith(stored))).toEqual(bookWith(sound))
})
