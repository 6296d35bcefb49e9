/*
 * Checks the row functions without drawing anything: how rows are built from a search, the Arabic
 * filter and a theme, then how rows are marked, stepped through, picked and scrolled to. The first
 * tests use the real catalogue and font list, so they name fonts these must hold. The later ones
 * mostly use a small fixed list whose positions can be worked out by hand.
 */
import { expect, test } from 'vitest'
import { CATALOG } from '../../fonts'
import {
  type FontRow,
  fontRows,
  pickedByEnter,
  properName,
  rowOf,
  rowsInSight,
  rowTops,
  scrollTo,
  stepRow,
} from './rows'

/**
 * Headings get a '# ' so that sections and fonts can be compared in one flat list.
 */
const names = (rows: readonly FontRow[]) =>
  rows.map(row => (row.kind === 'head' ? `# ${row.label}` : row.family))
const THEME = { heading: 'Cambria', body: 'Calibri' }

test('the whole list has its sections; the font in force is marked among all fonts, not as one of the theme', () => {
  const rows = fontRows({ search: '', arabicOnly: false, theme: THEME })
  expect(names(rows).slice(0, 5)).toEqual(['# خطوط النسق', 'Cambria', 'Calibri', '# كل الخطوط', 'Aptos'])
  expect(rows.filter(row => row.kind === 'font' && row.cloud).length).toBeGreaterThan(1000)
  // Calibri also stands at row 2 as a font of the theme, with a note. A result above 3 lies past
  // the heading of all fonts, and case doesn't matter.
  const marked = rowOf(rows, 'calibri')
  expect(marked).toBeGreaterThan(3)
  expect(rows[marked]).toEqual({ kind: 'font', family: 'Calibri' })
})

test('a search puts names that start with the text first, and shows no theme', () => {
  // The space and the capitals must not count. "Arial" holds the text at 0, "Simplified Arabic"
  // only at 11, so it comes later.
  const found = names(fontRows({ search: ' AR', arabicOnly: false, theme: THEME }))
  const online = found.findIndex(name => name.startsWith('# مجانية'))
  expect(found.slice(0, online)).toEqual([
    '# على هذا الجهاز',
    'Arabic Typesetting',
    'Arial',
    'Simplified Arabic',
    'Traditional Arabic',
  ])
  expect(found[online + 1].toLowerCase().startsWith('ar')).toBe(true)
  // A section without rows drops its heading too, so the result is empty.
  expect(fontRows({ search: 'no such font', arabicOnly: false })).toEqual([])
})

test('the Arabic filter leaves only fonts with Arabic letters', () => {
  // The theme is passed on purpose: its Calibri must vanish as well.
  const rows = fontRows({ search: '', arabicOnly: true, theme: THEME })
  const here = rows.flatMap(row => (row.kind === 'font' && !row.cloud ? [row.family] : []))
  expect(here).toContain('Sakkal Majalla')
  expect(here).toContain('Segoe UI')
  expect(here).not.toContain('Calibri')
  expect(rows.every(row => row.kind === 'head' || !row.cloud || row.cloud.s.includes('arabic'))).toBe(true)
})

/**
 * Fonts stand at 1, 2 and 4. "Arial Black" comes before "Arial", so an exact name has to win over
 * the marked row.
 */
const LIST: FontRow[] = [
  { kind: 'head', label: 'here' },
  { kind: 'font', family: 'Arial Black' },
  { kind: 'font', family: 'Arial' },
  { kind: 'head', label: 'online' },
  { kind: 'font', family: 'Arimo' },
]

test.each([
  ['the marked font without typing', 1, null, 'Arial Black'],
  ['the font of exactly that name', 1, ' arial ', 'Arial'],
  ['the first hit of a part of a name', 1, 'ar', 'Arial Black'],
  ['nothing once everything was erased', 1, ' ', null],
])('Enter picks %s', (_name, active, query, expected) => {
  expect(pickedByEnter(LIST, active, query)).toBe(expected)
})

test('Enter picks a name that nothing matches as it was typed', () => {
  expect(pickedByEnter([], 0, ' Old Font ')).toBe('Old Font')
})

test('names are written as their owner writes them', () => {
  expect(properName(' arial ')).toBe('Arial')
  expect(properName(CATALOG[0].f.toUpperCase())).toBe(CATALOG[0].f)
  expect(properName(' Unknown ')).toBe('Unknown')
})

test('arrows step over headings and stop at the ends; the list scrolls as little as it must', () => {
  expect(stepRow(LIST, 2, 1)).toBe(4)
  expect(stepRow(LIST, 4, 1)).toBe(4)
  expect(stepRow(LIST, 1, -1)).toBe(1)
  const tops = rowTops(LIST)
  expect(tops).toEqual([0, 26, 56, 86, 112, 142])
  // Row 4 ends at 142, so a window of 100 must start at 42. Next, row 1 at 26 lies above 50 and
  // takes its heading of 26 along, down to 0. Row 2, from 56 to 86, is in sight already and
  // nothing moves.
  expect(scrollTo(tops, 4, 0, 100)).toBe(42)
  expect(scrollTo(tops, 1, 50, 100)).toBe(0)
  expect(scrollTo(tops, 2, 40, 60)).toBe(40)
})

test('only the rows around the window are drawn', () => {
  const tops = rowTops(Array.from({ length: 1500 }, () => ({ kind: 'font', family: 'x' })))
  // 300 px and 60 more make 12 rows of 30. Scrolled by 3000, the first row in sight is 100, less
  // two above. At the very end the range stops at the list's length.
  expect(rowsInSight(tops, 0, 300)).toEqual([0, 12])
  expect(rowsInSight(tops, 3000, 300)).toEqual([98, 112])
  expect(rowsInSight(tops, 1500 * 30, 300)).toEqual([1498, 1500])
})
