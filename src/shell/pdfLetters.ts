// Arabic letters in a printed PDF. The browser draws their dots and vowel marks before them, and readers that take the
// first glyph for the whole letter find it above its line. Such words could neither be searched nor copied.

import { promisify } from 'node:util'
import { deflate, inflate } from 'node:zlib'

const [packed, unpacked] = [promisify(deflate), promisify(inflate)]

const TABLE = /^xref\n0 (\d+)\n/
const ROW = 20 // bytes of an entry in the table of objects
const AT_ONCE = 8
const STREAM = /^\d+ 0 obj\n<<\/Filter \/FlateDecode\n\/Length (\d+)([\s\S]*?)>> stream\n/
const MARKED = /(\/Span<<\/ActualText <feff[0-9a-f]+> >> BDC\n)((?:(?!.*(?:BDC|BMC|EMC)$).*\n)+)EMC\n/gim
const NO_TEXT = '/Span<</ActualText <feff> >> BDC\n'
const MOVE = /^\S+ (\S+) Td/
const PLAY = 0.01

/** Each letter alone stands for its text; what is drawn above and below it has none. */
export function withLettersAlone(content: string): string {
  return content.replace(MARKED, (marked, opening: string, body: string) => {
    const shown: { text: string; isLetter: boolean }[] = []
    let [rise, text] = [0, '']
    for (const line of body.split(/(?<=\n)/)) {
      rise += Number(MOVE.exec(line)?.[1] ?? 0)
      text += line
      if (!/T[jJ]\n$/.test(line)) continue
      shown.push({ text, isLetter: Math.abs(rise) < PLAY })
      text = ''
    }
    if (text || shown.length < 2 || shown.filter(({ isLetter }) => isLetter).length !== 1) return marked
    return shown.map(({ text, isLetter }) => `${isLetter ? opening : NO_TEXT}${text}EMC\n`).join('')
  })
}

async function objectWithLetters(object: Buffer): Promise<Buffer> {
  const [head, length, rest] = STREAM.exec(object.toString('latin1', 0, 400)) ?? []
  if (!head || !length || rest) return object
  const end = head.length + Number(length)
  const old = (await unpacked(object.subarray(head.length, end))).toString('latin1')
  const content = old.includes('/ActualText') ? withLettersAlone(old) : old
  if (content === old) return object
  const stream = await packed(Buffer.from(content, 'latin1'))
  const opening = head.replace(`/Length ${length}`, `/Length ${stream.length}`)
  return Buffer.concat([Buffer.from(opening, 'latin1'), stream, object.subarray(end)])
}

/** `pdf` as the browser wrote it; one that is written otherwise comes back as it is. */
export async function withReadableLetters(pdf: Buffer): Promise<Buffer> {
  const end = /startxref\n(\d+)\n%%EOF\s*$/.exec(pdf.toString('latin1', Math.max(0, pdf.length - 64)))
  const start = Number(end?.[1])
  const [head, count] = TABLE.exec(pdf.toString('latin1', start || 0, start + 40)) ?? []
  if (!start || !head) return pdf
  const rows = start + head.length
  const entries = Array.from({ length: Number(count) }, (_none, i) =>
    pdf.toString('latin1', rows + i * ROW, rows + (i + 1) * ROW),
  )
  const offsets = entries.flatMap(entry => (entry[17] === 'n' ? Number(entry.slice(0, 10)) : []))
  offsets.sort((a, b) => a - b)
  const parts = [pdf.subarray(0, offsets[0])]
  const moved = new Map<number, number>()
  let at = offsets[0] ?? 0
  for (let from = 0; from < offsets.length; from += AT_ONCE) {
    const own = offsets.slice(from, from + AT_ONCE)
    const objects = await Promise.all(
      own.map((offset, i) => objectWithLetters(pdf.subarray(offset, offsets[from + i + 1] ?? start))),
    )
    for (const [i, object] of objects.entries()) {
      moved.set(own[i]!, at)
      parts.push(object)
      at += object.length
    }
  }
  const table = entries.map(entry =>
    entry[17] === 'n'
      ? String(moved.get(Number(entry.slice(0, 10)))).padStart(10, '0') + entry.slice(10)
      : entry,
  )
  const trailer = pdf
    .toString('latin1', rows + entries.length * ROW)
    .replace(/startxref\n\d+/, `startxref\n${at}`)
  return Buffer.concat([...parts, Buffer.from(head + table.join('') + trailer, 'latin1')])
}
