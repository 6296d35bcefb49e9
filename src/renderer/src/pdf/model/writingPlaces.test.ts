/*
 * Runs made-up page contents through writingPlaces and compares the places found, in their order;
 * y grows downward.
 */
import { expect, test } from 'vitest'
import type { TextBlock } from './analysis'
import { writingPlaces } from './writingPlaces'

const label = (text: string, x: number, y: number, rtl = false) =>
  ({ text, x, y, w: 40, h: 10, rtl }) as TextBlock

test('a printed form is written on row by row: under the labels of its boxes, and on its dots', () => {
  const rules = [50, 200, 350].map(x => ({ x, top: 100, bottom: 160 }))
  const levels = [100, 130, 160].map(y => ({ y, left: 50, right: 350 }))
  // "full" ends at 153, which leaves 7 of its box down to 160: too little, so only three of the
  // four boxes are expected. The box without a label keeps its top, 130.
  const texts = [label('Surname', 55, 103), label('First name', 205, 103), label('full', 55, 143)]
  const writingLines = [
    { y: 200, left: 220, right: 300 },
    { y: 200, left: 100, right: 180 },
  ]
  const places = writingPlaces({ texts, writingLines, rules, levels })
  expect(places.map(({ x, y }) => [x, Math.round(y)])).toEqual([
    [50, 113],
    [200, 113],
    [200, 130],
    [100, 189],
    [220, 189],
  ])
})

test('an Arabic one begins on the right, and its small boxes are only ticked', () => {
  const rules = [100, 110, 300, 400].map(x => ({ x, top: 100, bottom: 120 }))
  // The first box is 10 wide and yields no place. The second is free, as its label stands outside,
  // from 410.
  const levels = [100, 120].flatMap(y => [
    { y, left: 100, right: 110 },
    { y, left: 300, right: 400 },
  ])
  const writingLines = [60, 180].map(left => ({ y: 200, left, right: left + 80 }))
  const texts = [label('الاسم', 410, 105, true), label('التاريخ', 270, 192, true)]
  expect(writingPlaces({ texts, writingLines, rules, levels }).map(({ x }) => x)).toEqual([300, 180, 60])
})
