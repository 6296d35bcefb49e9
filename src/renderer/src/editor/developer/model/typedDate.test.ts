/*
 * Checks that typed digits or separated numbers are read in the order of the control's format, and
 * that impossible or incomplete dates give null.
 */
import { expect, test } from 'vitest'
import { dateToType, typedDate } from './typedDate'

test.each([
  ['14012027', 'dd/MM/yyyy', '2027-01-14'],
  ['05012027', 'dd/MM/yyyy', '2027-01-05'],
  ['01052027', 'MM/dd/yyyy', '2027-01-05'],
  ['01052027', 'MM/DD/YYYY', '2027-01-05'],
  ['٥/١/٢٠٢٧', 'd MMMM yyyy', '2027-01-05'],
  ['2027-1-5', 'yyyy-MM-dd', '2027-01-05'],
  ['5.1.2027', 'dddd، d MMMM', '2027-01-05'],
  ['14/13/2027', 'dd/MM/yyyy', null],
  ['31/02/2027', 'dd/MM/yyyy', null],
  ['14/1/20', 'dd/MM/yyyy', null],
  ['140120', 'dd/MM/yyyy', null],
  ['عند التوقيع', 'dd/MM/yyyy', null],
])('%s in a control that shows %s is %s', (typed, format, date) => {
  expect(typedDate(typed, format)).toBe(date)
  // What the field is filled with must be read back as the same date: 2027-01-05 becomes
  // 05/01/2027 under dd/MM/yyyy.
  if (date) expect(typedDate(dateToType(date, format), format)).toBe(date)
})

test('a short year counts once the field is left', () => {
  expect(typedDate('14/1/27', 'dd/MM/yyyy', true)).toBe('2027-01-14')
  expect(typedDate('140127', 'dd/MM/yyyy', true)).toBe('2027-01-14')
})
