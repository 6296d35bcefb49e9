// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import type { SlideElement } from '../model'
import { deckWith, el, slideOf } from '../testing/decks'
import { eraseAt, inkEl, inkPoints, readPens, Stroke, snapToRuler, strokeTime } from '.'
import { DEFAULT_PENS } from './pens'
import { filledIn } from './points'
import { recognize } from './recognize'

/**
 * Reads a flat list as pairs of x and y; odd positions are dropped, being already used as y.
 */
const through = (...flat: number[]) => flat.flatMap((x, i) => (i % 2 ? [] : { x, y: flat[i + 1] }))
/**
 * Adds points between the corners, as a moving pointer would leave them.
 */
const drawn = (...flat: number[]) => filledIn(through(...flat), 6)
/**
 * The last point lies at 59 / 9.7 = 6.08 radians, short of a full turn of 6.28, so the ends do not
 * quite meet.
 */
const oval = (rx: number, ry: number, from = 0) =>
  Array.from({ length: 60 }, (_, i) => ({
    x: 400 + rx * Math.cos(from + i / 9.7),
    y: 300 + ry * Math.sin(from + i / 9.7),
  }))
const line = (length: number, more?: Partial<SlideElement>) =>
  el('line', { ...inkEl(through(100, 300, 100 + length, 300), { line: '#e81123', lineW: 4 }), ...more })

// Only the fields named are compared. A level line at y 100 gets a box from 90 to 110, and one
// drawn backwards is turned by 180 degrees instead of getting a negative width. Corners are a few
// pixels off, as from a hand, yet the rectangle must come out at 200 by 100.
test.each([
  ['a line', drawn(100, 100, 300, 100), { shape: 'line', x: 100, y: 90, w: 200, h: 20 }],
  ['a line backwards', drawn(300, 100, 100, 100), { shape: 'line', rot: 180 }],
  ['a rectangle', drawn(0, 0, 200, 3, 198, 100, 2, 97, 0, 6), { shape: 'rect', w: 200, h: 100 }],
  ['a triangle', drawn(100, 0, 200, 150, 0, 148, 98, 5), { shape: 'triangle' }],
  ['a diamond', drawn(100, 0, 200, 80, 102, 160, 0, 78, 100, 0), { shape: 'diamond' }],
  [
    'a diamond begun on a side',
    drawn(150, 36, 200, 80, 100, 160, 0, 80, 100, 0, 146, 34),
    { shape: 'diamond' },
  ],
  ['a circle', oval(80, 80), { shape: 'ellipse' }],
  ['a long ellipse', oval(126, 60), { shape: 'ellipse' }],
  ['a flat ellipse', oval(240, 40, 0.5), { shape: 'ellipse' }],
])('recognize knows %s', (_name, points, shape) => {
  expect(recognize(points)).toMatchObject(shape)
})

test('small and open strokes, and those of a highlighter, stay ink', () => {
  // A line of 29 px is too short, and the zigzag after it ends far from its start.
  expect(recognize(drawn(0, 0, 29, 0))).toBeNull()
  expect(recognize(drawn(0, 0, 50, 100, 100, 0, 150, 100))).toBeNull()
  const stroke = new Stroke({ x: 0, y: 0 })
  for (const point of drawn(0, 0, 200, 0)) stroke.extend(point)
  expect(stroke.asShape(DEFAULT_PENS[0])).toMatchObject({ shape: 'line', fill: 'none' })
  expect(stroke.asShape(DEFAULT_PENS[3])).toBeNull()
})

// The start at y 420 is pulled to 403, which is 43 px from the ruler's middle. Later points give
// only their x, and just the first and the newest are kept. At 430 the start is too far off, and x
// 170 lies past the ruler's end. Turned by 90 degrees, the same 43 px give x 683.
test('a stroke that starts near the ruler runs straight beside its edge', () => {
  const ruler = { x: 640, y: 360, angle: 0 }
  const start = { x: 300, y: 420 }
  const stroke = new Stroke(start, snapToRuler(ruler, start, 4))
  for (const point of through(400, 600, 800, 100)) stroke.extend(point)
  expect(stroke.points).toEqual(through(300, 403, 800, 403))
  expect(snapToRuler(ruler, { x: 300, y: 430 }, 4)).toBeNull()
  expect(snapToRuler(ruler, { x: 170, y: 420 }, 4)).toBeNull()
  expect(snapToRuler({ ...ruler, angle: 90 }, { x: 690, y: 100 }, 4)?.(start).x).toBeCloseTo(683)
})

// Columns: the stroke, the pointer's way, the mode and how many pieces remain. A whole stroke of
// width 4 is taken within max(8, 4 / 2 + 4) = 8 px, so 7 px away is enough. Turned by 90 degrees
// about its middle (300, 300), the line runs from y 100 to 500, so (300, 150) meets it and (150,
// 300) does not.
test.each([
  ['the middle of a line of two points', line(400), [300, 300], 'point', 2],
  ['one end of it', line(400), [100, 300], 'point', 1],
  ['the whole of a dot', line(2), [100, 300], 'point', 0],
  ['a line that it crosses between two events', line(400), [300, 200, 300, 400], 'point', 2],
  ['a whole stroke', line(400), [300, 307], 'stroke', 0],
  ['a turned stroke where it is drawn', line(400, { rot: 90 }), [300, 150], 'stroke', 0],
  ['nothing where a turned stroke was', line(400, { rot: 90 }), [150, 300], 'stroke', 1],
  ['nothing of a hidden stroke', line(400, { hide: true }), [300, 300], 'stroke', 1],
] as const)('the eraser takes %s', (_name, ink, way, mode, left) => {
  const deck = deckWith([slideOf('a', [el('under'), ink, el('over')])])
  eraseAt(deck, 'a', through(...way), mode)
  const kinds = deck.slide('a')!.els.map(({ kind }) => kind)
  // The pieces must take the stroke's place in the stack, between the two boxes.
  expect(kinds).toEqual(['text', ...Array(left).fill('ink'), 'text'])
  deck.undo.undo()
  // One undo brings back the stroke with its old id, although it was removed and its pieces added
  // separately.
  expect(deck.slide('a')!.els.map(({ id }) => id)).toEqual(['under', 'line', 'over'])
})

test('a stroke is stretched, flipped and turned with its box', () => {
  const ink = el('a', { path: 'M 0.0 0.0 L 10.0 5.0', vw: 10, vh: 10, w: 100, h: 20, flipH: true, rot: 90 })
  // The end (10, 5) is stretched to (100, 10) and flipped to (0, 10). Turning it by 90 degrees
  // about the middle (50, 10) gives (50, -40).
  expect(inkPoints(ink).flatMap(({ x, y }) => [x, y].map(Math.round))).toEqual([60, 60, 50, -40])
  // A length of 1400 takes 2. At that rate 100 would take 0.14 and 3500 would take 5, but the
  // limits are 0.35 and 2.5.
  expect([100, 1400, 3500].map(length => strokeTime(line(length)))).toEqual([0.35, 2, 2.5])
})

// Text that cannot be parsed and entries without the needed fields bring back the default pens,
// while an empty list is valid and stays empty. An unknown kind or a width that is no number is
// replaced on its own, and the rest of the pen is kept.
test.each([
  ['{', DEFAULT_PENS],
  ['[{"id":"a"}]', DEFAULT_PENS],
  ['[null]', DEFAULT_PENS],
  ['[]', []],
  [
    '[{"id":"a","color":"#123456","kind":"quill","width":"x"}]',
    [{ id: 'a', color: '#123456', kind: 'pen', width: 3 }],
  ],
])('stored pens %s', (stored, pens) => {
  localStorage.setItem('slidmere.pens', stored)
  expect(readPens()).toEqual(pens)
})
