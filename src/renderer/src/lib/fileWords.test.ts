/*
 * Checks the wording that users see for a file's folder, path, time and failed save. Expected
 * times are formatted here in Arabic, so the tests pin down which parts of a date are shown and
 * not their exact letters.
 */
import { expect, test } from 'vitest'
import {
  DAY_MS,
  friendlyDate,
  isWrongPlace,
  midnightOf,
  saveFault,
  shortFolder,
  wholePath,
} from './fileWords'

// Where nothing follows the user's own folder, the whole path is shown; '/' has no parts and comes
// back as it is.
test.each([
  ['C:\\Users\\user1\\Documents\\Reports', 'Documents » Reports'],
  ['c:/users/user1/Desktop', 'Desktop'],
  ['C:\\Users\\user1', 'C: » Users » user1'],
  ['D:\\Work', 'D: » Work'],
  ['/home/sara/مستندات', 'مستندات'],
  ['/', '/'],
])('shortFolder %s', (path, expected) => {
  expect(shortFolder(path)).toBe(expected)
})

test('a path runs from the left, whatever its folders are called', () => {
  expect(wholePath('/home/سارة/plan.pdf')).toMatch(/^\u2066\/\u2068home\u2069\/\u2068سارة\u2069\/.*\u2069$/)
})

test('who saved over a file that is half written now reads where its former content is', () => {
  // The name holds an apostrophe: the kept path must run to the last quote, not stop at the first.
  const error = new Error("EKEPT: '/home/sara/.config/Quorvel/1f-plan's.docx'")
  expect(isWrongPlace(error)).toBe(true)
  expect(saveFault(error, 'plan.docx')).toContain("/home/sara/.config/Quorvel/1f-plan's.docx")
})

const NOW = new Date(2026, 11, 26, 15, 0).getTime()
const format = (time: number, options: Intl.DateTimeFormatOptions) =>
  new Intl.DateTimeFormat('ar', options).format(time)

test('friendlyDate says as much as the distance asks for', () => {
  const midnight = midnightOf(NOW)
  const clock = { hour: 'numeric', minute: '2-digit' } as const
  const day = { day: 'numeric', month: 'long' } as const
  expect(friendlyDate(NOW - 59_000, NOW)).toBe('الآن')
  // A time ahead gives a negative distance, which also counts as under a minute.
  expect(friendlyDate(NOW + DAY_MS, NOW)).toBe('الآن')
  expect(friendlyDate(midnight, NOW)).toBe(format(midnight, clock))
  expect(friendlyDate(midnight - 1, NOW)).toBe(format(midnight - 1, { weekday: 'long', ...clock }))
  // This is 19 December, beyond the six days before midnight that are told by their weekday.
  const weekAgo = midnight - 7 * DAY_MS
  expect(friendlyDate(weekAgo, NOW)).toBe(format(weekAgo, day))
  const lastYear = midnight - 400 * DAY_MS
  expect(friendlyDate(lastYear, NOW)).toBe(format(lastYear, { ...day, year: 'numeric' }))
})
