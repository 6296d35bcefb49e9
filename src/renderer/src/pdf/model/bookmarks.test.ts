/*
 * Checks how a bookmark's title follows a changed heading, whether it repeats the whole line, a
 * part of it or leaves out its number.
 */
import { expect, test } from 'vitest'
import { retitled } from './bookmarks'

// An empty result means the heading is gone; undefined leaves the title alone, as for "Deliver",
// which ends inside a word.
test.each([
  ['Delivery to Samir', 'Delivery to Samir', 'Delivery', 'Delivery'],
  ['5 Delivery to Samir', 'Delivery to Samir', 'Delivery', '5 Delivery'],
  ['Delivery to Samir', '5  Delivery to Samir', '5  Delivery to Mona', 'Delivery to Mona'],
  ['Delivery of all goods to Samir', 'to Samir', 'to Mona', 'Delivery of all goods to Mona'],
  ['عقد مع سمير', 'عقـــد مع سمير', 'عقد مع منى', 'عقد مع منى'],
  ['Delivery', 'Delivery', '', ''],
  ['Delivery', 'Delivery follows within a week', 'Delivery follows soon', undefined],
  ['Delivery', 'Deliver', 'Send', undefined],
  ['1 Delivery', '1', '2', undefined],
])('a bookmark "%s" follows "%s" to "%s" as far as it repeats it', (title, before, after, wanted) => {
  expect(retitled(title, { before, after })).toBe(wanted)
})
