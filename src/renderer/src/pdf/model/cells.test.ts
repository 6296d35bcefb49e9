/*
 * Checks that ruled strokes close into cells and that text in them reads back row by row. Two
 * tests pass strokes straight to the cell finders; the case table shares one grid of three by
 * three cells, each 100 wide and 30 high. There `readPage` joins lines and separators into one
 * string, where ¶ follows a line that got no separator.
 */
import { expect, test } from 'vitest'
import { cellAround, cellOutside, TAB_TO_LEFT, withTablesRead } from './cells'

const SIDES = [0, 100, 200, 300].map(x => ({ x, top: 0, bottom: 90 }))
const LEVELS = [0, 30, 60, 90].map(y => ({ y, left: 0, right: 300 }))

/** Texts by the column and the height at which they stand. */
const readPage = (...texts: [text: string, column: number, y: number][]) =>
  withTablesRead(
    texts.map(([text, column, y], drawn) => {
      const box = { x: 10 + 100 * column, y, w: 60, h: 10 }
      // The order of the arguments is the drawing order, which helps decide a table's direction.
      return { text, drawn, ...box, cell: cellAround(box, SIDES, LEVELS) }
    }),
  )
    .map(([{ text }, after = '¶']) => text + after)
    .join('')
    .replaceAll(TAB_TO_LEFT, '⇥')

test('a word between the boxes of a form stands in no cell', () => {
  const sides = [20, 30, 120, 130].map(x => ({ x, top: 40, bottom: 50 }))
  const levels = [30, 60].map(y => ({ y, left: 20, right: 200 }))
  // The nearest levels are 30 and 60, but the sides run only from 40 to 50: a gap of 10 exceeds
  // the play of 3.
  expect(cellAround({ x: 40, y: 40, w: 60, h: 10 }, sides, levels)).toBeUndefined()
  const parts = [30, 45].flatMap(top => [30, 120].map(x => ({ x, top, bottom: top + 15 })))
  expect(cellAround({ x: 40, y: 33, w: 60, h: 10 }, parts, levels)).toMatchObject({ y: 30, h: 30 })
})

test('a box that stands free in a cell is of it, and a cell is not of its neighbours', () => {
  const frame = { x: 110, y: 35, w: 60, h: 20 }
  const sides = [...SIDES, ...[110, 170].map(x => ({ x, top: 35, bottom: 55 }))]
  const levels = [...LEVELS, ...[35, 55].map(y => ({ y, left: 110, right: 170 }))]
  const around = { x: 100, y: 30, w: 100, h: 30 }
  // The frame's own strokes are left out first, or they would be found as its cell.
  expect(cellOutside(frame, sides, levels)).toEqual(around)
  const drawnByCells = {
    sides: SIDES.flatMap(({ x }) => [0, 30, 60].map(top => ({ x, top, bottom: top + 30 }))),
    levels: LEVELS.flatMap(({ y }) => [0, 100, 200].map(left => ({ y, left, right: left + 100 }))),
  }
  // Without its own strokes the search reaches the whole grid, 300 by 90, which the neighbours'
  // strokes still part.
  expect(cellOutside(around, drawnByCells.sides, drawnByCells.levels)).toBeUndefined()
  const parted = [{ x: 100, top: 30, bottom: 60 }, ...[0, 200].map(x => ({ x, top: 0, bottom: 90 }))]
  // The cell found is 0 to 200 wide, but the box touches its left border, so it is not free.
  expect(cellOutside({ x: 0, y: 30, w: 100, h: 30 }, parted, LEVELS)).toBeUndefined()
})

// After "c" comes "d" in the third column of the next row: a line break and two tabs.
test.each<[string, Parameters<typeof readPage>, string]>([
  [
    'empty cells keep their place',
    [
      ['a', 0, 5],
      ['b', 1, 5],
      ['c', 2, 5],
      ['d', 2, 35],
      ['e', 0, 65],
      ['f', 2, 65],
    ],
    'a\tb\tc\n\t\td\ne\t\tf\n',
  ],
  [
    'the lines of a cell stay together',
    [
      ['a', 0, 3],
      ['b', 1, 3],
      ['a2', 0, 15],
      ['b2', 1, 15],
    ],
    'a a2\tb b2\n',
  ],
  [
    'a table runs as its words do, and ends where other text begins',
    [
      ['فوق', 1, -20],
      ['ثان', 1, 5],
      ['أول', 2, 5],
      ['تحت', 1, 100],
    ],
    'فوق\nأول⇥ثان\nتحت¶',
  ],
  [
    'a table that is drawn from the right runs from there, whatever its words are',
    [
      ['فحص', 2, 5],
      ['Test', 1, 5],
      ['Unit', 0, 5],
      ['دم', 2, 35],
      ['WBC', 1, 35],
      ['mg', 0, 35],
    ],
    'فحص⇥Test⇥Unit\nدم⇥WBC⇥mg\n',
  ],
  [
    'other tables are read from the left, however they are drawn',
    [
      ['Date', 2, 5],
      ['Name', 1, 5],
      ['No.', 0, 5],
    ],
    'No.\tName\tDate\n',
  ],
  [
    'a frame is no table',
    [
      ['a', 0, 5],
      ['b', 0, 35],
    ],
    'a¶b¶',
  ],
])('%s', (_name, texts, read) => {
  expect(readPage(...texts)).toBe(read)
})
