/*
 * Tests moving the readable text of a marked span onto the glyph that is the letter, first on bare
 * page operators, then through a whole compressed file whose offsets must follow the growth.
 */
import { deflateSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { withLettersAlone, withReadableLetters } from './pdfLetters'

/**
 * The hex after feff is UTF-16, so an empty text leaves only the byte order mark.
 */
const marked = (text: string, ...shown: string[]) =>
  `/Span<</ActualText <feff${text}> >> BDC\n${shown.map(each => `${each} Tj\n`).join('')}EMC\n`

// The Td moves add up: -9 then 9 returns to the starting height, so the second glyph gets the
// text; -9 then 4 ends at -5, and the span stays whole.
test.each([
  [
    'dots drawn first are no text',
    marked('0646', '3 -9 Td <011f>', '-3 9 Td <004e>'),
    marked('', '3 -9 Td <011f>') + marked('0646', '-3 9 Td <004e>'),
  ],
  ['a glyph by itself stays', marked('0645', '6 0 Td <004d>'), marked('0645', '6 0 Td <004d>')],
  [
    'letters that climb stay',
    marked('0646', '3 -9 Td <011f>', '-3 4 Td <004e>'),
    marked('0646', '3 -9 Td <011f>', '-3 4 Td <004e>'),
  ],
])('%s', (_what, before, after) => {
  expect(withLettersAlone(before)).toBe(after)
})

test('the table of objects fits what became longer, and a file of another kind stays', async () => {
  const stream = deflateSync(marked('0646', '3 -9 Td <011f>', '-3 9 Td <004e>'))
  const objects = [
    Buffer.concat([
      Buffer.from(`1 0 obj\n<</Filter /FlateDecode\n/Length ${stream.length}>> stream\n`),
      stream,
      Buffer.from('\nendstream\nendobj\n'),
    ]),
    Buffer.from('2 0 obj\n<</Type /Page>>\nendobj\n'),
  ]
  const head = Buffer.from('%PDF-1.4\n')
  const offsets = [head.length, head.length + objects[0]!.length]
  const start = offsets[1]! + objects[1]!.length
  const rows = offsets.map(offset => `${String(offset).padStart(10, '0')} 00000 n \n`).join('')
  const tail = `xref\n0 3\n0000000000 65535 f \n${rows}trailer\n<</Size 3>>\nstartxref\n${start}\n%%EOF`
  const pdf = Buffer.concat([head, ...objects, Buffer.from(tail)])
  // Latin-1 gives one character for each byte, so offsets from the table can index this string
  // directly.
  const text = (await withReadableLetters(pdf)).toString('latin1')
  expect(text.length).toBeGreaterThan(pdf.length)
  const places = [...text.matchAll(/(\d{10}) 00000 n/g)].map(([, at]) =>
    text.slice(Number(at), Number(at) + 7),
  )
  expect(places).toEqual(['1 0 obj', '2 0 obj'])
  expect(text.slice(Number(/startxref\n(\d+)/.exec(text)![1])).startsWith('xref')).toBe(true)
  const other = Buffer.from('%PDF-1.7 by another program')
  // toBe compares identity: the same buffer must come back, not an equal copy.
  expect(await withReadableLetters(other)).toBe(other)
})
