/*
 * Runs `formatControlDate` over patterns in small and capital letters, with words around the date
 * parts, Arabic names, and a value that is no date.
 */
import { expect, test } from 'vitest'
import { formatControlDate } from './index'

test.each([
  ['2024-03-07', 'dd/MM/yyyy', '07/03/2024'],
  ['2024-03-07', 'M/d/yyyy', '3/7/2024'],
  ['2024-03-07', 'DD/MM/YYYY', '07/03/2024'],
  ['2024-03-07', 'Date: DDMMYYYY', 'Date: 07032024'],
  ['2024-03-07', 'DD/MM/YYYYم', '07/03/2024م'],
  ['2024-03-07', 'dddd، d MMMM yy', 'الخميس، 7 مارس 24'],
  ['soon', 'M/d/yyyy', 'soon'],
])('%s as %s', (iso, format, shown) => {
  expect(formatControlDate(iso, format)).toBe(shown)
})
