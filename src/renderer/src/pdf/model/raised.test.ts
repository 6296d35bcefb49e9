/*
 * Checks that raised letters keep their places when the text around them is retyped, with both
 * sides written in a short notation of braces.
 */
import { expect, test } from 'vitest'
import { retyped } from './raised'

/** Raised letters in braces. */
function read(marked: string) {
  const raised = [...marked.matchAll(/\{(.*?)\}/g)].map(({ index, 1: letters = '' }, i) => {
    // Positions count without braces, two fewer for each earlier pair: in `m{2} and m{3}` the
    // second brace is at 10, its letter at 8.
    const from = index - 2 * i
    return { from, to: from + letters.length, scale: 0.6, rise: 0.4 }
  })
  return { text: marked.replace(/[{}]/g, ''), raised }
}

test.each([
  ['14{th} day', '15{th} day'],
  ['14{th} day', 'on the 14{th} day'],
  ['120 m{2}', '1200 m{2}'],
  ['120 m{2}', '120 m{2}, net'],
  ['m{2} and m{3}', 'm{2} or m{3}'],
  ['a note{12}', 'a note{13}'],
  ['a note{1} here', 'a note here'],
  ['1{st} day', 'final day'],
  ['plain', 'other'],
])('%s becomes %s', (before, after) => {
  const wanted = read(after)
  expect(retyped(read(before), wanted.text)).toEqual(wanted)
})
