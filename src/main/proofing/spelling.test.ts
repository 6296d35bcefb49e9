/*
 * Runs Spelling's check and suggest against the word lists in resources/dict, so the tests must be
 * started from the folder that holds it. check returns the words it does not know, and each test
 * therefore puts one misspelling among right words and expects that one alone.
 */
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { Spelling } from './spelling'

test('an apostrophe at the end is no part of a word, and stays behind what is put in its place', async () => {
  const spelling = new Spelling(join(process.cwd(), 'resources/dict'), '/nowhere/words.json')
  expect(await spelling.check(['parents’', 'Hills’', 'don’t', 'parentz’'])).toEqual(['parentz’'])
  // The mark comes off before Hunspell is asked for "parentz", and is put back on each suggestion.
  expect(await spelling.suggest('parentz’')).toContain('parents’')
})

test('"measurements" is a word in Arabic, with all that is written against it', async () => {
  const spelling = new Spelling(join(process.cwd(), 'resources/dict'), '/nowhere/words.json')
  expect(await spelling.check(['القياسات', 'وقياساتها', 'بالقياس', 'القيساات'])).toEqual(['القيساات'])
})

test('British and American spellings are both right', async () => {
  const spelling = new Spelling(join(process.cwd(), 'resources/dict'), '/nowhere/words.json')
  const words = ['colour', 'color', 'organise', 'organize', 'Centre', 'programme', 'travelled', 'cheque']
  expect(await spelling.check([...words, 'colur'])).toEqual(['colur'])
  // Suggestions come from the American list alone, hence "color" here and not "colour".
  expect(await spelling.suggest('colur')).toContain('color')
})

test('amounts in euros, shekels and crowns are spelt right in Arabic', async () => {
  const spelling = new Spelling(join(process.cwd(), 'resources/dict'), '/nowhere/words.json')
  // "باليورو" passes because load adds "يورو" with the endings and prefixes of "درهم".
  expect(await spelling.check(['يورو', 'باليورو', 'الشيكل', 'كرونات', 'روبل', 'يورة'])).toEqual(['يورة'])
})
