/*
 * Feeds `wordAround` positions inside, behind and between words, in Arabic and Latin script, and
 * compares the slice it yields.
 */
import { expect, test } from 'vitest'
import { wordAround } from './wordAround'

test.each([
  ['العام الجامعي 2025', 18, '2025'],
  ['العام الجامعي 2025', 14, '2025'],
  ['العام الجامعي 2025', 7, 'الجامعي'],
  ['Rayy, Baghdad', 4, 'Rayy'],
  ['a  b', 2, undefined],
  ['', 0, undefined],
])('in "%s", the word at %i', (text, at, word) => {
  const found = wordAround(text, at)
  expect(found && text.slice(...found)).toBe(word)
})
