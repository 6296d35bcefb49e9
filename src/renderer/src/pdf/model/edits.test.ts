/*
 * Checks the pure steps behind editing: the history of states, edits that follow their pages,
 * choosing pages, placing boxes and undoing predictors. Most cases compare plain values; the
 * history ones also compare identity, since undo and redo hand back the stored snapshots
 * themselves.
 */
import * as pdfjs from 'pdfjs-dist/legacy/build/pdf.mjs'
import { expect, test } from 'vitest'
import { dropPlace, pickPage, trimSelection } from './choosing'
import {
  editOf,
  historyReducer,
  type PdfEdit,
  remapEdits,
  type StampEdit,
  startHistory,
  type TextEdit,
} from './edits'
import { OPERATIONS } from './operations'
import { resizedBox, stampBox } from './placing'
import { undoPredictor } from './predictors'

const stamp = (key: string, page = 0): StampEdit => ({
  kind: 'stamp',
  key,
  page,
  x: 0,
  y: 0,
  w: 9,
  h: 9,
  src: '',
  what: 'picture',
})

test('the renderer still numbers its operations as the analysis knows them', () => {
  expect(pdfjs.OPS).toMatchObject(OPERATIONS)
})

test('undo brings back the very state, and a new edit ends redoing', () => {
  const start = startHistory(new Blob())
  const one = historyReducer(start, { type: 'apply', key: 'a', edit: stamp('a') })
  const undone = historyReducer(one, { type: 'undo' })
  expect(undone.cur).toBe(start.cur)
  expect(historyReducer(undone, { type: 'redo' }).cur).toBe(one.cur)
  expect(historyReducer(start, { type: 'undo' })).toBe(start)
  // An apply without an edit deletes its key. Even where that key is absent it makes a new state,
  // so the past grows to one and the undone state can't be redone.
  const other = historyReducer(undone, { type: 'apply', key: 'b' })
  expect([other.past.length, other.future.length]).toEqual([1, 0])
})

test('edits follow their pages, and a block finds its own by its place', () => {
  const rect = [10, 10, 50, 20] as const
  const line = { kind: 'text', key: 't', page: 2, pdfRect: rect } as unknown as TextEdit
  const edits = new Map<string, PdfEdit>([
    ['t', line],
    ['s', stamp('s', 1)],
  ])
  // The map is read by old page: page 1 is gone and takes the stamp along, page 2 becomes page 1.
  const moved = remapEdits(edits, [0, null, 1])
  expect([...moved.keys()]).toEqual(['t'])
  expect(editOf(moved.values(), 'text', 1, [10.01, 10, 50, 20])?.key).toBe('t')
  expect(editOf(moved.values(), 'text', 2, rect)).toBeUndefined()
  expect(editOf(moved.values(), 'text', 1, [10, 22, 50, 32])).toBeUndefined()
})

test('choosing and dropping pages', () => {
  expect(pickPage([2], 2, 2, { shift: false, ctrl: true }).pages).toEqual([2])
  expect(pickPage([1], 1, 3, { shift: true, ctrl: true })).toEqual({ pages: [1, 2, 3], anchor: 1 })
  // The gap after page 4 is place 5; the two dragged pages before it leave, which makes it 3.
  expect(dropPlace([1, 3], { index: 4, after: true })).toBe(3)
  expect(dropPlace([1, 3], { index: 2, after: false })).toBe(1)
  expect(trimSelection([3, 4], 2)).toEqual([1])
})

test('resizing keeps the opposite corner, placing keeps to the page', () => {
  // Width doubles from 40 to 80 and height follows from 20 to 40, while the lower right corner
  // stays at 50, 30.
  expect(resizedBox({ x: 10, y: 10, w: 40, h: 20 }, 'nw', -40, 0)).toEqual({ x: -30, y: -10, w: 80, h: 40 })
  const picture = { src: '', w: 240, h: 120, what: 'picture' } as const
  expect(stampBox(picture, { width: 200, height: 300 }, 0, 290)).toEqual({ x: 0, y: 210, w: 180, h: 90 })
})

// In the PNG case each row of three starts with its filter, 2, which adds the row above: 1 + 1, 1
// + 2, 1 + 3. TIFF adds the sample to the left and wraps, so 6 + 255 gives 5; with half bytes,
// each row is filled up to whole bytes.
test.each([
  ['PNG rows', 12, 8, [2, 1, 2, 3, 2, 1, 1, 1], [1, 2, 3, 2, 3, 4]],
  ['TIFF bytes', 2, 8, [1, 1, 1, 5, 1, 255], [1, 2, 3, 5, 6, 5]],
  ['TIFF half bytes', 2, 4, [0x11, 0x10], [0x12, 0x30]],
])('predictors: %s', (_name, predictor, bits, data, expected) => {
  const settings = { predictor, bits, colors: 1, columns: 3 }
  expect([...undoPredictor(Uint8Array.from(data), settings)]).toEqual(expected)
})
