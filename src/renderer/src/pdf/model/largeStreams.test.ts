/*
 * Compares the bytes that two classes' `copyBytesInto` write for one stream, then takes a file
 * through opening, writing and opening again to see that its picture survives and its first bytes
 * stay as they were.
 */
import { PDFDocument, PDFName, PDFRawStream, PDFStream } from '@cantoo/pdf-lib'
import { expect, test } from 'vitest'
import { openDocument, writeDocument } from './document'

const PICTURE = Uint8Array.from({ length: 70_000 }, (_, i) => i % 253)

test('a stream is written as the library writes it', async () => {
  const stream = (await PDFDocument.create()).context.stream(PICTURE, { Type: 'XObject' })
  const [own, plain] = [PDFRawStream, PDFStream].map(({ prototype }) => {
    // Starting at 5 tells the returned length apart from the end position.
    const buffer = new Uint8Array(5 + stream.sizeInBytes())
    return {
      length: prototype.copyBytesInto.call(stream, buffer, 5),
      hex: Buffer.from(buffer).toString('hex'),
    }
  })
  expect(own).toEqual(plain)
})

test('a stream is read without a copy, and comes through a save that leaves the old bytes alone', async () => {
  const made = await PDFDocument.create()
  made.addPage()
  const ref = made.context.register(made.context.stream(PICTURE))
  made.catalog.set(PDFName.of('Picture'), ref)
  const bytes = await made.save()
  // A copy of its own, since `bytes` shares its memory with the opened document and would show no
  // change against itself.
  const before = Buffer.from(bytes)
  const pictureOf = (doc: PDFDocument) => (doc.context.lookup(ref) as PDFRawStream).contents

  const doc = await openDocument(bytes)
  expect(pictureOf(doc).buffer === bytes.buffer).toBe(true)
  const saved = await openDocument(await writeDocument(doc))
  expect(Buffer.compare(pictureOf(saved), PICTURE)).toBe(0)
  expect(Buffer.compare(bytes, before)).toBe(0)
})
