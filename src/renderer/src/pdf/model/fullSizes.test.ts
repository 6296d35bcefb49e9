/*
 * Follows a full size through the page's content: written as a mark, read back from its tag, and
 * matched to a line by place and size.
 */
import { expect, test } from 'vitest'
import type { TextEdit } from './edits'
import { fullSizeIn, fullSizeMarks, fullSizeOf } from './fullSizes'
import { pageBox } from './geometry'

const box = pageBox({ media: [0, 0, 200, 300], crop: [0, 0, 200, 300] })
const place = { x: 20, y: 40, w: 60, h: 10 }
const edit = { ...place, text: 'Bank transfer', size: 7.25, frame: { size: 11 } } as unknown as TextEdit

test('a line that was set smaller tells its full size, and only that line has it', () => {
  const [mark = ''] = fullSizeMarks(box, [edit])
  const [, x, y, tag] = /^q 1 0 0 1 (\S+) (\S+) cm \/(\S+) BMC EMC Q$/.exec(mark) ?? []
  // The middle of the line lies at 20 + 60 / 2 = 50 across and 40 + 10 / 2 = 45 down, which is 300
  // - 45 = 255 upward in user space.
  expect([x, y]).toEqual(['50', '255'])
  const sizes = [fullSizeIn(tag!, [50, 45])!]
  expect(fullSizeOf({ ...place, size: 7.25 }, sizes)).toBe(11)
  expect(fullSizeOf({ ...place, size: 11 }, sizes)).toBeUndefined()
  expect(fullSizeOf({ ...place, y: 60, size: 7.25 }, sizes)).toBeUndefined()
})

test('a line that has room tells nothing', () => {
  expect(fullSizeMarks(box, [{ ...edit, size: 11 }])).toEqual([])
})
