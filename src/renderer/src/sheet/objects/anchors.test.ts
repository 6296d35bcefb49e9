/*
 * Checks that anchors and screen boxes convert into each other without loss, and that drags and
 * resizes give the expected changes. A synthetic pane with uniform cells stands in for the grid,
 * so the expected numbers can be worked out by hand. Drops run the whole path: `moving` limits the
 * shift, then `dropped` turns the shifted box back into an anchor.
 */
import { expect, test } from 'vitest'
import { Axis } from '../model/layout'
import type { SheetObject } from '../model/records'
import { anchorOf, objectRect, type Pane } from './anchors'
import { dropped, moving, resizing } from './dragging'

/** Cells of 72 × 22; `frozen` rows and columns stand still. */
function paneOf({ rtl = false, zoom = 1, frozen = 0, scroll = 0 }): Pane {
  const lines = (size: number) => ({
    axis: new Axis(size, 1000, new Map()),
    head: 30 * zoom,
    frozen,
    frozenSize: frozen * size * zoom,
    scroll,
  })
  return { rtl, zoom, width: 1000, rows: lines(22), cols: lines(72) }
}

const at = (r: number, c: number, more: Partial<SheetObject> = {}): SheetObject => ({
  kind: 'picture',
  anchor: { r, c, dx: 20, dy: 5 },
  w: 200,
  h: 100,
  ...more,
})

const PANES = [false, true].flatMap(rtl =>
  [0.5, 1, 2].flatMap(zoom =>
    [0, 2].flatMap(frozen => [0, 333].map(scroll => ({ rtl, zoom, frozen, scroll }))),
  ),
)

test.each(PANES)('an anchor comes back from its box, also from out of sight: %o', settings => {
  const pane = paneOf(settings)
  for (const object of [at(0, 0), at(1, 9), at(3, 3), at(60, 20)]) {
    // The old anchor is needed here: row 3, scrolled beneath two frozen rows, would otherwise be
    // read as a frozen row.
    expect(anchorOf(objectRect(object, pane), pane, object.anchor)).toEqual(object.anchor)
  }
})

test.each([
  [false, 30],
  [true, 10],
])('a move to the right counts from the start side (right to left %s)', (rtl, dx) => {
  const pane = paneOf({ rtl, zoom: 2 })
  expect(dropped(at(3, 3), moving([at(3, 3)], pane, 10, 0), pane).anchor).toEqual({ r: 3, c: 3, dx, dy: 5 })
})

test('an object dropped on the frozen rows stays there; a group stops together at the first row', () => {
  const pane = paneOf({ frozen: 2, scroll: 220 })
  // Row 13 starts at 286. With dy 5, scroll 220 and the shift of -44, the corner lies 27 below the
  // header: row 1 (22) plus 5.
  expect(dropped(at(13, 9), moving([at(13, 9)], pane, 0, -44), pane).anchor.r).toBe(1)
  expect(moving([at(1, 1), at(9, 9)], pane, -500, -500)).toMatchObject({ dx: -92, dy: -27 })
})

// In the last case the width can shrink only from 40 to 16, hence 24; `w` leaves the height alone,
// even below the least size.
test.each([
  ['a picture keeps its proportions', at(0, 0), 'se', 50, 0, { dx: 0, dy: 0, dw: 50, dh: 25 }],
  ['from the opposite corner too', at(0, 0), 'nw', 0, -25, { dx: -50, dy: -25, dw: 50, dh: 25 }],
  ['a chart stretches', at(0, 0, { kind: 'chart' }), 'se', 50, 0, { dw: 50, dh: 0 }],
  [
    'the far edge stays at the least size',
    at(0, 0, { w: 40, h: 6 }),
    'w',
    100,
    9,
    { dx: 24, dw: -24, dh: 0 },
  ],
] as const)('resizing: %s', (_name, object, handle, x, y, change) => {
  expect(resizing(object, handle, x, y)).toMatchObject(change)
})
