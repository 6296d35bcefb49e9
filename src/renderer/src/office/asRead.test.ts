import { expect, test } from 'vitest'
import { isSameRecord, openAsRead, packAsRead, withSigns } from './asRead'

const picture = (letter: string) => `data:image/png;base64,${letter.repeat(4000)}`
const LONG = 'نص طويل '.repeat(100_000)

test('a record comes back as it was, small, with signs for its pictures', () => {
  const record = {
    cells: Array.from({ length: 2000 }, () => ({ v: LONG, s: undefined })),
    signs: ['\u00010', '\u0002', '', null, 1.5, true],
    pictures: [picture('A'), picture('B'), 'https://example.org/a.png'],
  }
  const packed = packAsRead(record)
  expect(packed.length).toBeLessThan(20_000)
  const again = openAsRead(packed) as typeof record
  expect(isSameRecord(again, withSigns(record))).toBe(true)
  expect(isSameRecord(again, { ...again, signs: [] })).toBe(false)
  expect(new Set(again.pictures.map(one => one.length > 60))).toEqual(new Set([false]))
  expect(again.pictures[0]).not.toBe(again.pictures[1])
})

test('words that begin like an address stay words', () => {
  const words = ['data: one', 'data: one, two', 'data:image/png;base64,%%%']
  expect(withSigns(words)).toEqual(words)
})

test('damaged records are none', () => expect(openAsRead(new Uint8Array([1, 2, 3]))).toBeUndefined())
