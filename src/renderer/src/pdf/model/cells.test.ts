import { expect, test } from 'vitest'
import { cellAround, withTablesRead } from './cells'

const SIDES = [0, 100, 200, 300].map(x => ({ x, top: 0, bottom: 90 }))
const LEVELS = [0, 30, 60, 90].map(y => ({ y, left: 0, right: 300 }))

/** Texts by the column and the height at which they stand. */
const readPage = (...texts: [text: string, column: number, y: number][]) =>
  withTablesRead(
    texts.map(([text, column, y]) => {
      const box = { x: 10 + 100 * column, y, w: 60, h: 10 }
      return { text, ...box, cell: cellAround(box, SIDES, LEVELS) }
    }),
  )
    .map(([{ text }, after = '¶']) => text + after)
    .join('')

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
    'فوق\nأول\tثان\nتحت¶',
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
