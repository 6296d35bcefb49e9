/*
 * Damage such as trailing nulls or a stray control sign must not keep a text from being read,
 * while the dense control bytes of a zip must.
 */
import { zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { readText } from './textDecoding'

const utf8 = (text: string) => new TextEncoder().encode(text)

test('a text file is read whatever was damaged in it, and no file of another kind', () => {
  expect(readText(utf8('السعر,12\n'))).toBe('السعر,12\n')
  expect(readText(utf8(`Price,12${'\0'.repeat(500)}`))).toContain('Price,12')
  expect(readText(utf8('page 1\fpage 2\x02'))).toContain('page 2')
  const rows = Array.from({ length: 3000 }, (_, at) => `${at * 7919}`).join()
  expect(() => readText(zipSync({ 'xl/sheet1.xml': utf8(rows) }))).toThrow('not a text file')
})
