import { expect, test } from 'vitest'
import { clustersOf } from './clusters'

/** From left to right, each letter with its code, all touching. */
const read = (drawn: readonly (readonly [text: string, code: number])[]) => {
  const shared = { w: 5, baseline: 100, size: 10, font: {}, object: 1 }
  const glyphs = drawn.map(([text, code], i) => ({ text, code, x: 5 * i, ...shared }))
  return clustersOf(glyphs, []).map(cluster => [cluster.text, cluster.w])
}

test('a sign behind a letter that its font draws as joined is a stroke, and belongs to the next letter', () => {
  const [kaf, blank, sign] = [
    ['ك', 9],
    [' ', 32],
    ['%', 37],
  ] as const
  const [joined, alone] = [
    ['ل', 22],
    ['ل', 26],
  ] as const
  const word = [kaf, joined, blank] // tells that this form goes on
  expect(read([...word, alone, blank, kaf, sign, joined]).slice(-2)).toEqual([
    ['ك', 10],
    ['ل', 5],
  ])
  // Amiri draws one between lam and kaf under the name of a typed one.
  expect(read([...word, alone, blank, kaf, ['ـ', 30], joined]).slice(-2)).toEqual([
    ['ك', 10],
    ['ل', 5],
  ])
  // Where no letter follows, it was typed.
  expect(read([...word, alone, blank, sign, joined]).at(-2)).toEqual(['ـ', 5])
  // Of a font with one form for all places, nothing can be told.
  expect(read([...word, kaf, sign, joined]).at(-2)).toEqual(['%', 5])
  // A typed sign stands behind the form that ends a word.
  expect(read([...word, alone, blank, kaf, sign, alone]).at(-2)).toEqual(['%', 5])
})
