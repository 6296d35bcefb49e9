/*
 * Glyphs stand from left to right, so Arabic is reversed before placedTexts looks for the cut that
 * agrees with the font's names.
 */
import { expect, test } from 'vitest'
import { placedTexts } from './displacedTexts'

/** As glyphs stand from left to right. */
const drawn = (typed: string) => [...typed].reverse()

test.each([
  ['its first letters at the end', 'زم المستأجر بالدفعيلت'],
  ['its last letters at the start', 'دفعيلتزم المستأجر بال'],
])('a line that has %s is put right, also where the font misnames a letter', (_how, told) => {
  // One of the 21 names is wrong: the right cut still agrees at 20, well above 0.7.
  const names = drawn('يلتام المستأجر بالدفع')
  expect(placedTexts(drawn(told), names)).toEqual(drawn('يلتزم المستأجر بالدفع'))
})

test('texts of letters that the font does not name stay where they are', () => {
  const line = drawn('يلتزم المستأجر')
  expect(placedTexts(line, line)).toBeUndefined()
  // No cut can agree with Latin names.
  expect(placedTexts(line, drawn('ABCDEFGHIJKLMN'))).toBeUndefined()
})
