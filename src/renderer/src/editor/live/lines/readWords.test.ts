/*
 * Checks that objects in a line survive when its words are edited as plain text in a card. Each
 * case hands `read` the changed text and compares the letters that come back, where a kept object
 * is one OBJECT again.
 */
import { expect, test } from 'vitest'
import { OBJECT } from './letters'
import { ReadWords } from './readWords'

/** With a picture, and then a citation. "|" is the caret. */
const WORDS = `one ${OBJECT}two ${OBJECT} three`
const read = new ReadWords(WORDS, ['', '(Smith, 2019)'])

// One changed digit makes the citation plain typed letters, while the picture, which says nothing,
// stays even when all is replaced.
test.each([
  ['nothing', 'one two (Smith, 2019) three|', `one ${OBJECT}two ${OBJECT} three|`],
  ['the end', 'one two (Smith, 2019) three more|', `one ${OBJECT}two ${OBJECT} three more|`],
  [
    'a word between the objects',
    'one two and half| (Smith, 2019) three',
    `one ${OBJECT}two and half| ${OBJECT} three`,
  ],
  ['the words before them', 'On|e two (Smith, 2019) three', `On|e ${OBJECT}two ${OBJECT} three`],
  ['the citation', 'one two (Smith, 2020|) three', `one ${OBJECT}two (Smith, 2020|) three`],
  ['two places around them', 'One two (Smith, 2019) three more|', `One ${OBJECT}two ${OBJECT} three more|`],
  ['the word before the picture', 'once| two (Smith, 2019) three', `once| ${OBJECT}two ${OBJECT} three`],
  ['all', 'new|', `${OBJECT}new|`],
])('objects stay in words that were read and changed in a card: %s', (_what, changed, expected) => {
  expect(read.shown).toBe('one two (Smith, 2019) three')
  const { letters, caret } = read.read(changed.replace('|', ''), changed.indexOf('|'))
  expect(
    letters
      .map(({ char }) => char)
      .toSpliced(caret, 0, '|')
      .join(''),
  ).toBe(expected)
  // Place 9 among the words is 8 in the card, as the picture adds no length.
  expect(read.shownAt(WORDS.lastIndexOf(OBJECT))).toBe('one two '.length)
})

// Both texts begin alike as far as "(Smith, 20", so only matching citations whole finds the
// second, at 12.
test('of two citations, the one whose text was left stays', () => {
  const read = new ReadWords(`As in ${OBJECT} and ${OBJECT}.`, ['(Smith, 2019)', '(Smith, 2020)'])
  const { letters } = read.read('As in (Smith, 2020).')
  expect(letters.filter(({ char }) => char === OBJECT)).toEqual([{ char: OBJECT, was: 12 }])
})

// Split at spaces alone, "text[1]." and "texts[1]," would share no word.
test('a citation stays where the word and the sign that touch it were both changed', () => {
  const { letters } = new ReadWords(`text${OBJECT}. and more`, ['[1]']).read('texts[1], and less')
  expect(letters.map(({ char }) => char).join('')).toBe(`texts${OBJECT}, and less`)
})
