/*
 * Checks that the room for words agrees with the outlines drawn for the same shapes. The first
 * test puts the corners of that room into the outline, the second works out sides by hand for a
 * mirrored triangle.
 */
import { expect, test } from 'vitest'
import { freeSides, shapeOutline } from '.'

/** Of a figure made of straight lines. */
function holds(outline: string, [x, y]: number[]): boolean {
  // Takes off M and Z. A path with curves would not parse.
  const corners = outline
    .slice(1, -1)
    .split('L')
    .map(point => point.split(' ').map(Number))
  // Each edge crossed to the right of the point flips the answer. For the first corner, `at(-1)`
  // supplies the closing edge.
  return corners.reduce((isInside, [x1, y1], i) => {
    const [x2, y2] = corners.at(i - 1)!
    return y1 > y !== y2 > y && x < x1 + ((y - y1) / (y2 - y1)) * (x2 - x1) ? !isInside : isInside
  }, false)
}

test.each([
  'triangle',
  'diamond',
  'hexagon',
  'rtTriangle',
  'flowChartDecision',
  'flowChartMerge',
  'flowChartPreparation',
])('words in a shape stay within its edges: %s', shape => {
  const box = { id: 'a', kind: 'shape' as const, shape, x: 0, y: 0, w: 200, h: 100 }
  const outline = shapeOutline(box).data
  const [top, right, bottom, left] = freeSides(box)!
  // Half a px inwards, as the room's corners may lie exactly on an edge.
  const inside = 0.5
  const corners = [left + inside, 200 - right - inside].flatMap(x =>
    [top + inside, 100 - bottom - inside].map(y => [x, y]),
  )
  expect(corners.filter(corner => !holds(outline, corner))).toEqual([])
})

test('words of a mirrored shape have their room on the other side, those of a box all of it', () => {
  const triangle = { id: 'a', kind: 'shape' as const, shape: 'triangle', x: 0, y: 0, w: 200, h: 100 }
  expect(freeSides(triangle)).toEqual([50, 50, 0, 50])
  expect(freeSides({ ...triangle, flipV: true })).toEqual([0, 50, 50, 50])
  expect(freeSides({ ...triangle, shape: 'rect' })).toBeUndefined()
})
