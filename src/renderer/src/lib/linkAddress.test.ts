/*
 * Checks how typed text becomes a link: a digit after the colon means a port, so localhost:8080
 * gains https, and a bare scheme gives nothing.
 */
import { expect, test } from 'vitest'
import { linkAddress } from './linkAddress'

test.each([
  [' www.example.com/a ', 'https://www.example.com/a'],
  ['huda@example.org', 'mailto:huda@example.org'],
  ['localhost:8080', 'https://localhost:8080'],
  ['HTTP://example.com', 'HTTP://example.com'],
  ['ftp://example.com', 'ftp://example.com'],
  ['https://', ''],
  ['', ''],
])('the address of a link typed as "%s"', (typed, address) => {
  expect(linkAddress(typed)).toBe(address)
})
