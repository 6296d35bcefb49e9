/*
 * Checks what drawingWithChanges makes of two edits that started from the same drawing. A row of
 * the table holds the starting drawing, the edit to bring in, the drawing as it stands now and the
 * result that keeps both. The rows cover charts, diagrams and a pair of different kinds, where the
 * present drawing wins. The same test body also runs the two cases in which only one side has
 * changed.
 */
import { expect, test } from 'vitest'
import { drawingWithChanges } from './bothChanges'
import { chartFromTable } from './charts'
import type { DrawingSpec, SmartArtSpec } from './spec'

/**
 * The first line names the series; later lines begin with their category. An empty cell is a
 * number that nobody gave.
 */
const chart = (rows: string, title = 'Nests', type = 'column') =>
  chartFromTable(
    type,
    title,
    rows.split('\n').map(row => row.split('|')),
  )
const diagram = (items: string, layout = 'process'): SmartArtSpec => ({
  kind: 'smartart',
  layout,
  items: items.split(', '),
})
const NESTS = '|Green|Hawksbill\n2022|980|310\n2023|1045|295'
const before = chart(NESTS)

// Where both sides set one cell, as 1045 to 1 and to 2, the present 2 stays.
test.each<[string, DrawingSpec, DrawingSpec, DrawingSpec, DrawingSpec]>([
  [
    'a number and the title',
    before,
    chart(NESTS.replace('1045', '1040')),
    chart(NESTS, 'All nests'),
    chart(NESTS.replace('1045', '1040'), 'All nests'),
  ],
  [
    'two numbers of one series, and its name',
    before,
    chart(NESTS.replace('1045', '1040').replace('Green', 'Green turtle')),
    chart(NESTS.replace('980', '990')),
    chart(NESTS.replace('1045', '1040').replace('980', '990').replace('Green', 'Green turtle')),
  ],
  [
    'a new category and a new series',
    before,
    chart(`${NESTS}\n2024|1210|342`),
    chart('|Green|Hawksbill|Others\n2022|980|310|7\n2023|1045|295|8'),
    chart('|Green|Hawksbill|Others\n2022|980|310|7\n2023|1045|295|8\n2024|1210|342|'),
  ],
  [
    'a category that is gone, and the kind',
    before,
    chart('|Green|Hawksbill\n2023|1045|295'),
    chart(NESTS, 'Nests', 'line'),
    chart('|Green|Hawksbill\n2023|1045|295', 'Nests', 'line'),
  ],
  [
    'one number twice',
    before,
    chart(NESTS.replace('1045', '1')),
    chart(NESTS.replace('1045', '2')),
    chart(NESTS.replace('1045', '2')),
  ],
  [
    'the first item of a diagram and one between the others',
    diagram('lay, cover, hatch'),
    diagram('lay, cover, wait, hatch'),
    diagram('turtles lay, cover, hatch', 'cycle'),
    diagram('turtles lay, cover, wait, hatch', 'cycle'),
  ],
  ['a diagram that has become a chart', diagram('lay'), before, diagram('hatch'), diagram('hatch')],
])('two change a drawing: %s', (_what, was, changed, now, both) => {
  expect(drawingWithChanges(was, changed, now)).toEqual(both)
  // toBe asks for the very same object: with one side unchanged, nothing is taken apart and
  // rebuilt.
  expect(drawingWithChanges(was, was, now)).toBe(now)
  expect(drawingWithChanges(was, changed, was)).toBe(changed)
})
