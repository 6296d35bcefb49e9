/*
 * Runs the translator against the real interface table, so a changed entry can break a case here
 * as well as a changed rule. The cases share one translator and its cache, and none depends on
 * what an earlier one left there.
 */
import { expect, test } from 'vitest'
import { INTERFACE_TABLE } from './index'
import { createTranslator } from './translator'

const { tr, untr } = createTranslator(INTERFACE_TABLE)

test.each([
  ['keeps the blanks around a word', ' قص ', ' Cut '],
  ['splits a shortcut off', 'قص (F9)', 'Cut (F9)'],
  ['takes the heaviest template', 'صفحة 3 من 10', 'Page 3 of 10'],
  ['leaves what a slot does not know', 'نسخة من زقزوق', 'Copy of زقزوق'],
  ['splits a number off', 'تراجع ٣', 'Undo ٣'],
  ['splits a Roman number off', 'تراجع IV', 'Undo IV'],
  ['splits a note sign off', 'تراجع *', 'Undo *'],
  ['does not take an Arabic letter for a number', 'تراجع ب', 'تراجع ب'],
  ['joins parts with a Latin comma', 'قص، نسخ', 'Cut, Copy'],
  ['joins parts with a colon', 'قص: نسخ', 'Cut: Copy'],
  ['joins parts with a slash', 'قص / نسخ', 'Cut / Copy'],
  ['does not translate word by word at the top', 'قص نسخ', 'قص نسخ'],
  ['translates word by word inside a slot', 'نسخة من قص نسخ', 'Copy of Cut Copy'],
  ['finds a text with doubled blanks', 'إعادة   تسمية', 'Rename'],
  ['leaves Latin text alone', 'PDF', 'PDF'],
])('tr %s', (_name, text, expected) => {
  expect(tr(text)).toBe(expected)
})

test('answers stay the same after the cache was emptied', () => {
  // More distinct texts than the cache holds: it is emptied on the way, and the answer for 5 has
  // to be worked out anew.
  for (let i = 0; i < 20_100; i++) tr(`قص ${i}`)
  expect(tr('قص 5')).toBe('Cut 5')
  expect(tr('قص')).toBe('Cut')
})

test('untr goes back to the first Arabic text', () => {
  expect(untr('Cut')).toBe('قص')
  // Templates have no way back, so a filled one returns unchanged.
  expect(untr('Page 3 of 10')).toBe('Page 3 of 10')
})

test('every entry is English, whole and with its slots', () => {
  const slots = (text: string) => [...text.matchAll(/\{\d\}/g)].map(match => match[0]).sort()
  // An even number of pieces means an odd number of quotes, one left open. Slots are compared
  // sorted, since English may order them differently.
  const broken = Object.entries(INTERFACE_TABLE).filter(
    ([arabic, english]) =>
      !english || english.split('"').length % 2 === 0 || slots(arabic).join() !== slots(english).join(),
  )
  expect(broken).toEqual([])
})
