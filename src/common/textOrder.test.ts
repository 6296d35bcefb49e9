/*
 * Sorts the same texts from two different starting orders, so that the expected result cannot come
 * from the order they were given in.
 */
import { expect, test } from 'vitest'
import { cellOrder } from './textOrder'

test('in cells numbers come first, then Latin words, then Arabic ones by their letters whatever their hamzas', () => {
  const inOrder = [
    '',
    '(x',
    '12',
    '٣ كتب',
    'apple',
    'Zed',
    'آدم',
    'ابتسام',
    'إبراهيم',
    'أحمد',
    'بسمة',
    'ـكتاب',
  ]
  for (const texts of [inOrder.toReversed(), inOrder.toSorted()])
    expect(texts.sort(cellOrder())).toEqual(inOrder)
})
