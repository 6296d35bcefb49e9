/*
 * Sets small lines with known edges on a page and checks the frame that comes out: its ends, its
 * fixed point, its share and its size. The lines are plain boxes, so the expected numbers can be
 * worked out from x, y and w. A share of 0 lets a line grow to the right, 1 to the left, and 0.5
 * to both sides. How lines are marked as filling their column is checked here as well.
 */
import { expect, test } from 'vitest'
import { type FramedLine, frameOf, roomIn, withFilledLines } from './lineFrame'

/**
 * An eighth of it, 37.5, is the widest margin that is assumed: lines may reach from 37.5 to 262.5
 * unless one of them stands further out.
 */
const PAGE = 300
const line = (x: number, y: number, w: number, text = 'Rent') => ({
  x,
  y,
  w,
  h: 10,
  size: 8,
  rtl: false,
  text,
})
const filled = (x: number, y: number, w: number) => ({ ...line(x, y, w), isJustified: true })
/**
 * It stands at the height of the line under test. With such a neighbour one flush row is enough to
 * tell a side other than the line's own; without it two are needed.
 */
const BESIDE = line(200, 0, 20)

test.each([
  ['flush left', [line(50, 20, 30)], 0],
  ['flush right', [line(40, 20, 30)], 1],
  ['centred', [line(45, 20, 30)], 0.5],
  ['alone', [line(40, 90, 30)], 0],
])('a line of a column that stands %s', (_how, others, share) => {
  expect(frameOf(line(50, 0, 20), [...others, BESIDE], PAGE).share).toBe(share)
})

test('a line outside a table says nothing of a cell that has its middle there by chance', () => {
  const cell = { x: 48, y: -5, w: 100, h: 20 }
  const signature = { ...line(50, 0, 60), cell }
  // Both middles are at 80, but this row has no cell and is left out. What is left to tell is the
  // room: 0.5 to the left, 36.5 to the right.
  expect(frameOf(signature, [line(48, -20, 64)], PAGE, cell).share).toBe(0)
  const heading = { ...line(60, -20, 40), cell: { ...cell, y: -25 } }
  expect(frameOf(signature, [heading], PAGE, cell).share).toBe(0.5)
})

test('an amount among others of its length keeps its right end', () => {
  expect(frameOf(line(50, 0, 20, '24,000'), [line(50, 20, 20)], PAGE).share).toBe(1)
  expect(frameOf(line(50, 0, 20), [line(50, 20, 20)], PAGE).share).toBe(0)
})

test('figures of one length with a unit keep the end that the next column is close to', () => {
  const rows = [0, 20, 40].flatMap(y => [line(10, y, 20, 'Hall'), line(110, y, 40, '4.80 × 4.10 m')])
  const shareAmong = (next: number) =>
    frameOf(rows[1]!, [...rows.filter(row => row !== rows[1]), line(next, 0, 30), line(next, 20, 40)], PAGE)
      .share
  // A column at 156 is 6 from the figures' end at 150, less than their height of 10, while "Hall"
  // ends 80 before them. At 200 the distance is 50.
  expect([shareAmong(156), shareAmong(200)]).toEqual([1, 0])
})

test('the label of a dotted line stays where it is', () => {
  const others = [line(40, 0, 220, 'Name: ......'), line(150, 40, 110, 'Parking: ......'), line(40, 20, 90)]
  expect(frameOf(line(150, 20, 110, 'Number: ......'), others, PAGE).share).toBe(0)
})

test('a price in the middle of a coloured box stays there, however little room it leaves', () => {
  const box = { x: 100, y: 0, w: 34, h: 10 }
  // 107 - 101.5 and 132.5 - 127 both leave 5.5.
  expect(frameOf(line(107, 0, 20, '€895'), [], PAGE, box)).toMatchObject({ share: 0.5, at: 117 })
})

test('an Arabic column that stands flush left is told by rows of other widths', () => {
  const cell = { x: 48, y: -5, w: 100, h: 20 }
  const arabic = (y: number, w: number) => ({
    ...line(50, y, w, 'الثالثة'),
    rtl: true,
    cell: { ...cell, y: y - 5 },
  })
  // The row at 20 is as wide as the line and tells nothing. The one at 40 is just too far off to
  // be near, but is reached by way of the other, and only its left edge agrees.
  expect(frameOf(arabic(0, 20), [arabic(20, 20), arabic(40, 16)], PAGE, cell).share).toBe(0)
})

test('row numbers stand as their heading does, and without one they keep their start', () => {
  // Steps of 20 lead from the line at 100 up to a heading at 20, which would be out of reach
  // without these rows.
  const numbers = [40, 60, 80].map(y => line(50, y, 5, '2'))
  const beside = line(100, 100, 40)
  const shareAmong = (others: ReturnType<typeof line>[], cell?: Parameters<typeof frameOf>[3]) =>
    frameOf(line(50, 100, 5, '3'), [...others, ...numbers, beside], PAGE, cell).share
  expect(shareAmong([line(50, 20, 15, 'No.')])).toBe(0)
  expect(shareAmong([line(40, 20, 15, 'Qty')])).toBe(1)
  expect(shareAmong([])).toBe(0)
  // The cell leaves 28.5 on the left and 1.5 on the right.
  expect(shareAmong([], { x: 20, y: 95, w: 38, h: 20 })).toBe(1)
})

test('a title in the middle stays there, and one that only a line of the text ends with keeps its start', () => {
  expect(frameOf(line(100, 0, 100), [filled(40, 40, 220)], PAGE)).toMatchObject({ share: 0.5, at: 150 })
  // Just one row ends at 140 as the line does, and nothing stands beside it, so two would be
  // needed.
  expect(frameOf(line(50, 0, 90), [line(40, 20, 100), line(40, 32, 180)], PAGE).share).toBe(0)
})

test('a heading at the other margin of the page ends there, and an entry that ends before it keeps its start', () => {
  const shareAt = (x: number) => frameOf(line(x, 0, 60), [line(40, 0, 50), line(40, 40, 100)], PAGE).share
  // The first ends at 262.5, the margin itself; the second ends 22.5 before it.
  expect([shareAt(202.5), shareAt(180)]).toEqual([1, 0])
})

test('a line that was set smaller than its paragraph is as large as that again where it has room', () => {
  const [above, small, below] = [filled(40, 0, 220), { ...filled(40, 12, 220), size: 7 }, line(40, 24, 60)]
  expect(frameOf(small, [above, below], PAGE).size).toBe(8)
  expect(frameOf(small, [above, { ...below, size: 7 }], PAGE).size).toBe(7)
  // Rows 32 and 28 away are beyond 1.6 line heights, which is 16 here.
  expect(
    frameOf(
      small,
      [
        { ...above, y: -20 },
        { ...below, y: 40 },
      ],
      PAGE,
    ).size,
  ).toBe(7)
})

test('a line that tells its full size is as large as that again where it has room', () => {
  expect(frameOf({ ...line(50, 0, 20), fullSize: 12 }, [line(50, 20, 30), BESIDE], PAGE).size).toBe(12)
})

test('a justified line fills its column, and the last one of the paragraph ends with it', () => {
  const text = [filled(40, 0, 100), filled(160, 0, 100), filled(40, 12, 100), filled(160, 12, 100)]
  expect(frameOf(text[0]!, text.slice(1), PAGE)).toMatchObject({ from: 40, to: 140, isFilled: true })
  const last = frameOf(line(40, 24, 60), text, PAGE)
  expect([last.isFilled, last.to, roomIn(last)]).toEqual([undefined, 140, 100])
})

test('a heading may be wider than a column further down, below lines across both', () => {
  const columns = [filled(40, 60, 100), filled(160, 60, 100)]
  const widest = (between: readonly FramedLine[]) =>
    frameOf(line(40, 0, 60), [...between, ...columns], PAGE).to
  // The line between runs from 40 to 240, across the column's edge at 140, so the limit is the
  // margin at 262.5.
  expect(widest([line(40, 30, 200)])).toBeGreaterThan(widest([]))
})

test.each([
  [0, 50],
  [1, 30],
  [0.5, 40],
])('a line of which %s stands to the left of its fixed point may be %s wide', (share, width) => {
  // For 0.5 the point is at 60: 20 / 0.5 = 40 on the left and 40 / 0.5 = 80 on the right, of which
  // the smaller counts.
  expect(roomIn({ from: 40, to: 100, at: 50 + share * 20, share, size: 8 })).toBe(width)
})

test('a line ends before the border of its cell and before its neighbours', () => {
  const span = (others: ReturnType<typeof line>[], cell?: Parameters<typeof frameOf>[3]) => {
    const { from, to } = frameOf(line(50, 0, 20), others, PAGE, cell)
    return [from, to]
  }
  expect(span([line(100, 0, 20)], { x: 45, y: -5, w: 30, h: 20 })).toEqual([46.5, 73.5])
  // The gap is 0.3 * 10 = 3, hence 20 + 3 and 100 - 3. The line at y 9 overlaps by 1, less than
  // the 2 that make a neighbour.
  expect(span([line(0, 0, 20), line(100, 2, 20), line(75, 20, 9), line(75, 9, 9)])).toEqual([23, 97])
  expect(span([line(90, -6, 20), line(95, 6, 20), line(0, 50, 300)])).toEqual([0, 87])
  expect(span([filled(40, -40, 60)], { x: 45, y: -5, w: 100, h: 20 })).toEqual([46.5, 143.5])
})

test.each([
  ['set from edge to edge', [240, 240, 240, 90], [true, true, true, false]],
  ['that end where their words do', [240, 221, 236, 90], [false, false, false, false]],
])('lines without drawn blanks, %s, tell whether they fill their column', (_how, widths, wanted) => {
  const texts = [
    'the parties agree that',
    'all that was paid before',
    'goes back within a week',
    'of that day only',
  ]
  const lines = texts.map(
    (text, i): FramedLine => ({
      text,
      rtl: false,
      size: 10,
      x: 50,
      y: 12 * i,
      w: widths[i]!,
      h: 12,
    }),
  )
  expect(withFilledLines(lines).map(line => !!line.isJustified)).toEqual(wanted)
  expect(withFilledLines(lines, true)).toEqual(lines) // drawn blanks would be widened
})

test('lines of an address at the right margin fill no column', () => {
  const words = ['Hartwell Office Interiors Ltd', '12 King Street, Leeds', 'Registered in England, no. 41']
  const lines = [80, 65, 74].map((w, i) => line(290 - w, 12 * i, w, words[i]))
  // They all end at 290 but begin at 210, 225 and 216, so no two share a start.
  expect(withFilledLines(lines)).toEqual(lines)
})

test('the value of a field that was cut off at its edge is corrected inside the field', () => {
  const value = { ...line(60, 100, 50), field: 'Rent' }
  const { from, to } = frameOf(value, [], PAGE, { x: 20, y: 95, w: 80, h: 20 })
  // The value itself runs on to 110; without a field its frame would reach as far.
  expect([from, to]).toEqual([21.5, 98.5])
})

test('a short value of a field grows from its own side, whatever stands below it', () => {
  const value = { ...line(24, 100, 5, '5'), field: 'Days' }
  const [below, box] = [line(20.5, 130, 12, 'Irbid'), { x: 20, y: 95, w: 80, h: 20 }]
  expect(roomIn(frameOf(value, [below], PAGE, box))).toBe(74.5)
})
