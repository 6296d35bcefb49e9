/*
 * Drags one frame with the pointer and compares the preview with positions worked out by hand.
 * Each case goes through `drag`, which sets up a slide with one guide and one other object, and
 * returns the previewed frame together with its smart lines. The cases cover moving, resizing and
 * turning, with and without Shift, Alt and snapping. The last test takes previews on to
 * `changedIn`, which reduces a frame to what the drag has altered.
 */
import { expect, test } from 'vitest'
import { changedIn, type Drag, previewOf } from './gestures'
import { stageOf } from './size'
import { DEFAULT_GRID, type GridPrefs } from './snapping'

const FRAME = { x: 200, y: 100, w: 200, h: 100 }
/**
 * Its left edge at 503 and the guide at 497 are equally far from 500, where a move by 300 brings
 * the frame's left edge. That makes the tie which the guide wins once guides are on.
 */
const OTHER = { x: 503, y: 500, w: 50, h: 50 }

/**
 * The press is at 0, 0, so `x` and `y` are both the way moved and the pointer's place. Turning
 * goes by the place, seen from the frame's centre at 300, 150: the pointer at 400, 162 stands near
 * 97°, which Shift brings to 90.
 */
function drag(
  grip: Drag['grip'],
  x: number,
  y: number,
  keys = '',
  prefs: Partial<GridPrefs> = {},
  rot?: number,
) {
  const snap = {
    prefs: { ...DEFAULT_GRID, ...prefs },
    guides: { x: [497], y: [] },
    others: [OTHER],
    scale: 1,
    stage: stageOf(1280),
  }
  const held = { grip, start: { x: 0, y: 0 }, frames: new Map([['a', { ...FRAME, rot }]]), snap }
  const { frames, lines } = previewOf(held, { x, y }, { shiftKey: keys === 'shift', altKey: keys === 'alt' })
  return { ...frames.get('a'), lines }
}

// Turned by 90°, the top side faces right: 40 to the right makes the height 140 and moves the
// centre by 20 to 320, 150, hence x 220 and y 80.
test.each([
  ['Shift keeps a tie to the vertical', drag('move', 30, 30, 'shift'), { x: 200, y: 130 }],
  ['Shift keeps the larger move', drag('move', 31, 30, 'shift'), { x: 231, y: 100 }],
  ["the middle snaps to the slide's", drag('move', 346, 0), { x: 540, lines: [{ axis: 'x', at: 640 }] }],
  ['Alt leaves it free', drag('move', 346, 0, 'alt'), { x: 546, lines: [] }],
  ['an edge snaps to another object', drag('move', 300, 0), { x: 503 }],
  ['a guide wins a tie', drag('move', 300, 0, '', { guides: true }), { x: 497 }],
  ['the grid takes the leading edge', drag('move', 9, 0, '', { snapGrid: true }), { x: 205, lines: [] }],
  ['the opposite edge stays', drag('w', 50, 9), { x: 250, w: 150, h: 100 }],
  ['nothing gets smaller than 10', drag('w', 195, 0), { x: 390, w: 10 }],
  ['Shift keeps the proportions', drag('nw', -100, -10, 'shift'), { x: 100, y: 50, w: 300, h: 150 }],
  ['but not on an edge', drag('e', 100, 0, 'shift'), { w: 300, h: 100 }],
  // 200 × 100 at (200, 100), turned: it is seen from x 250 to 350 and from y 50 to 250.
  ['a turned side follows the pointer', drag('n', 40, 9, '', {}, 90), { x: 220, y: 80, w: 200, h: 140 }],
  ['and so does a corner', drag('se', -30, 20, '', {}, 90), { x: 175, y: 95, w: 220, h: 130 }],
  ['a turned frame snaps by the edges that are seen', drag('move', 253, 0, '', {}, 90), { x: 453 }],
  ['left of the centre is 270°', drag('rotate', 0, 150), { ...FRAME, rot: 270 }],
  ['Shift turns in steps', drag('rotate', 400, 162, 'shift'), { rot: 90 }],
  ['almost a whole turn is none', drag('rotate', 299.9, 0), { rot: undefined }],
])('%s', (_name, preview, expected) => {
  // Compares only the fields that a case names.
  expect(preview).toMatchObject(expected)
})

test('a drag leaves to others what it has not changed of a frame', () => {
  // `lines` belongs to the preview, not to the frame, and is taken out before comparing.
  const { lines: _moving, ...moved } = drag('move', 30, 0, 'alt')
  const { lines: _resizing, ...resized } = drag('se', 30, 20)
  expect([moved, resized].map(frame => changedIn({ ...FRAME, ...frame }, FRAME))).toEqual([
    { x: 230 },
    { w: 230, h: 120 },
  ])
})
