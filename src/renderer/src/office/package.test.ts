import { deflateSync, strFromU8, strToU8, zipSync } from 'fflate'
import { describe, expect, test } from 'vitest'
import { type Archive, ArchiveError, damagedEntries, openArchive, writeArchive } from './archive'
import { PACKAGE_ROOT, PackageWriter, partNamed, readRelationships } from './package'

const faultOf = (act: () => unknown) => {
  try {
    act()
    return null
  } catch (error) {
    return error instanceof ArchiveError ? error.reason : error
  }
}

const names = (archive: Archive) => archive.names.join(' ')

const ZIP64 =
  'UEsDBC0AAAAIAD1hml2GphA2//////////8FABQAYS50eHQBABAABQAAAAAAAAAHAAAAAAAAAMtIzcnJBwBQSwECLQMtAAAACAA9' +
  'YZpdhqYQNv//////////BQAUAAAAAAAAAAAAgAEAAAAAYS50eHQBABAABQAAAAAAAAAHAAAAAAAAAFBLBgYsAAAAAAAAAC0ALQAA' +
  'AAAAAAAAAAEAAAAAAAAAAQAAAAAAAABHAAAAAAAAAD4AAAAAAAAAUEsGBwAAAACFAAAAAAAAAAEAAABQSwUGAAAAAP//////////' +
  '/////wAA'

describe('archives', () => {
  const long = 'نص طويل '.repeat(40_000)
  const data = writeArchive([
    { name: 'mimetype', content: 'application/x', stored: true },
    { name: 'a/ب.xml', content: long },
  ])

  test('come back whole, in their order', () => {
    const archive = openArchive(data)
    expect(names(archive)).toBe('mimetype a/ب.xml')
    expect(archive.text('a/ب.xml')).toBe(long)
    expect(archive.text('b')).toBeUndefined()
  })

  test('are refused when damaged, cut off or no archive', () => {
    expect(faultOf(() => openArchive(strToU8('not an archive')))).toBe('not_zip')
    expect(faultOf(() => openArchive(data.subarray(0, data.length - 40)))).toBe('not_zip')
    const broken = data.slice()
    broken.fill(0xff, 120, 400)
    expect(faultOf(() => openArchive(broken).bytes('a/ب.xml'))).toBe('damaged')
  })

  test.each([false, true])(
    'open when they hold something else than was written, and say so: stored %s',
    async stored => {
      const file = writeArchive([{ name: 'a.xml', content: 'Balance 3942.75', stored }])
      const other = file.slice()
      other[strFromU8(file, true).lastIndexOf('PK\x01\x02') + 16] ^= 1 // its checksum
      expect(openArchive(other).text('a.xml')).toBe('Balance 3942.75')
      const files = [file, other, data, strToU8('no archive')]
      expect(await Promise.all(files.map(damagedEntries))).toEqual([[], ['a.xml'], [], []])
    },
  )

  test.each([
    ['has bytes behind its end', [...deflateSync(strToU8('hello')), 0, 0, 0, 0], 'hello', []],
    ['is empty', [], '', []],
    ['has lost its beginning', [...deflateSync(strToU8('hello'))].fill(0xff, 0, 2), 'hello', ['a.xml']],
  ])(
    'are read, and called damaged only where they are: a packed part that %s',
    async (_case, packed, text, damaged) => {
      const file = writeArchive([
        { name: 'a.xml', content: Uint8Array.from(packed), stored: true },
        { name: 'b.xml', content: text, stored: true },
      ])
      const view = new DataView(file.buffer, file.byteOffset)
      const [first, second] = [...strFromU8(file, true).matchAll(/PK\x01\x02/g)].map(({ index }) => index)
      view.setUint16(first + 10, 8, true) // packed, to the length and checksum of the other
      for (const at of [16, 24]) view.setUint32(first + at, view.getUint32(second + at, true), true)
      expect(await damagedEntries(file)).toEqual(damaged)
      if (!damaged.length) expect(openArchive(file).text('a.xml')).toBe(text)
    },
  )

  test('are damaged in each part whose header is', async () => {
    const parts = ['a.xml', 'b.xml', 'c.xml'].map(name => ({ name, content: name }))
    const file = writeArchive(parts)
    file.fill(0, 0, 20)
    file[strFromU8(file, true).lastIndexOf('PK\x03\x04')] = 0
    expect(await damagedEntries(file)).toEqual(['a.xml', 'c.xml'])
  })

  test('are read in the 64-bit kind too, under the same limit', () => {
    // Python's zipfile, made to write the 64-bit records for one small entry.
    const wide = Uint8Array.from(atob(ZIP64), char => char.charCodeAt(0))
    expect(openArchive(wide).text('A.TXT')).toBe('hello')
    expect(faultOf(() => openArchive(wide, 4))).toBe('too_large')
    const broken = wide.slice().fill(0xff, wide.length - 34, wide.length - 26)
    expect(faultOf(() => openArchive(broken))).toBe('damaged')
  })

  test('stay within the limit, whatever they declare', () => {
    const bomb = zipSync({ a: new Uint8Array(5_000_000), b: new Uint8Array(5_000_000) })
    expect(faultOf(() => openArchive(bomb, 9_999_999))).toBe('too_large')
    // The directory now claims that each entry unpacks to a few bytes.
    const view = new DataView(bomb.buffer, bomb.byteOffset)
    for (let at = 0; at < bomb.length - 46; at++) {
      if (view.getUint32(at, true) === 0x02014b50) view.setUint32(at + 24, 10, true)
    }
    const archive = openArchive(bomb, 9_999_999)
    expect(archive.bytes('a')).toHaveLength(5_000_000)
    expect(faultOf(() => archive.bytes('b'))).toBe('too_large')
  })
})

test('packages keep their relationships, with parts named from the root', () => {
  const pack = new PackageWriter()
  pack.addXml('word/document.xml', '<a/>', 'text/a')
  pack.addPicture('word/media/1.png', new Uint8Array([1, 2, 3]))
  pack.relate(PACKAGE_ROOT, 'officeDocument', 'word/document.xml')
  const picture = pack.relate('word/document.xml', 'image', 'media/1.png')
  const link = pack.relate('word/document.xml', 'hyperlink', 'https://a.example/?a=1&b=2', { external: true })
  const archive = openArchive(pack.finish())
  expect([...readRelationships(archive, PACKAGE_ROOT).values()]).toMatchObject([
    { kind: 'officeDocument', target: 'word/document.xml' },
  ])
  const related = readRelationships(archive, 'word/document.xml')
  expect(archive.bytes(related.get(picture)!.target)).toEqual(new Uint8Array([1, 2, 3]))
  expect(related.get(link)).toMatchObject({ target: 'https://a.example/?a=1&b=2', external: true })
  expect(archive.text('[Content_Types].xml')).toContain('PartName="/word/document.xml" ContentType="text/a"')
})

test.each([
  ['word/document.xml', '../customXml/item1.xml', 'customXml/item1.xml'],
  ['word/document.xml', '/word/media/a.png', 'word/media/a.png'],
  ['', 'word/document.xml', 'word/document.xml'],
])('partNamed from %s: %s', (from, target, part) => {
  expect(partNamed(from, target)).toBe(part)
})
