/*
 * Checks that wordsOf skips addresses and letters right behind a digit, Arabic-Indic ones
 * included, but keeps those behind a hyphen.
 */
import { expect, test } from 'vitest'
import { wordsOf } from './words'

test.each([
  ['The 12th of May, in the 1990s', ['The', 'of', 'May', 'in', 'the']],
  ['5kg for a 20-year-old', ['for', 'a', 'year', 'old']],
  ['في ١٢م من www.example.org', ['في', 'من']],
])('spelling asks of "%s" only what a dictionary knows', (text, words) => {
  expect(wordsOf(text).map(({ word }) => word)).toEqual(words)
})
