// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import {
  cleanInk,
  DEFAULT_PENS,
  distanceToInk,
  type InkSpec,
  inkOf,
  inkSvg,
  insidePolygon,
  loadPens,
  PENS_KEY,
  pairsOf,
  recognize,
  smoothPath,
} from '.'

const [PEN] = DEFAULT_PENS
const STROKE: InkSpec = { pen: PEN, points: [0, 0, 100, 50], w0: 100, h0: 50, ms: 300 }

/** Ten points along each side. */
function through(...corners: number[]): number[] {
  // Each side gives its start and nine points after it, but not its end, which the next side
  // begins with; the very last corner is added by hand.
  const points = pairsOf(corners)
  const side = ([x, y]: readonly number[], [toX, toY]: readonly number[]) =>
    Array.from({ length: 10 }, (_, i) => [x + ((toX - x) * i) / 10, y + ((toY - y) * i) / 10]).flat()
  return [...points.slice(1).flatMap((to, i) => side(points[i], to)), ...points.at(-1)!]
}
/**
 * The 41 angles run from 0 to 2π times turns on a circle of radius 50 around (50, 50), so a half
 * turn ends at (0, 50), 100 px from its start.
 */
const arc = (turns: number) =>
  Array.from({ length: 41 }, (_, i) => (i / 20) * Math.PI * turns).flatMap(angle => [
    Math.round(50 + 50 * Math.cos(angle)),
    Math.round(50 + 50 * Math.sin(angle)),
  ])

// The rough box snaps to its bounds because each corner lies within 15 px of one of theirs. The
// rhombus also has four corners, but they lie at the middle of the sides, so it stays as drawn.
test.each([
  ['three points', [0, 0, 50, 0, 100, 0], null],
  ['a dot', through(0, 0, 8, 8), null],
  ['an open curve', arc(0.5), null],
  ['a line that wobbles', through(0, 0, 50, 3, 100, 0), { shape: 'line', points: [0, 0, 100, 0] }],
  [
    'a triangle',
    through(0, 90, 50, 0, 100, 90, 2, 88),
    { shape: 'polygon', points: [0, 90, 50, 0, 100, 90] },
  ],
  [
    'a rough box',
    through(3, 2, 98, 0, 100, 60, 0, 57, 4, 6),
    { shape: 'polygon', points: [0, 0, 100, 0, 100, 60, 0, 60] },
  ],
  [
    'a rhombus',
    through(50, 0, 100, 50, 50, 100, 0, 50, 50, 0),
    { shape: 'polygon', points: [50, 0, 100, 50, 50, 100, 0, 50] },
  ],
  ['a circle', arc(1), { shape: 'ellipse', points: [0, 0, 100, 100] }],
])('recognize %s', (_name, points, expected) => {
  expect(recognize(points)).toEqual(expected)
})

test('a stroke gets a box of its own, and is scaled to another without its line', () => {
  const { spec, x, y } = inkOf({ pen: PEN, points: [100, 100, 200, 150], ms: 80, pad: 3, toShape: false })
  // The corner is 100 - 3 = 97 both ways, and the box is 100 + 2 × 3 = 106 wide. At twice that
  // width x doubles, from 3 to 6 and from 103 to 206, while the line stays 2 wide.
  expect([x, y, spec.w0, spec.h0, spec.points]).toEqual([97, 97, 106, 56, [3, 3, 103, 53]])
  expect(inkSvg(spec, 212, 56)).toMatch(/d="M6.0 3.0 L206.0 53.0".*stroke-width="2"/)
  expect([smoothPath([]), smoothPath([1, 2])]).toEqual(['', 'M1.0 2.0 l0.01 0'])
})

test('the eraser and the lasso find strokes', () => {
  const ellipse: InkSpec = { ...STROKE, shape: 'ellipse' }
  // The ellipse has radii 50 and 25. Its centre is as far from the outline as the smaller one, 25,
  // so the inside does not count as a hit.
  expect([distanceToInk(ellipse, 100, 50, 100, 25), distanceToInk(ellipse, 100, 50, 50, 25)]).toEqual([0, 25])
  const triangle: InkSpec = { ...STROKE, points: [0, 0, 100, 0, 0, 50], shape: 'polygon' }
  expect(distanceToInk(triangle, 100, 50, -4, 25)).toBe(4) // its closing side
  const eight = [0, 0, 100, 100, 100, 0, 0, 100]
  // At height 40 the outline is crossed at x = 0, 40, 60 and 100. To the right of 10, 50 and 90
  // lie three, two and one crossings, and an odd number means inside.
  expect([10, 50, 90].map(x => insidePolygon(x, 40, eight))).toEqual([true, false, true])
})

test.each([
  ['width', { pen: { ...PEN, width: '2" onload="x' } }],
  ['size', { w0: null }],
  ['points', { points: [0, '"/><script>'] }],
])('a stored stroke whose %s is no number cannot be read', (_name, damage) => {
  expect(cleanInk({ ...STROKE, ...damage })).toBeUndefined()
})

test('a colour cannot leave its attribute', () => {
  // penStyle drops the quote, the slash and the angle brackets, which leaves the letters "redb".
  expect(inkSvg({ ...STROKE, pen: { ...PEN, color: 'red"/><b>' } }, 100, 50)).toContain('stroke="redb"')
})

// Broken JSON or a pen without a width brings back the defaults, but an empty list is a valid
// choice and stays empty.
test.each([
  ['{', DEFAULT_PENS],
  ['[{"color":"#000000"}]', DEFAULT_PENS],
  ['[]', []],
  ['[{"kind":"quill","color":"#000000","width":2}]', [PEN]],
])('saved pens %s', (saved, pens) => {
  localStorage.setItem(PENS_KEY, saved)
  expect(loadPens()).toEqual(pens)
})
