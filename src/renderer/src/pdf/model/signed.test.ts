/*
 * Puts a signature field under the Kids of a parent field and checks that only a value with a
 * ByteRange makes the file count as signed.
 */
import { PDFDocument, PDFName } from '@cantoo/pdf-lib'
import { expect, test } from 'vitest'
import { isSigned } from './signed'

test.each([
  ['a place to sign', {}, false],
  ['a signature', { V: { Type: 'Sig', ByteRange: [0, 1, 2, 3] } }, true],
])('%s', async (_name, value, expected) => {
  const doc = await PDFDocument.create()
  const { context } = doc
  const field = context.register(context.obj({ FT: 'Sig', ...value }))
  doc.catalog.set(PDFName.of('AcroForm'), context.obj({ Fields: [context.obj({ Kids: [field] })] }))
  expect(isSigned(doc)).toBe(expected)
})
