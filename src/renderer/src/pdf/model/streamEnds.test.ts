/*
 * One file is opened with two different stream lengths, to see whether the carriage return before
 * the end of the stream is kept.
 */
import { type PDFRawStream, PDFRef } from '@cantoo/pdf-lib'
import { expect, test } from 'vitest'
import { openDocument } from './document'

const FILE = `%PDF-1.4
1 0 obj <</Type /Catalog /Pages 2 0 R>> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 9 9]>> endobj
4 0 obj <</Length 5 0 R>> stream
abc\r
endstream endobj
5 0 obj LENGTH endobj
trailer <</Root 1 0 R>>`

test.each([
  ['a carriage return that its length counts is the last byte of a stream', 4, 'abc\r'],
  ['any other one belongs to the end of its line', 3, 'abc'],
])('%s', async (_name, length, expected) => {
  // The library leaves three bytes. A length of 4 is one more, so the return is taken back; 3 fits
  // already.
  const { context } = await openDocument(new TextEncoder().encode(FILE.replace('LENGTH', String(length))))
  const { contents } = context.lookup(PDFRef.of(4)) as PDFRawStream
  expect(new TextDecoder().decode(contents)).toBe(expected)
})
