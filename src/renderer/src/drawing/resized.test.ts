/*
 * Checks that a drawing stretched by hand keeps that size when its record changes, with expected
 * sizes worked out from known natural ones.
 */
import { expect, test } from 'vitest'
import { type DrawingSpec, defaultShape } from '.'
import { asResized, changedSize } from './resized'

const steps: DrawingSpec = { kind: 'smartart', layout: 'process', items: ['one', 'two'] } // 560 × 110
const flat = { width: 280, height: 110 }

test.each<[string, DrawingSpec, DrawingSpec, object]>([
  ['with other words keeps its size', steps, { ...steps, items: ['one', 'three'] }, flat],
  ['of another form keeps its scale', steps, { ...steps, layout: 'cycle' }, { width: 210, height: 210 }],
])('a resized drawing %s', (_name, old, next, size) => {
  // Half of 560 gives a scale of 0.5 across. The cycle is square, unlike the flat process, so 0.5
  // counts for both its sides: 420 becomes 210.
  expect(changedSize(old, flat, next)).toEqual(size)
})

test('the dialog of a resized shape tells its size, and what is written there counts', () => {
  const shape = defaultShape('rect') // 160 × 110, and its outline
  // The outline is not part of the record: 160 + 321.5 − 161.5 = 320.
  const shown = asResized(shape, { width: 321.5, height: 61.5 })
  expect(shown).toMatchObject({ w: 320, h: 60 })
  expect(changedSize(shape, flat, { ...shown, w: 200 } as DrawingSpec)).toMatchObject({
    width: 201.5,
    height: 61.5,
  })
})
