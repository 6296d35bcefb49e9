/*
 * Pins the piece lengths of translationChunks at its default limit of 450: hard cuts, sentence
 * ends, a dropped blank piece and an unsplit emoji.
 */
import { expect, test } from 'vitest'
import { translationChunks } from './translation'

test.each([
  ['cuts a long sentence hard', 'a'.repeat(1000), [450, 450, 100]],
  ['ends with sentences', `${'a'.repeat(198)}؟ `.repeat(3), [400, 200]],
  ['sends no blank piece', `\n${'a'.repeat(460)}`, [450, 10]],
  ['parts no character', `${'a'.repeat(449)}😀b`, [449, 3]],
])('translationChunks %s', (_name, text, lengths) => {
  expect(translationChunks(text).map(({ length }) => length)).toEqual(lengths)
})
