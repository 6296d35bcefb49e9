/*
 * Tests the program's own file format from both ends: documents go through `dodoBytes` and back
 * through `readDodo`, while archives packed by hand reach the reader without the writer. The first
 * group must come back equal, apart from cleaned settings and pictures that could not be loaded.
 * The second must be refused with a given reason, or opened without the addresses of its pictures.
 * The last test asks the schema alone.
 */
import { expect, test } from 'vitest'
import { openArchive, writeArchive } from '../../office'
import { sanitizeLayout } from '../pageLayout/model'
import { documentSchema } from '../schema'
import type { DocumentJson } from '../schema/json'
import { DodoFileError, dodoBytes, readDodo } from './native'
import { EVERYTHING, node, PICTURE, p } from './testing/everything'

/**
 * Null means that the file opened. An error of another class is returned itself, so it can't pass
 * for an expected reason.
 */
const reasonOf = (data: Uint8Array) => {
  try {
    readDodo(data)
    return null
  } catch (error) {
    return error instanceof DodoFileError ? error.reason : error
  }
}

const pack = (entries: Record<string, unknown>) =>
  writeArchive(Object.entries(entries).map(([name, value]) => ({ name, content: JSON.stringify(value) })))

test('a document comes back as it was, with its comments and settings', () => {
  // Even a text of one letter becomes 6000 long here, so a comment cut short would show.
  const comments = EVERYTHING.comments!.map(thread => ({ ...thread, text: thread.text.repeat(6000) }))
  const back = readDodo(dodoBytes({ ...EVERYTHING, comments }))
  expect(back.content).toEqual(EVERYTHING.doc)
  expect(back.comments).toEqual(comments)
  expect(back.layout).toEqual(sanitizeLayout(EVERYTHING.layout))
})

test('a picture is stored once, wherever it stands; one that cannot be loaded keeps its place', () => {
  const image = (src: string) => node('image', { src, alt: 'x' })
  // A note holds its document as JSON in a string, so its picture stands one level deeper than the
  // others.
  const note = (src: string) => JSON.stringify({ type: 'doc', content: [p(image(src))] })
  const far = 'https://example.com/a.png'
  const doc: DocumentJson = {
    type: 'doc',
    content: [
      p(image(far), image(PICTURE), image(PICTURE)),
      p(node('noteRef', { id: 'n', kind: 'footnote', content: note(PICTURE) })),
      p(node('contentControl', { kind: 'picture', value: PICTURE })),
    ],
  }
  const data = dodoBytes({ ...EVERYTHING, doc })
  // `PICTURE` stands in four places, two of them inside attributes, yet makes one entry; the far
  // address makes none.
  expect(openArchive(data).names.filter(name => name.startsWith('media/'))).toEqual(['media/1.png'])
  const { content } = readDodo(data)
  expect(content.content[0].content?.map(({ attrs }) => attrs?.src)).toEqual([null, PICTURE, PICTURE])
  expect(content.content.slice(1)).toEqual(doc.content.slice(1))
})

const FORMAT = { format: 'quorvel-dodo', version: 1 }
const DOC = { type: 'doc', content: [{ type: 'paragraph' }] }

// Format comes before version: another app's version 9 is invalid, not newer. A missing version
// counts as newer.
test.each([
  ['no archive', new Uint8Array([1, 2, 3]), 'invalid'],
  ['no manifest', pack({ 'document.json': DOC }), 'invalid'],
  ['another app', pack({ 'manifest.json': { format: 'x', version: 9 }, 'document.json': DOC }), 'invalid'],
  ['a later version', pack({ 'manifest.json': { ...FORMAT, version: 2 }, 'document.json': DOC }), 'newer'],
  ['no version', pack({ 'manifest.json': { format: FORMAT.format }, 'document.json': DOC }), 'newer'],
  ['no document', pack({ 'manifest.json': FORMAT, 'document.json': { type: 'paragraph' } }), 'invalid'],
  ['the least that opens', pack({ 'manifest.json': FORMAT, 'document.json': DOC }), null],
])('%s', (_name, data, reason) => {
  expect(reasonOf(data)).toBe(reason)
})

test('no picture from the network or beside its folder is taken, however the file writes it', () => {
  const sources = ['https://example.com/a.png', 'media/a/b.png', 'media/1.PNG', 'media/2.png']
  const hidden = JSON.stringify({ type: 'doc', content: [p(node('image', { src: sources[0] }))] })
  const content = [
    p(...sources.map(src => node('image', { src }))),
    p(
      { ...node('image', { src: sources[0] }), type: ['image'] as unknown as string },
      node('image', { src: [sources[0]] }),
      node('contentControl', { kind: ['picture'], value: sources[0] }),
      node('noteRef', { content: hidden.replace('"image"', '"im\\u0061ge"') }),
      node('noteRef', { content: [hidden] }),
    ),
  ]
  const data = pack({ 'manifest.json': FORMAT, 'document.json': { type: 'doc', content } })
  const read = JSON.stringify(readDodo(data).content)
  // Four plain pictures, two with lists and two in notes make 8: the nodes stay, and the escaped
  // name counts only once rewritten plainly.
  expect(read.match(/image/g)).toHaveLength(8)
  for (const src of sources) expect(read).not.toContain(src)
})

test('a table that claims a million columns is no document', () => {
  const tableOver = (colspan: number) => {
    const cell = { type: 'tableCell', attrs: { colspan }, content: [{ type: 'paragraph' }] }
    const table = { type: 'table', content: [{ type: 'tableRow', content: [cell] }] }
    return documentSchema().nodeFromJSON({ type: 'doc', content: [table] })
  }
  // Both calls run inside functions, so `expect` catches what they throw; 200 columns must still
  // pass.
  expect(() => tableOver(200).check()).not.toThrow()
  expect(() => tableOver(1e6).check()).toThrow('columns')
})
