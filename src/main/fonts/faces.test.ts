/*
 * Runs lists of variants through `cleanVariants` and `pickFaces` and compares the faces as short
 * names.
 */
import { expect, test } from 'vitest'
import { cleanVariants, pickFaces } from './faces'

// 300 and 500 are equally far from 400, so the first stays; 500 is nearer to 700.
test.each([
  ['regular and bold, upright and italic', ['100', '400', '700', '900', '400i', '700i'], '400 700 400i 700i'],
  ['the first of two that are equally near', ['300', '500'], '300 500'],
  ['one face of a family that is heavy only', ['900'], '900'],
  ['italic faces alone', ['400i'], '400i'],
  ['nothing from what are no variants', ['bold', '1', 400, '../400'], ''],
])('picks %s', (_name, variants, faces) => {
  const names = pickFaces(cleanVariants(variants)).map(
    ({ weight, style }) => `${weight}${style === 'italic' ? 'i' : ''}`,
  )
  expect(names.join(' ')).toBe(faces)
})
