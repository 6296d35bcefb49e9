/*
 * Lines are laid out from 100 on with ten points for each sign, so a position tells which word is
 * hit. wordAt and dotsAt are asked by position, dotsBeside by what is selected in the text.
 */
import { expect, test } from 'vitest'
import { dotsAt, dotsBeside, wordAt } from './wordAt'

/** Each letter is 10 wide, and a stroke in a word as well. */
const printed = (text: string, rtl: boolean) => {
  // Strokes leave the text but keep their room: العـــلوي is 90 wide and has six letters.
  const words = text.match(/\s+|\S+/g)!.map(word => ({ text: word.replaceAll('ـ', ''), w: 10 * word.length }))
  return { words, rtl, x: 100, w: 10 * text.length }
}

// From the left, the Arabic line shows هنا from 100 to 130, BK from 140 to 160 and 209 from 170 to
// 200: number and Latin word keep their own order. At 135 there is only a blank.
test.each([
  ['To Mona, 2,500 dirhams', false, 145, 'Mona'],
  ['To Mona, 2,500 dirhams', false, 215, '2,500'],
  ['سلمى العـــلوي رقم BK 209 هنا', true, 290, 'العلوي'],
  ['سلمى العـــلوي رقم BK 209 هنا', true, 145, 'BK'],
  ['سلمى العـــلوي رقم BK 209 هنا', true, 185, '209'],
  ['سلمى العـــلوي رقم BK 209 هنا', true, 135, undefined],
  ['Mr. ........ of Nablus', false, 165, '........'],
])('of "%s" the right word is found', (text, rtl, at, word) => {
  const found = wordAt(printed(text, rtl), at)
  // The span counts in the text without strokes, so they are taken out here too.
  expect(found && text.replaceAll('ـ', '').slice(...found)).toBe(word)
})

test.each([
  ['what a form leaves to be written on', 'Name: ________', 205, '________'],
  ['not the name of what is asked', 'Name: ________', 125, undefined],
  ['not what leads to a page number', 'Rivers ........ 12', 205, undefined],
])('a click on dots selects %s', (_name, text, at, dots) => {
  const found = dotsAt(printed(text, false), at)
  expect(found && text.slice(...found)).toBe(dots)
})

/**
 * Its rows of dots are at 14 to 18, 21 to 29, 41 to 45, 48 to 52 and 55 to 63.
 */
const DATE = 'Arrival: 21 / ____ / ________ Departure: ____ / ____ / ________'
test.each([
  ['the next row after what was typed', DATE, [11, 11], 'next', [14, 18]],
  ['the next one after a selected row', DATE, [14, 18], 'next', [21, 29]],
  ['the first one where the whole line is selected', DATE, [0, 63], 'next', [14, 18]],
  ['the last one before it', DATE, [41, 45], 'last', [21, 29]],
  ['none after the last one', DATE, [55, 63], 'next', undefined],
  ['none before a page number', 'Rivers ........ 12', [0, 18], 'next', undefined],
] as const)('Tab goes to %s', (_name, text, [from, to], way, dots) => {
  // The next row must begin behind the selection's start, not its end: with [0, 63] selected, the
  // one at 14 is still found. Going back, a row must end before the selection's end.
  expect(dotsBeside(text, [from, to], way)).toEqual(dots)
})
