/*
 * Checks `recordWith` and `inOrder` on one small record type: which fields are kept, replaced or
 * dropped, that results share no default list, and that fields come in a fixed order.
 */
import { expect, test } from 'vitest'
import { flag, inOrder, listOf, NEEDED, number, recordWith, text } from './cleaning'

interface Pin {
  id: string
  pages: number[]
  isRed: boolean
  note?: string
}
/**
 * `note` is optional and so needs no default; without a usable `id` the whole record is undefined.
 */
const clean = recordWith<Pin>(
  { id: text, pages: listOf(number), isRed: flag, note: text },
  { id: NEEDED, pages: [], isRed: false },
)
const PIN: Pin = { id: 'a', pages: [3], isRed: true, note: 'x' }

test.each([
  ['keeps a whole record', PIN, PIN],
  ['has the default of a field that is missing', { id: 'a' }, { id: 'a', pages: [], isRed: false }],
  ['has it for a damaged one', { ...PIN, pages: null, isRed: 1 }, { ...PIN, pages: [], isRed: false }],
  ['leaves out a damaged field that is optional', { ...PIN, note: 5 }, { id: 'a', pages: [3], isRed: true }],
  ['drops what it does not know', { ...PIN, other: 1 }, PIN],
  ['is nothing without a needed field', { ...PIN, id: null }, undefined],
])('a cleaned record %s', (_name, value, expected) => {
  expect(clean(value)).toEqual(expected)
})

test('a list that one record has by default is not that of the next', () => {
  // Without the clone in `recordWith`, this push would land in the default itself and the next
  // record would start with [1].
  clean({ id: 'a' })!.pages.push(1)
  expect(clean({ id: 'b' })!.pages).toEqual([])
})

test('records that are compared as texts have their fields in one order, needed and missing ones too', () => {
  const ordered = inOrder<Pin>(
    { id: text, pages: listOf(number), isRed: flag, note: text },
    { id: NEEDED, pages: [], isRed: NEEDED },
  )
  const { id, isRed, note } = PIN
  // Compared as texts because `toEqual` does not look at the order of fields.
  expect(JSON.stringify(ordered({ note, isRed, id }))).toBe(JSON.stringify({ id, pages: [], isRed, note }))
  expect(ordered({ note, id })).toBeUndefined()
})
