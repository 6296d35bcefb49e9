/*
 * Pins the readers of cssTerms with small tables of inputs and results; a colour, size or font
 * that cannot be read comes back as undefined.
 */
import { expect, test } from 'vitest'
import { firstFont, hexColor, isRtl, pointSize, runStyle } from './cssTerms'

test.each([
  ['#abc', 'AABBCC'],
  ['rgb(11, 34, 255)', '0B22FF'],
  ['rgba(11 34 255 / 0.5)', '0B22FF'],
  [' #1a2b3c80', '1A2B3C'],
  ['red', undefined],
  [null, undefined],
])('hexColor of %s', (color, digits) => {
  expect(hexColor(color)).toBe(digits)
})

// A bare number counts as points while px are taken times 0.75, so "16px" and "12" both give 12.
test.each([
  ['16px', 12],
  ['12', 12],
  ['10.5pt', 10.5],
  ['1em', undefined],
  ['', undefined],
])('pointSize of %s', (size, points) => {
  expect(pointSize(size)).toBe(points)
})

test('runStyle takes the first font, a yellow highlight without a colour, and no link to a local file', () => {
  const marks = [
    { type: 'highlight' },
    { type: 'link', attrs: { href: 'file:///c:/x' } },
    { type: 'textStyle', attrs: { fontFamily: "'Segoe UI', Arial", fontSize: '16px', color: null } },
  ]
  expect(runStyle(marks)).toMatchObject({ highlight: 'FFFF00', font: 'Segoe UI', size: 12, color: undefined })
  expect(runStyle(marks).href).toBeUndefined()
  expect(firstFont(' "" ')).toBeUndefined()
})

// Digits have no side, Arabic ones included, so the first letter decides; a `dir` of "ltr"
// outweighs the letters, "auto" does not.
test.each([
  ['2024 عام', 'auto', true],
  ['٢٠٢٤ year', 'auto', false],
  ['year عام', undefined, false],
  ['عام', 'ltr', false],
  ['', undefined, false],
])('isRtl of "%s" with dir %s', (text, dir, rtl) => {
  expect(isRtl({ type: 'paragraph', attrs: { dir }, content: [{ type: 'text', text }] })).toBe(rtl)
})
