/*
 * Labels are written into small packages zipped in memory, and the results checked twice: as raw
 * XML, for numbering and package entries, and through the reader, for the label that comes back.
 * The last test feeds in what holds no usable label and expects none, without a throw.
 */
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { cleanSensitivity, readSensitivity, writeSensitivity } from './sensitivity'

const ROOT = '<?xml version="1.0"?>\n<Types></Types>'
/**
 * The line break at the end matters: a new element must still land before the closing tag when
 * white space follows it.
 */
const RELS = '<?xml version="1.0"?>\n<Relationships></Relationships>\n'
const pack = (custom?: string) =>
  zipSync({
    '[Content_Types].xml': strToU8(ROOT),
    '_rels/.rels': strToU8(RELS),
    ...(custom && { 'docProps/custom.xml': strToU8(custom) }),
  })
const textOf = (data: Uint8Array, name: string) => strFromU8(unzipSync(data)[name])
/**
 * Pairs of name and pid in the order of the XML, so an expectation checks the numbering and the
 * order together.
 */
const pids = (xml: string) =>
  [...xml.matchAll(/pid="(\d+)" name="([^"]+)"/g)].map(match => [match[2], match[1]])

test('a new part is reached from the package', async () => {
  const data = await writeSensitivity(pack(), { label: 'confidential' })
  expect(pids(textOf(data, 'docProps/custom.xml'))).toEqual([
    ['Tessaline Sensitivity', '2'],
    ['Tessaline Sensitivity Marking', '3'],
  ])
  // Anchored to the end: the override has to stand inside the root, directly before its closing
  // tag.
  expect(textOf(data, '[Content_Types].xml')).toMatch(
    /<Override PartName="\/docProps\/custom.xml"[^>]*\/><\/Types>$/,
  )
  expect(textOf(data, '_rels/.rels')).toContain('Id="rIdTessalineCustom"')
  expect(await readSensitivity(data)).toEqual({ label: 'confidential' })
})

test('other properties stay, and an older label gives way', async () => {
  // The older label holds a number instead of text, and pid 3. It is removed whole, so numbering
  // goes on from the 5 of the property that stays: 6 and 7.
  const ours = '<property fmtid="{x}" pid="3" name="Tessaline Sensitivity"><vt:i4>1</vt:i4></property>'
  const custom = `<Properties xmlns:vt="v"><property fmtid="{x}" pid="5" name="Client"><vt:lpwstr>A</vt:lpwstr></property>${ours}</Properties>`
  const data = await writeSensitivity(pack(custom), { label: 'secret', mark: true })
  expect(pids(textOf(data, 'docProps/custom.xml'))).toEqual([
    ['Client', '5'],
    ['Tessaline Sensitivity', '6'],
    ['Tessaline Sensitivity Marking', '7'],
  ])
  // Files unpacked already take the other branch of the reader, which skips unzipping.
  expect(await readSensitivity(unzipSync(data))).toEqual({ label: 'secret', mark: true })
})

// The first has no closing tag to insert before, the second one that a search for the plain name
// would miss.
test.each([
  ['an empty part that closes itself', '<Properties/>'],
  ['a part with a prefix of its own', '<op:Properties xmlns:op="o"></op:Properties>'],
])('writes into %s', async (_name, custom) => {
  expect(await readSensitivity(await writeSensitivity(pack(custom), { label: 'public' }))).toEqual({
    label: 'public',
  })
})

test('what is no label reads as none', async () => {
  const data = pack()
  // The very same array, not an equal one: without a label nothing is unzipped or packed again.
  expect(await writeSensitivity(data, undefined)).toBe(data)
  expect(await readSensitivity(data)).toBeUndefined()
  expect(await readSensitivity(strToU8('no package'))).toBeUndefined()
  // Files hold the English name, compared with its case: "confidential" is the id, "Confidential"
  // would be the label.
  const lower =
    '<Properties><property name="Tessaline Sensitivity"><vt:lpwstr>confidential</vt:lpwstr></property></Properties>'
  expect(await readSensitivity(pack(lower))).toBeUndefined()
  expect(['secret', { label: 'x' }, null].map(cleanSensitivity)).toEqual([undefined, undefined, undefined])
  // A truthy mark becomes true, and unknown keys are dropped.
  expect(cleanSensitivity({ label: 'secret', mark: 1, more: 2 })).toEqual({ label: 'secret', mark: true })
})
