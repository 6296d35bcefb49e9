/*
 * Runs the ink search on a fake canvas whose rows are strings, one sign a pixel, and checks which
 * rows the resulting box spans.
 */
import { expect, test } from 'vitest'
import { inkBox } from './inkBox'

const LETTERS = '###.###.###.###.' // more ink than paper
const UNDERLINE = '################'
/**
 * Ten of 16 pixels are ink, over half, but no stretch is longer than two: only the clear row 3
 * further inside tells it from letters.
 */
const DOTS = '##.##.##.##.##..'
const CLEAR = '................'

const canvasOf = (rows: readonly string[]) =>
  ({
    width: CLEAR.length,
    getContext: () => ({
      getImageData: (left: number, top: number, width: number) => ({
        data: [...(rows[top] ?? CLEAR).slice(left, left + width)].flatMap(sign =>
          sign === '#' ? [0, 0, 0, 255] : [255, 255, 255, 255],
        ),
      }),
    }),
  }) as unknown as HTMLCanvasElement

const rowsWith = (drawn: Readonly<Record<number, string>>) =>
  Array.from({ length: 60 }, (_none, y) => drawn[y] ?? (y >= 22 && y < 36 ? LETTERS : CLEAR))

// A rule at 40 ends the box at 38: one row back, and one more of padding.
test.each([
  ['dense letters are covered whole', {}, [20, 40]],
  ['a rule under them stays', { 40: UNDERLINE }, [20, 38]],
  ['so does a dotted one', { 40: DOTS }, [20, 38]],
])('%s', (_what, drawn, [top, bottom]) => {
  const { y, h } = inkBox(canvasOf(rowsWith(drawn)), { x: 0, y: 20, w: 16, h: 20 }, 16, '#ffffff')
  expect([y, y + h]).toEqual([top, bottom])
})
