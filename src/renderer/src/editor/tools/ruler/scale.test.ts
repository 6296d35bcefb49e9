import { expect, test } from 'vitest'
import { DEFAULT_LAYOUT } from '../../pageLayout/model'
import { dragged, type HandleName, markerPlace, textEdges, ticks } from './scale'

const HANDLES = { marginLeft: 96, marginRight: 96, indent: 0, textIndent: 0 }
const A4 = textEdges(DEFAULT_LAYOUT, HANDLES)
const labels = (rtl: boolean) =>
  ticks(A4, rtl)
    .filter(({ label }) => label)
    .sort((a, b) => a.x - b.x)
    .map(({ label }) => label)

test('centimetres are counted from where lines begin', () => {
  const across = Array.from({ length: 18 }, (_, i) => i + 1)
  expect(labels(false)).toEqual([2, 1, ...across])
  expect(labels(true)).toEqual([...across.toReversed(), 1, 2])
  expect(markerPlace(A4, true, 48)).toBe(794 - 96 - 48)
})

test('a gutter on the left belongs to the margin', () => {
  expect(textEdges({ ...DEFAULT_LAYOUT, gutter: 20 }, HANDLES).left).toBe(116)
  expect(textEdges({ ...DEFAULT_LAYOUT, gutter: 20, gutterPos: 'top' }, HANDLES).left).toBe(96)
})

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
