import { expect, test } from 'vitest'
import { wordKeyText } from './protectionHash'

// Worked out with another program from the published tables.
test.each([
  ['Example', '7EEDCE64'],
  ['سرّي جدًّا', '4BA53991'],
  ['a password longer than fifteen', 'F0D909D8'],
  ['a password long', 'F0D909D8'],
  ['', '00000000'],
])('the older key of "%s"', (password, key) => {
  expect(wordKeyText(password)).toBe(key)
})
