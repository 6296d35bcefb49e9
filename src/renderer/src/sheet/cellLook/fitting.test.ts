import { expect, test } from 'vitest'
import { fittedText, textPad } from './fitting'

test.each([1, 2])('a column that is eight digits wide shows eight digits, at zoom %d', zoom => {
  const room = (8 * 7 + 5 - 2 * textPad({})) * zoom
  const shown = (value: number, format?: string) =>
    fittedText(
      { text: String(value), align: 'right', number: true, value, format },
      {},
      room,
      zoom,
      text => text.length * 7 * zoom,
    ).text
  expect(shown(12_345_678, '0')).toBe('12345678')
  expect(shown(123_456_789, '0')).toMatch(/^#+$/)
  expect(shown(1234.5678)).toBe('1234.568')
})
