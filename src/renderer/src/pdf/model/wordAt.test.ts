import { expect, test } from 'vitest'
import { wordAt } from './wordAt'

/** Each letter is 10 wide, and a stroke in a word as well. */
const printed = (text: string, rtl: boolean) => {
  const words = text.match(/\s+|\S+/g)!.map(word => ({ text: word.replaceAll('ـ', ''), w: 10 * word.length }))
  return { words, rtl, x: 100, w: 10 * text.length }
}

test.each([
  ['To Mona, 2,500 dirhams', false, 145, 'Mona'],
  ['To Mona, 2,500 dirhams', false, 215, '2,500'],
  ['سلمى العـــلوي رقم BK 209 هنا', true, 290, 'العلوي'],
  ['سلمى العـــلوي رقم BK 209 هنا', true, 145, 'BK'],
  ['سلمى العـــلوي رقم BK 209 هنا', true, 185, '209'],
  ['سلمى العـــلوي رقم BK 209 هنا', true, 135, undefined],
])('of "%s" the right word is found', (text, rtl, at, word) => {
  const found = wordAt(printed(text, rtl), at)
  expect(found && text.replaceAll('ـ', '').slice(...found)).toBe(word)
})
