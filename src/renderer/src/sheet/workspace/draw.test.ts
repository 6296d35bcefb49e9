/*
 * Draws strokes on a made-up view of a sheet and checks where they land, what the eraser and the
 * lasso pick, and how a replay is timed. A stroke goes from pane pixels to a sheet object through
 * `inkObject`, and is then measured or hit in pane pixels again, so both conversions have to
 * agree. The geometry tests put their objects straight into a sheet and need no screen. The last
 * test works through a screen's commands instead, with pens kept in a stubbed `localStorage` and
 * dialog answers queued in advance.
 */
import { expect, test, vi } from 'vitest'
import type { PenSpec } from '../../ink'
import { Axis } from '../model/layout'
import type { SheetObject } from '../model/records'
import { nextTurn } from '../model/slices'
import { objectRect } from '../objects'
import type { Pane } from '../objects/anchors'
import { bookOf } from '../testing/books'
import { screenOf } from '../testing/screen'
import { erasedAt, inkObject, lassoed, replayOf } from '../tools/draw/strokes'

const PEN: PenSpec = { kind: 'pen', color: '#000000', width: 4 }

/**
 * Both axes have a frozen first line and a scroll of 300, so a conversion that forgets either one
 * moves the stroke. The frozen size grows with the zoom: the first column takes 36 pixels at 0.5
 * and 144 at 2.
 */
function paneOf(zoom = 1, rtl = false): Pane {
  const lines = (size: number) => ({
    axis: new Axis(size, 1000, new Map()),
    head: 20,
    frozen: 1,
    frozenSize: size * zoom,
    scroll: 300,
  })
  return { zoom, rtl, width: 1000, rows: lines(22), cols: lines(72) }
}

/**
 * Points are x and y in turn, so this runs level from 300 to 500 at height 200. Its centre, 400 by
 * 200, is what the tests below aim at.
 */
const line = (pane = paneOf()) =>
  inkObject({ pen: PEN, points: [300, 200, 500, 200], ms: 100, inkToShape: false }, pane)

function sheetWith(objects: Record<string, SheetObject>) {
  const { sheet } = bookOf()
  for (const [id, object] of Object.entries(objects)) sheet.objects.set(id, object)
  return sheet
}

test.each([
  [0.5, false],
  [2, false],
  [0.5, true],
  [2, true],
])('a stroke at zoom %d (right to left: %s) stays under the pen', (zoom, rtl) => {
  const pane = paneOf(zoom, rtl)
  const object = line(pane)
  const { x, y, w, h } = objectRect(object, pane)
  // The allowed drift is one sheet unit, which covers `zoom` pixels on the screen.
  expect(Math.hypot(x + w / 2 - 400, y + h / 2 - 200)).toBeLessThanOrEqual(zoom)
  // The width is kept in sheet units: 400 + 4 + 8 = 412 at zoom 0.5, and 100 + 4 + 2 = 106 at zoom
  // 2.
  expect([object.w, object.spec]).toMatchObject([200 / zoom + 4 + 4 / zoom, { pen: PEN }])
})

// The reach ends between 9 and 11 pixels. A quarter turn about the centre makes the stroke run
// from about 100 to 300 at x 400, so 400 by 290 hits it and its old end at 490 by 200 does not.
test.each<[string, Partial<SheetObject>, [number, number], boolean]>([
  ['9 pixels beside', {}, [400, 209], true],
  ['11 pixels beside', {}, [400, 211], false],
  ['over a hidden stroke', { hidden: true }, [400, 200], false],
  ['over a turned stroke', { rot: 90 }, [400, 290], true],
  ['where a turned stroke was', { rot: 90 }, [490, 200], false],
  ['over a picture', { kind: 'picture' }, [400, 200], false],
])('the eraser %s', (_case, fields, point, isErased) => {
  expect(erasedAt(sheetWith({ a: { ...line(), ...fields } }), paneOf(), [point])).toEqual(
    isErased ? ['a'] : [],
  )
})

test('the lasso takes shown objects by their centres', () => {
  // The lasso is a square of 40 pixels around 400 by 200. Widening `beside` from 208 to 400 moves
  // its centre some 96 pixels right, out of the square, though its box still lies under it.
  const sheet = sheetWith({
    inside: line(),
    hidden: { ...line(), hidden: true },
    beside: { ...line(), w: 400 },
  })
  expect(lassoed(sheet, paneOf(), [380, 180, 420, 180, 420, 220, 380, 220])).toEqual(['inside'])
})

test('a replay takes hidden strokes too, each at a pace that can be watched', () => {
  const stroke = (z: number, ms?: number): SheetObject => {
    const { ms: _written, ...spec } = line().spec as { ms: number }
    return { ...line(), z, hidden: true, spec: ms ? { ...spec, ms } : spec }
  }
  // Strokes play by `z`, not in the order of the map. The one of 100 gets 370 before the next
  // starts, the one of 5000 only 1920, and the one without `ms` still gets time of its own before
  // the end.
  const { strokes, end } = replayOf(sheetWith({ c: stroke(3), a: stroke(1, 100), b: stroke(2, 5000) }))
  expect([strokes.map(({ delay }) => delay), end]).toEqual([[0, 370, 2290], 3410])
})

test('pens are edited, added and removed, but not on a protected sheet', async () => {
  const stored = new Map<string, string>()
  vi.stubGlobal('localStorage', { getItem: stored.get.bind(stored), setItem: stored.set.bind(stored) })
  const { cmd, answers, told } = screenOf(bookOf().book)
  const { draw } = cmd
  const answering = async (answer: Record<string, string>, command: () => void) => {
    // The answer has to be queued before the command asks for it; the next turn lets the command
    // use it.
    answers.push({ kind: 'pencil', color: 'red', width: '', ...answer })
    command()
    await nextTurn()
  }
  // The first pick only takes the pen; picking the one in hand asks for its fields. The width of
  // 100 is held to 40, and "red" is not taken as a colour.
  draw.pick(1)
  await answering({ width: '100' }, () => draw.pick(1))
  expect(draw.tool).toEqual({ kind: 'pen', index: 1, pen: { kind: 'pencil', color: '#e11d2e', width: 40 } })
  await answering({}, draw.addPen)
  expect(draw.tool).toMatchObject({ index: 8, pen: { color: '#c2410c', width: 3 } })
  // The new pen is already in hand, so one pick opens it. Removing it empties the hand.
  await answering({ remove: 'yes' }, () => draw.pick(8))
  expect([draw.tool, draw.pens.length]).toEqual([null, 8])
  // Another book on another screen has the same pens, so they are kept outside the book.
  expect(screenOf(bookOf().book).cmd.draw.pens).toEqual(draw.pens)

  cmd.setSheet({ protect: { hash: '', salt: '', allow: [] } })
  await answering({}, draw.addPen)
  expect([draw.tool, draw.pens.length, told]).toEqual([null, 8, ['ورقة محمية']])
})
