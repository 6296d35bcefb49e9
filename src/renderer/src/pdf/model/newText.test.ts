/*
 * Checks where a new text begins after a click on a page or in a form field, and how its frame
 * shifts once something is typed. Most cases pass a text from newTextAt or newTextIn through
 * grownInFrame, which sets the share and the place it grows from. The others cover the labels
 * around a field and the room left in one that is partly filled.
 */
import { expect, test } from 'vitest'
import type { FormField, TextBlock } from './analysis'
import { ASCENT } from './analysis'
import { grownInFrame, isRtlBeside, linesIn, newTextAt, newTextIn, restOf } from './newText'

const PAGE = { x: 50, y: 0, w: 500, h: 800 }
const DOTS = { y: 100, left: 60, right: 300 }
const footOf = ({ y, size }: { y: number; size: number }) => y + ASCENT * size

test('a text that is begun on a writing line stands on it', () => {
  // Clicks at 94 and 106 are 6 points off the line, within the 8 that still count as meant for it.
  for (const y of [94, 100, 106]) expect(footOf(newTextAt(0, 80, y, PAGE, [DOTS]))).toBeCloseTo(100)
  // Too far below the line, so the text is centred on the click: 120 less half of size 12 is 114.
  expect(newTextAt(0, 80, 120, PAGE, [DOTS])).toMatchObject({ x: 80, y: 114 })
  expect(newTextAt(0, 320, 100, PAGE, [DOTS])).toMatchObject({ x: 320, y: 94 })
})

test('on an Arabic form, an account number goes to the left from the right end of its line', () => {
  const typed = (x: number, isRtl: boolean) =>
    grownInFrame(newTextAt(0, x, 100, PAGE, [DOTS]), 'JO94 CBJO 0010', isRtl).frame?.share
  // Only the click at 290 is nearer to the right end. The letters in the number keep the second
  // one from going left merely because the form does.
  expect([typed(290, true), typed(70, true), typed(290, false)]).toEqual([1, 0, 0])
})

test('labels tell from which side a form is written, but not where a field has one in each language', () => {
  const label = (text: string, x: number, w: number, rtl: boolean) =>
    ({ text, x, y: 100, w, h: 12, rtl }) as TextBlock
  const arabic = label('الهاتف', 410, 40, true)
  const field = { x: 200, y: 98, w: 200, h: 16 }
  // The Arabic label is nearest, but "Phone" on the other side is 100 points away, less than the
  // field's width of 200. In the next case "Name" is 200 away from a field of 100, and no longer
  // counts.
  expect(isRtlBeside(field, [label('Phone', 60, 40, false), arabic])).toBe(false)
  expect(isRtlBeside({ ...field, x: 300, w: 100 }, [label('Name', 60, 40, false), arabic])).toBe(true)
})

test('a mark that is typed in a printed box stands in its middle, words begin where it was clicked', () => {
  const box = { y: 100, left: 60, right: 70 }
  const typed = (text: string) => grownInFrame(newTextAt(0, 62, 95, PAGE, [], [box]), text, true)
  expect(footOf(typed('X'))).toBeCloseTo(100)
  for (const mark of ['X', '✓', 'س']) expect(typed(mark).frame).toMatchObject({ at: 65, share: 0.5 })
  expect(typed('نعم').frame).toMatchObject({ at: 62, share: 1 })
})

test('a letter fills the small box that a form has for it', () => {
  // A width of 8 allows a size of about 9.4 at most, and is too narrow for any margin.
  const { size, frame } = newTextIn(0, { x: 50, y: 100, w: 8, h: 16 })
  expect(size).toBeGreaterThan(8)
  expect(frame).toMatchObject({ from: 50, to: 58 })
})

test('the boxes of one field are filled letter by letter, from the side at which the language begins', () => {
  const empty = newTextIn(0, { x: 50, y: 100, w: 200, h: 20, letters: 10 })
  // The direction of the form, true here, has no say in a field with boxes; the typed letters
  // decide.
  const typed = (text: string) => grownInFrame(empty, text, true)
  expect(typed('2181')).toMatchObject({ pitch: 20, rtl: false, frame: { share: 0 } })
  expect(typed('سلمى')).toMatchObject({ pitch: 20, rtl: true, frame: { share: 1 } })
})

test('a field that was filled in by texts on the page goes on under them', () => {
  const field: FormField = { x: 50, y: 100, w: 200, h: 60, name: '', hasLines: true }
  const line = (text: string, y: number, x = 52) => ({ text, x, y, w: 100, h: 14 }) as TextBlock
  const written = line('since August', 102)
  const lines = [written, line('.........', 118), line('a label beside it', 102, 180), line('below', 170)]
  expect(linesIn(field, lines)).toEqual([written])
  // The written line ends at 116 and the field at 160, which leaves 44. A line that ends at 154
  // leaves 6, too little for another.
  expect(restOf(field, [written])).toMatchObject({ y: 116, h: 44 })
  expect(restOf(field, [line('last', 140)])).toBeUndefined()
  expect(restOf({ ...field, hasLines: false }, [written])).toBeUndefined()
})
