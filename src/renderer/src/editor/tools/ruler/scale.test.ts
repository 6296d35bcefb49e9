/*
 * Checks the ruler's arithmetic without a browser or an editor, on a page 794 px wide with margins
 * of 96. The page's edges are worked out once and shared by the checks of the numbers and markers,
 * while the drags are given a page width directly. Expected places are written as sums where that
 * shows how they come about.
 */
import { expect, test } from 'vitest'
import { DEFAULT_LAYOUT } from '../../pageLayout/model'
import { dragged, type HandleName, isTurned, markerPlace, textEdges, ticks } from './scale'

const HANDLES = { marginLeft: 96, marginRight: 96, indent: 0, textIndent: 0 }
const A4 = textEdges(DEFAULT_LAYOUT, HANDLES)
const labels = (rtl: boolean) =>
  ticks(A4, rtl)
    .filter(({ label }) => label)
    .sort((a, b) => a.x - b.x)
    .map(({ label }) => label)

test('centimetres are counted from where lines begin', () => {
  // The text is 602 px wide and the page goes on for 96 px beyond it. From x = 96 there are 698 px
  // to the far edge, or 18.47 cm, hence 18 numbers; the 96 px behind hold 2.54 cm, hence 1 and 2.
  const across = Array.from({ length: 18 }, (_, i) => i + 1)
  expect(labels(false)).toEqual([2, 1, ...across])
  expect(labels(true)).toEqual([...across.toReversed(), 1, 2])
  expect(markerPlace(A4, true, 48)).toBe(794 - 96 - 48)
})

test('a gutter on the left belongs to the margin', () => {
  expect(textEdges({ ...DEFAULT_LAYOUT, gutter: 20 }, HANDLES).left).toBe(116)
  expect(textEdges({ ...DEFAULT_LAYOUT, gutter: 20, gutterPos: 'top' }, HANDLES).left).toBe(96)
})

test('on even pages that face others the margins stand the other way round', () => {
  const layout = { ...DEFAULT_LAYOUT, mirrorMargins: true, gutter: 20 }
  const handles = { ...HANDLES, marginLeft: 150, marginRight: 50 }
  const edges = (page: number) => textEdges(layout, handles, isTurned(layout, page))
  // The inner margin is 150 + 20 = 170. Page 1 has it on the left; page 2 has it on the right,
  // where the text ends at 794 - 170 = 624.
  expect([edges(1), edges(2)]).toEqual([
    { w: 794, left: 170, right: 744 },
    { w: 794, left: 50, right: 624 },
  ])
  expect(dragged('marginLeft', handles, 794, false, -10, true)).toBe(160)
  expect(dragged('marginRight', handles, 794, false, -10, true)).toBe(40)
})

// Each drag starts from margins of 96 and an indent of 40.
test.each<[string, HandleName, boolean, number, number]>([
  ['a left margin grows to the right', 'marginLeft', false, 10.4, 106],
  ['a right margin grows to the left', 'marginRight', false, -10, 106],
  ['margins leave room for text', 'marginLeft', false, 900, 794 - 96 - 96],
  ['an indent follows the paragraph', 'indent', true, -30, 70],
  ['an indent ends at the margin', 'indent', false, -90, 0],
  ['a first line hangs no further than the margin', 'textIndent', false, -90, -40],
  ['nothing is indented for ever', 'indent', false, 900, 480],
])('%s', (_name, handle, rtl, dx, expected) => {
  expect(dragged(handle, { ...HANDLES, indent: 40 }, 794, rtl, dx)).toBe(expected)
})
