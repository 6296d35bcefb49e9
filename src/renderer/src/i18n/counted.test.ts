import { expect, test } from 'vitest'
import { counted } from './counted'

test('Arabic nouns follow their number', () => {
  expect([0, 1, 2, 3, 10, 11, 100, 103].map(count => counted(count, 'صفحة'))).toEqual([
    '0 صفحة',
    'صفحة واحدة',
    'صفحتان',
    '3 صفحات',
    '10 صفحات',
    '11 صفحة',
    '100 صفحة',
    '103 صفحات',
  ])
})
